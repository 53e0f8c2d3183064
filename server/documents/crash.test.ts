/*
 * Checks that a document write counts as done only once it is on disk. One test kills a child
 * process in the middle of its writes, the other closes the database under five busy writers. Both
 * note an id only after its write has resolved, then reopen the same folder and compare what is
 * stored with those notes.
 */
import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { openDatabase } from '../database.ts';
import { systemClock } from '../clock.ts';
import { openDocuments } from './documents.ts';

/** Writes pairs of records without a pause, and says which ones were acknowledged. */
const writer = `
  import { writeSync } from 'node:fs';
  import { openDatabase } from '${import.meta.resolve('../database.ts')}';
  import { openDocuments } from '${import.meta.resolve('./documents.ts')}';
  import { systemClock } from '${import.meta.resolve('../clock.ts')}';
  const { documents } = openDocuments(openDatabase(process.argv[1]).db, systemClock);
  let n = 0;
  const write = async () => {
    for (;;) {
      const data = { n: ++n };
      await documents.write([{ type: 'set', path: 'left/' + data.n, data }, { type: 'set', path: 'right/' + data.n, data }]);
      writeSync(1, data.n + '\\n');
    }
  };
  for (let i = 0; i < 20; i++) void write();
`;

test('a process that is killed keeps what it acknowledged, and never half a batch', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'crash-'));
  for (let round = 0; round < 3; round++) {
    const child = spawn(process.execPath, ['--input-type=module', '-e', writer, join(dataDir, `${round}`)], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    const acknowledged: string[] = [];
    // Ends when the child's death closes the pipe, so lines it had already sent before the kill
    // still count.
    for await (const line of createInterface(child.stdout)) {
      // push returns the new length, so the kill is sent once per round: at 500, 833 and 1166
      // lines.
      if (acknowledged.push(line) === 500 + round * 333) child.kill('SIGKILL');
    }
    const { db, close } = openDatabase(join(dataDir, `${round}`));
    const { documents } = openDocuments(db, systemClock);
    const ids = (collection: string) => documents.query({ collection, where: [], order: [] }).map(({ id }) => id);
    const [left, right] = [ids('left'), ids('right')];
    // Each batch sets the same id on both sides, so a difference means that a batch was split.
    assert.deepEqual(left, right);
    // Checked one way only: a batch can be on disk although the kill came before its line was
    // printed.
    assert.deepEqual(
      acknowledged.filter((id) => !left.includes(id)),
      [],
    );
    close();
  }
  rmSync(dataDir, { recursive: true });
});

test('what is still written while everything closes is stored or refused', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'close-'));
  for (let round = 0; round < 10; round++) {
    const folder = join(dataDir, `${round}`);
    const { db, close } = openDatabase(folder);
    const { documents, start, close: closeDocuments } = openDocuments(db, systemClock);
    start();
    const stored: string[] = [];
    const write = async (id: string) => {
      for (let n = 0; ; n++) {
        await documents.write([{ type: 'set', path: `notes/${id}-${n}`, data: {} }]);
        stored.push(`${id}-${n}`);
        await pause(Math.random() * 3);
      }
    };
    const writers = ['a', 'b', 'c', 'd', 'e'].map(write);
    await pause(20 + Math.random() * 10);
    // Must come before close(), because its last commit still needs the open database.
    await closeDocuments();
    close();
    // The writers loop until a write is refused, so after this no more ids are added to stored.
    await Promise.allSettled(writers);
    const again = openDatabase(folder);
    const ids = again.db.prepare("SELECT id FROM documents WHERE collection = 'notes'").all();
    again.close();
    // Equal both ways: nothing acknowledged is lost, and nothing refused is found. Both are sorted
    // because neither list has a fixed order.
    assert.deepEqual(ids.map(({ id }) => id).sort(), stored.sort());
  }
  rmSync(dataDir, { recursive: true });
});
