/** Purchase history: keeps each person's `lastPurchase` and tells them when an order is shipped. */

import { cameToNothing } from '#domain/bookings';
import { copiesOf } from '#domain/copies';
import type { Data, Write } from '#domain/documents';
import { amountIn } from '#domain/money';
import { type OrderRecord, orderTitle } from '#domain/orders';
import { cameBack, isCalledOff } from '#domain/refunds';
import type { Business, Change, Documents } from '../business.ts';
import { checkoutSettings } from '../checkout/buyers.ts';
import { changeDataOnce } from '../data-change.ts';
import { inBatches } from '../in-batches.ts';
import { messageTo } from '../messages/member-message.ts';

/**
 * How records of one collection count as purchases. `madeAt` names the field with their time. A
 * kind without `isGone` stays a purchase for good.
 */
interface Purchase {
  madeAt: string;
  /** Whether it had a price, before discounts and rewards. */
  hadPrice(record: Data): boolean;
  /** Whether it was cancelled and refunded completely. */
  isGone?(record: Data): boolean;
}

const anyOf = (...amounts: unknown[]) => amounts.some((amount) => amountIn(amount) > 0);

const purchases = {
  orders: {
    madeAt: 'time',
    // An order made free still counts: with a price of 0 and a discount of 10, `anyOf` finds the
    // 10. Cart lines are looked at too, and a cart that isn't a list counts as empty.
    hadPrice: ({ price, discountApplied, cart }) =>
      anyOf(price, discountApplied, ...(Array.isArray(cart) ? cart : []).flatMap((line) => [line?.price, line?.discount])),
    isGone: cameBack,
  },
  bookings: {
    madeAt: 'sentAt',
    hadPrice: ({ bookableItem, discountApplied }) => anyOf(bookableItem?.price, discountApplied),
    // Three things must hold: the booking came to nothing, the money is back or was never paid,
    // and claims that were taken have been returned. With 15 refunded of a paid price of 20 it is
    // still a purchase; with 20 it is gone, unless claims were taken and no points came back.
    isGone: (booking) => {
      const { paid, bookableItem, refundedAmount, claimsTaken, refundedPoints } = booking;
      const hasBack = !paid || amountIn(refundedAmount) >= amountIn(bookableItem?.price);
      return cameToNothing(booking) && hasBack && (!claimsTaken || amountIn(refundedPoints) > 0);
    },
  },
  subscriptions: { madeAt: 'created', hadPrice: () => true },
  subscriptionPayments: { madeAt: 'date', hadPrice: ({ invoice }) => anyOf(invoice?.data?.object?.amount_paid) },
} satisfies Record<string, Purchase>;
/**
 * `satisfies` checks the entries but keeps their names, so this is the union of the table's keys.
 * `followSales` goes through the same keys, so a new entry is followed without further code.
 */
type Kind = keyof typeof purchases;

/** When something was bought; null if it doesn't count as a purchase. */
const boughtAt = (kind: Kind, record: Data, now: Date): Date | null => {
  // The wider type lets `isGone` be read for kinds that don't have it.
  const { madeAt, hadPrice, isGone }: Purchase = purchases[kind];
  if (!hadPrice(record) || isGone?.(record)) return null;
  const time: unknown = record[madeAt];
  // a record that comes back from the archive keeps its time
  return time instanceof Date && time < now ? time : now;
};

/** To be called in the guard of a sale, so that a "first purchase" discount can't be used twice in one batch. */
export function notePurchase(documents: Pick<Documents, 'read'>, kind: Kind, record: Data, now: Date): Write[] {
  // Only ever moves `lastPurchase` forward: an older or equal time gives no write. Somebody
  // without the field gets it, since comparing undefined with a date is false. `lookAgain` is what
  // may set it back.
  const person = record['uid'] ? documents.read(`users/${record['uid']}`) : null;
  const lastPurchase = boughtAt(kind, record, now);
  if (!person || !lastPurchase || person['lastPurchase'] >= lastPurchase) return [];
  return [{ type: 'update', path: `users/${person['id']}`, changes: [['lastPurchase', lastPurchase]] }];
}

/** Up to version 6.1, what members paid each month was no purchase. */
export async function countEarlierRenewals(business: Business) {
  const { clock, documents, jobs } = business;
  const kind = 'subscriptionPayments';
  const job = 'renewals as purchases';
  // The handler is registered on each call, while only the scheduling below is wrapped in
  // `changeDataOnce`. A job that is still waiting thus finds its handler.
  jobs.handle(job, async () => {
    const now = clock.now();
    const last = new Map<string, Data>();
    for (const collection of [kind, `${kind}Archive`]) {
      await inBatches(await documents.seek({ collection, where: [], order: [] }), (path) => {
        const payment = documents.read(path);
        // Keeps the latest payment for each person. The comparison is negated so that the first
        // one gets in: undefined > date is false.
        if (payment && boughtAt(kind, payment, now) && !(last.get(payment['uid'])?.['date'] > payment['date']))
          last.set(payment['uid'], payment);
      });
    }
    // Written only after both collections have been read, so there is one write at most for each
    // person. `notePurchase` still compares with what they have bought otherwise.
    for (const payment of last.values()) await documents.write(notePurchase(documents, kind, payment, now));
  });
  await changeDataOnce(business, 'sales:renewals as purchases', () => jobs.schedule({ kind: job, key: '', at: clock.now() }));
}

/** Reacts to sales, whoever made them. */
export function followSales(business: Business) {
  const { documents, outbox } = business;
  /** Computes the last purchase again after one was cancelled, or paid after all. */
  async function lookAgain(uid: string, now: Date) {
    const where = [{ field: 'uid', op: '==' as const, value: uid }];
    // Stays null if no purchase is left, and is then stored as such, so that the person has no
    // last purchase again.
    let last: Date | null = null;
    for (const kind of Object.keys(purchases) as Kind[]) {
      // With an empty id the paths end in a slash, which `slice` cuts off below to get the
      // collection. A kind may have no archive, hence the check there.
      const { business, archive } = copiesOf(kind, { id: '' });
      for (const folder of [business, archive]) {
        for (const path of folder ? await documents.seek({ collection: folder.slice(0, -1), where, order: [] }) : []) {
          const record = documents.read(path);
          const time = record && boughtAt(kind, record, now);
          if (time && (!last || time > last)) last = time;
        }
      }
    }
    await documents.write([{ type: 'update', path: `users/${uid}`, changes: [['lastPurchase', last]] }]);
  }

  for (const kind of Object.keys(purchases) as Kind[]) {
    const { isGone }: Purchase = purchases[kind];
    const { business, archive } = copiesOf(kind, { id: '{id}' });
    // Serves as the condition and again for the writes, so the person is read anew when the
    // reaction runs. If a guard has already noted this purchase, the times are equal and nothing
    // happens.
    const purchase = ({ before, after, time }: Change) => (!before && after ? notePurchase(documents, kind, after, time) : []);
    const note = (change: Change) => documents.write(purchase(change));
    documents.react(`last purchase by ${kind}`, business, note, (change) => purchase(change).length > 0);
    if (!isGone) continue;
    // Both copies are watched because a refund can come before or after archiving. A change counts
    // in either direction, while a record that is new in a folder counts only if it is called off.
    for (const pattern of [business, archive!]) {
      // what comes into the archive as before tells nothing new
      const goes = ({ before, after }: Change) => !!after && (before ? isGone(before) !== isGone(after) : isCalledOff(after));
      const look = async ({ after, time }: Change) => {
        // The person may have been deleted since, and an update needs a document to change.
        const person = after?.['uid'] ? documents.read(`users/${after['uid']}`) : null;
        if (person) await lookAgain(person['id'], time);
      };
      documents.react(`purchases without ${pattern} that are gone`, pattern, look, goes);
    }
  }

  const tellShipped = async ({ after }: Change) => {
    // Settings are read when the order is shipped, not at startup, so a changed text applies at
    // once.
    const { shippingNotify, shippingNotificationMessage: text } = checkoutSettings(documents);
    const message = shippingNotify && text ? messageTo(business, after!['uid'], text, '/purchases') : null;
    if (message) await outbox.send(message);
  };
  const tellCancelled = async ({ after }: Change) => {
    const text = `Your order has been cancelled: ${orderTitle(after as OrderRecord)}.`;
    const message = messageTo(business, after!['uid'], text, '/purchases');
    if (message) await outbox.send(message);
  };
  // `handedOut` has to be exactly false: an archived order without the field sends no message.
  const isCancelled = ({ before, after }: Change) => !before && !!after?.['uid'] && after['handedOut'] === false && isCalledOff(after);
  documents.react('orders that staff have cancelled', 'ordersArchive/{id}', tellCancelled, isCancelled);
  // Needs an earlier state that wasn't shipped, so an order that arrives in the archive already
  // shipped isn't told a second time. The archive is followed too, as orders can be shipped from
  // there.
  const isShipped = ({ before, after }: Change) => !!before && !before['shipped'] && !!after?.['shipped'] && !!after['uid'];
  documents.react('orders that are shipped', 'orders/{id}', tellShipped, isShipped);
  documents.react('archived orders that are shipped', 'ordersArchive/{id}', tellShipped, isShipped);
}
