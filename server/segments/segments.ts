import type { Data } from '#domain/documents';
import { isJoinable, segmentsPath } from '#domain/segments';
import { type Business, CallError } from '../business.ts';
import { groupsOf } from '../documents/groups-of.ts';
import { refuse } from '../documents/guards.ts';
import { keepingOut } from './keeping-out.ts';
import { findPeople } from './people.ts';
import { tellWhatCloses } from './what-closes.ts';

const numberIn = (value: unknown): number => {
  if (typeof value === 'number' && Number.isFinite(value)) return value;
  throw new CallError(400, 'A number is missing.');
};

/**
 * Segments: members can join open ones, and leave those that keep them out of nothing. Others are joined through staff, or by `joining` in the backend. Also answers staff's searches
 * for people.
 */
export async function addSegments(business: Business) {
  const { clock, db, documents, functions } = business;
  const isKeptOut = keepingOut({ db });
  /**
   * Whether somebody was in what they join or leave together with other segments, all of which have one time. They are judged as they were
   * before: who has to leave a segment for the next one may need it there.
   */
  const earlier = new WeakMap<Date, Map<string, boolean>>();
  documents.guard('users/{uid}/groups/{group}', ({ params, before, after, trusted, time }) => {
    if (trusted) return;
    const group = params['group']!;
    if (!after && isKeptOut(group)) refuse('Only staff can take you out of this group.');
    const were = (earlier.get(time) ?? new Map<string, boolean>()).set(group, !!before);
    earlier.set(time, were);
    if (!after) return;
    const segment = documents.read(`${segmentsPath}/${group}`);
    if (!segment?.['allowSelfAdd']) refuse('Only staff can add you to this group.');
    if (before) return;
    const groups = groupsOf(documents, params['uid']!).filter((id) => were.get(id) !== false);
    const left = [...were].flatMap(([id, was]) => (was && !groups.includes(id) ? id : []));
    if (!isJoinable(group, segment, [...groups, ...left])) refuse('This group isn’t open to you.');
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
  await tellWhatCloses(business);
}
