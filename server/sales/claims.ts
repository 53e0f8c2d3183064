import { type Claim, type Claimable, type RewardTalliesRecord, type Rewarded, balancesPath, claimBy } from '#domain/rewards';
import type { Documents, Guarded } from '../business.ts';
import { refuse } from '../documents/guards.ts';
import { clearStamps, programsOf } from '../rewards/stamps.ts';
import { type Sold, correctCopies } from './guard-copies.ts';

/** A claim that counts even if the balance is gone by now. */
type Promised = Claim & { promised?: boolean };

/** The claims that somebody's balances cover as they were before the sale, which takes what they cost once it is judged. */
export function claimsOf(documents: Documents, uid: string) {
  const programs = programsOf(documents);
  const balances = (documents.read(balancesPath(uid)) ?? {}) as RewardTalliesRecord;
  return (thing: Rewarded, its: Claimable, programId: unknown, quantity = 1, promised = false): Promised => {
    const covered = promised ? { ...balances, [String(programId)]: Infinity } : balances;
    const claim = claimBy(programs, programId, thing, its, covered, quantity);
    return claim ? { ...claim, promised } : refuse("You can't pay for this with what you have collected.");
  };
}

/** Takes what the claims of a sale cost, whoever sells. A record that comes back from the archive has paid for them already. */
export function takeClaims(
  documents: Documents,
  change: Guarded,
  kind: Sold,
  uid: string,
  claims: readonly Pick<Promised, 'programId' | 'cost' | 'promised'>[],
) {
  if (!claims.length || change.after?.['claimsTaken'] === true) return;
  // nobody turns a customer at the till away
  for (const { programId, cost, promised } of claims) clearStamps(documents, change, uid, programId, cost, promised || change.trusted);
  correctCopies(documents, change, kind, uid, { claimsTaken: true });
}
