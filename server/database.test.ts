/*
 * Tests how the data folder is opened, locked and made smaller, on real files, since damage, room
 * and ownership show only there. Each test makes its own temporary folder and brings about one
 * situation, such as a crash, a full disk or a folder of another user. Two of them need special
 * rights and skip themselves without these. File sizes are read after a checkpoint, because in WAL
 * mode changes reach the database file only then.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import {
  chmodSync,
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { systemClock } from './clock.ts';
import { holdFolder, openDatabase } from './database.ts';
import { openDocuments } from './documents/documents.ts';
import { requiredIndexes } from './documents/required-indexes.ts';

/**
 * 4000 rows of 8000 hex digits make 32 million bytes, which is why the tests below expect more
 * than 30 million.
 */
const fill = `CREATE TABLE large (text);
  WITH RECURSIVE rows(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM rows LIMIT 4000) INSERT INTO large SELECT hex(zeroblob(4000)) FROM rows`;

test('what a crash has damaged is named at the next start, and an emptied file is no new business', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'damage-'));
  t.after(() => rmSync(folder, { recursive: true }));
  const first = openDatabase(join(folder, 'running'));
  const { documents } = openDocuments(first.db, systemClock);
  const note = (id: string) => ({ type: 'set' as const, path: `notes/${id}`, data: { text: `This is note ${id}.`, time: new Date() } });
  await documents.write(Array.from({ length: 2000 }, (_, i) => note(`n${i}`)));
  // Moves the 2000 notes into the database file, where the cases below can damage them. The note
  // written next is then only in the log, so finding it later proves that the log was read.
  first.db.exec('PRAGMA wal_checkpoint');
  await documents.write([note('last')]);

  /** The folder as the power cut left it. */
  const copy = (name: string, change: (file: string) => void) => {
    const to = join(folder, name);
    mkdirSync(join(to, 'files'), { recursive: true });
    for (const end of ['', '-wal']) copyFileSync(join(folder, `running/business.db${end}`), join(to, `business.db${end}`));
    change(join(to, 'business.db'));
    return to;
  };
  // As latin1, each byte becomes one character and back again, so nothing but the replaced text
  // changes. Both replacements are as long as the original, otherwise everything behind them would
  // move.
  const replace = (old: string, fresh: string) => (file: string) =>
    writeFileSync(file, readFileSync(file, 'latin1').replaceAll(old, fresh), 'latin1');

  const whole = openDatabase(copy('whole', () => {}));
  assert.ok(openDocuments(whole.db, systemClock).documents.read('notes/last'));
  whole.close();
  openDatabase(join(folder, 'whole')).close();

  // The first takes the closing quote from a record's JSON and leaves the pages intact, so only
  // the check of the records finds it. The second makes an index disagree with its table. The
  // third empties the database beside a log that still has data, which must not pass for a first
  // start.
  const cases: [name: string, change: (file: string) => void, message: RegExp][] = [
    ['a record', replace('"This is note n700."', '"This is note n700. '), /is damaged \(the record "notes\/n700" can't be read\)/],
    ['an index', replace('notesn700', 'notesn7xx'), /is damaged \(row \d+ missing from index/],
    ['emptied', (file) => truncateSync(file), /is damaged \(it is empty\)/],
  ];
  for (const [name, change, message] of cases) assert.throws(() => openDatabase(copy(name, change)), { message }, name);
  // Closed only after the copies are made: the last connection to close moves the log into the
  // database and deletes it.
  first.close();
});

test('what is deleted leaves the disk, while the app runs, and from a file of before at the next start', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'room-'));
  t.after(() => rmSync(folder, { recursive: true }));
  t.mock.method(console, 'log', () => {});
  const file = join(folder, 'business.db');
  const size = () => statSync(file).size;

  // Made without `openDatabase`, this file has no auto_vacuum, so the dropped table leaves its
  // pages in it as free ones. `kept` was written behind them and has to survive the packing.
  const old = new DatabaseSync(file);
  old.exec(`PRAGMA page_size = 8192; ${fill}; CREATE TABLE kept AS SELECT 'this' AS text; DROP TABLE large`);
  old.close();
  assert.ok(size() > 30_000_000);
  const { db, close } = openDatabase(folder);
  db.exec('PRAGMA wal_checkpoint(TRUNCATE)');
  assert.ok(size() < 1_000_000);
  assert.equal(db.prepare('SELECT text FROM kept').get()!['text'], 'this');

  db.exec(`${fill}; PRAGMA wal_checkpoint(TRUNCATE); DROP TABLE large`);
  assert.ok(size() > 30_000_000);
  const end = Date.now() + 60_000;
  // From 32 million bytes to below 20 million is enough to show that pages are given back while
  // the database is open. The checkpoint in each round is what lets the file itself shrink.
  while (size() > 20_000_000 && Date.now() < end) {
    await pause(50);
    db.exec('PRAGMA wal_checkpoint(TRUNCATE)');
  }
  assert.ok(size() < 20_000_000, `${size()} bytes`);
  close();
});

test('a folder is held without a byte on its disk, so that room can be made on a full one', (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'held-'));
  t.after(() => rmSync(folder, { recursive: true }));
  const lock = holdFolder(folder);
  assert.throws(() => holdFolder(folder), /in use by another running business/);
  // The lock has its journal in memory and writes no page, so no journal file appears and
  // `lock.db` stays empty.
  assert.deepEqual(readdirSync(folder), ['lock.db']);
  assert.equal(statSync(join(folder, 'lock.db')).size, 0);
  lock.close();
});

test('on a full disk searches go on, and so does the app', async (t) => {
  const disk = mkdtempSync(join(tmpdir(), 'full-'));
  try {
    execFileSync('mount', ['-t', 'tmpfs', '-o', 'size=120m', 'tmpfs', disk], { stdio: 'ignore' });
  } catch {
    return t.skip('This user can make no small disk.');
  }
  const told = t.mock.method(console, 'error', () => {});
  // The disk has 125,829,120 bytes. With some 8 million or more taken by the notes, 120 million
  // don't fit, and the failed write keeps the last room occupied until `makeRoom`.
  const fillDisk = () => assert.throws(() => writeFileSync(join(disk, 'others'), Buffer.alloc(120_000_000)), { code: 'ENOSPC' });
  const makeRoom = () => rmSync(join(disk, 'others'));
  const { db, close } = openDatabase(join(disk, 'data'));
  const store = openDocuments(db, systemClock);
  try {
    const { documents } = store;
    store.start();
    const write = (name: string) =>
      documents.write(
        Array.from({ length: 100 }, (_, n) => ({
          type: 'set' as const,
          path: `notes/${name}${n}`,
          data: { open: true, text: 'x'.repeat(80_000) },
        })),
      );
    const search = () => documents.seek({ collection: 'notes', where: [{ field: 'open', op: '==', value: true }], order: [] });
    await write('a');
    const indexes = db.prepare('SELECT count(*) AS made FROM documents_indexes');
    // Waits up to 30 seconds (3000 times 10 ms) for the indexes, so that they aren't still being
    // built when the disk is full.
    for (let tries = 0; tries < 3000 && Number(indexes.get()!['made']) < requiredIndexes.length; tries++) await pause(10);
    // Once all of the log is in the database, it begins again from its start
    const copy = db.prepare('PRAGMA wal_checkpoint(PASSIVE)');
    // A passive checkpoint waits for nobody and may copy only a part, so it is repeated until both
    // counts agree.
    for (let isCopied = false; !isCopied; await pause(10)) {
      documents.commit();
      const { busy, log, checkpointed } = copy.get()!;
      isCopied = !busy && log === checkpointed;
    }
    // There is room in the log, and none to copy it into the database
    fillDisk();
    await write('b');
    // Two seconds of searches (8 times 250 ms) while the log can't be copied: the hundred notes of
    // `a` and those of `b` must all be found.
    for (let n = 0; n < 8; n++, await pause(250)) assert.equal((await search()).length, 200);
    makeRoom();
    await write('c');
    assert.equal((await search()).length, 300);

    // Free pages are given back little by little, which needs room in the log
    db.exec(`${fill}; DROP TABLE large; PRAGMA wal_checkpoint(TRUNCATE)`);
    // The checkpoint has just cut the log to nothing, so on the full disk it can't grow again.
    fillDisk();
    await pause(600);
    makeRoom();
    await write('d');
    assert.equal((await search()).length, 400);
    assert.ok(told.mock.callCount() < 10, 'and the log is not flooded');
  } finally {
    // The store ends before its database, and both before the unmounting, which fails while files
    // there are open.
    await store.close();
    close();
    execFileSync('umount', [disk]);
    rmSync(disk, { recursive: true });
  }
});

test('a data folder of another user is taken where it may be written to, and the log says that others may read it', (t) => {
  if (process.getuid?.() !== 0) return t.skip('Only root can play two users.');
  const folder = mkdtempSync(join(tmpdir(), 'shared-'));
  t.after(() => rmSync(folder, { recursive: true }));
  const warn = t.mock.method(console, 'warn', () => {});
  // Anybody may write here, but only the owner may change the mode, so `closeToOthers` fails and
  // the warning follows.
  chmodSync(folder, 0o777);
  // Changes only the effective user, so the process can become root again below.
  process.seteuid!(65534);
  try {
    openDatabase(folder).close();
  } finally {
    process.seteuid!(0);
  }
  assert.equal(statSync(join(folder, 'business.db')).uid, 65534);
  assert.match(String(warn.mock.calls[0]?.arguments[0]), /others on this machine may read it/);
});
