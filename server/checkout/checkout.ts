import { type DiscountAnswer, type DiscountPlace, automaticDiscount, claimDiscount } from '#domain/discounts';
import { addressRange, Limits, tooMany } from '../rate-limit.ts';
import { type Business, CallError } from '../business.ts';
import { buyer, checkoutSettings } from './buyers.ts';

/** Rate limit for wrong discount codes. All people in a studio may share its address. */
export const wrongCodes = { most: 10, minutes: 15 };
const wrongCodesFromAddress = { most: 100, minutes: 15 };

/** Discount codes are secret: members ask for the code that they type, or for the one that applies by itself. */
export function addCheckout({ clock, documents, functions }: Business) {
  const tries = new Limits(clock);

  functions.add(
    {
      path: 'stripeExpressApp/discounts/claim',
      who: 'member',
      run({ caller, body, address }): DiscountAnswer {
        const from = addressRange(address);
        if (!tries.take(caller!.uid, wrongCodes) || !tries.take(from, wrongCodesFromAddress)) throw tooMany();
        const { discountCodes } = checkoutSettings(documents);
        const answer = claimDiscount(discountCodes, String(body['code']), placeIn(body), buyer(documents, caller!.uid), clock.now());
        if (answer.code) for (const key of [caller!.uid, from]) tries.giveBack(key);
        return answer;
      },
    },
    {
      path: 'stripeExpressApp/discounts/automatic',
      who: 'member',
      run: ({ caller, body }) => ({
        code: automaticDiscount(checkoutSettings(documents).discountCodes, placeIn(body), buyer(documents, caller!.uid), clock.now()),
      }),
    },
  );
}

function placeIn({ kind, id }: Record<string, unknown>): DiscountPlace {
  if (kind === 'order') return { kind };
  if ((kind === 'bookable' || kind === 'product') && typeof id === 'string') return { kind, id };
  throw new CallError(400, 'What is the code for?');
}
