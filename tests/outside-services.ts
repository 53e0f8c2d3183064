import { createServer, type Socket } from 'node:net';
import { mock } from 'node:test';
import Stripe from 'stripe';
import type { Data } from '#domain/documents';

/**
 * How a service outside behaves. "fails" answers 500 and has done nothing, "fails afterwards" has done it all the same, "loses answers" too,
 * but nothing arrives, and "silent" takes the request and says nothing.
 */
export type Weather = 'fine' | 'off' | 'silent' | 'fails' | 'fails afterwards' | 'loses answers';

/** What stands between a service and whoever asks it. `turn` changes it, for so many requests or until it is turned again. */
export function weather() {
  let [state, left]: [Weather, number] = ['fine', Infinity];
  return {
    now: () => state,
    turn(next: Weather, times = Infinity) {
      [state, left] = [next, times];
    },
    async through(answer: () => Response | Promise<Response>, signal?: AbortSignal | null): Promise<Response> {
      if (left-- <= 0) [state, left] = ['fine', Infinity];
      const today = state;
      if (today === 'off') throw new TypeError('fetch failed');
      if (today === 'silent') return new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason as Error)));
      const said = await answer();
      if (today === 'loses answers') throw new TypeError('fetch failed');
      return said;
    },
  };
}

/**
 * Plays the real card service for a business in this process: whatever is made there gets an id, and `asked` tells of it. `lists` has what
 * is there already, by its kind.
 */
export function playCardService(secretKey: string, lists: Record<string, { created: number }[]> = {}) {
  const { fetch } = globalThis;
  const asked: { path: string; body: Data }[] = [];
  mock.method(globalThis, 'fetch', async (url: string | URL, request: RequestInit = {}) => {
    const { host, pathname, searchParams } = new URL(url);
    if (host !== 'api.stripe.com') return fetch(url, request);
    if (new Headers(request.headers).get('authorization') !== `Bearer ${secretKey}`) {
      return Response.json({ error: { type: 'invalid_request_error', message: 'Invalid API Key provided' } }, { status: 401 });
    }
    if (pathname.startsWith('/v1/customers/')) return Response.json({ metadata: {}, invoice_settings: {} });
    const [kind, named] = pathname.replace('/v1/', '').split('/');
    if (named && ['products', 'plans'].includes(kind!) && !asked.some(({ path }, i) => named === `${path}_${i + 1}`)) {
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
 * mail service isn't reached. Gives what they were sent.
 */
export function playMessageServices() {
  const { fetch } = globalThis;
  const sent: string[] = [];
  mock.method(globalThis, 'fetch', async (url: string | URL, request: RequestInit = {}) => {
    const { host } = new URL(url);
    if (!['api.sendgrid.com', 'api.twilio.com'].includes(host)) return fetch(url, request);
    const login = new Headers(request.headers).get('authorization')!;
    if (login === 'Bearer SG.offline') throw new TypeError('fetch failed');
    if (!['Bearer SG.good', `Basic ${btoa('AC1:token')}`].includes(login)) {
      const message = 'The key is not valid.';
      return Response.json(host === 'api.sendgrid.com' ? { errors: [{ message }] } : { message }, { status: 401 });
    }
    sent.push(String(request.body));
    return new Response('{}', { status: 202 });
  });
  return sent;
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

type MailServerState = 'right' | 'refuses' | 'knows nobody' | 'down';

/**
 * A mail server that takes or refuses one mail after another, each after so many milliseconds. With `turn` it refuses them all, doesn't
 * know the business's password, or is down. It has no mailbox for the addresses in `unknown`, and `asked` has whom it was asked for.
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
    socket.write('220 ready\r\n');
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
          setTimeout(() => socket.write('250 taken\r\n'), takes);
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
