import type { Data, Write } from '#domain/documents';
import { encode } from '#domain/encoding';
import type { Business, Message } from '../business.ts';

interface Occurrence {
  writes: Write[];
  messages?: Message[];
  /** For other tables, and for jobs. */
  alongside?(): void;
}

/** Records that have their time: what they are, when they are due, and what happens then. */
interface Timed {
  /** Where they lie, as "users/{uid}/reminders/{id}". */
  pattern: string;
  /** When this one is due next, null for never. What is past is due at once. */
  due(record: Data): Date | null;
  /** Everything that one occurrence does. One of the writes has to change the record, so that it is due at another time or never. */
  happen(record: Data, time: Date, path: string): Occurrence | Promise<Occurrence>;
}

/**
 * Each record has one waiting job, which every write of it sets, moves or removes in its own transaction. An occurrence is one
 * transaction too: a crash loses nothing of it, and repeats nothing.
 */
export function runOnTime({ documents, jobs, outbox, clock }: Pick<Business, 'documents' | 'jobs' | 'outbox' | 'clock'>, timed: Timed) {
  const { pattern, due, happen } = timed;
  documents.guard(pattern, ({ path, after }) => {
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
