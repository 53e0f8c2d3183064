import { type Buyer, type DiscountCode, type DiscountPlace, usedDiscountProblem } from '#domain/discounts';
import { Limits, tooMany } from '../rate-limit.ts';
import type { Business } from '../business.ts';
import { checkoutSettings } from '../checkout/buyers.ts';
import { wrongCodes } from '../checkout/checkout.ts';

/** Discount codes: why a code in a member's record isn't valid, or null. */
export type CodeJudge = (used: DiscountCode, place: DiscountPlace, buyer: Buyer, time: Date) => string | null;

/** Rate limit: wrong codes in records are limited like typed ones, since both could be used for guessing. */
export function codeJudge({ clock, documents }: Pick<Business, 'clock' | 'documents'>): CodeJudge {
  const tries = new Limits(clock);
  return (used, place, buyer, time) => {
    const { discountCodes } = checkoutSettings(documents);
    const mayTry = tries.take(buyer.uid, wrongCodes);
    // discounts that apply by themselves still work then
    const codes = mayTry ? discountCodes : discountCodes.filter(({ autoApply }) => autoApply);
    const problem = usedDiscountProblem(codes, used, place, buyer, time);
    if (!problem && mayTry) tries.giveBack(buyer.uid);
    return problem && !mayTry ? tooMany().message : problem;
  };
}
