import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import type { PersonRecord } from '#domain/user-records';
import { testBusiness } from '../../tests/business.ts';
import { joinGroups } from './join-groups.ts';
import { peopleById } from './people-by-id.ts';

test('lists that hold ids get their names in one request, and nothing that is private', async () => {
  await using business = await testBusiness();
  const [anna, ben, sam] = [await business.member(), await business.member(), await business.member('staff')];
  await business.connect(ben).business.doc(`users/${ben.uid}`).update({ firstName: 'ben', phone: '123' });

  const requests: string[][] = [];
  const byId = peopleById(async (uids) => {
    requests.push(uids);
    return (await business.call('stripeExpressApp/users/exchangeuids', { uids }, anna)).body as PersonRecord[];
  });
  assert.deepEqual([byId([ben.uid, 'gone']), byId([anna.uid, ben.uid])], [[], []]);
  while (!byId([ben.uid]).length) await pause(1);
  assert.deepEqual(byId(['gone', ben.uid, anna.uid]), [{ uid: ben.uid, firstName: 'ben' }, { uid: anna.uid }]);
  assert.deepEqual(requests, [[ben.uid, 'gone', anna.uid]]);

  const { body } = await business.call('stripeExpressApp/users/exchangeuids', { uids: [ben.uid] }, sam);
  assert.equal(body[0].phone, '123');
  assert.equal((await business.call('stripeExpressApp/users/exchangeuids', { uids: [ben.uid] })).status, 401);
});

test('whoever buys joins the groups that come with it, but never the staff', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  const group = { id: 'mats', name: 'has a mat', index: 2 };
  await business.documents.write([{ type: 'set', path: 'groups/groups/groups/mats', data: group }]);
  const { business: database } = business.connect(anna);
  await joinGroups(database, anna.uid, ['mats', 'staff', 'deleted']);
  assert.deepEqual(await database.collection(`users/${anna.uid}/groups`).get(), [{ ...group, type: 'group' }]);
});
