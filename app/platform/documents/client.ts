import { DocumentError, newId, type Write } from '#domain/documents';
import type { Answer, DatabaseName, Followable, Request, SentRecord } from '#domain/messages';
import { decode, encode } from '#domain/values';
import type { Database, Stop } from './database.ts';
import { openNamespace } from './references.ts';

export interface Connection {
  /** The business's own documents. */
  readonly business: Database;
  /** The maker's documents. */
  readonly maker: Database;
  readonly connected: boolean;
  /** Reports at once, and after every change. */
  followConnected(next: (connected: boolean) => void): Stop;
  /** To be called when somebody signed in or out: what comes next is done as the new account. */
  accountChanged(): void;
  close(): void;
}

export interface ConnectionOptions {
  /** The backend's address, as "https://…". */
  url: string;
  /** A good token of the account that is signed in. */
  token?: () => string | null | Promise<string | null>;
  /** How long, in milliseconds, a read or write waits for a lost connection before it fails as "offline". */
  patience?: number;
}

/** What a read gives: the records in order, and for a single document its version. */
export interface Found {
  records: SentRecord[];
  version: number;
}

/** What the databases need of the connection. */
export interface Channel {
  get(db: DatabaseName, what: Followable): Promise<Found>;
  write(db: DatabaseName, writes: Write[], read?: [string, number][]): Promise<void>;
  follow(db: DatabaseName, what: Followable, next: (change: StreamChange) => void, failed: (error: Error) => void): Stop;
}

export type StreamChange = { records: SentRecord[] } | { put: SentRecord[]; drop: string[] };

export function createDatabase(options: ConnectionOptions): Connection {
  const client = new Client(options);
  return {
    business: openNamespace(client, 'business'),
    maker: openNamespace(client, 'maker'),
    get connected() {
      return client.connected;
    },
    followConnected: (next) => client.followConnected(next),
    accountChanged: () => client.accountChanged(),
    close: () => client.close(),
  };
}

interface Waiting {
  text: string;
  resolve: (answer: Answer) => void;
  reject: (error: Error) => void;
}

interface Following {
  request: Request & { type: 'follow' };
  stream: number | null;
  next: (change: StreamChange) => void;
  failed: (error: Error) => void;
}

class Client implements Channel {
  connected = false;
  private readonly options: ConnectionOptions;
  private readonly id = newId();
  private count = 0;
  private socket: WebSocket | null = null;
  private readonly waiting = new Map<number, Waiting>();
  private readonly following = new Map<number, Following>();
  private readonly listeners = new Set<(connected: boolean) => void>();
  private closed = false;

  constructor(options: ConnectionOptions) {
    this.options = options;
    this.connect();
  }

  get(db: DatabaseName, what: Followable) {
    return this.ask({ type: 'get', n: ++this.count, db, what }) as Promise<Found & Answer>;
  }

  async write(db: DatabaseName, writes: Write[], read?: [string, number][]) {
    await this.ask({ type: 'write', n: ++this.count, db, writes, ...(read && { read }) });
  }

  follow(db: DatabaseName, what: Followable, next: Following['next'], failed: Following['failed']): Stop {
    const n = ++this.count;
    const request = { type: 'follow', n, db, what } as const;
    this.following.set(n, { request, stream: null, next, failed });
    if (this.connected) this.send(encode(request));
    return () => {
      if (this.following.delete(n) && this.connected) this.send(encode({ type: 'stop', n }));
    };
  }

  followConnected(next: (connected: boolean) => void): Stop {
    this.listeners.add(next);
    next(this.connected);
    return () => this.listeners.delete(next);
  }

  accountChanged() {
    this.socket?.close();
  }

  close() {
    this.closed = true;
    this.socket?.close();
  }

  private ask(request: Request & { n: number }): Promise<Answer> {
    const text = encode(request);
    return new Promise((resolve, reject) => {
      this.waiting.set(request.n, { text, resolve, reject });
      if (this.connected) this.send(text);
    });
  }

  private send(text: string) {
    this.socket?.send(text);
  }

  private connect() {
    const socket = new WebSocket(`${this.options.url.replace(/^http/, 'ws')}/documents`);
    this.socket = socket;
    socket.onopen = async () => {
      const token = (await this.options.token?.()) ?? null;
      this.send(encode({ type: 'hello', client: this.id, token }));
      for (const { text } of this.waiting.values()) this.send(text);
      for (const { request } of this.following.values()) this.send(encode(request));
      this.report(true);
    };
    socket.onmessage = ({ data }) => this.receive(decode(String(data)) as Answer);
    socket.onclose = () => {
      this.report(false);
      if (!this.closed) setTimeout(() => this.connect(), 500);
    };
  }

  private report(connected: boolean) {
    if (connected === this.connected) return;
    this.connected = connected;
    for (const listener of this.listeners) listener(connected);
  }

  private receive(answer: Answer) {
    if ('pong' in answer) return;
    if ('n' in answer) {
      const following = this.following.get(answer.n);
      if (following) {
        if ('stream' in answer) following.stream = answer.stream;
        if ('error' in answer) following.failed(new DocumentError(answer.error.code, answer.error.message));
        return;
      }
      const waiting = this.waiting.get(answer.n);
      this.waiting.delete(answer.n);
      if ('error' in answer) waiting?.reject(new DocumentError(answer.error.code, answer.error.message));
      else waiting?.resolve(answer);
      return;
    }
    for (const following of this.following.values()) if (following.stream === answer.stream) following.next(answer);
  }
}
