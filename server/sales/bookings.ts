/*
 * Guards bookings before they are stored. A member's new booking passes a chain of judgements,
 * each feeding the next: offer and location, number, place, discount, price and payment. Then
 * accept puts the judged values in place of the sent ones and takes the stamps. Any refusal on the
 * way ends the chain, since refuse doesn't return. Members' changes go to judgeChange, while
 * staff's bookings skip the chain and have only their payment, a requested check for a free place
 * and the stamps looked after.
 */
import { type BookingRecord, bookedTime, bookingPrice, claimedProgram, copyForBooking, copyOfItem, costsNow, gone } from '#domain/bookings';
import { textOf } from '#domain/encoding';
import { round, sum } from '#domain/money';
import type { Claim } from '#domain/rewards';
import type { Guarded } from '../business.ts';
import { refuse } from '../documents/guards.ts';
import { locationOfBookable, priceText } from '../locations/location-of.ts';
import { notePurchase } from './after-sale.ts';
import { followOwnCancelling, judgeChange } from './booking-changes.ts';
import { claimTerms, takeClaims, takeStamps } from './claims.ts';
import { judgeBookingDiscount } from './discounts.ts';
import { correctCopies } from './guard-copies.ts';
import { type MemberSale, type Shop, fixedFields, memberSale } from './member-sale.ts';
import { judgeBookingPayment, noteStaffPayment } from './payment.ts';
import { type Offer, judgeNumber, judgeOffer, judgePlace, judgeStillFree, offerOf } from './places.ts';

/** Validation of bookings. Members' have to pass every rule, staff's are taken as they are, unless the till asks for a free place. */
export function guardBookings(shop: Shop) {
  shop.documents.guard('bookings/{id}', (change) => {
    const { before, after, trusted } = change;
    // Deletions leave nothing to judge.
    if (!after) return;
    const booking = after as BookingRecord;
    // Asked before anything else, so staff's changes to existing bookings don't reach judgeChange
    // either.
    if (trusted) followStaff(shop, change, booking);
    else if (before) judgeChange(shop, change, before as BookingRecord, booking);
    else judgeBooking(shop, change, booking);
  });
}

function judgeBooking(shop: Shop, change: Guarded, booking: BookingRecord) {
  // The offer is looked up by the ids; the copies of bookable and item inside the booking are not
  // what is judged.
  const offer = offerOf(shop.documents, booking.bookableId, booking.bookableItemId) ?? refuse(gone.item);
  const location = locationOfBookable(shop.documents, offer.bookable);
  const sale = memberSale(shop, change, 'bookings', booking, location);
  judgeOffer(sale, offer);
  judgeNumber(booking, offer);
  // Has to come before discount and price: the reserved booking found here carries the code and
  // the price that were promised when the payment began.
  const { status, reserved } = judgePlace(sale, booking, offer);
  const claim = judgeBookingDiscount(sale, booking, offer, reserved?.activeDiscountCode);
  const { price, discount } = judgePrice(sale, booking, offer, claim, reserved);
  const fees = judgeBookingPayment(sale, booking, offer.bookable, price);
  accept(sale, booking, offer, { status, claim, price, discount, fees, locationTimezone: location.openingHoursTz });
}

/** Returns what the booking costs, and what the code or the reward takes off: what the buyer saw when the payment began holds. */
function judgePrice(
  { documents, location }: MemberSale,
  booking: BookingRecord,
  { item }: Offer,
  claim: Claim | null,
  reserved: BookingRecord | null,
) {
  const { number, activeDiscountCode: discountCode, bookableItem } = booking;
  // Compares price and code as one text, in which a missing code and null are the same.
  const seen = (price: unknown, code: unknown) => textOf([price, code ?? null]);
  // If 30 without a code was reserved and 30 without a code is sent, 30 holds even if the item
  // costs 35 by now. With another price or code, today's price is computed and has to match.
  const isPromised =
    !!reserved && seen(reserved.bookableItem.price, reserved.activeDiscountCode) === seen(bookableItem?.price, discountCode);
  if (isPromised) return { price: reserved.bookableItem.price ?? 0, discount: reserved.discountApplied ?? 0 };
  const costs = bookingPrice(item, { number, discountCode, claimDiscount: claim?.discount });
  // Rounding lets 0.30000000000000004 pass for 0.3. A difference of a whole cent is refused, and
  // the message names the current price.
  if (round(Number(bookableItem?.price), 2) !== round(costs.price, 2)) refuse(costsNow(priceText(documents, costs.price, { location })));
  return costs;
}

/**
 * What the judgements found, kept apart from what the buyer sent, so that accept doesn't mix them
 * up.
 */
interface Judged {
  status: BookingRecord['status'];
  claim: Claim | null;
  price: number;
  discount: number;
  fees: number;
  locationTimezone: string;
}

/** Takes the stamps, and stores the booking as it was judged. */
function accept(sale: MemberSale, booking: BookingRecord, { bookable, item }: Offer, judged: Judged) {
  const { status, claim, price, discount, fees, locationTimezone } = judged;
  const { documents, change, uid, paying, paid, byCard } = sale;
  // The sender marks a payment shared with other things by a null amount. It has to be read here,
  // from the booking as it was sent.
  const paidTogether = booking.paymentAmount === null;
  // Goes before correctCopies because its result is stored in the copies.
  const taken = takeStamps(documents, change, uid, claim ? [claim] : []);
  paying.endWithBatch(uid);
  // Later entries win over the spread ones before them. An unpaid booking gets an amount of 0, one
  // paid by card together with others null, and any other price plus fees: 20 and 1.50 make 21.50.
  // The name of somebody else is added only if the bookable asks for it and one was given.
  correctCopies(documents, change, 'bookings', uid, {
    ...fixedFields(sale, { fees, discount }),
    ...taken,
    bookable: copyForBooking({ ...bookable, ...claimTerms(claim) }, item.id),
    bookableId: bookable.id,
    bookableName: bookable.name,
    bookableItem: { ...copyOfItem(item), price },
    ...bookedTime(bookable, item, booking.startTime),
    locationTimezone,
    mode: 'user',
    status,
    refundedPoints: 0,
    paymentMethod: paid ? booking.paymentMethod : null,
    paymentAmount: !paid ? 0 : byCard && paidTogether ? null : sum([price, fees]),
    chargeId: byCard ? null : '',
    tipIncluded: paidTogether ? null : 0,
    // the waiting list is sorted by it
    sentAt: change.time,
    cancelledBy: null,
    inVain: false,
    refundDue: 0,
    membershipEnded: null,
    redeemed: !!bookable['autoRedeem'],
    staffAddedUrl: null,
    reminders: [],
    ...(bookable['showForSomeoneElse'] && nameIn(booking)),
  });
  // Built from judged values, so the purchase is noted with the price that is stored, not the one
  // that was sent.
  const sold = { uid, status, bookableItem: { price }, discountApplied: discount };
  change.write(...notePurchase(documents, 'bookings', sold, change.time));
}

/** The name of somebody else for whom this is booked. */
const nameIn = ({ firstName, lastName }: BookingRecord) =>
  [firstName, lastName].some((name) => name && typeof name === 'string') && {
    firstName: String(firstName ?? ''),
    lastName: String(lastName ?? ''),
  };

/** Staff choose place and price, but a payment is noted, and a reward still costs its stamps. */
function followStaff(shop: Shop, change: Guarded, booking: BookingRecord) {
  const { documents, paying } = shop;
  const { uid, bookable, bookableItem, onlyIfFree, rewardProgramActive } = booking;
  // Stands before the returns below, so it applies to new bookings and changes alike.
  noteStaffPayment(documents, change, 'bookings', bookableItem?.price ?? 0);
  // Changes end here: the place isn't judged again, and no stamps are taken a second time.
  if (change.before) return followOwnCancelling(shop, change, change.before as BookingRecord, booking);
  if (!change.caller) return;
  // The wish counts for this one write. It is reset in the copies once the place has proved to be
  // free.
  if (onlyIfFree) {
    judgeStillFree(documents, change, booking, paying);
    correctCopies(documents, change, 'bookings', uid, { onlyIfFree: false });
  }
  const programId = claimedProgram(booking);
  // Without a uid there is no balance from which stamps could be taken.
  if (!uid || !rewardProgramActive || !programId) return;
  // The cost comes from the terms copied into the booking, and is 0 if they name none.
  takeClaims(documents, change, 'bookings', uid, [{ programId, cost: bookable?.['rewardCost'] ?? 0 }]);
}
