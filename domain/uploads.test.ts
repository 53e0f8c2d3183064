/*
 * Checks that the limit is 50,000,000 bytes unless the address is exempt, in whatever capitals.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { uploadLimit } from './uploads.ts';

test('files have 50,000,000 bytes at most, but for those who are exempt', () => {
  assert.equal(uploadLimit('anna@example.com', ['ben@example.com']), 50_000_000);
  // Without an address, even an empty entry exempts nobody.
  assert.equal(uploadLimit(null, ['']), 50_000_000);
  assert.equal(uploadLimit('ben@example.com', ['Ben@example.com']), Infinity);
});
