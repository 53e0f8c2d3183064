import type { BookingRecord } from '#domain/bookings';
import { fromCents, sum } from '#domain/money';
import { type Refundable, paymentIn } from '#domain/refunds';
import type { Business } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import type { Cards } from './cards.ts';
import { eachDay } from './each-day.ts';
import { saleIn } from './find-sale.ts';
import { paymentOf as renewalOf } from './invoice-taxes.ts';
import { isUsed, paymentOf, refundNote, refundPath, toldBack } from './payment-ledger.ts';
import type { RefundedCharge } from './provider.ts';

const day = 24 * 60 * 60 * 1000;
/** A bank may send a refund back until then. */
const month = 30 * day;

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

    /** Several sales may share a payment: then those that were cancelled are meant first. */
    function sales({ payment: id, refundedAt, ...charge }: RefundedCharge) {
      const isOld = clock.now().getTime() - refundedAt.getTime() > day;
      const payment = paymentOf(documents, id);
      if (!payment || !isUsed(payment) || payment.givenBack) return [];
      const used = Object.keys(payment.uses);
      const cents = sum([charge.amount_refunded, -toldBack(payment, charge)]);
      // what staff are refunding here is noted once it is back
      if (cents < 1 || used.some((path) => documents.read(refundPath(path)))) return [];
      const paid = used.flatMap((path) => {
        const [kind, saleId] = path.split('/') as [Refundable, string];
        const record = saleIn(documents, { kind, id: saleId, uid: payment.uid });
        return record ? [{ kind, record, isOff: (record as BookingRecord).status === 'cancelled' }] : [];
      });
      let left = cents;
      const told = paid
        .toSorted((a, b) => Number(b.isOff) - Number(a.isOff))
        .flatMap(({ kind, record }) => {
          const its = Math.min(left, paymentIn(kind, record).left);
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

    const since = new Date(clock.now().getTime() - month);
    for (const charge of await provider().refundedSince(since)) {
      const { invoice, amount_refunded: cents } = charge;
      const writes = invoice ? renewal(invoice, cents) : sales(charge);
      if (writes.length) await documents.write(writes);
    }
  });
