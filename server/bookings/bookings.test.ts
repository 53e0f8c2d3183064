/*
 * Runs bookings through a whole studio: availability, dates made by rules, messages, reminders,
 * refunds and merges of bookables. A test opens its own business, changes records as staff or
 * members would, lets the jobs finish with `done()` or moves the clock with `until()`, and then
 * looks at the records or the messages. `news()` returns what was said since its last call, so a
 * call without an assertion throws away what came before. Most moments are counted from `later`.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type ProcessTemplate, newAutoprocessor, newProcessTemplate } from '#domain/automations';
import { type BookableRecord, bookablesPath, defaultNotifications, itemsOf, newRule, placeholdersPath } from '#domain/bookables';
import { classInPlaceOf } from '#domain/class-rules';
import type { Owned } from '#domain/copies';
import type { Data } from '#domain/documents';
import { locationsPath } from '#domain/locations';
import { balancesPath } from '#domain/rewards';
import { archiveCopies, restoreCopies, setCopies, updateCopies } from '../../app/core/update-copies.ts';
import { type Person, put } from '../../tests/business.ts';
import { openStudio } from '../../tests/open-studio.ts';
import { hour, later } from '../../tests/studio.ts';
import { sent } from '../../tests/wait-for-jobs.ts';
import { firstLocation } from '../seed/documents.ts';

const day = 24 * hour;
/**
 * Takes milliseconds: `after(1.5 * day)` is 36 hours after `later`.
 */
const after = (time: number) => new Date(later.getTime() + time);
const advice = { bookableId: 'advice', bookableItemId: 'talk', bookableItem: { price: 0 } };

test('places and free times in the record follow everything that takes them, and leave the rest alone', async () => {
  await using business = await openStudio();
  const { booking, change, done, documents, item, store, clock } = business;
  const anna = await business.member();
  // Compares to the millisecond, so a time counts as free only if one starts exactly then.
  const isFree = (time: Date) => item('advice').availableTimes!.some((one) => one.getTime() === time.getTime());
  assert.equal(item('yoga').number, 8);
  assert.deepEqual([isFree(later), isFree(after(180 * day))], [true, false]);
  assert.equal(item('advice').availableTimes!.at(-1)!.getTime(), clock.now().getTime() + 26 * 7 * day, 'half a year');

  const talk = await store(anna, booking(anna, { ...advice, startTime: later }));
  // Blocks the time from 24 to 48 hours after `later`: 1.5 days lies inside, one hour doesn't.
  const blocked = { bookable: 'advice', start: after(day), end: after(2 * day) };
  // Two more places in the class turn 8 into 10.
  await documents.write([
    { type: 'set', path: 'bookings/two', data: { bookableId: 'yoga', bookableItemId: 'mon', status: 'confirmed', number: 2 } },
    { type: 'set', path: `${placeholdersPath}/holiday`, data: blocked },
  ]);
  // staff go on changing it while the backend works on it
  for (let price = 1; price <= 12; price++) {
    // Each round replaces the whole list of ten items. Figures written on top of an older reading
    // would bring back an older price, so the twelfth has to be the one that remains.
    const others = Array.from({ length: 9 }, (_, n) => ({ id: `${n}`, name: '', price, bookingLength: 1 }));
    await change('advice', ['ongoingOptions.bookableItems', [{ ...item('advice'), price }, ...others]]);
  }
  await done();
  assert.equal(item('yoga').number, 10);
  // The talk takes `later`, an hour after it is free, and 1.5 days falls into the blocked time.
  assert.deepEqual([isFree(later), isFree(after(hour)), isFree(after(1.5 * day))], [false, true, false]);
  assert.equal(item('advice').price, 12);

  // Takes the obstacles away again: the cancelled talk frees its hour, and the deleted placeholder
  // its day. With a limit of two weeks from now, 14 days after `later` is too far ahead.
  await updateCopies(business.connect(anna).business, 'bookings', talk as never, { status: 'cancelled', cancelledBy: 'user' });
  await documents.write([{ type: 'delete', path: `${placeholdersPath}/holiday` }]);
  await change('advice', ['ongoingOptions.limitWeeks', 2]);
  await done();
  assert.deepEqual([isFree(later), isFree(after(1.5 * day)), isFree(after(14 * day))], [true, true, false]);

  // Opens and closes at the same minute on all seven days, which leaves no time to book. The
  // record must then hold an empty list, not the old times.
  const closed = Array.from({ length: 7 }, () => ({ day: '', open: '12:00', close: '12:00' }));
  await documents.write([{ type: 'merge', path: `${locationsPath}/${firstLocation}`, data: { openingHours: closed } }]);
  await done();
  assert.deepEqual(item('advice').availableTimes, []);
});

test('classes reach six weeks ahead every day, and what staff have changed stays changed', async () => {
  await using business = await openStudio();
  const { call, change, clock, documents, done, until } = business;
  const days = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday'];
  const rule = { id: 'rule', name: 'Evening', startTime: '18:0', duration: 60, price: 12, capacity: 5 };
  // Just the dates that the rule has made, without others in the same class.
  const items = () => itemsOf(documents.read(`${bookablesPath}/yoga`) as BookableRecord).filter(({ configId }) => configId === 'rule');
  // Monday and Thursday are at 1 and 4. Two days a week for six weeks make the 12 dates expected
  // below.
  await change('yoga', ['recurranceConfigs', [{ ...rule, days: days.map((name, n) => ({ day: name, selected: n === 1 || n === 4 })) }]]);
  assert.equal((await call('stripeExpressApp/bookables/update', {}, await business.member())).status, 403);
  assert.equal((await call('stripeExpressApp/bookables/update', {}, await business.member('staff'))).status, 200);
  await done();
  assert.equal(items().length, 12);

  // Takes out the fifth date and makes the second free of charge. `n` is counted anew after the
  // filter, but the second date comes before the gap and keeps its place.
  const kept = items().filter((_, n) => n !== 4).map((item, n) => (n === 1 ? { ...item, price: 0 } : item)); // prettier-ignore
  await change('yoga', ['recurringOptions.bookableItems', kept]);
  // A day and an hour later one date has been added at the end: 11 kept and 1 new make 12.
  await until(new Date(clock.now().getTime() + day + hour));
  assert.deepEqual(items().slice(0, 11), kept, 'the one that was taken out doesn’t come back');
  assert.equal(items().length, 12);
  assert.deepEqual(items().at(-1)!.startTime, new Date('2030-02-18T18:00Z'));

  // A holiday, and then staff delete all dates but keep the rule
  const holiday = items().map((item, n) => ({ ...item, full: n === 3 || n === 11 }));
  // Month and day, such as `02-18`, so that closed dates can be compared even after they were made
  // anew.
  const closed = () => items().flatMap(({ full, startTime }) => (full ? [startTime!.toISOString().slice(5, 10)] : []));
  await change('yoga', ['recurringOptions.bookableItems', holiday]);
  const off = closed();
  assert.equal(off.length, 2);
  await change('yoga', ['recurringOptions.bookableItems', []]);
  // Another change of the record doesn't bring the dates back. They return when the next day has
  // come.
  await change('yoga', ['description', 'Soon again']);
  assert.equal(items().length, 0);
  await until(new Date(clock.now().getTime() + day + hour));
  assert.deepEqual([items().length, closed()], [12, off], 'what was called off stays so');
  // Bookings refer to a date by its id, so dates that are made anew need the ids they had. The
  // first of the old dates isn't asked for.
  const again = new Set(items().map(({ id }) => id));
  assert.ok(
    holiday.slice(1).every(({ id }) => again.has(id)),
    'whose bookings staff have left as they are has a date for them again',
  );
  await change('yoga', ['recurringOptions.bookableItems', items().map((item) => ({ ...item, full: false }))]);
  assert.deepEqual(closed(), [], 'until staff open it');
  // Closed, then deleted, then put back open: what staff write now counts for more than what was
  // remembered when the dates went.
  await change('yoga', ['recurringOptions.bookableItems', holiday]);
  await change('yoga', ['recurringOptions.bookableItems', []]);
  await change('yoga', ['recurringOptions.bookableItems', holiday.map((item) => ({ ...item, full: false }))]);
  assert.deepEqual(closed(), [], 'or bring back what was there before');
});

test('a class forgets dates after six weeks, and who came hears later what automations have to say', async () => {
  await using business = await openStudio();
  const { booking, change, documents, item, news, store, until } = business;
  const anna = await business.member();
  // 50 days in minutes, 50 × 24 × 60 = 72,000. The class has forgotten the date by then, so the
  // message can't depend on finding it there.
  const processTemplates = [newProcessTemplate({ type: 'push', title: 'Yoga', message: 'Come again', minsFromTrigger: 50 * 24 * 60 })];
  await documents.write([
    put('autoprocessors/a', newAutoprocessor({ triggerTypes: ['booking'], processTemplates })),
    { type: 'delete', path: 'bookings/eight' },
  ]);
  const recent = { ...item('yoga'), id: 'recent', startTime: after(7 * day), endTime: after(7 * day + hour) };
  await change('yoga', ['inappPayment', 'optional'], ['recurringOptions.bookableItems', [item('yoga'), recent]]);
  const { id } = await store(anna, booking(anna));
  // Six weeks are 42 days, so the first date is still there after 41 and gone after 43. The other
  // one is a week younger and stays.
  await until(after(41 * day));
  assert.equal(item('yoga').id, 'mon');
  await until(after(43 * day));
  assert.equal(item('yoga').id, 'recent');
  // The booking has its own copy of the item, which outlives the date in the class.
  assert.equal(documents.read(`bookings/${id}`)!['bookableItem'].name, 'mon');
  await news();
  await until(after(51 * day));
  assert.deepEqual(await news(), ['Come again']);
});

test('members hear of each step once, on the clocks of the studio', async () => {
  await using business = await openStudio();
  const { booking, change, documents, news, store, until } = business;
  const [anna, sam] = [await business.member(), business.connect(await business.member('manager')).business];
  // Brisbane is ten hours ahead of UTC, so `later`, 6:00 PM on Wednesday in UTC, is told as 4:00
  // AM on Thursday.
  await documents.write([{ type: 'merge', path: `${locationsPath}/${firstLocation}`, data: { openingHoursTz: 'Australia/Brisbane' } }]);
  // An entry with null silences its status. A status without an entry, such as `confirmed`, is
  // told in the usual words. The parts between `#` are filled in from the booking.
  const notifications = [
    { status: 'request', message: null },
    { status: 'paid', message: 'paid $#paymentAmount# by #paymentMethod#' },
    { status: 'refunded', message: 'refunded $#refundedAmount#. #bookable# - #item#' },
  ];
  const early = { ...business.item('yoga'), startTime: later, endTime: after(hour) };
  await change('yoga', ['statusNotifications', notifications], ['inappPayment', 'optional'], ['recurringOptions.bookableItems', [early]]);
  await news();

  const waiting = (await store(anna, booking(anna, { number: 3, bookableItem: { price: 60 }, status: 'request' }))) as Data & {
    id: string;
  };
  assert.deepEqual(await news(), [], 'an entry without words says nothing');
  const step = (fields: Data) => updateCopies(sam, 'bookings', waiting, fields);
  await step({ status: 'confirmed' });
  const said = 'Booking confirmed. yoga - mon : Thu 10 Jan, 4:00 AM (5:00 AM)';
  assert.deepEqual(await news(), [said], 'a place for somebody who waited');
  // A note is no step of a booking and adds no message, so three messages come from the four
  // changes here.
  await step({ note: 'Bring a mat' });
  await step({ paid: true, paymentMethod: 'cash', paymentAmount: 60 });
  // The record holds the sum of all refunds, but a message tells just the new part: 17.5 − 7.5 =
  // 10.
  await step({ refundedAmount: 7.5 });
  await step({ refundedAmount: 17.5, redeemed: true });
  assert.deepEqual(await news(), ['paid $60 by cash', 'refunded $7.50. yoga - mon', 'refunded $10. yoga - mon']);

  // A restored booking comes back confirmed, paid and refunded at once, and none of that is news.
  await archiveCopies(sam, 'bookings', waiting);
  await restoreCopies(sam, 'bookings', waiting);
  assert.deepEqual(await news(), []);

  const item = business.item('yoga');
  // Moves the date in the class alone. Both copies of the booking have to follow with start and
  // end, although nobody has written to them here.
  const moved = { ...item, startTime: after(day), endTime: after(day + hour) };
  await change('yoga', ['recurringOptions.bookableItems', [moved]]);
  assert.deepEqual(await news(), ['yoga - mon has moved from Thu 10 Jan, 4:00 AM to Fri 11 Jan, 4:00 AM (5:00 AM)']);
  for (const path of [`bookings/${waiting.id}`, `users/${anna.uid}/bookings/${waiting.id}`]) {
    assert.partialDeepStrictEqual(documents.read(path), { startTime: after(day), endTime: after(day + hour) });
  }
  // The old start passes in silence. By an hour before the new start the reminder has come, and up
  // to a day after that start there is no second one.
  await until(later);
  assert.deepEqual(await news(), [], 'it has another time by now');
  await until(after(day - hour));
  assert.deepEqual(await news(), ['yoga - mon begins at 4:00 AM on Fri 11 Jan.']);
  await until(after(2 * day));
  assert.deepEqual(await news(), []);
});

test('nobody is reminded of what they have cancelled, or by two at once', async () => {
  await using business = await openStudio();
  const { booking, documents, news, store, until } = business;
  const anna = await business.member();
  // Books a talk that many hours after `later`, which is 6:00 PM here: 1 hour gives 7:00 PM, 6
  // hours give midnight.
  const at = (hours: number, more: Data = {}) => store(anna, booking(anna, { ...advice, startTime: after(hours * hour), ...more }));
  const cancelled = await at(0);
  await at(1);
  await at(2, { addedToCalendar: true });
  await at(6);
  // Negative minutes lie before the start, here two hours.
  const processTemplates = [newProcessTemplate({ type: 'push', title: 'Massage', message: 'See you soon', minsFromTrigger: -120 })];
  const rule = newAutoprocessor({ marker: 'autoreminder', triggerTypes: ['booking'], triggerFilterIds: ['advice'], processTemplates });
  await documents.write([{ type: 'set', path: 'autoprocessors/a', data: rule }]);
  // This talk and the next are booked once the rule exists, unlike the four before them.
  await at(9);
  await at(14);
  const own = business.connect(anna).business;
  await updateCopies(own, 'bookings', cancelled as never, { status: 'cancelled', cancelledBy: 'user' });
  await news();
  // Three talks start within these two hours. One is cancelled and one is in the member's own
  // calendar, so just the one at 7:00 PM is told.
  await until(after(2 * hour));
  assert.deepEqual(await news(), ['advice - talk begins at 7:00 PM on Wed 9 Jan.']);

  await until(after(9 * hour));
  assert.deepEqual(
    await news(),
    ['advice - talk begins at 12:00 AM on Thu 10 Jan.', 'See you soon'],
    'the first was booked before there was a rule',
  );

  // The last talk starts at 14 hours, which is 8:00 AM. The rule speaks two hours before, at 12,
  // and the usual reminder has followed by 13.
  await until(after(12 * hour));
  assert.deepEqual(await news(), ['See you soon']);
  await until(after(13 * hour));
  assert.deepEqual(
    await news(),
    ['advice - talk begins at 8:00 AM on Thu 10 Jan.'],
    'the rule reached nobody, as she allows no notifications',
  );
});

test('only what tells members something takes the place of the reminder of their booking', async () => {
  await using business = await openStudio();
  const { booking, documents, news, store, until } = business;
  // A step of a rule, and whether the usual reminder still comes. The third step could push, but
  // has no title or message, so it tells the member nothing and the reminder stays.
  const steps: [Partial<ProcessTemplate>, boolean][] = [
    [{ type: 'task', taskText: 'Prepare the room' }, true],
    [{ type: 'grouper', grouperOperation: 'add', grouperUserGroupId: 'guests' }, true],
    [{ type: 'adaptive', adaptivePriorities: ['push', 'task'], taskText: 'Call her' }, true],
    [{ type: 'adaptive', adaptivePriorities: ['push', 'task'], title: 'Soon', message: 'See you soon' }, false],
  ];
  for (const [place, [step, isReminded]] of steps.entries()) {
    const processTemplates = [newProcessTemplate({ ...step, minsFromTrigger: -120 })];
    const rule = newAutoprocessor({ triggerTypes: ['booking'], triggerFilterIds: ['advice'], processTemplates });
    // Written to the same path in each round, so that one rule is in force at a time.
    await documents.write([put('autoprocessors/a', rule)]);
    const anna = await business.member();
    // The message of the last step needs a phone to reach. Without one the member would get the
    // usual reminder after all, as in the test before.
    if (!isReminded) await documents.write([put(`users/${anna.uid}/pushTokens/phone`, {})]);
    // The rounds lie a day apart, so that messages of one don't fall into the next.
    const startTime = after(place * 24 * hour);
    await store(anna, booking(anna, { ...advice, startTime }));
    // The rule acts 120 minutes before the start. At 90 minutes its own message is out and gets
    // thrown away, so what is counted up to the start is the usual reminder or nothing.
    await until(new Date(startTime.getTime() - 90 * 60_000));
    await news();
    await until(startTime);
    assert.equal((await news()).length, isReminded ? 1 : 0, `step ${place + 1}`);
  }
});

test('who has paid and waited in vain gets everything back, once', async () => {
  await using business = await openStudio();
  const { booking, documents, pay, store, until, change } = business;
  const [anna, ben] = [await business.member(), await business.member()];
  const settings = { applyPaymentSurchage: true, surchage: 0.5 };
  await documents.write([{ type: 'merge', path: 'checkoutSettings/checkoutSettings', data: settings }]);
  // Pays 20 for each place plus the surcharge of 0.5. Three places cost 60.5 and are left waiting;
  // one place costs 20.5 and is confirmed.
  const byCard = async (person: Person, number: number) => {
    const paymentIntentId = await pay(person, 20 * number + 0.5);
    const status = number > 2 ? 'request' : 'confirmed';
    const more = { number, status, bookableItem: { price: 20 * number }, paid: true, paymentMethod: 'stripe', paymentIntentId };
    return store(person, booking(person, more));
  };
  const [waits, comes] = [await byCard(anna, 3), await byCard(ben, 1)];
  // Both bookings have cost 5 `leaves`, but the second is redeemed. A balance of 5 at the end, not
  // 10, shows that just the first was given back.
  const claimed = { claimsTaken: true, claimableRewardProgram: 'leaves', bookable: { rewardCost: 5 }, status: 'request', endTime: later };
  await documents.write([
    { type: 'set', path: 'bookings/claimed', data: { ...booking(ben), ...claimed } },
    { type: 'set', path: 'bookings/let-in', data: { ...booking(ben), ...claimed, redeemed: true } },
  ]);
  await change('yoga', ['description', 'full']);
  // Pairs the amount in the booking with the cents in the record of the card payment, where a
  // refund is filed under the path of its booking.
  const refunds = () => [waits, comes].map(({ id, paymentIntentId }) => [
    documents.read(`bookings/${id}`)?.['refundedAmount'],
    documents.read(`cardPayments/${paymentIntentId}`)!['refunds'][`bookings/${id}`] ?? 0,
  ]); // prettier-ignore
  await until(after(hour / 2));
  // Half an hour into the class the waiting one could still be let in, so nothing is refunded yet.
  assert.deepEqual(refunds(), [[0, 0], [0, 0]]); // prettier-ignore
  await until(after(hour));
  // All of it is back, surcharge included: 60.5 is 6050 cents. The confirmed place gets nothing.
  assert.deepEqual(refunds(), [[60.5, 6050], [0, 0]]); // prettier-ignore
  assert.equal(documents.read(`users/${anna.uid}/bookings/${waits['id']}`)!['refundedAmount'], 60.5);
  // Moves the end so that it passes a second time. The amounts have to stay as they are, and not
  // double to 121 and 12100.
  await documents.write([{ type: 'update', path: `bookings/${waits['id']}`, changes: [['endTime', after(2 * hour)]] }]);
  await until(after(3 * hour));
  assert.deepEqual(refunds()[0], [60.5, 6050]);
  assert.equal(documents.read(balancesPath(ben.uid))!['leaves'], 5, 'also what was collected');
});

test('what takes the place of another bookable gets its bookings', async () => {
  await using business = await openStudio();
  const { booking, change, documents, done, item, store } = business;
  const anna = await business.member();
  await change('yoga', ['inappPayment', 'optional']);
  const { id } = await store(anna, booking(anna));
  const yoga = documents.read(`${bookablesPath}/yoga`)!;
  const staff = business.connect(await business.member('staff')).business;
  // `mergedFrom` names the bookable whose bookings are taken over. The new record and the deletion
  // of the old one go into one batch.
  const target = { ...yoga, id: 'pilates', name: 'pilates', mergedFrom: 'yoga' };
  await staff.batch().set(`${bookablesPath}/pilates`, target).delete(`${bookablesPath}/yoga`).commit();
  await done();
  // Both copies follow, with the id, the name and the bookable that is kept inside the booking.
  for (const path of [`bookings/${id}`, `users/${anna.uid}/bookings/${id}`]) {
    assert.partialDeepStrictEqual(documents.read(path), { bookableId: 'pilates', bookableName: 'pilates', bookable: { id: 'pilates' } });
  }
  // The 8 places that were taken from the start, and the one booked here.
  assert.equal(item('pilates').number, 9);
  // The mark is cleared once the bookings have moved.
  assert.equal(documents.read(`${bookablesPath}/pilates`)!['mergedFrom'], null);
});

test('a duplicate that is merged back weeks later has its people on the dates of its original', async () => {
  await using business = await openStudio();
  const { booking, change, documents, done, store, until } = business;
  const classOf = (id: string) => documents.read(`${bookablesPath}/${id}`) as BookableRecord;
  const rule = newRule('rule', '18:0');
  const weekly = { ...rule, name: 'Evening', days: rule.days.map((one, n) => ({ ...one, selected: n === 1 })) };
  await change('yoga', ['inappPayment', 'optional'], ['recurranceConfigs', [weekly]], ['recurringOptions.bookableItems', []]);
  // The twin starts with the same rule and no dates. In the 8 days that follow, both classes get
  // dates of their own, and the newest of the twin has an id that the other class doesn't know.
  await documents.write([put(`${bookablesPath}/twin`, classOf('yoga'))]);
  await until(after(8 * day));
  const [yoga, twin] = [classOf('yoga'), classOf('twin')];
  const anna = await business.member();
  const newest = itemsOf(twin).at(-1)!;
  assert.ok(itemsOf(yoga).every(({ id }) => id !== newest.id));
  const { id } = await store(anna, booking(anna, { bookableId: 'twin', bookableItemId: newest.id, bookableItem: { price: newest.price } }));

  // Puts the twin in the place of the other class. What `classInPlaceOf` returns comes after
  // `...twin` and wins over it; `id` and `mergedFrom` come last.
  await documents.write([
    {
      type: 'set',
      path: `${bookablesPath}/yoga`,
      data: { ...twin, ...classInPlaceOf(twin, yoga, 'twin'), id: 'yoga', mergedFrom: 'twin' },
    },
    { type: 'delete', path: `${bookablesPath}/twin` },
  ]);
  await done();
  const last = itemsOf(classOf('yoga')).at(-1)!;
  // The booking lands on a date that was there already: the last date keeps its id and counts 1
  // place, and the list is as long as before.
  assert.deepEqual([last.id, last.number, itemsOf(classOf('yoga')).length], [itemsOf(yoga).at(-1)!.id, 1, itemsOf(yoga).length]);
  for (const path of [`bookings/${id}`, `users/${anna.uid}/bookings/${id}`]) {
    assert.partialDeepStrictEqual(documents.read(path), { bookableId: 'yoga', bookableItemId: last.id, startTime: last.startTime });
  }
});

test('a full class that comes back after a merge is full at once, and has its people and its dates', async () => {
  // Four rounds, one for each pair of `isOld` and `isOtherGone`. A missing second value counts as
  // false.
  for (const [isOld, isOtherGone] of [[false], [true], [false, true], [true, true]]) {
    await using business = await openStudio();
    const { booking, change, clock, documents, done, item, store } = business;
    const classOf = (id: string) => documents.read(`${bookablesPath}/${id}`) as BookableRecord;
    const rule = { ...newRule('evening', '18:0'), days: newRule('', '').days.map((one, n) => ({ ...one, selected: n === 1 })) };
    await change('yoga', ['inappPayment', 'optional'], ['recurranceConfigs', [rule]]);
    // A class without rules whose single date has the id `mon` as well, so a merge can't keep that
    // id for both dates.
    const pilates = {
      ...classOf('yoga'),
      name: 'Pilates',
      recurranceConfigs: [],
      recurringOptions: { bookableItems: [{ ...item('yoga'), name: 'Own' }] },
    };
    await documents.write([put(`${bookablesPath}/pilates`, pilates)]);
    const [anna, ben, cara, dora] = [await business.member(), await business.member(), await business.member(), await business.member()];
    await done();
    // the class and the other one have a date of the same id, an hour apart
    await change('pilates', ['recurringOptions.bookableItems', [{ ...item('pilates'), startTime: after(hour), endTime: after(2 * hour) }]]);
    // With a capacity of 9, the 8 places taken from the start and one booking fill the class.
    await change('yoga', [
      'recurringOptions.bookableItems',
      classOf('yoga').recurringOptions.bookableItems.map((one) => ({ ...one, capacity: 9 })),
    ]);
    await done();
    const hers = await store(anna, booking(anna));
    const his = await store(ben, booking(ben, { bookableId: 'pilates' }));
    await done();
    assert.equal(item('yoga').number, 9);

    // Read while the class is full, with 9 of 9 places taken. This very record is written again
    // when the class comes back.
    const [yoga, target] = [classOf('yoga'), classOf('pilates')];
    const merged = { ...yoga, name: 'Pilates', ...classInPlaceOf(yoga, target, 'yoga'), id: 'pilates', mergedFrom: 'yoga' };
    clock.move({ minutes: 1 });
    await documents.write([put(`${bookablesPath}/pilates`, merged), { type: 'delete', path: `${bookablesPath}/yoga` }]);
    await done();
    clock.move({ minutes: 1 });
    const moved = documents.read(`bookings/${hers.id}`)!['bookableItemId'];
    // `mon` belongs to another date in the target, so the one that moves in gets the id of its
    // class added.
    assert.equal(moved, 'mon-yoga');
    if (isOld) {
      // as version 6.2 has left it
      const note = 'merged/bookables-bookables-bookables-yoga';
      // In this form the note just says from where to where. The records before and after the
      // merge are in the tracked change instead.
      const change = { operation: 'merge', path: `${bookablesPath}/pilates`, old: target, new: merged, date: clock.now() };
      await documents.write([
        ...documents.below(note).map((path) => ({ type: 'delete', path }) as const),
        { type: 'set', path: note, data: { collection: bookablesPath, from: 'yoga', to: 'pilates' } },
        put('trackedChanges/merge', change),
      ]);
    }
    // Makes room for a tenth person, who books while the class is merged. The class that comes
    // back still has a capacity of 9.
    await change('pilates', [
      'recurringOptions.bookableItems',
      classOf('pilates').recurringOptions.bookableItems.map((one) => ({ ...one, capacity: 10 })),
    ]);
    const since = await store(cara, booking(cara, { bookableId: 'pilates', bookableItemId: 'mon-yoga' }));

    // In two of the rounds the target is deleted first, so the bookings have to find their way
    // without it.
    if (isOtherGone) await documents.write([{ type: 'delete', path: `${bookablesPath}/pilates` }]);
    await documents.write([put(`${bookablesPath}/yoga`, { ...yoga, broughtBack: true })]);
    // Asked before the jobs are done: the class must refuse from the first moment, not once its
    // places have been counted again.
    await assert.rejects(store(dora, booking(dora)), /no longer available/);
    await done();
    // 8 from the start, 1 before the merge and 1 since make 10, which is above the capacity of 9
    // and still has to be counted.
    assert.equal(item('yoga').number, 10, 'with the one who came since');
    assert.equal(classOf('yoga').broughtBack, null);
    await assert.rejects(store(dora, booking(dora)), /no longer available/);
    // Both go from `mon-yoga` to `mon`, even the one that was made after the merge. The booking
    // that pilates had for its own `mon` stays where it is.
    for (const { id } of [hers, since])
      assert.partialDeepStrictEqual(documents.read(`bookings/${id}`), { bookableId: 'yoga', bookableItemId: 'mon', bookableName: 'yoga' });
    assert.partialDeepStrictEqual(documents.read(`bookings/${his.id}`), { bookableId: 'pilates', bookableItemId: 'mon' });
    if (isOtherGone) continue;
    // The target gives up the date that came with the merge, and has no rule, as before.
    assert.deepEqual(itemsOf(classOf('pilates')).map(({ id }) => id), ['mon']); // prettier-ignore
    assert.deepEqual(classOf('pilates').recurranceConfigs, []);
  }
});

test('dates that are booked together are told in one message', async () => {
  await using business = await openStudio();
  const { booking, change, connect, item, member, news } = business;
  // Three dates of an hour each, 24 hours apart. The last one has room for one person.
  const days = ['mon', 'tue', 'wed'].map((id, place) => {
    const [startTime, endTime] = [0, hour].map((time) => new Date(later.getTime() + place * 24 * hour + time));
    return { ...item('yoga'), id, name: id, startTime: startTime!, endTime: endTime!, capacity: id === 'wed' ? 1 : null };
  });
  await change('yoga', ['inappPayment', 'optional'], ['statusNotifications', defaultNotifications()], ['recurringOptions.bookableItems', days]); // prettier-ignore
  const [anna, ben] = [await member(), await member()];
  // Puts all dates of a person into one batch with a single commit, so that they count as booked
  // together.
  const book = async (person: Person, ...dates: [id: string, status: string][]) => {
    const batch = connect(person).business.batch();
    for (const [bookableItemId, status] of dates) setCopies(batch, 'bookings', booking(person, { bookableItemId, status }) as Owned);
    await batch.commit();
  };
  // Takes the one place on `wed`, so the next person can only wait for it.
  await book(ben, ['wed', 'confirmed']);
  await news();
  // Not in order of date: the message has to begin with the earliest, `mon`. The waiting place
  // differs in status and gets a message of its own.
  await book(anna, ['tue', 'confirmed'], ['wed', 'request'], ['mon', 'confirmed']);
  const texts = (await news()).sort();
  assert.deepEqual(texts, [
    'Booking confirmed. yoga - mon : Wed 9 Jan, 6:00 PM (7:00 PM)',
    'Booking request received. yoga - wed : Fri 11 Jan, 6:00 PM (7:00 PM)',
  ]);
  // The short messages name just the first date. Where a message has a longer text, `tue` follows
  // there on its own line; messages without such a text count as empty.
  const last = sent(business).map((message) => ('text' in message ? message.text : ''));
  assert.ok(
    last.some((text) => text.includes('6:00 PM (7:00 PM)\ntue : Thu 10 Jan, 6:00 PM (7:00 PM)')),
    last.join('\n\n'),
  );
});
