/*
 * Checks how receivedForm cleans a form that a member has sent, measured against the form that
 * staff wrote. A submission goes in with the own form, and the result is compared directly or
 * handed to the functions that read answers. The tests share the phone field, whose link_replacer
 * stays as long as the own form has the same text under the same field id.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { heldAnswer } from './answers.ts';
import { chosenLabels, readAnswer } from './fields.ts';
import { type FieldType, newField, newForm } from './form.ts';
import { receivedForm } from './received.ts';

const phone = {
  ...newField('phone'),
  name: 'Phone',
  type: 'input_text' as const,
  configurations: [
    { key: 'link_replacer', value: ' :' },
    { key: 'link_formatter', value: 'tel:${}' },
  ],
};
const own = { ...newForm(), name: 'Waiver', items: [phone] };

test('a form comes back as it was sent', () => {
  const injuries = { ...newField('injuries'), name: 'Injuries', type: 'checkbox_select' as const, value: ['1', '2'] };
  const nested = { ...newField('who'), name: 'Who', type: 'array' as const, value: [{ name: 'Ben', age: 0 }] };
  const sent = { ...own, items: [{ ...phone, value: '0412 345' }, injuries, nested] };
  assert.deepEqual(receivedForm(sent, own), { name: 'Waiver', items: sent.items });
});

test('a pattern that staff did not write is left out, and what they did stays', () => {
  // Nested repetition backtracks on sixty a's before a sign that doesn't match, so readAnswer
  // would practically not return if this setting got through.
  const endless = { key: 'link_replacer', value: '(a+)+$:' };
  const sent = { ...own, items: [{ ...phone, value: `${'a'.repeat(60)}!`, configurations: [endless, ...phone.configurations] }] };
  const [field] = receivedForm(sent, own).items;
  assert.deepEqual(field!.configurations, phone.configurations);
  assert.match(readAnswer(field!, String(field!.value)).text, /^a+!$/);
  // Without an own form neither link_replacer finds its equal, and of three settings
  // link_formatter alone is left.
  assert.equal(receivedForm(sent, null).items[0]!.configurations.length, 1);
});

test('staff can open whatever a member has made of it', () => {
  const types: (FieldType | null)[] = ['input_text', 'date', 'location', 'checkbox_select', 'radio_select', 'map', 'array', 'image', null];
  const junk = [undefined, null, 7, 'text', {}, [], [null, { a: [1] }], { id: {} }, new Date(NaN)];
  // No assertion is needed, as an exception would fail the test.
  for (const form of [...junk, { items: junk }, { items: [{ id: 'a', configurations: junk }], name: {} }]) receivedForm(form, own);
  for (const type of types) {
    for (const value of junk) {
      // The dots and slashes keep this form_id from matching word characters and hyphens, so the
      // setting is dropped.
      const configurations = [{ key: 'radio_options', value }, { key: 'form_id', value: '../users/x' }, ...junk];
      const [field] = receivedForm({ items: [{ id: 'a', name: value, type, value, configurations }] }, own).items;
      assert.ok(field);
      assert.ok(!field.configurations.some(({ key }) => key === 'form_id'));
      heldAnswer(field);
      chosenLabels(field);
      readAnswer(field, String(field.value ?? ''));
    }
  }
});
