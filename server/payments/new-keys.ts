import type { Owned } from '#domain/copies';
import type { Data, Write } from '#domain/documents';
import { stripePublishablePath } from '#domain/integrations';
import { locationsPath } from '#domain/locations';
import { toCents } from '#domain/money';
import { remindersPath } from '#domain/reminders';
import { type SubscriptionRecord, subscribablesPath } from '#domain/subscriptions';
import { isTestPayment } from '#domain/payments';
import { waitingSteps } from '../automations/rules.ts';
import type { Business, Documents, Guarded } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { currencyOf } from '../locations/location-of.ts';
import { givenBySubscription } from '../segments/opened.ts';
import type { Cards } from './cards.ts';
import { areReal } from './each-day.ts';
import type { TestProvider } from './test-provider.ts';
import type { Plan } from './provider.ts';
import { withoutTestWebhooks } from './test-webhooks.ts';

/** Calls off what automations still had to say about a subscription, and about the groups that it opened. */
function withoutSteps(documents: Pick<Documents, 'read' | 'query'>, record: Owned): Write[] {
  const { id, uid } = record;
  if (!uid) return [];
  const groups = givenBySubscription(documents, { ...record, status: 'active' }).map((group) => `users/${uid}/groups/${group}`);
  const sources = [`subscriptions/${id}`, ...groups];
  return waitingSteps(documents, uid)
    .filter(({ automationSource }) => sources.includes(automationSource))
    .map((step) => ({ type: 'delete', path: `${remindersPath(uid)}/${step['id']}` }));
}

/**
 * Migration from test mode: when staff enter the first real keys, test subscriptions end, the real webhooks are switched on, and every
 * subscribable gets a product and plans at the real provider. The same happens when the keys of another account are entered. Plans in
 * another currency than their location's are made anew, too; who has subscribed by then goes on paying as before.
 */
export function followNewKeys({ clock, documents, jobs }: Business, { provider }: Cards, testMode: TestProvider) {
  documents.guard(stripePublishablePath, ({ before, after, write }) => {
    if (!areReal(after) || after!['publishableKey'] === before?.['publishableKey']) return;
    const hooks = withoutTestWebhooks(documents);
    void jobs.schedule({ kind: 'real plans', key: '', at: clock.now(), data: { hooks } });
    if (areReal(before)) return;
    write(...hooks);
    const ended = { status: 'cancelled', cancelledDate: clock.now(), reasonWhyCancelled: 'This was only a test', onlyTried: true };
    for (const record of documents.query({ collection: 'subscriptions', where: [], order: [] }) as SubscriptionRecord[]) {
      if (!isTestPayment(record.subscriptionId)) continue;
      write(...withoutSteps(documents, record));
      if (record.status === 'active') write(...changeCopies(documents, 'subscriptions', record, ended));
    }
    testMode.endSubscriptions();
  });

  const follow =
    (what: string) =>
    ({ before, after }: Guarded) => {
      if (!before || !after || before[what] === after[what] || !documents.read(stripePublishablePath)?.['publishableKey']) return;
      void jobs.schedule({ kind: 'real plans', key: 'currency', at: clock.now() });
    };
  documents.guard(`${locationsPath}/{id}`, follow('currency'));
  documents.guard(`${subscribablesPath}/{id}`, follow('availableAt'));

  /** Runs again until all are done: the provider may not answer, or may reject a single record. */
  jobs.handle('real plans', async ({ hooks = [] }) => {
    const failures: unknown[] = [];
    for (const record of documents.query({ collection: subscribablesPath, where: [], order: [] })) {
      await makeReal(record, hooks).catch((error: unknown) => failures.push(error));
    }
    if (failures.length) throw failures[0];
  });

  async function isGone(kind: 'products' | 'plans', id: string, currency?: string) {
    const its = provider(id) === provider() ? await provider().find(kind, id) : null;
    return !its || (!!currency && !!its.currency && its.currency !== currency);
  }

  async function makeReal(record: Data, hooks: Write[]) {
    if (!record['stripeProductId']) return;
    const path = `${subscribablesPath}/${record['id']}`;
    const currency = currencyOf(documents, { location: record['availableAt'] });
    let product: string = record['stripeProductId'];
    if (await isGone('products', product)) {
      // A new account has no webhooks yet.
      if (!isTestPayment(product)) await documents.write(hooks);
      product = (await provider().createProduct(record['title'])).id;
    }
    const real = new Map<string, string>();
    const prices = [{ ...record, name: record['title'], price: record['amount'] } as Data, ...(record['plans'] ?? [])];
    for (const { stripePlanId, name, interval, price } of prices) {
      if (!stripePlanId || real.has(stripePlanId) || !(await isGone('plans', stripePlanId, currency))) continue;
      const plan = { product, currency, interval, amount: toCents(price), nickname: `${name} ${interval} ${price}` } as Plan;
      real.set(stripePlanId, (await provider().createPlan(plan)).id);
    }
    if (!real.size && product === record['stripeProductId']) return;
    // Staff may have changed the record meanwhile.
    const now = documents.read(path);
    if (!now) return;
    const withId = (one: Data) => ({ ...one, stripePlanId: real.get(one['stripePlanId']) ?? one['stripePlanId'] });
    const data = { stripeProductId: product, stripePlanId: withId(now)['stripePlanId'], plans: now['plans']?.map(withId) ?? null };
    await documents.write([{ type: 'merge', path, data }]);
  }
}
