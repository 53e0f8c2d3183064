import { type CollectionFeature, asInCollection, features } from '#domain/collections';
import type { Data } from '#domain/documents';
import { type SegmentRule, isInGroup } from '#domain/visibility';
import type { Documents } from '../business.ts';
import { find } from './find.ts';
import type { Right, Situation } from './rights.ts';
import type { Changed } from './stored.ts';

const groupsOf = (record: Data | null | undefined): unknown[] => [record?.['requiredGroups'] ?? []].flat();

/** A record with the rule that somebody in these groups meets, which may be that of its collection. */
export const asMet = <T extends SegmentRule>(
  documents: Pick<Documents, 'read'>,
  feature: CollectionFeature,
  record: T,
  groups: readonly string[],
): T => asInCollection(feature, record, groups, (id) => find(documents, feature.collections.path, id));

/** Everybody sees that such a record is there, and those whom it is for what it holds. `holds` is what stands there for the others. */
const closedReader = (feature: CollectionFeature, holds: Data): Right => {
  const isOpen = (record: Data, { read, groups }: Situation) => {
    const asked = groupsOf(asMet({ read }, feature, record, groups()));
    return asked.length === 0 || asked.some((id) => isInGroup(String(id), groups()));
  };
  return {
    says: 'everybody',
    holds: () => true,
    inGroups: true,
    empties: Object.keys(holds),
    asOf: ({ groups }) => [...groups()].sort().join('/'),
    part(situation) {
      const [record] = situation.records;
      if (!record || isOpen(record, situation)) return record ?? null;
      return Object.fromEntries(Object.entries(record).map(([key, value]) => [key, Object.hasOwn(holds, key) ? holds[key] : value]));
    },
  };
};

// Apps expect the lists
export const pageReader = closedReader(features.pages, { content: [], ctas: [], videoUrl: null, audioUrl: null });
export const sequenceReader = closedReader(features.sequences, { intervals: [], ctas: [] });

export const closedKinds: readonly CollectionFeature[] = [features.pages, features.sequences];

/** Whether a change of a collection opens or closes what is in it. */
export const closesRecords = ({ path, before, after }: Changed) =>
  closedKinds.some(({ collections }) => path.startsWith(`${collections.path}/`)) &&
  groupsOf(before?.data).join('/') !== groupsOf(after?.data).join('/');
