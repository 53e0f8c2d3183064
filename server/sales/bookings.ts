import { type BookableItem, type BookableRecord, bookablesPath, itemsOf } from '#domain/bookables';
import {
  type BookingRecord,
  bookedTime,
  bookingTitle,
  bookingPrice,
  cancelRefund,
  changeProblem,
  claimable,
  claimedProgram,
  copyForBooking,
  copyOfItem,
  costsNow,
  gone,
  isStillOffered,
  mostPlaces,
} from '#domain/bookings';
import { cardFees } from '#domain/checkout';
import type { Buyer } from '#domain/discounts';
import { type Data, DocumentError } from '#domain/documents';
import { amountIn, fromCents, payable, round, sum } from '#domain/money';
import { bookableUntil } from '#domain/free-times';
import { bookingStatus, peopleOf } from '#domain/capacity';
import { textOf } from '#domain/encoding';
import { asRead } from '#domain/records';
import { isOpenToGroups } from '#domain/visibility';
import { type Taken, isFree, placesOf } from '../bookings/occupancy.ts';
import { givingAllBack } from '../bookings/refund-waitlist.ts';
import type { Business, Documents, Guarded } from '../business.ts';
import { buyer, buyerDetails, checkoutSettings } from '../checkout/buyers.ts';
import { find } from '../documents/find.ts';
import { refuse } from '../documents/guards.ts';
import { currencyOf, locationOfBookable, priceText } from '../locations/location-of.ts';
import { checkCardOnAccount } from '../payments/card-on-account.ts';
import { feeOf, giveBack, noteUse, paymentOf, usePayment } from '../payments/payment-ledger.ts';
import { notePurchase } from './after-sale.ts';
import { claimsOf, takeClaims, takeStamps } from './claims.ts';
import type { CodeJudge } from './codes.ts';
import type { Paying } from './paying.ts';
import { changedFields, correctCopies } from './guard-copies.ts';

/** Validation of members' bookings: place, time, price and payment. */
export function guardBookings(business: Business, judgeCode: CodeJudge, paying: Paying) {
  const { documents } = business;
  documents.guard('bookings/{id}', (change) => {
    const { before, after, trusted } = change;
    if (!after) return;
    const booking = after as BookingRecord;
    const { paymentIntentId: paymentId } = booking;
    if (!trusted)
      return before
        ? judgeChange(business, change, before as BookingRecord, booking, paying)
        : judge(documents, change, booking, judgeCode, paying);
    if (paymentId !== before?.['paymentIntentId']) {
      noteUse(documents, change, { paymentId, type: 'booking', price: booking.bookableItem?.price ?? 0 });
    }
    if (!before && change.caller && booking.onlyIfFree) {
      judgeStillFree(documents, change, booking, paying);
      correctCopies(documents, change, 'bookings', booking.uid, { onlyIfFree: false });
    }
    // staff choose the price, but a reward still costs its stamps
    const programId = claimedProgram(booking);
    if (before || !change.caller || !booking.uid || !booking.rewardProgramActive || !programId) return;
    takeClaims(documents, change, 'bookings', booking.uid, [{ programId, cost: booking.bookable?.['rewardCost'] ?? 0 }]);
  });
}

/** Staff may overbook, once they know: two tills can have found the same place free. */
function judgeStillFree(documents: Documents, { caller, time }: Guarded, booking: BookingRecord, paying: Paying) {
  const stop = (problem: string): never => {
    throw new DocumentError('taken', `${bookingTitle(booking)}: ${problem}`);
  };
  const bookable = find(documents, bookablesPath, booking.bookableId) as BookableRecord | null;
  const item = bookable && itemsOf(bookable).find(({ id }) => id === booking.bookableItemId);
  if (!item) return stop(gone.item);
  const taken = { others: paying.others(caller!.uid, 'bookings'), except: booking.id };
  if (bookable.type === 'ongoing') {
    if (!booking.startTime || !isFree(documents, bookable, item, booking.startTime, taken)) stop(gone.appointment);
  } else if (item.capacity) {
    const { number, held } = placesOf(documents, bookable, item, time, taken);
    if (number + held + peopleOf(booking) > item.capacity) stop(`${number + held} of ${item.capacity} places are taken.`);
  }
}

function judge(documents: Documents, change: Guarded, booking: BookingRecord, judgeCode: CodeJudge, paying: Paying) {
  const { uid, paymentIntentId: paymentId, paymentMethod, activeDiscountCode: discountCode = null } = booking;
  const settings = checkoutSettings(documents);
  const person = buyer(documents, uid!, booking.id);
  const [bookable, item] = offered(documents, booking, person);
  const number = booking.number;
  if (!Number.isInteger(number) || number < 1) refuse('How many are coming?');
  if (number > mostPlaces(bookable)) refuse(`you cannot exceed ${mostPlaces(bookable)} for this bookable`);
  const wanted = (one: Data) => textOf([one['bookableItemId'], one['number'], one['startTime'], !!one['rewardProgramActive']]);
  const own = wanted(booking);
  const kept = paying.take(uid!, 'bookings', (one) => one['bookableId'] === bookable.id && wanted(one) === own);
  const status = judgePlace(documents, change, { ...booking, number, uid }, bookable, item, paying, kept);

  const byCard = booking.paid && paymentMethod === 'stripe';
  // a discount code that expired during the payment still counts
  const time = (byCard && paymentOf(documents, paymentId)?.begunAt) || change.time;
  const place = { kind: 'bookable', id: bookable.id } as const;
  const problem = discountCode && judgeCode(discountCode, place, person, time);
  if (problem) refuse(problem);
  if (discountCode && booking.rewardProgramActive) refuse('A reward takes no other discount beside it.');
  const claim = booking.rewardProgramActive
    ? claimsOf(documents, uid!)(...claimable(bookable, item), booking.claimableRewardProgram)
    : null;

  const location = locationOfBookable(documents, bookable);
  const { price, discount } = bookingPrice(item, { number, discountCode, claimDiscount: claim?.discount });
  if (round(Number(booking.bookableItem?.price), 2) !== round(price, 2)) {
    refuse(costsNow(priceText(documents, price, { location: location.id })));
  }

  let fees = 0;
  if (byCard) {
    const feesFor = (total: number) => cardFees(total, settings);
    usePayment(
      documents,
      change,
      { paymentId, type: 'booking', price },
      { uid: uid!, currency: currencyOf(documents, { location: location.id }), fees: feesFor },
    );
    fees = feeOf(documents, change, paymentId, () => paidTogether(documents, booking), feesFor);
  } else if (booking.paid) {
    const isOnTheirWord = bookable.allowUserMarkPaid && settings.instorePaymentMethods.some((method) => method === paymentMethod);
    if (!isOnTheirWord) refuse('Only staff can say that this booking has been paid.');
  } else if (paymentId) refuse('This booking has not been paid by card.');
  else if (price > 0 && bookable.inappPayment === 'required') refuse('This has to be paid when it is booked.');
  if (!byCard && price > 0) checkCardOnAccount(documents, uid!, bookable, change.time);

  const taken = takeStamps(documents, change, uid!, claim ? [claim] : []);
  paying.endWithBatch(uid!);
  const terms = claim && { rewardCost: claim.cost, rewardPercentageDiscount: claim.discount };

  correctCopies(documents, change, 'bookings', uid!, {
    bookable: copyForBooking({ ...bookable, ...terms }, item.id),
    bookableId: bookable.id,
    bookableName: bookable.name,
    bookableItem: { ...copyOfItem(item), price },
    ...bookedTime(bookable, item, booking.startTime),
    location: location.id,
    locationTimezone: location.openingHoursTz,
    mode: 'user',
    status,
    taxRate: location.taxRate,
    paidAt: booking.paid ? change.time : null,
    inappFeesApplied: fees,
    refundedAmount: 0,
    refundedPoints: 0,
    paymentAmount: !booking.paid ? 0 : byCard && booking.paymentAmount === null ? null : sum([price, fees]),
    // the waiting list is sorted by it
    sentAt: change.time,
    cancelledBy: null,
    redeemed: !!bookable['autoRedeem'],
    archived: false,
    discountApplied: discount,
    ...taken,
    ...buyerDetails(documents, uid!),
    ...(bookable['showForSomeoneElse'] && nameIn(booking)),
    // these fields are for staff only
    invoiceNote: null,
    invoiceImage: null,
    staffAddedUrl: null,
    reminders: [],
    chargeId: byCard ? null : '',
    tipIncluded: booking.paymentAmount === null ? null : 0,
  });
  const sold = { uid, status, bookableItem: { price }, discountApplied: discount };
  change.write(...notePurchase(documents, 'bookings', sold, change.time));
}

/** The name of somebody else for whom this is booked. */
const nameIn = ({ firstName, lastName }: BookingRecord) =>
  [firstName, lastName].some((name) => name && typeof name === 'string') && {
    firstName: String(firstName ?? ''),
    lastName: String(lastName ?? ''),
  };

/** All bookings that name the same payment, with their prices as they were sent. A wrong one is refused in its turn. */
function paidTogether(documents: Documents, { uid, paymentIntentId }: BookingRecord) {
  const where = Object.entries({ uid, paymentIntentId }).map(([field, value]) => ({ field, op: '==' as const, value }));
  const bookings = documents.query({ collection: 'bookings', where, order: [] });
  return bookings.map(({ id, bookableItem }) => ({ path: `bookings/${id}`, price: payable(amountIn(bookableItem?.price)) }));
}

/** Checks availability again, and returns the status of the booking. Refuses it if that differs from what the member saw. */
function judgePlace(
  documents: Documents,
  { params, time: now }: Guarded,
  booking: BookingRecord,
  bookable: BookableRecord,
  item: BookableItem,
  paying: Paying,
  kept: Data | null,
): BookingRecord['status'] {
  const { uid, number } = booking;
  const taken = { others: paying.others(uid, 'bookings'), except: params['id']! };
  const isAppointment = bookable.type === 'ongoing';
  if (isAppointment && !(booking.startTime instanceof Date)) refuse('Please choose a time to come.');
  const { startTime } = bookedTime(bookable, item, booking.startTime);
  if (isAppointment) {
    if (!kept) judgeTime(documents, bookable, item, startTime!, now, taken);
  } else if (startTime) {
    if (!isStillOffered(bookable, startTime, now)) refuse(gone.item);
    const { startTime: seen } = booking;
    if (seen instanceof Date && seen.getTime() !== startTime.getTime()) refuse(gone.place);
  }
  if (bookable.type === 'recurring' && !bookable.allowDoubleBook) {
    const where = Object.entries({ uid, bookableId: bookable.id, bookableItemId: item.id }).map(([field, value]) => ({
      field,
      op: '==' as const,
      value,
    }));
    const own = documents.query({ collection: 'bookings', where, order: [] });
    if (own.some(({ id, status }) => id !== params['id'] && status !== 'cancelled')) refuse('You have booked this already.');
  }
  const places = isAppointment ? { number: 0, held: 0 } : placesOf(documents, bookable, item, now, taken);
  const status: BookingRecord['status'] = kept?.['status'] ?? bookingStatus(bookable, item, number, places.number + places.held);
  if (booking.status !== status) refuse(gone.place);
  return status;
}

function judgeTime(documents: Documents, bookable: BookableRecord, item: BookableItem, time: Date, now: Date, taken: Taken) {
  const isOffered = isStillOffered(bookable, time, now) && time <= bookableUntil(bookable, now);
  if (!isOffered || !isFree(documents, bookable, item, time, taken)) refuse(gone.appointment);
}

/** The bookable and the item as they are stored. */
function offered(documents: Documents, { bookableId, bookableItemId }: BookingRecord, { groups }: Buyer): [BookableRecord, BookableItem] {
  const id = String(bookableId);
  const bookable = find(documents, bookablesPath, id) as BookableRecord | null;
  const item = bookable && itemsOf(bookable).find((one) => one.id === bookableItemId);
  const isOpen = (record: Data) => isOpenToGroups(record, groups, { allIsEveryone: true });
  if (!item || bookable['disabled'] || !isOpen(bookable) || !isOpen(item)) refuse(gone.item);
  return [bookable, item];
}

function givingBack(documents: Documents, path: string, booking: BookingRecord) {
  const { cents, writes } = giveBack(documents, path, booking.paymentIntentId, cancelRefund(booking));
  return { writes, fields: { refundedAmount: sum([booking.refundedAmount ?? 0, fromCents(cents)]) } };
}

/** Checks a member's change of their own booking: cancelling, moving and redeeming, as far as its terms allow. */
function judgeChange(business: Business, change: Guarded, stored: BookingRecord, booking: BookingRecord, paying: Paying) {
  const { documents } = business;
  const changed = new Set(changedFields(stored, booking));
  const before = asRead(change.path, stored) as BookingRecord;
  if (before.status === 'cancelled' && changed.size) refuse('This booking has been cancelled.');
  const takes = (...fields: string[]) => fields.filter((field) => changed.delete(field)).length > 0;

  if (takes('status', 'cancelledBy')) {
    const problem = changeProblem(before, 'cancel', change.time);
    if (problem) refuse(problem);
    if (booking.status !== 'cancelled' || booking.cancelledBy !== 'user') refuse('Only staff can confirm a booking.');
    const { writes, fields } = before.status === 'request' ? givingAllBack(business, before) : givingBack(documents, change.path, before);
    if (writes.length) correctCopies(documents, change, 'bookings', booking.uid!, fields);
    change.write(...writes);
  }
  if (takes('startTime', 'endTime')) {
    const problem = changeProblem(before, 'change', change.time);
    if (problem) refuse(problem);
    if (!(booking.startTime instanceof Date && booking.startTime > change.time)) refuse('Please choose a time to come.');
    const bookable = (find(documents, bookablesPath, before.bookableId) as BookableRecord | null) ?? before.bookable;
    const taken = { others: paying.others(booking.uid, 'bookings'), except: change.params['id']! };
    judgeTime(documents, bookable, before.bookableItem, booking.startTime, change.time, taken);
    correctCopies(documents, change, 'bookings', booking.uid!, bookedTime(before.bookable, before.bookableItem, booking.startTime));
  }
  if (takes('redeemed') && !(booking.redeemed && before.bookable?.allowUserRedeem)) {
    refuse('Only staff can redeem this booking.');
  }
  if (changed.size) refuse('Please ask staff to change this booking.');
}
