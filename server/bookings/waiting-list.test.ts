/*
 * Runs a class of ten places through what happens when they become free, against a test business
 * whose clock the tests move by hand. The fixture fills the class with eight people and a party of
 * two. The tests then add waiting requests, free places by a cancellation or a higher capacity,
 * and compare statuses, counts and messages. What follows a write happens in jobs, so results are
 * read after these are done, mostly through `states`. The counts `number` and `held` on the class
 * item show who is confirmed and which places are kept for somebody who was asked.
 */
import assert from 'node:assert/strict';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { type BookableItem, type BookableRecord, bookablesPath, itemsOf } from '#domain/bookables';
import type { Data } from '#domain/documents';
import { newDiscountCode } from '#domain/discounts';
import { balancesPath, newRewardProgram, programsPath } from '#domain/rewards';
import { updateCopies } from '../../app/core/update-copies.ts';
import { type Person, testBusiness } from '../../tests/business.ts';
import { hour, later, studio } from '../../tests/studio.ts';
import { allDone, sent } from '../../tests/wait-for-jobs.ts';
import { firstLocation } from '../seed/documents.ts';
import type { Settings } from '../settings.ts';

const gone = /no longer available/;
const cancelled = { status: 'cancelled', cancelledBy: 'user' };

/** A class for ten that is full: eight come together, and Cat with a friend. */
async function fullClass(terms: Partial<BookableRecord> = {}, settings: Partial<Settings> = {}) {
  const business = await studio(settings);
  const { booking, clock, documents, store } = business;
  const change = (fields: Data) => documents.write([{ type: 'merge', path: `${bookablesPath}/yoga`, data: fields }]);
  await change({ allowUserCancel: true, inappPayment: 'optional', ...terms });
  // A function rather than a value, because the counts on the item change with the bookings and a
  // copy taken here would soon be stale.
  const item = (): BookableItem => itemsOf(documents.read(`${bookablesPath}/yoga`) as BookableRecord)[0]!;
  /** Each person books a second after the one before. */
  const book = async (person: Person, number: number, status: string, more: Data = {}) => {
    clock.move({ seconds: 1 });
    return store(person, booking(person, { number, bookableItem: { price: 20 * number }, status, ...more }));
  };
  const cats = await book(await business.member(), 2, 'confirmed');
  const staff = business.connect(await business.member('staff')).business;
  await allDone(business);
  return Object.assign(business, {
    book,
    change,
    item,
    staff,
    // The list of items is written as a whole, so the current item is spread in first. Without
    // that, a change of capacity would lose the counts and the other fields.
    changeItem: (fields: Partial<BookableItem>) => change({ recurringOptions: { bookableItems: [{ ...item(), ...fields }] } }),
    // Staff cancel here over their own connection, so the two places can be freed in classes where
    // members may not cancel. The count goes from 10 to 8.
    catLeaves: () => updateCopies(staff, 'bookings', cats as never, { status: 'cancelled', cancelledBy: 'staff' }),
    leave: (person: Person, record: Data) => updateCopies(business.connect(person).business, 'bookings', record as never, cancelled),
    /** How each of these stands after everything that comes of what was done. */
    async states(...records: Data[]) {
      // Jobs have to finish before anything is read. Some tests call this without records, just to
      // wait for them.
      await allDone(business);
      return records.map(({ id, uid }) => {
        const { status } = documents.read(`bookings/${id}`)!;
        // A member's booking is stored twice, and both copies must agree. Walk-ins have no uid and
        // therefore no second copy to compare.
        if (uid) assert.equal(documents.read(`users/${uid}/bookings/${id}`)!['status'], status, 'both copies');
        return status;
      });
    },
    // Messages are addressed to a uid or to an email address, so both are matched. The first line
    // is cut where the class is named: "No place has become free for you. yoga - mon : Wed 9 Jan,
    // 6:00 PM." becomes "No place has become free for you". The list keeps growing during a test,
    // so later expectations include earlier messages.
    told: ({ uid, email }: Person) =>
      sent(business).flatMap((message) =>
        [uid, email].includes(message.to) && 'text' in message ? [message.text.split('\n')[0]!.replace(/\. yoga.*/, '')] : [],
      ),
    // Turns a point in time into the step the clock needs, from milliseconds to seconds.
    until: (time: Date) => clock.move({ seconds: (time.getTime() - clock.now().getTime()) / 1000 }),
  });
}

const people = (business: { member(): Promise<Person> }, number: number) =>
  Promise.all(Array.from({ length: number }, () => business.member()));

test('places that become free go to the first who wait and fit, not to a newcomer', async () => {
  await using business = await fullClass();
  const { book, call, catLeaves, changeItem, clock, item, states, told } = business;
  const [anna, ben, dora, eve, finn] = (await people(business, 5)) as [Person, Person, Person, Person, Person];
  const three = await book(anna, 3, 'request');
  const first = await book(ben, 1, 'request');
  const ago = (time: number) => ({ sentAt: new Date(clock.now().getTime() - time) });
  const second = await book(dora, 1, 'request', ago(hour / 2));
  // Eve's request claims to be 1000 hours old, yet that doesn't put her ahead: Ben and Dora get
  // the two places below, and she goes on waiting.
  const third = await book(eve, 1, 'request', ago(1000 * hour));
  assert.deepEqual(await states(three, first, second, third), ['request', 'request', 'request', 'request']);

  // Cat's leaving brings the count to 8 of 10. Anna was first but needs three places, so she is
  // passed over, and Ben and Dora fill the class with one each. Finn books in the same moment and
  // must be refused, or he would overtake those who wait.
  await Promise.all([catLeaves(), assert.rejects(book(finn, 1, 'confirmed'), gone, 'at the same moment')]);
  assert.deepEqual(await states(three, first, second, third), ['request', 'confirmed', 'confirmed', 'request']);
  assert.deepEqual([anna, ben, dora, eve].map(told), [[], ['Booking confirmed'], ['Booking confirmed'], []]);

  // With 10 of 12 taken, Anna's three still don't fit, but Eve's one does, which makes 11. The
  // last place is of no use to Anna, so it is open to a newcomer like Finn.
  await changeItem({ capacity: 12 });
  assert.deepEqual(await states(three, third), ['request', 'confirmed'], 'more places count, too');
  const ask = async () => (await call('stripeExpressApp/bookings/class/check', { bookableId: 'yoga', bookableItemId: 'mon' }, finn)).body;
  assert.deepEqual(await ask(), { status: 'confirmed', numberConfirmed: 11 }, 'the party that is left doesn’t fit');
  const finns = await book(finn, 1, 'confirmed');
  // Finn has made it 12, so three places become free and Anna's party fits exactly: 12 + 3 = 15.
  await changeItem({ capacity: 15 });
  assert.deepEqual(await states(three, finns), ['confirmed', 'confirmed']);
  assert.partialDeepStrictEqual(item(), { number: 15, held: 0 });
});

test('who couldn’t cancel for free any more is asked, and keeps the place until the last hour', async () => {
  // The class is less than five days away, so a confirmation would bind Anna to a place she can't
  // give back on the usual terms. She is therefore told about it and stays a request.
  await using business = await fullClass({ userCantCancelWithinXDaysPrior: 5 });
  const { book, call, catLeaves, documents, item, staff, states, told, until } = business;
  const [anna, ben, dora] = (await people(business, 3)) as [Person, Person, Person];
  const sam = await business.member('staff');
  const subscribed = {
    type: 'set',
    path: `users/${sam.uid}/groups/staff-${firstLocation}`,
    data: { id: `staff-${firstLocation}` },
  } as const;
  // Sam has to be in the location's staff group before Cat leaves, since the messages to staff are
  // looked up under his name further down.
  await documents.write([subscribed]);
  const waits = await book(anna, 1, 'request');
  await catLeaves();
  assert.deepEqual(await states(waits), ['request']);
  assert.deepEqual(told(anna), ['A place has become free, and staff will confirm whether it is yours']);
  assert.deepEqual(told(sam), [`${anna.email} waits for it`]);
  // The eight who remain are counted in `number`, and Anna's place in `held`, although her request
  // isn't confirmed.
  assert.partialDeepStrictEqual(item(), { number: 8, held: 1 });

  // Ben takes the tenth place: 8 confirmed, 1 held and his 1. Dora is refused because the held
  // place counts as taken, and the check reports 10 for the same reason, although just 9 are
  // confirmed.
  const bens = await book(ben, 1, 'confirmed');
  await assert.rejects(book(dora, 1, 'confirmed'), gone);
  const ask = async () => (await call('stripeExpressApp/bookings/class/check', { bookableId: 'yoga', bookableItemId: 'mon' }, dora)).body;
  assert.deepEqual(await ask(), { status: 'request', numberConfirmed: 10 }, 'what open apps go by');
  const doras = await book(dora, 1, 'request');
  assert.deepEqual(await states(waits, bens, doras), ['request', 'confirmed', 'request']);
  // Anna's held place becomes a confirmed one, so the class is full with 8 + 1 + 1. When Ben's
  // booking is cancelled after that, his place is held for Dora, who is asked in her turn.
  await updateCopies(staff, 'bookings', waits as never, { status: 'confirmed' });
  await updateCopies(staff, 'bookings', bens as never, cancelled);
  assert.deepEqual(await states(doras), ['request']);
  assert.deepEqual([anna, dora, sam].map((person) => told(person).length), [2, 1, 2], 'each hears once'); // prettier-ignore

  until(new Date(later.getTime() - hour));
  await states();
  assert.partialDeepStrictEqual(item(), { number: 9, held: 0 });
  const placeFree = () => !!documents.read(`bookings/${doras['id']}`)!['placeFreeAt'];
  assert.equal(placeFree(), true);
  const eves = await book(await business.member(), 1, 'confirmed');
  assert.deepEqual(await states(doras, eves), ['request', 'confirmed']);
  assert.equal(placeFree(), false);
});

test('requests that don’t wait for a place are left to staff', async () => {
  await using business = await fullClass();
  const { book, booking, catLeaves, change, changeItem, documents, states } = business;
  const [anna, ben, dora] = (await people(business, 3)) as [Person, Person, Person];
  await changeItem({ full: true });
  const asks = (person: Person) => booking(person, { status: 'request', mode: 'pos', sentAt: business.clock.now() });
  // Made while the class was marked as full by hand, not for lack of places. It is written
  // directly instead of through `book`, and to both paths, because `states` compares the two
  // copies.
  const closed = { ...asks(anna), id: 'closed' };
  await documents.write(['bookings/closed', `users/${anna.uid}/bookings/closed`].map((path) => ({ type: 'set', path, data: closed })));
  await changeItem({ full: false });
  await catLeaves();
  // Both of these arrive when two places are free. Ben's single place would have fitted, so his
  // request waits for something else than a place. The walk-in needs three and does lack places,
  // but has no account through which to hear of them.
  const noted = { ...asks(ben), id: 'noted' };
  const walkIn = { ...noted, id: 'walk-in', uid: null, number: 3 };
  await documents.write([noted, walkIn].map((data) => ({ type: 'set', path: `bookings/${data.id}`, data })));
  await documents.write([{ type: 'set', path: `users/${ben.uid}/bookings/noted`, data: noted }]);
  assert.deepEqual(await states(closed, noted, walkIn), ['request', 'request', 'request']);
  // Dora fills the class again with 8 + 2 and leaves it, so that places become free once more
  // after the requests were made. The higher capacity then adds enough room for everybody.
  const doras = await book(dora, 2, 'confirmed');
  await updateCopies(business.staff, 'bookings', doras as never, cancelled);
  await changeItem({ capacity: 20 });
  assert.deepEqual(await states(closed, noted, walkIn), ['request', 'request', 'request'], 'nobody can tell the walk-in');

  // Dora asks while there is no limit, so what she waits for is the decision of staff. A limit of
  // 20 that comes later has room for her, but must not confirm her.
  await change({ autoConfirm: false });
  await changeItem({ capacity: null });
  const again = await book(dora, 1, 'request');
  await changeItem({ capacity: 20 });
  assert.deepEqual(await states(again), ['request']);
});

test('who waits gets a place that nobody paid for in the end, and one that became free before a restart', async (context) => {
  // Two businesses run one after the other on this folder, the second one standing for the
  // restart. The folder is removed after the test even if an assertion fails.
  const dataDir = await mkdtemp(join(tmpdir(), 'waiting-test-'));
  context.after(() => rm(dataDir, { recursive: true }));
  let waits: Data;
  {
    await using business = await fullClass({}, { dataDir });
    const { book, booking, call, catLeaves, check, clock, db, documents, states } = business;
    const [anna, ben, dora] = (await people(business, 3)) as [Person, Person, Person];
    await business.paidBefore(anna);
    await catLeaves();
    // Anna's check passes for both free places, at 2 × 20 = 40. From then on they are kept for her
    // payment, which is why Ben's party of two has to wait until she leaves the sale.
    assert.equal(await check(anna, booking(anna, { number: 2, bookableItem: { price: 40 } })), null);
    const bens = await book(ben, 2, 'request');
    assert.deepEqual(await states(bens), ['request'], 'Anna is paying');
    await call('stripeExpressApp/sales/left', {}, anna);
    clock.move({ minutes: 1 });
    assert.deepEqual(await states(bens), ['confirmed']);

    waits = await book(dora, 1, 'request');
    await states();
    const changes = ['bookings', `users/${ben.uid}/bookings`].map((folder) => ({
      ...({ type: 'merge', path: `${folder}/${bens['id']}`, data: cancelled } as const),
    }));
    // Ben's cancellation frees two places, but the jobs that would hand them on are deleted with
    // the same write. Dora therefore still waits when this block ends and its business is closed,
    // and the next start has to notice the free places by itself.
    await documents.write(changes, () => db.exec('DELETE FROM jobs'));
    assert.deepEqual(await states(waits), ['request']);
  }
  await using business = await testBusiness({ dataDir });
  await allDone(business);
  assert.equal(business.documents.read(`bookings/${waits['id']}`)!['status'], 'confirmed');
});

test('who leaves the waiting list gets everything back, and has earned nothing', async () => {
  // Half is what members normally get back when they cancel. Whoever only waits must get the full
  // amount, so the two rules give different results here.
  await using business = await fullClass({ autoRefundOnUserCancelPercentage: 50 });
  const { book, documents, leave, pay, states } = business;
  const visits = newRewardProgram({ name: 'visits' });
  const terms = { rewardPrograms: ['visits'], rewardStamps: 1, rewardClaimable: true, rewardCost: 5, rewardPercentageDiscount: 100 };
  const [anna, ben] = (await people(business, 2)) as [Person, Person];
  await documents.write([
    { type: 'merge', path: 'checkoutSettings/checkoutSettings', data: { applyPaymentSurchage: true, surchage: 0.5 } },
    { type: 'merge', path: `${programsPath}/visits`, data: visits },
    { type: 'merge', path: balancesPath(ben.uid), data: { visits: 7 } },
  ]);
  await business.change(terms);
  await business.changeItem({ rewardClaimable: true });
  const paymentIntentId = await pay(anna, 20.5);
  // The price of 20 plus the surcharge of 0.5 makes 20.5, the sum paid before the booking.
  const byCard = await book(anna, 1, 'request', { paid: true, paymentMethod: 'stripe', paymentAmount: 20.5, paymentIntentId });
  const claim = { rewardProgramActive: true, claimableRewardProgram: 'visits', bookableItem: { price: 0 } };
  const byPoints = await book(ben, 1, 'request', claim);
  await states();
  const points = ({ uid }: Person) => documents.read(balancesPath(uid))?.['visits'] ?? 0;
  // Ben's 7 points less the cost of 5 leave 2, taken while he still waits. Anna has no stamp for
  // her paid request, since waiting earns nothing.
  assert.deepEqual([anna, ben].map(points), [0, 2]);

  await leave(anna, byCard);
  await leave(ben, byPoints);
  assert.deepEqual(await states(byCard, byPoints), ['cancelled', 'cancelled']);
  // Refunds are recorded in cents under the path of the booking, so the whole 20.5 is 2050,
  // surcharge included. Ben's points go back from 2 to 7.
  assert.equal(documents.read(`cardPayments/${paymentIntentId}`)!['refunds'][`bookings/${byCard['id']}`], 2050);
  assert.equal(documents.read(`users/${anna.uid}/bookings/${byCard['id']}`)!['refundedAmount'], 20.5);
  assert.deepEqual([anna, ben].map(points), [0, 7]);
});

test('in the last hour nobody is confirmed unasked, and whoever only waits can leave until it begins', async () => {
  await using business = await fullClass({ autoRefundOnUserCancelPercentage: 100 });
  const { book, catLeaves, change, documents, leave, pay, signIn, states, told, until } = business;
  const [anna, ben] = (await people(business, 2)) as [Person, Person];
  const paymentIntentId = await pay(anna, 20);
  const annas = await book(anna, 1, 'request', { paid: true, paymentMethod: 'stripe', paymentAmount: 20, paymentIntentId });
  // These terms would keep a confirmed member from cancelling. They are set after Anna has booked
  // and before Ben does, and both can leave all the same.
  await change({ allowUserCancel: false, userCantCancelWithinXDaysPrior: 2 });
  const bens = await book(ben, 1, 'request');
  // One minute before the start: `hour` is in milliseconds, so a sixtieth of it is a minute. Cat's
  // two places would be enough for both, but they are told about them and not confirmed.
  until(new Date(later.getTime() - hour / 60));
  await catLeaves();
  assert.deepEqual(await states(annas, bens), ['request', 'request']);
  for (const person of [anna, ben]) assert.deepEqual(told(person), ['A place has become free, and staff will confirm whether it is yours']);
  await leave(await signIn(anna), annas);
  await leave(await signIn(ben), bens);
  assert.deepEqual(await states(annas, bens), ['cancelled', 'cancelled']);
  assert.equal(documents.read(`cardPayments/${paymentIntentId}`)!['refunds'][`bookings/${annas['id']}`], 2000);
});

test('without a limit, who waits gets what newcomers get', async () => {
  await using business = await fullClass({ autoConfirm: false });
  const { book, change, changeItem, item, states, told } = business;
  const [anna, ben, dora] = (await people(business, 3)) as [Person, Person, Person];
  const waits = await book(anna, 1, 'request');
  await changeItem({ capacity: null });
  const asks = await book(ben, 1, 'request');
  assert.deepEqual(await states(waits, asks), ['request', 'request'], 'staff decide about both');
  // Anna was waiting for a place and hears that there is one. Ben asked when there was no limit,
  // so nothing has changed for him.
  assert.deepEqual([anna, ben].map((person) => told(person).length), [1, 0]); // prettier-ignore
  await change({ autoConfirm: true });
  assert.deepEqual(await states(waits, asks), ['confirmed', 'request']);
  assert.deepEqual(await states(await book(dora, 1, 'confirmed')), ['confirmed']);
  // Ten from the start, Anna and Dora make 12. Ben's request isn't counted, because it never
  // waited for a place and is still up to staff.
  assert.partialDeepStrictEqual(item(), { number: 12, held: 0 });
});

test('who buys a place at the till while waiting gets no second one, unless the class allows that', async () => {
  for (const allowDoubleBook of [false, true]) {
    await using business = await fullClass({ allowDoubleBook });
    const { book, booking, catLeaves, documents, states } = business;
    const [anna, ben] = (await people(business, 2)) as [Person, Person];
    const first = await book(anna, 1, 'request');
    const second = await book(ben, 2, 'request');
    // The place sold at the till leaves one of Cat's two. Ben's party of two doesn't fit into it
    // in either round, so it shows whether Anna's own request gets a second place.
    const sold = { ...booking(anna, { mode: 'pos', sentAt: business.clock.now() }), id: 'sold' };
    await documents.write([{ type: 'set', path: 'bookings/sold', data: sold }]);
    await catLeaves();
    assert.deepEqual(await states(first, second), [allowDoubleBook ? 'confirmed' : 'request', 'request']);
  }
});

test('who has waited in vain is told what comes back, and has used up no code', async () => {
  await using business = await fullClass();
  const { book, call, documents, pay, signIn, states, told, until } = business;
  const [anna, ben, dora] = (await people(business, 3)) as [Person, Person, Person];
  const codes = [{ singleUse: true }, { firstPurchase: true }].map((own, place) =>
    newDiscountCode({ code: `CODE${place}`, type: 'fixed', fixedDiscount: 5, ...own }),
  );
  await documents.write([{ type: 'merge', path: 'checkoutSettings/checkoutSettings', data: { discountCodes: codes } }]);
  // The price of 20 less the fixed discount of 5 is 15, which is also what Anna pays and gets
  // back.
  const withCode = (place: number, more: Data) => ({ bookableItem: { price: 15 }, activeDiscountCode: codes[place], ...more });
  const paymentIntentId = await pay(anna, 15);
  const annas = await book(anna, 1, 'request', withCode(0, { paid: true, paymentMethod: 'stripe', paymentAmount: 15, paymentIntentId }));
  const bens = await book(ben, 1, 'request', withCode(1, {}));
  const claim = async (person: Person, place: number) =>
    (await call('stripeExpressApp/discounts/claim', { code: `CODE${place}`, kind: 'bookable', id: 'yoga' }, person)).body.message ?? null;
  // A waiting request takes up its code for as long as it may still succeed. `claim` gives the
  // message of a refusal, and null when the code can be used.
  assert.match(await claim(anna, 0), /used this code already/);
  assert.match(await claim(ben, 1), /only for first purchases/);

  until(new Date(later.getTime() + hour));
  // Written an hour after the start, so Dora never waited while the class was still to come. She
  // must not be told anything.
  const noted = { ...annas, id: 'noted', uid: dora.uid, paid: false, paymentIntentId: '' };
  await documents.write(
    ['bookings', `users/${dora.uid}/bookings`].map((folder) => ({ type: 'set', path: `${folder}/noted`, data: noted })),
  );
  assert.deepEqual(await states(annas, bens), ['request', 'request']);
  const nothing = 'No place has become free for you. yoga - mon : Wed 9 Jan, 6:00 PM.';
  const texts = sent(business).flatMap((message) => ('text' in message ? [message.text.split('\n')[0]] : []));
  // Sorted because the order in which the two are told doesn't matter. Ben paid nothing, so his
  // text lacks the sentence about money.
  assert.deepEqual(texts.filter((text) => text?.startsWith('No place')).sort(), [nothing, `${nothing} You get $15 back.`]);
  assert.deepEqual([anna, ben, dora].map((person) => told(person).length), [1, 1, 0]); // prettier-ignore
  assert.equal(documents.read(`users/${anna.uid}/bookings/${annas['id']}`)!['refundedAmount'], 15);
  assert.deepEqual([await claim(await signIn(anna), 0), await claim(await signIn(ben), 1)], [null, null]);
});

test('who waits since before the update is told, too, but not of what was over by then', async (context) => {
  const dataDir = await mkdtemp(join(tmpdir(), 'in-vain-test-'));
  context.after(() => rm(dataDir, { recursive: true }));
  {
    await using business = await fullClass({}, { dataDir });
    const { book, db, documents, states } = business;
    const [anna, ben] = (await people(business, 2)) as [Person, Person];
    const waits = await book(anna, 1, 'request');
    // A class that ended an hour after the epoch. Ben's request for it is still open in the data,
    // but it was over long before the second start.
    const over = { ...waits, id: 'over', uid: ben.uid, startTime: new Date(0), endTime: new Date(hour) };
    await documents.write(['bookings', `users/${ben.uid}/bookings`].map((folder) => ({ type: 'set', path: `${folder}/over`, data: over })));
    await states(waits);
    // Removes the scheduled jobs and the mark of that name, so the data looks as it did before
    // waiting members were told. Whether Anna hears anything now depends on what the next start
    // does.
    await documents.write([], () => db.exec("DELETE FROM jobs; DELETE FROM seeded WHERE name = 'bookings:who waits in vain'"));
  }
  await using business = await testBusiness({ dataDir });
  // The second business has a clock of its own, so the step to an hour after the class is worked
  // out from that one.
  business.clock.move({ seconds: (later.getTime() + hour - business.clock.now().getTime()) / 1000 });
  await allDone(business);
  const texts = sent(business).flatMap((message) => ('text' in message && message.text.startsWith('No place') ? [message.text] : []));
  assert.equal(texts.length, 1);
  assert.match(texts[0]!, /Wed 9 Jan/);
});
