import type { Data } from '#domain/documents';
import { locationsPath } from '#domain/locations';
import type { Documents } from '../business.ts';
import { find } from '../documents/find.ts';

/** Where staff look for a record: at the location that it names, else at its owner's, else at the first one. */
export function locationOf(documents: Pick<Documents, 'read' | 'query'>, { location, uid }: Data): string | null {
  const isLocation = (id: unknown) => !!find(documents, locationsPath, id);
  if (isLocation(location)) return location;
  const own: unknown = uid ? documents.read(`users/${uid}`)?.['activeLocation'] : null;
  if (isLocation(own)) return own as string;
  return documents.query({ collection: locationsPath, where: [], order: [], limit: 1 })[0]?.['id'] ?? null;
}
