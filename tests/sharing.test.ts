/*
 * Checks what a business hands out beyond its app: short links, store badges and a frame for its
 * website. In the first journey two staff race for one link, which a visitor then follows. The
 * second copies the HTML from the staff pages, serves it from a small server of its own and looks
 * at the result as a guest.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { journey } from './browser.ts';

journey('of two staff who claim the same short link at once one gets it, and it leads to the app', async ({ business, person }) => {
  const at = '#/controls/applink-manager';
  const staff = [await person('staff', { at }), await person('staff', { at, width: 1280 })];
  const link = `${business.url}/go/yoga`;
  for (const one of staff) await one.fill(`${business.url}/go/`, 'yoga');
  // Both have typed the name already, so the two claims overlap.
  await Promise.all(staff.map((one) => one.tap('Add')));
  for (const one of staff) await one.see(link);
  const refused = staff.map(({ page }) => page.getByText('Your proposed link is already taken. Please try another.'));
  // Either of them may lose. `any` waits for the first refusal, and the sorted counts `[0, 1]`
  // then say that one was refused and the other not.
  await Promise.any(refused.map((text) => text.waitFor()));
  assert.deepEqual((await Promise.all(refused.map((text) => text.count()))).sort(), [0, 1]);

  const visitor = await person('guest');
  await visitor.page.goto(link);
  await visitor.see('Welcome to Studio');
  await visitor.tap('Open the web app');
  await visitor.page.waitForURL(`${business.url}/#/**`);
});

journey(
  'badges and the app itself stand on the website of the business',
  async ({ person }) => {
    const staff = await person('staff', { at: '#/controls/integrations/embedding', width: 1280 });
    // Reading the clipboard from a script in the page needs this permission.
    await staff.page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
    await staff.see("The app isn't in this store yet.");
    await staff.tap('Code');
    const copyOf = (name: string) => staff.page.getByRole('region', { name }).getByRole('button', { name: 'Copy HTML' });
    await copyOf('Get it for Android').click();
    await staff.see('Playstore code is in clipboard');
    const badge = await staff.page.evaluate(() => navigator.clipboard.readText());
    await staff.tap('OK');

    await staff.open('#/controls/iframer');
    await staff.fill('Width', '320px');
    const frame = await staff.page.getByText('<iframe').innerText();

    // Port 0 lets the system pick a free one, known once the server listens. The tall paragraph
    // gives the website something to scroll.
    await using website = createServer((_, answer) =>
      answer.setHeader('content-type', 'text/html').end(`${badge + frame}<p style="height: 900px">`),
    ).listen(0);
    await once(website, 'listening');
    const { page } = await person('guest', { width: 1280 });
    await page.goto(`http://gym.localhost:${(website.address() as AddressInfo).port}`);
    const picture = page.getByRole('link', { name: 'Get it for Android' }).getByRole('img', { includeHidden: true });
    // `decode` rejects if the picture can't be loaded, so a width proves that it arrived.
    assert.equal(await picture.evaluate((image: HTMLImageElement) => image.decode().then(() => image.naturalWidth)), 168);
    await page.frameLocator('iframe').getByText('Sign up').waitFor();
    // The bounding box includes borders, hence two pixels more than the 320 asked for.
    assert.equal((await page.locator('iframe').boundingBox())!.width, 322);
    await page.locator('iframe').hover();
    // With the pointer over the frame, the wheel still has to move the website around it.
    await page.mouse.wheel(0, 300);
    await page.waitForFunction(() => scrollY > 0);
    // Browsers keep a spare one, and the website would wait for it to end
    website.closeAllConnections();
  },
  { androidStoreId: 'com.example.app' },
);
