import type { Condition, Data } from '#domain/documents';
import { segmentsPath } from '#domain/segments';
import { type Business, CallError } from '../business.ts';
import { refuse } from '../documents/guards.ts';
import { inPortions } from '../portions.ts';

const uidIn = (path: string) => path.split('/')[1]!;
const day = 24 * 60 * 60 * 1000;

const numberIn = (value: unknown): number => {
  if (typeof value === 'number' && Number.isFinite(value)) return value;
  throw new CallError(400, 'A number is missing.');
};

/**
 * Members join open segments by themselves. Into the others they come through staff, or by what they do: then the backend
 * takes them in, with `joining`.
 *
 * Staff find people by what they belong to and by what they have done. Each answers with their ids.
 */
export function addSegments({ clock, documents, functions }: Business) {
  documents.guard('users/{uid}/groups/{group}', ({ params, after, trusted }) => {
    if (!after || trusted || documents.read(`${segmentsPath}/${params['group']}`)?.['allowSelfAdd']) return;
    refuse('Only staff can add you to this group.');
  });

  /** What members keep in collections of this name. */
  const kept = (name: string, ...where: Condition[]) =>
    documents.paths({ collection: name, group: true, where, order: [] }).filter((path) => path.startsWith('users/'));

  const whose = async (paths: readonly string[], fits: (record: Data) => boolean) => {
    const found: string[] = [];
    await inPortions(paths, (path) => {
      const record = documents.read(path);
      if (record && fits(record)) found.push(uidIn(path));
    });
    return found;
  };

  const queries: Record<string, (asked: Data) => string[] | Promise<string[]>> = {
    get: ({ gid }) =>
      kept('groups', { field: 'id', op: '==', value: gid })
        .filter((path) => path.endsWith(`/${gid}`))
        .map(uidIn),

    getByLastActive({ days }) {
      const since = new Date(clock.now().getTime() - numberIn(days) * day);
      return documents.paths({ collection: 'users', where: [{ field: 'lastActive', op: '<', value: since }], order: [] }).map(uidIn);
    },

    getByEngagement({ id, time, date }) {
      const [seconds, after] = [numberIn(time), date ? new Date(date) : null];
      const visits = kept('contentEngagement', { field: 'id', op: '==', value: id });
      return whose(visits, (visit) => visit['time'] > seconds && (!after || visit['date'] > after));
    },

    getByReward({ id, lowerLimit, upperLimit }) {
      const [lower, upper] = [numberIn(lowerLimit), numberIn(upperLimit)];
      return whose(kept('rewards'), ({ [id]: balance }) => balance >= lower && balance <= upper);
    },

    getByCart: () => [...new Set(kept('cart').map(uidIn))],
  };

  functions.add(
    ...Object.entries(queries).map(([name, find]) => ({
      path: `stripeExpressApp/users/${name}`,
      who: 'staff' as const,
      run: ({ body }: { body: Data }) => find(body),
    })),
  );
}
