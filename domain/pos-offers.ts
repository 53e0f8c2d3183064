/** Discounts and rewards for lines at the till. */

import { type BookingLine, type ProductLine, isProductLine, termsOf, withCode, withoutClaim } from './pos.ts';
import { type Buyer, type DiscountCode, type DiscountedThing, automaticDiscount, isForMember } from './discounts.ts';
import { textOf } from './encoding.ts';
import { sum } from './money.ts';
import { type RewardProgramRecord, type RewardTalliesRecord, claimCost, claimersFor } from './rewards.ts';

export const thingOf = (line: ProductLine | BookingLine): DiscountedThing =>
  isProductLine(line) ? { kind: 'product', id: line.product.id } : { kind: 'bookable', id: line.bookable.id };

const countOf = (line: ProductLine | BookingLine) => (isProductLine(line) ? line.quantity : 1);

/** The line with the code that now applies by itself to this customer, or none. A code or reward that staff chose stays. */
export function withAutomaticCode<L extends ProductLine | BookingLine>(
  line: L,
  codes: readonly DiscountCode[],
  buyer: Buyer,
  lines: readonly (ProductLine | BookingLine)[] = [],
  now = new Date(),
): L {
  if (line.rewardActive || (line.discountActive && !line.automatic)) return line;
  const isFriends = isPlaceOfFriend(line, lines);
  const own = codes.filter((code) => {
    // At the till, a code for everybody is one that staff pick
    return (code.onlyGroup !== 'all' || code.onlyUid === buyer.uid) && !(isFriends && isForMember(code));
  });
  const code = automaticDiscount(own, thingOf(line), buyer, now);
  return textOf(code) === textOf(line.discountActive) ? line : withCode(line, code, !!code);
}

/** Of several places in one class, the customer takes the first. */
function isPlaceOfFriend(line: ProductLine | BookingLine, lines: readonly (ProductLine | BookingLine)[]): boolean {
  if (isProductLine(line)) return false;
  const placeOf = ({ bookableItem, startTime }: BookingLine) => `${bookableItem.id} ${startTime?.getTime()}`;
  const first = lines.find((one) => !isProductLine(one) && placeOf(one) === placeOf(line));
  return !!first && first.id !== line.id;
}

/** So ends what staff read where points were spent elsewhere since they read the price. Their till takes the reward out then. */
export const spentElsewhere = 'Please look at the new price.';

/** What is left of somebody's balances beside the rewards that they use for these lines. */
export function balancesLeft(lines: readonly (ProductLine | BookingLine)[], balances: RewardTalliesRecord): RewardTalliesRecord {
  const left: Record<string, number> = { ...balances };
  for (const line of lines) {
    const { rewardActive } = line;
    if (rewardActive) left[rewardActive] = (left[rewardActive] ?? 0) - (termsOf(line)?.rewardCost ?? 0) * countOf(line);
  }
  return left;
}

/**
 * The line with the reward that could pay for it out of what is left, if it costs anything. One that is to pay for it goes if there is less
 * than nothing left: the points were spent elsewhere.
 */
export function withEligibility<L extends ProductLine | BookingLine>(
  line: L,
  programs: readonly RewardProgramRecord[],
  balances: RewardTalliesRecord,
): L {
  if (line.rewardActive) return (balances[line.rewardActive] ?? 0) < 0 ? withoutClaim(line) : line;
  const { kind, id } = thingOf(line);
  const thing = { assetType: kind, assetId: id, subAssetId: isProductLine(line) ? null : line.bookableItem.id };
  const [rule] = sum([line.price, line.discount]) ? claimersFor(programs, thing, balances, countOf(line)) : [];
  const program = programs.find((one) => one.id === rule?.rewardProgramId);
  // the sale multiplies what the rule costs, and doesn't know the counter
  const offered = rule && program ? { ...rule, claimCost: claimCost(program, rule.claimCost) } : null;
  return { ...line, rewardEligible: offered?.rewardProgramId ?? null, rewardEligibleClaimer: offered };
}

/** "Use 4 for 50% off mug (2)" */
export function claimText(line: ProductLine | BookingLine, programs: readonly RewardProgramRecord[], verb: 'Use' | 'Using'): string {
  const { rewardEligible, rewardEligibleClaimer: rule } = line;
  const program = programs.find(({ id }) => id === rewardEligible);
  const cost = (rule?.claimCost ?? 0) * countOf(line);
  const what = isProductLine(line) ? `${line.product.title} (${line.quantity})` : `${line.bookable.name} (${line.bookableItem.name})`;
  return `${verb} ${program ? claimCost(program, cost) : cost} for ${rule?.claimDiscount ?? 0}% off ${what}`;
}
