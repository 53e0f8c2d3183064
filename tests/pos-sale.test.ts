/*
 * Plays whole sales at the till in a browser against a test business, then compares the screen
 * with what was charged and stored. open() prepares the same shop for each journey: a mug for
 * 10.37, a class for 20, a card fee of 2.9 percent plus 0.30, and Anna with a saved card. Helpers
 * then bring staff to the point of paying or open the same sale in another tab. Many journeys
 * break something between the charge and the storing, by a page route, a document guard or a card
 * service that is off, and submit again. What they hold on to is that a sale is charged once and
 * stored once, so charges and records are mostly checked together.
 */
import assert from 'node:assert/strict';
import { newBookable } from '#domain/bookables';
import { checkoutSettingsPath } from '#domain/checkout';
import type { Data } from '#domain/documents';
import { newField, newForm } from '#domain/forms/form';
import { stripePublishablePath, stripeSecretPath } from '#domain/integrations';
import { newProduct } from '#domain/products';
import { balancesPath, newRewardProgram, newRule, programsPath } from '#domain/rewards';
import { newShippingMethod, shippingMethodsPath } from '#domain/shipping';
import { newSubscribable } from '#domain/subscriptions';
import { refuse } from '../server/documents/guards.ts';
import { journey, type Start } from './browser.ts';
import { put } from './business.ts';
import { cardService } from './card-service.ts';
import { Person } from './person.ts';
import { submitSale } from './till.ts';
import { allDone } from './wait-for-jobs.ts';

const hour = 60 * 60_000;

/** A studio that sells mugs and tonight's class, to a member with a saved card. */
async function open({ business, person }: Start) {
  const { documents } = business;
  const member = await person('member', { at: '#/bookings' });
  const { uid } = business.accounts.find('member1@example.com')!;
  const anna = await business.signIn({ email: 'member1@example.com', password: 'secret' });
  // An amount of 0 asks for a setup intent, which saves a card without charging it. Confirming it
  // with the client secret gives Anna the "visa 4242" that later steps press.
  const { body } = await business.call('stripe/intents/create', { uid, amount: 0 }, anna);
  const card = { number: '4242424242424242', month: 12, year: 2040, code: '123' };
  await business.call('localCards/confirm', { clientSecret: body.setupIntent.client_secret, card });
  // Taken from the business's clock, not the machine's, so the class still lies ahead for the
  // backend if that clock has been moved.
  const startTime = new Date(business.clock.now().getTime() + 6 * hour);
  const tonight = { id: 'tonight', name: 'tonight', price: 20, startTime, endTime: new Date(startTime.getTime() + hour) };
  // The fee comes from here: percentage and surchage turn 10.37 into 10.37 × 1.029 + 0.30 = 10.97
  // when a card pays. The mug's addToGroup is what the journeys check when they look for
  // "drinkers" among the buyer's groups.
  const records: Record<string, Data> = {
    [checkoutSettingsPath]: { instorePaymentMethods: ['cash'], percentage: 2.9, surchage: 0.3, orderStatus: [{ name: 'new' }] },
    'groups/groups/groups/drinkers': { id: 'drinkers', name: 'drinkers', index: 0 },
    'products/mug': { ...newProduct(), title: 'mug', price: 10.37, basePrice: 10.37, addToGroup: ['drinkers'] },
    'bookables/bookables/bookables/yoga': {
      ...newBookable(),
      name: 'yoga',
      type: 'recurring',
      recurringOptions: { bookableItems: [tonight] },
    },
    [`users/${uid}`]: { firstName: 'anna', lastName: 'berg' },
  };
  await documents.write(Object.entries(records).map(([path, data]) => ({ type: 'merge', path, data })));
  const all = (collection: string) => documents.query({ collection, where: [], order: [] });
  const owner = await business.owner();
  // Pairs of amount and refunded amount in cents, newest first. A charge that was paid back stays
  // in the list as [1097, 1097], so a refund can't hide that there was a charge, while refused
  // attempts are left out by their status.
  const charges = async () => {
    const { body } = await business.call('stripeExpressApp/charges/getAll', {}, owner);
    return body.data
      .filter(({ status }: Data) => status === 'succeeded')
      .map(({ amount, amount_refunded }: Data) => [amount, amount_refunded]);
  };
  // records() puts orders and bookings in one list, so a single comparison with [] shows that a
  // failed sale stored neither.
  return { all, charges, member, uid, records: () => [...all('orders'), ...all('bookings')] };
}

async function addMug(staff: Person) {
  await staff.tap('Items');
  await staff.tap('Products');
  await staff.tap('Mug');
  await staff.tap('Add to transaction');
}

/** Another tab of the same browser. It opens with the sale that the first one has. */
async function otherTab(staff: Person, { business }: Start): Promise<Person> {
  // A page in the same browser context shares its storage, which is how the second tab comes to
  // have the sale. A call to start.person would open a separate profile without it.
  const other = new Person(await staff.page.context().newPage());
  await other.page.goto(`${business.url}/#/pos?mode=checkout`);
  await other.see('Visa 4242');
  return other;
}

/** Staff who are about to sell a mug to Anna, by her saved card. */
async function mugByCard(start: Start, uid: string, width = 820): Promise<Person> {
  // From a width of 800 on, openApp gives a desktop screen. Callers that pass 360 get a phone with
  // touch instead.
  const staff = await start.person('staff', { at: `#/pos?mode=user&uid=${uid}`, width });
  // Waits until the customer from the address has been loaded, before anything is added to the
  // sale.
  await staff.see('Anna Berg');
  await addMug(staff);
  await staff.tap('Customer');
  await staff.tap('Charge "visa 4242"');
  await staff.tap('Review');
  return staff;
}

journey('staff sell a mug and a class by saved card, and the member sees them', async (start) => {
  const { all, charges, member, uid } = await open(start);
  const staff = await start.person('staff', { at: `#/pos?mode=user&uid=${uid}`, width: 820 });
  await staff.see('Anna Berg');
  await addMug(staff);
  await staff.tap('Bookings');
  await staff.tap('Yoga');
  await staff.tap('tonight');
  await staff.tap('Add to transaction');
  await staff.tap('Customer');
  await staff.tap('Charge "visa 4242"');
  await staff.tap('Review');
  // The fee is taken on the whole basket: (10.37 + 20) × 1.029 + 0.30 = 31.55. The fixed 0.30 is
  // added once, not once for each thing sold.
  await staff.see('$31.55');
  await staff.tap('Charge $31.55');
  await staff.see('Transaction complete');
  await staff.tap('OK');
  await staff.see('Add to transaction');

  assert.deepEqual(await charges(), [[3155, 0]]);
  const [order] = all('orders');
  const [booking] = all('bookings');
  // The fee of 1.18 is shared equally between the two records, 0.59 each, whatever they cost:
  // 10.37 + 0.59 = 10.96 here and 20 + 0.59 = 20.59 for the booking. Together they make the 31.55
  // that was charged.
  assert.partialDeepStrictEqual(order, { price: 10.96, paid: true, paymentType: 'stripe', uid });
  assert.partialDeepStrictEqual(booking, { paymentAmount: 20.59, status: 'confirmed', paymentIntentId: order!['paymentIntentId'] });
  // The member's own copies have to equal the main records in every field, not just exist.
  assert.deepEqual([all(`users/${uid}/orders`), all(`users/${uid}/bookings`)], [[order], [booking]]);
  // This page has been open on the bookings since before the sale and isn't reloaded, so the
  // booking has to reach it by itself.
  await member.see(/yoga/i);
  // The groups are read only after the documents have settled, since joining one follows from the
  // order and may come after the till says it is done.
  await start.business.documents.settled();
  assert.deepEqual(
    all(`users/${uid}/groups`).map(({ id }) => id),
    ['drinkers'],
  );
});

journey('somebody new buys with another card after one that was refused, and nothing is done twice', async (start) => {
  const { all, charges, records } = await open(start);
  const { documents } = start.business;
  const staff = await start.person('staff', { at: '#/pos', width: 820 });
  await addMug(staff);
  await staff.tap('Customer');
  // The spaces and capitals are there on purpose. The order further down keeps "Ann" and "LEE",
  // only trimmed, while the user's record has "ann" and "lee".
  await staff.fill('first', ' Ann ');
  await staff.fill('last', 'LEE');
  await staff.fill('email', 'ann@example.com');
  await staff.tap('Add user');
  await staff.tap('Add note');
  await staff.fill('Note', 'likes tea');
  await staff.tap('Add');
  await staff.tap('Add card');
  await staff.tap('No funds');
  await staff.tap('Add card');
  await staff.tap('Review');
  await submitSale(staff);
  await staff.see(/Could not add card\.\s+Your card has insufficient funds\./);
  await staff.tap('OK');
  // One refusal leaves two problems in the page, the failed request and the message of the app.
  // Each call waits for one match and takes out just that one.
  for (const problem of [/status of 402/, /insufficient funds/]) await staff.expectProblem(problem);
  assert.deepEqual([await charges(), records()], [[], []]);
  await staff.see('Mug (1)');

  await staff.tap('Customer');
  // Takes the refused card out of the sale, so that another can be typed in.
  await staff.tap('Remove Manage payment');
  await staff.tap('Add card');
  await staff.tap('Mastercard');
  await staff.tap('Add card');
  await staff.tap('Review');
  await submitSale(staff);
  await staff.see('Transaction complete');
  // 10.37 × 1.029 + 0.30 = 10.97, the same as for a saved card.
  assert.deepEqual(await charges(), [[1097, 0]], 'with the fee that every card has');
  const [order] = all('orders');
  const { uid } = order as Data;
  assert.partialDeepStrictEqual(order, { firstName: 'Ann', lastName: 'LEE', email: 'ann@example.com', price: 10.97 });
  // The sale was submitted twice, and the new user and the note belong to both attempts. There
  // must still be one order and one note.
  assert.deepEqual([all('orders').length, all(`users/${uid}/staffNotes`).map(({ content }) => content)], [1, ['likes tea']]);
  assert.partialDeepStrictEqual(documents.read(`users/${uid}`), { firstName: 'ann', lastName: 'lee' });
  const { body } = await start.business.call('stripe/methods/list', { uid }, await start.business.owner());
  // The newest card comes first in this list, so the one that worked is at 0.
  assert.equal(body.data[0].card.brand, 'mastercard');
  await documents.settled();
  assert.deepEqual(
    all(`users/${uid}/groups`).map(({ id }) => id),
    ['drinkers'],
  );
});

journey('a card whose bank asks first pays at the till, as soon as its owner says yes', async (start) => {
  const { all, charges, uid } = await open(start);
  const staff = await start.person('staff', { at: `#/pos?mode=user&uid=${uid}`, width: 820 });
  await staff.see('Anna Berg');
  await addMug(staff);
  await staff.tap('Customer');
  await staff.tap('Add card');
  await staff.tap('Asks first');
  await staff.tap('Add card');
  await staff.tap('Review');
  await submitSale(staff);
  // The bank asks twice in this attempt. The first yes lets the card be added, and the no answers
  // the question about the payment, which is why the message below speaks of processing a payment
  // and not of adding a card.
  await staff.tap("Yes, it's me");
  await staff.tap("No, it's not");
  await staff.see(/Error processing payment on card\.\s+We are unable to authenticate your payment method\./);
  await staff.tap('OK');
  for (const problem of [/status of 402/, /status of 402/, /unable to authenticate/]) await staff.expectProblem(problem);
  assert.deepEqual([await charges(), all('orders')], [[], []]);

  // The card was added in the first attempt, so now there is only one question, the one for the
  // payment.
  await submitSale(staff);
  await staff.tap("Yes, it's me");
  await staff.see('Transaction complete');
  // Counted after the jobs are done, so that a further charge or a refund made by one of them
  // would show up here.
  await allDone(start.business);
  assert.deepEqual([await charges(), all('orders').length], [[[1097, 0]], 1]);
});

journey('after a lost answer the next customer pays by their own new card, and one that is only saved holds up no sale', async (start) => {
  const { all, charges, uid } = await open(start);
  const { business } = start;
  const ben = await business.member();
  await business.documents.write([{ type: 'merge', path: `users/${ben.uid}`, data: { firstName: 'ben', lastName: 'lee' } }]);
  const staff = await start.person('staff', { at: `#/pos?mode=user&uid=${uid}`, width: 820 });
  await staff.see('Anna Berg');
  let isLost = false;
  // The flag is read at each request, so the same route can lose answers in one part of the
  // journey and let them through in the next. Only the listing of cards is affected, not the
  // charge.
  await staff.page.route('**/stripe/methods/list', (route) => (isLost ? route.abort() : route.continue()));
  const sellByNewCard = async (label: string) => {
    await addMug(staff);
    await staff.tap('Customer');
    await typeCard(label);
  };
  const typeCard = async (label: string) => {
    await staff.tap('Add card');
    await staff.tap(label);
    await staff.tap('Add card');
    await staff.tap('Review');
  };
  const chooseBen = async () => {
    await staff.fill('first', 'Ben');
    await staff.tap('Ben Lee');
    await staff.see('Manage segments');
  };
  // Asks the backend directly and not through the page, so the route above can't disturb what is
  // being checked.
  const brandsOf = async (customer: string) => {
    const { body } = await business.call('stripe/methods/list', { uid: customer }, await business.owner());
    return body.data.map(({ card }: Data) => card.brand);
  };

  await sellByNewCard('Amex');
  // From here the card can reach the backend while the till never learns that it did. The check
  // after Ben's sale finds the Amex among Anna's cards, so it was in fact saved.
  isLost = true;
  await submitSale(staff);
  await staff.see('Could not add card.');
  await staff.tap('OK');
  isLost = false;
  // Emptied in one go, as this journey is about the sale and not about which errors the lost
  // request leaves behind.
  staff.problems.length = 0;
  assert.deepEqual([await charges(), all('orders')], [[], []]);

  await staff.tap('Customer');
  await staff.tap('Remove User');
  await chooseBen();
  await typeCard('Mastercard');
  await submitSale(staff);
  await staff.see('Transaction complete');
  await staff.tap('OK');
  // Anna's two cards, one of them left over from the failed attempt, must stay hers. Ben has only
  // his own Mastercard, and the single charge is the one for his mug.
  assert.deepEqual([await charges(), await brandsOf(uid), await brandsOf(ben.uid)], [[[1097, 0]], ['amex', 'visa'], ['mastercard']]);
  assert.partialDeepStrictEqual(all('orders'), [{ uid: ben.uid, paid: true, price: 10.97 }]);

  await staff.tap('Customer');
  await chooseBen();
  await sellByNewCard('Works');
  // The new card is to be saved to Ben's account without paying for this sale, so the number of
  // charges has to stay at one from here on.
  await staff.tap("Don't charge card");
  isLost = true;
  await submitSale(staff);
  await staff.see('Not saved');
  await staff.see(/^Card: /);
  await staff.tap('OK');
  isLost = false;
  staff.problems.length = 0;
  // The order is stored although the card isn't, which makes two orders. Only the card is left to
  // do.
  assert.deepEqual([await charges(), all('orders').length], [[[1097, 0]], 2]);
  await submitSale(staff);
  await staff.see('Transaction complete');
  // Submitting again saves the card and nothing else: Ben's list gains the Visa, in front as the
  // newest, while the orders stay at two.
  assert.deepEqual([await charges(), all('orders').length, await brandsOf(ben.uid)], [[[1097, 0]], 2, ['visa', 'mastercard']]);
});

journey(
  'staff hear what speaks against a class before the card pays, and afterwards only what another till took meanwhile',
  async (start) => {
    const { all, charges, uid } = await open(start);
    const { business } = start;
    // The class begins six hours from now and ends seven hours from now. All three dates below
    // share these times and differ in what speaks against them.
    const [startTime, endTime] = [6, 7].map((hours) => new Date(business.clock.now().getTime() + hours * hour));
    const date = { price: 20, startTime, endTime };
    const bookableItems = [
      { ...date, id: 'early', name: 'early', full: true },
      { ...date, id: 'late', name: 'late', capacity: 1 },
      { ...date, id: 'night', name: 'night', capacity: 2 },
    ];
    // Anna's own unpaid booking for "early", which is also marked full. Both are known before the
    // sale, so they belong in the question that comes before the charge.
    const own = { uid, bookableId: 'yoga', bookableItemId: 'early', bookableItem: date, status: 'confirmed', paid: false, startTime };
    await business.documents.write([
      { type: 'merge', path: 'bookables/bookables/bookables/yoga', data: { recurringOptions: { bookableItems } } },
      put('bookings/own', own),
    ]);
    const staff = await start.person('staff', { at: `#/pos?mode=user&uid=${uid}`, width: 820 });
    await staff.see('Anna Berg');
    await staff.tap('Items');
    await staff.tap('Bookings');
    await staff.tap('Yoga');
    await staff.see('disabled');
    await staff.tap('early');
    await staff.tap('late');
    await staff.tap('night');
    await staff.tap('Add to transaction');
    await staff.tap('Customer');
    await staff.tap('Charge "visa 4242"');
    await staff.tap('Review');
    // The real request goes first, so the card has been charged when the other bookings are
    // written. The till gets its answer only after that, and so finds the places gone at the
    // moment it wants to store the sale.
    await staff.page.route('**/intents/payment/pos', async (route) => {
      const answer = await route.fetch();
      // The last places go here: "late" has room for 1 and gets 1, "night" has room for 2 and gets
      // one booking with number 2.
      await business.documents.write([
        put('bookings/faster', { bookableId: 'yoga', bookableItemId: 'late', status: 'confirmed', number: 1 }),
        put('bookings/two', { bookableId: 'yoga', bookableItemId: 'night', status: 'confirmed', number: 2 }),
      ]);
      await route.fulfill({ response: answer });
    });
    await submitSale(staff);
    // This question must come while there is still no charge, as the next line checks.
    await staff.see(/They have booked it already, and not paid yet\. It is disabled\./);
    assert.deepEqual(await charges(), []);
    await staff.tap('Book anyway');
    // The [^]* also crosses line breaks, so both classes have to be named in one message, "late"
    // before "night".
    await staff.see(/late.*: 1 of 1 places are taken[^]*night.*: 2 of 2 places are taken/);
    // The three bookings are Anna's earlier one and the two of the other till. Her card has paid,
    // but nothing of this sale is stored until staff agree.
    assert.deepEqual([(await charges()).length, all('bookings').length], [1, 3]);
    await staff.tap('Book anyway');
    await staff.see('Transaction complete');
    await staff.expectProblem(/places are taken/);
    // Agreeing adds the three new bookings to the three from before, and the card isn't charged
    // again.
    assert.deepEqual([(await charges()).length, all('bookings').length], [1, 6]);
  },
);

journey(
  'points that another till spends while the card pays are no part of the sale, and the card pays what it costs then',
  async (start) => {
    const { all, charges, uid } = await open(start);
    const { documents } = start.business;
    // The claim takes 2 stamps for half the price of a mug. Anna starts with 3, so it is good when
    // staff choose it.
    const rule = { ...newRule('claimer'), claimerAssetType: 'product', selectedAssetId: 'mug', claimCost: 2, claimDiscount: 50 };
    await documents.write([
      put(`${programsPath}/stamps`, { ...newRewardProgram({ name: 'stamps' }), rewardProgramAssetConfigs: [rule] }),
      { type: 'set', path: balancesPath(uid), data: { stamps: 3 } },
    ]);
    const staff = await mugByCard(start, uid);
    await staff.tap('Customer');
    await staff.tap('Claim reward');
    await staff.tap('Use 2 for 50% off mug (1)');
    await staff.tap('Review');
    await staff.page.route(
      '**/intents/payment/pos',
      async (route) => {
        // The discounted price is charged first, then the balance drops to 1, below the 2 that the
        // claim takes. The till learns of it only when it stores the sale. The route works once,
        // so the second attempt goes through untouched.
        const answer = await route.fetch();
        await documents.write([{ type: 'set', path: balancesPath(uid), data: { stamps: 1 } }]);
        await route.fulfill({ response: answer });
      },
      { times: 1 },
    );
    await submitSale(staff);
    await staff.see(/They have 1 of the 2 .* that this takes/);
    await staff.tap('OK');
    await staff.expectProblem(/that this takes/);
    // Without the reward the mug is back at its full price with the fee, 10.97.
    await staff.see('$10.97');
    await submitSale(staff);
    await staff.see('Transaction complete');
    // Sorted by amount, the discounted charge comes first, as half a mug with its fee is less than
    // 1097. It must be refunded in full, its amount equal to what was given back, and only the
    // full price stays paid.
    const [back, ...paid] = (await charges()).sort(([a]: number[], [b]: number[]) => a! - b!);
    assert.equal(back![0], back![1]);
    assert.deepEqual([paid, all('orders').map(({ price }) => price)], [[[1097, 0]], [10.97]]);
    // The balance is still what the other till left, so the dropped claim took no points.
    assert.equal(documents.read(balancesPath(uid))!['stamps'], 1);
  },
);

journey('whatever breaks, one charge and one sale', async (start) => {
  const { all, charges, records, uid } = await open(start);
  const { documents } = start.business;
  const staff = await mugByCard(start, uid);

  // the answer to the charge is lost
  await staff.page.route(
    '**/intents/payment/pos',
    async (route) => {
      // fetch() lets the backend make the charge, and abort() then throws its answer away. The
      // till can't tell this from a charge that never happened.
      await route.fetch();
      await route.abort();
    },
    { times: 1 },
  );
  await submitSale(staff);
  await staff.see('Nobody knows yet whether this went through.');
  await staff.tap('OK');
  // One aborted request is noted twice, by the page's listener for failed requests and by the
  // browser's own console line. Hence the same pattern twice.
  for (const problem of [/ERR_FAILED/, /ERR_FAILED/, /Nobody knows yet/]) await staff.expectProblem(problem);
  // The money has moved and nothing is stored, which is the state that the next attempts have to
  // start from.
  assert.deepEqual([(await charges()).length, records()], [1, []]);

  // then it can't be stored
  let broken = true;
  // The guard stays in place and looks at the flag at each write, so setting broken to false is
  // enough to let orders through.
  documents.guard('orders/{id}', () => {
    if (broken) refuse('The disk is full.');
  });
  // This attempt has to find the charge from before and go on with it. It gets as far as the
  // order, which the guard refuses.
  await submitSale(staff);
  await staff.see('The card was charged, but this could not be saved.');
  await staff.tap('OK');
  await staff.expectProblem(/The disk is full/);
  await staff.see('Not saved yet');
  broken = false;
  await submitSale(staff);
  await staff.see('Transaction complete');
  await staff.tap('OK');
  // Three attempts, one charge that was never refunded, and one order.
  assert.deepEqual([await charges(), all('orders').length], [[[1097, 0]], 1]);
});

journey('while the card service is away, the till goes on for cash, and no other tab sells the same again', async (start) => {
  const { all, uid } = await open(start);
  const { business } = start;
  const service = cardService();
  // With these keys stored, the backend turns to the card service of this journey, which can be
  // switched off.
  await business.documents.write([
    put(stripePublishablePath, { publishableKey: 'pk_test_good' }),
    put(stripeSecretPath, { secretKey: 'sk_test_good' }),
  ]);
  // Has to come before addCard: it leaves Anna with the customer id that is read from her record
  // in the next step.
  await business.call('stripe/intents/create', { uid, amount: 0 }, await business.owner());
  service.addCard(business.documents.read(`users/${uid}`)!['stripeCustomerId']);

  const staff = await mugByCard(start, uid);
  // Switched off only now, as the steps before it need the saved card to be listed.
  service.turn('off');
  await submitSale(staff);
  await staff.see('Nobody knows yet whether this went through.');
  await staff.tap('OK');
  for (const problem of [/status of 502/, /Nobody knows yet/]) await staff.expectProblem(problem);
  // Opened while the card sale is still undecided, so this tab goes on holding it with the card
  // after the first one changes to cash.
  const other = await otherTab(staff, start);

  await staff.tap('Customer');
  await staff.tap('Remove Manage payment');
  await staff.tap('Paid with "Cash"');
  await staff.tap('Review');
  await submitSale(staff);
  await staff.see('Transaction complete');
  service.turn('fine');
  // The card service works again and this tab would still charge the card. It has to notice that
  // the sale was stored meanwhile, and finish without selling anything.
  await submitSale(other);
  await other.see('Transaction complete');
  assert.partialDeepStrictEqual(all('orders'), [{ paymentType: 'cash', price: 10.37 }]);
  // One order, for cash at 10.37 without the fee, and no charge at the card service, neither from
  // the lost attempt nor from the second tab.
  assert.deepEqual([all('orders').length, service.all('charges')], [1, []]);
});

journey('what one tab has sold the other one sells no more, and says so; what is left there is a new sale', async (start) => {
  const { all, charges, uid } = await open(start);
  // The bookable ids in the address put the class into the sale from the start. With the mug it
  // comes to 31.55 again.
  const staff = await start.person('staff', { at: `#/pos?mode=user&uid=${uid}&bookableId=yoga&bookableItemId=tonight`, width: 820 });
  await staff.see('Anna Berg');
  await addMug(staff);
  await staff.tap('Customer');
  await staff.tap('Add note');
  await staff.fill('Note', 'likes tea');
  await staff.tap('Add');
  await staff.tap('Charge "visa 4242"');
  await staff.tap('Review');
  // Both open before the sale is submitted, so each holds its own copy of the same basket.
  const [other, third] = [await otherTab(staff, start), await otherTab(staff, start)];
  await submitSale(staff);
  await staff.see('Transaction complete');
  assert.deepEqual(await charges(), [[3155, 0]]);

  // Now this tab has the old mug and class and one mug more. Only the new mug may be sold, which
  // is the 10.97 charged below.
  await addMug(other);
  await other.tap('Review');
  await submitSale(other);
  await other.see(/Sold already, and not sold again:\s+Mug \(1\), Anna Berg\s+Yoga \(tonight\), Anna Berg/i);
  assert.deepEqual(await charges(), [[1097, 0], [3155, 0]]); // prettier-ignore

  await submitSale(third);
  await third.see(/Yoga \(tonight\), Anna Berg/i);
  assert.equal((await charges()).length, 2);
  // The rest that was sold as a new sale has the id of the first order with "-2" behind it.
  // Sorting puts the shorter id first.
  const [first, second] = all('orders').map(({ id }) => String(id)).sort(); // prettier-ignore
  assert.deepEqual([second, all('orders').length, all('bookings').length], [`${first}-2`, 2, 1]);
  // The note was in the baskets of all three tabs and must have been stored once.
  assert.equal(all(`users/${uid}/staffNotes`).length, 1);
  assert.deepEqual([other.problems, third.problems], [[], []]);
});

journey('two tabs that sell the same for cash at once store it once', async (start) => {
  const { all, uid } = await open(start);
  const staff = await mugByCard(start, uid);
  const other = await otherTab(staff, start);
  // Both tabs are brought right up to paying before either submits, so that the two submissions
  // below really run side by side.
  for (const tab of [staff, other]) {
    await tab.tap('Customer');
    await tab.tap('Remove Manage payment');
    await tab.tap('Paid with "Cash"');
    await tab.tap('Review');
  }
  await Promise.all([staff, other].map((tab) => submitSale(tab)));
  // Both tabs report success, also the one that stored nothing.
  await Promise.all([staff, other].map((tab) => tab.see('Transaction complete')));
  assert.deepEqual(all('orders').map(({ price }) => price), [10.37]); // prettier-ignore
});

journey('who empties one tab gives back nothing that the other one is selling', async (start) => {
  const { all, charges, uid } = await open(start);
  let broken = true;
  start.business.documents.guard('orders/{id}', () => {
    if (broken) refuse('The disk is full.');
  });
  const staff = await mugByCard(start, uid);
  // The charge succeeds and the order is refused, so this tab holds a sale that is paid but not
  // stored.
  await submitSale(staff);
  await staff.tap('OK');
  await staff.expectProblem(/The disk is full/);
  const other = await otherTab(staff, start);
  // Emptying a basket that has been paid could lead to a refund. Here the first tab still has the
  // same sale to finish, so the money must stay.
  await other.tap('Remove Mug (1)');
  await other.see('Nothing here yet');
  await other.open('#/controls');
  await other.see('USERS');
  // A refund might come from a job in the background, so the charge is looked at only after all of
  // them are done.
  await allDone(start.business);
  assert.deepEqual(await charges(), [[1097, 0]]);

  broken = false;
  await submitSale(staff);
  await staff.see('Transaction complete');
  await allDone(start.business);
  assert.deepEqual([await charges(), all('orders').length], [[[1097, 0]], 1]);
});

journey('who changes the basket after it was paid begins a new sale', async (start) => {
  const { all, charges, uid } = await open(start);
  let broken = true;
  start.business.documents.guard('orders/{id}', () => {
    if (broken) refuse('The disk is full.');
  });
  const staff = await mugByCard(start, uid);
  await submitSale(staff);
  await staff.tap('OK');
  await staff.expectProblem(/The disk is full/);
  broken = false;
  // Changes a basket that was paid with 10.97 but never stored. The price is now 10.37, so the old
  // charge no longer fits.
  await staff.tap('Remove fees');
  await submitSale(staff);
  await staff.see('Transaction complete');
  await allDone(start.business);
  // The new sale has its own charge of 10.37, and the old one of 10.97 is paid back completely.
  // Only the new sale has an order.
  assert.deepEqual([await charges(), all('orders').map(({ price }) => price)], [[[1037, 0], [1097, 1097]], [10.37]]); // prettier-ignore
});

journey('a card is typed in, then cash is chosen, and no card is charged', async (start) => {
  const { all, charges, uid } = await open(start);
  const staff = await start.person('staff', { at: `#/pos?mode=user&uid=${uid}`, width: 360 });
  await staff.see('Anna Berg');
  await addMug(staff);
  await staff.tap('Customer');
  await staff.tap('Add card');
  await staff.tap('Works');
  // The card is typed in but the sheet is closed without adding it, so it must play no part in the
  // payment.
  await staff.tap('Close');
  await staff.tap('Paid with "Cash"');
  await staff.tap('Add note');
  await staff.fill('Note', 'a gift');
  // As an invoice note the text goes into the order's notes. The other kind, used further down,
  // becomes a staff note on the user.
  await staff.tap('As');
  await staff.tap('invoice (note)');
  await staff.tap('Review');
  await submitSale(staff);
  await staff.see('Transaction complete');
  await staff.tap('OK');
  assert.deepEqual(await charges(), []);
  // Cash has no card fee: the price stays at 10.37 and no fees are recorded.
  const cash = { paid: true, paymentType: 'cash', price: 10.37, inappFeesApplied: null, notes: 'a gift' };
  assert.partialDeepStrictEqual(all('orders')[0], cash);

  // the next note has no invoice to stand on
  await staff.open(`#/pos?mode=user&uid=${uid}`);
  await staff.tap('Add note');
  await staff.fill('Note', 'likes tea');
  // The note has been typed but not added. The review has to say so, or the text would be lost
  // without a word.
  await staff.tap('Review');
  await staff.see('Not added yet: note');
  await staff.tap('Customer');
  await staff.tap('Add');
  await staff.tap('Review');
  await submitSale(staff);
  await staff.see('Transaction complete');
  // "a gift" is missing here because it went to the order. Only the note of the second sale is the
  // user's.
  assert.deepEqual(all(`users/${uid}/staffNotes`).map(({ content }) => content), ['likes tea']); // prettier-ignore
});

journey('a subscription and a form go to a member, and a form to a guest', async (start) => {
  const { all, charges, member, uid } = await open(start);
  const { business } = start;
  const owner = await business.owner();
  const { body: product } = await business.call('stripeExpressApp/product/add', { name: 'gold' }, owner);
  // The plan counts in cents, 4900, while the subscribable below has the same price as 49.
  const plan = { productid: product.id, currency: 'aud', interval: 'month', amount: 4900, nickname: 'gold' };
  const { body: made } = await business.call('stripeExpressApp/product/addplan', plan, owner);
  const gold = {
    ...newSubscribable(),
    id: 'gold',
    title: 'gold',
    amount: 49,
    stripePlanId: made.id,
    addToGroup: 'drinkers',
    showUnsubscribe: true,
    subscriptionRequresDelivery: true,
  };
  const allergies = { ...newField('allergies'), name: 'Allergies', type: 'input_text' };
  await business.documents.write([
    { type: 'set', path: 'subscribables/subscribables/subscribables/gold', data: gold },
    {
      type: 'set',
      path: 'forms/forms/forms/waiver',
      data: { ...newForm(), id: 'waiver', name: 'waiver', items: [allergies], noReview: true },
    },
  ]);

  const staff = await start.person('staff', { at: `#/pos?mode=subscription&uid=${uid}`, width: 820 });
  const fillIn = async (answer: string) => {
    await staff.tap('Forms');
    await staff.tap('Waiver');
    await staff.fill('Allergies', answer);
    await staff.tap('Add to transaction');
  };
  await staff.tap('Gold');
  await staff.tap('Add to transaction');
  await fillIn('nuts');
  await staff.tap('Bookings');
  await staff.tap('Yoga');
  await staff.tap('tonight');
  await staff.tap('Add to transaction');
  await staff.tap('Review');
  await submitSale(staff);
  // The subscription requires delivery, so the till stops at the missing address first. With an
  // address given it stops again for the missing card.
  await staff.see('"gold" needs an address. Please choose one under “Customer”.');
  await staff.tap('OK');
  await staff.tap('Customer');
  await staff.tap('Manage addresses');
  await staff.tap('Add');
  await staff.fill('Address', '12 Long Road');
  await staff.tap('Save');
  await staff.tap('Review');
  await submitSale(staff);
  await staff.see('Must select a customer and payment card on account to subscribe with POS.');
  await staff.tap('OK');
  // The class could have been booked without the subscription, but the basket is stored together
  // or not at all.
  assert.deepEqual(all('bookings'), [], 'nobody leaves with a class that is not paid');
  await staff.tap('Customer');
  await staff.tap('Charge "visa 4242"');
  await staff.tap('Review');
  // The subscription has no fee on top, the class has: 49 + (20 × 1.029 + 0.30) = 49 + 20.88 =
  // 69.88.
  await staff.see('$69.88');
  await staff.see('Then each month');
  await submitSale(staff);
  await staff.see('Transaction complete');
  await staff.tap('OK');
  await business.documents.settled();
  const first = [[4900, 0], [2088, 0]]; // prettier-ignore
  assert.deepEqual(await charges(), first);
  assert.partialDeepStrictEqual(all('subscriptions'), [
    { uid, status: 'active', subscribableId: 'gold', shippingAddress: { streetAddress: '12 Long Road' } },
  ]);
  assert.deepEqual(all(`users/${uid}/subscriptions`), all('subscriptions'));
  assert.deepEqual(all(`users/${uid}/groups`).map(({ id }) => id).sort(), ['drinkers', 'gold']); // prettier-ignore
  const [own] = all(`users/${uid}/forms`);
  // A form filled in for a member is kept under that user and not among the general submissions,
  // where the guest's form goes further down.
  assert.deepEqual([own?.['form'].items[0].value, all('formSubmissions')], ['nuts', []]);

  await fillIn('none');
  await staff.tap('Customer');
  await staff.fill('first', 'Bo');
  await staff.tap('Guest checkout');
  await staff.tap('Review');
  await submitSale(staff);
  await staff.see('Transaction complete');
  assert.partialDeepStrictEqual(all('formSubmissions'), [{ uid: null, name: 'Bo', formId: 'waiver' }]);
  await staff.tap('OK');

  // Saves a second card, one whose bank asks first. The first confirm hands in the card, and the
  // second, with approved, answers the bank's question for the same intent.
  const { body: asking } = await business.call('stripe/intents/create', { uid, amount: 0 }, owner);
  const { client_secret: clientSecret } = asking.setupIntent;
  const card = { number: '4000002760003184', month: 12, year: 2040, code: '123' };
  await business.call('localCards/confirm', { clientSecret, card });
  await business.call('localCards/confirm', { clientSecret, approved: true });

  // at the counter nobody remembers that she has it
  await staff.open(`#/pos?mode=subscription&uid=${uid}`);
  await staff.tap('Gold');
  await staff.tap('Add to transaction');
  await staff.tap('Customer');
  await staff.tap('Manage addresses');
  await staff.tap('12 Long Road');
  await staff.tap('Charge "visa 3184"');
  await staff.tap('Review');
  await submitSale(staff);
  await staff.see('They have "gold" already, for $49 each month.');
  // Cancelling must leave everything as it was, and the same basket can be submitted again
  // afterwards.
  await staff.tap('Cancel');
  assert.deepEqual(await charges(), first);
  await submitSale(staff);
  await staff.tap('Sell anyway');
  await staff.tap("Yes, it's me");
  await staff.see('Transaction complete');
  assert.deepEqual(await charges(), [[4900, 0], ...first]);

  await member.open('#/subscriptions');
  const rows = member.page.getByText('$49 each month');
  // Waits for the second row, so that both subscriptions are listed before one of them is opened.
  await rows.nth(1).waitFor();
  await rows.first().click();
  await member.tap('Unsubscribe');
  // Looks inside the dialog, as the button that opened it has the same name.
  await member.page.getByRole('alertdialog').getByRole('button', { name: 'Unsubscribe' }).click();
  await member.tap('OK');
  await rows.first().waitFor({ state: 'hidden' });
  await member.see('Gold');
  // Sorted, because it doesn't matter which of the two was given up. One has to go on.
  assert.deepEqual(all('subscriptions').map(({ status }) => status).sort(), ['active', 'cancelled']); // prettier-ignore
});

journey('what the till sends by post has an address', async (start) => {
  const { all, charges, uid } = await open(start);
  // The method is offered at a location that the test business already has, so its id is looked
  // up.
  const [location] = all('location/location/locations');
  const post = { ...newShippingMethod([location!['id']]), id: 'post', name: 'post', price: 9 };
  await start.business.documents.write([{ type: 'set', path: `${shippingMethodsPath}/post`, data: post }]);
  const staff = await mugByCard(start, uid, 360);
  await staff.tap('Customer');
  await staff.tap('Manage addresses');
  await staff.tap('Post');
  await staff.tap('Review');
  // The method was chosen without an address, so the till has to refuse before it charges the
  // card.
  await submitSale(staff);
  await staff.see('"post" needs an address. Please choose one under “Customer”.');
  await staff.tap('OK');
  assert.deepEqual(await charges(), []);
  await staff.tap('Customer');
  await staff.tap('Add');
  await staff.fill('Address', '12 Long Road');
  await staff.tap('Save');
  await staff.tap('Review');
  await submitSale(staff);
  await staff.see('Transaction complete');
  assert.partialDeepStrictEqual(all('orders'), [{ shippingPrice: 9, shippingAddress: { streetAddress: '12 Long Road' } }]);
});

journey('a sale is there again after a reload and on the way back, and a drink for cash needs no name', async (start) => {
  const { all, charges, uid } = await open(start);
  let broken = true;
  start.business.documents.guard('orders/{id}', () => {
    if (broken) refuse('The disk is full.');
  });
  const staff = await mugByCard(start, uid, 360);
  await submitSale(staff);
  await staff.tap('OK');
  await staff.expectProblem(/The disk is full/);
  // The sale was paid but not stored. It has to outlast the reload, with its basket and with the
  // knowledge that it isn't saved yet.
  await staff.page.reload();
  await staff.see('Not saved yet');
  await staff.see('Mug (1)');
  await staff.page.goBack();
  await staff.see('Visa 4242');
  await staff.open('#/controls');
  await staff.see('USERS');

  const ben = await start.business.member();
  // Opening the till for Ben would replace Anna's unfinished sale, so staff are asked first. They
  // keep it.
  await staff.open(`#/pos?mode=user&uid=${ben.uid}`);
  await staff.see(/still has a sale for Anna Berg/);
  await staff.tap('Keep it');
  broken = false;
  await staff.tap('Review');
  await submitSale(staff);
  await staff.see('Transaction complete');
  await staff.tap('OK');
  // Finished after the reload and the detour, it is still the first charge, and the order is
  // Anna's and not Ben's.
  assert.deepEqual([await charges(), all('orders').map((order) => order['uid'])], [[[1097, 0]], [uid]]);

  await staff.tap('Products');
  await staff.tap('Mug');
  await staff.tap('Add to transaction');
  await staff.tap('Customer');
  await staff.tap('Guest checkout');
  // No card has been chosen, so the price is shown without a fee.
  await staff.see('$10.37');
  await staff.tap('Paid with "Cash"');
  await staff.tap('Review');
  await submitSale(staff);
  await staff.see('Transaction complete');
  await staff.tap('OK');
  assert.equal(all('orders').filter(({ paymentType }) => paymentType === 'cash').length, 1);
});
