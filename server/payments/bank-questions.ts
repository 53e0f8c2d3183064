import type { Data, Write } from '#domain/documents';
import type { OpenPayment } from '#domain/payments';
import type { Documents } from '../business.ts';
import type { Cards } from './cards.ts';
import type { Movement, idempotentTransfer } from './idempotent-transfer.ts';
import type { watchPayments } from './payment-ledger.ts';
import { ifKnown, unlessGone } from './provider.ts';
import type { Charged } from './sale-charges.ts';

/** What a card's owner has to pay themselves, as its bank wants to ask them. */
export interface Question extends Charged {
  openPayment: OpenPayment;
}

/** Charges a saved card, with this idempotency key. */
export type Charge = (body: Data, key: string) => Promise<Charged>;

/**
 * `bankQuestions/{sale}`: a saved card can't be charged whose bank asks its owner first. Where they stand at the till, they get a payment
 * to make there. What is paid and never recorded goes back within the hour, like every payment.
 */
export function bankQuestions(
  documents: Documents,
  { provider, ensureCustomer }: Cards,
  payments: ReturnType<typeof watchPayments>,
  once: ReturnType<typeof idempotentTransfer>,
) {
  const pathOf = (sale: string) => `bankQuestions/${sale}`;

  async function isPaid(id: string): Promise<boolean> {
    const paidAt = () => ifKnown(provider(id).paidAt(id));
    if (await paidAt()) return true;
    try {
      await provider(id).closePayment(id);
    } catch (error) {
      // its owner was faster
      if (await paidAt()) return true;
      unlessGone(error);
    }
    return false;
  }

  return {
    /** `by` is who on the staff takes the money, where that has to be kept. */
    async ask(sale: string, { uid, amount, currency, paymentMethodId, by = null }: Data): Promise<Question> {
      const opened = await provider().createPayment(await ensureCustomer(uid), amount, currency);
      const { id } = opened.paymentIntent!;
      await payments.begun(id, { uid, amount, currency, own: false }, true);
      await documents.write([{ type: 'set', path: pathOf(sale), data: { uid, amount, currency, paymentMethodId, by, payment: id } }]);
      return { id, status: 'requires_action', openPayment: { amount, currency, ...opened } };
    },

    /** Records what was paid since its owner was asked, if anything was. What wasn't can't be paid any more. */
    async settle(sale: string, chargeFor: (wanted: Data, charge: Charge) => Movement<Charged>): Promise<Charged | null> {
      const path = pathOf(sale);
      const { payment: id, ...wanted } = documents.read(path) ?? {};
      if (!id) return null;
      const isDone = await isPaid(id);
      const done = (): Write[] => (documents.read(path)?.['payment'] === id ? [{ type: 'delete', path }] : []);
      if (!isDone) {
        await documents.write(done());
        return null;
      }
      const charge = chargeFor(wanted, async () => ({ id, status: 'succeeded' }));
      return once({ ...charge, note: (paid) => [...charge.note(paid), ...done()] });
    },
  };
}
