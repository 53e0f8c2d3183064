/*
 * Follows subscriptions from the first payment to their end, through the calls and writes that
 * members and staff make. Paying and storing are two steps: `pay` has the card charged and gives
 * an id, and `store` writes the record that refers to it, which the server checks against what was
 * paid. Many tests stop between the two, repeat one of them or change the order, and then look at
 * the groups, the charges and the status at the card provider. What happens later by itself needs
 * the clock moved and the due jobs run.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { FieldsOf, Owned } from '#domain/copies';
import type { Data, Write } from '#domain/documents';
import { stripeHooksPath } from '#domain/integrations';
import { locationsPath } from '#domain/locations';
import { newLocation } from '#domain/new-location';
import { newSegment, segmentsPath } from '#domain/segments';
import { newShippingAddress } from '#domain/shipping';
import { newSubscribable, subscribablesPath } from '#domain/subscriptions';
import { setCopies, updateCopies } from '../../app/core/update-copies.ts';
import { type Person, testBusiness } from '../../tests/business.ts';
import { runDueJobs } from '../../tests/wait-for-jobs.ts';
import { sellGold } from '../../tests/subscription-fixture.ts';
import { firstLocation } from '../seed/documents.ts';

/**
 * Valid until the end of 2031, long past the times that the tests reach. Some tests shorten it to
 * January 2030 to have a card that runs out.
 */
const good = { number: '4242424242424242', month: 12, year: 2031, code: '123' };
const functions = 'stripeExpressApp';

/** Sells "Gold", and a day at the gym. */
async function studio() {
  const business = await testBusiness();
  const { documents } = business;
  const sam = await business.member('staff');
  const staff = async (path: string, body: Data) => (await business.call(`${functions}/${path}`, body, await business.signIn(sam))).body;
  const { record, gold, silver, planOf } = await sellGold(business);
  // A plan at a price of 1, which shows as 100 among the charges, while Gold shows as 1950.
  const gym = await planOf('Gym', 1);
  const other = gym.stripePlanId;
  await documents.write([{ type: 'set', path: `${subscribablesPath}/gym`, data: { ...newSubscribable(), title: 'Gym', plans: [gym] } }]);

  /** Somebody with this card in their account. */
  const member = async (card: object = good) => {
    const anna = await business.member();
    // An amount of 0 brings a setup intent, so the card is kept for later without a charge.
    const { body } = await business.call('stripe/intents/create', { uid: anna.uid, amount: 0 }, anna);
    await business.call('localCards/confirm', { clientSecret: body.setupIntent.client_secret, card });
    return anna;
  };
  // What is written through this connection comes from the member's app and is subject to the
  // server's checks, unlike a write through `documents`.
  const asMember = async (person: Person) => business.connect(await business.signIn(person)).business;
  // This charges the first card in the account and stores no record. With a `recordId`, the
  // payment is tied to the record that is meant to follow.
  const pay = async (person: Person, planId = gold, recordId?: string) => {
    const again = await business.signIn(person);
    const [card] = (await business.call('stripe/methods/list', { uid: person.uid }, again)).body.data;
    return business.call('stripe/subscribe', { uid: person.uid, paymentMethodId: card.id, planId, recordId }, again);
  };
  // The id comes from the member, so a second record for the same person needs an `id` of its own
  // among the changes.
  const recordFor = ({ uid }: Person, subscriptionId: string, changes: Data = {}) => ({
    id: `of-${uid}`,
    uid,
    subscriptionId,
    customerId: null,
    planId: gold,
    status: 'active',
    subscribableId: 'gold',
    subscribable: record,
    subscribableTitle: 'Gold',
    created: business.clock.now(),
    location: null,
    email: '',
    firstName: '',
    lastName: '',
    photo: '',
    shippingAddress: null,
    manualPause: false,
    ...changes,
  });
  const store = async (person: Person, stored: Owned & FieldsOf<'subscriptions'>) => {
    const batch = (await asMember(person)).batch();
    // Both copies go into one batch, as the server refuses the member's own copy by itself.
    setCopies(batch, 'subscriptions', stored);
    await batch.commit();
  };
  const subscribe = async (person: Person) => {
    const { id } = (await pay(person)).body;
    const stored = recordFor(person, id);
    await store(person, stored);
    // Returns what the server has stored, which may differ from what was sent: it fills in or
    // replaces some of the fields.
    return documents.read(`subscriptions/${stored.id}`)!;
  };
  const copies = ({ id, uid }: Data) => [documents.read(`subscriptions/${id}`), documents.read(`users/${uid}/subscriptions/${id}`)];
  const groups = ({ uid }: Person) => documents.query({ collection: `users/${uid}/groups`, where: [], order: [] }).map(({ id }) => id);
  const payments = () => documents.query({ collection: 'subscriptionPayments', where: [], order: [{ field: 'date', direction: 'asc' }] });
  const put = async (path: string, body: Data, person: Person) =>
    fetch(`${business.url}/functions/${functions}/${path}`, {
      method: 'PUT',
      headers: { authorization: `Bearer ${(await business.signIn(person)).token}`, 'content-type': 'application/json' },
      body: JSON.stringify(body),
    });
  // The status is asked for at the card provider, where an ended one is spelled "canceled". The
  // records here have "cancelled".
  const atProvider = async ({ subscriptionId }: Data) => (await staff('subscription/retrieve', { subscriptionId })).status as string;
  // The latest charge comes first.
  const charges = async ({ uid }: Person) => (await staff('charges/getUser/staff', { uid })).data as Data[];
  return {
    business,
    documents,
    sam,
    gold,
    silver,
    other,
    member,
    asMember,
    pay,
    recordFor,
    store,
    subscribe,
    copies,
    groups,
    payments,
    put,
    atProvider,
    charges,
    staff,
  };
}

test('a member subscribes, changes the plan and cancels; both copies and what it opens follow', async () => {
  const { business, documents, silver, other, member, asMember, pay, subscribe, copies, groups, payments, put, atProvider } =
    await studio();
  await using _ = business;
  const anna = await member();
  const record = await subscribe(anna);
  // The copy in the main collection and the one below the user have to be equal in all fields.
  assert.deepEqual(copies(record), [record, record]);
  assert.partialDeepStrictEqual(record, { email: anna.email, location: firstLocation, status: 'active' });
  assert.equal(record['customerId'], documents.read(`users/${anna.uid}`)!['stripeCustomerId']);
  // One group has the id of the membership; the other is the segment that the membership adds its
  // members to.
  assert.deepEqual(groups(anna), ['gold', 'payers']);
  assert.equal(documents.read(`staffDisplay/${firstLocation}`)!['newSubscriptions'], 1);
  assert.partialDeepStrictEqual(payments(), [
    {
      status: 'paid',
      location: firstLocation,
      subscribable: { title: 'Gold' },
      invoice: { data: { object: { amount_paid: 1950, amount_due: 1950 } } },
    },
  ]);
  assert.equal((await pay(anna)).status, 409, 'nobody pays twice');

  const change = (newPlanId: string) =>
    business.call(
      `${functions}/subscribe/edit`,
      { subscriptionId: record['subscriptionId'], newPlanId, oldPlanId: record['planId'], prorationBehaviour: 'none' },
      anna,
    );
  // Members may change only to plans of the membership that they have.
  assert.equal((await change(other)).status, 403, 'the plan of another subscribable');
  // The second request finds the plan changed already and still succeeds, so an app that has
  // missed the answer can simply ask again.
  assert.deepEqual([(await change(silver)).status, (await change(silver)).status], [200, 200], 'also when the answer was lost');
  assert.deepEqual(
    copies(record).map((copy) => copy!['planId']),
    [silver, silver],
  );

  // Neither request names the record, so plan and customer have to suffice to find it.
  const end = () => put('unsubscribe', { planId: silver, customerId: record['customerId'] }, anna);
  assert.deepEqual([(await end()).status, (await end()).status], [200, 200], 'what has ended already counts as ended');
  assert.equal(await atProvider(record), 'canceled');
  // The app sends a date from 1970. The server puts its own time in its place, as the comparison
  // below shows, but keeps the reason.
  const reason = { status: 'cancelled', cancelledDate: new Date(0), reasonWhyCancelled: 'Moving away' };
  await updateCopies(await asMember(anna), 'subscriptions', record as Owned, reason);
  for (const copy of copies(record)) {
    assert.partialDeepStrictEqual(copy, { status: 'cancelled', cancelledDate: business.clock.now(), reasonWhyCancelled: 'Moving away' });
  }
  assert.deepEqual(groups(anna), []);
  // Having had the membership before is no obstacle to paying for it anew.
  assert.equal((await pay(anna)).status, 200, 'it is offered again');
});

test('who cancels leaves the segment that they got, and the one that it gives by now, unless another subscription does', async () => {
  const { business, documents, member, subscribe, groups } = await studio();
  await using _ = business;
  const [anna, ben] = [await member(), await member()];
  const [old, other] = [await subscribe(anna), await subscribe(ben)];
  // After Anna and Ben have subscribed, Gold turns from "payers" to "winners". Ben also gets the
  // gym, which gives "payers" from now on.
  await documents.write([
    { type: 'set', path: `${segmentsPath}/winners`, data: newSegment({ name: 'winners' }) },
    { type: 'merge', path: `${subscribablesPath}/gold`, data: { addToGroup: 'winners' } },
    // staff have used the "User grouper"
    { type: 'set', path: `users/${anna.uid}/groups/winners`, data: {} },
    { type: 'merge', path: `${subscribablesPath}/gym`, data: { addToGroup: 'payers' } },
    { type: 'set', path: 'subscriptions/gym', data: { uid: ben.uid, subscribableId: 'gym', status: 'active' } },
  ]);
  assert.deepEqual(groups(anna), ['gold', 'payers', 'winners']);
  await documents.write([old, other].map(({ id }) => ({ type: 'merge', path: `subscriptions/${id}`, data: { status: 'cancelled' } })));
  // Anna loses "payers", which she got at the start, and "winners", which Gold gives by now. Ben
  // keeps "payers", since the gym still gives it.
  assert.deepEqual([groups(anna), groups(ben)], [[], ['gym', 'payers']]);
});

test('who cancels stays where staff had put them before, and loses what the membership or a purchase has given', async () => {
  const { business, documents, member, subscribe, groups } = await studio();
  await using _ = business;
  const [anna, ben, carl] = [await member(), await member(), await member()];
  // Ben comes into "payers" by a purchase, whereas Anna and Carl are put there directly, as staff
  // would do it.
  const order = { uid: ben.uid, price: 50, paid: true, time: business.clock.now(), cart: [{ product: { id: 'pass' }, quantity: 1 }] };
  await documents.write([
    { type: 'set', path: 'products/pass', data: { addToGroup: ['payers'] } },
    { type: 'set', path: 'orders/pass', data: order },
    ...[anna, carl].map(({ uid }): Write => ({ type: 'set', path: `users/${uid}/groups/payers`, data: {} })),
  ]);
  // The groups that follow from the order have to be there before anybody subscribes, since the
  // subscription notes what was there already.
  await documents.settled();
  const records = [await subscribe(anna), await subscribe(ben), await subscribe(carl)];
  // as one that began in an earlier version
  await documents.write([{ type: 'delete', path: `users/${carl.uid}/earned/subscriptions-${records[2]!['id']}` }]);
  // The whole price of 50 goes back, so the purchase no longer gives Ben the segment. He stays in
  // it for now because of the membership.
  await documents.write([{ type: 'merge', path: 'orders/pass', data: { refundedAmount: 50 } }]);
  await documents.settled();
  for (const person of [anna, ben, carl]) assert.deepEqual(groups(person), ['gold', 'payers']);

  await documents.write(records.map(({ id }) => ({ type: 'merge', path: `subscriptions/${id}`, data: { status: 'cancelled' } })));
  // Anna was there before and stays. Ben's purchase is refunded, so nothing holds him. For Carl
  // the note of his earlier place is deleted, so he is treated as if the membership had brought
  // him.
  assert.deepEqual([anna, ben, carl].map(groups), [['payers'], [], []]);
  // The note of what she had before goes along with the subscription that it belonged to.
  assert.deepEqual(documents.paths({ collection: `users/${anna.uid}/earned`, where: [], order: [] }), []);
});

test('staff sell somebody the same membership twice only if they say so, and one of two ends alone', async () => {
  const { business, documents, sam, gold, member, subscribe, recordFor, groups, put, atProvider } = await studio();
  await using _ = business;
  const anna = await member();
  const first = await subscribe(anna);
  const till = await business.signIn(sam);
  const [card] = (await business.call('stripe/methods/list', { uid: anna.uid }, till)).body.data;
  const sell = (more: Data) => business.call('stripe/subscribe', { uid: anna.uid, paymentMethodId: card.id, planId: gold, ...more }, till);
  // Anna has an active one, so even staff are refused as long as they don't add `anyway`.
  assert.equal((await sell({ recordId: 'second' })).status, 409);
  const asAnna = { uid: anna.uid, paymentMethodId: card.id, planId: gold, anyway: true };
  assert.equal((await business.call('stripe/subscribe', asAnna, anna)).status, 409, 'members can’t say so');

  const { id } = (await sell({ recordId: 'second', anyway: true })).body;
  assert.notEqual(id, first['subscriptionId']);
  const second = recordFor(anna, id, { id: 'second' });
  // Stores the record as staff from the till, not as the member.
  const store = async (more: Data) => {
    const batch = business.connect(till).business.batch();
    setCopies(batch, 'subscriptions', { ...second, ...more });
    await batch.commit();
  };
  // as when somebody else has sold it in the meantime
  await assert.rejects(store({ onlyIfNew: true }), { code: 'taken' });
  // The same record without `onlyIfNew` is accepted, since staff meant to sell a second one.
  await store({});

  // Both subscriptions have this plan and customer, so the `id` has to tell which of them is
  // meant.
  const end = { planId: gold, customerId: first['customerId'] };
  const ben = await member();
  // For a stranger the record counts as not found, and nothing ends.
  assert.equal((await put('unsubscribe', { ...end, id: 'second' }, ben)).status, 404);
  assert.equal((await put('unsubscribe', { ...end, id: 'second' }, anna)).status, 200);
  assert.deepEqual([await atProvider(first), await atProvider(second)], ['active', 'canceled']);
  assert.deepEqual(
    [first['id'], 'second'].map((one) => documents.read(`subscriptions/${one}`)!['status']),
    ['active', 'cancelled'],
  );
  // The first subscription gives the same groups, so they outlast the second.
  assert.deepEqual(groups(anna), ['gold', 'payers']);
});

test('what has to be delivered needs an address', async () => {
  const { business, documents, member, pay, recordFor, store } = await studio();
  await using _ = business;
  await documents.write([{ type: 'merge', path: `${subscribablesPath}/gold`, data: { subscriptionRequresDelivery: true } }]);
  const anna = await member();
  const record = recordFor(anna, (await pay(anna)).body.id);
  // The payment has gone through by now; what is refused is the record without an address.
  await assert.rejects(store(anna, record), /Please choose an address/);
  const address = { ...newShippingAddress(), streetAddress: '12 Long Road', city: 'Perth' };
  // Paying again gives the id of the subscription that still waits for its record, so Anna can add
  // the address and store it without a second charge.
  assert.equal((await pay(anna)).body.id, record.subscriptionId, 'nobody pays twice');
  await store(anna, { ...record, shippingAddress: address });
  assert.equal(documents.read(`subscriptions/${record.id}`)!['shippingAddress'].city, 'Perth');
});

test('boxes go to the address that was chosen for them as it is by now, or else to the default one', async () => {
  const { business, documents, sam, subscribe, member, asMember, copies, recordFor } = await studio();
  await using _ = business;
  const anna = await member();
  const gold = await subscribe(anna);
  // Delivery begins after Anna has subscribed, so her record has no address yet.
  await documents.write([{ type: 'merge', path: `${subscribablesPath}/gold`, data: { subscriptionRequresDelivery: true } }]);
  const place = (id: string) => `users/${anna.uid}/shippingAddresses/${id}`;
  const goesTo = (record: Data) => copies(record).map((one) => one!['shippingAddress']?.city ?? null);
  const own = await asMember(anna);
  const address = (id: string, city: string, more = {}) => own.doc(place(id)).set({ ...newShippingAddress(), id, city, ...more });

  await address('work', 'Perth');
  // An address that isn't the default is not taken for boxes that nobody chose it for.
  assert.deepEqual(goesTo(gold), [null, null]);
  await address('home', 'Sydney', { default: true });
  assert.deepEqual(goesTo(gold), ['Sydney', 'Sydney']);
  // "home" is written without `default` this time. The boxes follow it by its id, as it became
  // their address one step before.
  await address('home', 'Hobart');
  await address('parents', 'Cairns', { default: true });
  assert.deepEqual(goesTo(gold), ['Hobart', 'Hobart'], 'who moves takes the boxes along, and a present to others changes nothing');

  const atTill = business.connect(await business.signIn(sam)).business;
  const sell = async (id: string, shippingAddress: Data | null) => {
    const batch = atTill.batch();
    setCopies(batch, 'subscriptions', { ...recordFor(anna, id, { id }), shippingAddress });
    await batch.commit();
    return goesTo({ id, uid: anna.uid });
  };
  // Sold without an address, so the default at that time is filled in, which is "parents" by now.
  assert.deepEqual(await sell('without', null), ['Cairns', 'Cairns']);
  // A chosen address stays, although another one is the default.
  assert.deepEqual(await sell('chosen', { ...newShippingAddress(), id: 'work', city: 'Perth' }), ['Perth', 'Perth']);
});

test('what a subscription pays holds the tax of the place that sells it, not of the one where the member is at home', async () => {
  const { business, documents, member, subscribe, payments } = await studio();
  await using _ = business;
  const anna = await member();
  // Anna's own location has 20 % tax and the place that sells has 10 %, so the two can't be
  // mistaken for each other.
  await documents.write([
    { type: 'merge', path: `${locationsPath}/${firstLocation}`, data: { taxRate: 10 } },
    { type: 'merge', path: `${locationsPath}/london`, data: { ...newLocation('UTC'), id: 'london', currency: 'gbp', taxRate: 20 } },
    { type: 'merge', path: `users/${anna.uid}`, data: { activeLocation: 'london' } },
  ]);
  await subscribe(anna);
  // 19.50 × 10 / 110 is 1.77; with London's 20 % it would be 3.25.
  assert.partialDeepStrictEqual(payments(), [{ taxRate: 10, taxIncluded: 1.77 }]);
});

test('a renewal that fails stands beside the one that is paid, and takes nothing away', async () => {
  const { business, member, subscribe, groups, payments } = await studio();
  await using _ = business;
  // Ben's card is good for the first payment, but has run out when the renewal falls due 31 days
  // later.
  const [anna, ben] = [await member(), await member({ ...good, month: 1, year: 2030 })];
  for (const person of [anna, ben]) await subscribe(person);
  business.clock.move({ days: 31 });
  await runDueJobs(business);
  // The first two payments are those from subscribing. The rest is sorted to have Anna first, so
  // the order in which the renewals were charged doesn't matter.
  assert.deepEqual(
    payments()
      .slice(2)
      .map(({ uid, status, subscription }) => [uid, status, subscription.id])
      .sort((a, b) => Number(b[0] === anna.uid) - Number(a[0] === anna.uid)),
    [
      [anna.uid, 'paid', `of-${anna.uid}`],
      [ben.uid, 'failed', `of-${ben.uid}`],
    ],
  );
  // Ben keeps his groups after a single failed renewal.
  for (const person of [anna, ben]) assert.deepEqual(groups(person), ['gold', 'payers']);
});

test('only what a member pays for opens anything', async () => {
  const { business, gold, silver, other, documents, member, asMember, pay, recordFor, store, subscribe, groups } = await studio();
  await using _ = business;
  const [anna, ben] = [await member(), await member()];
  const bens = await subscribe(ben);
  // Paid for, but without a record. The cases below are refused in spite of it, each for the one
  // thing that is wrong with it.
  const unrecorded = (await pay(anna)).body.id;
  assert.equal((await pay(anna)).body.id, unrecorded, 'who presses again gets what is paid already');

  const asAnna = await asMember(anna);
  // They try to get in without paying: by writing the group directly, with ids that are made up,
  // empty or somebody else's, with a plan or membership that wasn't paid for, or with a single
  // copy.
  const cases: [string, () => Promise<unknown>][] = [
    ['a membership', () => asAnna.doc(`users/${anna.uid}/groups/gold`).set({ id: 'gold', type: 'subscription' })],
    ['nothing paid', () => store(anna, recordFor(anna, 'sub_local_test_1'))],
    ['no id', () => store(anna, recordFor(anna, ''))],
    ['what somebody else pays', () => store(anna, recordFor(anna, bens['subscriptionId']))],
    ['another plan', () => store(anna, recordFor(anna, unrecorded, { planId: silver }))],
    ['another subscribable', () => store(anna, recordFor(anna, unrecorded, { subscribableId: 'gym' }))],
    ['only the own copy', () => asAnna.doc(`users/${anna.uid}/subscriptions/x`).set(recordFor(anna, unrecorded))],
  ];
  for (const [what, attempt] of cases) await assert.rejects(attempt, { code: 'denied' }, what);
  // After all these attempts not one group has come about.
  assert.deepEqual(groups(anna), []);

  // The payment is real this time, but the app sends a membership of its own making, with another
  // segment and title, and a pause.
  const forged = { subscribable: { plans: [{ stripePlanId: gold }], addToGroup: 'vip', title: 'Free' }, manualPause: true };
  await store(anna, recordFor(anna, unrecorded, forged));
  const stored = documents.read(`subscriptions/of-${anna.uid}`)!;
  // The record is accepted, with the membership as the server knows it and without the pause.
  assert.partialDeepStrictEqual(stored, {
    manualPause: false,
    subscribable: { title: 'Gold', addToGroup: 'payers', plans: [{ name: 'Gold' }] },
  });
  // Of Gold's plans, just the one that was paid for is kept in the record.
  assert.equal(stored['subscribable'].plans.length, 1);
  // One payment can't serve two records.
  await assert.rejects(store(anna, recordFor(anna, unrecorded, { id: 'twice' })), /stored already/);
  // Nor can a member change the plan, the status or the membership by a plain write while the
  // subscription is being paid.
  for (const changes of [{ planId: other }, { status: 'cancelled' }, { subscribableId: 'gym' }]) {
    await assert.rejects(updateCopies(asAnna, 'subscriptions', stored as Owned, changes), { code: 'denied' });
  }
});

test('a subscription that was paid for one record is found again, but not for a dearer plan, nor once it goes back', async () => {
  const { business, other, documents, member, pay, recordFor, store, charges } = await studio();
  await using _ = business;
  const [anna, ben] = [await member(), await member()];
  // Paid for the record "of-anna", on the cheap plan of the gym.
  const unheard = (await pay(anna, other, 'of-anna')).body.id;
  await documents.write([{ type: 'delete', path: `cardSubscriptions/${unheard}` }]);
  // Its entry is deleted, yet the same plan for the same record leads to the same subscription
  // instead of a second charge.
  assert.equal((await pay(anna, other, 'of-anna')).body.id, unheard);
  // Same record, but Gold at 1950 instead of the gym at 100. The cheap payment must not stand for
  // the dear plan, so a new subscription is made.
  const gold = (await pay(anna, undefined, 'of-anna')).body.id;
  assert.notEqual(gold, unheard);
  await store(anna, recordFor(anna, gold));
  assert.deepEqual(
    (await charges(anna)).map(({ amount }) => amount),
    [1950, 100],
  );

  const late = (await pay(ben, undefined, 'of-ben')).body.id;
  // Marks the payment as on its way back. From then on it can neither be found by paying again nor
  // be stored.
  await documents.write([{ type: 'merge', path: `cardSubscriptions/${late}`, data: { givenBack: true } }]);
  assert.equal((await pay(ben, undefined, 'of-ben')).status, 409);
  await assert.rejects(store(ben, recordFor(ben, late)), /given back/);
});

test('who subscribes to two plans in two tabs at once pays for one', async () => {
  const { business, gold, silver, documents, member, pay, recordFor, store, atProvider, charges } = await studio();
  await using _ = business;
  const anna = await member();
  // Both requests run at the same time and both are charged, so the decision has to fall when the
  // records are stored.
  const [first, second] = (await Promise.all([pay(anna, gold), pay(anna, silver)])).map(({ body }) => body.id);
  await store(anna, recordFor(anna, first));
  // Silver belongs to the same membership, and the first record has taken that place.
  await assert.rejects(store(anna, recordFor(anna, second, { id: 'second', planId: silver })), /already subscribed/);
  assert.equal(documents.read('subscriptions/second'), null);
  // An hour and a minute later, the due jobs end what has been paid for and has no record.
  business.clock.move({ minutes: 61 });
  await runDueJobs(business);
  assert.deepEqual([await atProvider({ subscriptionId: first }), await atProvider({ subscriptionId: second })], ['active', 'canceled']);
  // `sort` compares the pairs as text, so 1950 comes before 900.
  assert.deepEqual((await charges(anna)).map(({ amount, refunded }) => [amount, refunded]).sort(), [
    [1950, false],
    [900, true],
  ]);
});

test('who chooses another plan after a reload in the midst of subscribing has the first payment back at once', async () => {
  const { business, gold, silver, sam, member, pay, recordFor, store, atProvider, charges } = await studio();
  await using _ = business;
  const [anna, ben] = [await member(), await member()];
  const first = (await pay(anna, gold, 'before')).body.id;
  // Another `recordId` and another plan, as after a reload: the app has forgotten the first
  // attempt.
  const second = (await pay(anna, silver, 'after')).body.id;
  await store(anna, recordFor(anna, second, { planId: silver }));
  // The clock isn't moved here. Storing the second one is enough to have the first ended and
  // refunded, without the hour of waiting.
  await runDueJobs(business);
  assert.deepEqual([await atProvider({ subscriptionId: first }), await atProvider({ subscriptionId: second })], ['canceled', 'active']);
  assert.deepEqual((await charges(anna)).map(({ amount, refunded }) => [amount, refunded]).sort(), [
    [1950, true],
    [900, false],
  ]);

  const [card] = (await business.call('stripe/methods/list', { uid: ben.uid }, ben)).body.data;
  // Ben is sold Gold at the till, and that sale has no record yet when he subscribes to Silver
  // himself.
  const sale = { uid: ben.uid, paymentMethodId: card.id, planId: gold, recordId: 'till' };
  const sold = (await business.call('stripe/subscribe', sale, await business.signIn(sam))).body.id;
  // His own record must not end what staff are still selling, unlike an earlier attempt of his
  // own.
  await store(ben, recordFor(ben, (await pay(ben, silver, 'own')).body.id, { planId: silver }));
  await runDueJobs(business);
  assert.equal(await atProvider({ subscriptionId: sold }), 'active', 'staff may still sell it all the same');
});

test('a segment stays while another subscription gives it', async () => {
  const { business, documents, member, subscribe, groups, copies } = await studio();
  await using _ = business;
  const anna = await member();
  const record = await subscribe(anna);
  // The gym gives "payers" as well, so the segment has two sources from now on.
  await documents.write([
    { type: 'merge', path: `${subscribablesPath}/gym`, data: { addToGroup: 'payers' } },
    { type: 'set', path: 'subscriptions/gym', data: { uid: anna.uid, status: 'active', subscribableId: 'gym' } },
  ]);
  const [first] = copies(record);
  await documents.write([{ type: 'merge', path: `subscriptions/${first!['id']}`, data: { status: 'cancelled' } }]);
  // "gold" goes with its membership, while "payers" stays because of the gym.
  assert.deepEqual(groups(anna), ['gym', 'payers']);
  // Deleting the record counts like cancelling it: the gym was the last source of "payers".
  await documents.write([{ type: 'delete', path: 'subscriptions/gym' }]);
  assert.deepEqual(groups(anna), []);
});

test('an app that is closed in the middle of subscribing leaves no charge, and a refused card nothing at all', async () => {
  const { business, documents, member, pay, recordFor, store, subscribe, payments, atProvider, charges } = await studio();
  await using _ = business;
  // Anna pays without storing, Ben does both, Carl's card runs out in January 2030, and Dora's
  // payment loses its entry below.
  const [anna, ben, carl, dora] = [await member(), await member(), await member({ ...good, month: 1, year: 2030 }), await member()];
  const { id: subscriptionId } = (await pay(anna)).body;
  // as when the process ends before it hears of what it has made
  const unheard = { subscriptionId: (await pay(dora)).body.id };
  await documents.write([{ type: 'delete', path: `cardSubscriptions/${unheard.subscriptionId}` }]);
  const stored = await subscribe(ben);
  // Past the hour that a payment may wait for its record.
  business.clock.move({ minutes: 61 });
  await runDueJobs(business);
  assert.deepEqual([await atProvider({ subscriptionId }), (await charges(anna))[0]!['refunded']], ['canceled', true]);
  // Dora's subscription is found and refunded even without its entry in `cardSubscriptions`.
  assert.deepEqual([await atProvider(unheard), (await charges(dora))[0]!['refunded']], ['canceled', true]);
  assert.deepEqual([await atProvider(stored), (await charges(ben))[0]!['refunded']], ['active', false]);
  // Only Ben's payment is on the books. Those that went back have left none.
  assert.deepEqual(
    payments().map(({ uid }) => uid),
    [ben.uid],
  );
  // The refunded subscription can't be stored belatedly, or Anna would have a membership that
  // nobody pays.
  await assert.rejects(store(anna, recordFor(anna, subscriptionId)), /given back/);
  assert.notEqual((await pay(anna)).body.id, subscriptionId, 'another try is a new one');

  // Now Carl's card is out of date, and his first attempt to pay is refused.
  business.clock.move({ days: 30 });
  const { status: answer, body } = await pay(carl);
  assert.deepEqual([answer, body.raw.code], [402, 'expired_card']);
  assert.deepEqual(await charges(carl), []);
  // The refused attempt leaves no entry behind that a later job would have to clear up.
  assert.equal(
    documents.query({ collection: 'cardSubscriptions', where: [{ field: 'uid', op: '==', value: carl.uid }], order: [] }).length,
    0,
  );
});

test('nobody pays on whose account or record is gone', async () => {
  const { business, documents, member, subscribe, atProvider } = await studio();
  await using _ = business;
  const [anna, ben] = [await member(), await member()];
  const [record, bens] = [await subscribe(anna), await subscribe(ben)];
  // The record itself is removed, without a call to unsubscribe. The provider has to hear of it
  // nonetheless.
  await documents.write([{ type: 'delete', path: `subscriptions/${bens['id']}` }]);
  await documents.settled();
  assert.equal(await atProvider(bens), 'canceled');
  // Paying after that makes a new subscription; the one that was ended isn't handed out again.
  assert.equal(await atProvider(await subscribe(ben)), 'active', 'who subscribes again doesn’t get the one that has ended');
  assert.equal((await business.call(`${functions}/user/delete`, { uid: anna.uid, password: anna.password }, anna)).status, 200);
  assert.equal(await atProvider(record), 'canceled');
  // With the account gone, the record remains as cancelled and says why, whereas all that lay
  // below the user is deleted.
  assert.partialDeepStrictEqual(documents.read(`subscriptions/${record['id']}`), {
    status: 'cancelled',
    reasonWhyCancelled: 'The account was deleted',
  });
  assert.deepEqual(documents.below(`users/${anna.uid}`), []);
});

test('test mode has both webhooks, and nobody knows their secrets', async () => {
  await using business = await testBusiness();
  const hooks = business.documents.query({ collection: stripeHooksPath, where: [], order: [] });
  assert.deepEqual(hooks.map(({ url }) => url.split('/').at(-1)).sort(), ['payment_failed', 'payment_succeeded']);
  // Two hooks and two different values: they don't share one secret.
  assert.equal(new Set(hooks.map(({ secret }) => secret)).size, 2);
});
