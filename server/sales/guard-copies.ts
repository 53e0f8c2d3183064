import { copiesOf } from '#domain/copies';
import type { Data } from '#domain/documents';
import { textOf } from '#domain/encoding';
import type { Documents, Guarded } from '../business.ts';
import { refuse } from '../documents/guards.ts';

export type Sold = 'orders' | 'bookings';

/** What differs between two versions of a record. */
export const changedFields = (before: Data | null, after: Data): string[] =>
  Object.keys({ ...before, ...after }).filter((field) => textOf(before?.[field]) !== textOf(after[field]));

/** Staff read the member's copy, too. What members write there has to stand in the one that was judged. What is archived stays. */
export function guardOwnCopies(documents: Documents, kind: Sold | 'subscriptions') {
  documents.guard(`users/{uid}/${kind}/{id}`, ({ params, before, after, trusted }) => {
    if (trusted || !after) return;
    const judged = documents.read(`${kind}/${params['id']}`);
    const differs = (field: string) => textOf(after[field]) !== textOf(judged?.[field]);
    if (!judged || judged['uid'] !== params['uid'] || changedFields(before, after).some(differs)) {
      refuse('This can only be changed together with what staff have before them. Please contact staff.');
    }
  });
  // members choose the ids, and what they send would take the place of the other one once staff archive it
  documents.guard(`${kind}/{id}`, ({ params, before, after, trusted }) => {
    const { archive } = copiesOf(kind, { id: params['id']! });
    if (!trusted && !before && after && archive && documents.read(archive)) {
      refuse('This has been archived. Please send it again as a new one.');
    }
  });
}

/** Puts both copies right. */
export function correctCopies(
  documents: Documents,
  { correct, write, params }: Guarded,
  kind: Sold | 'subscriptions',
  uid: string | null,
  fields: Data,
) {
  correct(fields);
  const own = copiesOf(kind, { id: params['id']!, uid }).member;
  if (own && documents.read(own))
    write({ type: 'update', path: own, changes: Object.entries(fields).map(([field, value]) => [[field], value]) });
}
