import { type Write, increment } from '#domain/documents';
import type { Documents } from '../business.ts';

/** Counts what the staff of a location haven't seen yet. Some have no such record. */
export function countUnseen(
  documents: Pick<Documents, 'read'>,
  location: string | null,
  what: 'newCustomers' | 'newSubscriptions',
): Write[] {
  const path = `staffDisplay/${location}`;
  return documents.read(path) ? [{ type: 'merge', path, data: { [what]: increment(1) } }] : [];
}
