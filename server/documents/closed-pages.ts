import type { Data } from '#domain/documents';
import { isInGroup } from '#domain/visibility';
import type { Right, Situation } from './rights.ts';
import type { Changed } from './stored.ts';

/** What a page holds, and what stands there for those whom it isn't open to. Apps expect the lists. */
const holds: Data = { content: [], ctas: [], videoUrl: null, audioUrl: null };

const groupsOf = (record: Data | null | undefined): unknown[] => [record?.['requiredGroups'] ?? []].flat();

/**
 * A page's own groups say who gets what it holds. One without groups in a closed collection opens by its address, which somebody has
 * been given, but lists and searches don't hand it to those outside.
 */
function isOpen(page: Data, { params, read, groups }: Situation): boolean {
  const own = groupsOf(page);
  const collection: unknown = page['topicId'] || page['publicationId'];
  const isListed = params['id'] === undefined;
  const asked =
    own.length > 0 || !isListed || typeof collection !== 'string' || collection.includes('/')
      ? own
      : groupsOf(read(`contentContainers/${collection}`));
  return asked.length === 0 || asked.some((id) => isInGroup(String(id), groups()));
}

export const pageReader: Right = {
  says: 'everybody',
  holds: () => true,
  inGroups: true,
  empties: Object.keys(holds),
  asOf: ({ groups }) => [...groups()].sort().join('/'),
  part(situation) {
    const [page] = situation.records;
    if (!page || isOpen(page, situation)) return page ?? null;
    return Object.fromEntries(Object.entries(page).map(([key, value]) => [key, Object.hasOwn(holds, key) ? holds[key] : value]));
  },
};

/** Whether a change of a collection opens or closes pages in it. */
export const closesPages = ({ path, before, after }: Changed) =>
  path.startsWith('contentContainers/') && groupsOf(before?.data).join('/') !== groupsOf(after?.data).join('/');
