/*
 * Drives the form editor as staff would and then reads the stored forms to see what was really
 * saved. The first journey builds a form from nothing on one page. The second opens one form on
 * two pages at once, so that edits to the same field overlap and must be merged. Both use the same
 * helpers to add a field, and both look past the screen at the documents underneath.
 */
import assert from 'node:assert/strict';
import { type FormRecord, formsPath, newField, newForm, newFormCollection } from '#domain/forms/form';
import { journey, type Start } from './browser.ts';
import type { Person } from './person.ts';

const formsOf = ({ business }: Start) => business.business.documents.query({ collection: formsPath, where: [], order: [] }) as FormRecord[];

async function beginField(person: Person, type: string, name: string) {
  await person.tap('Add a field');
  await person.see('What do people answer?');
  await person.tap(type);
  await person.fill('Name', name);
}

/**
 * Runs `more` while the dialog is still open, after the name is filled in and before Add. The wait
 * for the dialog to go keeps the next step from acting on the old one.
 */
async function addField(person: Person, type: string, name: string, more: () => Promise<unknown> = () => Promise.resolve()) {
  await beginField(person, type, name);
  await more();
  await person.tap('Add');
  await person.seeNoMore('Add Field');
}

journey('staff build a waiver on a phone', async (start) => {
  const { documents } = start.business.business;
  await documents.write([{ type: 'set', path: 'formCollections/health', data: { ...newFormCollection(), id: 'health', name: 'Health' } }]);
  const anna = await start.person('staff', { at: '#/form-manager/add?type=submittable&collectionId=health' });
  await anna.fill('Name', 'Waiver');
  await anna.tap('Fields');
  const required = () => anna.tap('Required');
  await addField(anna, 'Text', 'Full name', required);
  await addField(anna, 'Date', 'Birthday', required);
  await addField(anna, 'Toggle (on/off)', 'Any injury?');
  await addField(anna, 'Extended text', 'What happened?', async () => {
    await required();
    await anna.tap('Conditional field');
    await anna.page.getByRole('radio', { name: 'Any injury?' }).click();
    await anna.see('if “Any injury?” is on');
  });
  await addField(anna, 'Single select', 'Level', () => anna.fill('Options', 'Beginner\nAdvanced, or so\n'));
  await addField(anna, 'Signature', 'Signature', required);
  await addField(anna, 'Image', 'Photo');
  await anna.tap('Save form');
  await anna.see('Added form');
  await anna.seeNoMore('Save form');

  const [form] = formsOf(start);
  // Fields are stored in the order they were added, so index 2 is the toggle. Its id is needed
  // because a condition refers to its field by id, not by name.
  const injury = form!.items[2]!.id;
  // "Full name" becomes the key full_name: lower case, with an underscore for the space.
  assert.deepEqual([form!.collection, form!.object_heading_property, form!.noReview], ['health', 'full_name', false]);
  assert.deepEqual(
    form!.items.map(({ name, type, required }) => [name, type, required]),
    [
      ['Full name', 'input_text', true],
      ['Birthday', 'date', true],
      ['Any injury?', 'toggle', false],
      ['What happened?', 'text_area', true],
      ['Level', 'radio_select', false],
      ['Signature', 'signature', true],
      ['Photo', 'image', false],
    ],
  );
  const { conditionalItemId, conditionalOperator, conditionalRequiredValue } = form!.items[3]!;
  assert.deepEqual([conditionalItemId, conditionalOperator, conditionalRequiredValue], [injury, 'equals', true]);
  // Line breaks and commas both separate options, spaces around them go, and the last line break
  // adds no empty option: two typed lines give three options.
  assert.deepEqual(form!.items[4]!.configurations, [{ key: 'radio_options', value: ['Beginner', 'Advanced', 'or so'] }]);
});

journey('two staff work on the fields of one form, and nothing is lost', async (start) => {
  const { documents } = start.business.business;
  const items = ['Item', 'Count'].map((name, at) => ({ ...newField(`f${at}`), name, type: 'input_text' }));
  const stock = { ...newForm(), id: 'stock', name: 'Stock', object: true, object_type: 'staff_display', items };
  await documents.write([{ type: 'set', path: `${formsPath}/stock`, data: stock }]);
  const at = '#/form-manager/stock';
  const [anna, ben] = await Promise.all([start.person('staff', { at }), start.person('staff', { at, width: 1280 })]);
  await Promise.all([anna.tap('Fields'), ben.tap('Fields')]);

  // Anna opens the field before Ben changes and saves it, and presses Done after him. Her save
  // must therefore carry her new name without putting back the old default value.
  await anna.tap('Item');
  await anna.fill('Name', 'Article');
  await anna.see(/all existing object keys will be invalidated/);
  await ben.tap('Item');
  await ben.fill('Default value', 'Towel');
  await ben.tap('Done');
  await ben.see('Saved form');
  await addField(ben, 'Number', 'Price');
  await ben.tap('Save');
  await anna.tap('Done');
  await anna.see('Saved form');
  // Neither page is reloaded, so each has to receive the other's change by itself.
  await Promise.all([anna.see('Price'), ben.see('Article')]);
  const stored = () => formsOf(start)[0]!.items.map(({ name, value }) => [name, value]);
  assert.deepEqual(stored(), [
    ['Article', 'Towel'],
    ['Count', null],
    ['Price', null],
  ]);

  // A name under which its answers would be lost
  await beginField(ben, 'Text', 'count');
  // The stored field is "Count", so names that differ only in case count as the same.
  await ben.tap('Add');
  await ben.see(/Another field is called “count”/);
  await ben.tap('Close');
  await ben.tap('Leave');

  await addField(ben, 'Dictionary', 'Maker');
  await ben.tap('Maker');
  // The JSON is cut off in the middle, so Done must refuse it.
  await (await ben.field('Default value')).fill('{"name":');
  await ben.tap('Done');
  await ben.see(/The default value of "Maker" can't be read/);
  // Neither "count" nor Maker has reached the store.
  assert.equal(stored().length, 3);
});
