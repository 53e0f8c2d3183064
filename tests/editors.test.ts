/*
 * Edits location records in the browser and compares the outcome with the store, concentrating on
 * what goes wrong between people and machines: simultaneous edits, a refused save, a deleted
 * record, a slow line and an oversized picture. A journey usually stores a location first and gets
 * back a function that reads it anew, then works through the editor and checks what the store
 * holds. The shared save helper waits for the message on both sides of the tap, so several saves
 * in a row can be told apart.
 */
import assert from 'node:assert/strict';
import { locationsPath } from '#domain/locations';
import { newLocation } from '#domain/new-location';
import { journey, type Start } from './browser.ts';
import type { Person } from './person.ts';

const path = `${locationsPath}/main`;
const at = '#/location/manager/main';

async function openLocation({ business }: Start) {
  // The field own is put in by the test alone. It must come through both people's saves unchanged.
  const record = { ...newLocation('Australia/Perth'), id: 'main', name: 'Main', lat: -32, lng: 116, own: 'kept' };
  await business.documents.write([{ type: 'set', path, data: record }]);
  // A function is returned rather than the record, so each call reads the present state and not
  // the one from before the edits.
  return () => business.documents.read(path)!;
}

/** The message of an earlier save may still be there. */
async function save(person: Person) {
  // Without this wait, the message of the save before could satisfy the last line while the new
  // save is still under way.
  await person.seeNoMore('Saved location');
  await person.tap('Save');
  await person.see('Saved location');
}

journey('two staff edit one record at the same time, and both edits survive', async (start) => {
  const stored = await openLocation(start);
  const [anna, ben] = await Promise.all([start.person('staff', { at }), start.person('staff', { at, width: 1400 })]);

  // Both change the name, and each fills a different part of the address. Anna saves last, so her
  // name wins, but Perth from her and WA from Ben must both end up in the one address object.
  await anna.fill('Display name', 'Main Street');
  await anna.tap('Location');
  await anna.fill('City', 'Perth');
  await ben.fill('Display name', 'Centre');
  await ben.tap('Location');
  await ben.fill('State', 'WA');
  await ben.tap('Financial');
  await ben.fill('Tax rate', '12.5');
  await save(ben);

  await anna.tap('Financial');
  // Ben's tax rate must reach Anna's open form before she saves. The inputs are searched by their
  // value property, since what a field holds is not text of the page.
  await anna.page.waitForFunction(() => [...document.querySelectorAll('input')].some(({ value }) => value === '12.5'));
  await save(anna);
  assert.deepEqual([stored()['name'], stored()['taxRate'], stored()['own']], ['Main Street', 12.5, 'kept']);
  assert.deepEqual([stored()['address'].city, stored()['address'].state], ['Perth', 'WA']);

  await anna.fill('Tax rate', '');
  await save(anna);
  // An emptied number field is stored as null, not as 0, which would be a real tax rate.
  assert.equal(stored()['taxRate'], null);

  await anna.tap('History');
  const edits = anna.page.getByText('changed by');
  // Counting starts at 0, so this waits for the third entry. The count then shows there is no
  // fourth: one save by Ben and two by Anna.
  await edits.nth(2).waitFor();
  assert.equal(await edits.count(), 3);
});

journey('a refused save says so, and the next one stores everything', async (start) => {
  const stored = await openLocation(start);
  const anna = await start.person('staff', { at });
  const { documents } = start.business;
  const [{ path: role }] = documents
    .query({ collection: 'users', where: [{ field: 'email', op: '==', value: 'member1@example.com' }], order: [] })
    .map(({ id }) => ({ path: `users/${id}/groups/staff` }));
  // The membership is read before it is deleted, so that the very same record can be put back
  // later.
  const membership = documents.read(role)!;

  await anna.fill('Display name', 'Main Street');
  await documents.write([{ type: 'delete', path: role }]);
  await anna.tap('Save');
  await anna.see('Not saved');
  await anna.tap('OK');
  await anna.expectProblem(/Only staff may/);

  await documents.write([{ type: 'set', path: role, data: membership }]);
  await anna.tap('Financial');
  await anna.fill('Tax name', 'VAT');
  await save(anna);
  // The name comes from the refused save. It must have stayed in the form, so that the next save
  // stores it with the tax name.
  assert.deepEqual([stored()['name'], stored()['taxName']], ['Main Street', 'VAT']);

  await documents.write([{ type: 'delete', path }]);
  await anna.see(/Somebody has deleted this/);
  // Saving after the deletion creates the record again from what the open editor still holds.
  await save(anna);
  assert.equal(stored()['name'], 'Main Street');

  await anna.open('#/location/manager/unknown');
  await anna.see(/There is nothing here/);
  assert.equal(documents.read(`${locationsPath}/unknown`), null);
});

journey('a slow line makes one record of two taps, and leaves people where they have gone meanwhile', async ({ business, person }) => {
  const anna = await person('staff', { at: '#/location/manager' });
  const waiting: (() => void)[] = [];
  let slow = false;
  // A route applies to sockets opened after it is set, hence the reload that follows. Only
  // messages from the page are handled here, and those from the backend pass through by
  // themselves.
  await anna.page.routeWebSocket(/documents$/, (app) => {
    const backend = app.connectToServer();
    // While slow is true, a message isn't dropped but kept as a function that sends it later, so
    // nothing is lost and the order stays.
    app.onMessage((message) => (slow ? void waiting.push(() => backend.send(message)) : backend.send(message)));
  });
  await anna.page.reload();
  await anna.tap('Add');
  await anna.fill('Display name', 'Main');
  await anna.tap('Set the point');
  await anna.page.locator('app-map .leaflet-container').click({ position: { x: 150, y: 200 } });

  slow = true;
  // Both clicks happen while the line is held, before any answer can tell the page that the first
  // one worked.
  await anna.page.getByRole('button', { name: 'Add', exact: true }).dblclick();
  await anna.tap('Back');
  await anna.isAt('#/location/manager');
  // The switch goes back before the queue is sent, and both happen without a pause, so no newer
  // message can slip in ahead of the held ones.
  slow = false;
  for (const send of waiting) send();
  await anna.see('Added location');
  await anna.isAt('#/location/manager');
  const named = { collection: locationsPath, where: [{ field: 'name', op: '==' as const, value: 'Main' }], order: [] };
  assert.equal(business.documents.query(named).length, 1);
});

journey('a picture of this device goes into the library and into the record, scaled down', async (start) => {
  const stored = await openLocation(start);
  const anna = await start.person('staff', { at });
  // The picture is drawn in the page, 1500 by 3000, so no image file is needed. A data URL has its
  // base64 part after the comma, hence index 1.
  const photo = await anna.page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1500, height: 3000 });
    canvas.getContext('2d')!.fillRect(0, 0, 500, 500);
    return canvas.toDataURL('image/jpeg').split(',')[1]!;
  });

  await anna.tap('Images');
  // The wait begins before the tap and is awaited afterwards. Begun later, it could miss the
  // event.
  const chooser = anna.page.waitForEvent('filechooser');
  await anna.tap('Add a picture');
  await (await chooser).setFiles({ name: 'front.jpg', mimeType: 'image/jpeg', buffer: Buffer.from(photo, 'base64') });
  const shown = anna.page.locator('app-images-field img');
  await shown.waitFor();
  // An image has its natural height only once it is loaded, so decode comes first. The 3000 pixels
  // must have come down to 2000 or less.
  assert.ok((await shown.evaluate((image: HTMLImageElement) => image.decode().then(() => image.naturalHeight))) <= 2000);
  await save(anna);

  const [item] = start.business.documents.query({ collection: 'media', where: [], order: [] });
  assert.deepEqual([item!['type'], item!['title'], stored()['photos']], ['image', 'New image', [item!['url']]]);
});
