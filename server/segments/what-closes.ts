import { type CollectionFeature, features } from '#domain/collections';
import type { Data } from '#domain/documents';
import { type SegmentRecord, segmentsPath } from '#domain/segments';
import { segmentsOf } from '#domain/visibility';
import type { Business } from '../business.ts';
import { changeDataOnce } from '../data-change.ts';
import { announcementOf } from '../maker/releases.ts';

const { pages, sequences, products, bookables, subscribables } = features;

const isKept = (record: Data) => !!segmentsOf(record).requiredGroups?.length;

/** Up to version 6.2, "Only show segment" took a collection or a segment out of lists, and links led in all the same. Staff read which ones. */
export async function tellWhatCloses(business: Business) {
  const { documents, maker } = business;
  const all = (collection: string, field?: string, value?: unknown): Data[] =>
    documents.query({ collection, where: field ? [{ field, op: '==', value }] : [], order: [] });
  const named = (records: readonly Data[], field = 'name') => records.map((one) => one[field] || 'Without a name').join(', ');

  const closes =
    ({ items, belongsTo }: CollectionFeature) =>
    ({ id }: Data) =>
      [belongsTo, 'publicationId'].some((field) => all(items.path, field, id).some((one) => !one['requiredGroups']?.length));

  await changeDataOnce(business, 'segments:told what closes', async () => {
    const collections = [pages, sequences, products, bookables, subscribables].flatMap((feature) => {
      const closed = all(feature.collections.path).filter(isKept).filter(closes(feature));
      return closed.length ? `${feature.plural}: ${named(closed, feature.collections.name)}` : [];
    });
    const played = all(sequences.items.path).filter(isKept);
    const joined = (all(segmentsPath) as SegmentRecord[]).filter(
      (one) => one.allowSelfAdd && ((isKept(one) && !one.requiredGroups!.includes(one.id!)) || one.restrictedGroups?.length),
    );

    const news = [
      collections.length && {
        id: 'collections',
        name: 'Collections for a segment are closed to others',
        announcementNotes: `“Only show segment” of a collection now counts for all in it that has none of its own, also for those who have a link. This closes:\n\n${collections.join('\n')}\n\nYour till goes on selling it to everybody, and what people have ordered, booked or subscribed to goes on.`,
      },
      played.length && {
        id: 'sequences',
        name: 'Sequences for a segment are closed to others',
        announcementNotes: `Until now, whoever had a link could play them. Now they are for the people in “Only show segment” alone: ${named(played)}.`,
      },
      joined.length && {
        id: 'segments',
        name: 'Not everybody can join every segment',
        announcementNotes: `“Allow self add” now lets in only those to whom you show the segment. This closes to others: ${named(joined)}.`,
      },
    ].filter((one) => !!one);
    await maker.write(
      news.map(({ id, ...its }) => {
        const record = announcementOf('6.3.0', id, its);
        return { type: 'set', path: `announcements/${record.id}`, data: record };
      }),
    );
  });
}
