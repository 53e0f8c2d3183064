/*
 * Checks which name people read for somebody, from a record's separate fields and from a name kept
 * as one text.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { keptName, nameOf } from './user-records.ts';

test('people are called as they typed it, and never by nothing', () => {
  // A typed spelling counts only while it equals the stored name apart from capitals: "McKenzie"
  // beside "bell" is outdated, so "Bell" shows.
  const cases: [person: Parameters<typeof nameOf>[0], name: string][] = [
    [{ firstName: 'anna', lastName: 'mckenzie', typedNames: { lastName: 'McKenzie' } }, 'Anna McKenzie'],
    [{ firstName: 'anna', lastName: 'bell', typedNames: { firstName: 'AnnA', lastName: 'McKenzie' } }, 'AnnA Bell'],
    [{ firstName: 'zoë', lastName: "o'neil", email: 'zoe@example.com' }, "Zoë O'Neil"],
    [{ firstName: null, lastName: 'bell' }, 'Bell'],
    [{ firstName: '', email: 'zoe@example.com' }, 'zoe@example.com'],
    [{ firstName: ' ', lastName: '' }, 'Member'],
    [null, 'Member'],
  ];
  for (const [person, name] of cases) assert.equal(nameOf(person), name);
  // "Anna McKenzie" has capitals already and an "@" marks an address, so both stay untouched.
  assert.deepEqual(['anna bell ', 'Anna McKenzie', 'zoe@example.com', ' ', null].map(keptName), ['Anna Bell', 'Anna McKenzie', 'zoe@example.com', 'Member', 'Member']); // prettier-ignore
});
