/*
 * Checks the rules by which a form is settled for storing, keeps its keys, refuses clashing names
 * and words its conditions. The tests build plain records with field() and formOf() and run under
 * Node's test runner. Many cases turn on two arguments, the form as edited and the form as stored:
 * what was stored before is followed or let through, and what is new is checked.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type FormField, type FormRecord, newField, newForm } from '#domain/forms/form';
import { conditionText, usualCondition } from './conditions.ts';
import { comparable } from '#domain/forms/records';
import { keyProblem, ofKind, routesOf, settled } from './form-rules.ts';

/**
 * The id doubles as the name unless own gives another, which is why conditions below read “number”
 * and “radio”.
 */
const field = (id: string, own: Partial<FormField>): FormField => ({ ...newField(id), name: id, type: 'input_text', ...own });
const formOf = (items: FormField[], own: Partial<FormRecord> = {}): FormRecord => ({ ...newForm(), items, ...own });

const filter = { object_filter_name: 'F', object_filter_id: 'f', object_filter_operator: '==', object_filter_value: null };

test('what a form is stored with', () => {
  const typed = formOf([
    field('a', { name: ' Full name  here ', value: '' }),
    field('b', { type: 'checkbox_select', value: 'Red, Blue' }),
    field('c', { type: 'map', value: '{"x":0}' }),
    field('d', { type: 'toggle', value: false }),
  ]);
  // Empty text becomes null, and so does a toggle that is off. “Red, Blue” is split at the comma
  // with its space kept, and the map's text is parsed.
  const stored = settled(typed, null);
  assert.deepEqual(
    stored.items.map(({ value }) => value),
    [null, ['Red', ' Blue'], { x: 0 }, null],
  );
  // With no heading chosen, the first field's key is used. “ Full name  here ” is trimmed and put
  // in lower case, and its first space alone becomes an underscore.
  assert.equal(stored.object_heading_property, 'full_name  here');
  assert.equal(typed.items[2]!.value, '{"x":0}', 'what is on the screen is left alone');
  assert.deepEqual(settled(stored, stored), stored);
  assert.equal(settled({ ...typed, object_heading_property: 'own' }, null).object_heading_property, 'own');
  assert.throws(() => settled(formOf([field('c', { name: 'Pets', type: 'map', value: '{' })]), null), /Pets/);

  const routes = { submissionRoute: '/myforms/form/f', saveRoute: '/myforms/form/f' };
  const tool = { ...newForm(), ...ofKind('tool', false) };
  // Routes are given when noReview is set, object isn't and both routes are empty, so a saveRoute
  // of its own is enough to get null.
  for (const [form, expected] of [
    [newForm(), null],
    [tool, routes],
    [{ ...tool, saveRoute: '/home' }, null],
    [{ ...tool, object: true }, null],
  ] as const) {
    assert.deepEqual(routesOf(form, 'f'), expected);
  }
});

test('lists go on showing and sorting by a field that staff call otherwise', () => {
  const stored = formOf([field('a', { name: 'Item' }), field('b', { name: 'Count' })], {
    object_heading_property: 'item',
    object_sort_byproperty: 'index',
    object_filters: [{ ...filter, object_filter_byproperty: 'count' }],
  });
  // Ids go by position, so named('Article', 'Count', 'Item') renames a, keeps b and adds c.
  const named = (...names: string[]) => ({ ...stored, items: names.map((name, at) => field('abc'[at]!, { name })) });
  const keysOf = (form: FormRecord) => {
    const { object_heading_property, object_sort_byproperty, object_filters } = settled(form, stored);
    return [object_heading_property, object_sort_byproperty, object_filters[0]!.object_filter_byproperty];
  };
  // No field has the key item any more; stored field a had it and is now Article, so the heading
  // follows to article. The key index belongs to no field and stays.
  assert.deepEqual(keysOf(named('Article', 'How many')), ['article', 'index', 'how_many']);
  assert.deepEqual(keysOf({ ...stored, object_property: 'id' }), ['a', 'index', 'b']);
  // The third field has the key item now, and a key that is in use isn't followed, though field a
  // was renamed.
  assert.deepEqual(keysOf(named('Article', 'Count', 'Item')), ['item', 'index', 'count'], 'another field has that name now');
});

test('no new field of an entity form takes the place of another answer', () => {
  const old = [field('a', { name: 'Size' }), field('b', { name: 'size ' })];
  const stored = formOf(old, { object: true });
  // The second entry is laid over the stored form for that case. With object_property 'id' the
  // added field's key is new, and with 'name' its capitals count, so neither clashes. A
  // subordinate form is checked against reservedKeys, which has parent, and another entity form
  // against id and index.
  const cases: [name: string, own: Partial<FormRecord>, problem: RegExp | null][] = [
    ['Colour', {}, null],
    ['ID ', {}, /“id”/],
    ['Index', {}, /“index”/],
    ['SIZE', {}, /called “SIZE”/],
    ['SIZE', { object_property: 'name' }, null],
    ['Size', { object_property: 'id' }, null],
    ['id', { object: false }, null],
    ['Parent', {}, null],
    ['Parent', { subordinate: true }, /“parent”/],
    ['Parent', { subordinate: true, object: false }, /“parent”/],
    ['Name', { subordinate: true }, null],
  ];
  for (const [name, own, problem] of cases) {
    const added = field('new', { name });
    const found = keyProblem(added, { ...stored, items: [...old, added], ...own }, stored);
    if (problem) assert.match(found!, problem);
    else assert.equal(found, null, name);
  }
  assert.equal(keyProblem(old[0]!, stored, stored), null, 'what was stored that way can still be saved');
  // storedKey() gives null when the stored form was no entity form, so the early return is missed
  // and the clash with field b is found.
  assert.match(keyProblem(old[0]!, stored, { ...stored, object: false })!, /called/, 'as an entity form it is new');
});

test('no two fields have one name, since lists and dictionaries hold answers by it', () => {
  const old = [field('a', { name: 'Notes' }), field('b', { name: 'Notes' })];
  const stored = formOf(old);
  const problemOf = (one: FormField, before: FormRecord | null = stored) => keyProblem(one, { ...stored, items: [...old, one] }, before);
  assert.match(problemOf(field('c', { name: 'Notes ' }))!, /called “Notes”/);
  assert.match(problemOf(field('a', { name: 'Notes' }), null)!, /called/);
  assert.deepEqual(
    [problemOf(old[0]!), problemOf(field('c', { name: 'Food' }))],
    [null, null],
    'what was stored that way can still be saved',
  );
});

test('a form knows what it has asked under other names', () => {
  const stored = formOf([field('a', { name: 'Food' }), field('b', { name: 'Age' })]);
  const asked = ({ formerItems }: FormRecord) => formerItems.map(({ id, name }) => [id, name]);
  // Field a changes its name and field b is dropped; both old names are remembered.
  const renamed = settled({ ...stored, items: [field('a', { name: 'Allergies' })] }, stored);
  const both = [
    ['a', 'Food'],
    ['b', 'Age'],
  ];
  assert.deepEqual(asked(renamed), both);
  assert.deepEqual(asked(settled(renamed, renamed)), both);
  // Food and Age are in use again and leave the former items, while Allergies enters them.
  assert.deepEqual(asked(settled({ ...renamed, items: stored.items }, renamed)), [['a', 'Allergies']]);
});

test('a filter compares numbers with numbers', () => {
  const form = formOf([field('a', { name: 'Count', type: 'input_number' }), field('b', { name: 'Size' })], { object: true });
  const valueOf = (object_filter_byproperty: string, object_filter_value: string) =>
    comparable(
      { object_filter_name: 'F', object_filter_id: 'f', object_filter_operator: '==', object_filter_byproperty, object_filter_value },
      form,
    ).object_filter_value;
  // Numeric text becomes a number for a number field and for index. The empty string and
  // user_input stay text, and so does “38” for a text field.
  assert.deepEqual(
    [valueOf('count', '0'), valueOf('count', 'user_input'), valueOf('count', ''), valueOf('size', '38'), valueOf('index', '5')],
    [0, 'user_input', '', '38', 5],
  );
});

test('conditions can be read, and begin as people mean them', () => {
  const options = [
    { key: 'radio_options', value: ['Yes', 'No'] },
    { key: 'radio_options_ids', value: ['y', 'n'] },
  ];
  const fields = [
    field('toggle', { name: 'Any injury?', type: 'toggle' }),
    field('number', { type: 'input_number' }),
    field('radio', { type: 'radio_select', configurations: options }),
    field('text', {}),
  ];
  const usual = fields.map((deciding) => conditionText({ conditionalItemId: deciding.id, ...usualCondition(deciding) }, fields));
  assert.deepEqual(usual, ['if “Any injury?” is on', 'if “number” is greater than 0', 'if “radio” is “Yes”', 'if “text” has an answer']);
  // A missing deciding field, an operator of null and a required value that is no option each read
  // as never.
  const lost = { conditionalItemId: 'gone', ...usualCondition(fields[0]!) };
  assert.match(conditionText(lost, fields)!, /^never/);
  assert.match(conditionText({ ...lost, conditionalItemId: 'text', conditionalOperator: null }, fields)!, /^never/);
  const renamed = { conditionalItemId: 'radio', ...usualCondition(fields[2]!), conditionalRequiredValue: 'maybe' };
  assert.match(conditionText(renamed, fields)!, /^never.*“maybe”/);
  assert.equal(conditionText(newField('x'), fields), null);
});
