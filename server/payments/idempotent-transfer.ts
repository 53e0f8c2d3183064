/** Idempotency: charges a card exactly once for each record, also when an answer is lost or the process ends in between. */

import { type Data, type Write, newId } from '#domain/documents';
import { type Business, CallError } from '../business.ts';
import { isRefusal } from './provider.ts';

export interface Movement<T> {
  /** The document that remembers an unfinished transfer. */
  path: string;
  /** The request. A repeated one has to be equal. */
  wanted: Data;
  /** Moves the money. `key` is the provider's idempotency key. */
  move(key: string): Promise<T>;
  /** What was moved with this key since then, if anything was: providers forget a key after a day. */
  find(key: string, since?: Date): Promise<T | null>;
  /** Writes that record the transfer, based on what is stored by then. */
  note(moved: T): Write[];
  running: string;
  begun(before: Data): string;
  unrecorded: string;
}

/** Stores the key before the request, and repeats it with the same key until the answer is known. */
export function idempotentTransfer({ clock, documents }: Pick<Business, 'clock' | 'documents'>) {
  const running = new Set<string>();

  return async <T>({ path, wanted, move, find, note, ...texts }: Movement<T>): Promise<T> => {
    if (running.has(path)) throw new CallError(409, texts.running);
    running.add(path);
    try {
      const before = documents.read(path);
      const begun = before ?? { ...wanted, key: newId(), begunAt: clock.now() };
      if (Object.keys(wanted).some((field) => begun[field] !== wanted[field])) throw new CallError(409, texts.begun(begun));
      await documents.write([{ type: 'set', path, data: begun }]);
      const done: Write = { type: 'delete', path };
      const known = before && (await find(begun['key'], begun['begunAt']));
      const moved =
        known ??
        (await move(begun['key']).catch(async (error: unknown) => {
          if (isRefusal(error)) await documents.write([done]);
          throw error;
        }));
      try {
        await documents.write([...note(moved), done]);
      } catch (error) {
        console.error(error);
        throw new CallError(503, `${texts.unrecorded} ${error instanceof Error ? error.message : ''}`);
      }
      return moved;
    } finally {
      running.delete(path);
    }
  };
}
