import { AsyncLocalStorage } from 'node:async_hooks';
import type { Data } from '#domain/documents';
import { decode, encode } from '#domain/values';
import type { Business, Jobs } from '../business.ts';

const atOnce = 20;
const minute = 60_000;

interface Job {
  id: number;
  kind: string;
  key: string;
  at: number;
  data: string;
  attempts: number;
}

type Parts = Pick<Business, 'db' | 'http' | 'clock' | 'documents'>;

/** Timed work waits in the database. It runs at least once: after a crash in the middle of it, it runs again. */
export function createJobs({ db, http, clock, documents }: Parts): Jobs {
  db.exec(`
    CREATE TABLE IF NOT EXISTS jobs (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      kind TEXT NOT NULL,
      key TEXT NOT NULL,
      at INTEGER NOT NULL,
      data TEXT NOT NULL,
      attempts INTEGER NOT NULL DEFAULT 0,
      error TEXT,
      UNIQUE (kind, key)
    );
    CREATE INDEX IF NOT EXISTS jobs_by_time ON jobs (at);
  `);
  const put = db.prepare('INSERT OR REPLACE INTO jobs (kind, key, at, data) VALUES (?, ?, ?, ?)');
  const remove = db.prepare('DELETE FROM jobs WHERE kind = ? AND key = ?');
  const finish = db.prepare('DELETE FROM jobs WHERE id = ?');
  const postpone = db.prepare('UPDATE jobs SET at = ?, attempts = attempts + 1, error = ? WHERE id = ?');
  // A job whose kind nobody handles waits, and so does one whose predecessor under the same key still runs.
  const next = db.prepare(`
    SELECT id, kind, key, at, data, attempts FROM jobs
    WHERE kind IN (SELECT value FROM json_each(?)) AND kind || '/' || key NOT IN (SELECT value FROM json_each(?))
    ORDER BY at, id LIMIT 1
  `);

  /** A job is nobody's part, whoever scheduled it: what it writes has nothing to do with a reaction that made it. */
  const byItself = AsyncLocalStorage.snapshot();
  const handlers = new Map<string, (data: Data) => void | Promise<void>>();
  const running = new Map<string, Promise<void>>();
  let callOff = () => {};
  let open = false;

  function look() {
    callOff();
    callOff = () => {};
    while (open && running.size < atOnce) {
      const job = next.get(JSON.stringify([...handlers.keys()]), JSON.stringify([...running.keys()])) as Job | undefined;
      if (!job) return;
      if (job.at > clock.now().getTime()) {
        callOff = clock.at(new Date(job.at), look);
        return;
      }
      const name = `${job.kind}/${job.key}`;
      running.set(
        name,
        byItself(run, job).finally(() => {
          running.delete(name);
          look();
        }),
      );
    }
  }

  async function run({ id, kind, data, attempts }: Job) {
    let note = () => void finish.run(id);
    try {
      await handlers.get(kind)!(decode(data) as Data);
    } catch (error) {
      // After 1, 2, 4, 8 … minutes, at the latest after a day.
      const pause = Math.min(2 ** attempts, 24 * 60) * minute;
      note = () => void postpone.run(clock.now().getTime() + pause, error instanceof Error ? error.message : String(error), id);
    }
    while (open) {
      try {
        return await documents.write([], note);
      } catch (error) {
        // On a full disk the job counts as running until there is room, or it would be done again and again.
        console.error(`What became of a job ("${kind}") can't be written down:`, error);
        await new Promise<void>((done) => clock.at(new Date(clock.now().getTime() + minute), done));
      }
    }
  }

  // Whoever schedules may be in the middle of a transaction, and at the start the other parts are not there yet.
  const lookSoon = () => void setImmediate(look);
  http.addHook('onReady', async () => {
    open = true;
    lookSoon();
  });
  http.addHook('onClose', async () => {
    callOff();
    // What takes longer is done again at the next start.
    await Promise.race([Promise.all(running.values()), new Promise((resolve) => setTimeout(resolve, 3000).unref())]);
    open = false;
    callOff();
  });

  return {
    handle(kind, work) {
      handlers.set(kind, work);
      lookSoon();
    },
    async schedule({ kind, key, at, data = {} }) {
      lookSoon();
      await documents.write([], () => void put.run(kind, key, at.getTime(), encode(data)));
    },
    async cancel(kind, key) {
      lookSoon();
      await documents.write([], () => void remove.run(kind, key));
    },
  };
}
