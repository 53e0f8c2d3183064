import dayjs, { type Dayjs } from 'dayjs';
import advancedFormat from 'dayjs/plugin/advancedFormat.js';
import relativeTime from 'dayjs/plugin/relativeTime.js';
import timezone from 'dayjs/plugin/timezone.js';
import utc from 'dayjs/plugin/utc.js';
import { knownZone, shownAt } from './time-zones.ts';

dayjs.extend(utc);
dayjs.extend(timezone);
dayjs.extend(advancedFormat);
dayjs.extend(relativeTime);

/** The date library (dayjs) with time zones, for app and backend alike. */
export { dayjs, type Dayjs };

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
 * How a date is written for people: "Mon 4 Jan, 6:00 PM", with the year when it isn't this one. The zone is that of the place; without
 * one, the device's own. A day without a time stays alone.
 */
export function dateText(date: Date | null | undefined, zone?: string | null, only?: 'day' | 'time', now = new Date()): string {
  if (!date || isNaN(date.getTime())) return '';
  const [shown, today] = [date, now].map((moment) => dayjs.utc(shownAt(moment, knownZone(zone)))) as [Dayjs, Dayjs];
  const [day, time] = [shown.format(shown.year() === today.year() ? 'ddd D MMM' : 'ddd D MMM YYYY'), shown.format('h:mm A')];
  return only === 'day' || dayIn(date) ? day : only === 'time' ? time : `${day}, ${time}`;
}
