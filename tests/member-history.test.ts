/*
 * Plays whole visits in a browser against a business whose documents the test writes directly,
 * then checks what the pages show and, where something was changed, what is stored. In the
 * journeys of staff, `anna` makes a member without a browser and gives the address of the member's
 * page under the controls. In those of members, the person opens the app first, and the documents
 * are written under the uid that `withDevice` gives. Most times are counted from now, because the
 * pages word them as "In 3 days" or sort by them.
 */
import assert from 'node:assert/strict';
import type { Route } from 'playwright-core';
import type { Data } from '#domain/documents';
import { balancesPath, newRewardProgram, programsPath, rewardLogsPath } from '#domain/rewards';
import { supportPath } from '#domain/support';
import { journey, type Start } from './browser.ts';
import { withDevice } from './person.ts';
import { payForPlan, sellGold } from './subscription-fixture.ts';

/**
 * The id comes from the last part of the path, so `orders/mug` gets the id `mug`. It is spread
 * last and wins over an id in the data.
 */
const put = (path: string, data: object) => ({ type: 'set', path, data: { ...data, id: path.split('/').at(-1) } }) as const;
/**
 * A negative number lies ahead: `daysAgo(-3)` is in three days. Fractions work too, as 0.04 days
 * are about 58 minutes.
 */
const daysAgo = (days: number) => new Date(Date.now() - days * 24 * 3600_000);

async function anna({ business }: Start) {
  const person = await business.member();
  // Merged rather than set, so that the other fields of the user's document stay.
  await business.documents.write([{ type: 'merge', path: `users/${person.uid}`, data: { firstName: 'anna', lastName: 'bell' } }]);
  return { ...person, own: `users/${person.uid}`, page: `#/controls/users/${person.uid}` };
}

journey('two staff put the same counter right at the same moment, and both changes count', async (start) => {
  const { business, person } = start;
  const { documents } = business;
  const { uid, page } = await anna(start);
  await documents.write([
    put(`${programsPath}/visits`, { ...newRewardProgram({ name: 'Visits' }), rewardUnit: 'visit', rewardUnitPlural: 'visits' }),
  ]);
  // Both pages are open before either changes anything, so both start from the same 0.
  const staff = await Promise.all([person('staff', { at: `${page}/counters` }), person('staff', { at: `${page}/counters`, width: 1280 })]);
  for (const [index, someone] of staff.entries()) {
    await someone.see('0 visits');
    await someone.tap('Visits');
    // The first adds 3 and the second takes 1 away, which must come to 2.
    await someone.fill('Amount', ['3', '-1'][index]!);
  }
  // Both clicks go out without waiting for each other. If a page stored the sum it had worked out
  // from its own 0, the counter would end at 3 or at -1.
  await Promise.all(staff.map((someone) => someone.page.locator('ion-alert').getByRole('button', { name: 'Adjust' }).click()));
  // Neither page is reloaded, so each must also take in the change made on the other.
  for (const someone of staff) await someone.see('2 visits');
  assert.equal(documents.read(balancesPath(uid))!['visits'], 2);

  const [sam, pat] = staff as [(typeof staff)[0], (typeof staff)[0]];
  for (const someone of staff) {
    await someone.tap('Visits');
    await someone.tap('Logs');
    await someone.see('+3');
    await someone.see('-1');
    await someone.see(/By: .*member2@example\.com/);
    await someone.see(/By: .*member3@example\.com/);
  }
  await sam.tap('+3');
  await sam.fill('Note', 'Forgot her card');
  await sam.tap('Save');
  // The note was saved on the other page. Its mark has to turn up here by itself before the log is
  // opened.
  await pat.page.getByRole('img', { name: 'Has a note' }).waitFor();
  await pat.tap('+3');
  // What stands in a text area is its value and not text of the page, so it is read from the
  // field.
  assert.equal(await pat.page.locator('ion-modal textarea').inputValue(), 'Forgot her card');
  // Sorted by amount, because either of the two changes may have been stored first.
  const logs = documents.query({ collection: rewardLogsPath(uid), where: [], order: [{ field: 'amount', direction: 'asc' }] });
  assert.deepEqual(logs.map(({ amount, note }: Data) => [amount, note]), [[-1, undefined], [3, 'Forgot her card']]); // prettier-ignore
});

journey('a counter that is put right again after a lost answer counts once, and then anew', async (start) => {
  const { documents } = start.business;
  const { uid, page } = await anna(start);
  await documents.write([put(`${programsPath}/visits`, newRewardProgram({ name: 'Visits' }))]);
  const sam = await start.person('staff', { at: `${page}/counters` });
  const loseAnswer = async (route: Route) => {
    // The request is carried out in full before the page is told that it failed. Aborting without
    // this fetch would mean that nothing was saved, which is another case.
    await route.fetch();
    await route.abort();
  };
  // The route steps aside after one request, so the later tries get their answers.
  await sam.page.route('**/rewards/add', loseAnswer, { times: 1 });
  const adjust = async () => {
    await sam.tap('Visits');
    await sam.fill('Amount', '3');
    await sam.page.locator('ion-alert').getByRole('button', { name: 'Adjust' }).click();
  };
  await adjust();
  await sam.see('Not saved');
  await sam.tap('OK');
  for (const what of [/ERR_FAILED/, /ERR_FAILED/, /No connection/]) await sam.expectProblem(what);
  // The same amount again is taken for a repeat of the try whose answer was lost, so the counter
  // stands at 3 and not at 6.
  await adjust();
  await sam.see('The first try was saved after all. It counts once.');
  await sam.see('3 points');
  // The repeat has had its answer by now, so an equal change is a new one: 3 + 3 = 6.
  await adjust();
  await sam.see('6 points');
  assert.equal(documents.read(balancesPath(uid))!['visits'], 6);
});

journey('members find all that they have booked, ordered and written, and the next class first', async ({ business, person }) => {
  // Here the member uses the browser herself, and the name hides the helper `anna` within this
  // journey.
  const anna = await person('member', { at: '#/profile' });
  const uid = await withDevice(business);
  // Days count forward here, so the sign is turned for `daysAgo`: `spin` with 9 starts in nine
  // days and ends about 58 minutes later. What is in `own` replaces the usual values, such as the
  // status.
  const booking = (name: string, days: number, own: object = {}) =>
    put(`users/${uid}/bookings/${name}`, {
      ...{ uid, bookableName: name, number: 1, status: 'confirmed', paid: true, ...own },
      ...{ startTime: daysAgo(-days), endTime: daysAgo(-days - 0.04) },
    });
  const many = Array.from({ length: 25 }, (_, place) => place + 1);
  // Written out of order, so that the order on the page is the page's own work. `boxing` began 29
  // minutes ago and has as long to go, so it still belongs to what is ahead. `pilates` is tomorrow
  // but cancelled. Mat 1 is the newest order, while Message 25 is the newest message.
  await business.documents.write([
    booking('spin', 9),
    booking('yoga', 2),
    booking('boxing', -0.02),
    booking('pilates', 1, { status: 'cancelled' }),
    booking('running', -3),
    booking('rowing', -30),
    ...many.map((n) =>
      put(`users/${uid}/orders/o${n}`, { uid, cart: [{ product: { title: `Mat ${n}` }, quantity: 1 }], time: daysAgo(n) }),
    ),
    ...many.map((n) =>
      put(`${supportPath(uid)}/m${n}`, { uid, messageType: 'text', messageContent: `Message ${n}.`, sentAt: daysAgo(30 - n) }),
    ),
  ]);
  await anna.open('#/bookings');
  await anna.see('Past and cancelled');
  // One locator for rows and headings returns them in the order of the page, which shows on which
  // side of the heading a row stands.
  const rows = await anna.page.locator('app-list-row:visible, h2.section:visible').allInnerTexts();
  // The first line of a row is its name. What is ahead runs from the nearest on, and what is past
  // or cancelled runs backwards from the latest start.
  assert.deepEqual(
    rows.map((text) => text.trim().split('\n')[0]),
    ['Boxing', 'Yoga', 'Spin', 'Past and cancelled', 'Pilates', 'Running', 'Rowing'],
  );
  await anna.open('#/purchases');
  await anna.see('Mat 1');
  // The orders are reached by scrolling down in steps, to the tenth, the twentieth and then the
  // oldest.
  await anna.page.getByText('Mat 10', { exact: true }).scrollIntoViewIfNeeded();
  await anna.page.getByText('Mat 20', { exact: true }).scrollIntoViewIfNeeded();
  await anna.see('Mat 25');
  await anna.open('#/support');
  await anna.see('Message 25.');
  await anna.tap('Earlier messages');
  // The full stop closes the number, as "Message 1" is also the beginning of "Message 10".
  await anna.see('Message 1.');
  // With the oldest message on the page there is nothing left to fetch, so the button has to go.
  await anna.seeNoMore('Earlier messages');
});

journey('who is in another time zone reads whose time it is', async ({ business, person }) => {
  const anna = await person('member', { at: '#/profile', zone: 'Asia/Tokyo' });
  const uid = await withDevice(business);
  // A fixed day in January, when Sydney has daylight time: 07:00 UTC is 6 PM there and 4 PM in
  // Tokyo.
  const time = new Date('2030-01-05T07:00Z');
  await business.documents.write([
    put(`users/${uid}/orders/mat`, { uid, cart: [{ product: { title: 'Mat' }, quantity: 1 }], time }),
    put(`${supportPath(uid)}/hello`, { uid, messageType: 'text', messageContent: 'Hello.', sentAt: time }),
  ]);
  await anna.open('#/purchases');
  // An order is told in the time of the business, with its zone named, though the browser is set
  // to Tokyo.
  await anna.see('Ordered: Sat 5 Jan 2030, 6:00 PM AEDT');
  await anna.open('#/support');
  // A message is told in the reader's own time, again with the zone.
  await anna.see(/[AP]M GMT\+9$/);
});

journey('staff see what a member has booked, bought and pays for, also after a reload', async (start) => {
  const { business, person } = start;
  const { documents } = business;
  // The record is renamed so that it can go into the subscription below under the field name
  // `subscribable`.
  const { gold, record: subscribable } = await sellGold(business);
  const member = await anna(start);
  const { uid, own, page } = member;
  const booking = { uid, bookable: { name: 'Yoga' }, bookableItem: { name: 'Monday', price: 20 }, status: 'confirmed', paid: false };
  const line = (title: string) => ({ product: { title }, quantity: 1 });
  const order = { uid, cart: [line('Mug'), line('Tea')], price: 12.5, status: 'pending', paid: true, time: daysAgo(5) };
  const subscription = { uid, status: 'active', subscribable, subscribableId: 'gold', planId: gold };
  // The order is stored twice, under the member and among all orders. The later fields of a `put`
  // replace those spread before them, so `off` and `free` are cancelled although `booking` is
  // confirmed.
  await documents.write([
    put(`${own}/bookings/next`, { ...booking, startTime: daysAgo(-3) }),
    put(`${own}/bookings/off`, { ...booking, startTime: daysAgo(2), status: 'cancelled' }),
    put(`${own}/bookings/free`, { ...booking, bookableItem: { name: 'Trial', price: 0 }, startTime: daysAgo(3), status: 'cancelled' }),
    put(`${own}/orders/mug`, order),
    put('orders/mug', order),
    put(`${own}/cart/mat`, line('Mat')),
    put(`${own}/subscriptions/old`, { ...subscription, status: 'cancelled', created: daysAgo(2), cancelledDate: daysAgo(1) }),
    put(`${own}/subscriptions/new`, { ...subscription, created: daysAgo(60), manualPause: true }),
  ]);
  await payForPlan(business, member, gold);

  const sam = await person('staff', { at: `${page}/bookings` });
  // Ionic keeps the pages one has left in the document, hidden, so rows that aren't visible are
  // left out.
  const rows = () => sam.page.locator('app-list-row').filter({ visible: true }).allInnerTexts();
  // Line breaks become single spaces, so that one pattern can span the whole row.
  const row = async (index: number) => (await rows())[index]!.replace(/\s+/g, ' ');
  // Waits for the list, because `row` reads what is there at that moment and doesn't wait.
  await sam.see('yoga (monday)');
  // The latest start comes first. A price of 0 reads "Free" in the third row, where the others
  // could say whether they are paid.
  assert.match(await row(0), /In 3 days Unpaid \$20 Confirmed/);
  assert.match(await row(1), /Yoga \(Monday\) .* 2 days ago Cancelled/);
  assert.match(await row(2), /Yoga \(Trial\) .* 3 days ago Free Cancelled/);

  await sam.open(`${page}/orders`);
  await sam.see('Mug, Tea - $12.50');
  // After a reload the page has the address alone to tell whose orders these are.
  await sam.page.reload();
  await sam.see('Anna Bell');
  await sam.tap('Cart');
  await sam.see('mat');
  await sam.tap('Orders');
  await sam.tap('Mug, Tea - $12.50');
  await sam.isAt(`#/staffDetailOrder?id=mug&uid=${member.uid}`);

  await sam.open(`${page}/subscriptions`);
  await sam.see('paused');
  // The running subscription comes first although it is 58 days older. The cancelled one tells
  // when it was cancelled, a day ago, and not when it was created, two days ago.
  assert.match(await row(0), /2 months ago Paused Active/);
  assert.match(await row(1), /A day ago Cancelled/);
  await sam.tap('Payments');
  await sam.see(/Invoice: \$\d+/);
});

journey('staff look into what a device has sent, and at how long a member read what', async (start) => {
  const { business, person } = start;
  const { own, page } = await anna(start);
  const log = (days: number) => ({
    time: daysAgo(days),
    platforms: ['ios'],
    logs: [{ log: `Began ${days}`, time: daysAgo(days), type: 'log' }],
  });
  // Sixteen readable logs, from 0 to 15 days old, and an older one whose `platforms` is null,
  // which makes 17.
  await business.documents.write([
    ...Array.from({ length: 16 }, (_, days) => put(`${own}/logs/${days}`, log(days))),
    put(`${own}/logs/odd`, { time: daysAgo(16), platforms: null }),
    put(`${own}/contentEngagement/hello`, { title: 'Hello', time: 64, complete: true, ctaClicked: '/shop', date: daysAgo(1) }),
  ]);
  const sam = await person('staff', { at: `${page}/engagement`, width: 1280 });
  const rows = sam.page.getByRole('button', { name: /- ios$/ });
  // Waits for the fifteenth row, as `count` doesn't wait and could come too early.
  await rows.nth(14).waitFor();
  assert.equal(await rows.count(), 15);
  await sam.tap('Show more');
  await sam.see('Not readable');
  // Counted from 0, this is the sixteenth readable log, the one from 15 days ago. The unreadable
  // one has no "- ios" and isn't among these rows.
  await rows.nth(15).click();
  await sam.see('Began 15');
  await sam.tap('Close');
  await sam.seeNoMore('Began 15');
  // All 17 are shown by now, so there is nothing more to offer.
  assert.equal(await sam.page.getByRole('button', { name: 'Show more' }).count(), 0);

  await sam.tap('Analytics');
  await sam.see('hello (64 seconds)');
  await sam.see(/^\s*complete\. cta clicked : \/shop\. /);
  await sam.tap('Delete');
  await sam.tap('Delete');
  await sam.see('None');
  // Reading a document that is gone gives null.
  assert.equal(business.documents.read(`${own}/contentEngagement/hello`), null);
});
