import type { Query } from '../platform/documents/database';

/** Records with all their content can have half a megabyte each. */
const part = 100;

/** Reads all of a list that can be too long to be read at once. What nobody needs is best left out by `without`. */
export async function inParts<T>(query: Query<T>): Promise<T[]> {
  const found: T[] = [];
  for (let next = query.limit(part); ; next = query.startAfter(found.at(-1)).limit(part)) {
    const more = await next.get();
    found.push(...more);
    if (more.length < part) return found;
  }
}
