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
  assert.deepEqual(['surf', 'tea', 'wine', 'old'].map(placeOf), [firstLocation, 'york', 'paris', 'gone before']);
});

test('what waited at a deleted location is in the queues of the one that stands in for it', async () => {
  await using business = await testBusiness();
  const { documents } = business;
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
    put('ordersArchive/done', { ...record, location: 'harbour' }),
  ]);
  await allDone(business);
  await documents.write([{ type: 'delete', path: `${locationsPath}/harbour` }]);
  await allDone(business);
  const at = (path: string) => documents.read(path)!['location'];
  assert.deepEqual(paths.map(at), Array(paths.length).fill(firstLocation));
  assert.deepEqual(['orders/other', 'ordersArchive/done'].map(at), ['zoo', 'harbour']);
});
