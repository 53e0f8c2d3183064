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

type Parts = Pick<Business, 'settings' | 'db' | 'documents' | 'maker'>;

interface Named {
  token: string;
  path: string;
  /** Whether its medium is gone. */
  released: number;
  /** Whether records of its owner name it, or any others. */
  own: boolean;
  others: boolean;
}

const unfinished = '.part';
/** Where files of members and staff lie that have become the business's. They go with the last record that names them. */
const kept = 'kept/';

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
    const isNew = !db.prepare("SELECT 1 FROM sqlite_schema WHERE name = 'file_storage'").get();
    this.storage = new Storage(db, settings.memberStorage, 'file_storage');
    if (isNew && has('payer')) this.#countApart();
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

  /** False where there is no such file in this folder. */
  async release(token: string, folder: string): Promise<boolean> {
    const file = this.find(token);
    if (!file?.path.startsWith(folder)) return false;
    const release = this.#db.prepare('UPDATE files SET released = 1 WHERE path = ?');
    await this.#business.documents.write([], () => void release.run(file.path));
    return true;
  }

  /** Up to version 6.1, files stayed when their medium was deleted. Later ones than the `last` may not have theirs yet. */
  async releaseEarlier(last: number): Promise<void> {
    const files = this.#db.prepare(
      "SELECT id, token, path FROM files WHERE id > ? AND id <= ? AND path GLOB 'users/*/media/*' ORDER BY id LIMIT 100",
    );
    const medium = this.#db.prepare('SELECT 1 FROM documents WHERE collection = ? AND instr(data, ?) > 0 LIMIT 1');
    for (let from = 0; ;) {
      const next = files.all(from, last) as { id: number; token: string; path: string }[];
      if (!next.length) return;
      from = next.at(-1)!.id;
      const lost: string[] = [];
      await inBatches(next, ({ token, path }) => {
        if (!medium.get(path.split('/', 3).join('/'), token)) lost.push(token);
      });
      for (const token of lost) await this.release(token, 'users/');
    }
  }

  async deleteReleased(): Promise<void> {
    await this.#deleteUnnamed(await this.#whoNames(`released OR path GLOB '${kept}*'`));
  }

  /** Makes those files in this folder the business's that records of others name. */
  async keepNamed(folder: string): Promise<void> {
    const name = withoutSlashes(folder);
    const found = await this.#whoNames('path >= ? AND path < ?', [`${name}/`, `${name}0`]);
    await this.keep(
      found.filter(({ others }) => others).map(({ token }) => token),
      folder,
    );
  }

  /** Looks again at what counts for somebody. What they have sent to others doesn't any more if it `isPaidFor`. */
  async makeRoom(payer: string, isPaidFor: boolean): Promise<void> {
    const found = await this.#whoNames('id IN (SELECT id FROM files WHERE payer = ? ORDER BY size DESC LIMIT 5000)', [payer], payer);
    await this.#deleteUnnamed(found);
    if (!isPaidFor) return;
    const sent = found.filter(({ others }) => others).map(({ path }) => path);
    const free = this.#db.prepare('UPDATE files SET payer = NULL WHERE path IN (SELECT value FROM json_each(?))');
    await this.#business.documents.write([], () => void free.run(JSON.stringify(sent)));
  }

  async #whoNames(condition: string, values: string[] = [], who = 'files'): Promise<Named[]> {
    const which = `SELECT token, path, released FROM files WHERE path IN (SELECT path FROM files WHERE ${condition})`;
    const rows = this.#db.prepare(which).all(...values) as Pick<Named, 'token' | 'path' | 'released'>[];
    if (!rows.length) return [];
    const owner = (path: string) => /^users\/[^/]+/.exec(path)?.[0] ?? 'files';
    const { own, others } = await this.#business.documents.findFileNames(new Map(rows.map(({ token, path }) => [token, owner(path)])), who);
    // A replaced file has several addresses
    return [...Map.groupBy(rows, ({ path }) => path)].map(([path, its]) => ({
      token: its[0]!.token,
      path,
      released: Math.max(...its.map(({ released }) => released)),
      own: its.some(({ token }) => own.has(token)),
      others: its.some(({ token }) => others.has(token)),
    }));
  }

  async #deleteUnnamed(found: readonly Named[]) {
    const gone = found
      .filter(({ path, released, own, others }) => (released || path.startsWith(kept)) && !own && !others)
      .map(({ path }) => path);
    if (gone.length)
      await this.#discard('DELETE FROM files WHERE path IN (SELECT value FROM json_each(?)) RETURNING token', JSON.stringify(gone));
  }

  /** Up to version 6.1, files counted together with records. */
  #countApart() {
    void this.#business.documents.write([], () =>
      this.#db.exec(`
        DROP TRIGGER IF EXISTS files_removed;
        DROP TRIGGER IF EXISTS files_changed;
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

/** Detects the file's type from its content. Sound-only files look like videos, so there the sender's type counts. */
async function knownType(file: string, sent: string): Promise<string> {
  const named = /^[\w.+-]+\/[\w.+-]+$/.exec(sent.split(';')[0].trim().toLowerCase())?.[0] ?? 'application/octet-stream';
  const found = (await fileTypeFromFile(file).catch(() => undefined))?.mime;
  const sameFormat = found?.split('/')[1] === named.split('/')[1];
  return !found || sameFormat || (found === 'application/xml' && named === 'image/svg+xml') ? named : found;
}
