/*
 * Brings a business up to date at start, as often as it runs. First it writes the initial records
 * to the business and to the library, then it applies the named changes to what was there before,
 * and last it makes sure that there is an owner. The seeded table remembers the paths that have
 * been dealt with, which is why a record that staff delete doesn't return.
 */
import { randomInt } from 'node:crypto';
import type { Data } from '#domain/documents';
import { roleIds } from '#domain/roles';
import { type Business, CallError, type Documents } from '../business.ts';
import { changeDataOnce } from '../data-change.ts';
import { exampleOwner, StartError } from '../settings.ts';
import { agentPath, businessDocuments, firstLocation, makerDocuments, templates } from './documents.ts';
import { addToMenus, addToPages, showsBookings, turns } from './templates/additions.ts';
import { collectTemplates } from './templates/collections.ts';

/** Writes the initial data, and what newer versions have added. */
export async function seed(business: Business) {
  const { db, documents, maker } = business;
  db.exec('CREATE TABLE IF NOT EXISTS seeded (name TEXT PRIMARY KEY) STRICT');
  const seeded = new Set(
    db
      .prepare('SELECT name FROM seeded')
      .all()
      .map((row) => row['name'] as string),
  );

  // The label keeps the same path in the two stores apart, as in “business:features/features”. A
  // fresh path that already has a record isn't overwritten, but is noted all the same, so deleting
  // that record later doesn't bring it back.
  const write = async (into: Documents, label: string, records: Record<string, Data>) => {
    const fresh = Object.entries(records).filter(([path]) => !seeded.has(label + path));
    if (fresh.length === 0) return;
    const writes = fresh.filter(([path]) => !into.read(path)).map(([path, data]) => ({ type: 'set' as const, path, data }));
    await into.write(writes, () => {
      const note = db.prepare('INSERT INTO seeded (name) VALUES (?)');
      for (const [path] of fresh) note.run(label + path);
    });
  };

  await write(documents, 'business:', businessDocuments(business));
  await write(maker, 'maker:', makerDocuments(business));
  // The names are the keys by which a change counts as done. Renaming one would run it again.
  await changeDataOnce(business, 'templates:collections', () => collectTemplates(business, agentPath, templates));
  await changeDataOnce(business, 'templates:lists go on', () => addToPages(business, agentPath, templates, turns));
  await changeDataOnce(business, 'templates:my bookings', async () => {
    await addToPages(business, agentPath, templates, showsBookings);
    await addToMenus(business, agentPath, templates, showsBookings);
  });
  await makeOwner(business);
}

/** Creates the owner's account. A generated password is printed once. */
async function makeOwner({ accounts, db, settings }: Business) {
  // One account of whatever kind is enough to stop here. From then on the settings change nothing
  // and at most cause a warning.
  if (db.prepare('SELECT 1 FROM accounts').get()) {
    const { ownerEmail } = settings;
    if (ownerEmail !== exampleOwner && !accounts.find(ownerEmail))
      console.warn(
        `OWNER_EMAIL names no account: "${ownerEmail}". It and OWNER_PASSWORD only make the first one, at the first start. For a new password: npm run password -- ADDRESS-OF-THE-ACCOUNT`,
      );
    return;
  }
  const password = settings.ownerPassword ?? readablePassword();
  const record = { firstName: 'studio', lastName: 'owner', activeLocation: firstLocation };
  try {
    await accounts.create({ email: settings.ownerEmail, password, record, roles: roleIds });
  } catch (error) {
    // Refused input, such as an address or password that isn't accepted, becomes a message that
    // names the settings. Other errors pass unchanged.
    if (error instanceof CallError) throw new StartError(`OWNER_EMAIL and OWNER_PASSWORD make no account. ${error.message}`);
    throw error;
  }
  // Comes after the account exists, so no password is printed for one that couldn't be made. A
  // password from the settings isn't printed.
  if (settings.ownerPassword === null) console.log(`The owner signs in as ${settings.ownerEmail} with the password ${password}`);
}

/** Without letters that look like others. */
function readablePassword() {
  // Leaves out i, l, o, 0 and 1. Twelve characters out of these 31 make a password, in three
  // groups of four.
  const letters = 'abcdefghjkmnpqrstuvwxyz23456789';
  const word = () => Array.from({ length: 4 }, () => letters[randomInt(letters.length)]).join('');
  return [word(), word(), word()].join('-');
}
