import { setTimeout as pause } from 'node:timers/promises';
import type { Business, Message } from '../server/business.ts';

/** Waits until everything has been done that is due by now, and what comes next waits for the clock. */
export async function runDueJobs({ db, clock, documents }: Pick<Business, 'db' | 'clock' | 'documents'>) {
  const due = db.prepare('SELECT 1 FROM jobs WHERE at <= ?');
  while (due.get(clock.now().getTime())) await pause(5);
  // A job that has made its successor still has to be crossed off.
  for (let commits = 0; commits < 3; commits++) await documents.write([]);
  await pause(1);
}

/** The same with everything that comes of it in its turn. */
export async function allDone(business: Pick<Business, 'db' | 'clock' | 'documents'>) {
  for (let round = 0; round < 3; round++) {
    await business.documents.settled();
    await runDueJobs(business);
  }
}

/** What has gone into the outbox, oldest first. */
export const sent = ({ db }: Pick<Business, 'db'>) =>
  (db.prepare('SELECT message FROM outbox ORDER BY id').all() as { message: string }[]).map(
    ({ message }) => JSON.parse(message) as Message,
  );
