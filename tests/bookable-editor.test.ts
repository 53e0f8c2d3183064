/*
 * Staff set up, edit and merge bookables in a browser, and what ends up in the document store is
 * compared with what they did on the page. A journey opens a page as a person, presses what is
 * labelled there, and reads the store through the helpers below. Where the store changes after the
 * page has answered, the check sits in `until`, which tries again. The first two journeys build
 * one bookable through the form and find it as the first one stored. The merge journey writes its
 * own and reads them by path, as it needs several.
 */
import assert from 'node:assert/strict';
import { type BookableItem, type BookableRecord, bookableGroupsPath, bookablesPath, newBookable, newClassItem } from '#domain/bookables';
import type { Data } from '#domain/documents';
import { shownAt } from '#domain/time-zones';
import { journey } from './browser.ts';
import { type OpenBusiness, until } from './person.ts';

/**
 * Without a filter or an order the first bookable is the right one only while there is a single
 * one. It is undefined until staff have added it, and each call asks the store again, so `until`
 * can wait on it.
 */
const stored = ({ documents }: OpenBusiness) =>
  documents.query({ collection: bookablesPath, where: [], order: [] })[0] as unknown as BookableRecord | undefined;

/** "Mon 18:0" on the location's clocks, which aren't those of the device. */
const shown = (time: Date) => {
  // The result carries Sydney's clock in its UTC fields, so it has to be read with the `getUTC`
  // getters; `getHours` would add the zone of the machine that runs the test. Nothing is padded,
  // so 9:05 would read "9:5".
  const at = shownAt(time, 'Australia/Sydney');
  return `${['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'][at.getUTCDay()]} ${at.getUTCHours()}:${at.getUTCMinutes()}`;
};
/**
 * Nothing stored yet counts as no dates, so that a check can run before the first save.
 */
const datesOf = (bookable?: BookableRecord): BookableItem[] => bookable?.recurringOptions.bookableItems ?? [];
/**
 * Twelve dates on two weekdays shrink to two entries, so a date left at an old time shows up as an
 * extra one. The order is that of the text, not of the week: "Fri" comes before "Mon".
 */
const times = (bookable?: BookableRecord) => [...new Set(datesOf(bookable).map(({ startTime }) => shown(startTime!)))].sort();

journey('staff set up a class for twice a week, and move it with its bookings', async ({ business, person }) => {
  // The device is in Berlin and the place in Sydney. If 18:00 were taken as the device's time, the
  // stored dates wouldn't read "Mon 18:0" in Sydney.
  const sam = await person('staff', { at: '#/bookables/manager/add', zone: 'Europe/Berlin' });
  await sam.tap('Type');
  await sam.tap('Class');
  await sam.fill('Name', 'Yoga');
  await sam.tap('Weekly');
  await sam.tap('Add weekly class');
  await sam.tap('Monday');
  await sam.tap('Thursday');
  await sam.fill('Time', '18:00');
  await sam.fill('Capacity', '10');
  // Two weekdays over six weeks: 2 × 6 = 12.
  await sam.see('12 classes in the next 6 weeks');
  await sam.tap('Add');
  await sam.tap('Add bookable');
  await sam.see('Added bookable');
  await sam.tap('Classes');
  // `nth` counts from zero, so this waits for an eleventh visible line before the store is read.
  const lines = sam.page.getByText(/6:00 PM - 7:00 PM/).filter({ visible: true });
  await lines.nth(10).waitFor();
  assert.deepEqual([datesOf(stored(business)).length, times(stored(business))], [12, ['Mon 18:0', 'Thu 18:0']]);

  // Somebody books while a colleague has the rule open
  const { id, ...yoga } = stored(business)!;
  // The third date stands for any of them; the cast holds because twelve have just been counted.
  const [, , booked] = yoga.recurringOptions.bookableItems as [BookableItem, BookableItem, BookableItem];
  await sam.tap('Weekly');
  await sam.tap('Yoga - 18:00');
  await sam.fill('Time', '19:30');
  // The booking goes straight to the store, as one made elsewhere would. It holds the bookable and
  // the date as they were before the edit, with 18:00 and not the 19:30 that is typed in the open
  // form.
  const booking = {
    bookableId: id,
    bookableItemId: booked.id,
    status: 'confirmed',
    number: 4,
    bookable: { ...yoga, id },
    bookableItem: booked,
  };
  const time = { startTime: booked.startTime, endTime: booked.endTime };
  await business.documents.write([{ type: 'set', path: `bookings/four`, data: { id: 'four', ...booking, ...time } }]);
  // Looked up by id, because the time of this date is about to change and its id must not.
  const itsNumber = () => datesOf(stored(business)).find((item) => item.id === booked.id)?.number;
  // The four people have to be counted on the date before "Done" is pressed, or there would be
  // nobody to warn about.
  await until(() => itsNumber() === 4);
  await sam.tap('Done');
  await sam.see('4 people have booked them.');
  await sam.tap('Reconcile old items');
  await sam.tap('Save');
  await sam.see('Saved bookable');
  // Exactly two entries: no date has stayed behind at 18:00, not even the one that is booked.
  assert.deepEqual(times(stored(business)), ['Mon 19:30', 'Thu 19:30']);
  assert.equal(itsNumber(), 4);

  await sam.tap('Yoga - 19:30');
  await sam.tap('Delete');
  // The rule goes and its dates stay, which is why the list is still long further down and no date
  // in it names a rule.
  await sam.tap('Delete rule only');
  await sam.tap('Classes');
  await sam.tap('Add Class');
  await sam.fill('Start time', '2030-05-06T09:00');
  await sam.fill('Duration (mins)', '45');
  // The start is moved after the length is set, and the end has to follow: 10:00 and 45 minutes
  // make 10:45.
  await sam.fill('Start time', '2030-05-07T10:00');
  await sam.see('until Tue 7 May 2030, 10:45 AM AEST');
  await sam.see(/^Add$/);
  await sam.fill('Number', '3');
  // With more than one to make, "Add" gives way to "Generate 3". The pattern is anchored so that
  // longer labels such as "Add Class" don't match.
  await sam.seeNoMore(/^Add$/);
  await sam.tap('Generate 3');
  await sam.tap('Save');
  // The twelve from before and the three new ones make 15, so more than 14 means that the save has
  // arrived.
  await until(() => datesOf(stored(business)).length > 14);
  // Sydney is ten hours ahead of UTC in May, so 10:00 there is hour 00 of the same day. The three
  // dates lie a week apart: the 7th, the 14th and the 21st.
  assert.deepEqual(datesOf(stored(business)).slice(-3).map(({ startTime }) => startTime!.toISOString().slice(0, 13)), ['2030-05-07T00', '2030-05-14T00', '2030-05-21T00']); // prettier-ignore
  assert.ok(datesOf(stored(business)).every(({ configId }) => !configId));

  // By hand first, then every week: what was added here is known again when it comes back
  await sam.tap('Tue 7 May 2030, 10:00 AM - 10:45 AM');
  await sam.tap('Convert to weekly rule');
  await sam.tap('Convert');
  await sam.tap('Save');
  // The earlier rule was deleted, so a single one here is the converted one.
  await until(() => stored(business)!.recurranceConfigs.length === 1);
  await sam.tap('Weekly');
  await sam.tap('Yoga - 10:00');
  await sam.tap('Friday');
  await sam.tap('Done');
  await sam.tap('Save');
  await until(() => times(stored(business)).includes('Fri 10:0'));
  const [rule] = stored(business)!.recurranceConfigs;
  // The days begin with Sunday: places 2 and 5 are Tuesday, from the date that was converted, and
  // Friday, added by hand.
  assert.deepEqual(rule!.days.map(({ selected }) => selected), [false, false, true, false, false, true, false]); // prettier-ignore
});

journey('staff set up a calendar with a pause, and an appointment in two parts', async ({ business, person }) => {
  const sam = await person('staff', { at: '#/bookables/manager/add', width: 1280 });
  await sam.tap('Type');
  await sam.tap('Calendar');
  await sam.fill('Name', 'Hair');
  await sam.tap('Appointments');
  await sam.tap('Add Appointment');
  await sam.fill('Title', 'Colour');
  await sam.tap('Split gap');
  await sam.tap('45 mins');
  await sam.tap('Split length');
  await sam.tap('15 mins');
  await sam.seeNoMore('Post prep');
  await sam.tap('Add');
  await sam.tap('Settings');
  await sam.tap('Unavailabilities');
  await sam.tap('Add Unavailability');
  await sam.fill('Name', 'Lunch');
  await sam.tap('Day');
  await sam.tap('monday');
  await sam.fill('Starts at', '12:00');
  await sam.tap('Add');
  // No length was entered, so the 60 minutes are what the form starts with.
  await sam.see('monday 12:00, 60 mins');
  await sam.tap('Done');
  await sam.tap('Add bookable');
  await sam.see('Added bookable');

  // Empty until the free times have been worked out, which happens after the bookable is added.
  const free = () => stored(business)?.ongoingOptions.bookableItems[0]?.availableTimes ?? [];
  await until(() => free().length > 0);
  // Keeps Mondays from 10:00 to 13:59, with the weeks folded into one. From 10:30 the parts are
  // 10:30 to 11:00 and 11:45 to 12:00, which just ends before lunch. From 11:30 the second part
  // would be 12:45 to 13:00, still in lunch: a gap of 45 minutes can't hold a lunch of 60.
  const mondays = [...new Set(free().map(shown))].filter((time) => /^Mon 1[0-3]:/.test(time));
  // Half an hour, three quarters in between, and a quarter: lunch may lie in the gap only as far as it is as long
  assert.deepEqual(mondays, ['Mon 10:0', 'Mon 10:15', 'Mon 10:30', 'Mon 13:0', 'Mon 13:15', 'Mon 13:30', 'Mon 13:45']);

  // With thousands of free times in it
  await sam.tap('Appointments');
  await sam.tap('Colour');
  await sam.fill('Price', '80');
  await sam.tap('Done');
  await sam.see('price: $80');
  await sam.tap('Restrict');
  await sam.fill('No booking within (mins)', '90');
  await sam.tap('Save');
  await sam.see('Saved bookable');
  assert.ok(free().length, 'saving leaves what the backend has worked out');
  const history = () => business.documents.query({ collection: 'trackedChanges', where: [], order: [] });
  await until(() => history().length > 1);
  // The pattern includes the opening bracket, so it is a stored list that fails here and not the
  // mere name of the field.
  assert.doesNotMatch(JSON.stringify(history()), /"availableTimes":\[/, 'the history would be huge with them');
});

journey('two classes are merged: everybody keeps the date that they have booked, and who is paying for one pays nothing', async (start) => {
  const { business, person } = start;
  const { documents } = business;
  const set = (path: string, data: Data) => ({ type: 'set', path, data }) as const;
  // Rounds up to the next full hour before adding days: at 14:20, two days ahead is 15:00 the day
  // after tomorrow.
  const inDays = (days: number) => new Date(Math.ceil(Date.now() / 3_600_000) * 3_600_000 + days * 24 * 3_600_000);
  const date = (id: string, days: number) => ({ ...newClassItem(id), name: id, price: 20, startTime: inDays(days), endTime: inDays(days) });
  const classOf = (id: string, bookableItems: BookableItem[]) => {
    const its = { ...newBookable(), id, name: id, type: 'recurring', group: 'all', recurringOptions: { bookableItems } };
    return set(`${bookablesPath}/${id}`, its);
  };
  const booking = (bookableId: string, item: BookableItem) => {
    const { id: bookableItemId, startTime, endTime } = item;
    const its = { bookableId, bookableItemId, bookableItem: item, startTime, endTime, number: 1, status: 'confirmed' };
    // A booking is stored under the id of its date, so `bookings/late` is the one for `late`,
    // whichever bookable that belongs to.
    return set(`bookings/${bookableItemId}`, { id: bookableItemId, uid: null, ...its });
  };
  const [early, empty, late] = [date('early', 2), date('empty', 3), date('late', 4)];
  // A duplicate whose times were changed has the ids of its original
  const moved = { ...date('empty', 5), name: 'moved' };
  // Both classes now have a date with the id `empty`, and only Yoga's is booked. Merging has to
  // keep the two apart.
  await documents.write([
    set(`${bookableGroupsPath}/all`, { id: 'all', name: 'All', index: 0 }),
    classOf('Pilates', [early, empty]),
    classOf('Yoga', [late, moved]),
    booking('Pilates', early),
    booking('Yoga', late),
    booking('Yoga', moved),
  ]);
  await until(() => documents.read(`${bookablesPath}/Pilates`)!['recurringOptions'].bookableItems[0].number === 1);
  // Anna gets as far as the payment and stops there. Her second press on "Pay $20" comes after the
  // merge.
  const anna = await person('member', { at: '#/bookables/Yoga/late/newbooking' });
  await anna.tap('Pay $20');
  await anna.tap('Works');

  const sam = await person('staff', { at: '#/bookables/manager?collectionId=all', width: 1280 });
  await sam.tap('Reorder');
  await sam.page.getByRole('button', { name: 'Merge' }).last().click();
  await sam.see('Select a bookable to merge "Yoga" into;');
  await sam.tap('Pilates');
  await sam.tap('Merge and delete');
  await sam.see('Merged and deleted');
  await until(() => documents.read('bookings/late')!['bookableId'] === 'Pilates');
  // `late` keeps its id. Yoga's `empty` would clash with the one in Pilates, so it gets the name
  // of its old class added.
  assert.deepEqual(
    datesOf(documents.read(`${bookablesPath}/Pilates`) as BookableRecord).map(({ id }) => id),
    ['early', 'empty', 'late', 'empty-Yoga'],
  );
  // The booking stays at its own path, but has to point to the new id; with the old one it would
  // mean the empty date in Pilates.
  await until(() => documents.read('bookings/empty')!['bookableItemId'] === 'empty-Yoga');
  await anna.tap('Pay $20');
  await anna.see("This can't be booked any more.");
  await anna.expectProblem(/can't be booked any more/);
  // Still the three from the start: Anna's press has made no fourth.
  assert.equal(documents.query({ collection: 'bookings', where: [], order: [] }).length, 3);

  // What is no class has no dates for them
  await documents.write([set(`${bookablesPath}/Party`, { ...newBookable(), id: 'Party', name: 'Party', type: 'event', group: 'all' })]);
  await sam.see('Party');
  await sam.page.getByRole('button', { name: 'Merge' }).first().click();
  await sam.see('Select a bookable to merge "Party" into;');
  await sam.tap('Pilates');
  await sam.tap('Merge and delete');
  // Three bookings of one person each. Going back leaves them as they are, so the merge is begun
  // again from its first step.
  await sam.see('3 people have booked');
  await sam.tap('Go back');
  await sam.page.getByRole('button', { name: 'Merge' }).first().click();
  await sam.tap('Pilates');
  await sam.tap('Merge and delete');
  await sam.tap('Cancel for all');
  await sam.see('Left for you to do');
  await sam.tap('OK');
  await sam.see('Merged and deleted');
  // The bookable that stays keeps its id but takes on the type of the one merged into it.
  assert.equal(documents.read(`${bookablesPath}/Pilates`)!['type'], 'event');
  await until(() => ['early', 'late'].every((id) => documents.read(`bookings/${id}`)!['status'] === 'cancelled'));
});
