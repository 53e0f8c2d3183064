/** Recurring times (scheduling, like cron) that respect time zones and summer time. */

import { minutesOf, splitTime } from './opening-hours.ts';
import { isZone, momentOf, shownAt } from './time-zones.ts';

/** What comes again at a time of day: every day, on a weekday (0 is Sunday), or on a day of the month. */
interface ReminderRecurrence {
  daily: boolean;
  weekly: number | null;
  monthly: number | null;
  /** Hour and minute, as "9:5". */
  time: string | null;
}

/** The same on the clocks of a zone. */
interface LocalRecurrence extends ReminderRecurrence {
  zone: string;
}

/** The part of a record that says when it is due. Pages read `recurrance` and `hhmmutc`, which are in UTC. */
export interface Schedule {
  type: 'single' | 'recurring';
  /** When a single one is due. */
  time: Date | null;
  recurrance: ReminderRecurrence;
  hhmmutc: string | null;
  /** What people chose for a recurring one. Nine o'clock stays nine in summer. Without it, UTC counts. */
  local?: LocalRecurrence | null;
}

/** What people pick. */
export interface Picked {
  type: Schedule['type'];
  time: Date | null;
  recurranceMode: 'daily' | 'weekly' | 'monthly';
  /** 1 is Monday, 7 is Sunday. */
  weekday: number | null;
  /** A month that lacks it has its last day instead. */
  monthday: number | null;
  recurranceTime: string | null;
}

const never: ReminderRecurrence = { daily: false, weekly: null, monthly: null, time: null };

/** How often it comes. Sunday is a 0, and a day like the others. */
export const rhythms = ({ recurrance }: Pick<Schedule, 'recurrance'>) => {
  const { daily, weekly, monthly } = recurrance ?? never;
  return [daily && 'daily', weekly != null && 'weekly', monthly != null && 'monthly'].filter((rhythm) => rhythm !== false);
};

/** A moment's hour and minute in UTC, as "23:5". */
export const utcTime = (moment: Date) => splitTime(moment.getUTCHours(), moment.getUTCMinutes());

/** The time in the day, week or month of a moment, or so many days, weeks or months later. */
function timeIn({ daily, weekly, monthly, time, zone }: LocalRecurrence, moment: Date, later = 0): Date | null {
  const minutes = minutesOf(time);
  if (minutes === null) return null;
  const now = shownAt(moment, zone);
  const [year, month, date] = [now.getUTCFullYear(), now.getUTCMonth(), now.getUTCDate()];
  const at = (month: number, date: number) => momentOf(Date.UTC(year, month, date, 0, minutes), zone);
  if (monthly !== null) return at(month + later, Math.min(monthly, new Date(Date.UTC(year, month + later + 1, 0)).getUTCDate()));
  if (weekly !== null) return at(month, date - now.getUTCDay() + weekly + 7 * later);
  return daily ? at(month, date + later) : null;
}

/** The first time after a moment. */
function timeAfter(recurrence: LocalRecurrence, moment: Date): Date | null {
  for (let later = 0; ; later++) {
    const time = timeIn(recurrence, moment, later);
    if (!time || time > moment) return time;
  }
}

const recurrenceOf = ({ local, recurrance }: Schedule): LocalRecurrence => local ?? { ...recurrance, zone: 'UTC' };

/** When a record is due next, counted from its last run. What is missed is still due. */
export const nextTime = (record: Schedule, since: Date): Date | null =>
  record.type === 'single' ? record.time : timeAfter(recurrenceOf(record), since);

/** A recurrence as it reads on the clocks of a zone, where this is one of its times. */
function readIn(zone: string, { daily, weekly, monthly }: ReminderRecurrence, time: Date): ReminderRecurrence {
  const shown = shownAt(time, zone);
  return {
    daily,
    weekly: weekly === null ? null : shown.getUTCDay(),
    monthly: monthly === null ? null : shown.getUTCDate(),
    time: utcTime(shown),
  };
}

/** The fields in UTC for one time of a recurring record. They change with summer time, and with the lengths of months. */
function inUtc(recurrence: ReminderRecurrence, time: Date) {
  const recurrance = readIn('UTC', recurrence, time);
  return { recurrance, hhmmutc: recurrance.time };
}

/** The fields in UTC as the next time has them. */
export function renewed(record: Schedule, since: Date): Partial<Schedule> {
  const next = record.type === 'recurring' && record.local ? nextTime(record, since) : null;
  return next ? inUtc(record.local!, next) : {};
}

/** From what somebody has picked on a device in this zone to what is stored. Null while something is missing. */
export function scheduleOf(picked: Picked, zone: string, now = new Date()): Required<Schedule> | null {
  const { type, time, recurranceMode: mode, weekday, monthday } = picked;
  if (type === 'single') return time && { type, time, recurrance: never, hhmmutc: utcTime(time), local: null };
  const local: LocalRecurrence = {
    daily: mode === 'daily',
    weekly: mode === 'weekly' && weekday ? weekday % 7 : null,
    monthly: mode === 'monthly' ? monthday : null,
    time: picked.recurranceTime,
    zone,
  };
  const first = timeIn(local, now);
  return first && { type, time: null, ...inUtc(local, first), local };
}

/** From what is stored to how it reads on a device in this zone. */
export function pickedOf(record: Schedule, zone: string, now = new Date()): Picked {
  const recurrence = recurrenceOf(record);
  const next = recurrence.zone !== zone && record.type === 'recurring' ? timeAfter(recurrence, now) : null;
  const { weekly, monthly, time } = next ? readIn(zone, recurrence, next) : recurrence;
  return {
    type: record.type,
    time: record.time,
    recurranceMode: weekly !== null ? 'weekly' : monthly !== null ? 'monthly' : 'daily',
    weekday: weekly === null ? null : weekly || 7,
    monthday: monthly,
    recurranceTime: time,
  };
}

const isWhole = (value: unknown, from: number, to: number) => Number.isInteger(value) && Number(value) >= from && Number(value) <= to;

function isRecurrence({ daily, weekly, monthly, time }: ReminderRecurrence): boolean {
  const chosen = [daily === true, weekly !== null && isWhole(weekly, 0, 6), monthly !== null && isWhole(monthly, 1, 31)];
  return chosen.filter(Boolean).length === 1 && typeof time === 'string' && minutesOf(time) !== null;
}

/** Whether a record from anywhere says when it is due. */
export function isSchedule({ type, time, recurrance, local }: Partial<Schedule>): boolean {
  if (type === 'single') return time instanceof Date && !Number.isNaN(time.getTime());
  return type === 'recurring' && isRecurrence(recurrance ?? never) && (!local || (isRecurrence(local) && isZone(local.zone)));
}
