/*
 * Sets up a studio for one test: a temporary data folder, one clock, a card service and three
 * plans created over HTTP, then the functions that act on them. The plans exist before anything is
 * sold, because the records written by sell carry their ids. Each open builds a business on the
 * same folder and clock, so a later one continues from the data of an earlier one. A person
 * returned by join can be passed to joinGym as is.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TestContext } from 'node:test';
import { copiesOf } from '#domain/copies';
import type { Data } from '#domain/documents';
import { stripePublishablePath, stripeSecretPath } from '#domain/integrations';
import { newPlan, newSubscribable, newSubscription, subscribablesPath } from '#domain/subscriptions';
import type { Settings } from '../server/settings.ts';
import { put, TestClock, testBusiness } from './business.ts';
import { cardService } from './card-service.ts';
import { allDone } from './wait-for-jobs.ts';

export type Open = Awaited<ReturnType<typeof testBusiness>>;

/** A business that sells "Gold" and "Gym", with an account at the card service. It can be closed and opened again. */
export async function cardStudio(context: TestContext) {
  context.mock.method(console, 'error', () => undefined);
  const dataDir = await mkdtemp(join(tmpdir(), 'memberships-'));
  // Registered right after the folder is made, so it is removed even when a later step of the
  // setup throws.
  context.after(() => rm(dataDir, { recursive: true }));
  const clock = new TestClock();
  const service = cardService({ now: clock.now });
  // The body goes out form-encoded, which is why amounts are strings and nested fields are spelled
  // like items[0][price]. The status is not looked at: an error answer is returned as data too.
  const ask = async (path: string, body: Record<string, string>): Promise<Data> => {
    const request = { method: 'POST', headers: { authorization: 'Bearer sk_test_good' }, body: new URLSearchParams(body) };
    return (await fetch(`https://api.stripe.com/v1/${path}`, request)).json() as Promise<Data>;
  };
  const open = async (settings: Partial<Settings> = {}) => {
    const business = await testBusiness({ dataDir, ...settings }, clock);
    await allDone(business);
    return business;
  };
  const plans: Record<string, string> = {};
  for (const name of ['Gold', 'Silver', 'Gym'])
    plans[name] = (await ask('plans', { amount: '1950', currency: 'aud', interval: 'month', product: 'x' }))['id'];
  // The first name supplies the main plan, so at least one is needed: sold('Gold', 'Gold',
  // 'Silver') has the id gold, the plan id of Gold, and both plans in its list.
  const sold = (title: string, ...names: string[]) => ({
    ...newSubscribable(),
    id: title.toLowerCase(),
    title,
    stripePlanId: plans[names[0]!]!,
    plans: names.map((name) => ({ ...newPlan(), name, stripePlanId: plans[name]! })),
  });
  const [gold, gym] = [sold('Gold', 'Gold', 'Silver'), sold('Gym', 'Gym')];

  /** They pay for one of both from now on. */
  async function subscribe({ documents }: Open, { uid, firstName, customer, card }: Record<string, string>, to: typeof gold, id: string) {
    const planId = to.stripePlanId;
    // Comes before the record, which has to carry the id that the card service gives out.
    const made = await ask('subscriptions', { customer: customer!, default_payment_method: card!, 'items[0][price]': planId });
    const own = { id, subscriptionId: made['id'] as string, customerId: customer!, planId };
    const record = newSubscription({ uid: uid!, firstName }, to, { ...own, location: null, shippingAddress: null });
    // The same record is kept at two paths, and one write stores both so that they cannot differ.
    const { business, member } = copiesOf('subscriptions', record);
    await documents.write([put(business, record), put(member!, record)]);
    return record;
  }

  return {
    clock,
    service,
    plans,
    ask,
    open,
    /** As staff enter them. */
    keys: ({ documents }: Open, secretKey = 'sk_test_good') =>
      documents.write([put(stripePublishablePath, { publishableKey: 'pk_test_good' }), put(stripeSecretPath, { secretKey })]),
    sell: ({ documents }: Open) => documents.write([gold, gym].map((one) => put(`${subscribablesPath}/${one.id}`, one))),
    /** Somebody who pays for "Gold". */
    async join(business: Open, firstName: string) {
      const login = { email: `${firstName}@example.com`, password: 'secret' };
      const uid = await business.accounts.create({ ...login, record: { firstName } });
      const customer: string = (await ask('customers', {}))['id'];
      const card = service.addCard(customer);
      // A merge, so that the first name stored with the account stays.
      await business.documents.write([{ type: 'merge', path: `users/${uid}`, data: { stripeCustomerId: customer } }]);
      const { id, subscriptionId } = await subscribe(business, { uid, firstName, customer, card }, gold, `of-${firstName}`);
      return { ...login, uid, firstName, customer, id, subscription: subscriptionId, card };
    },
    // Uses the customer and card from join again. The prefix of the id keeps this record apart
    // from the one for Gold.
    joinGym: (business: Open, person: { uid: string; firstName: string; customer: string; card: string }) =>
      subscribe(business, person, gym, `gym-of-${person.firstName}`),
  };
}
