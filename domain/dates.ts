import dayjs, { type Dayjs } from 'dayjs';
import advancedFormat from 'dayjs/plugin/advancedFormat.js';
import relativeTime from 'dayjs/plugin/relativeTime.js';
import timezone from 'dayjs/plugin/timezone.js';
import utc from 'dayjs/plugin/utc.js';
import { homeZone } from './home-zone.ts';
import { has24Hours } from './hours.ts';
import { knownZone, shownAt, zoneAbbreviation, zoneOffset } from './time-zones.ts';

dayjs.extend(utc);
dayjs.extend(timezone);
dayjs.extend(advancedFormat);
dayjs.extend(relativeTime);

/** The date library (dayjs) with time zones, for app and backend alike. */
export { dayjs, type Dayjs };

/** As `now` of `dateText`: the year is written in any case, on what is kept for years. */
export const withYear = new Date(0);

const sameEverywhere = 'T10:30:30.000Z';

/**
 * A day without a time, such as "2030-05-01", as it is stored: at this moment the clocks show the same day from Hawaii to New Zealand. No
 * picker offers it.
 */
export const dayAlone = (day: string) => new Date(day + sameEverywhere);

/** The day, where a date stands for nothing else. */
export function dayIn(date: Date): string | null {
  const text = date.toJSON();
  return text?.endsWith(sameEverywhere) ? text.slice(0, -sameEverywhere.length) : null;
}

/**
 * How a date is written for people: "Mon 4 Jan, 6:00 PM" or "Mon 4 Jan, 18:00", with the year when it isn't this one. The zone is that of
 * the place; without one, the device's own, which is named where the business's clocks show something else. A day without a time stays
 * alone.
 */
export function dateText(date: Date | null | undefined, zone?: string | null, only?: 'day' | 'time', now = new Date()): string {
  if (!date || isNaN(date.getTime())) return '';
  const known = knownZone(zone);
  const [shown, today] = [date, now].map((moment) => dayjs.utc(shownAt(moment, known))) as [Dayjs, Dayjs];
  const day = shown.format(shown.year() === today.year() ? 'ddd D MMM' : 'ddd D MMM YYYY');
  const time = shown.format(has24Hours(known) ? 'HH:mm' : 'h:mm A');
  if (only === 'day' || dayIn(date)) return day;
  return (only === 'time' ? time : `${day}, ${time}`) + (zone ? '' : whoseClocks(date, known, homeZone()));
}

/** Behind a time: " AEDT" where the clocks of another zone show something else. */
export const whoseClocks = (date: Date, zone: string, other: string) =>
  zoneOffset(date, zone) === zoneOffset(date, other) ? '' : ` ${zoneAbbreviation(date, zone)}`;
