import { type DiscountAnswer, type DiscountPlace, automaticDiscount, claimDiscount } from '#domain/discounts';
import { Limits, tooMany } from '../rate-limit.ts';
import { type Business, CallError } from '../business.ts';
import { buyer, checkoutSettings } from './buyers.ts';

/** Rate limit for wrong discount codes, by account: all people in a studio may share its address. */
export const wrongCodes = { most: 10, minutes: 15 };

/** Discount codes are secret: members ask for the code that they type, or for the one that applies by itself. */
export function addCheckout({ clock, documents, functions }: Business) {
  const tries = new Limits(clock);

  functions.add(
    {
      path: 'stripeExpressApp/discounts/claim',
      who: 'member',
      run({ caller, body }): DiscountAnswer {
        if (!tries.take(caller!.uid, wrongCodes)) throw tooMany();
        const { discountCodes } = checkoutSettings(documents);
        const answer = claimDiscount(discountCodes, String(body['code']), placeIn(body), buyer(documents, caller!.uid), clock.now());
        if (answer.code) tries.giveBack(caller!.uid);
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
