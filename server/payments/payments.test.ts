import assert from 'node:assert/strict';
import { test } from 'node:test';
import { testBusiness } from '../../tests/business.ts';
import type { Person } from '../../tests/business.ts';

type TestBusiness = Awaited<ReturnType<typeof testBusiness>>;

const card = { number: '4242424242424242', month: 12, year: 2031, code: '123' };
const refused = { ...card, number: '4000000000000002' };
const asks = { ...card, number: '4000002760003184' };
const publishable = 'config/stripe/publishable/publishable';

async function pay(business: TestBusiness, person: Person, confirmation: object, amount = 2450) {
  const { body } = await business.call('stripe/intents/create', { uid: person.uid, amount }, person);
  const { client_secret: clientSecret, id } = body.paymentIntent ?? body.setupIntent;
  const answer = await business.call('localCards/confirm', { clientSecret, ...confirmation });
  return { id, clientSecret, ...answer };
}

const cardsOf = async (business: TestBusiness, person: Person) =>
  (await business.call('stripe/methods/list', { uid: person.uid }, person)).body.data;

test('a payment is made, refused or asked about, as the card has it', async () => {
  await using business = await testBusiness();
  const anna = await business.member();

  const paid = await pay(business, anna, { card });
  assert.deepEqual([paid.status, paid.body.status], [200, 'succeeded']);
  assert.match(paid.id, /^pi_local_test_/);
  assert.deepEqual(await cardsOf(business, anna), [], 'a card is kept only when its holder wants that');
  const again = await business.call('localCards/confirm', { clientSecret: paid.clientSecret, card: refused });
  assert.equal(again.body.status, 'succeeded', 'what is paid stays paid, and is not paid twice');

  const no = await pay(business, anna, { card: refused });
  assert.equal(no.status, 402);
  assert.deepEqual(no.body.raw, { code: 'card_declined', decline_code: 'generic_decline', message: 'Your card was declined.' });
  const other = await business.call('localCards/confirm', { clientSecret: no.clientSecret, card });
  assert.equal(other.body.status, 'succeeded', 'another card may be tried');

  for (const approved of [true, false]) {
    const asked = await pay(business, anna, { card: asks });
    assert.equal(asked.body.status, 'requires_action');
    const answer = await business.call('localCards/confirm', { clientSecret: asked.clientSecret, approved });
    assert.equal(answer.status, approved ? 200 : 402);
  }

  const early = await pay(business, anna, { approved: true });
  assert.equal(early.status, 402, "nobody's approval pays without a card");
  const real = await pay(business, anna, { card: { ...card, number: '4111111111111111' } });
  assert.equal(real.status, 402, 'only test cards are taken');
  assert.equal((await pay(business, anna, { card: null })).status, 404);
});

test('a saved card is listed without its number and pays again', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  const customer = async () => (await fetch(`${business.url}/functions/stripeExpressApp/customer/`, as(anna))).json();
  assert.deepEqual(await customer(), { id: null, default_source: null, sources: { object: 'list', data: [] } });

  await pay(business, anna, { card: { ...card, number: '378282246310005', code: '1234' } }, 0);
  await pay(business, anna, { card, save: true });
  const [newest, first] = await cardsOf(business, anna);
  assert.deepEqual(newest.card, { brand: 'visa', last4: '4242', exp_month: 12, exp_year: 2031 });
  assert.deepEqual([first.brand, first.card.brand, first.card.last4], ['American Express', 'amex', '0005']);

  const known = await customer();
  assert.equal(known.id, business.documents.read(`users/${anna.uid}`)?.['stripeCustomerId']);
  assert.equal(known.default_source, known.sources.data[0].id);
  assert.equal(known.sources.data.length, 2);

  assert.equal((await pay(business, anna, { savedCard: first.id })).body.status, 'succeeded');
  const ben = await business.member();
  assert.equal((await pay(business, ben, { savedCard: first.id })).status, 404, "somebody else's card");

  const kept = JSON.stringify(business.db.prepare('SELECT * FROM local_cards').all());
  assert.doesNotMatch(kept, /4242424242424242|378282246310005/);
});

test('what a request says is checked', async () => {
  await using business = await testBusiness();
  const [anna, ben, staff] = [await business.member(), await business.member(), await business.member('staff')];
  const create = (body: object, person?: Person) => business.call('stripe/intents/create', body, person);

  for (const amount of [undefined, null, -1, 12.5, '100', 1e9, [100]]) {
    assert.equal((await create({ uid: anna.uid, amount }, anna)).status, 400, `amount ${amount}`);
  }
  const cases: [string, object, Person | undefined, number][] = [
    ['nobody', { uid: anna.uid, amount: 100 }, undefined, 401],
    ['somebody else', { uid: anna.uid, amount: 100 }, ben, 403],
    ['staff for a member', { uid: anna.uid, amount: 100 }, staff, 200],
    ['no person', { amount: 100 }, anna, 404],
    ['another document', { uid: `${anna.uid}/groups/staff`, amount: 100 }, staff, 404],
  ];
  for (const [name, body, person, status] of cases) assert.equal((await create(body, person)).status, status, name);
  assert.equal((await business.call('localCards/intent', { clientSecret: 'pi_local_test_x_secret_y' })).status, 404);

  const both = await Promise.all([create({ uid: ben.uid, amount: 100 }, ben), business.call('stripeExpressApp/createCustomer', {}, ben)]);
  assert.equal(both[0].body.customerId, both[1].body.id, 'one customer a person, also when it is asked for twice at once');

  // a record that names somebody else's customer opens nobody's cards
  await pay(business, anna, { card }, 0);
  const stripeCustomerId = business.documents.read(`users/${anna.uid}`)?.['stripeCustomerId'];
  await business.documents.write([{ type: 'merge', path: `users/${ben.uid}`, data: { stripeCustomerId } }]);
  assert.deepEqual(await cardsOf(business, ben), []);
});

test('a business in public takes no pretend payments, unless a setting asks for them', async () => {
  const keyOf = (business: TestBusiness) => business.documents.read(publishable)?.['publishableKey'];
  const cases: [Parameters<typeof testBusiness>[0], boolean][] = [
    [{}, true],
    [{ publicUrl: 'https://studio.example' }, false],
    [{ publicUrl: 'https://studio.example', localCards: true }, true],
  ];
  for (const [settings, rehearses] of cases) {
    await using business = await testBusiness(settings);
    const anna = await business.member();
    assert.equal(!!keyOf(business)?.startsWith('local_test_'), rehearses);
    assert.equal(
      (await business.post('/functions/stripe/intents/create', { uid: anna.uid, amount: 100 }, anna)).status,
      rehearses ? 200 : 503,
    );
    assert.equal((await business.post('/functions/localCards/intent', {})).status, 404);
  }

  // the first real key ends the rehearsal, also for payments that are still open
  await using business = await testBusiness();
  const anna = await business.member();
  const { body } = await business.call('stripe/intents/create', { uid: anna.uid, amount: 100 }, anna);
  await business.documents.write([{ type: 'set', path: publishable, data: { publishableKey: 'pk_test_1' } }]);
  const late = await business.call('localCards/confirm', { clientSecret: body.paymentIntent.client_secret, card });
  assert.equal(late.status, 404);
});

const as = ({ token }: Person) => ({ headers: { authorization: `Bearer ${token}` } });
