/*
 * Builds what is posted when staff try out a hook. A made-up booking is stepped through its life
 * by afterTest, which returns a changed copy each time, so the caller must keep the result and
 * pass it to the next call. testPayload then fills exactly the keys of the hook's asset, from the
 * asset's own values first, then from the samples, and with 'test' for the rest.
 */
import { dayjs } from '#domain/dates';
import { newId } from '#domain/documents';
import { type HookAsset, type HookPayload, hookKeys, hookTimeFormat } from '#domain/webhooks';

type Values = Record<string, unknown>;

const samples: Values = {
  name: 'test test',
  email: 'test@example.com',
  phone: '61400000000',
  price: 10,
  products: [],
  form_items: [],
};

export const bookingTests = ['add', 'edit', 'delete'] as const;
export type BookingTest = (typeof bookingTests)[number];
type TestBooking = Omit<HookPayload<'booking_written'>, 'uid' | 'name' | 'email' | 'location_id'>;

/** A booking that the tests of "booking_written" make, move and cancel. */
export const newTestBooking = (now: Date): TestBooking => ({
  booking_id: newId(),
  bookable_id: newId(),
  bookable_name: 'Bookable 1',
  item_id: newId(),
  item_name: 'Appointment Type',
  status_new: null,
  status_old: null,
  start_time: dayjs(now).add(1, 'hour').toISOString(),
  end_time: dayjs(now).add(2, 'hour').toISOString(),
  old_start_time: null,
  old_end_time: null,
  price: 10,
  payment_method: 'test',
});

const nextDay = (time: unknown) =>
  dayjs(time as string)
    .add(1, 'day')
    .toISOString();

export function afterTest(booking: TestBooking, test: BookingTest): TestBooking {
  // Old times are left alone here, so adding after a delete still carries those of the delete.
  if (test === 'add') return { ...booking, status_new: 'confirmed', status_old: null };
  const { start_time, end_time } = booking;
  // Takes the times before they are moved: an edit of a booking from 15:05 to 16:05 on the 7th has
  // these as old times, and the same hours on the 8th as new ones.
  const changed = { ...booking, status_old: 'confirmed', old_start_time: start_time, old_end_time: end_time };
  if (test === 'delete') return { ...changed, status_new: 'cancelled' };
  return { ...changed, status_new: 'confirmed', start_time: nextDay(start_time), end_time: nextDay(end_time) };
}

interface Sender {
  uid: string | null;
  name: string;
  email: string | null;
  location_id: string | null;
}

/** What the editor posts to try a hook, with the keys that it will have. */
export function testPayload(asset: HookAsset, password: string | null, sender: Sender, now: Date, booking: TestBooking): Values {
  const times = Object.fromEntries(
    [1, 2].map((hours, i) => [['start_time', 'end_time'][i], dayjs(now).add(hours, 'hour').format(hookTimeFormat)]),
  );
  const own: Partial<Record<HookAsset, Values>> = {
    user: { ...sender },
    booking_confirmed: { ...sender, ...times },
    booking_cancelled: times,
    booking_written: { ...sender, ...booking },
    order_received: { price: 15 },
    support: { password: 'test' },
    form: { submission_id: newId(), form_id: newId(), status_new: 'pending', status_old: null },
  };
  // Own values are spread last, so the password given for 'support' replaces the hook's.
  const values: Values = { password, ...own[asset] };
  // Asks whether the key is there, not whether it has a value, so that null is sent as null. A
  // price is 15 for an order, but 10 from the samples where an asset brings none.
  const valueOf = (key: string) => (key in values ? values[key] : (samples[key] ?? 'test'));
  return Object.fromEntries([...hookKeys[asset], 'password'].map((key) => [key, valueOf(key)]));
}
