import assert from 'node:assert/strict';
import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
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
