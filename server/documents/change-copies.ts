import { type Copied, type Owned, copiesOf } from '#domain/copies';
import type { Data, Write } from '#domain/documents';
import type { Documents } from '../business.ts';

/** The same change for every copy that is left. */
export const changeCopies = (documents: Pick<Documents, 'read'>, kind: Copied, record: Owned, fields: Data): Write[] =>
  Object.values(copiesOf(kind, record)).flatMap((path): Write[] =>
    path && documents.read(path) ? [{ type: 'update', path, changes: Object.entries(fields).map(([key, value]) => [[key], value]) }] : [],
  );
