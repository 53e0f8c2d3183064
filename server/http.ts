/** The HTTP server: static files, compression, security headers and limits. */

import compress from '@fastify/compress';
import cors from '@fastify/cors';
import files from '@fastify/static';
import fastify, { type FastifyInstance, type FastifyRequest } from 'fastify';
import { mkdirSync } from 'node:fs';
import { join, relative, resolve } from 'node:path';
import { constants } from 'node:zlib';
import { DocumentError } from '#domain/documents';
import { isNamedByContent } from './built-files.ts';
import { CallError } from './business.ts';
import { toLog } from './disk-errors.ts';
import { fewAtOnce } from './fair-requests.ts';
import type { Settings } from './settings.ts';

/** Where the same app runs inside a phone. */
const phoneOrigins = ['capacitor://localhost', 'https://localhost', 'http://localhost'];

/** How a cloud function answers when what it writes is refused. */
const refusals: Record<DocumentError['code'], number> = {
  denied: 403,
  taken: 409,
  missing: 404,
  invalid: 400,
  conflict: 409,
  offline: 503,
  failed: 500,
};

/** Records hold whole copies of others, so they can be large. */
const bodyLimit = 10 * 1024 * 1024;

/** How many files of the app are fetched by one visitor at the same time. */
const mostAtOnce = 8;

/** Shown in the minute after a start in which the app is built. */
const notBuiltYet = `<!doctype html>
<html lang="en">
<meta name="viewport" content="width=device-width">
<meta http-equiv="refresh" content="2">
<title>One moment …</title>
<p style="font: 18px/1.5 system-ui, sans-serif; text-align: center; margin: 30vh 24px">One moment: the app is being built, and opens here by itself.</p>
</html>`;

/** Serves the built app. Other parts of the backend add their routes. */
export async function openHttp(settings: Settings): Promise<FastifyInstance> {
  const http = fastify({
    bodyLimit,
    // Without a public address there is no reverse proxy to trust.
    trustProxy: settings.publicUrl ? [...settings.trustedProxies] : false,
    forceCloseConnections: true,
    routerOptions: { ignoreTrailingSlash: true },
  });
  await http.register(cors, { origin: phoneOrigins, methods: ['GET', 'HEAD', 'POST', 'PUT', 'DELETE'], maxAge: 3600 });
  await http.register(compress, {
    encodings: ['br', 'gzip'],
    // The highest quality, which is the default, takes longer than it saves.
    brotliOptions: { params: { [constants.BROTLI_PARAM_QUALITY]: 4 } },
  });
  http.addHook('onRequest', async (_request, reply) => {
    reply.header('x-content-type-options', 'nosniff');
    reply.header('referrer-policy', 'strict-origin-when-cross-origin');
    if (settings.publicUrl?.startsWith('https:')) reply.header('strict-transport-security', 'max-age=31536000');
  });
  if (settings.publicUrl) http.addHook('onRequest', noticeProxy());
  http.setErrorHandler(async (error: Error & { statusCode?: number }, request, reply) => {
    if (error instanceof CallError) return reply.code(error.status).send({ ...error.details, message: error.message });
    const status = error instanceof DocumentError ? refusals[error.code] : (error.statusCode ?? 500);
    if (status >= 500) console.error(`${request.method} ${request.url.split('?')[0]} failed:`, toLog(error));
    const message = status >= 500 ? 'Something went wrong on our side. Please try again.' : error.message;
    return reply.code(status).send({ message });
  });
  http.setNotFoundHandler(async (request, reply) => {
    const path = request.url.split('?')[0];
    if (request.method === 'GET' && request.headers.accept?.includes('text/html')) {
      // Typed addresses lead to the app, whose own addresses start with "/#/".
      return path === '/' ? reply.code(503).type('text/html; charset=utf-8').send(notBuiltYet) : reply.redirect('/');
    }
    return reply.code(404).send({ message: `There is nothing at ${request.method} ${path}.` });
  });
  await serveApp(http, resolve(settings.appDir), contentPolicy(settings));
  return http;
}

/** Warns about an untrusted reverse proxy: all visitors would share one address, and its rate limits. */
function noticeProxy() {
  let told = false;
  return async ({ ip, ips, headers }: FastifyRequest) => {
    // Of an address that is believed, it is known whom it speaks for.
    if (told || !headers['x-forwarded-for'] || (ips?.length ?? 0) > 1) return;
    told = true;
    console.warn(`${ip} speaks for others, and isn't believed. If it is your own web server, start again with TRUSTED_PROXIES=${ip}`);
  };
}

/**
 * Content security policy. Staff's own scripts run in the app, load content from elsewhere and use templates (`eval`), and their websites
 * show the app in a frame. Everything else is forbidden.
 */
export function contentPolicy({ publicUrl, accountSite, hostingUrls }: Settings): string {
  const thisMachine = publicUrl ? [] : ['http://localhost:*', 'http://127.0.0.1:*'];
  const named = [publicUrl, accountSite, ...hostingUrls, ...thisMachine].filter((address) => address?.startsWith('http:'));
  const anywhere = ["'self'", 'https:', ...named].join(' ');
  return [
    `default-src ${anywhere} data: blob:`,
    `script-src ${anywhere} blob: 'unsafe-inline' 'unsafe-eval'`,
    `style-src ${anywhere} 'unsafe-inline'`,
    `connect-src ${anywhere} wss: data: blob:`,
    `form-action ${anywhere}`,
    'frame-ancestors *',
    "base-uri 'self'",
    "object-src 'none'",
    ...(publicUrl?.startsWith('https:') ? ['upgrade-insecure-requests'] : []),
  ].join('; ');
}

async function serveApp(http: FastifyInstance, root: string, policy: string) {
  // The folder may still be empty: files are looked up at each request.
  mkdirSync(root, { recursive: true });
  // Apps that were open before an update still find their own files.
  const before = join(root, '../before');
  await http.register(async (app) => {
    fewAtOnce(app, ({ ip }) => [ip, mostAtOnce]);
    await app.register(files, {
      root: [root, before],
      preCompressed: true,
      cacheControl: false,
      setHeaders(reply, path) {
        const forever = isNamedByContent(relative(path.startsWith(before) ? before : root, path));
        reply.header('cache-control', forever ? 'public, max-age=31536000, immutable' : 'no-cache');
        if (/\.html(\.br|\.gz)?$/.test(path)) reply.header('content-security-policy', policy);
      },
    });
  });
}
