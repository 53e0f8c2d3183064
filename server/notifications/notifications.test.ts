/*
 * Follows notifications from the record that staff write under `news` to what leaves on each
 * channel. Most tests write a record, let the due jobs run and compare what was sent. Those about
 * mail use a local mail server instead and read the raw messages it took. A clock that the tests
 * move stands in for waiting, and a second business on the same data folder stands in for a
 * restart.
 */
import assert from 'node:assert/strict';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { triggers } from '#domain/automations';
import type { Data, Write } from '#domain/documents';
import { locationsPath } from '#domain/locations';
import { newLocation } from '#domain/new-location';
import { type NotificationRecord, newNotification, timed } from '#domain/notifications';
import { newReminder, remindersPath } from '#domain/reminders';
import { newRewardProgram, programsPath } from '#domain/rewards';
import { TestClock, testBusiness } from '../../tests/business.ts';
import { allDone, sent, runDueJobs } from '../../tests/wait-for-jobs.ts';
import { mailServer } from '../../tests/outside-services.ts';

const put = (path: string, data: object): Write => ({ type: 'set', path, data: { ...data } });
/**
 * Without a time of its own the message goes out at once. `own` is spread last, so a test can
 * override the timing too.
 */
const write = (own: Partial<NotificationRecord>) =>
  newNotification({ title: 'Open day', description: 'On Sunday', ...timed(null), ...own });
const places = ['harbour', 'market'].map((id) => put(`${locationsPath}/${id}`, { ...newLocation(), id, name: id }));
const person = (uid: string, own: Data = {}) => put(`users/${uid}`, { uid, email: `${uid}@example.com`, ...own });

/**
 * The folder outlives a single business, so a test can close one and start the next on the same
 * data.
 */
async function folder(context: { after(run: () => Promise<void>): void }) {
  const dataDir = await mkdtemp(join(tmpdir(), 'notifications-test-'));
  context.after(() => rm(dataDir, { recursive: true }));
  return dataDir;
}

test('each audience reaches its people, each of them once, and nobody else', async () => {
  await using business = await testBusiness();
  const { documents, clock } = business;
  // A new business already has one user, its owner, who belongs to some of the audiences below.
  // The id is the second part of the path "users/{id}".
  const owner = documents.paths({ collection: 'users', where: [], order: [] })[0]!.split('/')[1]!;
  const daysAgo = (days: number) => new Date(clock.now().getTime() - days * 24 * 60 * 60 * 1000);
  // The values lie on both sides of each limit: 31 and 29 days around 30, balances of 10 and 11,
  // 61 and 60 for the time spent. Ben's two things in the cart must not count him twice, and
  // "gone" has a group but no user record, so nobody is to be reached there.
  await documents.write([
    ...places,
    person('anna', { activeLocation: 'harbour', lastActive: daysAgo(31), lastPurchase: daysAgo(31) }),
    person('ben', { activeLocation: 'market', lastActive: daysAgo(29), lastPurchase: daysAgo(29) }),
    person('cleo', { lastPurchase: null }),
    put('users/anna/groups/early', { id: 'early' }),
    put('users/gone/groups/early', { id: 'early' }),
    put('users/ben/groups/late', { id: 'late' }),
    put('users/ben/cart/mat', {}),
    put('users/ben/cart/towel', {}),
    put(`${programsPath}/visits`, newRewardProgram()),
    put('users/anna/rewards/rewards', { visits: 10 }),
    put('users/ben/rewards/rewards', { visits: 11 }),
    put('users/cleo/rewards/rewards', { other: 5 }),
    put('users/anna/contentEngagement/hello', { id: 'hello', time: 61, date: daysAgo(3) }),
    put('users/ben/contentEngagement/hello', { id: 'hello', time: 60, date: daysAgo(1) }),
    put('users/cleo/contentEngagement/hello', { id: 'hello', time: 90, date: daysAgo(1) }),
  ]);
  // The first case carries a topic and a group that its type must ignore. Never having been active
  // counts as inactive, as with Cleo, but never having bought doesn't count as a purchase long
  // ago. A missing balance counts as 0, so Cleo lies in the usual range, and a range includes both
  // of its ends: 10 to 11 finds Anna and Ben. With `contentTime` null any time is enough, and only
  // the date leaves Anna out, 3 days ago against 2.
  const cases: [Partial<NotificationRecord>, string[]][] = [
    [{ type: 'all', topic: 'harbour', groupId: 'early' }, ['anna', 'ben', 'cleo', owner]],
    [{ type: 'location', topic: 'harbour' }, ['anna']],
    [{ type: 'userGroup', groupId: 'early' }, ['anna']],
    [{ type: 'lastPurchase', days: 30 }, ['anna']],
    [{ type: 'lastActive', days: 30 }, ['anna', 'cleo', owner]],
    [{ type: 'cart' }, ['ben']],
    [{ type: 'reward', rewardId: 'visits' }, ['anna', 'cleo', owner]],
    [{ type: 'reward', rewardId: 'visits', rewardLowerLimit: 10, rewardUpperLimit: 11 }, ['anna', 'ben']],
    [{ type: 'content', contentId: 'hello' }, ['anna', 'cleo']],
    [{ type: 'content', contentId: 'hello', contentTime: null, contentAfterDate: daysAgo(2) }, ['ben', 'cleo']],
  ];
  for (const [id, [own, reached]] of cases.entries()) {
    // Sent messages pile up over the cases, so only those after this count belong to the current
    // one. Sorted lists are compared, not sets, so a person reached twice fails the test.
    const before = sent(business).length;
    await documents.write([put(`news/${id}`, write(own))]);
    await runDueJobs(business);
    const found = sent(business).slice(before);
    assert.deepEqual(found.map(({ to }) => to).sort(), reached.toSorted(), JSON.stringify(own));
  }

  // Each of these types lacks the field it chooses people by. It has to be refused on writing,
  // before it could reach nobody or everybody.
  const missing: Partial<NotificationRecord>[] = [
    { type: 'location' },
    { type: 'userGroup' },
    { type: 'lastPurchase' },
    { type: 'lastActive' },
    { type: 'reward' },
    { type: 'content' },
  ];
  // A blank title without a description says nothing, and is refused as well.
  missing.push({ title: ' ', description: null });
  for (const own of missing) await assert.rejects(documents.write([put('news/x', write(own))]), { code: 'denied' }, own.type);
});

test('who got a message for what they have done finds it again, in the order of sending, and nobody else does', async () => {
  await using business = await testBusiness();
  const { clock, documents } = business;
  const [anna, ben] = [await business.member(), await business.member()];
  await documents.write([put(`users/${anna.uid}/cart/mat`, {})]);
  const planned = timed(new Date(clock.now().getTime() + 60 * 60_000));
  const date = clock.now();
  // The cart message has the earliest `date` but is sent last, an hour later. Sorting by `date`
  // instead of `sentAt` would therefore put it in the wrong place. "hidden" goes by purchases,
  // which neither of the two has made.
  await documents.write([
    put('news/cart', write({ type: 'cart', date, ...planned })),
    put('news/first', write({ date: new Date(+date + 1) })),
    put('news/hidden', write({ type: 'lastPurchase', days: 1, date: new Date(+date + 2) })),
  ]);
  await allDone(business);
  const found = async (one: typeof anna) => {
    const own = business.connect(one).business;
    const list = await own.collection('news').where('status', '==', 'sent').orderBy('sentAt', 'desc').limit(20).get();
    // A refusal becomes false here, so that one call can tell both what is listed and whether the
    // message opens.
    const opened = await own.doc('news/cart').get().then(Boolean, () => false); // prettier-ignore
    return [list.map(({ id }) => id), opened];
  };
  // While it is planned, the message is hidden even from the person it will go to.
  assert.deepEqual(await found(anna), [['first'], false]);
  clock.move({ minutes: 61 });
  await allDone(business);
  assert.deepEqual(await found(anna), [['cart', 'first'], true]);
  assert.deepEqual(await found(ben), [['first'], false]);
  // Readers can fetch this record, so it must not name who else got the message.
  assert.ok(!JSON.stringify(documents.read('news/cart')).includes(anna.uid));
});

test('a planned message comes once, at its time, whatever happens to its record before and after', async (context) => {
  const dataDir = await folder(context);
  // Both businesses below share this clock, so time goes on over the restart.
  const clock = new TestClock('2030-06-03T06:00:00Z');
  const later = write({ ...timed(new Date('2030-06-03T07:00:00Z')), route: '/location', imageUrl: 'https://example.com/a.png' });
  const texts = (business: Parameters<typeof sent>[0]) => sent(business).map((message) => 'text' in message && message.text);
  {
    await using business = await testBusiness({ dataDir }, clock);
    await business.documents.write([...places, person('anna', { activeLocation: 'harbour', phone: '+49170' })]);
    const target = { type: 'location', topic: 'harbour' } as const;
    await business.documents.write([put('news/a', { ...later, ...target }), put('news/deleted', { ...later, ...target })]);
    // Both changes come while the messages wait. The new text has to be the one that is sent, and
    // the deleted message must not go out.
    await business.documents.write([
      { type: 'merge', path: 'news/a', data: { description: 'On Monday' } },
      { type: 'delete', path: 'news/deleted' },
    ]);
    clock.move({ minutes: 59 });
    await runDueJobs(business);
    assert.deepEqual(texts(business), []);
  }
  await using business = await testBusiness({ dataDir }, clock);
  const { documents } = business;
  // The 60th minute. The plan was made before the restart, so this business can know it only from
  // the data folder.
  clock.move({ minutes: 1 });
  await runDueJobs(business);
  const data = { route: '/location' };
  const push = { kind: 'push', title: 'Open day', text: 'On Monday', image: 'https://example.com/a.png', data, to: 'anna' };
  assert.deepEqual(sent(business), [push]);
  const record = documents.read('news/a')!;
  assert.equal(record['status'], 'sent');

  // Once sent, a message can't be set back to "scheduled" by an edit, or it would go out again.
  await documents.write([{ type: 'merge', path: 'news/a', data: { description: 'On Tuesday', status: 'scheduled' } }]);
  assert.equal(documents.read('news/a')?.['status'], 'sent');
  // The same holds when the record is deleted and brought back, as it was or marked as scheduled.
  // The day that passes gives any job left over a chance to run.
  for (const brought of [record, { ...record, status: 'scheduled' }]) {
    await documents.write([{ type: 'delete', path: 'news/a' }]);
    await documents.write([put('news/a', brought)]);
    clock.move({ days: 1 });
    await runDueJobs(business);
  }
  assert.equal(sent(business).length, 1);

  const own = { type: 'location', topic: 'harbour', push: false, email: true, sms: true, route: 'shop' } as const;
  await documents.write([put('news/b', write(own))]);
  await runDueJobs(business);
  // The first entry is the push from before. The route "shop" has no leading slash and still has
  // to give a proper link.
  const [mail, sms] = sent(business).slice(1);
  assert.deepEqual(sms, { kind: 'sms', text: `Open day\nOn Sunday\n${business.url}/#/shop`, to: '+49170' });
  assert.ok(mail?.kind === 'email' && mail.to === 'anna@example.com' && mail.subject === 'Open day' && mail.html?.includes('/#/shop'));
});

test('a message whose time was missed waits for staff, and goes out once they send it', async (context) => {
  const dataDir = await folder(context);
  const clock = new TestClock('2030-06-03T06:00:00Z');
  // Months count from 0 in `Date.UTC`, so 5 is June.
  const at = (hour: number) => timed(new Date(Date.UTC(2030, 5, 3, hour)));
  {
    await using business = await testBusiness({ dataDir }, clock);
    await business.documents.write([put('news/party', write(at(7))), put('news/class', write(at(19)))]);
  }
  // No business runs from 6:00 to 19:30. The party at 7:00 is then twelve and a half hours late,
  // the class at 19:00 only half an hour.
  clock.move({ hours: 13, minutes: 30 });
  await using business = await testBusiness({ dataDir }, clock);
  const { documents } = business;
  await runDueJobs(business);
  assert.equal(sent(business).length, 1, 'half an hour late is still in time');
  const state = () => ['status', 'missed'].map((field) => documents.read('news/party')![field]);
  // The missed one keeps its status and gets a mark. More time alone doesn't send it, as the next
  // day shows.
  assert.deepEqual(state(), ['scheduled', true]);
  clock.move({ days: 1 });
  await runDueJobs(business);
  assert.equal(sent(business).length, 1);
  // This is the write by which staff send it after all. The count goes from 1 to 2, and the mark
  // stays off.
  await documents.write([{ type: 'merge', path: 'news/party', data: { status: 'sent', missed: false } }]);
  await runDueJobs(business);
  assert.deepEqual([sent(business).length, ...state()], [2, 'sent', false]);
});

test('whoever unsubscribes gets no more mails to many, can undo it there, and gets all others', async () => {
  await using server = await mailServer();
  await using business = await testBusiness({ smtpUrl: server.url });
  const { accounts, documents } = business;
  const anna = await business.member();
  // Empties the mailbox first, so the result holds only the recipients of this one message. Header
  // lines end with a carriage return, which the pattern leaves out of the address.
  const readers = async (id: string) => {
    server.mails.length = 0;
    await documents.write([put(`news/${id}`, write({ push: false, email: true }))]);
    await allDone(business);
    return server.mails.map((mail) => /^To: (.*?)\r?$/m.exec(mail)![1]).sort();
  };
  assert.deepEqual(await readers('a'), [anna.email, 'owner@example.com']);
  // Long lines are broken in mails, in headers by folding and in the body by "=" at the end of a
  // line. Joining them makes the link whole again.
  const hers = server.mails.find((mail) => mail.includes(`To: ${anna.email}`))!.replaceAll(/=?\n\s?/g, '');
  assert.match(hers, /List-Unsubscribe-Post: List-Unsubscribe=One-Click/);
  const link = /List-Unsubscribe: ?<(.+?)>/.exec(hers)![1]!;
  // In the body "=" is written as "=3D", so it is turned back before the link is counted.
  // Splitting at the link gives one piece more than there are links.
  assert.equal(hers.replaceAll('=3D', '=').split(link).length - 1, 3, 'in the header, the text and its markup');

  // Opening the link only shows a button. The next mail still reaches both people.
  assert.match(await (await fetch(link)).text(), /Unsubscribe<\/button>/);
  assert.equal((await readers('b')).length, 2, 'mail scanners open links');
  // Mail programs send this field themselves for their own unsubscribe button, so the POST has to
  // work without a visit to the page.
  const post = async (fields: Record<string, string>) => (await fetch(link, { method: 'POST', body: new URLSearchParams(fields) })).text();
  assert.match(await post({ 'List-Unsubscribe': 'One-Click' }), /Undo/);
  assert.deepEqual(await readers('c'), ['owner@example.com']);
  await accounts.sendPasswordReset(anna.email);
  await accounts.changeEmail(anna.uid, 'new@example.com');
  await allDone(business);
  // One mail is still there from "c". The other three come from the password reset and the change
  // of address, which reach her although she has unsubscribed.
  assert.equal(server.mails.length, 4);
  assert.deepEqual(await readers('d'), ['owner@example.com'], 'nor at a new address');
  // The link was made for her old address, and still undoes the choice for the new one.
  await post({ back: 'yes' });
  assert.deepEqual(await readers('e'), ['new@example.com', 'owner@example.com']);
});

test('who has unsubscribed gets of automations only what answers them, and each of those mails has the way out', async () => {
  await using server = await mailServer();
  await using business = await testBusiness({ smtpUrl: server.url });
  const { clock, documents } = business;
  const { uid } = await business.member();
  const got = async () => {
    server.mails.length = 0;
    // One reminder for each trigger, and a last one without an automation. For null the spread
    // adds nothing, so that one is titled "own" and counts as the member's own.
    const steps = [...triggers.map(({ value }) => value), null].map((automationTrigger, place) => {
      const automation = automationTrigger && { automation: 'care', automationTrigger, addedBy: 'automation' as const };
      const message = { title: automationTrigger ?? 'own', push: false, email: true, ...automation };
      // The time is part of the id. Moving the clock after each round keeps the second from
      // writing over the reminders of the first.
      return put(`${remindersPath(uid)}/${+clock.now()}-${place}`, newReminder({ time: clock.now(), ...message }));
    });
    await documents.write(steps);
    await allDone(business);
    clock.move({ minutes: 1 });
    return server.mails.map((mail) => /^Subject: (.*?)\r?$/m.exec(mail)![1]).sort();
  };
  const all = [...triggers.map(({ value }) => value as string), 'own'].sort();
  assert.deepEqual(await got(), all);
  // The member's own reminder has no link, so there are as many links as triggers, one fewer than
  // mails.
  const links = server.mails.map((mail) => /List-Unsubscribe: ?<(.+?)>/.exec(mail.replaceAll(/=?\n\s?/g, ''))?.[1]);
  assert.equal(links.filter(Boolean).length, triggers.length);
  await fetch(links.find(Boolean)!, { method: 'POST' });
  // One link serves for all automations. Afterwards just these three kinds stay away, and the
  // member's own reminder still arrives.
  assert.deepEqual(
    await got(),
    all.filter((trigger) => !['manual', 'new_user', 'segment'].includes(trigger)),
  );
});

test('a phone number that another system has stored as a number keeps nobody from their messages', async () => {
  await using business = await testBusiness();
  // Stored as a number, a phone number has lost its leading zero and has no string methods. Both
  // forms must end up international: 412345678 as +61412345678, and "0400 000 000" as
  // +61400000000.
  await business.documents.write([person('anna', { phone: 412345678 }), person('ben', { phone: '0400 000 000' })]);
  await business.documents.write([put('news/a', write({ push: false, email: true, sms: true }))]);
  await runDueJobs(business);
  const reached = sent(business).map(({ to }) => to);
  assert.deepEqual(reached.sort(), ['+61400000000', '+61412345678', 'anna@example.com', 'ben@example.com', 'owner@example.com']);
});

test('a mail to many reaches each of them once over a restart, and a password link passes it', async (context) => {
  const many = 240;
  await using server = await mailServer({ takes: 20 });
  const settings = { dataDir: await folder(context), smtpUrl: server.url };
  // Waits until that many mails have come, for 2000 rounds of 5 ms at most. It doesn't fail by
  // itself when they don't, so the assertions afterwards have to notice.
  const taken = async (count: number) => {
    for (let tries = 0; server.mails.length < count && tries < 2000; tries++) await pause(5);
  };
  const clock = new TestClock();
  {
    await using business = await testBusiness(settings, clock);
    await business.documents.write([...places, ...Array.from({ length: many }, (_, n) => person(`p${n}`, { activeLocation: 'harbour' }))]);
    await business.documents.write([put('news/a', write({ type: 'location', topic: 'harbour', push: false, email: true }))]);
    await taken(20);
    const before = server.mails.length;
    // Asked for while most of the 240 still wait. It has to be among the next 20 mails, and not
    // behind all the others.
    await business.accounts.sendPasswordReset('owner@example.com');
    await taken(before + 20);
    assert.ok(server.mails.slice(0, before + 20).some((mail) => mail.includes('Set a new password')));
    await taken(100);
  }
  // If all had gone out before the first business closed, the rest would prove nothing about a
  // restart.
  assert.ok(server.mails.length < many, 'the restart comes in the middle');
  await using _ = await testBusiness(settings, clock);
  // The 240 and the password mail, whose recipient isn't among them. The pause that follows gives
  // a mail sent twice the time to show up.
  await taken(many + 1);
  await pause(50);
  const reached = server.mails.map((mail) => /^To: (.*)$/m.exec(mail)?.[1]);
  // The number of mails and the number of different addresses are both 241: the first shows that
  // nobody was left out, the second that nobody got two.
  assert.deepEqual([reached.length, new Set(reached).size], [many + 1, many + 1]);
});

test('people read what was sent to them, guests what was sent to everybody, and nobody but staff what is planned', async () => {
  await using business = await testBusiness();
  const [anna, sam] = [await business.member(), await business.member('staff')];
  const notify = (id: string, own: Partial<NotificationRecord>) => put(`news/${id}`, { ...write(own), id });
  // "all" names a topic and a group that Anna doesn't belong to, which must not hide it from her.
  // No jobs run in this test: a message without a time counts as sent once it is written.
  await business.documents.write([
    ...places,
    { type: 'merge', path: `users/${anna.uid}`, data: { activeLocation: 'harbour' } },
    put(`users/${anna.uid}/groups/early`, { id: 'early' }),
    notify('all', { topic: 'market', groupId: 'late' }),
    notify('harbour', { type: 'location', topic: 'harbour' }),
    notify('market', { type: 'location', topic: 'market' }),
    notify('early', { type: 'userGroup', groupId: 'early' }),
    notify('late', { type: 'userGroup', groupId: 'late' }),
    notify('inactive', { type: 'lastActive', days: 3 }),
    notify('planned', timed(new Date('2031-01-01T00:00:00Z'))),
  ]);
  // The list asks for sent messages only, so "planned" is missing even for staff. Without a person
  // the connection is a guest's.
  const readers: [Parameters<typeof business.connect>[0], string[]][] = [
    [anna, ['all', 'early', 'harbour']],
    [undefined, ['all']],
    [sam, ['all', 'early', 'harbour', 'inactive', 'late', 'market']],
  ];
  for (const [reader, found] of readers) {
    const news = business.connect(reader).business.collection('news');
    const list = await news.where('status', '==', 'sent').orderBy('date', 'desc').limit(20).get();
    assert.deepEqual(list.map(({ id }) => id as string).sort(), found);
    assert.equal((await news.doc('all').get())?.['title'], 'Open day');
    if (reader === sam) continue;
    // Leaving a message out of a list isn't enough: whoever knows its id must be refused too.
    // Staff may open these, so they skip this part.
    for (const id of ['market', 'late', 'planned']) await assert.rejects(news.doc(id).get(), { code: 'denied' }, id);
  }
});
