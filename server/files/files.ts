/** File upload and download. */

import send from '@fastify/send';
import type { FastifyRequest } from 'fastify';
import mime from 'mime';
import { isStaff } from '#domain/roles';
import { uploadLimit } from '#domain/uploads';
import { bearer } from '../accounts/routes.ts';
import { CallError, type Business, type Caller, type Files } from '../business.ts';
import { arriving, takeTurns } from '../fair-requests.ts';
import { singleFlight } from '../single-flight.ts';
import { FileStore, type StoredFile } from './store.ts';

/** An upload ends after so many milliseconds without data. */
const longestSilence = 60_000;

/**
 * The parts of the business that this code and the `FileStore` built from it may use; the store
 * gets the same object.
 */
type Parts = Pick<Business, 'settings' | 'url' | 'clock' | 'db' | 'http' | 'documents' | 'maker' | 'accounts'>;

/** Who has paid here once has more room: `hasPaid` says it of one person. */
export function createFiles(business: Parts, hasPaid: (uid: string) => boolean): Files {
  const { settings, http } = business;
  const store = new FileStore(business);
  const { storage } = store;
  const makeRoom = singleFlight<void>();
  // A function, so that `business.url` is read at each use and not once while the routes are set
  // up.
  const start = () => `${business.url}/files/`;

  /** The file's path, after checking that the caller may write there. */
  function writable(request: FastifyRequest<{ Querystring: { path?: string } }>): { path: string; caller: Caller } {
    // An unknown caller gets 401 before the path is looked at, so nobody learns without signing in
    // whether a file exists.
    const caller = business.accounts.caller(bearer(request));
    if (!caller) throw new CallError(401, 'Please sign in to do this.');
    const named = request.query.path ?? '';
    const token = tokenIn(named);
    const path = token ? store.find(token)?.path : named.replace(/^\/+/, '');
    if (!path) throw token ? new CallError(404, 'This file is no longer there.') : new CallError(400, 'A file needs a path.');
    if (!mayWrite(caller, path)) throw new CallError(403, 'You may only change your own files.');
    return { path, caller };
  }

  http.register(async (routes) => {
    takeTurns(routes, { callerOf: (request) => business.accounts.caller(bearer(request)) });
    // The body is the file itself, streamed to disk.
    routes.removeAllContentTypeParsers();
    // Leaves the body unread, so that the handler can stream `request.raw` itself.
    routes.addContentTypeParser('*', (_request, _payload, done) => done(null));

    routes.post<{ Querystring: { path?: string } }>('/files', async (request) => {
      const { path, caller } = writable(request);
      const limit = uploadLimit(business.accounts.byId(caller.uid)?.email, settings.uploadLimitExemptEmails);
      // Refuses early what announces itself as too large. Without the header the number is `NaN`,
      // the comparison is false, and only the counting in `take` sets the limit.
      if (Number(request.headers['content-length']) > limit) throw tooLarge();
      request.raw.setTimeout(longestSilence);
      // People without a limit for single files have no quota either.
      const payer = limit === Infinity ? null : storage.payer(caller);
      // Old files are looked through only if the announced size doesn't fit; a missing header
      // counts as 0. Nothing is refused here even if too little room is found, since `take` checks
      // again while data arrives.
      if (payer !== null && !storage.hasRoom(payer, Number(request.headers['content-length'] ?? 0)))
        await makeRoom(payer, () => store.makeRoom(payer, hasPaid(payer)));
      let size = 0;
      const take = (bytes: number) => {
        size += bytes;
        if (size > limit) throw tooLarge();
        if (payer === null) return;
        storage.expect(payer, bytes);
        if (!storage.hasRoom(payer)) throw new CallError(413, storage.refusal);
      };
      try {
        const file = await store.save(path, request.headers['content-type'] ?? '', arriving(request.raw, take), payer);
        return { url: start() + file.token };
      } catch (error) {
        // A connection that closed before the whole body came is told apart first, so that it
        // isn't reported as a fault of the server.
        if (request.raw.destroyed && !request.raw.complete) throw new CallError(400, 'The upload broke off.');
        // Only a full disk gets its own answer, 507; other errors, such as the 413 from `take`, go
        // on unchanged.
        throw (error as NodeJS.ErrnoException).code === 'ENOSPC' ? new CallError(507, diskIsFull) : error;
      } finally {
        if (payer !== null) storage.expect(payer, -size);
      }
    });

    routes.delete<{ Querystring: { path?: string } }>('/files', async (request, reply) => {
      await store.delete(writable(request).path);
      return reply.code(204).send();
    });

    routes.route<{ Params: { token: string } }>({
      method: ['GET', 'HEAD'],
      url: '/files/:token',
      compress: false,
      async handler(request, reply) {
        const file = store.find(request.params.token);
        if (!file) throw new CallError(404, 'This file is no longer there.');
        // Set before the redirect as well, so that pages of other origins can follow an old
        // address to the file.
        reply.header('access-control-allow-origin', '*').header('cross-origin-resource-policy', 'cross-origin');
        // `find` returns the newest file at the same path, so an address from before a replacement
        // leads on to the current one. `no-cache` makes browsers ask again, as the target changes
        // with the next replacement.
        if (file.token !== request.params.token) return reply.header('cache-control', 'no-cache').redirect(`/files/${file.token}`);
        // The name on disk comes from the stored row. `send` sets neither type nor caching,
        // because `manners` does.
        const answer = await send(request.raw, file.token, { root: store.folder, cacheControl: false, contentType: false });
        reply.code(answer.statusCode).headers(answer.headers);
        // The headers for a year of caching go only with an actual file, not with other outcomes
        // of `send`.
        return answer.type === 'file' ? reply.headers(manners(file)).send(answer.stream) : reply.send(answer.stream);
      },
    });
  });
  // Rewrites addresses in the records if the business now has another one than at its last start.
  http.addHook('onListen', async () => store.movedTo(start()));
  http.addHook('onClose', async () => store.close());

  return {
    // For the server's own code: no caller is checked, and without a payer the file counts towards
    // nobody's storage.
    async save({ path, type, bytes }) {
      const file = await store.save(path, type, bytes instanceof Uint8Array ? once(bytes) : bytes);
      return { url: start() + file.token };
    },
    keepNamed: (folder) => store.keepNamed(folder),
    release: (url, folder) => store.release(tokenIn(url) ?? '', folder),
    releaseEarlier: (last) => store.releaseEarlier(last),
    deleteReleased: () => store.deleteReleased(),
    deleteUnder: (folder) => store.deleteUnder(folder),
    // Addresses that don't belong to a stored file's route yield no token and drop out.
    keep: (urls, folder) =>
      store.keep(
        urls.flatMap((url) => tokenIn(url) ?? []),
        folder,
      ),
  };
}

/**
 * The host isn't compared, so addresses from an earlier domain still give their token. A query
 * string or a further path segment gives `undefined`.
 */
const tokenIn = (url: string) => /^https?:\/\/[^/]+\/files\/([\w-]+)$/.exec(url)?.[1];

/**
 * The slash after the uid matters: without it, `u1` could write into the folder of `u12`.
 */
function mayWrite(caller: Caller, path: string): boolean {
  return path.startsWith(`users/${caller.uid}/`) || isStaff(caller.roles);
}

const diskIsFull = "This couldn't be saved, because the business has no room left on its disk. Please tell the staff.";

const tooLarge = () => new CallError(413, 'This file is too large. A file can have 50 MB.');

async function* once(bytes: Uint8Array) {
  yield bytes;
}

/** Response headers. Uploaded files share the app's origin, so scripts in them must never run (XSS). */
function manners({ path, type }: StoredFile): Record<string, string> {
  // Other types, such as `text/html`, are sent as a plain download. SVG counts as an image and is
  // shown, which is why it gets the policy below.
  const shows = /^(image|audio|video|font)\/|^application\/pdf$|^text\/plain$/.test(type);
  const name = path.split('/').at(-1)!;
  // Adds an ending only where the name doesn't already imply the type: `waiver` as `text/plain` is
  // offered as `waiver.txt`, `a.png` as `image/png` stays.
  const ending = mime.getType(name) === type ? null : mime.getExtension(type);
  const fullName = ending ? `${name}.${ending}` : name;
  return {
    'content-type': shows ? type + (type === 'text/plain' ? '; charset=utf-8' : '') : 'application/octet-stream',
    'content-disposition': `${shows ? 'inline' : 'attachment'}; filename*=UTF-8''${encodeURIComponent(fullName).replace(/['()*]/g, escape)}`,
    'x-content-type-options': 'nosniff',
    // An SVG can contain scripts.
    ...(type.endsWith('xml') && {
      'content-security-policy': "default-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src data:; sandbox",
    }),
    // Each upload has a new address, so it can be cached for ever.
    'cache-control': 'private, max-age=31536000, immutable',
  };
}
