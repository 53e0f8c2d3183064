/*
 * Checks how calendar entries are made from bookables and bookings, and how a day is laid out from
 * them. Most tests turn the results into short strings and compare whole lists, so order, titles
 * and times are checked together. Times are fixed days of one January on the device's clocks,
 * except in the group for the location's clocks, which builds instants in UTC and must pass in any
 * zone.
 */
import assert from 'node:assert/strict';
import { describe, test } from 'node:test';
import { type BookableItem, type BookableRecord, newAppointmentItem, newBookable, newClassItem, newTicketItem } from '#domain/bookables';
import type { BookingRecord } from '#domain/bookings';
import { newOpeningHours } from '#domain/opening-hours';
import { beginOfView, columnOf, shownHours } from './columns.ts';
import {
  type SummaryCalendarEvent,
  appointments,
  defineRecurringUnavilabilityEvents,
  drawColors,
  gapAround,
  formerOccurrences,
  occurrences,
  openingTimes,
  returnPeriodStartEnd,
} from './entries.ts';

/** January 2030: the 6th is a Sunday. */
const at = (day: number, hour = 0, minute = 0) => new Date(2030, 0, day, hour, minute);
/**
 * Gives day and time without the month, such as "7 9:05"; the hour isn't padded.
 */
const clock = (time: Date) => `${time.getDate()} ${time.getHours()}:${String(time.getMinutes()).padStart(2, '0')}`;
const read = (events: readonly SummaryCalendarEvent[]) =>
  events.map(({ title, start, end }) => `${title} | ${clock(start)} | ${clock(end)}`);

/**
 * What a test passes comes last in the object and so replaces the defaults, the id included.
 */
const bookable = (type: BookableRecord['type'], more: Partial<BookableRecord> = {}) => ({
  ...newBookable(),
  id: 'one',
  name: 'Studio',
  type,
  color: '#1d4ed8',
  ...more,
});

// Lengths count in quarters of an hour. The appointment ends at 10:00, so a gap of 2 puts the
// second part at 10:30, and a length of 1 ends it at 10:45. A gap without a length still gives a
// part, one that ends where it begins.
test('an appointment is followed by its second part and by the preparation', () => {
  const cases: [Partial<BookableItem>, string[]][] = [
    [{}, []],
    [{ splitBookingGap: 2, splitBookingLength: 1 }, ['Split | 7 10:30 | 7 10:45']],
    [{ splitBookingGap: 2 }, ['Split | 7 10:30 | 7 10:30']],
    [{ postBookingPrepLength: 1 }, ['PostPrep | 7 10:00 | 7 10:15']],
  ];
  for (const [lengths, pieces] of cases) {
    const calendar = bookable('ongoing');
    const booking = {
      id: 'b',
      bookableId: 'one',
      bookable: calendar,
      bookableItem: { ...newAppointmentItem('cut'), ...lengths },
      startTime: at(7, 9, 30),
      endTime: at(7, 10),
      firstName: 'anna',
      lastName: "o'neil",
    } satisfies Partial<BookingRecord> as unknown as BookingRecord;
    // The copy for another bookable must be dropped, although it is handed over in the same list.
    const events = appointments(calendar, [booking, { ...booking, bookableId: 'another' }], at(8));
    assert.deepEqual(read(events), ["Studio (Anna O'Neil) | 7 9:30 | 7 10:00", ...pieces]);
    // The pieces of one booking share it but need ids of their own.
    assert.equal(new Set(events.map(({ meta }) => meta.eid)).size, events.length);
    assert(events.every(({ meta }) => meta.booking?.id === 'b'));
    // A request is shown at 9:45, while it lasts, and is gone at 10:00, the minute it ends. It
    // comes without a second part or preparation, even in the cases that have these lengths.
    const asked = (now: Date) => read(appointments(calendar, [{ ...booking, status: 'request' }], now));
    assert.deepEqual([asked(at(7, 9, 45)), asked(at(7, 10))], [["To confirm: Studio (Anna O'Neil) | 7 9:30 | 7 10:00"], []]);
  }
});

test('classes and events tell how many come, and what is closed', () => {
  const date = (day: number, number: number, full = false) => ({
    ...newClassItem(`${day}`),
    name: 'Yoga',
    number,
    full,
    startTime: at(day, 18),
    endTime: at(day, 19),
  });
  // Began yesterday and ends today at 0:30, so it is still listed. The class of yesterday evening,
  // over by 19:00, isn't.
  const lastNight = { ...date(6, 2), startTime: at(6, 23), endTime: at(7, 0, 30) };
  const bookableItems = [date(6, 3), lastNight, date(7, 0), date(8, 4), date(9, 10, true)];
  // Null stands for no maximum here. Class 7 with nobody booked gets no number in front, and the
  // full one is marked as disabled.
  const classes = occurrences(bookable('recurring', { recurringOptions: { eventMaxCapacity: null, bookableItems } }), at(7));
  assert.deepEqual(read(classes), [
    '(2) Yoga | 6 23:00 | 7 0:30',
    'Yoga | 7 18:00 | 7 19:00',
    '(4) Yoga | 8 18:00 | 8 19:00',
    '(10) Yoga (disabled) | 9 18:00 | 9 19:00',
  ]);
  // The second colour is the bookable's own at four fifths of its brightness: 1d is 29, and 29 ×
  // 0.8 rounds to 23, which is 17 in hex. What is disabled turns grey.
  assert.deepEqual(
    classes.map(({ color }) => color.secondary),
    ['#173ead', '#173ead', '#173ead', '#f8f8f8'],
  );
  // An event has one entry for all its tickets, with their numbers added: 2 + 5 = 7.
  const tickets = [2, 5].map((number) => ({ ...newTicketItem(`${number}`), number }));
  const eventOptions = { ...newBookable().eventOptions, startTime: at(8, 20), endTime: at(8, 22), bookableItems: tickets };
  assert.deepEqual(read(occurrences(bookable('event', { eventOptions, disabled: true }), at(7))), [
    '(7) Studio (disabled) | 8 20:00 | 8 22:00',
  ]);
});

test('of a class that staff have deleted, the dates show that somebody has still booked', () => {
  const booking = (bookableItemId: string, number: number, more: Partial<BookingRecord> = {}) =>
    ({
      bookableId: 'studio',
      bookableItemId,
      bookableItem: { name: 'Yoga' },
      number,
      status: 'confirmed',
      startTime: at(8, 18),
      endTime: at(8, 19),
      ...more,
    }) as BookingRecord;
  // The two confirmed bookings of the same date add up to 1 + 2 = 3. The request and the booking
  // of another bookable don't count.
  const bookings = [booking('a', 1), booking('a', 2), booking('b', 1, { status: 'request' }), booking('c', 1, { bookableId: 'another' })];
  const classes = { ...bookable('recurring', {}), id: 'studio' };
  assert.deepEqual(read(formerOccurrences(classes, bookings, at(7))), ['(3) Yoga (no longer offered) | 8 18:00 | 8 19:00']);
  // A former event that nobody has booked leaves no entry, although it has a date.
  const party = { ...newBookable().eventOptions, startTime: at(8, 20), endTime: at(8, 22) };
  assert.deepEqual(formerOccurrences({ ...bookable('event', { eventOptions: party }), id: 'party' }, bookings, at(7)), []);
});

test('a colour that was drawn stays, and staff choose their own', () => {
  const one = { id: 'one', staffCalendarColor: null };
  const first = drawColors([one, { id: 'own', staffCalendarColor: '#ff0000' }]);
  // The earlier map is passed in and the order changes, to show that a colour goes with the id and
  // not with the place in the list.
  const later = drawColors([{ id: 'new', staffCalendarColor: null }, one], first);
  assert.deepEqual([...first.keys()], ['one']);
  assert.equal(later.get('one'), first.get('one'));
  assert.notEqual(later.get('new'), first.get('one'));
  assert.match(first.get('one')!, /^#[\da-f]{6}$/);
});

test('bookings are read for a day or a week, of the present week from today on', () => {
  const period = (view: 'day' | 'week', date: Date) => Object.values(returnPeriodStartEnd(view, date, at(9))).map(clock);
  // A single day is read in full even when it is over; today is the 9th here.
  assert.deepEqual(period('day', at(7, 12)), ['7 0:00', '7 23:59']);
  // The week of the 11th runs from the 6th to the 12th but begins with today, the 9th. The later
  // week below is read from its first day.
  assert.deepEqual(period('week', at(11, 12)), ['9 0:00', '12 23:59']);
  assert.deepEqual(period('week', at(16, 12)), ['13 0:00', '19 23:59']);
});

describe('on the clocks of the location', () => {
  const location = { openingHours: newOpeningHours(), openingHoursTz: 'Asia/Tokyo' };
  // Tokyo is nine hours ahead of UTC all year, so its midnight on the 6th is 15:00 on the 5th
  // here.
  const utc = (day: number, hour: number, minute = 0) => new Date(Date.UTC(2030, 0, day, hour, minute));
  const times = (periods: readonly { start: Date; end: Date }[]) =>
    periods.map(({ start, end }) => [start, end].map((time) => time.toISOString().slice(8, 16)).join(' '));

  test('it is closed before and after its hours, and on its free days', () => {
    // The default hours open on Monday from 9:00 to 18:00 in Tokyo, which is 00:00 to 09:00 in
    // UTC. The free Sunday comes as two halves that meet at noon, and the last closed part runs on
    // to midnight, past the end that was asked for.
    const { open, closed } = openingTimes({ start: utc(5, 15), end: utc(7, 14) }, location);
    assert.deepEqual(times(open), ['07T00:00 07T09:00']);
    assert.deepEqual(times(closed), [
      ...['05T15:00 06T03:00', '06T03:00 06T15:00'], // Sunday
      ...['06T15:00 07T00:00', '07T09:00 07T15:00'],
    ]);
  });

  test('a calendar has its pauses, as far as they are ahead', () => {
    const pause = { id: 'p', name: 'lunch', day: 'monday', start: '12:0', duration: 60 };
    // The night pause crosses midnight. It starts at 14:30 UTC on the 5th, before the period, and
    // must still appear as it reaches into it. The pause without a day gives nothing.
    const recurringUnavailable = [pause, { ...pause, id: 'night', day: 'saturday', start: '23:30' }, { ...pause, day: '' }];
    const calendar = bookable('ongoing', { ongoingOptions: { ...newBookable().ongoingOptions, recurringUnavailable } });
    const pauses = (now: Date) =>
      times(defineRecurringUnavilabilityEvents(calendar, { start: utc(5, 15), end: utc(12, 14, 59) }, location.openingHoursTz, now));
    assert.deepEqual(pauses(utc(1, 0)), ['07T03:00 07T04:00', '05T14:30 05T15:30', '12T14:30 12T15:30']);
    // A pause that is under way is cut to what remains of it: at 03:20 it runs from 03:20 to
    // 04:00. One that ends at this very moment is left out, as the next line shows.
    assert.deepEqual(pauses(utc(7, 3, 20)), ['07T03:20 07T04:00', '12T14:30 12T15:30']);
    assert.deepEqual(pauses(utc(7, 4)), ['12T14:30 12T15:30']);
  });
});

test('a placeholder can fill the gap between what is there', () => {
  const busy = [
    { start: at(7, 9), end: at(7, 10) },
    { start: at(7, 10), end: new Date(at(7, 10, 30).getTime() + 30_000) },
    { start: at(7, 13), end: at(7, 14) },
  ];
  const gap = (time: Date, periods = busy) => Object.values(gapAround(time, periods)).map(clock);
  // What is busy until 10:30 and 30 seconds lets the gap begin with the next full minute, 10:31.
  assert.deepEqual(gap(at(7, 11)), ['7 10:31', '7 13:00']);
  // Pressed within that last half minute, the gap begins at the pressed time, so it doesn't start
  // after it.
  assert.deepEqual(gap(at(7, 10, 30)), ['7 10:30', '7 13:00']);
  // With nothing ahead, the gap ends 24 hours after the pressed time.
  assert.deepEqual(gap(at(7, 15)), ['7 14:00', '8 15:00']);
});

describe('a day of the calendar', () => {
  const event = (bookableId: string, start: Date, end: Date, type: SummaryCalendarEvent['meta']['type'] = 'calendar') => ({
    title: bookableId,
    start,
    end,
    color: { primary: '', secondary: '' },
    meta: { type, eid: `${bookableId} ${start.getTime()}`, bookableId },
  });

  test('every bookable keeps its place beside the others while something overlaps', () => {
    // The two of Tom overlap between 10:15 and 10:30 and need two lanes, while those of Maya
    // follow one another and share one, which makes 3. The one at 12:00 overlaps nothing and has
    // the full width; that of the 8th isn't part of this day.
    const events = [
      event('maya', at(7, 9), at(7, 10)),
      event('maya', at(7, 10), at(7, 11)),
      event('tom', at(7, 9, 30), at(7, 10, 30)),
      event('tom', at(7, 10, 15), at(7, 10, 45)),
      event('maya', at(7, 12), at(7, 13)),
      event('maya', at(8, 9), at(8, 10)),
    ];
    const { front, lanes } = columnOf(at(7), events, { dayStartHour: 9, dayEndHour: 17 });
    assert.deepEqual(
      front.map((one) => `${one.event.title} ${one.from / 60}: ${one.lane + 1} of ${one.lanes}`),
      ['maya 9: 1 of 3', 'maya 10: 1 of 3', 'tom 9.5: 2 of 3', 'tom 10.25: 3 of 3', 'maya 12: 1 of 1'],
    );
    assert.equal(lanes, 3);
  });

  test('today opens an hour ago, and cuts nothing in two that has just ended', () => {
    const events = [event('maya', at(7, 8, 30), at(7, 10)), event('tom', at(7, 8), at(7, 9)), event('fair', at(7, 0), at(7, 23))];
    const { front } = columnOf(at(7), events, { dayStartHour: 0, dayEndHour: 23 });
    const begin = (hours: number) => beginOfView(front, hours * 60) / 60;
    // At 10:15 the view would open at 9:15. Maya's entry crosses that and moves it to 8:30, then
    // Tom's crosses 8:30 and moves it to 8:00. The fair began more than three hours ago and is
    // ignored. At 11:00 the view opens at 10:00, just where Maya's entry ends, so nothing moves
    // it.
    assert.deepEqual([begin(10.25), begin(11), begin(12)], [8, 10, 11]);
  });

  test('only what nothing covers is free', () => {
    const events = [event('closed', at(7), at(7, 9, 20), 'hours'), event('maya', at(7, 9, 30), at(7, 9, 45))];
    // In minutes of the day: 9:15 and 9:45. The quarter from 9:15 is covered just until 9:20, and
    // one that is partly covered still counts as free.
    assert.deepEqual(columnOf(at(7), events, { dayStartHour: 9, dayEndHour: 9 }).free, [555, 585]);
  });

  test('its hours reach from the first opening to the last thing of the week', () => {
    const hours = (...periods: [Date, Date][]) =>
      Object.values(shownHours([at(7), at(8)], periods.map(([start, end]) => ({ start, end })))); // prettier-ignore
    assert.deepEqual(hours(), [12, 12]);
    assert.deepEqual(hours([at(7, 9), at(7, 18)]), [9, 17]);
    // The last hour is the one in which something still goes on: 20:30 gives 20, while 18:00 sharp
    // gives 17 above. The 9th isn't among the days and changes nothing.
    assert.deepEqual(hours([at(7, 9), at(7, 18, 30)], [at(8, 20), at(8, 20, 30)], [at(9, 3), at(9, 23)]), [9, 20]);
    // A period across midnight counts on both days, until 24:00 on the first and from 0:00 on the
    // second, so all hours are shown.
    assert.deepEqual(hours([at(7, 22), at(8, 6)]), [0, 23]);
  });
});
