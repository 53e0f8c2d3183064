import type { Data } from '#domain/documents';
import { segmentsPath } from '#domain/segments';
import { type Business, CallError } from '../business.ts';
import { refuse } from '../documents/guards.ts';
import { findPeople } from './people.ts';

const numberIn = (value: unknown): number => {
  if (typeof value === 'number' && Number.isFinite(value)) return value;
  throw new CallError(400, 'A number is missing.');
};

/**
 * Segments: members can join open ones. Others are joined through staff, or by `joining` in the backend. Also answers staff's searches
 * for people.
 */
export function addSegments({ clock, documents, functions }: Business) {
  documents.guard('users/{uid}/groups/{group}', ({ params, after, trusted }) => {
    if (!after || trusted || documents.read(`${segmentsPath}/${params['group']}`)?.['allowSelfAdd']) return;
    refuse('Only staff can add you to this group.');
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
