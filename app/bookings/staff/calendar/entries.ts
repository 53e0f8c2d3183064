import { type BookableItem, type BookableRecord, blockedOut, itemsOf, withItems } from '#domain/bookables';
import type { BookingRecord } from '#domain/bookings';
import { peopleOf } from '#domain/capacity';
import { dayjs } from '#domain/dates';
import { lengthsOf, pausesOn } from '#domain/free-times';
import { minutesOf, weekOf } from '#domain/opening-hours';
import type { Hours } from '#domain/opening-state';
import { darken, isDark, lighten } from '#domain/theme';
import { knownZone, midnightAt, momentOf } from '#domain/time-zones';
import { fullName, nameOf } from '#domain/user-records';
import { colorIn, hexOf } from '#domain/colors';
import type { ListedBookable } from '../../bookables.service';

export type CalendarView = 'day' | 'week';

export interface Period {
  start: Date;
  end: Date;
}

export interface SummaryCalendarEvent extends Period {
  title: string;
  /** Of the border and of the ground. */
  color: { primary: string; secondary: string };
  meta: {
    type: 'calendar' | 'class' | 'event' | 'hours' | 'recurringUnavailable' | 'placeholder';
    eid: string;
    bookableId?: string;
    bookableItemId?: string;
    /** Whose appointment it is a part of. */
    booking?: BookingRecord;
    /** Who comes. */
    person?: string;
  };
}

/** `bookingPlaceholders/{id}`: time of a calendar that staff have blocked out. */
export interface BookingPlaceholderRecord extends Period {
  id: string;
  title?: string | null;
  bookable: string;
}

const minute = 60_000;
const day = 24 * 60 * minute;
const closed = { primary: '#f8f8f8', secondary: '#cccccc' };
const off = { primary: '#333333', secondary: '#f8f8f8' };

export interface ColoredBookable extends ListedBookable {
  color: string;
}

/** Those that have no colour by staff get one, which stays theirs. It is unlike the ones before. */
export function drawColors(
  bookables: readonly Pick<BookableRecord, 'id' | 'staffCalendarColor'>[],
  drawn: ReadonlyMap<string, string> = new Map(),
): ReadonlyMap<string, string> {
  const colors = new Map(drawn);
  for (const { id, staffCalendarColor } of bookables) {
    if (staffCalendarColor || colors.has(id)) continue;
    colors.set(id, hexOf(colorIn(`hsl(${(200 + colors.size * 137.5) % 360}, 60%, 72%)`)!));
  }
  return colors;
}

const colorsOf = ({ color }: ColoredBookable) => ({ primary: color, secondary: isDark(color) ? darken(color, 0.2) : lighten(color, 0.2) });

/** What is read of bookings. Those of the present week begin today. */
export function returnPeriodStartEnd(view: CalendarView, date: Date, today: Date): Period {
  const [start, end] = [dayjs(date).startOf(view).toDate(), dayjs(date).endOf(view).toDate()];
  return { start: view === 'week' && start < today && today < end ? today : start, end };
}

/** Whether it begins after a moment, or still goes on then. */
export const reaches = ({ start, end }: Period, moment: Date): boolean => start >= moment || end > moment;

/** The appointments of a calendar, among those of all. What is only asked for takes no time yet, and shows until it is over or somebody else's. */
export function appointments(bookable: ColoredBookable, bookings: readonly BookingRecord[], now: Date): SummaryCalendarEvent[] {
  const color = colorsOf(bookable);
  const pale = { ...color, secondary: lighten(color.secondary, 0.3) };
  return bookings.flatMap((booking) => {
    const { id, startTime, bookableItem } = booking;
    if (booking.bookableId !== bookable.id || !startTime) return [];
    const end = booking.endTime ?? startTime;
    const meta = { type: 'calendar', eid: id, bookableId: bookable.id, booking } as const;
    const { gap, second, after } = lengthsOf(bookableItem ?? {}, booking.bookable?.ongoingOptions?.baseIntervalMins ?? 0);
    const later = (title: string, mark: string, from: number, length: number): SummaryCalendarEvent => ({
      title,
      color: pale,
      meta: { ...meta, eid: id + mark },
      start: new Date(end.getTime() + from * minute),
      end: new Date(end.getTime() + (from + length) * minute),
    });
    const person = fullName(booking) || booking.email ? nameOf(booking) : '';
    const title = person ? `${bookable.name} (${person})` : bookable.name;
    if (booking.status === 'request') {
      const asked = (name: string) => name && `To confirm: ${name}`;
      return end > now && !booking.inVain
        ? [{ title: asked(title), start: startTime, end, color: pale, meta: { ...meta, person: asked(person) } }]
        : [];
    }
    return [
      { title, start: startTime, end, color, meta: { ...meta, person } },
      ...(gap || second ? [later('Split', 'sp', gap, second)] : []),
      ...(after ? [later('PostPrep', 'pp', 0, after)] : []),
    ];
  });
}

const numbered = (number: number | null | undefined, name: string, isOff: boolean | null | undefined) =>
  `${number ? `(${number}) ` : ''}${name}${isOff ? ' (disabled)' : ''}`;

/** What a class or an event has ahead, from today on, with the places that are taken. Last night's may still go on. */
export function occurrences(bookable: ColoredBookable, today: Date): SummaryCalendarEvent[] {
  const { id: bookableId, name, type, disabled, eventOptions } = bookable;
  const color = colorsOf(bookable);
  if (type === 'event') {
    const { startTime: start, endTime } = eventOptions;
    const number = itemsOf(bookable).reduce((sum, item) => sum + (item.number ?? 0), 0);
    const title = numbered(number, name, disabled);
    const meta = { type, eid: bookableId, bookableId };
    return start ? [{ title, start, end: endTime ?? start, color: disabled ? off : color, meta }] : [];
  }
  const isAhead = (item: BookableItem): item is BookableItem & { startTime: Date } =>
    !!item.startTime && reaches({ start: item.startTime, end: item.endTime ?? item.startTime }, today);
  return itemsOf(bookable)
    .filter(isAhead)
    .map(({ id, name: itemName, number, full, startTime, endTime }) => ({
      title: numbered(number, itemName || name, full),
      start: startTime,
      end: endTime ?? startTime,
      color: full ? off : color,
      meta: { type: 'class', eid: id, bookableId, bookableItemId: id },
    }));
}

/** The same of one that staff have deleted: only its bookings tell who still comes. */
export function formerOccurrences(bookable: ColoredBookable, bookings: readonly BookingRecord[], today: Date): SummaryCalendarEvent[] {
  const items = new Map<string, BookableItem>();
  for (const booking of bookings) {
    const { bookableItem, bookableItemId: id, startTime, endTime } = booking;
    if (booking.bookableId !== bookable.id || booking.status !== 'confirmed') continue;
    const name = `${bookableItem?.name || ''} (no longer offered)`.trim();
    const number = (items.get(id)?.number ?? 0) + peopleOf(booking);
    items.set(id, { id, name, price: null, startTime, endTime, number });
  }
  return items.size ? occurrences(withItems(bookable, [...items.values()]), today) : [];
}

/** The days of a location that a period touches, as its clocks show their midnights. */
function daysIn({ start, end }: Period, zone: string): number[] {
  const first = midnightAt(start, zone);
  return Array.from({ length: (midnightAt(end, zone) - first) / day + 1 }, (_, i) => first + i * day);
}

/** When the location is open, and what is closed before and after. */
export function openingTimes(period: Period, location: Omit<Hours, 'openingHoursSplits'> | undefined) {
  const zone = knownZone(location?.openingHoursTz);
  const week = weekOf(location?.openingHours ?? null);
  const days = daysIn(period, zone).map((date) => {
    const { open, close } = week[new Date(date).getUTCDay()]!;
    const [opens, closes] = [open, close].map((time) => minutesOf(time) ?? 12 * 60) as [number, number];
    return [0, opens, closes, 24 * 60].map((minutes) => momentOf(date + minutes * minute, zone)) as [Date, Date, Date, Date];
  });
  const shut = (start: Date, end: Date): SummaryCalendarEvent => ({
    title: 'Closed',
    start,
    end,
    color: closed,
    meta: { type: 'hours', eid: `closed ${start.getTime()}` },
  });
  return {
    open: days.filter(([, open, close]) => open < close).map(([, start, end]): Period => ({ start, end })),
    closed: days.flatMap(([begins, open, close, ends]) => [shut(begins, open), shut(close, ends)]),
  };
}

/** When a calendar takes no appointments, week for week. What is over isn't shown any more. */
export function defineRecurringUnavilabilityEvents(
  { id: bookableId, ongoingOptions }: BookableRecord,
  period: Period,
  locationZone: string | undefined,
  now: Date,
): SummaryCalendarEvent[] {
  const zone = knownZone(locationZone);
  // the night before may reach into the first day
  const days = daysIn({ start: new Date(period.start.getTime() - day), end: period.end }, zone);
  return (ongoingOptions.recurringUnavailable ?? []).flatMap((pause) =>
    days.flatMap((date) =>
      pausesOn(new Date(date).getUTCDay(), [pause])
        .filter(([from]) => from >= 0 && from < 24 * 60)
        .map(([from, to]) => [from, to].map((minutes) => momentOf(date + minutes * minute, zone)) as [Date, Date])
        .filter(([, end]) => end > now)
        .map(([start, end]): SummaryCalendarEvent => ({
          title: `Recurring unavailability: ${pause.name}`,
          start: start < now ? now : start,
          end,
          color: blockedOut,
          meta: { type: 'recurringUnavailable', eid: `${pause.id} ${date}`, bookableId },
        })),
    ),
  );
}

export const placeholderEvent = ({ id, title, start, end, bookable }: BookingPlaceholderRecord): SummaryCalendarEvent => ({
  title: title || 'Placeholder',
  start,
  end,
  color: blockedOut,
  meta: { type: 'placeholder', eid: id, bookableId: bookable },
});

/** The free time around a moment, between what ends before it and what begins after it. */
export function gapAround(moment: Date, events: readonly Period[]): Period {
  const away = (other: Date) => Math.trunc((other.getTime() - moment.getTime()) / minute);
  const before = events.map(({ end }) => away(end)).filter((minutes) => minutes <= 0);
  const after = events.map(({ start }) => away(start)).filter((minutes) => minutes > 0);
  return {
    start: new Date(moment.getTime() + Math.max(-100_000, ...before) * minute),
    end: new Date(moment.getTime() + Math.min(24 * 60, ...after) * minute),
  };
}
