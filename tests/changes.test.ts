/*
 * Plays staff who take back tracked changes and checks what is stored afterwards. A tracked change
 * holds the record before and after it, as old and new; some journeys write one themselves, others
 * cause it by deleting or merging on the pages. Where a journey writes its own, the stored record
 * often differs from new on purpose, to show what happens to edits made since. The shared revert
 * function presses through the dialog when a plain success is expected, and journeys that expect a
 * question or a refusal press the buttons themselves.
 */
import assert from 'node:assert/strict';
import { autoprocessorsPath, newAutoprocessor } from '#domain/automations';
import { bookablesPath, itemsOf, newBookable, newClassItem, withItems } from '#domain/bookables';
import { locationsPath } from '#domain/locations';
import { newOpeningHours } from '#domain/opening-hours';
import { newProduct, newProductCollection, newTracker } from '#domain/products';
import { newReminder, remindersPath } from '#domain/reminders';
import { type RewardProgramRecord, newRewardProgram, newRewardProgramGroup, newRule, programsPath } from '#domain/rewards';
import { journey } from './browser.ts';
import { type Person, until } from './person.ts';

journey('staff take one change of a record back, keep what was changed since, and take that back, too', async ({ business, person }) => {
  const { documents, db } = business;
  const path = 'content/welcome';
  // Reads the row from the database itself, so the comparison covers the whole record as it is
  // stored.
  const stored = () =>
    JSON.parse(db.prepare("SELECT data FROM documents WHERE collection = 'content' AND id = 'welcome'").get()!['data'] as string);
  const old = { id: 'welcome', index: 1, heading: 'Welcome', image: 'a.jpg', tags: ['new'] };
  const now = { ...old, heading: 'Hello', tags: ['new', 'old'] };
  const change = { type: 'pages', operation: 'edit', path, old, new: now, date: new Date(), staffUid: null };
  // The image is a.jpg on both sides of the change but b.jpg in the stored record, so it was
  // edited since and is no part of what gets taken back.
  await documents.write([
    { type: 'set', path, data: { ...now, image: 'b.jpg' } },
    { type: 'set', path: 'trackedChanges/one', data: change },
  ]);
  const sam = await person('staff', { at: '#/trackedChanges', width: 1280 });
  await sam.tap('Page: Hello');
  await sam.see('What is different');
  await sam.see('Tags');
  await revert(sam);
  // Heading and tags are back at Welcome and ['new'], while b.jpg stays.
  assert.deepEqual(stored(), { ...old, image: 'b.jpg' });
  await sam.page.goBack();
  await sam.seeNoMore('What is different');
  // Taking a change back is itself listed as a change, which can be opened and reverted like the
  // first.
  await sam.tap('taken back by');
  await sam.see('Tags');
  await revert(sam);
  assert.deepEqual(stored(), { ...now, image: 'b.jpg' });
});

journey('a day whose hours go back to how they were is still one day of seven', async ({ business, person }) => {
  const { documents } = business;
  const week = (monday: string) => ({
    openingHours: newOpeningHours().map((hours) => (hours.day === 'monday' ? { ...hours, open: monday } : hours)),
  });
  // Borrows a location that the business already has, so there must be at least one.
  const path = `${locationsPath}/${documents.query({ collection: locationsPath, where: [], order: [], limit: 1 })[0]!['id']}`;
  const change = { type: 'location', operation: 'edit', path, old: week('07:00'), new: week('08:00'), date: new Date(), staffUid: null };
  // Monday is stored as 09:30, which is neither the old 07:00 nor the new 08:00.
  await documents.write([
    { type: 'merge', path, data: week('09:30') },
    { type: 'set', path: 'trackedChanges/one', data: change },
  ]);
  const sam = await person('staff', { at: '#/trackedChanges/one' });
  await revert(sam);
  // Compares the whole list: Monday has to be replaced in its place by 07:00. A second Monday
  // added beside the 09:30 one would make eight entries and fail.
  assert.deepEqual(documents.read(path)!['openingHours'], week('07:00').openingHours);
});

journey('what staff have deleted is found from its list, by its name, and comes back', async ({ business, person }) => {
  const { documents } = business;
  const shelf = 'collections/collections/collections/mats';
  const mat = { ...newProduct(), id: 'mat', title: 'Yoga mat', price: 45, basePrice: 45, collection: 'mats' };
  await documents.write([
    { type: 'set', path: shelf, data: { ...newProductCollection(), id: 'mats', name: 'Mats' } },
    { type: 'set', path: 'products/mat', data: mat },
  ]);
  const sam = await person('staff', { at: '#/products/manager/mat' });
  await sam.field('Name');
  await sam.tap('Delete');
  // Looked up inside the alert, because the button that opened it has the same name.
  await sam.page.locator('ion-alert').getByRole('button', { name: 'Delete' }).click();
  await sam.see('Its products appear here.');
  await sam.tap('History');
  await sam.see('deleted by member1');
  await sam.tap('Product: Yoga mat');
  await revert(sam);
  assert.equal(documents.read('products/mat')!['price'], 45);
  // Whoever presses it again, or finds it later, takes back nothing that was changed since
  await documents.write([{ type: 'merge', path: 'products/mat', data: { price: 50, basePrice: 50 } }]);
  await sam.tap('Revert');
  // The revert function would not do here, since it waits for a success message and this attempt
  // is refused.
  await sam.page.locator('ion-alert').getByRole('button', { name: 'Revert' }).click();
  await sam.see('This is there again already.');
  await sam.expectProblem(/there again already/);
  // Still 50: the refused attempt did not write the 45 of the deleted product again.
  assert.equal(documents.read('products/mat')!['price'], 50);
});

journey('a product that another one was merged into keeps the stock of both until that comes back', async ({ business, person }) => {
  const { documents } = business;
  const stock = (number: number) => ({ inventoryTrackers: [{ ...newTracker('shelf', 'here'), number }] });
  const path = 'products/shirt';
  const shirt = { ...newProduct(), id: 'shirt', title: 'Shirt', description: 'Cotton', ...stock(2) };
  const merged = { ...shirt, description: 'Linen', mergedFrom: 'draft', ...stock(5) };
  const change = { type: 'products', operation: 'merge', path, old: shirt, new: merged, date: new Date(), staffUid: null };
  // The shirt had 2, the merge made it 5, and 4 are stored now, so the stock moved on after the
  // merge.
  await documents.write([
    { type: 'set', path, data: { ...merged, mergedFrom: null, ...stock(4) } },
    { type: 'set', path: 'trackedChanges/one', data: change },
  ]);
  const sam = await person('staff', { at: '#/trackedChanges/one' });
  await revert(sam);
  // Only the description goes back. Restoring the old stock of 2 would lose what the merge added,
  // so the current 4 has to stay. The partial comparison ignores the other fields of the product.
  assert.partialDeepStrictEqual(documents.read(path), { description: 'Cotton', ...stock(4) });
});

journey('who was in the middle of an automation that staff have deleted goes on when they take that back', async ({ business, person }) => {
  const { documents } = business;
  const path = `${autoprocessorsPath}/hello`;
  const rule = { ...newAutoprocessor({ name: 'Hello' }), id: 'hello' };
  // Comes before the lookup below, which needs the account of this person to exist.
  const sam = await person('staff', { at: '#/trackedChanges' });
  const { uid } = business.accounts.find('member1@example.com')!;
  const step = `${remindersPath(uid)}/step`;
  // A day ahead, so the step does not fall due while the test runs.
  const time = new Date(Date.now() + 24 * 60 * 60 * 1000);
  const change = { type: autoprocessorsPath, operation: 'delete', path, old: rule, new: null, date: new Date(), staffUid: null };
  await documents.write([
    { type: 'set', path, data: rule },
    { type: 'set', path: step, data: newReminder({ uid, automation: 'hello', time }) },
  ]);
  // A write of its own, after the rule and the step are stored, so that the deletion finds
  // somebody waiting.
  await documents.write([
    { type: 'delete', path },
    { type: 'set', path: 'trackedChanges/one', data: change },
  ]);
  // The step is archived as a consequence of the deletion, so that work has to finish before the
  // check.
  await documents.settled();
  const isWaiting = () => !documents.read(step)!['archived'];
  assert.equal(isWaiting(), false);
  await sam.open('#/trackedChanges/one');
  await revert(sam);
  // Polls, because the step may be picked up again a little after the page reports success.
  await until(isWaiting);
});

journey('a counter that staff have merged into another one comes back with its rules', async ({ business, person }) => {
  const { documents } = business;
  const rule = (selectedAssetId: string) =>
    ({ ...newRule('earner'), earnerAssetType: 'product', selectedAssetId, selectedAssetName: selectedAssetId, earns: 2 }) as const;
  const counter = (id: string, own: Partial<RewardProgramRecord>) =>
    ({ type: 'set', path: `${programsPath}/${id}`, data: { ...newRewardProgram({ name: id }), id, groupId: 'all', ...own } }) as const;
  // Both counters have a rule for mat and only stamps has one for tea, so the merge meets one
  // duplicate and one new rule.
  await documents.write([
    { type: 'set', path: 'rewardProgramGroups/all', data: { ...newRewardProgramGroup(), id: 'all', name: 'All' } },
    counter('points', { index: 1, requiredStamps: 10, rewardProgramAssetConfigs: [rule('mat')] }),
    counter('stamps', { index: 2, requiredStamps: 5, rewardProgramAssetConfigs: [rule('mat'), rule('tea')] }),
  ]);
  // Gives undefined for a counter that is gone, which is how the checks tell a deleted counter
  // from one without rules.
  const rulesOf = (id: string) =>
    (documents.read(`${programsPath}/${id}`) as RewardProgramRecord | null)?.rewardProgramAssetConfigs.map((one) => one.selectedAssetId);
  const sam = await person('staff', { at: '#/rewardprogram/manager?collectionId=all', width: 1280 });
  await sam.see('Stamps');
  await sam.tap('Reorder');
  await sam.page.getByRole('button', { name: 'Merge' }).last().click();
  await sam.see('Select a counter to merge');
  await sam.page.locator('ion-alert').getByRole('button', { name: 'points' }).click();
  await sam.tap('Merge and delete');
  await sam.see('Merged and deleted');
  // The rule for mat is there once, not twice, and tea has moved over. The counter that was merged
  // away is gone.
  assert.deepEqual([rulesOf('stamps'), rulesOf('points')], [undefined, ['mat', 'tea']]);
  assert.equal(documents.read(`${programsPath}/points`)!['requiredStamps'], 10);

  // The lookup below takes the first match as given, so the changes must have been recorded by
  // then.
  await documents.settled();
  const open = async (operation: string) => {
    const where = [{ field: 'operation', op: '==' as const, value: operation }];
    await sam.open(`#/trackedChanges/${documents.query({ collection: 'trackedChanges', where, order: [] })[0]!['id']}`);
  };
  // The merge leaves two changes. This one cannot be taken back first and points to the other.
  await open('merge');
  await sam.tap('Revert');
  await sam.see('Please revert that first');
  await sam.tap('Cancel');
  await open('merged');
  await sam.tap('Revert');
  await sam.see('What people had of it comes back with it.');
  await sam.tap('Cancel');
  // Starts from the first button again, as the dialog was cancelled after its text was read. One
  // revert restores both counters: stamps returns with mat and tea, and points loses tea.
  await revert(sam);
  assert.deepEqual([rulesOf('stamps'), rulesOf('points')], [['mat', 'tea'], ['mat']]);
});

journey('taking back a change that has made dates asks about the people who have booked them', async ({ business, person }) => {
  const { documents } = business;
  const path = `${bookablesPath}/yoga`;
  const startTime = new Date(Date.now() + 24 * 60 * 60 * 1000);
  const dates = ['one', 'two'].map((id) => ({ ...newClassItem(id), name: id, startTime, endTime: startTime }));
  const yoga = withItems({ ...newBookable(), id: 'yoga', name: 'yoga', type: 'recurring' }, dates);
  // Before the change there was only the date one, so taking it back removes two, the date that
  // the booking below belongs to.
  const change = {
    type: 'bookables',
    operation: 'edit',
    path,
    old: withItems(yoga, [dates[0]!]),
    new: yoga,
    date: new Date(),
    staffUid: null,
  };
  await documents.write([
    { type: 'set', path, data: yoga },
    { type: 'set', path: 'trackedChanges/one', data: change },
    { type: 'set', path: 'bookings/kim', data: { bookableId: 'yoga', bookableItemId: 'two', number: 1, status: 'confirmed', startTime } },
  ]);
  const left = () => itemsOf(documents.read(path)!).map(({ id }) => id);
  const sam = await person('staff', { at: '#/trackedChanges/one' });
  // The check sits before the answer, so the second round also proves that going back removed
  // nothing. Only the second answer lets the revert go through.
  for (const answer of ['Go back', 'Leave their bookings as they are']) {
    await sam.tap('Revert');
    await sam.page.locator('ion-alert').getByRole('button', { name: 'Revert' }).click();
    await sam.see('1 person has booked');
    assert.deepEqual(left(), ['one', 'two']);
    await sam.tap(answer);
  }
  await sam.see('Reverted');
  assert.deepEqual(left(), ['one']);
});

/**
 * Expects a page that shows a change with its Revert button. The final wait matters when a test
 * calls this twice: a message left from the first call would satisfy the second before its own
 * revert is done.
 */
async function revert(staff: Person) {
  await staff.tap('Revert');
  await staff.see('goes back to how it was before');
  await staff.page.locator('ion-alert').getByRole('button', { name: 'Revert' }).click();
  await staff.see('Reverted');
  // The next one says the same
  await staff.seeNoMore('Reverted');
}
