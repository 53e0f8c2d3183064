import { once } from 'node:events';
import type { FastifyReply, FastifyRequest } from 'fastify';
import { WebSocket } from 'ws';
import { decode, encode } from '#domain/encoding';
import { isStaff } from '#domain/roles';
import type { Answer, Request } from '#domain/socket-protocol';
import { losesLastRole, roles } from '../accounts/loses-last-role.ts';
import { type Business, type Caller, CallError } from '../business.ts';
import { toLog } from '../disk-errors.ts';
import { Newcomers } from '../newcomers.ts';
import { addressRange } from '../rate-limit.ts';
import { singleFlight } from '../single-flight.ts';
import { knownPath } from './apps.ts';

const patience = 5_000;
/** An installation may have refused the key by mistake, as one that was started with another data folder. */
const lookAgain = 60_000;
/** Rate limit of new connections from one address, and after how many seconds the next one is taken beyond it. */
const newConnections = { most: 300, minutes: 1 };
const pace = 0.2;
/** How many bytes somebody may send before it is known that they are staff. */
const mostOfGuest = 256 * 1024;

const failure = (code: 'denied' | 'failed' | 'invalid', message: string) => ({ code, message });
const forStaff = failure('denied', 'Only staff may use the library.');
const makersOnly = failure('invalid', 'There is only the library here.');
/** "failed": the app asks again by itself, and goes on once there is a new key. */
const keyEnded = failure(
  'failed',
  'This app’s key for the library doesn’t work any more. Whoever looks after the server can get a new one.',
);

/**
 * The way of staff to the library of another installation, which speaks the documents' protocol. Their own backend lets them through, and
 * says there which app they come from: so nobody else holds the key.
 */
export function addLibraryLine({ accounts, clock, documents, http, settings }: Business) {
  const { library } = settings;
  const newcomers = new Newcomers(clock, pace);
  const lines = new Set<Line>();
  const lookOnce = singleFlight<boolean>();
  let isKnown = true;
  let told = '';

  const tell = (problem: string) => {
    if (problem && problem !== told) console.warn(problem);
    told = problem;
  };

  /** Whether the other installation takes the key. Throws when it can't be reached. */
  const look = ({ url, token }: NonNullable<typeof library>) =>
    lookOnce('', async () => {
      const asked = { headers: { authorization: `Bearer ${token}` }, signal: AbortSignal.timeout(patience) };
      const status = await fetch(`${url}/functions/${knownPath}`, asked).then(
        (answer) => answer.status,
        () => 0,
      );
      isKnown = status !== 401 && status !== 403;
      if (isKnown && status !== 200) {
        tell(`The library at ${url} can't be reached${status ? `: it answers with ${status}` : ''}.`);
        throw new CallError(503, 'The library can’t be reached.');
      }
      tell(isKnown ? '' : `The library at ${url} doesn't take the key in LIBRARY_KEY any more.`);
      return isKnown;
    });

  /** Without the other installation there is no connection: the app then says so, and tries again by itself. */
  async function onRequest({ ip }: FastifyRequest, reply: FastifyReply) {
    if (!library) throw new CallError(404, 'This app uses its own library.');
    await newcomers.enter(addressRange(ip), newConnections, reply.raw);
    await look(library);
  }

  http.get('/library/documents', { websocket: true, onRequest }, (browser, { raw }) => {
    const line = new Line(
      browser,
      (token) => accounts.holder(token),
      async (hello) => {
        if (!isKnown) return keyEnded;
        const there = new WebSocket(`${library!.url.replace(/^http/, 'ws')}/documents`, {
          perMessageDeflate: false,
          handshakeTimeout: patience,
          autoPong: false,
        });
        await once(there, 'open');
        there.send(encode({ ...hello, token: library!.token } satisfies Request));
        return there;
      },
    );
    lines.add(line);
    browser.on('close', () => lines.delete(line));
    const before = raw.socket.bytesRead;
    raw.socket.setKeepAlive(true, 60_000);
    raw.socket.on('data', () => {
      if (!line.isOpen && raw.socket.bytesRead - before > mostOfGuest) browser.terminate();
    });
  });

  const recheck = (uid: string) => lines.forEach((line) => line.recheck(uid));
  accounts.onSessionEnd(recheck);
  documents.react(
    'library of a former colleague',
    roles,
    ({ params }) => recheck(params['uid']!),
    (change) => losesLastRole(accounts, change),
  );
}

type Refusal = ReturnType<typeof failure>;

/** One browser, and once somebody on the staff is there, its connection to the other installation. */
class Line {
  private readonly browser: WebSocket;
  private readonly holderOf: (token: string | null) => () => Caller | null;
  private readonly open: (hello: Request & { type: 'hello' }) => Promise<WebSocket | Refusal>;
  private holder: (() => Caller | null) | null = null;
  private uid: string | undefined;
  private there: WebSocket | Refusal = forStaff;

  constructor(browser: WebSocket, holderOf: Line['holderOf'], open: Line['open']) {
    this.browser = browser;
    this.holderOf = holderOf;
    this.open = open;
    let turn = Promise.resolve();
    browser.on('message', (data: Buffer) => {
      // In their order, and no faster than the other side takes them
      browser.pause();
      turn = turn
        .then(() => this.receive(String(data)))
        .then(() => browser.resume())
        .catch((error: unknown) => {
          console.error('The way to the library broke off:', toLog(error));
          browser.terminate();
        });
    });
    browser.on('error', () => browser.terminate());
    browser.on('close', () => this.there instanceof WebSocket && this.there.terminate());
  }

  get isOpen() {
    return this.there instanceof WebSocket;
  }

  /** Ends the line of somebody who may not use it any more. Their app comes back, and hears so. */
  recheck(uid: string) {
    if (this.uid === uid && this.isOpen && !this.isStaffs()) this.browser.terminate();
  }

  private isStaffs() {
    return isStaff(this.holder?.()?.roles ?? []);
  }

  private async receive(text: string) {
    const request = decode(text) as Request;
    if (request.type === 'hello') return this.greet(request);
    const { there } = this;
    const refusal = !(there instanceof WebSocket) ? there : 'db' in request && request.db !== 'maker' ? makersOnly : null;
    if (refusal) return this.refuse(request, refusal);
    await new Promise<void>((resolve, reject) => (there as WebSocket).send(text, (error) => (error ? reject(error) : resolve())));
  }

  private async greet(hello: Request & { type: 'hello' }) {
    const isFirst = !this.holder;
    this.holder = this.holderOf(typeof hello.token === 'string' ? hello.token : null);
    this.uid = this.holder()?.uid;
    // What the one before has opened is asked for again, as the one who is there now
    if (!isFirst) return this.isOpen === this.isStaffs() ? undefined : this.browser.terminate();
    if (!this.isStaffs()) return;
    const there = (this.there = await this.open(hello));
    if (!(there instanceof WebSocket)) return void setTimeout(() => this.browser.terminate(), lookAgain).unref();
    if (this.browser.readyState !== WebSocket.OPEN) return there.terminate();
    there.on('message', (data: Buffer, binary) => {
      there.pause();
      this.browser.send(data, { binary }, () => there.resume());
    });
    // The other installation finds out by itself whether the browser is still there
    there.on('ping', () => (this.isStaffs() ? this.browser.ping() : this.browser.terminate()));
    this.browser.on('pong', () => there.readyState === WebSocket.OPEN && there.pong());
    there.on('error', () => there.terminate());
    there.on('close', () => this.browser.terminate());
  }

  private refuse(request: Request, error: Refusal) {
    const answer: Answer | null =
      request.type === 'ping' ? { pong: true } : 'n' in request && request.type !== 'stop' ? { n: request.n, error } : null;
    if (answer) this.browser.send(encode(answer));
  }
}
