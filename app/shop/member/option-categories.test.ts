/*
 * Checks how optionCategories groups options and marks them as choices are made, with and without
 * the rule of one choice per category.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newProductOption } from '#domain/products';
import { optionCategories } from './option-categories.ts';

test('options stand by their category, where one may rule out the others', () => {
  const option = (id: string, category: string) => ({ ...newProductOption(), id, name: id, category });
  const options = [option('s', 'size'), option('bag', 'extras'), option('m', 'size'), option('card', 'extras')];
  const shown = (disallowMultiInCategorySelect: boolean, ...chosen: string[]) =>
    optionCategories({ disallowMultiInCategorySelect }, options, new Set(chosen)).map(({ name, made, options }) => {
      // Writes each category as a short string: ! or ? for made or not, + for active, - for
      // disabled.
      const marks = options.map(({ id, active, disabled }) => `${active ? '+' : disabled ? '-' : ''}${id}`);
      return `${name}${made ? '!' : '?'} ${marks.join(' ')}`;
    });
  assert.deepEqual(shown(true), ['size? s m', 'extras? bag card']);
  assert.deepEqual(shown(true, 'm'), ['size! -s +m', 'extras? bag card']);
  // Without the rule both extras stay active, and the unknown id "gone" changes nothing.
  assert.deepEqual(shown(false, 'm', 'bag', 'card', 'gone'), ['size! s +m', 'extras! +bag +card']);
});
