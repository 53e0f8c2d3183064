/** The ways to pay, and what the functions for card payments answer. */

export interface WayToPay {
  /** As people read it. */
  name: string;
  /** Whether who chooses it has paid. Otherwise the money is still to come. */
  isPaid: boolean;
  /** Whether the backend can give the money back by itself. Otherwise staff do so by hand. */
  comesBack: boolean;
  /** Whether invoices that are still to be paid name the business's bank account. */
  needsAccount: boolean;
}

/**
 * What is special about ways to pay that staff can offer in store, by the name that they give them in the checkout settings, in lower
 * case. All others are like cash.
 */
const inStore: Record<string, Partial<WayToPay>> = {
  'bank transfer': { needsAccount: true },
};

/** What a sale names that was paid by card in the app. */
export interface CardReference {
  paymentIntentId?: string | null;
  /** In older ones. */
  chargeId?: string | null;
}

/** The way to pay that sales by card in the app have stored. Staff may call one of their own the same. */
export const cardMethod = 'stripe';

/** By card in the app, that is: what staff take with a reader of their own is a way to pay in store. */
export const isByCard = (method: string | null | undefined, { paymentIntentId, chargeId }: CardReference): boolean =>
  method === cardMethod && !!(paymentIntentId || chargeId);

export const card: WayToPay = { name: 'card', isPaid: true, comesBack: true, needsAccount: false };

/** What is known of the way to pay that a sale has stored, or that staff offer in store. Who has chosen none hasn't paid. */
export const wayToPay = (method: string | null | undefined, sale: CardReference = {}): WayToPay =>
  isByCard(method, sale)
    ? card
    : { name: method ?? '', isPaid: !!method, comesBack: false, needsAccount: false, ...(method ? inStore[method] : null) };

/** Whether who chooses this way to pay has paid. */
export const countsAsPaid = (method: string | null): boolean => wayToPay(method).isPaid;

/** What can't be stored is refused before it is paid for. */
export const tooMuchAtOnce = 'This is too much at once. Please pay for it in parts.';

/** What a sale says from when staff have noted how it is paid in store. */
export function paidNow(method: string): { paid: boolean; paidAt: Date | null } {
  const paid = countsAsPaid(method);
  return { paid, paidAt: paid ? new Date() : null };
}

// The functions for card payments. Amounts are in hundredths of the currency, times in seconds since 1970.

export interface IntentCreateResponse {
  customerId: string;
  /** For an amount. */
  paymentIntent?: { id: string; client_secret: string };
  /** Without one, to save a card. */
  setupIntent?: { id: string; client_secret: string };
  /** Opens the customer's saved cards to the payment sheet of a phone. */
  ephemeralKey: { secret: string };
  /** The same in a browser. */
  customerSession?: { client_secret: string };
}

/** What somebody has paid, and bought nothing with yet. */
export interface UnusedPayment {
  id: string;
  amount: number;
  currency: string;
  /** In milliseconds. */
  paidAt: number;
}

export interface StripePaymentMethod {
  id: string;
  card: { brand: string; last4: string; exp_month: number; exp_year: number };
  /** Chooses the card's picture. */
  brand?: string;
}

/** The card that has paid. */
export type PayingCard = Pick<StripePaymentMethod['card'], 'brand' | 'last4'>;

/** What a refund begins with: what has gone back by now, and the card that the rest goes to. Null for other ways, or while nobody can tell. */
export interface Refunding {
  refundedAmount: number;
  card: PayingCard | null;
}

export interface StripeCustomer {
  /** Null until the person has paid or saved a card. */
  id: string | null;
  default_source: string | null;
  /** The default card comes first. */
  sources: { data: StripeSource[] };
}

/** Older ones are of the kind "source" and keep their brand and digits in `card`. */
export interface StripeSource {
  id: string;
  object: string;
  brand?: string;
  last4?: string;
  card?: { brand: string; last4: string };
}

export interface StripeList<T> {
  data: T[];
  has_more: boolean;
}

export interface StripeCharge {
  id: string;
  amount: number;
  amount_refunded: number;
  /** In lower case. Those of the test mode had none at first. */
  currency?: string;
  created: number;
  status: string;
  paid: boolean;
  refunded: boolean;
  failure_code?: string | null;
  invoice: string | null;
  metadata: { type?: SoldThing };
  /** Of a subscription, where the business's own books know the payment. */
  booked?: BookedPayment | null;
}

export interface BookedPayment {
  firstName: string | null;
  lastName: string | null;
  /** What was paid for. */
  title: string | null;
  taxRate: number | null;
  taxIncluded: number;
}

/** What a charge paid for. */
export type SoldThing = 'booking' | 'product';

export interface StripeInvoice {
  date: number;
  /** What was paid for. This and the next three are what the business's own books say. */
  title?: string | null;
  /** The location that sold it. */
  soldAt?: string | null;
  /** Percent, as it was then. */
  taxRate?: number | null;
  taxIncluded?: number;
  amount_paid: number;
  currency?: string;
  lines: { data: { description: string; period: { start: number; end: number } }[] };
}

export interface StripeSubscription {
  id: string;
  /** "active" while its invoices are paid, "incomplete" until the first one is. */
  status: string;
  customer: string;
}

/** What a subscription still has to be paid, with what the payment sheet needs. */
export interface OpenPayment extends IntentCreateResponse {
  amount: number;
  currency: string;
}

/** What pays for a subscription, and could instead. */
export interface PayingCards {
  openPayment: OpenPayment | null;
  /** One of `cards`, or one that was removed. */
  card: string | null;
  cards: StripePaymentMethod[];
}

/** After somebody has chosen the card for a subscription. */
export interface ChosenCard {
  /** Why it couldn't pay what was open. */
  refusal: string | null;
  /** The card's bank wants to ask its owner first. */
  openPayment?: OpenPayment | null;
}

/** What changing to another plan costs at once. */
export interface PlanChange {
  amount: number;
  currency: string;
  /** The change costs the same when it is made as of then. */
  date: number;
}

/** Whether this id belongs to the test mode, which moves no money. */
export const isTestPayment = (id: unknown): id is string => typeof id === 'string' && id.includes('_local_test_');

const kinds = {
  bookings: ({ metadata }: StripeCharge) => metadata?.type === 'booking',
  purchases: ({ metadata }: StripeCharge) => metadata?.type === 'product',
  subscriptions: ({ invoice }: StripeCharge) => invoice !== null,
};

/** The charges for one kind of thing in a period, both ends included. */
export function filterAllChargesTimeRestricted(
  charges: readonly StripeCharge[],
  start: Date | null,
  end: Date | null,
  kind: keyof typeof kinds,
): StripeCharge[] {
  const [from, to] = [start ? start.getTime() / 1000 : -Infinity, end ? end.getTime() / 1000 : Infinity];
  return charges.filter((charge) => kinds[kind](charge) && charge.created >= from && charge.created <= to);
}
