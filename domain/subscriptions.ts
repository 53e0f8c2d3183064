/** Subscriptions: what can be subscribed to, its plans, and members' subscriptions. */

import type { CodeBlock } from './code-blocks.ts';
import { features } from './collections.ts';
import { type Data, newId } from './documents.ts';
import type { WithElementId } from './element-ids.ts';
import type { ShippingAddressRecord } from './shipping.ts';
import type { StatusStep } from './status-steps.ts';
import { openToAll } from './visibility.ts';
import type { TypedNames } from './user-records.ts';

export const subscribablesPath = features.subscribables.items.path;
export const subscribableGroupsPath = features.subscribables.collections.path;
/** The document above the subscribables holds the settings of the whole feature. */
export const subscriptionSettingsPath = 'subscribables/subscribables';

export type BillingInterval = 'day' | 'week' | 'month' | 'year';

/** One of several prices, each with a plan of its own at the card provider. What exists there keeps its price and interval. */
export const newPlan = () => ({
  name: null as string | null,
  description: null as string | null,
  interval: null as BillingInterval | null,
  price: 0 as number | null,
  trial: null,
  addToGroup: [] as string[],
  rewardProgram: null,
  rewardProgramNumber: null,
  archived: false,
  /** Who is on another plan may change to this one. */
  allowUserChange: true,
  taxIncluded: true,
  requiredGroups: [] as string[],
  restrictedGroups: [] as string[],
  prorationBehaviour: 'none' as 'none' | 'create_prorations' | 'always_invoice',
  stripePlanId: null as string | null,
});

export type SubscribablePlan = ReturnType<typeof newPlan>;

/** `subscribables/subscribables/subscribables/{id}`: what members pay for again and again. */
export const newSubscribable = () => ({
  id: '',
  index: 0,
  title: null as string | null,
  description: null as string | null,
  /** The only price, while there are no `plans`. */
  amount: 0 as number | null,
  interval: 'month' as BillingInterval,
  image: null as string | null,
  icon: null as string | null,
  stripeProductId: '',
  stripePlanId: '',
  archived: false,
  type: 'physical',
  /** Who subscribes joins this segment, too. */
  addToGroup: null as string | null,
  gst: 'inclusive' as 'inclusive' | 'notApplicable',
  showUnsubscribe: false,
  subscriptionRequresDelivery: false,
  markdownPitch: null,
  rewardPrograms: [] as string[],
  rewardStamps: 0 as number | null,
  subscriptionPaymentTitle: null as string | null,
  subscriptionPaymentMessage: null as string | null,
  detailMarkdown: [] as CodeBlock[],
  groupId: null as string | null,
  /** One location. Its currency counts for every price. */
  availableAt: null as string | null,
  requiredGroups: [] as string[],
  restrictedGroups: [] as string[],
  platforms: [] as string[],
  authStates: [] as string[],
  restrictedMessage: null as string | null,
  restrictedRoute: null as string | null,
  plans: null as SubscribablePlan[] | null,
  linkOnSubscribe: null as string | null,
  cta: null as string | null,
});

export type SubscribableRecord = ReturnType<typeof newSubscribable>;

/** `subscribableGroups/{id}` */
export const newSubscribableCollection = () => ({
  id: newId(),
  index: 100,
  name: null as string | null,
  description: null as string | null,
  icon: null as string | null,
  photo: '' as string | null,
  ...openToAll(),
});

export type SubscribableGroupRecord = ReturnType<typeof newSubscribableCollection>;

type Priced = Pick<SubscribableRecord, 'stripePlanId'> & { plans?: readonly Pick<SubscribablePlan, 'stripePlanId'>[] | null };

/** Whether it has this plan, also an archived one that people still pay for. */
export const sells = ({ stripePlanId, plans }: Partial<Priced>, planId: unknown): boolean =>
  !!planId && [stripePlanId, ...(plans ?? []).map((plan) => plan.stripePlanId)].includes(planId as string);

const idOf = (named: unknown) => (typeof named === 'string' ? named : (named as Data | null | undefined)?.['id']);

/** The plans that an invoice of the card provider is about. */
export const plansIn = ({ lines }: Data): unknown[] =>
  ((lines?.data ?? []) as Data[]).map(({ pricing, price, plan }) => idOf(pricing?.price_details?.price ?? price ?? plan));

/** What a plan costs, and how often. */
export interface PlanPrice {
  /** Of the plan, where there are several. */
  name: string | null;
  amount: number | null;
  interval: BillingInterval | null;
}

/** Null where this subscribable doesn't have the plan. */
export function priceIn({ plans, stripePlanId, amount, interval }: Partial<SubscribableRecord>, planId: unknown): PlanPrice | null {
  const plan = planId ? plans?.find((one) => one.stripePlanId === planId) : null;
  if (plan) return { name: plan.name, amount: plan.price, interval: plan.interval };
  return planId && stripePlanId === planId ? { name: null, amount: amount ?? null, interval: interval ?? null } : null;
}

/** The plan that was paid for, or should have been. */
export function planPaid({ invoice, subscription, subscribable }: SubscriptionPaymentRecord): PlanPrice | null {
  const told = plansIn(invoice.data.object).filter(Boolean);
  // a change of plan is charged with both
  const planId = told.includes(subscription.planId) ? subscription.planId : (told[0] ?? subscription.planId);
  const known = [subscribable, subscription.subscribable].flatMap((one) => (one && priceIn(one, planId)) || []);
  return known[0] ?? subscription.price ?? null;
}

/** The only price of a subscribable as the first of several. Who pays it already is on this plan. It is the same whoever makes it. */
export const planOf = (subscribable: SubscribableRecord): SubscribablePlan & WithElementId => ({
  ...newPlan(),
  name: subscribable.title,
  description: subscribable.description,
  interval: subscribable.interval,
  price: subscribable.amount,
  taxIncluded: subscribable.gst === 'inclusive',
  requiredGroups: subscribable.requiredGroups,
  restrictedGroups: subscribable.restrictedGroups,
  stripePlanId: subscribable.stripePlanId,
  listMark: subscribable.stripePlanId,
});

/** The plans after one subscribable replaces another: subscribers of the old one keep their plans, which are closed to others. */
export function plansInPlaceOf(subscribable: SubscribableRecord, other: SubscribableRecord): SubscribablePlan[] | null {
  const plansIn = (one: SubscribableRecord) => one.plans ?? (one.stripePlanId ? [planOf(one)] : []);
  const old = plansIn(other).filter(({ stripePlanId }) => !sells(subscribable, stripePlanId));
  return old.length ? [...plansIn(subscribable), ...old.map((plan) => ({ ...plan, archived: true }))] : subscribable.plans;
}

export const newSubscriptionSettings = () => ({
  subscriptionPaymentStatus: [] as StatusStep[],
  /** Staff have paused everybody at the card provider. */
  allPaused: false,
});

export type SubscriptionSettings = ReturnType<typeof newSubscriptionSettings>;

/** `subscriptions/{id}`, and the member's own copy at `users/{uid}/subscriptions/{id}`. */
export interface SubscriptionRecord {
  id: string;
  uid: string;
  email: string;
  firstName: string;
  lastName: string;
  typedNames?: TypedNames | null;
  photo: string;
  /** At the card provider, as are the customer and the plan. */
  subscriptionId: string;
  /** In old records it may be missing: then it is the person's `stripeCustomerId`. */
  customerId: string | null;
  planId: string;
  status: 'active' | 'cancelled';
  /** As it was when this was made. */
  subscribable: SubscribableRecord;
  subscribableId: string;
  subscribableTitle: string;
  created: Date;
  location: string | null;
  shippingAddress: ShippingAddressRecord | null;
  /** Staff have paused it at the card provider. */
  manualPause: boolean;
  cancelledDate?: Date;
  /** It ended with the test mode, so nobody is told. */
  onlyTried?: boolean;
  reasonWhyCancelled?: string;
  /** The till asks for this, as long as staff haven't said that somebody shall have the same twice. */
  onlyIfNew?: boolean;
  /** What it was for, until staff merged that. */
  mergedFrom?: string | null;
  unpaid?: Arrears | null;
  /** What its card is charged. The backend keeps it: by now it may be sold elsewhere, in another currency, or not at all. */
  price?: SubscriptionPrice | null;
}

export interface SubscriptionPrice extends PlanPrice {
  currency: string | null;
}

/** What a card couldn't pay, while the subscription goes on. The backend keeps it up to date. */
export interface Arrears {
  since: Date;
  amount: number;
  currency: string;
  /** When the card is tried again. */
  next: Date | null;
  /** After the last try: when the subscription ends unless somebody pays. */
  ends: Date | null;
}

/** What comes next if nobody pays. */
export const whatFollows = ({ next, ends }: Arrears, dayText: (day: Date | null) => string): string =>
  next ? `Your card is tried again on ${dayText(next)}.` : `It ends on ${dayText(ends)} if it isn’t paid by then.`;

/** What somebody pays, and how often: `money(price.amount, price)`. */
export function priceOf({ price, subscribable, planId }: Pick<SubscriptionRecord, 'price' | 'subscribable' | 'planId'>) {
  const { amount, interval, availableAt } = subscribable;
  const its = price ?? { ...(priceIn(subscribable, planId) ?? { name: null, amount, interval }), currency: null };
  return { ...its, availableAt };
}

/** None where the plan isn't sold any more as it is paid: the card provider changes no currency. */
export function plansToChangeTo(
  subscribable: Pick<SubscribableRecord, 'plans'> | null | undefined,
  subscription: SubscriptionRecord | null | undefined,
): readonly SubscribablePlan[] {
  const plans = subscribable?.plans ?? [];
  return plans.some(({ stripePlanId }) => stripePlanId === subscription?.planId) ? plans : [];
}

/** With these words begins why one has ended that its owner had besides another one. */
export const endedByMerge = 'It was merged with';

/** Whether one has ended because staff merged what it was for with something else that its owner has, too. */
export const endsMerged = (before: Data | null, after: Data | null): boolean =>
  before?.['status'] === 'active' && after?.['status'] === 'cancelled' && before['subscribableId'] !== after['subscribableId'];

/** Until when these charges of the card provider have paid for one; null where none says so. */
export function paidUntil(payments: readonly Data[]): Date | null {
  const ends = payments
    .filter(({ status }) => status !== 'failed')
    .flatMap(({ invoice }) => ((invoice?.data?.object?.lines?.data ?? []) as Data[]).map(({ period }) => Number(period?.end) || 0));
  const last = Math.max(0, ...ends);
  return last ? new Date(last * 1000) : null;
}

interface Subscriber {
  uid: string;
  email?: string | null;
  firstName?: string | null;
  lastName?: string | null;
  typedNames?: TypedNames | null;
  photo?: string | null;
}

/** One that is paid for from now on. */
export const newSubscription = (
  { uid, email, firstName, lastName, typedNames, photo }: Subscriber,
  subscribable: SubscribableRecord,
  own: Pick<SubscriptionRecord, 'id' | 'subscriptionId' | 'customerId' | 'planId' | 'location' | 'shippingAddress'>,
): SubscriptionRecord => ({
  uid,
  email: email ?? '',
  firstName: firstName ?? '',
  lastName: lastName ?? '',
  typedNames: typedNames ?? null,
  photo: photo ?? '',
  subscribable,
  subscribableId: subscribable.id,
  subscribableTitle: subscribable.title ?? '',
  status: 'active',
  created: new Date(),
  manualPause: false,
  ...own,
});

/** `subscriptionPayments/{id}`: what the card provider has charged by itself, or tried to. */
export interface SubscriptionPaymentRecord {
  id: string;
  uid: string;
  location: string | null;
  /** A step of `subscriptionPaymentStatus`, or "failed". */
  status: string | null;
  date: Date;
  /** Percent, as it was then. Missing in older ones: see `taxRateOf`. */
  taxRate?: number | null;
  taxIncluded?: number;
  /** What staff have given back at the card provider. */
  refundedAmount?: number;
  subscription: Partial<SubscriptionRecord>;
  subscribable: Partial<SubscribableRecord> | null;
  archived?: boolean;
  /** What the provider told, with its invoice in `data.object`. Amounts are in cents. */
  invoice: { data: { object: { amount_paid: number; amount_due: number; currency?: string } & Data } } & Data;
}
