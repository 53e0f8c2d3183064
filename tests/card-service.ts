import { mock } from 'node:test';
import Stripe from 'stripe';
import type { Data } from '#domain/documents';

/** Plays the real card service for a business in this process: whatever is made there gets an id, and `asked` tells of it. */
export function playCardService(secretKey: string) {
  const { fetch } = globalThis;
  const asked: { path: string; body: Data }[] = [];
  mock.method(globalThis, 'fetch', async (url: string | URL, request: RequestInit = {}) => {
    const { host, pathname } = new URL(url);
    if (host !== 'api.stripe.com') return fetch(url, request);
    if (new Headers(request.headers).get('authorization') !== `Bearer ${secretKey}`) {
      return Response.json({ error: { type: 'invalid_request_error', message: 'Invalid API Key provided' } }, { status: 401 });
    }
    if (request.method === 'GET') return Response.json({ object: 'list', data: [], has_more: false });
    const path = pathname.replace('/v1/', '');
    asked.push({ path, body: Object.fromEntries(new URLSearchParams(String(request.body))) });
    const id = `${path}_${asked.length}`;
    return Response.json({ id, ...(path === 'webhook_endpoints' && { secret: `whsec_${id}` }) });
  });
  return asked;
}

/** What the service sends when it has charged a subscription, or has failed to. */
export function invoiceEvent(id: string, type: 'succeeded' | 'failed', invoice: Data, time: Date) {
  const created = Math.floor(time.getTime() / 1000);
  const payload = JSON.stringify({ id, object: 'event', type: `invoice.payment_${type}`, created, data: { object: invoice } });
  return {
    payload,
    signedWith: (secret: string) => Stripe.webhooks.generateTestHeaderString({ payload, secret, timestamp: created }),
  };
}
