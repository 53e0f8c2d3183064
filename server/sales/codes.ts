import { type Buyer, type DiscountCode, type DiscountPlace, usedDiscountProblem } from '#domain/discounts';
import { Limits } from '../rate-limit.ts';
import { tooMany } from '../accounts/routes.ts';
import type { Business } from '../business.ts';
import { checkoutSettings } from '../checkout/buyers.ts';
import { wrongCodes } from '../checkout/checkout.ts';

/** What speaks against the copy of a code that a member's record carries, or null. */
export type CodeJudge = (used: DiscountCode, place: DiscountPlace, buyer: Buyer, time: Date) => string | null;

/** What becomes of a wrong code in a record tells as much as the answer to a typed one, so it is slowed down as well. */
export function codeJudge({ clock, documents }: Pick<Business, 'clock' | 'documents'>): CodeJudge {
  const tries = new Limits(clock);
  return (used, place, buyer, time) => {
    const { discountCodes } = checkoutSettings(documents);
    const mayTry = tries.take(buyer.uid, wrongCodes);
    // the prices of a segment go on meanwhile
    const codes = mayTry ? discountCodes : discountCodes.filter(({ autoApply }) => autoApply);
    const problem = usedDiscountProblem(codes, used, place, buyer, time);
    if (!problem && mayTry) tries.giveBack(buyer.uid);
    return problem && !mayTry ? tooMany().message : problem;
  };
}
