/** Settings of the members' profile page. */

import type { MenuEntry } from './menu.ts';
import { type Viewer, isVisible } from './visibility.ts';

/** `profileSettings/profileSettings`: what staff put on the profile. */
export interface ProfileSettings {
  showPhone?: boolean;
  showPaymentCards?: boolean;
  showLocation?: boolean;
  showProfileImage?: boolean;
  customPages?: MenuEntry[];
}

/** What a business begins with. The switches that no page offers are read by what else works with the record. */
export const newProfileSettings = () => ({
  showLocation: true,
  showMyMedia: false,
  showUserGroups: true,
  showNotifications: true,
  showPaymentCards: true,
  showPhone: true,
  showProfileImage: true,
  showOrders: true,
  showBookings: true,
  showRewards: true,
  showSupport: true,
  showFeedback: true,
  showNotifictaions: true,
  showSubscriptions: true,
  showShipping: true,
  customPages: [] as MenuEntry[],
});

/** The links that a member finds there. Whoever has a profile is signed in. */
export const profileLinks = (settings: ProfileSettings | null, viewer: Viewer): MenuEntry[] =>
  (settings?.customPages ?? []).filter((entry) => isVisible(entry, { ...viewer, signedIn: true }, { allIsEveryone: true }));
