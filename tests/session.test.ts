/*
 * Drives the app in a browser to check how it treats credentials in a link, a push message that
 * arrives while it is open, and details opened offline. The journeys make accounts, messages and
 * documents directly through `business`, then watch pages through `person`. In the first two,
 * links built by `signIn` must either lose their credentials without effect or lead to a question,
 * depending on where the visitor comes from.
 */
import assert from 'node:assert/strict';
import { journey } from './browser.ts';
import { put } from './business.ts';
import { withDevice } from './person.ts';

/**
 * The address is encoded, but the password goes in as it is, so that the tests can search for the
 * same text later. The harmless third parameter is expected to survive, which shows that the
 * credentials alone are cut out.
 */
const signIn = ({ email }: { email: string }, password: string) =>
  `autoSigninEmail=${encodeURIComponent(email)}&autoSigninPassword=${password}&emulator=true`;

journey('a link signs nobody in, and the pass phrase is nowhere to be found', async ({ business, person }) => {
  const stranger = await business.member();
  const { password } = stranger;
  const guest = await person('guest', { width: 1400, at: `#/location?${signIn(stranger, password)}` });
  await guest.page.waitForURL(/#\/location/);
  assert.ok(!guest.page.url().includes(password));

  // The key press would go nowhere before the app has started and put a page into its outlet.
  await guest.page.waitForFunction(() => 'tuvo' in globalThis);
  await guest.page.locator('ion-router-outlet > .ion-page').last().waitFor();
  await guest.page.keyboard.press('Shift+D');
  await guest.see('/location?emulator=true');
  // The log has to show the visited route, but without the credentials. Passing `logs` as the
  // message prints them if this fails.
  const logs = await guest.page.locator('session-logs-modal').innerText();
  assert.ok(!logs.includes(password) && !logs.includes('autoSignin'), logs);

  // The same from a page elsewhere, and for somebody who is in the app already
  await guest.page.goto(`${business.url}/?again#/profile?${signIn(stranger, password)}`, { referer: 'https://elsewhere.example/' });
  // The `?again` in front of the hash makes the browser load the document anew. A change of the
  // hash alone would send no referer.
  await guest.page.waitForURL(/#\/sign$/);
  await guest.page.evaluate((query) => (location.hash = `#/signin?${query}`), signIn(stranger, password));
  await guest.page.waitForURL(/#\/signin\?emulator=true$/);
  // A question would take a moment to appear, so counting alerts at once would prove nothing.
  await guest.page.waitForTimeout(1000);
  assert.equal(await guest.page.locator('ion-alert').count(), 0);
  assert.ok(!JSON.stringify(await guest.page.evaluate(() => ({ ...localStorage }))).includes(stranger.uid));
});

journey('the account site signs in who wants to be that person', async ({ business, person }) => {
  const anna = await business.member();
  const guest = await person('guest');
  const { page } = guest;
  // As the app is built for a business that has such a site
  await page.route('**/main-*.js', async (route) => {
    const response = await route.fetch();
    const built = await response.text();
    const body = built.replace('{production:!0', '{accountSite:"https://account.example",production:!0');
    // `replace` returns the text unchanged if it finds nothing, and the rest would then test an
    // app without an account site.
    assert.notEqual(body, built);
    await route.fulfill({ response, body });
  });
  const question = `Sign in as ${anna.email}?`;
  // The new query forces a full load, which fetches the script through the route above.
  await page.goto(`${business.url}/?site#/profile?${signIn(anna, anna.password)}`, { referer: 'https://account.example/' });
  await guest.see(question);
  await guest.tap('Cancel');
  await guest.isAt('#/sign');

  // Setting the hash keeps the document, and `document.referrer` with it, so these links still
  // come from the account site.
  const open = (query: string) => page.evaluate((hash) => (location.hash = hash), `#/signin?${query}`);
  await open(signIn(anna, 'wrong'));
  await guest.see(question);
  await guest.tap('Sign in');
  await guest.see(/Signing in by itself failed/);
  await page.waitForURL(/#\/sign$/);
  await guest.expectProblem(/accounts\/sign-in/);
  await guest.expectProblem(/password isn't right/);

  await open(signIn(anna, anna.password));
  await guest.see(question);
  await guest.tap('Sign in');
  await guest.isAt('#/profile?emulator=true');
  await guest.see(anna.email);
});

journey('a message reaches the open app and leads to what it is about', async ({ business, person }) => {
  const anna = await person('member');
  const uid = await withDevice(business);
  await anna.readsSlowly();
  // The route in `data` is where "Open" leads: `/profile` becomes `#/profile`.
  await business.outbox.send({ kind: 'push', to: uid, title: 'Class moved', text: 'Yoga starts at ten.', data: { route: '/profile' } });
  await anna.see('Yoga starts at ten.');
  await anna.tap('Open');
  await anna.page.waitForURL(/#\/profile$/);
});

journey('what a list shows opens without a connection, also in the first moments', async ({ business, person }) => {
  const anna = await person('member', { at: '#/bookings' });
  const uid = business.accounts.find('member1@example.com')!.uid;
  const startTime = new Date('2040-01-07T10:00:00Z');
  const mat = { product: { title: 'Mat' }, quantity: 1 };
  await business.documents.write([
    put(`users/${uid}/bookings/yoga`, {
      uid,
      status: 'confirmed',
      bookable: { name: 'Yoga' },
      bookableItem: { name: 'Monday' },
      startTime,
    }),
    put(`users/${uid}/orders/mat`, { uid, status: 'pending', cart: [mat], price: 20, time: startTime }),
    put(`users/${uid}/forms/health`, { uid, status: 'pending', form: { name: 'Health', items: [] }, submissionTime: startTime }),
  ]);
  const files = () => anna.page.evaluate(() => performance.getEntriesByType('resource').length);
  const fetched = async () => {
    // Waits until two counts half a second apart agree. Starting with 0 and 1 guarantees one
    // round: 1, then 40, then 40 again ends it.
    for (let before = 0, now = 1; now > before; before = now, now = await files()) await anna.page.waitForTimeout(500);
  };
  for (const [list, row, opened] of [
    ['#/bookings', 'Yoga', '#/booking-details?id=yoga'],
    ['#/purchases', 'Mat', '#/order-detail?id=mat'],
    ['#/myforms', 'Health', '#/myforms/form-submission-detail?id=health'],
  ] as const) {
    await anna.open(list);
    await anna.see(row);
    await fetched();
    // Going offline earlier could cut off what the app still loads in the background and needs for
    // the details.
    await anna.page.context().setOffline(true);
    await anna.tap(row);
    await anna.isAt(opened);
    await anna.see(row);
    await anna.page.context().setOffline(false);
  }
  // Icons
  anna.problems.splice(0);
});
