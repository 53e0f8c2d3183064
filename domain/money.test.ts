/*
 * Checks the money functions against results worked out by hand. Most tests are tables: each row
 * gives the input and the expected result, and a loop runs the function on it. Strict `equal`
 * compares with Object.is, so a result of -0 where 0 is expected fails.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { fromCents, moneyText, percentOf, round, sharesOf, sum, taxIn, toCents, typedCents } from './money.ts';

test('amounts round as on paper', () => {
  // Halves go up, not away from zero: -1.005 becomes -100.5, then -100, so -1. Very small and
  // large numbers print with an exponent, which has to survive the moving of the point.
  const cases: [value: number, places: number, rounded: number][] = [
    [1.005, 2, 1.01],
    [8.345, 2, 8.35],
    [1.0049, 2, 1],
    [-1.005, 2, -1],
    [-0.001, 2, 0],
    [1234.5, 0, 1235],
    [1234.5, -2, 1200],
    [1e-7, 2, 0],
    [1.5e-7, 7, 2e-7],
    [1e21, 2, 1e21],
  ];
  for (const [value, places, rounded] of cases) assert.equal(round(value, places), rounded, `${value} to ${places}`);
});

test('cents are whole', () => {
  const cases: [amount: number, cents: number][] = [
    [19.99, 1999],
    [1.15, 115],
    [0.1 + 0.2, 30],
    [10.075, 1008],
    [0, 0],
  ];
  for (const [amount, cents] of cases) assert.equal(toCents(amount), cents, `${amount}`);
  assert.equal(fromCents(1999), 19.99);
  // Only a comma before one or two final digits is a decimal comma, so "1,000" is no number and
  // gives 0. "14.759" is cut to 1475, not rounded.
  const typed: [text: string, cents: number][] = [
    ['14.759', 1475],
    ['19.99', 1999],
    [' 1,15 ', 115],
    ['1,000', 0],
    ['-5', 0],
    ['ten', 0],
    ['1e999', 0],
  ];
  for (const [text, cents] of typed) assert.equal(typedCents(text), cents, text);
});

test('shares of amounts are what they are on paper', () => {
  assert.equal(sum([0.1, 0.2, 4.35]), 4.65);
  assert.equal(percentOf(19.99, 10), 1.999);
  assert.equal(round(percentOf(1.15, 50), 2), 0.58);
  const taxes: [price: number, rate: number | null, tax: number][] = [
    [110, 10, 10],
    [55, 10, 5],
    [44, 10, 4],
    [120, 20, 20],
    [50, 0, 0],
    [50, null, 0],
  ];
  for (const [price, rate, tax] of taxes) assert.equal(taxIn(price, rate), tax, `${price} at ${rate} %`);
});

test('what is divided adds up to the cent', () => {
  // Shares are differences of rounded running totals: 100 cents by thirds stop at 33, 67 and 100,
  // which gives 33, 34 and 33.
  const cases: [amount: number, weights: number[], shares: number[]][] = [
    [1.18, [1, 1], [0.59, 0.59]],
    [1, [1, 1, 1], [0.33, 0.34, 0.33]],
    [1.3, [20, 0, 100], [0.22, 0, 1.08]],
    [0, [0, 0], [0, 0]],
  ];
  for (const [amount, weights, shares] of cases) assert.deepEqual(sharesOf(amount, weights), shares);
});

test('money is written one way', () => {
  // The code follows only if another valid currency in `taken` has the same sign. "dollars" is no
  // code, so it's written as aud.
  const cases: [amount: unknown, currency: string | null, taken: string[], text: string][] = [
    [10, 'gbp', ['gbp', 'aud'], '£10'],
    [1299.5, 'aud', ['aud', 'aud'], '$1,299.50'],
    ['4.5', 'usd', [], '$4.50'],
    [-4.999, 'eur', [], '-€5'],
    [45, 'nzd', ['aud', 'nzd', 'gbp'], '$45 NZD'],
    [45, 'aud', ['aud', 'nzd'], '$45 AUD'],
    [null, null, [], '$0'],
    [3, 'dollars', ['?'], '$3'],
  ];
  for (const [amount, currency, taken, text] of cases) assert.equal(moneyText(amount, currency, taken), text);
});
