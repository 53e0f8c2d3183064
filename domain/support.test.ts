/*
 * Checks how message texts are cut into links and plain text, and which routes count as the chat
 * already on screen.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isChatOpen, textParts } from './support.ts';

test('only what is a link in a message can be opened', () => {
  const cases: [text: string, links: string[]][] = [
    ['See https://a.example/x?y=1, it is new.', ['https://a.example/x?y=1']],
    ['(http://a.example) and https://b.example/wiki/Yoga_(class).', ['http://a.example', 'https://b.example/wiki/Yoga_(class)']],
    ['Call tel:+61412345678 or write to mailto:a@b.example!', ['tel:+61412345678', 'mailto:a@b.example']],
    ['/bookables', ['/bookables']],
    ['//a.example and javascript:alert(1)', []],
    ['The hotel: nice. Any tel: or and/or http', []],
  ];
  for (const [text, links] of cases) {
    const parts = textParts(text);
    assert.deepEqual(
      parts.flatMap(({ link }) => link ?? []),
      links,
    );
    // Punctuation cut off a link must turn up in the next part, so that no character is lost.
    assert.equal(parts.map((part) => part.text).join(''), text);
  }
});

test('a chat counts as open only to messages that lead there', () => {
  const staff = '/supportStaffResponder;uid=a';
  // Parameters other than uid are ignored, but uid must match whole: "ab" isn't "a". Equal
  // addresses outside the chat don't count.
  const cases: [address: string, route: unknown, open: boolean][] = [
    ['/support?message=Hi', '/support', true],
    ['/supportStaffIndex', '/support', false],
    [`${staff};firstName=anna`, staff, true],
    [`${staff}b`, staff, false],
    ['/staffSupport', '/staffSupport', true],
    ['/purchases', '/purchases', false],
    ['/support', undefined, false],
  ];
  for (const [address, route, open] of cases) assert.equal(isChatOpen(address, route), open, address);
});
