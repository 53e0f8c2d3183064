import { createECDH, randomBytes } from 'node:crypto';
import { mkdtempSync, writeFileSync } from 'node:fs';
import { createServer as createWebServer } from 'node:http';
import https from 'node:https';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PassThrough, Readable } from 'node:stream';
import { text as textOf } from 'node:stream/consumers';
import { type TestContext, mock } from 'node:test';
import { JWT } from 'google-auth-library';
import Stripe from 'stripe';
import type { Data } from '#domain/documents';
import { tokenOf } from '#domain/push-tokens';

/**
 * How a service outside behaves. "fails" answers 500 and has done nothing, "fails afterwards" has done it all the same, "loses answers" too,
 * but nothing arrives. "silent" takes the request and says nothing, "slow" does it and answers when nobody waits any more: `waitAtMost`
 * makes that soon.
 */
export type Weather = 'fine' | 'off' | 'silent' | 'slow' | 'fails' | 'fails afterwards' | 'loses answers';

/**
 * Nobody waits longer than so many milliseconds for an answer from outside, where it would be half a minute. Shorter pauses shrink with it.
 * The time passes in steps, and this process has its turn after each: what is on its way arrives, however busy the machine is.
 */
export function waitAtMost({ mock }: Pick<TestContext, 'mock'>, time: number) {
  const step = time / 50;
  const { setTimeout } = globalThis;
  const sooner = (run: (...rest: unknown[]) => void, pause: number, ...rest: unknown[]) => {
    const shorter = Math.min((pause * time) / 20_000, time);
    let left = Math.round(shorter / step);
    const timer = setTimeout(() => (--left > 0 ? timer.refresh() : run(...rest)), Math.min(shorter, step));
    return timer;
  };
  mock.method(AbortSignal, 'timeout', (pause: number) => {
    const wait = new AbortController();
    sooner(() => wait.abort(new DOMException('Nobody waits any more', 'TimeoutError')), pause).unref();
    return wait.signal;
  });
  // Libraries have timers of their own. The business that opens here, and who calls it, keep all their time
  const asksOutside = () => /node_modules\/(nodemailer|stripe)\//.test(new Error().stack!);
  const choose = (run: () => void, pause = 0, ...rest: []) => (asksOutside() ? sooner : setTimeout)(run, pause, ...rest);
  mock.method(globalThis, 'setTimeout', choose as typeof setTimeout);
}

/** Nothing comes any more until whoever asks gives up. */
const givenUp = (signal?: AbortSignal | null) =>
  new Promise<never>((_, reject) => {
    const end = () => reject(signal!.reason as Error);
    if (signal?.aborted) end();
    else signal?.addEventListener('abort', end);
  });

/** What stands between a service and whoever asks it. `turn` changes it, for so many requests or until it is turned again. */
export function weather() {
  let [state, left]: [Weather, number] = ['fine', Infinity];
  let lines = Promise.withResolvers<never>();
  return {
    now: () => state,
    turn(next: Weather, times = Infinity) {
      [state, left] = [next, times];
    },
    /** Cuts off all who still wait for an answer. */
    hangUp() {
      lines.promise.catch(() => undefined);
      lines.reject(new TypeError('terminated'));
      lines = Promise.withResolvers();
    },
    async through(answer: () => Response | Promise<Response>, signal?: AbortSignal | null): Promise<Response> {
      if (left-- <= 0) [state, left] = ['fine', Infinity];
      const today = state;
      if (today === 'off') throw new TypeError('fetch failed');
      const said = today === 'silent' ? null : await answer();
      if (!said || today === 'slow') return Promise.race([givenUp(signal), lines.promise]);
      if (today === 'loses answers') throw new TypeError('fetch failed', { cause: { code: 'UND_ERR_SOCKET' } });
      return said;
    },
  };
}

type Outside = ReturnType<typeof weather>;

/** For services that remember no answers: asked again, they do it again. */
const forgetful = (outside: Outside, answer: () => Response | Promise<Response>, signal?: AbortSignal | null) =>
  outside.through(async () => {
    const today = outside.now();
    const said = today === 'fails' ? null : await answer();
    return said && today !== 'fails afterwards' ? said : Response.json({}, { status: 500 });
  }, signal);

/**
 * Plays the real card service for a business in this process: whatever is made there gets an id, and `asked` tells of it. `lists` has what
 * is there already, by its kind.
 */
export function playCardService(secretKey: string, lists: Record<string, { id?: string; created: number }[]> = {}) {
  const { fetch } = globalThis;
  const asked: { path: string; body: Data }[] = [];
  mock.method(globalThis, 'fetch', async (url: string | URL, request: RequestInit = {}) => {
    const { host, pathname, searchParams } = new URL(url);
    if (host !== 'api.stripe.com') return fetch(url, request);
    const key = new Headers(request.headers).get('authorization')!.replace('Bearer ', '');
    const isPublic = key.startsWith('pk_') && pathname.startsWith('/v1/setup_intents/');
    if (key !== secretKey && !isPublic) {
      return Response.json({ error: { type: 'invalid_request_error', message: 'Invalid API Key provided' } }, { status: 401 });
    }
    // How keys are tried
    if (pathname === '/v1/account') return Response.json({ id: 'acct_1' });
    if (pathname.startsWith('/v1/setup_intents')) return Response.json({ id: 'seti_1', client_secret: 'seti_1_secret_1' });
    if (pathname === '/v1/customers/search') return Response.json({ object: 'search_result', data: [], has_more: false });
    if (pathname.startsWith('/v1/customers/')) return Response.json({ metadata: {}, invoice_settings: {} });
    const [kind, named] = pathname.replace('/v1/', '').split('/');
    const listed = named && lists[kind!]?.find(({ id }) => id === named);
    if (listed) return Response.json(listed);
    const isMade = asked.some(({ path }, i) => named === `${path}_${i + 1}`);
    if (named && ['products', 'plans', 'subscriptions'].includes(kind!) && !isMade) {
      const message = `No such ${kind}: '${named}'`;
      return Response.json({ error: { type: 'invalid_request_error', code: 'resource_missing', message } }, { status: 404 });
    }
    if (request.method === 'GET') {
      const [from, until] = ['gte', 'lt'].map((end) => Number(searchParams.get(`created[${end}]`) ?? NaN));
      const data = (lists[kind!] ?? []).filter(({ created }) => !(created < from!) && !(created >= until!));
      return Response.json({ object: 'list', data, has_more: false });
    }
    const path = pathname.replace('/v1/', '');
    const body: Data = Object.fromEntries(new URLSearchParams(String(request.body)));
    asked.push({ path, body });
    const id = `${path}_${asked.length}`;
    const own = { webhook_endpoints: { secret: `whsec_${id}` }, subscriptions: { status: 'active', customer: body['customer'] } };
    return Response.json({ id, ...own[path as keyof typeof own] });
  });
  return asked;
}

/**
 * Plays the mail and the SMS service, which take one key each: "SG.good", and "token" for the account "AC1". With "SG.offline" the
 * mail service isn't reached. Gives what they were sent. They refuse what the real ones refuse: an address without "@", a number without
 * "+", and a text of more than 1600 characters. The SMS service tells what it has sent to a number.
 */
export function playMessageServices({ mails = weather(), texts = weather(), now = () => new Date() } = {}) {
  const { fetch } = globalThis;
  const sent: string[] = [];
  const made: { to: string; body: string; date_created: string }[] = [];

  function takeMail(body: string) {
    const { email } = JSON.parse(body).personalizations[0].to[0];
    if (!String(email).includes('@')) {
      const error = { message: 'Does not contain a valid address.', field: 'personalizations.0.to.0.email' };
      return Response.json({ errors: [error] }, { status: 400 });
    }
    sent.push(body);
    return new Response('{}', { status: 202 });
  }

  function takeText(text: string) {
    const [to, body] = ['To', 'Body'].map((name) => new URLSearchParams(text).get(name) ?? '') as [string, string];
    const refuse = (code: number, message: string) => Response.json({ status: 400, code, message }, { status: 400 });
    if (!to.startsWith('+')) return refuse(21211, `Invalid 'To' Phone Number: ${to}`);
    if (body.length > 1600) return refuse(21617, 'The concatenated message body exceeds the 1600 character limit');
    sent.push(text);
    made.push({ to, body, date_created: now().toUTCString() });
    return Response.json({ status: 'queued' }, { status: 201 });
  }

  mock.method(globalThis, 'fetch', async (url: string | URL, request: RequestInit = {}) => {
    const { host, searchParams } = new URL(url);
    if (!['api.sendgrid.com', 'api.twilio.com'].includes(host)) return fetch(url, request);
    const isMail = host === 'api.sendgrid.com';
    const login = new Headers(request.headers).get('authorization')!;
    if (login === 'Bearer SG.offline') throw new TypeError('fetch failed');
    const answer = () => {
      if (!['Bearer SG.good', `Basic ${btoa('AC1:token')}`].includes(login)) {
        const message = 'The key is not valid.';
        return Response.json(isMail ? { errors: [{ message }] } : { message }, { status: 401 });
      }
      if (isMail) return takeMail(String(request.body));
      if (request.method === 'POST') return takeText(String(request.body));
      return Response.json({ messages: made.filter(({ to }) => to === searchParams.get('To')).reverse() });
    };
    return forgetful(isMail ? mails : texts, answer, request.signal);
  });
  return sent;
}

/**
 * Plays the push services of browsers: `device` gives the token of a new one, `sent` has the devices that got a message, and `answers` what
 * is said for single ones: 410 is gone, 403 a wrong key, 413 a message of more than 4096 bytes.
 */
export function playPushServices({ outside = weather() } = {}) {
  const sent: string[] = [];
  const asked: string[] = [];
  const answers = new Map<string, number>();
  mock.method(https, 'request', ({ path }: { path: string }, done: (answer: Readable) => void) => {
    const device = path.slice(1);
    let size = 0;
    const request = Object.assign(new PassThrough(), { setTimeout() {} });
    const take = () => {
      const status = answers.get(device) ?? (size > 4096 ? 413 : 201);
      if (status === 201) sent.push(device);
      return new Response(null, { status });
    };
    const arrive = ({ status }: Response) => done(Object.assign(Readable.from(['']), { statusCode: status, headers: {} }));
    request.on('data', (chunk: Buffer) => (size += chunk.length));
    request.on('end', () => {
      asked.push(device);
      forgetful(outside, take, AbortSignal.timeout(1)).then(arrive, (error: Error) => request.emit('error', error));
    });
    return request;
  });
  return {
    sent,
    /** Also in vain. */
    asked,
    answers,
    turn: outside.turn,
    device(name: string) {
      const keys = createECDH('prime256v1');
      keys.generateKeys();
      const secrets = { p256dh: keys.getPublicKey('base64url'), auth: randomBytes(16).toString('base64url') };
      return tokenOf({ endpoint: `https://fcm.googleapis.com/${name}`, keys: secrets });
    },
  };
}

/**
 * Plays the push service of Android phones for a business with this `key`. `sent` has what phones show, `asked` each phone that it was asked
 * for, and `answers` what is said for single ones: 404 is gone, 403 another app's, 400 a message of more than 4096 bytes.
 */
export function playPhonePush() {
  const { fetch } = globalThis;
  const outside = weather();
  const answers = new Map<string, number>();
  const sent: Data[] = [];
  const asked: string[] = [];
  const key = join(mkdtempSync(join(tmpdir(), 'push-')), 'key.json');
  writeFileSync(key, JSON.stringify({ client_email: 'a@b.c', private_key: 'key', project_id: 'studio' }));
  mock.method(JWT.prototype, 'getAccessToken', async () => ({ token: 'access' }));
  mock.method(globalThis, 'fetch', async (url: string | URL, request: RequestInit = {}) => {
    if (!String(url).startsWith('https://fcm.googleapis.com/v1/projects/studio/')) return fetch(url, request);
    const { message } = JSON.parse(String(request.body)) as { message: Data };
    const { token, notification, data } = message;
    asked.push(token);
    const take = () => {
      const isTooLong = Buffer.byteLength(JSON.stringify({ notification, data })) > 4096;
      const status = answers.get(token) ?? (isTooLong ? 400 : 200);
      if (status === 200) sent.push(message);
      return Response.json({}, { status });
    };
    return forgetful(outside, take, request.signal);
  });
  return { key, turn: outside.turn, hangUp: outside.hangUp, answers, sent, asked };
}

/** A system that takes webhooks. `calls` has what it got, also where its answer didn't arrive. */
export async function webhookReceiver() {
  const calls: { headers: NodeJS.Dict<string | string[]>; body: Data }[] = [];
  const outside = weather();
  const server = createWebServer(async (request, answer) => {
    const body = JSON.parse(await textOf(request));
    const take = () => {
      calls.push({ headers: request.headers, body });
      return new Response();
    };
    forgetful(outside, take).then(
      ({ status }) => answer.writeHead(status).end(),
      () => request.socket.destroy(),
    );
  });
  const listen = (port = 0) => new Promise<void>((done) => server.listen(port, '127.0.0.1', done));
  const close = async () => {
    server.closeAllConnections();
    if (server.listening) await new Promise((done) => server.close(done));
  };
  await listen();
  const { port } = server.address() as AddressInfo;
  return {
    url: `http://127.0.0.1:${port}/`,
    calls,
    async turn(next: Weather, times?: number) {
      outside.turn(next, times);
      await close();
      if (next !== 'off') await listen(port);
    },
    [Symbol.asyncDispose]: close,
  };
}

/** What the card service sends when it has charged a subscription, or has failed to. */
export function invoiceEvent(id: string, type: 'succeeded' | 'failed', invoice: Data, time: Date) {
  const created = Math.floor(time.getTime() / 1000);
  const payload = JSON.stringify({ id, object: 'event', type: `invoice.payment_${type}`, created, data: { object: invoice } });
  return {
    payload,
    signedWith: (secret: string) => Stripe.webhooks.generateTestHeaderString({ payload, secret, timestamp: created }),
  };
}

type MailServerState = 'right' | 'refuses' | 'knows nobody' | 'down' | 'silent' | 'loses answers';

/**
 * A mail server that takes or refuses one mail after another, each after so many milliseconds. With `turn` it refuses them all, doesn't
 * know the business's password, is down, lets everybody in and says nothing, or takes the mail and hangs up. It has no mailbox for the addresses in `unknown`, and `asked` has whom it was asked for.
 */
export async function mailServer({ refuses = false, takes = 0 } = {}) {
  const mails: string[] = [];
  const asked: string[] = [];
  const unknown = new Set<string>();
  const sockets = new Set<Socket>();
  let state: MailServerState = refuses ? 'refuses' : 'right';
  const server = createServer((socket) => {
    sockets.add(socket);
    let text: string | null = null;
    let rest = '';
    const answer = (line: string): string => {
      const to = /^RCPT TO:<(.*?)>/.exec(line)?.[1];
      if (to) asked.push(to);
      if (/^EHLO/.test(line)) return '250-mail.example\r\n250 AUTH PLAIN';
      if (/^AUTH/.test(line)) return state === 'knows nobody' ? '535 5.7.8 wrong password' : '235 welcome';
      if (/^MAIL/.test(line) && state === 'refuses') return '451 come back later';
      if (to && unknown.has(to)) return `550 5.1.1 <${to}>: nobody has this address`;
      if (/^DATA/.test(line)) return '354 go on';
      return /^QUIT/.test(line) ? '221 bye' : '250 fine';
    };
    if (state !== 'silent') socket.write('220 ready\r\n');
    socket.on('data', (chunk) => {
      const lines = (rest + chunk.toString()).split('\r\n');
      rest = lines.pop()!;
      for (const line of lines) {
        if (text === null) {
          const said = answer(line);
          if (said.startsWith('354')) text = '';
          setTimeout(() => socket.write(`${said}\r\n`), /^[45]/.test(said) ? takes : 0);
        } else if (line !== '.') text += `${line}\n`;
        else {
          mails.push(text);
          text = null;
          if (state === 'loses answers') socket.destroy();
          else setTimeout(() => socket.write('250 taken\r\n'), takes);
        }
      }
    });
    socket.on('error', () => {});
  });
  const listen = (port = 0) => new Promise<void>((done) => server.listen(port, '127.0.0.1', done));
  const close = async () => {
    for (const socket of sockets) socket.destroy();
    sockets.clear();
    if (server.listening) await new Promise((done) => server.close(done));
  };
  await listen();
  const { port } = server.address() as { port: number };
  return {
    url: `smtp://127.0.0.1:${port}`,
    mails,
    asked,
    unknown,
    async turn(next: MailServerState) {
      // Who was let in before has to say again who they are
      await close();
      state = next;
      if (next !== 'down') await listen(port);
    },
    [Symbol.asyncDispose]: close,
  };
}
