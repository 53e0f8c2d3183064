import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Data } from '#domain/documents';
import { testBusiness } from '../../tests/business.ts';
import { createDatabase } from '../platform/documents/client.ts';
import { handOver, writeSubmission } from './guest-work.ts';

const form = (name: string, more: Data = {}) => ({ id: null, formId: name, submitted: true, form: { name, items: [], ...more } });

const phoneItems = [
  { value: 'by mail', configurations: [{ key: 'phone', value: false }] },
  { value: '', configurations: [{ key: 'phone', value: true }] },
  { value: '0400 111 222', configurations: [{ key: 'phone', value: true }] },
];

test('the forms of a guest belong to the account, and no longer to the device', async (t) => {
  t.mock.method(console, 'error', () => undefined);
  await using business = await testBusiness();
  const { uid, email, token } = await business.member();
  const connection = createDatabase({ url: business.url, token: () => token });
  const author = { uid, email, name: 'anna smith', profileImage: 'person.svg', location: null };

  let waiting: Data[] = [form('reviewed', { items: phoneItems }), form('private', { noReview: true }), form('broken')];
  const held = Object.assign(() => waiting, { update: (change: (records: Data[]) => Data[]) => void (waiting = change(waiting)) });
  const write = (submission: Data) =>
    submission['formId'] === 'broken' ? Promise.reject(new Error('offline')) : writeSubmission(connection.business, submission, author);
  await handOver(held, write);
  connection.close();

  assert.deepEqual(
    waiting.map(({ formId }) => formId),
    ['broken'],
    'what could not be written still waits',
  );
  const stored = (collection: string) =>
    business.documents.query({ collection, where: [], order: [{ field: 'formId', direction: 'desc' }] });
  const [reviewed, own] = stored(`users/${uid}/forms`);
  assert.deepEqual([reviewed?.['formId'], own?.['formId']], ['reviewed', 'private']);
  assert.deepEqual(stored('formSubmissions'), [reviewed], 'one record under the same id in both places');
  assert.partialDeepStrictEqual(reviewed, author);
  assert.equal(business.documents.read(`users/${uid}`)?.['phone'], '0400 111 222');
});
