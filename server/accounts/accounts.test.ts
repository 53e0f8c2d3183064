/*
 * Tries out sign-up, sessions, passwords, addresses and the deletion of accounts, mostly with the
 * requests that an app would send. Each test but the last opens a business of its own, so
 * accounts, mails and counted guesses don't pass from one to the next. What a request has done is
 * then read from the answer, the documents, the accounts and the mails in the outbox. The codes in
 * those mails are followed as a person would follow them. Hours and days pass by moving the
 * business's clock, so a test must let mails leave before it moves on where their time counts.
 */
import assert from 'node:assert/strict';
import { readFile } from 'node:fs/promises';
import { test } from 'node:test';
import { locationsPath } from '#domain/locations';
import { isManager, roleIds } from '#domain/roles';
import { type Person, put, testBusiness } from '../../tests/business.ts';
import { allDone, sent } from '../../tests/wait-for-jobs.ts';
import type { Message } from '../business.ts';
import { hashPassword } from './passwords.ts';

type TestBusiness = Awaited<ReturnType<typeof testBusiness>>;

/** The links of the mails to somebody, the newest last. */
function links({ db }: TestBusiness, to: string): string[] {
  // Read from the table itself, so that a test sees what was really stored for sending. The order
  // by id puts the newest last.
  const texts = db
    .prepare('SELECT message FROM outbox ORDER BY id')
    .all()
    .map((row) => row['message'] as string);
  return texts
    .filter((text) => text.includes(`"${to}"`))
    .flatMap((text) => /http[^\s"\\]+\/accounts\/\w+\?code=[\w-]+/.exec(text)?.[0] ?? []);
}

/** What a person does with such a link: opens it, and sends the form. */
async function useLink(link: string, fields: Record<string, string> = {}) {
  // The code moves from the address into the form, and the form goes to the bare path. Both
  // statuses are given back, because opening a link and sending its form are different things to
  // the server.
  const { origin, pathname, searchParams } = new URL(link);
  const opened = await fetch(link);
  const sent = await fetch(origin + pathname, {
    method: 'POST',
    body: new URLSearchParams({ code: searchParams.get('code')!, ...fields }),
  });
  return { opened: opened.status, sent: sent.status, text: await sent.text() };
}

test('an account and its record are made together, or not at all', async () => {
  await using business = await testBusiness();
  // Spaces and capitals are part of the test: the account has to carry the address trimmed and in
  // small letters.
  const made = await business.post('/accounts/create', { email: ' Anna@Example.com ', password: 'secret' });
  assert.deepEqual(made.body.account, { uid: made.body.account.uid, email: 'anna@example.com', emailVerified: false });

  const { uid } = made.body.account;
  const record = business.documents.read(`users/${uid}`);
  // The whole record is compared, so a field too many fails as well. Both times equal the clock
  // because it doesn't run on by itself between the request and this line.
  assert.deepEqual(record, {
    id: uid,
    uid,
    email: 'anna@example.com',
    signedUp: business.clock.now(),
    lastActive: business.clock.now(),
    stripeCustomerId: null,
    activeLocation: null,
  });

  // The last two fields are not for people to set: one has to vanish, and the other has to stay
  // null. The name in capitals has to arrive in small letters.
  const about = {
    firstName: 'Ben',
    lastName: 'VAN DYKE',
    phone: '0412 345 678',
    activeLocation: null,
    noAuth: true,
    stripeCustomerId: 'annas',
  };
  const told = (await business.post('/accounts/create', { email: 'ben@example.com', password: 'secret', about })).body;
  const bens = business.documents.read(`users/${told.account.uid}`)!;
  assert.partialDeepStrictEqual(bens, { firstName: 'ben', lastName: 'van dyke', phone: '0412 345 678', stripeCustomerId: null });
  assert.equal(bens['noAuth'], undefined, 'people say their name, and nothing else');

  // One reason for each: an address that is taken, one without an ending, a password of five
  // characters where six were enough above, a line break that would add a receiver to a mail, and
  // no password at all.
  const refused = [
    { email: 'anna@example.com', password: 'another', status: 409 },
    { email: 'anna@example', password: 'secret', status: 400 },
    { email: 'bob@example.com', password: 'short', status: 400 },
    { email: 'bob@example.com\r\nBcc: all@example.com', password: 'secret', status: 400 },
    { email: 'bob@example.com', status: 400 },
  ];
  for (const { status, ...body } of refused)
    assert.equal((await business.post('/accounts/create', body)).status, status, JSON.stringify(body));
  // Counted at the end to show that none of the refused requests left a record behind.
  assert.equal(business.documents.query({ collection: 'users', where: [], order: [] }).length, 3, 'the owner, Anna and Ben');
});

test('who got no answer to a sign-up tries again, and has the account that it made', async () => {
  await using business = await testBusiness();
  const email = 'anna@example.com';
  const create = async (body: object) => (await business.post('/accounts/create', { email, password: 'secret', ...body })).body;
  // The app sends a word of its own with each attempt. If the answer gets lost, the same word with
  // the same address and password opens the account that was made, instead of an error.
  const { account } = await create({ attempt: 'first' });
  const again = await create({ email: ' Anna@example.com', attempt: 'first' });
  assert.equal(business.accounts.caller(again.token)?.uid, account.uid);
  const taken = /already an account/;
  // Each case spoils one thing: no word, another word, another password, or the address of
  // somebody else's account. All get the same answer as anybody who signs up with a taken address.
  for (const other of [
    {},
    { attempt: 'another' },
    { attempt: 'first', password: 'guessed' },
    { attempt: 'first', email: 'owner@example.com' },
  ])
    assert.match((await create(other)).message, taken, JSON.stringify(other));
  // The same word with a free address makes a second account, so somebody who corrects a typing
  // mistake isn't sent into the first one.
  const { account: bens } = await create({ attempt: 'first', email: 'ben@example.com' });
  assert.notEqual(bens.uid, account.uid, 'the address was mistyped');
  // After two days the word no longer helps: even the right password then meets the usual refusal.
  business.clock.move({ days: 2 });
  assert.match((await create({ attempt: 'first', email: 'ben@example.com' })).message, taken);
});

test('a session lives until it is ended, on every connection', async () => {
  await using business = await testBusiness();
  const email = 'anna@example.com';
  const { body: session } = await business.post('/accounts/create', { email, password: 'secret' });
  // Follows the session rather than the token: it still answers below when the token has run out,
  // and gives null once the session is ended.
  const holder = business.accounts.holder(session.token);
  assert.equal(business.accounts.caller(session.token)?.uid, session.account.uid);
  // The token carries its end between two dots. Raising that number by one must make it worthless,
  // or people could prolong their tokens themselves.
  const prolonged = session.token.replace(/\.(\d+)\./, (_: string, end: string) => `.${Number(end) + 1}.`);
  assert.equal(business.accounts.caller(prolonged), null);

  // Two hours on, the token still counts. After four it doesn't, but the session lives, and its
  // secret brings a new token.
  business.clock.move({ hours: 2 });
  assert.ok(business.accounts.caller(session.token), 'the clock was an hour behind');
  business.clock.move({ hours: 2 });
  assert.equal(business.accounts.caller(session.token), null);
  assert.ok(holder());
  const renewed = await business.post('/accounts/renew', { secret: session.secret });
  assert.ok(business.accounts.caller(renewed.body.token));

  // Ending the session also ends tokens that still had time left, here the one renewed a moment
  // ago. The answer to a further renewal says so, in the field sessionEnded.
  await business.post('/accounts/sign-out', { secret: session.secret });
  assert.equal(holder(), null);
  assert.equal(business.accounts.caller(renewed.body.token), null);
  const ended = await business.post('/accounts/renew', { secret: session.secret });
  assert.deepEqual([ended.status, ended.body.sessionEnded], [401, true]);
});

test('a device gets no more messages after a sign-out there, and none does after a new password', async () => {
  await using business = await testBusiness();
  const { accounts, documents } = business;
  const { uid, email, password } = await business.member();
  const device = (id: string) => `users/${uid}/pushTokens/${id}`;
  // Three devices, two of them with a message below. The last path is a message whose device has
  // no document of its own: it must be found all the same.
  const paths = ['phone', 'phone/messages/a', 'laptop', 'laptop/messages/b', 'tablet', 'gone/messages/c'].map(device);
  await documents.write(paths.map((path) => put(path, {})));
  const left = () => paths.filter((path) => documents.read(path));
  // Signs in anew each time, so that it ends its own session and not the one that the member came
  // with.
  const signOut = async (more: object) => {
    const { body } = await business.post('/accounts/sign-in', { email, password });
    await business.post('/accounts/sign-out', { secret: body.secret, ...more });
    return left();
  };
  assert.deepEqual(await signOut({}), paths, 'apps of before');
  // Only "phone" counts, and its message goes with it: the first two paths. An unknown device, a
  // path that leads further down and a number are passed over, so the other four stay.
  assert.deepEqual(await signOut({ pushTokens: ['phone', 'never', 'laptop/messages/b', 7] }), paths.slice(2));
  await accounts.sendPasswordReset(email);
  await useLink(links(business, email)[0], { password: 'brand new' });
  // A new password clears all devices, including the message without a device.
  assert.deepEqual(left(), []);
});

test('a forgotten password is replaced once, and ends every session', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  // A second session of the same person, as on another device. The new password has to end both.
  const other = await business.signIn(anna);
  await business.post('/accounts/send-password', { email: anna.email });
  const [link] = links(business, anna.email);

  // Five characters are too few. The refusal must not use up the link, since the same one is sent
  // again below.
  assert.equal((await useLink(link, { password: 'five5' })).sent, 400);
  assert.ok(business.accounts.caller(anna.token), 'a refused password changes nothing');
  assert.deepEqual(await useLink(link, { password: 'brand new' }).then(({ opened, sent }) => [opened, sent]), [200, 200]);

  assert.equal(business.accounts.caller(anna.token), null);
  assert.equal(business.accounts.caller(other.token), null);
  await assert.rejects(business.signIn(anna), /isn't right/);
  await business.signIn({ ...anna, password: 'brand new' });
  // Once used, the link is gone for opening as well as for sending.
  assert.deepEqual(await useLink(link, { password: 'once more' }).then(({ opened, sent }) => [opened, sent]), [410, 410]);

  await business.post('/accounts/send-password', { email: anna.email });
  // The mail has to leave before the clock moves, because the hour of a link is counted from then.
  // 61 minutes are just past it.
  await allDone(business);
  business.clock.move({ minutes: 61 });
  assert.equal((await useLink(links(business, anna.email)[1], { password: 'too late' })).sent, 410);
});

test('an account that staff made is nobody’s until its owner chooses a password', async () => {
  await using business = await testBusiness();
  const email = 'anna@example.com';
  // Made without a password. The mark in the record is for staff to read, and has to turn false
  // when a password is chosen.
  const uid = await business.accounts.create({ email, record: { passwordUnknown: true } });
  const unknown = () => business.call('stripeExpressApp/users/checkPasswordUnknown', { email }).then(({ body }) => body);
  assert.equal(await unknown(), true);
  // Nothing that might stand for a missing password may open the account: neither empty text nor
  // the word "null".
  for (const password of ['', 'nobody', 'null']) await assert.rejects(business.signIn({ email, password }), /isn't right/);

  await business.post('/accounts/send-password', { email });
  // Three days are far more than the hour that a link has for a forgotten password. An invitation
  // to a first password has to last longer.
  business.clock.move({ days: 3 });
  await useLink(links(business, email)[0], { password: 'secret' });
  assert.equal((await business.signIn({ email, password: 'secret' })).uid, uid);
  assert.equal(await unknown(), false);
  assert.partialDeepStrictEqual(business.documents.read(`users/${uid}`), { passwordUnknown: false, validatedEmail: true });
});

test('an address is confirmed by its owner, and again after a change', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  const own = business.connect(anna).business.doc(`users/${anna.uid}`);
  // Compares the account with its record at every call, so each check below also shows that the
  // two haven't drifted apart.
  const verified = () => {
    const { emailVerified } = business.accounts.byId(anna.uid)!;
    assert.equal(!!business.documents.read(`users/${anna.uid}`)!['validatedEmail'], emailVerified, 'what staff read');
    return emailVerified;
  };
  // The write itself goes through, but the mark has to stay as the account has it.
  await own.merge({ validatedEmail: true });
  assert.equal(verified(), false, 'nobody confirms an address by saying so');
  await business.post('/accounts/send-address', {}, anna);
  const [link] = links(business, anna.email);
  // Programs that look at mails may open their links, too. So opening gives a page, and only
  // sending its form confirms.
  assert.equal((await fetch(link)).status, 200);
  assert.equal(verified(), false, 'opening the link alone confirms nothing');
  await useLink(link);
  assert.equal(verified(), true);

  // This link goes to the old address and isn't used yet. The change below has to make it
  // worthless, or whoever reads the old mailbox could still set a password.
  await business.post('/accounts/send-password', { email: anna.email });
  const change = (newEmail: string) =>
    business.call('stripeExpressApp/users/changeEmail', { uid: anna.uid, newEmail, password: anna.password }, anna);
  assert.equal((await change('New@example.com')).status, 200);
  assert.equal(business.documents.read(`users/${anna.uid}`)?.['email'], 'new@example.com');
  assert.equal(verified(), false);
  assert.equal((await useLink(links(business, anna.email)[1], { password: 'stolen' })).sent, 410, 'the old mailbox opens nothing');

  const owner = business.accounts.find('owner@example.com')!;
  // The refused change has to leave the record as it was, not only the account.
  const taken = await change(owner.email);
  assert.equal(taken.status, 409);
  assert.equal(business.documents.read(`users/${anna.uid}`)?.['email'], 'new@example.com');
});

test('a new address gets the mail that confirms it, or the invitation again, and shuts out who had the old one', async () => {
  await using business = await testBusiness();
  const { accounts, documents } = business;
  const [sam, anna] = [await business.member('staff'), await business.member()];
  const change = (uid: string, newEmail: string, more = {}) =>
    business.call('stripeExpressApp/users/changeEmail', { uid, newEmail, ...more }, sam);
  // Keeps only the kind of link: "accounts/address" confirms an address, "accounts/password" lets
  // its owner choose a password.
  const told = (to: string) => links(business, to).map((link) => /accounts\/\w+/.exec(link)![0]);

  assert.equal((await change(anna.uid, 'anna@new.example')).status, 200);
  // Anna has a password, so the new address only has to be confirmed, and her session goes on.
  assert.deepEqual(told('anna@new.example'), ['accounts/address']);
  assert.equal(accounts.caller(anna.token)?.uid, anna.uid);

  const user = { email: 'ben@mistyped.example' };
  // Ben has been invited but has no password yet. After the correction the invitation goes to the
  // new address, and the one in the wrong mailbox opens nothing.
  const { body } = await business.call('stripeExpressApp/webhooks/endpoints/create_user', { user, source: 'import' }, sam);
  await change(body.uid, 'ben@new.example');
  assert.deepEqual(told('ben@new.example'), ['accounts/password']);
  assert.equal((await useLink(links(business, user.email)[0], { password: 'brand new' })).sent, 410);

  // A record without an account. The change gives it one under the same id, but sends no mail.
  await documents.write([put('users/cleo', { noAuth: true, email: null })]);
  await change('cleo', 'cleo@new.example');
  assert.deepEqual([accounts.byId('cleo')?.email, told('cleo@new.example')], ['cleo@new.example', []]);

  const phone = `users/${anna.uid}/pushTokens/lost`;
  await documents.write([put(phone, {})]);
  // With this mark, a change of address takes everything from whoever is in the account: the
  // session, the device and the password. A link to choose a new password goes to the new address.
  await change(anna.uid, 'anna@safe.example', { isTaken: true });
  assert.deepEqual([accounts.caller(anna.token), documents.read(phone), accounts.byId(anna.uid)?.hasPassword], [null, null, false]);
  await assert.rejects(business.signIn({ ...anna, email: 'anna@safe.example' }), /isn't right/);
  assert.deepEqual(told('anna@safe.example'), ['accounts/password']);
  await useLink(links(business, 'anna@safe.example')[0], { password: 'brand new' });
  const thief = await business.signIn({ ...anna, email: 'anna@safe.example', password: 'brand new' });

  // The address is the same as before, so this shows that shutting out doesn't depend on a change.
  // A second link is sent, as the first has been used.
  await change(anna.uid, 'anna@safe.example', { isTaken: true });
  assert.equal(accounts.caller(thief.token), null, 'also where the address is right already');
  assert.equal(told('anna@safe.example').length, 2);
});

test('who holds a signed-in phone for a moment takes no account', async () => {
  await using business = await testBusiness();
  const [anna, mia, owner] = [await business.member(), await business.member('manager'), await business.owner()];
  const [location] = business.documents.paths({ collection: locationsPath, where: [], order: [] });
  // The number that the warning by mail has to name further down.
  await business.documents.write([{ type: 'merge', path: location!, data: { phone: '0400 111 222' } }]);
  const sam = await business.member('staff');
  // Builds the requests that need a password: 0 changes the address, 1 deletes the account, and 2
  // gives roles, which is there only for managers. The password is that of the person who asks,
  // not of the one concerned.
  const attempts = (of: Person, password?: string) =>
    [
      ['users/changeEmail', { newEmail: 'thief@example.com' }],
      ['user/delete', {}],
      ...(isManager(business.accounts.rolesOf(of.uid)) ? [['users/giveRoles', { given: [{ uid: anna.uid, role: 'staff' }] }]] : []),
    ].map(([path, body]) => [`stripeExpressApp/${path as string}`, { uid: of.uid, password, ...(body as object) }] as const);
  // Who asks, and about whom: members and owners about themselves, a manager about the owner, and
  // the owner about staff. Rank makes no difference here.
  for (const [by, of] of [
    [anna, anna],
    [owner, owner],
    [mia, owner],
    [owner, sam],
  ] as const) {
    // No password, a wrong one and an empty one get the same answer, by which an app knows that it
    // has to ask.
    for (const [path, body] of [...attempts(of), ...attempts(of, 'guess'), ...attempts(of, '')]) {
      const { status, body: answer } = await business.call(path, body, by);
      assert.deepEqual([status, answer.passwordNeeded], [403, true], path);
    }
  }
  const { business: asOwner } = business.connect(owner);
  // The same must hold for writing documents directly, past the requests above.
  await assert.rejects(asOwner.doc(`users/${owner.uid}`).delete(), /takes your password/);
  for (const role of roleIds) {
    // The role comes second in its batch, behind a group that is no role, so a look at the first
    // write alone wouldn't do.
    const joined = asOwner.batch().set(`users/${anna.uid}/groups/gold`, {}).set(`users/${anna.uid}/groups/${role}`, { id: role });
    await assert.rejects(joined.commit(), /needs your password. If you are not asked for it, close the app/);
  }
  assert.deepEqual(business.accounts.rolesOf(anna.uid), []);
  // These add to the wrong passwords of the loop above. Then even the right one is refused until a
  // quarter of an hour has passed.
  for (let n = 0; n < 6; n++) await business.call(...attempts(anna, 'guess')[0]!, anna);
  assert.equal((await business.call(...attempts(anna, anna.password)[0]!, anna)).status, 429, 'nobody tries all passwords');
  business.clock.move({ minutes: 16 });

  const mails = (to: string) => sent(business).filter((message) => message.to === to);
  assert.equal((await business.call(...attempts(anna, anna.password)[0]!, anna)).status, 200);
  // The warning goes to the old address, where the owner still reads it. The new one only gets the
  // link that confirms it.
  assert.match(mails(anna.email)[0]!.text, /was changed[^]+Tell us at once: 0400 111 222/);
  assert.deepEqual(
    mails('thief@example.com').map(({ text }) => /accounts\/\w+/.exec(text)![0]),
    ['accounts/address'],
  );
  // Request 1 deletes the owner's account. It is given the manager's password, as she is the one
  // who asks.
  assert.equal((await business.call(...attempts(owner, mia.password)[1]!, mia)).status, 200, 'managers may, with their own password');
});

test('the hour of a link begins when its mail leaves', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  const { outbox } = business.business;
  const { send } = outbox;
  let mail: Message | undefined;
  // Holds the mail back instead of sending it, as if it had to wait. It is kept as it was when the
  // request made it, and `void` drops the value, since nothing is to be answered.
  outbox.send = (message) => Promise.resolve(void (mail = message));
  await business.post('/accounts/send-password', { email: anna.email });
  outbox.send = send;
  business.clock.move({ minutes: 90 });
  // Leaves 90 minutes after it was asked for. If the hour began with the request, the link would
  // be dead on arrival.
  await outbox.send(mail!);
  await allDone(business);
  const [link] = links(business, anna.email);
  // 59 minutes after leaving, the link opens. Two more make 61, and it is gone.
  business.clock.move({ minutes: 59 });
  assert.equal((await fetch(link!)).status, 200);
  business.clock.move({ minutes: 2 });
  assert.equal((await fetch(link!)).status, 410);
});

test('a deleted account takes everything of the person along, and nothing of anybody else', async () => {
  await using business = await testBusiness();
  const [anna, bob] = [await business.member(), await business.member()];
  // Both people get the same things, so that what Bob still has at the end shows what was spared.
  // The reply lies below a note that has no document itself.
  for (const { uid } of [anna, bob]) {
    await business.documents.write([
      { type: 'set', path: `users/${uid}/cart/one`, data: { id: 'one' } },
      { type: 'set', path: `users/${uid}/notes/one/replies/two`, data: { id: 'two' } },
    ]);
  }
  // Enough documents that a deletion which takes only a first portion would be noticed.
  const many = Array.from({ length: 450 }, (_, n) => ({ type: 'set', path: `users/${anna.uid}/things/${n}`, data: { n } }) as const);
  await business.documents.write(many);
  const save = (uid: string) => business.files.save({ path: `users/${uid}/1700000000000`, type: 'image/png', bytes: new Uint8Array([1]) });
  const [annas, bobs] = [await save(anna.uid), await save(bob.uid)];

  assert.equal((await business.call('stripeExpressApp/user/delete', { uid: anna.uid, password: anna.password }, anna)).status, 200);
  assert.equal(business.documents.read(`users/${anna.uid}`), null);
  // What lies below the record may go after the answer, so the test waits before it looks.
  await business.documents.settled();
  assert.deepEqual(business.documents.below(`users/${anna.uid}`), []);
  // Bob's two are the cart and the reply. His file and his session have to outlive Anna's as well.
  assert.equal(business.documents.below(`users/${bob.uid}`).length, 2);
  assert.deepEqual([(await fetch(annas.url)).status, (await fetch(bobs.url)).status], [404, 200]);
  assert.equal(business.accounts.caller(anna.token), null);
  await assert.rejects(business.signIn(anna), /isn't right/);
  assert.ok(business.accounts.caller(bob.token));
});

test('guessing is slowed down, for existing and made-up addresses alike', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  const guess = (email: string, password = 'wrong!') => business.post('/accounts/sign-in', { email, password });

  // Eleven guesses for each address, all at once: a count that was raised only after checking a
  // password would let all of them through.
  const answers = await Promise.all([anna.email, 'nobody@example.com'].flatMap((email) => Array.from({ length: 11 }, () => guess(email))));
  const statuses = answers.map(({ status }) => status);
  const expected = [...Array<number>(10).fill(401), 429];
  // Ten are answered and one is refused for each address. They are sorted because it isn't certain
  // which one comes last.
  assert.deepEqual([statuses.slice(0, 11).sort(), statuses.slice(11).sort()], [expected, expected]);
  // The texts of both addresses are put together. If a made-up address were answered in other
  // words, there would be more than two.
  assert.equal(new Set(answers.map(({ text }) => text)).size, 2, 'one answer for wrong, one for too often');

  assert.equal((await guess(anna.email, anna.password)).status, 429);

  // The mail proves who is asking, so the count for this address starts again, even though the new
  // password equals the old. The made-up address stays blocked.
  await business.post('/accounts/send-password', { email: anna.email });
  await useLink(links(business, anna.email).at(-1)!, { password: anna.password });
  assert.equal((await guess(anna.email, anna.password)).status, 200, 'a new password is let in at once');
  assert.equal((await guess('nobody@example.com')).status, 429);
  business.clock.move({ minutes: 16 });
  // Twice as many as the wrong guesses that are let through, to show that right passwords aren't
  // counted.
  for (let i = 0; i < 20; i++) assert.equal((await guess(anna.email, anna.password)).status, 200, 'signing in is no guess');

  const forgot = async (email: string) => (await business.post('/accounts/send-password', { email })).text;
  // The answer is the same whether an account exists or not. Only the outbox shows the difference,
  // and nobody outside sees that.
  assert.equal(await forgot(anna.email), await forgot('nobody@example.com'));
  assert.equal(links(business, 'nobody@example.com').length, 0);
});

test('whoever has signed in on a device before isn’t locked out by the guesses of others', async () => {
  await using business = await testBusiness();
  const [anna, ben] = [await business.member(), await business.member()];
  const enter = ({ email }: Person, password: string, devices?: string) =>
    business.post('/accounts/sign-in', { email, password, ...(devices && { devices }) });
  // Each sign-in gives back a mark for the device. Here Anna's own is the known one, and Ben's is
  // the foreign one.
  const [known, foreign] = [anna, ben].map((person) => enter(person, 'secret').then(({ body }) => body.device as string));
  // A device that several people use sends all its marks, with spaces between them.
  const devices = `${await foreign} ${await known}`;

  // Ten wrong guesses without any mark close the address to devices without one, but not to those
  // that bring a mark.
  for (let n = 0; n < 10; n++) await enter(anna, 'wrong!');
  assert.equal((await enter(anna, 'secret')).status, 429);
  assert.equal((await enter(anna, 'secret', await foreign)).status, 200, 'where somebody else has signed in');
  // Out of the two marks, the answer has to name Anna's, not simply the first.
  assert.equal((await enter(anna, 'secret', devices)).body.device, await known);
  // The changed ending makes each list look new. All ten still count for the same device, so the
  // next try is refused even with the right password.
  for (let n = 0; n < 10; n++) assert.equal((await enter(anna, 'wrong!', `${devices}.${n}`)).status, 401);
  assert.equal((await enter(anna, 'secret', devices)).status, 429, 'guesses on it count, too, however it is written');
});

test('nobody finds out addresses, or has mails sent to them, by changing their own', async () => {
  await using business = await testBusiness();
  const [anna, staff] = [await business.member(), await business.member('staff')];
  const change = async (newEmail: string, by = anna) =>
    (await business.call('stripeExpressApp/users/changeEmail', { uid: anna.uid, newEmail, password: by.password }, by)).status;
  const statuses: number[] = [];
  // Each round asks for up to two mails: one through the change itself, and one through the
  // request to confirm. Of at most 24, ten leave. The request alone succeeds five times.
  for (let n = 0; n < 12; n++) {
    await change(`victim${n}@example.com`);
    statuses.push((await business.post('/accounts/send-address', {}, anna)).status);
  }
  const mailed = sent(business).filter((message) => 'link' in message && message.to.startsWith('victim'));
  assert.deepEqual([mailed.length, statuses.filter((status) => status === 200).length, statuses.at(-1)], [10, 5, 429]);
  // A taken address is admitted eight times, then the answer is 429. Otherwise a member could go
  // through a whole list of addresses and learn which have accounts.
  for (let n = 0; n < 8; n++) assert.equal(await change('owner@example.com'), 409);
  assert.equal(await change('owner@example.com'), 429);
  assert.equal(await change('anna@example.com', staff), 200, 'staff know the addresses anyway');
});

test('hashes leave files alone, and one who has many made keeps nobody waiting', async () => {
  // Makes each hash slow enough that twelve of them are still at work when the file is read.
  const cost = { work: 14 };
  const done: string[] = [];
  const hash = (from: string, email = '') => hashPassword('secret', cost, from, email).then(() => done.push(from));
  // Started without waiting, so all twelve are in the queue before the file and Anna's hash.
  const greedy = Array.from({ length: 12 }, () => hash('greedy'));
  // Node reads files on the same few threads that do its hashing. If hashes took all of them, this
  // would wait until many were done.
  await readFile(import.meta.filename);
  const before = done.length;
  assert.ok(before < 6, `the file had to wait for ${before} hashes`);
  // Comes last, but from somebody else. Fewer than six may finish before it, where a plain queue
  // would put all the remaining ones first. Its own entry is the one taken off in the message.
  await hash('anna');
  assert.ok(done.length - before < 6, `${done.length - before - 1} others came first`);
  // Waits for the rest, so that no hashing runs on after the test has ended.
  await Promise.all(greedy);
});
