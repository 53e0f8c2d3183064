import type { Data } from '#domain/documents';
import type { Business } from '../business.ts';

/** Runs once for everybody who has deleted their account, with their record as it was. Whose record alone is gone still signs in. */
export const afterAccountDeleted = (
  { accounts, documents }: Pick<Business, 'accounts' | 'documents'>,
  name: string,
  run: (uid: string, person: Data) => Promise<void>,
) =>
  documents.react(name, 'users/{uid}', async ({ params, before, after }) => {
    if (!after && before && !accounts.byId(params['uid']!)) await run(params['uid']!, before);
  });
