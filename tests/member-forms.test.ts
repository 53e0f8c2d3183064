import assert from 'node:assert/strict';
import type { Data } from '#domain/documents';
import { type FieldType, type FormField, type FormRecord, newField, newForm } from '#domain/forms/form';
import { journey } from './browser.ts';
import type { OpenBusiness } from './person.ts';

const field = (name: string, type: FieldType, more: Partial<FormField> = {}): FormField => ({
  ...newField(name.toLowerCase().replace(/\W/g, '')),
  ...{ name, type },
  ...more,
});

/** A form of the business, at "#/forms/{id}". */
async function publish({ business }: OpenBusiness, id: string, form: Partial<FormRecord>) {
  await business.documents.write([{ type: 'set', path: `forms/forms/forms/${id}`, data: { ...newForm(), id, name: id, ...form } }]);
}

const all = ({ business }: OpenBusiness, collection: string): Data[] => business.documents.query({ collection, where: [], order: [] });

/** Without the picture and the day on which it was filled in. */
const answersOf = (submission: Data | undefined) => submission?.['form'].items.map(({ value }: FormField) => value);

journey('a member fills a form in, is interrupted, and finds what was sent', async ({ business, person }) => {
  const items = [
    field('Full name', 'input_text', { required: true }),
    field('Any injury?', 'toggle'),
    field('Which one', 'text_area', {
      required: true,
      ...{ conditionalItemId: 'anyinjury', conditionalOperator: 'equals', conditionalRequiredValue: true },
    }),
  ];
  await publish(business, 'waiver', { items, restrictSubmissionNo: 1 });
  const anna = await person('member', { at: '#/forms' });
  await anna.tap('waiver');
  await anna.fill('Full name', 'Anna Smith');
  await anna.tap('Any injury?');
  await anna.fill('Which one', 'Left knee');
  await anna.page.reload();
  await anna.see('Your answers from before are still here.');
  assert.equal(await (await anna.field('Which one')).inputValue(), 'Left knee');

  await anna.fill('Full name', 'Anna Jones');
  await anna.tap('Submit');
  await anna.see('Thankyou for your submission.');

  const [sent, ...others] = all(business, 'formSubmissions');
  assert.deepEqual(others, []);
  assert.deepEqual(answersOf(sent), ['Anna Jones', true, 'Left knee']);
  assert.partialDeepStrictEqual(sent, { status: 'received', submitted: true, formId: 'waiver' });
  assert.deepEqual(business.documents.read(`users/${sent!['uid']}/forms/${sent!['id']}`), sent);

  await anna.open('#/forms/waiver');
  await anna.see('You have reached the submission limit for this form of 1 times.');
});

journey('members keep records of their own, in the order that they like', async ({ business, person }) => {
  await publish(business, 'goals', {
    ...{ object: true, object_type: 'user_display', object_heading_property: 'goal' },
    ...{ object_sort_byproperty: 'index', object_sort_direction: 'asc', object_nonemessage: 'Set yourself one.' },
    items: [field('Goal', 'input_text', { required: true }), field('Reached', 'toggle', { value: false })],
  });
  const anna = await person('member', { at: '#/objects/goals' });
  await anna.see('Set yourself one.');
  for (const goal of ['Run', 'Swim']) {
    await anna.tap('Add');
    await anna.fill('Goal', goal);
    await anna.page.locator('app-form-cta ion-button').filter({ visible: true }).click();
    await anna.see(goal);
    await anna.isAt('#/objects/goals');
  }
  await anna.tap('Options');
  await anna.tap('Reorder');
  await anna.page.getByRole('button', { name: /^Move record 2/ }).press('ArrowUp');
  await anna.tap('Save');
  await anna.seeNoMore('Reorder');
  const rows = anna.page.locator('app-list-row h3').filter({ visible: true });
  assert.deepEqual(await rows.allInnerTexts(), ['Swim', 'Run']);
});
