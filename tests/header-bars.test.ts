/*
 * Drives the header bars from both sides: staff edit them under one address, and members see the
 * result on their pages. The first journey has two editors and a member open at once and compares
 * the stored theme at the end. The others check that closing the link picker changes nothing, and
 * that the bar shows a page's title depending on how far the page is scrolled.
 */
import assert from 'node:assert/strict';
import { newNotification, newsPath } from '#domain/notifications';
import type { ThemeSettings } from '#domain/theme';
import { journey } from './browser.ts';
import { put } from './business.ts';

const at = '#/pages/header-elements';

journey("two staff work on the header bars at once, and a member's page follows both", async ({ business, person }) => {
  const bars = () => (business.documents.read('theme/theme') as ThemeSettings).toolbars!;
  const [anna, ben, member] = await Promise.all([person('staff', { at }), person('staff', { at }), person('member', { at: '#/location' })]);
  await member.see('Our studio');
  // A reload would wipe this global, and reading it at the end would then throw. Finding false
  // there proves that the changes came in live.
  await member.page.evaluate(() => Object.assign(globalThis, { reloaded: false }));

  await anna.tap('Toolbar 1 (Pages)');
  // Anna has the bar open with a new name while Ben saves a heading into the same bar. Her later
  // save has to keep his heading, and his must not cost her the name.
  await anna.fill('Name', 'Top');
  await ben.tap('Toolbar 1 (Pages)');
  await ben.tap('Title');
  await ben.tap('Type');
  await ben.tap('Heading');
  await ben.fill('Text', 'Yoga for {{firstName}}');
  await ben.tap('Done');
  await ben.tap('Save');
  await ben.see('Saved');
  // Just the start is matched, as the rest depends on the member's first name.
  await member.see(/^Yoga for/);
  await anna.tap('Close');
  await anna.tap('Add Toolbar');
  await anna.tap('Add Element');
  await anna.tap('Type');
  await anna.tap('Scrollable chips');
  // One link opens at once, to be completed
  await anna.tap('Make Subelements from links');
  await anna.see('Link selector');
  await anna.tap('Notifications');
  await anna.tap('Add');
  await anna.see('Edit Subelement');
  await anna.fill('Title', 'Earn stamps');
  await anna.tap('Done');
  await anna.tap('Add');
  await anna.tap('Add');
  await anna.tap('Save');
  await anna.see('Saved');
  await member.see('Earn stamps');
  await member.see(/^Yoga for/);
  assert.equal(await member.page.evaluate('reloaded'), false);

  // Top has Anna's name and counts Ben's heading among its eight elements. The bar without a name
  // is the one Anna added, with her chips as its single element.
  assert.deepEqual(
    bars().map(({ name, elements }) => [name, elements.length]),
    [
      ['Top', 8],
      ['Menu', 2],
      [null, 1],
    ],
  );
  const [chip] = bars()[2]!.elements[0]!.subelements;
  assert.deepEqual([chip!.title, chip!.iconPosition, chip!.image], ['Earn stamps', 'start', null]);
});

journey('a list of pages for a header bar stays as it is until others are picked', async ({ business, person }) => {
  const staff = await person('staff', { at });
  await staff.tap('Toolbar 1 (Pages)');
  await staff.tap('Settings');
  await staff.tap('Add to Only show routes');
  await staff.fill('Only show routes 1', '/location');
  await staff.tap('Pick Only show routes');
  await staff.see('Link selector');
  await staff.tap('Close');
  await staff.tap('Done');
  await staff.tap('Save');
  await staff.see('Saved');
  assert.deepEqual((business.documents.read('theme/theme') as ThemeSettings).toolbars![0]!.showRoutes, ['/location']);
});

journey('the header bar repeats the name of a page only once the large one has gone below it', async ({ business, person }) => {
  // Eighty lines make the page long enough to be scrolled by 600 pixels.
  const description = 'Bring a towel.\n'.repeat(80);
  await business.documents.write([put(`${newsPath}/times`, newNotification({ title: 'New times', description, status: 'sent' }))]);
  const { page } = await person('member', { at: '#/notifications/times' });
  // The title stands in two headings, one in the bar and one on the page, so each needs its own
  // locator.
  const inBar = page.locator('ion-router-outlet app-navbar h1');
  await page.locator('.page h1', { hasText: 'New times' }).waitFor();
  await inBar.waitFor({ state: 'hidden' });
  // Ionic scrolls inside `ion-content`, not the window, so the scrolling goes through that
  // element's own method.
  const scrollTo = (y: number) =>
    page.locator('ion-content:has(.page h1)').evaluate((content, y) => (content as HTMLIonContentElement).scrollToPoint(0, y), y);
  await scrollTo(600);
  await inBar.waitFor({ state: 'visible' });
  await scrollTo(0);
  await inBar.waitFor({ state: 'hidden' });
});
