/** Bookings: their price, and when members may cancel or move them. */

import { type BookableItem, type BookableRecord, itemsOf, withItems } from './bookables.ts';
import { type DiscountCode, discountOn, isForMember } from './discounts.ts';
import { exact, payable, percentOf, sum, toCents } from './money.ts';
import { type CardReference, wayToPay } from './payments.ts';
import {
  type Claim,
  type Claimable,
  type RewardAssetRule,
  type RewardProgramRecord,
  type RewardTalliesRecord,
  type Rewarded,
  claimBy,
  claimCost,
  claimFor,
  rulesFor,
  unitOf,
} from './rewards.ts';
import type { TypedNames } from './user-records.ts';

/** `bookings/{id}` and the member's own copy. */
export interface BookingRecord {
  id: string;
  /** Null for a customer without an account. */
  uid: string | null;
  firstName?: string | null;
  lastName?: string | null;
  typedNames?: TypedNames | null;
  email?: string | null;
  phone?: string | null;
  photo?: string | null;
  location: string;
  locationTimezone?: string | null;
  /** Of the location at that time. */
  currency?: string | null;
  /** Snapshots from the time of booking, with the names of today until it begins. The item's `price` is the price of this booking. */
  bookable: BookableRecord;
  bookableItem: BookableItem;
  bookableId: string;
  bookableName?: string;
  bookableItemId: string;
  number: number;
  status: 'request' | 'confirmed' | 'cancelled';
  cancelledBy: 'staff' | 'user' | null;
  startTime: Date | null;
  endTime: Date | null;
  sentAt: Date;
  redeemed: boolean;
  /** Whether a request is for a place, or for staff to decide. Older ones don't say, and are for a place. */
  waits?: boolean;
  /** Since when there is a place for it, which staff have to confirm. */
  placeFreeAt?: Date | null;
  /** Asked for until it was over or given to somebody else, and never confirmed. */
  inVain?: boolean;
  /** Cancelled by staff with its whole date, or with others that its member couldn't book any more. */
  calledOff?: boolean;
  /** The same for all dates that were called off together. */
  offWith?: string;
  /** `posMode` for what staff have sold at the till. */
  mode?: string;
  note?: string | null;
  /** A link for whoever comes. */
  staffAddedUrl?: string | null;
  addedToCalendar?: boolean;
  reminders?: unknown[];
  notifyOn?: string[];
  paid: boolean;
  paidAt: Date | null;
  /** See `wayToPay`. */
  paymentMethod: string | null;
  /** See `notPaid`. */
  notPaidAfterAll?: boolean;
  paymentIntentId: string | null;
  chargeId?: string | null;
  /** With fees. Null where one payment by card covers several bookings. */
  paymentAmount: number | null;
  /** For paying by card; its share, where one payment covers several bookings. */
  inappFeesApplied?: number | null;
  /** Percent, as it was then. Missing in older bookings: see `taxRateOf`. */
  taxRate?: number | null;
  /** In what it costs, that on fees included. */
  taxIncluded?: number;
  tipIncluded?: number | null;
  refundedAmount?: number;
  /** How much of that was found out too late to be news to its member. */
  refundedUntold?: number;
  /** How much its member should have back since they cancelled, where only staff can give it. See `owedBack`. */
  refundDue?: number;
  activeDiscountCode: DiscountCode | null;
  /** What the code or the reward took off. */
  discountApplied?: number;
  /** Since the membership has ended by which somebody could have it: the code that made it free. See `isLeftOver`. */
  membershipEnded?: { code: DiscountCode | null } | null;
  itemSinglePrice?: number | null;
  rewardProgramActive: boolean;
  /** The reward program that pays, and its rule. */
  claimableRewardProgram?: string | null;
  rewardClaimerActive?: RewardAssetRule | null;
  /** Whether its stamps were taken, and how many came back. */
  claimsTaken?: boolean;
  refundedPoints?: number;
  invoiceImage?: string | null;
  invoiceNote?: string | null;
  archived?: boolean;
  /** Asks the backend to refuse a new booking of staff's whose time or place is taken by now. False from then on. */
  onlyIfFree?: boolean;
  /** Asks the backend to refuse a new sale of the till's whose points were spent by now. False from then on. */
  onlyIfCovered?: boolean;
}

type Told = 'id' | 'uid' | 'location' | 'number' | 'status' | 'startTime' | 'endTime' | 'sentAt' | 'redeemed';
type Paid = 'paid' | 'paymentMethod' | 'paymentIntentId' | 'paymentAmount' | 'activeDiscountCode' | 'rewardProgramActive';

/** An item that has just been booked, for this price. */
export function newBooking(
  bookable: BookableRecord,
  item: BookableItem,
  { price, ...own }: Partial<BookingRecord> & Pick<BookingRecord, Told | Paid> & { price: number },
): BookingRecord {
  return {
    bookable: copyForBooking(bookable, item.id),
    bookableId: bookable.id,
    bookableName: bookable.name,
    bookableItem: { ...copyOfItem(item), price },
    bookableItemId: item.id,
    cancelledBy: null,
    paidAt: own.paid ? new Date() : null,
    refundedAmount: 0,
    refundedPoints: 0,
    tipIncluded: 0,
    archived: false,
    reminders: [],
    addedToCalendar: false,
    invoiceImage: null,
    invoiceNote: null,
    staffAddedUrl: null,
    note: null,
    ...own,
  };
}

/** Whether members enter the number of people. Older bookables have another field for it. */
export const asksNumber = ({ allowUserInputNumber, showBookingNumber }: BookableRecord & { showBookingNumber?: boolean }): boolean =>
  !!(allowUserInputNumber || showBookingNumber);

export const mostPlaces = (bookable: BookableRecord): number => (asksNumber(bookable) ? bookable.reservationMaxNumber || 1000 : 1);

type Costs = Pick<BookingRecord, 'paid' | 'paymentAmount' | 'bookableItem' | 'inappFeesApplied'>;

/** What was paid for a booking, with its card fee. */
export const amountPaid = ({ paid, paymentAmount, bookableItem, inappFeesApplied }: Costs): number =>
  paid ? (paymentAmount ?? sum([bookableItem?.price ?? 0, inappFeesApplied ?? 0])) : 0;

/** "Classes - Pilates": what somebody has booked, and of which bookable. */
export function bookingTitle(booking: Pick<BookingRecord, 'bookableName' | 'bookable' | 'bookableItem'>): string {
  const [name, item] = [booking.bookableName ?? booking.bookable?.name ?? '', booking.bookableItem?.name ?? ''].map((text) => text.trim());
  return name!.toLowerCase() === item!.toLowerCase() ? name! : [name, item].filter(Boolean).join(' - ');
}

/** What a booking costs; once it is paid, with its card fee. */
export const bookingTotal = (booking: Costs): number => (booking.paid ? amountPaid(booking) : (booking.bookableItem?.price ?? 0));

interface BookingChoices {
  /** How many come. */
  number?: number;
  discountCode?: DiscountCode | null;
  /** In percent, where a reward pays for one of them. Never together with a code. */
  claimDiscount?: number | null;
}

/** What booking an item costs without fees, and what the code or the reward takes off. */
export function bookingPrice({ price }: Pick<BookableItem, 'price'>, { number = 1, discountCode, claimDiscount }: BookingChoices = {}) {
  const full = payable((price ?? 0) * number);
  const covered = discountCode && isForMember(discountCode) ? Math.min(full, payable(price ?? 0)) : full;
  const discount = discountCode ? discountOn(covered, discountCode) : Math.min(full, payable(percentOf(price ?? 0, claimDiscount)));
  return { price: exact(full - discount), discount };
}

/** Arguments for `claimFor`. */
export const claimable = (bookable: BookableRecord, item: BookableItem): [Rewarded, Claimable] => [
  { assetType: 'bookable', assetId: bookable.id, subAssetId: item.id },
  { ...bookable, rewardClaimable: !!(bookable.rewardClaimable && item.rewardClaimable) },
];

/**
 * Which rewards pay for each of these items, in the order in which the backend takes the stamps; none for one that is free. Null unless
 * all others allow it and the balance covers them.
 */
export function claimsFor(
  programs: readonly RewardProgramRecord[],
  bookable: BookableRecord,
  items: readonly BookableItem[],
  balances: RewardTalliesRecord,
): (Claim | null)[] | null {
  const costly = items.filter(({ price }) => price);
  if (!costly.length || (items.length > 1 && !costly.every((item) => item.rewardClaimable))) return null;
  const programId = claimFor(programs, ...claimable(bookable, costly[0]!), balances, costly.length)?.programId;
  const left = { ...balances };
  const claims = items.flatMap((item) => {
    if (!item.price) return null;
    const claim = programId && claimBy(programs, programId, ...claimable(bookable, item), left);
    if (!claim) return [];
    left[claim.programId] = (left[claim.programId] ?? 0) - claim.cost;
    return claim;
  });
  return claims.length === items.length ? claims : null;
}

const minute = 60_000;
const day = 24 * 60 * minute;

/** Messages when a place or time has just been taken. */
export const gone = {
  place: 'The time you selected is no longer available.',
  appointment: 'The time you selected is no longer available. Please select another time.',
  item: "This can't be booked any more.",
  first: 'Somebody else has paid for this place first.',
};

/** When a class has moved to another location since somebody saw it. */
export const isElsewhere = 'This takes place somewhere else now. Please look at it again.';

export const costsNow = (price: string) => `This booking costs ${price} now. Please look at it again.`;

/** Whether members can still book something that begins at this time. Staff may set a limit before or after the start. */
export function isStillOffered(
  bookable: Pick<BookableRecord, 'type' | 'allowBookingXMinsAfter' | 'prohibitBookingXMinsPrior'>,
  start: Date,
  now: Date,
): boolean {
  const late = (bookable.type !== 'ongoing' && bookable.allowBookingXMinsAfter) || -(bookable.prohibitBookingXMinsPrior ?? 0);
  return start.getTime() >= now.getTime() - late * minute;
}

/** The snapshot for a booking: the bookable with the booked item only, without the rules that make all others. */
export function copyForBooking<T extends Partial<BookableRecord>>(bookable: T, itemId: string): T {
  const copy = { ...copyOfBookable(bookable), recurranceConfigs: [] };
  return withItems(
    copy,
    itemsOf(copy).filter(({ id }) => id === itemId),
  );
}

/** The snapshot for the change history, without free times, which would make it huge. */
export function copyOfBookable<T extends Partial<BookableRecord>>(bookable: T): T {
  const { ongoingOptions } = bookable;
  return ongoingOptions
    ? { ...bookable, ongoingOptions: { ...ongoingOptions, bookableItems: (ongoingOptions.bookableItems ?? []).map(copyOfItem) } }
    : bookable;
}

export function copyOfItem({ availableTimes: _, ...item }: BookableItem): BookableItem {
  return item;
}

/** Start and end of a booking. For appointments the member chooses the start. */
export function bookedTime(bookable: BookableRecord, item: BookableItem, chosen: Date | null) {
  const { startTime = null, endTime = null } = bookable.type === 'event' ? (bookable['eventOptions'] ?? {}) : item;
  if (bookable.type !== 'ongoing') return { startTime, endTime };
  const minutes = (bookable['ongoingOptions']?.baseIntervalMins ?? 0) * (item.bookingLength ?? 0);
  return { startTime: chosen, endTime: chosen && new Date(chosen.getTime() + minutes * minute) };
}

type Paying = Pick<BookingRecord, 'bookable' | 'bookableItem' | 'paid' | 'paymentMethod' | 'paymentAmount'> & CardReference;

type Cancelled = Paying & { status?: BookingRecord['status']; refundedAmount?: number };

/**
 * What members get back when they cancel, in cents: a share of the price without fees, minus earlier refunds. Who never had a place gets
 * everything.
 */
function backOnCancel(booking: Cancelled): number {
  const { bookable, bookableItem, paid, paymentAmount, refundedAmount, status } = booking;
  if (!paid) return 0;
  if (status === 'request') return Math.max(0, toCents(amountPaid(booking as BookingRecord)) - toCents(refundedAmount ?? 0));
  const price = Math.ceil(exact((bookableItem?.price ?? 0) * 100));
  const most = paymentAmount === null ? price : Math.min(price, toCents(paymentAmount));
  const share = percentOf(most, Math.min(bookable?.['autoRefundOnUserCancelPercentage'] ?? 0, 100));
  return Math.max(0, Math.floor(share) - toCents(refundedAmount ?? 0));
}

const comesBack = (booking: Cancelled) => wayToPay(booking.paymentMethod, booking).comesBack;

/** The part of it that goes back by itself, and the part that staff have to give. */
export const cancelRefund = (booking: Cancelled): number => (comesBack(booking) ? backOnCancel(booking) : 0);
export const owedOnCancel = (booking: Cancelled): number => (comesBack(booking) ? 0 : backOnCancel(booking));

/** What they have paid and get back only if staff want that, in cents. */
export const lostOnCancel = (booking: BookingRecord): number =>
  booking.paid ? Math.max(0, toCents(amountPaid(booking)) - toCents(booking.refundedAmount ?? 0) - backOnCancel(booking)) : 0;

/** Whether its price is still to be paid. Nobody owes anything for what was cancelled. */
export const isUnpaid = ({ status, paid, bookableItem }: Pick<BookingRecord, 'status' | 'paid' | 'bookableItem'>): boolean =>
  !paid && status !== 'cancelled' && (bookableItem?.price ?? 0) > 0;

/** What staff still have to give back to whoever has cancelled. */
export const owedBack = ({ refundDue, refundedAmount }: Partial<Pick<BookingRecord, 'refundDue' | 'refundedAmount'>>): number =>
  Math.max(0, sum([refundDue ?? 0, -(refundedAmount ?? 0)]));

/** Whether somebody who gets a place now could still give it up, and loses no more than the fees of the card. */
export function isFreeToCancel(booking: BookingRecord, now: Date): boolean {
  const { bookable, bookableItem, paid, paymentMethod, claimsTaken } = booking;
  if (changeProblem({ ...booking, status: 'confirmed' }, 'cancel', now) || claimsTaken) return false;
  const comesBack = wayToPay(paymentMethod, booking).comesBack && (bookable.autoRefundOnUserCancelPercentage ?? 0) >= 100;
  return !paid || !bookableItem.price || comesBack;
}

/**
 * From when on a member can't give up a booking any more without losing what they have paid: at the latest when it begins. What was free
 * costs nothing until then. Null while nobody knows.
 */
export function costsToCancelFrom(
  booking: Pick<BookingRecord, 'bookable' | 'bookableItem' | 'startTime' | 'redeemed' | 'paid'>,
): Date | null {
  const { bookable, bookableItem, startTime, redeemed, paid } = booking;
  const { allowUserCancel, autoRefundOnUserCancelPercentage: back, userCantCancelWithinXDaysPrior: days } = bookable ?? {};
  const isBought = paid && !!bookableItem?.price;
  if (isBought && (!allowUserCancel || (back ?? 0) < 100 || wasUsed(booking))) return new Date(0);
  if (!startTime) return redeemed ? new Date(0) : null;
  return isBought ? new Date(startTime.getTime() - (days ?? 0) * day) : startTime;
}

/** The reward program that pays for a booking. */
export const claimedProgram = (booking: Pick<BookingRecord, 'claimableRewardProgram' | 'rewardClaimerActive'>): string | null =>
  [booking.claimableRewardProgram, booking.rewardClaimerActive?.rewardProgramId].find((id) => typeof id === 'string') ?? null;

/** How many stamps were paid for a booking. Older ones only know the reward rule. */
export function pointsPaid(booking: BookingRecord, program: RewardProgramRecord | null): number {
  const { bookable, bookableId, bookableItemId, claimsTaken, rewardClaimerActive } = booking;
  if (claimsTaken && bookable.rewardCost) return bookable.rewardCost;
  if (!program) return 0;
  if (claimsTaken) return claimCost(program);
  if (bookable.rewardCost && bookable.rewardPrograms?.includes(program.id)) return bookable.rewardCost;
  const rules = rulesFor([program], 'claimer', { assetType: 'bookable', assetId: bookableId, subAssetId: bookableItemId });
  return (rules.length === 1 || rewardClaimerActive) && rules[0] ? (rules[0].claimCost ?? 0) : 0;
}

/** What whoever cancels has to know of the points that they paid: only staff give them back, except to those who still wait. */
export function pointsNote(booking: BookingRecord, program: RewardProgramRecord | null): string {
  const points = booking.rewardProgramActive && !booking.refundedPoints ? pointsPaid(booking, program) : 0;
  const unit = program ? unitOf(program, points) : 'points';
  if (points > 0 && booking.status === 'request' && booking.claimsTaken) return ` You get your ${points} ${unit} back.`;
  return points > 0 ? ` The ${points} ${unit} that you paid won’t come back by themselves. Please ask staff for them.` : '';
}

/** Whether the booking was used. Bookings that are redeemed automatically don't tell. */
export const wasUsed = ({ redeemed, bookable }: Pick<BookingRecord, 'redeemed' | 'bookable'>): boolean => redeemed && !bookable?.autoRedeem;

/** Whether somebody still comes to it, or waits for a place. Who is checked in early does; what has no time is over when it was used. */
export const isToCome = (booking: Pick<BookingRecord, 'status' | 'startTime' | 'redeemed' | 'bookable'>, now: Date): boolean =>
  booking.status !== 'cancelled' && (booking.startTime ? booking.startTime > now : !wasUsed(booking));

/** Whether staff have to decide about it. Who is on a waiting list gets a place by themselves, or is marked once there is one. */
export const isToConfirm = (
  booking: Pick<BookingRecord, 'status' | 'startTime' | 'redeemed' | 'bookable' | 'waits' | 'placeFreeAt' | 'inVain'>,
  now: Date,
): boolean =>
  booking.status === 'request' &&
  !booking.inVain &&
  isToCome(booking, now) &&
  (booking.bookable?.type === 'ongoing' || booking.waits === false || !!booking.placeFreeAt);

/** What people read of a request: whether they wait for a place, or for staff. */
export const requestText = ({ waits }: Pick<BookingRecord, 'waits'>): string => (waits === false ? 'To be confirmed' : 'Waitlist');

/** Whether nobody got anything for it: it was cancelled, or they have waited in vain. */
export const cameToNothing = ({ status, inVain }: Partial<Pick<BookingRecord, 'status' | 'inVain'>>): boolean =>
  status === 'cancelled' || (status === 'request' && !!inVain);

/** A booking that was called off, of somebody whom staff have to tell, or who has paid in a way that only staff can give back. */
export interface LeftByHand extends Pick<BookingRecord, 'id' | 'firstName' | 'lastName'> {
  /** As people read it. */
  paymentMethod: string;
  owed: number;
  isTold: boolean;
}

type Change = 'cancel' | 'change';
const words = { cancel: ['cancelled', 'cancellations'], change: ['changed', 'changes'] } as const;

type Changed = Pick<BookingRecord, 'bookable' | 'startTime' | 'redeemed'> & Partial<Pick<BookingRecord, 'status' | 'inVain'> & LeftOver>;

type LeftOver = Costs & Pick<BookingRecord, 'membershipEnded'>;

/** Whether somebody has it from a membership that has ended, and hasn't paid for it since. */
export const isLeftOver = (booking: Partial<LeftOver>): boolean => !!booking.membershipEnded && !amountPaid(booking as Costs);

/**
 * Why a member can't cancel or move a booking now, or null. What is only asked for, or left over from a membership, can be cancelled until
 * it begins.
 */
export function changeProblem(booking: Changed, what: Change, now: Date): string | null {
  const { bookable, startTime, status } = booking;
  const { type, allowUserCancel, userCantCancelWithinXDaysPrior: days } = bookable ?? ({} as Partial<BookableRecord>);
  const start = startTime ? Math.floor(startTime.getTime() / 1000) * 1000 : Infinity;
  if (start < now.getTime()) return `This booking has passed. Cannot ${what} past bookings.`;
  const [changed, changes] = words[what];
  if (wasUsed(booking)) return `This booking has been redeemed, and cannot be ${changed} any more.`;
  if (what === 'cancel' && (status === 'request' || isLeftOver(booking))) return null;
  // what was paid has gone back
  if (status === 'request' && booking.inVain) return 'This time has been given to somebody else. Please book another one.';
  const isAllowed = allowUserCancel && (what === 'cancel' || type === 'ongoing');
  if (isAllowed && (!days || now.getTime() < start - days * day)) return null;
  return `This booking cannot be ${changed}${days ? ` within ${24 * days} hours of the scheduled time` : ''}. Please contact staff for urgent ${changes}.`;
}
