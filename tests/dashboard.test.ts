/*
 * Drives the staff dashboard in a browser while changing the same business's records directly, and
 * checks both what the screen shows and what is stored. The journeys cover tiles that appear with
 * new records, packaging the app into the maker's library, a reset that is partly refused, and
 * matters that wait for staff. Store writes are made while pages are open, so much of what is seen
 * must arrive without a reload. Where something must be absent, a wait for something present
 * usually comes first, since a plain read doesn't wait.
 */
import assert from 'node:assert/strict';
import { setTimeout as pause } from 'node:timers/promises';
import { type Data, DocumentError } from '#domain/documents';
import { mattersPath } from '#domain/matters';
import { CallError } from '../server/business.ts';
import { firstLocation } from '../server/seed/documents.ts';
import { journey } from './browser.ts';
import type { OpenBusiness, Person } from './person.ts';

/** Puts records there as if staff had made them. */
const store = (business: OpenBusiness, records: Record<string, Data>) =>
  business.documents.write(Object.entries(records).map(([path, data]) => ({ type: 'set', path, data })));

/**
 * Empty where and order lists put no condition on the query, so it gives the whole collection, at
 * once and without a promise.
 */
const everything = (documents: OpenBusiness['documents'], collection: string) => documents.query({ collection, where: [], order: [] });

journey('the dashboard grows with the business', async ({ business, person }) => {
  // Both people start at the same address. The member is sent on to the location page, while the
  // owner stays on the dashboard.
  const [member, owner] = await Promise.all([person('member', { at: '#/controls' }), person('owner', { at: '#/controls' })]);
  await member.isAt('#/location');

  // Ionic keeps earlier pages in the DOM when it moves to a new one, so without the visible filter
  // the tiles of a hidden page would be counted too.
  const tiles = () => owner.page.locator('app-tiles a').filter({ visible: true }).allInnerTexts();
  await owner.see('REPORTS');
  // The tiles are read once, without waiting. Seeing REPORTS first proves that they are drawn, so
  // a missing ORDERS means something.
  assert.ok(!(await tiles()).includes('ORDERS'));
  // These two records bring ORDERS but not ENTITIES: a form with the object type staff_user
  // doesn't count as an entity. The relator written next does.
  await store(business, {
    'products/mat': { name: 'Mat' },
    'forms/forms/forms/teams': { name: 'Teams', object: true, object_type: 'staff_user' },
  });
  await owner.see('ORDERS');
  assert.ok(!(await tiles()).includes('ENTITIES'));
  await store(business, { 'relators/bands': { name: 'Bands' } });
  await owner.tap('ENTITIES');
  await owner.isAt('#/controls/entities');
  await owner.see('Bands');
  const rooms = { name: 'Rooms', object: true, object_type: 'staff' };
  await store(business, { 'forms/forms/forms/rooms': rooms });
  await owner.see('Rooms');
  // The spread keeps object and object_type, so the form stays an entity and just its name changes
  // on the open page.
  await store(business, { 'forms/forms/forms/rooms': { ...rooms, name: 'Halls' } });
  await owner.see('Halls');
  // The form comes before the relator although the relator was stored first. Teams is missing
  // because of its object type.
  assert.deepEqual(await tiles(), ['Halls', 'Bands']);
  await owner.tap('Back');

  const [{ id }] = everything(business.documents, 'staffDisplay');
  const rota = { title: 'Rota', icon: 'calendar', route: '/mymedia?of=team&display=control' };
  // A merge leaves the other fields of the display record alone. Of the two pages, Rota becomes a
  // tile and Till, which leads to the cart, doesn't.
  await business.documents.write([
    { type: 'merge', path: `staffDisplay/${id}`, data: { staffPages: [rota, { title: 'Till', route: '/cart' }] } },
  ]);
  await owner.tap('Rota');
  await owner.isAt('#/mymedia?of=team&display=control');
  await owner.page.goBack();
  await owner.see('Rota');
  assert.ok(!(await tiles()).includes('Till'));

  await owner.tap('Editor');
  await owner.see('SEGMENTS');
  // A reload leaves the editor: the ordinary tiles are back and the address carries no mode.
  await owner.page.reload();
  await owner.see('USERS');
  await owner.isAt('#/controls');

  // The demo parameter is used up by the welcome and vanishes from the address, while the mode
  // stays.
  await owner.open('#/controls?mode=editor&demo=quick');
  await owner.see('Welcome to your Zorvant app!');
  await owner.isAt('#/controls?mode=editor');
  await owner.tap('Manage your app');
  await owner.see('Welcome to the manager.');
  await owner.see('ORDERS');
});

/** Gives the assets of the new package, in the order in which they are installed. */
async function packageApp(owner: Person, { maker }: OpenBusiness): Promise<Data[]> {
  // The package is made through the screen, and its id is then taken from the address. Opening
  // this page first also matters on a second call: the address of the former package would
  // otherwise end the wait below at once.
  await owner.open('#/controls/datamanagement');
  await owner.tap('PACKAGE APP');
  await owner.see('Save current app settings into a package?');
  await owner.page.getByRole('alertdialog').getByRole('button', { name: 'Package' }).click();
  // Each round moves the page's clock on by half a second, so its timers pass quickly, then rests
  // 20 real milliseconds for work that the page's clock doesn't govern. Twenty rounds are ten
  // seconds for the page, but less than half a second of pauses here.
  while (!owner.page.url().includes('/import-packages/')) {
    await owner.page.clock.runFor(500);
    await pause(20);
  }
  // Packages and assets lie under the agent named in the app's user record, so that id has to be
  // read before either path can be built.
  const agent = maker.read('users/app000000000000000000000000a')!['agent'];
  const made = maker.read(`users/${agent}/packages/${owner.page.url().split('/').at(-1)}`)!;
  // Mapping over ids keeps their order, which the callers compare position by position.
  return made['ids'].map((id: string) => maker.read(`users/${agent}/assets/${id}`)!);
}

journey('the whole app goes into the library as one package', async ({ business, person }) => {
  const owner = await person('owner', { at: '#/controls', width: 1400 });
  await owner.see('REPORTS');
  await owner.page.clock.install();

  const lists = ['appstoreScreenshots', 'homepages', 'tabs', 'utilities', 'pages', 'toolbars'];
  const empty = await packageApp(owner, business);
  assert.deepEqual(
    empty.map(({ setValue }) => setValue),
    [...lists, 'discountCodes'],
  );
  // Index 4 is 'pages' in the list above, so this asset must hold the pages of the theme as they
  // are stored.
  assert.deepEqual(empty[4]!['asset'], business.documents.read('theme/theme')!['pages']);

  const agent = business.maker.read('users/app000000000000000000000000a')!['agent'];
  const known = { name: 'Our best mat', description: 'Thick', type: 'product', asset: {} };
  // The library already has an asset with the id of the product stored below. The package must
  // then take name and description from here, and the content from the product: 'Our best mat',
  // 'Thick', but price 40.
  await business.maker.write([{ type: 'set', path: `users/${agent}/assets/mat`, data: known }]);
  const opens = new Date('2030-01-07T09:00:00Z');
  await store(business, {
    'products/mat': { name: 'Mat', price: 40 },
    'bookables/bookables/bookables/yoga': { name: 'Yoga', slots: [{ opens }] },
  });
  const full = await packageApp(owner, business);
  assert.deepEqual(
    full.map(({ name }) => name),
    ['appstoreScreenshots', 'homepages', 'tabs', 'utilities menu', 'features menu', 'header', 'bookable', 'Our best mat', 'discount codes'],
  );
  // Positions 0 to 5 hold the six theme lists, so the bookable is at 6 and the product at 7. The
  // discount codes at 8 are left out of the pair.
  const [yoga, mat] = full.slice(6);
  // The comparison is strict, so opens must come back as a Date, not as text.
  assert.deepEqual([yoga!['assetId'], yoga!['asset'].slots[0].opens, yoga!['invisibleInPackage']], ['yoga', opens, false]);
  assert.deepEqual([mat!['id'], mat!['description'], mat!['asset'].price], ['mat', 'Thick', 40]);
});

journey('a reset takes the app back to its beginning, and says what it left', async ({ business, person }) => {
  const { documents } = business;
  await store(business, {
    'products/mat': { name: 'Mat' },
    'content/hello': { title: 'Hello' },
    'groups/groups/groups/early': { name: 'Early birds' },
    'orders/first': { uid: 'anna', total: 40 },
    'users/anna/groups/early': { id: 'early' },
  });
  const display = `staffDisplay/${firstLocation}`;
  // The flag is set to true first, so that finding false after the reset proves that the reset
  // wrote it.
  await documents.write([{ type: 'merge', path: display, data: { wizardIntro: true } }]);
  // A business that has never had a profile page has nothing to take back there
  await documents.write([{ type: 'delete', path: 'profileSettings/profileSettings' }]);
  const owner = await person('owner', { at: '#/controls/datamanagement' });
  // The button is looked up inside the dialog because the page behind it has a delete action of
  // its own.
  const answer = (text: string) => owner.page.getByRole('dialog').getByRole('button', { name: text }).click();

  await owner.tap('DELETE ALL DATA');
  await owner.see(/DON'T DO IT!/);
  await answer('Delete');
  await owner.see(/Don't do it!/);
  // The first round stops at the second question. The content record must still be there, so
  // agreeing once deletes nothing.
  await answer('Cancel');
  await owner.seeNoMore(/Don't do it!/);
  assert.ok(documents.read('content/hello'));

  // The method is bound because it is called on its own below and would otherwise lose its this.
  const write = documents.write.bind(documents);
  // A batch with even one path under products/ is refused as a whole, and other batches reach the
  // real write. The refusal is a rejected promise, as from an asynchronous write, not a throw.
  documents.write = (writes, ...more) =>
    writes.some(({ path }) => path.startsWith('products/'))
      ? Promise.reject(new DocumentError('denied', 'Only managers may change this.'))
      : write(writes, ...more);
  await owner.tap('DELETE ALL DATA');
  await owner.see(/DON'T DO IT!/);
  await answer('Delete');
  await owner.see(/Don't do it!/);
  await answer('Delete');
  await owner.fill('Password', 'owner-password');
  await owner.tap('Continue');
  await owner.isAt('#/controls');
  await owner.see('Not everything was deleted');
  assert.equal(await owner.page.locator('.alert-message').innerText(), 'What is left:\nproduct');

  for (const gone of ['content', 'groups/groups/groups']) assert.deepEqual(everything(documents, gone), []);
  // The product is kept because its deletion was refused. The order and Anna's membership are kept
  // by the reset itself, even though the group she belongs to is gone. The path serves as the
  // message if one is missing.
  for (const kept of ['products/mat', 'orders/first', 'users/anna/groups/early']) assert.ok(documents.read(kept), kept);
  assert.equal(documents.read(display)!['wizardIntro'], false);
  const theme = documents.read('theme/theme')!;
  assert.deepEqual([theme['pages'], theme['toolbars'], theme['homepages'], theme['homepage']], [[], [], [], '/profile']);
  const [{ id: uid }] = documents.query({
    collection: 'users',
    where: [{ field: 'email', op: '==', value: 'owner@example.com' }],
    order: [],
  });
  // The owner's own memberships survive as well, so the person who resets the app can still manage
  // it.
  assert.deepEqual(
    everything(documents, `users/${uid}/groups`).map(({ id }) => id),
    ['director', 'manager', 'staff'],
  );
});

journey('what needs staff stands on their dashboard until it is settled', async ({ business, person }) => {
  const { documents, matters } = business;
  const answers = [{ id: 'made', label: 'Given back in cash', sure: 'Then nothing goes to the card any more.' }];
  // The handler below reads this variable on each answer, so one switch turns the refusal into
  // success without a second handler.
  let fails = true;
  const refunds = matters.kind('refund', async (answer, about) => {
    if (fails) throw new CallError(409, 'It is on its way to the card already.');
    assert.deepEqual([answer, about], ['made', 'bookings/yoga']);
    // The handler itself settles the matter. The refused answer throws before this, so the matter
    // stays on the dashboard.
    await refunds.settle(about);
  });
  const matter = { about: 'bookings/yoga', heading: '$20 wait to go back to Anna', line: 'The card service refuses it.', answers };
  await refunds.raise(matter);
  const since = everything(documents, mattersPath)[0]!['since'];
  // The same about with another line updates the matter that is there. Its since must not move, or
  // an old matter would look new each time it is told again.
  await refunds.raise({ ...matter, line: 'The card service can’t be reached.' });
  assert.deepEqual(everything(documents, mattersPath)[0]!['since'], since, 'what is told anew keeps its day');

  const owner = await person('owner', { at: '#/controls' });
  // The answer is given twice, on the dashboard and then in the alert that asks for certainty. The
  // last click is limited to ion-alert because the page behind has the same label.
  const say = async () => {
    await owner.tap('$20 wait to go back to Anna');
    await owner.tap('Given back in cash');
    await owner.see('nothing goes to the card');
    await owner.page.locator('ion-alert button', { hasText: 'Given back in cash' }).click();
  };
  await owner.see('The card service can’t be reached.');
  await say();
  await owner.see('It is on its way to the card already.');
  // The splice counts the two problems that the refusal caused and empties the list in one go, so
  // they don't linger among the owner's problems.
  assert.equal(owner.problems.splice(0).length, 2);
  await owner.tap('OK');
  fails = false;
  await say();
  await owner.page.getByText('$20 wait').waitFor({ state: 'detached' });
});
