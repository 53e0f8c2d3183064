import { randomInt } from 'node:crypto';
import { roleIds } from '#domain/roles';
import type { Business } from '../business.ts';

/** What a new business starts with. */
export async function seed(business: Business) {
  await makeOwner(business);
}

/** Somebody has to be able to sign in. A password that nobody chose is told once, here. */
async function makeOwner({ accounts, db, documents, settings }: Business) {
  if (db.prepare('SELECT 1 FROM accounts').get()) return;
  const password = settings.ownerPassword ?? readablePassword();
  const uid = await accounts.create({ email: settings.ownerEmail, password, record: { firstName: 'studio', lastName: 'owner' } });
  await documents.write(
    roleIds.map((id) => ({
      type: 'set',
      path: `users/${uid}/groups/${id}`,
      data: { id, name: id, index: id === 'staff' ? 0 : 1, type: 'group' },
    })),
  );
  if (settings.ownerPassword === null) console.log(`The owner signs in as ${settings.ownerEmail} with the password ${password}`);
}

/** Without letters that look like others. */
function readablePassword() {
  const letters = 'abcdefghjkmnpqrstuvwxyz23456789';
  const word = () => Array.from({ length: 4 }, () => letters[randomInt(letters.length)]).join('');
  return [word(), word(), word()].join('-');
}
