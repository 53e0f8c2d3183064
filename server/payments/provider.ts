import type {
  IntentCreateResponse,
  OpenPayment,
  PayingCard,
  SoldThing,
  StripeCharge,
  StripeInvoice,
  StripeList,
  StripePaymentMethod,
  StripeSubscription,
} from '#domain/payments';
import type { InvoiceEvent } from './invoice-events.ts';

/** The interface (port) to a card provider. Amounts are in cents. */
export interface CardProvider {
  /** Makes a customer for this person and returns its id. */
  createCustomer(person: Person): Promise<string>;
  /** Null when the provider doesn't know this customer, or knows it as somebody else. */
  findCustomer(id: string, uid: string): Promise<CardCustomer | null>;
  /** All that were made for this person, also where no record names them any more. One of the last minute may be missing. */
  customersOf(uid: string): Promise<string[]>;
  /** Deletes the customer with their cards and subscriptions. Charges stay. */
  deleteCustomer(id: string): Promise<void>;
  /** The customer's saved cards, the newest first. */
  savedCards(customerId: string): Promise<StripePaymentMethod[]>;
  removeCard(customerId: string, cardId: string): Promise<void>;

  createPayment(customerId: string, amount: number, currency: string): Promise<IntentCreateResponse>;
  /** Saves a card without taking money. */
  createSetup(customerId: string): Promise<IntentCreateResponse>;
  /** Charges a saved card without its owner being there. `key` makes it idempotent. */
  chargeSaved(customerId: string, amount: number, currency: string, cardId: string, key?: string): Promise<{ id: string; status: string }>;
  /** What was charged with this `key` since then. A provider forgets its keys after a day, and would charge again. */
  findCharge(key: string, since?: Date): Promise<{ id: string; status: string } | null>;
  /** When it was paid; null while it isn't. */
  paidAt(paymentId: string): Promise<Date | null>;
  /** Cancels a payment that hasn't been made. Does nothing if it was cancelled before. */
  closePayment(paymentId: string): Promise<void>;
  describePayment(paymentId: string, type: SoldThing): Promise<void>;
  /**
   * Refunds `amount`, or else everything that is left. `key` makes it idempotent, and `name` finds it again. Returns the id of the payment,
   * which old charges don't have.
   */
  refund(refund: Refunded & { amount?: number; key?: string; name?: string }): Promise<string | null>;
  /** The refund of this name, among all of this payment. */
  findRefund(refund: Refunded & { name: string }): Promise<{ payment: string | null } | null>;
  /** Those of the last month that had a name, and that a bank has sent back. */
  failedRefunds(): Promise<(Refunded & { id: string; amount: number })[]>;
  /** Each charge of which something was refunded since then. */
  refundedSince(since: Date): Promise<RefundedCharge[]>;
  /** What was charged for a payment, and what of it has gone back. */
  charged(paymentId: string): Promise<Pick<StripeCharge, 'amount' | 'amount_refunded'> | null>;
  /** The card to which its money goes back. */
  paidWith(paid: Refunded): Promise<PayingCard | null>;

  /** Ten at a time, the newest first. */
  charges(which: ChargeFilter): Promise<StripeList<StripeCharge>>;
  /** All of one customer, the newest first. */
  chargesOf(customerId: string): Promise<StripeCharge[]>;
  invoice(id: string): Promise<StripeInvoice & { customer: string | null; plans: unknown[] }>;

  /** Null when the account doesn't have this product or plan. */
  find(kind: 'products' | 'plans', id: string): Promise<{ currency?: string } | null>;
  createProduct(name: string): Promise<{ id: string }>;
  createPlan(plan: Plan): Promise<{ id: string }>;
  /**
   * Subscribes if the first payment succeeds. With the idempotency `key`, a lost subscription is found again. Where the card's owner can
   * answer their bank, a card whose bank asks first is no refusal: then the subscription is incomplete, and its `openPayment` has to be made.
   */
  subscribe(customerId: string, cardId: string, planId: string, key: string, ownerAnswers?: boolean): Promise<StripeSubscription>;
  /** What is still to be paid, also of a later period; null if there is nothing. */
  openPayment(subscriptionId: string): Promise<OpenPayment | null>;
  /** The currency in which this customer subscribes. Providers allow one for each. */
  subscribedCurrency(customerId: string): Promise<string | null>;
  /** The active subscription that was made with this `key`. */
  findSubscription(customerId: string, key: string): Promise<string | null>;
  subscription(id: string): Promise<CardMembership>;
  /** All that haven't ended, or those of one customer. */
  openSubscriptions(customerId?: string): Promise<CardMembership[]>;
  /** From now on this card pays for it. */
  payWith(subscriptionId: string, cardId: string): Promise<void>;
  /** Charges what couldn't be charged before. Does nothing if it is paid by now. */
  payUnpaid(subscriptionId: string, cardId: string): Promise<void>;
  /** What `changePlan` would charge at once. */
  costOfChange(subscriptionId: string, change: ChangeOfPlan): Promise<{ amount: number; currency: string }>;
  /** Does nothing if it is on the new plan already, or if the card is refused. */
  changePlan(subscriptionId: string, change: ChangeOfPlan): Promise<void>;
  /** Does nothing if it has ended already. */
  endSubscription(id: string): Promise<void>;
  /** Refunds everything that was paid for it. Can be called again. */
  refundSubscription(id: string): Promise<void>;

  /** What the provider has told in this time, or tried to tell, the oldest first. */
  invoiceEvents(types: string[], from: Date, until: Date): Promise<InvoiceEvent[]>;
  /** Those that are called. */
  webhooks(): Promise<Webhook[]>;
  /** Registers a webhook for these events, replacing the earlier one at this address. Returns the secret that signs them. */
  addWebhook(url: string, events: string[], by?: Webhook['by']): Promise<{ id: string; secret: string }>;
}

/** One of them. */
interface Refunded {
  payment?: string;
  charge?: string;
}

/** Paid for an invoice, or in the app. */
export interface RefundedCharge extends Pick<StripeCharge, 'amount' | 'amount_refunded'> {
  invoice: string | null;
  payment: string | null;
  /** The last time that something of it was. */
  refundedAt: Date;
}

interface Person {
  uid: string;
  email?: string;
  name?: string;
}

/** As far as the provider knows who it is. */
interface Payer {
  uid: string | null;
  email: string | null;
  name: string | null;
}

export interface CardCustomer {
  id: string;
  defaultCard: string | null;
}

/** A subscription as the provider knows it. */
export interface CardMembership extends StripeSubscription {
  /** In seconds. */
  created: number;
  plans: string[];
  /** With which the app has made it; null for what was made elsewhere. */
  key: string | null;
  payer: Payer;
  /** The card that pays. */
  card: string | null;
  /** It collects nothing meanwhile. */
  isPaused: boolean;
  /** It is to end with the period that is paid. */
  isLast: boolean;
  /** The provider has ended it, as nobody paid. */
  endedUnpaid: boolean;
  unpaid: UnpaidInvoice | null;
}

/** What was refused, and is still open. */
export interface UnpaidInvoice {
  amount: number;
  currency: string;
  /** When the card is tried again; null after the last time. */
  next: Date | null;
}

/** Whether the provider itself calls it ended, for good. */
export const hasEnded = ({ status }: Pick<StripeSubscription, 'status'>): boolean => ['canceled', 'incomplete_expired'].includes(status);

export interface Webhook {
  id: string;
  url: string;
  /** Who has enabled it. */
  by: 'staff' | 'backend';
}

export interface ChargeFilter {
  /** In seconds. */
  gte?: number;
  lte?: number;
  startingAfter?: string;
}

export const intervals = ['day', 'week', 'month', 'year'] as const;
export const prorations = ['none', 'create_prorations', 'always_invoice'] as const;
export type Proration = (typeof prorations)[number];

export interface ChangeOfPlan {
  from: string;
  to: string;
  proration?: Proration;
  /** As of when it is prorated, in seconds; without it, now. */
  date?: number;
}

export interface Plan {
  product: string;
  currency: string;
  interval: (typeof intervals)[number];
  amount: number;
  nickname?: string;
}

/** The provider refused. `raw` is its own error, as the app expects it. */
export class CardProviderError extends Error {
  readonly status: number;
  /** `isOpen` when the provider gave no answer of its own: it may have done what it was asked all the same. */
  readonly raw: { message: string; code?: string; decline_code?: string; isOpen?: true };
  constructor(status: number, raw: CardProviderError['raw']) {
    super(raw.message);
    this.status = status;
    this.raw = raw;
  }
}

/** Only these status codes prove that no money moved. */
export const isRefusal = (error: unknown): error is CardProviderError =>
  error instanceof CardProviderError && [400, 402, 404].includes(error.status);

/** Whether a card was refused only because its bank wants to ask the owner. */
export const isForOwner = (error: unknown): boolean =>
  error instanceof CardProviderError &&
  [error.raw.code, error.raw.decline_code].some((code) =>
    ['authentication_required', 'invoice_payment_intent_requires_action', 'subscription_payment_intent_requires_action'].includes(
      code ?? '',
    ),
  );

/** Whoever was asked by their bank has refused, or has left. */
export const notAnswered = () => new CardProviderError(402, { message: 'The bank hasn’t let this card pay, so nothing was charged.' });

const isUnknown = (error: unknown) => error instanceof CardProviderError && error.raw.code === 'resource_missing';

/** Null for what the account doesn't know. With keys of another account this tells nothing about the earlier one. */
export const ifKnown = <T>(answer: Promise<T>): Promise<T | null> =>
  answer.catch((error: unknown) => {
    if (isUnknown(error)) return null;
    throw error;
  });

/** False for a subscription that the account doesn't know: another one may go on charging for it. */
export const endIfKnown = async (provider: CardProvider, id: string): Promise<boolean> =>
  !!(await ifKnown(provider.endSubscription(id).then(() => true)));

/** Ignores a refund that isn't possible any more: staff have refunded it, or the business has another account. */
export function unlessGone(error: unknown) {
  const isRefunded = error instanceof CardProviderError && error.raw.code === 'charge_already_refunded';
  if (!isRefunded && !isUnknown(error)) throw error;
}
