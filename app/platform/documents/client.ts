import { DocumentError, newId, type Write } from '#domain/documents';
import { largestMessage, type Answer, type DatabaseName, type Followable, type Request, type SentRecord } from '#domain/socket-protocol';
import { decode, encode } from '#domain/encoding';
import type { Database, Stop } from './database.ts';
import { lacksKinds, loadKinds } from './kinds.ts';
import { openNamespace } from './references.ts';

interface ConnectionOptions {
  /** The backend's address, as "https://…". */
  url: string;
  /** A good token of the account that is signed in, or null. */
  token?: () => string | null | Promise<string | null>;
  /** How long, in milliseconds, a read or write waits for a lost connection. */
  patience?: number;
  /** What people are told when there is none. */
  away?: string;
}

/**
 * The WebSocket connection to both databases. It reconnects by itself, and continues what is followed. Reads and writes wait for a lost
 * connection, and none is made twice. After `patience` they fail as "offline": the message says whether nothing was saved or that is
 * unknown. A failed write isn't made later.
 */
export interface Connection {
  /** The business's own documents. */
  readonly business: Database;
  /** The maker's documents. */
  readonly maker: Database;
  /** False once the connection has been missing for a moment that a person would notice. */
  readonly connected: boolean;
  /** Reports at once, and after every change. What has arrived isn't `readable` while the app lacks a file for that. */
  followConnected(next: (connected: boolean, readable: boolean) => void): Stop;
  /** To be called when somebody signed in or out: what comes next is done as that account. */
  accountChanged(uid?: string | null): void;
  close(): void;
}

export function createDatabase(options: ConnectionOptions): Connection {
  const client = new Client(options);
  return {
    business: openNamespace(client, 'business'),
    maker: openNamespace(client, 'maker'),
    get connected() {
      return client.connected;
    },
    followConnected: (next) => client.followConnected(next),
    accountChanged: (uid) => client.accountChanged(uid),
    close: () => client.close(),
  };
}

/** What a read gives: the records in order, and for a single document its version. */
interface Found {
  records: SentRecord[];
  version: number;
}

type StreamChange = { records: SentRecord[] } | { put: SentRecord[]; drop: string[] };

/** What the databases need of the connection. */
export interface Channel {
  get(db: DatabaseName, what: Followable): Promise<Found>;
  write(db: DatabaseName, writes: Write[], read?: [string, number][]): Promise<void>;
  /** Continues after a failure, as soon as the person may see it. */
  follow(db: DatabaseName, what: Followable, next: (change: StreamChange) => void, failed: (error: Error) => void): Stop;
  /** A record as this person saw it last, in a list for example. */
  known(db: DatabaseName, path: string): SentRecord | null;
}

interface Sendable {
  text: string;
  /** Over the connection of this moment. */
  sent: boolean;
}

interface Waiting extends Sendable {
  kind: 'get' | 'write';
  since: number;
  /** The account at that time: a write is never sent as somebody else. */
  account: number;
  /** It was sent once, so it may have been made. */
  tried: boolean;
  resolve(answer: Answer): void;
  reject(error: Error): void;
}

interface Seen {
  db: DatabaseName;
  what: Followable;
  /** What the backend has said so far. */
  told: Map<string, SentRecord> | null;
}

interface Following extends Sendable, Seen {
  kind: 'follow';
  stream: number | null;
  /** The next full answer is the first one. */
  fresh: boolean;
  /** What is followed, as text. */
  name: string;
  /** How long to wait after the next failure, before it is asked for again. */
  pause: number;
  again?: ReturnType<typeof setTimeout>;
  next(change: StreamChange): void;
  failed(error: Error): void;
}

const second = 1000;
const firstPause = 250;
const longestPause = 10 * second;
/** Heartbeat: after this long without a message the backend is pinged, and has as long again to answer. */
const quiet = 15 * second;
/** The same while somebody waits for an answer, or when the app comes back to the screen: a phone's line is often gone by then. */
const soon = 5 * second;
const noticeable = 2 * second;
/** Between two tries of a query that fails each time: it may be what makes others fail. */
const longestRest = 600 * second;
/** How many things that aren't followed any more are kept for people who come back to them without a connection. */
const remembered = 50;

class Client implements Channel {
  connected = true;
  private readable = true;
  private readonly options: ConnectionOptions;
  private readonly patience: number;
  private readonly id = newId();
  private readonly listeners = new Set<Parameters<Connection['followConnected']>[0]>();
  /** Everything without an end, in the order in which it was asked. */
  private readonly open = new Map<number, Waiting | Following>();
  private stopped: number[] = [];
  private readonly left = new Map<string, Seen>();
  private count = 0;

  private socket: WebSocket | null = null;
  /** Whether the backend knows whose requests come next. */
  private ready = false;
  private account = 0;
  private uid: string | null | undefined;
  private greeted = false;
  private greeting = 0;

  /** When the connection was lost. */
  private lostAt: number | null = Date.now();
  private heardAt = 0;
  /** The deadline for a message from the backend. */
  private answerBy: number | null = null;
  /** Backoff factor: grows when a connection seems dead, as it may only be slow, and shrinks as pings are answered in good time. */
  private calm = 1;
  private pingedAt: number | null = null;
  /** The device may have slept, so a line that doesn't answer is dead, not slow. */
  private waking = false;
  private lookedAt = Date.now();
  private unsent = 0;
  private pause = firstPause;
  private retry: ReturnType<typeof setTimeout> | undefined;
  private readonly watch: ReturnType<typeof setInterval>;
  private closed = false;

  constructor(options: ConnectionOptions) {
    this.options = options;
    this.patience = options.patience ?? 30 * second;
    this.watch = setInterval(() => this.look(), Math.min(second, this.patience / 4));
    // In browsers, these events tell that a phone is back online or awake.
    globalThis.addEventListener?.('online', this.wake);
    globalThis.addEventListener?.('offline', this.wake);
    globalThis.document?.addEventListener('visibilitychange', this.wake);
    this.connect();
  }

  async get(db: DatabaseName, what: Followable) {
    return (await this.ask('get', (n) => ({ type: 'get', n, db, what }))) as Answer & Found;
  }

  async write(db: DatabaseName, writes: Write[], read?: [string, number][]) {
    await this.ask('write', (n) => ({ type: 'write', n, db, writes, ...(read && { read }) }));
  }

  follow(db: DatabaseName, what: Followable, next: Following['next'], failed: Following['failed']): Stop {
    const n = ++this.count;
    const following: Following = {
      kind: 'follow',
      text: encode({ type: 'follow', n, db, what }),
      sent: false,
      stream: null,
      fresh: true,
      name: encode([db, what]),
      db,
      what,
      told: null,
      pause: noticeable,
      next,
      failed,
    };
    this.add(n, following);
    if (!this.connected) queueMicrotask(() => this.open.has(n) && this.recall(following));
    return () => {
      if (this.open.delete(n) && following.sent) this.stopped.push(n);
      clearTimeout(following.again);
      this.remember(following);
      this.flush();
    };
  }

  known(db: DatabaseName, path: string) {
    const followed = [...this.open.values()].filter((entry) => entry.kind === 'follow');
    const isWhole = ({ what }: Seen) => typeof what === 'string' || !what.without;
    const seen = [...this.left.values(), ...followed].findLast((one) => one.db === db && one.told?.has(path) && isWhole(one));
    return seen?.told?.get(path) ?? null;
  }

  private remember({ name, db, what, told }: Following) {
    if (!told) return;
    this.left.delete(name);
    this.left.set(name, { db, what, told });
    if (this.left.size > remembered) this.left.delete(this.left.keys().next().value!);
  }

  /** Tells what was there when people left it. The backend's answer takes its place. */
  private recall({ name, told, next }: Following) {
    const records = !told && this.left.get(name)?.told?.values();
    if (records) next({ records: [...records] });
  }

  followConnected(next: Parameters<Connection['followConnected']>[0]): Stop {
    this.listeners.add(next);
    next(this.connected, this.readable);
    return () => this.listeners.delete(next);
  }

  accountChanged(uid?: string | null) {
    if (uid !== undefined && uid === this.uid) return;
    this.uid = uid;
    this.left.clear();
    for (const entry of this.open.values()) if (entry.kind === 'follow') entry.told = null;
    // Requests before the first greeting belong to whoever is signed in then.
    if (this.greeted) this.account++;
    this.greeted = false;
    if (this.socket?.readyState === WebSocket.OPEN) void this.greet(this.socket);
    else this.giveUp((waiting) => waiting.kind === 'write' && waiting.account !== this.account);
  }

  close() {
    this.closed = true;
    clearInterval(this.watch);
    clearTimeout(this.retry);
    globalThis.removeEventListener?.('online', this.wake);
    globalThis.removeEventListener?.('offline', this.wake);
    globalThis.document?.removeEventListener('visibilitychange', this.wake);
    this.drop();
    this.giveUp(() => true);
    for (const entry of this.open.values()) if (entry.kind === 'follow') clearTimeout(entry.again);
    this.open.clear();
  }

  private ask(kind: Waiting['kind'], request: (n: number) => Request): Promise<Answer> {
    const n = ++this.count;
    const text = encode(request(n));
    if (text.length > largestMessage / 3 && new TextEncoder().encode(text).length > largestMessage) {
      throw new DocumentError('invalid', `This is too large to be saved: more than ${largestMessage / 1024 / 1024} MB.`);
    }
    if (this.closed) throw new DocumentError('offline', 'The connection is closed.');
    return new Promise((resolve, reject) => {
      this.add(n, { kind, text, sent: false, since: Date.now(), account: this.account, tried: false, resolve, reject });
    });
  }

  private add(n: number, entry: Waiting | Following) {
    this.open.set(n, entry);
    if (this.ready) this.send(entry);
  }

  private send(entry: Waiting | Following) {
    entry.sent = true;
    if (entry.kind === 'follow') clearTimeout(entry.again);
    else entry.tried = true;
    this.socket?.send(entry.text);
  }

  private flush() {
    if (!this.ready) return;
    for (const n of this.stopped) this.socket?.send(encode({ type: 'stop', n }));
    this.stopped = [];
    for (const entry of this.open.values()) if (!entry.sent) this.send(entry);
  }

  private connect() {
    clearTimeout(this.retry);
    const socket = new WebSocket(`${this.options.url.replace(/^http/, 'ws')}/documents`);
    this.socket = socket;
    this.answerBy = Date.now() + quiet * this.calm;
    this.pingedAt = null;
    this.waking = false;
    socket.onopen = () => {
      for (const entry of this.open.values()) {
        entry.sent = false;
        if (entry.kind === 'follow') entry.stream = null;
      }
      this.stopped = [];
      void this.greet(socket);
    };
    socket.binaryType = 'arraybuffer';
    let earlier: Promise<void> | null = null;
    socket.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => {
      this.heardAt = Date.now();
      this.answerBy = null;
      const read = typeof data === 'string' ? (decode(data) as Answer) : unpack(data).then((text) => decode(text) as Answer);
      if (!earlier && !(read instanceof Promise) && !lacksKinds(read)) {
        this.receive(read);
        return void loadKinds();
      }
      // Messages are processed in order, so later ones wait for this one.
      const turn = Promise.all([read, earlier])
        .then(async ([answer]) => {
          if (lacksKinds(answer)) await this.kinds(socket);
          if (turn === earlier) earlier = null;
          if (socket === this.socket) this.receive(answer);
        })
        .catch((error: unknown) => console.error(error));
      earlier = turn;
    };
    socket.onclose = () => this.lost(socket);
  }

  /** All that arrives waits meanwhile. */
  private async kinds(socket: WebSocket) {
    while (socket === this.socket && !(await loadKinds())) {
      this.report(this.connected, false);
      await new Promise((resolve) => setTimeout(resolve, noticeable));
    }
    this.report(this.connected, true);
  }

  /** Tells the backend who is here, and then everything that has been waiting for that. */
  private async greet(socket: WebSocket) {
    this.ready = false;
    this.lostAt ??= Date.now();
    const greeting = ++this.greeting;
    let token: string | null = null;
    try {
      token = (await this.options.token?.()) ?? null;
    } catch (error) {
      // Don't continue as a guest while the account is unknown.
      console.error('The account is not known yet:', error);
      return this.lost(socket);
    }
    if (socket !== this.socket || greeting !== this.greeting || socket.readyState !== WebSocket.OPEN) return;
    // Writes that were sent before the connection broke may have been made. Another account must not repeat them.
    this.giveUp((waiting) => waiting.kind === 'write' && waiting.account !== this.account && !waiting.sent);
    socket.send(encode({ type: 'hello', client: this.id, token, unpacks: true }));
    this.greeted = true;
    this.ready = true;
    this.heardAt = Date.now();
    this.answerBy = null;
    this.lostAt = null;
    // The backend takes a write for a repeated one once it has a later one
    this.flush();
    this.report(true);
  }

  private lost(socket: WebSocket) {
    if (socket !== this.socket) return;
    this.drop();
    if (this.closed) return;
    this.lostAt ??= Date.now();
    this.retry = setTimeout(() => this.connect(), this.pause * (0.5 + Math.random()));
    this.pause = Math.min(this.pause * 2, longestPause);
  }

  /** Closes a dead connection at once. */
  private drop() {
    const socket = this.socket;
    this.socket = null;
    this.ready = false;
    if (!socket) return;
    socket.onopen = socket.onmessage = socket.onclose = null;
    socket.close();
  }

  private readonly wake = () => {
    if (this.closed || globalThis.document?.hidden) return;
    if (this.ready) return this.probe(soon, true);
    this.pause = firstPause;
    if (this.socket?.readyState === WebSocket.OPEN) return;
    this.drop();
    this.connect();
  };

  private probe(patience: number, waking = false) {
    this.waking = waking;
    this.pingedAt ??= Date.now();
    this.answerBy = Date.now() + patience;
    this.socket?.send(encode({ type: 'ping' }));
  }

  /** With half the calm, an answer that takes twice as long would still be in time. */
  private answered() {
    if (this.pingedAt !== null && Date.now() - this.pingedAt < (soon * this.calm) / 4) this.calm = Math.max(this.calm / 2, 1);
    this.pingedAt = null;
  }

  /** Once a second. */
  private look() {
    const now = Date.now();
    // Nothing tells that a computer has slept whose screen shows the app all the time
    if (now - this.lookedAt > quiet) this.wake();
    this.lookedAt = now;
    this.checkLine(now);
    const { lostAt } = this;
    if (lostAt === null) return;
    if (now - lostAt > Math.min(noticeable, this.patience)) this.report(false);
    this.giveUp((waiting) => now - Math.max(waiting.since, lostAt) > this.patience);
  }

  private checkLine(now: number) {
    const { socket } = this;
    if (!socket) return;
    const somebodyWaits = [...this.open.values()].some(({ kind }) => kind !== 'follow');
    const patience = this.calm * (this.ready && somebodyWaits ? soon : quiet);
    const moves = socket.bufferedAmount < this.unsent;
    this.unsent = socket.bufferedAmount;
    if (this.answerBy === null) {
      if (now - this.heardAt > patience) this.probe(patience);
    } else if (moves) this.answerBy = now + patience;
    else if (now > this.answerBy) {
      if (!this.waking) this.calm = Math.min(this.calm * 2, 16);
      this.lost(socket);
    }
  }

  private giveUp(which: (waiting: Waiting) => boolean) {
    for (const [n, entry] of this.open) {
      if (entry.kind === 'follow' || !which(entry)) continue;
      this.open.delete(n);
      entry.reject(new DocumentError('offline', offlineMessage(entry, this.options.away)));
    }
  }

  private report(connected: boolean, readable = this.readable) {
    if (connected === this.connected && readable === this.readable) return;
    const isLost = this.connected && !connected;
    this.connected = connected;
    this.readable = readable;
    for (const listener of this.listeners) listener(connected, readable);
    if (isLost) for (const entry of [...this.open.values()]) if (entry.kind === 'follow') this.recall(entry);
  }

  private receive(answer: Answer) {
    // A backend that takes connections and says nothing isn't asked all the time
    this.pause = firstPause;
    if ('pong' in answer) return this.answered();
    if (!('n' in answer)) return this.pass(answer);
    const entry = this.open.get(answer.n);
    if (!entry) return;
    if (entry.kind === 'follow') {
      if ('stream' in answer) {
        entry.stream = answer.stream;
        entry.fresh = true;
      } else if ('error' in answer) {
        entry.stream = null;
        entry.told = null;
        this.left.delete(entry.name);
        if (answer.error.code === 'failed') this.askLater(answer.n, entry);
        entry.failed(new DocumentError(answer.error.code, answer.error.message));
      }
      return;
    }
    this.open.delete(answer.n);
    if ('error' in answer) entry.reject(new DocumentError(answer.error.code, answer.error.message));
    else entry.resolve(answer);
  }

  /** The backend goes on by itself with what somebody may not see yet, but not after a failure of its own. */
  private askLater(n: number, entry: Following) {
    entry.again = setTimeout(
      () => {
        if (this.open.get(n) !== entry) return;
        entry.sent = false;
        this.flush();
      },
      entry.pause * (0.5 + Math.random()),
    );
    entry.pause = Math.min(entry.pause * 2, longestRest);
  }

  /** A full answer goes to new followers, or to all if there are none. */
  private pass(change: StreamChange & { stream: number }) {
    const followings = [...this.open.values()].filter((entry) => entry.kind === 'follow' && entry.stream === change.stream) as Following[];
    const fresh = 'records' in change ? followings.filter((following) => following.fresh) : [];
    for (const following of fresh.length > 0 ? fresh : followings) {
      following.fresh = false;
      following.pause = noticeable;
      if ('records' in change) following.told = new Map();
      else for (const path of change.drop) following.told?.delete(path);
      for (const record of 'records' in change ? change.records : change.put) following.told?.set(record[0], record);
      try {
        following.next(change);
      } catch (error) {
        console.error(error);
      }
    }
  }
}

const unpack = (data: ArrayBuffer) => new Response(new Blob([data]).stream().pipeThrough(new DecompressionStream('deflate-raw'))).text();

function offlineMessage({ kind, tried }: Waiting, away = 'There is no connection.'): string {
  if (kind === 'get') return `${away} Please try again.`;
  if (!tried) return `${away} Nothing was saved; please try again.`;
  return 'The connection was lost while this was being saved. Please look whether it is there before you try again.';
}
