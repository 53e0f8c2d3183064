import {
  type BookableItem,
  type BookableRecord,
  type BookableRule,
  type RecurringUnavailability,
  newClassItem,
  newRule,
} from './bookables.ts';
import { dayjs } from './dates.ts';
import { minutesOf, splitTime } from './opening-hours.ts';
import { midnightAt, momentOf, shownAt } from './time-zones.ts';

const minute = 60_000;
const day = 24 * 60 * minute;
const weeks = 6;

/** What every date of a rule takes from it. */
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

/** The next time of day on a weekday (0 is Sunday), today included even if it is over, and so many weeks later. */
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

const isNear = (a: Date | null | undefined, b: Date | null | undefined) => !!a && !!b && Math.abs(a.getTime() - b.getTime()) < minute;

/** Whether two dates are the same one of a rule. */
export const isSameOccurrence = (a: BookableItem, b: BookableItem) =>
  a.configId === b.configId && isNear(a.startTime, b.startTime) && isNear(a.endTime, b.endTime);

/** Those of the first that the second lack. */
export const missingIn = (made: readonly BookableItem[], items: readonly BookableItem[]) =>
  made.filter((one) => !items.some((item) => isSameOccurrence(one, item)));

const week = 7 * day;
/** The same weekday of a rule in another week, whatever the clocks do in between. */
const isInSameRow = (a: BookableItem, b: BookableItem) => {
  const distance = Math.abs(a.startTime!.getTime() - b.startTime!.getTime()) % week;
  return a.configId === b.configId && Math.min(distance, week - distance) <= 2 * 60 * minute;
};

/** Those that go on where a rule's dates end by now. One in between has been moved or deleted by staff, and doesn't come back. */
export function dueIn(made: readonly BookableItem[], items: readonly BookableItem[]) {
  const missing = new Set(missingIn(made, items));
  const isFollowed = (one: BookableItem) =>
    made.some((other) => !missing.has(other) && other.startTime! > one.startTime! && isInSameRow(one, other));
  return [...missing].filter((one) => !isFollowed(one));
}

/**
 * What becomes of the dates to come that a changed rule no longer asks for. A rule whose times are as before asks for no others:
 * then staff have moved them, and they are to `stay`.
 */
export type OldDates = 'stay' | 'reconcile' | 'retain' | 'delete';

const timesOf = ({ days, startTime, duration }: BookableRule) => `${days.map(({ selected }) => selected)} ${startTime} ${duration}`;
export const hasSameTimes = (a: BookableRule, b: BookableRule) => timesOf(a) === timesOf(b);

/** Dates to come that a rule made, and would make no more. One that has begun still belongs to them. */
export const outdatedBy = (rule: BookableRule, items: readonly BookableItem[], zone: string, now: Date) =>
  missingIn(
    items.filter(({ configId, endTime }) => configId === rule.id && endTime && endTime > now),
    occurrencesOf([rule], zone, now, () => ''),
  );

/** The dates of a class once a rule was added or changed. What still fits keeps its id, and so its bookings. */
export function withRule(items: readonly BookableItem[], rule: BookableRule, old: OldDates, zone: string, now: Date, newId: () => string) {
  const shared = sharedByRule(rule);
  const shares = items.map((item) => (item.configId === rule.id ? { ...item, ...shared } : item));
  return inStep(shares, rule, old, zone, now, newId);
}

function inStep(items: readonly BookableItem[], rule: BookableRule, old: OldDates, zone: string, now: Date, newId: () => string) {
  const made = occurrencesOf([rule], zone, now, newId);
  if (old === 'stay') return byStart([...items, ...dueIn(made, items)]);
  const outdated = new Set(outdatedBy(rule, items, zone, now));
  const added = missingIn(made, items);
  const before = old === 'reconcile' ? nearest([...outdated], added) : new Map<BookableItem, BookableItem>();
  return byStart([
    ...items.filter((item) => !outdated.has(item)),
    ...(old === 'retain' ? [...outdated].map((item) => ({ ...item, configId: null })) : []),
    ...added.map((item) => ({ ...item, ...before.get(item), startTime: item.startTime, endTime: item.endTime })),
  ]);
}

/** For each new date the old one that goes on as it. The nearest find each other first, so that nobody's booking moves by a week. */
function nearest(old: readonly BookableItem[], added: readonly BookableItem[]) {
  const pairs = old.flatMap((from) =>
    added.map((to) => ({ from, to, away: Math.abs(from.startTime!.getTime() - to.startTime!.getTime()) })),
  );
  const found = new Map<BookableItem, BookableItem>();
  const gone = new Set<BookableItem>();
  for (const { from, to } of pairs.sort((a, b) => a.away - b.away)) {
    if (found.has(to) || gone.has(from)) continue;
    found.set(to, from);
    gone.add(from);
  }
  return found;
}

/** The dates once a rule is gone: without its own, or with them as if staff had made each by hand. */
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
    ...{ name, description, price, capacity, rewardEarner, rewardClaimable, duration: lengthOf(item) },
    days: rule.days.map(({ day: its }, weekday) => ({ day: its, selected: weekday === shown.getUTCDay() })),
    requiredGroups: [...(item.requiredGroups ?? [])],
    restrictedGroups: [...(item.restrictedGroups ?? [])],
    filterIds: [...(item.filterIds ?? [])],
  };
}

/** The dates once one of them became a rule, and with it all that are like it. Those beyond its weeks go. */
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

/** A date and those that follow it, at the same time of day. A month without the 31st has it on its last day, and so have the next. */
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

/** The times of all classes at a location, as pauses of a calendar there. */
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
