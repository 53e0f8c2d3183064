import { fileTypeFromFile } from 'file-type';
import { randomBytes } from 'node:crypto';
import { createWriteStream, mkdirSync, mkdtempSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { pipeline } from 'node:stream/promises';
import { lastSegment, withoutSlashes } from '#domain/paths';
import type { Business } from '../business.ts';
import { inBatches } from '../in-batches.ts';
import { Storage } from '../storage.ts';

/** A stored file. The token is its public address and its name on disk; its path is neither. */
export interface StoredFile {
  token: string;
  path: string;
  type: string;
}

type Parts = Pick<Business, 'settings' | 'clock' | 'db' | 'documents' | 'maker'>;

interface Named {
  token: string;
  path: string;
  /** Whether its medium is gone. */
  released: number;
  /** Whether records of its owner name it, or any others. */
  own: boolean;
  others: boolean;
  /** Since when no record has named it, as far as anybody has looked. */
  unnamed: number | null;
}

const unfinished = '.part';
/** Where files of members and staff lie that have become the business's. They go with the last record that names them. */
const kept = 'kept/';
/** So many files are changed in one go. */
const atOnce = 500;
/**
 * So many milliseconds a file stays that no record names. Its address may still be in a page that somebody is editing, on a phone without a
 * connection or in a mail, and come back with "Revert".
 */
const grace = 30 * 24 * 60 * 60 * 1000;

export class FileStore {
  readonly folder: string;
  readonly storage: Storage;
  readonly #business: Parts;
  readonly #db: DatabaseSync;

  constructor(business: Parts) {
    const { db, settings } = business;
    const { dataDir } = settings;
    this.#business = business;
    this.#db = db;
    this.folder = dataDir === null ? mkdtempSync(join(tmpdir(), 'business-files-')) : join(dataDir, 'files');
    mkdirSync(this.folder, { recursive: true });
    db.exec(`
      CREATE TABLE IF NOT EXISTS files (
        id INTEGER PRIMARY KEY,
        path TEXT NOT NULL,
        token TEXT NOT NULL UNIQUE,
        type TEXT NOT NULL
      );
      CREATE INDEX IF NOT EXISTS files_by_path ON files (path, id);
      CREATE TABLE IF NOT EXISTS files_address (start TEXT NOT NULL);
    `);
    const has = (column: string) =>
      db
        .prepare('PRAGMA table_info(files)')
        .all()
        .some(({ name }) => name === column);
    for (const column of ['size', 'released'])
      if (!has(column)) db.exec(`ALTER TABLE files ADD COLUMN ${column} INTEGER NOT NULL DEFAULT 0`);
    if (!has('unnamed')) db.exec('ALTER TABLE files ADD COLUMN unnamed INTEGER');
    this.storage = new Storage(db, settings.memberStorage, 'file_storage');
    const countsWithRecords = "SELECT 1 FROM sqlite_schema WHERE name = 'files_removed' AND instr(sql, 'UPDATE storage ')";
    if (db.prepare(countsWithRecords).get()) this.#countApart();
    this.storage.count('files', (row) => `${row}.size + octet_length(${row}.path)`);
    db.exec('CREATE INDEX IF NOT EXISTS files_by_payer ON files (payer) WHERE payer IS NOT NULL');
    this.#tidy();
  }

  /** Resolves when the file is on disk. A failed upload leaves nothing behind. */
  async save(path: string, type: string, content: AsyncIterable<Uint8Array>, payer: string | null = null): Promise<StoredFile> {
    const token = randomBytes(24).toString('base64url');
    const place = join(this.folder, token);
    const file = { token, path, type };
    try {
      const written = createWriteStream(place + unfinished, { flags: 'wx', flush: true });
      await pipeline(content, written);
      file.type = await knownType(place + unfinished, type);
      await rename(place + unfinished, place);
      const insert = this.#db.prepare('INSERT INTO files (path, token, type, size, payer) VALUES (?, ?, ?, ?, ?)');
      await this.#business.documents.write([], () => {
        this.#db.prepare('UPDATE files SET released = 0, unnamed = NULL WHERE path = ?').run(path);
        insert.run(path, token, file.type, written.bytesWritten, payer);
        this.storage.add(payer, written.bytesWritten + Buffer.byteLength(path));
      });
    } catch (error) {
      await Promise.all([rm(place, { force: true }), rm(place + unfinished, { force: true })]);
      throw error;
    }
    const older = 'UPDATE files SET size = 0 WHERE path = ?1 AND id < (SELECT id FROM files WHERE token = ?2) RETURNING token';
    await this.#discard(older, path, token);
    return file;
  }

  /** Also finds a file by its earlier addresses, which old pages may still use. */
  find(token: string): StoredFile | null {
    const newest = 'SELECT token, path, type FROM files WHERE path = (SELECT path FROM files WHERE token = ?) ORDER BY id DESC LIMIT 1';
    return (this.#db.prepare(newest).get(token) as StoredFile | undefined) ?? null;
  }

  async delete(path: string): Promise<void> {
    await this.#discard('DELETE FROM files WHERE path = ? RETURNING token', path);
  }

  async release(token: string, folder: string): Promise<void> {
    const file = this.find(token);
    if (!file?.path.startsWith(folder)) return;
    await this.#run('UPDATE files SET released = 1 WHERE path = ?', file.path);
  }

  /** Up to version 6.1, files stayed when their medium was deleted. Later ones than the `last` may not have theirs yet. */
  async releaseEarlier(last: number): Promise<void> {
    // What staff have uploaded counts for nobody, and may be shown elsewhere
    const files = this.#db.prepare(
      `SELECT id, token, path FROM files
        WHERE id > ? AND id <= ? AND payer IS NOT NULL AND path GLOB 'users/*/media/*' ORDER BY id LIMIT 100`,
    );
    const medium = this.#db.prepare('SELECT 1 FROM documents WHERE collection = ? AND instr(data, ?) > 0 LIMIT 1');
    for (let from = 0; ;) {
      const next = files.all(from, last) as { id: number; token: string; path: string }[];
      if (!next.length) return;
      from = next.at(-1)!.id;
      const lost: typeof next = [];
      await inBatches(next, (file) => {
        if (!medium.get(file.path.split('/', 3).join('/'), file.token)) lost.push(file);
      });
      await this.#change('UPDATE files SET released = 1 WHERE path IN (SELECT value FROM json_each(?))', lost);
    }
  }

  async deleteReleased(): Promise<void> {
    const { found, last } = await this.#whoNames(`released OR path GLOB '${kept}*'`);
    const now = this.#business.clock.now().getTime();
    const [named, unnamed] = [found.filter(isNamed), found.filter((file) => !isNamed(file))];
    await this.#change(
      'UPDATE files SET unnamed = NULL WHERE path IN (SELECT value FROM json_each(?))',
      named.filter((file) => file.unnamed !== null),
    );
    await this.#change(
      `UPDATE files SET unnamed = ${now} WHERE path IN (SELECT value FROM json_each(?))`,
      unnamed.filter((file) => file.unnamed === null),
    );
    await this.#deleteUnchanged(
      unnamed.filter((file) => file.unnamed !== null && file.unnamed <= now - grace),
      last,
    );
  }

  /** Makes those files in this folder the business's that records of others name. */
  async keepNamed(folder: string): Promise<void> {
    const name = withoutSlashes(folder);
    const { found } = await this.#whoNames('path >= ? AND path < ?', [`${name}/`, `${name}0`]);
    await this.keep(
      found.filter(({ others }) => others).map(({ token }) => token),
      folder,
    );
  }

  /**
   * Looks again at what counts for somebody. Media that they have deleted go at once. What they have sent to others doesn't count any more if
   * it `isPaidFor`, or if those have deleted it.
   */
  async makeRoom(payer: string, isPaidFor: boolean): Promise<void> {
    const condition = 'id IN (SELECT id FROM files WHERE payer = ? ORDER BY size DESC LIMIT 5000)';
    const { found, last } = await this.#whoNames(condition, [payer], payer);
    const isSent = ({ path }: Named) => path.startsWith(kept);
    await this.#deleteUnchanged(
      found.filter((file) => file.released && !isSent(file) && !isNamed(file)),
      last,
    );
    await this.#change(
      'UPDATE files SET payer = NULL WHERE path IN (SELECT value FROM json_each(?))',
      found.filter((file) => (file.others ? isPaidFor : isSent(file) && !file.own)),
    );
  }

  /** `last` is the newest file that there was when the search began. */
  async #whoNames(condition: string, values: string[] = [], who = 'files'): Promise<{ found: Named[]; last: number }> {
    const last = Number(this.#db.prepare('SELECT max(id) AS last FROM files').get()!['last']);
    const which = `SELECT token, path, released, unnamed FROM files WHERE path IN (SELECT path FROM files WHERE ${condition})`;
    const rows = this.#db.prepare(which).all(...values) as Pick<Named, 'token' | 'path' | 'released' | 'unnamed'>[];
    if (!rows.length) return { found: [], last };
    const owner = (path: string) => /^users\/[^/]+/.exec(path)?.[0] ?? 'files';
    const { own, others } = await this.#business.documents.findFileNames(new Map(rows.map(({ token, path }) => [token, owner(path)])), who);
    // A replaced file has several addresses
    const found = [...Map.groupBy(rows, ({ path }) => path)].map(([path, its]) => ({
      token: its[0]!.token,
      path,
      released: Math.max(...its.map(({ released }) => released)),
      unnamed: its[0]!.unnamed,
      own: its.some(({ token }) => own.has(token)),
      others: its.some(({ token }) => others.has(token)),
    }));
    return { found, last };
  }

  /** In parts, between which others are answered. */
  async #change(sql: string, files: readonly Pick<Named, 'path'>[], run = (paths: string) => this.#run(sql, paths)) {
    for (let at = 0; at < files.length; at += atOnce) await run(JSON.stringify(files.slice(at, at + atOnce).map(({ path }) => path)));
  }

  /** Without those that were replaced since the search began. */
  async #deleteUnchanged(files: readonly Named[], last: number) {
    const isReplaced = `EXISTS (SELECT 1 FROM files AS newer WHERE newer.path = files.path AND newer.id > ${last})`;
    const sql = `DELETE FROM files WHERE path IN (SELECT value FROM json_each(?)) AND NOT ${isReplaced} RETURNING token`;
    await this.#change(sql, files, (paths) => this.#discard(sql, paths));
  }

  /** Up to version 6.1, files counted together with records. */
  #countApart() {
    void this.#business.documents.write([], () =>
      this.#db.exec(`
        DROP TRIGGER IF EXISTS files_removed;
        DROP TRIGGER IF EXISTS files_changed;
        DELETE FROM file_storage;
        INSERT INTO file_storage SELECT payer, sum(size + octet_length(path) + 200) FROM files WHERE payer IS NOT NULL GROUP BY payer;
        UPDATE storage SET bytes = bytes - (SELECT bytes FROM file_storage AS files WHERE files.uid = storage.uid)
          WHERE uid IN (SELECT uid FROM file_storage);`),
    );
  }

  async deleteUnder(folder: string): Promise<void> {
    const name = withoutSlashes(folder);
    // "0" is what follows "/" in the order of letters.
    await this.#discard('DELETE FROM files WHERE path >= ? AND path < ? RETURNING token', `${name}/`, `${name}0`);
  }

  /** Moves them out of their owner's folder. Each lies alone, so that nothing that is uploaded later takes its place. */
  async keep(tokens: readonly string[], folder: string): Promise<void> {
    const move = this.#db.prepare('UPDATE files SET path = ? WHERE path = ?');
    await this.#business.documents.write([], () => {
      for (const file of tokens.map((token) => this.find(token)))
        if (file?.path.startsWith(`${withoutSlashes(folder)}/`)) move.run(`kept/${file.token}/${lastSegment(file.path)}`, file.path);
    });
  }

  /** Replaces the old address of the business in all records when it moves to a new domain. */
  movedTo(start: string) {
    const before = this.#db.prepare('SELECT start FROM files_address').get()?.['start'];
    if (before === start) return;
    for (const table of before ? ['documents', 'maker_documents'] : []) {
      const move = `UPDATE ${table} SET data = replace(data, ?1, ?2), version = version + 1 WHERE instr(data, ?1) > 0`;
      this.#db.prepare(move).run(before!, start);
    }
    this.#business.documents.readAgain();
    this.#business.maker.readAgain();
    this.#db.exec('DELETE FROM files_address');
    this.#db.prepare('INSERT INTO files_address (start) VALUES (?)').run(start);
  }

  close() {
    if (this.#business.settings.dataDir === null) rmSync(this.folder, { recursive: true, force: true });
  }

  async #run(sql: string, ...values: string[]) {
    await this.#business.documents.write([], () => void this.#db.prepare(sql).run(...values));
  }

  async #discard(sql: string, ...values: string[]) {
    let gone: { token: string }[] = [];
    await this.#business.documents.write([], () => (gone = this.#db.prepare(sql).all(...values) as typeof gone));
    await Promise.all(gone.map(({ token }) => rm(join(this.folder, token), { force: true })));
  }

  /** After a crash: finishes completed uploads, deletes others. */
  #tidy() {
    for (const name of readdirSync(this.folder)) {
      if (!name.endsWith(unfinished)) continue;
      const token = name.slice(0, -unfinished.length);
      if (this.find(token)?.token === token) renameSync(join(this.folder, name), join(this.folder, token));
      else rmSync(join(this.folder, name));
    }
  }
}

const isNamed = ({ own, others }: Named) => own || others;

/** Detects the file's type from its content. Sound-only files look like videos, so there the sender's type counts. */
async function knownType(file: string, sent: string): Promise<string> {
  const named = /^[\w.+-]+\/[\w.+-]+$/.exec(sent.split(';')[0].trim().toLowerCase())?.[0] ?? 'application/octet-stream';
  const found = (await fileTypeFromFile(file).catch(() => undefined))?.mime;
  const sameFormat = found?.split('/')[1] === named.split('/')[1];
  return !found || sameFormat || (found === 'application/xml' && named === 'image/svg+xml') ? named : found;
}
