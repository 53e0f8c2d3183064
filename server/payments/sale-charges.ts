import type { Data } from '#domain/documents';
import { fromCents } from '#domain/money';
import { type Business, CallError } from '../business.ts';
import { priceText } from '../locations/location-of.ts';
import { singleFlight } from '../single-flight.ts';
import { idempotentTransfer } from './idempotent-transfer.ts';
import { CardProviderError, unlessGone } from './provider.ts';
import { paymentOf, type watchPayments } from './payment-ledger.ts';

export interface Charged {
  id: string;
  status: string;
}

/** What was charged with this key, if anything was. */
export type FindCharge = (body: Data, key: string, since?: Date) => Promise<Charged | null>;

const hour = 60 * 60 * 1000;

/**
 * Charges at the till, made before the sale is stored. The app chooses the sale's id first, so that a repeated request charges the card
 * only once. A charge without a record within an hour is refunded, and so is one that staff call off.
 */
export function saleCharges(
  business: Pick<Business, 'clock' | 'documents' | 'jobs'>,
  { chargeNow, findCharge }: { chargeNow(body: Data, key: string): Promise<Charged>; findCharge: FindCharge },
  payments: ReturnType<typeof watchPayments>,
) {
  const { clock, documents, jobs } = business;
  const once = idempotentTransfer(business);
  const charging = singleFlight<Charged>();
  /** `saleCharges/{id}`: what was charged for a sale, or that it was called off. */
  const pathOf = (id: string) => `saleCharges/${id}`;
  const begunAt = (id: string) => `cardCharges/sale-${id}`;

  const move = (saleId: string, { uid, amount, currency, paymentMethodId }: Data) =>
    charging(saleId, () => {
      const wanted = { uid, amount, ...(currency && { currency }), paymentMethodId: String(paymentMethodId) };
      const cost = priceText(documents, fromCents(amount), { currency, uid });
      return once({
        path: begunAt(saleId),
        wanted,
        move: (key) => chargeNow(wanted, key),
        find: (key, since) => findCharge(wanted, key, since),
        note: ({ id: paymentIntentId }) => [{ type: 'merge', path: pathOf(saleId), data: { ...wanted, paymentIntentId } }],
        running: 'This is being charged right now.',
        begun: () => 'This sale has changed while a card was being charged for it.',
        unrecorded: `The card was charged ${cost}, but that couldn't be recorded.`,
      });
    });

  async function charge(saleId: string, body: Data): Promise<Charged> {
    const known = documents.read(pathOf(saleId));
    if (!known) {
      await jobs.schedule({ kind: 'unstored sale', key: saleId, at: new Date(clock.now().getTime() + hour), data: { saleId } });
      return move(saleId, body);
    }
    const { paymentIntentId: id, amount, uid } = known;
    if (!id || paymentOf(documents, id)?.givenBack) throw new CallError(410, 'This payment has gone back to the card. Please pay again.');
    if (amount !== body['amount'] || uid !== body['uid']) throw new CallError(409, 'This sale has been paid already.');
    return { id, status: 'succeeded' };
  }

  /** If it is unknown whether the card was charged, that is found out first. */
  async function giveBack(saleId: string): Promise<void> {
    const begun = documents.read(begunAt(saleId));
    if (begun) {
      await move(saleId, begun).catch((error: unknown) => {
        if (!(error instanceof CardProviderError) || documents.read(begunAt(saleId))) throw error;
      });
    }
    await documents.write([{ type: 'merge', path: pathOf(saleId), data: { ended: true } }]);
    const id: unknown = documents.read(pathOf(saleId))?.['paymentIntentId'];
    if (typeof id === 'string') await payments.giveBackUnused(id).catch(unlessGone);
  }

  jobs.handle('unstored sale', ({ saleId }) => giveBack(saleId));

  return { charge, giveBack };
}
