/*
 * Plays whole sales through a test shop and checks what the server lets through, what it refuses
 * and what it changes along the way. Each test opens a shop of its own with `await using`, writes
 * settings and documents, and then places orders and bookings with `store`. A refusal is matched
 * by its message; a success is checked in the stored documents. What staff do later, such as
 * archiving or cancelling, goes through `archiveCopies`, `restoreCopies` and `updateCopies`. Steps
 * inside a test build on each other: stock, points, cards and used codes carry over to the next
 * assertion, so their order matters.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newDiscountCode } from '#domain/discounts';
import type { Data } from '#domain/documents';
import { newTracker } from '#domain/products';
import { isCalledOff } from '#domain/refunds';
import { balancesPath, newRewardProgram, programsPath } from '#domain/rewards';
import { segmentsPath } from '#domain/segments';
import { archiveCopies, restoreCopies, updateCopies } from '../../app/core/update-copies.ts';
import { set, settings, shop, store } from '../../tests/selling.ts';
import { firstLocation } from '../seed/documents.ts';

/**
 * The expected sums in these tests are worked out from a price of 20, such as 40 for two mats.
 */
const mat = { id: 'mat', title: 'mat', price: 20, options: [] };

test('the same product in several lines is one line, with one discount', async () => {
  await using context = await shop();
  const { business, documents, anna, database, cart, put, order } = context;
  const ten = newDiscountCode({ code: 'OFF', type: 'fixed', fixedDiscount: 10, onlyProduct: 'mat' });
  await settings(business, { discountCodes: [ten], allowedUnpaidOrderingGroups: ['all'] });
  for (let i = 0; i < 3; i++) await put(mat, { discountActive: ten });
  await put({ ...mat, options: [{ id: 'xl' }] });
  // Three plain mats share a line, and the fixed discount comes off it once: 3 × 20 − 10 = 50, not
  // 30. The mat with an option keeps a line of its own. Sorting makes the check independent of the
  // order in which the lines come back.
  assert.deepEqual((await cart.get()).map(({ quantity, price }) => [quantity, price]).sort(), [[1, 25], [3, 50]]); // prettier-ignore

  for (const { id } of await cart.get()) await cart.doc(id).delete();
  // Both lines arrive in one commit, so neither is in the cart yet when the other is written. They
  // still have to end as one line with quantity 2.
  const batch = database.batch();
  for (const id of ['a', 'b']) batch.set(`users/${anna.uid}/cart/${id}`, { id, product: mat, quantity: 1, price: 20 });
  await batch.commit();
  assert.deepEqual((await cart.get()).map(({ quantity }) => quantity), [2]); // prettier-ignore

  // from before lines were put together
  await documents.write([set(`users/${anna.uid}/cart/old`, { ...(await cart.get())[0], id: 'old', quantity: 1, price: 20 })]);
  // With the discount on both lines it would count twice: (2 × 20 − 10) + (20 − 10) = 40, where a
  // single line of three costs 50. The order asks for those 40 and has to be refused for the
  // doubled product.
  const lines = (await cart.get()).map((line) => ({ ...line, discountActive: ten }));
  await assert.rejects(store(database, 'orders', await order({ cart: lines, price: 40 })), /"mat" is in your cart twice/);
});

test('who buys is who the account says, and has a card where staff ask for one', async () => {
  await using context = await shop();
  const { business, documents, anna, database, put, order } = context;
  const account = { firstName: 'anna', lastName: 'quill', phone: '0412', photo: 'https://example.com/anna.jpg' };
  // What the buyer's device claims about the person. It differs from the account in each field, so
  // a value that slips through into a stored record shows up in the comparison further down.
  const made: Data = { email: 'ben@example.com', firstName: 'ben', lastName: 'other', phone: '999', photo: 'javascript:alert()' };
  await documents.write([
    set(`users/${anna.uid}`, account),
    ...['yoga', 'party'].map((id) =>
      set(`bookables/bookables/bookables/${id}`, {
        name: id,
        type: 'recurring',
        inappPayment: 'optional',
        autoConfirm: true,
        allowDoubleBook: true,
        reqCardOnAccountForSend: true,
        reqCardOnAccountMessage: 'Add a card first.',
        showForSomeoneElse: id === 'party',
        recurringOptions: { bookableItems: [{ id: 'mon', price: 20 }, { id: 'free', price: 0 }] }, // prettier-ignore
      }),
    ),
  ]);
  await settings(business, {
    allowedUnpaidOrderingGroups: ['all'],
    reqCardOnAccountForSend: true,
    reqCardOnAccountMessage: 'No card yet.',
  });
  // `made` is spread last, so each booking is sent with the false details, whichever class it is
  // for.
  const book = (bookableId: string, bookableItemId: string, price: number) => ({
    uid: anna.uid,
    bookableId,
    bookableItemId,
    bookableItem: { price },
    number: 1,
    paid: false,
    status: 'confirmed',
    ...made,
  });
  const buy = () => order(made);
  await put(mat);
  await assert.rejects(store(database, 'orders', await buy()), /No card yet/);
  await assert.rejects(store(database, 'bookings', book('yoga', 'mon', 20)), /Add a card first/);
  // The same class goes through without a card when the item costs nothing, so the demand depends
  // on the price and not on the class alone.
  await store(database, 'bookings', book('yoga', 'free', 0));

  // the app asks for the card before it sends anything
  const { body } = await business.call('stripe/intents/create', { uid: anna.uid, amount: 0 }, anna);
  const card = { number: '4242424242424242', month: 12, year: 2031, code: '123' };
  // Confirming with the secret of the setup intent puts the card on the account. The amount of 0
  // above means that nothing is charged for it.
  await business.call('localCards/confirm', { clientSecret: body.setupIntent.client_secret, card });
  const customer = await fetch(`${business.url}/functions/stripeExpressApp/customer`, {
    headers: { authorization: `Bearer ${anna.token}` },
  });
  assert.equal(customer.status, 200);

  const [ordered] = await store(database, 'orders', await buy());
  const [booked] = await store(database, 'bookings', book('yoga', 'mon', 20));
  const [forBen] = await store(database, 'bookings', book('party', 'mon', 20));
  const owner = { ...account, email: anna.email };
  // Orders and ordinary bookings must carry the account's details. Only `party` has
  // `showForSomeoneElse`, so there the sent first and last name stay, while phone, photo and email
  // still come from the account.
  for (const [path, person] of [
    [`orders/${ordered}`, owner],
    [`bookings/${booked}`, owner],
    [`bookings/${forBen}`, { ...owner, firstName: 'ben', lastName: 'other' }],
  ] as const) {
    // The main record and the copy under the user are both checked, as they are separate
    // documents. The comparison is partial: fields that `person` doesn't have are ignored.
    for (const copy of [path, `users/${anna.uid}/${path}`]) assert.partialDeepStrictEqual(documents.read(copy), person, copy);
  }
  // Nothing removes the card here, only the clock moves. What was known about it two days ago no
  // longer lets an order through.
  business.clock.move({ days: 2 });
  await put(mat);
  await assert.rejects(store(database, 'orders', await buy()), /No card yet/, 'the card may have gone since');
});

test('a code for single use pays for one order or booking of each person', async () => {
  await using context = await shop();
  const { business, documents, anna, database, cart, put, order } = context;
  const once = newDiscountCode({ code: 'ONCE', percentage: 100, singleUse: true });
  await settings(business, { discountCodes: [once], allowedUnpaidOrderingGroups: ['all'] });
  await documents.write([
    set('bookables/bookables/bookables/yoga', {
      name: 'yoga',
      type: 'recurring',
      inappPayment: 'optional',
      autoConfirm: true,
      allowDoubleBook: true,
      allowUserCancel: true,
      recurringOptions: { bookableItems: ['mon', 'tue'].map((id) => ({ id, price: 20 })) },
    }),
  ]);
  // The default applies only when the argument is left out. An explicit `null` stays `null` and
  // makes a booking at the full 20 without a code.
  const book = (id: string, activeDiscountCode: Data | null = once) => ({
    uid: anna.uid,
    bookableId: 'yoga',
    bookableItemId: id,
    bookableItem: { price: activeDiscountCode ? 0 : 20 },
    number: 1,
    paid: false,
    status: 'confirmed',
    activeDiscountCode,
  });
  // Emptying the cart first matters because a refused order can leave its mat behind, and the next
  // `put` would raise the quantity of that line.
  const buy = async () => {
    for (const { id } of await cart.get()) await cart.doc(id).delete();
    await put(mat);
    const [id] = await store(database, 'orders', await order({ price: 0, discountCode: once }));
    return { id: id!, uid: anna.uid };
  };
  // Gives the refusal's message, or null if the code may be used. Asking doesn't use the code up:
  // the booking after the first claim still gets it.
  const claim = async () => {
    const asked = { code: 'ONCE', kind: 'order' };
    return (await business.call('stripeExpressApp/discounts/claim', asked, anna)).body.message ?? null;
  };
  const used = /You have used this code/;

  assert.equal(await claim(), null);
  // Sent together, neither booking could see the other as stored. Both have to fail, which the
  // next line proves by using the code successfully.
  await assert.rejects(store(database, 'bookings', book('mon'), book('tue')), used, 'two at once');
  const [first] = await store(database, 'bookings', book('mon'));
  await assert.rejects(store(database, 'bookings', book('tue')), used);
  await assert.rejects(buy(), used);
  assert.match(await claim(), used);
  await store(database, 'bookings', book('tue', null));

  // Cancelling the booking releases the code, so the order that follows can use it again.
  await updateCopies(database, 'bookings', { id: first!, uid: anna.uid }, { status: 'cancelled', cancelledBy: 'user' });
  assert.equal(await claim(), null, 'nothing came of it');
  const ordered = await buy();
  await archiveCopies(business.connect(await business.member('staff')).business, 'orders', ordered);
  // Archiving the order and deleting the member's own copy must not release the code. The check
  // can't rest on documents that members are able to delete.
  await database.doc(`users/${anna.uid}/orders/${ordered.id}`).delete();
  await assert.rejects(buy(), used, 'whatever they keep of it themselves');
  // Refunded in full, 10 of 10, the archived order no longer counts as a use, and the last
  // purchase goes through.
  await documents.write([set(`ordersArchive/${ordered.id}`, { price: 10, paid: true, refundedAmount: 10 })]);
  await buy();
});

test('a code for a group pays for the one who is in it, and a reward for all that its points are taken for', async () => {
  await using context = await shop();
  const { business, documents, anna, database, put, order } = context;
  // Both codes take off 100 percent and differ only in the group. That makes the price show how
  // many of the people in a booking a code pays for.
  const [members, friends] = ['vip', 'all'].map((onlyGroup) => newDiscountCode({ code: onlyGroup, percentage: 100, onlyGroup }));
  await settings(business, { discountCodes: [members, friends], allowedUnpaidOrderingGroups: ['all'] });
  const claimable = { rewardPrograms: ['visits'], rewardClaimable: true, rewardCost: 10, rewardPercentageDiscount: 100 };
  await documents.write([
    set(`users/${anna.uid}/groups/vip`, {}),
    set(`${programsPath}/visits`, newRewardProgram({ name: 'visits' })),
    set(balancesPath(anna.uid), { visits: 30 }),
    set('products/mat', claimable),
    set('bookables/bookables/bookables/yoga', {
      name: 'yoga',
      type: 'recurring',
      inappPayment: 'optional',
      autoConfirm: true,
      allowDoubleBook: true,
      allowUserInputNumber: true,
      reservationMaxNumber: 4,
      recurringOptions: { bookableItems: [{ id: 'mon', price: 20 }] },
    }),
  ]);
  const book = (activeDiscountCode: Data, price: number) => ({
    uid: anna.uid,
    bookableId: 'yoga',
    bookableItemId: 'mon',
    bookableItem: { price },
    number: 4,
    paid: false,
    status: 'confirmed',
    activeDiscountCode,
  });
  // Of four places at 20, the `vip` code covers just the member: 3 × 20 = 60 remain. The code for
  // `all` covers the four of them, so 0 is right there. Sending the `vip` code with its group
  // removed doesn't widen it, since it no longer matches the stored one.
  await assert.rejects(store(database, 'bookings', book(members!, 0)), /costs \$60 now/);
  await assert.rejects(store(database, 'bookings', book({ ...members!, onlyGroup: null }, 0)), /code has changed/);
  await store(database, 'bookings', book(members!, 60));
  await store(database, 'bookings', book(friends!, 0));

  // Each mat costs 10 points as a reward, so three of them use up the balance of 30 and the order
  // comes to 0.
  const line = await put(mat, { quantity: 3 });
  await store(database, 'orders', await order({ price: 0, cart: [{ ...line, rewardActive: 'visits' }] }));
  assert.equal(documents.read(balancesPath(anna.uid))?.['visits'], 0);
});

test('an unpaid order that staff put away or delete gives back its stock, unless it has left', async () => {
  await using context = await shop();
  const { business, documents, anna, database, put, order } = context;
  await settings(business, { allowedUnpaidOrderingGroups: ['all'], orderStatus: [{ name: 'new' }, { name: 'packed' }, { name: 'done' }] });
  await documents.write([set('products/mat', { inventoryTrackers: [{ ...newTracker('all', firstLocation), number: 9 }] })]);
  const { business: staff } = business.connect(await business.member('staff'));
  const { business: owner } = business.connect(await business.owner());
  const left = () => documents.read('products/mat')!['inventoryTrackers'][0].number;
  // Places an unpaid order for two mats, then lets staff apply `changes` to it. The state under
  // test is thus reached after the sale has taken its stock.
  const buy = async (changes: Data = {}) => {
    await put(mat, { quantity: 2 });
    const [id] = await store(database, 'orders', await order({ price: 40 }));
    const sold = { id: id!, uid: anna.uid };
    await updateCopies(staff, 'orders', sold, changes);
    return sold;
  };

  // `packed` is neither the first nor the last step, so the mats still count as being in the shop.
  // Stock goes 9 → 7 with the sale, back to 9 in the archive, to 7 when restored and to 9 when
  // deleted.
  const away = await buy({ status: 'packed' });
  assert.equal(left(), 7);
  await archiveCopies(staff, 'orders', away);
  assert.equal(left(), 9);
  await restoreCopies(owner, 'orders', away);
  assert.equal(left(), 7, 'it is wanted after all');
  await staff.doc(`orders/${away.id}`).delete();
  assert.equal(left(), 9);

  // Each of these alone means that the goods are gone or paid for, so archiving gives nothing
  // back. The four sales take the stock from 9 to 1; `before` is therefore read anew in each
  // round.
  for (const kept of [{ status: 'done' }, { shipped: true }, { paid: true }, { mode: 'pos' }]) {
    const before = left();
    await archiveCopies(staff, 'orders', await buy(kept));
    assert.equal(left(), before - 2, JSON.stringify(kept));
  }
});

test('an order that was put away before it was handed out gives all back, once, and its buyer hears of it', async () => {
  await using context = await shop();
  const { business, documents, anna, database, put, order } = context;
  await settings(business, { allowedUnpaidOrderingGroups: ['all'], orderStatus: [{ name: 'received' }] });
  await documents.write([
    set(`${programsPath}/visits`, newRewardProgram({ name: 'visits' })),
    set(balancesPath(anna.uid), { visits: 30 }),
    set(`${segmentsPath}/club`, { id: 'club', name: 'club' }),
    set('products/mat', {
      rewardPrograms: ['visits'],
      rewardClaimable: true,
      rewardCost: 10,
      rewardPercentageDiscount: 100,
      addToGroup: ['club'],
      inventoryTrackers: [{ ...newTracker('all', firstLocation), number: 9 }],
    }),
  ]);
  const { business: staff } = business.connect(await business.member('staff'));
  const told = () => business.db.prepare("SELECT message FROM outbox WHERE message LIKE '%order has been cancelled: mat%'").all().length;
  // Returns stock, points, membership of the group and the number of cancellation messages. Some
  // effects of a write come after it, so `settled` has to be awaited before reading.
  const state = async () => {
    await documents.settled();
    const { inventoryTrackers: [{ number }] } = documents.read('products/mat')!; // prettier-ignore
    return [number, documents.read(balancesPath(anna.uid))!['visits'], !!documents.read(`users/${anna.uid}/groups/club`), told()];
  };
  const buy = async (reward: string | null = null) => {
    const line = await put(mat);
    const [id] = await store(database, 'orders', await order({ price: reward ? 0 : 20, cart: [{ ...line, rewardActive: reward }] }));
    return { id: id!, uid: anna.uid };
  };

  const free = await buy('visits');
  assert.deepEqual(await state(), [8, 20, true, 0]);
  // `handedOut: false` undoes the whole sale: the mat, the 10 points and the group go back to what
  // they were, and one message goes out.
  await archiveCopies(staff, 'orders', free, { handedOut: false });
  assert.deepEqual(await state(), [9, 30, false, 1]);
  assert.equal(isCalledOff(documents.read(`users/${anna.uid}/orders/${free.id}`)!), true);

  const open = await buy();
  await archiveCopies(staff, 'orders', open, { handedOut: false });
  assert.deepEqual(await state(), [9, 30, false, 2]);
  assert.equal(documents.read(`users/${anna.uid}`)!['lastPurchase'], null);
  // Paying revives an order that was called off and takes its mat again. Repeating the same update
  // must not take another: stock ends at 8, and no further message is sent.
  for (const _ of 'twice') await updateCopies(staff, 'orders', open, { paid: true, paymentType: 'cash' });
  assert.deepEqual(await state(), [8, 30, true, 2], 'it was paid after all');
  assert.ok(documents.read(`users/${anna.uid}`)!['lastPurchase']);
  assert.equal(isCalledOff(documents.read(`users/${anna.uid}/orders/${open.id}`)!), false);

  // Both orders keep their mat, taking the stock from 8 to 6. Leaving `handedOut` out works like
  // `true` here because the shop has a single status step.
  await archiveCopies(staff, 'orders', await buy(), { handedOut: true });
  await archiveCopies(staff, 'orders', await buy());
  assert.deepEqual(await state(), [6, 30, true, 2], 'with one step, what nobody was asked about has left');

  const paid = await buy();
  await updateCopies(staff, 'orders', paid, { paid: true, paymentType: 'cash' });
  // An order that has been paid can't be put away as not handed out. The refusal must also leave
  // it in place, so the record is read once more.
  await assert.rejects(archiveCopies(staff, 'orders', paid, { handedOut: false }), /changed this order meanwhile/);
  assert.ok(documents.read(`orders/${paid.id}`));
});
