/*
 * Places orders and bookings for one person by running the app's own cart, selection and total
 * functions against a test business. `fill` puts products in the stored cart, `order` turns that
 * cart into an order record, and `book` turns a choice of items into booking records. Both end in
 * `store`, which has the server check the sale, takes the payment, writes the copies and then
 * reports them for rewards. Prices, settings, tax rates and balances are read at the time of each
 * purchase, so changes made between two purchases count.
 */
import assert from 'node:assert/strict';
import { type BookableRecord, bookablesPath, itemsOf } from '#domain/bookables';
import { type BookingRecord, claimsFor } from '#domain/bookings';
import { cartPath, chosenCart, newLine } from '#domain/cart';
import { cardFees } from '#domain/checkout';
import type { Owned } from '#domain/copies';
import type { DiscountCode } from '#domain/discounts';
import { encode } from '#domain/encoding';
import { locationsPath } from '#domain/locations';
import { sum, toCents } from '#domain/money';
import { type CartLineRecord, type OrderChoices, type OrderRecord, lineTax, newOrder, orderTotals } from '#domain/orders';
import { type RewardTalliesRecord, balancesPath } from '#domain/rewards';
import { bookingsOf, partsOf, subtotalOf } from '../../app/bookings/member/selection.ts';
import { setCopies } from '../../app/core/update-copies.ts';
import { CartStore } from '../../app/orders/cart-store.ts';
import { checkoutSettings } from '../../server/checkout/buyers.ts';
import { programsOf } from '../../server/rewards/stamps.ts';
import type { Sold } from '../../server/sales/guard-copies.ts';
import { firstLocation } from '../../server/seed/documents.ts';
import type { Person, testBusiness } from '../business.ts';

interface Booking {
  time?: Date | null;
  /** Several classes at once; without them, all. */
  items?: string[];
  discountCode?: DiscountCode | null;
  withPoints?: boolean;
}

/** Buys as a member's app does: what is charged and stored is what its pages work out. */
export function buying(business: Awaited<ReturnType<typeof testBusiness>>, person: Person, location = firstLocation) {
  const { call, clock, documents, pay } = business;
  const { uid, email } = person;
  const database = business.connect(person).business;
  const carts = new CartStore(database);
  // Somebody without a balances document counts as having no points.
  const balances = () => (documents.read(balancesPath(uid)) ?? {}) as RewardTalliesRecord;
  const feesFor = (amount: number) => cardFees(amount, checkoutSettings(documents));

  /** Without an amount, nothing is paid. */
  async function store(kind: Sold, records: readonly Owned[], amount?: number) {
    // Stays empty when the amount is missing or 0, so the records are then stored without a
    // payment id.
    let paid = {};
    if (amount) {
      // The check takes cents and `pay` takes the plain amount: 36.5 is checked as 3650. A message
      // from the check fails the test before any money moves.
      const asked = { kind, amount: toCents(amount), records: encode(records) };
      assert.deepEqual((await call('stripeExpressApp/sales/check', asked, person)).body, { message: null });
      paid = { paymentIntentId: await pay(person, amount) };
    }
    // One batch holds all records of the purchase, and they share a single payment id.
    const batch = database.batch();
    for (const record of records) setCopies(batch, kind, { ...record, ...paid });
    await batch.commit();
    // The server gets just kind and id here, so the records have to be committed first.
    for (const { id } of records) await call('stripeExpressApp/rewards/stored', { kind, id }, person);
  }

  return {
    database,

    async fill(id: string, quantity: number) {
      await carts.add(uid, newLine((await database.doc(`products/${id}`).get()) as never, quantity));
    },

    async order(
      choices: OrderChoices = {},
      { rewardFor, isPaid = true }: { rewardFor?: string; isPaid?: boolean } = {},
    ): Promise<OrderRecord> {
      const stored = (await database.collection(cartPath(uid)).get()) as CartLineRecord[];
      // Without `rewardFor` no line is switched to points, and the cart is priced without a claim.
      const reward = stored.find((line) => line.product.id === rewardFor);
      const chosen = reward ? { [reward.id!]: { rewardActive: 'points', discountActive: null } } : {};
      const cart = chosenCart(stored, chosen, programsOf(documents), balances());
      const taxRate = documents.read(`${locationsPath}/${location}`)!['taxRate'];
      const { total, tax, shipping, discount } = orderTotals(cart, { ...choices, location, taxRate });
      // An order that isn't paid yet carries no card fee, and its payment type stays null until
      // somebody settles it.
      const fees = isPaid ? feesFor(total) : 0;
      const { discountCode = null, shippingMethod = null } = choices;
      // The price includes the fee, and the tax is stored line by line at the rate of the moment.
      const record = newOrder({
        id: database.newId(),
        uid,
        email,
        location,
        time: clock.now(),
        notes: null,
        status: 'new',
        price: sum([total, fees]),
        cart: cart.map((line) => ({ ...line, tax: lineTax(line, taxRate) })),
        taxIncluded: tax,
        discountCode,
        shippingRequired: false,
        shippingPrice: shipping,
        shippingMethod,
        shippingAddress: null,
        discountApplied: discount,
        inappFeesApplied: fees,
        paid: isPaid,
        paymentType: isPaid ? 'stripe' : null,
      });
      await store('orders', [record], isPaid ? record.price : undefined);
      return record;
    },

    async book(id: string, { time = null, items, discountCode = null, withPoints = false }: Booking = {}): Promise<BookingRecord[]> {
      const bookable = documents.read(`${bookablesPath}/${id}`) as BookableRecord;
      const chosen = itemsOf(bookable).filter((item) => !items || items.includes(item.id));
      // Claims depend on the current balance, so they are worked out per booking; null means that
      // no points are used.
      const claims = withPoints ? claimsFor(programsOf(documents), bookable, chosen, balances()) : null;
      const selection = { bookable, items: chosen, time };
      const choices = { number: 1, discountCode, claims };
      const parts = partsOf(selection, choices);
      // The fee is worked out once, on the subtotal of all parts, because they are paid together.
      const [price, fees] = [subtotalOf(parts), feesFor(subtotalOf(parts))];
      // A single part can hold the whole payment, such as 36 + 0.5 = 36.5. With several parts no
      // one record stands for the full sum, so `paymentAmount` is null and no fee is passed in
      // `own`.
      const amounts = parts.length > 1 ? { paymentAmount: null } : { paymentAmount: sum([price, fees]), inappFeesApplied: fees };
      const own = { uid, email, location, sentAt: clock.now(), paid: true, paymentMethod: 'stripe', ...amounts };
      const records = bookingsOf(selection, parts, choices, own, () => database.newId());
      // What is charged is the sum for all the records, not the price of one.
      await store('bookings', records, sum([price, fees]));
      return records;
    },
  };
}
