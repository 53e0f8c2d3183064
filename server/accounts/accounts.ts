import { randomBytes } from 'node:crypto';
import { type Data, newId, type Write } from '#domain/documents';
import { appMark } from '#domain/library/apps';
import { isManager, roleIds } from '#domain/roles';
import { newRoleMembership } from '#domain/segments';
import { type Accounts, type Business, type Call, type Caller, CallError, type Message, type TimedLink } from '../business.ts';
import { historyEntry } from '../history.ts';
import { Limits, tooMany } from '../rate-limit.ts';
import { forgettingAll } from '../messages/devices.ts';
import { afterAccountDeleted } from './after-account-deleted.ts';
import { addressChangedMail, closedMail, confirmAddressMail, passwordLink, passwordMail } from './mails.ts';
import { mustBeRun } from './last-manager.ts';
import { type HashCost, hashPassword, passwordFits, passwordMissing, shortestPassword } from './passwords.ts';
import { hashOf, Sessions } from './sessions.ts';

const hour = 60 * 60 * 1000;
/** How many hours the links in mails work. A first password may take a week. */
const codeHours = { password: 1, firstPassword: 7 * 24, address: 3 * 24, signUp: 24 };
/** Mails that people ask for, to any address that they type. */
export const mailLimits = {
  toAddress: { most: 5, minutes: 60 },
  /** Counts for the account, whichever address it has. */
  fromAccount: { most: 10, minutes: 60 },
};
/** For so long a mail server may be down. The hours of a link begin when its mail leaves. */
const longestWay = 25;

/** A person can have any number of records. Everybody else waits while so many are deleted. */
const deletedAtOnce = 200;

/** How often somebody may mistype their own password. */
const confirmations = { most: 10, minutes: 15 };
/** Tells the app to ask for it. */
const passwordNeeded = { passwordNeeded: true };

type CodePurpose = 'password' | 'address' | 'sign-up';

interface Row {
  uid: string;
  email: string;
  password: string | null;
  email_verified: number;
}

export const cleanEmail = (email: string) => email.trim().toLowerCase();

/** In the place of an address. Nobody can type it as one: those are looked up in small letters. */
const appName = (name: string) => `App ${name}`;

const usedCode = () => new CallError(410, 'This link has been used before, or it is too old. Please ask for a new one in the app.');

export const notAnEmail = "That doesn't look like an email address. Please check it.";
export const looksLikeEmail = (email: string) =>
  email.length <= 254 && /^[^\s@<>(),;:"]+@[^\s@<>(),;:"]+\.[^\s@<>(),;:".]{2,}$/.test(email);

/** In the record of somebody who had none, and has an account now. */
export const admitted = { noAuth: false, passwordUnknown: true, validatedEmail: false };

/** User accounts (authentication). Not in the document database, so that no query can reach a password's hash. */
export class BusinessAccounts implements Accounts {
  readonly sessions: Sessions;
  private readonly business: Business;
  private readonly cost: HashCost;
  /** Hashed when the address is unknown, so that the answer takes as long as with a known one (timing attack). */
  private readonly nobodysPassword: Promise<string>;
  private readonly runsBeforeDelete: ((uid: string) => Promise<void>)[] = [];
  readonly tries: Limits;

  constructor(business: Business) {
    this.business = business;
    this.tries = new Limits(business.clock);
    // Tests use a cheap hash.
    this.cost = { work: business.settings.dataDir === null ? 4 : 15 };
    this.nobodysPassword = hashPassword('nobody', this.cost);
    business.db.exec(`
      CREATE TABLE IF NOT EXISTS accounts (
        uid TEXT PRIMARY KEY,
        email TEXT NOT NULL UNIQUE,
        password TEXT,
        email_verified INTEGER NOT NULL DEFAULT 0
      ) STRICT;
      CREATE TABLE IF NOT EXISTS account_codes (
        code TEXT PRIMARY KEY,
        uid TEXT NOT NULL REFERENCES accounts (uid) ON DELETE CASCADE,
        purpose TEXT NOT NULL,
        expires INTEGER NOT NULL
      ) STRICT;`);
    this.sessions = new Sessions(business);
    // A reaction, so that pictures are deleted even if the process ends in between.
    const { documents } = business;
    afterAccountDeleted({ accounts: this, documents }, 'files of a deleted person', (uid) => business.files.deleteUnder(`users/${uid}/`));
    afterAccountDeleted({ accounts: this, documents }, 'what a deleted person had', (uid) => this.deleteBelow(uid));
  }

  create = (account: Parameters<Accounts['create']>[0]): Promise<string> => this.make(account);

  /** An app that gets no answer tries again with the same `attempt`, and gets the account that the first try has made. */
  async signUp(
    { attempt, ...account }: { email: string; password: string; record: Data; attempt: string | null },
    from: string,
  ): Promise<string> {
    const { email, password } = account;
    const note = (uid: string) => attempt && this.keepCode(attempt, uid, 'sign-up', codeHours.signUp);
    try {
      return await this.make(account, from, note);
    } catch (error) {
      const made = attempt && this.whoHas(attempt, 'sign-up');
      if (!made || made.email !== cleanEmail(email) || !(await this.check(email, password, from))) throw error;
      return made.uid;
    }
  }

  /** `also` runs in the same transaction. */
  private async make(
    { email, password, record, roles = [] }: Parameters<Accounts['create']>[0],
    from?: string,
    also?: (uid: string) => void,
  ): Promise<string> {
    const address = this.goodEmail(email);
    const hash = password === undefined ? null : await this.goodPassword(password, from, address);
    const uid = newId();
    const own = { id: uid, uid, email: address, signedUp: this.business.clock.now() };
    const writes: Write[] = [
      { type: 'set', path: `users/${uid}`, data: { stripeCustomerId: null, activeLocation: null, ...record, ...own } },
      ...roles.map((role): Write => ({ type: 'set', path: `users/${uid}/groups/${role}`, data: newRoleMembership(role) })),
    ];
    await this.business.documents.write(writes, () => {
      this.mustBeFree(address);
      this.business.db.prepare('INSERT INTO accounts (uid, email, password) VALUES (?, ?, ?)').run(uid, address, hash);
      also?.(uid);
    });
    return uid;
  }

  apps = () => {
    const found = this.business.db.prepare('SELECT uid, email FROM accounts WHERE uid GLOB ? ORDER BY email').all(`${appMark}*`);
    return found.map(({ uid, email }) => ({ uid: uid as string, name: (email as string).slice(appName('').length) }));
  };

  letAppIn = (uid: string, name: string): Promise<string> =>
    this.sessions.startEndless(uid, () => {
      if (this.byId(uid))
        throw new CallError(409, `"${name}" has a key already. To replace it, take it back first: npm run library-end -- "${name}"`);
      this.admit(uid, appName(name));
    });

  /** Returns the uid if address and password are right. */
  async check(email: string, password: string, from: string): Promise<string | null> {
    const address = cleanEmail(email);
    const row = this.row('email', address);
    const fits = await passwordFits(password, row?.password ?? (await this.nobodysPassword), from, address);
    return row?.password && fits ? row.uid : null;
  }

  async confirm({ caller, body }: Call) {
    const { uid } = caller!;
    const password: unknown = body['password'];
    if (typeof password !== 'string') throw new CallError(403, passwordMissing, passwordNeeded);
    if (!this.tries.take(uid, confirmations)) throw tooMany();
    if (!(await this.check(this.byId(uid)!.email, password, uid))) {
      throw new CallError(403, "That password isn't right.", passwordNeeded);
    }
    this.tries.giveBack(uid);
  }

  find = (email: string) => this.summary(this.row('email', cleanEmail(email)));

  byId = (uid: string) => this.summary(this.row('uid', uid));

  /** Whether another mail with a link may go there because this person wants it. */
  mayAskForMail = (uid: string, email: string) =>
    this.tries.take(`mail from ${uid}`, mailLimits.fromAccount) && this.tries.take(`mail to ${cleanEmail(email)}`, mailLimits.toAddress);

  /** `isTaken`: somebody else got in, and has to stay out, also where the address is right already. */
  async changeEmail(uid: string, email: string, { isTold = true, isTaken = false } = {}) {
    const address = this.goodEmail(email);
    const { db, documents } = this.business;
    const account = this.row('uid', uid);
    const record = documents.read(`users/${uid}`);
    if (!account && !record?.['noAuth']) throw new CallError(404, 'This account no longer exists.');
    const isSame = account?.email === address;
    if (isSame && !isTaken) return;
    // Don't recreate a record that staff have deleted.
    const changes = record && {
      email: address,
      validatedEmail: false,
      ...(!account && admitted),
      ...(isTaken && { passwordUnknown: true }),
    };
    const writes: Write[] = changes ? [{ type: 'update', path: `users/${uid}`, changes: Object.entries(changes) }] : [];
    await documents.write([...writes, ...(isTaken ? forgettingAll(documents, uid) : [])], () => {
      if (!isSame) this.mustBeFree(address);
      // Two may do this at once
      if (!account && !this.row('uid', uid)) return this.admit(uid, address);
      const isInvited = !account?.password && !!db.prepare("SELECT 1 FROM account_codes WHERE uid = ? AND purpose = 'password'").get(uid);
      db.prepare('UPDATE accounts SET email = ?, email_verified = 0 WHERE uid = ?').run(address, uid);
      db.prepare('DELETE FROM account_codes WHERE uid = ?').run(uid);
      // Whoever has had the account hears of it at the address that they can still read
      if (account?.password && !isSame) void this.business.outbox.send(addressChangedMail(this.business, account));
      if (isTaken) this.close(uid);
      const reader = { email: address, hasPassword: false };
      if (isTaken) this.link(uid, 'password', codeHours.firstPassword, (code) => closedMail(this.business, reader, code));
      else if (isTold && isInvited)
        this.link(uid, 'password', codeHours.firstPassword, (code) => passwordMail(this.business, reader, code));
      else if (isTold) this.link(uid, 'address', codeHours.address, (code) => confirmAddressMail(this.business, reader, code));
    });
    if (isTaken) this.sessions.tellEnd(uid);
  }

  /** To everybody who is in, and to who knows the password. */
  private close(uid: string) {
    const { db } = this.business;
    if (isManager(this.rolesOf(uid))) mustBeRun(this.business, uid);
    db.prepare('UPDATE accounts SET password = NULL WHERE uid = ?').run(uid);
    db.prepare('DELETE FROM account_sessions WHERE uid = ?').run(uid);
  }

  admit = (uid: string, email: string) => void this.business.db.prepare('INSERT INTO accounts (uid, email) VALUES (?, ?)').run(uid, email);

  linkSent({ code, hours }: TimedLink) {
    const ends = this.business.clock.now().getTime() + hours * hour;
    this.business.db.prepare('UPDATE account_codes SET expires = ? WHERE code = ?').run(ends, code);
  }

  beforeDelete = (run: (uid: string) => Promise<void>) => void this.runsBeforeDelete.push(run);

  async delete(uid: string, by = uid) {
    const { clock, db, documents } = this.business;
    const roles = this.rolesOf(uid);
    if (isManager(roles)) mustBeRun(this.business, uid);
    for (const run of this.runsBeforeDelete) await run(uid);
    const record = documents.read(`users/${uid}`);
    // Another who runs the business may go at the same moment, and a guard judges that
    const given = roles.map((role): Write => ({ type: 'delete', path: `users/${uid}/groups/${role}` }));
    const noted = by === uid ? [] : [historyEntry(`users/${uid}`, { by, at: clock.now(), operation: 'delete' })];
    await documents.write([{ type: 'delete', path: `users/${uid}` }, ...noted, ...given, ...this.nextBelow(uid)], () =>
      db.prepare('DELETE FROM accounts WHERE uid = ?').run(uid),
    );
    this.sessions.tellEnd(uid);
    // Otherwise a reaction does
    if (!record) await this.deleteBelow(uid);
  }

  private nextBelow = (uid: string) =>
    this.business.documents.below(`users/${uid}`, deletedAtOnce).map((path): Write => ({ type: 'delete', path }));

  private async deleteBelow(uid: string) {
    for (let next = this.nextBelow(uid); next.length > 0; next = this.nextBelow(uid)) await this.business.documents.write(next);
  }

  /** Doesn't reveal whether the account exists. */
  async sendPasswordReset(email: string) {
    const account = this.find(email);
    if (!account) return;
    const hours = account.hasPassword ? codeHours.password : codeHours.firstPassword;
    await this.sendLink(account.uid, 'password', hours, (code) => passwordMail(this.business, account, code));
  }

  /** For whoever runs this app: the way back without a mail. */
  async passwordLink(email: string): Promise<string> {
    const account = this.find(email);
    if (!account) {
      const reason = email ? `There is no account "${cleanEmail(email)}".` : 'Say whose, as in npm run password -- me@example.com.';
      throw new CallError(
        404,
        `${reason} These may do everything: ${this.managers()
          .map((uid) => this.byId(uid)!.email)
          .join(', ')}`,
      );
    }
    let code = '';
    await this.business.documents.write([], () => void (code = this.newCode(account.uid, 'password', codeHours.password)));
    return passwordLink(this.business, code);
  }

  managers(): string[] {
    const { documents } = this.business;
    const where = [{ field: 'id', op: 'in' as const, value: roleIds.filter((role) => isManager([role])) }];
    const uids = documents.paths({ collection: 'groups', group: true, where, order: [] }).map((path) => path.split('/')[1]!);
    return [...new Set(uids)].filter((uid) => this.byId(uid));
  }

  async sendInvitation(uid: string) {
    const account = this.byId(uid);
    if (!account) return;
    // Also where staff have chosen a password for them
    const reader = { ...account, hasPassword: false };
    await this.sendLink(uid, 'password', codeHours.firstPassword, (code) => passwordMail(this.business, reader, code));
  }

  async sendVerification(uid: string) {
    const account = this.byId(uid);
    if (!account) throw new CallError(404, 'This account no longer exists.');
    await this.sendLink(uid, 'address', codeHours.address, (code) => confirmAddressMail(this.business, account, code));
  }

  /** The account that a mailed code belongs to, while it is valid. */
  whoHas(code: string, purpose: CodePurpose) {
    const found = this.business.db
      .prepare('SELECT uid FROM account_codes WHERE code = ? AND purpose = ? AND expires > ?')
      .get(hashOf(code), purpose, this.business.clock.now().getTime());
    return found ? this.byId(found['uid'] as string) : null;
  }

  /** Sets the password that goes with a code, and ends every session. */
  async setPassword(code: string, password: string) {
    const hash = await this.goodPassword(password);
    const { db, documents } = this.business;
    const uid = this.whoHas(code, 'password')?.uid;
    const unknown = documents.read(`users/${uid}`)?.['passwordUnknown'] === true;
    const known: Write[] = unknown ? [{ type: 'update', path: `users/${uid}`, changes: [['passwordUnknown', false]] }] : [];
    // What is sent to this person stays between them and the business, also if somebody else has one of their phones
    await documents.write([...known, ...(uid ? forgettingAll(documents, uid) : [])], () => {
      if (!uid || !this.whoHas(code, 'password')) throw usedCode();
      // The code proves that the address is theirs.
      db.prepare('UPDATE accounts SET password = ?, email_verified = 1 WHERE uid = ?').run(hash, uid);
      db.prepare("DELETE FROM account_codes WHERE uid = ? AND purpose = 'password'").run(uid);
      db.prepare('DELETE FROM account_sessions WHERE uid = ?').run(uid);
    });
    if (!uid) return;
    this.sessions.tellEnd(uid);
    // Only now: open apps answer a change in the record with calls, for which they have no session any more
    await this.tellConfirmed(uid);
  }

  async confirmAddress(code: string) {
    const { db, documents } = this.business;
    const uid = this.whoHas(code, 'address')?.uid;
    await documents.write([], () => {
      const account = this.whoHas(code, 'address');
      if (!account) throw usedCode();
      db.prepare('UPDATE accounts SET email_verified = 1 WHERE uid = ?').run(account.uid);
      db.prepare("DELETE FROM account_codes WHERE uid = ? AND purpose = 'address'").run(account.uid);
    });
    if (uid) await this.tellConfirmed(uid);
  }

  /** For staff, who read in the record whether the address is this person's. */
  private async tellConfirmed(uid: string) {
    const path = `users/${uid}`;
    const { documents } = this.business;
    if (!documents.read(path) || !this.byId(uid)?.emailVerified) return;
    await documents.write([{ type: 'merge', path, data: { validatedEmail: true } }]);
  }

  caller = (token: string | null | undefined) => this.holder(token)();

  /** Whose turn it is. A token that has expired still tells this, and gives no rights. */
  turnOf = (token: string | undefined) => this.ownerOf(token ? this.sessions.read(token, true) : null);

  holder(token: string | null | undefined) {
    const session = token ? this.sessions.read(token) : null;
    return () => this.ownerOf(session);
  }

  private ownerOf(session: string | null): Caller | null {
    const uid = session && this.sessions.uidOf(session);
    return uid ? { uid, roles: this.rolesOf(uid) } : null;
  }

  onSessionEnd = (run: (uid: string) => void) => this.sessions.follow(run);

  rolesOf = (uid: string) => roleIds.filter((role) => this.business.documents.read(`users/${uid}/groups/${role}`));

  private sendLink = (...link: Parameters<BusinessAccounts['link']>) => this.business.documents.write([], () => this.link(...link));

  /** Needs a transaction. */
  private link(uid: string, purpose: CodePurpose, hours: number, mail: (code: string) => Extract<Message, { kind: 'email' }>) {
    const code = this.newCode(uid, purpose, hours + longestWay);
    void this.business.outbox.send({ ...mail(code), link: { code: hashOf(code), hours } });
  }

  private newCode(uid: string, purpose: CodePurpose, hours: number): string {
    // Letters and digits only: many mail programs leave a "-" out of a link that ends with it
    const code = randomBytes(24).toString('hex');
    this.keepCode(code, uid, purpose, hours);
    return code;
  }

  private keepCode(code: string, uid: string, purpose: CodePurpose, hours: number) {
    const { db, clock } = this.business;
    const now = clock.now().getTime();
    db.prepare('DELETE FROM account_codes WHERE expires < ?').run(now);
    db.prepare('INSERT OR REPLACE INTO account_codes (code, uid, purpose, expires) VALUES (?, ?, ?, ?)').run(
      hashOf(code),
      uid,
      purpose,
      now + hours * hour,
    );
  }

  private row = (key: 'uid' | 'email', value: string) =>
    this.business.db.prepare(`SELECT * FROM accounts WHERE ${key} = ?`).get(value) as Row | undefined;

  private summary = (row: Row | undefined) =>
    row ? { uid: row.uid, email: row.email, emailVerified: row.email_verified === 1, hasPassword: row.password !== null } : null;

  private goodEmail(email: string) {
    const address = cleanEmail(email);
    if (!looksLikeEmail(address)) throw new CallError(400, notAnEmail);
    return address;
  }

  private async goodPassword(password: string, from?: string, email?: string) {
    if (password.length < shortestPassword)
      throw new CallError(400, `Please choose a password of at least ${shortestPassword} characters.`);
    return hashPassword(password, this.cost, from, email);
  }

  private mustBeFree(address: string) {
    if (this.row('email', address))
      throw new CallError(409, 'There is already an account with this email address. Try signing in instead.');
  }
}
