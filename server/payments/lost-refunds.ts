import { sum } from '#domain/money';
import type { Business } from '../business.ts';
import { changeDataOnce } from '../data-change.ts';
import { inBatches } from '../in-batches.ts';
import type { CardRefunds } from './card-refunds.ts';
import { type Cards, atOnce } from './cards.ts';
import { paymentOf, toldBack } from './payment-ledger.ts';
import { unlessGone } from './provider.ts';

const kind = 'lost refund';
/** By then, what was still under way at the update is back, or waits under its own name. */
const hour = 60 * 60 * 1000;

/**
 * Up to version 6.1, refunds were given up when the card service was off for more than a minute. Staff decide about them, as some were paid
 * in cash since.
 */
export async function findLostRefunds(business: Business, { provider }: Cards, refunds: CardRefunds) {
  const { clock, documents, jobs } = business;

  jobs.handle(
    kind,
    async ({ id }) => {
      const payment = paymentOf(documents, id);
      if (!payment) return;
      const where = [{ field: 'payment', op: '==' as const, value: id }];
      const open = documents.query({ collection: 'cardRefunds', where, order: [] }).filter(({ sale }) => !sale);
      const charge = await provider(id).charged(id).catch(unlessGone);
      if (!charge) return;
      const missing = sum([toldBack(payment, charge), -charge.amount_refunded, ...open.map(({ amount }) => -(amount ?? 0))]);
      const amount = Math.min(missing, charge.amount - charge.amount_refunded);
      if (amount < 1) return;
      const name = `${id}-lost`;
      const line = "The card service didn't answer at the time. Perhaps it was given back in cash since.";
      await refunds.decide(name, { payment: id, amount, name, begunAt: clock.now() }, line);
    },
    atOnce,
  );

  await changeDataOnce(business, 'payments:lost refunds', async () => {
    const at = new Date(clock.now().getTime() + hour);
    const refunded: string[] = [];
    await inBatches(documents.paths({ collection: 'cardPayments', where: [], order: [] }), (path) => {
      const { id, refunds = {} } = documents.read(path)!;
      if (Object.keys(refunds).length) refunded.push(id);
    });
    await Promise.all(refunded.map((id) => jobs.schedule({ kind, key: id, at, data: { id } })));
  });
}
