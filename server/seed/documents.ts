/** Initial data (seeds) of a new business. */

import { checkoutSettingsPath, newCheckoutSettings } from '#domain/checkout';
import type { Data } from '#domain/documents';
import { locationsPath } from '#domain/locations';
import { newLocation, newStaffDisplay } from '#domain/new-location';
import { newProfileSettings } from '#domain/profile';
import { newShippingAddressConfig } from '#domain/shipping';
import { newStatusStep } from '#domain/status-steps';
import { newSubscriptionSettings, subscriptionSettingsPath } from '#domain/subscriptions';
import type { Business } from '../business.ts';
import { lessonRecords } from '../maker/lessons.ts';
import { releaseRecords } from '../maker/releases.ts';
import { shop } from './templates/shop.ts';
import { studio } from './templates/studio.ts';
import { inLibrary } from './templates/template.ts';
import { firstTheme, palette, profileLinks } from './theme.ts';

/**
 * Maps the full path of a document to its data. Where several of these are spread into one, as in
 * `makerDocuments`, a later entry with the same path replaces the earlier one completely; the two
 * are not merged.
 */
type Records = Record<string, Data>;

/** The one place where a business starts out trading. */
export const firstLocation = 'firstLocation0000000';

/** The maker's entry for whoever looks after this app. */
const agent = 'agent00000000000000000000000';
/**
 * The bare id also stands in the `agent` field of the entry at `settings.tuvoId`, so that
 * reference and this path have to keep pointing to the same user. `makerDocuments` writes the user
 * here and passes the path to `inLibrary` for each template.
 */
export const agentPath = `users/${agent}`;

/** What a new business can begin with. */
export const templates = [studio, shop];

/**
 * Each name becomes a key with the value true in `features/features`, so `store` gives `{ store:
 * true }`; a name that isn't listed gets no key at all. Because a document is seeded once, a name
 * added here later reaches new businesses, but not one that already has the document.
 */
const allFeatures = ['store', 'bookings', 'subscriptions', 'forms', 'rewards', 'sequences', 'support', 'content', 'feedback', 'notes'];

/** Documents by path. Each is written once: new ones also reach existing businesses, and ones that staff delete stay deleted. */
export const businessDocuments = ({ settings }: Business): Records => ({
  'theme/theme': firstTheme(),
  'theme/palette': { colors: palette },
  'features/features': Object.fromEntries(allFeatures.map((feature) => [feature, true])),
  'profileSettings/profileSettings': { ...newProfileSettings(), customPages: profileLinks() },
  'contentSettings/contentSettings': {},
  'contentContainerSettings/contentContainerSettings': { groups: 'topic' },
  'forms/formSettings': { formStatus: [newStatusStep('received')] },
  [checkoutSettingsPath]: checkoutSettings,
  [subscriptionSettingsPath]: { ...newSubscriptionSettings(), subscriptionPaymentStatus: [newStatusStep('paid')] },
  [`${locationsPath}/${firstLocation}`]: {
    ...newLocation('Australia/Sydney'),
    id: firstLocation,
    name: settings.appName,
    default: true,
  },
  [`staffDisplay/${firstLocation}`]: newStaffDisplay(),
});

/** The same for the maker's database. */
export const makerDocuments = ({ settings, clock }: Business): Records => ({
  [`users/${settings.tuvoId}`]: {
    agent,
    submitted: false,
    wizardCompleted: false,
    removeTuvoAppBranding: false,
    agentLessons: [],
    androidDeployed: false,
    iosDeployed: false,
    iosBuildPendingRelease: false,
    iosReleasePendingReview: false,
    androidBuildPendingRelease: false,
    androidReleasePendingReview: false,
  },
  [agentPath]: { firstName: settings.appName, lastName: 'library' },
  'terms/termsOfDeleting00000': { termsDate: clock.now(), ...terms },
  ...Object.assign({}, ...templates.map((template) => inLibrary(template, agentPath, clock.now()))),
  ...lessonRecords,
  ...releaseRecords,
});

/**
 * Fields after the spread replace the defaults of the same name. The two status steps let an
 * unpaid order at the first one count as still in the shop; with a single step, archiving it
 * without saying otherwise would treat it as handed out. The object is built once when the module
 * loads, and `businessDocuments` puts this same object into each result, so changing it in one
 * place changes it for all. As a `const` below its user, it can be read only after loading has got
 * this far, so `businessDocuments` must not be called earlier.
 */
const checkoutSettings = {
  ...newCheckoutSettings(),
  // Without a first status and these groups nobody could order.
  orderStatus: [newStatusStep('received'), newStatusStep('handed out')],
  allowedPaidOrderingGroups: ['all'],
  allowedUnpaidOrderingGroups: ['all'],
  // Nor could the till take money from anybody without a card.
  instorePaymentMethods: ['cash'],
  shippingAddressConfig: newShippingAddressConfig(),
  checkoutPayInfo: '',
  checkoutSendInfo: '',
  checkoutPaymentInfo: '',
  lessOrderMinInfo: '',
  storePosMode: false,
  bookingPosMode: false,
  allowSaveOrder: false,
  noteByUserOrder: false,
  noteByUserProduct: false,
  posModePriceModsBy: [],
};

/** Placeholder terms, to be checked by a lawyer. */
const terms = {
  userTerms: `
<h2>Using this app</h2>
<p>With an account you can book, buy and keep in touch with us. Please give us details that are true, and keep your password to yourself.</p>
<h2>Bookings and purchases</h2>
<p>The price and the conditions that you see when you book or buy are the ones that hold. If something went wrong, tell us, and we will put it right.</p>
<h2>Your data</h2>
<p>We use what you give us to run your bookings, purchases and messages, and for nothing else. You can delete your account in your profile at any time. Your details and pictures go with it, and what you have written in chats stays without your name. We keep what we have to: the waivers and forms that you have sent us, and the records of what you have booked and bought.</p>`,
  businessTerms: `
<h2>Running your business with this app</h2>
<p>You decide what your members see, book and buy here, and you answer to them for it. Look after their data as the law of your country asks.</p>
<p>Keep a copy of your data folder somewhere safe.</p>`,
};
