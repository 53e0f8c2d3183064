/*
 * Drives one staff member's app in several tabs of one browser and checks that no tab overwrites,
 * repeats or drops what another one did. Each journey opens its first tab through `person` and
 * takes the others from it with `anotherTab`, so they share what the browser keeps. The results
 * are read straight from the business's documents, or from a field after a reload, because a
 * message on the screen wouldn't show a doubled or lost record.
 */
import assert from 'node:assert/strict';
import { setTimeout as pause } from 'node:timers/promises';
import { bookableGroupsPath, bookablesPath, newBookable } from '#domain/bookables';
import type { Data } from '#domain/documents';
import { newProduct } from '#domain/products';
import { journey } from './browser.ts';
import { type OpenBusiness, Person, until } from './person.ts';

const all = ({ documents }: OpenBusiness, collection: string): Data[] => documents.query({ collection, where: [], order: [] });

/**
 * The new page comes from the same browser context, so it shares storage and sign-in with the
 * first. `at` is a bare hash such as `#/products/manager`; resolved against the current address,
 * it replaces the hash alone.
 */
async function anotherTab({ page }: Person, at: string): Promise<Person> {
  const tab = new Person(await page.context().newPage());
  await tab.page.goto(new URL(at, page.url()).href);
  return tab;
}

journey('what is added in two tabs are two records, and what is tried twice in one of them is one', async ({ business, person }) => {
  const at = '#/products/manager/add';
  const titles = () =>
    all(business, 'products')
      .map(({ title }) => title)
      .sort();
  const first = await person('staff', { at, width: 1280 });
  await first.fill('Name', 'Strap');
  // The second tab is expected to open with this text, so it has to be kept before that tab
  // exists.
  await first.keeps('typed', 'Strap');
  const second = await anotherTab(first, at);
  await second.shows('Name', 'Strap');
  await second.fill('Name', 'Mat');
  await second.tap('Add');
  await second.see('Added product');
  await first.tap('Add');
  await first.see('Added product');
  assert.deepEqual(titles(), ['Mat', 'Strap']);

  // The store is asked whether the record arrived, since the tab gets no answer that it could
  // show. The result is a function that lets the tab hear again: it is called at once after
  // 'Block', and not at all after 'Towel'.
  const addUnheard = async (title: string) => {
    const hearsAgain = await second.losesAnswersTo(title);
    await second.fill('Name', title);
    await second.keeps('typed', title);
    await second.tap('Add');
    await until(() => titles().includes(title));
    return hearsAgain;
  };
  await second.open(at);
  (await addUnheard('Block'))();
  await second.page.reload();
  await second.see('What you have typed before has arrived.');
  await second.shows('Name', '');
  assert.deepEqual(titles(), ['Block', 'Mat', 'Strap']);

  // While that tab still tries, another one adds something else
  await second.open(at);
  await addUnheard('Towel');
  const third = await anotherTab(first, at);
  await third.see('What you have typed before has arrived.');
  await third.fill('Name', 'Wheel');
  await third.tap('Add');
  await third.see('Added product');
  assert.deepEqual(titles(), ['Block', 'Mat', 'Strap', 'Towel', 'Wheel']);
});

journey('a tab that is left takes nothing along that another one keeps', async ({ business, person }) => {
  const [list, at] = ['#/products/manager', '#/products/manager/strap'];
  await business.documents.write([{ type: 'set', path: 'products/strap', data: { ...newProduct(), title: 'Strap' } }]);
  const first = await person('staff', { at, width: 1280 });
  await first.shows('Name', 'Strap');
  const second = await anotherTab(first, list);
  await second.open(at);
  await second.shows('Name', 'Strap');
  await first.fill('Name', 'Long strap');
  await first.keeps('typed', 'Long strap');
  await second.page.goBack();
  await second.isAt(list);
  // Gives the tab that was left time for whatever it still does on leaving. Without the pause, the
  // reload could come before any harm is done.
  await pause(1000);
  await first.page.reload();
  await first.shows('Name', 'Long strap');
});

journey('classes that are added in two tabs are two classes', async ({ business, person }) => {
  const yoga = { ...newBookable(), id: 'yoga', name: 'Yoga', type: 'recurring', groupId: 'all' };
  await business.documents.write([
    { type: 'set', path: `${bookableGroupsPath}/all`, data: { id: 'all', name: 'All', index: 1 } },
    { type: 'set', path: `${bookablesPath}/yoga`, data: yoga as never },
  ]);
  const at = '#/bookables/manager/yoga';
  const dates = (): Data[] => (business.documents.read(`${bookablesPath}/yoga`) as Data)['recurringOptions'].bookableItems;
  const first = await person('staff', { at, width: 1280 });
  await first.tap('Classes');
  await first.tap('Add Class');
  await first.fill('Start time', '2030-05-07T10:00');
  await first.fill('Duration (mins)', '45');
  await first.keeps('typed', '2030-05-07');
  const second = await anotherTab(first, at);
  await second.tap('Classes');
  await second.tap('Add Class');
  await second.see('It isn’t added yet.');
  await second.fill('Start time', '2030-05-08T10:00');
  for (const tab of [second, first]) {
    await tab.fill('Number', '2');
    await tab.tap('Generate 2');
    await tab.tap('Save');
    await tab.see('Saved bookable');
  }
  const ids = dates().map(({ id }) => id);
  // Two tabs with two classes each make four. Had the later save replaced the earlier one, there
  // would be two, and shared ids would make the set smaller than the list.
  assert.deepEqual([ids.length, new Set(ids).size], [4, 4]);
  await first.tap('Add Class');
  await first.shows('Start time', '');
});
