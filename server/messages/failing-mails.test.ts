/*
 * Runs a whole business against a played mail server that is switched between working and several
 * kinds of failure, or against played message services. Each test writes news, reminders or single
 * mails, moves a clock by hand where time matters, and lets `allDone` finish the jobs before it
 * looks. What arrived is read from the server's list of mails, and what staff see from the
 * delivery and outage documents. State carries on through a test, so its steps depend on their
 * order.
 */
import assert from 'node:assert/strict';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { emailPath, outagesPath } from '#domain/integrations';
import { type Delivery, deliveriesPath, newNotification, newsPath, timed } from '#domain/notifications';
import { newReminder, remindersPath } from '#domain/reminders';
import { TestClock, put, testBusiness } from '../../tests/business.ts';
import { mailServer, playMessageServices } from '../../tests/outside-services.ts';
import { allDone } from '../../tests/wait-for-jobs.ts';

type Server = Awaited<ReturnType<typeof mailServer>>;
type Business = Awaited<ReturnType<typeof testBusiness>>;

/**
 * Sorted, because the order in which mails arrive isn't part of what is tested. An encoded subject
 * has underscores for spaces, so the password mail is known by 'new_password' and gets a readable
 * name.
 */
const subjects = ({ mails }: Server) =>
  mails
    .map((mail) => /^Subject: (.*?)\r?$/m.exec(mail)![1]!)
    .map((subject) => (subject.includes('new_password') ? 'New password' : subject))
    .sort();
const withPassword = ({ url }: Server) => url.replace('//', '//studio:secret@');

/** Mails to everybody, a reminder by mail and a forgotten password, whose answer it gives. */
async function writeToAnna(business: Business, uid: string, day: string) {
  // The reminder is due at the clock's present time, so `allDone` sends it together with the news.
  // The password goes to a fixed address rather than one looked up by `uid`, so the member passed
  // in has to be the one who has it.
  const { clock, documents } = business;
  const reminder = { uid, title: `Reminder of ${day}`, push: false, email: true, type: 'single', time: clock.now() } as const;
  await documents.write([
    put(`${newsPath}/${day}`, newNotification({ title: `News of ${day}`, description: 'Hello', push: false, email: true, ...timed(null) })),
    put(`${remindersPath(uid)}/${day}`, newReminder(reminder)),
  ]);
  const { body } = await business.post('/accounts/send-password', { email: 'member1@example.com' });
  await allDone(business);
  return body.message as string | undefined;
}

/**
 * Picks the four counts, so that comparisons don't break on other fields of the document, such as
 * `reasons`. In these tests `all` is one more than the people they create: 60 give 61.
 */
const deliveryOf = ({ documents }: Business, day: string) => {
  const { all, reached, failed, late } = documents.read(`${deliveriesPath}/${day}`) as unknown as Delivery;
  return { all, reached, failed, late };
};

test('with a mail server that is wrong on Monday, down on Tuesday and right on Wednesday nobody waits for a mail that was "sent"', async (context) => {
  // Kept, since the test counts below how often the outage was reported: one line for the whole of
  // Monday, though several mails failed.
  const log = context.mock.method(console, 'error', () => {});
  context.mock.method(console, 'log', () => {});
  await using server = await mailServer();
  await using business = await testBusiness({ smtpUrl: withPassword(server) }, new TestClock('2030-01-07T10:00:00Z'));
  const { clock } = business;
  const [sam, anna] = [await business.member('staff'), await business.member()];
  business.db.exec('UPDATE accounts SET email_verified = 1');
  const outage = () => business.documents.read(`${outagesPath}/email`);

  await server.turn('knows nobody');
  assert.match((await writeToAnna(business, anna.uid, 'Monday'))!, /can't send emails right now/);
  const stranger = await business.post('/accounts/send-password', { email: 'nobody@example.com' });
  assert.match(stranger.body.message, /can't send emails right now/, 'whether there is an account shows nowhere');
  // Held on to for Tuesday: the server then fails in another way, but it is still the same outage,
  // and `since` must not start anew.
  const monday = outage()!;
  assert.deepEqual(monday['since'], clock.now());
  assert.match(monday['reason'], /wrong password/);
  assert.equal(log.mock.calls.filter(({ arguments: [line] }) => /Emails don't leave/.test(line)).length, 1);

  await server.turn('down');
  // From Monday 10:00 this leads to Tuesday 9:00, and the same step again to Wednesday 8:00.
  clock.move({ hours: 23 });
  await allDone(business);
  assert.match((await writeToAnna(business, anna.uid, 'Tuesday'))!, /can't send emails right now/);
  assert.deepEqual(outage()!['since'], monday['since']);

  await server.turn('right');
  clock.move({ hours: 23 });
  await allDone(business);
  // On Wednesday Tuesday's reminder is 23 hours old and still goes, while Monday's, at 46 hours,
  // doesn't. Of the password mails just one arrives.
  assert.deepEqual(subjects(server), ['New password', 'Reminder of Tuesday']);
  // Long lines of a mail are broken with '=' at their end, which could split the sentence that is
  // looked for.
  assert.ok(server.mails.some((mail) => /This was written on Tue 8 Jan, /.test(mail.replaceAll('=\n', ''))));
  assert.equal(outage(), null);

  // What went to many waits for staff
  for (const day of ['Monday', 'Tuesday']) assert.deepEqual(deliveryOf(business, day), { all: 3, reached: 0, failed: 0, late: 3 });
  const here = await business.signIn(sam);
  const decide = (id: string, send: boolean) => business.call('stripeExpressApp/notifications/late', { id, send }, here);
  // Empties the server's own array, so the counts from here on leave out the two mails that
  // arrived before.
  server.mails.length = 0;
  for (const send of [true, false]) assert.equal((await decide(send ? 'Tuesday' : 'Monday', send)).status, 200);
  // Deciding the same twice must not send twice: the next check finds exactly three mails.
  await decide('Tuesday', true);
  await allDone(business);
  assert.deepEqual(subjects(server), Array(3).fill('News of Tuesday'));
  assert.deepEqual(deliveryOf(business, 'Tuesday'), { all: 3, reached: 3, failed: 0, late: 0 });
  // Declining moves the three from `late` to `failed`, so the counts still add up to `all`.
  assert.deepEqual(deliveryOf(business, 'Monday'), { all: 3, reached: 0, failed: 3, late: 0 });
  assert.equal((await writeToAnna(business, anna.uid, 'Wednesday')) ?? null, null);
  // Gives any mail that is still waiting time to go out and spoil the count. The eight are three
  // of Tuesday's news, three of Wednesday's, and Wednesday's reminder and password.
  clock.move({ days: 2 });
  await allDone(business);
  assert.equal(server.mails.length, 3 + 3 + 2, 'each is there once');
});

test('news that staff delete, and who unsubscribes, stops what still waits, and nothing of it stays on the dashboard', async (context) => {
  for (const print of ['log', 'error'] as const) context.mock.method(console, print, () => {});
  // The folder outlives the first business, so that a second one can start on what it left. Both
  // are closed at the end of their scope, before the `after` hook removes the folder.
  const dataDir = await mkdtemp(join(tmpdir(), 'failing-mails-test-'));
  context.after(() => rm(dataDir, { recursive: true }));
  await using server = await mailServer();
  const settings = { dataDir, smtpUrl: withPassword(server) };
  const clock = new TestClock('2030-01-07T10:00:00Z');
  const news = (id: string) => `${newsPath}/${id}`;
  const lateIn = ({ documents }: Business) =>
    documents.query({ collection: deliveriesPath, where: [{ field: 'late', op: '>', value: 0 }], order: [] }).map(({ id }) => id);
  {
    await using business = await testBusiness(settings, clock);
    const { db, documents } = business;
    const anna = await business.member();
    const write = async (id: string) => {
      const about = { title: `News of ${id}`, description: 'Hello', push: false, email: true };
      await documents.write([put(news(id), newNotification({ ...about, ...timed(null) }))]);
      // A mail to one person beside the news to many: deleting news or unsubscribing must not stop
      // it.
      await business.outbox.send({ kind: 'email', to: anna.email, subject: `Order of ${id}`, text: 'It is ready' });
      await allDone(business);
    };
    await write('First');
    // A long header is folded over several lines, so line breaks, with a '=' before or a space
    // after them, are taken out before the link is matched.
    const link = /List-Unsubscribe: ?<(.+?)>/.exec(
      server.mails.find((mail) => mail.includes(`To: ${anna.email}`) && /List-Un/.test(mail))!.replaceAll(/=?\n\s?/g, ''),
    )![1]!;
    server.mails.length = 0;

    await server.turn('down');
    for (const day of ['Wrong', 'Right']) await write(day);
    await documents.write([{ type: 'delete', path: news('Wrong') }]);
    // Unsubscribes Anna while mails to her are waiting, the way a mail program's button does it,
    // with a bare POST.
    await fetch(link, { method: 'POST' });
    await server.turn('right');
    clock.move({ minutes: 20 });
    await allDone(business);
    // 'News of Right' is there once, for the recipient who isn't Anna. Both orders arrive, though
    // one was written along with the deleted news.
    assert.deepEqual(subjects(server).sort(), ['News of Right', 'Order of Right', 'Order of Wrong']);
    assert.deepEqual(deliveryOf(business, 'Wrong'), { all: 2, reached: 0, failed: 2, late: 0 });
    // Whoever unsubscribed counts as failed, so nothing is left waiting: one reached and one
    // failed make two.
    assert.deepEqual(deliveryOf(business, 'Right'), { all: 2, reached: 1, failed: 1, late: 0 });

    await server.turn('down');
    for (const day of ['Late', 'Older']) await write(day);
    // Goes hour by hour, so that jobs which become due on the way run at their time. After three
    // hours the news has stopped waiting for the server and waits for staff.
    for (let hours = 0; hours < 3; hours++) {
      clock.move({ hours: 1 });
      await allDone(business);
    }
    assert.deepEqual(lateIn(business), ['Late', 'Older']);
    await documents.write([{ type: 'delete', path: news('Late') }]);
    await allDone(business);
    assert.deepEqual(lateIn(business), ['Older']);
    // As earlier versions have left it
    db.exec(
      `DELETE FROM documents WHERE collection = '${newsPath}' AND id = 'Older'; DELETE FROM seeded WHERE name LIKE 'notifications:late%'`,
    );
  }
  // Starts again on the same folder and clock. The news 'Older' was removed by SQL, past
  // `documents`, so its delivery still counts as late there, until this start clears it.
  await using business = await testBusiness(settings, clock);
  await allDone(business);
  assert.deepEqual(lateIn(business), []);
});

test('who is the first whose mail is refused learns it at once, however long the mail server thinks about it', async (context) => {
  context.mock.method(console, 'error', () => {});
  const dataDir = await mkdtemp(join(tmpdir(), 'failing-mails-test-'));
  context.after(() => rm(dataDir, { recursive: true }));
  // The server takes 1.5 seconds to refuse. An answer given before that would tell the first
  // person that all went well.
  await using server = await mailServer({ refuses: true, takes: 1500 });
  await using business = await testBusiness({ dataDir, smtpUrl: withPassword(server) });
  const anna = await business.member();
  const { body } = await business.post('/accounts/send-password', { email: anna.email });
  assert.match(body.message, /can't send emails right now/);

  // One address alone is refused. Only its owner hears of it: others would learn that there is such an account
  await server.turn('right');
  server.unknown.add(anna.email);
  // The second round makes sure that the answer stays the same once the refusal is known.
  for (const time of ['the first time', 'again']) {
    const { status, body } = await business.post('/accounts/send-address', {}, anna);
    assert.deepEqual([status, body.message], [503, 'No email reaches this address at present. Is it spelled right?'], time);
  }
  // A known address that refuses mail and an unknown one get the same status, so the answer
  // doesn't give away the account.
  for (const email of [anna.email, 'nobody@example.com'])
    assert.equal((await business.post('/accounts/send-password', { email })).status, 200);
});

test('a short outage holds nothing up for long, asks nobody, and one address that takes nothing harms no other', async (context) => {
  context.mock.method(console, 'error', () => {});
  context.mock.method(console, 'log', () => {});
  await using server = await mailServer();
  await using business = await testBusiness({ smtpUrl: withPassword(server) });
  const { clock, documents } = business;
  const people = Array.from({ length: 60 }, (_, n) => `p${n}@example.com`);
  await documents.write(people.map((email, n) => put(`users/p${n}`, { uid: `p${n}`, email })));
  // Of p0 to p59 this one is refused, while the mails around it have to arrive.
  server.unknown.add('p7@example.com');
  const write = async (id: string) => {
    const news = newNotification({ title: id, description: 'Hello', push: false, email: true, ...timed(null) });
    await documents.write([put(`${newsPath}/${id}`, news)]);
    await allDone(business);
  };

  await server.turn('refuses');
  await write('first');
  // In this state the server turns the business away before any recipient is named, so no address
  // may be blamed for it.
  assert.ok(server.asked.length === 0 && server.mails.length === 0);
  await server.turn('right');
  // Four steps of five minutes: within 20 minutes of the clock everything has been tried again,
  // and nothing became late.
  for (let minutes = 0; minutes < 20; minutes += 5) {
    clock.move({ minutes: 5 });
    await allDone(business);
  }
  assert.deepEqual(deliveryOf(business, 'first'), { all: 61, reached: 60, failed: 1, late: 0 });
  // The address is replaced in the reason, which lets equal refusals of different people be
  // counted as one text.
  assert.deepEqual(documents.read(`${deliveriesPath}/first`)!['reasons'], [
    { text: '550 5.1.1 the address: nobody has this address', count: 1 },
  ]);
  // The set counts different addresses: 61 were asked for, and the 60 that exist got one mail
  // each.
  assert.deepEqual([server.mails.length, new Set(server.asked).size], [60, 61]);

  const timesAsked = () => server.asked.filter((address) => address === 'p7@example.com').length;
  // Together with the 20 minutes before, the refusal is at most 20 hours and 20 minutes old, so
  // 'second' must not ask for p7. Five hours more take it past a day, and 'third' asks again.
  clock.move({ hours: 20 });
  await write('second');
  assert.equal(timesAsked(), 1, 'an address that is refused for good rests for a day');
  clock.move({ hours: 5 });
  server.unknown.clear();
  await write('third');
  assert.deepEqual([timesAsked(), deliveryOf(business, 'third').reached], [2, 61]);
  // One mail for each person reached: 60 for 'first', 60 for 'second' and 61 for 'third', when p7
  // takes mail too.
  assert.equal(server.mails.length, 60 + 60 + 61);
});

test('what was written before anything was connected stays in the outbox, and on a public business nobody reads that it was sent', async () => {
  const sent = playMessageServices();
  await using business = await testBusiness({ publicUrl: 'https://studio.example' });
  const { db, documents } = business;
  const anna = await business.member();
  assert.match((await writeToAnna(business, anna.uid, 'Monday'))!, /can't send emails yet/);
  // With no way out set up, news counts as failed at once instead of late, so staff aren't asked
  // about it.
  assert.deepEqual(deliveryOf(business, 'Monday'), { all: 2, reached: 0, failed: 2, late: 0 });
  await documents.write([{ type: 'set', path: emailPath, data: { senderEmail: 'hi@studio.example', apiKey: 'SG.good' } }]);
  business.clock.move({ hours: 2 });
  await allDone(business);
  // Connecting a service later doesn't send what is old. The four kept are two of the news, the
  // reminder and the password.
  assert.deepEqual([sent.length, db.prepare("SELECT count(*) AS count FROM outbox WHERE state = 'kept'").get()!['count']], [0, 4]);
  // Now that mail can leave, there is no message to show, and the same four kinds of mail go out
  // for Tuesday alone.
  assert.equal(await writeToAnna(business, anna.uid, 'Tuesday'), undefined);
  assert.equal(sent.length, 4);
});
