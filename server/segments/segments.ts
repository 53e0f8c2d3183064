import type { Data } from '#domain/documents';
import { segmentsPath } from '#domain/segments';
import { type Business, CallError } from '../business.ts';
import { refuse } from '../documents/guards.ts';
import { keepingOut } from './keeping-out.ts';
import { findPeople } from './people.ts';

const numberIn = (value: unknown): number => {
  if (typeof value === 'number' && Number.isFinite(value)) return value;
  throw new CallError(400, 'A number is missing.');
};

/**
 * Segments: members can join open ones, and leave those that keep them out of nothing. Others are joined through staff, or by `joining` in the backend. Also answers staff's searches
 * for people.
 */
export function addSegments({ clock, db, documents, functions }: Business) {
  const isKeptOut = keepingOut({ db });
  documents.guard('users/{uid}/groups/{group}', ({ params, after, trusted }) => {
    if (trusted) return;
    const group = params['group']!;
    if (!after && isKeptOut(group)) refuse('Only staff can take you out of this group.');
    if (after && !documents.read(`${segmentsPath}/${group}`)?.['allowSelfAdd']) refuse('Only staff can add you to this group.');
  });

  const people = findPeople({ clock, documents });
  const queries: Record<string, (asked: Data) => Promise<string[]>> = {
    get: ({ gid }) => people.inGroup(gid),
    getByLastActive: ({ days }) => people.lastActiveBefore(numberIn(days)),
    getByEngagement: ({ id, time, date }) => people.engagedWith(id, numberIn(time), date ? new Date(date) : null),
    getByReward: ({ id, lowerLimit, upperLimit }) => people.withBalance(id, numberIn(lowerLimit), numberIn(upperLimit)),
    getByCart: () => people.withCart(),
  };

  functions.add(
    ...Object.entries(queries).map(([name, find]) => ({
      path: `stripeExpressApp/users/${name}`,
      who: 'staff' as const,
      run: ({ body }: { body: Data }) => find(body),
    })),
  );
}
