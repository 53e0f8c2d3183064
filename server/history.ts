import type { TrackedChangeRecord } from '#domain/changes';
import { type Data, type Write, newId } from '#domain/documents';

export interface Done {
  /** Who did it. */
  by: string;
  at: Date;
  operation: 'cancel' | 'delete' | 'payment' | 'refund' | 'unpaid';
}

/**
 * An entry of the history about what can't be taken back there: money, cancellations, accounts. So it has no old version. It names people by
 * their ids, which tell nothing once an account is deleted.
 */
export function historyEntry(path: string, { by, at, operation }: Done, about: Data | null = null): Write {
  const type = path.split('/')[0]!;
  const data: Omit<TrackedChangeRecord, 'id'> = { type, operation, path, old: null, new: about, date: at, staffUid: by };
  return { type: 'set', path: `trackedChanges/${newId()}`, data };
}
