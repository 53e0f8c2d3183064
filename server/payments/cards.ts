import type { Data } from '#domain/documents';
import { CallError } from '../business.ts';
import type { CardCustomer, CardProvider } from './provider.ts';

/** What the functions for cards share. */
export interface Cards {
  /** Of the payment or charge with this id: one made in test mode stays there, and moves no money later either. */
  provider(of?: string): CardProvider;
  /** The record of this person, or an answer that there is none. */
  person(uid: unknown): Data;
  customerOf(person: Data): Promise<CardCustomer | null>;
  ensureCustomer(uid: unknown): Promise<string>;
  currencyOf(person: Data): string;
}

/** The card networks take no larger one. */
const largestAmount = 99_999_999;

export function checkAmount(amount: unknown, least = 1): number {
  if (Number.isInteger(amount) && (amount as number) >= least && (amount as number) <= largestAmount) return amount as number;
  throw new CallError(400, 'The amount has to be a whole number of cents.');
}
