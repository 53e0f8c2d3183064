import type { BookableItem, BookableRecord } from './bookables.ts';
import { type DiscountCode, discountOn } from './discounts.ts';
import type { Data } from './documents.ts';
import { exact, percentOf, toCents } from './money.ts';

/** `bookings/{id}` and the member's own copy. */
export interface BookingRecord extends Data {
  id: string;
  uid: string | null;
  location: string;
  /** Copies, as they were when it was booked. The item's price is what this booking costs. */
  bookable: BookableRecord;
  bookableItem: BookableItem;
  bookableId: string;
  bookableItemId: string;
  number: number;
  status: 'request' | 'confirmed' | 'cancelled';
  cancelledBy: 'staff' | 'user' | null;
  startTime: Date | null;
  endTime: Date | null;
  sentAt: Date;
  redeemed: boolean;
  paid: boolean;
  paidAt: Date | null;
  /** "stripe" for a card, else one of the ways to pay in store. */
  paymentMethod: string | null;
  paymentIntentId: string | null;
  /** With fees. Null where one payment by card covers several bookings. */
  paymentAmount: number | null;
  activeDiscountCode: DiscountCode | null;
  rewardProgramActive: boolean;
}

export const mostPlaces = ({ allowUserInputNumber, reservationMaxNumber }: BookableRecord): number =>
  allowUserInputNumber ? reservationMaxNumber || 1000 : 1;

export interface BookingChoices {
  /** How many come. */
  number?: number;
  discountCode?: DiscountCode | null;
  /** In percent, where a reward pays for one of them. Never together with a code. */
  claimDiscount?: number | null;
}

/** What booking an item costs without fees, and what the code or the reward takes off. */
export function bookingPrice({ price }: Pick<BookableItem, 'price'>, { number = 1, discountCode, claimDiscount }: BookingChoices = {}) {
  const full = exact((price ?? 0) * number);
  const discount = discountCode ? discountOn(full, discountCode) : Math.min(full, percentOf(price ?? 0, claimDiscount));
  return { price: exact(full - discount), discount };
}

const minute = 60_000;
const day = 24 * 60 * minute;

/** What people read whose place or time somebody else has taken meanwhile. */
export const gone = {
  place: 'The time you selected is no longer available.',
  appointment: 'The time you selected is no longer available. Please select another time.',
};

/** Whether members can still book what begins then. Staff close some things earlier, and let people come late to others. */
export function isStillOffered(
  bookable: Pick<BookableRecord, 'type' | 'allowBookingXMinsAfter' | 'prohibitBookingXMinsPrior'>,
  start: Date,
  now: Date,
): boolean {
  const late = (bookable.type !== 'ongoing' && bookable.allowBookingXMinsAfter) || -(bookable.prohibitBookingXMinsPrior ?? 0);
  return start.getTime() >= now.getTime() - late * minute;
}

/** The bookable as its bookings keep it. Its free times alone would make each of them huge. */
export function copyForBooking<T extends Partial<BookableRecord>>(bookable: T): T {
  const { ongoingOptions } = bookable;
  return ongoingOptions
    ? { ...bookable, ongoingOptions: { ...ongoingOptions, bookableItems: (ongoingOptions.bookableItems ?? []).map(copyOfItem) } }
    : bookable;
}

export function copyOfItem({ availableTimes: _, ...item }: BookableItem): BookableItem {
  return item;
}

/** An appointment takes place when people choose. */
export function bookedTime(bookable: BookableRecord, item: BookableItem, chosen: Date | null) {
  const { startTime = null, endTime = null } = bookable.type === 'event' ? (bookable['eventOptions'] ?? {}) : item;
  if (bookable.type !== 'ongoing') return { startTime, endTime };
  const minutes = (bookable['ongoingOptions']?.baseIntervalMins ?? 0) * (item.bookingLength ?? 0);
  return { startTime: chosen, endTime: chosen && new Date(chosen.getTime() + minutes * minute) };
}

/** What goes back to the card, in cents, when a member cancels: a share of the price, without fees. */
export function cancelRefund(
  booking: Pick<BookingRecord, 'bookable' | 'bookableItem' | 'paid' | 'paymentMethod' | 'paymentAmount'>,
): number {
  const { bookable, bookableItem, paid, paymentMethod, paymentAmount } = booking;
  const price = Math.ceil(exact((bookableItem?.price ?? 0) * 100));
  const most = paymentAmount === null ? price : Math.min(price, toCents(paymentAmount));
  return paid && paymentMethod === 'stripe' ? percentOf(most, Math.min(bookable?.['autoRefundOnUserCancelPercentage'] ?? 0, 100)) : 0;
}

type Change = 'cancel' | 'change';
const words = { cancel: ['cancelled', 'cancellations'], change: ['changed', 'changes'] } as const;

/** Why a member can't cancel a booking or change its time by now, or null. */
export function changeProblem(
  { bookable, startTime }: Pick<BookingRecord, 'bookable' | 'startTime'>,
  what: Change,
  now: Date,
): string | null {
  const { type, allowUserCancel, userCantCancelWithinXDaysPrior: days } = bookable ?? ({} as Partial<BookableRecord>);
  const start = startTime ? Math.floor(startTime.getTime() / 1000) * 1000 : Infinity;
  if (start < now.getTime()) return `This booking has passed. Cannot ${what} past bookings.`;
  const isAllowed = allowUserCancel && (what === 'cancel' || type === 'ongoing');
  if (isAllowed && (!days || now.getTime() < start - days * day)) return null;
  const [changed, changes] = words[what];
  return `This booking cannot be ${changed}${days ? ` within ${24 * days} hours of the scheduled time` : ''}. Please contact staff for urgent ${changes}.`;
}
