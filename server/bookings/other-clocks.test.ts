/*
 * Checks that stored times are shifted so that clocks go on reading the same when a location's
 * time zone is corrected or a bookable moves to a location in another zone. `weekOf` fills a
 * studio with classes, a festival, an appointment and a holiday, and adds `classes` and `diary`,
 * which read the documents afresh on each call. The first two tests keep a diary as UTC shows it,
 * make the change, wait for `done`, and expect the same diary on the new clocks. The last one
 * starts from a plain studio and follows what members are told and which location their bookings
 * name.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type BookableRecord, bookablesPath, itemsOf, newBookable, newPlaceholder, newRule, placeholdersPath } from '#domain/bookables';
import type { Data } from '#domain/documents';
import { locationsPath } from '#domain/locations';
import { newLocation } from '#domain/new-location';
import { shownAt } from '#domain/time-zones';
import { put } from '../../tests/business.ts';
import { openStudio } from '../../tests/open-studio.ts';
import { hour, later } from '../../tests/studio.ts';
import { firstLocation } from '../seed/documents.ts';

const day = 24 * hour;
/**
 * Milliseconds from `later`, which is Wednesday, 9 January 2030, 18:00 UTC. Negative ones lie
 * before it.
 */
const after = (time: number) => new Date(later.getTime() + time);
const [newYork, tokyo] = ['America/New_York', 'Asia/Tokyo'];

/** A class every Monday and Thursday at six, a festival, and a calendar with an appointment at three and a holiday. All in UTC. */
async function weekOf() {
  // Not `await using`: the caller disposes of the business, and doing it here would close it
  // before a test has read anything.
  const business = await openStudio();
  const { change, done, documents, call } = business;
  const monday = newRule('rule', '18:0');
  // Positions 1 and 4 are Monday and Thursday, so the list of days begins with Sunday.
  const days = monday.days.map(({ day: name }, n) => ({ day: name, selected: n === 1 || n === 4 }));
  await change('yoga', ['recurranceConfigs', [{ ...monday, name: 'Evening', days }]], ['availableAt', firstLocation]);
  await change('advice', ['availableAt', firstLocation]);
  // 18:00 less three hours and less two: the appointment lasts from 15:00 to 16:00.
  const [start, end] = [after(-3 * hour), after(-2 * hour)];
  const appointment = { bookableId: 'advice', bookableItemId: 'talk', status: 'confirmed', number: 1, startTime: start, endTime: end };
  // The type `ongoing` is what makes `diaryOn` shift a booking itself. The ticket and the place in
  // the class carry other types below, and follow what they have booked.
  const visit = { uid: 'anna', bookable: { type: 'ongoing' }, bookableItem: { price: 0 }, location: firstLocation, ...appointment };
  const festival = { ...newBookable(), name: 'festival', type: 'event', availableAt: firstLocation };
  await documents.write([
    put('bookings/visit', visit),
    put('users/anna/bookings/visit', visit),
    put('bookings/over', { ...visit, startTime: after(-3 * day), endTime: after(-3 * day + hour) }),
    put(`${placeholdersPath}/holiday`, newPlaceholder('advice', { start: after(-7 * day), end: after(7 * day) })),
    put(`${bookablesPath}/festival`, {
      ...festival,
      eventOptions: { startTime: later, endTime: after(hour), bookableItems: [{ id: 'ticket', name: 'ticket', price: 0 }] },
    }),
    put('bookings/ticket', { ...visit, bookableId: 'festival', bookableItemId: 'ticket', bookable: festival, startTime: later }),
    put('bookings/eight', { ...visit, bookableId: 'yoga', bookableItemId: 'mon', bookable: { type: 'recurring' }, startTime: later }),
  ]);
  // This only schedules the job that adds the dates of the weekly rule, so `done` has to come
  // before the classes are read.
  await call('stripeExpressApp/bookables/update', {}, await business.owner());
  await done();

  // Leaves month, day, hour and minute: 2030-01-09T18:00:00.000Z becomes 01-09T18:00.
  const shown = (time: Date, zone: string) => shownAt(time, zone).toISOString().slice(5, 16);
  const read = (path: string): Data => documents.read(path)!;
  return Object.assign(business, {
    classes: () => itemsOf(read(`${bookablesPath}/yoga`) as BookableRecord),
    /** What stands in the diary, as the clocks of a zone show it. */
    diary: (zone: string) => ({
      classes: itemsOf(read(`${bookablesPath}/yoga`) as BookableRecord).map(({ id, startTime }) => `${id} ${shown(startTime!, zone)}`),
      festival: shown(read(`${bookablesPath}/festival`)['eventOptions'].startTime, zone),
      booked: ['visit', 'ticket', 'eight'].map((id) => shown(read(`bookings/${id}`)['startTime'], zone)),
      holiday: shown(read(`${placeholdersPath}/holiday`)['end'], zone),
    }),
  });
}

test('whatever is still to come keeps its time of day when the clocks of its location are corrected', async () => {
  await using business = await weekOf();
  const { classes, diary, documents, done } = business;
  const before = diary('UTC');
  // Two empty diaries would be equal as well, so the number of classes is pinned first.
  assert.equal(before.classes.length, 13);
  const correct = async (openingHoursTz: string) => {
    await documents.write([{ type: 'merge', path: `${locationsPath}/${firstLocation}`, data: { openingHoursTz } }]);
    await done();
  };
  // Each round starts on the clocks that the last one left. A class at 18:00 UTC moves to 23:00
  // UTC for New York, then to 17:00 UTC for Berlin, and back to 23:00 UTC.
  for (const zone of [newYork, 'Europe/Berlin', newYork]) {
    await correct(zone);
    assert.deepEqual(diary(zone), before, zone);
  }
  assert.deepEqual(documents.read('bookings/over')!['startTime'], after(-3 * day), 'what is over stays');
  // The holiday has begun already, so only its end is shifted, which the diary has compared.
  assert.deepEqual(documents.read(`${placeholdersPath}/holiday`)!['start'], after(-7 * day));
  // New York was the last zone of the loop. The place in the class is listed too, though `diaryOn`
  // passes over it.
  for (const path of ['bookings/visit', 'users/anna/bookings/visit', 'bookings/eight']) {
    assert.equal(documents.read(path)!['locationTimezone'], newYork, 'the clocks on which members read it');
  }

  // What earlier versions have made twice stays as many
  const twice = classes().map((item, n) => ({ ...item, id: `twice${n}`, startTime: new Date(item.startTime!.getTime() + 5 * hour) }));
  // A class at six gets a second one at eleven on the same evening, which makes 26 of 13.
  await business.change('yoga', ['recurringOptions.bookableItems', [...classes(), ...twice]]);
  await correct('Europe/Berlin');
  assert.equal(classes().length, 26);
});

test('a bookable that moves to a location with other clocks takes its times along', async () => {
  await using business = await weekOf();
  const { change, classes, diary, documents, done } = business;
  const before = diary('UTC');
  await documents.write([put(`${locationsPath}/harbour`, { ...newLocation(tokyo), name: 'Harbour' })]);
  const [first, ...others] = classes();
  // the editor of today moves the times itself, that of yesterday doesn't
  const moved = { ...first!, startTime: new Date('2030-01-07T09:00Z'), endTime: new Date('2030-01-07T10:00Z') };
  // 09:00 UTC is 18:00 in Tokyo, so the first date arrives shifted and would be nine hours off if
  // it were shifted again. The others arrive as they were stored, and the guard has to shift them.
  await change('yoga', ['availableAt', 'harbour'], ['recurringOptions.bookableItems', [moved, ...others]]);
  for (const id of ['advice', 'festival']) await change(id, ['availableAt', 'harbour']);
  await done();
  // Equal on the clocks, though each moment is nine hours earlier than before.
  assert.deepEqual(diary(tokyo), before);
});

test('members hear where they are to come, and what is over stays where it was', async () => {
  await using business = await openStudio();
  const { booking, change, documents, news, store } = business;
  const anna = await business.member();
  // The same clocks as at the first location: no time changes, and the news is about the place
  // alone.
  await documents.write([put(`${locationsPath}/harbour`, { ...newLocation('UTC'), name: 'Harbour' })]);
  for (const id of ['yoga', 'advice']) await change(id, ['availableAt', firstLocation], ['inappPayment', 'optional']);
  const visits = [
    await store(anna, booking(anna)),
    await store(anna, booking(anna, { bookableId: 'advice', bookableItemId: 'talk', bookableItem: { price: 0 }, startTime: later })),
  ];
  await documents.write([put('bookings/over', { ...visits[1], startTime: after(-5 * day), endTime: after(-5 * day + hour) })]);
  const places = () => [...visits.map(({ id }) => id), 'over'].map((id) => documents.read(`bookings/${id}`)!['location']);
  // Takes the messages about the bookings themselves out of the way, so that the next call returns
  // only those about the move.
  await news();

  for (const id of ['yoga', 'advice']) await change(id, ['availableAt', 'harbour']);
  const said = (place: string) =>
    ['advice - talk', 'yoga - mon'].map((what) => `${what} takes place at ${place} now: Wed 9 Jan, 6:00 PM (7:00 PM)`);
  assert.deepEqual((await news()).sort(), said('Harbour'));
  assert.deepEqual(places(), ['harbour', 'harbour', firstLocation]);

  // Both bookables still name the harbour. Once it is gone they stand at the first location, and
  // members hear of that like of any other move.
  await documents.write([{ type: 'delete', path: `${locationsPath}/harbour` }]);
  assert.deepEqual((await news()).sort(), said(documents.read(`${locationsPath}/${firstLocation}`)!['name']));
  assert.deepEqual(places(), [firstLocation, firstLocation, firstLocation]);

  // The stored moment goes from 18:00 to 09:00 UTC, but a member reads six o'clock before and
  // after.
  await documents.write([{ type: 'merge', path: `${locationsPath}/${firstLocation}`, data: { openingHoursTz: tokyo } }]);
  assert.deepEqual(await news(), [], 'they still come at six');
});
