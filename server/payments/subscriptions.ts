/*
 * Builds the endpoints through which members and staff start, look at, pay for, change and end
 * recurring payments. A request is first checked against the database (offer, ownership,
 * duplicates), then carried out at the card provider, and then written to the records, so that a
 * failure at the provider leaves the records as they were. Existing subscriptions are reached
 * through `provider(id)`, new ones through `provider()`. Deleting an account ends its active
 * subscriptions by the same path as unsubscribing.
 */
import { features } from '#domain/collections';
import type { Owned } from '#domain/copies';
import { type Data, newId } from '#domain/documents';
import type { ChosenCard, StripeSubscription } from '#domain/payments';
import { isStaff } from '#domain/roles';
import { sells, subscribablesPath } from '#domain/subscriptions';
import { isOpenToGroups } from '#domain/visibility';
import { type Business, type Call, CallError, type CloudFunction } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { asMet } from '../documents/closed-records.ts';
import { find } from '../documents/find.ts';
import { groupsOf } from '../documents/groups-of.ts';
import { successorOf } from '../merging/successor.ts';
import { singleFlight } from '../single-flight.ts';
import { isPaused, type watchArrears } from './arrears.ts';
import { cardSubscription, endLater, isMadeHere, isUnrecorded, noteEnd, recordsOf, watchSubscriptions } from './card-subscriptions.ts';
import { type Cards, checkAmount } from './cards.ts';
import {
  type CardMembership,
  type ChangeOfPlan,
  endIfKnown,
  hasEnded,
  ifKnown,
  intervals,
  isForOwner,
  isRefusal,
  prorations,
} from './provider.ts';

/** Subscriptions (recurring payments): products and plans at the card provider, and the records that follow them. */
export function planFunctions(
  business: Business,
  { provider, person, customerOf, ensureCustomer }: Cards,
  arrears: ReturnType<typeof watchArrears>,
): CloudFunction[] {
  const { accounts, documents } = business;
  const subscriptions = watchSubscriptions(business, { provider });
  // Shared by all requests. One made inside the endpoint would know nothing of a second request
  // for the same person and plan.
  const subscribing = singleFlight<StripeSubscription>();

  const all = (collection: string, field?: string, value?: unknown): Data[] =>
    documents.query({ collection, where: field ? [{ field, op: '==', value }] : [], order: [] });
  const isActive = ({ status }: Data) => status === 'active';

  const notOffered = () => new CallError(403, 'This plan is not offered to you.');

  // Takes the groups first, so that they are looked up once and then serve for subscribables and
  // for the single plans in them, which can be archived or restricted on their own.
  const isOpenTo = (groups: readonly string[]) => (record: Data) =>
    !record['archived'] && isOpenToGroups(record, groups, { allIsEveryone: true });

  /** Whether this plan is offered to this member now. */
  function checkOffer(planId: unknown, uid: string) {
    const groups = groupsOf(documents, uid);
    const isOpen = isOpenTo(groups);
    const offered = all(subscribablesPath).filter((one) => isOpen(asMet(documents, features.subscribables, one, groups)));
    // A subscribable without a `plans` list counts as one plan, named by its own `stripePlanId`.
    // An empty list stays empty and offers nothing.
    const plans = offered.flatMap(({ plans, stripePlanId }): Data[] => plans ?? [{ stripePlanId }]);
    if (!plans.some((plan) => plan['stripePlanId'] === planId && isOpen(plan))) throw notOffered();
  }

  /** The plan that a subscriber wants to change to: another one of the same subscribable. That may be closed to new subscribers. */
  function planToChangeTo(subscriptionId: string, planId: unknown, uid: string): Data {
    const held = recordsOf(documents, subscriptionId).map(({ subscribableId }) =>
      find(documents, subscribablesPath, successorOf(documents, subscribablesPath, subscribableId)),
    );
    // Only the plans are filtered here, not the subscribable that holds them. A subscribable that
    // isn't found adds no plans, which ends in the refusal below.
    const plans = held.flatMap((subscribable): Data[] => subscribable?.['plans'] ?? []).filter(isOpenTo(groupsOf(documents, uid)));
    // The plan must also allow the change itself. `changeIn` reads the proration from the plan
    // returned here.
    const plan = plans.find(({ stripePlanId, allowUserChange }) => stripePlanId === planId && allowUserChange);
    if (!plan) throw notOffered();
    return plan;
  }

  /** Refuses a second subscription to the same thing. */
  function checkNotSubscribed(uid: string, planId: unknown, subscribableId: unknown, refusal: string) {
    const sellers = all(subscribablesPath).filter((one) => sells(one, planId));
    const named = sellers.filter(({ id }) => id === subscribableId);
    // If the named subscribable doesn't sell this plan, all that sell it count, so a wrong or
    // absent id makes the check stricter instead of skipping it.
    const sold = named.length ? named : sellers;
    const own = all('subscriptions', 'uid', uid).filter(isActive);
    const held = own.map(({ subscribableId }) => successorOf(documents, subscribablesPath, subscribableId));
    // Compares subscribables, not plans: who pays monthly for something is also refused its yearly
    // plan.
    if (!sold.some(({ id }) => held.includes(id))) return;
    throw new CallError(409, refusal);
  }

  async function checkCustomer({ caller }: Call, customerId: unknown) {
    if (isStaff(caller!.roles) || (await customerOf(person(caller!.uid)))?.id === customerId) return;
    throw new CallError(403, 'This is the subscription of somebody else.');
  }

  // The gate for the endpoints that take a `subscriptionId`. The subscription is fetched before
  // the check because its customer is needed for it, and is handed out only after the check has
  // passed.
  async function subscriptionIn(call: Call) {
    const id = String(call.body['subscriptionId']);
    const subscription = await provider(id).subscription(id);
    // somebody may have had another customer when they subscribed
    const isOwn = recordsOf(documents, id).some(({ uid }) => uid === call.caller!.uid);
    if (!isOwn) await checkCustomer(call, subscription.customer);
    return subscription;
  }

  // While this holds, nobody is asked for the open payment, and a newly chosen card isn't charged
  // for what is unpaid.
  const isResting = (theirs: CardMembership) => isPaused(business, theirs, recordsOf(documents, theirs.id).find(isActive));

  /** The card provider allows one currency for each customer, and says so in words that no member understands. */
  async function checkCurrency(customer: string, planId: string) {
    const [own, plan] = await Promise.all([provider().subscribedCurrency(customer), provider().find('plans', planId)]);
    // Where either currency is unknown there is nothing to compare, and the provider decides.
    if (!own || !plan?.currency || own === plan.currency) return;
    // With a subscription in `eur` and a plan in `usd`, the message says that this is paid in USD
    // and the other one in EUR.
    const [paid, wanted] = [own, plan.currency].map((currency) => currency.toUpperCase());
    throw new CallError(
      409,
      `This is paid in ${wanted}, and you already have a subscription in ${paid}. Nobody can have both at once, so nothing was charged.`,
    );
  }

  /** What this person pays for already, though a restore has lost the record. */
  async function lostOne(uid: string, customer: string, planId: string): Promise<StripeSubscription | null> {
    // The present customer is tried first, and the set keeps it from being asked about twice.
    for (const own of new Set([customer, ...(await provider().customersOf(uid))])) {
      const open = await ifKnown(provider().openSubscriptions(own));
      const lost = open?.find((one) => one.plans.includes(planId) && isMadeHere(documents, one) && isUnrecorded(business, one));
      if (lost) return { id: lost.id, status: lost.status, customer: lost.customer };
    }
    return null;
  }

  /** One that waits for its first payment is taken up again, with whatever card. Who can't answer the card's bank begins anew. */
  async function subscribe(uid: string, planId: string, key: string, body: Data): Promise<StripeSubscription> {
    const { paymentMethodId, recordId, ownerAnswers } = body;
    // Read before `begun` is called below, so whatever it finds comes from an earlier attempt.
    const waiting = subscriptions.waiting(uid, planId);
    const customer = await ensureCustomer(uid);
    const lost = await lostOne(uid, customer, planId);
    if (lost) return lost;
    // Awaited before the provider is asked for a subscription, so none is requested under a key
    // that hasn't been passed on here.
    await subscriptions.begun(uid, customer, key);
    // Without a `recordId` the key is new, so nothing can have been made under it and the search
    // is spared.
    const before = waiting?.id ?? (recordId ? await provider().findSubscription(customer, key) : null);
    const begun = before && (await ifKnown(provider(before).subscription(before)));
    if (begun && !hasEnded(begun)) {
      // Any status but `incomplete` is past its first payment step and is returned as it is. An
      // incomplete one is returned only if its owner can answer the bank; otherwise it is
      // replaced.
      if (ownerAnswers || begun.status !== 'incomplete') return begun;
      // Ended first and refunded second. The other way round, a payment could still arrive after
      // the refund.
      await provider(begun.id).endSubscription(begun.id);
      // its owner may have paid a moment ago
      await provider(begun.id).refundSubscription(begun.id);
    }
    // Only a new subscription needs this; those taken up again have returned above.
    await checkCurrency(customer, planId);
    return provider().subscribe(customer, String(paymentMethodId), planId, key, ownerAnswers === true);
  }

  /** What a change of plan is to the card provider. Members can't choose how it is charged. */
  async function changeIn(call: Call): Promise<{ id: string; change: ChangeOfPlan }> {
    const { newPlanId, oldPlanId, prorationBehaviour, date } = call.body;
    const { id } = await subscriptionIn(call);
    // For members this is also the permission check: `planToChangeTo` throws if the plan isn't
    // open to them. Staff may name any plan and their own proration.
    const wanted = isStaff(call.caller!.roles) ? prorationBehaviour : planToChangeTo(id, newPlanId, call.caller!.uid)['prorationBehaviour'];
    // A value that isn't in the list becomes undefined and isn't passed on.
    const proration = prorations.find((one) => one === wanted);
    return { id, change: { from: String(oldPlanId), to: String(newPlanId), proration, date: recent(date) } };
  }

  /** When somebody read what a change costs. It costs the same for some minutes. */
  function recent(date: unknown): number | undefined {
    // In seconds, as the cost endpoint gave it out. Without a date the change goes ahead with none
    // fixed.
    if (typeof date !== 'number') return undefined;
    const age = business.clock.now().getTime() / 1000 - date;
    // A price read 600 seconds ago still holds, one read 900 seconds ago is refused. Up to a
    // minute in the future is allowed, for clocks that differ.
    if (Number.isInteger(date) && age > -60 && age < 15 * 60) return date;
    throw new CallError(409, 'This may cost something else by now. Please look again, and then change it.');
  }

  /** The customer's subscriptions. Old records don't name their customer. */
  function subscriptionsOf(customerId: unknown): Data[] {
    if (typeof customerId !== 'string' || !customerId) return [];
    const unnamed = all('users', 'stripeCustomerId', customerId).flatMap(({ id }) => all('subscriptions', 'uid', id));
    // Records found through the user count only if they name no customer. Otherwise one could be
    // listed twice, or belong to another customer.
    return [...all('subscriptions', 'customerId', customerId), ...unnamed.filter((record) => !record['customerId'])];
  }

  /** All records of what one of them is about. */
  const sameAs = (record: Data | null): Data[] => {
    // A record without a `subscriptionId` stands alone. Null gives an empty list, which the
    // unsubscribe endpoint answers with 404.
    if (!record) return [];
    return record['subscriptionId'] ? recordsOf(documents, record['subscriptionId']) : [record];
  };

  /** Also what another account may go on charging for, of which staff then read. `by` is who on the staff ends it. */
  async function end(left: Data[], reason: string, by?: string) {
    const unknown: Data[] = [];
    for (const record of left) {
      // If the provider fails here, the error leaves `end` before any record is noted as ended.
      // Records that share a subscription ask for its end once each, so `endIfKnown` has to bear
      // repeated calls for one id.
      const id = record['subscriptionId'];
      // those that staff gave for free don't exist at the provider
      if (id && !(await endIfKnown(provider(id), id))) unknown.push(record);
    }
    // Handed to `noteEnd` and not run here. Nobody waits for the single calls.
    const endOthers = () => {
      for (const record of unknown) void endLater(business, record['subscriptionId'], record);
    };
    await noteEnd(business, left, reason, endOthers, by);
  }

  // Before an account is deleted, its subscriptions have to end.
  accounts.beforeDelete((uid) => end(all('subscriptions', 'uid', uid).filter(isActive), 'The account was deleted'));

  return [
    { path: 'stripeExpressApp/product/add', who: 'staff', run: ({ body }) => provider().createProduct(String(body['name'])) },
    {
      path: 'stripeExpressApp/product/addplan',
      who: 'staff',
      run({ body }) {
        // Only an interval from the list gets through. The texts below become empty strings when
        // absent.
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
      async run({ caller, body }) {
        const { uid, planId, subscribableId, anyway } = body;
        const { id } = person(uid);
        const isSold = isStaff(caller!.roles);
        if (!isSold) checkOffer(planId, id);
        const refusal = id === caller!.uid ? 'You are already subscribed to this.' : 'This customer has this membership already.';
        // Staff can sell a second one by sending `anyway`; from a member it has no effect.
        if (!isSold || !anyway) checkNotSubscribed(id, planId, subscribableId, refusal);
        // Keyed by person and plan. The record is written inside, so the flight isn't over before
        // that. A retry for record `r1` and plan `p1` repeats the key `r1 p1`, by which
        // `subscribe` finds the earlier attempt.
        return subscribing(`${id} ${planId}`, async () => {
          // with the plan, or a record could name another one than it is paid for
          const key = body['recordId'] ? `${body['recordId']} ${planId}` : newId();
          const made = await subscribe(id, String(planId), key, body);
          // Has to come before `made`, so that a subscription whose money is going back isn't
          // recorded as a new one.
          if (cardSubscription(documents, made.id)?.givenBack)
            throw new CallError(409, 'Your last payment for this is on its way back to the card. Please try again in a minute.');
          await subscriptions.made(id, planId, made, isSold ? null : key);
          return made.status === 'incomplete' ? { ...made, openPayment: await provider(made.id).openPayment(made.id) } : made;
        });
      },
    },
    { path: 'stripeExpressApp/subscription/retrieve', who: 'member', run: subscriptionIn },
    {
      path: 'stripeExpressApp/subscription/open',
      who: 'member',
      async run(call) {
        const theirs = await subscriptionIn(call);
        const { id, customer, card } = theirs;
        // Awaited first, so that `isResting` below is asked after the present state was noted.
        await arrears.note(theirs);
        const [openPayment, cards] = await Promise.all([
          isResting(theirs) ? null : provider(id).openPayment(id),
          provider(id).savedCards(customer),
        ]);
        return { openPayment, card, cards };
      },
    },
    {
      path: 'stripeExpressApp/subscription/card',
      who: 'member',
      async run(call): Promise<ChosenCard> {
        const theirs = await subscriptionIn(call);
        const { id, customer } = theirs;
        // Looked up among the cards of the subscription's own customer, so the id in the request
        // can't bring in a card from elsewhere.
        const card = (await provider(id).savedCards(customer)).find((one) => one.id === call.body['paymentMethodId']);
        if (!card) throw new CallError(404, 'This card is no longer saved.');
        if (hasEnded(theirs)) throw new CallError(409, 'This subscription has ended.');
        // Comes before the payment, and stands even if the payment below is refused.
        await provider(id).payWith(id, card.id);
        if (!theirs.unpaid || isResting(theirs)) return { refusal: null };
        try {
          await provider(id).payUnpaid(id, card.id);
        } catch (error) {
          // A refusal by the bank is an answer for the member, not a failure. The open payment
          // goes along only if its owner can do something about it.
          if (!isRefusal(error)) throw error;
          return { refusal: error.message, openPayment: isForOwner(error) ? await provider(id).openPayment(id) : null };
        }
        // Fetched again, because `theirs` was read before the payment and still says that
        // something is unpaid.
        await arrears.note(await provider(id).subscription(id));
        return { refusal: null };
      },
    },
    {
      path: 'stripeExpressApp/subscribe/cost',
      who: 'member',
      async run(call) {
        const { id, change } = await changeIn(call);
        // Whole seconds, since `recent` refuses fractions. This date replaces one in the request
        // and is returned, for the app to send with the change.
        const date = Math.floor(business.clock.now().getTime() / 1000);
        return { ...(await provider(id).costOfChange(id, { ...change, date })), date };
      },
    },
    {
      path: 'stripeExpressApp/subscribe/edit',
      who: 'member',
      async run(call) {
        const { id, change } = await changeIn(call);
        await provider(id).changePlan(id, change);
        const records = recordsOf(documents, id) as Owned[];
        // Follows the provider's change, so a refused change leaves the old plan on record. All
        // records of the subscription and their copies go into one write.
        await documents.write(records.flatMap((record) => changeCopies(documents, 'subscriptions', record, { planId: change.to })));
      },
    },
    {
      method: 'PUT',
      path: 'stripeExpressApp/unsubscribe',
      who: 'member',
      async run({ caller, body: { planId, customerId, id } }) {
        const isOwn = ({ uid }: Data) => isStaff(caller!.roles) || uid === caller!.uid;
        // apps of before name the plan alone, which somebody may have twice
        const meant = id
          ? sameAs(find(documents, 'subscriptions', id))
          : subscriptionsOf(customerId).filter((one) => one['planId'] === planId);
        // Somebody else's subscription gives the same 404 as one that doesn't exist.
        const named = meant.filter(isOwn);
        if (!named.length) throw new CallError(404, 'There is no such subscription.');
        // One that has ended already passes the 404 above and drops out here, so asking twice
        // isn't answered as if it had never existed.
        const left = named.filter(isActive);
        // the app adds the member's reason later
        const isTheirs = left.every(({ uid }) => uid === caller!.uid);
        // The caller is named as staff only if at least one record belongs to somebody else. Staff
        // who end their own count as members.
        await end(left, 'did not provide', isTheirs ? undefined : caller!.uid);
      },
    },
  ];
}
