import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import type { Data } from '../domain/documents.ts';
import { decode } from '../domain/encoding.ts';
import { isRolePath } from '../domain/roles.ts';
import { nameOf } from '../domain/user-records.ts';

/** By its key, whose each is. */
type Owned = Map<string, string>;

interface Access {
  /** Of the business: its backups have the same. */
  key: string | undefined;
  sessions: Owned;
  /** In mailed links. */
  codes: Owned;
  accounts: Owned;
  /** By path. */
  roles: Owned;
  /** What had come since the backup from which this data was restored. It has never been here, so it hasn't ended here. */
  missed: Set<string>;
}

const kinds = ['sessions', 'codes', 'accounts', 'roles'] as const;
type Kind = (typeof kinds)[number];

function accessIn(db: DatabaseSync): Access {
  const owned = (sql: string): Owned => {
    const rows = db.prepare(sql).all() as { key: string; uid: string }[];
    return new Map(rows.map(({ key, uid }) => [key, uid]));
  };
  const groups = db.prepare(`SELECT collection || '/' || id AS path FROM documents
    WHERE collection > 'users/' AND collection < 'users0' AND collection LIKE '%/groups'`);
  const hasMissed = db.prepare("SELECT 1 FROM sqlite_schema WHERE name = 'missed_access'").get();
  const roles = (groups.all() as { path: string }[]).filter(({ path }) => isRolePath(path));
  return {
    key: db.prepare('SELECT hex(key) AS key FROM account_key').get()?.['key'] as string | undefined,
    sessions: owned('SELECT id AS key, uid FROM account_sessions'),
    codes: owned('SELECT code AS key, uid FROM account_codes'),
    accounts: owned('SELECT uid AS key, uid FROM accounts'),
    roles: new Map(roles.map(({ path }) => [path, path.split('/')[1]!])),
    missed: new Set(hasMissed ? owned("SELECT key, '' AS uid FROM missed_access").keys() : []),
  };
}

/** What the restore replaces, as it is: its log stays, too. */
function replaced(folder: string): Access | 'none' | 'unreadable' {
  const file = join(folder, 'business.db');
  if (!existsSync(file)) return 'none';
  try {
    const db = new DatabaseSync(file, { readOnly: true });
    try {
      return accessIn(db);
    } finally {
      db.close();
    }
  } catch {
    return 'unreadable';
  }
}

const introductions = {
  known: 'These people had lost this since the backup, and have it again. Take it from them in the app if that shall stay so:',
  none: 'These people have to sign in again. See in the app whether they shall still have these roles:',
  unreadable: "The data from before can't be read, so everybody has to sign in again. See in the app who shall still have these roles:",
};

/**
 * A backup also brings back who was dismissed since. Sessions that have ended in the data of `folder` end in this copy, too, and so do those
 * of people who have a role again. Roles and accounts stay, for whoever restores to decide: returns what they have to know. `takesBack`: the
 * copy is what an earlier restore has put aside.
 */
export function endAgain(copy: DatabaseSync, folder: string, takesBack: boolean): string | null {
  const now = accessIn(copy);
  const found = replaced(folder);
  // A new machine may have opened an empty business
  const before = typeof found === 'object' && found.key !== now.key ? 'none' : found;
  const known = typeof before === 'object' ? before : null;
  const isThere = (kind: Kind, key: string) => !!known && (known[kind].has(key) || (known.missed.has(key) && !now.missed.has(key)));
  const gone = (kind: Kind) => [...now[kind]].filter(([key]) => !isThere(kind, key));

  const roles = gone('roles').map(([path, uid]) => ({ uid, what: path.split('/').at(-1)! }));
  const accounts = known ? gone('accounts').map(([uid]) => ({ uid, what: 'account' })) : [];
  const again = Map.groupBy([...roles, ...accounts], ({ uid }) => uid);

  copy.exec('BEGIN; CREATE TABLE IF NOT EXISTS missed_access (key TEXT PRIMARY KEY) WITHOUT ROWID');
  const end = { sessions: 'DELETE FROM account_sessions WHERE id = ?', codes: 'DELETE FROM account_codes WHERE code = ?' };
  for (const kind of ['sessions', 'codes'] as const) {
    const ended = new Map(before === 'none' ? [] : gone(kind));
    for (const [key, uid] of now[kind]) if (ended.has(key) || again.has(uid)) copy.prepare(end[kind]).run(key);
  }
  const miss = copy.prepare('INSERT OR IGNORE INTO missed_access (key) VALUES (?)');
  // What was only put aside has missed nothing that counts
  const later = known && !takesBack ? kinds.flatMap((kind) => [...known[kind].keys()].filter((key) => !now[kind].has(key))) : [];
  for (const key of later) miss.run(key);
  copy.exec('COMMIT');

  if (!again.size) return null;
  const lines = [...again].map(([uid, all]) => `  ${personIn(copy, uid)}: ${all.map(({ what }) => what).join(', ')}`);
  return [introductions[typeof before === 'string' ? before : 'known'], ...lines.sort()].join('\n');
}

function personIn(db: DatabaseSync, uid: string): string {
  const data = db.prepare("SELECT data FROM documents WHERE collection = 'users' AND id = ?").get(uid)?.['data'];
  const email = db.prepare('SELECT email FROM accounts WHERE uid = ?').get(uid)?.['email'] as string | undefined;
  const name = nameOf({ ...(data ? (decode(data as string) as Data) : null), email: email ?? null });
  return email && name !== email ? `${name}, ${email}` : name;
}
