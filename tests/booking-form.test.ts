/*
 * Members book, pay, move and cancel in a browser, and the journeys compare what the page tells
 * them with the bookings that are stored. A journey puts a bookable in the store with `offer`,
 * opens its form as a member, and often changes the store while the page is open, to see that
 * nobody acts on something out of date. A booking exists twice, in the collection of the business
 * and under its member. Journeys that change one from outside therefore write to both copies.
 * Paying takes three presses: "Pay" leads to the payment, "Works" chooses there, and "Pay" again
 * completes it.
 */
import assert from 'node:assert/strict';
import {
  type BookableItem,
  type BookableRecord,
  bookablesPath,
  firstNotifications,
  newAppointmentItem,
  newBookable,
  newClassItem,
} from '#domain/bookables';
import type { BookingRecord } from '#domain/bookings';
import { checkoutSettingsPath } from '#domain/checkout';
import { type DiscountCode, newDiscountCode } from '#domain/discounts';
import type { Data } from '#domain/documents';
import { stripePublishablePath } from '#domain/integrations';
import { locationsPath } from '#domain/locations';
import { weekOf } from '#domain/opening-hours';
import { newSegment, segmentsPath } from '#domain/segments';
import { type Start, journey } from './browser.ts';
import { until, withDevice } from './person.ts';

const hour = 60 * 60 * 1000;
/**
 * Rounds down to a full hour: at 14:20, `inHours(48)` is 14:00 in two days. Calls within the same
 * hour agree, so a bookable that is offered again keeps its times.
 */
const inHours = (hours: number) => new Date(Math.floor(Date.now() / hour + hours) * hour);

const set = (path: string, data: Data) => ({ type: 'set', path, data }) as const;
/**
 * The document is replaced as a whole. Offering the same id again is how a journey changes the
 * terms under somebody who has the form open.
 */
const offer = ({ business }: Start['business'], bookable: Partial<BookableRecord>) =>
  business.documents.write([set(`${bookablesPath}/${bookable.id}`, { ...newBookable(), name: bookable.id!, ...bookable })]);
/**
 * The classes are called `class0`, `class1` and so on, a day apart, the first in about 48 hours.
 * What a journey passes for a class wins over the defaults, but `terms` can't replace the classes,
 * because these are set after it.
 */
const yoga = (items: Partial<BookableItem>[], terms: Partial<BookableRecord> = {}): Partial<BookableRecord> => ({
  id: 'yoga',
  type: 'recurring',
  allowUserCancel: true,
  autoRefundOnUserCancelPercentage: 50,
  ...terms,
  recurringOptions: {
    eventMaxCapacity: null,
    bookableItems: items.map((item, place) => ({
      ...newClassItem(`class${place}`),
      name: 'flow',
      price: 20,
      capacity: 10,
      startTime: inHours(48 + 24 * place),
      endTime: inHours(49 + 24 * place),
      ...item,
    })),
  },
});
/**
 * Changes the status alone and leaves the rest of the booking. It has to be applied to both
 * copies.
 */
const confirmed = (path: string) => ({ type: 'merge', path, data: { status: 'confirmed' } }) as const;
/**
 * Reads any collection and calls the result bookings, so for other documents only the shared
 * fields such as `id` mean anything.
 */
const all = ({ business }: Start['business'], collection: string) =>
  business.documents.query({ collection, where: [], order: [] }) as BookingRecord[];
const member = ({ business }: Start['business']) => business.accounts.find('member1@example.com')!.uid;

journey('a member pays for a class, and gets half of it back on cancelling', async ({ business, person }) => {
  await offer(business, yoga([{}], { noteInstructions: 'Any injury?' }));
  const anna = await person('member', { at: '#/bookables/yoga/class0/newbooking' });
  await anna.see('10 places left');
  await anna.fill('Any injury?', 'Left knee');
  // Waits until the note has been kept; a reload before that could lose it.
  await anna.keeps('typed', 'Left knee');
  await anna.page.reload();
  await anna.see('Left knee');
  await anna.tap('Pay $20');
  await anna.tap('Works');
  await anna.tap('Pay $20');
  await anna.page.waitForURL(/id=yoga&status=confirmed/);
  const [paid] = all(business, 'bookings');
  assert.partialDeepStrictEqual(paid, { status: 'confirmed', paid: true, paymentAmount: 20, paymentMethod: 'stripe', note: 'Left knee' });

  await anna.open('#/bookings');
  await anna.tap('Yoga - Flow');
  await anna.tap('Cancel booking');
  // The terms give back 50 percent: half of $20 is $10, and the other $10 stays with the business.
  await anna.see('$10 goes back to your card within a few days. The other $10 that you paid won’t come back by itself.');
  await anna.tap('Cancel booking');
  await anna.see('Your booking is cancelled.');
  await anna.see('Refunded: $10');
  // Takes the first booking from each of the two collections: the cancelling and the refund have
  // to be in both.
  for (const [copy] of [all(business, 'bookings'), all(business, `users/${member(business)}/bookings`)]) {
    assert.partialDeepStrictEqual(copy, { status: 'cancelled', cancelledBy: 'user', refundedAmount: 10 });
  }
});

journey(
  'several classes are booked with one payment, the full one waits, and one that staff have closed can’t be booked',
  async ({ business, person }) => {
    const discountCodes = [newDiscountCode({ code: 'HALF', percentage: 50 })];
    await business.documents.write([{ type: 'merge', path: checkoutSettingsPath, data: { allowDiscountBookings: true, discountCodes } }]);
    // Somebody else has the only place in `class2`. This booking has no `uid`, which tells it
    // apart from the member's own further down.
    const taken = { bookableId: 'yoga', bookableItemId: 'class2', status: 'confirmed', number: 1 };
    await business.business.documents.write([set('bookings/taken', taken)]);
    await offer(business, yoga([{}, { price: 30 }, { capacity: 1, number: 1 }, { full: true }]));
    const anna = await person('member', { at: '#/bookables/yoga/multiple/newbooking?items=class0,class1,class2,class3' });
    await anna.see('Full. You join the waitlist.');
    await anna.see('not available');
    // The one that staff have closed is still in the sum: 20 + 30 + 20 + 20 = 90. Pressing the
    // button names it instead of taking the money.
    await anna.tap('Pay $90');
    await anna.see('“flow” can’t be booked. Please take it out first.');
    await anna.tap('Enter a discount code');
    const alert = anna.page.locator('ion-alert');
    await alert.locator('input').fill('HALF');
    await anna.tap('Claim');
    // Half of $90.
    await anna.see('$45 discount applied');
    // The last one in the list is the closed class. Without it the sum is $70, and half of that is
    // $35.
    await anna.page.getByLabel('Remove').last().click();
    await anna.tap('Okay');
    await anna.see('$35 discount applied');
    await anna.tap('Pay $35');
    await anna.tap('Works');
    await anna.tap('Pay $35');
    await anna.see(/the others are on the waitlist/);
    // Leaves out the booking that took the place in `class2`.
    const own = all(business, 'bookings').filter(({ uid }) => uid);
    // The query has no order, so the bookings are sorted by date to match the expected rows.
    const bookings = own.sort((a, b) => a.startTime!.getTime() - b.startTime!.getTime());
    // Each booking has its own share of the discount: 10 + 15 + 10 = 35, which is what was paid.
    // No single booking claims an amount, since the payment covers the three together.
    assert.deepEqual(
      bookings.map((one) => [one.status, one.bookableItem.price, one.discountApplied, one.paymentAmount]),
      [
        ['confirmed', 10, 10, null],
        ['confirmed', 15, 15, null],
        ['request', 10, 10, null],
      ],
    );
    // One payment for three bookings: they share its id.
    assert.equal(new Set(bookings.map((one) => one.paymentIntentId)).size, 1);

    await anna.open(`#/booking-details?id=${bookings[2]!.id}`);
    await anna.tap('Place on the waitlist');
    await anna.see('This booking is currently number 1 on the waitlist.');
  },
);

journey('a code that staff remove leaves the booking, which then costs what it costs without it', async ({ business, person }) => {
  // The list of codes is replaced as a whole, so an empty one takes every code away.
  const codes = (discountCodes: DiscountCode[]) =>
    business.business.documents.write([
      { type: 'merge', path: checkoutSettingsPath, data: { allowDiscountBookings: true, discountCodes } },
    ]);
  await codes([newDiscountCode({ code: 'HALF', percentage: 50 })]);
  await offer(business, yoga([{}]));
  const anna = await person('member', { at: '#/bookables/yoga/class0/newbooking' });
  await anna.tap('Enter a discount code');
  await anna.page.locator('ion-alert input').fill('HALF');
  await anna.tap('Claim');
  await anna.see('$10 discount applied');
  // The code goes while the form still counts on it.
  await codes([]);
  // The button still shows the old price. The press has to end in a notice and not in a payment of
  // either amount.
  await anna.tap('Pay $10');
  await anna.see('This discount code has changed or ended. It was taken out: please look at the new price.');
  await anna.tap('OK');
  await anna.see('Enter a discount code');
  await anna.tap('Pay $20');
  await anna.tap('Works');
  await anna.tap('Pay $20');
  await anna.page.waitForURL(/id=yoga&status=confirmed/);
  // Paid in full, and no trace of the code left in the booking.
  assert.partialDeepStrictEqual(all(business, 'bookings'), [{ paymentAmount: 20, activeDiscountCode: null }]);
});

journey('who books or cancels reads so on the page, and no message about it covers that', async ({ business, person }) => {
  await offer(business, yoga([{ price: 0 }], { statusNotifications: firstNotifications('recurring') }));
  const anna = await person('member', { at: '#/bookables/yoga/class0/newbooking' });
  await withDevice(business);
  // Tells that a message about the booking has reached the page. It stays true once set, so it has
  // to be reset before the next one is awaited.
  let hasCome = false;
  // Playwright reports a socket when it is opened, so the one already open isn't heard. The reload
  // below opens a new one.
  anna.page.on('websocket', (socket) =>
    socket.on('framereceived', ({ payload }) => void (hasCome ||= String(payload).includes('/booking-details?id='))),
  );
  await anna.page.reload();
  // Until the page is there, only the tab has this name
  await anna.see('10 places left');
  await anna.tap('Book');
  await anna.see('Your booking has been confirmed.');
  await anna.see('Yoga - Flow');
  await anna.see('Studio');
  await until(() => hasCome);
  // The message is there, but a toast might take a moment to appear. Counting at once could find
  // none merely because it was too early.
  await anna.page.waitForTimeout(500);
  assert.equal(await anna.page.locator('ion-toast').count(), 0);

  await anna.open('#/bookings');
  await anna.tap('Yoga - Flow');
  // Without this the message about the confirmation would pass for the one about the cancelling.
  hasCome = false;
  await anna.tap('Cancel booking');
  // The first press asks, the second one answers; both buttons have the same label.
  await anna.tap('Cancel booking');
  await anna.see('Your booking is cancelled.');
  await until(() => hasCome);
  await anna.page.waitForTimeout(500);
  // Narrower than above: a toast that isn't a message may be there now.
  assert.equal(await anna.page.locator('ion-toast.message').count(), 0);
});

journey('who gets a place while they read what cancelling gives back is asked again', async ({ business, person }) => {
  // Without `autoConfirm` the booking is a request at first, and a request gets the whole $20
  // back.
  await offer(business, yoga([{ capacity: null }], { autoConfirm: false }));
  const anna = await person('member', { at: '#/bookables/yoga/class0/newbooking' });
  await anna.tap('Pay $20');
  await anna.tap('Works');
  await anna.tap('Pay $20');
  await anna.see('We have your request.');
  await anna.open('#/bookings');
  await anna.tap('Yoga - Flow');
  await anna.tap('Cancel booking');
  await anna.see(/\$20 goes back/);
  const [{ id, uid }] = all(business, 'bookings') as [BookingRecord];
  // Staff confirm while the question is open. From now on the terms for a booking hold, and half
  // comes back.
  await business.business.documents.write([confirmed(`bookings/${id}`), confirmed(`users/${uid}/bookings/${id}`)]);
  // Before that it says "To be confirmed"
  await anna.see(/^\s*Confirmed\s*$/);
  // Looked for within the alert, because the page behind it has a button with the same label.
  await anna.page.locator('ion-alert').getByRole('button', { name: 'Cancel booking' }).click();
  // What the member agreed to no longer holds, so this press cancels nothing and asks again with
  // the new amounts: 50 percent of $20 is $10.
  await anna.see(/\$10 goes back.*The other \$10/);
  assert.equal(all(business, 'bookings')[0]!.status, 'confirmed');
  await anna.page.locator('ion-alert').getByRole('button', { name: 'Cancel booking' }).click();
  await anna.see('Refunded: $10');
});

journey('who cancels a booking that staff have deleted meanwhile reads that it has gone', async ({ business, person }) => {
  await offer(business, yoga([{ price: 0 }]));
  const anna = await person('member', { at: '#/bookables/yoga/class0/newbooking' });
  await anna.tap('Book');
  await anna.see('Your booking has been confirmed.');
  await anna.open('#/bookings');
  await anna.tap('Yoga - Flow');
  await anna.tap('Cancel booking');
  await anna.see('Cancel this booking?');
  const [{ id, uid }] = all(business, 'bookings') as [BookingRecord];
  const copies = [`bookings/${id}`, `users/${uid}/bookings/${id}`];
  // Both copies go while the question is still open, so neither the page nor the business has the
  // booking any more.
  await business.business.documents.write(copies.map((path) => ({ type: 'delete', path })));
  await anna.see('This is no longer here');
  // The page has noticed already, but the question still lies over it and can be answered.
  await anna.page.locator('ion-alert').getByRole('button', { name: 'Cancel booking' }).click();
  await anna.see('This booking has been deleted meanwhile.');
});

journey('whose request staff confirm at once hears that the place is theirs', async ({ business, person }) => {
  // The booking has to wait for staff, and there are messages to tell of each change.
  const terms = { autoConfirm: false, statusNotifications: firstNotifications('recurring') };
  await offer(business, yoga([{ price: 0, capacity: null }], terms));
  const anna = await person('member', { at: '#/bookables/yoga/class0/newbooking' });
  await withDevice(business);
  await anna.tap('Ask for a place');
  await anna.see('We have your request.');
  const [{ id, uid }] = all(business, 'bookings') as [BookingRecord];
  // Confirmed right after the request, while the member is still looking at the page that
  // acknowledges it.
  await business.business.documents.write([confirmed(`bookings/${id}`), confirmed(`users/${uid}/bookings/${id}`)]);
  await anna.see(/Booking confirmed\./);
});

journey('who books what is for newcomers is not told that it is closed to them', async ({ business, person }) => {
  await business.business.documents.write([set(`${segmentsPath}/tried`, newSegment({ name: 'tried' }))]);
  // Booking puts the member in the very group that the class is closed to, so with the booking
  // done the form would turn them away.
  await offer(business, yoga([{}], { onBookAddToGroup: 'tried', restrictedGroups: ['tried'] }));
  const anna = await person('member', { at: '#/bookables/yoga/class0/newbooking' });
  await anna.see('10 places left');
  await anna.tap('Pay $20');
  await anna.tap('Works');
  // The next page comes late
  const late = Promise.withResolvers<void>();
  // Holds back the scripts of the next page, so the form stays in view after the booking has gone
  // through. That is the moment in which it could wrongly say that it is closed.
  await anna.page.route(/\.js$/, (route) => late.promise.then(() => route.continue()));
  await anna.tap('Pay $20');
  // The membership is what would close the form, so the check makes sense only once it is stored.
  await until(() => !!business.business.documents.read(`users/${member(business)}/groups/tried`));
  // Gives the page time to react to the new group; without it the check could pass too early.
  await anna.page.waitForTimeout(300);
  assert.equal(await anna.page.getByText('This isn’t open to you').count(), 0);
  late.resolve();
  await anna.see('Your booking has been confirmed.');
});

journey('without card keys, members read where they can book, and staff what is missing', async ({ business, person }) => {
  // Card payments can't be offered without this key, though the class itself has a price.
  await business.business.documents.write([{ type: 'delete', path: stripePublishablePath }]);
  await offer(business, yoga([{}]));
  const at = '#/bookables/yoga/class0/newbooking';
  const anna = await person('member', { at });
  await anna.see(/You can book this at/);
  // The hint about the keys is for staff. A member can do nothing with it.
  assert.equal(await anna.page.getByText('Add the keys').count(), 0);
  const sam = await person('staff', { at });
  await sam.tap('Add the keys');
  await sam.isAt('#/setupStripe');
});

/**
 * An event has its times in `eventOptions`, so the ticket needs none of its own.
 */
const party = (): Partial<BookableRecord> => {
  const ticket = { ...newClassItem('ticket'), name: 'ticket', price: 20 };
  const its = { ...newBookable().eventOptions, startTime: inHours(48), endTime: inHours(50), bookableItems: [ticket] };
  return { id: 'party', type: 'event', eventOptions: its };
};

journey('who never hears that their ticket is booked reads so after a reload, and pays once', async ({ business, person }) => {
  await offer(business, party());
  const anna = await person('member', { at: '#/bookables/party/ticket/newbooking' });
  // From here the answers to the page get lost until `hearAgain` is called, while what the page
  // sends still arrives: the booking is made, and its buyer doesn't know.
  const hearAgain = await anna.losesAnswersTo('sentAt');
  await anna.tap('Pay $20');
  await anna.tap('Works');
  await anna.tap('Pay $20');
  // The reload has to come after the booking is stored, or there would be nothing for the page to
  // find again.
  await until(() => all(business, 'bookings').length === 1);
  await anna.page.reload();
  hearAgain();
  await anna.see('Your last booking has arrived');
  await anna.tap('OK');
  await anna.page.waitForURL(/id=party&status=confirmed/);
  // Learning of the booking late hasn't led to a second one.
  assert.equal(all(business, 'bookings').length, 1);

  // Who wants another one gets it
  await anna.open('#/bookables/party/ticket/newbooking');
  await anna.tap('Pay $20');
  await anna.tap('Works');
  // The same ticket by the same person, but meant as a new one, so it mustn't be taken for a
  // repetition of the first.
  await anna.tap('Pay $20');
  await anna.page.waitForURL(/id=party&status=confirmed/);
  assert.equal(all(business, 'bookings').length, 2);
});

journey('whoever taps again and again has one ticket', async ({ business, person }) => {
  // Without payment in the app one press is enough to book, so there is no step in between that
  // would hold up a second press.
  await offer(business, { ...party(), inappPayment: 'unavailable' });
  const anna = await person('member', { at: '#/bookables/party/ticket/newbooking' });
  await anna.see('Book, pay $20 later');
  // Runs in the page itself and presses every 20 milliseconds. The button is looked up each time,
  // since the page may have replaced it, and nothing is pressed while there is none with this
  // label.
  await anna.page.evaluate(() => {
    const tap = () => [...document.querySelectorAll('ion-button')].find((one) => one.textContent.trim() === 'Book, pay $20 later')?.click();
    setInterval(tap, 20);
  });
  await anna.page.waitForURL(/id=party&status=confirmed/);
  await anna.see(/has been confirmed/);
  assert.equal(all(business, 'bookings').length, 1);
});

journey('who sees old figures hears it once, and books with the next press', async ({ business, person }) => {
  const terms = { inappPayment: 'unavailable', allowUserInputNumber: true, showForSomeoneElse: true } as const;
  await offer(business, yoga([{}], terms));
  const anna = await person('member', { at: '#/bookables/yoga/class0/newbooking' });
  await anna.see('10 places left');
  await (await anna.field('Number of people')).click();
  // Typed key by key without leaving the field; the price has to follow at once: 3 × $20 = $60.
  await anna.page.keyboard.type('3');
  await anna.see('$60');
  await anna.fill('Number of people', '11');
  // Eleven are more than the ten places that are left.
  await anna.see('You can book for 10 at most.');
  await anna.fill('Number of people', '3');
  await anna.tap('For someone else');
  await anna.fill('First name', 'Ben');
  // The class shrinks to two places while the form is filled in for three.
  await offer(business, yoga([{ capacity: 2 }], terms));
  // Pressed with the figures from before, so the booking isn't made and the member is told.
  await anna.tap('Book, pay $60 later');
  await anna.see('The time you selected is no longer available.');
  await anna.tap('OK');
  // What was typed is still there, three people, and now it is measured against two places.
  await anna.see('Only 2 places left. You join the waitlist.');
  await anna.tap('Join the waitlist');
  await anna.page.waitForURL(/id=yoga&status=request/);
  // One booking from two presses, waiting and not paid, with the number and the name from the
  // form.
  assert.partialDeepStrictEqual(all(business, 'bookings')[0], { status: 'request', number: 3, firstName: 'Ben', paid: false });

  // Where it has to be paid at once, the one button says both
  await offer(business, yoga([{ capacity: 2 }], { ...terms, inappPayment: 'required' }));
  await anna.open('#/bookables/yoga/class0/newbooking');
  // Two fit, because the request for three takes up no places: 2 × $20 = $40.
  await anna.fill('Number of people', '2');
  await anna.see('Pay $40');
  // One more than there is room for, so the button speaks of the waitlist and of the $60.
  await anna.fill('Number of people', '3');
  await anna.see('Join the waitlist, pay $60');
});

journey('an appointment is moved by choosing a time, never by a link', async ({ business, person }) => {
  const [location] = all(business, locationsPath);
  // Open on all days, so that there are free times whenever this runs.
  const openingHours = weekOf(null).map((day) => ({ ...day, open: '00:01', close: '23:59' }));
  await business.documents.write([
    { type: 'merge', path: `${locationsPath}/${location!.id}`, data: { openingHours, openingHoursTz: 'UTC' } },
  ]);
  const [first, second] = [inHours(48), inHours(72)];
  const talk = { ...newAppointmentItem('talk'), name: 'talk', price: 0 };
  const { ongoingOptions } = newBookable();
  await offer(business, {
    id: 'advice',
    type: 'ongoing',
    allowUserCancel: true,
    ongoingOptions: { ...ongoingOptions, bookableItems: [talk] },
  });
  // For a new booking the date in the address is the time that will be booked.
  const anna = await person('member', { at: `#/bookables/advice/talk/newbooking?date=${first.toISOString()}`, zone: 'UTC' });
  await anna.see('Change time');
  await anna.tap('Book');
  await anna.page.waitForURL(/id=advice&status=confirmed/);
  const [{ id }] = all(business, 'bookings') as [BookingRecord];
  // The same parameter on an existing booking must change nothing, even with `change=true`:
  // whoever follows such a link has chosen no time.
  await anna.open(`#/booking-details?id=${id}&date=${second.toISOString()}&change=true`);
  await anna.tap('Change time');
  assert.deepEqual(all(business, 'bookings')[0]!.startTime, first);

  // Who has pressed the wrong one keeps the old time, and may choose the same again
  await anna.tap('12:30 am');
  // The old and the new time stand on different lines, so the pattern needs the `s` flag to reach
  // across them.
  await anna.see(/Now: .*New: .*12:30/s);
  await anna.tap('Keep it');
  assert.deepEqual(all(business, 'bookings')[0]!.startTime, first);
  await anna.tap('Change time');
  await anna.tap('12:30 am');
  await anna.see('Change the time?');
  // The page behind the question has a button with this label too.
  await anna.page.locator('ion-alert').getByRole('button', { name: 'Change time' }).click();
  await anna.see('The time is changed.');
  const [[moved], [own]] = [all(business, 'bookings'), all(business, `users/${member(business)}/bookings`)];
  assert.notDeepEqual(moved!.startTime, first);
  // The device and the place are both on UTC, so 12:30 am is 00:30 in the store as well.
  assert.equal(moved!.startTime!.toISOString().slice(11, 16), '00:30');
  // The two copies agree in every field after the move, not just in the time.
  assert.deepEqual(moved, own);
});

journey('a membership pays for its member, and not for a friend who is booked instead', async ({ business, person }) => {
  // Applies by itself, takes off everything, and holds for this one class and for members of
  // `all-in`.
  const free = newDiscountCode({ percentage: 100, onlyGroup: 'all-in', onlyBookable: 'yoga', autoApply: true });
  const discountCodes = [free, newDiscountCode({ code: 'HALF', percentage: 50 })];
  await business.documents.write([{ type: 'merge', path: checkoutSettingsPath, data: { allowDiscountBookings: true, discountCodes } }]);
  await offer(business, yoga([{}], { inappPayment: 'unavailable', showForSomeoneElse: true }));
  const anna = await person('member', { at: '#/bookables' });
  await business.documents.write([set(`users/${member(business)}/groups/all-in`, { id: 'all-in', name: 'members' })]);
  await anna.open('#/bookables/yoga/class0/newbooking');
  await anna.see('Included');
  await anna.tap('For someone else');
  // For a friend the class costs $20 again, as the membership belongs to the person and not to the
  // booking.
  await anna.see('Your discount is for you alone.');
  await anna.tap('Enter a discount code');
  await anna.page.locator('ion-alert input').fill('HALF');
  await anna.tap('Claim');
  // A code that isn't tied to a group does work for a friend: half of $20.
  await anna.see('$10 discount applied');
  // What they have typed for the friend ends with that
  await anna.tap('For someone else');
  await anna.see('Included');
  await anna.tap('For someone else');
  // HALF was for the friend and ended with the switch, so turning it on again starts without a
  // discount.
  await anna.see('Your discount is for you alone.');
  await anna.tap('Book, pay $20 later');
  await anna.see('Please say who comes.');
  // Typed without touching a field: the refusal has to put the cursor where the name belongs.
  await anna.page.keyboard.type('Ben');
  await anna.tap('Book, pay $20 later');
  await anna.page.waitForURL(/id=yoga&status=confirmed/);
  const [{ firstName, bookableItem, paid }] = all(business, 'bookings') as [BookingRecord];
  // Ben is booked at the full price, and it is still to be paid.
  assert.deepEqual([firstName, bookableItem.price, paid], ['Ben', 20, false]);
});

journey('who has the address of a booking that isn’t for them reads so, and can’t press anything', async ({ business, person }) => {
  await offer(business, yoga([{}], { requiredGroups: ['vip'], restrictedMessage: 'For our regulars.' }));
  const anna = await person('member', { at: '#/bookables/yoga/class0/newbooking' });
  await anna.see('For our regulars.');
  await anna.seeNoMore('Pay $20');
  // The member joins the group while the page is open, and the form has to open up without a
  // reload.
  await business.business.documents.write([set(`users/${member(business)}/groups/vip`, { id: 'vip', name: 'vip' })]);
  await anna.see('Pay $20');
});
