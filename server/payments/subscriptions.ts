import { features } from '#domain/collections';
import type { Data } from '#domain/documents';
import { worksHere } from '#domain/roles';
import { isOpenToGroups } from '#domain/visibility';
import { type Call, CallError, type CloudFunction, type Documents } from '../business.ts';
import { type Cards, checkAmount } from './cards.ts';
import { intervals, prorations } from './provider.ts';

/** Products, plans and subscriptions at the card provider. */
export function planFunctions(documents: Documents, { provider, person, customerOf, ensureCustomer }: Cards): CloudFunction[] {
  /** Whether members find this plan in the app: one of a list, or the only one of what has no list. */
  function isOffered(planId: unknown, uid: string, toChange: boolean): boolean {
    const groups = documents.query({ collection: `users/${uid}/groups`, where: [], order: [] }).map(({ id }) => id as string);
    const isOpen = (record: Data) => !record['archived'] && isOpenToGroups(record, groups, { allIsEveryone: true });
    const offered = documents.query({ collection: features.subscribables.items.path, where: [], order: [] }).filter(isOpen);
    const plans = offered.flatMap(({ plans, stripePlanId }): Data[] => plans ?? [{ stripePlanId, allowUserChange: false }]);
    return plans.some((plan) => plan['stripePlanId'] === planId && isOpen(plan) && (!toChange || plan['allowUserChange']));
  }

  function checkOffer({ caller, body }: Call, planId: unknown, toChange = false) {
    if (worksHere(caller!.roles) || isOffered(planId, String(body['uid'] ?? caller!.uid), toChange)) return;
    throw new CallError(403, 'This plan is not offered to you.');
  }

  async function checkCustomer({ caller }: Call, customerId: unknown) {
    if (worksHere(caller!.roles) || (await customerOf(person(caller!.uid)))?.id === customerId) return;
    throw new CallError(403, 'This is the subscription of somebody else.');
  }

  async function subscriptionIn(call: Call) {
    const subscription = await provider().subscription(String(call.body['subscriptionId']));
    await checkCustomer(call, subscription.customer);
    return subscription;
  }

  return [
    { path: 'stripeExpressApp/product/add', who: 'staff', run: ({ body }) => provider().createProduct(String(body['name'])) },
    {
      path: 'stripeExpressApp/product/addplan',
      who: 'staff',
      run({ body }) {
        const interval = intervals.find((one) => one === body['interval']);
        if (!interval) throw new CallError(400, 'How often is it paid?');
        const [product, currency, nickname] = ['productid', 'currency', 'nickname'].map((key) => String(body[key] ?? ''));
        const amount = checkAmount(body['amount'], 0);
        return provider().createPlan({ product: product!, currency: currency!, nickname: nickname!, interval, amount });
      },
    },
    {
      path: 'stripe/subscribe',
      who: 'member',
      async run(call) {
        const { uid, paymentMethodId, planId } = call.body;
        checkOffer(call, planId);
        return provider().subscribe(await ensureCustomer(uid), String(paymentMethodId), String(planId));
      },
    },
    { path: 'stripeExpressApp/subscription/retrieve', who: 'member', run: subscriptionIn },
    {
      path: 'stripeExpressApp/subscribe/edit',
      who: 'member',
      async run(call) {
        const { newPlanId, oldPlanId, prorationBehaviour } = call.body;
        checkOffer(call, newPlanId, true);
        const { id } = await subscriptionIn(call);
        const proration = prorations.find((one) => one === prorationBehaviour);
        await provider().changePlan(id, { from: String(oldPlanId), to: String(newPlanId), proration });
      },
    },
    {
      method: 'PUT',
      path: 'stripeExpressApp/unsubscribe',
      who: 'member',
      async run(call) {
        const { planId, customerId } = call.body;
        await checkCustomer(call, customerId);
        await provider().unsubscribe(String(customerId), String(planId));
      },
    },
  ];
}
