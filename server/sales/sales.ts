/** What members' apps may write when they buy. Staff and the backend aren't limited. */

import { copiesOf } from '#domain/copies';
import { type Data, DocumentError, type Write, newId } from '#domain/documents';
import { decode, isMap } from '#domain/encoding';
import { cardMethod, tooMuchAtOnce } from '#domain/payments';
import { type Business, CallError } from '../business.ts';
import { answerChecks } from './booking-checks.ts';
import { buyer } from '../checkout/buyers.ts';
import { limitsOf } from '../documents/connection.ts';
import { currencyOf, locationOf } from '../locations/location-of.ts';
import { hasPaid } from '../payments/has-paid.ts';
import { newPayment, pathOf } from '../payments/payment-ledger.ts';
import { countEarlierRenewals, followSales } from './after-sale.ts';
import { guardBookings } from './bookings.ts';
import { guardCarts, lightenCarts, renewCarts } from './cart.ts';
import { codeJudge } from './codes.ts';
import { keepCurrencies } from './currency.ts';
import { type Sold, guardOwnCopies } from './guard-copies.ts';
import { mostLines } from './order-lines.ts';
import { guardOrders } from './orders.ts';
import { showWhatIsOwed } from './owed.ts';
import { Paying } from './paying.ts';
import { noteWhoDidIt } from './staff-history.ts';
import { type SoldLine, seller } from './stock.ts';
import { limitUnpaid } from './unpaid.ts';
import { keepWaitingLists } from './waiting-lists.ts';
import { keepTerms } from './kept-terms.ts';
import { keepTaxes } from './tax.ts';

/**
 * One check may hold up to 100 records. As each becomes two writes and the payment adds one, the
 * largest batch is 201 writes.
 */
const mostRecords = 100;
/** What storing a copy takes besides what the app has sent: where it goes, and the payment. In characters. */
const aroundCopy = 300;

/** Thrown to roll back the dry run. */
const passed = new Error('This would be stored.');

/**
 * What can't be decoded and what is no array both come out as an empty list, so the check function
 * refuses them with its one test of the length.
 */
function listIn(encoded: unknown): Data[] {
  try {
    const list: unknown = decode(String(encoded));
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}

/**
 * Sets up the guards before it adds the functions. The check function relies on this: its dry run
 * finds out only what the registered guards refuse, so a guard added after it could be missed by
 * an early call.
 */
export async function addSales(business: Business) {
  const { clock, documents, functions } = business;
  followSales(business);
  await countEarlierRenewals(business);
  const judgeCode = codeJudge(business);
  guardCarts(documents, judgeCode);
  renewCarts(documents);
  await lightenCarts(business);
  // This one instance is shared: the check begins a reservation in it, the guard below reports
  // payments to it, and the inventory asks it what others hold. With a second instance these would
  // no longer know of each other.
  const paying = new Paying(clock);
  const shop = { clock, documents, judgeCode, paying };
  documents.guard('cardPayments/{id}', ({ before, after }) => {
    // Only a stored payment that turns from unpaid to paid counts. The dry run creates its payment
    // with paidAt already set, so there is no before and it isn't taken for a real one.
    if (before && !before['paidAt'] && after?.['paidAt'] && after['own']) paying.paid(after['uid'], after['amount']);
  });
  guardOrders(shop);
  guardBookings(shop);
  limitUnpaid(documents);
  noteWhoDidIt(documents);
  keepWaitingLists(business, paying);
  showWhatIsOwed(business);
  answerChecks(business, paying);
  await keepTaxes(business);
  await keepCurrencies(business);
  keepTerms(documents);
  guardOwnCopies(documents, 'orders');
  guardOwnCopies(documents, 'bookings');

  functions.add({
    path: 'stripeExpressApp/sales/check',
    who: 'member',
    /**
     * Dry run before a payment: writes the records as if they were paid, with all guards, and rolls back. What they contain stays
     * reserved for the buyer.
     */
    async run({ caller, body }): Promise<{ message: string | null }> {
      const { kind, amount, records } = body;
      // The kind comes from the request, so it is looked up instead of cast. Any other value gives
      // undefined and is refused below.
      const sold = (['orders', 'bookings'] as const).find((one): one is Sold => one === kind);
      const all = listIn(records);
      if (!sold || !Number.isInteger(amount) || !all.length || !all.every(isMap)) {
        throw new CallError(400, 'What is it that is going to be paid?');
      }
      // both copies of all are stored by one message
      const size = 2 * (String(records).length + all.length * aroundCopy);
      // Three records sent in 2,000 characters count as 2 × (2,000 + 3 × 300) = 5,800. Too much is
      // answered as a message, like a refusal by a guard, not thrown.
      if (all.length > mostRecords || size > limitsOf(caller).size) return { message: tooMuchAtOnce };
      const { uid } = caller!;
      const paymentIntentId = newId();
      const now = clock.now();
      // The location of the first record decides the currency of the whole payment.
      const currency = currencyOf(documents, { location: all[0].location, uid });
      const payment = newPayment({ uid, amount, currency, begunAt: now, paidAt: now });
      const writes = all.flatMap((record: Data): Write[] => {
        // The fields after the spread replace what the app has sent, so a record can't name
        // another buyer or payment. The field for the method differs: paymentType in orders,
        // paymentMethod in bookings.
        const data = {
          ...record,
          id: newId(),
          uid,
          paid: true,
          paymentIntentId,
          [sold === 'orders' ? 'paymentType' : 'paymentMethod']: cardMethod,
        };
        // Here business is a path and hides the outer business. There is a member's path because
        // uid is set above.
        const { business, member } = copiesOf(sold, data);
        return [business, member!].map((path) => ({ type: 'set', path, data }));
      });
      // in the dry run they have paid
      const payer = { hasPaid: hasPaid(documents, uid), amount };
      // Runs inside the write, while the new records can still be read as the guards have left
      // them. Only the business's copies are taken, or everything would be reserved twice. The
      // reservation is kept in paying, not in the documents, so the rollback doesn't undo it.
      const stop = () => {
        const kept = writes.flatMap(({ path }) => (path.startsWith(`${sold}/`) ? (documents.read(path) ?? []) : []));
        paying.begin(uid, sold, kept, payer);
        throw passed;
      };
      try {
        await documents.write([{ type: 'set', path: pathOf(paymentIntentId), data: payment }, ...writes], stop, caller);
      } catch (error) {
        if (error instanceof DocumentError) return { message: error.message };
        // The dry run succeeds by throwing: passed is recognised by identity, so it must stay one
        // shared object. Other errors go on to the caller.
        if (error !== passed) throw error;
      }
      return { message: null };
    },
  });

  functions.add({
    path: 'stripeExpressApp/sales/left',
    who: 'member',
    /** The payment was cancelled, so the reservation ends. */
    run: ({ caller }) => void paying.end(caller!.uid),
  });

  functions.add({
    path: 'stripeExpressApp/product/inventory',
    who: 'member',
    /** Which lines of a cart are in stock, and how many there are of those that want more. */
    run({ caller, body }) {
      const { cart, activeLocation } = body;
      if (!Array.isArray(cart) || cart.length > mostLines) throw new CallError(400, 'Which cart is it?');
      const { uid } = caller!;
      const location = locationOf(documents, { location: activeLocation, uid });
      // What the caller has reserved is left out of the count, or their own started payment would
      // make their cart look sold out.
      const sell = seller(documents, location, buyer(documents, uid).groups, paying.others(uid, 'orders'));
      return cart.map((line) => {
        // Null means that there is enough, a number is how many there are: a line that wants 3 of
        // 2 gets valid false and left 2. A line without a product gets 0.
        const left = isMap(line?.product) ? sell(line as SoldLine) : 0;
        return { id: line?.id ?? null, valid: left === null, left };
      });
    },
  });
}
