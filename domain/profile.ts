import type { MenuEntry } from './menu.ts';
import { type Viewer, isVisible } from './visibility.ts';

/** `profileSettings/profileSettings`: what staff put on the profile. */
export interface ProfileSettings {
  showPhone?: boolean;
  showPaymentCards?: boolean;
  showLocation?: boolean;
  customPages?: MenuEntry[];
}

/** The links that a member finds there. Whoever has a profile is signed in. */
export const profileLinks = (settings: ProfileSettings | null, viewer: Viewer): MenuEntry[] =>
  (settings?.customPages ?? []).filter((entry) => isVisible(entry, { ...viewer, signedIn: true }, { allIsEveryone: true }));
