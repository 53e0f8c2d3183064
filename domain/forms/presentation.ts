/** How form answers are written for people. */

import { type Dayjs, dayjs } from '../dates.ts';
import { has24Hours } from '../hours.ts';
import { type Asked, chosenLabels, selectKind, settingOf, textOfAnswer } from './fields.ts';
import type { FieldType, FormField } from './form.ts';

/** What a date field can ask for, and how that is written. */
const formats = {
  date: 'D MMMM YYYY',
  'date-time': 'D MMMM YYYY, h:mm a',
  month: 'MMMM',
  'month-year': 'MMMM YYYY',
  time: 'h:mm a',
  'time-date': 'h:mm a, D MMMM YYYY',
  year: 'YYYY',
} as const;

export type Presentation = keyof typeof formats;

export function presentationOf(field: Pick<FormField, 'configurations'>, usual: Presentation = 'date'): Presentation {
  const set = settingOf(field, 'presentation') ?? '';
  return Object.hasOwn(formats, set) ? (set as Presentation) : usual;
}

export const hasTime = (presentation: Presentation) => formats[presentation].includes('h:');

/** Whether an answer is a day without a time. Where staff haven't said what they ask for, some may pick a time. */
export function isDay(field: Pick<FormField, 'configurations'>, date: Dayjs): boolean {
  return settingOf(field, 'presentation') ? !hasTime(presentationOf(field)) : date.isSame(date.startOf('day'));
}

export function writtenDate(field: Pick<FormField, 'configurations' | 'value'>): string {
  const date = dayjs(field.value as string);
  if (!field.value || !date.isValid()) return String(field.value ?? '');
  const format = formats[presentationOf(field)];
  return date.format(has24Hours() ? format.replace('h:mm a', 'HH:mm') : format);
}

const currencyDisplays: Record<string, string> = { code: 'code', symbol: 'symbol', 'symbol-narrow': 'narrowSymbol' };

/** What stands before an amount. Some staff have set a sign of their own. */
function signOf(currency: string, display: string): string {
  const currencyDisplay = currencyDisplays[display];
  if (!currencyDisplay) return display;
  if (!/^[a-z]{3}$/i.test(currency)) return currency;
  const format = new Intl.NumberFormat('en-US', { style: 'currency', currency, currencyDisplay } as Intl.NumberFormatOptions);
  return format.formatToParts(0).find(({ type }) => type === 'currency')!.value;
}

/** The answer as an amount, where the field has a currency. Nothing where the answer or a setting can't be read. */
export function writtenAmount(field: Pick<FormField, 'configurations' | 'value'>): string | null {
  const currency = settingOf(field, 'currency');
  const amount = parseFloat(String(field.value));
  const digits = /^(\d+)?\.(?:(\d+)(?:-(\d+))?)?$/.exec(settingOf(field, 'currency-digits') ?? '1.2-2');
  if (!currency || !digits || amount !== Number(field.value)) return null;
  const [, whole = 1, least = 2, most = Math.max(2, +least)] = digits;
  const lengths = { minimumIntegerDigits: +whole, minimumFractionDigits: +least, maximumFractionDigits: +most };
  try {
    const dollars = new Intl.NumberFormat('en-US', { style: 'currency', currency: 'USD', ...lengths });
    // As text, 1.005 is rounded as on paper
    return dollars.format(`${amount}`).replace('$', () => signOf(currency, settingOf(field, 'currency-step') ?? 'symbol'));
  } catch {
    return null;
  }
}

/** The answer as a line of text. */
export function readableAnswer(field: Pick<Asked, 'type' | 'configurations' | 'value'>): string {
  if (selectKind(field)) return chosenLabels(field).join(', ');
  return field.type === 'date' ? writtenDate(field) : textOfAnswer(field.value);
}

/** What an overview says of an answer; null where there is none yet. */
export function shortAnswer(field: Pick<Asked, 'type' | 'configurations' | 'value'>): string | null {
  const { type, value } = field;
  if (!value || (Array.isArray(value) && !value.length)) return null;
  if (type === 'array') return String((value as unknown[]).length);
  return (type && inShort[type]) ?? readableAnswer(field);
}

const inShort: Partial<Record<FieldType, string>> = { signature: 'signed', image: 'image', file: 'file', map: 'added', toggle: 'yes' };
