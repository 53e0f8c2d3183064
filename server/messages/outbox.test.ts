/*
 * Drives a running business through its outbox and checks what becomes of each message: delivered
 * and deleted, kept to be read, tried again or given up. Sending returns once a message is stored,
 * and jobs deliver it afterwards, so the tests poll the outbox or the documents before they
 * compare. Mail servers and push services are played on this machine, and their lists of what was
 * asked and sent are compared too. The business's clock is moved by hand to reach retries and
 * deadlines. The businesses are declared with `await using`, so they are closed even when an
 * assertion fails.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { createServer as createWebServer, request } from 'node:http';
import type { AddressInfo } from 'node:net';
import { networkInterfaces } from 'node:os';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { openAppToken, subscriptionOf, tokenOf } from '#domain/push-tokens';
import { put, testBusiness } from '../../tests/business.ts';
import { mailServer, playPhonePush, playPushServices } from '../../tests/outside-services.ts';
import { allDone } from '../../tests/wait-for-jobs.ts';
import type { Business } from '../business.ts';
import type { Waiting } from './outbox.ts';

/**
 * Goes in and comes out of the outbox unchanged: tests compare the whole object, so nothing may be
 * added to it on the way, nor its link altered.
 */
const mail = { kind: 'email', to: 'anna@example.com', subject: 'Your class', text: 'See you at http://localhost/#/bookings' } as const;

/**
 * Read as JSON over HTTP, so `time` is a string here in spite of the type, and `to` has been
 * replaced by the name that people know.
 */
const waiting = async ({ url }: { url: string }) => (await (await fetch(`${url}/outbox/messages`)).json()) as Waiting[];

/**
 * `place` says where to connect and `headers` what the request claims, so that the two can differ.
 * The body is of no interest, but `resume` has to drain it, or the response would never end.
 */
const status = (
  place: { host: string; port: number },
  headers: Record<string, string> = { host: 'localhost' },
  path = '/outbox/messages',
) =>
  new Promise<number>((done, failed) =>
    request({ ...place, path, headers }, (answer) => done(answer.resume().statusCode!))
      .on('error', failed)
      .end(),
  );

/**
 * The token is the record's id as well as a field in it, which is why tests can compare tokens
 * with the ids from `tokensOf`.
 */
const phone = ({ uid }: { uid: string }, token: string, platform = 'android') =>
  ({ type: 'set', path: `users/${uid}/pushTokens/${token}`, data: { token, platforms: [platform, 'mobile'] } }) as const;

/**
 * Sorted, as the query asks for no order. Expected lists have to be in the same order.
 */
const tokensOf = ({ documents }: Pick<Business, 'documents'>, { uid }: { uid: string }) =>
  documents
    .query({ collection: `users/${uid}/pushTokens`, where: [], order: [] })
    .map(({ id }) => String(id))
    .sort();

/**
 * Gives up after 301 pauses of 10 ms, about three seconds, and then returns what it saw last
 * instead of throwing. The assertion that follows can so show the actual state, but without one a
 * timeout would go unnoticed.
 */
async function until<T>(look: () => Promise<T> | T, fits: (found: T) => boolean): Promise<T> {
  for (let tries = 0; ; tries++) {
    const found = await look();
    if (fits(found) || tries > 300) return found;
    await pause(10);
  }
}

test('without a provider messages stay to be read, newest first, with their links', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  await business.outbox.send(mail);
  await business.outbox.send({ kind: 'push', to: anna.uid, title: 'New', text: 'Hello' });
  // `every` would also hold for an empty list, but both sends were awaited, so both rows are there
  // from the first look.
  const found = await until(
    () => waiting(business),
    (messages) => messages.every(({ state }) => state === 'kept'),
  );
  // Highest id first: the push was sent second and so leads the list.
  const [push, first] = found;
  // The message was addressed to a uid. The page turns that into the member's email address.
  assert.equal(push.message.to, anna.email);
  assert.deepEqual(first.message, mail);
  assert.match(await (await fetch(`${business.url}/outbox`)).text(), /<h1>Outbox/);
});

test('the outbox answers this machine only', async () => {
  await using business = await testBusiness();
  await business.outbox.send(mail);
  const port = Number(new URL(business.url).port);
  // Host has to match as a whole, with or without a port, so a longer name that merely starts with
  // localhost gets 404. A forwarding header is enough to refuse, even if it names this machine.
  // Scripts pass from the same origin alone.
  const cases: [Record<string, string>, number][] = [
    [{ host: `localhost:${port}` }, 200],
    [{ host: `127.0.0.1:${port}` }, 200],
    [{ host: 'studio.example.com' }, 404],
    [{ host: 'localhost.example.com' }, 404],
    [{ host: 'localhost', 'x-forwarded-for': '127.0.0.1' }, 404],
    [{ host: 'localhost', 'sec-fetch-mode': 'cors', 'sec-fetch-site': 'cross-site' }, 404],
    [{ host: 'localhost', 'sec-fetch-mode': 'cors', 'sec-fetch-site': 'same-origin' }, 200],
  ];
  for (const [headers, expected] of cases) {
    assert.equal(await status({ host: '127.0.0.1', port }, headers), expected, JSON.stringify(headers));
    assert.equal(await status({ host: '127.0.0.1', port }, headers, '/outbox'), expected, JSON.stringify(headers));
  }

  // A public address closes the outbox altogether, even for a direct request from this machine
  // with a fitting Host.
  await using open = await testBusiness({ publicUrl: 'https://studio.example.com' });
  assert.equal((await fetch(`${open.url}/outbox`)).status, 404);
});

test('another machine cannot read the outbox, whatever it says it is', async (context) => {
  const addresses = Object.values(networkInterfaces()).flat();
  // An address on a real network interface. Connecting to it makes the peer address something
  // other than loopback, though the request never leaves the machine.
  const own = addresses.find((address) => address && !address.internal && address.family === 'IPv4')?.address;
  if (!own) return context.skip('This machine has no address but its own.');
  await using business = await testBusiness();
  // A second listener on all interfaces that passes requests to the same routes, so the check sees
  // the real peer address of each connection.
  const outside = createWebServer((request, answer) => business.http.routing(request, answer));
  context.after(() => outside.close());
  await new Promise<void>((done) => outside.listen(0, '0.0.0.0', done));
  const { port } = outside.address() as { port: number };
  // Shows that the detour itself works. Both requests carry the same Host, so the 404 below can
  // come from the peer address alone.
  assert.equal(await status({ host: '127.0.0.1', port }), 200);
  assert.equal(await status({ host: own, port }), 404);
});

test('a mail server gets the mail as staff set it up, and the outbox forgets it', async () => {
  await using server = await mailServer();
  // The sender's name and address are expected from `mailFrom`, although the record below has a
  // `senderEmail`. From that record comes the prefix, and a space is expected after it.
  await using business = await testBusiness({ smtpUrl: server.url, mailFrom: 'Studio <hello@studio.example>' });
  await business.documents.write([
    { type: 'set', path: 'config/email/sender/sender', data: { senderEmail: 'a@b.c', subjectPrefix: 'Studio:' } },
  ]);
  await business.outbox.send({ ...mail, html: '<p>See you</p>' });
  const left = await until(
    () => waiting(business),
    (messages) => messages.length === 0,
  );
  assert.deepEqual([left, server.mails.length], [[], 1]);
  assert.match(server.mails[0], /From: Studio <hello@studio\.example>/);
  assert.match(server.mails[0], /Subject: Studio: Your class/);
});

test('what could not be sent is tried again, with its error to be read, and given up after a day', async () => {
  await using server = await mailServer({ refuses: true });
  await using business = await testBusiness({ smtpUrl: server.url });
  await business.outbox.send(mail);
  const read = (fits: (message: Waiting) => boolean) => until(async () => (await waiting(business))[0], fits);
  const failed = await read(({ error }) => error !== null);
  // An error doesn't end it: the state stays `sending` as long as more tries may follow.
  assert.equal(failed.state, 'sending');
  assert.match(failed.error!, /come back later/);
  // Two days are more than the one day after which a message with an error is given up. It becomes
  // `kept` without another try.
  business.clock.move({ days: 2 });
  assert.equal((await read(({ state }) => state === 'kept')).state, 'kept');
  // Time for a forgotten retry to come due. The pattern ends in `message`, so it finds jobs like
  // `email message`, but not `waiting messages`, which may go on looking after the outage itself.
  business.clock.move({ days: 2 });
  await pause(50);
  assert.equal(business.db.prepare("SELECT * FROM jobs WHERE kind LIKE '%message'").all().length, 0);
});

test('mails don’t wait for a webhook that never answers, however much goes there', { timeout: 20_000 }, async () => {
  await using business = await testBusiness({ privateWebhooks: true });
  // Accepts connections and never responds, so each call holds its place until it times out.
  const silent = createWebServer(() => {});
  await new Promise<void>((resolve) => silent.listen(0, '127.0.0.1', resolve));
  try {
    const url = `http://127.0.0.1:${(silent.address() as AddressInfo).port}`;
    await business.documents.write([put('config/tuvo/webhooks/till', { type: 'hook', url })]);
    // Three times the ten that one kind may have on their way at once. If kinds shared these
    // places, the mail below would have to wait.
    for (let call = 0; call < 30; call++) void business.outbox.send({ kind: 'webhook', to: 'till', text: '{}' });
    // From here on webhooks are under way, and the mail really competes with them.
    await once(silent, 'request');
    await business.outbox.send(mail);
    const [newest] = await until(
      () => waiting(business),
      ([newest]) => newest?.state === 'kept',
    );
    assert.deepEqual([newest?.message, newest?.state], [mail, 'kept']);
  } finally {
    // `close` alone would wait for requests that never get an answer.
    silent.closeAllConnections();
    silent.close();
  }
});

test('a push reaches the open app of each device, and a device belongs to whoever registered it last', async () => {
  await using business = await testBusiness();
  const [anna, ben] = await Promise.all([business.member(), business.member()]);
  const tokens = [openAppToken('phone'), openAppToken('laptop')];
  const register = ({ uid }: { uid: string }, token: string) =>
    business.documents.write([{ type: 'set', path: `users/${uid}/pushTokens/${token}`, data: { token, userId: uid } }]);
  for (const token of tokens) await register(anna, token);
  const inbox = (uid: string, token: string) =>
    business.documents.query({ collection: `users/${uid}/pushTokens/${token}/messages`, where: [], order: [] });

  await business.outbox.send({ kind: 'push', to: anna.uid, title: 'New', text: 'Hello', data: { route: '/profile' } });
  for (const token of tokens) {
    const [message] = await until(
      () => inbox(anna.uid, token),
      (found) => found.length > 0,
    );
    assert.deepEqual([message?.['title'], message?.['data']], ['New', { route: '/profile' }]);
  }

  // An app that isn't opened any more gets no others, and keeps what it has
  const unread = Array.from({ length: 100 }, (_, n) => put(`users/${anna.uid}/pushTokens/${tokens[1]}/messages/m${n}`, {}));
  // With the one from before, 101 messages now lie unread for the laptop.
  await business.documents.write(unread);
  await business.outbox.send({ kind: 'push', to: anna.uid, title: 'New', text: 'Hello' });
  await until(
    () => tokensOf(business, anna),
    (found) => found.length === 1,
  );
  // The laptop's token is gone, its 101 messages are still there, and the new push wasn't added to
  // them.
  assert.deepEqual([tokensOf(business, anna), inbox(anna.uid, tokens[1]!).length], [[tokens[0]], 101]);
  // Registered again, so that Anna still has one device when the other passes to Ben.
  await register(anna, tokens[1]!);

  // The same token under another member. Anna's record has to go with the messages below it, or
  // the device would stay with both.
  await register(ben, tokens[0]);
  const left = await until(
    () => business.documents.below(`users/${anna.uid}/pushTokens/${tokens[0]}`),
    (found) => found.length === 0,
  );
  assert.deepEqual(left, []);
  const owned = (uid: string) =>
    business.documents.query({ collection: `users/${uid}/pushTokens`, where: [], order: [] }).map(({ id }) => id);
  assert.deepEqual([owned(anna.uid), owned(ben.uid)], [[tokens[1]], [tokens[0]]]);

  // Of many, those used last stay
  const pushTokens = business.connect(ben).business.collection(`users/${ben.uid}/pushTokens`);
  const at = (minute: number) => ({ time: new Date(Date.UTC(2030, 0, 1, 0, minute)) });
  // Written through Ben's own connection, with times a minute apart. Ten may stay: of d0 to d11
  // the two oldest go, and so does the phone from above, which has no time.
  for (let n = 0; n < 12; n++) await pushTokens.doc(openAppToken(`d${n}`)).set(at(n));
  assert.deepEqual(owned(ben.uid).sort(), Array.from({ length: 10 }, (_, n) => openAppToken(`d${n + 2}`)).sort());
});

test('a browser gets the notification through its push service, and is forgotten once that no longer knows it', async () => {
  const services = playPushServices();
  await using business = await testBusiness();
  const anna = await business.member();
  const [fresh, gone] = ['fresh', 'gone'].map(services.device);
  // 410 is how a push service says that a subscription is gone for good.
  services.answers.set('gone', 410);
  // Anybody could write an address into a token
  const foreign = tokenOf({ ...subscriptionOf(fresh)!, endpoint: 'https://169.254.169.254/fcm.googleapis.com/' });
  const tokens = [fresh, gone, foreign, 'a:phone_token'];
  await business.documents.write(tokens.map((token) => ({ type: 'set', path: `users/${anna.uid}/pushTokens/${token}`, data: { token } })));
  // 9 bytes in UTF-8 times 999 are 8991, more than the 4096 that push services have to accept, so
  // the text must be shortened before it is sent.
  await business.outbox.send({ kind: 'push', to: anna.uid, title: 'New', text: '夏祭り'.repeat(999) });
  const left = await until(
    () => waiting(business),
    (messages) => messages.length === 0 || messages[0].error !== null,
  );
  // One device that takes it is enough for the message to leave the outbox. The other two tokens
  // were never asked.
  assert.deepEqual([left, services.sent, services.asked.sort()], [[], ['fresh'], ['fresh', 'gone']]);
  // Just the token answered with 410 is deleted. Those that weren't asked stay.
  assert.deepEqual(tokensOf(business, anna), [fresh, foreign, 'a:phone_token'].sort());
});

test('who has only an old device or the open app gets the mail as well, and counts as reached by nothing else', async () => {
  const services = playPushServices();
  await using server = await mailServer();
  await using business = await testBusiness({ smtpUrl: server.url });
  const { clock, documents, outbox } = business;
  const [phone, laptop, browser] = [services.device('phone'), services.device('laptop'), openAppToken('browser')];
  const usedAgo = (days: number) => ({ time: new Date(clock.now().getTime() - days * 24 * 60 * 60_000) });
  // A device last used 20 days ago counts as reached, one of 90 days ago still gets the push but
  // doesn't count, and the open app doesn't either. Without one that counts, a mail goes out too.
  const cases: [devices: Record<string, object>, sent: string[], mails: number][] = [
    [{ [phone]: usedAgo(0), [laptop]: usedAgo(90) }, ['laptop', 'phone'], 0],
    [{ [phone]: usedAgo(20) }, ['phone'], 0],
    [{ [browser]: usedAgo(0), [laptop]: usedAgo(90) }, ['laptop'], 1],
    [{ [laptop]: usedAgo(90) }, ['laptop'], 1],
    [{ [browser]: usedAgo(0) }, [], 1],
  ];
  for (const [place, [devices, sent, mails]] of cases.entries()) {
    const { uid, email: to } = await business.member();
    // Emptied in place, as the played services go on adding to these same arrays.
    services.sent.length = server.mails.length = 0;
    await documents.write(Object.entries(devices).map(([token, data]) => put(`users/${uid}/pushTokens/${token}`, data)));
    const said = { kind: 'push', to: uid, title: 'Yoga', text: 'Your class is cancelled.' } as const;
    await outbox.send({ ...said, otherwise: { kind: 'email', to, subject: 'Yoga', text: said.text } });
    await allDone(business);
    assert.deepEqual([services.sent.sort(), server.mails.length], [sent, mails], `case ${place + 1}`);
    const report = `newsSent/n${place}`;
    await documents.write([put(report, {}), put(`news/n${place}`, {})]);
    // The same push as news, without a mail to fall back on. So what was a mail above counts as
    // failed here: in the third case the laptop gets it, yet `reached` is 0 and `failed` 1.
    await outbox.sendInTurn(said, { report, time: clock.now() });
    await allDone(business);
    const { reached, failed } = documents.read(report)!;
    assert.deepEqual([reached, failed], [1 - mails, mails], `news in case ${place + 1}`);
  }
});

test("a phone gets the notification through its system's push service, once the business has a key for it", async () => {
  const service = playPhonePush();
  service.answers.set('gone', 404);
  await using business = await testBusiness({ androidPushKey: service.key });
  const anna = await business.member();
  // The business has a key for Android alone, so the third phone is neither asked nor forgotten.
  await business.documents.write([phone(anna, 'fresh'), phone(anna, 'gone'), phone(anna, 'other', 'ios')]);

  // Longer than the service takes, though not in letters
  const text = 'Летний праздник в студии 🎉 '.repeat(120);
  await business.outbox.send({ kind: 'push', to: anna.uid, title: 'New', text });
  await until(
    () => waiting(business),
    (messages) => messages.length === 0,
  );
  assert.deepEqual(service.asked.sort(), ['fresh', 'gone']);
  const { title, body } = service.sent[0]!['notification'];
  assert.equal(title, 'New');
  // The text has 3360 UTF-16 units but 6120 bytes, so a limit counted in letters would miss it.
  // Without the ellipsis the rest must be an exact beginning of the text, which a cut through a
  // character would break, and more than 3500 bytes show that the space is used.
  assert.ok(body.endsWith('…') && text.startsWith(body.slice(0, -1)) && Buffer.byteLength(body) > 3500, body);
  assert.deepEqual(tokensOf(business, anna), ['fresh', 'other']);
  assert.deepEqual((await (await fetch(`${business.url}/push/key`)).json()).phones, ['android']);
});

test('who is refused by the push service gets a mail at once, or else the push later, and the open app shows it once', async (context) => {
  // Failed deliveries are logged as errors, and here they are intended. The mock ends with the
  // test.
  context.mock.method(console, 'error', () => {});
  const service = playPhonePush();
  const otherwise = { kind: 'email', to: 'anna@example.com', subject: 'Called off', text: 'Your class is cancelled.' } as const;
  const push = { kind: 'push', title: 'Called off', text: 'Your class is cancelled.', otherwise } as const;
  await using server = await mailServer();
  // First with a mail server to fall back on, then without one. The server outlives both rounds,
  // so its count of mails carries over.
  for (const smtpUrl of [server.url, null]) {
    await using business = await testBusiness({ androidPushKey: service.key, smtpUrl });
    const anna = await business.member();
    const openApp = openAppToken('laptop');
    await business.documents.write([phone(anna, 'phone'), phone(anna, openApp)]);
    const shown = () => business.documents.below(`users/${anna.uid}/pushTokens/${openApp}`);
    service.asked.length = service.sent.length = 0;
    // Refuses the request without saying that the device is gone, so the token has to survive.
    service.answers.set('phone', 403);

    await business.outbox.send({ ...push, to: anna.uid });
    // With mail the push is replaced and the outbox becomes empty. Without, the push stays with an
    // error and waits for its next try.
    await until(
      () => waiting(business),
      ([message]) => !message || message.error !== null,
    );
    const seen = shown();
    assert.equal(seen.length, 1);
    // Cleared, so that a second copy from the retry would show up below.
    await business.documents.write(seen.map((path) => ({ type: 'delete', path })));
    service.answers.clear();
    business.clock.move({ minutes: 5 });
    await until(
      () => waiting(business),
      (messages) => messages.length === 0,
    );
    // With mail the push is asked for once and never again. Without, the second try succeeds, and
    // the one mail is still that of the first round.
    assert.deepEqual([service.asked.length, service.sent.length, server.mails.length], smtpUrl ? [1, 0, 1] : [2, 1, 1]);
    // The retry went to the push service alone: the outbox had noted that the open app already has
    // the message.
    assert.deepEqual([shown(), tokensOf(business, anna)], [[], [openApp, 'phone']]);
  }
});
