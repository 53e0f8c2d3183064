import { type Data, type Write, increment } from '#domain/documents';
import { fromCents, sum, toCents } from '#domain/money';
import type { SoldThing } from '#domain/payments';
import { type Business, CallError, type Caller, type Documents, type Guarded } from '../business.ts';
import { refuse } from '../documents/guards.ts';
import type { Cards } from './cards.ts';
import { unlessGone } from './provider.ts';

/**
 * `cardPayments/{id}`: what people have paid, and what for. Guards can't ask the provider, so what it said is kept here, where
 * only the backend looks.
 */
interface CardPayment extends Data {
  uid: string;
  /** In cents, less what staff have given back. */
  amount: number;
  /** Made in the app by whom it belongs to: it is given back if nothing comes of it. */
  own: boolean;
  begunAt: Date;
  paidAt: Date | null;
  type: SoldThing | null;
  /** What the records that name it cost without fees, in cents. */
  uses: Record<string, number>;
  /** What goes back for some of them, in cents. */
  refunds: Record<string, number>;
  givenBack: boolean;
}

export const pathOf = (id: string) => `cardPayments/${id}`;
const hour = 60 * 60 * 1000;
const usedUp = 'This payment has already been used for something else.';

export const paymentOf = (documents: Pick<Documents, 'read'>, id: unknown) =>
  typeof id === 'string' && id && !id.includes('/') ? (documents.read(pathOf(id)) as CardPayment | null) : null;

const isUsed = ({ uses }: CardPayment) => Object.keys(uses).length > 0;

export const newPayment = (own: Pick<CardPayment, 'uid' | 'amount' | 'begunAt'> & Partial<CardPayment>): CardPayment => ({
  own: true,
  paidAt: null,
  type: null,
  uses: {},
  refunds: {},
  givenBack: false,
  ...own,
});

interface Use {
  paymentId: unknown;
  type: SoldThing;
  /** Without fees. */
  price: number;
}

type Reader = Pick<Documents, 'read'>;

const givenBack = 'This payment has been given back, since nothing came of it for an hour. Please pay again.';

/** For the guard of every record that names a payment: from then on it isn't given back. */
export function noteUse(documents: Reader, { path, write, caller }: Guarded, { paymentId, type, price }: Use) {
  const payment = paymentOf(documents, paymentId);
  if (payment?.givenBack && caller) refuse(givenBack);
  if (payment) write({ type: 'merge', path: pathOf(payment['id']), data: { type, uses: { [path]: toCents(price) } } });
}

/**
 * The same for a record that a member says to have paid by card: the write ends if the payment doesn't cover it. Several records
 * may share one, as long as it covers all of them with `fees` for their sum.
 */
export function usePayment(documents: Reader, change: Guarded, use: Use, payer: { uid: string; fees(total: number): number }) {
  const payment = paymentOf(documents, use.paymentId);
  // what staff have charged was for something else
  if (payment?.uid !== payer.uid || !payment.own) refuse('This has not been paid: there is no such payment of yours.');
  if (payment.givenBack) refuse(givenBack);
  if (!payment.paidAt) refuse('This payment has not come in yet. Please try again in a moment.');
  // a record that staff have archived or deleted meanwhile has had its money's worth
  if (Object.hasOwn(payment.uses, change.path)) refuse(usedUp);
  const total = fromCents(sum(Object.values({ ...payment.uses, [change.path]: toCents(use.price) })));
  if (toCents(sum([total, payer.fees(total)])) > payment.amount) {
    refuse(isUsed(payment) ? usedUp : 'This costs more than what was paid.');
  }
  noteUse(documents, change, use);
}

const nothing = { cents: 0, writes: [] };

/** What goes back for a record, once, in whole cents, and the write that has it go. */
function refund(payment: CardPayment, path: string, wanted: number): { cents: number; writes: Write[] } {
  const left = payment.amount - sum(Object.values(payment.refunds));
  const cents = payment.refunds[path] ? 0 : Math.floor(Math.min(wanted, left));
  if (cents < 1) return nothing;
  return { cents, writes: [{ type: 'merge', path: pathOf(payment['id']), data: { refunds: { [path]: cents } } }] };
}

/** For a record that somebody gives up: so much goes back to the card. Tells how much that is, in cents, and what to write. */
export function giveBack(documents: Reader, path: string, paymentId: unknown, amount: number) {
  const payment = paymentOf(documents, paymentId);
  return payment ? refund(payment, path, Math.min(amount, payment.uses[path] ?? 0)) : nothing;
}

/** The same with fees, for a record for which nobody has got anything. */
export function giveAllBack(documents: Reader, path: string, paymentId: unknown, amount: number) {
  const payment = paymentOf(documents, paymentId);
  return payment ? refund(payment, path, amount) : nothing;
}

/** What to write when staff have given so much of it back by hand. Nobody buys anything with that, or gets it once more. */
export const refundNote = (documents: Reader, paymentId: string | null, amount: number): Write[] =>
  paymentOf(documents, paymentId) ? [{ type: 'merge', path: pathOf(paymentId!), data: { amount: increment(-amount) } }] : [];

/** Follows each payment until something has come of it. One that nothing comes of for an hour is given back. */
export function watchPayments({ clock, documents, jobs }: Business, { provider }: Cards) {
  const lookAgain = (id: string, from: Date) =>
    jobs.schedule({ kind: 'unused payment', key: id, at: new Date(from.getTime() + hour), data: { id } });

  async function giveBackUnused(id: string, paid: Data = {}) {
    // something may have come of it while somebody else was asked
    if (isUsed(paymentOf(documents, id)!)) return;
    await documents.write([{ type: 'merge', path: pathOf(id), data: { ...paid, givenBack: true } }]);
    await provider(id).refund({ payment: id, key: `unused-${id}` });
  }

  jobs.handle('unused payment', async ({ id }) => {
    const payment = paymentOf(documents, id);
    if (!payment || isUsed(payment)) return;
    try {
      const paidAt = await provider(id).paidAt(id);
      if (!paidAt) {
        await provider(id).closePayment(id);
        return await documents.write([{ type: 'delete', path: pathOf(id) }]);
      }
      if (paidAt.getTime() + hour > clock.now().getTime()) return await lookAgain(id, paidAt);
      await giveBackUnused(id, { paidAt });
    } catch (error) {
      unlessGone(error);
    }
  });

  documents.react('what a payment was for', 'cardPayments/{id}', async ({ params, before, after }) => {
    if (!after?.['type'] || after['type'] === before?.['type']) return;
    await provider(params['id']).describePayment(params['id']!, after['type']).catch(unlessGone);
  });

  documents.react('what goes back to the card', 'cardPayments/{id}', async ({ params, before, after }) => {
    const payment = params['id']!;
    for (const [path, amount] of Object.entries<number>(after?.['refunds'] ?? {})) {
      if (before?.['refunds'][path]) continue;
      await provider(payment)
        .refund({ payment, amount, key: `${payment}-${path}` })
        .catch(unlessGone);
    }
  });

  return {
    giveBackUnused,

    async begun(id: string, payment: Pick<CardPayment, 'uid' | 'amount' | 'own'>) {
      const begunAt = clock.now();
      await documents.write([{ type: 'set', path: pathOf(id), data: newPayment({ ...payment, begunAt }) }]);
      if (payment.own) await lookAgain(id, begunAt);
    },

    /** The app tells that somebody has paid, and the provider whether that is so. */
    async made(id: string, { uid }: Caller) {
      const payment = paymentOf(documents, id);
      if (payment?.uid !== uid) throw new CallError(404, 'There is no such payment.');
      const paidAt = payment.paidAt ?? (await provider(id).paidAt(id));
      if (paidAt && !payment.paidAt) {
        await documents.write([{ type: 'merge', path: pathOf(id), data: { paidAt } }]);
        if (payment.own) await lookAgain(id, paidAt);
      }
      return { paid: !!paidAt };
    },
  };
}
