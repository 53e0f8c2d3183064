/*
 * Tests that exactly one location is marked as the default, whatever is written or deleted. The
 * first test changes the marks through ordinary writes in a single business. The second puts marks
 * into the database that such writes wouldn't leave there, then starts a second business on the
 * same folder and looks at what its start has made of them.
 */
import assert from 'node:assert/strict';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { type LocationRecord, locationsPath } from '#domain/locations';
import { newLocation } from '#domain/new-location';
import { put, testBusiness } from '../../tests/business.ts';
import { allDone } from '../../tests/wait-for-jobs.ts';
import type { Business } from '../business.ts';
import { firstLocation } from '../seed/documents.ts';
import { allLocations, locationOf } from './location-of.ts';

const place = (id: string, changes: Partial<LocationRecord> = {}) => put(`${locationsPath}/${id}`, { ...newLocation('UTC'), ...changes });
/**
 * Gives a list rather than one id, so that no mark and several marks both fail the comparison.
 */
const marked = ({ documents }: Pick<Business, 'documents'>) =>
  allLocations(documents)
    .filter((one) => one.default)
    .map(({ id }) => id);

test('there is always one default location, which stands in wherever none is named', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  await documents.write([place('A second one')]);
  assert.equal(locationOf(documents, {}), firstLocation);

  // Only the new mark is written. That the former default loses its own has to follow from it.
  await documents.write([{ type: 'merge', path: `${locationsPath}/A second one`, data: { default: true } }]);
  assert.deepEqual(marked(business), ['A second one']);
  assert.equal(locationOf(documents, { location: 'gone' }), 'A second one');

  await documents.write([{ type: 'merge', path: `${locationsPath}/A second one`, data: { default: false } }]);
  assert.deepEqual(marked(business), ['A second one'], 'it ends only when another one takes it over');

  await documents.write([place('A third one')]);
  // `firstLocation` and `A third one` are left, neither of them marked, so a successor has to be
  // chosen.
  await documents.write([{ type: 'delete', path: `${locationsPath}/A second one` }]);
  await allDone(business);
  assert.deepEqual(marked(business), [firstLocation], 'the owner works there');
});

test('businesses that had none or several get one at the next start', async () => {
  // People are spread the same way in each case: three at `b`, one at `a`, none at `c`. In the
  // first, `c` wins by its mark though nobody belongs there. In the second nothing is marked, so
  // `b` wins with three. In the third `b` is out for lack of a mark, and `a` beats `c` by one to
  // none.
  const cases: [what: string, defaults: Record<string, boolean>, expected: string][] = [
    ['the only one that is marked', { a: false, b: false, c: true }, 'c'],
    ['where most people belong', { a: false, b: false, c: false }, 'b'],
    ['among those that are marked', { a: true, b: false, c: true }, 'a'],
  ];
  for (const [what, defaults, expected] of cases) {
    const dataDir = await mkdtemp(join(tmpdir(), 'default-location-'));
    try {
      {
        await using before = await testBusiness({ dataDir });
        await before.documents.write([
          { type: 'delete', path: `${locationsPath}/${firstLocation}` },
          ...Object.keys(defaults).map((id) => place(id)),
          ...['b', 'b', 'b', 'a'].map((activeLocation, index) => put(`users/${index}`, { activeLocation })),
        ]);
        // Jobs of this run have to be over first, or one could still change the marks that are set
        // by hand next.
        await allDone(before);
        // as earlier versions have stored them
        for (const [id, marked] of Object.entries(defaults))
          before.db
            .prepare(`UPDATE documents SET data = json_set(data, '$.default', json(?)) WHERE collection = ? AND id = ?`)
            .run(String(marked), locationsPath, id);
      }
      await using after = await testBusiness({ dataDir });
      await allDone(after);
      assert.deepEqual(marked(after), [expected], what);
    } finally {
      // The second business is disposed of when the `try` block ends, so its folder is removed
      // only after that.
      await rm(dataDir, { recursive: true });
    }
  }
});
