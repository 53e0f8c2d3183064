import { type BookableItem, type BookableRecord, itemsOf } from '#domain/bookables';
import { isStillOffered } from '#domain/bookings';
import { hasWaitingList, placesLeft } from '#domain/capacity';
import { byStart } from '#domain/class-rules';
import { dateText } from '#domain/dates';

/** What can be chosen of a bookable, as people read it. */
export interface ItemChoice {
  item: BookableItem;
  /** Stands above the first class of each day. */
  day: string;
  time?: string;
  /** What is left of it, and what it costs. */
  places?: string;
  isTaken?: boolean;
  price?: string;
  disabled: boolean;
}

type Costs = (price: number | null | undefined) => string;

/** Those of the bookable's own type. Classes that have begun are left out, as far as staff let nobody come late. */
export function choicesOf(bookable: BookableRecord, zone: string, now: Date, money: Costs): ItemChoice[] {
  const items = itemsOf(bookable);
  const costs: Costs = (price) => (Number(price) > 0 ? money(price) : '');
  if (bookable.type === 'ongoing') return items.map((item) => appointment(bookable, item, costs));
  if (bookable.type === 'event') return items.map((item) => ticket(bookable, item, now, money));
  return byStart(items)
    .filter(({ startTime }) => startTime && isStillOffered(bookable, startTime, now))
    .map((item) => classOn(bookable, item, zone, now, costs));
}

function appointment({ ongoingOptions }: BookableRecord, item: BookableItem, costs: Costs): ItemChoice {
  const { bookingLength, splitBookingGap, splitBookingLength } = item;
  const intervals = [bookingLength, splitBookingGap, splitBookingLength].reduce<number>((sum, length) => sum + (length ?? 0), 0);
  const length = `${intervals * ongoingOptions.baseIntervalMins} mins`;
  return { item, day: '', places: [costs(item.price), length].filter(Boolean).join(' · '), disabled: !!item.full };
}

/** Null where there is no limit, or where staff keep it to themselves. */
export const shownPlaces = ({ type, hideCapacities }: BookableRecord, item: BookableItem) =>
  type === 'ongoing' || hideCapacities || !item.capacity ? null : placesLeft(item);

export const placesText = (left: number) => `${left} ${left === 1 ? 'place' : 'places'} left`;

function ticket(bookable: BookableRecord, item: BookableItem, now: Date, money: Costs): ItemChoice {
  const { startTime } = bookable.eventOptions;
  const isTaken = !!item.capacity && !placesLeft(item);
  const disabled = !!item.full || isTaken || (!!startTime && !isStillOffered(bookable, startTime, now));
  const left = shownPlaces(bookable, item);
  return {
    item,
    day: '',
    isTaken,
    disabled,
    places: left === null ? undefined : placesText(left),
    price: disabled ? undefined : money(item.price),
  };
}

/** With all places taken it can still be chosen: whoever books then waits for one. */
function classOn(bookable: BookableRecord, item: BookableItem, zone: string, now: Date, costs: Costs): ItemChoice {
  const left = shownPlaces(bookable, item);
  const isFull = hasWaitingList(bookable, item) && !placesLeft(item);
  return {
    item,
    day: bookable.hideDayDividers ? '' : dateText(item.startTime, zone, 'day', now),
    time: dateText(item.startTime, zone, bookable.hideDayDividers ? undefined : 'time', now),
    places: item.full ? 'not available' : isFull ? 'Full, join the waitlist' : left === null ? undefined : placesText(left),
    isTaken: !!item.full || isFull || left === 0,
    price: item.full ? undefined : costs(item.price),
    disabled: !!item.full,
  };
}

/** One after the other, under the day that they share. */
export function underDays(choices: readonly ItemChoice[]): { day: string; choices: ItemChoice[] }[] {
  const days: { day: string; choices: ItemChoice[] }[] = [];
  for (const choice of choices) {
    if (days.at(-1)?.day === choice.day) days.at(-1)!.choices.push(choice);
    else days.push({ day: choice.day, choices: [choice] });
  }
  return days;
}

/** When an event takes place. */
export function eventTime({ type, eventOptions }: BookableRecord, zone: string, now = new Date()): string | null {
  const { startTime, endTime } = eventOptions ?? {};
  if (type !== 'event' || !startTime) return null;
  const isSameDay = dateText(endTime, zone, 'day') === dateText(startTime, zone, 'day');
  const [start, end] = [dateText(startTime, zone, undefined, now), dateText(endTime, zone, isSameDay ? 'time' : undefined, now)];
  return [start, end].filter(Boolean).join(' - ');
}
