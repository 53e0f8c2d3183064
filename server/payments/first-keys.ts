/*
 * Reacts to the moment the stored publishable key turns from none or a local one into a real one.
 * A guard on that document adds further writes to the same change: what `withoutHooks` yields, and
 * the end of each active subscription whose id is rehearsed. Products and plans need answers from
 * the provider, so the guard leaves them to a job. The job walks through what can be subscribed to
 * and swaps rehearsed ids for those the provider hands out.
 */
import { isLocalCardKey } from '#domain/cards';
import type { Owned } from '#domain/copies';
import type { Data } from '#domain/documents';
import { stripePublishablePath } from '#domain/integrations';
import { locationsPath } from '#domain/locations';
import { toCents } from '#domain/money';
import { subscribablesPath } from '#domain/subscriptions';
import { isRehearsed } from '#domain/payments';
import type { Business } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import type { Cards } from './cards.ts';
import type { LocalCards } from './local.ts';
import type { Plan } from './provider.ts';
import { withoutHooks } from './rehearsed-hooks.ts';

/**
 * With the first real keys the rehearsal is over, of which the real provider knows nothing: its subscriptions end, staff enable
 * the real webhooks, and whatever people can subscribe to gets a real product and real plans.
 */
export function followFirstKeys({ clock, documents, jobs }: Business, { provider }: Cards, local: LocalCards) {
  // No record, no key and a local key all count as not real, so replacing one real key with
  // another starts nothing.
  const isReal = (record: Data | null) => !!record?.['publishableKey'] && !isLocalCardKey(record['publishableKey']);

  documents.guard(stripePublishablePath, ({ before, after, write }) => {
    if (!isReal(after) || isReal(before)) return;
    write(...withoutHooks(documents));
    const active = documents.query({ collection: 'subscriptions', where: [{ field: 'status', op: '==', value: 'active' }], order: [] });
    const ended = { status: 'cancelled', cancelledDate: clock.now(), reasonWhyCancelled: 'This was a rehearsal' };
    for (const record of active as Owned[]) {
      if (isRehearsed(record['subscriptionId'])) write(...changeCopies(documents, 'subscriptions', record, ended));
    }
    local.endSubscriptions();
    void jobs.schedule({ kind: 'real plans', key: '', at: clock.now() });
  });

  /** Goes on with what is left: the provider may not answer, or one record be nothing that it takes. */
  jobs.handle('real plans', async () => {
    const failures: unknown[] = [];
    for (const record of documents.query({ collection: subscribablesPath, where: [], order: [] })) {
      // A record carries a plan id of its own beside those in its `plans`, and one rehearsed id
      // among them is enough. Finished records no longer match, so running the job again repeats
      // nothing for them.
      const rehearsed = [record, ...(record['plans'] ?? [])].some((one: Data) => isRehearsed(one['stripePlanId']));
      if (rehearsed || isRehearsed(record['stripeProductId'])) await makeReal(record).catch((error: unknown) => failures.push(error));
    }
    // Thrown after the loop, so that one failure doesn't keep the other records from their turn.
    if (failures.length) throw failures[0];
  });

  async function makeReal(record: Data) {
    const path = `${subscribablesPath}/${record['id']}`;
    const currency: string = documents.read(`${locationsPath}/${record['availableAt']}`)?.['currency'] ?? 'aud';
    // A product that is real already is kept, and new plans are hung on it.
    const { id: product } = isRehearsed(record['stripeProductId'])
      ? await provider().createProduct(record['title'])
      : { id: record['stripeProductId'] as string };
    const real = new Map<string, string>();
    // The record itself counts as the first plan, with its title as name and its amount as price.
    const prices = [{ ...record, name: record['title'], price: record['amount'] } as Data, ...(record['plans'] ?? [])];
    for (const { stripePlanId, name, interval, price } of prices) {
      // The same rehearsed id may stand on the record and again in `plans`. It gets one real plan,
      // and both places find it in the map.
      if (!isRehearsed(stripePlanId) || real.has(stripePlanId)) continue;
      const plan = { product, currency, interval, amount: toCents(price), nickname: `${name} ${interval} ${price}` } as Plan;
      real.set(stripePlanId, (await provider().createPlan(plan)).id);
    }
    // Staff may have changed the record meanwhile
    const now = documents.read(path);
    if (!now) return;
    // Ids that aren't in the map stay as they are, such as one that was stored while the provider
    // was answering.
    const withId = (one: Data) => ({ ...one, stripePlanId: real.get(one['stripePlanId']) ?? one['stripePlanId'] });
    const data = { stripeProductId: product, stripePlanId: withId(now)['stripePlanId'], plans: now['plans']?.map(withId) ?? null };
    await documents.write([{ type: 'merge', path, data }]);
  }
}
