/*
 * Splits what a person shares when their account is deleted into what stays and what goes. Before
 * the deletion, the file addresses in records that somebody else holds are handed to files.keep.
 * Afterwards the person's uid is taken off the lists of such records, while a record nobody else
 * holds is removed with what lies beneath it. Both steps ask isHeld, which also climbs to the
 * records above.
 */
import { type Data, type Write, arrayRemove } from '#domain/documents';
import { fileAddresses } from '#domain/file-addresses';
import { lastSegment } from '#domain/paths';
import { implementationsPath, peopleIn } from '#domain/relators';
import { afterAccountDeleted } from '../accounts/after-account-deleted.ts';
import type { Business } from '../business.ts';
import { find } from '../documents/find.ts';
import { inBatches } from '../in-batches.ts';
import { hanging } from '../merging/hanging.ts';

const atOnce = 100;
const gone = (path: string): Write => ({ type: 'delete', path });

/** Who deletes their account leaves what they share with others, who keep it whole. What nobody else has goes. */
export function leaveWithAccount(business: Business) {
  const { accounts, documents, files } = business;
  const { all } = hanging(documents);
  const everyRecord = () => all('implementations', true);

  /** The lists of all levels, also of those that staff have deleted and may bring back. */
  const listsWith = (uid: string, shared: Data | null) =>
    Object.keys(shared ?? {}).filter((field) => peopleIn(shared![field]).includes(uid));

  /** Whether anybody but this person has the record, or one above it. */
  function isHeld(path: string, without: string, below: readonly string[] = []): boolean {
    // A path met before ends the climb, so parents that point at each other in a circle give false
    // instead of endless recursion.
    const shared = below.includes(path) ? null : documents.read(path);
    if (!shared) return false;
    // A uid left on a list counts only while it has a user document or an account.
    const isThere = (uid: string) => uid !== without && !!(find(documents, 'users', uid) ?? accounts.byId(uid));
    if (Object.values(shared).some((list) => peopleIn(list).some(isThere))) return true;
    const { parent, parentRelator } = shared;
    return !!parent && !!parentRelator && isHeld(`${implementationsPath(parentRelator)}/${parent}`, without, [...below, path]);
  }

  async function remove(path: string, without: string, above: readonly string[] = []) {
    const where = [{ field: 'parent', op: '==' as const, value: lastSegment(path) }];
    // Children that others hold stay, and `above` stops a circle of parents here too.
    for (const child of await all('implementations', true, where))
      if (!above.includes(child) && !isHeld(child, without)) await remove(child, without, [...above, path]);
    // Each round asks anew for up to 100 documents, until none is left.
    for (let next; (next = documents.below(path, atOnce)).length;) await documents.write(next.map(gone));
    // Last, since it leads to the others if this breaks off
    await documents.write([gone(path)]);
  }

  accounts.beforeDelete(async (uid) => {
    const places: string[] = [];
    await inBatches(await everyRecord(), (path) => {
      if (isHeld(path, uid)) places.push(path, ...documents.below(path));
    });
    const pictures = new Set<string>();
    await inBatches(places, (path) => fileAddresses(documents.read(path)).forEach((address) => pictures.add(address)));
    const named = [...pictures];
    // With 250 addresses the slices are 0–99, 100–199 and 200–249.
    for (let at = 0; at < named.length; at += atOnce) await files.keep(named.slice(at, at + atOnce), `users/${uid}`);
  });

  afterAccountDeleted(business, 'shared records of a deleted person', async (uid) => {
    const own: string[] = [];
    await inBatches(await everyRecord(), (path) => {
      if (listsWith(uid, documents.read(path)).length) own.push(path);
    });
    for (const path of own) {
      // Read again, because removing an earlier record may have deleted this one, which then gives
      // no lists.
      const lists = listsWith(uid, documents.read(path));
      if (!lists.length) continue;
      if (!isHeld(path, uid)) await remove(path, uid);
      else await documents.write([{ type: 'update', path, changes: lists.map((field) => [[field], arrayRemove(uid)]) }]);
    }
  });
}
