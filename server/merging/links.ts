import { catalogue, changesLinks, withNewRule } from '#domain/link-catalogue';
import { textOf } from '#domain/encoding';
import type { Documents } from '../business.ts';
import { hanging } from './hanging.ts';

/**
 * A link that staff picked has taken over who may see its page. Once a class that was prepared out of sight opens, so do the tiles and menu
 * entries that lead there: staff see them all the time, and would never notice.
 */
export function keepLinksOpen(documents: Documents) {
  const { built, changeAll } = hanging(documents);
  for (const collection of new Set(catalogue.flatMap(({ records }) => records?.path ?? []))) {
    documents.react(
      `links to what opens in ${collection}`,
      `${collection}/{id}`,
      async ({ params, before, after }) => {
        const renew = withNewRule(collection, { ...before, id: params['id'] }, after!);
        await changeAll(await built(), (record, path) => {
          const changes = Object.entries(renew(record)).filter(([field, value]) => textOf(value) !== textOf(record[field]));
          return changes.length ? [{ type: 'update', path, changes: changes.map(([field, value]) => [[field], value]) }] : [];
        });
      },
      ({ before, after }) => !!before && !!after && changesLinks(before, after),
    );
  }
}
