/** How orders and bookings are paid: by card, or later where staff allow it. Staff themselves take any payment. */

import type { BookableRecord } from '#domain/bookables';
import type { BookingRecord } from '#domain/bookings';
import { mayOrder } from '#domain/checkout';
import { amountIn, payable } from '#domain/money';
import { type SoldThing, countsAsPaid } from '#domain/payments';
import { same } from '../bookings/occupancy.ts';
import type { Documents, Guarded } from '../business.ts';
import { refuse } from '../documents/guards.ts';
import { currencyOf } from '../locations/location-of.ts';
import { checkCardOnAccount } from '../payments/card-on-account.ts';
import { feeOf, noteUse, usePayment } from '../payments/payment-ledger.ts';
import type { Sold } from './guard-copies.ts';
import type { MemberSale } from './member-sale.ts';

const things: Record<Sold, SoldThing> = { orders: 'product', bookings: 'booking' };

/** A payment that staff name in a sale isn't refunded by itself any more. */
export function noteStaffPayment(documents: Documents, change: Guarded, kind: Sold, price: number) {
  const paymentId: unknown = change.after?.['paymentIntentId'];
  if (paymentId !== change.before?.['paymentIntentId']) noteUse(documents, change, { paymentId, type: things[kind], price });
}

export function judgeOrderPayment(sale: MemberSale, total: number) {
  const { documents, change, uid, person, settings, paid, paymentId, byCard } = sale;
  if (byCard) {
    if (!mayOrder(settings.allowedPaidOrderingGroups, person.groups)) refuse("You can't pay for orders in the app. Please contact staff.");
    return payByCard(sale, total);
  }
  if (paid || paymentId) refuse('This order has not been paid by card. Only staff take other payments.');
  if (!(total > 0)) return;
  if (!mayOrder(settings.allowedUnpaidOrderingGroups, person.groups)) refuse('This order has to be paid before it is sent.');
  checkCardOnAccount(documents, uid, settings, change.time);
}

/** Returns the card fee of this booking. */
export function judgeBookingPayment(sale: MemberSale, { paymentMethod }: BookingRecord, bookable: BookableRecord, price: number): number {
  const { documents, change, uid, settings, paid, paymentId, byCard } = sale;
  if (byCard) {
    payByCard(sale, price);
    return feeOf(documents, change, paymentId, () => paidTogether(sale), sale.cardFee);
  }
  if (paymentId) refuse('This booking has not been paid by card.');
  const isOffered = settings.instorePaymentMethods.some((method) => method === paymentMethod);
  const isOnTheirWord = bookable.allowUserMarkPaid && isOffered && countsAsPaid(paymentMethod);
  if (paid && !isOnTheirWord) refuse('Only staff can say that this booking has been paid.');
  if (price > 0 && bookable.inappPayment === 'required') refuse('This has to be paid when it is booked.');
  if (price > 0) checkCardOnAccount(documents, uid, bookable, change.time);
  return 0;
}

/** Uses up what the member has paid, and refuses a sale that costs more. */
function payByCard(sale: MemberSale, price: number) {
  const { documents, change, kind, uid, location, paymentId, cardFee: fees } = sale;
  const payer = { uid, currency: currencyOf(documents, { location }), fees };
  usePayment(documents, change, { paymentId, type: things[kind], price }, payer);
}

/** All bookings that name the same payment, with their prices as they were sent. A wrong one is refused in its turn. */
function paidTogether({ documents, uid, paymentId }: MemberSale) {
  const where = [same('uid', uid), same('paymentIntentId', paymentId!)];
  const bookings = documents.query({ collection: 'bookings', where, order: [] });
  return bookings.map(({ id, bookableItem }) => ({ path: `bookings/${id}`, price: payable(amountIn(bookableItem?.price)) }));
}
