/*
 * Runs the real catalogue, not a sample, through the functions that build links. A row is looked
 * up by its title, `linkTo` joins it with a made-up record, and `pickedLink` then adds the header
 * option to the route. `recordsOf` and the row's own `shows` decide together which records a row
 * offers. What comes out is compared with literal routes or looked up with `entryAt`.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Data } from './documents.ts';
import { catalogue, linkTo, newLinkOptions, pickedLink, recordsOf } from './link-catalogue.ts';
import { entryAt } from './routes.ts';

const usual = newLinkOptions();
/**
 * Titles are matched trimmed, and the first match wins. A renamed row yields undefined here, which
 * fails once it is used.
 */
const rowOf = (title: string) => catalogue.find(({ link }) => link.title.trim() === title)!;

test('each kind of record has its page', () => {
  const cases: [row: string, route: string][] = [
    ['Product collections', '/collections/x'],
    ['Bookables', '/bookables/x'],
    ['Subscribables', '/subscriptions/subscribe/x'],
    ['Entities (list)', '/objects/x'],
    ['Entities (add)', '/objects/x/add'],
    ['Page collections (stacks)', '/contentdetail/x?home=x'],
    ['Page collections (indexes)', '/content/x'],
    ['Pages', '/contentdetail/x'],
    ['Notebook collections', '/mynotecollections/x'],
    ['Notebooks', '/mynotes/x'],
    ['Notebook collections (staff)', '/notecollections/x'],
    ['Notebooks (staff)', '/notes/x'],
    ['Segment collections', '/mygroups/x'],
    ['Segments', '/group/x'],
  ];
  for (const [row, route] of cases) assert.equal(linkTo(rowOf(row), { id: 'x' }, usual).route, route, row);
});

test('every link leads to a page', () => {
  for (const row of catalogue) {
    const { link, records, staticPages = [], adds = [] } = row;
    // The row's own link is left out where `nobase` says it has no page, and the record link where
    // `address` makes the record's own field the route.
    const links = [
      ...(link.nobase ? [] : [link]),
      ...staticPages,
      ...adds,
      ...(records && !row.address ? [linkTo(row, { id: 'x' }, usual)] : []),
    ];
    for (const { title, route } of links) assert.ok('page' in entryAt(route)!, `${link.title}, ${title}: ${route}`);
  }
});

test('a record stands in the rows of its kind, and in no other', () => {
  // A row without `shows` accepts whatever `recordsOf` lets through.
  const rowsOf = (path: string, record: Data) =>
    catalogue
      .filter((row) => row.records?.path === path && recordsOf(row, [record]).some((found) => row.shows?.(found) ?? true))
      .map(({ link }) => link.title.trim());
  assert.deepEqual(rowsOf('forms/forms/forms', { object: false }), ['Forms']);
  assert.deepEqual(rowsOf('forms/forms/forms', { object: true }), ['Entities (list)', 'Entities (add)']);
  // A missing flag is not read as false: the form lands in neither kind of row.
  assert.deepEqual(rowsOf('forms/forms/forms', {}), []);
  const notebooks = 'noteCollections/noteCollections/noteCollections';
  assert.deepEqual([false, true].map((staff) => rowsOf(notebooks, { staff })), [['Notebooks'], ['Notebooks (staff)']]); // prettier-ignore
  assert.deepEqual(rowsOf('contentContainers', { displayProperty: null }), ['Page collections (indexes)']);
  assert.deepEqual(rowsOf('contentContainers', { displayProperty: 'stack' }), ['Page collections (stacks)']);
});

test('a document is linked to by its address, and pictures aren’t offered', () => {
  const row = rowOf('Documents');
  const url = 'https://app.example.com/files/abc';
  const prices = { id: 'x', type: 'application', title: 'prices', url };
  assert.deepEqual([row.shows!(prices), row.shows!({ type: 'image' })], [true, false]);
  // The route is an outside address, so `forceBack` adds nothing to it; the title still gets its
  // capital.
  const { title, route } = pickedLink(linkTo(row, prices, usual), newLinkOptions({ forceBack: true }));
  assert.deepEqual([title, route], ['Prices', url]);
});

test('a link takes from its record what was asked for', () => {
  const yoga = { id: 'x', name: 'yoga', icon: 'body', imageUrls: ['a.png', 'b.png'], availableAt: 'main', requiredGroups: ['vip'] };
  const link = linkTo(rowOf('Bookables'), yoga, usual);
  // By default the image stays null although the record has some, and the single location `main`
  // is wrapped into a list.
  assert.deepEqual([link.icon, link.image, link.availableAt, link.requiredGroups], ['body', null, ['main'], ['vip']]);
  const other = linkTo(rowOf('Bookables'), yoga, {
    ...usual,
    dismissWithIcon: false,
    dismissWithImage: true,
    dismissWithDescription: true,
    dismissWithRestrictions: false,
  });
  // The image falls back to the first of `imageUrls`. Rules that aren't taken over become empty
  // lists instead of keeping the record's values.
  assert.deepEqual([other.icon, other.image, other.availableAt, other.requiredGroups], [null, 'a.png', [], []]);
  // Asking for a description the record lacks adds no key at all, whereas not asking for one sets
  // it to null.
  assert.ok(!('description' in other));
});

test('the page of a link can be made to show a way back or the menu', () => {
  const stack = linkTo(rowOf('Page collections (stacks)'), { id: 'c1', title: 'home' }, usual);
  // With both options set the menu wins, and it is joined with `&` because the stack's route
  // already has a query.
  const { title, route } = pickedLink(stack, newLinkOptions({ forceMenu: true, forceBack: true }));
  assert.deepEqual([title, route], ['Home', '/contentdetail/c1?home=c1&forceMenu=true']);
  assert.equal(pickedLink(rowOf('Bookables').link, newLinkOptions({ forceBack: true })).route, '/bookables?forceBack=true');
});
