/*
 * Runs a business in a process of its own, stops it again and again while people use it, and then
 * checks that its records agree with each other and with the outside world. The mail server and
 * the webhook's listener live in this process and outlast the restarts. Once the people have left,
 * staff release what is late and the clock moves on, so that open work is finished. Only then is
 * the business ended and its database opened here for the comparison.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { deliveriesPath, newsPath } from '#domain/notifications';
import { createDatabase } from '../../app/platform/documents/client.ts';
import { systemClock } from '../../server/clock.ts';
import { openDatabase } from '../../server/database.ts';
import { openDocuments } from '../../server/documents/documents.ts';
import { mailServer } from '../outside-services.ts';
import { disagreements } from './agreement.ts';
import { crowd, random } from './crowd.ts';
import { furnish } from './furnish.ts';
import { run } from './running.ts';

const minute = 60_000;
/** How the clock has changed when the business is back: it was an hour wrong, or there was no power for three days. */
const jumps = [0, 60 * minute, 3 * 24 * 60 * minute, -60 * minute];
/** To look for what is rare: `ROUNDS=50 npx node --test tests/restarts/restart.test.ts` */
const rounds = Number(process.env['ROUNDS'] || jumps.length);

test(
  'a business that is killed in the middle of everything loses, doubles and halves nothing',
  { timeout: (rounds + 4) * minute },
  async (t) => {
    // Apps complain while nobody answers
    t.mock.method(console, 'error', () => {});
    const folder = mkdtempSync(join(tmpdir(), 'restart-'));
    const [dataDir, copy] = ['data', 'copy'].map((name) => join(folder, name)) as [string, string];
    await using mail = await mailServer({ takes: 3 });
    const calls: string[] = [];
    const listener = createServer(async (request, response) => {
      calls.push((await request.toArray()).join(''));
      // Answered only after the body was noted, so an order that the business takes for delivered
      // is in `calls`.
      response.end();
    }).listen(0, '127.0.0.1');
    // Port 0 lets the system choose, so the port is known only once it listens.
    await once(listener, 'listening');
    const { people, ...offer } = await furnish(dataDir, `http://127.0.0.1:${(listener.address() as AddressInfo).port}/`);
    // Copied after furnishing and before the business starts, while nobody writes. The crowd can
    // read from the copy what is sold even when the business is down.
    cpSync(dataDir, copy, { recursive: true });
    const catalogue = openDatabase(copy);

    // Grows only by the three days without power. When the clock is an hour off, the people's own
    // devices still have the right time.
    let away = 0;
    const { url, clock, end, restart, rest } = await run(folder, { SMTP_URL: mail.url, PRIVATE_WEBHOOKS: 'yes' });

    const { documents } = openDocuments(catalogue.db, systemClock);
    const { answered, outcomes, come, leave, close } = crowd({ ...offer, url, documents, clock, deviceTime: () => Date.now() + away });
    // Runs after a failure too, when the business may still be up and people still busy.
    t.after(() => {
      leave();
      close();
      void end('SIGKILL');
      listener.close();
      catalogue.close();
      rmSync(folder, { recursive: true });
    });
    // Not awaited yet: the people go on while the loop below restarts the business.
    const left = come(people, { uid: '', email: 'owner@example.com', password: 'owner-password', token: '' });
    for (let round = 0; round < rounds; round++) {
      await pause(500 + random(2500));
      // More rounds than jumps begin again at the first: round 5 has index 1 and so an hour ahead.
      const jump = jumps[round % jumps.length]!;
      if (jump > 60 * minute) away += jump;
      // Three times in four the process is killed on the spot, otherwise it may finish by itself.
      await restart(random(4) ? 'SIGKILL' : 'SIGTERM', jump);
    }
    leave();
    // Connections stay open until the last deeds have ended, as these still need them.
    await left;
    close();

    /** Staff are asked about notifications that are more than an hour late, and send them all. */
    async function sendLate() {
      await rest();
      const post = async (path: string, body: object, token = '') => {
        const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` };
        return (await fetch(url + path, { method: 'POST', headers, body: JSON.stringify(body) })).json();
      };
      const { token } = await post('/accounts/sign-in', { email: 'owner@example.com', password: 'owner-password' });
      const staff = createDatabase({ url, token: () => token });
      const { business } = staff;
      // News that was missed as a whole is set to sent here; below are the deliveries of which
      // only a part is late.
      for (const { id } of await business.collection(newsPath).where('missed', '==', true).get()) {
        await business.doc(`${newsPath}/${id}`).update({ status: 'sent', missed: false });
      }
      for (const { id } of await business.collection(deliveriesPath).where('late', '>', 0).get()) {
        await post('/functions/stripeExpressApp/notifications/late', { id, send: true }, token);
      }
      staff.close();
      // What was just released must have gone out before the clock moves or the business ends.
      await rest();
    }

    // Payments that nothing came of go back within the hour
    for (const hours of [2, 2, 1]) {
      await sendLate();
      await restart('SIGTERM', hours * 60 * minute);
    }
    // The last jump can have made messages late again.
    await sendLate();
    // Besides the exit code, this makes sure that the process is gone before its database is
    // opened here.
    assert.equal(await end('SIGTERM'), 0);

    const { db, close: closeDatabase } = openDatabase(dataDir);
    const wrong = disagreements({ db, documents: openDocuments(db, systemClock).documents }, answered, {
      people,
      mails: mail.mails,
      calls,
    });
    closeDatabase();
    // When something is wrong, the message lists how often each outcome occurred, which hints at
    // the deeds that led there.
    assert.deepEqual(wrong, [], JSON.stringify(outcomes, null, 2));
    t.diagnostic(JSON.stringify(outcomes));
  },
);
