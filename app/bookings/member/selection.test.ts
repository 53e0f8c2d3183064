/*
 * Plays through a booking against a test business: what the form has seen, what is stored by now,
 * what the person is told, and what ends up in the database. Each test opens a studio of its own,
 * so bookings and balances don't carry over from one to the next. Bookables have to be stored
 * before they are compared or booked, as the backend answers from its documents and not from the
 * objects in a test. Discounts and rewards are followed through to the prices in the stored
 * bookings.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type BookableItem, type BookableRecord, bookablesPath, newAppointmentItem, newBookable, newClassItem } from '#domain/bookables';
import { type BookingRecord, claimsFor, gone, isElsewhere } from '#domain/bookings';
import { newDiscountCode } from '#domain/discounts';
import { checkoutSettingsPath } from '#domain/checkout';
import { balancesPath, newRewardProgram, programsPath } from '#domain/rewards';
import { testBusiness } from '../../../tests/business.ts';
import { setCopies, updateCopies } from '../../core/update-copies.ts';
import { type Backend, type Choices, type Selection, bookingsOf, difference, fresh, partsOf } from './selection.ts';

const hour = 60 * 60 * 1000;

/** A class at the same hour tomorrow, an appointment, and a member who has the form open. */
async function studio() {
  const business = await testBusiness();
  const now = business.clock.now().getTime();
  // Counted from the clock of the test business, which also dates the bookings, so the classes lie
  // ahead whenever the tests run.
  const tomorrow = { startTime: new Date(now + 24 * hour), endTime: new Date(now + 25 * hour) };
  // The cases below count on these 10 places: with 8 taken, a party of 2 still fits and a party of
  // 3 doesn't.
  const flow = (id: string): BookableItem => ({ ...newClassItem(id), name: 'flow', capacity: 10, ...tomorrow });
  const yoga: BookableRecord = {
    ...newBookable(),
    id: 'yoga',
    name: 'yoga',
    type: 'recurring',
    allowUserInputNumber: true,
    allowDoubleBook: true,
    recurringOptions: { eventMaxCapacity: null, bookableItems: [flow('mon'), flow('tue')] },
  };
  // Storing the same id again is how a test lets staff edit something while a form is open.
  const store = (bookable: BookableRecord) =>
    business.documents.write([{ type: 'set', path: `${bookablesPath}/${bookable.id}`, data: bookable }]);
  await store(yoga);
  const anna = await business.member();
  const database = business.connect(anna).business;
  const ask = async (path: string, body: object) => (await business.call(`stripeExpressApp/bookings/${path}`, body, anna)).body;
  // What fresh needs to know, answered over the member's own connection: the bookable comes from
  // the database, the other two from calls to the backend. For an appointment only the first item
  // is asked about.
  const backend: Backend = {
    stored: (id) => database.doc<BookableRecord>(`${bookablesPath}/${id}`).get(),
    isFree: async ({ bookable, items: [item], time }) => (await ask('check', { bookable, item, time })).allow,
    numberConfirmed: async (bookableId, bookableItemId, number) =>
      (await ask('class/check', { bookableId, bookableItemId, number })).numberConfirmed,
  };
  // Goes the way of the form: parts, then bookings, then one batch for all of them. A refusal
  // comes out as a rejected promise, which several tests wait for.
  const book = async (selection: Selection, choices: Choices) => {
    const own = { uid: anna.uid, sentAt: business.clock.now() };
    const bookings = bookingsOf(selection, partsOf(selection, choices), choices, own, () => database.newId());
    const batch = database.batch();
    for (const booking of bookings) setCopies(batch, 'bookings', booking);
    await batch.commit();
    // Read back from the store, so that tests judge what was kept and not what was sent.
    return bookings.map(({ id }) => business.documents.read(`bookings/${id}`) as BookingRecord);
  };
  // Lets tests write "await using", which closes the business even if an assertion throws. The
  // arrow calls the method on the business itself, where a copied one would get this new object as
  // its "this".
  return { ...business, business, anna, store, yoga, backend, book, [Symbol.asyncDispose]: () => business[Symbol.asyncDispose]() };
}

/**
 * One person without code or rewards; tests spread it and replace what they are about.
 */
const alone: Choices = { number: 1, discountCode: null, claims: null };

test('what changes while a form is open is told once, and then the next press books', async () => {
  type Change = (item: BookableItem) => Partial<BookableItem>;
  // "others" is how many places are taken already, "party" how many are wanted. A null for "told"
  // means that the first press goes through, a null for "status" that booking is refused. In the
  // price case 2 people at 5 each make the 10 of the message, as String writes the money. In the
  // sixth case 8 + 3 is more than 10, so the booking waits as a request.
  const cases: [name: string, change: Change, others: number, party: number, told: string | null, status: string | null][] = [
    ['nothing', () => ({}), 0, 1, null, 'confirmed'],
    ['staff close it', () => ({ full: true }), 0, 1, gone.place, null],
    ['staff shrink it', () => ({ capacity: 2 }), 2, 1, gone.place, 'request'],
    ['staff move it', ({ startTime }) => ({ startTime: new Date(startTime!.getTime() + hour) }), 0, 1, gone.place, 'confirmed'],
    ['it costs something else', () => ({ price: 5 }), 0, 2, 'This booking costs 10 now. Please look at it again.', 'confirmed'],
    ['others take all but the last two places, which are too few', () => ({}), 8, 3, gone.place, 'request'],
    ['others take all but the last two places, which are enough', () => ({}), 8, 2, null, 'confirmed'],
  ];
  for (const [name, change, others, party, told, status] of cases) {
    await using context = await studio();
    const { documents, store, yoga, backend, book } = context;
    const [mon, tue] = yoga.recurringOptions.bookableItems as [BookableItem, BookableItem];
    const free = { ...yoga, inappPayment: 'optional' as const };
    // The form holds the class as it was before the change, while the store gets the changed one.
    let seen: Selection = { bookable: free, items: [mon], time: null };
    await store({ ...free, recurringOptions: { eventMaxCapacity: null, bookableItems: [{ ...mon, ...change(mon) }, tue] } });
    // A single booking stands for all the others, by its number.
    const taken = { bookableId: 'yoga', bookableItemId: 'mon', status: 'confirmed', number: others };
    if (others) await documents.write([{ type: 'set', path: 'bookings/others', data: taken }]);

    const choices = { ...alone, number: party };
    const heard: string[] = [];
    // Two presses are enough: the first may tell something, the second must not. If it did, two
    // messages would be heard and the comparison below would fail.
    for (let presses = 0; presses < 2; presses++) {
      const now = await fresh(seen, party, backend);
      const problem = difference(seen, now, choices, String);
      // Taken over even when there was a problem, since the person has now been told. Without it
      // the second press would find the same difference again.
      seen = now;
      if (!problem) break;
      heard.push(problem);
    }
    assert.deepEqual(heard, told ? [told] : [], name);
    // A closed class differs only once, so the second press has nothing to tell and the booking
    // itself has to be refused.
    if (!status) {
      await assert.rejects(book(seen, choices), { message: gone.item }, name);
      continue;
    }
    const [booking] = await book(seen, choices);
    assert.deepEqual([booking!.status, booking!.number], [status, party], name);
  }
});

test('an appointment whose time has gone waits for another one, and what is gone for good says so', async () => {
  await using context = await studio();
  const { store, backend, clock } = context;
  const talk = newAppointmentItem('talk');
  // Has no talk in it, which makes it the version to store later, once the talk is gone.
  const advice: BookableRecord = { ...newBookable(), id: 'advice', type: 'ongoing' };
  const withTalk = { ...advice, ongoingOptions: { ...advice.ongoingOptions, bookableItems: [talk] } };
  await store(withTalk);
  // An hour ago can't be booked. The item is still there, so fresh keeps it and only empties the
  // time.
  const seen = { bookable: withTalk, items: [talk], time: new Date(clock.now().getTime() - hour) };
  const now = await fresh(seen, 1, backend);
  assert.deepEqual([difference(seen, now, alone, String), now.time], [gone.appointment, null]);
  // Made by hand with the same item and time, so that nothing but the place differs and the
  // comparison gets as far as that.
  const moved = { ...seen, bookable: { ...withTalk, availableAt: 'elsewhere' } };
  assert.equal(difference(seen, moved, alone, String), isElsewhere);
  // Without the item the selection comes back empty, which is looked at before the time.
  await store(advice);
  assert.equal(difference(seen, await fresh(seen, 1, backend), alone, String), gone.item);
});

test('several classes keep their own share of a discount', async () => {
  await using context = await studio();
  const { documents, store, yoga, book } = context;
  const code = newDiscountCode({ code: 'FIVE', type: 'fixed', fixedDiscount: 5 });
  await documents.write([{ type: 'merge', path: checkoutSettingsPath, data: { discountCodes: [code] } }]);
  // The fixed 5 counts for each class but takes no more than its price: 3 goes down to 0 with 3
  // applied, and 20 down to 15 with 5 applied.
  const items = yoga.recurringOptions.bookableItems.map((item, place) => ({ ...item, price: [3, 20][place]! }));
  const bookable: BookableRecord = {
    ...yoga,
    inappPayment: 'optional',
    recurringOptions: { eventMaxCapacity: null, bookableItems: items },
  };
  await store(bookable);
  const bookings = await book({ bookable, items, time: null }, { ...alone, discountCode: code });
  assert.deepEqual(
    bookings.map((one) => [one.bookableItem.price, one.discountApplied]),
    [
      [0, 3],
      [15, 5],
    ],
  );
});

test('the first class is free, and only that one', async () => {
  await using context = await studio();
  const { documents, store, yoga, book, anna, business } = context;
  const code = newDiscountCode({ code: 'HELLO', percentage: 100, firstPurchase: true });
  await documents.write([{ type: 'merge', path: checkoutSettingsPath, data: { discountCodes: [code] } }]);
  // The first class costs nothing, so the code goes to the second, the first that has a price. The
  // third is a copy of it and stays at 20.
  const items = yoga.recurringOptions.bookableItems.map((item, place) => ({ ...item, price: [0, 20][place]! }));
  items.push({ ...items[1]!, id: 'wed' });
  // The member cancels bookings further down, so the terms allow it.
  const terms = { inappPayment: 'optional', allowUserCancel: true } as const;
  const bookable: BookableRecord = { ...yoga, ...terms, recurringOptions: { eventMaxCapacity: null, bookableItems: items } };
  await store(bookable);
  const all = { bookable, items, time: null };
  const choices = { ...alone, discountCode: code };
  const prices = (bookings: readonly BookingRecord[]) => bookings.map(({ bookableItem }) => bookableItem.price);
  const bookings = await book(all, choices);
  assert.deepEqual(prices(bookings), [0, 0, 20]);
  await assert.rejects(book({ ...all, items: [items[1]!] }, choices), /only for first purchases/);

  const database = business.connect(anna).business;
  // Waits until the backend has settled, as the next attempt depends on what the cancellation sets
  // off there.
  const cancel = async (booking: BookingRecord) => {
    await updateCopies(database, 'bookings', booking, { status: 'cancelled', cancelledBy: 'user' });
    await documents.settled();
  };
  // The third class is still booked at its full price and counts as a purchase. Once that is
  // cancelled too, only the free one is left, and the code works again.
  await cancel(bookings[1]!);
  await assert.rejects(book({ ...all, items: [items[1]!] }, choices), /only for first purchases/, 'another one is left');
  await cancel(bookings[2]!);
  assert.deepEqual(prices(await book({ ...all, items: [items[2]!] }, choices)), [0]);

  // With no last purchase on record, only the batch itself can give away that the code is used
  // twice. Each booking gets parts of its own, since within one selection just one of them would
  // be given the code.
  await documents.write([{ type: 'merge', path: `users/${anna.uid}`, data: { lastPurchase: null } }]);
  const batch = database.batch();
  for (const id of ['a', 'b']) {
    const [booking] = bookingsOf(all, partsOf({ ...all, items: [items[1]!] }, choices), choices, { uid: anna.uid }, () => id);
    setCopies(batch, 'bookings', booking!);
  }
  await assert.rejects(batch.commit(), /only for first purchases/, 'a script that names it twice');
});

test('what somebody has collected pays for all of several classes, or for none', async () => {
  await using context = await studio();
  const { documents, store, yoga, book, anna } = context;
  const bookable = { ...yoga, rewardPrograms: ['visits'], rewardClaimable: true, rewardCost: 4, rewardPercentageDiscount: 50 };
  const items = yoga.recurringOptions.bookableItems.map((item) => ({ ...item, price: 20 }));
  const program = { ...newRewardProgram({ name: 'visits' }), id: 'visits' };
  await store({ ...bookable, inappPayment: 'optional', recurringOptions: { eventMaxCapacity: null, bookableItems: items } });
  await documents.write([
    { type: 'set', path: `${programsPath}/visits`, data: program },
    { type: 'set', path: balancesPath(anna.uid), data: { visits: 9 } },
  ]);
  // Two classes at 4 points each need 8, so 7 pay for neither.
  assert.equal(claimsFor([program], bookable, items, { visits: 7 }), null);
  // One class that can't be claimed rules out the other as well, though 9 points would do.
  assert.equal(claimsFor([program], bookable, [items[0]!, { ...items[1]!, rewardClaimable: false }], { visits: 9 }), null);
  const free = items.map((item) => ({ ...item, price: 0 }));
  assert.equal(claimsFor([program], bookable, free, { visits: 9 }), null);
  // Here 4 points are just enough, because only the second class has a price.
  const costs = claimsFor([program], bookable, [free[0]!, items[1]!], { visits: 4 })?.map((claim) => claim?.cost);
  assert.deepEqual(costs, [undefined, 4], 'a free one takes nothing');
  const claims = claimsFor([program], bookable, items, { visits: 9 });
  const bookings = await book({ bookable, items, time: null }, { ...alone, claims });
  assert.deepEqual(
    bookings.map((one) => [one.bookableItem.price, one.discountApplied, one.bookable.rewardCost]),
    [
      [10, 10, 4],
      [10, 10, 4],
    ],
  );
  // Both claims were taken from the balance: 9 - 2 * 4 leaves 1.
  assert.equal(documents.read(balancesPath(anna.uid))!['visits'], 1);
});
