/*
 * Checks typed cards against a fixed date by changing one good card a little per case, then checks
 * the listed test cards and the grouping of digits.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { cardProblems, spaced, testCards } from './test-cards.ts';

test('a card as typed is checked field by field', () => {
  // The last day of May, as months count from 0 here but from 1 on the card. Month 5 gives 2026 *
  // 12 + 5 = 24317 on both sides, so it is still good; month 4 gives 24316.
  const now = new Date(2026, 4, 31);
  const good = { number: '4242424242424242', month: 5, year: 2026, code: '123' };
  const cases: [string, Partial<typeof good>, string[]][] = [
    ['good until the end of its month', {}, []],
    ['over since last month', { month: 4 }, ['expiry']],
    ['a month that does not exist', { month: 13, year: 2030 }, ['expiry']],
    ['no year yet', { year: NaN }, ['expiry']],
    ['a digit missing', { number: '424242424242424' }, ['number']],
    ['two digits swapped', { number: '4242424242424224' }, ['number']],
    ['a code of the wrong length', { code: '1234' }, ['code']],
    ['a short card with its long code', { number: '378282246310005', code: '1234' }, []],
    ['nothing typed', { number: '', month: NaN, year: NaN, code: '' }, ['number', 'expiry', 'code']],
  ];
  for (const [name, change, problems] of cases) {
    // Compares the keys in order, so problems must be added as number, expiry, code.
    assert.deepEqual(Object.keys(cardProblems({ ...good, ...change }, now)), problems, name);
  }
  for (const { number, label } of testCards) {
    assert.equal(cardProblems({ ...good, number, code: number.startsWith('37') ? '1234' : '123' }, now).number, undefined, label);
  }
});

test('a number is written in the groups that are printed on the card', () => {
  assert.deepEqual(['', '424', '42424', '4242424242424242', '378282246310005'].map(spaced), [
    '',
    '424',
    '4242 4',
    '4242 4242 4242 4242',
    '3782 822463 10005',
  ]);
});
