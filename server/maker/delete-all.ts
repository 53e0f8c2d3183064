import { packagedRecords } from '#domain/library/asset-types';
import type { Business } from '../business.ts';
import { historyEntry } from '../history.ts';

/** Where older apps kept their segments, too. */
const kinds = [...packagedRecords, { path: 'groups', type: 'user group' }];

/** Empties the app of all that staff have built. Members, their accounts and their history stay. */
export function addDeleteAll({ accounts, clock, documents, functions }: Business) {
  functions.add({
    path: 'stripeExpressApp/deleteAll',
    who: 'manager',
    async run(call) {
      await accounts.confirm(call);
      const caller = call.caller!;
      await documents.write([historyEntry('all data', { by: caller.uid, at: clock.now(), operation: 'delete' })]);
      const left = new Set<string>();
      const empty = async ({ path: collection, type }: (typeof kinds)[number]) => {
        for (const path of documents.paths({ collection, where: [], order: [] })) {
          await documents.write([{ type: 'delete', path }], undefined, caller).catch((error: unknown) => {
            console.error(error);
            left.add(type.replaceAll('_', ' '));
          });
        }
      };
      await Promise.all(kinds.map(empty));
      return { left: [...left] };
    },
  });
}
