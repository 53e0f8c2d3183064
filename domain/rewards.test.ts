/*
 * Checks which reward rules apply to a thing, what they earn, who can pay by them, and how levels
 * and rule texts come out. Two helpers build complete rules and programs from the module's own
 * defaults, so a case states just what differs from them. The larger tables run row by row through
 * one function, with the row's inputs as the failure message. Each test builds its own programs or
 * levels, so the tests don't depend on their order.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  type Claimable,
  type RewardAssetRule,
  type RewardLevel,
  claimFor,
  claimersFor,
  earnedBy,
  isClaimable,
  levelAt,
  levelSeries,
  newLevel,
  newRewardProgram,
  newRule,
  ruleText,
  rulesFor,
  unitOf,
} from './rewards.ts';

/**
 * Sets both asset type fields, because `rulesFor` reads the one that belongs to the rule's type.
 * `own` is spread last and so overrides the defaults, such as a claim cost of 1 and a discount of
 * 100.
 */
const rule = (
  type: 'earner' | 'claimer',
  assetType: RewardAssetRule['earnerAssetType'],
  id: string,
  own: Partial<RewardAssetRule> = {},
) => ({
  ...newRule(type),
  earnerAssetType: assetType,
  claimerAssetType: assetType,
  selectedAssetId: id,
  selectedAssetName: id,
  ...own,
});
/**
 * With `requiredStamps` left null, the program has no price to fall back on for claims without a
 * cost.
 */
const program = (id: string, rules: RewardAssetRule[], requiredStamps: number | null = null) => ({
  ...newRewardProgram({ name: id }),
  id,
  requiredStamps,
  rewardProgramAssetConfigs: rules,
});

test('a rule about all of a thing counts for each of its parts, one about a part for that part only', () => {
  const programs = [
    program('visits', [
      rule('earner', 'bookable', 'yoga', { earns: 1 }),
      rule('earner', 'bookable', 'yoga', { earns: 2, selectedSubAssetId: 'monday' }),
      rule('claimer', 'bookable', 'yoga', { claimCost: 10 }),
    ]),
    program('other', [rule('earner', 'bookable', 'yoga', { earns: 4 }), rule('earner', 'product', 'yoga', { earns: 8 })]),
  ];
  // Without `anyPart`, a null part matches just the rules that name no part. The order within a
  // row matters: programs first, then the rules of each.
  const table: [assetType: string, assetId: string, subAssetId: string | null, earned: [string, number][]][] = [
    ['bookable', 'yoga', 'monday', [['visits', 1], ['visits', 2], ['other', 4]]],
    ['bookable', 'yoga', 'friday', [['visits', 1], ['other', 4]]],
    ['bookable', 'yoga', null, [['visits', 1], ['other', 4]]],
    ['product', 'yoga', null, [['other', 8]]],
    ['form', 'yoga', null, []],
  ]; // prettier-ignore
  for (const [assetType, assetId, subAssetId, earned] of table) {
    const rules = rulesFor(programs, 'earner', { assetType, assetId, subAssetId });
    assert.deepEqual(rules.map((found) => [found.rewardProgramId, earnedBy(found)]), earned, `${assetType} ${subAssetId}`); // prettier-ignore
  }
});

test('a rule earns its units for each, or what was typed', () => {
  const three = rule('earner', 'form', 'survey', { earns: 3 });
  const typed = { ...three, formFeildMultiplerId: 'guests' };
  // A missing count and 0 both count as once, so 3 stays 3, and 4 times gives 12.
  assert.deepEqual([undefined, 0, 4].map((times) => earnedBy(three, times)), [3, 3, 12]); // prettier-ignore
  assert.deepEqual(
    [4, '3 people', null].map((value) => earnedBy(typed, 2, [{ id: 'guests', value }])),
    [4, 3, NaN],
  );
  // Strict `equal` compares by `Object.is`, so NaN passes as equal to NaN.
  assert.equal(earnedBy(typed, 2), NaN);
});

test('who can pay with what they have collected', () => {
  const programs = [
    program('visits', [rule('claimer', 'product', 'mat', { claimCost: 5 }), rule('claimer', 'product', 'bag', { claimCost: null })], 10),
    program('free', [
      rule('claimer', 'product', 'massage', { claimCost: null }),
      rule('claimer', 'product', 'tea', { claimCost: 0 }),
      rule('claimer', 'product', 'juice', { claimCost: 2 }),
    ]),
  ];
  // A cost of null or 0 falls back to the program's 10 stamps, so 9 is too little and 10 is
  // enough. `free` has no such price: its cost becomes 0, which a balance of 0 covers and -1
  // doesn't. An unknown program can't be claimed with any balance.
  const table: [program: string, cost: number | null, balance: number, claimable: boolean][] = [
    ['visits', 5, 5, true],
    ['visits', 5, 4, false],
    ['visits', null, 9, false],
    ['visits', 0, 10, true],
    ['free', null, 0, true],
    ['free', null, -1, false],
    ['gone', 0, 100, false],
  ];
  for (const [id, cost, balance, expected] of table) {
    assert.equal(isClaimable(programs, id, { [id]: balance }, cost), expected, `${id}: ${cost} of ${balance}`);
  }
  const found = (quantity: number) => claimersFor(programs, { assetType: 'product', assetId: 'mat' }, { visits: 12 }, quantity).length;
  // A mat costs 5 and the balance is 12. Quantity 0 counts as 1, two mats cost 10, and three would
  // cost 15.
  assert.deepEqual([0, 1, 2, 3].map(found), [1, 1, 1, 0]);

  const own = { rewardPrograms: ['visits'], rewardClaimable: true, rewardCost: 3, rewardPercentageDiscount: 50 };
  // A rule that the balance covers goes before the product's own cost: with 10 stamps the mat
  // costs 5, but with 3 the rule fails and the own cost of 3 at 50 percent applies. A null cost
  // takes the program's 10 for each, so three straps cost 30. The massage has no cost anywhere and
  // gives no claim, while the tea's explicit 0 does.
  const claims: [thing: string, its: Claimable, balance: number, quantity: number, claim: [cost: number, discount: number] | null][] = [
    ['mat', {}, 10, 2, [10, 100]],
    ['mat', {}, 9, 2, null],
    ['mat', own, 10, 1, [5, 100]],
    ['mat', own, 3, 1, [3, 50]],
    ['strap', own, 9, 3, [9, 50]],
    ['strap', { ...own, rewardClaimable: false }, 9, 1, null],
    ['strap', { ...own, rewardCost: null, rewardPercentageDiscount: 0 }, 30, 3, [30, 100]],
    ['strap', { ...own, rewardCost: null }, 29, 3, null],
    ['bag', {}, 10, 1, [10, 100]],
    ['bag', {}, 99, 10, null],
    ['bag', {}, 100, 10, [100, 100]],
    ['massage', {}, 0, 1, null],
    ['massage', { ...own, rewardPrograms: ['free'], rewardCost: null }, 0, 1, null],
    ['bag', { ...own, rewardPrograms: ['free'] }, 10, 1, [10, 100]],
    ['tea', {}, 0, 2, [0, 100]],
    ['juice', {}, 0, 1, null],
  ];
  for (const [assetId, its, visits, quantity, expected] of claims) {
    const claim = claimFor(programs, { assetType: 'product', assetId }, its, { visits }, quantity);
    assert.deepEqual(claim && [claim.cost, claim.discount], expected, `${quantity} ${assetId} for ${visits}`);
  }
});

test('levels: the last one that holds a balance counts, and a series goes on from the first', () => {
  const level = (name: string, lowerNumber: number, upperNumber: number): RewardLevel => ({
    ...newLevel(),
    name,
    lowerNumber,
    upperNumber,
  });
  // The first two ranges overlap from 10 to 15, where the later level wins, and nothing holds the
  // balances between 20 and 30.
  const levels = [level('new', 0, 15), level('regular', 10, 20), level('friend', 30, 40)];
  assert.deepEqual(
    [0, 9, 12, 20.5, 25, 40].map((balance) => levelAt(levels, balance)),
    ['new', 'new', 'regular', '', '', 'friend'],
  );

  const limits = (lower: number, upper: number, upTo: number | null) =>
    levelSeries(level('', lower, upper), upTo, () => 'star').map(({ lowerNumber, upperNumber }) => `${lowerNumber}-${upperNumber}`);
  const whole = limits(0, 15, 160);
  // The step is 15, so 160 has room for 10 whole levels and the last ends at 150.
  assert.deepEqual([whole.length, ...whole.slice(0, 3), whole.at(-1)], [10, '0-15', '16-30', '31-45', '136-150']);
  // A lower limit above 0 is raised by one even in the first level, so 5 becomes 6.
  assert.deepEqual([limits(5, 10, 150).length, limits(5, 10, 150)[0]], [30, '6-10']);
  // No series comes out when the step doesn't fit, is negative or is zero, when there is no end,
  // or when it would take more than 500 levels.
  for (const [lower, upper, upTo] of [
    [0, 15, 10],
    [15, 0, 150],
    [5, 5, 150],
    [0, 15, null],
    [0, 1, 1e9],
  ] as const) {
    // prettier-ignore
    assert.deepEqual(limits(lower, upper, upTo), [], `${lower}-${upper} up to ${upTo}`);
  }
  // The step of 10 puts the second level at 10, raised to 11 so that it doesn't share a balance
  // with the first.
  const named = levelSeries({ ...level('Level #index', 0, 10), description: '#lowerNumber to #upperNumber, #index' }, 20, () => null);
  assert.deepEqual([named[1]!.name, named[1]!.description], ['Level 2', '11 to 20, 2']);
});

test('rules and units in words', () => {
  const points = newRewardProgram();
  // Just numbers above 1 take the plural, so 0 and negative ones stay singular.
  assert.deepEqual([1, 2, 0, -3].map((number) => unitOf(points, number)), ['point', 'points', 'point', 'point']); // prettier-ignore
  assert.equal(unitOf({ rewardUnit: 'stamp', rewardUnitPlural: '' }, 2), 'stamps');

  const unit = (number: number) => unitOf(points, number);
  const monday = { selectedSubAssetId: 'a', selectedSubAssetName: 'monday' };
  assert.equal(ruleText(rule('earner', 'bookable', 'yoga', { earns: 2, ...monday }), unit), 'On booking "yoga (monday)" earn 2 points');
  assert.equal(ruleText(rule('claimer', 'product', 'mat'), unit), 'On purchasing "mat" use 1 point to pay nothing');
  // Claims have an opening phrase for products and bookables alone, so a form's text starts with
  // its name.
  assert.equal(ruleText(rule('claimer', 'form', 'survey'), unit), '"survey" use 1 point to pay nothing');
});
