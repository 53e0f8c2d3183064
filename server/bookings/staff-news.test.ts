/*
 * Follows what staff and members hear, and what is left for staff to do by hand, when bookings are
 * asked for, moved, cancelled or given to somebody else. `staffed` opens a studio with Sam on its
 * staff and adds `as`, which changes a booking in a person's name, and `matters`, which reads the
 * open tasks of staff. The tests act through `store`, `as` and `call`, then compare `news` and
 * `matters`. `news` returns what was sent since it was last called, so some calls only clear
 * earlier messages.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Data } from '#domain/documents';
import { mattersPath } from '#domain/matters';
import { archiveCopies, updateCopies } from '../../app/core/update-copies.ts';
import { type Person, put } from '../../tests/business.ts';
import { openStudio } from '../../tests/open-studio.ts';
import { hour, later } from '../../tests/studio.ts';
import { firstLocation } from '../seed/documents.ts';

/**
 * What a member's own cancelling writes. Staff who cancel for somebody say `staff` instead.
 */
const cancelled = { status: 'cancelled', cancelledBy: 'user' };

/** The studio, where Sam works and hears of what is new. */
async function staffed() {
  const business = await openStudio();
  const { connect, documents } = business;
  await business.change('yoga', ['inappPayment', 'optional']);
  const sam = await business.member('staff');
  await documents.write([put(`users/${sam.uid}/groups/staff-${firstLocation}`, { id: `staff-${firstLocation}` })]);
  return Object.assign(business, {
    sam,
    // Goes through the app's own `updateCopies` on that person's connection, so the backend sees
    // who makes the change. That decides who is told of it.
    as: (person: Person, record: Data, change: Data) => updateCopies(connect(person).business, 'bookings', record as never, change),
    matters: () => documents.query({ collection: mattersPath, where: [], order: [] }),
  });
}

test('staff hear of appointments that they have to confirm, and of what members do with theirs', async () => {
  await using business = await staffed();
  const { as, booking, change, news, sam, store } = business;
  const anna = await business.member();
  await change('advice', ['autoConfirm', false], ['statusNotifications', []]);
  const talk = { bookableId: 'advice', bookableItemId: 'talk', bookableItem: { price: 0 }, startTime: later, status: 'request' };
  const what = `${anna.email} – advice - talk –`;
  const asked = await store(anna, booking(anna, talk));
  assert.deepEqual(await news(), [`${what} Wed 9 Jan, 6:00 PM`]);
  // One hour later than asked for, 19:00 to 20:00, so the message has to name both the new time
  // and the old.
  const times = { startTime: new Date(later.getTime() + hour), endTime: new Date(later.getTime() + 2 * hour) };
  await as(anna, asked, times);
  assert.deepEqual(await news(), [`${what} Wed 9 Jan, 7:00 PM (was Wed 9 Jan, 6:00 PM)`]);
  await as(sam, asked, { status: 'confirmed' });
  // Back to six, which is why the cancellation below names 6:00 PM again.
  await as(sam, asked, { startTime: later, endTime: times.startTime });
  // Only messages that begin with Anna's address are counted, as these are for staff. What Anna
  // hears herself may be among the news too.
  assert.equal((await news()).filter((text) => text.startsWith(what)).length, 0, 'their own doing');
  await as(anna, asked, cancelled);
  assert.deepEqual(await news(), [`${what} Wed 9 Jan, 6:00 PM`]);

  await store(anna, booking(anna, { number: 3, bookableItem: { price: 60 }, status: 'request' }));
  assert.deepEqual(await news(), [], 'who waits for a place needs nobody');
});

test('who has asked for an hour that somebody else gets hears of it, and has the money back', async () => {
  await using business = await staffed();
  const { as, booking, change, check, clock, documents, matters, news, pay, sam, store } = business;
  const [anna, ben, cleo, dora] = [await business.member(), await business.member(), await business.member(), await business.member()];
  const { bookableItems } = documents.read('bookables/bookables/bookables/advice')!['ongoingOptions'];
  const terms = { autoConfirm: false, allowUserMarkPaid: true, statusNotifications: [] };
  // The talk is free in the plain studio. It has to cost what the bookings below say was paid.
  await change('advice', ...Object.entries(terms), ['ongoingOptions.bookableItems', [{ ...bookableItems[0], price: 20 }]]);
  await documents.write([
    put('checkoutSettings/checkoutSettings', { instorePaymentMethods: ['cash'], allowedPaidOrderingGroups: ['all'] }),
  ]);
  const talk = { bookableId: 'advice', bookableItemId: 'talk', status: 'request' };
  // 18:30, in the middle of the hour from 18:00 to 19:00 that Ben is going to get.
  const half = new Date(later.getTime() + hour / 2);
  const [card, cash] = [{ paymentMethod: 'stripe', paymentIntentId: await pay(anna, 20) }, { paymentMethod: 'cash' }];
  const annas = await store(anna, booking(anna, { ...talk, ...card, paid: true, paymentAmount: 20, startTime: half }));
  const cleos = await store(cleo, booking(cleo, { ...talk, ...cash, paid: true, paymentAmount: 20, startTime: later }));
  // Begins at 19:00, just when Ben's hour ends. The search takes starts before the end only, so
  // this request isn't touched.
  const next = await store(cleo, booking(cleo, { ...talk, startTime: new Date(later.getTime() + hour) }));
  const bens = await store(ben, booking(ben, { ...talk, startTime: later }));
  // Overlaps with the hour that Ben gets, but it is his own request and therefore goes on waiting.
  const again = await store(ben, booking(ben, { ...talk, startTime: half }));
  await news();

  clock.move({ seconds: 1 });
  // A second later than the other requests, so only its `sentAt` isn't before the confirmation.
  // Staff who note a request at that moment or afterwards know that the hour is taken, and it
  // stays.
  const noted = await store(sam, { ...cleos, id: 'noted', paid: false, sentAt: clock.now() });
  const doras = booking(dora, { ...talk, startTime: later });
  // The hour is still free when Dora begins to pay. Ben is confirmed before her booking is stored,
  // so the second look has to turn her away.
  assert.equal(await check(dora, doras), null);
  await as(sam, bens, { status: 'confirmed' });
  await assert.rejects(store(dora, doras), /no longer available/, 'she was paying meanwhile');
  const why = 'The time that you asked for has been given to somebody else. advice - talk : Wed 9 Jan,';
  // Sorted, because the order in which people are told doesn't matter. Cleo paid cash and is sent
  // to staff, while Anna's card is refunded at once.
  assert.deepEqual((await news()).sort(), [
    'Booking confirmed. advice - talk : Wed 9 Jan, 6:00 PM (7:00 PM)',
    `${why} 6:00 PM. Please ask staff for the $20 that you paid.`,
    `${why} 6:30 PM. You get $20 back.`,
  ]);
  const isInVain = ({ id }: Data) => documents.read(`bookings/${id}`)!['inVain'];
  // Only Anna at 18:30 and Cleo at 18:00 lose their request. The other three are the one that
  // starts at 19:00, Ben's own and the one noted later.
  assert.deepEqual([annas, cleos, next, again, noted].map(isInVain), [true, true, false, false, false]);
  // Refunds are kept in cents under the path of the booking: $20 is 2000.
  assert.equal(documents.read(`cardPayments/${card.paymentIntentId}`)!['refunds'][`bookings/${annas['id']}`], 2000);
  // Just one matter, for the cash. Anna's money went back by card and leaves staff nothing to do.
  assert.partialDeepStrictEqual(matters(), [{ heading: `${cleo.email} gets $20 back` }]);
  // A request that was given up has its money back already, so it can't be moved to a free hour.
  await assert.rejects(as(anna, annas, { startTime: new Date(later.getTime() + 5 * hour) }), /book another one/);
});

test('whoever cancels gets back what the terms say, staff as well, and staff read what they have to give by hand', async () => {
  await using business = await staffed();
  const { as, booking, call, change, documents, matters, news, pay, sam, store } = business;
  const [anna, ben] = [await business.member(), await business.member()];
  // Half comes back when a member cancels: $10 of the $20 that each of them pays below.
  const terms = { allowUserCancel: true, allowUserMarkPaid: true, autoRefundOnUserCancelPercentage: 50, statusNotifications: [] };
  await change('yoga', ...Object.entries(terms));
  await documents.write([
    put('checkoutSettings/checkoutSettings', { instorePaymentMethods: ['cash'], allowedPaidOrderingGroups: ['all'] }),
  ]);
  // The booking carries the terms along in its `bookable`.
  const card = { paid: true, paymentMethod: 'stripe', paymentAmount: 20, paymentIntentId: await pay(sam, 20), bookable: terms };
  const sams = await store(sam, booking(sam, card));
  await as(sam, sams, cancelled);
  // Read from the member's own copy, which has to say the same as that of the business.
  assert.partialDeepStrictEqual(documents.read(`users/${sam.uid}/bookings/${sams['id']}`), { ...cancelled, refundedAmount: 10 });
  assert.equal(documents.read(`cardPayments/${card.paymentIntentId}`)!['refunds'][`bookings/${sams['id']}`], 1000);

  const cash = { paid: true, paymentMethod: 'cash', paymentAmount: 20 };
  // Falls back on the archive, where Ben's booking is moved further down.
  const read = (id: string) => documents.read(`bookings/${id}`) ?? documents.read(`bookingsArchive/${id}`)!;
  const ids: string[] = [];
  for (const person of [anna, ben]) {
    // The `refundDue` that the member sends along must not count: no matter may come of it, and
    // the one after cancelling says $10.
    const { id } = await store(person, booking(person, { ...cash, refundDue: 1000 }));
    assert.deepEqual(matters(), []);
    ids.push(id);
    await as(person, read(id), cancelled);
    assert.partialDeepStrictEqual(matters(), [{ heading: `${person.email} gets $10 back`, line: 'They had paid by cash for yoga - mon.' }]);
    // Anna's matter is settled by noting the refund on the booking, which leaves the list empty
    // for Ben's turn. His stays open, to be answered below.
    if (person === anna) await as(sam, read(id), { refundedAmount: 10 });
  }
  // Archiving the booking must not take the open matter with it, as Ben still has to get his
  // money.
  await archiveCopies(business.connect(sam).business, 'bookings', read(ids[1]!) as never);
  assert.equal(matters().length, 1);
  await call('matters/answer', { id: matters()[0]!['id'], answer: 'given' }, sam);
  assert.deepEqual(matters(), []);
  // Both ways of settling end in the same amount, and Ben's is noted on the archived copy.
  assert.deepEqual(
    ids.map((id) => read(id)['refundedAmount']),
    [10, 10],
  );

  // Paid before the backend kept payments
  const byCard = { paymentMethod: 'stripe', chargeId: 'ch_old', status: 'confirmed', refundedAmount: 0, refundDue: 0 };
  // Ben's booking as it was before he cancelled, but paid by card. The refund noted on it is set
  // back to zero, or nothing would be owed. It names no payment that the backend knows, so the $10
  // can't go back by itself and becomes a matter for staff.
  const old = { ...read(ids[1]!), ...byCard, id: 'old' };
  await documents.write([put('bookings/old', old), put(`users/${ben.uid}/bookings/old`, old)]);
  await as(ben, old, cancelled);
  assert.partialDeepStrictEqual(matters(), [{ heading: `${ben.email} gets $10 back`, line: 'They had paid by card for yoga - mon.' }]);

  await news();
  const carls = await store(anna, booking(anna));
  await as(sam, carls, { status: 'cancelled', cancelledBy: 'staff' });
  // `statusNotifications` was emptied above, and a cancellation by staff is told all the same.
  assert.deepEqual(await news(), ['Booking cancelled. yoga - mon : Wed 9 Jan, 6:00 PM (7:00 PM)'], 'always told');
});

test('who came with a list is named to staff, and gets no place unasked', async () => {
  await using business = await staffed();
  const { call, change, documents, done, item, matters, news, sam } = business;
  const walter = { uid: 'walter', firstName: 'walter', lastName: 'berg', phone: '0412', location: firstLocation };
  const his = {
    ...walter,
    bookableId: 'yoga',
    bookableName: 'yoga',
    bookableItem: { name: 'mon', price: 0 },
    number: 1,
    startTime: later,
    bookableItemId: 'mon',
  };
  // Laid over Walter's booking, so the last name and the phone number stay: this is Kim Berg. No
  // user document is written for `kim`.
  const kims = { uid: 'kim', firstName: 'kim', status: 'request', waits: true, bookable: { type: 'recurring', allowUserCancel: true } };
  await documents.write([
    { type: 'delete', path: 'bookings/eight' },
    put('users/walter', { ...walter, email: null, noAuth: true }),
    put('bookings/comes', { ...his, status: 'confirmed' }),
    put('bookings/waits', { ...his, ...kims }),
  ]);
  await done();
  // The request stays one even after the jobs have run. Staff are told instead that Kim is
  // waiting.
  assert.equal(documents.read('bookings/waits')!['status'], 'request');
  assert((await news()).some((text) => text.startsWith('Kim Berg waits for it')));

  const moved = { startTime: new Date(later.getTime() + hour), endTime: new Date(later.getTime() + 2 * hour) };
  // Neither of the two can be reached through an account, so moving the class by an hour has to
  // leave staff one matter for each.
  await change('yoga', ['recurringOptions.bookableItems', [{ ...item('yoga'), ...moved }]]);
  await done();
  const untold = matters();
  assert.deepEqual(
    untold.map(({ heading, line }) => `${heading}: ${line}`).sort(),
    ['Kim', 'Walter'].map((name) => `${name} Berg doesn’t know that yoga - mon has moved: They have no account. Please tell them: 0412`),
  );
  // Goes through the list read before, as each answer takes a matter off the stored one.
  for (const { id } of untold) await call('matters/answer', { id, answer: 'told' }, sam);
  assert.deepEqual(matters(), []);

  const { body } = await call('stripeExpressApp/bookings/callOff', { bookableId: 'yoga', dates: ['mon'] }, sam);
  const named = body.byHand.filter(({ id }: Data) => id === 'comes');
  // The name comes as it was stored, in lower case, unlike in the headings above. Nothing is owed
  // because the price is 0.
  assert.partialDeepStrictEqual(named, [{ firstName: 'walter', owed: 0, isTold: false }]);
});
