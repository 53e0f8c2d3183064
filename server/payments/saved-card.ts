import type { Data } from '#domain/documents';
import { fromCents, toCents } from '#domain/money';
import { type Business, CallError, type CloudFunction } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { currencyOf, priceText } from '../locations/location-of.ts';
import { type Cards, checkAmount } from './cards.ts';
import { idempotentTransfer } from './idempotent-transfer.ts';
import { CardProviderError } from './provider.ts';
import { saleCharges } from './sale-charges.ts';
import { findSale } from './find-sale.ts';
import type { watchPayments } from './payment-ledger.ts';

/**
 * Staff charge a customer's saved card: with a `bookingId` for that booking, once; with a `saleId` for a sale that is about to be stored.
 */
export function savedCardFunctions(
  business: Pick<Business, 'clock' | 'documents' | 'jobs'>,
  { provider, ensureCustomer }: Cards,
  payments: ReturnType<typeof watchPayments>,
): CloudFunction[] {
  const { clock, documents } = business;
  const once = idempotentTransfer(documents);

  async function charge({ uid, amount, currency = currencyOf(documents, { uid }), paymentMethodId }: Data, key?: string) {
    const customer = await ensureCustomer(uid);
    const payment = await provider().chargeSaved(customer, amount, currency, String(paymentMethodId), key);
    await payments.begun(payment.id, { uid, amount, currency, own: false });
    return payment;
  }

  /** Charges at once. A card whose bank asks its owner a question is refused, as nobody is there to answer. */
  async function chargeNow(body: Data, key: string) {
    const payment = await charge(body, key);
    if (payment.status === 'succeeded') return payment;
    await provider(payment.id).closePayment(payment.id);
    throw new CardProviderError(402, { message: 'This card needs its holder, so nothing was charged.' });
  }

  const sales = saleCharges(business, chargeNow, payments);

  /** The record, if it isn't paid by now. */
  function unpaid(body: Data) {
    const { record } = findSale(documents, { kind: 'bookings', id: body['bookingId'], uid: body['uid'] });
    const { uid, paid, status, bookableItem } = record;
    if (uid !== body['uid']) throw new CallError(400, 'This is the booking of somebody else.');
    if (paid) throw new CallError(409, 'This booking has been paid meanwhile.');
    return { record, isCancelled: status === 'cancelled', price: (bookableItem?.price ?? 0) as number };
  }

  const ofBooking: CloudFunction = {
    path: 'stripe/intents/payment/pos',
    who: 'staff',
    async run({ caller, body: { currency: _, ...body } }) {
      const amount = checkAmount(body['amount']);
      // at the till, the place that sells is where staff are
      const currency = currencyOf(documents, { location: body['location'], uid: caller!.uid });
      if (body['saleId']) return sales.charge(idIn(body['saleId']), { ...body, currency });
      if (!body['bookingId']) return charge({ ...body, currency });
      const { isCancelled, price, record } = unpaid(body);
      if (isCancelled) throw new CallError(409, 'This booking has been cancelled meanwhile.');
      if (toCents(price) !== amount) throw new CallError(409, `This booking costs ${priceText(documents, price, record)}.`);

      const cost = priceText(documents, fromCents(amount), record);
      return once({
        path: `cardCharges/bookings-${record['id']}`,
        wanted: { amount, paymentMethodId: String(body['paymentMethodId']) },
        move: (key) => chargeNow({ ...body, currency: currencyOf(documents, record) }, key),
        note: ({ id: paymentIntentId }) =>
          changeCopies(documents, 'bookings', unpaid(body).record, {
            ...{ paymentMethod: 'stripe', paymentIntentId, paid: true, paidAt: clock.now(), paymentAmount: price },
          }),
        running: 'Somebody else is charging this right now.',
        begun: () =>
          `A card has been charged ${cost}, and nobody knows whether that went through. Please choose the same card to find out.`,
        unrecorded: `The card was charged ${cost}, but that couldn't be recorded.`,
      });
    },
  };
  return [ofBooking, { path: 'stripe/intents/payment/pos/return', who: 'staff', run: ({ body }) => sales.giveBack(idIn(body['saleId'])) }];
}

function idIn(value: unknown): string {
  if (typeof value === 'string' && value && !value.includes('/')) return value;
  throw new CallError(400, 'Which sale is it?');
}
