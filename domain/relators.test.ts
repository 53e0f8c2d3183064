/*
 * Checks the rules of shared records on small made-up levels and forms. Levels stand lowest first,
 * so a level's place in the list decides what it includes. The first two tests cover what levels
 * allow, the last two which forms and answers belong to a record.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type FormRecord, newField, newForm } from './forms/form.ts';
import { allowsNothing, answersIn, formsOf, newPermission, partOf, rightsIn } from './relators.ts';

test('a level brings those beneath it along, and what everybody gets comes alone', () => {
  // Each level may read just the form that bears its own id, so the ids that `read` returns show
  // which levels applied.
  const level = (id: string, autoAssign = false) => ({ ...newPermission(id), autoAssign, readForms: [id] });
  const levels = [level('sees'), level('all', true), level('also', true), level('keeps')];
  const read = (uid: string | null, shared: object, staff = false, permissions = levels) => {
    const { isPermissionAvailable } = rightsIn({ permissions }, { ...shared }, { uid, staff });
    return levels.filter(({ id }) => isPermissionAvailable(id, 'r')).map(({ id }) => id);
  };
  assert.deepEqual(read('anna', { keeps: ['anna'] }), ['sees', 'all', 'also', 'keeps']);
  // `gone` is no level and changes nothing. Whoever holds a level gets no automatic one on top.
  assert.deepEqual(read('anna', { sees: ['anna'], gone: ['anna'] }), ['sees']);
  // Without a level of her own, Anna gets the first automatic one alone: neither `sees` beneath it
  // nor `also`.
  assert.deepEqual(read('anna', { keeps: ['ben'] }), ['all']);
  assert.deepEqual(read('anna', {}, false, [level('sees')]), []);
  assert.deepEqual(read(null, {}), []);
  assert.deepEqual(read('sam', {}, true, []), ['sees', 'all', 'also', 'keeps']);
});

test('a level allows nothing until it, or one below it, names something', () => {
  const permissions = [newPermission('new'), { ...newPermission('adds'), createForms: ['task'] }, newPermission('leads')];
  // `next` isn't in the list, so all three count as below it, and `adds` gives it something, as it
  // does `leads`.
  const found = [...permissions, newPermission('next')].filter((level) => allowsNothing(level, { permissions }));
  assert.deepEqual(found, permissions.slice(0, 1));
  assert.equal(allowsNothing(newPermission('first'), { permissions: [] }), true);
});

test('the base form comes first of those with its place, and the door to a record from above shows nothing in it', () => {
  const form = (id: string, index: number, of: string | null, above: string | null = null): FormRecord => ({
    ...newForm(),
    id,
    index,
    object_relevant_relator_id: of,
    object_parent_relator_id: above,
  });
  const family = { id: 'family', baseFormId: 'base' };
  const forms = [
    form('task', 9, 'family'),
    form('base', 9, null, 'club'),
    form('trips', 1, 'trip', 'family'),
    form('up', 0, 'family', 'club'),
  ];
  // `task` goes in twice and comes out once. `up` drops out for its parent `club`; `base` has the
  // same parent, but its id is compared first.
  const found = formsOf(family, [...forms, forms[0]!]).map((one) => [one.id, partOf(family, one)]);
  assert.deepEqual(found, [
    ['trips', 'link'],
    ['base', 'base'],
    ['task', 'attached'],
  ]);
});

test('no, 0 and what was emptied are answers, and none of them is who shares the record or where it belongs', () => {
  const items = Object.entries({ Pets: false, Children: 0, City: '', Since: null, Parent: 'x', keeps: 'y' }).map(([name, value]) => ({
    ...newField(name),
    name,
    value,
  }));
  const answers = answersIn({ items, object_property: 'replace_name' }, { permissions: [newPermission('keeps')] });
  assert.deepEqual(answers, { pets: false, children: 0, city: '', since: null });
});
