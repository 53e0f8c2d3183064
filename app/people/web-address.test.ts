/*
 * Checks `webAddress` with links as people type them, good and bad.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { webAddress } from './web-address.ts';

test('a profile link leads to a web page or nowhere', () => {
  const cases: [string, string | null][] = [
    ['https://www.instagram.com/anna', 'https://www.instagram.com/anna'],
    [' instagram.com/anna ', 'https://instagram.com/anna'],
    ['javascript:alert(1)', null],
    ['JavaScript:alert(1)', null],
    ['data:text/html,hi', null],
    ['tel:123', null],
    ['@anna smith', null],
  ];
  assert.deepEqual(
    cases.map(([link]) => webAddress(link)),
    cases.map(([, address]) => address),
  );
});
