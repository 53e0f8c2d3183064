/** Recurring classes: the dates that weekly rules make, and what happens to them when a rule changes. */

import {
  type BookableItem,
  type BookableRecord,
  type BookableRule,
  type DeletedDate,
  type RecurringUnavailability,
  itemsOf,
  newClassItem,
  newRule,
  withItems,
} from './bookables.ts';
import { dayjs } from './dates.ts';
import { textOf } from './encoding.ts';
import { minutesOf, splitTime } from './opening-hours.ts';
import { midnightAt, momentOf, sameTimeIn, shownAt } from './time-zones.ts';

const minute = 60_000;
const day = 24 * 60 * minute;
const weeks = 6;

/** Fields that each date copies from its rule. */
const sharedByRule = (rule: BookableRule) => ({
  name: rule.name ?? '',
  description: rule.description,
  price: rule.price,
  capacity: rule.capacity,
  rewardEarner: rule.rewardEarner,
  rewardClaimable: rule.rewardClaimable,
  filterIds: [...(rule.filterIds ?? [])],
  requiredGroups: [...(rule.requiredGroups ?? [])],
  restrictedGroups: [...(rule.restrictedGroups ?? [])],
});

const isEmpty = (value: unknown) => !value || (Array.isArray(value) && !value.length);
const isSame = (a: unknown, b: unknown) => (isEmpty(a) ? isEmpty(b) : textOf(a) === textOf(b));

/** A date after its rule was changed. What staff have changed for this date alone stays. */
function following(item: BookableItem, rule: BookableRule, before: BookableRule): BookableItem {
  const old: Partial<BookableItem> = sharedByRule(before);
  const fields = Object.entries(sharedByRule(rule)) as [keyof typeof old, unknown][];
  return { ...item, ...Object.fromEntries(fields.filter(([field]) => isSame(item[field], old[field]))) };
}

/** Start and end on the next such weekday (0 is Sunday), today included even if it is over, plus `week` weeks. */
function nextTimes(weekday: number, time: string | null, duration: number, zone: string, now: Date, week = 0) {
  const midnight = midnightAt(now, zone);
  const away = (weekday - new Date(midnight).getUTCDay() + 7) % 7;
  const start = momentOf(midnight + (away + 7 * week) * day + (minutesOf(time) ?? 0) * minute, zone);
  return { start, end: new Date(start.getTime() + duration * minute) };
}

/** The dates of the coming weeks, earliest first. */
export function occurrencesOf(rules: readonly BookableRule[], zone: string, now: Date, newId: () => string): BookableItem[] {
  const made = rules.flatMap((rule) =>
    rule.days.flatMap(({ selected }, weekday) =>
      selected && minutesOf(rule.startTime) !== null
        ? Array.from({ length: weeks }, (_, week): BookableItem => {
            const { start, end } = nextTimes(weekday, rule.startTime, rule.duration, zone, now, week);
            return { ...newClassItem(newId()), ...sharedByRule(rule), startTime: start, endTime: end, configId: rule.id };
          })
        : [],
    ),
  );
  return byStart(made);
}

export const byStart = (items: readonly BookableItem[]): BookableItem[] =>
  items.toSorted((a, b) => (a.startTime?.getTime() ?? 0) - (b.startTime?.getTime() ?? 0));

/** All of the first list, and what only the second one has. */
const together = <T extends { id: string | null }>(own: readonly T[] = [], others: readonly T[] = []): T[] => {
  const known = new Set(own.map(({ id }) => id));
  return [...own, ...others.filter(({ id }) => !known.has(id))];
};

type Booked = Pick<BookableItem, 'id' | 'startTime' | 'configId'>;

/** Which of these dates is the same one in a class and its duplicate: by its id, or as the one that the same rule has made for both. */
const sameIn = (dates: readonly BookableItem[], { id, startTime, configId }: Booked) => {
  const then = dates.filter((item) => isNear(item.startTime, startTime) || (!item.startTime && !startTime));
  return then.find((item) => item.id === id) ?? then.find((item) => !!configId && item.configId === configId);
};

/** Duplicates have ids of their original, so what is different in the class `from` gets its own. */
const idAfterMerge = (id: string | null | undefined, from: string) => `${id}-${from}`;
const idBeforeMerge = (id: string, from: string) => (id.endsWith(`-${from}`) ? id.slice(0, -from.length - 1) : id);

/**
 * What a class keeps when staff merge another one into it: its dates and weekly rules, with those of the other one besides. If only one of
 * them is disabled, its dates stay closed, and no new ones are made. `from` is the id of the other one.
 */
export function classInPlaceOf(merged: BookableRecord, target: BookableRecord, from: string) {
  const disabled = merged.disabled && target.disabled;
  const partOf = ({ disabled: isOff, recurringOptions, recurranceConfigs }: BookableRecord, other: BookableRecord) => {
    const { bookableItems } = recurringOptions;
    if (!isOff || disabled) return { dates: bookableItems, rules: recurranceConfigs };
    const closed = (item: BookableItem) => ({ ...item, full: true, configId: null, ...onlyOpen(sameIn(itemsOf(other), item)) });
    return { dates: bookableItems.map(closed), rules: [] };
  };
  const onlyOpen = (same: BookableItem | undefined) => same && { full: same.full, configId: same.configId };
  const [own, other] = [partOf(target, merged), partOf(merged, target)];

  const known = new Map(own.rules.map((rule) => [rule.id, rule]));
  const isOther = (rule: BookableRule) => known.has(rule.id) && !hasSameTimes(known.get(rule.id)!, rule);
  const others = new Set(other.rules.filter(isOther).map(({ id }) => id));
  const ruleId = (id: string | null = null) => (others.has(id) ? idAfterMerge(id, from) : id);
  const taken = new Set(own.dates.map(({ id }) => id));
  const dates = other.dates
    .filter((item) => !sameIn(own.dates, item))
    .map((item) => ({ ...item, id: taken.has(item.id) ? idAfterMerge(item.id, from) : item.id, configId: ruleId(item.configId) }));
  return {
    disabled,
    recurringOptions: {
      ...merged.recurringOptions,
      bookableItems: byStart([...own.dates, ...dates]),
      calledOff: together(target.recurringOptions.calledOff, merged.recurringOptions.calledOff),
    },
    recurranceConfigs: together(
      own.rules,
      other.rules.map((rule) => ({ ...rule, id: ruleId(rule.id) })),
    ),
    bookableItemFilters: together(target.bookableItemFilters, merged.bookableItemFilters),
  };
}

/**
 * The date that somebody has in a class now who had booked this one in another class: that was merged into it, or it comes back from
 * there.
 */
export function dateAfterMerge(into: BookableRecord, from: string, booked: Booked): string {
  const dates = itemsOf(into);
  const own = [idAfterMerge(booked.id, from), idBeforeMerge(booked.id, into.id!)].find(
    (id) => id !== booked.id && dates.some((date) => date.id === id),
  );
  return own ?? sameIn(dates, booked)?.id ?? booked.id;
}

/** When a class comes back from the one that it was merged into, so do the dates that its weekly rules have made there since. */
export function classesAfterParting(back: BookableRecord, other: BookableRecord) {
  if (back.type !== 'recurring' || other.type !== 'recurring') return { back, other };
  const before = (id: string) => idBeforeMerge(id, back.id!);
  const [its, kept] = [back, other].map(({ recurranceConfigs }) => new Set(recurranceConfigs.map(({ id }) => id)));
  const leaves = ({ configId }: BookableItem) => !!configId && !kept!.has(configId) && its!.has(before(configId));
  const known = new Set(itemsOf(back).map(({ id }) => id));
  const made = itemsOf(other)
    .filter(leaves)
    .map((item) => ({ ...item, id: before(item.id), configId: before(item.configId!) }))
    .filter((item) => !known.has(item.id) && !sameIn(itemsOf(back), item));
  return {
    back: withItems(back, byStart([...itemsOf(back), ...made])),
    other: withItems(
      other,
      itemsOf(other).filter((item) => !leaves(item)),
    ),
  };
}

const isNear = (a: Date | null | undefined, b: Date | null | undefined) => !!a && !!b && Math.abs(a.getTime() - b.getTime()) < minute;

/** Whether two dates are the same one of a rule. */
export const isSameOccurrence = (a: BookableItem, b: BookableItem) =>
  a.configId === b.configId && isNear(a.startTime, b.startTime) && isNear(a.endTime, b.endTime);

/** Dates in `made` that `items` lacks. */
export const missingIn = (made: readonly BookableItem[], items: readonly BookableItem[]) =>
  made.filter((one) => !items.some((item) => isSameOccurrence(one, item)));

const week = 7 * day;
/** Whether both are the same weekday and time of a rule, in whichever week. Summer time doesn't matter. */
const isInSameRow = (a: BookableItem, b: BookableItem) => {
  const distance = Math.abs(a.startTime!.getTime() - b.startTime!.getTime()) % week;
  return a.configId === b.configId && Math.min(distance, week - distance) <= 2 * 60 * minute;
};

/** New dates after the last one of each rule. Missing dates in between were moved or deleted by staff, and don't come back. */
export function dueIn(made: readonly BookableItem[], items: readonly BookableItem[]) {
  const missing = new Set(missingIn(made, items));
  const isFollowed = (one: BookableItem) =>
    made.some((other) => !missing.has(other) && other.startTime! > one.startTime! && isInSameRow(one, other));
  return [...missing].filter((one) => !isFollowed(one));
}

/**
 * What happens to future dates that a changed rule no longer makes. They always `stay` if the rule's times haven't changed: then staff
 * have moved them.
 */
export type OldDates = 'stay' | 'reconcile' | 'retain' | 'delete';

const timesOf = ({ days, startTime, duration }: BookableRule) => `${days.map(({ selected }) => selected)} ${startTime} ${duration}`;
export const hasSameTimes = (a: BookableRule, b: BookableRule) => timesOf(a) === timesOf(b);

const hasBegun = ({ startTime }: BookableItem, now: Date) => !!startTime && startTime <= now;

/** Dates of a rule that are still to come, and that it wouldn't make any more. */
export const outdatedBy = (rule: BookableRule, items: readonly BookableItem[], zone: string, now: Date) =>
  missingIn(
    items.filter((item) => item.configId === rule.id && item.startTime && !hasBegun(item, now)),
    occurrencesOf([rule], zone, now, () => ''),
  );

/** A rule as it is now, and as it was before; null if it is new. */
export interface RuleChange {
  rule: BookableRule;
  before: BookableRule | null;
}

/** The dates of a class after a rule was added or changed. Dates that still fit keep their id, and so their bookings. */
export function withRule(
  items: readonly BookableItem[],
  { rule, before }: RuleChange,
  old: OldDates,
  zone: string,
  now: Date,
  newId: () => string,
) {
  const follow = items.map((item) => (before && item.configId === rule.id ? following(item, rule, before) : item));
  return inStep(follow, rule, old, zone, now, newId);
}

function inStep(items: readonly BookableItem[], rule: BookableRule, old: OldDates, zone: string, now: Date, newId: () => string) {
  const made = occurrencesOf([rule], zone, now, newId);
  const days = new Map([...items, ...made].map((item) => [item, item.startTime ? midnightAt(item.startTime, zone) : 0]));
  const dayOf = (item: BookableItem) => days.get(item)!;
  const on = (one: BookableItem, among: readonly BookableItem[]) => among.filter((item) => dayOf(item) === dayOf(one));
  const its = items.filter(({ configId }) => configId === rule.id);
  /** On a holiday, a new date is closed like those that were there before. */
  const isOff = (one: BookableItem) => {
    const there = [on(one, its), on(one, items)].find(({ length }) => length);
    return !!there?.every(({ full }) => full);
  };
  if (old === 'stay') return byStart([...items, ...dueIn(made, items).map((item) => ({ ...item, full: isOff(item) }))]);

  const [over, toCome] = [made.filter((one) => hasBegun(one, now)), made.filter((one) => !hasBegun(one, now))];
  const begun = its.filter((item) => hasBegun(item, now));
  const added = missingIn(toCome, items).filter((one) => !on(one, begun).length);
  // Nobody can come to this morning's any more: who has booked tonight's keeps it
  const isTooLate = (item: BookableItem) => old === 'reconcile' && on(item, over).length > 0;
  const outdated = new Set(outdatedBy(rule, items, zone, now).filter((item) => !isTooLate(item)));
  const before = old === 'reconcile' ? successors([...outdated], added, dayOf) : new Map<BookableItem, BookableItem>();
  return byStart([
    ...items.filter((item) => !outdated.has(item)),
    ...(old === 'retain' ? [...outdated].map((item) => ({ ...item, configId: null })) : []),
    ...added.map((item) => {
      const { startTime, endTime } = item;
      const was = before.get(item);
      return { ...item, ...was, startTime, endTime, full: !!was?.full || isOff(item) };
    }),
  ]);
}

/** By how many days a date can move, the nearest first. No booking moves by a week. */
const moves = [1, -1, 2, -2, 3, -3, 4, -4, 5, -5, 6, -6];

/**
 * New dates with the old ones whose id they keep: the one of the same day, else all of a weekday move by as many days, so that nobody is
 * left over.
 */
function successors(old: readonly BookableItem[], added: readonly BookableItem[], dayOf: (item: BookableItem) => number) {
  const found = new Map<BookableItem, BookableItem>();
  const movedBy = (days: number) => {
    const taken = new Set(found.values());
    const free = new Map(added.flatMap((to) => (found.has(to) ? [] : [[dayOf(to), to]])));
    return old.flatMap((from) => {
      const to = taken.has(from) ? undefined : free.get(dayOf(from) + days * day);
      return to ? [[to, from] as const] : [];
    });
  };
  let pairs = movedBy(0);
  do {
    for (const [to, from] of pairs) found.set(to, from);
    pairs = moves.map(movedBy).reduce((best, other) => (other.length > best.length ? other : best));
  } while (pairs.length);
  return found;
}

/**
 * The dates of a class after a change. What a rule makes again after staff have deleted it is the same date, with those who have booked it.
 * Where staff had called one off, the new one of that day is closed.
 */
export function rememberingDeleted(
  before: BookableRecord,
  after: BookableRecord,
  zone: string,
  now: Date,
): BookableRecord['recurringOptions'] {
  const { recurringOptions: were } = before;
  const { recurringOptions: are, recurranceConfigs } = after;
  const known = new Set(were.bookableItems.map(({ id }) => id));
  const left = new Set(are.bookableItems.map(({ id }) => id));
  const rules = new Set(recurranceConfigs.map(({ id }) => id));
  const dayOf = ({ configId, startTime }: DeletedDate) => `${configId} ${midnightAt(startTime!, zone)}`;
  const deleted = were.bookableItems.map(({ id, configId = null, startTime = null, full }): DeletedDate => {
    return { id, configId, startTime, ...(!full && { isOpen: true }) };
  });
  const gone = together(together(were.calledOff, deleted), are.calledOff).filter(
    ({ id, configId, startTime }) => !left.has(id) && !!configId && rules.has(configId) && !!startTime && startTime > now,
  );
  const off = new Set(gone.filter(({ isOpen }) => !isOpen).map(dayOf));
  const isNew = ({ id, configId, startTime }: BookableItem) => !known.has(id) && !!configId && !!startTime;
  const bookableItems = are.bookableItems.map((item) => {
    if (!isNew(item)) return item;
    const same = gone.find(({ configId, startTime }) => configId === item.configId && isNear(startTime, item.startTime));
    return { ...item, id: same?.id ?? item.id, full: item.full || off.has(dayOf(item as DeletedDate)) };
  });
  const made = new Set(are.bookableItems.filter(isNew).map((item) => dayOf(item as DeletedDate)));
  return { ...are, bookableItems, calledOff: gone.filter((date) => !made.has(dayOf(date))) };
}

/** The dates after a rule was deleted: without its dates, or with them as single dates. */
export const withoutRule = (items: readonly BookableItem[], ruleId: string | null, keepDates: boolean): BookableItem[] =>
  keepDates
    ? items.map((item) => (item.configId === ruleId ? { ...item, configId: null } : item))
    : items.filter(({ configId }) => configId !== ruleId);

const lengthOf = ({ startTime, endTime }: BookableItem) => Math.round((endTime!.getTime() - startTime!.getTime()) / minute);

/** The rule that would make this date every week. */
export function ruleFrom(item: BookableItem, zone: string, id: string): BookableRule {
  const { name, description = null, price, capacity = null, rewardEarner = true, rewardClaimable = true } = item;
  const shown = shownAt(item.startTime!, zone);
  const rule = newRule(id, splitTime(shown.getUTCHours(), shown.getUTCMinutes()));
  return {
    ...rule,
    name,
    description,
    price,
    capacity,
    rewardEarner,
    rewardClaimable,
    duration: lengthOf(item),
    days: rule.days.map(({ day: its }, weekday) => ({ day: its, selected: weekday === shown.getUTCDay() })),
    requiredGroups: [...(item.requiredGroups ?? [])],
    restrictedGroups: [...(item.restrictedGroups ?? [])],
    filterIds: [...(item.filterIds ?? [])],
  };
}

/** The dates after a single one was made into a rule, which takes over all that are like it. */
export function asRule(items: readonly BookableItem[], rule: BookableRule, zone: string, now: Date, newId: () => string) {
  const isLike = (item: BookableItem) => {
    if (item.configId || !item.startTime || !item.endTime) return false;
    const { name, startTime, duration, days } = ruleFrom(item, zone, '');
    const isSameDay = days.every(({ selected }, weekday) => selected === rule.days[weekday]!.selected);
    return name === rule.name && startTime === rule.startTime && duration === rule.duration && isSameDay;
  };
  const linked = items.map((item) => (isLike(item) ? { ...item, configId: rule.id } : item));
  return inStep(linked, rule, 'delete', zone, now, newId);
}

export const repeats = { daily: [1, 'day'], weekly: [1, 'week'], monthly: [1, 'month'], quaterly: [3, 'month'] } as const;

/** A date and its repeats at the same time of day. In shorter months the 31st becomes the last day. */
export function seriesOf(item: BookableItem, number: number, interval: keyof typeof repeats, zone: string, newId: () => string) {
  const [amount, unit] = repeats[interval];
  const later = (time: Date) => momentOf(dayjs.utc(shownAt(time, zone)).add(amount, unit).valueOf(), zone);
  const series = [item];
  while (series.length < number) {
    const { startTime, endTime } = series.at(-1)!;
    series.push({ ...structuredClone(item), id: newId(), startTime: later(startTime!), endTime: later(endTime!) });
  }
  return series;
}

export interface Clocks {
  from: string;
  to: string;
  now: Date;
}

/** Start and end at the same time of day on other clocks. What has begun stays as it is. */
export function onOtherClocks<T extends { startTime?: Date | null; endTime?: Date | null }>(it: T, { from, to, now }: Clocks): T {
  const { startTime, endTime } = it;
  if (!startTime || startTime <= now) return it;
  const moved = sameTimeIn(startTime, from, to);
  return { ...it, startTime: moved, ...(endTime && { endTime: new Date(endTime.getTime() + moved.getTime() - startTime.getTime()) }) };
}

/**
 * The dates of a class, or the time of an event, on other clocks. Those that have changed since `before` were set on the new ones
 * already.
 */
export function timesOnOtherClocks(bookable: BookableRecord, clocks: Clocks, before = bookable) {
  const { eventOptions, recurringOptions } = bookable;
  const starts = new Map(before.recurringOptions?.bookableItems?.map(({ id, startTime }) => [id, startTime?.getTime()]));
  const isSame = before.eventOptions?.startTime?.getTime() === eventOptions?.startTime?.getTime();
  const dateOf = (item: BookableItem) => (starts.get(item.id) === item.startTime?.getTime() ? onOtherClocks(item, clocks) : item);
  return {
    ...(eventOptions && { eventOptions: isSame ? onOtherClocks(eventOptions, clocks) : eventOptions }),
    ...(recurringOptions && {
      recurringOptions: { ...recurringOptions, bookableItems: (recurringOptions.bookableItems ?? []).map(dateOf) },
    }),
  };
}

/** The times of all classes at a location, as weekly breaks of a calendar. */
export const pausesForClasses = (bookables: readonly BookableRecord[], availableAt: string | null, newId: () => string) =>
  bookables
    .filter((bookable) => bookable.type === 'recurring' && bookable.availableAt === availableAt)
    .flatMap(({ name, recurranceConfigs }) =>
      (recurranceConfigs ?? []).flatMap(({ days, startTime, duration }) =>
        days
          .filter(({ selected }) => selected)
          .map(({ day: its }): RecurringUnavailability => {
            return { name: `${name} - rule`, id: newId(), day: its, start: startTime ?? '', duration };
          }),
      ),
    );
