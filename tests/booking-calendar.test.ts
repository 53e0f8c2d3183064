/*
 * Staff work through one day of the booking calendar in a browser, from reading who comes to
 * booking a customer in. Two appointment calendars are stored first, then bookings are written
 * while the page is open, and the page has to take them in without a reload. Every time is derived
 * from one Monday in Sydney, so the order within that day matters: the booking at 11:00 bounds the
 * placeholder and later collides with the new booking. The placeholder is deleted before that, so
 * that the collision is with the booking alone.
 */
import assert from 'node:assert/strict';
import { bookablesPath, newAppointmentItem, newBookable, placeholdersPath } from '#domain/bookables';
import { dateText, dayjs } from '#domain/dates';
import { locationsPath } from '#domain/locations';
import { newLocation } from '#domain/new-location';
import { firstLocation } from '../server/seed/documents.ts';
import { journey } from './browser.ts';
import { put } from './business.ts';

const zone = 'Australia/Sydney';

journey('staff see who comes, block time out, and book a customer in', async ({ business, person }) => {
  const { documents } = business.business;
  // By noon it is still that day when the clocks change in between
  const monday = dayjs().tz(zone).startOf('week').hour(12).add(8, 'day');
  // Hours are set on Sydney's midnight of that Monday, so `at(9)` is 09:00 there wherever the test
  // runs. The Monday lies in the week after this one, which is why the calendar is moved on once
  // with "Next".
  const at = (hour: number, minute = 0) =>
    dayjs
      .tz(`${monday.format('YYYY-MM-DD')}T00:00`, zone)
      .hour(hour)
      .minute(minute)
      .toDate();
  const calendar = (id: string, index: number) => {
    const bookable = { ...newBookable(), id, index, name: id, type: 'ongoing' as const, availableAt: firstLocation };
    const bookableItems = [{ ...newAppointmentItem('short'), name: 'Half an hour' }];
    return { ...bookable, ongoingOptions: { ...bookable.ongoingOptions, bookableItems } };
  };
  // Without a location, it takes place at the first
  const [massage, hair] = [calendar('Massage', 0), { ...calendar('Hair', 1), availableAt: null }];
  await documents.write([massage, hair].map((data) => ({ type: 'set', path: `${bookablesPath}/${data.id}`, data })));

  const sam = await person('staff', { at: '#/bookings/summary', width: 1280, zone });
  await sam.tap('Next');
  const booking = {
    id: 'b',
    uid: null,
    firstName: 'anna',
    lastName: 'bell',
    location: firstLocation,
    status: 'confirmed',
    number: 1,
    bookable: massage,
    bookableId: 'Massage',
    bookableItem: massage.ongoingOptions.bookableItems[0],
    bookableItemId: 'short',
    startTime: at(11),
    endTime: at(11, 30),
  };
  // The same person's details with another first name and a status that still waits for an answer,
  // which the calendar marks with "To confirm".
  const asked = { ...booking, id: 'asked', firstName: 'kim', status: 'request', startTime: at(15), endTime: at(15, 30) };
  await documents.write([booking, asked].map((data) => ({ type: 'set', path: `bookings/${data.id}`, data })));
  await sam.see('Massage (Anna Bell)');
  await sam.see('To confirm: Massage (Kim Bell)');
  const away = { ...massage, id: 'Sauna', name: 'Sauna', availableAt: 'city' };
  const there = { ...asked, bookable: away, bookableId: 'Sauna', location: 'city' };
  // Three bookings at the other location, of which one is counted: `sure` is confirmed already,
  // and `late` is marked `inVain`.
  await documents.write([
    put(`${locationsPath}/city`, { ...newLocation(), name: 'City' }),
    put(`${bookablesPath}/Sauna`, away),
    put('bookings/there', { ...there, id: 'there' }),
    put('bookings/sure', { ...there, id: 'sure', status: 'confirmed', startTime: at(9), endTime: at(9, 30) }),
    put('bookings/late', { ...there, id: 'late', inVain: true }),
  ]);
  await sam.see('City: 1');
  // With the one open request confirmed, nothing is left to count and the label goes.
  await documents.write([{ type: 'merge', path: 'bookings/there', data: { status: 'confirmed' } }]);
  await sam.seeNoMore('City: 1');
  await sam.tap('Settings');
  await sam.tap('Hair');
  await sam.seeNoMore('Massage (Anna Bell)');
  await sam.tap('Massage');
  await sam.tap('Adaptive');
  await sam.page.keyboard.press('Escape');

  await sam.tap('Free at 09:30');
  await sam.tap('Add placeholder');
  await sam.see('Blocked out');
  const [placeholder] = documents.query({ collection: placeholdersPath, where: [], order: [] });
  // The press at 09:30 blocks out the whole free stretch around it, from 09:00 until Anna Bell's
  // booking at 11:00.
  assert.partialDeepStrictEqual(placeholder, { bookable: 'Massage', start: at(9), end: at(11) });
  await sam.tap('Blocked out');
  await sam.tap('Delete');
  await sam.seeNoMore('Blocked out');
  await sam.tap('Recalculate');
  await sam.seeNoMore('Recalculate');

  // Half an hour from 10:45 lasts until 11:15 and runs into the booking at 11:00. The calendar
  // offers the time, the booking is refused at first, and staff may override that.
  await sam.tap('Free at 10:45');
  await sam.tap('Add booking');
  await sam.tap('Half an hour');
  await sam.tap('Book now');
  await sam.see('The time you selected is no longer available.');
  await sam.tap('Ignore and book');
  await sam.tap('Review');
  // The time picked in the calendar has been kept up to the checkout.
  await sam.see(`${dateText(monday.toDate(), zone, 'day')}, 10:45 AM`);
  await sam.isAt('#/pos?mode=checkout');
  // One step back at a time: from the checkout to the choice of the customer, then to the
  // calendar.
  await sam.page.goBack();
  await sam.isAt('#/pos?mode=user');
  await sam.page.goBack();
  await sam.tap('Massage (Anna Bell)');
  await sam.isAt('#/staffDetailBooking?id=b');
});
