import assert from 'node:assert/strict';
import { journey } from './browser.ts';
import { put } from './business.ts';
import { withDevice } from './person.ts';

journey('the account site signs somebody in, and the pass phrase is nowhere to be found', async ({ business, person }) => {
  const { email, password } = await business.member();
  const sent = (secret: string) => `autoSigninEmail=${encodeURIComponent(email)}&autoSigninPassword=${secret}&emulator=true`;

  const guest = await person('guest', { width: 1400, at: `#/checkout?${sent(password)}` });
  await guest.page.waitForURL(/#\/checkout/);
  assert.ok(!guest.page.url().includes(password));

  await guest.page.waitForFunction(() => 'tuvo' in globalThis);
  await guest.page.locator('ion-router-outlet > .ion-page').last().waitFor();
  await guest.page.keyboard.press('Shift+D');
  await guest.see('/checkout?emulator=true');
  const logs = await guest.page.locator('session-logs-modal').innerText();
  assert.ok(!logs.includes(password) && !logs.includes('autoSignin'), logs);

  const stranger = await person('guest', { at: `#/signin?${sent('wrong')}` });
  await stranger.see(/Auto Signin Failed/);
  await stranger.page.waitForURL(/#\/sign$/);
  await stranger.expectProblem(/accounts\/sign-in/);
  await stranger.expectProblem(/password isn't right/);
});

journey('a message reaches the open app and leads to what it is about', async ({ business, person }) => {
  const anna = await person('member');
  const uid = await withDevice(business);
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
    await anna.page.context().setOffline(true);
    await anna.tap(row);
    await anna.isAt(opened);
    await anna.see(row);
    await anna.page.context().setOffline(false);
  }
  // Icons
  anna.problems.splice(0);
});
