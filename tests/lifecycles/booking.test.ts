/*
 * Takes one member through two bookings of the same bookable, from payment to archive, and along
 * the way compares messages, webhooks, free times, reminders, points and the money kept. The steps
 * share one business and build on each other: balances and amounts follow from the steps before,
 * so the order can't be changed. `news()` returns what has gone out since its previous call, so a
 * step that leaves it out hands its messages to the next one. Money is checked through `keptOf`,
 * which sets invoice, report and card charges side by side.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type BookableRecord, bookablesPath, defaultNotifications, itemsOf } from '#domain/bookables';
import { type BookingRecord, claimedProgram, pointsPaid } from '#domain/bookings';
import { checkoutSettingsPath } from '#domain/checkout';
import { type DiscountCode, newDiscountCode } from '#domain/discounts';
import { type Data, increment } from '#domain/documents';
import { bookingInvoice } from '#domain/invoice';
import { locationsPath } from '#domain/locations';
import { type RewardProgramRecord, balancesPath, newRewardProgram, programsPath } from '#domain/rewards';
import { revenueOfBooking } from '#domain/revenue';
import { archiveCopies, updateCopies } from '../../app/core/update-copies.ts';
import { hour, later, studio } from '../studio.ts';
import { firstLocation } from '../../server/seed/documents.ts';
import { buying } from './buying.ts';
import { following, listeners } from './following.ts';

const merge = (path: string, data: Data) => ({ type: 'merge', path, data }) as const;
const taxRate = 10;
const after = (hours: number) => new Date(later.getTime() + hours * hour);

test('two appointments, one with a code and one with points, are paid, moved, cancelled and refunded', async () => {
  await using business = await studio();
  const { call, documents } = business;
  // Read anew on each call, because bookings change the `availableTimes` that `isFree` looks at.
  const advice = () => documents.read(`${bookablesPath}/advice`) as BookableRecord;
  // The bookable keeps its existing first item and gets a price of 40, so the sums below are easy
  // to follow: 10 percent off with the code, 50 percent off for 5 points, and a flat card fee of
  // 0.5. The push is set to 120 minutes before the booking.
  await documents.write([
    merge(`${locationsPath}/${firstLocation}`, { taxRate }),
    merge(checkoutSettingsPath, {
      applyPaymentSurchage: true,
      surchage: 0.5,
      discountCodes: [newDiscountCode({ code: 'TEN', percentage: 10 })],
    }),
    merge(`${programsPath}/visits`, newRewardProgram({ name: 'visits' })),
    merge(`${bookablesPath}/advice`, {
      autoConfirm: true,
      inappPayment: 'required',
      gst: 'inclusive',
      autoRefundOnUserCancelPercentage: 50,
      rewardPrograms: ['visits'],
      rewardStamps: 1,
      rewardClaimable: true,
      rewardCost: 5,
      rewardPercentageDiscount: 50,
      availableAt: firstLocation,
      statusNotifications: defaultNotifications(),
      ongoingOptions: { baseIntervalMins: 30, bookableItems: [{ ...itemsOf(advice())[0], price: 40, rewardClaimable: true }] },
    }),
    ...listeners(['booking_written', 'booking_confirmed', 'booking_cancelled'], [['Soon', 'booking', -120]]),
  ]);
  // Anna buys, Ben asks what is still free to somebody else, and Sam acts as staff.
  const anna = await business.member();
  const ben = await business.member();
  const sam = business.connect(await business.member('staff')).business;
  const database = business.connect(anna).business;
  await documents.write([merge(balancesPath(anna.uid), { visits: 7 })]);
  const { news, points, reminders, cameIn } = following(business, anna);
  // Moves the mark past whatever the setup sent, so that the first comparison sees the first
  // booking alone.
  await news();

  const { book: bookAll } = buying(business, anna);
  const book = async (time: Date, discountCode: DiscountCode | null, withPoints = false) =>
    (await bookAll('advice', { time, discountCode, withPoints }))[0]!;
  // Asks the server as Ben and looks the time up in the stored item; the two answers must agree
  // before one is returned.
  const isFree = async (time: Date) => {
    const { body } = await call('stripeExpressApp/bookings/check', { bookable: { id: 'advice' }, item: { id: 'talk' }, time }, ben);
    const shown = itemsOf(advice())[0]!.availableTimes!.some((one) => one.getTime() === time.getTime());
    assert.equal(body.allow, shown, 'what others see is what they can book');
    return shown;
  };
  // `cameIn` compares the bookings given with everything the card service has charged Anna, so
  // both have to be passed each time.
  const keptOf = (...bookings: BookingRecord[]) =>
    cameIn<BookingRecord>(
      ...(['bookings', bookings] as const),
      (booking) => bookingInvoice(booking, { taxName: 'GST', taxRate }),
      (booking) => revenueOfBooking(booking, taxRate, false),
    );

  const { body } = await call('stripeExpressApp/discounts/claim', { code: 'TEN', kind: 'bookable', id: 'advice' }, anna);
  const first = await book(later, body.code);
  assert.deepEqual(await news(), {
    told: [
      'Booking confirmed. advice - talk : Wed 9 Jan, 6:00 PM (7:00 PM)',
      'Booking paid $36.50 by card. advice - talk : Wed 9 Jan, 6:00 PM (7:00 PM)',
    ],
    hooks: ['booking_written: confirmed', 'booking_confirmed'],
  });
  const second = await book(after(24), null, true);
  await news();
  assert.deepEqual([await isFree(later), await isFree(after(24))], [false, false]);
  // The first booking earns 1 stamp and the second costs 5, which leaves 3 of the 7.
  assert.deepEqual(points(), { visits: 7 + 1 - 5 }, 'what is paid with points earns none');
  assert.deepEqual(reminders(), ['Soon 01-09T16:00', 'Soon 01-10T16:00']);
  // The first is 40 less 10 percent, 36, plus the fee of 0.5; the second is half of 40, 20, plus
  // the same 0.5.
  assert.deepEqual(await keptOf(first, second), [36.5, 20.5]);

  // Moving the booking must free the old time, take the new one and shift the reminder by the same
  // two hours, without a message to Anna or a second `booking_confirmed`.
  await updateCopies(database, 'bookings', first, { startTime: after(2), endTime: after(3) });
  assert.deepEqual(await news(), { told: [], hooks: ['booking_written: confirmed > confirmed'] });
  assert.deepEqual([await isFree(later), await isFree(after(2))], [true, false]);
  assert.deepEqual(reminders(), ['Soon 01-09T18:00', 'Soon 01-10T16:00']);
  assert.deepEqual(await keptOf(first, second), [36.5, 20.5]);

  for (const booking of [first, second]) await updateCopies(database, 'bookings', booking, { status: 'cancelled', cancelledBy: 'user' });
  const { told, hooks } = await news();
  // Sorted, since the two cancellations may be reported in either order. Half of 36 and half of 20
  // go back; the fee has no part in it.
  assert.deepEqual(told.map((text) => text.split('.')[0]).sort(), [
    'Booking cancelled',
    'Booking cancelled',
    'Booking refunded $10',
    'Booking refunded $18',
  ]);
  assert.deepEqual(hooks.sort(), [
    ...['booking_cancelled', 'booking_cancelled'],
    ...['booking_written: confirmed > cancelled', 'booking_written: confirmed > cancelled'],
  ]);
  assert.deepEqual([await isFree(after(2)), await isFree(after(24))], [true, true]);
  assert.deepEqual(reminders(), []);
  // The balance goes from 3 to 2: the stamp earned is taken back, while the 5 points spent are
  // still gone.
  assert.deepEqual(points(), { visits: 7 - 5 }, 'nobody collects points by booking and cancelling');
  assert.deepEqual(await keptOf(first, second), [18.5, 10.5]);

  // `refunded` is what was given back before, in dollars, while `amount` is in cents: 18 and 1850
  // together make up the 36.50 paid.
  const refund = async (booking: BookingRecord, refunded: number, amount: number) =>
    (await call('stripeExpressApp/sales/refund', { kind: 'bookings', ...booking, refunded, amount }, await business.owner())).status;
  assert.deepEqual([await refund(first, 18, 1850), await refund(second, 10, 1050)], [200, 200]);
  // Money refunds leave the points alone, so staff return them here. The callback works from the
  // stored booking and adds the balance change through `more`; an increment of 5 brings 2 back to
  // 7.
  await updateCopies(sam, 'bookings', second, (stored, more) => {
    const program = claimedProgram(stored)!;
    const amount = pointsPaid(stored as BookingRecord, documents.read(`${programsPath}/${program}`) as RewardProgramRecord);
    more.merge(balancesPath(anna.uid), { [program]: increment(amount) });
    return { refundedPoints: amount };
  });
  // Cutting at the first dot drops the cents, so the refund of 18.50 reads as $18.
  assert.deepEqual((await news()).told.map((text) => text.split('.')[0]).sort(), ['Booking refunded $10', 'Booking refunded $18']);
  assert.deepEqual(points(), { visits: 7 }, 'as if nothing had been');
  assert.deepEqual(await keptOf(first, second), [0, 0]);

  for (const booking of [first, second]) await archiveCopies(sam, 'bookings', booking);
  assert.deepEqual(await news(), { told: [], hooks: [] });
  assert.deepEqual(await keptOf(first, second), [0, 0], 'the report reads the archive');
});
