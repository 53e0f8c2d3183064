import type { Data } from '#domain/documents';
import { CallError } from '../business.ts';
import type { CardCustomer, CardProvider } from './provider.ts';

/** Shared by all card payment functions. */
export interface Cards {
  /** The card provider in use, or the one that made this payment: test payments stay in test mode. */
  provider(of?: string): CardProvider;
  /** The person's record. Throws a 404 when there is none. */
  person(uid: unknown): Data;
  customerOf(person: Data): Promise<CardCustomer | null>;
  ensureCustomer(uid: unknown): Promise<string>;
}

/** How many jobs of each kind ask the provider at once. They have places of their own, as it may take a minute to say nothing. */
export const atOnce = 4;

/** The largest amount that card networks accept, in cents. */
const largestAmount = 99_999_999;

export function checkAmount(amount: unknown, least = 1): number {
  if (Number.isInteger(amount) && (amount as number) >= least && (amount as number) <= largestAmount) return amount as number;
  throw new CallError(400, 'The amount has to be a whole number of cents.');
}
