/** Scheduled jobs (background tasks), stored in the database. */

import { AsyncLocalStorage } from 'node:async_hooks';
import type { Data } from '#domain/documents';
import { decode, encode } from '#domain/encoding';
import type { Business, Jobs } from '../business.ts';
import { toLog } from '../disk-errors.ts';

/** Of the kinds that set no limit of their own. */
const mostAtOnce = 20;
const minute = 60_000;
const day = 24 * 60 * minute;
/** Retries follow after 1, 2, 4, 8 … minutes, and then once a day. */
const pauseAfter = (attempts: number) => Math.min(2 ** attempts * minute, day);

interface Job {
  id: number;
  kind: string;
  key: string;
  at: number;
  data: string;
  attempts: number;
}

interface Worker {
  work: Parameters<Jobs['handle']>[1];
  /** Places of its own. Without a number it shares those of all others. */
  atOnce: number | null;
  /** The keys of its jobs that run. */
  busy: Set<string>;
  /** Null when there is none, undefined when that has to be looked up again. */
  next?: Job | null;
}

type Parts = Pick<Business, 'db' | 'http' | 'clock' | 'documents'>;

/** Jobs run at least once: after a crash in the middle, again. */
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
    CREATE INDEX IF NOT EXISTS jobs_by_kind ON jobs (kind, at);
    DROP INDEX IF EXISTS jobs_by_time;
  `);
  const put = db.prepare('INSERT OR REPLACE INTO jobs (kind, key, at, data) VALUES (?, ?, ?, ?)');
  const add = db.prepare('INSERT OR IGNORE INTO jobs (kind, key, at, data) VALUES (?, ?, ?, ?)');
  const remove = db.prepare('DELETE FROM jobs WHERE kind = ? AND key = ?');
  const waiting = db.prepare('SELECT 1 FROM jobs WHERE kind = ? AND key = ?');
  const finish = db.prepare('DELETE FROM jobs WHERE id = ?');
  const postpone = db.prepare('UPDATE jobs SET at = ?, attempts = attempts + 1, error = ? WHERE id = ?');
  const hasten = db.prepare('UPDATE jobs SET at = ? WHERE at > ? AND (attempts > 0 OR kind IN (SELECT value FROM json_each(?)))');
  // A job waits while an earlier one with the same key is running.
  const next = db.prepare(`
    SELECT id, kind, key, at, data, attempts FROM jobs INDEXED BY jobs_by_kind
    WHERE kind = ? AND key NOT IN (SELECT value FROM json_each(?))
    ORDER BY at, id LIMIT 1
  `);

  /** Jobs don't inherit the async context of whoever scheduled them: their writes must not count as those of a reaction. */
  const byItself = AsyncLocalStorage.snapshot();
  const workers = new Map<string, Worker>();
  const daily = new Set<string>();
  const running = new Set<Promise<void>>();
  /** How many of them have no places of their own. */
  let shared = 0;
  /** The time when it was looked for jobs last. */
  let latest = 0;
  const closing = Promise.withResolvers<void>();
  let callOff = () => {};
  /** Once the open transaction has ended. */
  let willLook = false;
  /** `begins`: new jobs may start. `open`: running ones can still be completed. */
  let begins = false;
  let open = false;

  /** The next job of a kind that has a handler and room for one more. */
  function nextJob(): Job | undefined {
    let first: Job | undefined;
    for (const [kind, worker] of workers) {
      const { atOnce, busy } = worker;
      if (atOnce ? busy.size >= atOnce : shared >= mostAtOnce) continue;
      if (worker.next === undefined) worker.next = (next.get(kind, JSON.stringify([...busy])) as Job | undefined) ?? null;
      const job = worker.next;
      if (job && (!first || job.at < first.at || (job.at === first.at && job.id < first.id))) first = job;
    }
    return first;
  }

  /** What comes again within a day may wait for a year that the clock took back. */
  async function hastenRetries() {
    const now = clock.now().getTime();
    // On a full disk they wait for the next start
    await documents.write([], () => void hasten.run(now, now + day, JSON.stringify([...daily]))).catch(() => {});
    for (const worker of workers.values()) worker.next = undefined;
    look();
  }

  function look() {
    // What isn't on disk yet may never have been: nobody hears of it before
    willLook = db.isTransaction;
    if (willLook) return;
    callOff();
    callOff = () => {};
    const now = clock.now().getTime();
    if (now < latest - minute) void hastenRetries();
    latest = now;
    while (begins) {
      const job = nextJob();
      if (!job) return;
      if (job.at > clock.now().getTime()) {
        callOff = clock.at(new Date(job.at), () => {
          documents.commit();
          look();
        });
        return;
      }
      const worker = workers.get(job.kind)!;
      const isSharing = !worker.atOnce;
      worker.busy.add(job.key);
      worker.next = undefined;
      if (isSharing) shared++;
      const done = byItself(run, job).finally(() => {
        running.delete(done);
        if (isSharing) shared--;
        worker.busy.delete(job.key);
        worker.next = undefined;
        look();
      });
      running.add(done);
    }
  }

  /** At first, and when it has failed the last time on another day. */
  const isNews = ({ at, attempts }: Job) =>
    attempts === 0 || Math.floor((at - pauseAfter(attempts - 1)) / day) < Math.floor(clock.now().getTime() / day);

  async function run(job: Job) {
    const { id, kind, data, attempts } = job;
    let note = () => void finish.run(id);
    try {
      const alongside = await workers.get(kind)!.work(decode(data) as Data);
      if (alongside)
        note = () => {
          finish.run(id);
          alongside();
        };
    } catch (error) {
      if (isNews(job)) {
        const told = toLog(error);
        const reason = told instanceof Error ? told.stack : told;
        console.error(`A job ("${kind}") has failed${attempts ? ' again' : ''}. It is kept until it is done.`, reason);
      }
      const at = clock.now().getTime() + pauseAfter(attempts);
      note = () => void postpone.run(at, error instanceof Error ? error.message : String(error), id);
    }
    while (open) {
      try {
        return await documents.write([], note);
      } catch (error) {
        // On a full disk, keep trying: otherwise the job would run again and again.
        console.error(`What became of a job ("${kind}") can't be written down:`, toLog(error));
        if (!begins) return;
        // One last time before the end, as there may be room again.
        await Promise.race([closing.promise, new Promise<void>((done) => clock.at(new Date(clock.now().getTime() + minute), done))]);
      }
    }
  }

  documents.afterCommit(() => {
    if (willLook) look();
  });

  async function change(kind: string, write: () => void) {
    await documents.write([], () => {
      write();
      const worker = workers.get(kind);
      if (worker) worker.next = undefined;
      willLook = true;
    });
  }

  http.addHook('onReady', async () => {
    begins = open = true;
    void hastenRetries();
  });
  // Before the database closes.
  http.addHook('preClose', async () => {
    begins = false;
    callOff();
    closing.resolve();
    // Jobs that take longer run again at the next start.
    await Promise.race([Promise.all(running), new Promise((resolve) => setTimeout(resolve, 3000).unref())]);
  });
  http.addHook('onClose', async () => {
    open = false;
  });

  const jobs: Jobs = {
    handle(kind, work, atOnce) {
      workers.set(kind, { work, atOnce: atOnce ?? null, busy: new Set() });
      look();
    },
    async daily(kind, work) {
      daily.add(kind);
      jobs.handle(kind, async () => {
        await work();
        // Somebody may have asked for it meanwhile
        return () => void add.run(kind, '', clock.now().getTime() + day, '{}');
      });
      await jobs.schedule({ kind, key: '', at: clock.now() });
    },
    schedule: ({ kind, key, at, data = {} }) => change(kind, () => void put.run(kind, key, at.getTime(), encode(data))),
    cancel: (kind, key) => change(kind, () => void remove.run(kind, key)),
    waits: (kind, key) => !!waiting.get(kind, key),
  };
  return jobs;
}
