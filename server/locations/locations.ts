import type { Owned } from '#domain/copies';
import { defaultOf, locationsPath } from '#domain/locations';
import { subscribablesPath } from '#domain/subscriptions';
import type { Business } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { allLocations } from './location-of.ts';

const kind = 'what waits at a deleted location';
const sold = 'memberships of a deleted location';

/** Staff find these by their location. People who have booked follow what they have booked. */
const queues = ['orders', 'formSubmissions', 'subscriptionPayments', 'subscriptions'] as const;

/** There is exactly one default location. What waits at a deleted one goes there, also what earlier versions have left. */
export async function addLocations({ clock, documents, jobs }: Business) {
  const begin = () => jobs.schedule({ kind, key: '', at: clock.now() });

  documents.guard(`${locationsPath}/{id}`, ({ params, before, after }) => {
    if (after) return;
    void begin();
    const data = { id: params['id'], currency: before!['currency'] ?? null };
    void jobs.schedule({ kind: sold, key: params['id']!, at: clock.now(), data });
  });

  documents.guardLast(`${locationsPath}/{id}`, ({ params, before, after, correct, write }) => {
    if (!after) return;
    const others = allLocations(documents).filter((one) => one.default && one.id !== params['id']);
    if (!after['default'] && !others.length && (!before || before['default'])) correct({ default: true });
    if (after['default'] && !before?.['default'])
      write(...others.map(({ id }) => ({ type: 'merge' as const, path: `${locationsPath}/${id}`, data: { default: false } })));
  });

  /** Where most people belong, among those that are marked if there are any. */
  async function settleDefault() {
    const all = allLocations(documents);
    const marked = all.filter((one) => one.default);
    if (marked.length === 1 || !all.length) return;
    const sizes = new Map<string, number>();
    for (const { id } of marked.length ? marked : all) {
      const people = await documents.seek({ collection: 'users', where: [{ field: 'activeLocation', op: '==', value: id }], order: [] });
      sizes.set(id, people.length);
    }
    const most = Math.max(...sizes.values());
    const chosen = [...sizes.keys()].find((id) => sizes.get(id) === most);
    const changed = allLocations(documents).filter((one) => !!one.default !== (one.id === chosen));
    await documents.write(changed.map(({ id }) => ({ type: 'merge', path: `${locationsPath}/${id}`, data: { default: id === chosen } })));
  }

  jobs.handle(kind, async () => {
    await settleDefault();
    const all = allLocations(documents);
    const location = defaultOf(all)?.id;
    if (!location) return;
    const ids = all.map(({ id }) => id);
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

  /** Their prices are in its currency. Where no other location has that, staff choose what becomes of them. */
  jobs.handle(sold, async ({ id, currency }) => {
    await settleDefault();
    const all = allLocations(documents);
    const same = all.filter((one) => one.currency === currency);
    const next = defaultOf(same);
    if (!next || all.some((one) => one.id === id)) return;
    const left = documents.query({ collection: subscribablesPath, where: [{ field: 'availableAt', op: '==', value: id }], order: [] });
    await documents.write(
      left.map((one) => ({ type: 'merge', path: `${subscribablesPath}/${one['id']}`, data: { availableAt: next.id } })),
    );
  });

  await begin();
}
