import type { Data } from '#domain/documents';
import { fromCents } from '#domain/money';
import { type Business, CallError } from '../business.ts';
import { priceText } from '../locations/location-of.ts';
import { singleFlight } from '../single-flight.ts';
import { type Charge, type Question, type bankQuestions } from './bank-questions.ts';
import { atOnce } from './cards.ts';
import type { Movement, idempotentTransfer } from './idempotent-transfer.ts';
import { CardProviderError, isForOwner, notAnswered, unlessGone } from './provider.ts';
import { isUsed, paymentOf, type watchPayments } from './payment-ledger.ts';
import { unheardCharges } from './unheard-charges.ts';

export interface Charged {
  id: string;
  status: string;
}

/** What was charged with this key, if anything was. */
export type FindCharge = (body: Data, key: string, since?: Date) => Promise<Charged | null>;

const hour = 60 * 60 * 1000;
const calledOff = 'called-off sale';
/** Apps go on under the next id after either. */
const goneBack = () => new CallError(410, 'This payment has gone back to the card. Please pay again.');

/**
 * Charges at the till, made before the sale is stored. The app chooses the sale's id first, so that a repeated request charges the card
 * only once. A charge without a record within an hour is refunded, and so is one that staff call off.
 */
export function saleCharges(
  business: Pick<Business, 'clock' | 'documents' | 'jobs'>,
  { chargeNow, findCharge }: { chargeNow: Charge; findCharge: FindCharge },
  payments: ReturnType<typeof watchPayments>,
  questions: ReturnType<typeof bankQuestions>,
  once: ReturnType<typeof idempotentTransfer>,
) {
  const { clock, documents, jobs } = business;
  const charging = singleFlight<Charged | Question>();
  /** `saleCharges/{id}`: what was charged for a sale, or that it was called off. */
  const pathOf = (id: string) => `saleCharges/${id}`;
  const nameOf = (id: string) => `sale-${id}`;
  const begunAt = (id: string) => `cardCharges/${nameOf(id)}`;

  function chargeFor(saleId: string, { uid, amount, currency, paymentMethodId }: Data, charge = chargeNow): Movement<Charged> {
    const wanted = { uid, amount, ...(currency && { currency }), paymentMethodId: String(paymentMethodId) };
    const cost = priceText(documents, fromCents(amount), { currency, uid });
    return {
      path: begunAt(saleId),
      wanted,
      move: (key) => charge(wanted, key),
      find: (key, since) => findCharge(wanted, key, since),
      note: ({ id: paymentIntentId }) => [{ type: 'merge', path: pathOf(saleId), data: { ...wanted, paymentIntentId } }],
      running: 'This is being charged right now.',
      begun: () => 'This sale has changed while a card was being charged for it.',
      unrecorded: `The card was charged ${cost}, but that couldn't be recorded.`,
    };
  }

  const settle = (saleId: string) => questions.settle(nameOf(saleId), (wanted, charge) => chargeFor(saleId, wanted, charge));

  const giveBack = (id: string) => payments.giveBackUnused(id).catch(unlessGone);

  async function charge(saleId: string, body: Data): Promise<Charged | Question> {
    await settle(saleId);
    if (!documents.read(pathOf(saleId)))
      await jobs.schedule({ kind: 'unstored sale', key: saleId, at: new Date(clock.now().getTime() + hour), data: { saleId } });
    const known = documents.read(pathOf(saleId));
    if (!known && body['answered']) throw notAnswered();
    if (!known) return chargeFirst(saleId, body);
    const { paymentIntentId: id, amount, uid, ended } = known;
    const payment = paymentOf(documents, id);
    if (!id || payment?.givenBack || (ended && payment && !isUsed(payment))) throw goneBack();
    // the app has looked for what it sells, so this has paid for something else
    if (payment && isUsed(payment)) throw new CallError(410, 'What this card has paid for is sold already.');
    if (amount !== body['amount'] || uid !== body['uid'])
      throw new CallError(409, 'This sale has been paid in another tab, for another price. Please finish it there.');
    return { id, status: 'succeeded' };
  }

  async function chargeFirst(saleId: string, body: Data): Promise<Charged | Question> {
    const paid = await charging(`${saleId} ${body['uid']} ${body['amount']}`, () => {
      const sale = chargeFor(saleId, body);
      const isRepeated = !!documents.read(sale.path);
      return once({
        ...sale,
        move: (key) =>
          sale.move(key).catch(async (error: unknown) => {
            if (!isRepeated || !(error instanceof CardProviderError) || error.status < 500) throw error;
            // The provider repeats a failure for a day, so the sale goes on under another id
            await callOff(saleId);
            throw goneBack();
          }),
      }).catch((error: unknown) => {
        if (body['ownerAnswers'] && isForOwner(error)) return questions.ask(nameOf(saleId), body);
        throw error;
      });
    });
    if (documents.read(pathOf(saleId))?.['ended']) throw goneBack();
    return paid;
  }

  /** Notes that nothing comes of this sale. What its card has paid goes back by itself, however long the provider is away. */
  async function callOff(saleId: string): Promise<void> {
    await documents.write([{ type: 'merge', path: pathOf(saleId), data: { ended: true } }]);
    await jobs.schedule({ kind: calledOff, key: saleId, at: clock.now(), data: { saleId } });
  }

  const lookFor = unheardCharges(business, once, 'late charge of a sale', ({ saleId }, begun) => {
    const sale = chargeFor(saleId, begun);
    return {
      ...sale,
      async find(key, since) {
        const payment = await sale.find(key, since);
        if (payment) await giveBack(payment.id);
        return payment;
      },
    };
  });

  jobs.handle('unstored sale', ({ saleId }) => callOff(saleId));

  jobs.handle(
    calledOff,
    async ({ saleId }) => {
      const begun = documents.read(begunAt(saleId));
      if (begun) return lookFor({ saleId }, begun);
      await settle(saleId);
      const id: unknown = documents.read(pathOf(saleId))?.['paymentIntentId'];
      if (typeof id === 'string') await giveBack(id);
    },
    atOnce,
  );

  return { charge, callOff };
}
