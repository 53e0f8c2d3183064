/** The shopping cart's lines. */

import type { DiscountCode } from './discounts.ts';
import { type CartLineRecord, type SoldProduct, linePrice, soldCopy } from './orders.ts';
import type { ProductOptionRecord } from './products.ts';
import { type RewardProgramRecord, type RewardTalliesRecord, claimBy, claimFor } from './rewards.ts';
import { isMap } from './encoding.ts';

export const cartPath = (uid: string) => `users/${uid}/cart`;

export const chosenOptions = (product: Pick<SoldProduct, 'options'> | null | undefined): Partial<ProductOptionRecord>[] =>
  Array.isArray(product?.options) ? product.options.filter(isMap) : [];

/** "large, blue" */
export const optionsText = (product: Pick<SoldProduct, 'options'> | null | undefined): string =>
  chosenOptions(product)
    .filter(({ active }) => active)
    .map(({ name }) => name)
    .join(', ');

/** A key that is equal for the same product with the same options. */
export const choiceOf = (product: Pick<SoldProduct, 'id' | 'options'> | null | undefined): string =>
  [
    product?.id,
    ...chosenOptions(product)
      .map(({ id }) => String(id))
      .sort(),
  ].join();

/** A new line, with a copy of the product and its `active` options. */
export function newLine(product: SoldProduct, quantity: number): CartLineRecord {
  const options = chosenOptions(product).filter(({ active }) => active);
  const own = { rewardEligible: null, rewardActive: null, discountActive: null, tax: 0, done: false };
  const line = { id: null, product: soldCopy({ ...product, options }), quantity, ...own };
  return { ...line, ...linePrice(line) };
}

/** What is said about each of the things that are put together. The same note isn't repeated, but no part of another one is left out. */
function bothNotes(known: string | null | undefined, more: string | null | undefined): string | null {
  const [first, second] = [known?.trim() ?? '', more?.trim() ?? ''];
  const isSaid = `\n\n${first}\n\n`.includes(`\n\n${second}\n\n`);
  return (isSaid ? first : [first, second].filter(Boolean).join('\n\n')) || null;
}

/** The changes when more of the same is added to a line. Its discount is computed again. */
export function withMore(line: CartLineRecord, { product, quantity, discountActive }: CartLineRecord) {
  const now = {
    product: { ...line.product, orderNotes: bothNotes(line.product.orderNotes, product.orderNotes) },
    quantity: line.quantity + quantity,
    discountActive: discountActive ?? line.discountActive,
  };
  return { ...now, ...linePrice({ ...line, ...now }) };
}

/** What a member chooses for a line at the checkout. Stored and checked with the order. */
export interface LineChoice {
  discountActive: DiscountCode | null;
  rewardActive: string | null;
}

/**
 * The cart as shown to its member: with the codes and rewards they have chosen, by the lines' ids, and with rewards that could pay for
 * other lines. A balance is shared between lines, one after the other.
 */
export function chosenCart(
  stored: readonly CartLineRecord[],
  choices: Readonly<Record<string, LineChoice>>,
  programs: readonly RewardProgramRecord[],
  balances: RewardTalliesRecord,
): CartLineRecord[] {
  const left: Record<string, number> = { ...balances };
  const offered = new Set<string>();
  const shown = new Map<string | null, CartLineRecord>();
  const rewardOf = ({ id }: CartLineRecord) => choices[id!]?.rewardActive ?? null;
  for (const line of stored.toSorted((a, b) => Number(!rewardOf(a)) - Number(!rewardOf(b)))) {
    const { id, product, quantity } = line;
    const active = rewardOf(line);
    const thing = { assetType: 'product', assetId: product.id };
    const others = { ...product, rewardPrograms: product.rewardPrograms?.filter((one) => !offered.has(one)) };
    const claim = active
      ? claimBy(programs, active, thing, product, balances, quantity)
      : claimFor(programs, thing, others, balances, quantity);
    const pays = claim && product.price && claim.cost <= (left[claim.programId] ?? 0) ? claim : null;
    if (pays) offered.add(pays.programId);
    if (pays && active) left[active]! -= pays.cost;
    const chosen = {
      ...line,
      ...(active && !pays ? null : choices[id!]),
      rewardEligible: pays?.programId ?? null,
      product: { ...product, ...(pays && { rewardCost: pays.cost / quantity, rewardPercentageDiscount: pays.discount }) },
    };
    shown.set(id, { ...chosen, ...linePrice(chosen) });
  }
  return stored.map(({ id }) => shown.get(id)!);
}
