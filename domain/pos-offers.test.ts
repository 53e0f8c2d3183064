/*
 * Puts lines for products and classes through the functions that choose discounts and rewards at
 * the till. The steps build on each other: eligibility stores a rule on the line, a claim puts
 * that rule to use, and the price follows from it. Claims on other lines count only if the
 * balances were reduced by them first. Where whole lines are compared, strict equality asks for
 * the very same object, so a line that needs no change must not be rebuilt.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newBookable, newClassItem } from './bookables.ts';
import { type BookingLine, type ProductLine, bookingLine, productLine, termsOf, withClaim, withCode, withoutClaim } from './pos.ts';
import { balancesLeft, claimText, withAutomaticCode, withEligibility } from './pos-offers.ts';
import { type DiscountCode, newDiscountCode } from './discounts.ts';
import { newProduct } from './products.ts';
import { type RewardAssetRule, newRewardProgram, newRule } from './rewards.ts';

const mugs = (quantity = 1) => productLine({ ...newProduct(), id: 'mug', title: 'mug', basePrice: 20, price: 20 }, quantity, null);
const tonight = bookingLine(
  { ...newBookable(), id: 'yoga', name: 'yoga', type: 'recurring' },
  { ...newClassItem('tonight'), name: 'tonight', price: 20 },
  null,
);

test('only a code for this person or a segment of theirs, and for this very thing, applies by itself', () => {
  const buyer = { uid: 'ann', groups: ['regulars'] };
  // Each case alters a code of 50%, then gives the prices expected for the mug and the class,
  // which cost 20 without it. A code for `all` is left to staff unless it also names the buyer, so
  // the sixth case leaves the class at 20 and the seventh halves it.
  const cases: [its: Partial<DiscountCode>, mug: number, yoga: number][] = [
    [{ onlyUid: 'ann', onlyProduct: 'mug' }, 10, 20],
    [{ onlyUid: 'ann' }, 20, 20],
    [{ onlyUid: 'ann', onlyProduct: 'mug', expiryDate: new Date(Date.now() - 1) }, 20, 20],
    [{ onlyUid: 'ben', onlyProduct: 'mug' }, 20, 20],
    [{ onlyGroup: 'regulars', onlyBookable: 'yoga' }, 20, 10],
    [{ onlyGroup: 'all', onlyBookable: 'yoga' }, 20, 20],
    [{ onlyGroup: 'all', onlyUid: 'ann', onlyBookable: 'yoga' }, 20, 10],
    [{ onlyUid: 'ann', onlyProduct: 'mug', autoApply: false }, 20, 20],
  ];
  for (const [its, ...prices] of cases) {
    const code = newDiscountCode({ percentage: 50, autoApply: true, ...its });
    const lines = [mugs(), tonight].map((line) => withAutomaticCode(line, [code], buyer));
    assert.deepEqual(
      lines.map(({ price }) => price),
      prices,
      JSON.stringify(its),
    );
  }
});

test('a code that applies by itself follows what is so by now; what staff chose stays, and friends pay for themselves', () => {
  const buyer = { uid: 'ann', groups: ['regulars'] };
  const half = newDiscountCode({ percentage: 50, autoApply: true, onlyGroup: 'regulars', onlyProduct: 'mug' });
  const applied = withAutomaticCode(mugs(), [half], buyer);
  // An equal copy of the code must not cause a new line. At 75% the code differs from the one on
  // the line, so it takes its place and 20 becomes 5.
  assert.equal(withAutomaticCode(applied, [{ ...half }], buyer), applied);
  assert.equal(withAutomaticCode(applied, [{ ...half, percentage: 75 }], buyer).price, 5);
  assert.equal(withAutomaticCode(applied, [half], { ...buyer, groups: [] }).price, 20);

  const rule = { ...newRule('claimer'), claimCost: 2, claimDiscount: 10 };
  const claimed = withClaim({ ...applied, rewardEligible: 'stamps', rewardEligibleClaimer: rule });
  // Neither may change: one has a claim, and the other a code without the `automatic` mark, which
  // counts as chosen even at 0% off.
  for (const chosen of [claimed, withCode(mugs(), newDiscountCode({ percentage: 0 }))])
    assert.equal(withAutomaticCode(chosen, [half], buyer), chosen);
  // The claim had cleared the code, so once it is gone the line is open to the automatic one
  // again.
  assert.equal(withAutomaticCode(withoutClaim(claimed), [half], buyer).price, 10);

  const free = newDiscountCode({ percentage: 100, autoApply: true, onlyGroup: 'regulars', onlyBookable: 'yoga' });
  // Each place needs its own id, because a place counts as a friend's if the first line with the
  // same item and start has another id.
  const at = (hour: number) => ({ ...tonight, id: `${Math.random()}`, startTime: new Date(2030, 0, 1, hour) });
  const places = [at(18), at(18), at(19)];
  const prices = (code: DiscountCode) => places.map((line) => withAutomaticCode(line, [code], buyer, places).price);
  // The second place at 18 is a friend's, so the code for a group skips it; 19 is another class. A
  // code for the buyer's own uid covers all three.
  assert.deepEqual(prices(free), [0, 20, 0]);
  assert.deepEqual(prices({ ...free, onlyGroup: null, onlyUid: 'ann' }), [0, 0, 0]);
});

test('points pay for a line when they reach for all of it', () => {
  const rule = { ...newRule('claimer'), claimerAssetType: 'product', selectedAssetId: 'mug', claimCost: 2, claimDiscount: 50 } as const;
  const programs = [{ ...newRewardProgram({ name: 'stamps' }), id: 'stamps', requiredStamps: 4, rewardProgramAssetConfigs: [rule] }];
  const eligible = (quantity: number, stamps: number) => withEligibility(mugs(quantity), programs, { stamps });
  // Two mugs cost 2 × 2 = 4 of the 5 stamps, but three would cost 6, and a claim can't pay for a
  // part of the line.
  assert.deepEqual([eligible(2, 5).rewardEligible, eligible(3, 5).rewardEligible], ['stamps', null]);
  assert.equal(withEligibility(eligible(2, 5), programs, {}).rewardEligible, null, 'somebody else has spent them');
  assert.equal(claimText(eligible(2, 5), programs, 'Use'), 'Use 4 for 50% off mug (2)');

  // Without a cost of its own, the rule takes the 4 stamps that the program requires, for each
  // mug: 7 are too few for two, 8 are enough.
  const card = [{ ...programs[0]!, rewardProgramAssetConfigs: [{ ...rule, claimCost: null }] }];
  assert.equal(withEligibility(mugs(2), card, { stamps: 7 }).rewardEligible, null);
  const claimed = withClaim(withEligibility(mugs(2), card, { stamps: 8 }));
  assert.equal(claimText(claimed, card, 'Using'), 'Using 8 for 50% off mug (2)');
  assert.equal(termsOf(claimed)?.rewardCost, 4, 'which the order names for each');
});

test('the points of a ticket pay for that ticket, once, and for nothing that is free', () => {
  const rule = (id: string, own: Partial<RewardAssetRule> = {}) =>
    ({ ...newRule('claimer'), claimerAssetType: 'product', selectedAssetId: id, claimCost: 3, ...own }) as const;
  const ofDay = rule('pass', { claimerAssetType: 'bookable', selectedSubAssetId: 'day' });
  const programs = [{ ...newRewardProgram(), id: 'points', rewardProgramAssetConfigs: [ofDay, rule('mug'), rule('bag')] }];
  const pass = { ...newBookable(), id: 'pass', type: 'event' as const };
  const ticket = (id: string, price: number) => bookingLine(pass, { ...newClassItem(id), price }, null);
  const bag = productLine({ ...newProduct(), id: 'bag', basePrice: 20, price: 20 }, 1, null);
  const balances = { points: 5 };
  const offered = (lines: readonly (ProductLine | BookingLine)[]) => {
    // Only claims in use lower the balance. Lines that are merely eligible don't, so several can
    // be offered the same points.
    const left = balancesLeft(lines, balances);
    return lines.map((line) => withEligibility(line, programs, left));
  };
  const lines = offered([ticket('day', 10), ticket('week', 50), ticket('day', 0), mugs(), bag]);
  assert.deepEqual(
    lines.map(({ rewardEligible }) => !!rewardEligible),
    [true, false, false, true, true],
  );
  // The mug's claim leaves 5 - 3 = 2 points, too few for the day ticket. The claim itself stays,
  // since what is left isn't below zero.
  const [day, , , mug] = offered(lines.with(3, withClaim(lines[3]!)));
  assert.deepEqual([day!.rewardEligible, mug!.rewardActive], [null, 'points']);
  // With 2 points the claim leaves -1, so it is removed and the full price returns.
  const spentElsewhere = withEligibility(mug!, programs, balancesLeft([mug!], { points: 2 }));
  assert.deepEqual([spentElsewhere.rewardActive, spentElsewhere.price], [null, 20]);
});
