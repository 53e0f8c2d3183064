/** Discount codes (coupons): what they take off, and when they apply. */

import { payable, percentOf } from './money.ts';
import { textOf } from './encoding.ts';
import { isInGroup } from './visibility.ts';

/**
 * An element of `discountCodes` in the checkout settings. Orders and bookings keep a copy, which later changes don't reach. A limit that
 * isn't set is null.
 */
export interface DiscountCode {
  type: 'percentage' | 'fixed';
  fixedDiscount: number | null;
  percentage: number | null;
  /** The last moment at which it counts. */
  expiryDate: Date | null;
  /** What people type, letter by letter, but for spaces around it. Of two codes with the same text, the first one counts. */
  code: string | null;
  /** For staff. */
  name: string | null;
  restrictedUse: 'purchases' | 'bookings' | null;
  onlyGroup: string | null;
  onlyBookable: string | null;
  /** Makes it a code for one line of the cart, never for a whole order. */
  onlyProduct: string | null;
  onlyUid: string | null;
  /** Applies without typing to the person or group and the product or bookable that it is limited to. */
  autoApply: boolean;
  firstPurchase: boolean;
  /** Each person can type it for one order or booking. */
  singleUse: boolean;
}

export const newDiscountCode = (own: Partial<DiscountCode> = {}): DiscountCode => ({
  type: 'percentage',
  fixedDiscount: 0,
  percentage: 20,
  expiryDate: null,
  code: null,
  name: null,
  restrictedUse: null,
  onlyGroup: null,
  onlyBookable: null,
  onlyProduct: null,
  onlyUid: null,
  autoApply: false,
  firstPurchase: false,
  singleUse: false,
  ...own,
});

/** Whether members find a field for it, wherever it is of use. */
export const canBeTyped = (
  { restrictedUse }: Pick<DiscountCode, 'restrictedUse'>,
  { allowDiscountBookings, allowDiscountCheckout }: { allowDiscountBookings: boolean; allowDiscountCheckout: boolean },
): boolean => (restrictedUse !== 'bookings' && allowDiscountCheckout) || (restrictedUse !== 'purchases' && allowDiscountBookings);

/** What a code is used for. */
export type DiscountPlace = DiscountedThing | { kind: 'order' };
export interface DiscountedThing {
  kind: 'bookable' | 'product';
  id: string;
}

export interface Buyer {
  uid: string;
  /** The ids of the memberships. */
  groups: readonly string[];
  /** Without one, the next purchase is the first. */
  lastPurchase?: Date | null;
  /** Whether they have bought with it. */
  hasUsed?(code: DiscountCode): boolean;
}

/** What a code takes off a price: never more than the price itself. */
export function discountOn(price: number, { type, percentage, fixedDiscount }: DiscountCode): number {
  return Math.min(price, payable(type === 'fixed' ? (fixedDiscount ?? 0) : percentOf(price, percentage)));
}

/** Whether it pays for its member alone, who may book for friends as well: they aren't in the group. */
export const isForMember = ({ onlyGroup }: Pick<DiscountCode, 'onlyGroup'>): boolean => !!onlyGroup && onlyGroup !== 'all';

/** Whether it is for this person alone, or for a group that not everybody is in. */
export const isPersonal = (code: Pick<DiscountCode, 'onlyGroup' | 'onlyUid'>): boolean => !!code.onlyUid || isForMember(code);

/** Whether this person may have it at all. */
export const isForBuyer = ({ onlyGroup, onlyUid }: DiscountCode, { uid, groups }: Buyer): boolean =>
  (!onlyUid || onlyUid === uid) && (!onlyGroup || isInGroup(onlyGroup, groups));

/** Whether staff may take it off the price of this thing alone. One that names a thing is for nothing else. */
export function isForThing({ restrictedUse, onlyBookable, onlyProduct }: DiscountCode, { kind, id }: DiscountedThing): boolean {
  const [its, others, use] = kind === 'product' ? [onlyProduct, onlyBookable, 'purchases'] : [onlyBookable, onlyProduct, 'bookings'];
  if (its) return its === id;
  const isLimited = restrictedUse === 'purchases' || restrictedUse === 'bookings';
  return isLimited ? restrictedUse === use : !others;
}

export type DiscountAnswer = { code: DiscountCode; message?: undefined } | { code?: undefined; message: string };

/** So ends what members read when they buy with a code that doesn't count any more. Their apps know it by that. */
export const takeItOut = 'Please take it out.';

/** What they read once their app has taken it out for them; null if something else was the problem. */
export const withoutCode = (problem: string): string | null =>
  problem.endsWith(takeItOut) ? problem.replace(takeItOut, 'It was taken out: please look at the new price.') : null;

/** Phones put a space behind a word that they complete, and nobody sees it. */
export const isSameCode = (one: unknown, other: unknown): boolean =>
  one === other || (typeof one === 'string' && typeof other === 'string' && one.trim() === other.trim());

function typedCode(codes: readonly DiscountCode[], typed: unknown): DiscountCode | undefined {
  if (typeof typed !== 'string' || !typed.trim()) return undefined;
  // staff may have added one without the space beside the one that has it
  return codes.find((one) => one.code === typed) ?? codes.find((one) => isSameCode(one.code, typed));
}

/** The code that somebody has typed, or why it doesn't apply. */
export function claimDiscount(
  codes: readonly DiscountCode[],
  typed: string | null | undefined,
  place: DiscountPlace,
  buyer: Buyer,
  now: Date,
): DiscountAnswer {
  const code = typedCode(codes, typed);
  const problem = code ? discountProblem(code, place, buyer, now) : 'No code found. Small and capital letters count.';
  return code && !problem ? { code } : { message: problem! };
}

const hasExpired = ({ expiryDate }: DiscountCode, now: Date) => !!expiryDate && expiryDate < now;

/** The first reason why a typed code doesn't apply, as its buyer reads it, or null. */
function discountProblem(code: DiscountCode, place: DiscountPlace, buyer: Buyer, now: Date): string | null {
  const reasons: [applies: unknown, reason: string][] = [
    [code.firstPurchase && buyer.lastPurchase, 'This code is only for first purchases, and you have bought here before.'],
    [code.singleUse && buyer.hasUsed?.(code), 'You have used this code already.'],
    ...placeReasons(code, place),
    [code.onlyGroup && !isInGroup(code.onlyGroup, buyer.groups), 'This code is only for a group that you are not in.'],
    [hasExpired(code, now), 'This code has expired.'],
    [code.onlyUid && code.onlyUid !== buyer.uid, 'This code is for somebody else.'],
  ];
  return reasons.find(([applies]) => applies)?.[1] ?? null;
}

function placeReasons({ restrictedUse, onlyBookable, onlyProduct }: DiscountCode, place: DiscountPlace): [unknown, string][] {
  switch (place.kind) {
    case 'bookable':
      return [
        [restrictedUse === 'purchases', 'This code is only for purchases, not bookings.'],
        [onlyBookable && onlyBookable !== place.id, 'This code is not for this booking.'],
      ];
    case 'order':
      return [
        [restrictedUse === 'bookings', 'This code is only for bookings, not purchases.'],
        [onlyProduct, 'This code is for a single product. Press that in your cart to enter it.'],
      ];
    case 'product':
      return [
        [!onlyProduct, 'This code is for a whole order, not for a single product.'],
        [onlyProduct !== place.id, 'This code is not for this product.'],
      ];
  }
}

/** Whether nothing is left to pay, whatever the price is. */
const takesAll = ({ type, percentage }: DiscountCode): boolean => type !== 'fixed' && (percentage ?? 0) >= 100;

/** The codes that apply by themselves: limited to this person or a group of theirs, and to this product or bookable. */
function automaticDiscounts(codes: readonly DiscountCode[], place: DiscountPlace, { uid, groups }: Buyer, now: Date): DiscountCode[] {
  if (place.kind === 'order') return [];
  const only = place.kind === 'bookable' ? 'onlyBookable' : 'onlyProduct';
  const isTheirs = ({ onlyUid, onlyGroup }: DiscountCode) => onlyUid === uid || (!!onlyGroup && isInGroup(onlyGroup, groups));
  return codes.filter((code) => code.autoApply && code[only] === place.id && isTheirs(code) && !hasExpired(code, now));
}

/** Of the codes that apply by themselves, one that takes off everything, or else the first. Limits of typed codes don't count for them. */
export function automaticDiscount(codes: readonly DiscountCode[], place: DiscountPlace, buyer: Buyer, now: Date): DiscountCode | null {
  const own = automaticDiscounts(codes, place, buyer, now);
  return own.find(takesAll) ?? own[0] ?? null;
}

/** "percentage : 20" */
export const discountAmount = ({ type, percentage, fixedDiscount }: DiscountCode): string =>
  `${type} : ${(type === 'fixed' ? fixedDiscount : percentage) ?? 0}`;

/** Why the code in a booking, cart line or order isn't valid, or null. The copy may be older than the code if the discount is the same. */
export function usedDiscountProblem(
  codes: readonly DiscountCode[],
  used: DiscountCode,
  place: DiscountPlace,
  buyer: Buyer,
  now: Date,
): string | null {
  // compared as text, a list that holds "fixed" would pass for it, and then take off percent
  const takesTheSame = (code: DiscountCode | undefined) =>
    !!code && code.type === used.type && discountAmount(code) === discountAmount(used) && isForMember(code) === isForMember(used);
  const own = automaticDiscounts(codes, place, buyer, now);
  // who could have it for nothing may go on with what a cart or an open form has had before
  if (own.some(takesAll) ? own.some(takesTheSame) : takesTheSame(own[0])) return null;
  const code = typedCode(codes, used.code);
  const problem = code && discountProblem(code, place, buyer, now);
  if (!problem && takesTheSame(code)) return null;
  return `${problem ?? 'This discount code has changed or ended.'} ${takeItOut}`;
}

/**
 * The list of codes with `was` replaced by `now`; null adds or removes one. Codes have no id, so `was` is found by its content. Null when
 * it isn't there any more.
 */
export function withDiscount(codes: readonly DiscountCode[], was: DiscountCode | null, now: DiscountCode | null): DiscountCode[] | null {
  const place = was ? codes.map(textOf).indexOf(textOf(was)) : codes.length;
  return place < 0 ? null : codes.toSpliced(place, was ? 1 : 0, ...(now ? [now] : []));
}

/** The new version of a code that isn't in a later list any more, if it is the only one that changed; else null. */
export function changedDiscount(before: readonly DiscountCode[], was: DiscountCode, after: readonly DiscountCode[]): DiscountCode | null {
  const place = before.map(textOf).indexOf(textOf(was));
  const now = after[place];
  return now && textOf(before.with(place, now)) === textOf(after) ? now : null;
}
