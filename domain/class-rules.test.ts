import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { BookableItem, BookableRule } from './bookables.ts';
import { dueIn, isSameOccurrence, missingIn, occurrencesOf } from './class-rules.ts';

const rule = (days: number[], more: Partial<BookableRule> = {}): BookableRule => ({
  ...{ id: 'rule', name: 'yoga', description: null, startTime: '18:0', duration: 60, price: 10, capacity: 10, filterIds: [] },
  ...{ rewardEarner: true, rewardClaimable: true, requiredGroups: null, restrictedGroups: null },
  days: ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday'].map((day, n) => ({
    day,
    selected: days.includes(n),
  })),
  ...more,
});

test('a rule reaches six weeks ahead, on the clocks of its location', () => {
  let n = 0;
  const newId = () => `id${++n}`;
  // a Monday evening in Berlin, three weeks before its clocks change
  const now = new Date('2027-03-08T20:15:42Z');
  const made = occurrencesOf([rule([1, 4])], 'Europe/Berlin', now, newId);
  assert.deepEqual(
    made.map(({ startTime }) => startTime!.toISOString().slice(5, 16)),
    ['03-08T17:00', '03-11T17:00', '03-15T17:00', '03-18T17:00', '03-22T17:00', '03-25T17:00', '03-29T16:00', '04-01T16:00']
      .concat(['04-05T16:00', '04-08T16:00', '04-12T16:00', '04-15T16:00']), // prettier-ignore
  );
  assert.equal(new Set(made.map(({ id }) => id)).size, 12);
  assert.partialDeepStrictEqual(made[0], { name: 'yoga', number: 0, full: false, configId: 'rule', requiredGroups: [] });

  const later = occurrencesOf([rule([1, 4])], 'Europe/Berlin', new Date('2027-03-16T06:00Z'), newId);
  const days = (items: BookableItem[]) => items.map(({ startTime }) => startTime!.toISOString().slice(5, 10));
  assert.deepEqual(days(missingIn(later, made)), ['04-19', '04-22', '04-26']);
  const holiday = made.filter(({ startTime }) => startTime!.getUTCDate() !== 25);
  assert.deepEqual(days(dueIn(later, holiday)), ['04-19', '04-22', '04-26'], 'what staff took out stays out');
  assert.equal(dueIn(later, []).length, 12);
  const [first, second] = made as [BookableItem, BookableItem];
  const moved = (seconds: number) => ({ ...first, startTime: new Date(first.startTime!.getTime() + seconds * 1000) });
  assert.deepEqual(
    [moved(42), moved(60), second].map((one) => isSameOccurrence(one, first)),
    [true, false, false],
  );
  assert.deepEqual(occurrencesOf([rule([1], { startTime: null })], 'Europe/Berlin', now, newId), []);
});
