/** Who wants no news by email, and the way out that each such mail has. */

import { randomBytes } from 'node:crypto';
import { escape } from '#domain/markup';
import { cleanEmail } from '../accounts/accounts.ts';
import { hashOf } from '../accounts/sessions.ts';
import type { Business, Message } from '../business.ts';
import { emailLayout } from '../messages/email-layout.ts';

export const wayOutPath = '/unsubscribe';

export function newsReaders(business: Pick<Business, 'db' | 'settings' | 'url'>) {
  const { db, settings } = business;
  // Whoever wants no more of them is left alone also after their account was deleted. Only the hash of their address stays.
  db.exec(`
    CREATE TABLE IF NOT EXISTS news_readers (
      address TEXT PRIMARY KEY,
      code TEXT NOT NULL UNIQUE,
      refuses INTEGER NOT NULL DEFAULT 0
    ) STRICT, WITHOUT ROWID;
  `);
  const find = db.prepare('SELECT code, refuses FROM news_readers WHERE address = ?');
  const add = db.prepare('INSERT INTO news_readers (address, code) VALUES (?, ?)');

  function codeOf(address: string): string {
    const known = find.get(hashOf(address));
    if (known) return String(known['code']);
    const code = randomBytes(16).toString('hex');
    add.run(hashOf(address), code);
    return code;
  }

  /** The message with a way out, where it is a mail. Makes the link, so it needs a transaction. */
  function withWayOut(message: Message): Message {
    if (message.kind === 'push' && message.otherwise) return { ...message, otherwise: withWayOut(message.otherwise) };
    if (message.kind !== 'email') return message;
    const unsubscribe = `${business.url}${wayOutPath}?code=${codeOf(cleanEmail(message.to))}`;
    const why = `You get this email from ${settings.appName}.`;
    const link = `<a href="${escape(unsubscribe)}" style="color:#666">Unsubscribe</a>`;
    const html = message.html && message.html + emailLayout(`<span style="color:#666;font-size:14px">${escape(why)} ${link}</span>`);
    // What only a template says stays empty, or a mail server would send the way out alone
    const text = message.text.trim() && `${message.text}\n\n${why} To unsubscribe: ${unsubscribe}`;
    return { ...message, text, ...(html && { html }), unsubscribe };
  }

  return { refuses: (address: string) => find.get(hashOf(cleanEmail(address)))?.['refuses'] === 1, withWayOut };
}
