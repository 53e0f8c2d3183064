/** Currency and tax of a country, as far as they are certain. Countries have the codes of ISO 3166. */

import type { currencies } from './new-location.ts';

type Currency = (typeof currencies)[number];

const usedIn: Readonly<Record<Currency, string>> = {
  aud: 'AU CC CX KI NF NR TV',
  cad: 'CA',
  eur: 'AD AT AX BE BG BL CY DE EE ES FI FR GF GP GR HR IE IT LT LU LV MC ME MF MQ MT NL PM PT RE SI SK SM VA XK YT',
  gbp: 'GB GG IM JE',
  nzd: 'CK NU NZ PN TK',
  usd: 'AS BQ EC FM GU MH MP PA PR PW SV TC TL US VG VI',
};

/** Standard rates in percent. No rate where it depends on the region. */
const taxes: Readonly<Record<string, Readonly<Record<string, number | null>>>> = {
  GST: { AU: 10, JE: 5, NZ: 15, SG: 9 },
  'GST/HST': { CA: null },
  'Sales tax': { US: null },
  // prettier-ignore
  VAT: {
    AT: 20, BE: 21, BG: 20, CH: 8.1, CY: 19, CZ: 21, DE: 19, DK: 25, EE: 24, ES: 21, FI: 25.5, FR: 20, GB: 20, GR: 24, HR: 25,
    HU: 27, IE: 23, IM: 20, IT: 22, LT: 21, LU: 17, LV: 21, MC: 20, MT: 18, NL: 21, NO: 25, PL: 23, PT: 23, RO: 21, SE: 25,
    SI: 22, SK: 23, ZA: 15,
  },
};

/** Names of today that lists of countries don't have yet. */
const formerNames: Readonly<Record<string, string>> = {
  'Czech Republic': 'CZ',
  'Hong Kong': 'HK',
  Macau: 'MO',
  Macedonia: 'MK',
  Palestine: 'PS',
  Reunion: 'RE',
  Swaziland: 'SZ',
  Turkey: 'TR',
  UK: 'GB',
  USA: 'US',
  'United States of America': 'US',
  'Virgin Islands (US)': 'VI',
};

let codes: Map<string, string> | null = null;

/** "GB" for "United Kingdom" */
export function countryCode(name: string | null | undefined): string | null {
  if (!codes) {
    const names = new Intl.DisplayNames('en', { type: 'region', fallback: 'none' });
    const letters = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'];
    const all = letters.flatMap((a) => letters.map((b) => a + b));
    // Countries that have ended share a name with their successors
    const lasting = all.filter((code) => new Intl.Locale('und', { region: code }).region === code);
    codes = new Map([...Object.entries(formerNames), ...lasting.map((code): [string, string] => [names.of(code) ?? '', code])]);
  }
  return (name && codes.get(name)) || null;
}

export interface CountryPrices {
  /** Null where it is none of those that a location can have. */
  currency: Currency | null;
  taxName: string | null;
  taxRate: number | null;
}

export function pricesIn(country: string | null | undefined): CountryPrices {
  const code = countryCode(country) ?? '';
  const currency = (Object.keys(usedIn) as Currency[]).find((one) => usedIn[one].split(' ').includes(code)) ?? null;
  const taxName = Object.keys(taxes).find((name) => code in taxes[name]!) ?? null;
  return { currency, taxName, taxRate: (taxName && taxes[taxName]![code]) || null };
}

/** Whether whoever sells there has to take another country's money. */
export const lacksCurrency = (country: string | null | undefined) => !!countryCode(country) && !pricesIn(country).currency;
