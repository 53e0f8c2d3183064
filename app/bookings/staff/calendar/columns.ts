import { dayjs } from '#domain/dates';
import type { Period, SummaryCalendarEvent } from './entries';

/** The first and the last hour that are shown. */
export interface ShownHours {
  dayStartHour: number;
  dayEndHour: number;
}

/** In minutes of the day. */
export interface Placed {
  event: SummaryCalendarEvent;
  from: number;
  to: number;
  /** Which of the `lanes` it has, beside what takes place at the same time. */
  lane: number;
  lanes: number;
}

const segment = 15;

/** What a day has of periods, on the device's clocks. */
function within(date: Date) {
  const [begins, ends] = [0, 1].map((days) => dayjs(date).startOf('day').add(days, 'day').toDate()) as [Date, Date];
  const minutes = (moment: Date) => moment.getHours() * 60 + moment.getMinutes();
  return ({ start, end }: Period): [from: number, to: number] | null =>
    start >= ends || (end <= begins && start < begins) ? null : [start < begins ? 0 : minutes(start), end >= ends ? 24 * 60 : minutes(end)];
}

/** Wide enough for all of these on each of the days. */
export function shownHours(days: readonly Date[], periods: readonly Period[]): ShownHours {
  const parts = days.flatMap((date) => periods.map(within(date)).filter((part) => part !== null));
  return {
    dayStartHour: Math.min(12, ...parts.map(([from]) => Math.floor(from / 60))),
    dayEndHour: Math.max(12, ...parts.map(([, to]) => Math.ceil(to / 60) - 1)),
  };
}

const isBehind = ({ meta }: SummaryCalendarEvent) => meta.type === 'hours' || meta.type === 'recurringUnavailable';

/** One day of the calendar: what lies behind everything else, what takes place, and the quarters of an hour that are free. */
export function columnOf(date: Date, events: readonly SummaryCalendarEvent[], { dayStartHour, dayEndHour }: ShownHours) {
  const [first, last] = [dayStartHour * 60, (dayEndHour + 1) * 60];
  const partOf = within(date);
  const placed = events.flatMap((event): Placed[] => {
    const part = partOf(event);
    if (!part || part[0] >= last || part[1] < first) return [];
    return [{ event, from: Math.max(part[0], first), to: Math.min(part[1], last), lane: 0, lanes: 1 }];
  });
  const free: number[] = [];
  for (let at = first; at < last; at += segment) if (!placed.some(({ from, to }) => from <= at && at + segment <= to)) free.push(at);
  const behind = placed.filter(({ event, from, to }) => isBehind(event) && from < to);
  const front = placed.filter(({ event }) => !isBehind(event));
  return { date, free, behind, front, lanes: spread(front) };
}

/** Where today opens: an hour ago, or with what took place then from its begin on, unless that lasts for half of the day. */
export function beginOfView(placed: readonly Placed[], now: number): number {
  let begin = now - 60;
  for (const { from, to } of placed.toSorted((a, b) => b.from - a.from)) {
    if (from < begin && begin < to && from >= now - 180) begin = from;
  }
  return begin;
}

/** Puts side by side what overlaps, each bookable by itself, and gives the most that stand beside each other. */
function spread(placed: readonly Placed[]): number {
  let most = 1;
  for (const group of overlapping(placed)) {
    let lanes = 0;
    for (const id of new Set(placed.filter((one) => group.includes(one)).map(bookableOf))) {
      const ends: number[] = [];
      for (const one of group.filter((other) => bookableOf(other) === id)) {
        const open = ends.findIndex((end) => end <= one.from);
        const lane = open < 0 ? ends.length : open;
        ends[lane] = readable(one);
        one.lane = lanes + lane;
      }
      lanes += ends.length;
    }
    for (const one of group) one.lanes = lanes;
    most = Math.max(most, lanes);
  }
  return most;
}

const bookableOf = ({ event }: Placed) => event.meta.bookableId;
/** What is short still takes the room that it needs to be read. */
const readable = ({ from, to }: Placed) => Math.max(to, from + segment);

function overlapping(placed: readonly Placed[]): Placed[][] {
  const groups: Placed[][] = [];
  let until = -1;
  for (const one of placed.toSorted((a, b) => a.from - b.from)) {
    if (one.from >= until) groups.push([]);
    groups.at(-1)!.push(one);
    until = Math.max(until, readable(one));
  }
  return groups;
}
