/*
 * Checks what staff get from the maker of the app: lessons, release news, charges and a support
 * chat. The journeys work on two stores, the one of the business and the one of the maker, and
 * also answer one request from within the browser. Time spent on a lesson is measured with a clock
 * that the test moves itself, by `stopClock` first and `spend` after it. Since the app stores some
 * things a little after a tap, `stored` polls for the expected values before it compares.
 */
import assert from 'node:assert/strict';
import type { PlatformCharge } from '#domain/maker';
import { makerChat } from '#domain/maker';
import { releases } from '../server/maker/releases.ts';
import { journey } from './browser.ts';
import { sent } from './wait-for-jobs.ts';
import type { OpenBusiness, Person } from './person.ts';

/** The page's clock stands still until a test moves it, so that a visit takes as long on every machine. */
const stopClock = ({ page }: Person) =>
  page.evaluate(() => {
    // The reading at this moment is kept and only `passed` is added to it, which counts as 0 until
    // `spend` is called. A reload would bring the real clock back.
    const from = performance.now();
    performance.now = () => from + ((window as { passed?: number }).passed ?? 0);
  });
const spend = ({ page }: Person, seconds: number) =>
  page.evaluate((ms) => {
    const here = window as { passed?: number };
    // Adds up over several calls: 12 seconds and later 5 make 17000 ms.
    here.passed = (here.passed ?? 0) + ms;
  }, seconds * 1000);

const uidOf = ({ business }: OpenBusiness, email: string) => business.accounts.find(email)!.uid;

/** Waits until this is stored. */
async function stored({ business }: OpenBusiness, { page }: Person, path: string, expected: object) {
  const now = () => {
    const record = business.documents.read(path) ?? {};
    // Only the expected keys are taken, in their order, since the comparison below is one of JSON
    // text, where the order matters. Other fields of the record play no part.
    return Object.fromEntries(Object.keys(expected).map((key) => [key, record[key]]));
  };
  // Looks every 50 ms for at most ten seconds. When the time is up the loop just ends, and the
  // assertion after it shows the difference.
  for (const end = Date.now() + 10_000; JSON.stringify(now()) !== JSON.stringify(expected) && Date.now() < end;)
    await page.waitForTimeout(50);
  assert.deepEqual(now(), expected);
}

const film = ({ page }: Person) => page.locator('video').filter({ visible: true });

journey('staff find the lesson about a page, watch it, and tick it off', async ({ business, person }) => {
  const sam = await person('staff', { at: '#/lessons/manager?folder=fundamentals' });
  await sam.see('Ask with a form');
  // The folder in the address narrows the list. Tapping its name in the search takes that limit
  // away, and the lesson from elsewhere appears.
  assert.equal(await sam.page.getByText('Sell at the point of sale').count(), 0);
  await sam.tap('Search');
  await sam.tap('fundamentals');
  await sam.see('Sell at the point of sale');
  // The lesson that remains doesn't have this word in its title, so the search has to look further
  // than titles.
  await sam.fill('Search', 'BOOK');
  await sam.seeNoMore('Sell at the point of sale');
  await sam.see('Put a class on the calendar');

  await sam.open('#/form-manager/add');
  await sam.tap('Help');
  await sam.tap('Lessons');
  await sam.isAt('#/lessons/manager/forms');
  await sam.see('Ask with a form');
  await sam.seeNoMore('Put a class on the calendar');
  // Has to come before the lesson is opened, so that no real time gets into the measured visit.
  await stopClock(sam);
  await sam.tap('Ask with a form');
  // `videoWidth` is 0 until the browser knows the film's size, so this waits for a film that
  // really loads.
  await sam.page.waitForFunction(() => document.querySelector('video')?.videoWidth);
  const path = `users/${uidOf(business, 'member1@example.com')}/contentEngagement/forms`;
  await spend(sam, 12);
  await sam.tap('Back');
  await stored(business, sam, path, { id: 'forms', title: 'Lesson: Ask with a form', time: 12, complete: false });

  await sam.tap('Ask with a form');
  await sam.tap('Done');
  // The clock hasn't moved since the lesson was opened again, so the time stays at 12 while only
  // the tick changes.
  await stored(business, sam, path, { time: 12, complete: true });
  await sam.tap('Complete');
  await stored(business, sam, path, { time: 12, complete: false });
  await sam.tap('Done');
  await spend(sam, 5);
  await sam.tap('Back');
  await sam.page.getByLabel('Complete').filter({ visible: true }).waitFor();
  // The second visit is added to the first, 12 + 5 = 17, and watching on doesn't take the tick
  // away.
  await stored(business, sam, path, { time: 17, complete: true });
});

journey("without the maker's name, the agent's own lessons are there", async ({ business, person }) => {
  const { maker, settings } = business.business;
  const change = (changes: object) => maker.write([{ type: 'merge', path: `users/${settings.tuvoId}`, data: { ...changes } }]);
  await change({ removeTuvoAppBranding: true });
  const sam = await person('staff', { at: '#/lessons/manager' });
  await sam.see('None');
  assert.equal(await sam.page.getByRole('button', { name: 'Search' }).count(), 0);
  // Written while the page is open, so the agent's lesson has to appear without a reload.
  await change({ agentLessons: [{ name: 'Our course', link: 'https://example.com/course' }] });
  await sam.see('Our course');
});

journey('staff see what is new, once', async ({ business, person }) => {
  const sam = await person('owner', { at: '#/releases' });
  await sam.see('New');
  await sam.open('#/announcements');
  await sam.see(/You are currently on version/);
  await sam.see('Learn your app in short films');
  const names = await sam.page.locator('app-announcements app-list-row h3').allTextContents();
  // The news of all releases in one row, in the order of the list, which the page has to keep.
  const news = releases.flatMap((release) => release.news.map(({ name }) => name));
  assert.deepEqual(
    names.map((name) => name.trim()),
    news,
    'what matters most comes first',
  );
  await sam.tap('Learn your app in short films');
  await film(sam).waitFor();
  await sam.tap('Back');
  const { version } = releases[0]!;
  await sam.tap(version);
  await sam.isAt('#/releases');
  await sam.tap(version);
  await sam.see(`Version ${version}`);
  // Opening the version clears the mark in the owner's own record, and with it "New" goes from the
  // page.
  await stored(business, sam, `users/${uidOf(business, 'owner@example.com')}/badges/badges`, { newVersion: false });
  await sam.tap('Back');
  await sam.see('Deployment hash');
  await sam.seeNoMore('New');
});

journey('staff see what the maker has charged', async ({ person }) => {
  const sam = await person('staff', { at: '#/invoices/manager', zone: 'Australia/Sydney' });
  await sam.see('No invoices');
  const card = { card: { brand: 'visa', last4: '4242' } };
  // Times are in seconds and amounts in cents. 03:07 UTC on 5 January is 14:07 in Sydney, which
  // has eleven hours more in summer, hence "2:07 PM". 990 is shown as $9.90 and 900 as $9.
  const data: PlatformCharge[] = [
    {
      created: Date.UTC(2027, 0, 5, 3, 7) / 1000,
      amount: 990,
      paid: true,
      payment_method_details: card,
      receipt_url: 'https://example.com/1',
    },
    { created: Date.UTC(2027, 0, 4) / 1000, amount: 900, paid: false, payment_method_details: null },
  ];
  // The page has already loaded its charges once, so the prepared answer only counts after the
  // reload.
  await sam.page.route('**/app/app/charges', (route) => route.fulfill({ json: { data } }));
  await sam.page.reload();
  await sam.see(/Tue 5 Jan.*, 2:07 PM/);
  await sam.see('$9.90 visa 4242');
  await sam.see('$9');
  await sam.see('Failed');
});

journey(
  'staff ask the maker, with a picture, and read the answer together',
  async ({ business, person }) => {
    const { maker, settings } = business.business;
    const chat = makerChat(settings.tuvoId);
    const sam = await person('staff', { at: '#/staffSupport' });
    await business.business.documents.write([
      { type: 'merge', path: `users/${uidOf(business, 'member1@example.com')}`, data: { firstName: 'sam', lastName: 'lee' } },
    ]);
    const kim = await person('staff', { at: '#/staffSupport' });
    await sam.see('How can we help?');
    await sam.fill('Message', 'What is this?');
    // A picture can't be sent before the first message, and the button appears once that is
    // written.
    assert.equal(await sam.page.getByRole('button', { name: 'Send an image' }).count(), 0);
    await sam.tap('Send');
    await kim.see('What is this?');
    // The waiting begins before the tap, because the event could otherwise pass unnoticed.
    const chooser = sam.page.waitForEvent('filechooser');
    await sam.tap('Send an image');
    await (await chooser).setFiles({ name: 'screen.png', mimeType: 'image/png', buffer: await sam.page.screenshot() });
    await kim.tap('Show the image');
    await kim.page.locator('media-preview-modal img, app-media-preview img').first().waitFor();

    // The answer is written on the maker's side and has to reach the chat of the business from
    // there.
    await maker.write([
      { type: 'set', path: `${chat}/answer`, data: { type: 'text', content: 'A class', name: 'Support', userUid: null } },
    ]);
    await sam.see('A class');
    await sam.fill('Message', 'And how');
    await sam.tap('Back');
    await sam.isAt('#/controls');
    await sam.open('#/staffSupport');
    await sam.see('A class');
    // What is typed into a textarea is its value and not text of the page, so it is read from the
    // element. This proves that the unsent words outlast leaving the page.
    await sam.page.waitForFunction(() =>
      [...document.querySelectorAll<HTMLTextAreaElement>('support textarea')].some((one) => one.value === 'And how'),
    );
    const own = sam.page.locator('app-bubble.own');
    // Sam wrote two messages, the question and the picture. Kim is staff too but has none, so
    // `own` goes by the person and not by the side.
    assert.deepEqual([await own.count(), await kim.page.locator('app-bubble.own').count()], [2, 0]);
    assert.match((await own.first().innerText()).toLowerCase(), /^sam lee/);
    const [media] = business.documents.query({ collection: 'media', where: [], order: [] });
    assert.deepEqual([media!['group'], media!['type']], ['support', 'image']);
    // One mail for each of Sam's two messages, to the address given as `supportEmail` at the end
    // of this journey.
    assert.equal(sent(business).filter(({ to }) => to === 'help@example.com').length, 2);
  },
  { supportEmail: 'help@example.com' },
);
