/*
 * Walks owners through the setup wizard and checks what it leaves behind in the documents of the
 * business and of the maker. `offer` first puts a package with its assets into the maker's
 * library, and `step` then presses a button and waits for the next heading, which keeps the walk
 * in time with the app. The journeys cover a full first run, a package that needs answers, a
 * second location, uploads that break off, a template that arrives late and one that fails in
 * part.
 */
import assert from 'node:assert/strict';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { newBookable } from '#domain/bookables';
import { checkoutSettingsPath } from '#domain/checkout';
import { newContentPage } from '#domain/content';
import type { Data } from '#domain/documents';
import { assetType } from '#domain/library/asset-types';
import { type PlatformAssetRecord, builtAsset, newAsset, newMergeField, newPackage } from '#domain/library/assets';
import { locationsPath } from '#domain/locations';
import { newLocation, newStaffDisplay } from '#domain/new-location';
import { newProduct } from '#domain/products';
import { newSubscribable, subscribablesPath } from '#domain/subscriptions';
import { wizardRoute, wizardSteps } from '#domain/wizard';
import { firstLocation } from '../server/seed/documents.ts';
import { firstTheme } from '../server/seed/theme.ts';
import { journey } from './browser.ts';
import { type OpenBusiness, type Person, until } from './person.ts';

/**
 * The type has to be a known one, as the result of the lookup isn't checked. A value without a
 * name goes by its title, and `own` comes last, so it overrides whatever was derived before it.
 */
const asset = (type: string, value: Data, own: Partial<PlatformAssetRecord> = {}) =>
  newAsset(new Date(), { ...builtAsset(assetType(type)!, value), id: value['id'], name: value['name'] ?? value['title'], ...own });

/** Puts a package for gyms into the maker's library. */
async function offer({ maker }: OpenBusiness, assets: PlatformAssetRecord[]) {
  // The library lies under the account that the app's own record in the maker's store names as its
  // `agent`.
  const library = `users/${maker.read('users/app000000000000000000000000a')!['agent']}`;
  // The package holds only the ids of its assets, so the assets themselves are written along with
  // it.
  const gym = newPackage({ name: 'Small gym', industry: 'Gym barbell', ids: assets.map(({ id }) => id!) });
  await maker.write([
    { type: 'set', path: `${library}/packages/gym`, data: gym },
    ...assets.map((one) => ({ type: 'set' as const, path: `${library}/assets/${one.id}`, data: one })),
  ]);
}

const mat = asset('product', { ...newProduct(), id: 'mat', name: 'Mat', price: 40 });

/** Presses the one button of the wizard, once it says this, and waits for the next step. */
async function step(owner: Person, button: string, next: string) {
  await owner.tap(button);
  await owner.page.getByRole('heading', { name: next }).waitFor();
}

journey('the owner of a new business gets from nothing to a running app on a phone', async ({ business, person }) => {
  const { documents, maker } = business;
  // Writes the homepage rules of the first theme, which lead the owner to the wizard at the start.
  // When the wizard is finished the first of these rules has to be gone and the others unchanged.
  const { homepages } = firstTheme();
  await documents.write([{ type: 'merge', path: 'theme/theme', data: { homepages } }]);
  await offer(business, [mat]);
  const owner = await person('owner');
  await owner.page.context().grantPermissions(['geolocation']);
  // This position is in Wellington, so the wizard proposes that town before the owner chooses
  // another.
  await owner.page.context().setGeolocation({ latitude: -41.2889, longitude: 174.7772 });
  await owner.isAt(`#${wizardRoute}`);
  await owner.see(/up and running in less than 5 minutes/);

  await step(owner, 'Start', 'Set up colors');
  // The third color of the stored palette serves both as the name of the button and as the value
  // that the theme has to hold after saving.
  const color = documents.read('theme/palette')!['colors'][2];
  await owner.tap(color);
  await step(owner, 'Save', 'Add logo');
  assert.equal(documents.read('theme/theme')!['theme']['navbarbackground'], color);

  // The wait for the file chooser begins before the tap, since the event could otherwise pass
  // unheard. It is awaited only afterwards, because the tap is what brings it about.
  const chooser = owner.page.waitForEvent('filechooser');
  await owner.tap('Select custom logo');
  const picture = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
  await (await chooser).setFiles({ name: 'logo.png', mimeType: 'image/png', buffer: Buffer.from(picture, 'base64') });
  await step(owner, 'Save', 'Select business location');
  const { navbarlogo, signinlogo } = documents.read('theme/images')!['images'];
  assert.match(navbarlogo, /^http.*\/files\//);
  assert.match(signinlogo, /^http.*\/files\//);

  await owner.see(/Wellington.*Pacific\/Auckland/);
  await owner.fill('Find a town', 'Dunedin');
  await owner.tap('Dunedin, New Zealand');
  await owner.see(/Dunedin.*Pacific\/Auckland/);
  // What is missing is below the screen's end, and can be typed at once
  await owner.fill('Tax rate', '');
  await owner.tap('Save');
  await owner.see('Please complete what your prices are in');
  // No field is chosen here. The digits reach the tax rate only if the refused save has put the
  // focus there, and the 15 is checked in the stored location later.
  await owner.page.keyboard.type('15');
  await step(owner, 'Save', 'Set opening hours');
  await owner.tap('Limited opening hours');
  await owner.page.getByRole('region', { name: 'saturday' }).getByRole('button', { name: 'Open' }).click();
  await step(owner, 'Set', 'Link Stripe account');
  await owner.see(/Your keys end the test mode/);
  await step(owner, 'Skip', 'Install starter template');
  await owner.tap('Gym');
  await owner.tap('Small gym');
  await step(owner, 'Install', 'Finish wizard');
  assert.equal(documents.read('products/mat')!['price'], 40);
  await owner.tap('Finish');
  await owner.isAt('#/controls');
  // Reads the record anew at each call, since the last completion may be stored after the page has
  // already moved on. Each step names the field in it that says it is done.
  const done = () => documents.read(`staffDisplay/${firstLocation}`)!;
  await until(() => wizardSteps.every(({ completion }) => done()[completion]));

  const place = documents.read(`${locationsPath}/${firstLocation}`)!;
  const { address, currency, taxName, taxRate, openingHours, openingHoursTz } = place;
  // Only the tax rate was typed. Currency, tax name, time zone and calling code have to follow
  // from the chosen town, and Saturday's hours from the single press on 'Open'.
  assert.deepEqual(
    [currency, taxName, taxRate, openingHoursTz, address.city, address.country, address.internationalCallingPrefix, openingHours[6]],
    ['nzd', 'GST', 15, 'Pacific/Auckland', 'Dunedin', 'New Zealand', '64', { day: 'saturday', open: '08:00', close: '17:00' }],
  );
  assert.equal(documents.read(checkoutSettingsPath)!['shippingAddressConfig'].countryDefault, 'New Zealand');
  assert.deepEqual(documents.read('theme/theme')!['homepages'], homepages!.slice(1));
  assert.equal(maker.read('users/app000000000000000000000000a')!['wizardCompleted'], true);
  assert.equal(maker.query({ collection: 'links', where: [], order: [] }).length, 1);

  // Who walks through it again and changes nothing finds everything as it was
  await owner.open(`#${wizardRoute}`);
  // Seven presses lead through eight steps: the button at index `i` has to bring the heading at `i
  // + 1`, so the last one, at index 6, arrives at `wizardSteps[7]`.
  const buttons = ['Start', 'Skip', 'Skip', 'Save', 'Skip', 'Skip', 'Skip'];
  for (const [i, button] of buttons.entries()) await step(owner, button, wizardSteps[i + 1]!.heading);
  // The whole location is compared, so a second walk may not even change a field that no step
  // shows.
  assert.deepEqual(documents.read(`${locationsPath}/${firstLocation}`), place);

  // The product now differs from the package, which says 40. Installing again has to ask first,
  // and 'Keep mine' has to leave the 55 in place.
  await documents.write([{ type: 'merge', path: 'products/mat', data: { price: 55 } }]);
  await owner.tap('Back');
  await owner.tap('Gym');
  await owner.tap('Small gym');
  await owner.tap('Install');
  await owner.see(/differ from the package’s: "Mat"/);
  await step(owner, 'Keep mine', 'Finish wizard');
  assert.equal(documents.read('products/mat')!['price'], 55);
});

journey('a package asks for what it lacks, and what was skipped stays away', async ({ business, person }) => {
  const named = { ...newMergeField(), name: 'What it says', key: 'name', type: 'string' as const };
  const priced = { ...newMergeField(), name: 'What it costs', key: 'price', type: 'number' as const };
  const isNew = { ...newMergeField(), name: 'Is it new?', key: 'isNew', type: 'boolean' as const };
  // The mat lacks nothing and is simply confirmed. The others each need something: the mug has
  // three fields and may be made up to three times, the class has no times, the guides come from a
  // folder, and the subscription has no amount.
  await offer(business, [
    mat,
    asset(
      'product',
      { ...newProduct(), id: 'mug', name: 'Mug', price: 12 },
      { mergeFields: [named, priced, isNew], allowMultiplesUpTo: 3 },
    ),
    asset('bookable', { ...newBookable(), id: 'boxing', name: 'Boxing', type: 'recurring' }),
    asset('content', { ...newContentPage(), id: 'guides', name: 'Guides' }, { quickContent: true }),
    asset('subscribable', { ...newSubscribable(), id: 'gold', title: 'Gold', amount: null }),
  ]);
  const owner = await person('owner', { width: 1280, at: `#${wizardRoute}` });
  // The match is exact because 'Mug' would otherwise also be found in 'Mug 1'.
  const heading = (name: string) => owner.page.getByRole('heading', { name, exact: true }).waitFor();
  await owner.tap('Template');
  await owner.tap('Gym');
  await owner.tap('Small gym');
  await owner.tap('Setup');
  await owner.tap('Begin setup');
  await owner.tap('Confirm');

  await heading('Mug');
  await owner.seeDisabled('Confirm');
  await owner.fill('What it says', 'Strong');
  // Zero is a valid price and not a missing one, and it has to be stored as 0.
  await owner.fill('What it costs', '0');
  // The answers given so far carry over to all three copies. The first is taken as it is, the
  // second changes its name alone and keeps the price of 0, and the third is skipped, so two
  // products come of it.
  await owner.fill('Number', '3');
  await owner.tap('Make so many');
  await heading('Mug 1');
  await owner.tap('Confirm');
  await heading('Mug 2');
  await owner.fill('What it says', 'Stronger');
  await owner.tap('Confirm');
  await heading('Mug 3');
  await owner.tap('Skip');

  await owner.see(/You must add at least 1 recurring class/);
  await owner.seeDisabled('Confirm');
  await owner.tap('Add weekly class');
  await owner.fill('Name', 'Beginners');
  await owner.tap('Monday');
  await owner.tap('5pm');
  await owner.see('Select minutes');
  // The second tap on '5pm' takes that choice back. '6pm' and '30' then make 6:30pm, which is
  // stored as `18:30`.
  await owner.tap('5pm');
  await owner.tap('6pm');
  await owner.tap('30');
  await owner.see('6:30pm');
  await owner.tap('Add');
  await owner.tap('Confirm');

  const folder = await mkdtemp(join(tmpdir(), 'guides-'));
  // Two numbered folders hold three files, and one folder has the same name with two endings. The
  // numbers give the order and don't appear in what the page shows: 'Welcome, Rules'.
  for (const file of ["FAQ's/01Welcome/welcome.txt", "FAQ's/02Rules/rules.txt", "FAQ's/02Rules/rules.docx"]) {
    await mkdir(dirname(join(folder, file)), { recursive: true });
    await writeFile(join(folder, file), `All about ${file}`);
  }
  const chooser = owner.page.waitForEvent('filechooser');
  await owner.tap('Select folder');
  await (await chooser).setFiles(folder);
  await owner.see('Welcome, Rules');
  await rm(folder, { recursive: true });
  await owner.tap('Confirm');

  await heading('Gold');
  // An amount of `null` counts as not given, so the subscription can't be confirmed until a price
  // is filled in.
  await owner.seeDisabled('Confirm');
  await owner.fill('Price', '20');
  await owner.tap('Confirm');
  await owner.page.getByRole('button', { name: 'Install', exact: true }).click();
  await heading('Finish wizard 8 of 8');

  // The menu stands beside the page again
  const menu = owner.page.locator('ion-menu.menu-pane-visible');
  assert.equal(await menu.count(), 0);
  await owner.open('#/location');
  await menu.first().waitFor();

  const { documents } = business;
  const all = (collection: string) => documents.query({ collection, where: [], order: [] });
  // The skipped third mug is missing here. The question about being new was left alone, which
  // gives `false` for the mugs, while the mat wasn't asked and has no such field.
  assert.deepEqual(
    all('products')
      .map(({ name, price, isNew }) => [name, price, isNew])
      .sort(),
    [
      ['Mat', 40, undefined],
      ['Strong', 0, false],
      ['Stronger', 0, false],
    ],
  );
  const { recurranceConfigs, recurringOptions } = documents.read('bookables/bookables/bookables/boxing')!;
  // More than four items show that the one weekly class was spread over several weeks.
  assert.deepEqual([recurranceConfigs[0].startTime, recurringOptions.bookableItems.length > 4], ['18:30', true]);
  assert.deepEqual([documents.read(`${subscribablesPath}/gold`)!['amount'], all('content').length], [20, 2]);
});

journey('a second location keeps its own place, clocks and prices, and what is changed there stands in its history', async (start) => {
  const { documents } = start.business;
  const como = {
    ...newLocation('Europe/Rome'),
    id: 'como',
    name: 'Como',
    currency: 'eur',
    address: { ...newLocation().address, country: 'Italy' },
  };
  const owner = await start.business.owner();
  await documents.write([
    { type: 'set', path: `${locationsPath}/como`, data: como },
    { type: 'set', path: 'staffDisplay/como', data: newStaffDisplay() },
    { type: 'merge', path: `users/${owner.uid}`, data: { activeLocation: 'como' } },
  ]);
  const olga = await start.person('owner', { at: `#${wizardRoute}`, width: 1280 });
  await olga.page.context().grantPermissions(['geolocation']);
  // The device is far from Como. Saving without a touch on the map must not move the location
  // there or change its clocks.
  await olga.page.context().setGeolocation({ latitude: -41.2889, longitude: 174.7772 });
  await olga.tap('Location');
  await olga.see('Como');
  await olga.see('Tap the map where your business is.');
  await step(olga, 'Save', 'Set opening hours');
  // Apart from `default`, the record has to be exactly what was written before.
  assert.deepEqual(documents.read(`${locationsPath}/como`), { ...como, default: false });

  await olga.see(/monday: 09:00 - 18:00/i);
  await olga.tap('Back');
  await olga.tap('Country');
  await olga.tap('Switzerland');
  await olga.see('Prices can’t be in this country’s own money yet');
  await olga.tap('Currency');
  await olga.tap('eur');
  await step(olga, 'Save', 'Set opening hours');
  // The history is written apart from the save itself, so the journey waits for it. An entry keeps
  // the whole record from before and after, from which the two countries are compared.
  const changes = () => documents.query({ collection: 'trackedChanges', where: [], order: [] });
  await until(() => changes().length > 0);
  const [change] = changes();
  assert.deepEqual(
    [change!['path'], change!['old'].address.country, change!['new'].address.country],
    [`${locationsPath}/como`, 'Italy', 'Switzerland'],
  );
});

journey('folders are sold once, although the line goes in the middle, and what comes behind them waits', async ({ business, person }) => {
  await offer(business, [asset('content', { ...newContentPage(), id: 'guides', name: 'Guides' }, { quickContent: true }), mat]);
  const owner = await person('owner', { at: `#${wizardRoute}`, width: 1280 });
  await owner.tap('Template');
  await owner.tap('Gym');
  await owner.tap('Small gym');
  await owner.tap('Setup');
  await owner.tap('Begin setup');

  const folder = await mkdtemp(join(tmpdir(), 'films-'));
  // Adds files to the same folder and hands over the whole folder again, so the second choice also
  // contains what the first one put there.
  const choose = async (files: Record<string, string | Buffer>) => {
    for (const [file, content] of Object.entries(files)) {
      await mkdir(dirname(join(folder, file)), { recursive: true });
      await writeFile(join(folder, file), content);
    }
    const chooser = owner.page.waitForEvent('filechooser');
    await owner.tap('Select folder');
    await (await chooser).setFiles(folder);
  };
  const film = 'Course$10/02Long/long.mp4';
  // One byte more than 50 MB is refused, and the message has to name the file. The second choice
  // writes a few letters to the same path, and then it passes.
  await choose({ 'Course$10/01Short/short.mp4': 'a film', [film]: Buffer.alloc(50_000_001) });
  await owner.see(/50 MB at most.*02Long\/long\.mp4/);
  await owner.tap('OK');
  await choose({ [film]: 'another', 'Talks$20/01Talk/talk.mp4': 'a third' });
  await owner.see('Talks');
  await rm(folder, { recursive: true });

  // The last film doesn't come through at first
  let films = 0;
  // Counts the uploads and breaks off the third. The first try sends three films and the next one
  // only the one that was lost, which makes 4 in all; sending everything again would make 6.
  await owner.page.route('**/files?*', (route) => (++films === 3 ? route.abort() : route.continue()));
  await owner.tap('Confirm');
  await owner.page.getByRole('heading', { name: 'Mat', exact: true }).waitFor();
  await owner.tap('Confirm');
  await owner.page.getByRole('button', { name: 'Install', exact: true }).click();
  await owner.see('2 of 2 are missing');
  await owner.expectProblem(/ERR_FAILED/);
  await owner.expectProblem(/ERR_FAILED/);
  await owner.expectProblem(/no connection/);
  const { documents } = business;
  const sold = () =>
    documents
      .query({ collection: 'products', where: [], order: [] })
      .map(({ title, name }) => title || name)
      .sort();
  // Nothing is for sale after the broken try, not even the mat, since it comes behind the folders
  // in the package.
  assert.deepEqual(sold(), []);
  await owner.tap('OK');
  await step(owner, 'Install', 'Finish wizard');
  assert.deepEqual([sold(), films], [['Course', 'Mat', 'Talks'], 4]);
});

journey('a template is offered once all of it is there, so that nobody chooses an empty one', async ({ business, person }) => {
  await offer(business, [mat]);
  const owner = await person('owner', { at: `#${wizardRoute}` });
  // As long as this is a list, requests for assets are put off in it; `null` lets everything
  // through.
  let held: (() => void)[] | null = [];
  let hasPackages = false;
  // Stands between the page and the backend and passes messages both ways, except for requests
  // that name the assets. The package thus arrives before its contents. The page is reloaded
  // afterwards so that its socket goes through here.
  await owner.page.routeWebSocket(/documents$/, (app) => {
    const backend = app.connectToServer();
    app.onMessage((message) => {
      if (held && /\/assets"/.test(String(message))) held.push(() => backend.send(message));
      else backend.send(message);
    });
    backend.onMessage((message) => {
      app.send(message);
      hasPackages ||= String(message).includes('Small gym');
    });
  });
  await owner.page.reload();
  await owner.tap('Template');
  // The absence of the button proves something only once the package has arrived and its assets
  // have been asked for. The short wait after that gives a button that came too early time to
  // show.
  await until(() => hasPackages && held!.length > 0);
  await owner.page.waitForTimeout(300);
  assert.equal(await owner.page.getByRole('button', { name: 'Gym' }).count(), 0);
  // The requests go out in the order in which they were made, and only then does the hold end for
  // later ones.
  for (const send of held) send();
  held = null;
  await owner.tap('Gym');
  await owner.tap('Small gym');
  await step(owner, 'Install', 'Finish wizard');
  assert.equal(business.documents.read('products/mat')!['price'], 40);
});

journey('a template that fails in part is not ticked off, and can be tried again', async ({ business, person }) => {
  // Nobody may write there
  const lost = asset('product', { ...newProduct(), id: 'lost', name: 'Lost' }, { firestorePath: 'nowhere' });
  await offer(business, [mat, lost]);
  const owner = await person('owner', { at: `#${wizardRoute}` });
  await owner.tap('Template');
  await owner.tap('Gym');
  await owner.tap('Small gym');
  await owner.tap('Install');
  await owner.see('Not everything is installed');
  // The failed write is expected and its message names the path. The mat has to be installed in
  // spite of it, which its price at the end confirms.
  await owner.expectProblem(/nowhere/);
  await owner.tap('OK');
  await owner.tap('Install');
  await owner.see('Not installed');
  await owner.expectProblem(/nowhere/);
  await owner.tap('OK');
  // Who goes on without it gives the package up
  await owner.tap('Small gym');
  // With the package given up, the step can be skipped, although one of its assets was never
  // installed.
  await step(owner, 'Skip', 'Finish wizard');
  assert.equal(business.documents.read('products/mat')!['price'], 40);
});
