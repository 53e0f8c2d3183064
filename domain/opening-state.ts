/** Whether a location is open now, in its own time zone. */

import { dayjs, type Dayjs } from './dates.ts';
import type { LocationRecord } from './locations.ts';
import { hourText, minutesOf } from './opening-hours.ts';
import { knownZone, zoneAbbreviation } from './time-zones.ts';
import { deviceZone } from './home-zone.ts';

interface OpeningState {
  /** Before today's opening time. */
  preOpen: boolean;
  open: boolean;
  /** After today's closing time. */
  closed: boolean;
  /** In today's break, when neither of the others holds. */
  withinsplit: boolean;
  todayOpen: Date | null;
  todayClose: Date | null;
  todaySplitStart: Date | null;
  todaySplitEnd: Date | null;
}

export type Hours = Pick<LocationRecord, 'openingHours' | 'openingHoursSplits' | 'openingHoursTz'>;

/**
 * Whether the location is open. Compares local clock times, so it is right on the days when clocks change. A day without valid hours
 * counts as closed.
 */
export function openingState(location: Hours, now: Date): OpeningState {
  const zone = knownZone(location.openingHoursTz);
  const wall = dayjs(now).tz(zone);
  const minute = wall.hour() * 60 + wall.minute();
  const hours = location.openingHours?.[wall.day()];
  const split = location.openingHoursSplits?.[wall.day()];
  const [open, close, start, end] = [hours?.open, hours?.close, split?.start, split?.end].map(minutesOf);

  const within = (from: number | null | undefined, to: number | null | undefined) =>
    from != null && to != null && from <= minute && minute < to;
  const withinsplit = within(start, end);
  return {
    preOpen: open != null && minute < open,
    open: within(open, close) && !withinsplit,
    closed: close == null || minute >= close,
    withinsplit,
    todayOpen: instant(wall, open, zone),
    todayClose: instant(wall, close, zone),
    todaySplitStart: instant(wall, start, zone),
    todaySplitEnd: instant(wall, end, zone),
  };
}

function instant(day: Dayjs, minute: number | null | undefined, zone: string): Date | null {
  if (minute == null) return null;
  const time = [Math.floor(minute / 60), minute % 60].map((part) => String(part).padStart(2, '0')).join(':');
  return dayjs.tz(`${day.format('YYYY-MM-DD')}T${time}`, zone).toDate();
}

/** What people want to know before they set out: "Open until 6:00 PM", "Break until 1:00 PM", "Opens tomorrow at 9:00 AM". */
export function openingNews(location: Hours, now: Date): string {
  const { preOpen, open, closed, withinsplit } = openingState(location, now);
  const wall = dayjs(now).tz(knownZone(location.openingHoursTz));
  const split = location.openingHoursSplits?.[wall.day()];
  if (withinsplit && !preOpen && !closed) return `Break until ${hourText(split!.end)}`;
  if (open) {
    const { close } = location.openingHours[wall.day()]!;
    const minute = wall.hour() * 60 + wall.minute();
    const breakAhead = split && minute < minutesOf(split.start)! && minutesOf(split.start)! < minutesOf(split.end)!;
    if (breakAhead) return `Open until ${hourText(split.start)}`;
    return close === '23:59' ? 'Open all day' : `Open until ${hourText(close)}`;
  }
  for (let ahead = preOpen ? 0 : 1; ahead <= 7; ahead++) {
    const hours = location.openingHours?.[(wall.day() + ahead) % 7];
    const [from, to] = [minutesOf(hours?.open), minutesOf(hours?.close)];
    if (from === null || to === null || from >= to) continue;
    const day = ['', ' tomorrow'][ahead] ?? ` ${wall.add(ahead, 'day').format('dddd')}`;
    return `Opens${day} at ${hourText(hours!.open)}`;
  }
  return 'Closed';
}

/** "09 05 03 am AEST": the clock on the wall of a zone; the device's own without one. */
export function clockText(now: Date, zone: string | null = null): string {
  const known = knownZone(zone);
  return `${dayjs(now).tz(known).format('hh mm ss a')} ${zoneAbbreviation(now, known)}`;
}

/** "in 2 hours", "5 minutes ago" */
export const relativeText = (time: Date | null, now: Date) => (time ? dayjs(time).from(now) : '');

/** "09 00 am AEST": a time of today at the location. */
export function returnFormattedMoment(time: string, zone: string | null, now: Date): string {
  const known = knownZone(zone);
  const at = instant(dayjs(now).tz(known), minutesOf(time), known);
  return at ? `${dayjs(at).tz(known).format('hh mm a')} ${zoneAbbreviation(at, known)}` : '';
}

/** "09 00 am": the device's own time, which names no zone. */
export const returnLocalFormattedMoment = (now: Date) => dayjs(now).tz(deviceZone()).format('hh mm a');

/** Whether a part of the shop is offered now: between its two times, to the minute. */
export function isOfferedAt(
  { timeRestrict, startTime, endTime }: { timeRestrict: boolean; startTime: string; endTime: string },
  now: Date,
  zone: string | undefined,
): boolean {
  if (!timeRestrict) return true;
  const wall = dayjs(now).tz(knownZone(zone));
  const [start, end] = [startTime, endTime].map(minutesOf);
  const minute = wall.hour() * 60 + wall.minute();
  return start != null && end != null && start < minute && minute < end;
}
