import { getCountryCallingCode, isSupportedCountry, isValidPhoneNumber, parsePhoneNumberFromString } from 'libphonenumber-js/max';
import { callingCode, countryCodeList } from '#domain/countries';
import { countryCode } from '#domain/country-prices';
import type { Data } from '#domain/documents';
import { type LocationAddress, type LocationRecord, defaultOf, locationsPath } from '#domain/locations';
import type { Documents } from './business.ts';
import { find } from './documents/find.ts';

/** Staff choose the calling code from a list, beside the country. Where the two differ, the code counts. */
function countryOf({ country, internationalCallingPrefix: prefix }: Partial<LocationAddress>) {
  const ofCode = countryCodeList.find(({ code }) => code === prefix)?.country;
  const code = countryCode(!prefix || callingCode(country ?? null) === prefix ? country : ofCode);
  return code && isSupportedCountry(code) ? code : undefined;
}

/** A number as every network understands it, "+61412345678", from one that was typed as people dial it at this address. Null where it is none. */
export function internationalPhone(phone: unknown, address: Partial<LocationAddress> | null | undefined): string | null {
  const typed = String(phone ?? '').trim();
  const country = countryOf(address ?? {});
  // "49 170 1234567" would also pass for a number in Leer, whose area code is 0491
  const withCode = country && /^[1-9]/.test(typed) ? parsePhoneNumberFromString(`+${typed}`) : undefined;
  if (withCode?.countryCallingCode === (country && getCountryCallingCode(country)) && withCode?.getType() === 'MOBILE')
    return withCode.number;
  const number = parsePhoneNumberFromString(typed, country);
  if (number?.isPossible()) return number.number;
  // Nobody knows every network. Who has typed a country's code means it
  return /^\+[\d\s()./-]*\d$/.test(typed) ? `+${typed.replace(/\D/g, '')}` : null;
}

/** The same, and null where the number only could be one from here: "64 21 123 456" is from abroad, and lacks its "+". */
export function knownPhone(phone: unknown, address: Partial<LocationAddress> | null | undefined): string | null {
  const number = internationalPhone(phone, address);
  return number && isValidPhoneNumber(number) ? number : null;
}

/** From where people of this location dial. */
export function addressAt(documents: Pick<Documents, 'read' | 'query'>, location: unknown) {
  const place = find(documents, locationsPath, location) as LocationRecord | null;
  const all = () => documents.query({ collection: locationsPath, where: [], order: [] }) as LocationRecord[];
  return (place ?? defaultOf(all()))?.address;
}

/** The number of a member, who types it as it is dialled at their location. */
export const numberOf = (documents: Pick<Documents, 'read' | 'query'>, { phone, activeLocation }: Data): string | null =>
  phone ? internationalPhone(phone, addressAt(documents, activeLocation)) : null;
