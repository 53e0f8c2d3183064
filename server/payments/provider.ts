import type { IntentCreateResponse, StripePaymentMethod } from '#domain/payments';

/** What the business needs of whoever takes its card payments. Amounts are in hundredths of the currency. */
export interface CardProvider {
  /** Makes a customer for this person and gives its id. */
  createCustomer(person: Person): Promise<string>;
  /** Null when the provider doesn't know this customer, or knows it as somebody else. */
  findCustomer(id: string, uid: string): Promise<CardCustomer | null>;
  /** The customer's saved cards, the newest first. */
  savedCards(customerId: string): Promise<StripePaymentMethod[]>;
  createPayment(customerId: string, amount: number, currency: string): Promise<IntentCreateResponse>;
  /** Saves a card without taking money. */
  createSetup(customerId: string): Promise<IntentCreateResponse>;
}

export interface Person {
  uid: string;
  email?: string;
  name?: string;
}

export interface CardCustomer {
  id: string;
  defaultCard: string | null;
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
