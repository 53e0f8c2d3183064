import { features } from '#domain/collections';
import type { Write } from '#domain/documents';
import type { Business } from '../business.ts';
import { findEarlierRecords } from './earlier-records.ts';

/** Where a record comes that nobody has given a place yet. */
const last = 999;

/**
 * Lists are read in the order of `index`, and no query finds what lacks the field by which it sorts. Other systems and scripts know nothing
 * of it, so the backend adds it.
 */
export async function addLists(business: Business) {
  const { clock, documents } = business;
  const place = (pattern: string, end: () => number) =>
    documents.guard(pattern, ({ after, correct }) => {
      if (after && after['index'] === undefined) correct({ index: end() });
    });

  const lists = Object.values(features).flatMap(({ collections, items }) => [collections.path, items.path]);
  for (const path of lists) place(`${path}/{id}`, () => last);
  place('relators/{id}', () => last);
  // what is kept with an entity form is sorted by when it was made, as long as nobody has moved it
  for (const kept of [
    'custom/{kind}/{form}/{id}',
    'users/{uid}/custom/{kind}/{form}/{id}',
    'relators/{relator}/implementations/{its}/{form}/{id}',
  ])
    place(kept, () => clock.now().getTime());

  // Some were stored before the backend did this
  const lost = lists.flatMap((path) =>
    documents
      .query({ collection: path, where: [], order: [] })
      .filter(({ index }) => index === undefined)
      .map(({ id }): Write => ({ type: 'merge', path: `${path}/${id}`, data: { index: last } })),
  );
  if (lost.length) await documents.write(lost);
  await findEarlierRecords(business);
}
