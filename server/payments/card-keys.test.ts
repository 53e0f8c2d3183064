/*
 * Tests who may enter or replace the keys for card payments, what is tried before they are stored,
 * and what staff and managers get to hear. The first two tests use a ready-made card service that
 * knows one secret key at a time. The later ones use playAccounts, which answers for several
 * accounts and can be switched off, so that a wrong key, a key of another account and a service
 * out of reach can be told apart. Stored keys, mails in the outbox and lines on the dashboard are
 * read straight from the business.
 */
import assert from 'node:assert/strict';
import { mock, test } from 'node:test';
import { mattersPath } from '#domain/matters';
import { stripePublishablePath, stripeSecretPath } from '#domain/integrations';
import { type Person, testBusiness } from '../../tests/business.ts';
import { playCardService } from '../../tests/outside-services.ts';
import { allDone } from '../../tests/wait-for-jobs.ts';

/**
 * Despite their prefix these have to count as real keys in cardKeys, or the guard would let the
 * attempts to delete them pass.
 */
const first = { publishableKey: 'pk_test_good', secretKey: 'sk_test_good' };
const others = { publishableKey: 'pk_live_thief', secretKey: 'sk_live_thief' };

test('anybody on the staff connects the card service, only managers replace its keys, and managers hear of both', async () => {
  playCardService('sk_test_good');
  await using business = await testBusiness();
  const { db, documents } = business;
  const [anna, sam, mia] = [await business.member(), await business.member('staff'), await business.member('manager')];
  // The name is stored in lower case, and the mail is expected to begin with a capital. Mia gets
  // no name, so her mail address stands in the message instead.
  await documents.write([{ type: 'merge', path: `users/${sam.uid}`, data: { firstName: 'sam' } }]);
  // Folds the answer into one value: the word password where the server asks for one, and the
  // status otherwise.
  const enter = async (keys: object, by: Person, password?: string) => {
    const { status, body } = await business.call('stripeExpressApp/keys', { ...keys, password }, by);
    return body?.passwordNeeded ? 'password' : status;
  };
  const stored = () => [documents.read(stripePublishablePath)?.['publishableKey'], documents.read(stripeSecretPath)?.['secretKey']];
  // Reads the mails in the order in which they were sent and keeps only the reader and the words
  // around "has", such as "Sam has entered".
  const told = () =>
    db
      .prepare("SELECT message ->> '$.to' AS reader, message ->> '$.text' AS text FROM outbox ORDER BY id")
      .all()
      .filter(({ text }) => String(text).includes('the keys for card payments'))
      .map(({ reader, text }) => [reader, /\S+ has \w+/.exec(String(text))![0]]);
  // The owner belongs to every test business and gets the mail too, before Mia.
  const managers = ['owner@example.com', mia.email];

  // A publishable key in the place of the secret one is refused by its form alone.
  assert.equal(await enter({ ...first, secretKey: 'pk_test_good' }, sam), 400);
  assert.equal(await enter(first, anna), 403);
  assert.equal(await enter(first, sam), 200);
  assert.deepEqual(stored(), Object.values(first));
  assert.deepEqual(told(), managers.map((to) => [to, 'Sam has entered'])); // prettier-ignore
  assert.equal(await enter(first, sam), 200, 'the answer was lost');

  // Not by deleting them first either, nor one at a time
  const asSam = business.connect(sam).business;
  const asMia = business.connect(mia).business;
  // Managers are refused here as well as staff: a write to the database carries no password, so
  // replacing has to go through the call.
  for (const database of [asSam, asMia]) {
    for (const attempt of [
      database.doc(stripeSecretPath).delete(),
      database.doc(stripePublishablePath).delete(),
      database.doc(stripeSecretPath).set({ secretKey: others.secretKey }),
      database.doc(stripeSecretPath).merge({ secretKey: null }),
      database.doc(stripePublishablePath).update({ publishableKey: others.publishableKey }),
    ]) {
      await assert.rejects(attempt, /needs your password/);
    }
  }
  // Sam's password is right and he is refused all the same, as the role is checked before the
  // password.
  assert.equal(await enter(others, sam, sam.password), 403);
  assert.deepEqual([await enter(others, mia), await enter(others, mia, 'guess')], ['password', 'password']);
  // Nothing changed and nobody was told: the two mails are still those about the first keys, one
  // for each manager.
  assert.deepEqual([stored(), told().length], [Object.values(first), 2]);

  // From here on the card service knows only the new secret key, which it must, as keys are tried
  // before they are stored.
  playCardService('sk_live_thief');
  assert.equal(await enter(others, mia, mia.password), 200);
  assert.deepEqual(stored(), Object.values(others));
  assert.deepEqual(told().slice(2), managers.map((to) => [to, `${mia.email} has replaced`])); // prettier-ignore
});

test('apps from before the update still enter the first keys, and managers hear of it', async () => {
  playCardService('sk_test_good');
  await using business = await testBusiness();
  const sam = business.connect(await business.member('staff')).business;
  const { publishableKey, secretKey } = first;
  // Both keys go in with one batch past the call, so only the guard sees them. It tells managers
  // for the secret key alone, which makes one mail and not two.
  await sam.batch().set(stripePublishablePath, { publishableKey }).set(stripeSecretPath, { secretKey }).commit();
  const mails = business.db.prepare("SELECT message ->> '$.to' AS reader FROM outbox WHERE message ->> '$.text' LIKE '%has entered%'");
  assert.deepEqual(mails.all().map(({ reader }) => reader), ['owner@example.com']); // prettier-ignore
});

/** Accounts at the card service, with their keys. */
function playAccounts() {
  // The first account has two secret keys, as after one was renewed: the key differs and the
  // account is the same. Only the closed one carries charges_enabled; for the others the field is
  // absent from the answer.
  const accounts = [
    { id: 'acct_old', secrets: ['sk_test_old', 'sk_test_rolled'], publishable: 'pk_test_old' },
    { id: 'acct_new', secrets: ['sk_test_new'], publishable: 'pk_test_new' },
    { id: 'acct_closed', secrets: ['sk_live_closed'], publishable: 'pk_live_closed', charges_enabled: false },
  ];
  // Handed to the test, which flips it while the mock is in place.
  const state = { isDown: false };
  // Kept from before the mock, so that requests to other hosts still go out.
  const { fetch } = globalThis;
  mock.method(globalThis, 'fetch', async (url: string | URL, request: RequestInit = {}) => {
    const { host, pathname } = new URL(url);
    if (host !== 'api.stripe.com') return fetch(url, request);
    if (state.isDown) throw new TypeError('fetch failed');
    const refuse = (status: number) => Response.json({ error: { type: 'invalid_request_error', message: 'No' } }, { status });
    const key = new Headers(request.headers).get('authorization')!.replace('Bearer ', '');
    // Either kind of key finds the account, so a publishable key is known here just as a secret
    // one is.
    const account = accounts.find(({ secrets, publishable }) => [...secrets, publishable].includes(key));
    if (!account) return refuse(401);
    if (pathname === '/v1/account') return Response.json({ id: account.id, charges_enabled: account.charges_enabled });
    // The id is an empty string for the collection, the name for a single setup intent, and
    // undefined for any other path. The checks below rely on that difference.
    const [, id] = /^\/v1\/setup_intents\/?([^/]*)/.exec(pathname) ?? [];
    if (id === undefined && /^\/v1\/\w+\/./.test(pathname))
      return Response.json(
        { error: { type: 'invalid_request_error', code: 'resource_missing', message: 'No such thing' } },
        { status: 404 },
      );
    if (id === undefined) return Response.json({ object: 'list', data: [], has_more: false });
    const own = `seti_${account.id}`;
    // A setup intent is found only with a key of its own account. With the keys of two accounts,
    // what one made is a 404 for the other, which shows that they don't belong together.
    return id && id !== own ? refuse(404) : Response.json({ id: own, client_secret: `${own}_secret` });
  });
  return state;
}

test('keys are stored only once they work, and another account only by those who know what stays at the old one', async () => {
  const service = playAccounts();
  await using business = await testBusiness();
  const { documents } = business;
  const mia = await business.member('manager');
  // The question about moving is on unless a test says otherwise, and an answer that holds it back
  // comes as stays with nothing stored.
  const enter = async (publishableKey: string, secretKey: string, more: object = {}) => {
    const keys = { publishableKey, secretKey, password: mia.password, moves: false, ...more };
    const { status, body } = await business.call('stripeExpressApp/keys', keys, mia);
    return { status, said: String(body?.stays ?? body?.message) };
  };
  const stored = () => documents.read(stripeSecretPath)?.['secretKey'];

  // Both keys of the third pair work, but for different accounts. The last pair fails by its form,
  // before the card service is asked.
  for (const [publishable, secret, status, reason] of [
    ['pk_test_old', 'sk_test_typo', 400, /secret key/],
    ['pk_test_typo', 'sk_test_old', 400, /publishable key/],
    ['pk_test_new', 'sk_test_old', 400, /publishable key/],
    ['pk_live_closed', 'sk_live_closed', 400, /activate/],
    ['pk_test_old', 'sk_test_…', 400, /not the two keys/],
  ] as const) {
    const answer = await enter(publishable, secret);
    assert.equal(answer.status, status);
    assert.match(answer.said, reason);
  }
  service.isDown = true;
  const unreached = await enter('pk_test_old', 'sk_test_old');
  assert.equal(unreached.status, 503);
  assert.match(unreached.said, /nothing has been stored/);
  assert.equal(stored(), undefined);
  service.isDown = false;

  // What was stored untried, and never took a payment, is corrected without a question
  await documents.write([
    { type: 'set', path: stripePublishablePath, data: { publishableKey: 'pk_test_old' } },
    { type: 'set', path: stripeSecretPath, data: { secretKey: 'sk_test_typo' } },
  ]);
  // The old key names no account, so it can't be shown to be the same one. No member has a
  // customer id yet, though, so nothing would stay behind and there is no question.
  await enter('pk_test_old', 'sk_test_old');
  assert.equal(stored(), 'sk_test_old');

  const anna = await business.member();
  // One subscription is paid at the card service and one is free. The free one has no id there, so
  // the warning has to speak of one membership and not two.
  await documents.write([
    { type: 'merge', path: `users/${anna.uid}`, data: { stripeCustomerId: 'cus_1' } },
    { type: 'set', path: 'subscriptions/one', data: { uid: anna.uid, status: 'active', subscriptionId: 'sub_1' } },
    { type: 'set', path: 'subscriptions/free', data: { uid: anna.uid, status: 'active', subscriptionId: null } },
  ]);
  await enter('pk_test_old', 'sk_test_rolled');
  assert.equal(stored(), 'sk_test_rolled', 'the account is the same');
  assert.match((await enter('pk_test_new', 'sk_test_new')).said, /another account[^]*One membership[^]*Saved cards[^]*Refunds/);
  assert.equal(stored(), 'sk_test_rolled');
  // The same keys again, now with the consent given, so they are stored without another warning.
  await enter('pk_test_new', 'sk_test_new', { moves: true });
  assert.equal(stored(), 'sk_test_new');
  await enter('pk_test_old', 'sk_test_old', { moves: undefined });
  assert.equal(stored(), 'sk_test_old', 'apps from before the update know no such question');
});

test('staff see on their dashboard that nobody can pay by card, until that works again', async () => {
  const service = playAccounts();
  await using business = await testBusiness();
  const { clock, documents } = business;
  const anna = await business.member();
  // Writes the keys without trying them, which is how one that doesn't work gets into the
  // business.
  const store = (secretKey: string) =>
    documents.write([
      { type: 'set', path: stripePublishablePath, data: { publishableKey: 'pk_test_old' } },
      { type: 'set', path: stripeSecretPath, data: { secretKey } },
    ]);
  // With an amount of 0 nobody is charged, but the card service has to be reached with the stored
  // keys.
  const pay = () => business.call('stripe/intents/create', { uid: anna.uid, amount: 0 }, anna);
  const shown = () => documents.query({ collection: mattersPath, where: [], order: [] }).map(({ line }) => String(line));

  await store('sk_test_typo');
  await pay();
  await allDone(business);
  assert.match(shown().join(), /^Stripe doesn’t take the keys/);
  await store('sk_test_old');
  await pay();
  await allDone(business);
  assert.deepEqual(shown(), []);

  service.isDown = true;
  await pay();
  await allDone(business);
  assert.deepEqual(shown(), [], 'it may answer again at once');
  // A failure is shown only when it lasts: nothing at first, a line once six minutes have passed.
  clock.move({ minutes: 6 });
  await allDone(business);
  assert.match(shown().join(), /can’t be reached/);
  service.isDown = false;
  // No payment is made in between, so the line goes away through the jobs alone.
  clock.move({ minutes: 11 });
  await allDone(business);
  assert.deepEqual(shown(), [], 'nobody has to pay first');
});
