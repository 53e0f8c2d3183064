import type { Write } from '#domain/documents';
import { twilioPath } from '#domain/integrations';
import type { ReminderRecord } from '#domain/reminders';
import type { Business } from '../business.ts';
import { canText } from '../messages/sms.ts';
import { hasPaid } from '../payments/has-paid.ts';

const day = 24 * 60 * 60 * 1000;

/** A day: to one number, whoever asks, or one person, whatever their number is by then, and to all together who have never paid here. */
const most = { number: 10, newcomers: 50 };

const told = {
  number: {
    heading: `A phone number has had ${most.number} texts in a day`,
    line: 'What else was for it went by push message or email. What you send yourselves doesn’t count.',
  },
  newcomers: {
    heading: `New people have had ${most.newcomers} texts in a day`,
    line: 'Those who have never paid here share that many. What else was for them went by push message or email.',
  },
};

/** Texts cost the business money, and people choose their number themselves: what nobody on the staff has sent has limits. */
export async function limitTexts({ clock, db, documents, jobs, matters }: Business) {
  db.exec('CREATE TABLE IF NOT EXISTS texts_sent (time INTEGER NOT NULL, number TEXT NOT NULL, newcomer INTEGER NOT NULL)');
  const forget = db.prepare('DELETE FROM texts_sent WHERE time <= ? OR time > ?');
  const note = db.prepare('INSERT INTO texts_sent VALUES (?, ?, ?)');
  const toNumber = db.prepare('SELECT count(*) AS sum FROM texts_sent WHERE time > ? AND number = ?');
  const toAnyNumber = db.prepare('SELECT count(*) AS sum FROM texts_sent GROUP BY number ORDER BY sum DESC LIMIT 1');
  const toNewcomers = db.prepare('SELECT count(*) AS sum FROM texts_sent WHERE time > ? AND newcomer = 1');
  const sumOf = (row: Record<string, unknown> | undefined) => Number(row?.['sum'] ?? 0);

  const dashboard = matters.kind('texts');
  await jobs.daily('limits of texts', async () => {
    const now = clock.now().getTime();
    await documents.write([], () => void forget.run(now - day, now));
    if (sumOf(toAnyNumber.get()) < most.number) await dashboard.settle('number');
    if (sumOf(toNewcomers.get(0)) < most.newcomers) await dashboard.settle('newcomers');
  });

  const reachedBy = (whose: string[], isNew: boolean, since: number) => {
    if (whose.some((one) => sumOf(toNumber.get(since, one)) >= most.number)) return 'number';
    return isNew && sumOf(toNewcomers.get(since)) >= most.newcomers ? 'newcomers' : null;
  };

  /**
   * Counts a text before it is sent, so that many at once count, too. Null where it may go, or else the writes that tell staff. What people
   * write themselves is texted only to who has paid here once.
   */
  return function refusalOf({ uid, ownWords }: ReminderRecord, number: string): Write[] | null {
    const isNew = !hasPaid(documents, uid);
    if (isNew && ownWords) return [];
    // nothing leaves
    if (!canText(documents.read(twilioPath))) return null;
    const now = clock.now().getTime();
    const reached = reachedBy([number, uid], isNew, now - day);
    if (!reached) {
      // a full disk keeps the text from being sent, too
      const count = () => {
        note.run(now, number, Number(isNew));
        note.run(now, uid, 0);
      };
      documents.write([], count).catch(() => {});
      return null;
    }
    const route = reached === 'number' ? `/controls/users/${uid}` : null;
    return dashboard.stands(reached) ? [] : [dashboard.raised({ about: reached, ...told[reached], route })];
  };
}
