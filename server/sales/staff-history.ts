/** Who on the staff has taken money, and who has cancelled something. What the backend does for them it notes itself, as refunds. */

import { amountPaid } from '#domain/bookings';
import type { RecordOf } from '#domain/copies';
import { posMode } from '#domain/pos';
import type { Documents, Guarded } from '../business.ts';
import { type Sold, saleEntry } from '../payments/sale-history.ts';

export function noteWhoDidIt(documents: Documents) {
  for (const kind of ['orders', 'bookings'] as const) {
    documents.guard(`${kind}/{id}`, (change) => {
      notePaid(documents, kind, change);
      if (kind === 'bookings') noteCancelled(documents, kind, change);
    });
    // what is owed can be paid there, too
    documents.guard(`${kind}Archive/{id}`, (change) => void (change.before && notePaid(documents, kind, change)));
  }
  documents.guard('subscriptions/{id}', (change) => noteCancelled(documents, 'subscriptions', change));
}

function notePaid(documents: Documents, kind: 'orders' | 'bookings', change: Guarded) {
  const { before, after } = change;
  const by = staffIn(change);
  if (!by || !after || !!before?.['paid'] === !!after['paid']) return;
  // What comes back out of the archive has its currency already, and was paid long ago
  if (!before && (after['mode'] !== posMode || after['currency'])) return;
  const sale = after as RecordOf<typeof kind>;
  const paid = after['paid'] ? after : before!;
  const amount = kind === 'orders' ? (paid['price'] ?? 0) : amountPaid(paid as RecordOf<'bookings'>);
  const operation = after['paid'] ? 'payment' : 'unpaid';
  if (amount > 0) change.write(saleEntry(documents, kind, sale, { by, at: change.time, operation }, amount));
}

function noteCancelled(documents: Documents, kind: Sold, change: Guarded) {
  const { before, after, time: at } = change;
  const by = staffIn(change);
  if (!by || !before || before['status'] === 'cancelled' || after?.['status'] !== 'cancelled') return;
  // Staff who cancel what is their own do so as members
  if (after['cancelledBy'] === 'user' || (kind === 'subscriptions' && after['uid'] === by)) return;
  change.write(saleEntry(documents, kind, after as RecordOf<Sold>, { by, at, operation: 'cancel' }));
}

const staffIn = ({ caller, trusted }: Guarded): string | null => (trusted && caller?.uid) || null;
