import assert from 'node:assert/strict';
import { journey } from './browser.ts';

journey('staff take one change of a record back, keep what was changed since, and take that back, too', async ({ business, person }) => {
  const { documents } = business;
  const path = 'content/welcome';
  const old = { id: 'welcome', heading: 'Welcome', image: 'a.jpg', tags: ['new'] };
  const now = { ...old, heading: 'Hello', tags: ['new', 'old'] };
  const change = { type: 'pages', operation: 'edit', path, old, new: now, date: new Date(), staffUid: null };
  await documents.write([
    { type: 'set', path, data: { ...now, image: 'b.jpg' } },
    { type: 'set', path: 'trackedChanges/one', data: change },
  ]);
  const sam = await person('staff', { at: '#/trackedChanges', width: 1280 });
  await sam.tap('pages');
  await sam.see('"heading": "Hello",');
  const revert = async () => {
    await sam.tap('Revert');
    await sam.see('goes back to how it was before');
    await sam.page.locator('ion-alert').getByRole('button', { name: 'Revert' }).click();
    await sam.see('Reverted');
    // The next one says the same
    await sam.seeNoMore('Reverted');
  };
  await revert();
  assert.deepEqual(documents.read(path), { ...old, image: 'b.jpg' });
  await sam.page.goBack();
  await sam.seeNoMore('Compare changes');
  await sam.tap('revert');
  await sam.see('"heading": "Welcome",');
  await revert();
  assert.deepEqual(documents.read(path), { ...now, image: 'b.jpg' });
});
