/*
 * Lets staff charge a customer's saved card for a booking, for a sale that is stored later, or for
 * neither. For a booking, `chargeBooking` checks the price, schedules a later look and hands a
 * `Movement` from `chargeFor` to `once`, which is told how to charge, how to find a charge whose
 * answer was lost and what to write down. Sales go to `saleCharges`, with the same functions for
 * charging and finding. The provider's answer takes time, so the booking is read again afterwards,
 * and money for one that can't be paid any more goes back.
 */
import type { BookingRecord } from '#domain/bookings';
import type { Owned } from '#domain/copies';
import type { Data } from '#domain/documents';
import { fromCents, toCents } from '#domain/money';
import { cardMethod } from '#domain/payments';
import { type Business, CallError, type CloudFunction } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { saleEntry } from './sale-history.ts';
import { currencyOf, priceText } from '../locations/location-of.ts';
import { type Charge, type Question, bankQuestions } from './bank-questions.ts';
import { type Cards, atOnce, checkAmount } from './cards.ts';
import { type Movement, idempotentTransfer } from './idempotent-transfer.ts';
import { CardProviderError, isForOwner, notAnswered, unlessGone } from './provider.ts';
import { type Charged, type FindCharge, saleCharges } from './sale-charges.ts';
import { gone, saleIn } from './find-sale.ts';
import { paymentOf, type watchPayments } from './payment-ledger.ts';
import { unheardCharges } from './unheard-charges.ts';

const unrecorded = 'unrecorded charge';
/** By then the provider has answered, or never will. */
const longestCharge = 2 * 60 * 1000;
/** By then nobody answers their bank any more. */
const longestAnswer = 15 * 60 * 1000;

/**
 * Staff charge a customer's saved card: with a `bookingId` for that booking, once; with a `saleId` for a sale that is about to be stored.
 */
export function savedCardFunctions(
  business: Pick<Business, 'clock' | 'documents' | 'jobs'>,
  cards: Cards,
  payments: ReturnType<typeof watchPayments>,
): CloudFunction[] {
  const { clock, documents, jobs } = business;
  const { provider, ensureCustomer } = cards;
  const once = idempotentTransfer(business);
  // A currency in the body wins; the customer's is looked up only if there is none.
  const currencyIn = ({ uid, currency = currencyOf(documents, { uid }) }: Data): string => currency;

  // Returns the payment whatever its status is, so the caller has to look at it. The ledger hears
  // of the payment before anybody closes or records it.
  async function charge(body: Data, key?: string) {
    const { uid, amount, paymentMethodId } = body;
    const currency = currencyIn(body);
    const customer = await ensureCustomer(uid);
    const payment = await provider().chargeSaved(customer, amount, currency, String(paymentMethodId), key);
    await payments.begun(payment.id, { uid, amount, currency, own: false });
    return payment;
  }

  const findCharge: FindCharge = async (body, key, since) => {
    const payment = await provider().findCharge(key, since);
    const { uid, amount } = body;
    // After a lost answer the ledger may not know the payment yet. One that it knows is left as it
    // is.
    if (payment && !paymentOf(documents, payment.id))
      await payments.begun(payment.id, { uid, amount, currency: currencyIn(body), own: false });
    return payment;
  };

  /** Charges at once. A card whose bank asks its owner a question is refused. */
  const chargeNow: Charge = async (body, key) => {
    const payment = await charge(body, key);
    if (payment.status === 'succeeded') return payment;
    // Closed before the refusal is thrown, so this payment can't still go through once staff have
    // taken another card.
    await provider(payment.id).closePayment(payment.id);
    throw new CardProviderError(402, { code: 'authentication_required', message: 'This card needs its holder, so nothing was charged.' });
  };

  const questions = bankQuestions(documents, cards, payments, once);
  const sales = saleCharges(business, { chargeNow, findCharge }, payments, questions, once);

  const bookingOf = (id: unknown, uid: unknown) => saleIn(documents, { kind: 'bookings', id, uid });
  // The booking 'one' becomes 'bookings-one', both for its begun charge under `cardCharges` and
  // for a question of its bank.
  const nameOf = (bookingId: string) => `bookings-${bookingId}`;
  const begunPath = (bookingId: string) => `cardCharges/${nameOf(bookingId)}`;

  /**
   * Charging a card for a booking. `wanted` has the amount and the card. The booking may be cancelled, deleted or paid otherwise before the
   * provider has answered: then the charge goes back.
   */
  function chargeFor(record: Owned, wanted: Data, by: string | undefined, charge = chargeNow): Movement<Charged> {
    const { id, uid } = record;
    // Owner and currency come last, so those of the booking win over what was asked for.
    const body = { ...wanted, uid, currency: currencyOf(documents, record) };
    const price = fromCents(wanted['amount']);
    const cost = priceText(documents, price, record);
    // Reads the booking anew, because `record` shows it as it was before the charge.
    const isNoted = (payment: string) => bookingOf(id, uid)?.paymentIntentId === payment;
    async function kept<T extends Charged | null>(payment: T): Promise<T> {
      // A booking that this very payment has paid also counts as paid, which is a problem to
      // `problemOf`. Without the first check its own money would go back.
      if (payment && !isNoted(payment.id) && problemOf(bookingOf(id, uid))) await payments.giveBackUnused(payment.id).catch(unlessGone);
      return payment;
    }
    return {
      path: begunPath(id),
      wanted,
      // Charging and finding both end in `kept`, since a charge that is found later may also come
      // too late for its booking.
      move: async (key) => kept(await charge(body, key)),
      find: async (key, since) => kept(await findCharge(body, key, since)),
      note({ id: paymentIntentId }) {
        // Nothing is left to write if the booking has this payment already, or if `kept` has just
        // returned the money.
        if (isNoted(paymentIntentId) || isGivenBack(paymentIntentId)) return [];
        // Throws if the booking was paid or cancelled after `kept` looked, so a second payment
        // can't overwrite the first.
        const booking = unpaid(bookingOf(id, uid));
        const paid = { paymentMethod: cardMethod, paymentIntentId, paid: true, paidAt: clock.now(), paymentAmount: price };
        // The copies and the entry in the history go into one list of writes. Without `by` there
        // is no entry.
        return [
          ...changeCopies(documents, 'bookings', booking, paid),
          ...(by ? [saleEntry(documents, 'bookings', booking, { by, at: clock.now(), operation: 'payment' }, price)] : []),
        ];
      },
      running: 'Somebody else is charging this right now.',
      begun: () => `A card has been charged ${cost}, and nobody knows whether that went through. Please choose the same card to find out.`,
      unrecorded: `The card was charged ${cost}, but that couldn't be recorded.`,
    };
  }

  const isGivenBack = (id: string) => !!paymentOf(documents, id)?.givenBack;

  /** It may have been deleted meanwhile. */
  const chargeOf = ({ id, uid, by }: Data, { amount, paymentMethodId }: Data, charge?: Charge) =>
    chargeFor({ ...bookingOf(id, uid), id, uid }, { amount, paymentMethodId }, by, charge);
  const lookFor = unheardCharges(business, once, 'late charge of a booking', chargeOf);
  // What was asked of the bank serves twice here: it tells whose booking it is, and which amount
  // and card were wanted.
  const settle = (id: string) => questions.settle(nameOf(id), (asked, charge) => chargeOf({ ...asked, id }, asked, charge));
  // `time` is in milliseconds. The job carries `uid` and `by` along, since no request is there to
  // tell them when it runs.
  const lookLater = ({ id, uid }: Owned, by: string, time: number) =>
    jobs.schedule({ kind: unrecorded, key: id, at: new Date(clock.now().getTime() + time), data: { id, uid, by } });

  // The process may end in between, or the answer be lost, and nobody comes back to find out.
  jobs.handle(
    unrecorded,
    async ({ id, uid, by }) => {
      // A begun charge means that its outcome is unknown, so it is looked for. Otherwise a
      // question of the bank may still be open.
      const begun = documents.read(begunPath(id));
      await (begun ? lookFor({ id, uid, by }, begun) : settle(id));
    },
    atOnce,
  );

  async function chargeBooking(bookingId: string, body: Data): Promise<Charged | Question> {
    const { uid, amount, by } = body;
    // Comes before the check for `unpaid`: an answered question may just have paid this booking,
    // and that is a success rather than a 409.
    const answered = await settle(bookingId);
    if (answered) return answered;
    const record = unpaid(bookingOf(bookingId, uid));
    if (record.uid !== uid) throw new CallError(400, 'This is the booking of somebody else.');
    const price: number = record.bookableItem?.price ?? 0;
    // The price has to match to the cent: 19.99 becomes 1999, so a request for 1 is refused, as is
    // one that was made before the price changed.
    if (toCents(price) !== amount) throw new CallError(409, `This booking costs ${priceText(documents, price, record)}.`);
    // The customer is said to have answered the bank, yet `settle` found no payment. Going on
    // would start a second charge.
    if (body['answered']) throw notAnswered();
    // Who tries again and again doesn't put off that somebody looks
    if (!documents.read(begunPath(bookingId))) await lookLater(record, by, longestCharge);
    const charge = chargeFor(record, { amount, paymentMethodId: String(body['paymentMethodId']) }, by);
    return once(charge).catch(async (error: unknown) => {
      // Only a request that can show the bank's question gets one, and only for an error that the
      // card's owner can resolve.
      if (!body['ownerAnswers'] || !isForOwner(error)) throw error;
      // People need longer than the provider does, so this look comes after 15 minutes instead of
      // two.
      await lookLater(record, by, longestAnswer);
      return questions.ask(nameOf(bookingId), { ...body, currency: currencyOf(documents, record) });
    });
  }

  const ofBooking: CloudFunction = {
    path: 'stripe/intents/payment/pos',
    who: 'staff',
    // The currency that the request names is dropped; it follows from the place of sale and the
    // staff member.
    async run({ caller, body: { currency: _, ...body } }) {
      const amount = checkAmount(body['amount']);
      // at the till, the place that sells is where staff are
      const currency = currencyOf(documents, { location: body['location'], uid: caller!.uid });
      // With both ids in the body, the sale goes first and the booking is not looked at.
      if (body['saleId']) return sales.charge(idIn(body['saleId']), { ...body, currency });
      if (!body['bookingId']) return charge({ ...body, currency });
      // `by` stands after the body, so nobody can press in the name of somebody else.
      const payment = await chargeBooking(idIn(body['bookingId']), { ...body, amount, by: caller!.uid });
      // The charge itself went through, but `kept` has returned it. Handing out the payment would
      // look as if the booking were paid.
      if (!isGivenBack(payment.id)) return payment;
      const cost = priceText(documents, fromCents(amount), { ...paymentOf(documents, payment.id) });
      throw new CallError(409, `This booking was cancelled, deleted or paid otherwise meanwhile, so ${cost} goes back to the card.`);
    },
  };
  return [ofBooking, { path: 'stripe/intents/payment/pos/return', who: 'staff', run: ({ body }) => sales.callOff(idIn(body['saleId'])) }];
}

/** Why nobody can pay for it any more. */
function problemOf(record: BookingRecord | null): CallError | null {
  // Returns the error instead of throwing it, so `kept` can ask without a catch. One that is both
  // paid and cancelled is told as paid.
  if (!record) return gone();
  if (record.paid) return new CallError(409, 'This booking has been paid meanwhile.');
  return record.status === 'cancelled' ? new CallError(409, 'This booking has been cancelled meanwhile.') : null;
}

/**
 * Throws for null too, which is why the result can be used as a record.
 */
function unpaid(record: BookingRecord | null): BookingRecord {
  const problem = problemOf(record);
  if (problem) throw problem;
  return record!;
}

function idIn(value: unknown): string {
  // The id becomes part of a document's path, where a slash would lead to another document. An
  // empty one is refused as well.
  if (typeof value === 'string' && value && !value.includes('/')) return value;
  throw new CallError(400, 'Which sale is it?');
}
