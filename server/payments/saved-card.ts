import type { BookingRecord } from '#domain/bookings';
import type { Owned } from '#domain/copies';
import type { Data } from '#domain/documents';
import { fromCents, toCents } from '#domain/money';
import { cardMethod } from '#domain/payments';
import { type Business, CallError, type CloudFunction } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { currencyOf, priceText } from '../locations/location-of.ts';
import { type Cards, checkAmount } from './cards.ts';
import { type Movement, idempotentTransfer } from './idempotent-transfer.ts';
import { CardProviderError } from './provider.ts';
import { type Charged, type FindCharge, saleCharges } from './sale-charges.ts';
import { gone, saleIn } from './find-sale.ts';
import { paymentOf, type watchPayments } from './payment-ledger.ts';

const unrecorded = 'unrecorded charge';
/** By then the provider has answered, or never will. */
const longestCharge = 2 * 60 * 1000;

/**
 * Staff charge a customer's saved card: with a `bookingId` for that booking, once; with a `saleId` for a sale that is about to be stored.
 */
export function savedCardFunctions(
  business: Pick<Business, 'clock' | 'documents' | 'jobs'>,
  { provider, ensureCustomer }: Cards,
  payments: ReturnType<typeof watchPayments>,
): CloudFunction[] {
  const { clock, documents, jobs } = business;
  const once = idempotentTransfer(business);
  const currencyIn = ({ uid, currency = currencyOf(documents, { uid }) }: Data): string => currency;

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
    if (payment && !paymentOf(documents, payment.id))
      await payments.begun(payment.id, { uid, amount, currency: currencyIn(body), own: false });
    return payment;
  };

  /** Charges at once. A card whose bank asks its owner a question is refused, as nobody is there to answer. */
  async function chargeNow(body: Data, key: string) {
    const payment = await charge(body, key);
    if (payment.status === 'succeeded') return payment;
    await provider(payment.id).closePayment(payment.id);
    throw new CardProviderError(402, { message: 'This card needs its holder, so nothing was charged.' });
  }

  const sales = saleCharges(business, { chargeNow, findCharge }, payments);

  const bookingOf = (id: unknown, uid: unknown) => saleIn(documents, { kind: 'bookings', id, uid });
  const begunPath = (bookingId: string) => `cardCharges/bookings-${bookingId}`;

  /** Charging a card for a booking. `wanted` has the amount and the card. */
  function chargeFor(record: Owned, wanted: Data): Movement<Charged> {
    const { id, uid } = record;
    const body = { ...wanted, uid, currency: currencyOf(documents, record) };
    const price = fromCents(wanted['amount']);
    const cost = priceText(documents, price, record);
    return {
      path: begunPath(id),
      wanted,
      move: (key) => chargeNow(body, key),
      find: (key, since) => findCharge(body, key, since),
      note: ({ id: paymentIntentId }) =>
        changeCopies(documents, 'bookings', unpaid(bookingOf(id, uid)), {
          paymentMethod: cardMethod,
          paymentIntentId,
          paid: true,
          paidAt: clock.now(),
          paymentAmount: price,
        }),
      running: 'Somebody else is charging this right now.',
      begun: () => `A card has been charged ${cost}, and nobody knows whether that went through. Please choose the same card to find out.`,
      unrecorded: `The card was charged ${cost}, but that couldn't be recorded.`,
    };
  }

  // The process may end in between, or the answer be lost, and nobody comes back to find out.
  jobs.handle(unrecorded, async ({ id, uid }) => {
    const begun = documents.read(begunPath(id));
    if (!begun) return;
    const { amount, paymentMethodId } = begun;
    const charge = chargeFor({ ...bookingOf(id, uid), id, uid }, { amount, paymentMethodId });
    const isOpen = () => bookingOf(id, uid)?.paid === false;
    const nothing = new CardProviderError(404, { message: 'Nothing was charged.' });
    await once({
      ...charge,
      // It may have been paid otherwise by now
      move: () => Promise.reject(nothing),
      async find(key, since) {
        const payment = await charge.find(key, since);
        if (payment && !isOpen()) await payments.giveBackUnused(payment.id);
        return payment;
      },
      note: (payment) => (isOpen() ? charge.note(payment) : []),
    }).catch((error: unknown) => {
      if (error !== nothing) throw error;
    });
  });

  const ofBooking: CloudFunction = {
    path: 'stripe/intents/payment/pos',
    who: 'staff',
    async run({ caller, body: { currency: _, ...body } }) {
      const amount = checkAmount(body['amount']);
      // at the till, the place that sells is where staff are
      const currency = currencyOf(documents, { location: body['location'], uid: caller!.uid });
      if (body['saleId']) return sales.charge(idIn(body['saleId']), { ...body, currency });
      if (!body['bookingId']) return charge({ ...body, currency });
      const record = unpaid(bookingOf(idIn(body['bookingId']), body['uid']));
      const { id, uid, status, bookableItem } = record;
      if (uid !== body['uid']) throw new CallError(400, 'This is the booking of somebody else.');
      if (status === 'cancelled') throw new CallError(409, 'This booking has been cancelled meanwhile.');
      const price: number = bookableItem?.price ?? 0;
      if (toCents(price) !== amount) throw new CallError(409, `This booking costs ${priceText(documents, price, record)}.`);
      await jobs.schedule({ kind: unrecorded, key: id, at: new Date(clock.now().getTime() + longestCharge), data: { id, uid } });
      return once(chargeFor(record, { amount, paymentMethodId: String(body['paymentMethodId']) }));
    },
  };
  return [ofBooking, { path: 'stripe/intents/payment/pos/return', who: 'staff', run: ({ body }) => sales.giveBack(idIn(body['saleId'])) }];
}

function unpaid(record: BookingRecord | null): BookingRecord {
  if (!record) throw gone();
  if (record.paid) throw new CallError(409, 'This booking has been paid meanwhile.');
  return record;
}

function idIn(value: unknown): string {
  if (typeof value === 'string' && value && !value.includes('/')) return value;
  throw new CallError(400, 'Which sale is it?');
}
