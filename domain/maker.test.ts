/*
 * Covers two filters over plain lists: lessons must meet search, folder and tag at once, and
 * releases are cut off just above the version in use.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { foundLessons, returnRelevantReleases } from './maker.ts';

test('a search, a folder and a tag find lessons together', () => {
  const lessons = [
    { title: 'Classes', folder: 'fundamentals', tags: ['bookings', 'bookables'] },
    { title: 'Ask with a form', folder: 'fundamentals', tags: ['forms'] },
    { title: 'Forms for experts', folder: 'more', tags: ['forms', 'relators'] },
    { title: 'Without anything' },
  ];
  // An empty search matches any title. Letters may match part of a title, folder or tag, so `Book`
  // finds `bookings`, but a chosen tag must match whole: `form` finds nothing.
  const cases: [search: string, folder: string | null, tag: string | null, found: number[]][] = [
    ['', null, null, [0, 1, 2, 3]],
    ['', null, 'forms', [1, 2]],
    ['', 'fundamentals', 'forms', [1]],
    ['Book', null, null, [0]],
    ['FUNDA', null, 'forms', [1]],
    ['', null, 'form', []],
  ];
  for (const [search, folder, tag, found] of cases) {
    assert.deepEqual(
      foundLessons(lessons, { search, folder, tag }).map((lesson) => lessons.indexOf(lesson)),
      found,
      `${search} ${folder} ${tag}`,
    );
  }
});

test('staff read about the version that comes next, their own and all before', () => {
  // Each letter is a version, newest first.
  const shown = (versions: string, own: string) =>
    returnRelevantReleases(
      [...versions].map((version) => ({ version })),
      own,
    )
      .map(({ version }) => version)
      .join('');
  assert.equal(shown('ABCD', 'C'), 'BCD');
  assert.equal(shown('ABCD', 'A'), 'ABCD');
  assert.equal(shown('ABCD', 'X'), 'ABCD');
  // The first `C`, at index 2, decides, so the slice starts at 1 and keeps both.
  assert.equal(shown('ABCCD', 'C'), 'BCCD');
});
