/*
 * Drives the media pages in a real browser, as staff at '#/mediaUploader' and as a member at
 * '#/mymedia', and compares what the page shows with what the business has stored. Pictures are
 * drawn on a canvas in the page, carried over to Node as base64, and handed back through the
 * browser's file chooser. The stored records are then read straight from the business's documents,
 * and their addresses are loaded again to check shape, type and file name. Within a journey the
 * steps build on each other, so their order matters.
 */
import assert from 'node:assert/strict';
import { journey } from './browser.ts';
import type { OpenBusiness, Person } from './person.ts';

/**
 * Gives the base64 part of a PNG data URL, without the prefix before the comma. The canvas is 900
 * by 600, a ratio of 1.5, so a result of 16:9 or 1:1 can only come from cropping.
 */
const picture = ({ page }: Person) =>
  page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 900, height: 600 });
    canvas.getContext('2d')!.fillRect(0, 0, 400, 400);
    return canvas.toDataURL('image/png').split(',')[1]!;
  });

/** Does what opens the browser's own window, and chooses a picture there. */
async function choose(person: Person, open: () => Promise<void>) {
  const buffer = Buffer.from(await picture(person), 'base64');
  // The wait begins before the click and is awaited after it. Awaited first, it would block the
  // click it waits for; begun later, it could miss the event.
  const chooser = person.page.waitForEvent('filechooser');
  await open();
  await (await chooser).setFiles({ name: 'beach.day.png', mimeType: 'image/png', buffer });
}

const all = ({ business }: OpenBusiness, collection: string) => business.documents.query({ collection, where: [], order: [] });

journey('staff cut a picture to size, keep it in a folder, and cut it again without losing the first', async ({ business, person }) => {
  const anna = await person('staff', { at: '#/mediaUploader' });
  await anna.see('No "image" Media');
  const dialog = anna.page.locator('media-crud');
  await choose(anna, () => anna.tap('Add'));
  await anna.tap('16:9');
  await anna.page.locator('app-image-cropper').getByRole('button', { name: 'Save' }).click();
  // Only the last ending is taken off the suggested name: "beach.day.png" becomes "beach.day".
  await anna.shows('Name', 'beach.day');
  await anna.fill('Name', 'Beach');
  await anna.fill('Folder', 'Summer');
  await dialog.getByRole('button', { name: 'Add', exact: true }).click();
  await anna.tap('Beach');
  const [first] = all(business, 'media');
  assert.deepEqual([first!['type'], first!['title'], first!['group']], ['image', 'Beach', 'Summer']);
  // Gives width divided by height, not a size in pixels. The picture has to be decoded first, as
  // its natural measures are 0 until it has loaded.
  const size = (url: string) =>
    anna.page.evaluate(async (src) => {
      const image = Object.assign(new Image(), { src });
      await image.decode();
      return image.naturalWidth / image.naturalHeight;
    }, url);
  // Whole pixels can't always hit the ratio: 900 wide needs 506.25 high, and 900 / 506 is about
  // 1.7787 instead of 1.7778. The tolerance covers that.
  assert.ok(Math.abs((await size(first!['url'])) - 16 / 9) < 0.02);

  await anna.tap('Crop image');
  await anna.page.locator('app-image-cropper').getByRole('button', { name: 'Save' }).click();
  await dialog.getByRole('button', { name: 'Save' }).click();
  await anna.see('Edited media item');
  const [second] = all(business, 'media');
  // Cutting again gives the record a new address, and the old one still answers, so a place that
  // uses the first picture doesn't lose it. No ratio is tapped this time, and the result is
  // square.
  assert.notEqual(second!['url'], first!['url']);
  assert.ok(Math.abs((await size(second!['url'])) - 1) < 0.02);
  assert.equal((await fetch(first!['url'])).status, 200);

  await anna.tap('Beach');
  await dialog.getByRole('button', { name: 'Delete' }).click();
  await anna.see('can’t be brought back');
  await anna.tap('Cancel');
  assert.equal(all(business, 'media').length, 1);
  await dialog.getByRole('button', { name: 'Delete' }).click();
  await anna.see('can’t be brought back');
  // The question has a "Delete" of its own, beside the one in the dialog, so the button is looked
  // up inside the alertdialog.
  await anna.page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await anna.see('Deleted media item');
  assert.deepEqual(all(business, 'media'), []);
});

journey(
  'a photo keeps its pixels and stays a photo; whatever comes with a folder is listed, seen and has an address',
  async ({ business, person }) => {
    const anna = await person('staff', { at: '#/mediaUploader' });
    // Unlike the canvas of the helper above, this one is painted all over: 300 stripes of 4
    // pixels, each 28 degrees of hue further than the one before.
    const photo = await anna.page.evaluate(() => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 1200, height: 900 });
      const context = canvas.getContext('2d')!;
      for (let x = 0; x < 1200; x += 4) {
        context.fillStyle = `hsl(${x * 7} 60% 50%)`;
        context.fillRect(x, 0, 4, 900);
      }
      return canvas.toDataURL('image/png').split(',')[1]!;
    });
    const upload = async (open: () => Promise<void>, name: string, mimeType: string, buffer: Buffer) => {
      const chooser = anna.page.waitForEvent('filechooser');
      await open();
      await (await chooser).setFiles({ name, mimeType, buffer });
    };
    const add = () => anna.tap('Add');
    // The bytes are plain text, so decoding fails whatever picture formats the browser knows.
    await upload(add, 'beach.heic', 'image/heic', Buffer.from('of another maker'));
    await anna.see('This picture can’t be read');
    await anna.expectProblem(/^Event/);
    await anna.tap('Close');
    await anna.seeNoMore('This picture can’t be read');

    await upload(add, 'beach.png', 'image/png', Buffer.from(photo, 'base64'));
    await anna.tap('Custom');
    await anna.page.locator('app-image-cropper').getByRole('button', { name: 'Save' }).click();
    await anna.fill('Name', 'Beach');
    await anna.page.locator('media-crud').getByRole('button', { name: 'Add', exact: true }).click();
    await anna.see('Beach');
    const [{ url }] = all(business, 'media');
    const answer = await fetch(url);
    // Handed in as PNG, the photo is stored as JPEG. Its measures must still be those of the
    // canvas, so neither cropping nor converting may scale it down.
    assert.equal(answer.headers.get('content-type'), 'image/jpeg');
    const size = await anna.page.evaluate(async (src) => {
      const image = Object.assign(new Image(), { src });
      await image.decode();
      return [image.naturalWidth, image.naturalHeight];
    }, url);
    assert.deepEqual(size, [1200, 900]);

    await anna.tap('Folders');
    await upload(() => anna.tap('Add folder'), 'prices.pdf', 'application/pdf', Buffer.from('%PDF-1.4'));
    await anna.page.getByPlaceholder('name').fill('Papers');
    await anna.tap('OK');
    await anna.tap('Documents');
    await anna.tap('prices');
    await anna.tap('Preview');
    await anna.see('prices - pdf');
    await anna.tap('Address');
    // The collection holds the photo as well by now, so the record is found by its title. The
    // title has lost the ending, while the download still carries the full file name.
    const prices = all(business, 'media').find(({ title }) => title === 'prices')!;
    await anna.see(prices['url']);
    assert.match((await fetch(prices['url'])).headers.get('content-disposition')!, /prices\.pdf/);
  },
);

journey('a member keeps pictures, renames and deletes them', async ({ business, person }) => {
  const anna = await person('member', { at: '#/mymedia', width: 1280 });
  await anna.see('None');
  await choose(anna, () => anna.tap('Add a picture'));
  await anna.page.getByPlaceholder('name').fill('My Mat');
  await anna.tap('Add');
  await anna.see('my mat');
  // A member's pictures lie under their own user record and not in the collection "media", so the
  // uid is looked up by email first.
  const [{ id: uid }] = business.business.documents.query({
    collection: 'users',
    where: [{ field: 'email', op: '==', value: 'member1@example.com' }],
    order: [],
  });
  const [record] = all(business, `users/${uid}/media`);
  assert.equal(record!['type'], 'image');
  await anna.tap('Rename my mat');
  await anna.page.getByPlaceholder('my mat').fill('Green mat');
  await anna.tap('Ok');
  await anna.tap('Delete Green mat');
  await anna.page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await anna.see('None');
});
