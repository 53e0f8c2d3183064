import { copiesOf } from '#domain/copies';
import { type Data, type Write, newId } from '#domain/documents';
import { fromCents, sum } from '#domain/money';
import { type Refundable, paymentIn } from '#domain/refunds';
import { CallError, type CloudFunction, type Documents } from '../business.ts';
import { type Cards, checkAmount } from './cards.ts';
import { CardProviderError } from './provider.ts';
import { refundNote } from './used.ts';

const isId = (value: unknown): value is string => typeof value === 'string' && /^[^/]+$/.test(value);

/** Only these answers say for sure that nothing has moved. After others, or none, the same refund is asked for again. */
const refusals = [400, 402, 404];

/**
 * Gives money back for a record that was sold, and writes that into every copy of it. What goes back to a card is noted in
 * `cardRefunds/{id}` before, so that it moves once, also when the answer is lost or the process goes down in between.
 */
export function refundFunction(documents: Documents, { provider }: Cards): CloudFunction {
  const running = new Set<string>();

  function find({ kind, id, uid }: Data) {
    if (!(['orders', 'bookings'] as const).some((one) => one === kind) || !isId(id)) throw new CallError(400, 'What is it that goes back?');
    const { business, archive } = copiesOf(kind, { id });
    const kept = documents.read(business) ?? documents.read(archive!);
    const { member } = copiesOf(kind, { id, uid: kept ? kept['uid'] : isId(uid) ? uid : null });
    const record = kept ?? (member && documents.read(member));
    if (!record) throw new CallError(404, 'This has been deleted meanwhile.');
    return {
      kind: kind as Refundable,
      record,
      copies: [business, member, archive].filter((path) => path && documents.read(path)) as string[],
    };
  }

  /** As it is stored by now: while the card was asked, the record may have moved into the archive. */
  function note(body: Data, amount: number): Write[] {
    const { record, copies } = find(body);
    const refundedAmount = sum([record['refundedAmount'] ?? 0, fromCents(amount)]);
    return copies.map((path) => ({ type: 'update', path, changes: [['refundedAmount', refundedAmount]] }));
  }

  return {
    path: 'stripeExpressApp/sales/refund',
    who: 'staff',
    async run({ body }) {
      const amount = checkAmount(body['amount']);
      const { kind, record } = find(body);
      const { byCard, charge, payment, left } = paymentIn(kind, record);
      if ((record['refundedAmount'] ?? 0) !== body['refunded']) throw new CallError(409, 'Somebody else has refunded this meanwhile.');
      if (amount > left) throw new CallError(400, 'This is more than what was paid.');
      if (!byCard) return documents.write(note(body, amount));
      const paidBy = charge ?? payment;
      if (!paidBy) throw new CallError(400, 'This names no payment by card, so nothing can go back to one.');

      const path = `cardRefunds/${kind}-${record['id']}`;
      if (running.has(path)) throw new CallError(409, 'Somebody else is refunding this right now.');
      running.add(path);
      try {
        const begun = documents.read(path) ?? { amount, key: newId() };
        const sent = fromCents(begun['amount']).toFixed(2);
        if (begun['amount'] !== amount) {
          throw new CallError(
            409,
            `A refund of ${sent} has been begun, and may have reached the card. Please refund ${sent} to finish it.`,
          );
        }
        await documents.write([{ type: 'set', path, data: begun }]);
        const done: Write = { type: 'delete', path };
        const refunded = await provider(paidBy)
          .refund({ ...(charge ? { charge } : { payment: paidBy }), amount, key: begun['key'] })
          .catch(async (error: unknown) => {
            if (error instanceof CardProviderError && refusals.includes(error.status)) await documents.write([done]);
            throw error;
          });
        try {
          await documents.write([...note(body, amount), ...refundNote(documents, refunded, amount), done]);
        } catch (error) {
          console.error(error);
          const reason = error instanceof Error ? error.message : '';
          throw new CallError(503, `${sent} went back to the card, but that couldn't be recorded. ${reason}`);
        }
      } finally {
        running.delete(path);
      }
    },
  };
}
