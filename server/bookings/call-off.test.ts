/*
 * Calls off classes through the staff function and then checks bookings, refunds, points and
 * messages. The function itself only closes the bookable and schedules a job; cancelling, paying
 * back and telling follow in jobs, which is why the tests go through `news`, `done` or `until`
 * before they look at the outcome. Many bookings are written straight into the documents, so that
 * owner, payment and start can be chosen freely. The last test needs no studio and compares two
 * states of a bookable.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { test } from 'node:test';
import { type BookableRecord, calledOff, newBookable, withItems } from '#domain/bookables';
import type { Data } from '#domain/documents';
import { balancesPath, newRewardProgram, programsPath } from '#domain/rewards';
import { mattersPath } from '#domain/matters';
import { type Person, put } from '../../tests/business.ts';
import { openStudio } from '../../tests/open-studio.ts';
import { hour, later } from '../../tests/studio.ts';

const minute = 60_000;
/** Where a booking is stored. */
const copies = (uid: string, id: string) => [`bookings/${id}`, `users/${uid}/bookings/${id}`];
/**
 * Negative values give a moment before the class begins, such as `after(-hour)`.
 */
const after = (time: number) => new Date(later.getTime() + time);
const wed = 'yoga - mon : Wed 9 Jan, 6:00 PM (7:00 PM)';

test('a class that is called off: everybody hears of it, and has back what was paid by card or with points', async () => {
  await using business = await openStudio();
  const { booking, call, change, documents, item, news, pay, store, until } = business;
  const [anna, ben, cleo, dan] = [await business.member(), await business.member(), await business.member(), await business.member()];
  // The second date shows that calling off one leaves its sibling alone: what cleo has booked
  // there stays confirmed.
  await change('yoga', ['inappPayment', 'optional'], ['statusNotifications', []], ['recurringOptions.bookableItems', [
    { ...item('yoga'), capacity: 10 },
    { ...item('yoga'), id: 'other', name: 'other' },
  ]]); // prettier-ignore
  await documents.write([put(`${programsPath}/visits`, newRewardProgram({ name: 'visits' }))]);
  const byCard = { paid: true, paymentMethod: 'stripe', paymentIntentId: await pay(anna, 20) };
  const annas = await store(anna, booking(anna, byCard));
  const waits = await store(ben, booking(ben, { number: 3, bookableItem: { price: 60 }, status: 'request' }));
  const other = await store(cleo, booking(cleo, { bookableItemId: 'other' }));
  // The booking says that its 5 points are taken already, so the balance of 5 checked below is
  // what came back.
  const claimed = { rewardProgramActive: true, claimsTaken: true, claimableRewardProgram: 'visits', bookable: { rewardCost: 5 } };
  const theirs = {
    ...booking(dan),
    bookableItem: { name: 'mon', price: 20 },
    startTime: later,
    endTime: after(hour),
    bookableName: 'yoga',
  };
  // Walter has no account, so he can't be told, and his cash can't go back by itself. `over` began
  // 72 hours before the class and must stay as it is. `eight` goes, so that only bookings made
  // here count.
  await documents.write([
    put('bookings/claimed', { ...theirs, ...claimed }),
    put('bookings/cash', { ...theirs, uid: null, firstName: 'walter', paid: true, paymentMethod: 'cash', paymentAmount: 20 }),
    put('bookings/over', { ...theirs, startTime: after(-72 * hour) }),
    { type: 'delete', path: 'bookings/eight' },
  ]);
  // Takes away the messages sent so far, so that the next call gives only those about the
  // cancellation.
  await news();

  const off = { bookableId: 'yoga', dates: ['mon'] };
  assert.equal((await call('stripeExpressApp/bookings/callOff', off, anna)).status, 403);
  const { body } = await call('stripeExpressApp/bookings/callOff', off, await business.member('staff'));
  // Only walter is left to staff: he is owed $20 in cash and can't be told. Card payments and
  // points go back without them.
  assert.partialDeepStrictEqual(body.byHand, [{ id: 'cash', firstName: 'walter', owed: 20, paymentMethod: 'cash', isTold: false }]);
  assert.equal(body.byHand.length, 1);
  // Four messages: anna, ben and dan hear of the cancellation, and anna also of her $20. They are
  // sorted because each member has a job of their own.
  const said = (await news()).sort();
  assert.deepEqual(said, [...Array<string>(3).fill(`Booking cancelled. ${wed}`), `Booking refunded $20. ${wed}`]);

  const read = (id: unknown): Data => documents.read(`bookings/${id}`)!;
  const gone = { status: 'cancelled', cancelledBy: 'staff' };
  // The request that was still waiting is cancelled like the confirmed bookings.
  for (const id of [annas['id'], waits['id'], 'claimed', 'cash']) assert.partialDeepStrictEqual(read(id), gone);
  for (const id of [other['id'], 'over']) assert.equal(read(id)['status'], 'confirmed');
  // Refunds are kept in cents under the path of the booking, so $20 is 2000.
  assert.equal(documents.read(`cardPayments/${byCard.paymentIntentId}`)!['refunds'][`bookings/${annas['id']}`], 2000);
  assert.equal(documents.read(balancesPath(dan.uid))!['visits'], 5);
  assert.deepEqual([item('yoga', 'mon').full, item('yoga', 'other').full ?? false], [true, false]);

  // Once the class would begin, only the other date brings a reminder; nobody is reminded of the
  // one that is off.
  await until(later);
  assert.deepEqual(await news(), ['yoga - other begins at 6:00 PM on Wed 9 Jan.']);
});

test('whom staff have to tell or pay back stands on their dashboard, and one who can’t be cancelled holds up nobody', async (context) => {
  context.mock.method(console, 'error', () => {});
  await using business = await openStudio();
  const { booking, call, db, documents, done, until } = business;
  const [anna, staff] = [await business.member(), await business.member('staff')];
  const its = { ...booking(anna), bookableItem: { name: 'mon', price: 20 }, bookableName: 'yoga', startTime: later, endTime: after(hour) };
  const cash = { paid: true, paymentMethod: 'cash', paymentAmount: 20 };
  // Anna can be told but has paid cash, while walter has paid nothing but can't be told, so each
  // leaves staff a different matter.
  await documents.write([
    ...copies(anna.uid, 'cash').map((path) => put(path, { ...its, ...cash, firstName: 'anna' })),
    put('bookings/a-stuck', its),
    put('bookings/walk-in', { ...its, uid: null, firstName: 'walter' }),
    { type: 'delete', path: 'bookings/eight' },
  ]);
  await done();
  // Every update of this one booking fails. It shares a job with `cash`, as both are anna's, so
  // the test shows that the rest of a job goes through and only the failed booking is tried again.
  db.exec("CREATE TRIGGER stuck BEFORE UPDATE ON documents WHEN old.id = 'a-stuck' BEGIN SELECT RAISE(ABORT, 'stuck'); END");
  await call('stripeExpressApp/bookings/callOff', { bookableId: 'yoga', dates: ['mon'] }, staff);
  await done();
  const statusOf = (id: string) => documents.read(`bookings/${id}`)!['status'];
  assert.deepEqual(['a-stuck', 'cash', 'walk-in'].map(statusOf), ['confirmed', 'cancelled', 'cancelled']);
  const matters = documents.query({ collection: mattersPath, where: [], order: [] }).map(({ heading }) => heading);
  assert.deepEqual(matters.sort(), ['Anna gets $20 back', 'Walter doesn’t know that yoga - mon is off']);
  // Written after the search for bookings has run. The job that tries again holds only the ids
  // found then, so this one isn't touched.
  await documents.write([put('bookings/sold', { ...its, uid: null })]);
  db.exec('DROP TRIGGER stuck');
  await until(after(-hour));
  assert.deepEqual(['a-stuck', 'sold'].map(statusOf), ['cancelled', 'confirmed'], 'what staff sell afterwards stays');
});

test('what is called off at the last moment, and done when it should have begun: who was checked in hears of it, too', async (context) => {
  context.mock.method(console, 'error', () => {});
  await using business = await openStudio();
  const { call, change, db, documents, news, pay, until } = business;
  const [anna, ben, cleo] = [await business.member(), await business.member(), await business.member()];
  await documents.write([
    { type: 'delete', path: 'bookings/eight' },
    put('bookables/bookables/bookables/sauna', { ...newBookable(), name: 'sauna', type: 'event', statusNotifications: [] }),
  ]);
  await change('yoga', ['statusNotifications', []]);
  // `redeemed` means checked in. With a start after the moment of calling off, the booking still
  // counts as to come, so it is cancelled and paid back.
  const byCard = { paid: true, paymentMethod: 'stripe', paymentIntentId: await pay(anna, 20), paymentAmount: 20, redeemed: true };
  const mon = {
    bookableId: 'yoga',
    bookableItemId: 'mon',
    startTime: later,
    endTime: after(hour),
    bookableItem: { name: 'mon', price: 20 },
  };
  // A ticket has no start, so it is found by the search for `startTime` null. Here being redeemed
  // decides: ben's unused one is cancelled, cleo's used one stays.
  const ticket = { bookableId: 'sauna', bookableItemId: 'ticket', startTime: null, bookableItem: { name: 'ticket', price: 0 } };
  // Writes both copies of a booking; `more` is spread last, so it can override the defaults.
  const book = ({ uid }: Person, id: string, more: Data) =>
    copies(uid, id).map((path) => put(path, { uid, status: 'confirmed', number: 1, redeemed: false, ...more }));
  await documents.write([
    ...book(anna, 'checkedIn', { ...mon, ...byCard }),
    ...book(ben, 'expected', mon),
    ...book(ben, 'unused', ticket),
    ...book(cleo, 'used', { ...ticket, redeemed: true }),
  ]);
  // Half a minute before the class begins, so that it is still to come when staff call it off.
  await until(after(-minute / 2));
  await news();
  const staff = await business.member('staff');

  // Only updates of bookings fail. Closing the bookable still works, so both calls answer 200
  // while the cancelling has to wait.
  db.exec("CREATE TRIGGER full BEFORE UPDATE ON documents WHEN old.collection = 'bookings' BEGIN SELECT RAISE(ABORT, 'disk is full'); END");
  // The first names a date; the second has no dates and so closes the whole bookable.
  for (const off of [{ bookableId: 'yoga', dates: ['mon'] }, { bookableId: 'sauna' }]) {
    assert.equal((await call('stripeExpressApp/bookings/callOff', off, staff)).status, 200);
  }
  // Nobody is told before a cancellation is stored.
  assert.deepEqual(await news(), []);
  db.exec('DROP TRIGGER full');
  // The jobs run again after the class should have begun. They carry the moment of calling off,
  // and that decides who had still to come, not the present time.
  await until(after(hour));
  const statusOf = (id: string) => documents.read(`bookings/${id}`)!['status'];
  assert.deepEqual(['checkedIn', 'expected', 'unused', 'used'].map(statusOf), ['cancelled', 'cancelled', 'cancelled', 'confirmed']);
  // One for anna and two for ben, whose class and ticket were called off separately.
  assert.equal((await news()).filter((text) => text.startsWith('Booking cancelled')).length, 3);
  assert.equal(documents.read(`cardPayments/${byCard.paymentIntentId}`)!['refunds']['bookings/checkedIn'], 2000);
});

test('two dates that are called off at the same moment are both closed', async () => {
  const dataDir = mkdtempSync(`${tmpdir()}/call-off-`);
  // The block closes the business before its directory is deleted.
  {
    await using business = await openStudio({ dataDir });
    const { call, change, item } = business;
    const dates = Array.from({ length: 6 }, (_, n) => ({ ...item('yoga'), id: `date${n}` }));
    await change('yoga', ['recurringOptions.bookableItems', dates]);
    const staff = await business.member('staff');
    // Each call writes the whole list of dates. They must read it after their search for bookings,
    // or one would put back the list without the dates others have just closed.
    await Promise.all(dates.map(({ id }) => call('stripeExpressApp/bookings/callOff', { bookableId: 'yoga', dates: [id] }, staff)));
    assert.deepEqual(
      dates.map(({ id }) => item('yoga', id).full),
      dates.map(() => true),
    );
  }
  rmSync(dataDir, { recursive: true });
});

test('what staff call off when they save', () => {
  const dates = ['a', 'b', 'c'].map((id) => ({ id, name: id, price: 0, full: id === 'c' }));
  const yoga = { type: 'recurring', disabled: false, recurringOptions: { bookableItems: dates } } as unknown as BookableRecord;
  const [a, b, c] = dates as [(typeof dates)[0], (typeof dates)[0], (typeof dates)[0]];
  const now = (...items: typeof dates) => calledOff(yoga, withItems(yoga, items));
  // In turn: nothing changed; `a` becomes full; `c` is removed, which counts although it was full
  // already; `b` is removed, while renaming `a` and reopening `c` don't count.
  assert.deepEqual(
    [now(a, b, c), now({ ...a, full: true }, b, c), now(a, b), now({ ...a, name: 'x' }, { ...c, full: false })],
    [[], ['a'], ['c'], ['b']],
  );
  // Null stands for the whole bookable, an empty list for nothing newly called off, as when it was
  // disabled before.
  assert.deepEqual(
    [calledOff(yoga, { ...yoga, disabled: true }), calledOff({ ...yoga, disabled: true }, { ...yoga, disabled: true })],
    [null, []],
  );
});
