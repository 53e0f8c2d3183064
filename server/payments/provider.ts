import type {
  IntentCreateResponse,
  SoldThing,
  StripeCharge,
  StripeInvoice,
  StripeList,
  StripePaymentMethod,
  StripeSubscription,
} from '#domain/payments';

/** What the business needs of whoever takes its card payments. Amounts are in hundredths of the currency. */
export interface CardProvider {
  /** Makes a customer for this person and gives its id. */
  createCustomer(person: Person): Promise<string>;
  /** Null when the provider doesn't know this customer, or knows it as somebody else. */
  findCustomer(id: string, uid: string): Promise<CardCustomer | null>;
  /** Forgets who it was, their cards, and whatever they still pay for. What was charged stays. */
  deleteCustomer(id: string): Promise<void>;
  /** The customer's saved cards, the newest first. */
  savedCards(customerId: string): Promise<StripePaymentMethod[]>;

  createPayment(customerId: string, amount: number, currency: string): Promise<IntentCreateResponse>;
  /** Saves a card without taking money. */
  createSetup(customerId: string): Promise<IntentCreateResponse>;
  /** Takes money from a saved card while its holder isn't there to be asked. With the same `key` again, it takes nothing more. */
  chargeSaved(customerId: string, amount: number, currency: string, cardId: string, key?: string): Promise<{ id: string; status: string }>;
  /** When it was paid; null while it isn't. */
  paidAt(paymentId: string): Promise<Date | null>;
  /** Ends a payment that nobody has made yet. */
  closePayment(paymentId: string): Promise<void>;
  describePayment(paymentId: string, type: SoldThing): Promise<void>;
  /** All that is left, if there is no `amount`. With the same `key` again, it isn't given back twice. Tells which payment it was. */
  refund(refund: { payment?: string; charge?: string; amount?: number; key?: string }): Promise<string | null>;

  /** Ten at a time, the newest first. */
  charges(which: ChargeFilter): Promise<StripeList<StripeCharge>>;
  invoice(id: string): Promise<StripeInvoice & { customer: string | null }>;

  /** Whether the account has this product or plan. */
  has(kind: 'products' | 'plans', id: string): Promise<boolean>;
  createProduct(name: string): Promise<{ id: string }>;
  createPlan(plan: Plan): Promise<{ id: string }>;
  /** The first invoice is paid at once, or there is no subscription. Who has lost the answer finds it again by the `key`. */
  subscribe(customerId: string, cardId: string, planId: string, key: string): Promise<StripeSubscription>;
  /** The id of what was made with this `key`, unless it has ended. */
  findSubscription(customerId: string, key: string): Promise<string | null>;
  subscription(id: string): Promise<StripeSubscription>;
  /** One that is on the new plan already stays there. */
  changePlan(subscriptionId: string, change: { from: string; to: string; proration?: Proration }): Promise<void>;
  /** One that has ended stays so. */
  endSubscription(id: string): Promise<void>;
  /** Gives back all that was paid for it, once. */
  refundSubscription(id: string): Promise<void>;

  /** Has these events told to an address, in place of whatever was told there before. Gives what they will be signed with. */
  addWebhook(url: string, events: string[]): Promise<{ secret: string }>;
}

interface Person {
  uid: string;
  email?: string;
  name?: string;
}

export interface CardCustomer {
  id: string;
  defaultCard: string | null;
}

export interface ChargeFilter {
  customer?: string;
  /** In seconds. */
  gte?: number;
  lte?: number;
  startingAfter?: string;
}

export const intervals = ['day', 'week', 'month', 'year'] as const;
export const prorations = ['none', 'create_prorations', 'always_invoice'] as const;
type Proration = (typeof prorations)[number];

export interface Plan {
  product: string;
  currency: string;
  interval: (typeof intervals)[number];
  amount: number;
  nickname?: string;
}

/** The provider said no. `raw` is its own error, as callers read it. */
export class CardProviderError extends Error {
  readonly status: number;
  readonly raw: { message: string; code?: string; decline_code?: string };
  constructor(status: number, raw: CardProviderError['raw']) {
    super(raw.message);
    this.status = status;
    this.raw = raw;
  }
}

/** Staff may have been faster with giving it back, or the business has another account by now. */
export function unlessGone(error: unknown) {
  const isGone = error instanceof CardProviderError && ['charge_already_refunded', 'resource_missing'].includes(error.raw.code ?? '');
  if (!isGone) throw error;
}
