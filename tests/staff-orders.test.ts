/*
 * Lets staff handle shop orders in a browser while buyers, colleagues and an owner act beside
 * them. The shop function writes three steps and cash as a payment method, and hands back two
 * helpers: orders stores an order, also while pages are already open, and archived lists whose
 * orders were put away. Journeys then tap through the pages and compare the stored documents. An
 * open order lives in orders; archiving moves it to ordersArchive, while a member's own copy stays
 * under the user.
 */
import assert from 'node:assert/strict';
import { checkoutSettingsPath } from '#domain/checkout';
import { copiesOf } from '#domain/copies';
import type { Data } from '#domain/documents';
import { withElementIds } from '#domain/element-ids';
import { locationsPath } from '#domain/locations';
import { newLocation } from '#domain/new-location';
import { newShippingMethod } from '#domain/shipping';
import { firstLocation } from '../server/seed/documents.ts';
import { journey, type Start } from './browser.ts';
import { put } from './business.ts';
import type { Person } from './person.ts';

/** A shop with three steps, and members whose orders stand at the first one. */
async function shop({ business }: Start) {
  const { documents } = business;
  const steps = ['new', 'packed', 'done'].map((name) => ({ name }));
  await documents.write([{ type: 'merge', path: checkoutSettingsPath, data: { orderStatus: steps, instorePaymentMethods: ['cash'] } }]);
  return {
    // Without more, an order is a walk-in's: unpaid, at the first step and for $20. Fields in more
    // are spread last and win. The quantity of 0.05 makes the pages show a fraction, as in mat
    // (0.05).
    orders(id: string, more: Data = {}) {
      const line = {
        product: { id: 'mat', title: 'mat', options: [{ name: 'XL', active: true }, { name: 'S' }] },
        quantity: 0.05,
        price: 20,
      };
      const data = {
        id,
        uid: null,
        firstName: id,
        lastName: 'bell',
        time: new Date(),
        location: firstLocation,
        cart: [line],
        status: 'new',
        price: 20,
        paid: false,
        paymentType: null,
        refundedAmount: 0,
        shipped: false,
        archived: false,
        ...more,
      };
      const { business, member } = copiesOf('orders', data);
      return documents.write([business, member].flatMap((path) => (path ? [{ type: 'set', path, data }] : [])));
    },
    archived: () =>
      documents
        .query({ collection: 'ordersArchive', where: [], order: [] })
        .map(({ firstName }) => firstName)
        .sort(),
  };
}

journey('staff take an order through its steps: sent, in part given back, and put away', async (start) => {
  const { business } = start;
  const { documents } = business;
  const { orders } = await shop(start);
  const anna = await business.member();
  // 2000 cents are the $20 of the order. Confirming the intent makes the payment that the refunds
  // further down draw on.
  const { body } = await business.call('stripe/intents/create', { uid: anna.uid, amount: 2000 }, anna);
  const { id: paymentIntentId, client_secret: clientSecret } = body.paymentIntent;
  await business.call('localCards/confirm', { clientSecret, card: { number: '4242424242424242', month: 12, year: 2031, code: '123' } });

  const sam = await start.person('staff', { at: '#/purchases/manager' });
  // The order is stored after the page has shown an empty list, so it has to arrive there without
  // a reload.
  await sam.see('None');
  await orders('anna', {
    uid: anna.uid,
    paid: true,
    paymentType: 'stripe',
    paymentIntentId,
    // as the till stores it
    shippingRequired: false,
    shippingMethod: { ...newShippingMethod([]), name: 'Post' },
    shippingAddress: { city: 'Sydney', location: '-33.8688,151.2093' },
  });
  await sam.see('mat (0.05)');
  await sam.see('paid $20');
  await sam.tap('Anna Bell');

  // The button is the next one by the second half of a double press, which is too soon for a test that has to see it first
  const secondHalf = sam.page.waitForFunction(() => {
    // Runs inside the page and is repeated until it returns true, so the click comes as soon as
    // the button exists.
    const next = [...document.querySelectorAll('ion-button')].find(({ textContent }) => textContent.trim() === 'Order done');
    if (!next) return false;
    const { x, y } = next.getBoundingClientRect();
    // Clicks whatever lies on top at a point 9 pixels inside the button's corner. Calling click on
    // the button itself would go past anything that covers it, which a finger cannot do.
    (document.elementFromPoint(x + 9, y + 9) as HTMLElement).click();
    return true;
  });
  // The waiting has to begin before this tap, since the tap is what brings the next button up. The
  // order must still be packed further down: a press that quick may not take it on to done.
  await sam.tap('Order packed');
  await secondHalf;
  await sam.tap('Manage shipping');
  await sam.see('Sydney');
  await sam.tap('Mark as shipped');
  await sam.see('Shipped');
  await sam.tap('Refund');
  // Cut to whole cents, 14.759 becomes 14.75, or 1475 at Stripe, which leaves 5.25 of the 20 for
  // the second refund.
  await sam.fill('Amount', '14.759');
  await sam.tap('Refund part');
  await sam.see('Successfully refunded');
  await sam.tap('OK');
  await sam.see('Refunded amount:');
  await sam.tap('Invoice');
  await sam.see('(Refunded: $14.75)');
  await sam.tap('Close');
  const [order, own] = ['orders/anna', `users/${anna.uid}/orders/anna`];
  for (const path of [order, own]) {
    assert.partialDeepStrictEqual(documents.read(path), { status: 'packed', shipped: true, refundedAmount: 14.75 }, path);
  }
  const charges = await business.call('stripeExpressApp/charges/getAll', {}, await business.owner());
  assert.equal(charges.body.data[0].amount_refunded, 1475);
  await sam.tap('Refund');
  await sam.see('Refund order ($5.25)');
  await sam.tap('Refund all');
  await sam.see('Successfully refunded');
  await sam.tap('OK');
  assert.equal(documents.read(order)!['refundedAmount'], 20);

  await sam.tap('Archive');
  await sam.see('Successfully archived');
  await sam.tap('OK');
  await sam.seeNoMore('Order done');
  // The order of the business has moved to ordersArchive, and the member's copy is marked. The
  // step stays packed, as an order need not be done to be put away.
  assert.deepEqual(
    [documents.read(order), documents.read(own)!['archived'], documents.read('ordersArchive/anna')!['status']],
    [null, true, 'packed'],
  );
  await sam.tap('Back');
  await sam.see('None');
});

journey('a walk-in who brings something back after the order was put away has the money in two parts', async (start) => {
  const { documents } = start.business;
  const { orders } = await shop(start);
  await orders('ben', { status: 'done', paid: true, paymentType: 'cash' });
  // The sum given back so far: 5 and 3 make 8, and the last 12 make 20.
  const left = () => documents.read('ordersArchive/ben')!['refundedAmount'];
  // The header names what can still be given back. The amount comes back word for word in the
  // message, so it has to be written as the page writes it, '5' and not '5.00'.
  const giveBack = async (person: Person, header: string, amount: string) => {
    await person.tap('Refund');
    await person.see(header);
    await person.fill('Amount', amount);
    await person.tap('Refund part');
    await person.see(`Successfully refunded. Hand over $${amount} (cash).`);
    await person.tap('OK');
  };

  const sam = await start.person('staff', { at: '#/purchases/manager' });
  await sam.tap('Ben Bell');
  await sam.tap('Archive');
  await sam.tap('OK');
  await giveBack(sam, 'Refund order ($20)', '5');
  await sam.see('Refunded amount:');
  // After the reload the page has to find the order in the archive, as it is no longer in orders.
  await sam.page.reload();
  await sam.see('Refunded amount:');
  await giveBack(sam, 'Refund order ($15)', '3');
  assert.equal(left(), 8);

  const mia = await start.person('owner', { at: '#/purchases/report' });
  await mia.tap('Search');
  await mia.tap('Ben Bell');
  await mia.see('$5 refunded by member');
  await mia.tap('Refund');
  await mia.see('Hand over $12 (cash)');
  await mia.tap('Refund all');
  await mia.tap('OK');
  assert.equal(left(), 20);
  // Sam's page was open while Mia gave back the rest; the refund has to notice this instead of
  // paying out again.
  await sam.tap('Refund');
  await sam.see('All of it has gone back meanwhile.');
});

journey('an order that nobody collects is cancelled, and its buyer reads so', async (start) => {
  const { business, person } = start;
  const { documents } = business;
  const { orders } = await shop(start);
  const anna = await person('member', { at: '#/purchases' });
  const { uid } = business.accounts.find('member1@example.com')!;
  await orders('anna', { uid, stockTaken: true });
  await orders('late', { uid, stockTaken: true });

  const sam = await person('staff', { at: '#/purchases/manager' });
  // Object.entries keeps the order of writing, so Anna's order is answered with No and the other
  // one with Yes. No turns stockTaken to false, Yes leaves it true.
  for (const [name, answer] of Object.entries({ 'Anna Bell': 'No', 'Late Bell': 'Yes' })) {
    await sam.tap(name);
    await sam.tap('Archive');
    await sam.see('Was it handed out?');
    await sam.tap(answer);
    await sam.see('Successfully archived');
    await sam.tap('OK');
    await sam.tap('Back');
  }
  assert.deepEqual(
    ['anna', 'late'].map((id) => documents.read(`ordersArchive/${id}`)!['stockTaken']),
    [false, true],
  );

  await anna.see('Order: New');
  await anna.tap('Cancelled');
  await anna.see('mat');
  await anna.seeNoMore('To be paid');
});

journey('staff take money at the till, and archive what they tick', async (start) => {
  const { documents } = start.business;
  const { orders, archived } = await shop(start);
  await orders('ben');
  await orders('tom', { status: 'done' });
  await orders('kim', { status: 'done', paid: true, paymentType: 'cash' });

  const sam = await start.person('staff', { at: '#/purchases/manager', width: 1280 });
  await sam.tap('Ben Bell');
  await sam.tap('Take payment');
  await sam.tap('cash');
  await sam.tap('Ok');
  await sam.see('Payment type:');
  assert.partialDeepStrictEqual(documents.read('orders/ben'), { paid: true, paymentType: 'cash' });
  await sam.tap('Not paid after all');
  await sam.tap('Not paid');
  await sam.see('Take payment');
  assert.partialDeepStrictEqual(documents.read('orders/ben'), { paid: false, paidAt: null, paymentType: null, refundedAmount: 0 });
  await sam.tap('Back');

  const archive = async (what: string) => {
    await sam.tap('Archive all');
    await sam.tap(what);
    await sam.tap('Ok');
  };
  // Tom's order is done but unpaid and Ben's is neither, so this takes Kim's alone.
  await archive('done and paid');
  await sam.seeNoMore('kim bell');
  assert.deepEqual(archived(), ['kim']);
  await sam.tap('Done');
  await sam.seeNoMore('ben bell');
  // Here all means what the page shows: with Done chosen that is Tom's order, and Ben's, at the
  // first step, stays.
  await archive('all');
  await sam.see('None');
  assert.deepEqual(archived(), ['kim', 'tom']);
  await sam.tap('Show all');
  await sam.see('ben bell');
});

journey('nobody moves an order back that a colleague has moved on meanwhile', async (start) => {
  const { documents } = start.business;
  const { orders } = await shop(start);
  await orders('ben');
  const sam = await start.person('staff', { at: '#/purchases/manager' });
  const late: (() => void)[] = [];
  let isSlow = false;
  // Holds back the way from the server to the page, while what the page sends still passes by
  // itself. So Sam's tap gets through, but the news of the colleague's change does not reach the
  // page in time.
  await sam.page.routeWebSocket(/./, (socket) => {
    const server = socket.connectToServer();
    server.onMessage((message) => (isSlow ? void late.push(() => socket.send(message)) : socket.send(message)));
  });
  await sam.page.reload();
  await sam.tap('Ben Bell');
  await sam.see('Order packed');
  isSlow = true;
  await documents.write([{ type: 'update', path: 'orders/ben', changes: [['status', 'done']] }]);
  // The page still offers the step after new, though the stored order is already done. Carrying
  // this out would move the order back.
  await sam.tap('Order packed');
  isSlow = false;
  for (const arrive of late) arrive();
  await sam.see('Somebody has moved this on meanwhile.');
  await sam.expectProblem(/moved this on/);
  assert.equal(documents.read('orders/ben')!['status'], 'done');
});

journey('who looks at the orders of one step goes on seeing them when it is called something else', async (start) => {
  const { documents } = start.business;
  const { orders } = await shop(start);
  await orders('ben');
  const sam = await start.person('staff', { at: '#/purchases/manager' });
  await sam.see('Ben Bell');
  await documents.write([put(`${locationsPath}/city`, { ...newLocation(), name: 'City' })]);
  await orders('kim', { location: 'city' });
  await orders('lee', { location: 'city', status: 'packed' });
  await sam.see('City: 1');
  await sam.tap('packed');
  await sam.seeNoMore('Ben Bell');
  await sam.tap('new');
  await sam.see('Ben Bell');
  // The ids let a step be known again under another name. They are taken before the change and
  // stored with it, so received is the former new, and Ben's order, which was stored with the name
  // new, has to stay in view.
  const [first, ...others] = withElementIds(documents.read(checkoutSettingsPath)!['orderStatus'] as { name: string }[]);
  const store = (orderStatus: Data[]) => documents.write([{ type: 'merge', path: checkoutSettingsPath, data: { orderStatus } }]);
  await store([{ ...first, name: 'received' }, ...others]);
  await sam.seeNoMore('new');
  await sam.see('Ben Bell');
  await sam.tap('done');
  await sam.seeNoMore('Ben Bell');
  // Now the step being looked at, done, is removed. The page must not stay on a step that is gone,
  // so Ben shows up again.
  await store([{ ...first, name: 'received' }, others[0]!]);
  await sam.see('Ben Bell');
});
