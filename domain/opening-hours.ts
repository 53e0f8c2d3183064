/** Opening hours: reading, showing and editing them. */

import { has24Hours } from './hours.ts';

/** One weekday's hours, "HH:mm" on the clock of the location. */
export interface OpeningHoursDay {
  day: string;
  open: string;
  close: string;
}

/** A weekday's break: hour and minute without leading zeros, as "9:0" or "13:45". */
export interface OpeningSplit {
  start: string;
  end: string;
}

export const weekdays = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday'];
/** The names of lists, in whatever record, that have a place for each weekday. */
export const weekLists = ['openingHours', 'openingHoursSplits', 'days'];
const closedTimes = { open: '12:00', close: '12:00' };
const alwaysOpenTimes = { open: '00:01', close: '23:59' };

/** All seven days. Those that a record lacks are closed. */
export const weekOf = (days: readonly OpeningHoursDay[] | null): OpeningHoursDay[] =>
  weekdays.map((day, i) => days?.[i] ?? { day, ...closedTimes });

export const newOpeningHours = (): OpeningHoursDay[] =>
  weekdays.map((day, i) => ({ day, ...(i === 0 || i === 6 ? closedTimes : { open: '09:00', close: '18:00' }) }));

/** Minutes since midnight. Hours and breaks are written differently and read alike; null for anything that is no time. */
export function minutesOf(time: string | null | undefined): number | null {
  const parts = /^(\d{1,2}):(\d{1,2})$/.exec(time ?? '');
  return parts && Number(parts[1]) < 24 && Number(parts[2]) < 60 ? Number(parts[1]) * 60 + Number(parts[2]) : null;
}

/** "9:00 AM", as members read all times. */
export const hourText = (time: string) => clockText(hoursOf(time), 'UTC').toUpperCase();

type Times = Pick<OpeningHoursDay, 'open' | 'close'>;
const same = (a: Times, b: Times) => a.open === b.open && a.close === b.close;

/** How staff see a day in the editor. */
export function returnDayHoursDisplay(day: Times): string {
  if (same(day, closedTimes)) return 'closed';
  return same(day, alwaysOpenTimes) ? 'always open' : `${day.open} - ${day.close}`;
}

export const isAlwaysOpen = (week: readonly Times[]) => week.every((day) => same(day, alwaysOpenTimes));

/** How members read a day among a location's opening hours. */
export function openingHoursLine({ day, open, close }: OpeningHoursDay): string {
  if (open === close) return `${day}: closed`;
  return open === alwaysOpenTimes.open || close === alwaysOpenTimes.close
    ? `${day}: Always open`
    : `${day}: ${hourText(open)} - ${hourText(close)}`;
}

// The slider's knobs stand for hours with a fraction: 9.5 is half past nine.

const returnMinutesFromDecimal = (hours: number) => Math.round(60 * (hours - Math.floor(hours)));

const two = (value: number) => String(value).padStart(2, '0');
const timeOf = (hours: number) => `${two(Math.floor(hours))}:${two(returnMinutesFromDecimal(hours))}`;
const hoursOf = (time: string) => (minutesOf(time) ?? 0) / 60;

/** "09:00", also for a break's "9:0". */
export const twoDigits = (time: string) => timeOf(hoursOf(time));

/** Where the knobs of a day's slider stand. */
export const knobsOf = (day: Times) => ({ lower: hoursOf(day.open), upper: hoursOf(day.close) });

function clockText(hours: number, zone?: string): string {
  if (has24Hours(zone)) return timeOf(hours);
  const hour = Math.floor(hours);
  return `${hour % 12 || 12}:${two(returnMinutesFromDecimal(hours))} ${hour % 24 < 12 ? 'am' : 'pm'}`;
}

/** "8:30 am", or "08:30" where people write that. Shown above a knob while it moves. */
export const formatHourPin = (hours: number): string => clockText(hours);

/** The day after its knobs were moved. */
export const changeHour = <T extends Times>(day: T, knobs: { lower: number; upper: number }): T => ({
  ...day,
  open: timeOf(knobs.lower),
  close: timeOf(knobs.upper),
});

/** Closes a day, or opens a closed one. */
export const toggleDay = <T extends Times>(day: T): T => ({
  ...day,
  ...(same(day, closedTimes) ? { open: '08:00', close: '17:00' } : closedTimes),
});

/** Each day turns over by itself, so that a mixed week stays mixed. */
export const toggleAlwaysOpenHours = <T extends Times>(days: readonly T[]): T[] =>
  days.map((day) => ({ ...day, ...(day.open === alwaysOpenTimes.open ? { open: '08:00', close: '18:00' } : alwaysOpenTimes) }));

export const splitTime = (hour: number, minute: number) => `${hour}:${minute}`;

/** The week's breaks with one weekday's changed. A week that never had a break stays without a list. */
export function changeSplit(splits: readonly (OpeningSplit | null)[] | null | undefined, weekday: number, split: OpeningSplit | null) {
  if (!splits && !split) return null;
  return weekdays.map((_, i) => (i === weekday ? split : (splits?.[i] ?? null)));
}
