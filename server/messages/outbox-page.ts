import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import type { FastifyRequest } from 'fastify';
import { webhooksPath } from '#domain/webhooks';
import { CallError, type Business, type Message } from '../business.ts';
import type { Waiting } from './outbox.ts';

const page = readFileSync(new URL('outbox.html', import.meta.url), 'utf8');

/** The page `/outbox`: during a trial on this machine, it shows messages that would have been sent. */
export function showOutbox(business: Pick<Business, 'settings' | 'http' | 'accounts' | 'documents'>, list: () => Waiting[]) {
  const { settings, http } = business;
  /** Whom it is for, as people know them. */
  const nameOf = ({ kind, to }: Message): string =>
    (kind === 'push'
      ? business.accounts.byId(to)?.email
      : kind === 'webhook' && business.documents.read(`${webhooksPath}/${to}`)?.['name']) || to;
  const mustBeHere = async (request: FastifyRequest) => {
    if (settings.publicUrl !== null || !fromThisMachine(request))
      throw new CallError(404, 'The outbox can only be read on the machine itself.');
  };
  http.get('/outbox', { onRequest: mustBeHere }, async (_request, reply) => {
    const nonce = randomBytes(16).toString('base64');
    return reply
      .headers({
        // Mails are shown in frames, which inherit this policy: nothing in them runs.
        'content-security-policy': `default-src 'none'; script-src 'nonce-${nonce}'; style-src 'unsafe-inline'; img-src * data:; font-src * data:; connect-src 'self'; frame-ancestors 'none'; form-action 'none'; base-uri 'none'`,
        'referrer-policy': 'no-referrer',
        'cache-control': 'no-store',
      })
      .type('text/html; charset=utf-8')
      .send(page.replace('<script>', `<script nonce="${nonce}">`));
  });

  http.get('/outbox/messages', { onRequest: mustBeHere }, async (_request, reply) => {
    reply.header('cache-control', 'no-store');
    return list().map(({ message, ...rest }) => ({ ...rest, message: { ...message, to: nameOf(message) } }));
  });
}

/** Only direct requests from this machine: no proxies, no other websites (CSRF, DNS rebinding). */
function fromThisMachine({ raw, headers }: FastifyRequest): boolean {
  const peer = /^(::1|(::ffff:)?127\.[\d.]+)$/.test(raw.socket.remoteAddress ?? '');
  const host = /^(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/.test(headers.host ?? '');
  const forwarded = headers['x-forwarded-for'] ?? headers['x-forwarded-host'] ?? headers['forwarded'] ?? headers['via'];
  const site = headers['sec-fetch-site'];
  const foreignScript = headers['sec-fetch-mode'] === 'cors' && site !== undefined && site !== 'same-origin';
  return peer && host && !forwarded && !foreignScript;
}
