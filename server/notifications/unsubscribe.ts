/** The way out of e-mails to many: a link in each of them, and the button that mail programs make of its header. */

import { randomBytes } from 'node:crypto';
import type { Business } from '../business.ts';
import { cleanEmail } from '../accounts/accounts.ts';
import { sendPage } from '../accounts/pages.ts';
import { hashOf } from '../accounts/sessions.ts';

const path = '/unsubscribe';

export function addUnsubscribing(business: Business) {
  const { db, documents, http } = business;
  // Whoever wants no more of them is left alone also after their account was deleted. Only the hash of their address stays.
  db.exec(`
    CREATE TABLE IF NOT EXISTS news_readers (
      address TEXT PRIMARY KEY,
      code TEXT NOT NULL UNIQUE,
      refuses INTEGER NOT NULL DEFAULT 0
    ) STRICT, WITHOUT ROWID;
  `);
  const find = db.prepare('SELECT code, refuses FROM news_readers WHERE address = ?');
  const whose = db.prepare('SELECT refuses FROM news_readers WHERE code = ?');
  const add = db.prepare('INSERT INTO news_readers (address, code) VALUES (?, ?)');
  const move = db.prepare('UPDATE OR REPLACE news_readers SET address = ? WHERE address = ?');
  const choose = db.prepare('UPDATE news_readers SET refuses = ? WHERE code = ?');

  const refuses = (address: string) => find.get(hashOf(address))?.['refuses'] === 1;

  function codeOf(address: string): string {
    const known = find.get(hashOf(address));
    if (known) return String(known['code']);
    const code = randomBytes(16).toString('hex');
    add.run(hashOf(address), code);
    return code;
  }

  // What somebody has said holds for their new address, too, and the link that they have goes on working
  documents.guard('users/{uid}', ({ before, after }) => {
    const [old, now] = [before, after].map((person) => (typeof person?.['email'] === 'string' ? cleanEmail(person['email']) : null));
    if (old && now && old !== now && !refuses(now)) move.run(hashOf(now), hashOf(old));
  });

  const { appName } = business.settings;
  const button = (code: string, label: string, isBack = false) => `
<form method="post" action="${path}?code=${code}">
  ${isBack ? '<input type="hidden" name="back" value="yes">' : ''}<button>${label}</button>
</form>`;
  const others = 'We still write to you about your bookings, orders and reminders.';

  void http.register(async (http) => {
    // Mail programs may send the form in either way
    http.addContentTypeParser('*', { parseAs: 'string', bodyLimit: 4096 }, (_request, body, done) => done(null, body));

    const page = (code: string) => {
      const reader = /^[\da-f]+$/.test(code) && whose.get(code);
      if (!reader) return { title: "This link doesn't work", status: 404, content: '<p>Please use the one in the latest e-mail.</p>' };
      return reader['refuses'] === 1
        ? { title: 'You are unsubscribed', content: `<p>You get no more news by e-mail. ${others}</p>${button(code, 'Undo', true)}` }
        : { title: 'Unsubscribe from our news?', content: `<p>${others}</p>${button(code, 'Unsubscribe')}` };
    };

    // Mail scanners open every link, so a button has to be pressed
    http.get<{ Querystring: { code?: string } }>(path, async ({ query }, reply) => sendPage(business, reply, page(String(query.code))));

    http.post<{ Querystring: { code?: string } }>(path, async ({ query, body }, reply) => {
      const code = String(query.code);
      await documents.write([], () => void choose.run(String(body).includes('back=yes') ? 0 : 1, code));
      return sendPage(business, reply, page(code));
    });
  });

  return {
    refuses,
    /** Where the reader of this address gets out. Makes it, so it needs a transaction. */
    linkFor: (address: string) => `${business.url}${path}?code=${codeOf(address)}`,
    /** What stands below each mail. */
    why: `You get this e-mail from ${appName}.`,
  };
}
