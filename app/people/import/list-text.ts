import { countryCode } from '#domain/country-prices';

/** What spreadsheets on Windows write in where Western letters aren't enough, unless they are told otherwise. */
const writtenIn: Readonly<Record<string, string>> = {
  'windows-874': 'TH',
  'windows-1250': 'AL BA CZ HR HU ME PL RO SI SK',
  'windows-1251': 'BG BY KG KZ MK MN RS RU UA',
  'windows-1253': 'CY GR',
  'windows-1254': 'AZ TR',
  'windows-1255': 'IL',
  'windows-1256': 'AE BH DZ EG IQ IR JO KW LB LY MA OM PK PS QA SA SY TN YE',
  'windows-1257': 'EE LT LV',
  'windows-1258': 'VN',
  big5: 'HK MO TW',
  'euc-kr': 'KR',
  gbk: 'CN',
  shift_jis: 'JP',
};

const foreign = String.raw`(?!\p{Script=Latin})\p{L}`;
/** What shows that a text is read wrongly. No name has it. */
const misread = new RegExp(
  [
    // Letters of two scripts side by side
    String.raw`\p{Script=Latin}(?=${foreign})|${foreign}(?=\p{Script=Latin})`,
    // Capitals with an accent, or signs, inside of words
    String.raw`\p{L}(?![A-Z])\p{Lu}(?=\p{Ll})|\p{L}[^\0-\x7f\p{L}\p{M}’](?=\p{L})`,
    String.raw`[\x80-\x9f]`,
  ].join('|'),
  'gu',
);

function read(bytes: Uint8Array, encoding: string): string | null {
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes);
  } catch {
    return null;
  }
}

/** The text of a list, whatever program of this country has written it. Only Unicode says so in the file. */
export function listText(bytes: Uint8Array, country: string | null | undefined): string {
  const [first, second] = bytes;
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  const unicode = read(bytes, 'utf-8');
  if (unicode !== null) return unicode;
  const code = countryCode(country);
  const own = Object.keys(writtenIn).filter((encoding) => code && writtenIn[encoding]!.includes(code));
  const readings = [...own, 'windows-1252', 'shift_jis', 'macintosh'].flatMap((encoding) => {
    const text = read(bytes, encoding);
    return text === null ? [] : { text, faults: text.match(misread)?.length ?? 0 };
  });
  return readings.reduce((best, one) => (one.faults < best.faults ? one : best)).text;
}
