/*
 * Checks the sums of a quote, above all that tax is rounded once at the end, and the share of
 * items that is attributed.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type JobTotals, attributedValue, jobTotals } from './jobs.ts';

test('the tax of the location comes on top of what a job costs', () => {
  const location = { taxRate: 10, taxName: 'GST' };
  // Three times 33.33 is 99.99, whose tax of 9.999 becomes 10.
  const cases: [values: number[], at: typeof location | undefined, Partial<JobTotals>][] = [
    [[33.33, 33.33, 33.33], location, { subtotal: 99.99, tax: 10, total: 109.99, taxName: 'GST' }],
    [[200], location, { tax: 20, total: 220 }],
    [[200], undefined, { tax: 0, taxName: '', total: 200 }],
    [[], location, { subtotal: 0, tax: 0, total: 0 }],
  ];
  for (const [values, at, totals] of cases) {
    const found = jobTotals(values, at);
    // Only the totals that a case names are compared.
    assert.deepEqual({ ...found, ...totals }, found);
  }
});

test('a share of what belongs to an item is attributed to it', () => {
  // The roof has 150 + 50 = 200, of which 25 percent is 50; the wall doesn't count.
  const jobItems = [150, 50, 1000].map((value, i) => ({ value, jobCustomisedId: i < 2 ? 'roof' : 'wall' }));
  assert.equal(attributedValue({ attributableItems: [{ id: 'roof', percentage: 25 }] }, { location: '', jobItems }), 50);
});
