/** The outbox: queue of all outgoing mails, SMS, push messages and webhooks, with retries. */

import { createHash } from 'node:crypto';
import type { Data } from '#domain/documents';
import { decode, encode } from '#domain/encoding';
import type { Business, Message, Outbox } from '../business.ts';
import { createEmail } from './email.ts';
import { showOutbox } from './outbox-page.ts';
import { createPush } from './push.ts';
import { createSms } from './sms.ts';
import { createWebhook } from './webhook.ts';

const longestTrial = 24 * 60 * 60 * 1000;
/** How many undelivered messages are kept. */
const mostKept = 1000;
/** How many mass messages are sent at the same time. Single messages have a connection of their own. */
const inTurnAtOnce = 4;

/** The same each time that it is sent: whoever gets it again, as a crash came before the answer, can tell. */
const nameOf = ({ id, time, message }: Record<string, unknown>) =>
  createHash('sha256').update(`${id} ${time} ${message}`).digest('hex').slice(0, 32);

/** A message in the outbox. Delivered ones are deleted. */
export interface Waiting {
  id: number;
  time: Date;
  message: Message;
  /** On its way to a provider, or only here to be read. */
  state: 'sending' | 'kept';
  error: string | null;
}

type Parts = Pick<Business, 'settings' | 'url' | 'clock' | 'db' | 'http' | 'documents' | 'accounts' | 'jobs'>;

export function createOutbox(business: Parts): Outbox {
  const { db, clock, documents, jobs } = business;
  db.exec(`
    CREATE TABLE IF NOT EXISTS outbox (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      time INTEGER NOT NULL,
      message TEXT NOT NULL,
      state TEXT NOT NULL DEFAULT 'sending',
      error TEXT
    );
  `);
  const insert = db.prepare('INSERT INTO outbox (time, message) VALUES (?, ?)');
  const find = db.prepare('SELECT * FROM outbox WHERE id = ?');
  const all = db.prepare('SELECT * FROM outbox ORDER BY id DESC LIMIT 200');
  const note = db.prepare('UPDATE outbox SET state = ?, error = ? WHERE id = ?');
  const remove = db.prepare('DELETE FROM outbox WHERE id = ?');
  const forget = db.prepare("DELETE FROM outbox WHERE message ->> '$.to' IN (SELECT value FROM json_each(?))");
  const trim = db.prepare(`DELETE FROM outbox WHERE state = 'kept' AND id <= ?`);

  const ways: { [K in Message['kind']]: (message: Extract<Message, { kind: K }>, name?: string) => Promise<boolean> } = {
    email: createEmail(business),
    sms: createSms(business),
    push: createPush(business),
    webhook: createWebhook(business),
  };
  const hand = async (message: Message, name?: string) => {
    const isSent = await ways[message.kind](message as never, name);
    if ('link' in message && message.link) business.accounts.linkSent(message.link);
    return isSent;
  };

  const read = (row: unknown): Waiting => {
    const { id, time, message, state, error } = row as {
      id: number;
      time: number;
      message: string;
      state: Waiting['state'];
      error: string | null;
    };
    return { id, time: new Date(time), message: decode(message) as Message, state, error };
  };

  async function deliver({ id }: Data) {
    const row = find.get(id);
    if (!row) return undefined;
    const { message, time } = read(row);
    try {
      const isSent = await hand(message, nameOf(row));
      return () => {
        if (isSent) remove.run(id);
        else if (message.kind === 'push' && message.otherwise) {
          remove.run(id);
          void send(message.otherwise);
        } else {
          note.run('kept', null, id);
          trim.run(id - mostKept);
        }
      };
    } catch (error) {
      // Too old to be useful.
      const tooLate = clock.now().getTime() - time.getTime() > longestTrial;
      note.run(tooLate ? 'kept' : 'sending', error instanceof Error ? error.message : String(error), id);
      if (!tooLate) throw error;
      return undefined;
    }
  }
  jobs.handle('message', deliver);
  jobs.handle('message in turn', deliver, inTurnAtOnce);

  const sendAs = (kind: string) => async (message: Message) => {
    const now = clock.now();
    await documents.write([], () => {
      const id = Number(insert.run(now.getTime(), encode(message)).lastInsertRowid);
      void jobs.schedule({ kind, key: String(id), at: now, data: { id } });
    });
  };

  const send = sendAs('message');

  showOutbox(business, () => all.all().map(read));

  return {
    deliver: (message) => hand(message),
    forget: async (addresses) => void forget.run(JSON.stringify(addresses)),
    send,
    sendInTurn: sendAs('message in turn'),
  };
}
