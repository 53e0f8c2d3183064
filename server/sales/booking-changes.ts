/** How members change their own bookings: they cancel, move and redeem them, as far as the terms allow. */

import { type BookableRecord, bookablesPath } from '#domain/bookables';
import { type BookingRecord, bookedTime, cancelRefund, changeProblem } from '#domain/bookings';
import { fromCents, sum } from '#domain/money';
import { asRead } from '#domain/records';
import { givingAllBack, owedByStaff } from '../bookings/refund-waitlist.ts';
import type { Documents, Guarded } from '../business.ts';
import { find } from '../documents/find.ts';
import { refuse } from '../documents/guards.ts';
import { giveBack } from '../payments/payment-ledger.ts';
import { changedFields, correctCopies } from './guard-copies.ts';
import type { Shop } from './member-sale.ts';
import { judgeTime } from './places.ts';

/**
 * Works by elimination: each rule takes its fields out of `changed`, and whatever no rule has
 * taken is refused at the end. A new field is therefore closed to members until a rule here takes
 * it.
 */
export function judgeChange(shop: Shop, change: Guarded, stored: BookingRecord, booking: BookingRecord) {
  const changed = new Set(changedFields(stored, booking));
  // `filter` and not `some`, which would stop at the first match: with a new `startTime` and
  // `endTime`, the end would stay in the set and be refused below.
  const takes = (...fields: string[]) => fields.filter((field) => changed.delete(field)).length > 0;
  const before = asRead(change.path, stored) as BookingRecord;
  if (before.status === 'cancelled' && changed.size) refuse('This booking has been cancelled.');
  if (takes('status', 'cancelledBy')) judgeCancelling(shop, change, before, booking);
  if (takes('startTime', 'endTime')) judgeMoving(shop, change, before, booking);
  if (takes('redeemed')) judgeRedeeming(before, booking);
  if (changed.size) refuse('Please ask staff to change this booking.');
}

function judgeCancelling(shop: Shop, change: Guarded, before: BookingRecord, { status, cancelledBy }: BookingRecord) {
  const problem = changeProblem(before, 'cancel', change.time);
  if (problem) refuse(problem);
  // The terms have been checked by now. What is left to refuse is any other status, or a
  // cancelling that isn't marked as the member's own.
  if (status !== 'cancelled' || cancelledBy !== 'user') refuse('Only staff can confirm a booking.');
  settleCancelling(shop, change, before);
}

/** Staff who cancel what they have booked themselves get back what every member would. */
export function followOwnCancelling(shop: Shop, change: Guarded, before: BookingRecord, booking: BookingRecord) {
  const isOwn = !!change.caller && change.caller.uid === booking.uid && booking.cancelledBy === 'user';
  // Without this, saving a cancelled booking again would settle it twice.
  const isNew = booking.status === 'cancelled' && before.status !== 'cancelled';
  if (isOwn && isNew && !changeProblem(before, 'cancel', change.time)) settleCancelling(shop, change, before);
}

/** Gives back what the terms say, and notes what only staff can give. */
function settleCancelling(shop: Shop, change: Guarded, before: BookingRecord) {
  const { documents } = shop;
  const { writes, fields } = before.status === 'request' ? givingAllBack(shop, before) : givingBack(documents, change.path, before);
  const owed = owedByStaff(documents, before);
  // A total and not just the rest: with 5 refunded before and 1000 cents owed, it is 15.
  const due = owed ? { refundDue: sum([before.refundedAmount ?? 0, fromCents(owed)]) } : null;
  if (writes.length || due) correctCopies(documents, change, 'bookings', before.uid, { ...fields, ...due });
  change.write(...writes);
}

function givingBack(documents: Documents, path: string, booking: BookingRecord) {
  const { cents, writes } = giveBack(documents, path, booking.paymentIntentId, cancelRefund(booking));
  // Adds what `giveBack` reports, which needn't be all that `cancelRefund` asked for.
  return { writes, fields: { refundedAmount: sum([booking.refundedAmount ?? 0, fromCents(cents)]) } };
}

function judgeMoving({ documents, paying }: Shop, change: Guarded, before: BookingRecord, { id, uid, startTime }: BookingRecord) {
  const { time: now } = change;
  const problem = changeProblem(before, 'change', now);
  if (problem) refuse(problem);
  // Negated so that a missing time, an invalid date and the present moment are refused as well.
  if (!(startTime instanceof Date && startTime > now)) refuse('Please choose a time to come.');
  const { bookable: copy, bookableItem: item } = before;
  // The current bookable decides which times are free; the booking's own copy steps in if it no
  // longer exists.
  const bookable = (find(documents, bookablesPath, before.bookableId) as BookableRecord | null) ?? copy;
  // `except` keeps the booking from standing in its own way when it moves to a time that overlaps
  // the old one.
  judgeTime(documents, { bookable, item }, startTime, now, { others: paying.others(uid, 'bookings'), except: id });
  // The times are computed from the copy and item that were booked. The `endTime` that the member
  // sent is never read.
  correctCopies(documents, change, 'bookings', uid, bookedTime(copy, item, startTime));
}

function judgeRedeeming({ bookable }: BookingRecord, { redeemed }: BookingRecord) {
  // Works in one direction only: members can't take back a redeeming, even where they may redeem.
  if (!(redeemed && bookable?.allowUserRedeem)) refuse('Only staff can redeem this booking.');
}
