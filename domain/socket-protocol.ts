import type { Data, DocumentError, QuerySpec, Write } from './documents.ts';

/**
 * The WebSocket protocol between client and backend. Each message is one encoded text. Requests are processed in order; `n` is their
 * number. Clients with `unpacks` get large answers compressed (deflate).
 */
export type Request =
  /** The first message, and again whenever the account changes. `client` stays the same over lost connections. */
  | { type: 'hello'; client: string; token: string | null; unpacks?: boolean }
  | { type: 'get'; n: number; db: DatabaseName; what: Followable }
  /** Answers with a stream, then with the stream's records, then with what changes. */
  | { type: 'follow'; n: number; db: DatabaseName; what: Followable }
  | { type: 'stop'; n: number }
  /** With `read`, refused as a conflict when one of these documents has another version by now. */
  | { type: 'write'; n: number; db: DatabaseName; writes: Write[]; read?: [path: string, version: number][] }
  | { type: 'ping' };

/** Records hold whole copies of others, so they can be large. */
export const largestMessage = 32 * 1024 * 1024;

export type DatabaseName = 'business' | 'maker';

/** A document's path or a query. */
export type Followable = string | QuerySpec;

export type Answer =
  | { n: number; done: true }
  | { n: number; error: Pick<DocumentError, 'code' | 'message'> }
  | { n: number; records: SentRecord[]; version: number }
  /** Followers of the same query share a stream, so that each message is encoded once. */
  | { n: number; stream: number }
  | { stream: number; records: SentRecord[] }
  | { stream: number; put: SentRecord[]; drop: string[] }
  | { pong: true };

export type SentRecord = [path: string, data: Data];
