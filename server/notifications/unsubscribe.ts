/** The way out of emails to many: a link in each of them, and the button that mail programs make of its header. */

import type { Business } from '../business.ts';
import { cleanEmail } from '../accounts/accounts.ts';
import { sendPage } from '../accounts/pages.ts';
import { hashOf } from '../accounts/sessions.ts';
import { newsReaders, wayOutPath as path } from './news-readers.ts';

export function addUnsubscribing(business: Business) {
  const { db, documents, http } = business;
  const { refuses, withWayOut } = newsReaders(business);
  const whose = db.prepare('SELECT refuses FROM news_readers WHERE code = ?');
  const move = db.prepare('UPDATE OR REPLACE news_readers SET address = ? WHERE address = ?');
  const choose = db.prepare('UPDATE news_readers SET refuses = ? WHERE code = ?');

  // What somebody has said holds for their new address, too, and the link that they have goes on working
  documents.guard('users/{uid}', ({ before, after }) => {
    const [old, now] = [before, after].map((person) => (typeof person?.['email'] === 'string' ? cleanEmail(person['email']) : null));
    if (old && now && old !== now && !refuses(now)) move.run(hashOf(now), hashOf(old));
  });

  const button = (code: string, label: string, isBack = false) => `
<form method="post" action="${path}?code=${code}">
  ${isBack ? '<input type="hidden" name="back" value="yes">' : ''}<button>${label}</button>
</form>`;
  const others = 'We still write to you about your bookings, orders, payments, forms and questions, and send your reminders.';

  void http.register(async (http) => {
    // Mail programs may send the form in either way
    http.addContentTypeParser('*', { parseAs: 'string', bodyLimit: 4096 }, (_request, body, done) => done(null, body));

    const page = (code: string) => {
      const reader = /^[\da-f]+$/.test(code) && whose.get(code);
      if (!reader) return { title: "This link doesn't work", status: 404, content: '<p>Please use the one in the latest email.</p>' };
      return reader['refuses'] === 1
        ? { title: 'You are unsubscribed', content: `<p>You get no more news by email. ${others}</p>${button(code, 'Undo', true)}` }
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

  return { refuses, withWayOut };
}
