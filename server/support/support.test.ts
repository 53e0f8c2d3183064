/*
 * Plays support conversations between a member and staff against a test business, and checks the
 * inbox requests, the member's unread count and the messages in the outbox. `studio` sets up the
 * two people and returns helpers bound to them. Questions and answers go through the people's own
 * connections, while most of the setup writes straight to the documents. Reactions and jobs follow
 * later than the write that causes them, so tests let the documents settle, and move the clock
 * where a job is due, before they look.
 */
import assert from 'node:assert/strict';
import { mock, test } from 'node:test';
import type { Data } from '#domain/documents';
import { newsMembership } from '#domain/location-news';
import { locationsPath } from '#domain/locations';
import { newLocation } from '#domain/new-location';
import { memberMessage, staffMessage, supportPath, supportRequestsPath } from '#domain/support';
import { type UserRecord, nameOf } from '#domain/user-records';
import { type Person, put, testBusiness } from '../../tests/business.ts';
import { playPhonePush } from '../../tests/outside-services.ts';
import { allDone } from '../../tests/wait-for-jobs.ts';
import type { Message } from '../business.ts';

async function studio(settings?: Parameters<typeof testBusiness>[0]) {
  const business = await testBusiness(settings);
  const { documents } = business;
  // The locations that the business starts with are deleted, so that a request can only end up at
  // the beach or in the city.
  const everyLocation = documents.query({ collection: locationsPath, where: [], order: [] });
  await documents.write([
    ...everyLocation.map(({ id }) => ({ type: 'delete' as const, path: `${locationsPath}/${id}` })),
    ...['beach', 'city'].map((id) => ({ type: 'set' as const, path: `${locationsPath}/${id}`, data: { ...newLocation('UTC'), id } })),
  ]);
  const [anna, sam] = [await business.member(), await business.member('staff')];
  const is = (person: Person, data: Data) =>
    documents.write([{ type: 'update', path: `users/${person.uid}`, changes: Object.entries(data) }]);
  await is(anna, { firstName: 'anna', lastName: 'bell', activeLocation: 'city' });
  const record = ({ uid }: Person) => documents.read(`users/${uid}`) as UserRecord;
  const [asAnna, asSam] = [business.connect(anna).business, business.connect(sam).business];
  const chat = supportPath(anna.uid);
  return {
    ...business,
    anna,
    sam,
    asAnna,
    asSam,
    is,
    ask: (text: string, own: Data = {}) => asAnna.collection(chat).add({ ...memberMessage(record(anna), text), ...own }),
    answer: (messageContent: string, own: Data = {}) =>
      asSam.collection(chat).add({ ...staffMessage(record(sam), record(anna), { messageType: 'text', messageContent }), ...own }),
    requests: () =>
      documents
        .query({ collection: supportRequestsPath, where: [], order: [] })
        .map(({ activeLocation, lastMessageContent, unseenNoBadge }) => [activeLocation, lastMessageContent, unseenNoBadge]),
    unread: () => documents.read(`users/${anna.uid}/badges/badges`)?.['newSupportMessages'],
    async messages() {
      await documents.settled();
      const all = (await (await fetch(`${business.url}/outbox/messages`)).json()) as { message: Message }[];
      return all
        .flatMap(({ message }) => {
          // A push becomes four values, a mail two: the address and the text before its link. The
          // list is reversed at the end, as the tests compare from the oldest message on.
          if (message.kind === 'push') return [[message.to, message.title, message.text, message.data]];
          return message.kind === 'email' ? [[message.to, message.text.split('\n\nhttp')[0]]] : [];
        })
        .reverse();
    },
  };
}

test('a question reaches the staff who listen, by mail what begins it, and it is answered when staff answer', async () => {
  await using its = await studio();
  const { anna, sam, asSam, ask, answer, requests, unread, messages, clock } = its;
  await asSam.doc(`users/${sam.uid}/groups/staff-city`).set(newsMembership('city'));

  const first = await ask('Hello');
  await ask('Are you open on Monday?');
  // An update isn't another question: the request below still has 2 unseen, not 3.
  await first.update({ id: first.id });
  assert.deepEqual(requests(), [['city', 'Are you open on Monday?', 2]]);
  const push = (text: string) => [sam.email, 'Anna Bell', text, { route: `/supportStaffResponder;uid=${anna.uid}` }];
  const mail = (text: string) => [sam.email, text];
  // The first question finds no request and goes out as a mail. The second finds one with 1
  // unseen, so it is only a push.
  const toStaff = [mail('Hello'), push('Are you open on Monday?')];
  assert.deepEqual(await messages(), toStaff);

  assert.equal(unread(), undefined);
  await answer('Yes, from nine');
  assert.deepEqual([requests(), unread()], [[['city', 'Are you open on Monday?', 0]], 1]);
  await ask('Thanks');
  await answer('See you');
  await its.documents.settled();
  // 'Thanks' came soon after an answer, so it is only a push. Two days are more than the one after
  // which a request with nothing unseen counts as new, so the next question is a mail again.
  clock.move({ days: 2 });
  // Nobody has archived the request
  await ask('Have I left my towel?');
  const heard = (await messages()).filter(([to]) => to === sam.email);
  assert.deepEqual(heard, [...toStaff, push('Thanks'), mail('Have I left my towel?')]);
});

test('each answer reaches who allows no notifications, in one mail with all that is unread then, as it stands then', async () => {
  await using its = await studio();
  const { anna, asAnna, answer, unread, messages, clock } = its;
  // Reactions schedule the jobs, so they have to settle before the clock moves. Otherwise a job
  // would be due at a time counted from the new one.
  const later = async (time: Parameters<typeof clock.move>[0]) => {
    await its.documents.settled();
    clock.move(time);
    await allDone(its);
    return (await messages()).map(([, text]) => text);
  };
  const mails = ['We will look into it'];
  await answer(mails[0]!);
  assert.deepEqual(await later({ minutes: 2 }), mails);
  // Still unread after six days, but marked as told, so no second mail follows.
  assert.deepEqual(await later({ days: 6 }), mails);

  // After a dead spot, both leave at once
  const long = `Your refund needs your bank details by Friday. ${'Please. '.repeat(50)}Thank you.`;
  const [typo, wrong] = await Promise.all([answer('Bring a cat'), answer('Wrong chat')]);
  await answer(long);
  assert.equal(unread(), 4);
  await typo.update({ messageContent: 'Bring a mat' });
  // Of the 4 unread answers only one is newer than this, so it was itself unread and the count
  // drops to 3.
  await wrong.delete();
  assert.equal(unread(), 3);
  mails.push(`Bring a mat\n\n${long}`);
  assert.deepEqual(await later({ minutes: 2 }), mails);

  // Who has the chat open has read it before
  await answer('See you');
  await its.documents.settled();
  // With a count of 0 the mail job looks for no answers, though 'See you' is still marked as
  // untold.
  await asAnna.doc(`users/${anna.uid}/badges/badges`).merge({ newSupportMessages: 0 });
  assert.deepEqual(await later({ minutes: 2 }), mails);
  // Deleting an answer that was read takes nothing off the count, which would otherwise become -1.
  await typo.delete();
  assert.equal(unread(), 0);
});

test('a phone gets each answer at once, and a mail takes over only where no device does any more', async (context) => {
  const phones = playPhonePush();
  context.after(() => mock.restoreAll());
  await using its = await studio({ androidPushKey: phones.key });
  const { anna, answer, messages, clock, documents } = its;
  const later = async (time: Parameters<typeof clock.move>[0]) => {
    await documents.settled();
    clock.move(time);
    await allDone(its);
  };
  await documents.write([put(`users/${anna.uid}/pushTokens/phone`, { platforms: ['android'] })]);
  await answer('Yes, from nine');
  // Later than the 3 seconds after which the push job is due, but before the 60 of the mail job.
  await later({ seconds: 5 });
  assert.deepEqual(
    phones.sent.map(({ notification }) => notification.body),
    ['Yes, from nine'],
  );
  await later({ minutes: 5 });
  assert.deepEqual(await messages(), []);

  // As earlier versions have kept it
  const chat = supportPath(anna.uid);
  const [{ id }] = documents.query({ collection: chat, where: [], order: [] }) as [Data];
  // Only answers whose `told` is exactly false are sent, so this one, though unread, must stay out
  // of the mail below.
  await documents.write([{ type: 'update', path: `${chat}/${id}`, changes: [['told', null]] }]);

  // From here on the push fails, and the mail that was handed over with it goes out instead. It
  // stays the only one, as the answer was marked as told along with the push.
  phones.answers.set('phone', 404);
  await answer('Bring a mat');
  await later({ seconds: 5 });
  await later({ minutes: 5 });
  assert.deepEqual(await messages(), [[anna.email, 'Bring a mat']]);
});

test('messages stand in the order in which they came, under the names of those who wrote them', async () => {
  await using its = await studio();
  const { anna, sam, asAnna, ask, answer } = its;
  await ask('From tomorrow', { sentAt: new Date('2031-01-01'), uid: sam.uid, customerUid: sam.uid });
  await answer('From last year', { sentAt: new Date('2020-01-01') });
  const last = await ask('And now');
  // Members can't rewrite what staff may have answered: time, author and text are put back without
  // an error.
  await last.update({ sentAt: new Date('2020-01-01'), uid: sam.uid, messageContent: 'I never asked' });
  const chat = asAnna.collection<Data>(supportPath(anna.uid)).orderBy('sentAt');
  assert.deepEqual(
    (await chat.get()).map(({ messageContent, uid, customerUid }) => [messageContent, uid, customerUid]),
    [
      ['From tomorrow', anna.uid, anna.uid],
      ['From last year', sam.uid, anna.uid],
      ['And now', anna.uid, anna.uid],
    ],
  );
  await assert.rejects(ask('I am staff', { staff: true }), /Only staff/);
});

test('nobody buries the inbox', async () => {
  await using its = await studio();
  await its.ask('a'.repeat(5000));
  assert.equal(its.requests()[0]![1].length, 200);
  await assert.rejects(its.ask('a'.repeat(20_000)), /too long/);
  const many = await Promise.allSettled(Array.from({ length: 100 }, (_, n) => its.ask(`Hello ${n}`)));
  // Thirty messages a minute are let through. The one of 5000 characters took one place and the
  // one refused for its length took none, which leaves 29. With 'Sorry' the request then counts 1
  // + 29 + 1 = 31.
  assert.equal(many.filter(({ status }) => status === 'fulfilled').length, 29);
  its.clock.move({ minutes: 1 });
  await its.ask('Sorry');
  assert.deepEqual(its.requests(), [['city', 'Sorry', 31]]);
});

test('requests lie where somebody works, and go with the account', async () => {
  await using its = await studio();
  const { anna, asSam, ask, requests, is, documents } = its;
  await ask('One');
  // Neither of these can hold a request, so both questions land at the beach and share one request
  // there.
  for (const activeLocation of [null, 'gone']) {
    await is(anna, { activeLocation });
    await ask(`From ${activeLocation}`);
  }
  assert.deepEqual(requests(), [
    ['beach', 'From gone', 2],
    ['city', 'One', 1],
  ]);
  // The request from the beach is merged into that of the city: 2 and 1 unseen make 3, and the
  // later question stays the last.
  await documents.write([{ type: 'delete', path: `${locationsPath}/beach` }]);
  assert.deepEqual(requests(), [['city', 'From gone', 3]]);

  await its.accounts.delete(anna.uid);
  assert.deepEqual(requests(), []);
  const late = { ...staffMessage({ uid: 's', id: 's', email: 's' }, anna, { messageType: 'text', messageContent: 'Hi' }) };
  await assert.rejects(asSam.collection(supportPath(anna.uid)).add(late), /no longer there/);
});

test('staff see who asks, also when they have told no name', async () => {
  await using its = await studio();
  await its.is(its.anna, { firstName: null, lastName: null });
  await its.ask('Hello');
  const [request] = its.documents.query({ collection: supportRequestsPath, where: [], order: [] });
  assert.equal(nameOf(request), its.anna.email);
});
