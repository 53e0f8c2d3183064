import { Worker } from 'node:worker_threads';
import { DocumentError, type QuerySpec } from '#domain/documents';
import type { DatabaseName } from '#domain/socket-protocol';
import type { Caller } from '../business.ts';
import type { Field } from './query-planner.ts';
import type { Entries } from './reader.ts';
import type { Row } from './stored.ts';

/** What the view of a caller finds. */
export interface Search {
  db: DatabaseName;
  caller: Caller | null;
  who: string;
  /** As the caller asks it: what they may see of it is found out there. */
  what: QuerySpec;
  /** The answer's message up to its records. Without it the backend asks for itself, and only where they lie. */
  head: string | null;
}

export interface Finding {
  message: Buffer;
  count: number;
  looked: number;
  /** With a limit that was reached: the record next to those that were left out. */
  edge: Omit<Row, 'row'> | null;
  /** Each encoded, and on a line of its own. */
  paths: Buffer;
}

/** The entries that many records have in an index. */
export interface Listing {
  db: DatabaseName;
  place: string;
  fields: Field[];
  from: string | number;
}

export interface Asked<T = Finding> {
  answer: Promise<T>;
  stop(): void;
}

/** An answer, or word that the log is to be finished. */
export type Told =
  { logIsLong: true } | { n: number; found: Finding | Entries } | { n: number; error: Pick<DocumentError, 'code' | 'message'> };

/** Without a question, nobody waits for the answer any more. */
export type Order = { logIsFinished: true } | { n: number; question: Search | Listing | null };

/** Looks for what takes long in another thread, so that nobody else has to wait for it. */
export class QueryWorker {
  private readonly file: string;
  private readonly asked = new Map<number, { resolve(found: never): void; reject(error: Error): void }>();
  private thread: Worker | null = null;
  private count = 0;
  private closed = false;
  private readonly finishLog: () => void;

  constructor(file: string, finishLog: () => void) {
    this.file = file;
    this.finishLog = finishLog;
  }

  start() {
    this.thread ??= this.open();
  }

  search = (question: Search) => this.ask<Finding>(question);
  list = (question: Listing) => this.ask<Entries>(question);

  async close() {
    this.closed = true;
    await this.thread?.terminate();
  }

  private ask<T>(question: Search | Listing): Asked<T> {
    const n = ++this.count;
    const answer = Promise.withResolvers<T>();
    this.asked.set(n, answer);
    this.start();
    const order = (order: Order) => this.thread?.postMessage(order);
    order({ n, question });
    return {
      answer: answer.promise,
      stop: () => {
        if (this.asked.delete(n)) order({ n, question: null });
      },
    };
  }

  private open(): Worker {
    const thread = new Worker(new URL('./query-worker.thread.ts', import.meta.url), { workerData: this.file });
    thread.on('message', (told: Told) => {
      if ('logIsLong' in told) {
        this.finishLog();
        return thread.postMessage({ logIsFinished: true } satisfies Order);
      }
      const answer = this.asked.get(told.n);
      this.asked.delete(told.n);
      if ('found' in told) answer?.resolve(withBuffers(told.found) as never);
      else answer?.reject(new DocumentError(told.error.code, told.error.message));
    });
    // As when an answer doesn't fit into its memory.
    thread.on('error', (error) => console.error('A search ended the thread that makes them:', error));
    thread.on('exit', () => {
      if (this.thread === thread) this.thread = null;
      for (const answer of this.asked.values())
        answer.reject(new DocumentError('failed', 'This could not be found. Please ask for less at once.'));
      this.asked.clear();
      if (!this.closed) setTimeout(() => this.closed || this.start(), 1000).unref();
    });
    // It ends with the process. Only now, as whoever listens holds it again.
    thread.unref();
    return thread;
  }
}

/** What was a buffer in the other thread has become mere bytes. */
const withBuffers = (found: object) =>
  Object.fromEntries(
    Object.entries(found).map(([key, value]: [string, unknown]) => [
      key,
      value instanceof Uint8Array ? Buffer.from(value.buffer, value.byteOffset, value.byteLength) : value,
    ]),
  );
