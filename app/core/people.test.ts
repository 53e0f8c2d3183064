/*
 * Runs `peopleById` against a test backend, counting requests, and then asks the endpoint directly
 * to see which fields each caller gets.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import type { PersonRecord } from '#domain/user-records';
import { testBusiness } from '../../tests/business.ts';
import { peopleById } from './people-by-id.ts';

test('lists that hold ids get their names in one request, and nothing that is private', async () => {
  await using business = await testBusiness();
  const [anna, ben, sam] = [await business.member(), await business.member(), await business.member('staff')];
  await business.connect(ben).business.doc(`users/${ben.uid}`).update({ firstName: 'ben', phone: '123' });

  const requests: string[][] = [];
  let period = 1;
  const byId = peopleById(
    async (uids) => {
      requests.push(uids);
      return (await business.call('stripeExpressApp/users/exchangeuids', { uids }, anna)).body as PersonRecord[];
    },
    () => period,
  );
  // Both calls come before the microtask that sends the request, so their ids share it. Ben is
  // asked for twice but queued once, as he is already noted for period 1.
  assert.deepEqual([byId([ben.uid, 'gone']), byId([anna.uid, ben.uid])], [[], []]);
  while (!byId([ben.uid]).length) await pause(1);
  // The answer follows the order of the ids asked for, and `gone`, cached as null, is left out.
  assert.deepEqual(byId(['gone', ben.uid, anna.uid]), [{ uid: ben.uid, firstName: 'ben' }, { uid: anna.uid }]);
  assert.deepEqual(requests, [[ben.uid, 'gone', anna.uid]]);

  await business.connect(ben).business.doc(`users/${ben.uid}`).update({ firstName: 'benedict' });
  // Ben's lookup was noted for period 1, so in period 2 the next read queues him again.
  period++;
  assert.deepEqual(byId([ben.uid]), [{ uid: ben.uid, firstName: 'ben' }], 'the old name stays until the new one is there');
  while (byId([ben.uid])[0]!.firstName === 'ben') await pause(1);
  assert.equal(requests.length, 2);

  const { body } = await business.call('stripeExpressApp/users/exchangeuids', { uids: [ben.uid] }, sam);
  // Staff do get the phone number that anna's answer lacked.
  assert.equal(body[0].phone, '123');
  assert.equal((await business.call('stripeExpressApp/users/exchangeuids', { uids: [ben.uid] })).status, 401);
});
