import type { Database } from '../../app/platform/documents/database.ts';
import { firstLocation } from '../../server/seed/documents.ts';

const day = 24 * 60 * 60 * 1000;

/** A booking as it comes with a list from another system. */
export const listed = (n: number) => ({
  uid: `user${n % 5000}`,
  location: firstLocation,
  status: ['confirmed', 'request', 'cancelled'][n % 3],
  price: n % 50,
  startTime: new Date(Date.UTC(2026, 0, 1) + ((n * 7919) % 1000) * day),
  bookable: { id: `bookable${n % 40}`, name: 'Morning yoga', description: 'Slow and quiet. '.repeat(40) },
});

/** Imports them as staff's lists do: 1000 in one message. */
export async function importThousand(database: Database, start: number) {
  const batch = database.batch();
  for (let n = start; n < start + 1000; n++) batch.set(`bookings/b${n}`, { ...listed(n), id: `b${n}` });
  await batch.commit();
}
