/** The outbox: queue of all outgoing mails, SMS, push messages and webhooks, with retries. */

import { createHash } from 'node:crypto';
import type { Data } from '#domain/documents';
import { decode, encode } from '#domain/encoding';
import { type Outage, type WayOut, emailPath, twilioPath } from '#domain/integrations';
import { isLate } from '#domain/notifications';
import type { Business, Message, Outbox } from '../business.ts';
import { createAwaited, inTime } from './awaited.ts';
import { canMail, createEmail } from './email.ts';
import { NoSuchAddress, NotThisOne, Unanswered, Unsendable, reasonIn } from './failures.ts';
import { dated } from './late.ts';
import { showOutbox } from './outbox-page.ts';
import { createOutages } from './outages.ts';
import { createPush } from './push.ts';
import { createReports } from './reports.ts';
import { type Earlier, canText, createSms } from './sms.ts';
import { createUnanswered } from './unanswered.ts';
import { createWebhook } from './webhook.ts';

const minute = 60_000;
const day = 24 * 60 * minute;
/** How many undelivered messages are kept. */
const mostKept = 1000;
/** So many messages that fail one after another aren't to blame themselves. */
const tooManyInARow = 3;
/** How many messages that waited go on in one transaction. */
const resumedAtOnce = 50;

/** Those in turn are for messages to many. */
type Queue = 'message' | 'message in turn';

/**
 * How many are on their way at the same time, of each kind: one service that is slow holds up no other. Of the connections to the mail
 * server, messages to many leave one to the others.
 */
const atOnce: Record<Queue, number> = { message: 10, 'message in turn': 4 };

/** The kind of job that sends it. */
const jobFor = (kind: unknown, queue: Queue) => `${String(kind)} ${queue}`;

/** The same each time that it is sent: whoever gets it again, as a crash came before the answer, can tell. */
const nameOf = ({ id, message }: Record<string, unknown>) => createHash('sha256').update(`${id} ${message}`).digest('hex').slice(0, 32);

/** A message in the outbox. Delivered ones are deleted. */
export interface Waiting {
  id: number;
  time: Date;
  message: Message;
  /** On its way to a provider, or only here to be read. */
  state: 'sending' | 'kept';
  error: string | null;
}

/** What is known of a message without reading it. */
interface Entry {
  id: number;
  time: Date;
  error: string | null;
  /** The record that counts what becomes of a message to many. */
  report: string | null;
  /** It has no job now: nothing leaves its way at present, and it goes on in this queue, or staff have to be asked. */
  waits: Queue | 'staff' | null;
}

interface Row extends Entry, Waiting {
  /** When the open app got it. Further tries are for push services alone. */
  shown: string | null;
}

type Parts = Pick<Business, 'settings' | 'url' | 'clock' | 'db' | 'http' | 'documents' | 'accounts' | 'jobs' | 'matters'>;

export function createOutbox(business: Parts): Outbox {
  const { db, clock, documents, jobs, settings } = business;
  db.exec(`
    CREATE TABLE IF NOT EXISTS outbox (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      time INTEGER NOT NULL,
      message TEXT NOT NULL,
      state TEXT NOT NULL DEFAULT 'sending',
      error TEXT
    );
    CREATE TABLE IF NOT EXISTS outbox_refused (address TEXT PRIMARY KEY, until INTEGER NOT NULL, reason TEXT NOT NULL) WITHOUT ROWID;
  `);
  const columns = db.prepare('PRAGMA table_info(outbox)').all();
  for (const name of ['report', 'waits', 'shown']) {
    if (!columns.some((column) => column['name'] === name)) db.exec(`ALTER TABLE outbox ADD COLUMN ${name} TEXT`);
  }
  db.exec('CREATE INDEX IF NOT EXISTS outbox_waiting ON outbox (waits) WHERE waits IS NOT NULL');
  const insert = db.prepare('INSERT INTO outbox (time, message, report) VALUES (?, ?, ?)');
  const find = db.prepare('SELECT * FROM outbox WHERE id = ?');
  const all = db.prepare('SELECT * FROM outbox ORDER BY id DESC LIMIT 200');
  const note = db.prepare('UPDATE outbox SET state = ?, error = ?, waits = ? WHERE id = ?');
  const show = db.prepare('UPDATE outbox SET shown = ? WHERE id = ?');
  const remove = db.prepare('DELETE FROM outbox WHERE id = ?');
  const forget = db.prepare("DELETE FROM outbox WHERE message ->> '$.to' IN (SELECT value FROM json_each(?))");
  const trim = db.prepare("DELETE FROM outbox WHERE state = 'kept' AND id <= ?");
  const waiting = db.prepare(`
    SELECT id, time, report, error, waits FROM outbox
    WHERE waits IS NOT NULL AND waits <> 'staff' AND message ->> '$.kind' = ? ORDER BY id
  `);
  const asking = db.prepare(
    `SELECT id, message ->> '$.kind' AS kind FROM outbox WHERE waits = 'staff' AND report = ? LIMIT ${resumedAtOnce}`,
  );
  const renew = db.prepare('UPDATE outbox SET time = ?, waits = NULL WHERE id = ?');
  const refuse = db.prepare('INSERT OR REPLACE INTO outbox_refused (address, until, reason) VALUES (?, ?, ?)');
  const refusal = db.prepare('SELECT reason FROM outbox_refused WHERE address = ? AND until > ?');
  const accept = db.prepare('DELETE FROM outbox_refused WHERE until <= ? OR address IN (SELECT value FROM json_each(?))');

  const outages = createOutages(business);
  const reports = createReports(business);
  const awaited = createAwaited();
  const email = createEmail(business);
  const push = createPush(business);
  const ways: { [K in Message['kind']]: (message: Extract<Message, { kind: K }>, name?: string, earlier?: Earlier) => Promise<boolean> } = {
    email: email.send,
    sms: createSms(business),
    push: push.send,
    webhook: createWebhook(business),
  };
  const isConnected: Record<WayOut, () => boolean> = {
    email: () => canMail(settings, documents.read(emailPath)),
    sms: () => canText(documents.read(twilioPath)),
  };
  /** Those that failed since one has left. */
  const inARow: Record<WayOut, Set<number>> = { email: new Set(), sms: new Set() };

  async function hand(message: Message, name?: string, earlier?: Earlier) {
    const isSent = await ways[message.kind](message as never, name, earlier);
    if ('link' in message && message.link) business.accounts.linkSent(message.link);
    if (isSent && outages.isWatched(message.kind)) await works(message.kind);
    return isSent;
  }

  async function works(kind: WayOut) {
    inARow[kind].clear();
    if (!outages.read(kind)) return;
    await outages.end(kind);
    await lookAgain(kind, clock.now());
  }

  async function fails(kind: WayOut, error: Error) {
    await outages.note(kind, error);
    await lookAgain(kind, outages.read(kind)!.next);
  }

  const lookAgain = (kind: WayOut, at: Date) => jobs.schedule({ kind: 'waiting messages', key: kind, at, data: { kind } });

  const read = (row: unknown): Row => {
    const { time, message, ...rest } = row as Omit<Row, 'time' | 'message'> & { time: number; message: string };
    return { ...rest, time: new Date(time), message: decode(message) as Message };
  };

  // What follows is written down in the transaction that ends a job: nothing is sent twice because the disk was full.

  function giveUp({ id, report }: Entry, reason: string | null, told = reason) {
    note.run('kept', reason, null, id);
    trim.run(id - mostKept);
    reports.count(report, 'failed', told);
  }

  function wait({ id, report }: Entry, waits: Queue | 'staff', reason: string | null) {
    note.run('sending', reason, waits, id);
    if (waits === 'staff') reports.count(report, 'late');
  }

  let whyNot: Parameters<Outbox['unless']>[0] = () => null;

  let latest: Parameters<Outbox['correct']>[0] = (message) => message;

  const isTooOld = ({ time }: Entry) => clock.now().getTime() - time.getTime() > day;

  /** What failed for a day is given up. What goes to many waits for staff long before. */
  function ending(entry: Entry & Partial<Waiting>, isRepeated = false): (() => void) | null {
    const reason = entry.report && whyNot(entry.report, entry.message);
    if (reason) {
      return () => {
        remove.run(entry.id);
        reports.count(entry.report, 'failed', reason);
      };
    }
    if (entry.report && !isRepeated && isLate(entry.time, clock.now())) return () => wait(entry, 'staff', entry.error);
    return entry.error !== null && isTooOld(entry) ? () => giveUp(entry, entry.error) : null;
  }

  const askAboutCall = createUnanswered(business, (id) => {
    const now = clock.now();
    note.run('sending', null, null, id);
    renew.run(now.getTime(), id);
    void jobs.schedule({ kind: jobFor('webhook', 'message'), key: String(id), at: now, data: { id } });
  });

  /**
   * Whoever took it without an answer may be slow, and has it already. Staff can look whether a call has arrived. A mail goes again after
   * one hour, two, four and so on: nobody should get it often, or never.
   */
  function repeatLater(row: Row, isRepeated: boolean, reason: string | null) {
    const { id, time, message } = row;
    if (isRepeated && message.kind === 'webhook') {
      wait(row, 'staff', reason);
      return askAboutCall(message.to);
    }
    const now = clock.now().getTime();
    const at = new Date(now + Math.max(60 * minute, now - time.getTime()));
    if (at.getTime() - time.getTime() > day) return giveUp(row, reason);
    note.run('sending', reason, null, id);
    void jobs.schedule({ kind: jobFor(message.kind, 'message'), key: String(id), at, data: { id, isRepeated: true } });
  }

  /** `isTrial` while nothing else leaves that way, `isRepeated` for what was taken before without an answer. */
  async function deliver({ id, isTrial = false, isRepeated = false }: Data, queue: Queue): Promise<void | (() => void)> {
    const found = find.get(id);
    if (!found) return undefined;
    const row = read(found);
    const { message, time, report } = row;
    const { kind, to } = message;
    const refused = refusal.get(to, clock.now().getTime());
    const ends = refused ? () => giveUp(row, String(refused['reason'])) : ending(row, isRepeated);
    const end = ends && isRepeated && kind === 'webhook' ? () => repeatLater(row, true, row.error) : ends;
    const outage = outages.read(kind);
    // It won't tell whether anything leaves
    if (end && outage && isTrial) await lookAgain(outage.id, clock.now());
    if (end) awaited.hear(to, false);
    if (end) return end;
    if (outage && (queue === 'message in turn' || isRepeated) && !isTrial) {
      await lookAgain(outage.id, outage.next);
      return () => wait(row, queue, outage.reason);
    }
    if (message.kind === 'push' && !row.shown) {
      const writes = push.forOpenApps(message, time);
      if (writes.length > 0) await documents.write(writes, () => void show.run(clock.now().toISOString(), id));
    }
    let isSent = false;
    try {
      const corrected = latest(message);
      const earlier = row.error === null ? undefined : { texts: [message.text, corrected.text], time };
      isSent = await hand(dated(business, corrected, time), nameOf(found), earlier);
      // Somebody changes the settings. What is written meanwhile leaves afterwards
      if (!isSent && outage) throw new Error('Nothing is connected any more that could send it.');
    } catch (error) {
      if (error instanceof Unanswered) {
        // Others are tried meanwhile
        if (outages.isWatched(kind)) await fails(kind, error);
        return () => repeatLater(row, isRepeated, reasonIn(error));
      }
      // It won't tell either
      if (error instanceof Unsendable && outage && isTrial) await lookAgain(outage.id, clock.now());
      return await failed(row, queue, error as Error);
    } finally {
      awaited.hear(to, isSent);
    }
    return () => {
      if (isSent) {
        remove.run(id);
        reports.count(report, 'reached');
      } else if (kind === 'push' && message.otherwise) {
        remove.run(id);
        void send(message.otherwise);
      } else {
        giveUp(row, null, kind === 'push' ? 'No device in use allows notifications.' : 'Nothing is connected that could send it.');
      }
    };
  }

  async function failed(row: Row, queue: Queue, error: Error): Promise<() => void> {
    const { id, message } = row;
    const way = outages.isWatched(message.kind) ? message.kind : null;
    const reason = reasonIn(error);
    if (error instanceof NoSuchAddress) {
      if (way) await works(way);
      return () => {
        refuse.run(message.to, clock.now().getTime() + day, reason);
        giveUp(row, reason);
      };
    }
    if (error instanceof Unsendable || isTooOld(row)) return () => giveUp(row, reason);
    if (way && !(error instanceof NotThisOne)) {
      await fails(way, error);
      return () => wait(row, queue, reason);
    }
    if (way && inARow[way].add(id).size >= tooManyInARow) await fails(way, error);
    note.run('sending', reason, null, id);
    throw new Error(reason);
  }
  for (const queue of ['message', 'message in turn'] as const) {
    for (const kind of Object.keys(ways)) jobs.handle(jobFor(kind, queue), (data) => deliver(data, queue), atOnce[queue]);
    // As earlier versions have stored them
    jobs.handle(queue, (data) => deliver(data, queue), atOnce[queue]);
  }

  /** What waits for a way goes on once that works. Until then one of them is tried now and then. */
  jobs.handle('waiting messages', async ({ kind }) => {
    const outage = outages.read(kind);
    const entries = waiting.all(kind).map(({ time, ...rest }) => ({ ...rest, time: new Date(Number(time)) }) as Entry);
    const alive: Entry[] = [];
    const inParts = async (list: Entry[], change: (entry: Entry) => void) => {
      while (list.length > 0) {
        const some = list.splice(0, resumedAtOnce);
        await documents.write([], () => some.forEach(change));
      }
    };
    await inParts(entries, (entry) => {
      const end = ending(entry);
      if (end) end();
      else alive.push(entry);
    });
    if (outage && alive.length === 0) return checkAlone(outage);
    // Not always the same one: it may be to blame itself
    const next = outage ? [alive[Math.floor(Math.random() * alive.length)]!] : alive;
    return inParts(next, ({ id, error, waits }) => {
      note.run('sending', error, null, id);
      void jobs.schedule({ kind: jobFor(kind, waits as Queue), key: String(id), at: clock.now(), data: { id, isTrial: !!outage } });
    });
  });

  /** While no message waits that could tell. */
  async function checkAlone({ id: kind, isAtDoor }: Outage) {
    if (!isConnected[kind]()) return outages.end(kind, 'Nothing is connected any more, and nothing waits to be sent.');
    if (kind !== 'email' || !isAtDoor || !email.canCheck()) return;
    const failure = await email.check().then(
      () => null,
      (error: Error) => error,
    );
    if (!failure) return works(kind);
    await lookAgain(kind, new Date(clock.now().getTime() + 60 * minute));
  }

  /** Staff or the owner may have mended it. */
  async function afterChange(kind: WayOut) {
    if (outages.read(kind) || waiting.get(kind)) await lookAgain(kind, clock.now());
  }
  documents.guard(emailPath, () => void afterChange('email'));
  documents.guard(twilioPath, () => void afterChange('sms'));
  business.http.addHook('onReady', async () => {
    accept.run(clock.now().getTime(), '[]');
    await afterChange('email');
    await afterChange('sms');
  });

  const sendAs =
    (kind: Queue) =>
    async (message: Message, { report, time }: Partial<{ report: string; time: Date }> = {}) => {
      const now = clock.now();
      await documents.write([], () => {
        if ('link' in message && message.link) awaited.expect(message.to);
        const id = Number(insert.run((time ?? now).getTime(), encode(message), report ?? null).lastInsertRowid);
        void jobs.schedule({ kind: jobFor(message.kind, kind), key: String(id), at: now, data: { id } });
      });
    };

  const send = sendAs('message');

  /** The last time that the mail server answered. */
  let answered = -Infinity;
  async function checkMails() {
    const now = clock.now().getTime();
    if (outages.read('email') || now - answered < minute || !email.canCheck()) return true;
    const check = email.check().then(
      () => void (answered = now),
      (error: Error) => fails('email', error),
    );
    return (await inTime(check)) !== false;
  }

  showOutbox(business, () => all.all().map(read));

  return {
    deliver: (message) => hand(message),
    async forget(addresses) {
      const list = JSON.stringify(addresses);
      forget.run(list);
      accept.run(clock.now().getTime(), list);
    },
    send,
    sendInTurn: sendAs('message in turn'),

    unless: (reason) => void (whyNot = reason),
    correct: (words) => void (latest = words),

    async decide(report, isSent) {
      const now = clock.now();
      const next = () => asking.all(report).map(({ id, kind }) => ({ id: Number(id), kind }));
      const first = next()[0]?.id;
      // Looked for each time: two people may press it
      for (let some = next(); some.length > 0; some = next()) {
        await documents.write([], () => {
          for (const { id, kind } of some) {
            if (isSent) {
              renew.run(now.getTime(), id);
              void jobs.schedule({ kind: jobFor(kind, 'message in turn'), key: String(id), at: now, data: { id, isTrial: id === first } });
            } else remove.run(id);
            reports.count(report, isSent ? 'late' : 'failed', isSent ? null : 'Staff have kept it back.');
          }
        });
      }
    },

    async mailsLeave(to) {
      // A trial on this machine shows them in the outbox
      if (!isConnected.email()) return settings.publicUrl ? 'never' : 'now';
      const answer = await awaited.answerTo(to);
      if (!answer || !(await checkMails()) || outages.read('email')) return 'later';
      return answer === 'refused' ? 'not there' : 'now';
    },
  };
}
