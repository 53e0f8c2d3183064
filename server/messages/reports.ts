import type { Delivery } from '#domain/notifications';
import type { Business } from '../business.ts';

/** How many reasons staff read: the most frequent ones. */
const mostReasons = 5;

/** Counts what becomes of messages to many, for the records in which staff see it. */
export function createReports({ clock, db, documents, jobs }: Pick<Business, 'clock' | 'db' | 'documents' | 'jobs'>) {
  db.exec(`
    CREATE TABLE IF NOT EXISTS outbox_counts (
      report TEXT NOT NULL,
      outcome TEXT NOT NULL,
      reason TEXT NOT NULL,
      count INTEGER NOT NULL,
      PRIMARY KEY (report, outcome, reason)
    ) WITHOUT ROWID;
  `);
  const add = db.prepare(`
    INSERT INTO outbox_counts (report, outcome, reason, count) VALUES (?, ?, ?, 1)
    ON CONFLICT DO UPDATE SET count = count + 1
  `);
  const sum = db.prepare('SELECT sum(count) AS sum FROM outbox_counts WHERE report = ? AND outcome = ?');
  const why = db.prepare(`
    SELECT reason AS text, count FROM outbox_counts
    WHERE report = ? AND outcome = 'failed' AND reason <> '' ORDER BY count DESC LIMIT ${mostReasons}
  `);
  const late = db.prepare("SELECT count(*) AS sum FROM outbox WHERE waits = 'staff' AND report = ?");

  // Once for all that were counted meanwhile
  jobs.handle('report of messages', async ({ report }) => {
    if (!documents.read(report)) return;
    const data: Partial<Delivery> = {
      reached: Number(sum.get(report, 'reached')?.['sum'] ?? 0),
      failed: Number(sum.get(report, 'failed')?.['sum'] ?? 0),
      late: Number(late.get(report)?.['sum']),
      reasons: why.all(report).map(({ text, count }) => ({ text: String(text), count: Number(count) })),
    };
    await documents.write([{ type: 'merge', path: report, data }]);
  });

  return {
    /** In the transaction in which it becomes true. Those that are late are counted where they wait. */
    count(report: string | null, outcome: 'reached' | 'failed' | 'late', reason: string | null = null) {
      if (!report) return;
      if (outcome !== 'late') add.run(report, outcome, reason ?? '');
      void jobs.schedule({ kind: 'report of messages', key: report, at: clock.now(), data: { report } });
    },
  };
}
