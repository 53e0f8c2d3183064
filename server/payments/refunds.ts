import type { Data, Write } from '#domain/documents';
import { fromCents, sum } from '#domain/money';
import { paymentIn } from '#domain/refunds';
import { type Business, CallError, type CloudFunction } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { priceText } from '../locations/location-of.ts';
import { type Cards, checkAmount } from './cards.ts';
import { idempotentTransfer } from './idempotent-transfer.ts';
import { findSale } from './find-sale.ts';
import { refundNote } from './payment-ledger.ts';

const unfinished = 'unfinished refund';
/** How long staff have to finish a refund that was cut off, before it finishes by itself. */
const minute = 60_000;

/** Refunds by staff, written into every copy of the record. */
export function refundFunction(business: Pick<Business, 'clock' | 'documents' | 'jobs'>, { provider }: Cards): CloudFunction {
  const { clock, documents, jobs } = business;
  const once = idempotentTransfer(business);

  /** Uses the record as it is stored by now, since it may have been archived while the provider was asked. */
  function note(body: Data, amount: number): Write[] {
    const { kind, record } = findSale(documents, body);
    return changeCopies(documents, kind, record, { refundedAmount: sum([record.refundedAmount ?? 0, fromCents(amount)]) });
  }

  const begunAt = ({ kind, id }: Data) => `cardRefunds/${kind}-${id}`;

  /** `paidBy` is the payment, or an older record's charge. */
  async function refundCard(body: Data, paidBy: string, which: { payment: string } | { charge: string }) {
    const { amount } = body;
    const { record } = findSale(documents, body);
    await once({
      path: begunAt(body),
      wanted: { amount },
      move: async (key) => ({ payment: await provider(paidBy).refund({ ...which, amount, key }) }),
      find: (key, since) => provider(paidBy).findRefund(key, since),
      note: (refunded) => [...note(body, amount), ...refundNote(documents, refunded.payment, amount)],
      running: 'Somebody else is refunding this right now.',
      begun(before) {
        const sent = priceText(documents, fromCents(before['amount']), record);
        return `A refund of ${sent} has been begun, and may have reached the card. Please refund ${sent} to finish it.`;
      },
      unrecorded: `${priceText(documents, fromCents(amount), record)} went back to the card, but that couldn't be recorded.`,
    });
  }

  jobs.handle(unfinished, async ({ body, paidBy, which }) => {
    const isBegun = () => documents.read(begunAt(body)) !== null;
    if (!isBegun()) return;
    await refundCard(body, paidBy, which).catch((error: unknown) => {
      if (isBegun()) throw error;
    });
  });

  return {
    path: 'stripeExpressApp/sales/refund',
    who: 'staff',
    async run({ body }) {
      const amount = checkAmount(body['amount']);
      const { kind, record } = findSale(documents, body);
      const { comesBack, charge, payment, left } = paymentIn(kind, record);
      if ((record.refundedAmount ?? 0) !== body['refunded']) throw new CallError(409, 'Somebody else has refunded this meanwhile.');
      if (amount > left) throw new CallError(400, 'This is more than what was paid.');
      const paidBy = comesBack && (charge ?? payment);
      if (!paidBy) return documents.write(note(body, amount));

      const refund = { kind, id: record['id'], uid: body['uid'] ?? null, amount };
      const which = charge ? { charge } : { payment: paidBy };
      if (!documents.read(begunAt(refund))) {
        const at = new Date(clock.now().getTime() + minute);
        await jobs.schedule({ kind: unfinished, key: begunAt(refund), at, data: { body: refund, paidBy, which } });
      }
      await refundCard(refund, paidBy, which);
    },
  };
}
