/*
 * Checks which starting times freeTimes offers between two moments. Each case combines a wanted
 * item with a calendar of opening hours, pauses, blocked times and bookings, and compares the
 * result as a line of clock times. Moments are both written and shown in the calendar's zone, so
 * the zone of the machine plays no part. Lengths, gaps and preparation count in steps of 30
 * minutes, the interval that the helper sets.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type BookableItem, newAppointmentItem, newBookable } from './bookables.ts';
import { dayjs } from './dates.ts';
import { type Calendar, freeTimes } from './free-times.ts';

const zone = 'Europe/Berlin';
const at = (text: string) => dayjs.tz(text, zone).toDate();
const item = (more: Partial<BookableItem> = {}): BookableItem => ({ ...newAppointmentItem('talk'), ...more });

/** From nine to six, Monday to Friday, in steps of half an hour. */
function calendar(more: Partial<Calendar> = {}, options = {}): Calendar {
  const bookable = newBookable();
  // Options are laid over a bookable made anew for each call, so a pause in one case doesn't reach
  // the next.
  Object.assign(bookable.ongoingOptions, { baseIntervalMins: 30, ...options });
  const day = (name: string, open: string, close: string) => ({ day: name, open, close });
  // Days 0 and 6, Sunday and Saturday, open and close at 12:00, which leaves them no time at all.
  const openingHours = [0, 1, 2, 3, 4, 5, 6].map((n) => (n % 6 ? day('', '09:00', '18:00') : day('', '12:00', '12:00')));
  const location = { openingHours, openingHoursSplits: null, openingHoursTz: zone };
  return { bookable, location, placeholders: [], bookings: [], ...more };
}

const shown = (times: Date[]) => times.map((time) => dayjs(time).tz(zone).format('HH:mm')).join(' ');
/**
 * With no end time stored, how long a booking lasts has to come from its item.
 */
const booked = (start: string, more: Partial<BookableItem> = {}) => ({
  startTime: at(start),
  endTime: null,
  bookableItem: item({ bookingLength: 1, ...more }),
});

test('a calendar offers what nothing else takes', () => {
  const monday = ['2027-03-01 00:00', '2027-03-01 23:59'] as const;
  const [morning, noon] = [['2027-03-01 10:30', '2027-03-01 12:30'], ['2027-03-01 11:00', '2027-03-01 13:30']] as const; // prettier-ignore
  const pause = (more = {}) => ({
    recurringUnavailable: [{ id: 'lunch', name: 'lunch', day: 'monday', start: '12:0', duration: 60, ...more }],
  });
  const half = item({ bookingLength: 1 });
  const open = calendar().location;
  // Both ends of the range can be offered. A default item takes two steps, so 17:00 is the last
  // start before closing at 18:00, and a booking from 11:30 to 12:00 rules out 11:00 as well. The
  // split booking takes 10:30 to 11:00 and, after a gap of one step, 11:30 to 12:30, so 11:00 is
  // free. The Sunday pause runs 11.5 hours from 23:00 and ends on Monday at 10:30.
  const cases: [name: string, item: BookableItem, calendar: Calendar, between: readonly [string, string], times: string][] = [
    ['the last one ends at closing time', item(), calendar(), ['2027-03-01 16:30', '2027-03-01 23:00'], '16:30 17:00'],
    ['a closed day', half, calendar(), ['2027-02-28 00:00', '2027-02-28 23:59'], ''],
    ['a pause every Monday', half, calendar({}, pause()), noon, '11:00 11:30 13:00 13:30'],
    ['one that is none', half, calendar({}, pause({ day: '' })), noon, '11:00 11:30 12:00 12:30 13:00 13:30'],
    ['one that began on Sunday night', half, calendar({}, pause({ day: 'sunday', start: '23:0', duration: 11.5 * 60 })), ['2027-03-01 08:00', '2027-03-01 11:00'], '10:30 11:00'],
    ['the break of the location', half, calendar({ location: { ...open, openingHoursSplits: [null, { start: '12:0', end: '13:0' }] } }), noon, '11:00 11:30 13:00 13:30'],
    ['a blocked week', half, calendar({ placeholders: [{ start: at('2027-02-26 00:00'), end: at('2027-03-08 00:00') }] }), monday, ''],
    ['a blocked time without a beginning', half, calendar({ placeholders: [{ end: at('2027-03-08 00:00') }] }), noon, '11:00 11:30 12:00 12:30 13:00 13:30'],
    ['a booking', item(), calendar({ bookings: [booked('2027-03-01 11:30')] }), morning, '10:30 12:00 12:30'],
    ['its preparation', half, calendar({ bookings: [booked('2027-03-01 11:00', { postBookingPrepLength: 1 })] }), morning, '10:30 12:00 12:30'],
    ['one’s own', item({ bookingLength: 1, postBookingPrepLength: 1 }), calendar({ bookings: [booked('2027-03-01 11:30')] }), morning, '10:30 12:00 12:30'],
    ['the gap of a split one', half, calendar({ bookings: [booked('2027-03-01 10:30', { splitBookingGap: 1, splitBookingLength: 2 })] }), morning, '11:00 12:30'],
    ['a length that was emptied', item({ bookingLength: null }), calendar(), monday, ''],
    ['a gap below nothing', item({ bookingLength: 1, splitBookingGap: -3 }), calendar(), morning, '10:30 11:00 11:30 12:00 12:30'],
  ]; // prettier-ignore
  for (const [name, wanted, from, [first, last], times] of cases) {
    assert.equal(shown(freeTimes(wanted, from, at(first), at(last))), times, name);
  }
});

test('nine o’clock stays nine when the clocks change', () => {
  // The clocks change on a Sunday, when the usual calendar is closed.
  const always = { ...calendar().location, openingHours: Array.from({ length: 7 }, () => ({ day: '', open: '00:01', close: '23:59' })) };
  const night = freeTimes(item(), calendar({ location: always }), at('2027-03-28 01:00'), at('2027-03-28 04:00'));
  // From 02:00 the clock jumps to 03:00, so the two starts in between don't exist. Times stay on
  // the half hour although opening is at 00:01.
  assert.equal(shown(night), '01:00 01:30 03:00 03:30 04:00');
  // Eighteen steps are nine hours and fill a day from 09:00 to 18:00, leaving one start per open
  // day. Nine o'clock is 08:00 UTC on Friday, and 07:00 UTC on Monday in summer time.
  const week = freeTimes(item({ bookingLength: 18 }), calendar(), at('2027-03-26 00:00'), at('2027-03-30 00:00'));
  assert.deepEqual(week, [new Date('2027-03-26T08:00Z'), new Date('2027-03-29T07:00Z')]);
});
