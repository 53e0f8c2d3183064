/** Records with a due date (reminders, recurring notes): runs each when it is due. */

import type { Data, Write } from '#domain/documents';
import { encode } from '#domain/encoding';
import type { Business, Message } from '../business.ts';

interface Occurrence {
  writes: Write[];
  messages?: Message[];
  /** Runs in the same transaction, for other tables and jobs. */
  alongside?(): void;
}

/** A kind of record with a due date. */
interface Timed {
  /** Path pattern of these records. */
  pattern: string;
  /** When this one is due next, null for never. What is past is due at once. */
  due(record: Data): Date | null;
  /**
   * The writes and messages of one occurrence. One write has to change the record, so that it is due later or never. May take its time:
   * if the record changes meanwhile, it is called again.
   */
  happen(record: Data, time: Date, path: string): Occurrence | Promise<Occurrence>;
}

/**
 * Each record has one job, which is moved whenever the record changes. An occurrence is one transaction: a crash neither loses nor
 * repeats it.
 */
export function runOnTime({ documents, jobs, outbox, clock }: Pick<Business, 'documents' | 'jobs' | 'outbox' | 'clock'>, timed: Timed) {
  const { pattern, due, happen } = timed;
  documents.guardLast(pattern, ({ path, after }) => {
    const at = after && due(after);
    void (at ? jobs.schedule({ kind: pattern, key: path, at, data: { path } }) : jobs.cancel(pattern, path));
  });

  jobs.handle(pattern, async ({ path }) => {
    for (;;) {
      const record = documents.read(path);
      const now = clock.now();
      const at = record && due(record);
      if (!at || at > now) return;
      const { writes, messages = [], alongside } = await happen(record, now, path);
      // It was changed or deleted meanwhile.
      if (encode(documents.read(path)) !== encode(record)) continue;
      return documents.write(writes, () => {
        for (const message of messages) void outbox.send(message);
        alongside?.();
      });
    }
  });
}
