/*
 * Fills a test business with things to book and returns it with helpers for making, checking and
 * storing bookings. The opening hours are written first and on their own, then the settings, the
 * two bookables and a booking that takes eight places. A test shapes a record with `booking` and
 * passes it to `check`, which asks the server, or to `store`, which writes it as the person. The
 * helpers share the one business they were made with.
 */
import { newBookable } from '#domain/bookables';
import { checkoutSettingsPath } from '#domain/checkout';
import type { Data } from '#domain/documents';
import type { Owned } from '#domain/copies';
import { encode } from '#domain/encoding';
import { setCopies } from '../app/core/update-copies.ts';
import type { Settings } from '../server/settings.ts';
import { type Person, testBusiness } from './business.ts';

/** When its first class begins, on a Wednesday. */
export const later = new Date('2030-01-09T18:00Z');
/**
 * In milliseconds: 3,600,000.
 */
export const hour = 60 * 60_000;

/** A yoga class on Wednesday for ten, of whom eight come already, and a calendar for advice, open day and night. */
export async function studio(settings: Partial<Settings> = {}) {
  const business = await testBusiness(settings);
  const always = Array.from({ length: 7 }, () => ({ day: '', open: '00:01', close: '23:59' }));
  // Takes whichever location the test business starts with; without one the write below would fail
  // on `location!`.
  const [location] = business.documents.query({ collection: 'location/location/locations', where: [], order: [], limit: 1 });
  const set = (path: string, data: Data) => ({ type: 'merge', path, data }) as const;
  // Runs from 18:00 to 19:00 UTC. With 8 of the 10 places taken below, a booking for 2 fills it
  // and one for 3 is too many.
  const yoga = { id: 'mon', name: 'mon', price: 20, capacity: 10, startTime: later, endTime: new Date(later.getTime() + hour) };
  // by itself: what is there already would move to the new clocks
  await business.documents.write([set(`location/location/locations/${location!['id']}`, { openingHours: always, openingHoursTz: 'UTC' })]);
  await business.documents.write([
    set(checkoutSettingsPath, { allowedPaidOrderingGroups: ['all'] }),
    set('bookables/bookables/bookables/yoga', {
      ...newBookable(),
      name: 'yoga',
      type: 'recurring',
      allowUserInputNumber: true,
      recurringOptions: { bookableItems: [yoga] },
    }),
    set('bookables/bookables/bookables/advice', {
      ...newBookable(),
      name: 'advice',
      type: 'ongoing',
      inappPayment: 'optional',
      allowUserCancel: true,
      ongoingOptions: {
        baseIntervalMins: 30,
        bookableItems: [{ id: 'talk', name: 'talk', price: 0, bookingLength: 2, availableTimes: [later] }],
      },
    }),
    set('bookings/eight', { bookableId: 'yoga', bookableItemId: 'mon', status: 'confirmed', number: 8 }),
  ]);
  // `more` is spread last, so it replaces any default, also `uid` and `id`. Each call gets a new
  // id unless one is given.
  const booking = ({ uid }: Person, more: Data = {}) => ({
    uid,
    id: business.connect().business.newId(),
    bookableId: 'yoga',
    bookableItemId: 'mon',
    bookableItem: { price: 20 },
    number: 1,
    status: 'confirmed',
    paid: false,
    paymentMethod: null,
    startTime: null,
    ...more,
  });
  const check = async (person: Person, record: Data) => {
    // The amount goes out in cents, so a price of 20 is sent as 2000.
    const body = { kind: 'bookings', amount: record['bookableItem'].price * 100, records: encode([record]) };
    return (await business.call('stripeExpressApp/sales/check', body, person)).body.message;
  };
  // Goes through the person's own connection, with all copies in one batch. The record is then
  // read back from the business's documents, so a test sees what was stored and not what was sent.
  const store = async (person: Person, record: Data) => {
    const batch = business.connect(person).business.batch();
    setCopies(batch, 'bookings', record as Owned);
    await batch.commit();
    return business.documents.read(`bookings/${record['id']}`)!;
  };
  // Adds the helpers to the business object itself, so everything else it offers stays within
  // reach.
  return Object.assign(business, { booking, check, store });
}
