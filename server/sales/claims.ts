/** Redeeming rewards (claims): paying with stamps. */

import { type Claim, type Claimable, type RewardTalliesRecord, type Rewarded, balancesPath, claimBy } from '#domain/rewards';
import type { Documents, Guarded } from '../business.ts';
import { refuse } from '../documents/guards.ts';
import { clearStamps, programsOf } from '../rewards/stamps.ts';
import { type Sold, correctCopies } from './guard-copies.ts';

/** `promised`: reserved during the payment, so it counts even if the balance has been spent since. */
type Promised = Claim & { promised?: boolean };

/** Returns a function that checks what somebody can pay for with their balances. The stamps are taken later, by `takeClaims`. */
export function claimsOf(documents: Documents, uid: string) {
  const programs = programsOf(documents);
  const balances = (documents.read(balancesPath(uid)) ?? {}) as RewardTalliesRecord;
  return (thing: Rewarded, its: Claimable, programId: unknown, quantity = 1, promised = false): Promised => {
    const covered = promised ? { ...balances, [String(programId)]: Infinity } : balances;
    const claim = claimBy(programs, programId, thing, its, covered, quantity);
    return claim ? { ...claim, promised } : refuse("You can't pay for this with what you have collected.");
  };
}

/** Takes the stamps for a sale. A record that comes back from the archive has paid already. */
export function takeClaims(
  documents: Documents,
  change: Guarded,
  kind: Sold,
  uid: string,
  claims: readonly Pick<Promised, 'programId' | 'cost' | 'promised'>[],
) {
  if (!claims.length || change.after?.['claimsTaken'] === true) return;
  // at the till a balance may become negative
  for (const { programId, cost, promised } of claims) clearStamps(documents, change, uid, programId, cost, promised || change.trusted);
  correctCopies(documents, change, kind, uid, { claimsTaken: true });
}
