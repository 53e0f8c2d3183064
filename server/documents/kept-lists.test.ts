/*
 * Sends 400 rounds of random writes to an in-memory database and checks the same six questions
 * during and after them. A plain search, which may use a kept list, is held against one with a
 * filter. Guards ask while their batch is still open, and batches fail at different moments. At
 * the end a commit fails, and the earlier answers must return.
 */
import assert from 'node:assert/strict';
import { DatabaseSync } from 'node:sqlite';
import { test } from 'node:test';
import type { QuerySpec, Write } from '#domain/documents';
import { TestClock } from '../../tests/business.ts';
import { openDocuments } from './documents.ts';
import { refuse } from './guards.ts';

/** The same numbers in each run. */
function dice(seed: number) {
  let state = seed;
  return (sides: number) => {
    // The product stays below 2^53, so it is exact and the rolls repeat. A state of 0 would stay 0
    // for ever, so the seed must not be 0.
    state = (state * 48271) % 2147483647;
    return state % sides;
  };
}

test('guards always count what is stored, whatever else was refused, taken back or written in the same batch', async (t) => {
  t.mock.method(console, 'error', () => {});
  const db = new DatabaseSync(':memory:');
  const { documents } = openDocuments(db, new TestClock());
  const roll = dice(7);
  const classes = ['yoga', 'dance', null, undefined];
  const asked = (more: Partial<QuerySpec> = {}, ...where: [string, unknown][]): QuerySpec => ({
    collection: 'bookings',
    where: where.map(([field, value]) => ({ field, op: '==', value })),
    order: [],
    ...more,
  });
  const questions = [
    ...classes.slice(0, 3).map((of) => asked({}, ['of', of], ['status', 'confirmed'])),
    asked({}, ['status', 'request']),
    asked({ limit: 3 }, ['status', 'confirmed']),
    asked({ limit: 3, fromEnd: true, order: [{ field: 'number', direction: 'desc' }] }, ['of', 'yoga']),
  ];
  const paths = (spec: QuerySpec) => documents.search(spec).map(({ path, version }) => `${path} ${version}`);
  const stored = (spec: QuerySpec) => documents.search(spec, () => true).map(({ path, version }) => `${path} ${version}`);
  /** Asks for all, and only then has them read from the disk: that stores what is still waiting. */
  const compare = () => {
    const found = questions.map(paths);
    // Skipped in about a third of the calls, so that writes also stay waiting while the next ones
    // arrive.
    if (roll(3)) assert.deepEqual(found, questions.map(stored));
  };
  documents.guard('bookings/{id}', ({ after, correct }) => {
    compare();
    if (!roll(4)) correct({ status: 'request' });
    if (roll(3)) compare();
    // This comes after a possible correction, so a refusal has to undo that too.
    if (after?.['number'] === 1) refuse('Nobody comes alone.');
  });

  let refused = 0;
  for (let round = 0; round < 400; round++) {
    const writes = Array.from({ length: roll(20) ? 1 + roll(3) : 15 }, (): Write => {
      const path = `bookings/b${roll(40)}`;
      if (!roll(5)) return { type: 'delete', path };
      return { type: 'set', path, data: { of: classes[roll(4)], status: roll(3) ? 'confirmed' : 'request', number: 1 + roll(8) } };
    });
    // some of it fails after the guards have passed it
    const fails = !roll(10);
    const written = documents.write(writes, () => {
      if (fails) throw new Error('No room.');
    });
    // Handled at once, because about half of the rounds go on without waiting for the outcome.
    const outcome = written.catch(() => void refused++);
    if (roll(2)) await outcome;
    compare();
  }
  assert.ok(refused > 50 && refused < 350, String(refused));

  // the disk refuses all that is waiting
  const before = questions.map(paths);
  // A deferred reference is checked only at commit: inserting a child without a parent succeeds,
  // and the commit then fails.
  db.exec('CREATE TABLE parents (id INTEGER PRIMARY KEY); CREATE TABLE children (parent REFERENCES parents DEFERRABLE INITIALLY DEFERRED)');
  db.exec('PRAGMA foreign_keys = ON');
  const lost = documents.write([{ type: 'set', path: 'bookings/lost', data: { of: 'yoga', status: 'confirmed', number: 2 } }], () =>
    db.exec('INSERT INTO children VALUES (1)'),
  );
  await assert.rejects(lost);
  assert.deepEqual(questions.map(paths), before);
  compare();
});
