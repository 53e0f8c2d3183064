/*
 * Checks how partial code blocks become layout settings, a single HTML string or a page ready to
 * show. Each test builds its own plain objects, so none depends on another.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { blocksLayout, returnCombinedContent, shownPage } from './code-blocks.ts';

test('tags say how blocks are laid out, and the last block that says something counts', () => {
  const plain = blocksLayout([{}, { meta: ['anything', 'segment-scrollable'] }]);
  assert.deepEqual([plain.stacked, plain.segmentColor, plain.segmentScrollable, plain.segmentPaddingMd], [false, 'primary', false, '0px']);
  // Within one block the first matching tag counts, so "dark" beats "light"; the later block's
  // "secondary" then beats both. The empty last block resets nothing. A tag without "=" gives
  // undefined, as defaults apply only where no block has the tag.
  const tagged = blocksLayout([
    { meta: ['segment-color=dark', 'segment-color=light', 'no_slides'] },
    { meta: ['segment-color=secondary', 'segment-scrollable=false', 'segment-padding-md'] },
    { meta: [] },
  ]);
  assert.deepEqual(
    [tagged.stacked, tagged.segmentColor, tagged.segmentScrollable, tagged.segmentPaddingMd],
    [true, 'secondary', true, undefined],
  );
});

test('a block is its markup, then its styles and links', () => {
  const block = { links: '<link>', styles: 'p {}', html: '<p>', markdown: '# Not converted' };
  assert.equal(returnCombinedContent(block), '# Not converted<p><style>p {}</style><link>');
  assert.equal(returnCombinedContent({ styles: 'p {}' }), '<style>p {}</style>');
});

test('a code page has its own id in all that it shows and runs, but for the footer and what scripts are given', () => {
  const all = Object.fromEntries(['header', 'html', 'styles', 'links', 'markdown', 'footer'].map((key) => [key, `${key} {{id}}.`]));
  const attributes = [{ attribute: 'id', value: '{{id}}' }];
  // As a plain replacement string, "$&" would put "{{id}}" back; this id shows that it is inserted
  // literally.
  const page = shownPage({ ...all, scripts: [{ inline: '{{id}}-app', attributes }, { attributes }] }, '$&');
  assert.equal(page.header, 'header $&.');
  // Markdown comes last here, but first in `returnCombinedContent`.
  assert.equal(page.body, 'html $&.<style>styles $&.</style>links $&.markdown $&.');
  assert.equal(page.footer, 'footer {{id}}.');
  assert.deepEqual(page.scripts, [
    { inline: '$&-app', attributes },
    { inline: '', attributes },
  ]);
});
