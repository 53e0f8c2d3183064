import type { Data } from '#domain/documents';
import type { Business } from '../business.ts';

/**
 * Clean-up after a deleted account: runs once, with the person's last record. If staff have only deleted the record, the account remains
 * and this doesn't run.
 */
export const afterAccountDeleted = (
  { accounts, documents }: Pick<Business, 'accounts' | 'documents'>,
  name: string,
  run: (uid: string, person: Data) => Promise<void>,
) =>
  documents.react(
    name,
    'users/{uid}',
    async ({ params, before }) => {
      if (!accounts.byId(params['uid']!)) await run(params['uid']!, before!);
    },
    ({ after }) => !after,
  );
