import { lastSegment } from '#domain/paths';
import type { Business } from '../business.ts';
import { changeDataOnce } from '../data-change.ts';

const kind = 'old session logs';
/** How many of each person stay for support. Apps from a store send one whenever they are put aside. */
const most = 30;
const atOnce = 20;

export async function keepFewLogs(business: Business) {
  const { clock, documents, jobs } = business;
  const order = [{ field: 'time', direction: 'desc' as const }];
  async function keepFew(uid: string) {
    const old = (await documents.seek({ collection: `users/${uid}/logs`, where: [], order })).slice(most);
    while (old.length) await documents.write(old.splice(0, atOnce).map((path) => ({ type: 'delete', path })));
  }
  documents.react(
    kind,
    'users/{uid}/logs/{id}',
    ({ params }) => keepFew(params['uid']!),
    ({ before, after }) => !before && !!after,
  );
  jobs.handle(kind, async () => {
    // There may be a million logs, and never so many people
    for (const path of await documents.seek({ collection: 'users', where: [], order: [] })) await keepFew(lastSegment(path));
  });
  await changeDataOnce(business, 'people:old session logs', () => jobs.schedule({ kind, key: '', at: clock.now() }));
}
