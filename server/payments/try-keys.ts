import Stripe from 'stripe';
import { CallError } from '../business.ts';

/** Whoever has entered keys waits half a minute, and reads that nothing is stored: so all of it has to be over by then. */
const connect = (key: string) =>
  new Stripe(key, { maxNetworkRetries: 0, timeout: 7_000, telemetry: false, httpClient: Stripe.createFetchHttpClient() });

/** What was refused is null. Throws where the service gives no answer of its own. */
async function answerTo<T>(request: Promise<T>): Promise<T | null> {
  try {
    return await request;
  } catch (error) {
    const status = error instanceof Stripe.errors.StripeError ? (error.statusCode ?? 0) : 0;
    if (status >= 400 && status < 500 && status !== 429) return null;
    console.error(error instanceof Error ? `Trying card keys: ${error.message}` : error);
    throw new CallError(503, 'Stripe can’t be reached right now, so nothing has been stored. Please try again in a few minutes.');
  }
}

/** Null when the service doesn't take this key, or not any more. */
export async function accountOf(secretKey: string): Promise<string | null> {
  // Earlier versions have stored whatever was pasted
  if (!/^[\x21-\x7e]+$/.test(secretKey)) return null;
  return (await answerTo(connect(secretKey).accounts.retrieveCurrent()))?.id ?? null;
}

/** Does with both keys what a member's first card needs, without a card and without money. Gives the account, or throws what is wrong. */
export async function tryKeys(publishableKey: string, secretKey: string): Promise<string> {
  const backend = connect(secretKey);
  const account = await answerTo(backend.accounts.retrieveCurrent());
  if (!account) throw new CallError(400, 'Stripe doesn’t know this secret key. Please copy it once more.');
  if (account.charges_enabled === false && secretKey.includes('sk_live_'))
    throw new CallError(400, 'This account can’t take payments yet. Please activate it at Stripe, then enter the keys again.');
  const setup = await answerTo(backend.setupIntents.create({ usage: 'off_session', allowed_payment_method_types: ['card'] }));
  if (!setup) throw new CallError(400, 'Stripe lets this secret key take no cards. Please copy the standard one of your account.');
  const seen = await answerTo(connect(publishableKey).setupIntents.retrieve(setup.id, { client_secret: setup.client_secret! }));
  backend.setupIntents.cancel(setup.id).catch((error: Error) => console.error(`Trying card keys: ${error.message}`));
  if (!seen)
    throw new CallError(400, 'The publishable key doesn’t belong to the secret one. Please copy both from the same page at Stripe.');
  return account.id;
}
