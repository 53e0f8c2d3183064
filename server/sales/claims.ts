/** Redeeming rewards (claims): paying with stamps. */

import { type Claim, type Claimable, type RewardTalliesRecord, type Rewarded, balancesPath, claimBy } from '#domain/rewards';
import type { Documents, Guarded } from '../business.ts';
import { refuse } from '../documents/guards.ts';
import { clearStamps, programsOf } from '../rewards/stamps.ts';
import { type Sold, correctCopies } from './guard-copies.ts';

/** Returns a function that checks what somebody can pay for with their balances. The stamps are taken later, by `takeStamps`. */
export function claimsOf(documents: Documents, uid: string) {
  const look = () => ({ programs: programsOf(documents), balances: (documents.read(balancesPath(uid)) ?? {}) as RewardTalliesRecord });
  let known: ReturnType<typeof look> | null = null;
  return (thing: Rewarded, its: Claimable, programId: unknown, quantity = 1): Claim => {
    const { programs, balances } = (known ??= look());
    return claimBy(programs, programId, thing, its, balances, quantity) ?? refuse("You can't pay for this with what you have collected.");
  };
}

/** What the copied terms of a sale say of its reward, for one of what it pays for. */
export const claimTerms = (claim: Claim | null, quantity = 1) =>
  claim && { rewardCost: claim.cost / quantity, rewardPercentageDiscount: claim.discount };

/** Takes the stamps for a sale. What it returns belongs into both copies. */
export function takeStamps(documents: Documents, change: Guarded, uid: string, claims: readonly Pick<Claim, 'programId' | 'cost'>[]) {
  // what staff sell may make a balance negative, unless their till asks
  const anyway = change.trusted && !change.after?.['onlyIfCovered'];
  for (const { programId, cost } of claims) clearStamps(documents, change, uid, programId, cost, anyway);
  return { claimsTaken: claims.length > 0 };
}

/** The same for a sale by staff. A record that comes back from the archive has paid already. */
export function takeClaims(documents: Documents, change: Guarded, kind: Sold, uid: string, claims: Parameters<typeof takeStamps>[3]) {
  if (!claims.length || change.after?.['claimsTaken'] === true) return;
  correctCopies(documents, change, kind, uid, { ...takeStamps(documents, change, uid, claims), onlyIfCovered: false });
}
