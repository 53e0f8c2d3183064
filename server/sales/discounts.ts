/** What members needn't pay: by a discount code, or by a reward, which costs them stamps. Never by both. */

import { type BookingRecord, claimable } from '#domain/bookings';
import type { DiscountCode, DiscountPlace } from '#domain/discounts';
import { textOf } from '#domain/encoding';
import type { CartLineRecord, OrderRecord, SoldProduct } from '#domain/orders';
import type { Claim } from '#domain/rewards';
import { refuse } from '../documents/guards.ts';
import type { MemberSale } from './member-sale.ts';
import type { Offer } from './places.ts';

/** Returns the reward that pays for a line of an order. `stored` is the line as it is in the cart. */
export function judgeLineDiscount(sale: MemberSale, line: CartLineRecord, stored: CartLineRecord, product: SoldProduct): Claim | null {
  const { discountActive: code, rewardActive: reward } = line;
  const problem = codeProblem(sale, code, { kind: 'product', id: product.id });
  // the code was in the cart already, so the message is about the line
  const hasEnded = problem && textOf(code) === textOf(stored.discountActive);
  if (hasEnded) refuse(`The discount on "${product.title}" has ended. Please change its quantity, or put it into your cart again.`);
  if (problem) refuse(problem);
  if (!reward) return null;
  if (code) refuse(besideReward);
  return sale.claim({ assetType: 'product', assetId: product.id }, product, reward, stored.quantity);
}

/** Returns the code for the whole order. */
export function judgeOrderCode(sale: MemberSale, { discountCode }: OrderRecord, cart: readonly CartLineRecord[]): DiscountCode | null {
  const problem = codeProblem(sale, discountCode, { kind: 'order' });
  if (problem) refuse(problem);
  if (discountCode && cart.some(({ discount }) => discount > 0)) refuse('A code for the whole order takes no other discount beside it.');
  return discountCode ?? null;
}

/** Returns the reward that pays for a booking. */
export function judgeBookingDiscount(sale: MemberSale, booking: BookingRecord, { bookable, item }: Offer): Claim | null {
  const { activeDiscountCode: code, rewardProgramActive, claimableRewardProgram } = booking;
  const problem = codeProblem(sale, code, { kind: 'bookable', id: bookable.id });
  if (problem) refuse(problem);
  if (!rewardProgramActive) return null;
  if (code) refuse(besideReward);
  return sale.claim(...claimable(bookable, item), claimableRewardProgram);
}

const besideReward = 'A reward takes no other discount beside it.';

const codeProblem = ({ judgeCode, person, codesAt }: MemberSale, code: DiscountCode | null | undefined, place: DiscountPlace) =>
  code ? judgeCode(code, place, person, codesAt) : null;
