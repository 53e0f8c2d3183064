/** What a new location starts with, and what staff choose from for it. */

import { deviceZone } from './home-zone.ts';
import type { Data } from './documents.ts';
import type { AutoSet, LocationRecord, ManualSelect } from './locations.ts';
import { newOpeningHours } from './opening-hours.ts';

/**
 * Each call builds new objects and arrays, so changing one location can't alter another. The
 * default zone is asked for at each call, not once at load. Opening hours are filled in, weekdays
 * 09:00 to 18:00 and the weekend closed, although `applyOpeningHours` starts as false.
 * `openingHoursSplits` stays null until `changeSplit` adds a first break and makes a list of seven
 * places.
 */
export const newLocation = (zone = deviceZone()): LocationRecord => ({
  lat: 0,
  lng: 0,
  address: { streetAddress: '', city: '', state: '', postcode: 0, country: 'Australia', internationalCallingPrefix: '61' },
  name: '',
  id: '',
  distance: null,
  default: false,
  taxRate: 10,
  email: null,
  phone: null,
  taxName: 'GST',
  currency: 'aud',
  index: 100,
  applyOpeningHours: false,
  openingHours: newOpeningHours(),
  openingHoursSplits: null,
  openingHoursTz: zone,
  manualSelect: 'always',
  allowManualSelectOnlyWithinXKms: 0,
  autoSet: 'never',
  autoSetIfOnlyWithinXKms: 0,
  photos: [],
});

/** What a further location has in common with the default one, until somebody says otherwise. */
export const sharedByLocations = ({ currency, taxName, taxRate, openingHoursTz, address }: LocationRecord): Partial<LocationRecord> => ({
  currency,
  taxName,
  taxRate,
  openingHoursTz,
  address: {
    streetAddress: '',
    city: '',
    state: '',
    postcode: 0,
    country: address?.country ?? null,
    internationalCallingPrefix: address?.internationalCallingPrefix ?? '',
  },
});

/** `staffDisplay/{location id}`: what the staff of a new location start with. */
export const newStaffDisplay = (): Data => ({
  newCustomers: 0,
  bookingRequest: 0,
  bookingConfirmed: 0,
  bookingCancelled: 0,
  orderPending: 0,
  orderProcessed: 0,
  orderPrepared: 0,
  orderCompleted: 0,
  newSubscriptions: 0,
  newFeedback: 0,
  reviewedFeedback: 0,
  newStaffSupportMessages: 0,
  newCustomerSupportMessages: 0,
  pendingFormSubmissions: 0,
  orderStatus: [],
  formStatus: [],
  subscriptionPaymentStatus: [],
  staffPages: [],
  setupOpeningHours: true,
  setupLocations: false,
  setupTheme: false,
  setupFeatures: false,
  setupCheckoutSettings: false,
  seeLessons: false,
  hideStandard: false,
  wizardIntro: false,
  wizardLessons: false,
  wizardLocation: false,
  wizardLogo: false,
  wizardOpening: false,
  wizardStripe: false,
  wizardTheme: false,
  wizardBase: false,
  wizardAppLink: false,
  wizardEnableNotifications: false,
  wizardPasswordReset: false,
  wizardSubmitBuild: false,
});

/**
 * Lower case, as in `newLocation`; `moneyText` takes either case. Four of the six, aud, usd, cad
 * and nzd, share the narrow sign "$", so a business that takes two of them reads "$45 NZD" rather
 * than "$45".
 */
export const currencies = ['aud', 'usd', 'eur', 'cad', 'gbp', 'nzd'] as const;

/**
 * The type makes the compiler refuse a value that isn't an `AutoSet`, but it doesn't report one
 * that the list lacks. A new location starts with "never".
 */
export const autoSetModes: readonly { value: AutoSet; label: string }[] = [
  { value: 'never', label: 'Never' },
  { value: 'ifGeolocateAndClosest', label: 'If closest' },
  { value: 'ifGeolocateAndOnlyLocationWithinXKms', label: 'Closest and only location within X kms' },
];

/**
 * Checked against `ManualSelect` in the same way: a new mode in that type has to be added here by
 * hand. A new location starts with "always".
 */
export const manualSelectModes: readonly { value: ManualSelect; label: string }[] = [
  { value: 'always', label: 'Always' },
  { value: 'never', label: 'Never' },
  { value: 'geolocateUnavailable', label: 'Geolocate unavailable' },
  { value: 'geolocateAndWithinXKms', label: 'Geolocate and within X kms' },
];
