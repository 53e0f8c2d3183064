import { internationalPhone, type LocationRecord, locationsPath } from '#domain/locations';
import type { Business } from '../business.ts';

/** A person's number as the SMS service needs it. Most people type it as they dial it at home. */
export function phoneOf({ documents }: Pick<Business, 'documents'>, uid: string): string | null {
  const { phone, activeLocation } = documents.read(`users/${uid}`) ?? {};
  return internationalPhone(phone, activeLocation ? (documents.read(`${locationsPath}/${activeLocation}`) as LocationRecord | null) : null);
}
