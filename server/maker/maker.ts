/*
 * Registers the maker's functions at start, then puts a badge on staff for releases not yet told.
 * The registrations come first, and addMaker resolves once the badges are written.
 */
import { roleIds } from '#domain/roles';
import type { Write } from '#domain/documents';
import type { Business } from '../business.ts';
import { addChat } from './chat.ts';
import { addDeleteAll } from './delete-all.ts';

/** The maker's part of this app: chat, lessons and releases. */
export async function addMaker(business: Business) {
  addChat(business);
  addDeleteAll(business);
  business.functions.add({
    path: 'app/app/charges',
    who: 'staff',
    // The maker charges nothing
    run: () => ({ data: [] }),
  });
  await tellOfReleases(business);
}

/** Tells all staff once about each release. */
async function tellOfReleases({ documents, maker }: Business) {
  const fresh = maker.query({ collection: 'releases', where: [{ field: 'isTold', op: '==', value: false }], order: [] });
  if (!fresh.length) return;
  const roles = documents.paths({ collection: 'groups', group: true, where: [{ field: 'id', op: 'in', value: [...roleIds] }], order: [] });
  // Takes the uid out of `users/u1/groups/staff`, giving `u1`; the set keeps somebody with two
  // roles from being written twice.
  const staff = new Set(roles.flatMap((path) => /^users\/([^/]+)\/groups\/[^/]+$/.exec(path)?.[1] ?? []));
  await documents.write(
    [...staff].map((uid): Write => ({ type: 'merge', path: `users/${uid}/badges/badges`, data: { newVersion: true } })),
  );
  // Comes after the badges: if writing those fails, the releases stay untold and the next start
  // tries again.
  await maker.write(fresh.map(({ id }): Write => ({ type: 'update', path: `releases/${id}`, changes: [['isTold', true]] })));
}
