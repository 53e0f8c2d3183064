/*
 * Takes a member through a shop in the browser: past a collection closed to them, down a long
 * list, into a product and to an empty collection. The pages come from `shop.page.ts`, which is
 * built first and handed to the journey as its app, while the collections and products are written
 * to the business before the member arrives.
 */
import assert from 'node:assert/strict';
import type { Data } from '#domain/documents';
import { journey } from './browser.ts';
import { buildPage } from './page-of-ours.ts';

/**
 * Written with a bare `<`, which tells it from the picture with the letter, whose `<` is encoded
 * as `%3C`.
 */
const photo = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"/>';
const collections: Record<string, Data> = {
  mats: { name: 'mats' },
  towels: { name: 'towels', noneMessage: 'New towels come on Monday.' },
  gold: { name: 'gold', requiredGroups: ['gold'], restrictedMessage: 'Only for members of Gold.', restrictedRoute: '/shop/mats' },
};
/**
 * For the first four mats by place: a picture and an icon, an icon alone, neither, and one for a
 * group. From the fifth on there is no entry, and spreading undefined adds nothing.
 */
const looks: Data[] = [{ image: photo, icon: 'barbell' }, { icon: 'barbell' }, {}, { requiredGroups: ['gold'] }];

journey(
  'a member scrolls through what is for them, and opens one',
  async ({ business, person }) => {
    const mats = Array.from({ length: 35 }, (_, index) => ({
      title: `mat ${index}.`,
      price: 9,
      collection: 'mats',
      index,
      ...looks[index],
    }));
    await business.documents.write([
      ...Object.entries(collections).map(([id, data]) => ({
        type: 'set' as const,
        path: `collections/collections/collections/${id}`,
        data,
      })),
      ...mats.map((data) => ({ type: 'set' as const, path: `products/${data.index}`, data })),
    ]);
    const anna = await person('member', { at: '#/shop/gold' });
    await anna.see('Only for members of Gold.');
    await anna.tap('Continue');
    await anna.isAt('#/shop/mats');
    await anna.see('mat 0.');
    const rows = anna.page.locator('app-list-row').filter({ visible: true });
    // The longer pattern stands before the shorter, which would otherwise match the encoded
    // picture as well. The first mat has both looks, and its picture wins.
    const pictures = await Promise.all(
      [0, 1, 2].map((row) =>
        rows.nth(row).evaluate((line) => line.querySelector('[slot=start]')!.outerHTML.match(/barbell|svg\+xml,%3C|svg\+xml/)?.[0]),
      ),
    );
    assert.deepEqual(pictures, ['svg+xml', 'barbell', 'svg+xml,%3C'], 'the last has the letter of the business');
    assert.match(await rows.nth(3).innerText(), /mat 4\./i, 'who is in no group misses what is for one');

    const last = anna.page.getByText('mat 34.');
    // More rows come as the end gets near, so it scrolls until the last mat exists.
    while (!(await last.count())) await anna.page.mouse.wheel(0, 500);
    // Of 35 mats, the one for a group is left out.
    assert.equal(await rows.count(), 34);

    await rows.last().scrollIntoViewIfNeeded();
    const { x, y } = (await rows.last().boundingBox())!;
    // A drag of 150 pixels to the left, in several steps so that it counts as a swipe, uncovers
    // the action "Keep".
    await anna.page.mouse.move(x + 250, y + 20);
    await anna.page.mouse.down();
    await anna.page.mouse.move(x + 100, y + 20, { steps: 5 });
    await anna.page.mouse.up();
    await anna.tap('Keep');
    await anna.see('mat 34.');
    await anna.isAt('#/product?id=34');
    await anna.page.reload();
    await anna.see('mat 34.');

    await anna.open('#/shop/towels');
    await anna.see('New towels come on Monday.');
  },
  { appDir: await buildPage('tests/member-pages/shop.page.ts') },
);
