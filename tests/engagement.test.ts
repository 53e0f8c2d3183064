import assert from 'node:assert/strict';
import { engagersPath, newEngager } from '#domain/engagements';
import { journey } from './browser.ts';

journey('staff put together what members can say without words', async ({ business, person }) => {
  const { documents } = business.business;
  const engagers = () => documents.query({ collection: engagersPath, where: [], order: [] });
  const sam = await person('staff', { at: '#/controls/tools' });
  await sam.tap('ENGAGERS');
  await sam.see('None');
  await sam.tap('Add');
  await sam.page.locator('app-engager-crud').getByRole('button', { name: 'Add', exact: true, disabled: true }).waitFor();
  await sam.fill('Name', 'Cheers');
  await sam.tap('Comments');
  await sam.tap('Reactions');
  await sam.tap('Add Reaction');
  await sam.fill('Name', 'Strong');
  await sam.fill('Emoji', '\u{1F4AA}');
  await sam.tap('Add');
  await sam.tap('Add');
  await sam.see('Added engager');
  const [{ name, comments, reactions }] = engagers() as [ReturnType<typeof newEngager>];
  assert.deepEqual([name, comments, reactions.map((reaction) => reaction.name)], ['Cheers', true, ['Like', 'Dislike', 'Haha', 'Strong']]);
  assert.equal(new Set(reactions.map((reaction) => reaction.id)).size, 4);

  await sam.tap('Detail');
  await sam.fill('Name', '');
  await sam.tap('Save');
  await sam.see('Saved engager');
  await sam.open('#/engager/manager');
  await sam.tap('Unnamed');
  await sam.tap('Delete');
  await sam.tap('Delete');
  await sam.see('None');
  assert.deepEqual(engagers(), []);
});
