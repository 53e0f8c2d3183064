import { createHash, createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import type { StatementSync } from 'node:sqlite';
import { type Write, newId } from '#domain/documents';
import type { Business } from '../business.ts';
import { forgetting } from '../messages/devices.ts';
import type { KnownDevice } from './sign-in-limits.ts';

const tokenMinutes = 60;
/** So much longer they are taken: the clock of the device, or of this machine, may have been set right meanwhile. */
const spareMinutes = 120;
/** A session ends after so many days without use. */
const quietDays = 400;
const day = 24 * 60 * 60 * 1000;
const endless = Number.MAX_SAFE_INTEGER;

export const hashOf = (secret: string) => createHash('sha256').update(secret).digest('base64url');

const isSame = (given: Buffer, expected: Buffer) => given.length === expected.length && timingSafeEqual(given, expected);

/**
 * Sessions (refresh and access tokens): a device keeps a secret until its session ends, and exchanges it for short-lived tokens, which go
 * with each request. Only the secret's hash is stored.
 */
export class Sessions {
  private readonly business: Business;
  private readonly key: Buffer;
  private readonly owner: StatementSync;
  private readonly onEnd: ((uid: string) => void)[] = [];

  constructor(business: Business) {
    const { db } = business;
    this.business = business;
    db.exec(`
      CREATE TABLE IF NOT EXISTS account_sessions (
        id TEXT PRIMARY KEY,
        secret TEXT NOT NULL UNIQUE,
        uid TEXT NOT NULL REFERENCES accounts (uid) ON DELETE CASCADE,
        seen INTEGER NOT NULL
      ) STRICT;
      CREATE INDEX IF NOT EXISTS account_sessions_of ON account_sessions (uid);
      CREATE TABLE IF NOT EXISTS account_key (key BLOB NOT NULL) STRICT;
      INSERT INTO account_key SELECT randomblob(32) WHERE NOT EXISTS (SELECT 1 FROM account_key);`);
    this.key = Buffer.from(db.prepare('SELECT key FROM account_key').get()!['key'] as Uint8Array);
    this.owner = db.prepare('SELECT uid FROM account_sessions WHERE id = ?');
  }

  async start(uid: string) {
    const { db, documents } = this.business;
    const id = newId();
    const secret = randomBytes(32).toString('base64url');
    await documents.write(this.activity(uid), () => {
      db.prepare('DELETE FROM account_sessions WHERE seen < ?').run(this.now() - quietDays * day);
      db.prepare('INSERT INTO account_sessions (id, secret, uid, seen) VALUES (?, ?, ?, ?)').run(id, hashOf(secret), uid, this.now());
    });
    return { secret, ...this.token(id) };
  }

  /** A token that works until this session is deleted, for an app. `first` runs in the same transaction. */
  async startEndless(uid: string, first: () => void): Promise<string> {
    const { db, documents } = this.business;
    const id = newId();
    await documents.write([], () => {
      first();
      const never = randomBytes(32).toString('base64url');
      db.prepare('INSERT INTO account_sessions (id, secret, uid, seen) VALUES (?, ?, ?, ?)').run(id, never, uid, endless);
    });
    return this.signed(id, endless);
  }

  /** A fresh token, or null when the session has ended. */
  async renew(secret: string) {
    const { db, documents } = this.business;
    const found = db.prepare('SELECT id, uid, seen FROM account_sessions WHERE secret = ?').get(hashOf(secret));
    const session = found as { id: string; uid: string; seen: number } | undefined;
    if (!session || session.seen < this.now() - quietDays * day) return null;
    if (session.seen < this.now() - day) {
      await documents.write([], () => db.prepare('UPDATE account_sessions SET seen = ? WHERE id = ?').run(this.now(), session.id));
    }
    await documents.write(this.activity(session.uid));
    return { uid: session.uid, ...this.token(session.id) };
  }

  /** Updates the person's `lastActive` once a day. */
  private activity(uid: string): Write[] {
    const person = this.business.documents.read(`users/${uid}`);
    const isKnown = person?.['lastActive'] > new Date(this.now() - day);
    return person && !isKnown ? [{ type: 'update', path: `users/${uid}`, changes: [['lastActive', new Date(this.now())]] }] : [];
  }

  /** `tokens` are those by which push messages have reached the device: whoever has it next doesn't read them. */
  async end(secret: string, tokens: readonly string[] = []) {
    const { db, documents } = this.business;
    const uid = db.prepare('SELECT uid FROM account_sessions WHERE secret = ?').get(hashOf(secret))?.['uid'] as string | undefined;
    if (!uid) return;
    await documents.write(forgetting(documents, uid, tokens), () =>
      db.prepare('DELETE FROM account_sessions WHERE secret = ?').run(hashOf(secret)),
    );
    this.tellEnd(uid);
  }

  follow = (run: (uid: string) => void) => void this.onEnd.push(run);

  tellEnd(uid: string) {
    for (const run of this.onEnd) run(uid);
  }

  /** The session of a valid token. `evenLate`: also of one that has expired, which gives nobody any rights. */
  read(token: string, evenLate = false): string | null {
    const [id = '', expires = '', signature = ''] = token.split('.');
    if (!this.isSigned(`${id}.${expires}`, signature) || (!evenLate && Number(expires) < this.now())) return null;
    return id;
  }

  /** The owner of a session, or null after its end. */
  uidOf = (id: string) => (this.owner.get(id)?.['uid'] as string | undefined) ?? null;

  /** What a device keeps after somebody has signed in there, to be known at the next sign-in: to this account, and as one of ours. */
  device(uid: string, id = newId()): string {
    return [id, this.sign(`device ${id} ${uid}`).toString('base64url'), this.sign(`known device ${id}`).toString('base64url')].join('.');
  }

  /** Finds out whether one of these is from an earlier sign-in, to this account or else (`isOwn` false) to any other. Gives its id. */
  knownDevice(uid: string | undefined, devices: readonly string[]): KnownDevice | null {
    const parts = devices.map((device) => device.split('.'));
    const own = parts.find(([id, signature]) => uid && this.isSigned(`device ${id} ${uid}`, signature));
    // Those of earlier versions have no third part
    const known = own ?? parts.find(([id, , signature]) => this.isSigned(`known device ${id}`, signature));
    return known ? { id: known[0]!, isOwn: known === own } : null;
  }

  private token(id: string) {
    return { token: this.signed(id, this.now() + (tokenMinutes + spareMinutes) * 60_000), minutes: tokenMinutes };
  }

  private signed(id: string, expires: number) {
    const text = `${id}.${expires}`;
    return `${text}.${this.sign(text).toString('base64url')}`;
  }

  private isSigned = (text: string, signature = '') => isSame(Buffer.from(signature, 'base64url'), this.sign(text));

  private sign = (text: string) => createHmac('sha256', this.key).update(text).digest();

  private now = () => this.business.clock.now().getTime();
}
