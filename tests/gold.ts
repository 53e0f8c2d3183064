/*
 * Puts a product with two monthly plans on sale, for tests that need something to subscribe to.
 * The product is added first, because the calls that add the plans carry its id. The record and
 * the segment that its `addToGroup` names then go into the store in one write.
 */
import type { Data } from '#domain/documents';
import { segmentsPath } from '#domain/segments';
import { type SubscribablePlan, type SubscribableRecord, newPlan, newSubscribable, subscribablesPath } from '#domain/subscriptions';
import { firstLocation } from '../server/seed/documents.ts';
import type { testBusiness } from './business.ts';

type TestBusiness = Pick<Awaited<ReturnType<typeof testBusiness>>, 'call' | 'documents' | 'owner'>;

/** Sells "Gold" with its plans "Gold" and "Silver". Who subscribes comes into the segment of those who pay, too. */
export async function sellGold({ call, documents, owner }: TestBusiness, more: Partial<SubscribableRecord> = {}) {
  const staff = async (path: string, body: Data) => (await call(`stripeExpressApp/${path}`, body, await owner())).body.id as string;
  const productid = await staff('product/add', { name: 'gold' });
  const planOf = async (name: string, price: number): Promise<SubscribablePlan & { stripePlanId: string }> => {
    // The amount goes out in cents, so 19.5 becomes 1950, while the returned plan keeps 19.5 as
    // its price.
    const terms = { currency: 'aud', interval: 'month', amount: price * 100, nickname: name };
    return { ...newPlan(), name, price, interval: 'month', stripePlanId: await staff('product/addplan', { productid, ...terms }) };
  };
  const [gold, silver] = [await planOf('Gold', 19.5), await planOf('Silver', 9)];
  // Later spreads win: what the caller passes as `more` replaces the defaults and the fixed fields
  // alike.
  const record: SubscribableRecord = {
    ...{ ...newSubscribable(), id: 'gold', title: 'Gold', amount: 19.5, stripePlanId: gold.stripePlanId, plans: [gold, silver] },
    ...{ addToGroup: 'payers', availableAt: firstLocation, showUnsubscribe: true },
    ...more,
  };
  await documents.write([
    { type: 'set', path: `${subscribablesPath}/gold`, data: record },
    { type: 'set', path: `${segmentsPath}/payers`, data: { id: 'payers', name: 'payers', index: 0 } },
  ]);
  return { record, planOf, gold: gold.stripePlanId, silver: silver.stripePlanId };
}
