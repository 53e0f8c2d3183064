import type { Business } from './business.ts';

/**
 * Brings what earlier versions have stored up to date, once in the life of a business. After a crash in the middle it runs again. The name
 * is stored, so it never changes.
 */
export async function changeDataOnce({ db, documents }: Business, name: string, change: () => Promise<unknown>) {
  if (db.prepare('SELECT 1 FROM seeded WHERE name = ?').get(name)) return;
  await change();
  await documents.write([], () => db.prepare('INSERT INTO seeded (name) VALUES (?)').run(name));
}
