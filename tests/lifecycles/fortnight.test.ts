/*
 * Sells for fourteen days in two places with different currencies and tax rates, then checks that
 * invoices, reports, export files and card charges give the same sums. `openStudio` sets up the
 * catalogue, `sellFor` prepares a member and a list of sales for a place, and the day loop runs
 * one sale per place and date. After the loop the orders and bookings are archived and the card
 * charges fetched page by page. The comparison then runs per place and payment method, telling the
 * places apart by currency. Prices and percentages are uneven on purpose of rounding: a cent lost
 * in one of the books breaks an equality.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type BookableItem, type BookableRecord, bookablesPath, itemsOf, newBookable, newClassItem } from '#domain/bookables';
import type { BookingRecord } from '#domain/bookings';
import { checkoutSettingsPath } from '#domain/checkout';
import { copiesOf } from '#domain/copies';
import { newDiscountCode } from '#domain/discounts';
import type { Data } from '#domain/documents';
import { presetFor } from '#domain/export/presets';
import { csvLine } from '#domain/export/table';
import { valueOf } from '#domain/export/values';
import { type Invoice, bookingInvoice, orderInvoice, subscriptionInvoice } from '#domain/invoice';
import { type LocationRecord, locationsPath } from '#domain/locations';
import { newLocation } from '#domain/new-location';
import { fromCents, payable, sum, toCents } from '#domain/money';
import type { OrderRecord } from '#domain/orders';
import type { StripeCharge } from '#domain/payments';
import { type PosPayment, recordsOf } from '#domain/pos-records';
import { bookingLine, productLine, totalOf, withCode } from '#domain/pos';
import { newProduct } from '#domain/products';
import { paymentMethodTable, revenueOfBooking, revenueOfOrder } from '#domain/revenue';
import { balancesPath, newRewardProgram, programsPath } from '#domain/rewards';
import { type ShippingMethodRecord, newShippingMethod, shippingMethodsPath } from '#domain/shipping';
import { newPlan, newSubscribable, newSubscription, subscribablesPath } from '#domain/subscriptions';
import { taxRateOf } from '#domain/tax';
import type { UserRecord } from '#domain/user-records';
import { parseCSV } from '../../app/people/import/csv.ts';
import { archiveCopies, setCopies, updateCopies } from '../../app/core/update-copies.ts';
import { checkoutSettings } from '../../server/checkout/buyers.ts';
import { firstLocation } from '../../server/seed/documents.ts';
import type { Sold } from '../../server/sales/guard-copies.ts';
import { type Person, testBusiness } from '../business.ts';
import { payForPlan } from '../subscription-fixture.ts';
import { allDone } from '../wait-for-jobs.ts';
import { buying } from './buying.ts';

const merge = (path: string, data: Data) => ({ type: 'merge', path, data }) as const;
/**
 * The keys serve as location ids and also name the bookables, plans and subscribables of each
 * place, so `yoga-london` belongs to `london`.
 */
const places = {
  [firstLocation]: { currency: 'aud', taxRate: 10, taxName: 'GST' },
  london: { currency: 'gbp', taxRate: 20, taxName: 'VAT' },
};
const day = 24 * 60 * 60_000;

/** A studio in two countries, with prices that don't divide evenly. */
async function openStudio() {
  const business = await testBusiness();
  const { call, clock, documents } = business;
  // Counts from the clock at the time of the call. A sale run on day 5 that asks for `starts(30)`
  // gets day 35, which keeps the appointments ahead of the moving clock.
  const starts = (days: number) => new Date(clock.now().getTime() + days * day);
  // The classes start 40 days or more after the setup, well beyond the fourteen days of selling.
  // Their ids are their positions, '0' to '3', and class '2' is free, which brings a total of zero
  // into the books.
  const dates = [9.99, 25, 0, 12.55].map((price, place): BookableItem => ({
    ...newClassItem(`${place}`),
    name: `class ${place}`,
    price,
    startTime: starts(40 + place),
    endTime: starts(40.1 + place),
  }));
  const always = Array.from({ length: 7 }, () => ({ day: '', open: '00:01', close: '23:59' }));
  // Shared by products and bookables: claims take 33 percent off, one more source of amounts that
  // need rounding.
  const points = { rewardPrograms: ['points'], rewardClaimable: true, rewardCost: 1, rewardPercentageDiscount: 33 };
  await documents.write(
    Object.entries(places).map(([id, own]) =>
      merge(`${locationsPath}/${id}`, { ...newLocation('UTC'), ...own, id, name: id, openingHours: always, openingHoursTz: 'UTC' }),
    ),
  );
  // Card payments cost 1.75 percent and 0.3 on top, and the code takes off 33.3 percent: on a mat
  // of 19.99 that is 6.65667, which has to be rounded somewhere. The mat includes tax; the book
  // replaces that with `notApplicable`, because its own fields are spread after the shared ones.
  await documents.write([
    merge(checkoutSettingsPath, {
      orderStatus: [{ name: 'new' }],
      allowedPaidOrderingGroups: ['all'],
      allowedUnpaidOrderingGroups: ['all'],
      applyPaymentPercentage: true,
      percentage: 1.75,
      applyPaymentSurchage: true,
      surchage: 0.3,
      instorePaymentMethods: ['cash'],
      discountCodes: [newDiscountCode({ code: 'THIRD', percentage: 33.3 })],
    }),
    merge(`${programsPath}/points`, newRewardProgram({ name: 'points' })),
    merge(`${shippingMethodsPath}/post`, { ...newShippingMethod(Object.keys(places)), id: 'post', price: 7.7, gst: 'inclusive' }),
    ...[
      { id: 'mat', price: 19.99 },
      { id: 'book', price: 33.35, gst: 'notApplicable' },
    ].map((own) =>
      merge(`products/${own.id}`, { ...newProduct(), ...points, title: own.id, gst: 'inclusive', ...own, basePrice: own.price }),
    ),
  ]);
  const owner = await business.owner();
  for (const [id, { currency }] of Object.entries(places)) {
    const { body: product } = await call('stripeExpressApp/product/add', { name: id }, owner);
    // The plan's amount is in cents, 1999, and must match the price of 19.99 in the subscribable
    // written below, which refers to the plan by its id.
    const terms = { productid: product.id, currency, interval: 'week', amount: 1999, nickname: id };
    const { body: plan } = await call('stripeExpressApp/product/addplan', terms, owner);
    const shared = { ...newBookable(), ...points, gst: 'inclusive', availableAt: id, autoConfirm: true, inappPayment: 'optional' };
    // Yoga has fixed dates and may be booked twice, as four of the nine kinds of sale include
    // class '1' for the same member. Advice is booked at a chosen time, and half is given back
    // when the member cancels.
    await documents.write([
      merge(`${bookablesPath}/yoga-${id}`, {
        ...shared,
        name: 'yoga',
        type: 'recurring',
        allowDoubleBook: true,
        recurringOptions: { bookableItems: dates },
      }),
      merge(`${bookablesPath}/advice-${id}`, {
        ...shared,
        name: 'advice',
        type: 'ongoing',
        allowUserCancel: true,
        autoRefundOnUserCancelPercentage: 50,
        ongoingOptions: {
          baseIntervalMins: 30,
          bookableItems: [{ id: 'talk', name: 'talk', price: 41.35, bookingLength: 1, rewardClaimable: true }],
        },
      }),
      merge(`${subscribablesPath}/${id}`, {
        ...newSubscribable(),
        id,
        title: id,
        availableAt: id,
        stripePlanId: plan.id,
        plans: [{ ...newPlan(), name: id, price: 19.99, interval: 'week', stripePlanId: plan.id }],
      }),
    ]);
  }
  return { business, owner, starts };
}

test('after a fortnight of selling in two currencies, all books agree to the cent', async () => {
  const { business, owner, starts } = await openStudio();
  // Ties the business made by `openStudio` to this test, so that it is disposed of when the test
  // ends, also after a failed assertion.
  await using _ = business;
  const { call, clock, documents } = business;
  const staff = await business.member('staff');
  const sam = business.connect(staff).business;
  // The setup stores a single code, so the first one is the 33.3 percent.
  const third = checkoutSettings(documents).discountCodes[0]!;
  const shippingMethod = documents.read(`${shippingMethodsPath}/post`) as ShippingMethodRecord;
  const locations = Object.keys(places).map((id) => documents.read(`${locationsPath}/${id}`) as LocationRecord);

  // Gives back `amount` cents or, without one, whatever is left. The record is read again for each
  // call, so a second refund starts from what the first one left.
  const refund = async (kind: Sold, { id, uid }: Data, amount?: number) => {
    const record = documents.read(`${kind}/${id}`)!;
    const refunded = record['refundedAmount'] ?? 0;
    // Both sides are turned into cents before subtracting, which avoids fractions of a cent. An
    // order's price already includes its fee, while a booking's fee is stored beside the item
    // price and has to be added; it counts as 0 where there is none.
    const left =
      toCents(kind === 'orders' ? record['price'] : sum([record['bookableItem'].price, record['inappFeesApplied'] ?? 0])) -
      toCents(refunded);
    assert.equal((await call('stripeExpressApp/sales/refund', { kind, id, uid, refunded, amount: amount ?? left }, owner)).status, 200);
  };

  /** Staff sell a mat and a class, with a code, by card or in cash. */
  async function sellAtTill({ uid, email }: Person, location: LocationRecord, isCard: boolean) {
    const yoga = documents.read(`${bookablesPath}/yoga-${location.id}`) as BookableRecord;
    const mat = documents.read('products/mat') as never;
    // The same product appears on two lines, two mats with the code and one and a half without, so
    // that the discount must stay on its own line. The id is made in advance, because the card
    // charge names the sale before any record exists.
    const sale = {
      id: sam.newId(),
      location: location.id,
      locations,
      settings: checkoutSettings(documents),
      note: null,
      cart: [withCode(productLine(mat, 2, location.taxRate), third), productLine(mat, 1.5, location.taxRate)],
      bookingCart: [bookingLine(yoga, itemsOf(yoga)[1]!, null)],
      shippingMethod,
      shippingAddress: null,
      customer: { uid, email, firstName: null, lastName: null, phone: null, photo: null },
    };
    // Without settings no card fee is worked out, which is what a cash sale needs.
    const { price, inappFee } = totalOf(sale, isCard ? sale.settings : null);
    let payment: PosPayment = { method: 'cash', paid: true, stripePaymentIntentId: null };
    if (isCard) {
      const [card] = (await call('stripe/methods/list', { uid }, staff)).body.data;
      // Staff make the call, but the uid and the card are the customer's.
      const charge = { uid, amount: toCents(price), paymentMethodId: card.id, saleId: sale.id, location: location.id };
      const { body } = await call('stripe/intents/payment/pos', charge, staff);
      payment = { method: 'stripe', paid: true, stripePaymentIntentId: body.id };
    }
    // One sale becomes an order and its bookings, and the batch writes them together.
    const { order, bookings } = recordsOf({ ...sale, payment, inappFee });
    const batch = sam.batch();
    setCopies(batch, 'orders', order!);
    for (const booking of bookings) setCopies(batch, 'bookings', booking);
    await batch.commit();
  }

  async function sellFor(location: LocationRecord) {
    const person = await business.member();
    const { uid } = person;
    // A hundred points are plenty for the few claims made in the fortnight, so a purchase with
    // points doesn't run short.
    await documents.write([merge(`users/${uid}`, { activeLocation: location.id }), merge(balancesPath(uid), { points: 100 })]);
    const { database, fill, order, book } = buying(business, person, location.id);
    const planId = documents.read(`${subscribablesPath}/${location.id}`)!['stripePlanId'];
    const subscriptionId = await payForPlan(business, person, planId, new Date(2032, 0));
    // The record points to the subscription that has just been paid for, so the payment has to
    // come first.
    const its = { id: database.newId(), subscriptionId, customerId: null, planId, location: location.id, shippingAddress: null };
    const batch = database.batch();
    setCopies(
      batch,
      'subscriptions',
      newSubscription(documents.read(`users/${uid}`) as UserRecord, documents.read(`${subscribablesPath}/${location.id}`) as never, its),
    );
    await batch.commit();

    const advice = `advice-${location.id}`;
    // Nothing is sold yet: these are functions, and the day loop picks one by its position. Adding
    // or removing one shifts which sales are repeated, and with that the number of cash invoices
    // checked at the end.
    const things: (() => Promise<unknown>)[] = [
      async () => {
        // One product with tax and one without in the same order, with a code and with shipping.
        for (const id of ['mat', 'book']) await fill(id, 1);
        await order({ discountCode: third, shippingMethod });
      },
      () => book(`yoga-${location.id}`),
      async () => {
        await fill('mat', 3);
        // Ordered without paying; staff then take cash, and 10.01 of it is given back.
        const sent = await order({ shippingMethod }, { isPaid: false });
        await updateCopies(sam, 'orders', sent, { paymentType: 'cash', paid: true, paidAt: clock.now() });
        await refund('orders', sent, 1001);
      },
      async () => {
        const [booking] = await book(advice, { time: starts(30), withPoints: true });
        await updateCopies(database, 'bookings', booking!, { status: 'cancelled', cancelledBy: 'user' });
        // The cancellation sets off a refund of its own. It must have been written before `refund`
        // reads the record, or the amount left would be too high.
        await documents.settled();
        await refund('bookings', booking!);
      },
      () => sellAtTill(person, location, true),
      async () => {
        await fill('mat', 1.5);
        const [first] = [await order({}, { rewardFor: 'mat' })];
        // Two partial refunds in a row, 3.33 and 3.34, have to add up on the same order.
        await refund('orders', first, 333);
        await refund('orders', first, 334);
      },
      async () => {
        // Three classes in one payment, at 9.99, 25 and 12.55 before the code. One booking is
        // refunded in full and another by 5 cents, so refunds must find their share of a charge
        // that covers several records.
        const classes = await book(`yoga-${location.id}`, { discountCode: third, items: ['0', '1', '3'] });
        await refund('bookings', classes[1]!);
        await refund('bookings', classes[2]!, 5);
      },
      () => sellAtTill(person, location, false),
      () => book(advice, { time: starts(31), discountCode: third }),
    ];
    return { person, things };
  }

  // In the order of `locations`, since the final loop looks up the member by the same index.
  const selling = [await sellFor(locations[0]!), await sellFor(locations[1]!)];
  for (let date = 0; date < 14; date++) {
    // The second place is one step ahead: on date 0 it starts with the second sale. With nine
    // sales and fourteen dates the list wraps around, so five of them happen twice in each place.
    for (const [place, { things }] of selling.entries()) await things[(date + place) % things.length]!();
    // London's tax drops from 20 to 5 after the sales of that date, so its books hold sales made
    // under both rates.
    if (date === 7) await documents.write([merge(`${locationsPath}/london`, { taxRate: 5 })]);
    clock.move({ days: 1 });
    // Work that falls due on the new day, such as a weekly renewal, is finished before the next
    // sale.
    await allDone(business);
    // Signs everybody in again after the clock has moved. The new values are copied into the same
    // objects, because the sales prepared above still hold on to them.
    for (const one of [owner, staff, ...selling.map(({ person }) => person)]) Object.assign(one, await business.signIn(one));
  }

  const all = (kind: Sold) => documents.query({ collection: kind, where: [], order: [] }) as (Data & { id: string })[];
  // `sold` reads the archive collections, so a sale left out here would be missing from the
  // comparison.
  for (const kind of ['orders', 'bookings'] as const) for (const sale of all(kind)) await archiveCopies(sam, kind, sale);
  const charges: StripeCharge[] = [];
  // Each page starts after the last charge received; the first request has no such id.
  for (let more = true; more;) {
    const { body } = await call('stripeExpressApp/charges/getAll', { startingAfter: charges.at(-1)?.id }, owner);
    charges.push(...body.data);
    more = body.has_more;
  }
  // Subtracts in whole cents before converting, charge by charge.
  const keptIn = (some: StripeCharge[]) => sum(some.map(({ amount, amount_refunded }) => fromCents(amount - amount_refunded)));

  for (const [place, { id, currency }] of locations.entries()) {
    // Read after the selling, so London comes with its new rate. `taxRateOf` gets the sale as well
    // as the location, as the current rate alone can't fit sales from before the change.
    const location = documents.read(`${locationsPath}/${id}`) as LocationRecord;
    // Both places share the archive collections, and the currency separates them.
    const sold = (kind: Sold) => {
      const records = documents.query({
        collection: `${kind}Archive`,
        where: [{ field: 'currency', op: '==', value: currency }],
        order: [],
      });
      for (const record of records)
        assert.deepEqual(documents.read(copiesOf(kind, record as never).member!), record, 'the member has the same');
      return records;
    };
    const [orders, bookings] = [sold('orders') as OrderRecord[], sold('bookings') as BookingRecord[]];
    const invoices: Invoice[] = [
      ...orders.map((one) => orderInvoice(one, location)),
      ...bookings.map((one) => bookingInvoice(one, location)),
    ];
    for (const { rows, total } of invoices) assert.equal(sum(rows.map(({ amount }) => amount)), total, 'the rows of an invoice add up');
    const revenue = {
      orders: (order: Data) => revenueOfOrder(order as OrderRecord, taxRateOf(order, location), false),
      bookings: (booking: Data) => revenueOfBooking(booking as BookingRecord, taxRateOf(booking, location), false),
    };
    // Orders and bookings have tables of their own; `reported` adds up the row of a method across
    // the two.
    const reports = [
      paymentMethodTable<Data>(orders, ['cash'], revenue.orders),
      paymentMethodTable<Data>(bookings, ['cash'], revenue.bookings),
    ];
    const reported = (method: string, figure: 'net' | 'gst') =>
      sum(reports.map((rows) => rows.find(({ name }) => name === method)!.sums[0]![figure]));

    /** The columns of the report's file, read back. */
    const inFile = (kind: Sold, records: readonly Data[], method: string) => {
      // Writes the export as text and reads it back with the parser used for importing people, so
      // headings, quoting and number formats are covered along with the figures.
      const { columns, rows } = presetFor(
        kind,
        records.map((one) => ({ ...one, revenue: revenue[kind](one) })),
      )!;
      const text = [
        csvLine(columns.map(([heading]) => heading)),
        ...rows!.map((row) => csvLine(columns.map(([, key]) => valueOf(row, key)))),
      ];
      const [headings, ...lines] = parseCSV(text.join('\r\n'));
      // Finds a column by its heading, given the different names it has in the two files, such as
      // `payment_type` and `payment_method`.
      const cell = (line: string[], ...names: string[]) => line[headings!.findIndex((heading) => names.includes(heading))]!;
      const chosen = lines.filter((line) => cell(line, 'payment_type', 'payment_method') === method);
      // Refunds go in as negative numbers, so that a plain sum gives what was kept.
      return {
        net: chosen.flatMap((line) => [Number(cell(line, kind === 'orders' ? 'price' : 'price_paid')), -Number(cell(line, 'refunded'))]),
        gst: chosen.map((line) => Number(cell(line, 'tax'))),
      };
    };

    for (const method of ['stripe', 'cash']) {
      // Invoices say `card` where the reports and files say `stripe`.
      const own = invoices.filter(({ paymentMethod }) => paymentMethod === (method === 'stripe' ? 'card' : method));
      // Guards against comparing next to nothing. Cash just reaches four: the order settled in
      // cash comes up twice, and the cash sale at the till gives an order and a booking.
      assert.ok(own.length > 3, method);
      const kept = sum(own.flatMap(({ total, refunded }) => [total, -refunded]));
      const files = [inFile('orders', orders, method), inFile('bookings', bookings, method)];
      assert.deepEqual([reported(method, 'net'), sum(files.flatMap(({ net }) => net))], [kept, kept], `${method} in ${id}`);
      // Tax shrinks with what was given back: with a total of 22, tax of 2 and 11 refunded, 2 × 11
      // / 22 leaves 1. A total of 0 short-circuits to 0, where the division would give NaN.
      // `payable` is applied per invoice, before adding up.
      const tax = sum(own.map(({ tax, total, refunded }) => payable(total && (tax * (total - refunded)) / total)));
      assert.deepEqual([reported(method, 'gst'), sum(files.flatMap(({ gst }) => gst))], [tax, tax], `tax on ${method} in ${id}`);
      // Cash never reaches the card service. Charges with an invoice belong to the subscriptions,
      // which are compared further down.
      if (method === 'stripe')
        assert.equal(keptIn(charges.filter((one) => one.currency === currency && !one.invoice)), kept, `cards in ${id}`);
    }

    const { person } = selling[place]!;
    const renewals = charges.filter((one) => one.currency === currency && one.invoice);
    const payments = documents.query({
      collection: 'subscriptionPayments',
      where: [{ field: 'uid', op: '==', value: person.uid }],
      order: [],
    });
    const paid = await Promise.all(
      renewals.map(async (charge) => {
        const { body } = await call('stripeExpressApp/invoice', { invoiceId: charge.invoice }, person);
        return subscriptionInvoice(charge, body, {}, location.openingHoursTz);
      }),
    );
    // A weekly plan over fourteen days is paid three times: at the start, after one week and after
    // two.
    assert.deepEqual([paid.length, sum(paid.map(({ total }) => total))], [3, keptIn(renewals)]);
    // Sorted on both sides, because charges and stored payments needn't come in the same order.
    assert.deepEqual(paid.map(({ tax }) => tax).sort(), payments.map(({ taxIncluded }) => taxIncluded).sort());
  }
});
