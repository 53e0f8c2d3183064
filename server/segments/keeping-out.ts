import { assetTypes } from '#domain/library/asset-types';
import type { Business } from '../business.ts';

/** Where records and settings lie that staff build. */
const built = new Set(assetTypes.map(({ path, method }) => (method === 'add' ? path : path.slice(0, path.lastIndexOf('/')))));

/** Returns a function that tells whether anything that staff have built is closed to a segment. */
export function keepingOut({ db }: Pick<Business, 'db'>): (segment: string) => boolean {
  const closed = db.prepare(`
    SELECT 1 FROM documents, json_tree(data) AS part
    WHERE collection IN (SELECT value FROM json_each(?)) AND instr(data, ?)
      AND part.key = 'restrictedGroups' AND part.type = 'array' AND EXISTS (SELECT 1 FROM json_each(part.value) WHERE value = ?)
    LIMIT 1`);
  const collections = JSON.stringify([...built]);
  return (segment) => !!closed.get(collections, JSON.stringify(segment), segment);
}
