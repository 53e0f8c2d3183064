/*
 * Checks that places and times aren't given away twice, even when many ask at once. The first two
 * tests send a crowd for the last places of a class, once through the check before booking and
 * once by storing the bookings, and count who succeeds. The third does it with appointments, where
 * a new or moved booking must not overlap another one.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type BookableRecord, bookablesPath } from '#domain/bookables';
import type { Person } from '../../tests/business.ts';
import { hour, later, studio } from '../../tests/studio.ts';

test('the last place goes to one, however many press at the same moment', async () => {
  await using business = await studio();
  const { booking, check, call } = business;
  const people = await Promise.all(Array.from({ length: 50 }, () => business.member()));
  await business.paidBefore(...people);
  const three = { number: 3, bookableItem: { price: 60 } };
  assert.equal(await check(people[0]!, booking(people[0]!, three)), 'The time you selected is no longer available.', 'two are left');
  const two = { number: 2, bookableItem: { price: 40 } };
  // All are sent before any answer is awaited. Two places are left and each asks for two, so one
  // success uses them up and the other 49 have to be refused.
  const answers = await Promise.all(people.map((person) => check(person, booking(person, two))));
  assert.equal(answers.filter((answer) => answer === null).length, 1);
  assert.equal(answers.filter((answer) => answer === 'The time you selected is no longer available.').length, 49);

  // Somebody who was refused: if the first person won, the index is 0, which counts as false, and
  // the second is taken; otherwise the first.
  const late = people[answers.indexOf(null) ? 0 : 1]!;
  const { body } = await call('stripeExpressApp/bookings/class/check', { bookableId: 'yoga', bookableItemId: 'mon', number: 1 }, late);
  // The check that succeeded already counts: all ten places are taken, though no booking was
  // stored for the last two.
  assert.deepEqual(body, { status: 'request', numberConfirmed: 10 });
  assert.equal(await check(late, booking(late, { status: 'request' })), null, 'there is a waiting list');
});

test('of those who book in the same second as many come as there are places, and a place that is given back is taken once', async () => {
  await using business = await studio();
  const { booking, documents, store } = business;
  const people = await Promise.all(Array.from({ length: 40 }, () => business.member()));
  await business.paidBefore(...people);
  const bookables = `${bookablesPath}/yoga`;
  const [mon] = (documents.read(bookables) as BookableRecord).recurringOptions.bookableItems;
  // Eight places are taken already, so 28 leaves twenty for the forty who press.
  const items = [{ ...mon, capacity: 28 }];
  await documents.write([
    { type: 'merge', path: bookables, data: { inappPayment: 'optional', recurringOptions: { bookableItems: items } } },
  ]);
  /** Who gets one of the twenty that eight others have left. */
  const press = async (those: Person[]) => {
    // `allSettled` waits for refusals too; `Promise.all` would reject at the first of them.
    const outcomes = await Promise.allSettled(those.map((person) => store(person, booking(person))));
    return those.filter((_, at) => outcomes[at]!.status === 'fulfilled');
  };
  const sure = await press(people);
  assert.equal(sure.length, 20);
  const late = people.filter((person) => !sure.includes(person));
  // Trying again doesn't help as long as nobody gives a place back.
  assert.deepEqual(await press(late), []);

  const [given] = documents.query({ collection: 'bookings', where: [{ field: 'uid', op: '==', value: sure[7]!.uid }], order: [] });
  await documents.write([{ type: 'merge', path: `bookings/${given!['id']}`, data: { status: 'cancelled' } }]);
  // Twenty press for the one place that was cancelled.
  assert.equal((await press(late)).length, 1);
});

test('a time is booked once, and moving an appointment takes a free one', async () => {
  await using business = await studio();
  const { booking, store, clock } = business;
  const [anna, ben] = [await business.member(), await business.member()];
  const talk = (person: Person, startTime: Date) =>
    booking(person, { bookableId: 'advice', bookableItemId: 'talk', bookableItem: { price: 0 }, startTime });
  const first = await store(anna, talk(anna, later));
  // Only a start was sent; the end and the time zone are filled in on storing.
  assert.partialDeepStrictEqual(first, { endTime: new Date(later.getTime() + hour), locationTimezone: 'UTC' });
  assert.equal(first['bookable'].ongoingOptions.bookableItems[0].availableTimes, undefined, 'which would make every booking huge');

  const gone = /no longer available. Please select another time/;
  const at = (minutes: number) => new Date(later.getTime() + minutes * 60_000);
  // Anna has minutes 0 to 60. Her own time and half an hour to either side overlap it. 75 is after
  // her end and is refused all the same, although 60 and 90 are accepted below, so being free
  // isn't enough. The last two lie an hour in the past and 400 days ahead.
  for (const time of [later, at(30), at(-30), at(75), new Date(clock.now().getTime() - hour), at(400 * 24 * 60)]) {
    await assert.rejects(store(ben, talk(ben, time)), gone, time.toISOString());
  }
  // Begins at the very moment when Anna's ends, which is no overlap.
  const second = await store(ben, talk(ben, at(60)));
  const move = async (startTime: Date) => {
    const batch = business.connect(ben).business.batch();
    for (const path of ['bookings', `users/${ben.uid}/bookings`]) batch.update(`${path}/${second['id']}`, { startTime });
    await batch.commit();
  };
  // 30 to 90 would run into Anna's hour.
  await assert.rejects(move(at(30)), gone);
  // 90 to 150 overlaps only Ben's own 60 to 120, which he is giving up.
  await move(at(90));
  assert.deepEqual(business.documents.read(`bookings/${second['id']}`)!['endTime'], at(150), 'it doesn’t stand in its own way');
});
