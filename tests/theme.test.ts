/*
 * Changes the look of the app in staff pages and watches it arrive in the open page of a member.
 * Values are read from the computed styles or the icon link and polled, because a saved change
 * reaches other pages after a delay. The journeys cover two staff who save different parts of one
 * theme, a save that is refused and repeated, and an icon that is uploaded, replaced and deleted.
 */
import assert from 'node:assert/strict';
import { setTimeout as pause } from 'node:timers/promises';
import type { Data } from '#domain/documents';
import { newMedia } from '#domain/media';
import { journey } from './browser.ts';
import type { Person } from './person.ts';

const at = '#/theme/manager?mode=detail';

/** What the screen gets from the theme, without having been reloaded meanwhile. */
const onScreen = ({ page }: Person, name: string) =>
  page.evaluate((name) => getComputedStyle(document.documentElement).getPropertyValue(name), name);

async function becomes(read: () => Promise<string | null>, expected: string | RegExp) {
  // Reads before it looks at the time, so a value that is right at the last moment still counts. A
  // string has to match exactly, and for a pattern null is read as empty text. After ten seconds
  // it fails with the last value.
  for (const end = Date.now() + 10_000; ; await pause(20)) {
    const value = await read();
    if (typeof expected === 'string' ? value === expected : expected.test(value ?? '')) return;
    if (Date.now() > end) assert.fail(`It is still ${value}, not ${expected}.`);
  }
}

journey("a member's screen follows what two staff make of the app's look at the same time", async ({ business, person }) => {
  const theme = () => business.documents.read('theme/theme') as Record<'theme' | 'pages', Data>;
  // Both staff pages are open before anything changes, so each starts from the same stored theme.
  const [anna, ben, member] = await Promise.all([person('staff', { at }), person('staff', { at }), person('member', { at: '#/location' })]);
  await member.see('Studio');
  // A reload would wipe this mark, and reading it at the end would then fail.
  await member.page.evaluate(() => Object.assign(globalThis, { reloaded: false }));

  await anna.tap('Primary');
  await ben.tap('Button radius');
  await ben.fill('Button radius', '3');
  await anna.tap('Suggested');
  await anna.tap('#b3364a');
  const sample = anna.page.locator('app-theme-sample ion-button');
  // The sample shows the colour before it is saved, while the rest of anna's own page keeps the
  // old one, as the next check tells.
  await becomes(() => sample.evaluate((button) => getComputedStyle(button).getPropertyValue('--ion-color-base').trim()), '#b3364a');
  assert.equal(await onScreen(anna, '--ion-color-primary'), '#1f5c57');
  // Changes another part of the same document behind both open forms. Neither save may put the
  // former pages back.
  await business.documents.write([{ type: 'merge', path: 'theme/theme', data: { pages: [] } }]);
  await anna.tap('Save');
  await anna.see('Saved');
  await becomes(() => onScreen(member, '--ion-color-primary'), '#b3364a');
  // Ben's form still holds the old primary colour. His save may bring the radius alone, and the
  // number 3 reaches the screen as 3px.
  await ben.tap('Save');
  await ben.see('Saved');
  await becomes(() => onScreen(member, '--button-radius'), '3px');
  assert.equal(await member.page.evaluate('reloaded'), false);
  assert.deepEqual([theme().theme['appprimary'], theme().theme['buttonradius'], theme().pages], ['#b3364a', 3, []]);

  // Sorted by date, the oldest change is the one anna saved before ben.
  const [first] = business.documents.query({ collection: 'trackedChanges', where: [], order: [{ field: 'date', direction: 'asc' }] });
  await anna.open(`#/trackedChanges/${first!['id']}`);
  await anna.see('Theme, Primary');
  await anna.tap('Revert');
  await anna.page.locator('ion-alert').getByRole('button', { name: 'Revert' }).click();
  await becomes(() => onScreen(member, '--ion-color-primary'), '#1f5c57');
  // Taking back the colour leaves the radius that was saved after it.
  assert.equal(theme().theme['buttonradius'], 3);
});

journey('a look that could not be saved stays on the screen of who made it, and the next save stores it', async ({ business, person }) => {
  const { documents } = business;
  const staff = await person('staff', { at });
  const [{ id }] = documents.query({ collection: 'users', where: [{ field: 'email', op: '==', value: 'member1@example.com' }], order: [] });
  const role = `users/${id}/groups/staff`;
  // Kept so that the same membership can be put back later.
  const membership = documents.read(role)!;
  await staff.tap('Font Muli');
  await staff.tap('Lato');
  // The role goes while the page is open and a font is chosen, so the save is refused although the
  // form was reached as staff.
  await documents.write([{ type: 'delete', path: role }]);
  await staff.tap('Save');
  await staff.see('Not saved');
  await staff.tap('OK');
  await staff.expectProblem(/Only staff/);
  // The choice stays on this screen, but the stored theme still has the former font.
  await becomes(() => onScreen(staff, '--fontname'), 'Lato');
  assert.equal(documents.read('theme/theme')!['theme']['fontname'], 'Muli');

  await documents.write([{ type: 'set', path: role, data: membership }]);
  // Saves without choosing the font again, so the value has to come from what the page has kept.
  // The button disappears once nothing is left to save.
  await staff.tap('Save theme');
  await staff.see('Font Lato');
  await staff.page.getByRole('button', { name: 'Save theme' }).waitFor({ state: 'detached' });
  assert.equal(documents.read('theme/theme')!['theme']['fontname'], 'Lato');
});

journey('a picture of this device becomes the icon of every open app, and can be taken away', async ({ business, person }) => {
  const [staff, member] = await Promise.all([person('staff', { at }), person('member', { at: '#/location' })]);
  const picture = await staff.page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1400, height: 2800 });
    // A data URL has its base64 text after the comma, and that part is passed on.
    return canvas.toDataURL('image/png').split(',')[1]!;
  });
  const choose = async (buffer: Buffer) => {
    // Waiting has to begin before the tap, or the chooser could open unnoticed. Awaiting it here
    // would block the tap that opens it.
    const chooser = staff.page.waitForEvent('filechooser');
    await staff.tap('Upload image');
    await (await chooser).setFiles({ name: 'icon.png', mimeType: 'image/png', buffer });
  };
  const stored = () => business.documents.read('theme/images')?.['images'];
  const icon = () => member.page.locator('#appFavicon').getAttribute('href');
  const builtIn = await icon();

  await staff.tap('Brand icon');
  // Bytes that are no picture lead to an error, after which another file can still be chosen.
  await choose(Buffer.from('no picture'));
  await staff.see('An error occurred. Please try again.');
  await choose(Buffer.from(picture, 'base64'));
  const shown = staff.page.getByAltText('The new picture');
  // decode waits until the picture is ready, as its natural size is 0 before that. 1400 by 2800
  // shrinks to 128 by 256, which keeps the proportion of one to two.
  const size = () => shown.evaluate((image: HTMLImageElement) => image.decode().then(() => [image.naturalWidth, image.naturalHeight]));
  assert.deepEqual(await size(), [128, 256]);
  // One of the media library is no larger
  const tall = newMedia({ type: 'image', title: 'Tall', url: `data:image/png;base64,${picture}` });
  await business.documents.write([{ type: 'set', path: `media/${tall.id}`, data: tall }]);
  await staff.tap('Discard changes');
  await staff.tap('Select image');
  await staff.tap('Tall');
  assert.deepEqual(await size(), [128, 256]);
  await staff.tap('Save');
  await staff.see('Saved');
  // The icon is served as a file by now, no longer held in the address as data.
  await becomes(icon, /^http.*\/files\//);
  assert.equal(stored()['inappicon'], await icon());

  await staff.tap('Brand icon');
  await staff.tap('Delete image');
  // Deleting works without a further Save: the member's page returns to the icon it had at the
  // start, and null is stored.
  await becomes(icon, builtIn!);
  assert.equal(stored()['inappicon'], null);
});
