import assert from 'node:assert/strict';
import { test } from 'node:test';
import { threeWayMerge } from './merge.ts';
import { duplicate, withElementIds, newElementId } from './element-ids.ts';

interface Entry {
  title: string;
  icon?: string;
  pages?: Entry[];
  listMark?: string;
}
const stored: Entry[] = [{ title: 'a' }, { title: 'a' }, { title: 'b', pages: [{ title: 'c' }, { title: 'd' }] }];
const titles = (list: unknown): string =>
  (list as Entry[]).map(({ title, icon, pages }) => title + (icon ?? '') + (pages ? `(${titles(pages)})` : '')).join(' ');
/** Changes the entries at these places, as "2.0" for the first page of the third one. */
const edit = (list: Entry[], changes: Record<string, Partial<Entry>>): Entry[] =>
  Object.entries(changes).reduce((all, [place, change]) => {
    const [at, ...rest] = place.split('.').map(Number);
    const changed = (entry: Entry) =>
      rest.length ? { ...entry, pages: edit(entry.pages!, { [rest.join('.')]: change }) } : { ...entry, ...change };
    return all.map((entry, i) => (i === at ? changed(entry) : entry));
  }, list);

test('everybody finds the same marks, each once, and those that are there stay', () => {
  const first = withElementIds(stored);
  assert.deepEqual(first, withElementIds(structuredClone(stored)));
  assert.equal(withElementIds(first), first);
  assert.equal(new Set(first.map(({ listMark }) => listMark)).size, 3);
  const [original] = first;
  assert.notEqual(duplicate(original!).listMark, original!.listMark);
  // Somebody adds what an entry held before it was edited
  const grown = withElementIds([{ ...original!, title: 'new' }, { title: 'a' }]);
  assert.notEqual(grown[0]!.listMark, grown[1]!.listMark);
});

test('two people in one list of entries keep each other’s work, also when it was stored without marks', () => {
  const read = withElementIds(stored);
  const anna = threeWayMerge(read, edit(read, { 0: { title: 'anna' }, '2.1': { icon: '!' } }), stored);
  assert.equal(titles(anna), 'anna a b(c d!)');
  assert.equal(
    (anna as Entry[]).every(({ listMark }) => listMark),
    true,
  );

  const ben = edit(read, { 0: { icon: '?' }, 1: { title: 'ben' }, '2.1': { title: 'D' } });
  const added = { title: 'new', ...newElementId() };
  assert.equal(titles(threeWayMerge(read, [added, ...ben.toReversed()], anna)), 'new b(c D!) ben anna?');
  // What has an id needs no mark, but comes back with marks on what it holds
  const whole = [{ title: 'b', pages: [{ title: 'c' }, { title: 'd' }], id: 'b' }];
  assert.equal(titles(threeWayMerge([], whole, withElementIds(whole))), 'b(c d)');
  // Deleting needs no marks to be there yet
  assert.equal(titles(threeWayMerge(read, [], stored)), '');
});
