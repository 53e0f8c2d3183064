import assert from 'node:assert/strict';
import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { systemClock } from './clock.ts';
import { openDatabase } from './database.ts';
import { openDocuments } from './documents/documents.ts';

test('what a crash has damaged is named at the next start, and an emptied file is no new business', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'damage-'));
  t.after(() => rmSync(folder, { recursive: true }));
  const first = openDatabase(join(folder, 'running'));
  const { documents } = openDocuments(first.db, systemClock);
  const note = (id: string) => ({ type: 'set' as const, path: `notes/${id}`, data: { text: `This is note ${id}.`, time: new Date() } });
  await documents.write(Array.from({ length: 2000 }, (_, i) => note(`n${i}`)));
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
  const replace = (old: string, fresh: string) => (file: string) =>
    writeFileSync(file, readFileSync(file, 'latin1').replaceAll(old, fresh), 'latin1');

  const whole = openDatabase(copy('whole', () => {}));
  assert.ok(openDocuments(whole.db, systemClock).documents.read('notes/last'));
  whole.close();
  openDatabase(join(folder, 'whole')).close();

  const cases: [name: string, change: (file: string) => void, message: RegExp][] = [
    ['a record', replace('"This is note n700."', '"This is note n700. '), /is damaged \(the record "notes\/n700" can't be read\)/],
    ['an index', replace('notesn700', 'notesn7xx'), /is damaged \(row \d+ missing from index/],
    ['emptied', (file) => truncateSync(file), /is damaged \(it is empty\)/],
  ];
  for (const [name, change, message] of cases) assert.throws(() => openDatabase(copy(name, change)), { message }, name);
  first.close();
});

test('what is deleted leaves the disk, while the app runs, and from a file of before at the next start', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'room-'));
  t.after(() => rmSync(folder, { recursive: true }));
  t.mock.method(console, 'log', () => {});
  const file = join(folder, 'business.db');
  const fill = `CREATE TABLE large (text);
    WITH RECURSIVE rows(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM rows LIMIT 4000) INSERT INTO large SELECT hex(zeroblob(4000)) FROM rows`;
  const size = () => statSync(file).size;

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
  while (size() > 20_000_000 && Date.now() < end) {
    await pause(50);
    db.exec('PRAGMA wal_checkpoint(TRUNCATE)');
  }
  assert.ok(size() < 20_000_000, `${size()} bytes`);
  close();
});
