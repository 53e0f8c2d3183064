import type { Owned } from '#domain/copies';
import { locationsPath } from '#domain/locations';
import type { Business } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';

const kind = 'what waits at a deleted location';

/** Staff find these by their location. People who have booked follow what they have booked. */
const queues = ['orders', 'formSubmissions', 'subscriptionPayments', 'subscriptions'] as const;

/** What waits at a deleted location goes to the first one, which stands in for it. Also what earlier versions have left there. */
export async function addLocations({ clock, documents, jobs }: Business) {
  const begin = () => jobs.schedule({ kind, key: '', at: clock.now() });

  documents.guard(`${locationsPath}/{id}`, ({ after }) => void (after || begin()));

  jobs.handle(kind, async () => {
    const ids = documents.query({ collection: locationsPath, where: [], order: [] }).map(({ id }) => id);
    const [location] = ids;
    if (!location) return;
    for (const queue of queues) {
      const left = await documents.seek({
        collection: queue,
        where: [{ field: 'location', op: 'not-in', value: [null, ...ids] }],
        order: [],
      });
      for (const path of left) {
        const record = documents.read(path) as Owned | null;
        if (record) await documents.write(changeCopies(documents, queue, record, { location }));
      }
    }
  });

  await begin();
}
