/*
 * Keeps documents in a map in memory. Reads give out copies, so that callers can't change what is
 * kept. A batch of writes and the database statements that go with it succeed or fail together.
 */
import type { DatabaseSync } from 'node:sqlite';
import { DocumentError, type Data } from '#domain/documents';
import type { Documents } from './business.ts';

/** Enough to start on while the real one is being built: forgets everything, and knows no queries but whole collections. */
export function standInDocuments(db: DatabaseSync): Documents {
  const records = new Map<string, Data>();
  // The id comes from the path and wins over a stored field of that name: `notes/a1` gives `a1`.
  const read = (path: string) => (records.has(path) ? { ...structuredClone(records.get(path)!), id: path.split('/').at(-1) } : null);
  return {
    read,
    query: ({ collection }) =>
      [...records.keys()]
        .filter((path) => path.slice(0, path.lastIndexOf('/')) === collection)
        .sort()
        .map((path) => read(path)!),
    below: (path) => [...records.keys()].filter((other) => other.startsWith(path + '/')),
    async write(writes, alongside) {
      // A shallow copy is enough to go back to, because writes replace records and don't change
      // them in place.
      const before = new Map(records);
      db.exec('BEGIN');
      try {
        for (const write of writes) {
          const old = records.get(write.path);
          if (write.type === 'delete') records.delete(write.path);
          else if (write.type === 'update') {
            if (!old) throw new DocumentError('missing', `There is no document ${write.path}.`);
            records.set(write.path, { ...old, ...Object.fromEntries(write.changes) });
          } else records.set(write.path, structuredClone(write.type === 'merge' ? { ...old, ...write.data } : write.data));
        }
        // Runs before the commit, so that an error in it undoes the records, too.
        alongside?.();
        db.exec('COMMIT');
      } catch (error) {
        db.exec('ROLLBACK');
        records.clear();
        for (const [path, record] of before) records.set(path, record);
        throw error;
      }
    },
    react() {},
  };
}
