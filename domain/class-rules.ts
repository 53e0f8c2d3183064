import { type BookableItem, type BookableRule, newClassItem } from './bookables.ts';
import { minutesOf } from './opening-hours.ts';
import { momentOf, shownAt } from './time-zones.ts';

const minute = 60_000;
const day = 24 * 60 * minute;
const weeks = 6;

/** What every date of a rule takes from it. */
export const sharedByRule = (rule: BookableRule) => ({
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
export function nextTimes(weekday: number, time: string | null, duration: number, zone: string, now: Date, week = 0) {
  const midnight = Math.floor(shownAt(now, zone).getTime() / day) * day;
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
