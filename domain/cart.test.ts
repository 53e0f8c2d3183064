/*
 * Checks which reward each cart line is offered and what the line then costs. Lines with a chosen
 * reward are worked out first, whatever their place in the cart, and the result returns to cart
 * order, so expected values are listed as mat, strap, bottle.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type LineChoice, chosenCart, newLine } from './cart.ts';
import { newDiscountCode } from './discounts.ts';
import { newRewardProgram } from './rewards.ts';

const programs = ['visits', 'points'].map((id) => ({ ...newRewardProgram({ name: id }), id, requiredStamps: 10, discountOnClaim: 50 }));
/**
 * `id` comes after the spread because `newLine` sets it to null, and choices are looked up by it.
 */
const line = (id: string, rewardPrograms: string[], quantity = 1) => ({
  ...newLine({ id, title: id, price: 10, rewardPrograms, rewardClaimable: true, rewardCost: 4, rewardPercentageDiscount: 100 }, quantity),
  id,
});
const reward = (rewardActive: string): LineChoice => ({ rewardActive, discountActive: null });

test('rewards are offered for what they can pay for, and once', () => {
  const cart = [line('mat', ['visits']), line('strap', ['visits', 'points']), line('bottle', ['visits'], 2)];
  const code = { rewardActive: null, discountActive: newDiscountCode({ percentage: 10 }) };
  // One unit costs 4, so two bottles need 8. With 9 visits the chosen reward makes them free, and
  // "visits" isn't offered again; with 7 the choice is dropped and the mat is offered "visits"
  // instead. The strap falls back to "points", whose balance of 4 just covers it.
  const cases: [what: string, choices: Record<string, LineChoice>, visits: number, offered: (string | null)[], prices: number[]][] = [
    ['each program for one line', {}, 12, ['visits', 'points', null], [10, 10, 20]],
    ['the one in use comes first', { bottle: reward('visits') }, 9, [null, 'points', 'visits'], [10, 10, 0]],
    ['gone since it was chosen', { bottle: reward('visits') }, 7, ['visits', 'points', null], [10, 10, 20]],
    ['a code for one line', { mat: code, gone: code }, 0, [null, 'points', null], [9, 10, 20]],
  ];
  for (const [what, choices, visits, offered, prices] of cases) {
    const shown = chosenCart(cart, choices, programs, { visits, points: 4 });
    assert.deepEqual(
      shown.map(({ rewardEligible, price }) => [rewardEligible, price]),
      offered.map((program, index) => [program, prices[index]]),
      what,
    );
  }
  // 12 visits would cover the cost of 4, so only the price of 0 can rule out the offer.
  const free = { ...cart[0]!, product: { ...cart[0]!.product, price: 0 } };
  assert.equal(chosenCart([free], {}, programs, { visits: 12 })[0]!.rewardEligible, null, 'what is free');
});
