import type { Write } from '#domain/documents';
import { balancesPath, programsPath } from '#domain/rewards';
import type { Business } from '../business.ts';
import { successorOf } from '../merging/successor.ts';
import { earnedPath } from '../segments/opened.ts';
import type { Award } from './stamps.ts';

/** What staff have taken from somebody by setting their balances, as "Set all users" does: the oldest first, less what refunds have left out. */
const takenPath = (uid: string) => `${earnedPath(uid)}/taken`;

export const takenFrom = (documents: Pick<Business['documents'], 'read'>, uid: string): Award[] =>
  documents.read(takenPath(uid))?.['list'] ?? [];

const noting = (uid: string, list: readonly Award[]): Write => ({ type: 'set', path: takenPath(uid), data: { list } });

export function noteWhatIsTaken({ documents }: Business) {
  documents.guard(balancesPath('{uid}'), ({ params, before, after, caller, write }) => {
    // the backend itself adds and subtracts
    if (!caller || !before) return;
    const taken = Object.entries(before).flatMap(([programId, had]): Award[] => {
      const stamps = had - (after?.[programId] ?? 0);
      return stamps > 0 ? [{ programId, stamps }] : [];
    });
    const uid = params['uid']!;
    if (taken.length) write(noting(uid, [...takenFrom(documents, uid), ...taken]));
  });
}

/**
 * Which of these stamps staff have taken already. `since` is how many entries there were when they were given. None counts for two
 * refunds, so the writes belong into the transaction that takes back the others.
 */
export function takenSince(documents: Business['documents'], uid: string, given: ReadonlyMap<string, number>, since = 0) {
  const list = takenFrom(documents, uid).map((one) => ({ ...one }));
  const taken = [...given].flatMap(([programId, stamps]): Award[] => {
    let left = stamps;
    for (const one of list.slice(since)) {
      if (successorOf(documents, programsPath, one.programId) !== programId) continue;
      const part = Math.max(0, Math.min(left, one.stamps));
      one.stamps -= part;
      left -= part;
    }
    return left < stamps ? [{ programId, stamps: stamps - left }] : [];
  });
  return { taken, writes: taken.length ? [noting(uid, list)] : [] };
}
