import type { Socket } from 'node:net';
import type { WebSocket } from 'ws';
import { DocumentError, type Write } from '#domain/documents';
import { largestMessage, type Answer, type DatabaseName, type Followable, type Request } from '#domain/socket-protocol';
import { isOtherApp } from '#domain/library/apps';
import { checkDocumentPath } from '#domain/paths';
import { checkQuery } from '#domain/queries';
import { decode, encode } from '#domain/encoding';
import { checkWrite } from '#domain/writes';
import type { Business, Caller, Writer } from '../business.ts';
import { toLog } from '../disk-errors.ts';
import { hasStaffLimits } from '../storage.ts';
import { askerOf, inTurn } from '../turns.ts';
import type { Store } from './documents.ts';
import type { AccessCheck } from './access-check.ts';
import { ReceiveQueue } from './receive-queue.ts';
import { streamKey, type Live } from './live.ts';
import { SendQueue } from './send-queue.ts';
import { mostRefused, type ProcessedWrites } from './processed-writes.ts';
import type { Asked } from './query-worker.ts';
import { type Changed, type Stored, recordList } from './stored.ts';
import type { Follower, Stream } from './stream.ts';

const mostFollowed = 2000;
/** Backpressure: how many queries of a client run at the same time, and how many bytes of answers may wait for it. */
const mostAsked = 20;
const mostWaiting = 4 * 1024 * 1024;
/** How many documents one transaction may have read. */
const mostReads = 200;
/** How many writes of one batch may change the same document. */
const mostToOneDocument = 100;
/** More writes than this take a while. */
const manyWrites = 100;
const mostSilent = 3;
/** A guest. (For guards, a `null` caller is the backend.) */
const guest: Writer = { uid: null, roles: [] };

/** Size limits of one message. Guests may send little, staff may send whole lists. */
export function limitsOf(caller: Caller | null) {
  if (!caller) return { size: 64 * 1024, writes: 10, fields: 100 };
  if (!hasStaffLimits(caller)) return { size: 1024 * 1024, writes: 500, fields: 1000 };
  return { size: largestMessage, writes: 1000, fields: 20_000 };
}

type WriteRequest = Request & { type: 'write' };
const isLong = ({ writes }: WriteRequest) => Array.isArray(writes) && writes.length > manyWrites;

export type Databases = Record<DatabaseName, { store: Store; live: Live; access: AccessCheck }>;

interface Followed {
  db: DatabaseName;
  what: Followable;
  /** Null while the caller may not see it. */
  current: { key: string; stream: Stream; stop(): void } | null;
}

/** One connected client: answers its reads, live queries and writes. */
export class Connection {
  /** Pings without an answer. */
  private silent = 0;
  private unsent = 0;
  private readonly socket: WebSocket;
  private readonly from: string;
  private readonly receiveQueue: ReceiveQueue;
  private readonly sendQueue: SendQueue;
  private readonly databases: Databases;
  private readonly processedWrites: ProcessedWrites;
  private readonly accounts: Business['accounts'];
  private readonly followed = new Map<number, Followed>();
  /** Queries that are running in the worker thread. */
  private readonly asked = new Set<Asked>();
  /** Streams whose changes were left out because the client was slow. It gets a full answer later. */
  private readonly behind = new Set<Stream>();
  private client: string | null = null;
  /** Refused writes since the last one that was made. */
  private readonly refused = new Set<number>();
  /** Who is signed in on this connection. Works after the token has expired, until the session ends. */
  private holder: () => Caller | null = () => null;
  /** The caller as of the last `recheck`. */
  caller: Caller | null = null;
  private limits = limitsOf(null);
  private readonly onSignIn: () => void;
  /** Runs when the person disconnects or signs out, by key. */
  private readonly onDisconnect = new Map<string, () => void>();
  private drain: NodeJS.Timeout | null = null;
  /** A long list is being worked out. Later messages wait for it, as everything is done in order. */
  private isPlanning = false;
  private isClosed = false;

  /** `from` is the network address, which stands for the person until they sign in. `line` is what the socket reads from. */
  constructor(
    socket: WebSocket,
    line: Socket,
    from: string,
    databases: Databases,
    processedWrites: ProcessedWrites,
    accounts: Business['accounts'],
    onSignIn: () => void,
  ) {
    this.onSignIn = onSignIn;
    this.socket = socket;
    this.from = from;
    this.databases = databases;
    this.processedWrites = processedWrites;
    this.accounts = accounts;
    this.sendQueue = new SendQueue(socket);
    this.receiveQueue = new ReceiveQueue(
      socket,
      () => askerOf(this.caller, from),
      () => this.isPlanning || this.sendQueue.waiting > mostWaiting || this.asked.size > mostAsked,
      (text) => this.receive(text),
    );
    this.limitUpload(line);
    socket.on('pong', () => (this.silent = 0));
    socket.on('error', () => socket.terminate());
    socket.on('close', () => this.end());
  }

  /** Called when the person or their roles may have changed: checks the rights of everything followed again. */
  recheck() {
    const caller = this.holder();
    if (encode(caller) === encode(this.caller)) return;
    // An app passes this on to people who are signed in: its own backend tells them why there is no more
    if (!caller && isOtherApp(this.caller?.uid)) return this.close();
    if (caller?.uid !== this.caller?.uid) this.runDisconnectHandlers();
    this.caller = caller;
    this.limits = limitsOf(caller);
    this.onSignIn();
    for (const [n, followed] of this.followed) this.show(n, followed);
  }

  /** Checks the rights of what is followed below this collection, where they depend on other records. */
  reshow(collection: string) {
    for (const [n, followed] of this.followed) {
      const { what } = followed;
      if ((typeof what === 'string' ? what : what.collection).startsWith(collection)) this.show(n, followed);
    }
  }

  /**
   * Ends a connection whose message is much too large before all of it is in memory. The socket library has one limit for
   * everybody (`maxPayload`), which is that of staff.
   */
  private limitUpload(line: Socket) {
    let begin = line.bytesRead;
    const nextMessage = () => (begin = line.bytesRead);
    for (const event of ['message', 'ping', 'pong']) this.socket.on(event, nextMessage);
    line.on('data', () => {
      const excess = line.bytesRead - begin - 8 * this.limits.size;
      if (excess > 8 * this.limits.size) this.socket.terminate();
      else if (excess > 0) this.socket.close(1009);
    });
  }

  ping() {
    // While a large answer is being sent, a pong can be late.
    if (this.socket.bufferedAmount < this.unsent) this.silent = 0;
    this.unsent = this.socket.bufferedAmount;
    if (++this.silent > mostSilent) return this.socket.terminate();
    this.socket.ping();
  }

  /** Ends the connection, and drops its waiting messages. */
  close() {
    this.isClosed = true;
    this.receiveQueue.close();
    this.socket.terminate();
  }

  private end() {
    // Unanswered writes are sent again when the client reconnects.
    this.receiveQueue.close();
    if (this.drain) clearInterval(this.drain);
    for (const { current } of this.followed.values()) current?.stop();
    this.followed.clear();
    for (const { stop } of this.asked) stop();
    this.runDisconnectHandlers();
  }

  private runDisconnectHandlers() {
    const runs = [...this.onDisconnect.values()];
    this.onDisconnect.clear();
    for (const run of runs) run();
  }

  private readonly onceGone: Writer['onceGone'] = (key, run) => {
    if (run) this.onDisconnect.set(key, run);
    else this.onDisconnect.delete(key);
  };

  private receive(text: string) {
    this.silent = 0;
    let n = 0;
    try {
      if (text.length > this.limits.size) {
        n = Number(/^.{0,40}"n":(\d+)/.exec(text)?.[1] ?? 0);
        throw new DocumentError('invalid', `This is too large to be saved: more than ${this.limits.size / 1024 / 1024} MB.`);
      }
      const request = decode(text) as Request | null;
      if (typeof request !== 'object' || request === null) throw new DocumentError('invalid', 'This message is no request.');
      n = 'n' in request && Number.isSafeInteger(request.n) ? request.n : 0;
      this.handle(request);
    } catch (error) {
      this.refuse(n, error);
    }
  }

  private handle(request: Request) {
    // The client has gone, so only writes still matter.
    if (request.type !== 'write' && this.socket.readyState !== this.socket.OPEN) return;
    switch (request.type) {
      case 'hello':
        if (typeof request.client === 'string' && request.client.length <= 40) this.client ??= request.client;
        this.sendQueue.unpacks = request.unpacks === true;
        this.holder = this.accounts.holder(typeof request.token === 'string' ? request.token : null);
        return this.recheck();
      case 'get':
        return this.get(request);
      case 'follow':
        return this.follow(request);
      case 'stop':
        this.followed.get(request.n)?.current?.stop();
        this.followed.delete(request.n);
        return;
      case 'write':
        return this.caller && hasStaffLimits(this.caller) && isLong(request) ? void this.writeMany(request) : this.write(request);
      case 'ping':
        return this.send({ pong: true });
      default:
        throw new DocumentError('invalid', 'This message has no known type.');
    }
  }

  private database(name: DatabaseName) {
    if (!Object.hasOwn(this.databases, name)) throw new DocumentError('invalid', `There is no database "${String(name)}".`);
    if (name !== 'maker' && isOtherApp(this.caller?.uid)) throw new DocumentError('denied', 'An app with a key has only the library here.');
    return this.databases[name];
  }

  private get({ n, db, what }: Request & { type: 'get' }) {
    const { store, access } = this.database(db);
    const view = access.view(this.caller, checkFollowable(what), this.from);
    const allowed = (record: Stored | null) => (record && (view.allows?.(record) ?? true) ? [record] : []);
    const found = typeof view.what === 'string' ? allowed(store.find(view.what)) : store.glance(view.what, view.allows);
    if (found) return this.sendQueue.send(`{"n":${n},"records":${recordList(found, view)},"version":${found[0]?.version ?? 0}}`);
    const asked = store.ask(view, `{"n":${n},"version":0,"records":`);
    this.asked.add(asked);
    void asked.answer
      .then(
        ({ message }) => this.sendQueue.send(message),
        (error) => this.refuse(n, error),
      )
      .finally(() => this.asked.delete(asked));
  }

  private follow({ n, db, what }: Request & { type: 'follow' }) {
    this.database(db);
    if (this.socket.readyState !== this.socket.OPEN) return;
    if (this.followed.size >= mostFollowed) throw new DocumentError('invalid', 'This client follows too much at the same time.');
    this.followed.get(n)?.current?.stop();
    const followed: Followed = { db, what: checkFollowable(what), current: null };
    this.followed.set(n, followed);
    this.show(n, followed);
  }

  /** Starts or restarts a followed query. Nothing happens if the view is the same as before. */
  private show(n: number, followed: Followed) {
    try {
      const { access, live, store } = this.database(followed.db);
      // Commit first: changed rights cause a `recheck`, which must not happen in the middle of this.
      store.commit();
      const view = access.view(this.caller, followed.what, this.from);
      const key = streamKey(view);
      if (followed.current?.key === key) return;
      followed.current?.stop();
      followed.current = null;
      const { stream, answer, stop } = live.follow(view, this.follower);
      followed.current = { key, stream, stop };
      this.send({ n, stream: stream.number });
      if (answer) this.sendQueue.send(answer);
    } catch (error) {
      followed.current?.stop();
      followed.current = null;
      this.refuse(n, error);
    }
  }

  private readonly follower: Follower = {
    who: () => askerOf(this.caller, this.from),
    tell: (message, stream) => {
      if (this.behind.has(stream)) return;
      if (this.sendQueue.waiting > mostWaiting) {
        this.behind.add(stream);
        this.waitForDrain();
      } else this.sendQueue.send(message);
    },
    fail: (error, stream) => {
      for (const [n, followed] of this.followed) {
        if (followed.current?.stream !== stream) continue;
        followed.current.stop();
        followed.current = null;
        this.refuse(n, error);
      }
    },
  };

  /** Sends full answers to a client that was slow, one by one as it reads them. */
  private waitForDrain() {
    this.drain ??= setInterval(() => {
      if (this.sendQueue.waiting > mostWaiting / 4) return;
      for (const stream of this.behind) {
        if (this.sendQueue.waiting > mostWaiting) return;
        this.behind.delete(stream);
        for (const [n, followed] of this.followed) {
          if (followed.current?.stream !== stream) continue;
          const before = followed.current;
          followed.current = null;
          this.show(n, followed);
          before.stop();
        }
      }
      if (this.drain) clearInterval(this.drain);
      this.drain = null;
    }, 100);
  }

  /** A long list is worked out in shares, between which others are answered. It is still written as a whole. */
  private async writeMany(request: WriteRequest) {
    this.isPlanning = true;
    // `write` says what is wrong with it.
    const planned = await this.planAhead(request).catch(() => undefined);
    await inTurn(askerOf(this.caller, this.from), () => {
      this.isPlanning = false;
      if (!this.isClosed) this.write(request, planned);
    }).catch((error: unknown) => this.refuse(request.n, error));
  }

  private async planAhead({ db, writes }: WriteRequest) {
    const { store, access } = this.database(db);
    return store.planAhead(checkWrites(writes, this.limits).map((write) => access.unmask(write)));
  }

  private write({ n, db, writes, read }: WriteRequest, planned?: Changed[]) {
    const { store, access } = this.database(db);
    const { client, caller } = this;
    let made = false;
    const make = async () => {
      // The same write may have come in by an earlier connection of this client, and not be on disk yet: an empty write waits for that.
      if (client !== null && (made = this.processedWrites.has(client, n))) return store.write([]);
      const wanted = checkWrites(writes, this.limits);
      access.expect(caller, wanted);
      for (const [path, version] of checkReads(read)) {
        // Only those who may read a document learn whether it has changed.
        access.view(caller, checkDocumentPath(path));
        if ((store.find(path)?.version ?? 0) !== version) throw new DocumentError('conflict', 'Somebody else changed this meanwhile.');
      }
      const note = () => {
        made = true;
        // An empty write is remembered for nobody: guests could fill the table.
        if (client !== null && wanted.length > 0) this.processedWrites.note(client, n, [...this.refused]);
      };
      return store.write(
        wanted.map((write) => access.unmask(write)),
        note,
        caller ? { ...caller, onceGone: this.onceGone } : guest,
        (change) => access.check(caller, change),
        planned,
      );
    };
    const making = make();
    // Noted as refused until it succeeds, since the next write may finish first.
    if (!made) this.noteRefusal(n);
    making.then(
      () => {
        for (const earlier of this.refused) if (earlier < n) this.refused.delete(earlier);
        // Followed queries get the change before the answer "done", so the page shows it by then.
        for (const { current } of this.followed.values()) current?.stream.catchUp();
        this.send({ n, done: true });
      },
      (error) => {
        this.noteRefusal(n);
        this.refuse(n, error);
      },
    );
  }

  private noteRefusal(n: number) {
    this.refused.add(n);
    if (this.refused.size > mostRefused) this.refused.delete(Math.min(...this.refused));
  }

  private send(answer: Answer) {
    this.sendQueue.send(encode(answer));
  }

  private refuse(n: number, error: unknown) {
    if (error instanceof DocumentError) return this.send({ n, error: { code: error.code, message: error.message } });
    if (error instanceof SyntaxError) return this.send({ n, error: { code: 'invalid', message: 'This message is no JSON.' } });
    console.error('A request for documents failed:', toLog(error));
    this.send({ n, error: { code: 'failed', message: 'Something went wrong on our side. Please try again.' } });
  }
}

const checkFollowable = (what: Followable): Followable => (typeof what === 'string' ? checkDocumentPath(what) : checkQuery(what));

function checkWrites(writes: unknown, most: ReturnType<typeof limitsOf>): Write[] {
  if (!Array.isArray(writes)) throw new DocumentError('invalid', 'There is nothing to write.');
  const checked = writes.slice(0, most.writes + 1).map(checkWrite);
  const fields = checked.reduce((sum, write) => sum + (write.type === 'update' ? write.changes.length : 0), 0);
  const documents = new Set(checked.map(({ path }) => path)).size;
  if (fields <= most.fields && checked.length <= Math.min(most.writes, documents + mostToOneDocument)) return checked;
  throw new DocumentError('invalid', 'These are too many writes at once. Please make them in parts.');
}

function checkReads(read: [path: string, version: number][] = []) {
  if (Array.isArray(read) && read.length <= mostReads && read.every(Array.isArray)) return read;
  throw new DocumentError('invalid', 'What was read before makes no sense.');
}
