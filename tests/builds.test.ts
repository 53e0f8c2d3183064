/*
 * Takes one build config through its life in a browser, from adding it to deleting it, and
 * compares the stored document with what the screen shows.
 */
import assert from 'node:assert/strict';
import { journey } from './browser.ts';

journey('staff keep a function for the build of their app, and the code outlives a change of its type', async ({ business, person }) => {
  const staff = await person('staff', { at: '#/buildcustomization/manager' });
  await staff.see('None');
  await staff.tap('Add');
  await staff.fill('Name', 'Newsletter');
  const choose = async (type: string) => {
    await staff.tap('Type');
    await staff.tap(type);
  };
  await choose('Global styles');
  await staff.fill('Code', 'export const news = 1;');
  // The code was typed under another type, so this switch is what could lose it.
  await choose('Firebase functions');
  await staff.fill('Export', 'news');
  await staff.see('export const news = 1;');
  await staff.tap('Add');
  await staff.see('Added build config.');

  const stored = () => business.documents.query({ collection: 'buildConfigs', where: [], order: [] });
  // The empty default lets a missing record fail in the comparison below instead of here. `id` and
  // `lastChanged` differ with each run, so they are taken out first.
  const [{ id, lastChanged, ...added } = {}] = stored();
  const expected = { name: 'Newsletter', type: 'function', index: 0, content: 'export const news = 1;', functionDeploymentExport: 'news' };
  assert.deepEqual(added, { ...expected, functionFileName: '', lastDeployed: null });

  await staff.tap('Save');
  await staff.see('Saved build config');
  assert.ok(stored()[0]!['lastChanged'] > lastChanged);
  await staff.tap('History');
  await staff.see('changed by');
  await staff.tap('Delete');
  // The page's own button is called Delete too, so the search stays inside the dialog.
  await staff.page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await staff.isAt('#/buildcustomization/manager');
  await staff.see('None');
  assert.equal(business.documents.read(`buildConfigs/${id}`), null);
});
