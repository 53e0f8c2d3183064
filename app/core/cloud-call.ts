import type { Data } from '#domain/documents';
import { isMap } from '#domain/encoding';
import { dataEndpointPath } from '#domain/webhooks';

/** How a call failed, as callers read it. */
export interface ApiError {
  /** 0 without an answer. */
  status: number;
  /** Written for the person who reads it. */
  message: string;
  /** The answer's body; for an answer that isn't JSON, its raw text in `text`. */
  error: Data;
  /** It may have been done all the same, and nobody should read that it has failed. */
  isOpen?: true;
}

/** Functions that can't simply be called again: they move money, import or call off. */
const deeds = [
  'stripe/subscribe',
  'stripe/intents/payment/pos',
  'stripe/intents/payment/pos/return',
  'stripeExpressApp/sales/refund',
  'stripeExpressApp/subscribe/edit',
  'stripeExpressApp/subscription/card',
  'stripeExpressApp/unsubscribe',
  'stripeExpressApp/bookings/callOff',
  'stripeExpressApp/user/delete',
  'stripeExpressApp/deleteAll',
  'stripeExpressApp/webhooks/endpoints/create_user',
  dataEndpointPath,
  'stripeExpressApp/test/webhook',
  'matters/answer',
];

/** How long a page waits, in milliseconds. The backend's work goes on. After two minutes it has given up asking the card service, too. */
const patience = { usual: 30_000, deed: 120_000 };

const failed = (status: number, message: string, error: Data = {}): ApiError => ({ status, message, error });

export const notConnected = () => failed(0, 'No connection. Please check it and try again.');

const open = (status: number, error: Data = {}): ApiError => ({
  ...failed(status, 'Nobody knows yet whether this went through. Please look in a few minutes, before you try again.', error),
  isOpen: true,
});

/** Calls a cloud function, and never waits without an end. Rejects with an `ApiError`. */
export async function callFunction<T>(base: string, path: string, request: RequestInit, waits = patience): Promise<T> {
  const isDeed = deeds.includes(path);
  const isOffline = globalThis.navigator?.onLine === false;
  let response: Response;
  let text: string;
  try {
    response = await fetch(`${base}/${path}`, { ...request, signal: AbortSignal.timeout(isDeed ? waits.deed : waits.usual) });
    text = await response.text();
    // so the service worker says that nobody can be reached
    if (response.status === 504 && !text) throw new Error('There is no connection.');
  } catch (error) {
    if (isDeed && !isOffline) throw open(0);
    const isLate = (error as Error).name === 'TimeoutError';
    throw isLate ? failed(0, 'This takes longer than usual. Please try again in a minute.') : notConnected();
  }
  const { ok, status } = response;
  const answer = read(text);
  if (!ok) {
    const error = isMap(answer) ? answer : { text };
    // `raw` is what the card service said, if it did. What is no JSON comes from a server in between
    if (isDeed && (status === 500 || error['raw']?.isOpen || (status > 500 && !isMap(answer)))) throw open(status, error);
    throw failed(status, error['message'] || `The server answered with ${status}.`, error);
  }
  if (answer === undefined) throw failed(status, 'The answer is no JSON.', { text });
  return answer as T;
}

/** Undefined for what is no JSON. */
function read(text: string): unknown {
  try {
    return text ? JSON.parse(text) : null;
  } catch {
    return undefined;
  }
}
