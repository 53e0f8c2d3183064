import type { FastifyReply, FastifyRequest } from 'fastify';
import { setTimeout as pause } from 'node:timers/promises';
import type { Data } from '#domain/documents';
import { isMap } from '#domain/encoding';
import { type Business, CallError } from '../business.ts';
import { type BusinessAccounts, cleanEmail } from './accounts.ts';
import { takeTurns } from '../fair-requests.ts';
import { addressRange, type Limit, Limits, tooMany } from '../rate-limit.ts';
import { addressConfirmed, choosePassword, confirmAddress, linkTooOld, passwordChosen, sendPage } from './pages.ts';

/** Rate limits. Everybody in a studio may share one address. */
const limits = {
  signIn: { most: 10, minutes: 15 },
  signInFromAddress: { most: 100, minutes: 15 },
  signInToAccount: { most: 200, minutes: 60 },
  create: { most: 60, minutes: 60 },
  mail: { most: 5, minutes: 60 },
  /** Counts for the account, whichever address it has. */
  mailFromAccount: { most: 10, minutes: 60 },
  mailFromAddress: { most: 60, minutes: 60 },
  setPassword: { most: 20, minutes: 60 },
} satisfies Record<string, Limit>;

/** How many accounts a device is known to. */
const mostDevices = 10;

/** HTTP routes of the accounts, and the pages behind links in mails. */
export async function accountRoutes(business: Business, accounts: BusinessAccounts) {
  const tries = new Limits(business.clock);
  const take = (key: string, limit: Limit) => {
    if (!tries.take(key, limit)) throw tooMany();
  };

  const session = async (uid: string, device = accounts.sessions.newDevice(uid)) => ({
    ...(await accounts.sessions.start(uid)),
    account: accountOf(uid),
    device,
  });
  const accountOf = (uid: string) => {
    const { email, emailVerified } = accounts.byId(uid)!;
    return { uid, email, emailVerified };
  };
  const caller = (request: FastifyRequest) => {
    const found = accounts.caller(bearer(request));
    if (!found) throw new CallError(401, 'Please sign in first.');
    return found;
  };

  /** The device on which somebody signs in, if they have done so there before. */
  const knownDevice = ({ body }: FastifyRequest, email: string) => {
    const { devices } = body as { devices?: unknown };
    const uid = typeof devices === 'string' && accounts.find(email)?.uid;
    return uid ? accounts.sessions.deviceOf(uid, devices.split(' ').slice(0, mostDevices)) : undefined;
  };

  /** Nobody waits for a mail that can't leave. */
  async function mustLeave(to: string) {
    const when = await business.outbox.mailsLeave(to);
    if (when === 'later') throw new CallError(503, "We can't send e-mails right now. Yours comes once we can again, within a day.");
    if (when === 'never') throw new CallError(503, "This app can't send e-mails yet. Please ask the people who run it for help.");
    return when;
  }

  await business.http.register(
    async (http) => {
      takeTurns(http, (request) => accounts.caller(bearer(request)));
      http.addHook('onRoute', (route) => {
        route.bodyLimit = 16 * 1024;
      });
      http.addContentTypeParser('application/x-www-form-urlencoded', { parseAs: 'string' }, (_request, body, done) =>
        done(null, Object.fromEntries(new URLSearchParams(String(body)))),
      );

      http.post('/create', async (request) => {
        const { email, password } = texts(request, 'email', 'password');
        const from = addressRange(request.ip);
        take(`create ${from}`, limits.create);
        const { attempt, about } = request.body as Data;
        const account = { email, password, record: toldIn(about), attempt: typeof attempt === 'string' ? attempt : null };
        return session(await accounts.signUp(account, from));
      });

      http.post('/sign-in', async (request) => {
        const { email, password } = texts(request, 'email', 'password');
        const from = addressRange(request.ip);
        const device = knownDevice(request, email);
        const counts: [string, Limit][] = device
          ? // By itself, so that nobody's guesses lock out the owner.
            [[`sign in ${device} ${cleanEmail(email)}`, limits.signIn]]
          : [
              // First, so that one attacker can't use up the limits of others.
              [`sign in ${from}`, limits.signInFromAddress],
              [`sign in ${from} ${cleanEmail(email)}`, limits.signIn],
              [`sign in to ${cleanEmail(email)}`, limits.signInToAccount],
            ];
        for (const [key, limit] of counts) take(key, limit);
        const uid = await accounts.check(email, password, from);
        if (!uid) throw new CallError(401, "That e-mail address or password isn't right.");
        for (const [key] of counts) tries.giveBack(key);
        return session(uid, device);
      });

      http.post('/renew', async (request) => {
        const renewed = await accounts.sessions.renew(texts(request, 'secret').secret);
        if (!renewed) throw new CallError(401, 'You have been signed out. Please sign in again.', { sessionEnded: true });
        return { token: renewed.token, minutes: renewed.minutes, account: accountOf(renewed.uid) };
      });

      http.post('/sign-out', async (request) => {
        await accounts.sessions.end(texts(request, 'secret').secret);
        return {};
      });

      http.post('/send-password', async (request) => {
        const { email } = texts(request, 'email');
        take(`mail from ${addressRange(request.ip)}`, limits.mailFromAddress);
        take(`mail to ${cleanEmail(email)}`, limits.mail);
        // Unknown addresses take as long (timing attack), and get the same answer.
        const shortest = pause(business.settings.dataDir === null ? 0 : 1000);
        await accounts.sendPasswordReset(email);
        await shortest;
        await mustLeave(cleanEmail(email));
        return {};
      });

      http.post('/send-address', async (request) => {
        const { uid } = caller(request);
        take(`mail from ${uid}`, limits.mailFromAccount);
        const { email } = accounts.byId(uid)!;
        take(`mail to ${email}`, limits.mail);
        await accounts.sendVerification(uid);
        const when = await mustLeave(email);
        if (when === 'not there') throw new CallError(503, 'No e-mail reaches this address at present. Is it spelled right?');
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
          take(`set password ${account.uid}`, limits.setPassword);
          await accounts.setPassword(code, password);
          // A new password resets the limit.
          tries.forgive('sign in ', ` ${account.email}`);
          return await show(reply, passwordChosen);
        } catch (error) {
          if (!(error instanceof CallError)) throw error;
          return show(reply, error.status === 410 ? linkTooOld : choosePassword(code, account.email, error.message));
        }
      });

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

/** What people say about themselves as they sign up. */
const toldIn = (about: unknown): Data =>
  Object.fromEntries(
    ['firstName', 'lastName', 'phone', 'activeLocation'].flatMap((field) => {
      const told: unknown = isMap(about) ? about[field] : null;
      return typeof told === 'string' ? [[field, told]] : [];
    }),
  );

export const bearer = (request: FastifyRequest) => /^Bearer (\S+)$/.exec(request.headers.authorization ?? '')?.[1];

function texts<Name extends string>(request: FastifyRequest, ...names: Name[]) {
  const body = (request.body ?? {}) as Record<string, unknown>;
  for (const name of names) if (typeof body[name] !== 'string') throw new CallError(400, `"${name}" is missing.`);
  return body as Record<Name, string>;
}
