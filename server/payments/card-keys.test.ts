import assert from 'node:assert/strict';
import { test } from 'node:test';
import { stripePublishablePath, stripeSecretPath } from '#domain/integrations';
import { type Person, testBusiness } from '../../tests/business.ts';
import { playCardService } from '../../tests/outside-services.ts';

const first = { publishableKey: 'pk_test_good', secretKey: 'sk_test_good' };
const others = { publishableKey: 'pk_live_thief', secretKey: 'sk_live_thief' };

test('anybody on the staff connects the card service, only managers replace its keys, and managers hear of both', async () => {
  playCardService('sk_test_good');
  await using business = await testBusiness();
  const { db, documents } = business;
  const [anna, sam, mia] = [await business.member(), await business.member('staff'), await business.member('manager')];
  await documents.write([{ type: 'merge', path: `users/${sam.uid}`, data: { firstName: 'sam' } }]);
  const enter = async (keys: object, by: Person, password?: string) => {
    const { status, body } = await business.call('stripeExpressApp/keys', { ...keys, password }, by);
    return body?.passwordNeeded ? 'password' : status;
  };
  const stored = () => [documents.read(stripePublishablePath)?.['publishableKey'], documents.read(stripeSecretPath)?.['secretKey']];
  const told = () =>
    db
      .prepare("SELECT message ->> '$.to' AS reader, message ->> '$.text' AS text FROM outbox ORDER BY id")
      .all()
      .filter(({ text }) => String(text).includes('the keys for card payments'))
      .map(({ reader, text }) => [reader, /\S+ has \w+/.exec(String(text))![0]]);
  const managers = ['owner@example.com', mia.email];

  assert.equal(await enter({ ...first, secretKey: 'pk_test_good' }, sam), 400);
  assert.equal(await enter(first, anna), 403);
  assert.equal(await enter(first, sam), 200);
  assert.deepEqual(stored(), Object.values(first));
  assert.deepEqual(told(), managers.map((to) => [to, 'Sam has entered'])); // prettier-ignore
  assert.equal(await enter(first, sam), 200, 'the answer was lost');

  // Not by deleting them first either, nor one at a time
  const asSam = business.connect(sam).business;
  const asMia = business.connect(mia).business;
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
  assert.equal(await enter(others, sam, sam.password), 403);
  assert.deepEqual([await enter(others, mia), await enter(others, mia, 'guess')], ['password', 'password']);
  assert.deepEqual([stored(), told().length], [Object.values(first), 2]);

  assert.equal(await enter(others, mia, mia.password), 200);
  assert.deepEqual(stored(), Object.values(others));
  assert.deepEqual(told().slice(2), managers.map((to) => [to, `${mia.email} has replaced`])); // prettier-ignore
});

test('apps from before the update still enter the first keys, and managers hear of it', async () => {
  playCardService('sk_test_good');
  await using business = await testBusiness();
  const sam = business.connect(await business.member('staff')).business;
  const { publishableKey, secretKey } = first;
  await sam.batch().set(stripePublishablePath, { publishableKey }).set(stripeSecretPath, { secretKey }).commit();
  const mails = business.db.prepare("SELECT message ->> '$.to' AS reader FROM outbox WHERE message ->> '$.text' LIKE '%has entered%'");
  assert.deepEqual(mails.all().map(({ reader }) => reader), ['owner@example.com']); // prettier-ignore
});
