import { type BookableItem, type BookableRecord, itemsOf } from '#domain/bookables';
import { type BookingRecord, bookedTime, bookingPrice, costsNow, gone, isElsewhere, newBooking } from '#domain/bookings';
import type { DiscountCode } from '#domain/discounts';
import { sum } from '#domain/money';
import { bookingStatus } from '#domain/capacity';
import type { Claim } from '#domain/rewards';
import { textOf } from '#domain/encoding';

/** What somebody is about to book, as they see it: one item, or several classes. */
export interface Selection {
  bookable: BookableRecord;
  items: readonly BookableItem[];
  /** When an appointment begins. */
  time: Date | null;
}

export interface Choices {
  number: number;
  discountCode: DiscountCode | null;
  /** What rewards pay, one for each item that isn't free. */
  claims: readonly (Claim | null)[] | null;
}

/** Whether a code pays for one thing alone. */
const paysOnce = ({ firstPurchase, singleUse, autoApply }: DiscountCode) => firstPurchase || (singleUse && !autoApply);

/** Whether a code pays for all that an item costs, each time. */
export const includes = (code: DiscountCode | null | undefined, { price }: Pick<BookableItem, 'price'>): boolean =>
  !!code && !paysOnce(code) && !!price && !bookingPrice({ price }, { discountCode: code }).price;

/** What becomes of each item, and what it costs. A code that counts once pays for the first of them that has a price. */
export function partsOf({ bookable, items, time }: Selection, { number, discountCode, claims }: Choices) {
  const isOnce = !!discountCode && paysOnce(discountCode);
  const first = items.findIndex(({ price }) => price);
  return items.map((item, place) => {
    const code = isOnce && place !== first ? null : discountCode;
    return {
      item,
      ...bookedTime(bookable, item, time),
      status: bookingStatus(bookable, item, number),
      activeDiscountCode: code,
      ...bookingPrice(item, { number, discountCode: code, claimDiscount: claims?.[place]?.discount }),
    };
  });
}

export type Part = ReturnType<typeof partsOf>[number];

export const subtotalOf = (parts: readonly Part[]) => sum(parts.map(({ price }) => price));

/** Who knows what is left. */
export interface Backend {
  stored(bookableId: string): Promise<BookableRecord | null>;
  /** Whether an appointment can begin then. */
  isFree(selection: Selection): Promise<boolean>;
  /** How many places are taken, or held for those who wait. */
  numberConfirmed(bookableId: string, itemId: string, party: number): Promise<number>;
}

/** The selection as it is by now, without what can't be booked any more. */
export async function fresh({ bookable: { id }, items: seen, time }: Selection, party: number, backend: Backend): Promise<Selection> {
  const bookable = await backend.stored(id);
  const items = bookable && !bookable.disabled ? seen.flatMap((item) => itemsOf(bookable).find((one) => one.id === item.id) ?? []) : [];
  if (!bookable || !items.length) return { bookable: bookable!, items: [], time };
  if (bookable.type === 'ongoing') {
    const now = { bookable, items, time };
    return { ...now, time: time && (await backend.isFree(now)) ? time : null };
  }
  const counted = items.map(async (item) => ({ ...item, number: await backend.numberConfirmed(id, item.id, party), held: 0 }));
  return { bookable, items: await Promise.all(counted), time };
}

/** What is different from what somebody has seen, as they read it, or null. */
export function difference(seen: Selection, now: Selection, choices: Choices, money: (price: number) => string): string | null {
  if (!now.items.length) return gone.item;
  if (seen.time && !now.time) return gone.appointment;
  const [before, after] = [seen, now].map((selection) => partsOf(selection, choices)) as [Part[], Part[]];
  const promised = (parts: Part[]) => textOf(parts.map(({ item, startTime, status }) => [item.id, startTime, status]));
  if (promised(before) !== promised(after)) return gone.place;
  if (seen.bookable.availableAt !== now.bookable.availableAt) return isElsewhere;
  const price = subtotalOf(after);
  return price === subtotalOf(before) ? null : costsNow(money(price));
}

/** A booking for each part. What they share comes with `own`. */
export function bookingsOf(
  { bookable }: Selection,
  parts: readonly Part[],
  { number, claims }: Choices,
  own: Partial<BookingRecord>,
  newId: () => string,
): BookingRecord[] {
  return parts.map(({ item, price, discount, ...its }, place): BookingRecord => {
    const claim = claims?.[place];
    const terms = claim && { rewardCost: claim.cost, rewardPercentageDiscount: claim.discount };
    const { paid = false, paymentMethod = null } = own;
    return newBooking({ ...bookable, ...terms }, item, {
      ...its,
      number,
      price,
      mode: 'user',
      redeemed: bookable.autoRedeem,
      itemSinglePrice: parts.length > 1 ? price : item.price,
      discountApplied: discount,
      rewardProgramActive: !!claim,
      claimableRewardProgram: claim?.programId ?? null,
      rewardClaimerActive: claim?.rule ?? null,
      paid,
      paymentMethod,
      paymentAmount: paid ? price : 0,
      paymentIntentId: '',
      chargeId: '',
      inappFeesApplied: 0,
      ...(own as Pick<BookingRecord, 'uid' | 'location' | 'sentAt'>),
      id: newId(),
    });
  });
}
