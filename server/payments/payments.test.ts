/*
 * Exercises the card payment functions from outside: each test starts its own business with
 * testBusiness, signs people in, calls the functions as the app would and compares statuses and
 * bodies. Payments go through pay, which opens an intent as a person and confirms it with the
 * client secret, and cardsOf reads back which cards were saved. Where a period or a limit has to
 * run out, the test moves business.clock instead of waiting. Payments run in test mode, except in
 * the last test, which also checks when that mode is off.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { test } from 'node:test';
import type { Data } from '#domain/documents';
import { put, testBusiness } from '../../tests/business.ts';
import type { Person } from '../../tests/business.ts';

/**
 * Taken from what testBusiness resolves to, so the helpers below follow a change there by
 * themselves.
 */
type TestBusiness = Awaited<ReturnType<typeof testBusiness>>;

/**
 * The card that test mode accepts. The two below differ from it only in the number, so the number
 * alone decides how a payment ends.
 */
const card = { number: '4242424242424242', month: 12, year: 2031, code: '123' };
/**
 * Leads to a decline: 402 with card_declined.
 */
const refused = { ...card, number: '4000000000000002' };
/**
 * Neither paid nor refused at first: the payment stops at requires_action until a second
 * confirmation says approved true or false.
 */
const asks = { ...card, number: '4000002760003184' };
/**
 * The document whose publishableKey decides between test mode and real payments. The last test
 * reads it, then replaces the key to end test mode.
 */
const publishable = 'config/stripe/publishable/publishable';

/**
 * Does what the app does in two steps: opens the intent as the person, then confirms it. The
 * result keeps id and clientSecret, so a test can confirm the same intent again.
 */
async function pay(business: TestBusiness, person: Person, confirmation: object, amount = 2450) {
  const { body } = await business.call('stripe/intents/create', { uid: person.uid, amount }, person);
  // An amount above 0 is answered with a paymentIntent, an amount of 0 with a setupIntent, which
  // saves a card without charging it.
  const { client_secret: clientSecret, id } = body.paymentIntent ?? body.setupIntent;
  // No person is passed here, because the client secret is what allows the confirmation. The
  // fields of confirmation, such as card, savedCard, save or approved, go into the body as they
  // are.
  const answer = await business.call('localCards/confirm', { clientSecret, ...confirmation });
  // The spread adds status and body of the confirmation, so a refusal comes back as a value to
  // compare, such as 402.
  return { id, clientSecret, ...answer };
}

/**
 * Asks as the person whose cards they are. The newest card comes first, and the tests below rely
 * on that when they take the first entry.
 */
const cardsOf = async (business: TestBusiness, person: Person) =>
  (await business.call('stripe/methods/list', { uid: person.uid }, person)).body.data;

test('a payment is made, refused or asked about, as the card has it', async () => {
  await using business = await testBusiness();
  const anna = await business.member();

  const paid = await pay(business, anna, { card });
  assert.deepEqual([paid.status, paid.body.status], [200, 'succeeded']);
  assert.match(paid.id, /^pi_local_test_/);
  assert.deepEqual(await cardsOf(business, anna), [], 'a card is kept only when its holder wants that');
  // Uses the refused card on purpose: if the confirmation were tried afresh, it would end in a
  // decline and not in succeeded.
  const again = await business.call('localCards/confirm', { clientSecret: paid.clientSecret, card: refused });
  assert.equal(again.body.status, 'succeeded', 'what is paid stays paid, and is not paid twice');

  const no = await pay(business, anna, { card: refused });
  assert.equal(no.status, 402);
  assert.deepEqual(no.body.raw, { code: 'card_declined', decline_code: 'generic_decline', message: 'Your card was declined.' });
  // The same client secret as in the refused attempt, so a decline has to leave the intent open.
  const other = await business.call('localCards/confirm', { clientSecret: no.clientSecret, card });
  assert.equal(other.body.status, 'succeeded', 'another card may be tried');

  // Yes and no each get a fresh payment, because one that is approved stays paid and could not be
  // refused afterwards.
  for (const approved of [true, false]) {
    const asked = await pay(business, anna, { card: asks });
    assert.equal(asked.body.status, 'requires_action');
    const answer = await business.call('localCards/confirm', { clientSecret: asked.clientSecret, approved });
    assert.equal(answer.status, approved ? 200 : 402);
  }

  // Approval is the second step of a payment that asked for it. Sent as the first step, with no
  // card given before, it must not count.
  const early = await pay(business, anna, { approved: true });
  assert.equal(early.status, 402, "nobody's approval pays without a card");
  const real = await pay(business, anna, { card: { ...card, number: '4111111111111111' } });
  assert.equal(real.status, 402, 'only test cards are taken');
  // A card that is null gives 404, unlike the 402 above for a confirmation without any card field.
  assert.equal((await pay(business, anna, { card: null })).status, 404);
});

test('a pretend payment outlives a kill from the moment when the payer hears of it, as a real one does', async (t) => {
  const dataDir = mkdtempSync(join(tmpdir(), 'paying-'));
  // Runs after the test function has returned. By then the using declarations have ended in
  // reverse order, the timer first, then the reading connection, then the business, so nothing has
  // the folder's files open when it is removed.
  t.after(() => rmSync(dataDir, { recursive: true }));
  await using business = await testBusiness({ dataDir });
  const anna = await business.member();
  // A second connection sees only what has been committed, so it shows what a new process would
  // find if this one were killed now.
  using disk = new DatabaseSync(join(dataDir, 'business.db'), { readOnly: true });
  const charges = disk.prepare("SELECT count(*) AS number FROM local_cards WHERE kind = 'charge'");
  // as long as there is more to store, it reaches the disk together
  using _others = setInterval(() => void business.documents.write([put('busy/busy', { at: new Date() })]), 0);
  // The count is read straight after the answer, with no wait between: after the third payment the
  // file must already hold 3 charges. A charge written a moment after its answer would be missing
  // here.
  for (let number = 1; number <= 10; number++) {
    assert.equal((await pay(business, anna, { card })).status, 200);
    assert.equal(charges.get()!['number'], number);
  }
});

test('a saved card is listed without its number and pays again', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  // Fetched directly because this route is a GET. Without a method, fetch sends one.
  const customer = async () => (await fetch(`${business.url}/functions/stripeExpressApp/customer/`, as(anna))).json();
  // Looking does not make a customer: the id stays null until the first intent is created.
  assert.deepEqual(await customer(), { id: null, default_source: null, sources: { object: 'list', data: [] } });

  // The amount of 0 makes this a setup, which keeps the card although save is not given.
  await pay(business, anna, { card: { ...card, number: '378282246310005', code: '1234' } }, 0);
  // A real payment keeps its card only because of save: true.
  await pay(business, anna, { card, save: true });
  const [newest, first] = await cardsOf(business, anna);
  assert.deepEqual(newest.card, { brand: 'visa', last4: '4242', exp_month: 12, exp_year: 2031 });
  // The outer brand is the name to show, while card.brand keeps the provider's short code.
  assert.deepEqual([first.brand, first.card.brand, first.card.last4], ['American Express', 'amex', '0005']);

  const known = await customer();
  // The customer's id was written into the person's record when the first intent was created.
  assert.equal(known.id, business.documents.read(`users/${anna.uid}`)?.['stripeCustomerId']);
  // The app takes the first source for the default, so the default card has to be sorted to the
  // front.
  assert.equal(known.default_source, known.sources.data[0].id);
  assert.equal(known.sources.data.length, 2);

  assert.equal((await pay(business, anna, { savedCard: first.id })).body.status, 'succeeded');
  const ben = await business.member();
  assert.equal((await pay(business, ben, { savedCard: first.id })).status, 404, "somebody else's card");

  // Looks at the stored rows themselves, all columns of them, since a listing without the number
  // would not prove that the number was not kept.
  const kept = JSON.stringify(business.db.prepare('SELECT * FROM local_cards').all());
  assert.doesNotMatch(kept, /4242424242424242|378282246310005/);
});

test('who runs the business charges a saved card, sees what was charged, and gives it back', async () => {
  await using business = await testBusiness();
  const [anna, staff] = [await business.member(), await business.member('manager')];
  const api = (path: string, body: object, person = staff) => business.call(`stripeExpressApp/${path}`, body, person);
  // Saves the card that staff charge below. The payment after it is never approved, so it must
  // neither charge anything nor add its card.
  await pay(business, anna, { card }, 0);
  await pay(business, anna, { card: asks, approved: undefined, save: true });
  const [saved] = await cardsOf(business, anna);
  // The defaults describe the ordinary case, staff charging the saved card. Each refusal below
  // changes one argument: the person, the amount or the payment method.
  const charge = (amount: unknown, person = staff, paymentMethodId = saved.id) =>
    business.call('stripe/intents/payment/pos', { uid: anna.uid, amount, paymentMethodId }, person);

  assert.equal((await charge(1000, anna)).status, 403);
  assert.deepEqual([(await charge(0)).status, (await charge(1000, staff, 'pm_x')).status], [400, 404]);
  const first = (await charge(1999)).body;
  assert.equal(first.status, 'succeeded');
  // Eleven more charges, 100 to 1100, make 12 with the first one of 1999, which is enough to fill
  // a page of ten and leave two.
  for (let i = 1; i <= 11; i++) await charge(i * 100);

  const page = (await api('charges/getAll', {})).body;
  // Newest first: the page runs from 1100 down to 200.
  assert.deepEqual([page.data.length, page.data[0].amount, page.has_more], [10, 1100, true]);
  // Going on after the last id of the page gives the two oldest, 100 and then 1999, and has_more
  // turns false.
  const rest = (await api('charges/getAll', { startingAfter: page.data[9].id })).body;
  assert.deepEqual([rest.data.map((one: Data) => one['amount']), rest.has_more], [[100, 1999], false]); // prettier-ignore
  const now = business.clock.now().getTime() / 1000;
  // The bounds are in seconds, not milliseconds. The range begins one second from now, so the
  // charges just made lie before it.
  assert.equal((await api('charges/getAllBetween', { gte: now + 1, lte: now + 9 })).body.data.length, 0);
  // All 12 in one answer, not cut at ten like getAll. The setup and the unapproved payment do not
  // appear.
  assert.equal((await api('charges/getUser/staff', { uid: anna.uid })).body.data.length, 12, 'all of hers');

  // Both of these paths must refuse with 410 and leave the money alone. Had either given back its
  // 1 cent, the refunds below would not come to exactly 1999.
  for (const [path, body] of [
    ['stripe/refund', { paymentIntentId: first.id, amount: 1 }],
    ['stripeExpressApp/charges/refund', { chargeId: rest.data[1].id, refundAmount: 1 }],
  ] as const) {
    const { status, body: answer } = await business.call(path, body, staff);
    assert.equal(status, 410);
    assert.match(answer.raw.message, /Nothing has been refunded. Please close the app and open it again/);
  }
  // The sale links to the first charge by its paymentIntentId. Its price is in dollars, 19.99,
  // while the charge is in cents, 1999.
  const sale = { uid: anna.uid, price: 19.99, paid: true, paymentType: 'stripe', paymentIntentId: first.id };
  await business.documents.write([put('orders/mat', sale)]);
  // Two units meet here: amount is in cents, refunded is what was already given back in dollars.
  const refund = (amount: number, refunded: number) => api('sales/refund', { kind: 'orders', id: 'mat', uid: anna.uid, amount, refunded });
  // First 999 of 1999 go back. Then 1001 would make 2000, one cent too many, and is refused; 1000
  // makes exactly 1999 and passes.
  assert.deepEqual([(await refund(999, 0)).status, (await refund(1001, 9.99)).status, (await refund(1000, 9.99)).status], [200, 400, 200]);
  // Starting after the charge of 100 leaves only the oldest, the one of 1999 that was refunded in
  // two parts.
  const [last] = (await api('charges/getAll', { startingAfter: rest.data[0].id })).body.data;
  assert.deepEqual([last.amount_refunded, last.refunded], [1999, true]);
});

test('a subscription is paid for each period, until a card is refused or somebody ends it', async () => {
  await using business = await testBusiness();
  const [anna, ben, staff] = [await business.member(), await business.member(), await business.member('staff')];
  const api = (path: string, body: object, person = staff) => business.call(`stripeExpressApp/${path}`, body, person);
  const { id: productid } = (await api('product/add', { name: 'gold' })).body;
  const plan = async (amount: number, interval = 'month') =>
    (await api('product/addplan', { productid, currency: 'aud', interval, amount, nickname: `Gold ${interval}` })).body.id;
  const [gold, secret, other] = [await plan(2000), await plan(1), await plan(3000)];
  assert.equal((await api('product/addplan', { productid, interval: 'fortnight', amount: 1 })).status, 400);
  // One plan of each kind: gold is plain, secret is archived, and other may be chosen by members
  // who change their plan.
  const plans = [{ stripePlanId: gold }, { stripePlanId: secret, archived: true }, { stripePlanId: other, allowUserChange: true }];
  await business.documents.write([{ type: 'set', path: 'subscribables/subscribables/subscribables/gold', data: { plans } }]);

  // The card expires in March 2030. The test begins on 7 January 2030, so the card pays in
  // February and March and fails in April.
  await pay(business, anna, { card: { ...card, month: 3, year: 2030 } }, 0);
  const [{ id: paymentMethodId }] = await cardsOf(business, anna);
  const subscribe = (planId: string, person = anna) =>
    business.call('stripe/subscribe', { uid: anna.uid, paymentMethodId, planId }, person);
  // The archived plan is closed to a member, and ben may not subscribe for anna, whose uid the
  // request carries.
  assert.deepEqual([(await subscribe(secret)).status, (await subscribe(gold, ben)).status], [403, 403]);
  const { id: subscriptionId, customer: customerId, status } = (await subscribe(gold)).body;
  assert.equal(status, 'active');
  const record = { uid: anna.uid, subscriptionId, customerId, planId: gold, status, subscribableId: 'gold' };
  await business.documents.write([{ type: 'set', path: 'subscriptions/annas', data: record }]);

  // Signs in again for each call, as the clock jumps by weeks between them. The newest charge
  // comes first.
  const charges = async () => {
    const { data } = (await api('charges/getUser/staff', { uid: anna.uid }, await business.signIn(staff))).body;
    return data as Data[];
  };
  // Moving the clock only makes a payment due; the charge follows in the background. So this looks
  // every 10 ms until there are at least count charges.
  const until = async (count: number) => {
    while ((await charges()).length < count) await new Promise((done) => setTimeout(done, 10));
    return charges();
  };
  const read = async (person: Person) => api('subscription/retrieve', { subscriptionId }, await business.signIn(person));
  const change = async (newPlanId: string) =>
    api('subscribe/edit', { subscriptionId, newPlanId, oldPlanId: gold }, await business.signIn(anna));

  assert.equal((await charges()).length, 1, 'the first period is paid at once');
  // The change comes in the first period, straight after it was paid, so the price difference for
  // the whole month is still owed.
  assert.deepEqual([(await change(secret)).status, (await change(other)).status], [403, 200]);
  business.clock.move({ days: 31 });
  const [second] = await until(2);
  // The new plan's 3000 for the second month, plus 3000 - 2000 = 1000 for the first month, makes
  // 4000.
  assert.deepEqual([second!['amount'], second!['status']], [4000, 'succeeded'], 'with what the better plan cost in the first month');
  const invoice = async (person: Person) => api('invoice', { invoiceId: second!['invoice'] }, await business.signIn(person));
  const { date, amount_paid, lines } = (await invoice(anna)).body;
  const [paid] = lines.data;
  assert.deepEqual([date, amount_paid, paid.description], [Date.parse('2030-02-07T09:00:00Z') / 1000, 4000, 'Gold month']);
  // The period runs from 7 February to 7 March, which is 28 days in 2030. Hence the clock moves by
  // 28 next, and by 31 for March.
  assert.equal(paid.period.end, Date.parse('2030-03-07T09:00:00Z') / 1000);
  assert.deepEqual([(await invoice(ben)).status, (await read(ben)).status], [403, 403]);

  business.clock.move({ days: 28 });
  await until(3);
  business.clock.move({ days: 31 });
  // On 7 April the card is past its expiry. The failed attempt is listed as a charge too, so
  // waiting for a count of 4 works here as well.
  const [refused] = await until(4);
  assert.deepEqual([refused!['status'], refused!['failure_code']], ['failed', 'expired_card']);
  assert.equal((await read(anna)).body.status, 'past_due');

  // This route wants PUT, hence the plain fetch. The plan named is other, the one anna changed to.
  const end = async (person: Person) =>
    fetch(`${business.url}/functions/stripeExpressApp/unsubscribe`, {
      method: 'PUT',
      headers: { ...as(await business.signIn(person)).headers, 'content-type': 'application/json' },
      body: JSON.stringify({ planId: other, customerId }),
    });
  // Ben is told that there is nothing to end, not that it belongs to somebody else. Ending twice
  // succeeds twice, so a repeated request does no harm.
  assert.deepEqual([(await end(ben)).status, (await end(anna)).status, (await end(anna)).status], [404, 200, 200]);
  assert.equal((await read(anna)).body.status, 'canceled');
});

test('what a request says is checked', async () => {
  await using business = await testBusiness();
  const [anna, ben, staff] = [await business.member(), await business.member(), await business.member('staff')];
  const create = (body: object, person?: Person) => business.call('stripe/intents/create', body, person);

  // '100' and [100] would both turn into the number 100 if converted, so the type has to be
  // checked as well as the range. 0 is missing here because it is valid and means a setup.
  for (const amount of [undefined, null, -1, 12.5, '100', 1e9, [100]]) {
    assert.equal((await create({ uid: anna.uid, amount }, anna)).status, 400, `amount ${amount}`);
  }
  // The last case is asked as staff, who may act for a member as the third case shows. So its 404
  // comes from the slash in the uid, which would otherwise lead to a document below the person's.
  const cases: [string, object, Person | undefined, number][] = [
    ['nobody', { uid: anna.uid, amount: 100 }, undefined, 401],
    ['somebody else', { uid: anna.uid, amount: 100 }, ben, 403],
    ['staff for a member', { uid: anna.uid, amount: 100 }, staff, 200],
    ['no person', { amount: 100 }, anna, 404],
    ['another document', { uid: `${anna.uid}/groups/staff`, amount: 100 }, staff, 404],
  ];
  for (const [name, body, person, status] of cases) assert.equal((await create(body, person)).status, status, name);
  assert.equal((await business.call('localCards/intent', { clientSecret: 'pi_local_test_x_secret_y' })).status, 404);

  // Two different functions that both need ben's customer, started before he has one.
  const both = await Promise.all([create({ uid: ben.uid, amount: 100 }, ben), business.call('stripeExpressApp/createCustomer', {}, ben)]);
  assert.equal(both[0].body.customerId, both[1].body.id, 'one customer a person, also when it is asked for twice at once');

  // a record that names somebody else's customer opens nobody's cards
  await pay(business, anna, { card }, 0);
  const stripeCustomerId = business.documents.read(`users/${anna.uid}`)?.['stripeCustomerId'];
  // Ben's record now carries anna's customer id. The provider is asked for that id together with
  // ben's uid, and the answer must be no customer, thus no cards.
  await business.documents.write([{ type: 'merge', path: `users/${ben.uid}`, data: { stripeCustomerId } }]);
  assert.deepEqual(await cardsOf(business, ben), []);
});

test('a member begins to pay sixty times an hour at most, as a script would try stolen cards', async () => {
  await using business = await testBusiness();
  const [anna, ben, sam] = [await business.member(), await business.member(), await business.member('staff')];
  const begin = async (person: Person) => (await business.call('stripe/intents/create', { uid: person.uid, amount: 100 }, person)).status;
  // All 70 start at once, so the limit must hold for simultaneous calls too: 60 pass and 10 get
  // 429.
  const statuses = await Promise.all(Array.from({ length: 70 }, () => begin(anna)));
  assert.equal(statuses.filter((status) => status === 200).length, 60);
  assert.equal(statuses.filter((status) => status === 429).length, 10);
  // The count is kept for each member, so anna's does not stop ben.
  assert.equal(await begin(ben), 200);
  // Staff are not counted, since they take payments for many people.
  for (const status of await Promise.all(Array.from({ length: 70 }, () => begin(sam)))) assert.equal(status, 200);
  // One minute more than the window of sixty, after which the earlier beginnings no longer count.
  business.clock.move({ minutes: 61 });
  assert.equal(await begin(await business.signIn(anna)), 200);
});

test('a business in public takes no pretend payments, unless a setting asks for them', async () => {
  const keyOf = (business: TestBusiness) => business.documents.read(publishable)?.['publishableKey'];
  // Each case pairs settings with whether test mode is expected. A public address turns it off,
  // and localCards turns it on again.
  const cases: [Parameters<typeof testBusiness>[0], boolean][] = [
    [{}, true],
    [{ publicUrl: 'https://studio.example' }, false],
    [{ publicUrl: 'https://studio.example', localCards: true }, true],
  ];
  for (const [settings, testMode] of cases) {
    await using business = await testBusiness(settings);
    const anna = await business.member();
    assert.equal(!!keyOf(business)?.startsWith('local_test_'), testMode);
    // Without test mode there is no secret key either, so no provider can answer and the status is
    // 503.
    assert.equal(
      (await business.post('/functions/stripe/intents/create', { uid: anna.uid, amount: 100 }, anna)).status,
      testMode ? 200 : 503,
    );
    // 404 in each case, for different reasons: in test mode the missing client secret matches no
    // intent, otherwise the localCards functions were never added.
    assert.equal((await business.post('/functions/localCards/intent', {})).status, 404);
  }

  // the first real key ends the test mode, also for payments that are still open
  await using business = await testBusiness();
  const anna = await business.member();
  const { body } = await business.call('stripe/intents/create', { uid: anna.uid, amount: 100 }, anna);
  // The payment was opened in test mode, but the mode is looked up again on each call. With this
  // key published, the payment sheet's functions answer 404.
  await business.documents.write([{ type: 'set', path: publishable, data: { publishableKey: 'pk_test_1' } }]);
  const late = await business.call('localCards/confirm', { clientSecret: body.paymentIntent.client_secret, card });
  assert.equal(late.status, 404);
});

/**
 * Request options that carry the person's token, for the routes that are fetched directly.
 */
const as = ({ token }: Person) => ({ headers: { authorization: `Bearer ${token}` } });
