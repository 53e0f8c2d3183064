/*
 * Plays staff and members in a browser through the life of a booking: confirming, charging,
 * checking in, refunding, moving, cancelling and archiving. Journeys start with studio, which
 * stores the settings and one bookable, then put bookings in with the function that it returns and
 * let people tap. What the pages show is compared with the stored documents, where a member's
 * booking exists twice, for the business and under the user. A tap can return before its write has
 * arrived, so wait for a message or poll with until before reading a document.
 */
import assert from 'node:assert/strict';
import { type BookableItem, type BookableRecord, bookablesPath, newBookable, withItems } from '#domain/bookables';
import type { BookingRecord } from '#domain/bookings';
import { checkoutSettingsPath } from '#domain/checkout';
import { copiesOf } from '#domain/copies';
import { dayjs } from '#domain/dates';
import type { Data } from '#domain/documents';
import { locationsPath } from '#domain/locations';
import { weekOf } from '#domain/opening-hours';
import { balancesPath, newRewardProgram, programsPath } from '#domain/rewards';
import { firstLocation } from '../server/seed/documents.ts';
import { type Start, journey } from './browser.ts';
import { until } from './person.ts';

const minute = 60_000;
/**
 * Rounds up to a full half hour, so 10:10 becomes 10:30 and 10:30 itself stays. It is worked out
 * once, when the module loads, so these times share one base.
 */
const nextHalfHour = Math.ceil(Date.now() / (30 * minute)) * 30 * minute;
/**
 * Counts from that half hour, which is less than 30 minutes ahead when the module loads. A class
 * from inMinutes(-60) to inMinutes(60) has therefore begun more than 30 minutes ago and runs for
 * at least another hour: it is on while its journey plays.
 */
const inMinutes = (minutes: number) => new Date(nextHalfHour + minutes * minute);
const set = (path: string, data: Data) => ({ type: 'merge', path, data }) as const;

/** A bookable with one item, and whatever is booked there. */
async function studio({ business }: Start, type: 'recurring' | 'ongoing', item: Partial<BookableItem>) {
  const { documents } = business;
  const its = { id: 'one', name: 'one', price: 20, ...item };
  const bookable = withItems({ ...newBookable(), id: 'yoga', name: 'yoga', type, availableAt: firstLocation } as BookableRecord, [its]);
  await documents.write([
    set(checkoutSettingsPath, { instorePaymentMethods: ['cash'] }),
    set(`${locationsPath}/${firstLocation}`, { openingHours: weekOf(null).map((day) => ({ ...day, open: '00:01', close: '23:59' })) }),
    set(`${bookablesPath}/yoga`, bookable),
  ]);
  // Stores one booking. The id doubles as first name, which is how 'ben' comes to be read as Ben
  // Berg on the pages. Without more it is confirmed, unpaid and for one person without an account;
  // fields in more win, as they are spread last.
  return (id: string, more: Data = {}) => {
    const booking = {
      id,
      uid: null,
      firstName: id,
      lastName: 'berg',
      location: firstLocation,
      bookableId: 'yoga',
      bookableItemId: 'one',
      bookable,
      bookableItem: its,
      number: 1,
      status: 'confirmed',
      sentAt: new Date(),
      startTime: its.startTime,
      endTime: its.endTime,
      paid: false,
      paymentAmount: 0,
      refundedAmount: 0,
      ...more,
    };
    // Gives the path for the business and, if the booking has an account, the one under the user.
    // An empty member path is left out, so a booking leads to one write or two, both in the same
    // call.
    const { business: path, member } = copiesOf('bookings', booking);
    return documents.write([path, member].flatMap((one) => (one ? [set(one, booking)] : [])));
  };
}

journey('the day of a class: somebody who waited comes, pays, gets a part back, and is put away', async (start) => {
  const { business } = start;
  const { documents } = business.business;
  // One place, and Ben has it. The page shows 1 /1 while Anna's request is still open, so a
  // request does not count, and staff can confirm her beyond the capacity.
  const book = await studio(start, 'recurring', { capacity: 1, startTime: inMinutes(-60), endTime: inMinutes(60) });
  const anna = await business.member();
  // With an amount of 0 the answer holds a setup intent instead of a payment intent: confirming it
  // keeps the card for later without charging it. That card is what staff are offered as visa 4242
  // further down.
  const { body } = await business.call('stripe/intents/create', { uid: anna.uid, amount: 0 }, anna);
  const card = { number: '4242424242424242', month: 12, year: 2031, code: '123' };
  await business.call('localCards/confirm', { clientSecret: body.setupIntent.client_secret, card });
  await book('ben', { paid: true, paymentMethod: 'cash', paymentAmount: 20 });
  await book('anna', { uid: anna.uid, status: 'request' });

  const sam = await start.person('staff', { at: '#/bookings/manager' });
  await sam.tap('Yoga');
  await sam.see('1 /1');
  await sam.tap('Anna Berg');
  await sam.tap('Confirm');
  await sam.see('confirmed');
  await sam.tap('Take payment');
  await sam.tap('Charge visa 4242');
  await sam.tap('Ok');
  await sam.see('Paid at:');
  await sam.tap('Redeem');
  await sam.see('You have redeemed the selected booking.');
  await sam.tap('OK');
  await sam.tap('Back');
  await sam.tap('Anna Berg came. Take it back');
  await until(() => documents.read('bookings/anna')!['redeemed'] === false);
  await sam.tap('Check in Anna Berg');
  await until(() => documents.read(`users/${anna.uid}/bookings/anna`)!['redeemed'] === true);
  await sam.tap('Anna Berg');
  await sam.see('$20 taken by member');
  await sam.tap('Refund');
  await sam.see('Back to Visa 4242, in a few days');
  // Amounts are cut to whole cents, not rounded: 5.509 becomes 5.50, where rounding would give
  // 5.51.
  await sam.fill('Amount', '5.509');
  await sam.tap('Refund part');
  await sam.see('Successfully refunded');
  await sam.tap('OK');
  await sam.see('$5.50');
  const [kept, own] = ['bookings/anna', `users/${anna.uid}/bookings/anna`];
  const result = { status: 'confirmed', paid: true, paymentMethod: 'stripe', paymentAmount: 20, redeemed: true, refundedAmount: 5.5 };
  for (const path of [kept, own]) assert.partialDeepStrictEqual(documents.read(path), result, path);
  const charges = await business.call('stripeExpressApp/charges/getAll', {}, await business.owner());
  // Stripe counts in cents, so $20 and $5.50 are 2000 and 550. The list has to hold exactly one
  // pair: keeping the card must not have left a charge of its own, nor may the payment be taken
  // twice.
  assert.deepEqual(
    charges.body.data.map(({ amount, amount_refunded }: Data) => [amount, amount_refunded]),
    [[2000, 550]],
  );

  await sam.tap('Archive');
  await sam.see('Successfully archived');
  await sam.tap('OK');
  await sam.seeNoMore('Add note');
  // Archiving takes the booking out of the collection of the business, where it now reads as null,
  // while the member keeps a copy marked as archived.
  assert.deepEqual([documents.read(kept), documents.read(own)!['archived']], [null, true]);
  await sam.tap('Back');
  await sam.seeNoMore('Anna Berg');
  await sam.tap('Ben Berg');
  await sam.tap('Not paid after all');
  await sam.tap('Not paid');
  await sam.see('Take payment');
  await sam.tap('Back');
  await sam.see('unpaid');
});

journey('the list of a class opens at the one that is on, by name, and tells people of the same name apart', async (start) => {
  const { documents } = start.business;
  const book = await studio(start, 'recurring', {});
  // Each class lasts 90 minutes. Seen from now, the first ran from -120 to -30 and is over, the
  // second runs from -60 to 30 and is on, and the third goes from 60 to 150 and is still to come.
  const dates = [-120, -60, 60].map((minutes, place) => {
    const [startTime, endTime] = [new Date(Date.now() + minutes * minute), new Date(Date.now() + (minutes + 90) * minute)];
    return { id: `${place}`, name: ['First', 'Second', 'Third'][place]!, price: 20, startTime, endTime };
  });
  const yoga = withItems(
    { ...newBookable(), id: 'yoga', name: 'yoga', type: 'recurring', availableAt: firstLocation } as BookableRecord,
    dates,
  );
  await documents.write([set(`${bookablesPath}/yoga`, yoga)]);
  for (const { id: bookableItemId, startTime, endTime, ...item } of dates) {
    const more = { bookableItemId, startTime, endTime, bookableItem: { ...item, id: bookableItemId, startTime, endTime } };
    // The names go in unsorted, and É tells sorting by language from sorting by character code,
    // which would put Émile behind Zoe.
    for (const name of ['zoe', 'ben', 'Émile', 'kim', 'anna'])
      await book(`${name}${bookableItemId}`, { ...more, firstName: name, email: `${name}@example.com` });
    await book(`other${bookableItemId}`, { ...more, firstName: 'kim', email: 'other@example.com' });
  }
  const sam = await start.person('staff', { at: '#/bookings/manager?bookableId=yoga' });
  const second = sam.page.locator('app-item-card').nth(1);
  await second.getByText('Second').waitFor();
  const top = () => second.evaluate((card) => card.getBoundingClientRect().top);
  // Polls for up to ten seconds until the top of the second card lies within 60 pixels of 112,
  // that is between 52 and 172. Awaiting the position in the condition lets the page scroll
  // between two looks; the loop has no other pause.
  for (const end = Date.now() + 10_000; Math.abs((await top()) - 112) > 60;)
    if (Date.now() > end) assert.fail(`The class that is on begins at ${await top()}`);
  const names = await second.locator('app-list-row h3').allTextContents();
  assert.deepEqual(names.slice(1), ['Anna Berg', 'Ben Berg', 'Émile Berg', 'Kim Berg', 'Kim Berg', 'Zoe Berg']);
  assert.deepEqual(await second.locator('app-list-row:has(h3:text("Kim")) p').allTextContents(), ['kim@example.com', 'other@example.com']);
});

journey('on a slow line staff check everybody in, one after the other, and take back whom they tapped by mistake', async (start) => {
  const { documents } = start.business.business;
  const book = await studio(start, 'recurring', { capacity: 5, startTime: inMinutes(-60), endTime: inMinutes(60) });
  for (const name of ['ben', 'kim']) await book(name);
  const sam = await start.person('staff');
  // The socket handler below works with these three while the journey goes on: isSlow holds
  // messages back, waiting keeps them in order, and writes counts those that mention redeemed,
  // held back or not.
  let [isSlow, waiting, writes] = [false, [] as (() => void)[], 0];
  // Registering onMessage on the page's side stops Playwright from passing that direction on by
  // itself, so each message has to be sent by hand. The route takes hold of sockets opened from
  // now on, which is why the page is loaded again afterwards.
  await sam.page.routeWebSocket(/documents$/, (app) => {
    const backend = app.connectToServer();
    app.onMessage((message) => {
      if (String(message).includes('redeemed')) writes++;
      if (isSlow) waiting.push(() => backend.send(message));
      else backend.send(message);
    });
  });
  await sam.page.reload();
  await sam.open('#/bookings/manager?bookableId=yoga');
  await sam.see('Ben Berg');
  isSlow = true;
  await sam.tap('Check in Ben Berg');
  await sam.tap('Check in Kim Berg');
  await sam.tap('Ben Berg came. Take it back');
  await sam.page.getByRole('button', { name: 'Check in Ben Berg' }).waitFor();
  isSlow = false;
  // The loop runs without a pause, so the held messages leave in the order they came and no later
  // one can get in between.
  for (const send of waiting) send();
  // Two check-ins and one taken back make three writes. Waiting for the third matters, as Ben's
  // value changes twice and the last one counts.
  await until(() => writes >= 3);
  const cameOf = () => ['ben', 'kim'].map((name) => documents.read(`bookings/${name}`)!['redeemed']);
  await until(() => cameOf().join() === 'false,true');
});

journey('staff confirm an appointment whose time has gone only if they want to, move it, and give points back', async (start) => {
  const { business } = start;
  const { documents } = business;
  const [taken, free] = [inMinutes(60), inMinutes(240)];
  const book = await studio(start, 'ongoing', { bookingLength: 2 });
  const { uid } = await business.member();
  await documents.write([
    set(`${programsPath}/visits`, { ...newRewardProgram({ name: 'visits' }), requiredStamps: 5 }),
    set(balancesPath(uid), { visits: 1 }),
  ]);
  const time = { startTime: taken, endTime: inMinutes(90) };
  await book('ben', time);
  await book('kim', { ...time, uid, status: 'request', rewardProgramActive: true, claimableRewardProgram: 'visits', claimsTaken: true });
  const kim = () => documents.read(`users/${uid}/bookings/kim`) as BookingRecord;

  const sam = await start.person('staff', { at: '#/bookings/manager?bookableId=yoga', width: 1280 });
  await sam.tap('Kim Berg.');
  await sam.tap('Confirm');
  await sam.see('The time of this booking is no longer free.');
  await sam.tap('Cancel');
  assert.equal(kim().status, 'request');
  // Backing out has left the request as it was. This second round, ending in Confirm anyway, is
  // what overrules the clash with Ben's booking at the same time.
  await sam.tap('Confirm');
  await sam.tap('Confirm anyway');
  await sam.see('confirmed');
  await sam.tap('Change time');
  await sam.tap(dayjs(free).format('h:mm a'));
  await sam.see('Changed time of this booking');
  await sam.tap('OK');
  // The booking keeps its length of 30 minutes: from 60 to 90 before, from 240 to 270 now.
  assert.partialDeepStrictEqual(kim(), { startTime: free, endTime: new Date(free.getTime() + 30 * minute), status: 'confirmed' });

  await sam.tap('Refund points');
  await sam.tap('Refund');
  await sam.see('booking refunded');
  await sam.tap('OK');
  await sam.seeNoMore('Refund points');
  // The balance starts at 1 and the program asks for 5 stamps. The claim counts as taken, so 5
  // points go back and the balance ends at 6.
  assert.deepEqual([kim().refundedPoints, documents.read(balancesPath(uid))!['visits']], [5, 6]);

  await sam.tap('Cancel booking');
  await sam.see('nothing brings the booking back');
  await sam.tap('Keep booking');
  assert.equal(kim().status, 'confirmed');
  await sam.tap('Cancel booking');
  await sam.page.getByRole('alertdialog').getByRole('button', { name: 'Cancel booking' }).click();
  await sam.see('You have cancelled the selected booking.');
  await sam.tap('OK');
  await sam.tap('Back');
  await sam.see('cancelled');
  await sam.tap('Archive all');
  await sam.page.getByRole('checkbox', { name: 'Cancelled' }).click();
  await sam.tap('Ok');
  await sam.seeNoMore('Kim Berg.');
  await sam.see('Ben Berg.');
  assert.equal(kim().archived, true);
  await sam.open('#/staffDetailBooking?id=kim');
  await sam.see('Kim Berg');
});

journey('staff look back through the dates of a class, and put away all of them, also those that they haven’t looked at', async (start) => {
  const { documents } = start.business.business;
  const book = await studio(start, 'recurring', {});
  const day = 24 * 60 * minute;
  // Runs from 3 to 28 days ago: 26 dates with 5 bookings each, 130 in all.
  for (let ago = 3; ago < 29; ago++) {
    const time = { startTime: inMinutes(0 - (ago * day) / minute), endTime: inMinutes(60 - (ago * day) / minute) };
    const bookableItem = { id: `d${ago}`, name: `${ago} days ago`, price: 20, capacity: 5, ...time };
    for (let n = 0; n < 5; n++) await book(`b${ago}-${n}`, { bookableItemId: `d${ago}`, bookableItem, ...time });
  }
  const sam = await start.person('staff', { at: '#/bookings/manager?bookableId=yoga' });
  await sam.tap('Show past bookings');
  await sam.see('21 Days Ago');
  assert.equal(await sam.page.getByText('22 Days Ago').count(), 0, 'a date with some of its people would look half empty');
  // From 3 to 21 days ago makes 19 full dates, or 95 bookings. The other 7 dates come with Show
  // earlier.
  assert.equal(await sam.page.getByText('5 /5').count(), 19);
  await sam.tap('Show earlier');
  await sam.see('28 Days Ago');
  await sam.seeNoMore('Show earlier');
  await sam.tap('Hide past bookings');
  await sam.tap('Show past bookings');
  await sam.see('Show earlier');
  // Hiding the past and showing it again has dropped the earlier dates from the page, as Show
  // earlier is back. Archiving must reach them all the same, so the stored bookings have to fall
  // from 130 to 0, and each threshold on the way gets a wait of its own.
  await sam.tap('Archive all');
  await sam.page.getByRole('checkbox', { name: 'Past', exact: true }).click();
  await sam.tap('Ok');
  // Some at a time, which may take a while
  for (const left of [100, 70, 40, 0]) await until(() => documents.paths({ collection: 'bookings', where: [], order: [] }).length <= left);
  await sam.seeNoMore('Days Ago');
});

journey('who cancels what was paid in cash asks staff for it, who read of it until it is given back', async (start) => {
  const { business } = start;
  const { documents } = business;
  const book = await studio(start, 'recurring', { startTime: inMinutes(600), endTime: inMinutes(660) });
  const anna = await start.person('member', { at: '#/bookings' });
  const { uid } = business.business.accounts.find('member1@example.com')!;
  // The terms for cancelling go into the copy that the booking carries, not into the stored
  // bookable. Half of the $20 paid makes the $10 that Anna is told about.
  const bookable = { ...documents.read(`${bookablesPath}/yoga`), allowUserCancel: true, autoRefundOnUserCancelPercentage: 50 };
  await book('anna', { uid, bookable, paid: true, paymentMethod: 'cash', paymentAmount: 20 });
  await anna.tap('Yoga - One');
  await anna.tap('Cancel booking');
  await anna.see('Please ask staff for the $10 that you get back.');
  await anna.tap('Cancel booking');
  await anna.see('Your booking is cancelled.');

  const sam = await start.person('staff', { at: '#/controls' });
  await sam.tap('Anna Berg gets $10 back');
  await sam.tap('Open');
  await sam.see('To give back:');
  // Opening the booking does not settle it: the notice is still there after going back, and leaves
  // once staff say that the money was given back.
  await sam.tap('Back');
  await sam.tap('Anna Berg gets $10 back');
  await sam.tap('Given back');
  await sam.seeNoMore('Anna Berg gets $10 back');
  await anna.see('Refunded: $10');
});

journey('staff delete a class, leave its bookings, and still see who comes', async (start) => {
  // The calendar shows one week
  const noon = dayjs().startOf('week').add(8, 'day').hour(12);
  const time = { startTime: noon.toDate(), endTime: noon.add(1, 'hour').toDate() };
  const book = await studio(start, 'recurring', { name: 'Pilates', ...time });
  await book('kim', { uid: (await start.business.member()).uid });
  const sam = await start.person('staff', { at: '#/staffDetailBooking?id=kim', width: 1280 });
  await sam.see('Pilates');
  // The id stays 'one', so the booking still belongs to this item. Its own copy says Pilates, and
  // the page has to follow the new name.
  const renamed = [{ id: 'one', name: 'Pilates with Ben', price: 20, ...time }];
  await start.business.documents.write([set(`${bookablesPath}/yoga`, { recurringOptions: { bookableItems: renamed } })]);
  await sam.see('Pilates with Ben');
  await sam.open('#/bookables/manager/yoga');
  await sam.tap('Delete');
  await sam.page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await sam.tap('Leave their bookings as they are');
  await sam.isAt('#/bookables/manager');
  await sam.open('#/bookings/summary');
  // The class is eight days after the start of the current week, so it appears one week further
  // on.
  await sam.tap('Next');
  await sam.tap('(1) Pilates with Ben (no longer offered)');
  await sam.see('Kim Berg');
  assert.equal(await sam.page.getByRole('button', { name: 'Disable' }).count(), 0);
  await sam.see('yoga (no longer offered)');
  await sam.tap('Kim Berg');
  await sam.see('Cancel booking');
});

journey('a class of ten is called off in three taps: everybody is told and paid back', async (start) => {
  const { business } = start;
  const { documents } = business;
  const book = await studio(start, 'recurring', { capacity: 10, startTime: inMinutes(60), endTime: inMinutes(120) });
  const anna = await business.member();
  // Anna's refund goes through the card service, so her booking needs the id of a payment that was
  // made. Walter paid in cash and has no account, which leaves both his money and the message to
  // staff.
  const paymentIntentId = await business.pay(anna, 20);
  await book('anna', { uid: anna.uid, paid: true, paymentMethod: 'stripe', paymentAmount: 20, paymentIntentId });
  await book('walter', { paid: true, paymentMethod: 'cash', paymentAmount: 20 });
  for (let n = 3; n <= 10; n++) await book(`p${n}`, { uid: (await business.member()).uid });

  const sam = await start.person('staff', { at: '#/bookings/manager' });
  await sam.tap('Yoga');
  await sam.tap('Disable');
  await sam.see('10 people have booked');
  await sam.tap('Cancel for all');
  await sam.see('Walter Berg: give back $20 (cash); has no account, please tell them');
  await sam.tap('OK');
  await sam.see('to refund');
  await sam.seeNoMore('Confirmed');
  assert.partialDeepStrictEqual(documents.read(`users/${anna.uid}/bookings/anna`), { status: 'cancelled', refundedAmount: 20 });

  // The editor asks, too, and counts the same people
  await book('kim', { uid: anna.uid, number: 3 });
  await sam.open('#/bookables/manager/yoga');
  await sam.tap('Delete');
  // Kim's single booking is for 3, so the question counts people, not bookings. The ten that were
  // cancelled no longer count.
  await sam.see('3 people have booked');
  await sam.tap('Delete');
  await sam.see('3 people have booked');
  await sam.tap('Go back');
  await sam.tap('Restrict');
  await sam.tap('Disabled');
  await sam.tap('Save');
  await sam.tap('Leave their bookings as they are');
  await sam.see('Saved bookable');
  assert.equal(documents.read('bookings/kim')!['status'], 'confirmed');
  assert.equal(documents.read(`${bookablesPath}/yoga`)!['disabled'], true);
});
