/*
 * Checks both halves of telling tags from text: whether a string counts as markup, and how it
 * reads once stray "<" signs are escaped.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isMarkup, withTextKept } from './markup.ts';

test('what is no whole known tag stays as text', () => {
  const cases: [written: string, markup: boolean, kept?: string][] = [
    ['Write to <info@example.com>, a<b', false, 'Write to &lt;info@example.com>, a&lt;b'],
    ['I <3 yoga <Kim> <b', false, 'I &lt;3 yoga &lt;Kim> &lt;b'],
    ['First\nsecond & third', false],
    ['<b>Bold</b><br/><IMG alt="a>b" src=x>', true],
    ['<b>1 < 2</b>', true, '<b>1 &lt; 2</b>'],
    ['Tea &amp; cake', true],
  ];
  // An unlisted tag name passes only with the second argument, while the address still becomes
  // text, since "@" can't follow a tag's name.
  assert.equal(withTextKept('<my-clock>9</my-clock> <a@example.com>', true), '<my-clock>9</my-clock> &lt;a@example.com>');
  for (const [written, markup, kept = written] of cases) assert.deepEqual([isMarkup(written), withTextKept(written)], [markup, kept]);
});
