/** What members needn't pay: by a discount code, or by a reward, which costs them stamps. Never by both. */

import { type BookingRecord, claimable } from '#domain/bookings';
import { type DiscountCode, type DiscountPlace, takeItOut } from '#domain/discounts';
import { textOf } from '#domain/encoding';
import type { CartLineRecord, OrderRecord, SoldProduct } from '#domain/orders';
import type { Claim } from '#domain/rewards';
import { refuse } from '../documents/guards.ts';
import type { MemberSale } from './member-sale.ts';
import type { Offer } from './places.ts';

/** The code with which a payment has begun: it holds, whatever staff make of it until the money is there. */
export type PromisedCode = DiscountCode | null | undefined;

/** Returns the reward that pays for a line of an order. */
export function judgeLineDiscount(
  sale: MemberSale,
  line: CartLineRecord,
  quantity: number,
  product: SoldProduct,
  promised: PromisedCode,
): Claim | null {
  const { discountActive: code, rewardActive: reward } = line;
  const problem = codeProblem(sale, code, { kind: 'product', id: product.id }, promised);
  // whatever has become of the code, the buyer has to know which line it is
  if (problem) refuse(problem.endsWith(takeItOut) ? `The discount on "${product.title}" has ended. ${takeItOut}` : problem);
  if (!reward) return null;
  if (code) refuse(besideReward);
  return sale.claim({ assetType: 'product', assetId: product.id }, product, reward, quantity);
}

/** Returns the code for the whole order. */
export function judgeOrderCode(
  sale: MemberSale,
  { discountCode }: OrderRecord,
  cart: readonly CartLineRecord[],
  promised: PromisedCode,
): DiscountCode | null {
  const problem = codeProblem(sale, discountCode, { kind: 'order' }, promised);
  if (problem) refuse(problem);
  if (discountCode && cart.some(({ discount }) => discount > 0)) refuse('A code for the whole order takes no other discount beside it.');
  return discountCode ?? null;
}

/** Returns the reward that pays for a booking. */
export function judgeBookingDiscount(
  sale: MemberSale,
  booking: BookingRecord,
  { bookable, item }: Offer,
  promised: PromisedCode,
): Claim | null {
  const { activeDiscountCode: code, rewardProgramActive, claimableRewardProgram } = booking;
  const problem = codeProblem(sale, code, { kind: 'bookable', id: bookable.id }, promised);
  if (problem) refuse(problem);
  if (!rewardProgramActive) return null;
  if (code) refuse(besideReward);
  return sale.claim(...claimable(bookable, item), claimableRewardProgram);
}

const besideReward = 'A reward takes no other discount beside it.';

const codeProblem = (
  { judgeCode, person, codesAt }: MemberSale,
  code: DiscountCode | null | undefined,
  place: DiscountPlace,
  promised: PromisedCode,
) => (code && textOf(code) !== textOf(promised) ? judgeCode(code, place, person, codesAt) : null);
