import { type Data, type Write, newId } from '#domain/documents';
import { CallError, type Documents } from '../business.ts';
import { CardProviderError } from './provider.ts';

/** Only these answers say for sure that nothing has moved. After others, or none, the same is asked for again. */
const refusals = [400, 402, 404];

interface Movement<T> {
  /** Where it stands while it is under way. */
  path: string;
  /** What has to be the same when it is asked for again. */
  wanted: Data;
  /** The card service moves nothing twice for the same key. */
  move(key: string): Promise<T>;
  /** What tells of it, by what is stored then. */
  note(moved: T): Write[];
  running: string;
  begun(before: Data): string;
  unrecorded: string;
}

/** Moves money by card once for each record, also when the answer is lost, or the process goes down in between. */
export function idempotentTransfer(documents: Documents) {
  const running = new Set<string>();

  return async <T>({ path, wanted, move, note, ...texts }: Movement<T>): Promise<T> => {
    if (running.has(path)) throw new CallError(409, texts.running);
    running.add(path);
    try {
      const begun = documents.read(path) ?? { ...wanted, key: newId() };
      if (Object.keys(wanted).some((field) => begun[field] !== wanted[field])) throw new CallError(409, texts.begun(begun));
      await documents.write([{ type: 'set', path, data: begun }]);
      const done: Write = { type: 'delete', path };
      const moved = await move(begun['key']).catch(async (error: unknown) => {
        if (error instanceof CardProviderError && refusals.includes(error.status)) await documents.write([done]);
        throw error;
      });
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
