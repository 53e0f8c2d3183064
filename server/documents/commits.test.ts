/*
 * Drives group commit from outside, through `openDocuments` on real SQLite databases. A write's
 * callback runs in the same transaction as its documents, so extra rows in a `papers` table show
 * what stayed and what was undone. A page limit stands in for a full disk. The later tests count
 * event loop turns instead of rows, because commits are scheduled with `setImmediate`.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { test } from 'node:test';
import { TestClock } from '../../tests/business.ts';
import { openDatabase } from '../database.ts';
import { queue, timed } from '../turns.ts';
import { openDocuments } from './documents.ts';

test('while the disk is nearly full, exactly what was reported as saved is there, and the business goes on', async (t) => {
  const complaints = t.mock.method(console, 'error', () => {}).mock;
  const dataDir = mkdtempSync(join(tmpdir(), 'full-'));
  const { db, close } = openDatabase(dataDir);
  const { documents, close: closeDocuments } = openDocuments(db, new TestClock());
  // The order matters: the documents are closed while their database is still open, and the folder
  // goes last.
  t.after(async () => {
    await closeDocuments();
    close();
    rmSync(dataDir, { recursive: true });
  });
  const all = { collection: 'notes', where: [], order: [] };
  db.exec('CREATE TABLE papers (text)');
  const keep = db.prepare('INSERT INTO papers VALUES (?)');
  const write = (id: string, size: number) =>
    // Of all statements, the simplest take the whole transaction with them when there is no room.
    documents.write([{ type: 'set', path: `notes/${id}`, data: { kind: 1 } }], () => void keep.run('x'.repeat(size)));
  await Promise.all(Array.from({ length: 600 }, (_, i) => write(`early${i}`, 1)));
  const { page_count: pages } = db.prepare('PRAGMA page_count').get() as { page_count: number };
  // Leaves room for 40 more pages, about 160 KB at 4096 bytes a page. One round below writes 500 *
  // (0 + … + 19) = 95,000 characters, so five rounds can't all fit.
  db.exec(`PRAGMA max_page_count = ${pages + 40}`);

  const saved: string[] = [];
  for (let round = 0; round < 5; round++) {
    const ids = Array.from({ length: 20 }, (_, i) => `late${round}x${i}`);
    // All 20 start in the same turn and can share a transaction, so one that doesn't fit may take
    // its neighbours with it. `allSettled` keeps each outcome apart.
    const outcomes = await Promise.allSettled(ids.map((id, i) => write(id, 500 * i)));
    saved.push(...ids.filter((_, i) => outcomes[i]?.status === 'fulfilled'));
  }
  const stored = documents.query(all).map(({ id }) => id as string);
  // Proves that the limit was really met: of 5 * 20 = 100 writes some were saved, some weren't,
  // and the failure was logged.
  assert.ok(saved.length > 0 && saved.length < 100 && complaints.callCount() > 0);
  assert.deepEqual(stored.filter((id) => id.startsWith('late')).sort(), saved.sort());

  // Many rows to look at, so an index is tried, for which there is no room at all.
  db.exec('PRAGMA max_page_count = 1');
  // SQLite doesn't go below the pages in use, so a limit of 1 means no growth. No record has
  // `kind` 2.
  documents.query({ ...all, where: [{ field: 'kind', op: '==', value: 2 }] });
  for (let i = 0; i < 5; i++) await new Promise(setImmediate);
  db.exec('PRAGMA max_page_count = 100000');
  // Needs new pages, so it fails if the attempt at an index left the database unable to write.
  await write('at last', 50_000);
});

test('of what belongs together nothing stays when the disk is full in its middle', async (t) => {
  t.mock.method(console, 'error', () => {});
  // Some statements take the whole transaction with them, others only what they have done themselves.
  for (const statement of ['INSERT INTO papers (text) VALUES (?)', 'INSERT INTO papers (text) VALUES (?) RETURNING text']) {
    const db = new DatabaseSync(':memory:');
    const { documents } = openDocuments(db, new TestClock());
    db.exec('CREATE TABLE papers (text NOT NULL, place INTEGER UNIQUE)');
    const keep = db.prepare(statement);
    const count = () => db.prepare('SELECT count(*) AS n FROM papers').get()!['n'];
    const { page_count: pages } = db.prepare('PRAGMA page_count').get() as { page_count: number };
    db.exec(`PRAGMA max_page_count = ${pages + 20}`);
    const messages = (sizes: number[]) =>
      documents.write([{ type: 'set', path: 'notes/a', data: {} }], () => {
        // The rejection is swallowed here on purpose: the outer write has to fail even when its
        // callback ignores that an inner one did.
        for (const size of sizes) documents.write([], () => void keep.all('x'.repeat(size))).catch(() => {});
        // Runs even after the large row has failed. If SQLite has ended the transaction by then,
        // `Commits` has begun another, so this row is rolled back too instead of being saved by
        // itself.
        keep.all('');
      });
    await assert.rejects(messages([1, 2, 300_000, 3, 4]), /disk refused it/, statement);
    assert.deepEqual([count(), documents.read('notes/a')], [0, null], statement);
    // Two inner rows and the empty one make 3, which also shows that the earlier failure isn't
    // carried over.
    await messages([1, 2]);
    assert.deepEqual([count(), documents.read('notes/a')?.['id']], [3, 'a'], statement);
  }
});

test('what a guard or a message does besides is done with the write, or not at all', async () => {
  const db = new DatabaseSync(':memory:');
  const { documents } = openDocuments(db, new TestClock());
  db.exec('CREATE TABLE papers (text NOT NULL)');
  const keep = db.prepare('INSERT INTO papers (text) VALUES (?)');
  const write = async (id: string, ...besides: (string | null)[]) => {
    let failed = false;
    const inside = () => {
      for (const text of besides) keep.run(text);
    };
    await documents.write([{ type: 'set', path: `notes/${id}`, data: {} }], () => {
      // An inner write that fails before changing a row leaves the outer one intact, and `failed`
      // reports it.
      documents.write([], inside).catch(() => (failed = true));
      keep.run(id);
    });
    return failed;
  };
  assert.equal(await write('done', 'a'), false);
  assert.equal(await write('without', null), true);
  // Here 'b' is inserted before the null fails. The count of changed rows has moved, so the inner
  // error becomes that of the whole write, and 'b' and 'half' both go.
  await assert.rejects(write('half', 'b', null), /NOT NULL/);
  await write('later');
  const papers = db.prepare('SELECT text FROM papers').all();
  assert.deepEqual(
    papers.map(({ text }) => text),
    ['a', 'done', 'without', 'later'],
  );
  assert.deepEqual([!!documents.read('notes/without'), documents.read('notes/half')], [true, null]);
});

test('who puts everything on disk at once leaves it at one commit a turn for those who go on writing', async () => {
  const { documents } = openDocuments(new DatabaseSync(':memory:'), new TestClock());
  let written = 0;
  const write = async () => {
    for (let n = 0; n < 1000; n++) {
      // Each write is awaited before the next, so `written` grows by one per commit.
      await documents.write([{ type: 'set', path: 'notes/a', data: { n } }]);
      written++;
    }
  };
  void write();
  for (let i = 0; i < 10; i++) {
    // Commits ahead of the callback that `begin` has scheduled. That callback must notice that its
    // transaction is over; otherwise ten of them would go on committing newer ones.
    documents.commit();
    await new Promise(setImmediate);
  }
  const before = written;
  for (let turn = 0; turn < 10; turn++) await new Promise(setImmediate);
  // One commit a turn makes 10, with one to spare for the edge of the count.
  assert.ok(written - before <= 11, `${written - before} commits in 10 turns`);
});

test('what is written reaches the disk at once while a long list pauses', async () => {
  const { documents } = openDocuments(new DatabaseSync(':memory:'), new TestClock());
  timed('staff list', () => {}, 500);
  timed('anna', () => {});
  let goesOn = false;
  queue('staff list', () => (goesOn = true));
  await new Promise(setImmediate);
  let [turns, isStored] = [0, false];
  void documents.write([{ type: 'set', path: 'notes/a', data: {} }]).then(() => (isStored = true));
  for (; !isStored; turns++) await new Promise(setImmediate);
  // A lone write takes about two turns: the first sees its new row, the second sees nothing more
  // and commits. `goesOn` is still false, so the write didn't wait for the queued work.
  assert.ok(!goesOn && turns < 5, `${turns} turns`);
});
