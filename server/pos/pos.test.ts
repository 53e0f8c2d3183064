/*
 * Sells at the till and in the app against a whole test business, and reads from the stored
 * records what became of points, stock, places and times. `businessWithTill` seeds one product,
 * one reward program and three people, and its helpers build records and store them as staff.
 * Sales go through a batch and `setCopies`, so that the guards of the server run as they do for
 * real clients. The later tests commit from two tills at once, or ask for objections before
 * anything is stored.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { gone } from '#domain/bookings';
import { posMode } from '#domain/pos';
import type { Data } from '#domain/documents';
import { newTracker, newProduct } from '#domain/products';
import { balancesPath, leaderboardPath, newRewardProgram, newRule, programsPath } from '#domain/rewards';
import { encode } from '#domain/encoding';
import { dataEndpointPath } from '#domain/webhooks';
import { archiveCopies, restoreCopies, setCopies } from '../../app/core/update-copies.ts';
import { hour, later, studio } from '../../tests/studio.ts';
import { type Person } from '../../tests/business.ts';
import { firstLocation } from '../seed/documents.ts';

/** A studio with one mug left, in which much is earned. */
async function businessWithTill() {
  const business = await studio();
  const { documents } = business;
  const [anna, ben, sam] = [await business.member(), await business.member(), await business.member('staff')];
  // The name of the first field depends on the type: an earner gets `earnerAssetType`, a claimer
  // `claimerAssetType`.
  const rule = (type: 'earner' | 'claimer', kind: 'product' | 'bookable', id: string, own: Data) => ({
    ...newRule(type),
    [`${type}AssetType`]: kind,
    selectedAssetId: id,
    ...own,
  });
  // A mug earns 2 and the class "mon" earns 3. The third rule is there to stay unused: it names
  // another class of the same bookable, and its 4 would show in a balance.
  const rewardProgramAssetConfigs = [
    rule('earner', 'product', 'mug', { earns: 2, ui: 'toast', uiMessage: 'Well done!' }),
    rule('earner', 'bookable', 'yoga', { earns: 3, selectedSubAssetId: 'mon' }),
    rule('earner', 'bookable', 'yoga', { earns: 4, selectedSubAssetId: 'another class' }),
  ];
  // `rewardStamps` is far larger than what the rules give, so a balance shows at once if it is
  // counted at the till. The tracker starts at 1, so a second mug already takes the stock below
  // zero.
  const records: Record<string, Data> = {
    [`${programsPath}/visits`]: { ...newRewardProgram(), id: 'visits', leaderboard: true, rewardProgramAssetConfigs },
    'groups/groups/groups/drinkers': { id: 'drinkers', name: 'drinkers' },
    'products/mug': {
      ...newProduct(),
      title: 'mug',
      price: 10,
      basePrice: 10,
      availableAt: [],
      addToGroup: ['drinkers'],
      rewardPrograms: ['visits'],
      rewardStamps: 50,
      inventoryTrackers: [{ ...newTracker('all', firstLocation), number: 1 }],
    },
    'checkoutSettings/checkoutSettings': { allowedPaidOrderingGroups: ['all'], orderStatus: [{ name: 'new' }] },
  };
  await documents.write(Object.entries(records).map(([path, data]) => ({ type: 'merge', path, data })));
  const mug = { id: 'mug', title: 'mug', price: 10, options: [{ id: 'gold', active: false }] };
  const line = (more: Data = {}) => ({
    id: 'line',
    product: mug,
    quantity: 1,
    price: 10,
    discountActive: null,
    rewardActive: null,
    ...more,
  });
  const order = (person: Person, more: Data = {}) => ({
    uid: person.uid,
    id: business.connect().business.newId(),
    cart: [line()],
    location: firstLocation,
    price: 10,
    paid: false,
    paymentType: null,
    paymentIntentId: null,
    ...more,
  });
  // Stores a record as staff. It waits until the documents have settled, because points and groups
  // are read right after it. A `mode` in the record itself would win over the one set here.
  const sell = async (kind: 'orders' | 'bookings', record: Data & { id: string }) => {
    const batch = business.connect(sam).business.batch();
    setCopies(batch, kind, { mode: posMode, ...record });
    await batch.commit();
    await documents.settled();
    return documents.read(`${kind}/${record.id}`)!;
  };
  const balance = ({ uid }: Person): number => documents.read(balancesPath(uid))?.['visits'] ?? 0;
  // The helpers are put on the business itself and not on a copy, so `await using` in the tests
  // still disposes of it.
  return Object.assign(business, { anna, ben, sam, line, order, sell, balance });
}

test('what is sold at the till earns by rules, once, and opens its groups', async () => {
  await using business = await businessWithTill();
  const { documents, anna, sam, order, sell, line, balance, booking } = business;
  // One mug and two more make three, at 2 points each: 6. The fixed discount on the second line
  // takes nothing away from that.
  const cart = [line(), line({ id: 'other', quantity: 2, discountActive: { type: 'fixed', fixedDiscount: 1 } })];
  const sold = await sell('orders', order(anna, { cart }));
  assert.equal(balance(anna), 6, 'also with a code, and without what the product gives in the app');
  assert.ok(documents.read(`users/${anna.uid}/groups/drinkers`));
  // Asking what a stored sale has earned must not earn it again, so the balance is compared once
  // more and is still 6.
  const told = await business.call('stripeExpressApp/rewards/stored', { kind: 'orders', id: sold['id'], uid: anna.uid }, sam);
  assert.deepEqual([told.body.messages.length, balance(anna)], [2, 6], 'staff read what it says');

  // 6 from the mugs and 3 for the class make 9. With the rule for the other class it would be 13.
  await sell('bookings', booking(anna));
  assert.equal(balance(anna), 9, 'not by the rule about another class');
  assert.equal(documents.read(`${leaderboardPath('visits')}/${anna.uid}`)?.['number'], 9);
  const own = business.connect(anna).business.doc(`users/${anna.uid}/forms/own`);
  await own.set({ id: 'own', formId: 'survey', mode: posMode });
  assert.equal((await own.get())?.['mode'], null, 'what she sends herself is no sale');
});

test('the till is never refused, and who is paying in the app still gets what is kept for them', async () => {
  await using business = await businessWithTill();
  const { documents, anna, ben, line, order, sell, booking, check, balance } = business;
  // Nine of the ten places are taken now, so there is one left for two people.
  await documents.write([
    { type: 'set', path: `users/${anna.uid}/cart/line`, data: line() },
    { type: 'merge', path: 'bookings/eight', data: { number: 9 } },
  ]);
  // Goes through a card payment in the order of the app: create the intent, confirm it with a
  // card, then report it as made. The amount is in cents, so 1000 pays for a mug at 10. What it
  // returns are the fields that make a record a paid one.
  const pay = async (cents: number) => {
    const { body } = await business.call('stripe/intents/create', { uid: anna.uid, amount: cents }, anna);
    const card = { number: '4242424242424242', month: 12, year: 2031, code: '123' };
    await business.call('localCards/confirm', { clientSecret: body.paymentIntent.client_secret, card });
    await business.call('stripe/intents/made', { paymentIntentId: body.paymentIntent.id }, anna);
    return { paid: true, paymentIntentId: body.paymentIntent.id };
  };
  // Stores as the member herself and without a `mode`, so this is a sale in the app and not one at
  // the till.
  const store = async (kind: 'orders' | 'bookings', record: Data & { id: string }) => {
    const batch = business.connect(anna).business.batch();
    setCopies(batch, kind, record);
    await batch.commit();
  };
  const left = () => documents.read('products/mug')!['inventoryTrackers'][0].number;

  // The order of steps matters: her check passes while one mug is left, then the till sells two,
  // and only then does she pay. Her order must still be stored, although the stock is below zero
  // by then.
  const hers = order(anna, { paymentType: 'stripe' });
  const body = { kind: 'orders', amount: 1000, records: encode([hers]) };
  assert.equal((await business.call('stripeExpressApp/sales/check', body, anna)).body.message, null);
  const reward = { id: 'claimed', product: { ...line().product, rewardCost: 7 }, rewardActive: 'visits' };
  await sell('orders', order(ben, { cart: [line(), line(reward)] }));
  // The stock goes from 1 to -1. Ben pays 7 points for the claimed mug and earns 2 with the other,
  // so he ends at -5: without `onlyIfCovered` the till may take more points than there are.
  assert.deepEqual([left(), balance(ben)], [-1, -7 + 2], 'counted all the same');
  await store('orders', { ...hers, ...(await pay(1000)) });
  assert.equal(left(), -2);

  // The same with places: she checks when nine are taken, the till sells the tenth to Ben, and her
  // paid booking is confirmed all the same. Only a new check after that is turned down, for either
  // of two reasons.
  const place = booking(anna, { startTime: later });
  assert.equal(await check(anna, place), null);
  await sell('bookings', booking(ben));
  await store('bookings', { ...place, paymentMethod: 'stripe', ...(await pay(2000)) });
  assert.equal(documents.read(`bookings/${place.id}`)!['status'], 'confirmed');
  assert.match(await check(anna, booking(anna, { startTime: later })), /no longer available|booked this already/);
});

test('a tablet with a wrong clock sells today, and what comes back from the archive or from another system keeps its time', async () => {
  await using business = await businessWithTill();
  const { anna, booking, clock, connect, documents, member, order, sam } = business;
  const today = clock.now();
  const wrong = new Date('2016-01-01T00:00Z');
  const paid = { mode: posMode, paid: true, paidAt: wrong };
  const till = connect(await member('manager')).business;
  const sales = [
    ['orders', order(anna, { ...paid, time: wrong })],
    ['bookings', booking(anna, { ...paid, sentAt: wrong })],
    ['bookings', booking(anna, { ...paid, sentAt: wrong })],
  ] as const;
  // Orders have `time` where bookings have `sentAt`, so the default lets one function read both.
  const timesOf = (path: string) => {
    const { time, sentAt = time, paidAt } = documents.read(path)!;
    return [sentAt, paidAt];
  };
  // Reads both copies of each sale, the common one and the one below the person, as a correction
  // has to reach both.
  const times = () => sales.flatMap(([kind, { id }]) => [`${kind}/${id}`, `users/${anna.uid}/${kind}/${id}`]).flatMap(timesOf);

  // The clock now moves on by a millisecond whenever it is read. If each record of the batch, or
  // each copy, took its own time, the set below would hold more than one.
  const stopped = clock.now;
  let milliseconds = 0;
  clock.now = () => new Date(today.getTime() + milliseconds++);
  const batch = till.batch();
  for (const [kind, sale] of sales) setCopies(batch, kind, sale);
  await batch.commit();
  clock.now = stopped;
  const sold = times();
  assert.equal(new Set(sold.map(Number)).size, 1, 'one time tells what was sold together');
  assert.ok(sold[0] >= today);

  // Five minutes pass, so a restored sale that was corrected a second time would show a later time
  // than `sold`.
  clock.move({ minutes: 5 });
  for (const [kind, { id, uid }] of sales) {
    await archiveCopies(till, kind, { id, uid });
    await restoreCopies(till, kind, { id, uid });
  }
  assert.deepEqual(times(), sold);

  // An import may tell of old sales, so the same date of 2016 that was replaced above is kept
  // here.
  const data = order(anna, { ...paid, time: wrong });
  const { body } = await business.call(dataEndpointPath, { path: 'orders', importType: 'add', data }, sam);
  assert.deepEqual(timesOf(body.path), [wrong, wrong]);
});

test('of two tills that sell the last place or the same time at once, one has to ask', async () => {
  await using business = await businessWithTill();
  const { anna, ben, booking, documents, member, connect } = business;
  const tills = [connect(await member('staff')).business, connect(await member('staff')).business];
  // Both commits start before either has ended. `allSettled` keeps a refusal as a result, so the
  // other till's outcome isn't lost. `more` comes last and can therefore switch `onlyIfFree` off.
  const sellAtOnce = (more: Data) =>
    Promise.allSettled(
      tills.map(async (till, place) => {
        const record = booking([anna, ben][place]!, { mode: posMode, onlyIfFree: true, ...more });
        const batch = till.batch();
        setCopies(batch, 'bookings', record);
        await batch.commit();
        return record;
      }),
    );
  // Either till may win, so the outcomes are sorted: "sold" comes before "taken".
  const outcomes = async (more: Data) =>
    (await sellAtOnce(more)).map((sold) => (sold.status === 'fulfilled' ? 'sold' : `${sold.reason.code}: ${sold.reason.message}`)).sort();
  // One place is left of ten, and the refused till reads the count as it is after the other's
  // sale.
  await documents.write([{ type: 'merge', path: 'bookings/eight', data: { number: 9 } }]);
  const bookable = { bookableName: 'yoga', bookableItem: { name: 'mon', price: 20 } };
  assert.deepEqual(await outcomes(bookable), ['sold', 'taken: yoga - mon: 10 of 10 places are taken.']);
  // Here the limit is the time and not a number of places: both ask for the same hour.
  const advice = { bookableId: 'advice', bookableItemId: 'talk', bookableName: 'advice', bookableItem: { name: 'talk', price: 0 } };
  const time = { startTime: later, endTime: new Date(later.getTime() + hour) };
  assert.deepEqual(await outcomes({ ...advice, ...time }), ['sold', `taken: advice - talk: ${gone.appointment}`]);

  // An explicit `undefined` replaces the `true` from `sellAtOnce`, so both are stored although no
  // place is free.
  const anyway = await sellAtOnce({ ...bookable, onlyIfFree: undefined });
  assert.deepEqual(
    anyway.map(({ status }) => status),
    ['fulfilled', 'fulfilled'],
    'who knows it may overbook, and older apps do not ask',
  );
  // One class, one appointment and the two that overbook make four: a refused sale leaves no
  // record. The flag must be gone from both copies, or a restored booking would ask for a free
  // place again.
  const stored = documents.query({ collection: 'bookings', where: [{ field: 'uid', op: 'in', value: [anna.uid, ben.uid] }], order: [] });
  const copies = stored.map(({ id, uid }) => documents.read(`users/${uid}/bookings/${id}`)!);
  assert.equal(stored.length, 4);
  assert.ok(
    [...stored, ...copies].every((record) => !record['onlyIfFree']),
    'archived ones can come back',
  );
});

test('of two tills that take the same points at once, one is refused and reads why', async () => {
  await using business = await businessWithTill();
  const { anna, balance, booking, connect, documents, line, member, order } = business;
  const tills = [connect(await member('staff')).business, connect(await member('staff')).business];
  const reward = { rewardActive: 'visits', product: { ...line().product, rewardCost: 7 } };
  const onlyIfCovered = true;
  const claimed = { rewardProgramActive: true, claimableRewardProgram: 'visits', bookable: { rewardCost: 7 } };
  // These are functions so that each till builds a record of its own, with its own id.
  const sales = [
    ['orders', () => order(anna, { mode: posMode, cart: [line(reward)], onlyIfCovered })],
    ['bookings', () => booking(anna, { mode: posMode, ...claimed, onlyIfCovered })],
  ] as const;
  for (const [kind, sale] of sales) {
    // Each round starts again with 10 points, enough for one reward of 7 but not for two.
    await documents.write([{ type: 'set', path: balancesPath(anna.uid), data: { visits: 10 } }]);
    const sold = await Promise.allSettled(
      tills.map((till) => {
        const batch = till.batch();
        setCopies(batch, kind, sale());
        return batch.commit();
      }),
    );
    assert.deepEqual(sold.map(({ status }) => status).sort(), ['fulfilled', 'rejected']);
    const refused = sold.find(({ status }) => status === 'rejected') as PromiseRejectedResult;
    assert.match(refused.reason.message, /^They have \d+ of the 7 points that this takes\. Please look at the new price\.$/);
    // One claim leaves at least 10 - 7 = 3. Had both gone through, 14 would have been taken.
    assert.ok(balance(anna) >= 3);
    const where = [{ field: 'uid', op: '==' as const, value: anna.uid }];
    // Only the accepted sale is stored, and its `onlyIfCovered` has been turned to false.
    assert.deepEqual(
      documents.query({ collection: kind, where, order: [] }).map((one) => one['onlyIfCovered']),
      [false],
    );
  }
});

test('staff hear what speaks against a booking before anybody pays', async () => {
  await using business = await businessWithTill();
  const { anna, ben, sam, booking, documents, store } = business;
  const yoga = { bookableId: 'yoga', bookableItemId: 'mon' };
  const talk = (time = later) => ({ bookableId: 'advice', bookableItemId: 'talk', startTime: time });
  // Staff ask on behalf of a person. The answer has one entry for each booking, in the same order,
  // and null where nothing speaks against it.
  const hearing = async (bookings: Data[], { uid }: Person = anna) =>
    (await business.call('stripeExpressApp/bookings/till/check', { uid, bookings }, sam)).body;
  const [taken, overlaps] = ['10 of 10 places are taken.', 'It overlaps with another appointment in this transaction.'];
  const crowded = 'There are not enough places for everybody in this transaction.';

  // Two places are still free, so two fit and three don't. Talks an hour apart only touch, while
  // half an hour apart they overlap. Everybody involved gets the message, not just the last one.
  assert.deepEqual(await hearing([yoga, yoga, talk(), talk(new Date(+later + hour))]), [null, null, null, null], 'two may come together');
  assert.deepEqual(await hearing([yoga, yoga, yoga]), [crowded, crowded, crowded]);
  assert.deepEqual(await hearing([talk(), talk(new Date(+later + hour / 2))]), [overlaps, overlaps]);
  assert.deepEqual(await hearing([{ ...yoga, bookableItemId: 'deleted' }]), [gone.item]);

  // Her stored booking isn't paid, which the answer says. It also takes a place: with the 9 set
  // below, Ben finds all 10 taken.
  await store(sam, booking(anna, { startTime: later }));
  assert.deepEqual(await hearing([yoga]), ['They have booked it already, and not paid yet.']);
  await documents.write([{ type: 'merge', path: 'bookings/eight', data: { number: 9 } }]);
  // Who `waits` needs no free place, so a full class is no objection. That it is disabled still
  // is, as the last check shows, and where both apply the two messages are joined.
  assert.deepEqual(await hearing([yoga, { ...yoga, waits: true }, talk()], ben), [taken, null, null]);
  await documents.write([{ type: 'merge', path: 'bookables/bookables/bookables/yoga', data: { disabled: true } }]);
  assert.deepEqual(await hearing([yoga, { ...yoga, waits: true }], ben), [`It is disabled. ${taken}`, 'It is disabled.']);
});
