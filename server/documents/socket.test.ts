import assert from 'node:assert/strict';
import { test } from 'node:test';
import { startDocuments } from './testing.ts';

test('what one client writes, another one sees', async () => {
  await using service = await startDocuments();
  const [one, two] = [service.connect().business, service.connect().business];
  const seen: unknown[] = [];
  const arrived = Promise.withResolvers<void>();
  two
    .collection('bookings')
    .where('status', '==', 'open')
    .orderBy('date')
    .follow((records) => {
      seen.push(records);
      if (seen.length === 3) arrived.resolve();
    });
  await two.doc('bookings/x').get();
  const date = new Date('2026-05-01T10:00:00Z');
  await one.doc('bookings/b').set({ status: 'open', date });
  await one.doc('bookings/a').set({ status: 'open', date: new Date(0) });
  await one.doc('bookings/c').set({ status: 'closed', date });
  await arrived.promise;
  const b = { status: 'open', date, id: 'b' };
  assert.deepEqual(seen, [[], [b], [{ status: 'open', date: new Date(0), id: 'a' }, b]]);
});
