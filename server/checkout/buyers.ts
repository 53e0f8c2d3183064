import { type CheckoutSettings, checkoutSettingsPath, newCheckoutSettings } from '#domain/checkout';
import type { Buyer } from '#domain/discounts';
import type { Documents } from '../business.ts';
import { groupsOf } from '../documents/groups-of.ts';
import { hasUsed } from './used-codes.ts';

type Reader = Pick<Documents, 'read' | 'query'>;

/** How the business sells now, the codes that members don't see included. */
export const checkoutSettings = (documents: Reader): CheckoutSettings => ({
  ...newCheckoutSettings(),
  ...documents.read(checkoutSettingsPath),
});

/** What a discount code may ask of somebody who buys something, in the record with the id `sale`. */
export const buyer = (documents: Reader, uid: string, sale?: string): Buyer => ({
  uid,
  groups: groupsOf(documents, uid),
  lastPurchase: documents.read(`users/${uid}`)?.['lastPurchase'] ?? null,
  hasUsed: (code) => hasUsed(documents, uid, code, sale),
});

/** What records of a sale tell of the buyer. */
export function buyerDetails(documents: Pick<Documents, 'read'>, uid: string) {
  const {
    firstName = null,
    lastName = null,
    typedNames = null,
    email = null,
    phone = null,
    photo = null,
  } = documents.read(`users/${uid}`) ?? {};
  return { firstName, lastName, typedNames, email, phone, photo };
}
