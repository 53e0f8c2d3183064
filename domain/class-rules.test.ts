/*
 * Pins down how the weekly rules of a class and its single dates follow each other: which dates a
 * rule calls for, what a changed, removed or new rule does to dates that people have booked, and
 * what becomes of both when classes are merged. The moment, the time zone and the maker of ids are
 * passed in where they matter, so results don't hang on the machine's clock. `rule` makes the
 * input, which mostly goes through `occurrencesOf` first, and `shown` turns dates into short lines
 * on Berlin's clocks for comparing.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type BookableItem, type BookableRecord, type BookableRule, newBookable, newItemFilter, newRule } from './bookables.ts';
import {
  type OldDates,
  asRule,
  classInPlaceOf,
  dateAfterMerge,
  dueIn,
  isSameOccurrence,
  missingIn,
  occurrencesOf,
  outdatedBy,
  pausesForClasses,
  ruleFrom,
  seriesOf,
  withRule,
  withoutRule,
} from './class-rules.ts';

/**
 * Days are numbered from Sunday as 0, so `rule([1, 4])` is Monday and Thursday. `more` is spread
 * last and can replace anything, the id too. Times have no leading zeros: "18:0" is six in the
 * evening.
 */
const rule = (days: number[], more: Partial<BookableRule> = {}): BookableRule => ({
  id: 'rule',
  name: 'yoga',
  description: null,
  startTime: '18:0',
  duration: 60,
  price: 10,
  capacity: 10,
  filterIds: [],
  rewardEarner: true,
  rewardClaimable: true,
  requiredGroups: null,
  restrictedGroups: null,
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
  // Two days a week for six weeks make twelve dates. Today's class is among them though it is
  // already 21:15 in Berlin, and Monday 19 April, six weeks on to the day, is not. 18:00 there is
  // 17:00Z up to 25 March and 16:00Z from 29 March.
  const made = occurrencesOf([rule([1, 4])], 'Europe/Berlin', now, newId);
  assert.deepEqual(
    made.map(({ startTime }) => startTime!.toISOString().slice(5, 16)),
    ['03-08T17:00', '03-11T17:00', '03-15T17:00', '03-18T17:00', '03-22T17:00', '03-25T17:00', '03-29T16:00', '04-01T16:00']
      .concat(['04-05T16:00', '04-08T16:00', '04-12T16:00', '04-15T16:00']), // prettier-ignore
  );
  assert.equal(new Set(made.map(({ id }) => id)).size, 12);
  assert.partialDeepStrictEqual(made[0], { name: 'yoga', number: 0, full: false, configId: 'rule', requiredGroups: [] });

  // Eight days later the six weeks reach up to 26 April, so three dates are new against those made
  // before.
  const later = occurrencesOf([rule([1, 4])], 'Europe/Berlin', new Date('2027-03-16T06:00Z'), newId);
  const days = (items: BookableItem[]) => items.map(({ startTime }) => startTime!.toISOString().slice(5, 10));
  assert.deepEqual(days(missingIn(later, made)), ['04-19', '04-22', '04-26']);
  // Without 25 March there is a gap among the dates. `dueIn` leaves it open and gives just what
  // comes after the last date there, 15 April.
  const holiday = made.filter(({ startTime }) => startTime!.getUTCDate() !== 25);
  assert.deepEqual(days(dueIn(later, holiday)), ['04-19', '04-22', '04-26'], 'what staff took out stays out');
  // With no dates at all there is no gap to respect, and the whole six weeks are due.
  assert.equal(dueIn(later, []).length, 12);
  const [first, second] = made as [BookableItem, BookableItem];
  // A start that is 42 seconds off is still the same occurrence, one that is a full minute off is
  // another.
  const moved = (seconds: number) => ({ ...first, startTime: new Date(first.startTime!.getTime() + seconds * 1000) });
  assert.deepEqual(
    [moved(42), moved(60), second].map((one) => isSameOccurrence(one, first)),
    [true, false, false],
  );
  // A rule without a start time gives no dates, rather than an error.
  assert.deepEqual(occurrencesOf([rule([1], { startTime: null })], 'Europe/Berlin', now, newId), []);
});

/** "id MM-DD HH:mm" on the clocks of Berlin, with what is special about it. */
const shown = (items: readonly BookableItem[]) =>
  items.map(({ id, startTime, configId, number }) => {
    // The Swedish locale writes "2027-05-03 18:00:00", of which the slice keeps "05-03 18:00".
    const time = startTime!.toLocaleString('sv', { timeZone: 'Europe/Berlin' }).slice(5, 16);
    return `${id} ${time}${configId ? '' : ' free'}${number ? ` ${number} people` : ''}`;
  });

test('staff change a rule, and its dates follow with their bookings', () => {
  // a Monday noon
  const now = new Date('2027-05-03T10:00Z');
  const made = (rules: BookableRule[], name: string) => {
    let n = 0;
    return occurrencesOf(rules, 'Europe/Berlin', now, () => `${name}${++n}`);
  };
  // A Tuesday class of another rule, with bookings. It has to come out of every case below as it
  // went in.
  const other = { ...made([rule([2], { id: 'other' })], 'other')[0]!, number: 3 };
  // A date of the changed rule from the week before. It keeps its time and its rule in every case,
  // but see the price below.
  const past = {
    ...made([rule([1])], 'x')[0]!,
    id: 'past',
    startTime: new Date('2027-04-26T16:00Z'),
    endTime: new Date('2027-04-26T17:00Z'),
  };
  // Six Mondays with five people each, the third of them closed.
  const items = [past, ...made([rule([1])], 'old').map((item) => ({ ...item, number: 5, full: item.id === 'old3' })), other];

  const untouched = ['past 04-26 18:00', 'other1 05-04 18:00 3 people'];
  const five = (name: string, time: string, days: string[], more = '') => days.map((day, i) => `${name}${i + 1} ${day} ${time}${more}`);
  const mondays = ['05-03', '05-10', '05-17', '05-24', '05-31', '06-07'];
  const fridays = ['05-07', '05-14', '05-21', '05-28', '06-04', '06-11'];
  const tuesdays = ['05-04', '05-11', '05-18', '05-25', '06-01', '06-08'];
  // "reconcile" moves the dates and keeps their ids and people, "delete" puts new, empty dates in
  // their place, and "retain" keeps them as they were but cut off from the rule, which `shown`
  // marks as "free". The number is how many coming dates no longer fit the rule. Adding Tuesdays
  // outdates none, since the Mondays still fit, so even "delete" leaves their bookings alone.
  const cases: [what: string, change: BookableRule, old: OldDates, outdated: number, after: string[]][] = [
    ['a price alone', rule([1], { price: 12 }), 'stay', 0, five('old', '18:00', mondays, ' 5 people')],
    ['later', rule([1], { startTime: '19:0' }), 'reconcile', 6, five('old', '19:00', mondays, ' 5 people')],
    // It is too late for today's, and the others still don't move by a week
    [
      'in the morning',
      rule([1], { startTime: '9:30' }),
      'reconcile',
      6,
      five('old', '09:30', mondays, ' 5 people').with(0, 'old1 05-03 18:00 5 people'),
    ],
    ['on Fridays', rule([5]), 'reconcile', 6, five('old', '18:00', fridays, ' 5 people')],
    ['on Tuesdays', rule([2], { startTime: '18:30' }), 'reconcile', 6, five('old', '18:30', tuesdays, ' 5 people')],
    ['longer, anew', rule([1], { duration: 90 }), 'delete', 6, five('new', '18:00', mondays)],
    ['on no day', rule([]), 'delete', 6, []],
    ['on no day, but kept', rule([]), 'retain', 6, five('old', '18:00', mondays, ' free 5 people')],
    ['on another day, too', rule([1, 2]), 'delete', 0, [...five('old', '18:00', mondays, ' 5 people'), ...five('new', '18:00', tuesdays)]],
  ];
  for (const [what, change, old, outdated, after] of cases) {
    let n = 0;
    // The past date doesn't count: at 19:00 six dates are outdated, not seven.
    assert.equal(outdatedBy(change, items, 'Europe/Berlin', now).length, outdated, what);
    const changed = withRule(items, { rule: change, before: rule([1]) }, old, 'Europe/Berlin', now, () => `new${++n}`);
    // Numbers of new ids are dropped, so it doesn't matter how many ids were drawn on the way.
    const named = shown(changed).map((line) => line.replace(/^new\d+/, 'new'));
    assert.deepEqual(named.toSorted(), [...untouched, ...after].map((line) => line.replace(/^new\d+/, 'new')).toSorted(), what);
    // The comparison above sorts both sides by text, so the order by start time needs a check of
    // its own.
    assert.deepEqual(
      changed,
      changed.toSorted((a, b) => a.startTime!.getTime() - b.startTime!.getTime()),
      what,
    );
    // The past date keeps its time but does take the rule's price, 12 in the first case.
    assert.equal(changed.find(({ id }) => id === 'past')!.price, change.price, what);
    // Where dates are made anew, "old3" is gone and there is nothing to check.
    if (changed.some(({ id }) => id === 'old3')) assert.ok(changed.find(({ id }) => id === 'old3')!.full, `${what}: closed stays closed`);
  }

  // With `false` the dates of the rule go, the past one included. With `true` just one date still
  // belongs to a rule.
  assert.deepEqual(shown(withoutRule(items, 'rule', false)), ['other1 05-04 18:00 3 people']);
  assert.equal(withoutRule(items, 'rule', true).filter(({ configId }) => configId).length, 1);
});

test('what has begun stays as it is when its rule moves, and nobody moves to another day', () => {
  const zone = 'Europe/Berlin';
  const everyDay = [0, 1, 2, 3, 4, 5, 6];
  // The last column is what the rule has on 3 May afterwards. In "it is over", 22:00 is still to
  // come, yet the day doesn't get a second class. With a class on every day, a wrongly matched
  // date could slip to its neighbour's day.
  const cases: [now: string, days: number[], to: string, today: string[]][] = [
    ['a class is on', [1], '18:30', ['18:00']],
    ['a class is on', everyDay, '17:30', ['18:00']],
    ['it is over', [1], '22:0', ['18:00']],
    ['tonight is still to come', everyDay, '18:30', ['18:30']],
    ['tonight is still to come', everyDay, '5:30', ['18:00']],
  ];
  // In Berlin these are 18:20, in the middle of the class, 20:00, an hour after its end, and noon.
  const moments = {
    'a class is on': '2027-05-03T16:20Z',
    'it is over': '2027-05-03T18:00Z',
    'tonight is still to come': '2027-05-03T10:00Z',
  };
  for (const [when, days, startTime, today] of cases) {
    let n = 0;
    const before = rule(days);
    const items = occurrencesOf([before], zone, new Date('2027-05-03T08:00Z'), () => `${++n}`);
    const now = new Date(moments[when as keyof typeof moments]);
    // Cuts off the space and the time, which leaves id and day. This works because these dates
    // have no people and belong to a rule, so `shown` adds nothing after the time.
    const daysOf = (all: BookableItem[]) => shown(all).map((line) => line.slice(0, -6));
    for (const old of ['reconcile', 'retain', 'delete'] as const) {
      const after = withRule(items, { rule: rule(days, { startTime }), before }, old, zone, now, () => `new${++n}`);
      const what = `${when}, ${days.length} days, ${startTime}, ${old}`;
      if (old === 'reconcile') assert.deepEqual(daysOf(after), daysOf(items), what);
      const its = after.filter((item) => item.configId && shown([item])[0]!.includes('05-03'));
      // A class that has begun stays under its rule whichever way is chosen. Tonight's is compared
      // for "reconcile" alone, as the other two don't move it.
      if (old === 'reconcile' || !when.startsWith('tonight')) assert.deepEqual(its.map((item) => shown([item])[0]!.slice(-5)), today, what); // prettier-ignore
    }
  }
});

test('what staff have changed for one date outlasts a change of its rule', () => {
  const zone = 'Europe/Berlin';
  const now = new Date('2027-05-03T10:00Z');
  const before = rule([1], { price: 20, capacity: 14, filterIds: [] });
  const [first, second, holiday, ...others] = occurrencesOf([before], zone, now, () => 'old') as [BookableItem, BookableItem, BookableItem];
  // The price of 0 is a choice of staff like any other and must not be taken for a missing one.
  const special = { name: 'With Ben', price: 0, capacity: 5 };
  // The second date has an empty description and no filters where the rule has null and an empty
  // list. Such differences don't count as changes by staff, so these two fields follow the rule
  // while name, price and capacity stay.
  const items = [first, { ...second, ...special, description: '', filterIds: undefined }, { ...holiday, full: true }, ...others];
  const to = { price: 25, description: 'Bring a towel', filterIds: ['evening'] };
  for (const [more, old] of [
    [{}, 'stay'],
    [{ startTime: '19:0' }, 'reconcile'],
    [{ startTime: '19:0' }, 'retain'],
    [{ startTime: '19:0' }, 'delete'],
  ] as const) {
    const after = withRule(items, { rule: { ...before, ...to, ...more }, before }, old, zone, now, () => 'new');
    const its = after.filter(({ configId }) => configId);
    // The third date is 17 May. It is closed even where "retain" and "delete" have the rule make
    // its dates anew.
    assert.deepEqual(its.map(({ full }) => full), [false, false, true, false, false, false], `${old}: the holiday stays one`); // prettier-ignore
    assert.partialDeepStrictEqual(its[0], { name: 'yoga', capacity: 14, ...to });
    // With "retain" and "delete" the rule's second date is a new one, which has nothing of what
    // staff set.
    if (old === 'stay' || old === 'reconcile') assert.partialDeepStrictEqual(its[1], { ...to, ...special });
  }
  // `before` is null for a rule that wasn't there yet. Its class at 20:00 on 17 May starts out
  // closed because the one at 18:00 is.
  const another = withRule(items, { rule: rule([1], { id: 'late', startTime: '20:0' }), before: null }, 'stay', zone, now, () => 'new');
  const off = another.filter(({ configId, full }) => configId === 'late' && full);
  assert.deepEqual(off.map(({ startTime }) => startTime!.getUTCDate()), [holiday.startTime!.getUTCDate()], 'nor does a new rule open it'); // prettier-ignore
});

test('a date becomes a rule, and takes those like it along', () => {
  const zone = 'Australia/Brisbane';
  const now = new Date('2027-05-03T10:00Z');
  const at = (id: string, start: string, more: Partial<BookableItem> = {}): BookableItem => {
    const startTime = new Date(start);
    return {
      id,
      name: 'Choir',
      price: 8,
      number: 2,
      configId: null,
      startTime,
      endTime: new Date(startTime.getTime() + 45 * 60_000),
      ...more,
    };
  };
  // Wednesdays, 7:15 in the morning there
  const items = [at('a', '2027-05-04T21:15Z'), at('b', '2027-05-11T21:15Z', { price: 9 }), at('late', '2027-08-03T21:15Z')];
  // One has the same name at another time, the other the same time under another name. Neither
  // joins the rule.
  const others = [at('evening', '2027-05-05T08:00Z'), at('solo', '2027-05-18T21:15Z', { name: 'Solo' })];
  // 21:15Z on Tuesday is 7:15 on Wednesday in Brisbane, so the weekday has to come from the
  // location's clocks. The duration is the end less the start, 45 minutes.
  const made = ruleFrom(items[0]!, zone, 'rule');
  assert.partialDeepStrictEqual(made, { id: 'rule', name: 'Choir', startTime: '7:15', duration: 45, price: 8 });
  assert.deepEqual(
    made.days.filter(({ selected }) => selected),
    [{ day: 'wednesday', selected: true }],
  );
  let n = 0;
  const after = asRule([...items, ...others], made, zone, now, () => `new${++n}`);
  // The first two dates keep their ids, and the second its own price of 9. Four new ones fill the
  // six weeks up to 9 June. The date in August is beyond them and is in neither list.
  assert.deepEqual(after.filter(({ configId }) => configId).map(({ id, price }) => [id, price]), [['a', 8], ['b', 9], ['new3', 8], ['new4', 8], ['new5', 8], ['new6', 8]]); // prettier-ignore
  assert.deepEqual(after.filter(({ configId }) => !configId).map(({ id }) => id), ['evening', 'solo']); // prettier-ignore
});

test('a date is repeated at the same time of day, and pauses are made of classes', () => {
  const day = (start: string): BookableItem => ({ id: 'first', name: '', price: 0, startTime: new Date(start), endTime: new Date(start) });
  const starts = (start: string, number: number, interval: 'weekly' | 'monthly' | 'quaterly') =>
    seriesOf(day(start), number, interval, 'Europe/Berlin', () => 'next').map(({ startTime }) => startTime!.toISOString().slice(5, 16));
  // 18:00 in Berlin stays 18:00 when the clocks change, which is an hour earlier in UTC.
  assert.deepEqual(starts('2027-03-22T17:00Z', 3, 'weekly'), ['03-22T17:00', '03-29T16:00', '04-05T16:00']);
  // February has no 31st, so the series goes to the 28th and stays on it in March. That day summer
  // time begins, so 9:00 is 07:00Z.
  assert.deepEqual(starts('2027-01-31T08:00Z', 3, 'monthly'), ['01-31T08:00', '02-28T08:00', '03-28T07:00']);
  // Asking for no dates still gives the first.
  assert.deepEqual(starts('2027-01-15T08:00Z', 0, 'quaterly'), ['01-15T08:00']);

  const yoga: BookableRecord = {
    ...newBookable(),
    name: 'Yoga',
    type: 'recurring',
    availableAt: 'here',
    recurranceConfigs: [rule([1, 3])],
  };
  // The same class at another location and the one of type "event" give no pauses. The one that is
  // left gives a pause for each selected day.
  const pauses = pausesForClasses([yoga, { ...yoga, availableAt: 'there' }, { ...yoga, type: 'event' }], 'here', () => 'id');
  const pause = { name: 'Yoga - rule', id: 'id', start: '18:0', duration: 60 };
  assert.deepEqual(pauses, [{ ...pause, day: 'monday' }, { ...pause, day: 'wednesday' }]); // prettier-ignore
});

test('a class that another one is merged into keeps its dates and rules, and gets the others besides, each once', () => {
  const date = (id: string, day: number, configId: string | null = null): BookableItem => {
    return { id, name: id, price: 0, configId, startTime: new Date(Date.UTC(2030, 0, day)) };
  };
  // Both classes have a rule with the id "shared", named after its class, so the name tells whose
  // version has won.
  const yoga = (name: string, bookableItems: BookableItem[], more: Partial<BookableRecord> = {}): BookableRecord => ({
    ...newBookable(),
    type: 'recurring',
    recurringOptions: { eventMaxCapacity: null, bookableItems },
    recurranceConfigs: ['shared', name].map((id) => ({ ...newRule(id, '18:0'), name })),
    bookableItemFilters: [{ ...newItemFilter(name), name }],
    ...more,
  });
  const own = [date('both', 3, 'shared'), date('empty', 7, 'target')];
  const others = [date('both', 3, 'shared'), date('new', 2, 'merged')];
  // The class to be merged comes first, the one that stays second.
  const together = (target: Partial<BookableRecord> = {}, merged: Partial<BookableRecord> = {}) =>
    classInPlaceOf(yoga('merged', others, merged), yoga('target', own, target), 'merged');

  const { recurringOptions, recurranceConfigs, bookableItemFilters, disabled } = together();
  // The date they share appears once, and the new one of 2 January goes before the others by its
  // start.
  assert.deepEqual(recurringOptions.bookableItems, [others[1], ...own]);
  assert.deepEqual(recurranceConfigs.map(({ id, name }) => [id, name]), [['shared', 'target'], ['target', 'target'], ['merged', 'merged']]); // prettier-ignore
  assert.deepEqual([disabled, ...bookableItemFilters.map(({ id }) => id)], [false, 'target', 'merged']);

  // Only the class that stays is called off. Its own date is closed and loses its rule, while the
  // shared date stays open, and the result is no longer called off.
  const off = together({ disabled: true });
  const closed = off.recurringOptions.bookableItems.filter(({ full }) => full).map(({ id, configId }) => [id, configId]);
  assert.deepEqual([off.disabled, closed], [false, [['empty', null]]], 'what was called off opens for nobody, unless it takes place in the other one'); // prettier-ignore
  assert.deepEqual(off.recurranceConfigs.map(({ id }) => id), ['shared', 'merged']); // prettier-ignore
  const bothOff = together({ disabled: true }, { disabled: true });
  // With both called off, dates and rules come out as if neither were, and the class as a whole
  // stays off.
  assert.deepEqual([bothOff.disabled, bothOff.recurringOptions, bothOff.recurranceConfigs], [true, recurringOptions, recurranceConfigs]);
});

test('a duplicate that is merged back shows each date once, and who has booked another time in it keeps that', () => {
  const zone = 'Europe/Berlin';
  const now = new Date('2027-05-03T10:00Z');
  let n = 0;
  const mondays = rule([1]);
  const yoga = (id: string, config: BookableRule, bookableItems: BookableItem[]): BookableRecord => {
    return { ...newBookable(), id, type: 'recurring', recurranceConfigs: [config], recurringOptions: { eventMaxCapacity: null, bookableItems } }; // prettier-ignore
  };
  const first = occurrencesOf([mondays], zone, now, () => `${++n}`);
  // The first six Mondays have the same ids in both classes. The two that come due by 17 May, 14
  // and 21 June, get ids of their own in each.
  const laterOn = (name: string) => {
    return [
      ...first,
      ...dueIn(
        occurrencesOf([mondays], zone, new Date('2027-05-17T10:00Z'), () => `${name}${++n}`),
        first,
      ),
    ];
  };
  const [original, twin] = [yoga('yoga', mondays, laterOn('a')), yoga('twin', mondays, laterOn('b'))];
  const merged = { ...original, ...classInPlaceOf({ ...twin, id: 'yoga' }, original, 'twin') };
  // The twin's last two dates start when the original's do, so they aren't added despite their
  // other ids.
  assert.deepEqual(merged.recurringOptions.bookableItems, original.recurringOptions.bookableItems);
  const newest = twin.recurringOptions.bookableItems.at(-1)!;
  // A booking of the twin's last date has to find the original's date at that time, which has
  // another id.
  assert.equal(dateAfterMerge(merged, 'twin', newest), original.recurringOptions.bookableItems.at(-1)!.id);

  const evenings = rule([1], { startTime: '20:0' });
  // "reconcile" keeps the ids, so dates at 20:00 now have the same ids as those at 18:00, and both
  // rules share an id as well.
  const moved = withRule(first, { rule: evenings, before: mondays }, 'reconcile', zone, now, () => 'new');
  const both = { ...original, ...classInPlaceOf(yoga('yoga', evenings, moved), original, 'late') };
  const { recurranceConfigs, recurringOptions } = both;
  assert.deepEqual(recurranceConfigs.map(({ startTime }) => startTime), ['18:0', '20:0']); // prettier-ignore
  const ids = new Set(recurringOptions.bookableItems.map(({ id }) => id));
  // Eight dates at 18:00 and six at 20:00, with no id twice although six were the same before.
  assert.deepEqual([ids.size, recurringOptions.bookableItems.length], [14, 14]);
  // Her date has to be the one at 20:00, under the second rule, not the one at 18:00 that had the
  // same id.
  const hers = recurringOptions.bookableItems.find(({ id }) => id === dateAfterMerge(both, 'late', moved[2]!))!;
  assert.deepEqual([hers.startTime, hers.configId], [moved[2]!.startTime, recurranceConfigs[1]!.id]);
  // The merged rules find their dates already there, so nothing would be made a second time.
  assert.equal(
    missingIn(
      occurrencesOf(recurranceConfigs, zone, now, () => ''),
      recurringOptions.bookableItems,
    ).length,
    0,
  );
});
