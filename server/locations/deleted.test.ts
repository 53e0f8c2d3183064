/*
 * Tests what becomes of everything that names a location once that is deleted, and that the last
 * one can't be. The first two tests store records, delete locations and wait for all jobs before
 * they read where the records are now. The third works through the connection of a staff member,
 * because there the request itself has to be refused.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { locationsPath } from '#domain/locations';
import { newLocation } from '#domain/new-location';
import { newSubscribable, subscribablesPath } from '#domain/subscriptions';
import { put, testBusiness } from '../../tests/business.ts';
import { allDone } from '../../tests/wait-for-jobs.ts';
import { firstLocation } from '../seed/documents.ts';

test('memberships of a deleted location are sold at one that has their currency; without one, and where it is long gone, staff choose', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  const place = (id: string, currency: string) => put(`${locationsPath}/${id}`, { ...newLocation(), id, name: id, currency });
  const membership = (id: string, availableAt: string) => put(`${subscribablesPath}/${id}`, { ...newSubscribable(), id, availableAt });
  // `harbour` shares its currency with `zoo`, and `london` with `york`, while `paris` is the only
  // one with euros. `gone before` was never stored as a location, so no deletion concerns it.
  await documents.write([
    ...['harbour', 'zoo'].map((id) => place(id, 'aud')),
    ...['london', 'york'].map((id) => place(id, 'gbp')),
    place('paris', 'eur'),
    membership('surf', 'harbour'),
    membership('tea', 'london'),
    membership('wine', 'paris'),
    membership('old', 'gone before'),
  ]);
  await documents.write(['harbour', 'london', 'paris'].map((id) => ({ type: 'delete', path: `${locationsPath}/${id}` })));
  await allDone(business);
  const placeOf = (id: string) => documents.read(`${subscribablesPath}/${id}`)!['availableAt'];
  // `surf` goes to `firstLocation` although `zoo` has the same currency, too. `tea` can't follow
  // it there and goes to `york`. `wine` finds no other place with euros and keeps the name of the
  // deleted one, as does `old`.
  assert.deepEqual(['surf', 'tea', 'wine', 'old'].map(placeOf), [firstLocation, 'york', 'paris', 'gone before']);
});

test('what waited at a deleted location is in the queues of the one that stands in for it', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  // Orders and forms are there twice, as the business's copy and the member's, and both have to
  // move.
  const paths = ['orders/a', 'users/anna/orders/a', 'formSubmissions/a', 'users/anna/forms/a', 'subscriptionPayments/a', 'subscriptions/a'];
  const record = { uid: 'anna', cart: [], status: 'received', submissionTime: new Date('2030-01-01T00:00Z') };
  await documents.write([
    put(`${locationsPath}/harbour`, { ...newLocation(), name: 'Harbour' }),
    put(`${locationsPath}/zoo`, { ...newLocation(), name: 'Zoo' }),
    put('users/anna', { activeLocation: 'zoo' }),
  ]);
  await documents.write([
    ...paths.map((path) => put(path, { ...record, location: 'harbour' })),
    put('orders/other', { ...record, location: 'zoo' }),
    put('orders/nowhere', { ...record, location: null }),
    put('subscriptionPayments/unsaid', { uid: 'anna' }),
    put('ordersArchive/done', { ...record, location: 'harbour' }),
    put('users/ben', { activeLocation: 'harbour' }),
    put('users/ben/groups/staff-harbour', { id: 'staff-harbour', name: 'staff-harbour', index: 100, type: 'notifications' }),
    put('users/ben/groups/staff-party', { id: 'staff-party', name: 'Staff party', type: 'group' }),
  ]);
  await allDone(business);
  await documents.write([{ type: 'delete', path: `${locationsPath}/harbour` }]);
  await allDone(business);
  const at = (path: string) => documents.read(path)!['location'];
  // `anna` belongs to `zoo`, yet her records go to `firstLocation`: here the default stands in,
  // not the location of the owner as in `locationOf`.
  assert.deepEqual(paths.map(at), Array(paths.length).fill(firstLocation));
  assert.deepEqual(['orders/nowhere', 'subscriptionPayments/unsaid'].map(at), [firstLocation, firstLocation]);
  // An order at another location stays where it is, and one in the archive keeps the name of the
  // place where it was made.
  assert.deepEqual(['orders/other', 'ordersArchive/done'].map(at), ['zoo', 'harbour']);

  assert.deepEqual(
    ['anna', 'ben'].map((uid) => documents.read(`users/${uid}`)!['activeLocation']),
    ['zoo', firstLocation],
  );
  // The staff group of `harbour` gives way to that of the location `ben` is moved to.
  // `staff-party` begins the same way but belongs to no location, so it has to survive. Both sides
  // are sorted because the order of the groups doesn't matter.
  const groups = documents.query({ collection: 'users/ben/groups', where: [], order: [] });
  assert.deepEqual(groups.map(({ id }) => id).sort(), [`staff-${firstLocation}`, 'staff-party'].sort());
});

test('the last location stays, or nobody could sell or book anything', async () => {
  await using business = await testBusiness();
  const sam = business.connect(await business.member('staff')).business;
  const remove = (id: string) => sam.doc(`${locationsPath}/${id}`).delete();
  // `assert.rejects` tests the message against the pattern, so a refusal for some other reason
  // would fail here.
  await assert.rejects(() => remove(firstLocation), { code: 'denied', message: /only location/ });
  await sam.doc(`${locationsPath}/harbour`).set({ ...newLocation(), name: 'Harbour' });
  // With a second location there, the same deletion goes through. What counts is how many are
  // left, not which one it is, so now `harbour` has to stay.
  await remove(firstLocation);
  await assert.rejects(() => remove('harbour'), { code: 'denied' });
});
