/** The records that a sale at the till stores: an order and bookings. */

import { type BookingRecord, newBooking } from './bookings.ts';
import type { CheckoutSettings } from './checkout.ts';
import { type BookingLine, type ProductLine, posMode, orderSums, termsOf } from './pos.ts';
import type { LocationRecord } from './locations.ts';
import { sharesOf, sum } from './money.ts';
import { type OrderRecord, newOrder } from './orders.ts';
import type { ShippingAddressRecord, ShippingMethodRecord } from './shipping.ts';
import { firstStatus } from './status-steps.ts';

/** A guest only has names. */
interface PosCustomer {
  uid: string | null;
  email: string | null;
  firstName: string | null;
  lastName: string | null;
  phone: string | null;
  photo: string | null;
}

export interface PosPayment {
  /** See `wayToPay`. */
  method: string | null;
  paid: boolean;
  stripePaymentIntentId: string | null;
}

/** What is paid for at once, and stored together. */
interface PosSale {
  /** The order's, if there is one. */
  id: string;
  cart: readonly ProductLine[];
  bookingCart: readonly BookingLine[];
  shippingMethod: ShippingMethodRecord | null;
  shippingAddress: ShippingAddressRecord | null;
  customer: PosCustomer;
  payment: PosPayment;
  /** The card fee inside the total. */
  inappFee: number;
  /** For the invoice. */
  note: string | null;
  /** The ids of bookings that staff want all the same, though something speaks against them. */
  anyway?: ReadonlySet<string>;
  /** Where staff sell. */
  location: string;
  locations: readonly LocationRecord[];
  settings: CheckoutSettings | null;
}

/** Each line has its share of the fee, so that the invoices add up to what the card paid. */
export function recordsOf(sale: PosSale): { order: OrderRecord | null; bookings: BookingRecord[] } {
  const { cart, bookingCart, payment, inappFee } = sale;
  /** The same for all, which tells that they were booked together. */
  const now = new Date();
  const shares = payment.stripePaymentIntentId ? sharesOf(inappFee, Array(cart.length + bookingCart.length).fill(1)) : null;
  return {
    order: cart.length ? orderOf(sale, shares && sum(shares.slice(0, cart.length))) : null,
    bookings: bookingCart.map((line, place) => bookingOf(sale, line, now, shares && shares[cart.length + place]!)),
  };
}

function orderOf({ payment, settings, ...sale }: PosSale, inappFeesApplied: number | null): OrderRecord {
  const sums = orderSums(sale);
  return newOrder({
    ...sale.customer,
    id: sale.id,
    mode: posMode,
    location: sale.location,
    time: new Date(),
    notes: sale.note,
    cart: sale.cart.map(({ taxRate: _, automatic: __, ...line }) => ({ ...line, product: { ...line.product, ...termsOf(line) } })),
    status: firstStatus(settings?.orderStatus),
    notifyOn: settings?.onStatusPurchaseNotification ?? [],
    price: sum([sums.price, inappFeesApplied ?? 0]),
    taxIncluded: sums.tax,
    discountApplied: sums.discount,
    inappFeesApplied,
    discountCode: sale.cart.find(({ discountActive }) => discountActive)?.discountActive ?? null,
    shippingRequired: false,
    shippingPrice: sale.shippingMethod?.price ?? 0,
    shippingMethod: sale.shippingMethod,
    shippingAddress: sale.shippingAddress,
    paid: payment.paid,
    paymentType: payment.method,
    paymentIntentId: payment.stripePaymentIntentId,
    activeRewardPrograms: [],
    ...(sale.cart.some(({ rewardActive }) => rewardActive) && { onlyIfCovered: true }),
  });
}

function bookingOf(
  { payment, settings, ...sale }: PosSale,
  line: BookingLine,
  sentAt: Date,
  inappFeesApplied: number | null,
): BookingRecord {
  const { bookable, bookableItem, price, discount, discountActive, rewardActive } = line;
  // staff's lists are by location, so it needs one
  const place = sale.locations.find(({ id }) => id === (bookable.availableAt || sale.location));
  return newBooking({ ...bookable, ...termsOf(line) }, bookableItem, {
    ...sale.customer,
    id: line.id,
    mode: posMode,
    number: 1,
    price,
    redeemed: false,
    note: sale.note,
    sentAt,
    startTime: line.startTime,
    endTime: line.endTime,
    status: line.waits ? 'request' : 'confirmed',
    location: place?.id ?? sale.location,
    locationTimezone: place?.openingHoursTz ?? null,
    paid: payment.paid,
    paymentMethod: payment.method,
    paymentIntentId: payment.stripePaymentIntentId,
    chargeId: null,
    paymentAmount: payment.paid ? sum([price, inappFeesApplied ?? 0]) : null,
    inappFeesApplied,
    // what a code takes off is off the item's own price, too
    itemSinglePrice: discountActive ? price : sum([price, discount]),
    activeDiscountCode: discountActive,
    discountApplied: discount,
    notifyOn: settings?.onStatusBookingNotification ?? [],
    rewardProgramActive: !!rewardActive,
    claimableRewardProgram: rewardActive,
    rewardClaimerActive: rewardActive ? line.rewardEligibleClaimer : null,
    ...(!sale.anyway?.has(line.id) && { onlyIfFree: true }),
    ...(rewardActive && { onlyIfCovered: true }),
  });
}
