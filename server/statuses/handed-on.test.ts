import assert from 'node:assert/strict';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { newsMembership } from '#domain/location-news';
import { locationsPath } from '#domain/locations';
import { newLocation } from '#domain/new-location';
import { type Person, TestClock, put, testBusiness } from '../../tests/business.ts';
import { allDone, sent } from '../../tests/wait-for-jobs.ts';
import { listenersAt } from './tell-staff.ts';

const toManagers = /^You now hear of new orders, bookings and questions at City, as nobody else does any more/;

/** A business with one location more, which Sam and Tim hear of. */
async function studio() {
  const business = await testBusiness();
  const [owner, sam, tim] = [await business.owner(), await business.member('staff'), await business.member('staff')];
  const switchOn = (person: Person, location: string) =>
    put(`users/${person.uid}/groups/${newsMembership(location).id}`, newsMembership(location));
  await business.documents.write([
    put(`${locationsPath}/city`, { ...newLocation('UTC'), name: 'City' }),
    switchOn(sam, 'city'),
    switchOn(tim, 'city'),
  ]);
  return Object.assign(business, {
    sam,
    tim,
    owner,
    hear: (location = 'city') => listenersAt(business, location).sort(),
    told: () => sent(business).filter((message) => message.kind === 'email' && toManagers.test(message.text)).length,
    async settle() {
      await allDone(business);
      business.clock.move({ minutes: 2 });
      await allDone(business);
    },
  });
}

test('when the last who hear of a location leave the staff or delete their account, those who run the business do', async () => {
  for (const leave of ['role', 'account'] as const) {
    await using business = await studio();
    const { accounts, documents, hear, owner, sam, settle, tim, told } = business;
    const goes = ({ uid }: Person) =>
      leave === 'role' ? documents.write([{ type: 'delete', path: `users/${uid}/groups/staff` }]) : accounts.delete(uid);
    await goes(tim);
    await settle();
    assert.deepEqual([hear(), told()], [[sam.uid], 0], leave);
    await goes(sam);
    await settle();
    assert.deepEqual([hear(), told()], [[owner.uid], 1], leave);

    // Whoever doesn't want it switches it off, and it stays off
    await documents.write([{ type: 'delete', path: `users/${owner.uid}/groups/${newsMembership('city').id}` }]);
    await goes(await business.member('staff'));
    await settle();
    assert.deepEqual([hear(), told()], [[], 1], leave);
  }
});

test('the card service may take its time to end what a last listener pays for', async () => {
  await using business = await studio();
  const { accounts, hear, owner, sam, settle, tim } = business;
  accounts.beforeDelete(settle);
  for (const { uid } of [sam, tim]) await accounts.delete(uid);
  for (let minutes = 0; minutes < 10; minutes += 2) await settle();
  assert.deepEqual(hear(), [owner.uid]);
});

test('who adds a location hears of what is new there', async () => {
  await using business = await studio();
  const { connect, hear, sam } = business;
  await connect(sam)
    .business.doc(`${locationsPath}/beach`)
    .set({ ...newLocation('UTC'), id: 'beach', name: 'Beach' });
  assert.deepEqual(hear('beach'), [sam.uid]);
});

test('a location of which only former staff hear since an earlier version is heard of again, once', async (context) => {
  const dataDir = await mkdtemp(join(tmpdir(), 'handed-on-'));
  context.after(() => rm(dataDir, { recursive: true }));
  const clock = new TestClock();
  const path = `users/left/groups/${newsMembership('city').id}`;
  {
    await using business = await testBusiness({ dataDir }, clock);
    await business.documents.write([
      put(`${locationsPath}/city`, { ...newLocation('UTC'), name: 'City' }),
      put(path, newsMembership('city')),
    ]);
    business.db.exec("DELETE FROM seeded WHERE name = 'statuses:news that only former staff hear'");
  }
  for (const expected of [1, 0]) {
    await using business = await testBusiness({ dataDir }, clock);
    await allDone(business);
    const listeners = listenersAt(business, 'city');
    assert.equal(listeners.length, expected);
    const off = listeners.map((uid) => ({ type: 'delete' as const, path: `users/${uid}/groups/${newsMembership('city').id}` }));
    await business.documents.write(off);
  }
});
