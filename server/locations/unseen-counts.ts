import { type Write, increment } from '#domain/documents';
import type { Documents } from '../business.ts';

/** Changes the badge counts of a location's staff dashboard, if it has one. */
export function countUnseen(
  documents: Pick<Documents, 'read'>,
  location: string | null,
  what: 'newCustomers' | 'newSubscriptions',
): Write[] {
  const path = `staffDisplay/${location}`;
  return documents.read(path) ? [{ type: 'merge', path, data: { [what]: increment(1) } }] : [];
}
