import { byIndex } from '#domain/collections';
import { type Data, type Write, increment } from '#domain/documents';
import { spentElsewhere } from '#domain/pos-offers';
import { type RewardProgramRecord, balancesPath, claimCost, leaderboardPath, programsPath } from '#domain/rewards';
import { shownName } from '#domain/user-records';
import type { Business, Guarded } from '../business.ts';
import { find } from '../documents/find.ts';
import { refuse } from '../documents/guards.ts';
import { successorOf } from '../merging/successor.ts';

export interface Award {
  programId: string;
  stamps: number;
}

type Reader = Pick<Business['documents'], 'read' | 'query'>;

export const programsOf = (documents: Reader) =>
  documents.query({ collection: programsPath, where: [], order: [] }).toSorted(byIndex) as RewardProgramRecord[];

/** What each program gives by all of these together. One that was merged stands under the other. */
export function sumsOf(documents: Reader, awards: readonly Award[]): Map<string, number> {
  const sums = new Map<string, number>();
  for (const { programId: given, stamps } of awards) {
    const programId = successorOf(documents, programsPath, given);
    sums.set(programId, (sums.get(programId) ?? 0) + stamps);
  }
  return sums;
}

/** What adds these stamps to somebody's balances, and puts them in the leaderboards with what they have then. */
export function awarding(business: Pick<Business, 'clock' | 'documents'>, uid: string, awards: readonly Award[]): Write[] {
  const { clock, documents } = business;
  const sums = sumsOf(documents, awards);
  if (!sums.size) return [];

  const balances = documents.read(balancesPath(uid)) ?? {};
  const entry = (programId: string): Write[] => {
    if (!documents.read(`${programsPath}/${programId}`)?.['leaderboard']) return [];
    const person = documents.read(`users/${uid}`);
    const number = (balances[programId] ?? 0) + sums.get(programId)!;
    const data = { uid, name: shownName(person, 'firstName') || null, image: person?.['photo'] ?? null, number, time: clock.now() };
    return [{ type: 'set', path: `${leaderboardPath(programId)}/${uid}`, data }];
  };
  const data: Data = Object.fromEntries([...sums].map(([programId, sum]) => [programId, increment(sum)]));
  return [{ type: 'merge', path: balancesPath(uid), data }, ...[...sums.keys()].flatMap(entry)];
}

/**
 * To be called in the guard of a sale: takes the stamps for a claim, or refuses the write. `cost` is the claim's own total; without one
 * the program's cost counts. `anyway` also takes them from too low a balance.
 */
export function clearStamps(
  documents: Reader,
  { write, trusted }: Pick<Guarded, 'write'> & Partial<Pick<Guarded, 'trusted'>>,
  uid: string,
  programId: string,
  cost?: number | null,
  anyway = false,
) {
  const program = find(documents, programsPath, programId) as RewardProgramRecord | null;
  if (!program && (anyway || trusted)) return;
  if (!program) refuse('This reward is no longer offered.');
  const price = claimCost(program, cost);
  const balance: number = documents.read(balancesPath(uid))?.[programId] ?? 0;
  if (!(price >= 0 && (anyway || price <= balance))) {
    const [who, what] = trusted ? ['They', ` ${spentElsewhere}`] : ['You', ''];
    refuse(`${who} have ${balance} of the ${price} ${program.rewardUnitPlural || program.rewardUnit} that this takes.${what}`);
  }
  if (price) write({ type: 'merge', path: balancesPath(uid), data: { [programId]: increment(-price) } });
}
