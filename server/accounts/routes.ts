/*
 * Serves signing up, signing in, sessions and mailed links under `/accounts`, and leaves the work
 * on accounts to `accounts`. Sign-up, sign-in and password mails check their texts first, then
 * count against a limit, and only then start the costly part. Counts are kept in `accounts.tries`,
 * `newcomers` and `signIns`, which requests share. Refusals are thrown as `CallError`, while the
 * password form catches them and shows them on its page. A mailed link opens a page by GET, and
 * the form there changes something by POST.
 */
import type { FastifyReply, FastifyRequest } from 'fastify';
import { setTimeout as pause } from 'node:timers/promises';
import type { Data } from '#domain/documents';
import { isMap } from '#domain/encoding';
import { isOtherApp } from '#domain/library/apps';
import { type Business, CallError } from '../business.ts';
import { type BusinessAccounts, cleanEmail, mailLimits } from './accounts.ts';
import { smallBody, takeTurns } from '../fair-requests.ts';
import { Newcomers } from '../newcomers.ts';
import { addressRange, type Limit, tooMany } from '../rate-limit.ts';
import { addressConfirmed, choosePassword, confirmAddress, linkTooOld, passwordChosen, sendPage } from './pages.ts';
import { type KnownDevice, SignInLimits } from './sign-in-limits.ts';

/** Rate limits. Everybody in a studio may share one address. */
const limits = {
  create: { most: 60, minutes: 60 },
  mailFromAddress: { most: 60, minutes: 60 },
  setPassword: { most: 20, minutes: 60 },
} satisfies Record<string, Limit>;

/** Beyond the limits for newcomers, one of those on an address goes on after so many seconds. */
const newcomersPace = 5;
/** How many accounts a device is known to. */
const mostDevices = 10;
/** As an app has them: of its own, and of the push service. */
const mostTokens = 10;

/** HTTP routes of the accounts, and the pages behind links in mails. */
export async function accountRoutes(business: Business, accounts: BusinessAccounts) {
  const { tries } = accounts;
  const take = (key: string, limit: Limit) => {
    if (!tries.take(key, limit)) throw tooMany();
  };

  const newcomers = new Newcomers(business.clock, newcomersPace);
  const signIns = new SignInLimits(business.clock);

  // Without `deviceId` the device gets a new id. The secret can't be handed out again later, since
  // only its hash is stored.
  const session = async (uid: string, deviceId?: string) => ({
    ...(await accounts.sessions.start(uid)),
    account: accountOf(uid),
    device: accounts.sessions.device(uid, deviceId),
  });
  const accountOf = (uid: string) => {
    const { email, emailVerified } = accounts.byId(uid)!;
    return { uid, email, emailVerified };
  };
  const caller = (request: FastifyRequest) => {
    const found = accounts.caller(bearer(request));
    // An app has no address to which anything could go
    if (!found || isOtherApp(found.uid)) throw new CallError(401, 'Please sign in first.');
    return found;
  };

  /** The device on which somebody asks, if anybody has signed in there before. */
  const knownDevice = ({ body }: FastifyRequest): KnownDevice | null => {
    const { devices, email } = (body ?? {}) as Data;
    // Without the address of an existing account `uid` stays undefined: a device can then be known
    // as one of ours, but not as this account's own.
    const uid = typeof email === 'string' ? accounts.find(email)?.uid : undefined;
    // One text, separated by spaces. Only the first ten count, since each can cost two signatures
    // to check.
    return typeof devices === 'string' ? accounts.sessions.knownDevice(uid, devices.split(' ').slice(0, mostDevices)) : null;
  };

  /** Guests on one address wait for each other as little as possible: a known device has its own turns, and each account its own places. */
  const guestOf = (request: FastifyRequest) => {
    const device = knownDevice(request);
    const { email } = (request.body ?? {}) as Data;
    // Cleaned, so that spellings which `cleanEmail` makes equal share one place. Without an
    // address, guests of one range share the empty place.
    const place = typeof email === 'string' ? cleanEmail(email) : '';
    // Apart from what guests ask for over the socket
    return device ? { who: `device ${device.id}`, place: '' } : { who: `accounts ${addressRange(request.ip)}`, place };
  };

  /** Nobody waits for a mail that can't leave. */
  async function mustLeave(to: string) {
    const when = await business.outbox.mailsLeave(to);
    if (when === 'later') throw new CallError(503, "We can't send emails right now. Yours comes once we can again, within a day.");
    if (when === 'never') throw new CallError(503, "This app can't send emails yet. Please ask the people who run it for help.");
    return when;
  }

  // Fastify keeps hooks and parsers within this registration, so those below don't reach routes
  // outside `/accounts`.
  await business.http.register(
    async (http) => {
      takeTurns(http, { callerOf: (request) => accounts.turnOf(bearer(request)), largestBody: () => smallBody, guestOf });
      // Runs as each route is declared, so it has to stand above them: a route declared earlier
      // would keep its own body limit.
      http.addHook('onRoute', (route) => {
        route.bodyLimit = smallBody;
      });
      // Browsers send forms this way. `code=a&password=b` becomes `{ code: 'a', password: 'b' }`,
      // which `texts` reads like JSON; of a repeated field the last one counts.
      http.addContentTypeParser('application/x-www-form-urlencoded', { parseAs: 'string' }, (_request, body, done) =>
        done(null, Object.fromEntries(new URLSearchParams(String(body)))),
      );

      http.post('/create', async (request, reply) => {
        const { email, password } = texts(request, 'email', 'password');
        const from = addressRange(request.ip);
        await newcomers.enter(`create ${from}`, limits.create, reply.raw);
        const { attempt, about } = request.body as Data;
        const account = { email, password, record: toldIn(about), attempt: typeof attempt === 'string' ? attempt : null };
        return session(await accounts.signUp(account, from));
      });

      http.post('/sign-in', async (request) => {
        const { email, password } = texts(request, 'email', 'password');
        const from = addressRange(request.ip);
        const device = knownDevice(request);
        // Counts before the password is checked, so that many guesses sent at once can't all get
        // past the limit while checks are still running. A wrong password stays counted, because
        // the 401 is thrown before `giveBack`.
        const giveBack = signIns.take(cleanEmail(email), from, device);
        const uid = await accounts.check(email, password, device ? device.id : from);
        if (!uid) throw new CallError(401, "That email address or password isn't right.");
        giveBack();
        // A device known only from another account gets a new id, so this sign-in doesn't sign one
        // id for two accounts.
        return session(uid, device?.isOwn ? device.id : undefined);
      });

      http.post('/renew', async (request) => {
        const renewed = await accounts.sessions.renew(texts(request, 'secret').secret);
        if (!renewed) throw new CallError(401, 'You have been signed out. Please sign in again.', { sessionEnded: true });
        return { token: renewed.token, minutes: renewed.minutes, account: accountOf(renewed.uid) };
      });

      http.post('/sign-out', async (request) => {
        const { pushTokens } = request.body as Data;
        const tokens = Array.isArray(pushTokens) ? pushTokens.filter(isToken).slice(0, mostTokens) : [];
        await accounts.sessions.end(texts(request, 'secret').secret, tokens);
        return {};
      });

      http.post('/send-password', async (request, reply) => {
        const { email } = texts(request, 'email');
        const device = knownDevice(request);
        // A known device uses up its own limit first. Only after that, or without such a device,
        // does the request count for the shared address, where it may have to wait.
        if (!device || !tries.take(`mail from ${device.id}`, mailLimits.toAddress))
          await newcomers.enter(`mail from ${addressRange(request.ip)}`, limits.mailFromAddress, reply.raw);
        take(`mail to ${cleanEmail(email)}`, mailLimits.toAddress);
        // Unknown addresses take as long (timing attack), and get the same answer.
        const shortest = pause(business.settings.dataDir === null ? 0 : 1000);
        // The pause is already running, so the two overlap: with a pause of 1000 ms, a reset that
        // takes 300 ms goes on after 1000 ms, not 1300.
        await accounts.sendPasswordReset(email);
        await shortest;
        // Comes after the reset, because the message for 'later' promises a mail that must have
        // been asked for by then.
        await mustLeave(cleanEmail(email));
        return {};
      });

      http.post('/send-address', async (request) => {
        const { uid } = caller(request);
        const { email } = accounts.byId(uid)!;
        if (!accounts.mayAskForMail(uid, email)) throw tooMany();
        await accounts.sendVerification(uid);
        const when = await mustLeave(email);
        if (when === 'not there') throw new CallError(503, 'No email reaches this address at present. Is it spelled right?');
        return {};
      });

      const show = (reply: FastifyReply, page: Parameters<typeof sendPage>[2]) => sendPage(business, reply, page);

      http.get<{ Querystring: { code?: string } }>('/password', async (request, reply) => {
        const code = String(request.query.code);
        const account = accounts.whoHas(code, 'password');
        return show(reply, account ? choosePassword(code, account.email) : linkTooOld);
      });

      http.post('/password', async (request, reply) => {
        const { code, password } = texts(request, 'code', 'password');
        const account = accounts.whoHas(code, 'password');
        if (!account) return show(reply, linkTooOld);
        try {
          // Inside the `try`, so that too many attempts appear as a message in the form, like
          // other refusals.
          take(`set password ${account.uid}`, limits.setPassword);
          await accounts.setPassword(code, password);
          // Only once the password is set: this forgives earlier guesses at the account and, for
          // an hour, spares it the limit that its network address shares.
          signIns.hasNewPassword(account.email);
          return await show(reply, passwordChosen);
        } catch (error) {
          // A code can run out between `whoHas` and `setPassword`: 410 then shows the page for old
          // links. Other refusals bring back the form with their message and the same code.
          if (!(error instanceof CallError)) throw error;
          return show(reply, error.status === 410 ? linkTooOld : choosePassword(code, account.email, error.message));
        }
      });

      // Only looks the code up. Confirming takes the POST below, so a mail program that fetches
      // links ahead confirms nothing.
      http.get<{ Querystring: { code?: string } }>('/address', async (request, reply) => {
        const code = String(request.query.code);
        const account = accounts.whoHas(code, 'address');
        return show(reply, account ? confirmAddress(code, account.email) : linkTooOld);
      });

      http.post('/address', async (request, reply) => {
        const { code } = texts(request, 'code');
        if (!accounts.whoHas(code, 'address')) return show(reply, linkTooOld);
        await accounts.confirmAddress(code);
        return show(reply, addressConfirmed);
      });
    },
    { prefix: '/accounts' },
  );
}

const isToken = (token: unknown): token is string => typeof token === 'string' && /^[^/]+$/.test(token);

/** What people say about themselves as they sign up. */
const toldIn = (about: unknown): Data =>
  Object.fromEntries(
    ['firstName', 'lastName', 'phone', 'activeLocation'].flatMap((field) => {
      // `{ firstName: 'Anna', phone: 5, role: 'x' }` gives `{ firstName: 'Anna' }`: other fields,
      // and values that aren't text, are dropped without an error.
      const told: unknown = isMap(about) ? about[field] : null;
      return typeof told === 'string' ? [[field, told]] : [];
    }),
  );

export const bearer = (request: FastifyRequest) => /^Bearer (\S+)$/.exec(request.headers.authorization ?? '')?.[1];

/**
 * Stops at the first name that is missing. An empty text passes, and the whole body comes back, so
 * fields that weren't named are still unchecked.
 */
function texts<Name extends string>(request: FastifyRequest, ...names: Name[]) {
  const body = (request.body ?? {}) as Record<string, unknown>;
  for (const name of names) if (typeof body[name] !== 'string') throw new CallError(400, `"${name}" is missing.`);
  return body as Record<Name, string>;
}
