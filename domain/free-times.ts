/** Free appointment times (availability slots) of a calendar. */

import type { BookableItem, BookableRecord, RecurringUnavailability } from './bookables.ts';
import type { BookingRecord } from './bookings.ts';
import { minutesOf, weekOf, weekdays } from './opening-hours.ts';
import type { Hours } from './opening-state.ts';
import { knownZone, midnightAt, momentOf, shownAt, zoneOffset } from './time-zones.ts';

/** Everything that takes up time in a calendar. All its appointment types share it. */
export interface Calendar {
  bookable: Pick<BookableRecord, 'ongoingOptions'>;
  location: Hours;
  /** What staff have blocked out. */
  placeholders: readonly { start?: Date; end?: Date }[];
  /** The confirmed ones. A request takes no time yet. */
  bookings: readonly Pick<BookingRecord, 'startTime' | 'endTime' | 'bookableItem'>[];
}

type Stretch = readonly [from: number, to: number];

const minute = 60_000;
const day = 24 * 60 * minute;
const count = (value: unknown) => Math.max(0, Math.floor(Number(value) || 0));

const meets = ([from, to]: Stretch, start: number, end: number) => from < end && start < to;

/** The parts of an appointment in minutes: `length`, then perhaps a `gap` and a `second` part, with preparation `after`. */
export function lengthsOf(item: Partial<BookableItem>, interval: number) {
  const minutes = (intervals: unknown) => count(intervals) * interval;
  return {
    length: minutes(item.bookingLength),
    gap: minutes(item.splitBookingGap),
    second: minutes(item.splitBookingLength),
    after: minutes(item.postBookingPrepLength),
  };
}

/** The parts in which the customer is there, and the parts that keep the calendar busy. */
function partsOf(item: BookableItem, interval: number) {
  const { length, gap, second, after } = lengthsOf(item, interval);
  const there: Stretch[] = second ? [[0, length], [length + gap, length + gap + second]] : [[0, length]]; // prettier-ignore
  const busy: Stretch[] = after ? [...there, [length, length + after]] : there;
  return { length, there, busy };
}

/** An index of time ranges by day, for quick overlap tests. */
class ByDay {
  private readonly days = new Map<number, Stretch[]>();

  add([from, to]: Stretch) {
    if (!(from < to) || to - from > 3650 * day) return;
    for (let n = Math.floor(from / day); n * day < to; n++) this.days.set(n, [...(this.days.get(n) ?? []), [from, to]]);
  }

  /** Whether any part of an appointment overlaps. Parts are in minutes from `start`. */
  meets(parts: readonly Stretch[], start: number): boolean {
    return parts.some(([after, until]) => {
      const [from, to] = [start + after * minute, start + until * minute];
      for (let n = Math.floor(from / day); n * day < to; n++) if (this.days.get(n)?.some((one) => meets(one, from, to))) return true;
      return false;
    });
  }
}

/** The weekly breaks on a weekday, in minutes since midnight. A break from the night before may reach into it. */
export function pausesOn(weekday: number, unavailable: readonly RecurringUnavailability[]): Stretch[] {
  return unavailable.flatMap(({ day: name, start, duration }) => {
    const [at, from] = [weekdays.indexOf(name), minutesOf(start)];
    if (at < 0 || from === null || !(Number(duration) > 0)) return [];
    const distance = (at - weekday) * 24 * 60;
    return [-7, 0, 7].map((days): Stretch => {
      const begins = distance + days * 24 * 60 + from;
      return [begins, begins + Number(duration)];
    });
  });
}

/** Returns a function that lists free times. The index is built once for all items. */
export function timesIn({ bookable, location, placeholders, bookings }: Calendar): (item: BookableItem, from: Date, until: Date) => Date[] {
  const { baseIntervalMins, recurringUnavailable } = bookable.ongoingOptions;
  const interval = count(baseIntervalMins) || 15;
  const zone = knownZone(location.openingHoursTz);
  const week = weekOf(location.openingHours);

  const [taken, blocked] = [new ByDay(), new ByDay()];
  // those of other systems may lack one, and block nothing
  for (const { start, end } of placeholders) {
    if (start instanceof Date && end instanceof Date) blocked.add([start.getTime(), end.getTime()]);
  }
  for (const { startTime, endTime, bookableItem } of bookings) {
    if (!startTime) continue;
    const start = startTime.getTime();
    for (const [after, until] of partsOf(bookableItem, interval).busy) taken.add([start + after * minute, start + until * minute]);
    // staff may have made it longer
    if (endTime instanceof Date) taken.add([start, endTime.getTime()]);
  }

  /** UTC offsets by day, or null on days when the clocks change. */
  const offsets = new Map<number, number | null>();
  function offsetOn(date: number): number | null {
    if (!offsets.has(date)) {
      const offset = zoneOffset(new Date(date - day), zone);
      offsets.set(date, offset === zoneOffset(new Date(date + 2 * day), zone) ? offset : null);
    }
    return offsets.get(date)!;
  }

  return (item, from, until) => {
    const { length, there, busy } = partsOf(item, interval);
    if (!length) return [];
    const free: Date[] = [];
    const last = midnightAt(until, zone);
    for (let date = midnightAt(from, zone); date <= last; date += day) {
      const weekday = new Date(date).getUTCDay();
      const hours = week[weekday]!;
      const isAlwaysOpen = hours.open === '00:01' || hours.close === '23:59';
      const [opens, closes] = isAlwaysOpen ? [0, 24 * 60] : [minutesOf(hours.open), minutesOf(hours.close)];
      if (opens === null || closes === null || opens >= closes) continue;
      const pauses = pausesOn(weekday, recurringUnavailable ?? []);
      const split = location.openingHoursSplits?.[weekday];
      const [breaks, ends] = [minutesOf(split?.start), minutesOf(split?.end)];
      if (breaks !== null && ends !== null) pauses.push([breaks, ends]);

      const offset = offsetOn(date);
      for (let at = opens; at + length <= closes; at += interval) {
        const isAway = ([after, until]: Stretch) => at + until > closes || pauses.some((pause) => meets(pause, at + after, at + until));
        if (there.some(isAway)) continue;
        const shown = date + at * minute;
        const start = offset === null ? momentOf(shown, zone).getTime() : shown - offset;
        // an hour that the clocks skip
        if (offset === null && shownAt(new Date(start), zone).getTime() !== shown) continue;
        if (start < from.getTime() || start > until.getTime()) continue;
        if (!blocked.meets(there, start) && !taken.meets(busy, start)) free.push(new Date(start));
      }
    }
    return free;
  };
}

/** All possible start times, in steps of the calendar's interval from the opening on. */
export const freeTimes = (item: BookableItem, calendar: Calendar, from: Date, until: Date): Date[] => timesIn(calendar)(item, from, until);

/** Free times are stored in the calendar's record, so there has to be a limit. */
const mostWeeks = 104;

/** How far ahead members book. */
export const bookableUntil = ({ ongoingOptions }: Pick<BookableRecord, 'ongoingOptions'>, now: Date): Date =>
  new Date(now.getTime() + Math.min(count(ongoingOptions.limitWeeks) || 26, mostWeeks) * 7 * day);
