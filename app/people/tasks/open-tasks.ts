import { type Dayjs, dayjs } from '#domain/dates';
import type { StaffTaskRecord } from '#domain/staff-tasks';
import { midnightAt } from '#domain/time-zones';
import { deviceZone } from '#domain/home-zone';

/** An open task among those of all members. Its path tells whom it is about. */
export interface OpenTask extends StaffTaskRecord {
  path: string;
  /** What others have put there; the board only shows it. */
  project?: boolean;
  subtaskDerived?: boolean;
}

/** By their time; those that have none come first. */
export function asOpenTasks(records: readonly StaffTaskRecord[], pathOf: (record: object) => string): OpenTask[] {
  const tasks = records.map((record) => ({
    ...record,
    path: pathOf(record),
    dueTime: (record.dueTime as unknown) instanceof Date ? record.dueTime : null,
  }));
  return tasks.sort((a, b) => Number(a.dueTime) - Number(b.dueTime));
}

/** How far away a day is where the business is: "today", "in 3 days". Tasks are due on a day, so hours don't count. */
export function returnTimeUntil(time: Date | null, now: Date, zone = deviceZone()): string {
  if (!time) return 'no date';
  const [day, today] = [time, now].map((moment) => dayjs.utc(midnightAt(moment, zone))) as [Dayjs, Dayjs];
  if (day.isSame(today)) return 'today';
  return day.isSame(today.add(1, 'day')) ? 'tomorrow' : day.from(today);
}

/** Tasks that are equally far away, under one heading. */
export function byDay(tasks: readonly OpenTask[], now: Date, zone?: string): { heading: string; tasks: OpenTask[] }[] {
  const days = new Map<string, OpenTask[]>();
  for (const task of tasks) {
    const heading = returnTimeUntil(task.dueTime, now, zone);
    days.set(heading, [...(days.get(heading) ?? []), task]);
  }
  return [...days].map(([heading, its]) => ({ heading, tasks: its }));
}

/** From 0 to 1. */
export const returnSubtaskCompletion = ({ subtasks }: Pick<OpenTask, 'subtasks'>): number =>
  subtasks?.length ? subtasks.filter(({ complete }) => complete).length / subtasks.length : 0;
