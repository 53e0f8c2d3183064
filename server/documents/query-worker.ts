/** Worker thread for slow queries, so that they don't block everybody else. */

import { Worker } from 'node:worker_threads';
import { DocumentError, type QuerySpec } from '#domain/documents';
import type { DatabaseName } from '#domain/socket-protocol';
import type { Caller } from '../business.ts';
import type { FilesNamed, SoughtFiles } from './file-names.ts';
import type { Field } from './query-planner.ts';
import type { Entries } from './reader.ts';
import type { Row } from './stored.ts';

/** A query to run in the worker. */
export interface Search {
  db: DatabaseName;
  caller: Caller | null;
  /** Those of the caller, if the answer depends on them. */
  groups?: readonly string[] | undefined;
  who: string;
  /** The caller's own query. The worker applies their rights. */
  what: QuerySpec;
  /** The beginning of the message to send, up to its records. Null for the backend's own queries, which only want paths. */
  head: string | null;
}

export interface Finding {
  message: Buffer;
  count: number;
  looked: number;
  /** If the limit was reached: the last record inside it. */
  edge: Omit<Row, 'row'> | null;
  /** One path a line, encoded. */
  paths: Buffer;
}

/** A request for the entries of a new index. */
export interface Listing {
  db: DatabaseName;
  place: string;
  fields: Field[];
  from: string | number;
}

/** A question for the files that records name. */
export interface FileSearch {
  who: string;
  files: SoughtFiles;
}

export type Question = Search | Listing | FileSearch;
export type Answer = Finding | Entries | FilesNamed;

export interface Asked<T = Finding> {
  answer: Promise<T>;
  stop(): void;
}

/** Messages from the worker: an answer, or that the write-ahead log has grown too long and has to be checkpointed. */
export type Told = { logIsLong: true } | { n: number; found: Answer } | { n: number; error: Pick<DocumentError, 'code' | 'message'> };

/** Messages to the worker. A null question cancels it. */
export type Order = { logIsFinished: true } | { n: number; question: Question | null };

/** Sends queries to the worker thread, and starts it again if it fails. */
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
  findFileNames = (question: FileSearch) => this.ask<FilesNamed>(question);

  async close() {
    this.closed = true;
    await this.thread?.terminate();
  }

  private ask<T>(question: Question): Asked<T> {
    const n = ++this.count;
    const answer = Promise.withResolvers<T>();
    this.asked.set(n, answer);
    this.start();
    this.thread?.ref();
    const order = (order: Order) => this.thread?.postMessage(order);
    order({ n, question });
    return {
      answer: answer.promise,
      stop: () => {
        if (this.settled(n)) order({ n, question: null });
      },
    };
  }

  /** The thread keeps the process alive only while somebody waits for it: a start may have nothing else to do. */
  private settled(n: number) {
    const answer = this.asked.get(n);
    this.asked.delete(n);
    if (!this.asked.size) this.thread?.unref();
    return answer;
  }

  private open(): Worker {
    const thread = new Worker(new URL('./query-worker.thread.ts', import.meta.url), { workerData: this.file });
    thread.on('message', (told: Told) => {
      if ('logIsLong' in told) {
        this.finishLog();
        return thread.postMessage({ logIsFinished: true } satisfies Order);
      }
      const answer = this.settled(told.n);
      if ('found' in told) answer?.resolve(withBuffers(told.found) as never);
      else answer?.reject(new DocumentError(told.error.code, told.error.message));
    });
    // For example when an answer doesn't fit into its memory.
    thread.on('error', (error) => console.error('A search ended the thread that makes them:', error));
    thread.on('exit', () => {
      if (this.thread === thread) this.thread = null;
      for (const answer of this.asked.values())
        answer.reject(new DocumentError('failed', 'This could not be found. Please ask for less at once.'));
      this.asked.clear();
      if (!this.closed) setTimeout(() => this.closed || this.start(), 1000).unref();
    });
    // This has to come after `on('message')`, which would undo it.
    thread.unref();
    return thread;
  }
}

/** Buffers arrive from the other thread as plain byte arrays. */
const withBuffers = (found: object) =>
  Object.fromEntries(
    Object.entries(found).map(([key, value]: [string, unknown]) => [
      key,
      value instanceof Uint8Array ? Buffer.from(value.buffer, value.byteOffset, value.byteLength) : value,
    ]),
  );
