/** Consistency of the two copies of a sale: the member's copy may only contain what was accepted in the business's copy. */

import { type FieldsOf, copiesOf } from '#domain/copies';
import type { Data } from '#domain/documents';
import { compareValues } from '#domain/queries';
import type { Documents, Guarded } from '../business.ts';
import { refuse } from '../documents/guards.ts';

export type Sold = 'orders' | 'bookings';

/** The fields that differ between two versions of a record. */
export const changedFields = (before: Data | null, after: Data): string[] =>
  Object.keys({ ...before, ...after }).filter((field) => compareValues(before?.[field], after[field]) !== 0);

/** A member may only write what the business's copy says by then. */
export function guardOwnCopies(documents: Documents, kind: Sold | 'subscriptions') {
  documents.guardLast(`users/{uid}/${kind}/{id}`, ({ params, before, after, trusted }) => {
    if (trusted || !after) return;
    const judged = documents.read(`${kind}/${params['id']}`);
    const differs = (field: string) => compareValues(after[field], judged?.[field]) !== 0;
    if (!judged || judged['uid'] !== params['uid'] || changedFields(before, after).some(differs)) {
      refuse('This can only be changed together with what staff have before them. Please contact staff.');
    }
  });
  // members choose the ids: one that exists in the archive would replace the archived record later
  documents.guard(`${kind}/{id}`, ({ params, before, after, trusted }) => {
    const { archive } = copiesOf(kind, { id: params['id']! });
    if (!trusted && !before && after && archive && documents.read(archive)) {
      refuse('This has been archived. Please send it again as a new one.');
    }
  });
}

/** Corrects fields in both copies. */
export function correctCopies<K extends Sold | 'subscriptions'>(
  documents: Documents,
  { correct, write, params }: Guarded,
  kind: K,
  uid: string | null,
  fields: FieldsOf<K>,
) {
  correct(fields);
  const own = copiesOf(kind, { id: params['id']!, uid }).member;
  if (own && documents.read(own))
    write({ type: 'update', path: own, changes: Object.entries(fields).map(([field, value]) => [[field], value]) });
}
