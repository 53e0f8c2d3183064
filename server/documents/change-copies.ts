import { type Copied, type FieldsOf, type Owned, copiesOf } from '#domain/copies';
import type { Write } from '#domain/documents';
import type { Documents } from '../business.ts';

/** Writes that change every copy of a record (the business's, the member's, the archived one), for the backend's own use. */
export function changeCopies<K extends Copied>(documents: Pick<Documents, 'read'>, kind: K, record: Owned, fields: FieldsOf<K>): Write[] {
  const { business, archive, member } = copiesOf(kind, record);
  const left = [business, archive, member].filter((path) => path !== null && documents.read(path)) as string[];
  return left.map((path) => ({ type: 'update', path, changes: Object.entries(fields) }));
}
