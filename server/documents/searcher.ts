import { Worker } from 'node:worker_threads';
import { DocumentError, type QuerySpec } from '#domain/documents';
import type { DatabaseName } from '#domain/messages';
import type { Caller } from '../business.ts';
import type { Row } from './stored.ts';

export interface Question {
  db: DatabaseName;
  caller: Caller | null;
  /** As the caller asks it: what they may see of it is found out there. */
  what: QuerySpec;
  /** The answer's message up to its records. */
  head: string;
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

export interface Asked {
  answer: Promise<Finding>;
  stop(): void;
}

export type Told = { n: number; finding: Finding } | { n: number; error: Pick<DocumentError, 'code' | 'message'> };
export interface Order {
  n: number;
  /** None when nobody waits for the answer any more. */
  question: Question | null;
}

/** Looks for what takes long in another thread, so that nobody else has to wait for it. */
export class Searcher {
  private readonly file: string;
  private readonly open = new Map<number, PromiseWithResolvers<Finding>>();
  private thread: Worker | null = null;
  private count = 0;

  constructor(file: string) {
    this.file = file;
  }

  ask(question: Question): Asked {
    const n = ++this.count;
    const answer = Promise.withResolvers<Finding>();
    this.open.set(n, answer);
    this.thread ??= this.start();
    const order = (order: Order) => this.thread?.postMessage(order);
    order({ n, question });
    return {
      answer: answer.promise,
      stop: () => {
        if (this.open.delete(n)) order({ n, question: null });
      },
    };
  }

  async close() {
    await this.thread?.terminate();
  }

  private start(): Worker {
    const thread = new Worker(new URL('./searcher.thread.ts', import.meta.url), { workerData: this.file });
    thread.unref();
    thread.on('message', (told: Told) => {
      const answer = this.open.get(told.n);
      this.open.delete(told.n);
      if ('finding' in told)
        answer?.resolve({ ...told.finding, message: toBuffer(told.finding.message), paths: toBuffer(told.finding.paths) });
      else answer?.reject(new DocumentError(told.error.code, told.error.message));
    });
    // As when an answer doesn't fit into its memory. The next question gets a new thread.
    thread.on('error', (error) => console.error('A search ended the thread that makes them:', error));
    thread.on('exit', () => {
      if (this.thread === thread) this.thread = null;
      for (const answer of this.open.values())
        answer.reject(new DocumentError('failed', 'This could not be found. Please ask for less at once.'));
      this.open.clear();
    });
    return thread;
  }
}

/** What was a buffer in the other thread is only bytes here. */
const toBuffer = ({ buffer, byteOffset, byteLength }: Uint8Array) => Buffer.from(buffer, byteOffset, byteLength);
