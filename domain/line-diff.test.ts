/*
 * Checks two ways of comparing versions: records become JSON with sorted keys and are compared
 * line by line, while texts are split into shared start, removed part, added part and shared end.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { lineDiff, sortObjectProperties } from './line-diff.ts';
import { textChange } from './text-change.ts';

test('two versions of a record differ in what was changed, not in the order of their keys', () => {
  const before = { b: 1, a: { d: [{ z: 1, y: 2 }, [3]], c: null } };
  assert.equal(sortObjectProperties(before), sortObjectProperties({ a: { c: null, d: [{ y: 2, z: 1 }, [3]] }, b: 1 }));
  assert.equal(sortObjectProperties(undefined), 'null');
  const fields = Object.fromEntries('abcdefghij'.split('').map((key) => [key, key]));
  // JSON leaves out an undefined property, so `j` disappears and `i` changes too, because it loses
  // its comma.
  const rows = lineDiff(sortObjectProperties(fields), sortObjectProperties({ ...fields, e: 'E', j: undefined }));
  // Of twelve lines, indexes 5, 9 and 10 differ; two lines of context keep 3 to 11, and the first
  // three fold into the number 3.
  assert.deepEqual(
    rows.map((row) => (typeof row === 'number' ? row : row.same ? '=' : [row.old?.trim() ?? null, row.new?.trim() ?? null])),
    [3, '=', '=', ['"e": "e",', '"e": "E",'], '=', '=', '=', ['"i": "i",', '"i": "i"'], ['"j": "j"', null], '='],
  );
});

test('two versions of a text differ between what they have in common', () => {
  const parts = (old: string, now: string) => Object.values(textChange(old, now));
  assert.deepEqual(parts('a cat sat', 'a dog sat'), ['a ', 'cat', 'dog', ' sat']);
  // The shared start claims both letters first, which leaves none for a shared end.
  assert.deepEqual(parts('aa', 'aaa'), ['aa', '', 'a', '']);
  assert.deepEqual(parts('same', 'same'), ['same', '', '', '']);
});
