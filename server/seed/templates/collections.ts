/*
 * Repairs items that name no collection by comparing stored records with the templates as they are
 * built now. For each item that has a collection in its template, it looks at the business's
 * record and at the library's asset separately, as one may need the change and the other not.
 * Writes are gathered first and sent to each store at the end.
 */
import { features } from '#domain/collections';
import type { Data, Write } from '#domain/documents';
import type { Business } from '../../business.ts';
import type { Template } from './template.ts';

/**
 * Templates once brought forms and counters without a collection, and no list of staff shows those. Gives them theirs, in the business and
 * in the library, unless staff have done so or deleted them.
 */
export async function collectTemplates({ documents, maker }: Business, library: string, templates: readonly Template[]) {
  const here: Write[] = [];
  const offered: Write[] = [];
  for (const { id: template, built } of templates) {
    const path = `${library}/packages/${template}`;
    const ids: string[] = maker.read(path)?.['ids'] ?? [];
    for (const { item, collection, belongsTo, paths } of kept(built)) {
      const data = { [belongsTo]: collection['id'] };
      // A missing record lacks nothing, so what staff have deleted isn't made again. An item with
      // a collection of their choice is left alone too.
      const lacks = (one: Data | null | undefined) => !!one && !one[belongsTo];
      const record = `${paths.items}/${item['id']}`;
      if (lacks(documents.read(record))) {
        const shelf = `${paths.collections}/${collection['id']}`;
        // A collection that is already there keeps the name and order that staff gave it.
        if (!documents.read(shelf)) here.push({ type: 'set', path: shelf, data: collection });
        here.push({ type: 'merge', path: record, data });
      }

      const [asset, its] = [item, collection].map((one) => `${template}-${one['id']}`) as [string, string];
      if (!lacks(maker.read(`${library}/assets/${asset}`)?.['asset'])) continue;
      offered.push({ type: 'merge', path: `${library}/assets/${asset}`, data: { asset: data } });
      // The collection goes right before its item: “studio-studioHealth” becomes
      // “studio-studioForms”, “studio-studioHealth”. A second item of the same collection finds
      // the id in place and adds none.
      if (ids.includes(asset) && !ids.includes(its)) ids.splice(ids.indexOf(asset), 0, its);
    }
    // Without ids there is no package to extend, and a merge would store an empty list.
    if (offered.length && ids.length) offered.push({ type: 'merge', path, data: { ids } });
  }
  await documents.write(here);
  await maker.write(offered);
}

/** What a template keeps in collections of its own. */
const kept = (built: Template['built']) =>
  Object.values(features).flatMap(({ belongsTo, collections, items }) => {
    const [all, shelves] = [items, collections].map(({ asset }) => (built[asset] ?? []) as Data[]) as [Data[], Data[]];
    const paths = { items: items.path, collections: collections.path };
    return all.flatMap((item) => {
      const collection = shelves.find(({ id }) => id === item[belongsTo]);
      return collection ? [{ item, collection, belongsTo, paths }] : [];
    });
  });
