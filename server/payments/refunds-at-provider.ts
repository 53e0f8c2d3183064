import type { BookingRecord } from '#domain/bookings';
import type { Write } from '#domain/documents';
import { fromCents, sum } from '#domain/money';
import { type Refundable, paymentIn } from '#domain/refunds';
import type { Business, Documents } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import type { OpenRefund } from './card-refunds.ts';
import type { Cards } from './cards.ts';
import { eachDay } from './each-day.ts';
import { saleIn } from './find-sale.ts';
import { paymentOf as renewalOf } from './invoice-taxes.ts';
import { type CardPayment, isUsed, nameFor, paymentOf, refundNote, refundPath, toldBack } from './payment-ledger.ts';
import type { RefundedCharge } from './provider.ts';

const day = 24 * 60 * 60 * 1000;
/** A bank may send a refund back until then. */
const month = 30 * day;

type Parts = Pick<Business, 'clock' | 'documents'>;

function salesOf(documents: Documents, { uid, uses }: CardPayment) {
  return Object.keys(uses).flatMap((path) => {
    const [kind, id] = path.split('/') as [Refundable, string];
    const record = saleIn(documents, { kind, id, uid });
    return record ? [{ kind, record, isOff: (record as BookingRecord).status === 'cancelled', left: paymentIn(kind, record).left }] : [];
  });
}

/**
 * What is still to be made of a refund for a sale, in cents. What staff have given back of it at the provider itself counts, unless it may
 * have been for something else that was paid together with it: nobody gets less for that.
 */
export function stillToGive(documents: Documents, refund: OpenRefund, charge: Pick<RefundedCharge, 'amount' | 'amount_refunded'>): number {
  const { payment: paid, amount = 0, name, sale } = refund;
  const payment = paymentOf(documents, paid)!;
  const where = [{ field: 'payment', op: '==' as const, value: paid }];
  const open = documents.query({ collection: 'cardRefunds', where, order: [] }) as OpenRefund[];
  // The ledger has those of staff once they are made, and all others before. What else may have been made counts as made
  const unknown = open.map(({ amount = 0, askedAt, ...one }) => {
    const isMade = one.name === name || !!askedAt;
    return one.sale ? (isMade ? amount : 0) : isMade ? 0 : -amount;
  });
  const forOthers = salesOf(documents, payment).map(({ kind, record: { id }, left }) =>
    id === sale?.id || nameFor(payment['id'], `${kind}/${id}`) === name ? 0 : left,
  );
  const missing = sum([toldBack(payment, charge), -charge.amount_refunded, ...unknown, ...forOthers]);
  return Math.min(amount, Math.max(0, missing));
}

/** Notes what staff have given back of a sale at the provider itself. */
export function refundsNoted(
  { clock, documents }: Parts,
  { payment: id, refundedAt, ...charge }: Omit<RefundedCharge, 'invoice'>,
): Write[] {
  const isOld = clock.now().getTime() - refundedAt.getTime() > day;
  const payment = paymentOf(documents, id);
  if (!payment || !isUsed(payment) || payment.givenBack) return [];
  const cents = sum([charge.amount_refunded, -toldBack(payment, charge)]);
  // what staff are refunding here is noted once it is back
  if (cents < 1 || Object.keys(payment.uses).some((path) => documents.read(refundPath(path)))) return [];
  let left = cents;
  // Several sales may share a payment: then those that were cancelled are meant first
  const told = salesOf(documents, payment)
    .toSorted((a, b) => Number(b.isOff) - Number(a.isOff))
    .flatMap(({ kind, record, ...sale }) => {
      const its = Math.min(left, sale.left);
      left -= its;
      if (!its) return [];
      const withIts = (amount = 0) => sum([amount, fromCents(its)]);
      const refundedAmount = withIts(record.refundedAmount);
      if (kind !== 'bookings' || !isOld) return changeCopies(documents, kind, record, { refundedAmount });
      const { refundedUntold } = record as BookingRecord;
      return changeCopies(documents, kind, record, { refundedAmount, refundedUntold: withIts(refundedUntold) });
    });
  return [...told, ...refundNote(documents, id, cents)];
}

/** Staff also refund at the card service itself, which is asked what has gone back. */
export const followRefundsAtProvider = (business: Business, { provider }: Pick<Cards, 'provider'>) =>
  // memberships came first
  eachDay(business, 'refunds of memberships', async () => {
    const { clock, documents } = business;

    function renewal(invoice: string, cents: number) {
      const payment = renewalOf(documents, invoice);
      const refundedAmount = fromCents(cents);
      if (!payment || (payment.refundedAmount ?? 0) === refundedAmount) return [];
      return changeCopies(documents, 'subscriptionPayments', payment, { refundedAmount });
    }

    const since = new Date(clock.now().getTime() - month);
    for (const charge of await provider().refundedSince(since)) {
      const { invoice, amount_refunded: cents } = charge;
      const writes = invoice ? renewal(invoice, cents) : refundsNoted(business, charge);
      if (writes.length) await documents.write(writes);
    }
  });
