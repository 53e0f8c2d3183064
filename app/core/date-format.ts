/**
 * Turns a date into text by a format that is either a named style, left to the browser's US
 * English formatting, or a pattern. In a pattern each run of one letter is looked up in `parts`,
 * whose functions get the whole run, because its length decides on padding or on short and long
 * names.
 */
type Part = (date: Date, letters: string) => string;

const digits = (value: number, letters: string) => String(value).padStart(letters.length, '0');
const name = (letters: string) => (letters.length === 5 ? 'narrow' : letters.length === 4 ? 'long' : 'short');

const year: Part = (date, letters) => String(date.getFullYear()).slice(letters.length === 2 ? -2 : 0);
const month: Part = (date, letters) =>
  letters.length < 3 ? digits(date.getMonth() + 1, letters) : date.toLocaleDateString('en-US', { month: name(letters) });

const parts: Record<string, Part> = {
  y: year,
  Y: year,
  M: month,
  L: month,
  d: (date, letters) => digits(date.getDate(), letters),
  E: (date, letters) => date.toLocaleDateString('en-US', { weekday: name(letters) }),
  a: (date) => (date.getHours() < 12 ? 'AM' : 'PM'),
  // Hours 0 and 12 both leave 0, which is written as 12.
  h: (date, letters) => digits(date.getHours() % 12 || 12, letters),
  H: (date, letters) => digits(date.getHours(), letters),
  m: (date, letters) => digits(date.getMinutes(), letters),
  s: (date, letters) => digits(date.getSeconds(), letters),
};

/** A date in the format that staff typed, such as "M/d/yy, h:mm a" or "d 'of' MMMM", or named: "short", "mediumDate", "longTime". */
export function formattedDate(date: Date, format: string): string {
  const [, style, only] = /^(short|medium|long|full)(Date|Time)?$/.exec(format) ?? [];
  if (style) {
    const named = { ...(only !== 'Time' && { dateStyle: style }), ...(only !== 'Date' && { timeStyle: style }) };
    return date.toLocaleString('en-US', named as Intl.DateTimeFormatOptions);
  }
  // Quoted text is matched first, so its letters aren't read as parts: 'o''clock' becomes o'clock,
  // and an empty pair of quotes a single one. Letters without a part stay as typed.
  return format.replace(/'((?:[^']|'')*)'|([A-Za-z])\2*/g, (found, quoted: string | undefined, letter: string) =>
    quoted === undefined ? (parts[letter]?.(date, found) ?? found) : quoted.replaceAll("''", "'") || "'",
  );
}
