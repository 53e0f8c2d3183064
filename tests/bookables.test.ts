/*
 * Members, guests and staff look for bookables in a browser, and the journeys check which ones are
 * listed, which stay chosen and where each press leads. Each journey first fills the store through
 * `open`, which puts the business's location in Tokyo, opens it around the clock and places the
 * bookables in one collection. Then a person opens a page and works through it. Most checks read
 * the visible rows, the ticked boxes and the address, since a choice has to survive going back,
 * filtering and signing in. The dates are reckoned from the present moment, so they lie ahead
 * whenever this runs.
 */
import assert from 'node:assert/strict';
import {
  type BookableRecord,
  bookableGroupsPath,
  bookablesPath,
  newBookable,
  newBookableCollection,
  newClassItem,
  newItemFilter,
} from '#domain/bookables';
import type { Data } from '#domain/documents';
import { locationsPath } from '#domain/locations';
import { type Start, journey } from './browser.ts';

const [hour, day] = [60 * 60_000, 24 * 60 * 60_000];
/**
 * Seven equal entries, one for each day of the week.
 */
const always = Array.from({ length: 7 }, () => ({ day: '', open: '00:01', close: '23:59' }));

/** A studio in Tokyo with these bookables, all in one collection. */
async function open({ documents }: Start['business'], bookables: Record<string, Partial<BookableRecord>>) {
  // The business already has a location. It is reused, because the bookables need its id in
  // `availableAt`.
  const [location] = documents.query({ collection: locationsPath, where: [], order: [], limit: 1 });
  const availableAt = location!['id'] as string;
  // Merging leaves the other fields of the location alone. For the bookables `its` is spread last,
  // so a journey can replace any default, even `availableAt`.
  const set = (path: string, data: Data) => ({ type: 'merge', path, data }) as const;
  await documents.write([
    set(`${locationsPath}/${availableAt}`, { openingHours: always, openingHoursTz: 'Asia/Tokyo' }),
    set(`${bookableGroupsPath}/studio`, { ...newBookableCollection(), id: 'studio', name: 'classes' }),
    ...Object.entries(bookables).map(([id, its]) =>
      set(`${bookablesPath}/${id}`, { ...newBookable(), id, name: id, group: 'studio', availableAt, ...its }),
    ),
  ]);
}

journey('a member finds a class, sees what they have booked already, and picks two others', async ({ business, person }) => {
  // Hour 24 is the coming midnight on this machine's clock. Class 0 is then tomorrow at 10:00,
  // Class 1 the day after, and so on, which gives a fixed order and no class in the past.
  const midnight = new Date().setHours(24, 0, 0, 0);
  // The full stop in the name keeps "Class 1." from also matching "Class 10." and "Class 11.".
  // With `n` people booked and 10 places, Class 10 is just full, and can be picked all the same.
  const classes = Array.from({ length: 12 }, (_, n) => ({
    id: `c${n}`,
    name: `Class ${n}.`,
    price: 20,
    capacity: 10,
    number: n,
    filterIds: [n % 2 ? 'odd' : 'even'],
    startTime: new Date(midnight + n * day + 10 * hour),
    endTime: new Date(midnight + n * day + 11 * hour),
  }));
  await open(business, {
    yoga: {
      type: 'recurring',
      recurringOptions: { eventMaxCapacity: null, bookableItems: classes },
      bookableItemFilters: [
        { ...newItemFilter('odd'), name: 'Odd' },
        { ...newItemFilter('none'), name: 'Beginners' },
      ],
    },
    elsewhere: { availableAt: 'nowhere' },
    full: { type: 'event', eventOptions: { ...newBookable().eventOptions, full: true } },
  });

  const anna = await person('member', { at: '#/groups' });
  await anna.tap('Classes');
  await anna.isAt('#/groups/studio');
  await anna.see('yoga');
  const rows = anna.page.locator('app-list-row').filter({ visible: true });
  // `elsewhere` is missing because its location isn't the one in Tokyo, while an event that is
  // full stays in the list.
  assert.deepEqual(await rows.locator('h3').allInnerTexts(), ['full', 'yoga']);
  const { uid } = business.accounts.find('member1@example.com')!;
  const [, item] = classes;
  const mine = {
    id: 'mine',
    uid,
    bookableId: 'yoga',
    bookable: { ...newBookable(), id: 'yoga', name: 'yoga', type: 'recurring' },
    number: 1,
    bookableItemId: 'c1',
    bookableItem: item,
    startTime: item!.startTime,
    endTime: item!.endTime,
  };
  // The member's own copies tell the page what is booked: Class 1 is confirmed, and Class 0 was
  // cancelled.
  await business.documents.write([
    { type: 'set', path: `users/${uid}/bookings/mine`, data: { ...mine, status: 'confirmed' } },
    { type: 'set', path: `users/${uid}/bookings/old`, data: { ...mine, id: 'old', bookableItemId: 'c0', status: 'cancelled' } },
  ]);

  await anna.tap('yoga');
  await anna.isAt('#/groups/studio/yoga');
  await anna.see('Booked.');
  const listed = () => anna.page.locator('app-item-choices strong').allInnerTexts();
  // Ten of the twelve are listed at first; the last two come with "More".
  assert.deepEqual(await listed(), classes.slice(0, 10).map(({ name }) => name)); // prettier-ignore
  await anna.tap('More');
  await anna.see('Class 11.');
  await anna.readsSlowly();
  await anna.tap('Continue');
  const note = anna.page.locator('ion-toast').filter({ hasText: 'Please choose a class first.' });
  await note.waitFor();
  await anna.tap('Class 10.');
  // The note has to go once a class is chosen, even for somebody who is given long to read it.
  await note.waitFor({ state: 'detached' });
  // No class carries this filter, so the list is empty and has to say so.
  await anna.tap('Beginners');
  await anna.see('There is nothing of this kind at the moment.');
  await anna.tap('Show all');
  await anna.see('Class 10.');
  await anna.tap('Odd');
  // Class 10 is chosen but hidden by the filter from here on.
  await anna.seeNoMore('Class 10.');
  assert.deepEqual(await listed(), ['Class 1.', 'Class 3.', 'Class 5.', 'Class 7.', 'Class 9.', 'Class 11.']);
  await anna.tap('Class 3.');
  await anna.tap('Continue');
  // The hidden choice still counts. The address has the two in the order of their dates, though
  // Class 10 was picked first.
  await anna.page.waitForURL(/#\/bookables\/yoga\/multiple\/newbooking\?items=c3,c10$/);
  await anna.page.goBack();
  // Going back finds the choice as it was left.
  await anna.page.getByRole('checkbox', { name: /Class 3\./, checked: true }).waitFor();

  await anna.open('#/bookables/yoga');
  await anna.see('Booked.');
  // A class that is booked already isn't chosen again: the press opens the booking.
  await anna.tap('Class 1.');
  await anna.isAt('#/booking-details?id=mine');
});

journey('a guest who wants to book reads why they sign in, and finds what they chose by the arrow', async ({ business, person }) => {
  const startTime = new Date(Date.now() + 48 * 3_600_000);
  const morning = { ...newClassItem('morning'), name: 'Morning yoga', startTime, endTime: startTime };
  await open(business, { yoga: { type: 'recurring', recurringOptions: { eventMaxCapacity: null, bookableItems: [morning] } } });
  const guest = await person('guest', { at: '#/bookables/yoga' });
  await guest.tap('Morning yoga');
  await guest.tap('Continue');
  await guest.isAt('#/sign');
  await guest.see('To book Morning yoga, please sign in or sign up.');
  await guest.tap('Back');
  await guest.isAt('#/bookables/yoga');
  // The choice has outlived the way to the sign-in page and back.
  await guest.page.getByRole('checkbox', { name: /Morning yoga/, checked: true }).waitFor();
  // Who comes to the door by themselves isn't told of it again
  await guest.open('#/sign');
  await guest.see('Good to see you');
  await guest.seeNoMore('To book Morning yoga');

  // The arrow is there after the sign-up, too
  await guest.open('#/bookables/yoga');
  await guest.tap('Morning yoga');
  await guest.tap('Continue');
  await guest.tap('Sign up');
  const answers = {
    Email: 'gerda@example.com',
    'First name': 'Gerda',
    'Last name': 'Klein',
    Password: 'roses1',
    'Confirm password': 'roses1',
  };
  for (const [label, text] of Object.entries(answers)) await guest.fill(label, text);
  await guest.tap('Sign up');
  // After signing up the guest goes on to the form for the class chosen before, without choosing
  // again.
  await guest.isAt('#/bookables/yoga/morning/newbooking');
  await guest.tap('Back');
  await guest.isAt('#/bookables/yoga');

  const friend = await person('guest', { at: '#/bookables/yoga/morning/newbooking' });
  // The friend came by a link and has chosen nothing on a list, so the class isn't named here.
  await friend.see('To book, please sign in or sign up.');
  await friend.tap('Back');
  await friend.isAt('#/bookables/yoga');
  await friend.see('Morning yoga');
});

journey('a member far away picks a time, on their own clocks or on those of the place', async ({ business, person }) => {
  const { ongoingOptions } = newBookable();
  // Two items are offered, so the page can't pick for the member and has to ask.
  const talk = { id: 'talk', name: 'talk', price: 0, bookingLength: 1 };
  await open(business, {
    advice: { type: 'ongoing', ongoingOptions: { ...ongoingOptions, baseIntervalMins: 60, limitWeeks: 1, bookableItems: [talk, { ...talk, id: 'walk', name: 'walk' }] } }, // prettier-ignore
  });
  const anna = await person('member', { at: '#/bookables', zone: 'Europe/Istanbul' });
  await anna.tap('advice');
  await anna.see('Please choose one.');
  await anna.tap('talk');
  await anna.tap('Continue');

  await anna.see('These are times in Tokyo, where it takes place.');
  // The place is open day and night, so a day that begins later has been cut on other clocks
  const tomorrow = anna.page.locator('section').nth(1);
  // Reads the times anew on each call, as the buttons change with the clocks. The first section is
  // today, whose times depend on the hour at which this runs, so the second one is used.
  const times = () => tomorrow.locator('.times ion-button').allInnerTexts();
  const morning = ['00:00', '01:00', '02:00', '03:00', '04:00', '05:00'];
  assert.deepEqual(await times(), morning);
  await anna.tap('Show times in Istanbul');
  await anna.see('These are times in Istanbul, as on this device.');
  // Istanbul is six hours behind Tokyo. If Tokyo's day had merely been relabelled, it would begin
  // at 18:00; beginning at 00:00 shows that the days were divided again.
  assert.deepEqual(await times(), morning);
  // Six times are shown at first, up to 05:00, so 11:00 has to be unfolded.
  await tomorrow.getByRole('button', { name: /^More times/ }).click();
  await tomorrow.getByRole('button', { name: '11:00' }).click();
  await anna.page.waitForURL(/newbooking/);
  // The address holds a moment in time, not a clock reading, so it is turned back into Istanbul's
  // time to compare. Everything after `date=` is taken, which needs the date to come last.
  const chosen = new Date(decodeURIComponent(anna.page.url().split('date=')[1]!));
  assert.equal(chosen.toLocaleTimeString('en-GB', { timeZone: 'Europe/Istanbul' }), '11:00:00');

  await anna.open('#/bookable/select-time?bookableId=gone&itemId=talk');
  await anna.see('This is no longer here');
});

journey('staff keep bookables in collections', async ({ business, person }) => {
  await open(business, { yoga: {}, advice: { index: 1 } });
  const staff = await person('staff', { at: '#/bookableGroupsManager' });
  await staff.tap('classes');
  await staff.see('advice');
  await staff.tap('Reorder');
  await staff.tap('Settings');
  await staff.fill('Name', 'Courses');
  await staff.tap('Save');
  await staff.see('Saved collection');
  // The new name has reached the store, not just the page.
  assert.equal(business.documents.read(`${bookableGroupsPath}/studio`)!['name'], 'Courses');
  await staff.tap('yoga');
  await staff.isAt('#/bookables/manager/yoga');
});
