/*
 * Puts together the warning that is read before an account is deleted. It looks up the active
 * subscriptions and all bookings of the uid side by side, counts those bookings that are still to
 * come at `now`, and makes a paragraph of each finding.
 */
import { type BookingRecord, isToCome } from '#domain/bookings';
import type { SubscriptionRecord } from '#domain/subscriptions';
import type { Database } from '../platform/documents/database';

const inWords = new Intl.ListFormat('en');

/** What staff read before they delete somebody's account: what ends with it. */
export async function endsWithAccount(database: Database, uid: string, now = new Date()): Promise<string> {
  const [subscriptions, bookings] = await Promise.all([
    database.collection<SubscriptionRecord>('subscriptions').where('uid', '==', uid).where('status', '==', 'active').get(),
    database.collection<BookingRecord>('bookings').where('uid', '==', uid).get(),
  ]);
  // Two subscriptions with the same title are named once.
  const names = [...new Set(subscriptions.map(({ subscribableTitle }) => `“${subscribableTitle}”`))];
  const coming = bookings.filter((booking) => isToCome(booking, now)).length;
  // A count of 0 is falsy, so its sentence is filtered out. The last paragraph stands in any case.
  return [
    names.length && `Their membership of ${inWords.format(names)} ends.`,
    coming && `${coming === 1 ? 'A booking' : `${coming} bookings`} to come ${coming === 1 ? 'is' : 'are'} cancelled.`,
    'Their points, notes and records go, too. What they have bought and signed stays in your books. This can’t be undone.',
  ]
    .filter(Boolean)
    .join('\n\n');
}
