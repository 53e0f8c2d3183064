/*
 * Puts a paid membership on sale and lets a person subscribe to it. The product and its plans are
 * created through calls in the owner's name, while the record and segment are written straight to
 * the documents. The plan ids handed back are what the paying helper takes, so the sale has to
 * exist before anybody pays.
 */
import type { Data } from '#domain/documents';
import { segmentsPath } from '#domain/segments';
import { type SubscribablePlan, type SubscribableRecord, newPlan, newSubscribable, subscribablesPath } from '#domain/subscriptions';
import { firstLocation } from '../server/seed/documents.ts';
import type { Person, testBusiness } from './business.ts';

type TestBusiness = Pick<Awaited<ReturnType<typeof testBusiness>>, 'call' | 'documents' | 'owner'>;

/** Sells "Gold" with its plans "Gold" and "Silver". Who subscribes comes into the segment of those who pay, too. */
export async function sellGold({ call, documents, owner }: TestBusiness, more: Partial<SubscribableRecord> = {}) {
  // Just the id of the answer is kept. The product has to be awaited first because both plans
  // refer to it.
  const staff = async (path: string, body: Data) => (await call(`stripeExpressApp/${path}`, body, await owner())).body.id as string;
  const productid = await staff('product/add', { name: 'gold' });
  const planOf = async (name: string, price: number): Promise<SubscribablePlan & { stripePlanId: string }> => {
    // The amount is in cents: 19.5 becomes 1950 and 9 becomes 900, while the plan keeps its price
    // in dollars.
    const terms = { currency: 'aud', interval: 'month', amount: price * 100, nickname: name };
    return { ...newPlan(), name, price, interval: 'month', stripePlanId: await staff('product/addplan', { productid, ...terms }) };
  };
  const [gold, silver] = [await planOf('Gold', 19.5), await planOf('Silver', 9)];
  const record: SubscribableRecord = {
    ...newSubscribable(),
    id: 'gold',
    title: 'Gold',
    amount: 19.5,
    stripePlanId: gold.stripePlanId,
    plans: [gold, silver],
    addToGroup: 'payers',
    availableAt: firstLocation,
    showUnsubscribe: true,
    ...more,
  };
  await documents.write([
    { type: 'set', path: `${subscribablesPath}/gold`, data: record },
    { type: 'set', path: `${segmentsPath}/payers`, data: { id: 'payers', name: 'payers', index: 0 } },
  ]);
  return { record, planOf, gold: gold.stripePlanId, silver: silver.stripePlanId };
}

const inThreeYears = () => new Date(new Date().getFullYear() + 3, 0);

/** Somebody pays for a plan from now on, with a new card that works until then. */
export async function payForPlan({ call }: TestBusiness, person: Person, planId: string, expiry = inThreeYears()): Promise<string> {
  const { uid } = person;
  const { body } = await call('stripe/intents/create', { uid, amount: 0 }, person);
  // getMonth counts from 0 and a card from 1, so the default expiry in January gives month 1.
  const card = { number: '4242424242424242', month: expiry.getMonth() + 1, year: expiry.getFullYear(), code: '123' };
  await call('localCards/confirm', { clientSecret: body.setupIntent.client_secret, card });
  // The card is listed once it is confirmed. The first entry is the one that pays.
  const [{ id: paymentMethodId }] = (await call('stripe/methods/list', { uid }, person)).body.data;
  return (await call('stripe/subscribe', { uid, paymentMethodId, planId }, person)).body.id;
}
