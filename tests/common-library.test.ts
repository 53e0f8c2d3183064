/*
 * Follows two studios, north and south, that share the library of a third business, the maker.
 * Both reach it through a relay made here, which can be cut while their own connections stay up.
 * The steps build on each other: the classes uploaded first are later edited, packed and
 * installed. After that the relay is cut and restored, and at last the account of south is
 * deleted, to see what its staff are told each time.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { type AddressInfo, type Socket, connect, createServer } from 'node:net';
import { bookableGroupsPath, bookablesPath, newBookable, newBookableCollection } from '#domain/bookables';
import { assetType } from '#domain/library/asset-types';
import { builtAsset, newAsset } from '#domain/library/assets';
import { newWebhook, webhooksPath } from '#domain/webhooks';
import { journey } from './browser.ts';
import type { OpenBusiness } from './person.ts';

const shelf = 'users/agent00000000000000000000000';

/** A line to the other installation that can be cut. */
async function lineTo({ url }: OpenBusiness) {
  // Holds both ends of every relayed connection, so that a cut can also end those already open.
  // Destroying a socket that has closed by itself does nothing.
  const sockets = new Set<Socket>();
  let isCut = false;
  const server = createServer((near) => {
    // While the line is cut the server goes on listening and drops whoever connects. That keeps
    // the port, so the same url works again afterwards.
    if (isCut) return void near.destroy();
    // URL.port is empty when an address uses the default port of its scheme, so the url of the
    // business has to name another one.
    const far = connect(Number(new URL(url).port), 'localhost');
    for (const [one, other] of [
      [near, far],
      [far, near],
    ] as const) {
      // Either end takes the other down with it, so no half of a connection stays open. The error
      // listener is needed as well: a socket error that nobody listens to would end the process.
      sockets.add(one.on('error', () => other.destroy()).on('close', () => other.destroy()));
      one.pipe(other);
    }
  });
  // Port 0 lets the system choose a free one, which address() knows only once the server listens.
  // Because of unref() the relay doesn't keep the process running after the tests.
  await once(server.listen(0, 'localhost').unref(), 'listening');
  return {
    url: `http://localhost:${(server.address() as AddressInfo).port}`,
    // The flag is set before the sockets are destroyed, so whoever connects again at once is
    // dropped too. cut(false) just lifts the flag; the clients have to come back by themselves.
    cut(now: boolean) {
      isCut = now;
      if (now) for (const socket of sockets) socket.destroy();
    },
  };
}

/**
 * Both studios store this under the same id, so the library has to tell two different classes
 * apart. The group is the id of the collection that is written with it.
 */
const classes = (name: string, image: string | null) => ({
  ...newBookable(),
  id: 'classes',
  name,
  image,
  type: 'recurring',
  group: 'studio',
  recurringOptions: { eventMaxCapacity: null, bookableItems: [] },
});

journey(
  'a package goes from one studio to another with its pictures, and each has its own classes in the library',
  async ({ business: maker, another, person }) => {
    const line = await lineTo(maker);
    // The app gets the address of the relay instead of the maker's own. A cut therefore touches
    // the library and leaves the studio's own documents within reach.
    const open = async (name: string) => {
      const token = await maker.accounts.letAppIn(`app-${name}`, name);
      return another({ library: { url: line.url, app: `app-${name}`, token } });
    };
    const [north, south] = [await open('north'), await open('south')];
    // The picture lies among the files of north. South starts without one, so a picture found
    // there later must have come with the package.
    const { url: picture } = await north.files.save({
      path: 'media/yoga.svg',
      type: 'image/svg+xml',
      bytes: Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4 4"><path d="M0 0h4v4z"/></svg>'),
    });
    const collection = { ...newBookableCollection(), id: 'studio', name: 'classes' };
    for (const [studio, image] of [
      [north, picture],
      [south, null],
    ] as const)
      await studio.documents.write([
        { type: 'set', path: `${bookableGroupsPath}/studio`, data: collection },
        { type: 'set', path: `${bookablesPath}/classes`, data: classes('Group classes', image) },
      ]);

    const [sam, ann] = [
      await person('staff', { at: '#/bookables/manager?collectionId=studio', width: 1280 }, north),
      await person('staff', { at: '#/bookables/manager?collectionId=studio', width: 1280 }, south),
    ];
    // North has to go first: its upload takes the id classes, and south's, with the same id, ends
    // up as classes-app-south.
    for (const [one, id] of [
      [sam, 'classes'],
      [ann, 'classes-app-south'],
    ] as const) {
      await one.tap('Reorder');
      await one.tap('Upload');
      await one.see('Add "bookable"');
      await one.fill('name', one === sam ? 'Classes of the north' : 'Classes of the south');
      await one.tap('Create');
      await one.isAt(`#/controls/import-assets/${id}`);
    }
    await ann.open('#/controls/import-assets');
    await ann.see('Classes of the north');
    await ann.see('Classes of the south');
    // South sees the entry of north in the list and can open it, but saving is refused.
    await ann.tap('Classes of the north');
    await ann.fill('Name', 'Ours');
    await ann.tap('Save');
    await ann.see('Only that app can change it');
    await ann.tap('OK');

    // A package of the north, with something that would call another business
    const asset = { ...newWebhook(), id: 'orders', name: 'Orders', asset: 'order', url: 'https://north.example.com' };
    // This asset goes straight into the maker's documents instead of through the upload form, and
    // appOriginId marks it as coming from north.
    const hook = newAsset(new Date(), { ...builtAsset(assetType('webhooks'), asset), name: 'Orders', appOriginId: 'app-north' });
    await maker.maker.write([{ type: 'set', path: `${shelf}/assets/orders`, data: hook }]);
    await sam.open('#/controls/import-assets');
    await sam.tap('Select Classes of the north');
    await sam.tap('Select Orders');
    await sam.tap('Create a package');
    await sam.fill('name', 'All of the north');
    await sam.tap('Ok');
    await sam.see('Created package');
    await ann.open('#/controls/import-packages');
    // The refused edit is still in the form, so moving on has to be confirmed.
    await ann.tap('Leave');
    await ann.tap('All of the north');
    await ann.tap('Import');
    await ann.see(/webhook "Orders"/);
    await ann.tap('Install');
    // South already has a bookable with the id classes, so the install asks before it overwrites
    // that one.
    await ann.see('Keep your changes?');
    await ann.tap('Replace');
    await ann.see('Completed implementation');
    // The address has to begin with south's own url, which shows that the picture was copied and
    // not just linked to north. Fetching it proves that the file is there too.
    const image: string = south.documents.read(`${bookablesPath}/classes`)!['image'];
    assert.ok(image.startsWith(`${south.url}/files/`), image);
    assert.equal((await fetch(image)).status, 200);
    // The webhook arrives without its address, so it can't call the business of north. A missing
    // field and null both count.
    assert.equal(south.documents.read(`${webhooksPath}/orders`)!['url'] ?? null, null);

    line.cut(true);
    await ann.open('#/controls/import-assets');
    await ann.see('Can’t be reached');
    await ann.page.reload();
    await ann.see('The library can’t be reached.');
    // South's own bookables don't pass through the relay, so they show as usual and the app
    // doesn't claim to be offline.
    await ann.open('#/bookables/manager?collectionId=studio');
    await ann.see('Group classes');
    assert.equal(await ann.page.getByText('No connection').count(), 0);
    line.cut(false);
    await ann.open('#/controls/import-assets');
    await ann.see('Classes of the south');

    // The page stays open here: the message has to appear, and the list to go, without a reload.
    await maker.accounts.delete('app-south');
    await ann.see(/key for the library doesn’t work any more/);
    await ann.seeNoMore('Classes of the south');
    // Cut lines leave WebSocket problems behind. splice(0) takes them off the list, and a problem
    // of another kind fails the test.
    for (const problem of ann.problems.splice(0)) assert.match(problem, /WebSocket/);
    for (const problem of sam.problems.splice(0)) assert.match(problem, /WebSocket/);
  },
);
