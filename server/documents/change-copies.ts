import { type Copied, type Owned, copiesOf } from '#domain/copies';
import type { Data, Write } from '#domain/documents';
import type { Documents } from '../business.ts';

/** Writes that change every copy of a record (the business's, the member's, the archived one), for the backend's own use. */
export function changeCopies(documents: Pick<Documents, 'read'>, kind: Copied, record: Owned, fields: Data): Write[] {
  const { business, archive, member } = copiesOf(kind, record);
  const left = [business, archive, member].filter((path) => path !== null && documents.read(path)) as string[];
  return left.map((path) => ({ type: 'update', path, changes: Object.entries(fields) }));
}
