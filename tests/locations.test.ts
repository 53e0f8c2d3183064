/*
 * Works through what staff, owners and members do with locations in the browser: adding, editing
 * together, choosing the nearest, selling at one while working at another, and closing one. Each
 * journey writes its locations and products straight to the store, acts through one or more people
 * on their own devices, and then checks both the screen and the stored documents. Writes made
 * while a page is open stand for changes by others, so the order of write, tap and save is what
 * these journeys are about.
 */
import assert from 'node:assert/strict';
import { bookablesPath, newBookable } from '#domain/bookables';
import { type LocationRecord, locationsPath } from '#domain/locations';
import { checkoutSettingsPath } from '#domain/checkout';
import { newLocation } from '#domain/new-location';
import { newProduct, newTracker } from '#domain/products';
import { firstLocation } from '../server/seed/documents.ts';
import { journey, type Start } from './browser.ts';
import { put } from './business.ts';
import { Person, until } from './person.ts';
import { submitSale } from './till.ts';

/**
 * An empty picture held in the address itself, so no image has to be loaded from elsewhere.
 */
const photo = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"/>';
/**
 * The id goes into both the path and the data, so the two can't differ. Changes come last and
 * override the defaults of a new location.
 */
const place = (id: string, name: string, changes: Partial<LocationRecord> = {}) => ({
  type: 'set' as const,
  path: `${locationsPath}/${id}`,
  data: { ...newLocation('Europe/Berlin'), id, name, lat: 52.5, lng: 13.4, ...changes },
});

/**
 * Reads the store directly instead of going through a page, and gives an empty list when nothing
 * matches.
 */
const find = ({ business }: Start['business'], collection: string, field: string, value: string) =>
  business.documents.query({ collection, where: [{ field, op: '==', value }], order: [] });

journey('staff add a location on the map, with its hours, a break and a photo', async ({ business, person }) => {
  const media = { id: 'front', type: 'image', title: 'Front door', url: photo, uploadDate: new Date(), group: null };
  // Differs from Australia in currency, tax name, rate and calling code, so the values checked
  // later can't have been taken over from the first location.
  const british = {
    currency: 'gbp',
    taxName: 'VAT',
    taxRate: 20,
    address: { country: 'United Kingdom', internationalCallingPrefix: '44' },
  };
  await business.documents.write([
    { type: 'set', path: 'media/front', data: media },
    { type: 'merge', path: `${locationsPath}/${firstLocation}`, data: british },
    put('products/mug', { ...newProduct(), title: 'mug', inventoryTrackers: [newTracker('shelf', firstLocation)] }),
  ]);
  const staff = await person('staff', { at: '#/location/manager' });
  await staff.tap('Add');
  await staff.fill('Display name', 'Main');
  await staff.tap('Images');
  await staff.tap('Front door');

  await staff.tap('Set the point');
  await staff.see('Click on the map where the location is.');
  await staff.fill('Find a town', 'Bendigo');
  await staff.tap('Bendigo, Australia');
  // The town search just moves the map, and this click sets the point that the time zone, currency
  // and tax are taken from.
  await staff.page.locator('app-map .leaflet-container').click({ position: { x: 150, y: 200 } });
  await staff.see('Opening hours are read in the time zone there, Australia/Melbourne.');
  await staff.see('Currency, tax and calling code are those of Australia now.');

  await staff.tap('Hours');
  const monday = staff.page.getByRole('region', { name: 'monday' });
  await monday.getByRole('slider').first().focus();
  // One press takes the opening from 9:00 to 8:30, and the opposite press below takes it back,
  // which is why 09:00 is stored in the end.
  await staff.page.keyboard.press('ArrowLeft');
  await staff.see('8:30 am – 6:00 pm');
  await staff.page.keyboard.press('ArrowRight');
  await monday.getByRole('button', { name: 'Break' }).click();
  await staff.tap('Start');
  await staff.tap('End');
  // Limited to the dialog of the break, so that no other Save on the page is pressed.
  await staff.page.locator('split-opening-crud').getByRole('button', { name: 'Save' }).click();
  await staff.see('Break 12:00 pm – 1:00 pm');

  await staff.tap('Add');
  await staff.see('Added location');
  // The mug has a tracker at the first location alone, so it is the 1 product without a count at
  // the new one.
  await staff.see(/^1 product waits to be counted here/);
  await staff.tap('OK');
  const [stored] = find(business, locationsPath, 'name', 'Main') as LocationRecord[];
  await staff.isAt(`#/location/manager/${stored!.id}`);
  // The week starts on Sunday, so index 1 is Monday, and the same index holds its break below.
  // Hours are stored as '09:00' but the times of a break without leading zeros, '12:0'.
  assert.deepEqual(stored!.openingHours[1], { day: 'monday', open: '09:00', close: '18:00' });
  assert.deepEqual(stored!.openingHoursSplits, [null, { start: '12:0', end: '13:0' }, null, null, null, null, null]);
  assert.deepEqual([stored!.photos, stored!.openingHoursTz], [[photo], 'Australia/Melbourne']);
  const { currency, taxName, taxRate, address } = stored!;
  assert.deepEqual([currency, taxName, taxRate, address.internationalCallingPrefix], ['aud', 'GST', 10, '61']);
  assert.equal(business.documents.read(`staffDisplay/${stored!.id}`)?.['setupOpeningHours'], true);

  await staff.tap('History');
  await staff.see('Location: Main');
  const [noted] = find(business, 'trackedChanges', 'path', `${locationsPath}/${stored!.id}`);
  // The history holds the complete new record, the same as the one stored, and not just the fields
  // that were typed.
  assert.deepEqual(noted!['new'], stored);
});

journey('two people edit a location at once, and a refused save keeps what was typed', async ({ business, person }) => {
  // Tied to this location, so that saving it later has to ask for new availabilities of this one
  // calendar.
  const calendar = { id: 'massage', type: 'ongoing', availableAt: 'main' };
  await business.documents.write([place('main', 'Main'), { type: 'set', path: 'bookables/bookables/bookables/massage', data: calendar }]);
  const [anna, ben] = await Promise.all([1, 2].map(() => person('staff', { width: 1400, at: '#/location/manager/main' })));
  await anna!.fill('Display name', 'Main street');
  await ben!.field('Display name');
  await ben!.tap('Financial');
  await ben!.fill('Tax name', 'VAT');
  await ben!.tap('Save');
  await ben!.see('Saved location');

  const [user] = find(business, 'users', 'email', 'member1@example.com');
  const role = `users/${user!['id']}/groups/staff`;
  const membership = business.documents.read(role)!;
  // Takes away the staff role while the form is open, so the next save is refused. It is kept in
  // membership to be put back, after which the same form must save what was typed.
  await business.documents.write([{ type: 'delete', path: role }]);
  await anna!.tap('Save');
  await anna!.see('Not saved');
  await anna!.expectProblem(/./);
  await anna!.tap('OK');
  await business.documents.write([{ type: 'set', path: role, data: membership }]);
  // Set up before the tap and awaited after it, because a request sent before anyone listens for
  // it would be missed.
  const recomputed = anna!.page.waitForRequest(/computeCalendarAvailabilities/);
  await anna!.tap('Save');
  await anna!.see('Saved location');
  assert.deepEqual((await recomputed).postDataJSON(), { bookableId: 'massage' });

  const stored = business.documents.read(`${locationsPath}/main`)!;
  // Anna's page was opened before Ben saved and she saves after him, yet his tax name stays. A
  // save must therefore write just what that person changed.
  assert.deepEqual([stored['name'], stored['taxName']], ['Main street', 'VAT']);
});

journey('two staff and the backend change the week and the photos of one location', async ({ business, person }) => {
  const { documents } = business.business;
  const photos = ['a', 'b', 'c'].map((name) => `${photo}#${name}`);
  const [a, b, c] = photos;
  await documents.write([place('main', 'Main', { photos })]);
  const [anna, ben] = await Promise.all([1, 2].map(() => person('staff', { width: 1280, at: '#/location/manager/main' })));
  // Removes b from a, b, c in Anna's form, without saving yet.
  await anna!.tap('Remove image 2');
  for (const [who, day] of [
    [anna!, 'monday'],
    [ben!, 'tuesday'],
  ] as const) {
    await who.tap('Hours');
    await who.page.getByRole('region', { name: day }).getByRole('button', { name: 'Close' }).click();
  }
  // Comes while both forms hold unsaved changes: it turns the photos round and adds a fourth one
  // that Anna's page has not seen.
  await documents.write([{ type: 'update', path: `${locationsPath}/main`, changes: [['photos', [c, a, b, `${photo}#d`]]] }]);
  for (const who of [ben!, anna!]) {
    await who.tap('Save');
    await who.see('Saved location');
  }

  const stored = documents.read(`${locationsPath}/main`) as unknown as LocationRecord;
  // The new order and d come from the backend, and just Anna's removal of b is applied to them.
  assert.deepEqual(stored.photos, [c, a, `${photo}#d`]);
  // A day counts as closed when it opens and closes at the same time. Monday and Tuesday were
  // closed by the two people, while Sunday and Saturday are closed in a new location already.
  assert.deepEqual(
    stored.openingHours.map(({ open, close }) => open === close),
    [true, true, true, false, false, false, true],
  );
});

/** Puts somebody into a place, as their device will say, and opens the app again. */
async function goTo({ page }: Person, latitude: number, longitude: number) {
  // Permission and position are set before the reload, so the app finds them when it starts.
  await page.context().grantPermissions(['geolocation']);
  await page.context().setGeolocation({ latitude, longitude });
  await page.reload();
}

journey('a member sees the nearest location first, chooses another, and every page follows', async ({ business, person }) => {
  // The point used below is 0.1 degrees further east, which is about 9.4 km at this latitude and
  // shown as 10km.
  const perth = place('perth', 'Perth', { lat: -31.95, lng: 115.86, openingHoursTz: 'Australia/Perth' });
  await business.documents.write([place('berlin', 'Berlin', { autoSet: 'ifGeolocateAndClosest' }), perth]);
  const staff = await person('staff', { at: '#/location' });
  const [user] = find(business, 'users', 'email', 'member1@example.com');
  const own = `users/${user!['id']}`;
  // Starts at Berlin with something in the cart, so that the change to Perth has a location to
  // replace and a cart to empty.
  await business.documents.write([
    { type: 'update', path: own, changes: [['activeLocation', 'berlin']] },
    { type: 'set', path: `${own}/cart/mat`, data: { id: 'mat', product: { id: 'mat', title: 'mat' }, quantity: 1, price: 20 } },
  ]);
  await goTo(staff, -31.95, 115.96);
  await staff.see('10km away');
  const card = staff.page.locator('app-location-card').first();
  assert.match(await card.innerText(), /Perth/);

  await card.getByText('Press to change to this location').click();
  await staff.see('Your active location has been changed.');
  await staff.tap('OK');
  await card.getByText('This is your active location').waitFor();
  // The change of location has emptied the cart, which was filled for Berlin.
  assert.equal(business.documents.read(`${own}/cart/mat`), null);
  await staff.open('#/controls');
  await staff.see('Perth');

  // Berlin is chosen by itself for whoever comes near
  await goTo(staff, 52.5, 13.4);
  await staff.see('Location set');
  assert.equal(business.documents.read(own)?.['activeLocation'], 'berlin');
  await staff.tap('OK');
  await staff.see('Berlin');

  await staff.open('#/location');
  const choice = staff.page.locator('app-location-card', { hasText: 'Perth' }).getByText('Press to change to this location');
  // Waits for the button first. Otherwise the wait for its disappearance could succeed before it
  // was ever shown.
  await choice.waitFor();
  // Changes the setting while the page is open, so the button has to go without a reload.
  await business.documents.write([{ type: 'merge', path: perth.path, data: { manualSelect: 'never' } }]);
  await choice.waitFor({ state: 'detached' });
});

journey('the till stays in Dover while its owner works in Calais on the phone', async ({ business, person }) => {
  const { documents } = business;
  const calais = place('calais', 'Calais', { currency: 'eur', openingHoursTz: 'Europe/Paris' });
  await documents.write([
    calais,
    { type: 'merge', path: `${locationsPath}/${firstLocation}`, data: { name: 'Dover', currency: 'gbp' } },
    { type: 'merge', path: 'products/mug', data: { ...newProduct(), title: 'mug', price: 100, basePrice: 100 } },
    { type: 'merge', path: checkoutSettingsPath, data: { instorePaymentMethods: ['cash'], orderStatus: [{ name: 'new' }] } },
  ]);
  const till = await person('owner', { at: '#/pos', width: 820 });
  await till.see('Dover');
  await till.tap('Products');
  await till.tap('Mug');
  await till.tap('Add to transaction');

  const phone = await person('owner', { at: '#/location' });
  await phone.page.locator('app-location-card', { hasText: 'Calais' }).getByText('Press to change to this location').click();
  await phone.see('Your active location has been changed.');
  await phone.tap('OK');
  // The choice on the phone is kept with the owner's account, which the till uses too. That makes
  // the reload below a real test.
  const owner = find(business, 'users', 'email', 'owner@example.com')[0]!;
  assert.equal(owner['activeLocation'], 'calais');

  // After the reload the till still shows Dover, so its place is kept on the device and goes
  // before that of the account. The transaction is kept as well, since £100 is still to be paid.
  await till.page.reload();
  await till.see('Dover');
  await till.tap('Customer');
  await till.tap('Guest');
  await till.tap('cash');
  await till.tap('Review');
  await till.see('£100');
  // In another tab of the same device
  const tab = new Person(await till.page.context().newPage());
  await tab.page.goto(`${business.url}/#/location/manager`);
  await tab.tap('Work at Calais');
  // The till has to follow the other tab before the sale is sent, or it would still go through at
  // Dover.
  await till.see('Calais');
  await submitSale(till);
  // The sale is in pounds and Calais takes euros, so it is refused and stays open until the till
  // is back where it was begun.
  await till.see('This sale was begun at Dover.');
  await till.tap('OK');
  await tab.tap('Work at Dover');
  await till.seeNoMore('Calais');
  await submitSale(till);
  await till.see('Transaction complete');
  const [order] = documents.query({ collection: 'orders', where: [], order: [] });
  // The order belongs to the place of the till, although the owner's account is at Calais.
  assert.equal(order!['location'], firstLocation);

  // What a message about it opens
  await phone.open(`#/purchases/manager?location=${firstLocation}`);
  // The location in the address decides what is listed, so the phone shows the order from Dover
  // while it works at Calais. Without it, below, the phone lists Calais, where there are no
  // orders.
  await phone.see('mug (1)');
  await phone.see('Dover');
  await phone.open('#/purchases/manager');
  await phone.see('Calais');
  await phone.see('None');

  // What is added there belongs there
  for (const [address, heading] of [
    ['#/bookables/manager/add', 'Bookable'],
    ['#/subscribables/manager/add', 'Subscribable'],
  ] as const) {
    await phone.open(address);
    await phone.see(heading);
    await phone.see('Calais');
  }
  await phone.open('#/controls/users/import');
  await phone.fill('Email', 'zoe@example.com');
  await phone.tap('Add');
  // Polls the store, because the tap returns before the new user is written.
  await until(() => find(business, 'users', 'email', 'zoe@example.com')[0]?.['activeLocation'] === 'calais');
});

journey('a studio closes: its people are asked about first, and what is left on its shelves goes to the other one', async (start) => {
  const { business, person } = start;
  const { documents } = business.business;
  // A tracker with an id and a number of its own, so that the result of joining two of them can be
  // compared whole.
  const counted = (id: string, location: string, number: number) => ({ ...newTracker(id, location), number });
  const tomorrow = new Date(Date.now() + 24 * 60 * 60_000);
  const massage = { ...newBookable(), id: 'massage', name: 'Massage', type: 'ongoing', availableAt: 'como' } as const;
  // The mug is counted at both places, 7 and 3, and the bowl just at Como. Two locations exist
  // here, which lets Como be deleted but not the last one.
  await documents.write([
    place('como', 'Como'),
    { type: 'merge', path: `${locationsPath}/${firstLocation}`, data: { name: 'Zurich' } },
    put('products/mug', { ...newProduct(), title: 'mug', inventoryTrackers: [counted('z', firstLocation, 7), counted('c', 'como', 3)] }),
    put('products/bowl', { ...newProduct(), title: 'bowl', inventoryTrackers: [counted('b', 'como', 0)] }),
    put(`${bookablesPath}/massage`, massage),
  ]);
  const anna = await person('member', { at: '#/bookables/massage' });
  await anna.see('Only at Como');
  await anna.see('Your location is Zurich.');
  await anna.tap('Change location');
  await anna.tap('Press to change to this location');
  await anna.tap('OK');
  // Goes back to the page with the massage, which must now be free of the notice, as the member's
  // location has changed.
  await anna.page.goBack();
  await anna.see('Massage');
  await anna.seeNoMore('Only at Como');

  const { uid } = business.accounts.find('member1@example.com')!;
  const booking = { uid, bookable: massage, bookableId: 'massage', bookableItem: {}, bookableItemId: 'hour', location: 'como', number: 1 };
  const [startTime, endTime] = [tomorrow, new Date(tomorrow.getTime() + 60 * 60_000)];
  // Written directly, confirmed and for tomorrow, so that there is a booking still to come when
  // Como is deleted.
  await documents.write([put('bookings/one', { ...booking, status: 'confirmed', paid: true, startTime, endTime })]);
  const sam = await person('staff', { at: '#/pos', width: 1280 });
  await sam.tap('Products');
  await sam.tap('Mug');
  await sam.see('Zurich (7)');
  await sam.see('Como (3)');
  await sam.open('#/products/manager/bowl');
  await sam.tap('Inventory');
  // The bowl has a tracker at Como alone, and where a product isn't counted, its stock sets no
  // limit.
  await sam.see('Not counted at Zurich: it never sells out there.');

  const phone = await person('staff', { at: '#/location/manager' });
  await phone.tap('Work at Como');
  await phone.open('#/pos');
  await phone.see('Como');
  await phone.tap('Products');
  await phone.tap('Mug');
  // Leaves a sale open at Como on the phone, which is still there when the location is deleted
  // from the other device.
  await phone.tap('Add to transaction');

  await sam.open('#/location/manager/como');
  // This first tap brings up the warning. The second Delete leads to the question about the
  // bookings, and the location goes after that is answered.
  await sam.tap('Delete');
  await sam.see(/1 person has booked something there\. Unless you cancel it/);
  await sam.tap('Delete');
  await sam.see('1 person has booked');
  await sam.tap('Leave their bookings as they are');
  await sam.isAt('#/location/manager');

  await sam.open('#/products/manager/mug');
  await sam.tap('Inventory');
  // The mug's second tracker keeps its 3 although its location is gone, so the stock isn't lost
  // but has to be moved by hand.
  await sam.see('deleted location');
  await sam.tap('Edit Tracker 2');
  await sam.tap('Location');
  await sam.tap('Zurich');
  await sam.tap('Save');
  await sam.see('Another tracker counts the same. They are one now.');
  // Giving it to Zurich makes two trackers for the same thing there, which become one: the first
  // keeps its id z and holds 7 + 3 = 10.
  assert.deepEqual(documents.read('products/mug')!['inventoryTrackers'], [counted('z', firstLocation, 10)]);

  // What costs as much in other money isn't sold for that
  await phone.tap('Customer');
  await phone.tap('Guest');
  await phone.tap('cash');
  await phone.tap('Review');
  // Refused, because the sale still belongs to Como, and it isn't moved to Zurich silently. It
  // stays open for the attempt at the end.
  await submitSale(phone);
  await phone.see('This sale was begun at a location that is deleted by now.');

  // The only one stays, and nobody's booking is cancelled for that
  await sam.open(`#/location/manager/${firstLocation}`);
  await sam.tap('Delete');
  await sam.see(/1 person has booked something there/);
  await sam.tap('Delete');
  await sam.see('This is your only location.');
  await sam.expectProblem(/only location/);

  // A till goes back to where it stood
  await documents.write([place('como', 'Como')]);
  await phone.tap('OK');
  await phone.see('Como');
  await submitSale(phone);
  await phone.see('Transaction complete');
  // Waits until the order is stored, and it must carry como, where the sale was begun, and not
  // Zurich.
  await until(() => documents.query({ collection: 'orders', where: [], order: [] })[0]?.['location'] === 'como');
});
