import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type BookableItem, type BookableRecord, newClassItem, newRule as newWeeklyRule } from './bookables.ts';
import {
  type BookingRecord,
  bookingPrice,
  cancelRefund,
  changeProblem,
  copyForBooking,
  costsToCancelFrom,
  isFreeToCancel,
  pointsNote,
  pointsPaid,
} from './bookings.ts';
import { type DiscountCode, newDiscountCode } from './discounts.ts';
import type { FieldsOf } from './copies.ts';
import { type RewardAssetRule, newRewardProgram, newRule } from './rewards.ts';

test('what a booking costs', () => {
  const fixed = (fixedDiscount: number) => newDiscountCode({ type: 'fixed', fixedDiscount });
  const table: [each: number | null, number: number, code: DiscountCode | null, claimed: number | null, price: number, discount: number][] =
    [
      [25, 1, newDiscountCode({ percentage: 20 }), null, 20, 5],
      [9.99, 1, newDiscountCode({ percentage: 12.5 }), null, 8.74, 1.25],
      [10, 1, fixed(15), null, 0, 10],
      [10, 3, fixed(15), null, 15, 15],
      [25, 1, null, 100, 0, 25],
      [25, 3, null, 100, 50, 25],
      [0.1, 3, null, null, 0.3, 0],
      [null, 2, null, null, 0, 0],
    ];
  for (const [each, number, discountCode, claimDiscount, price, discount] of table) {
    assert.deepEqual(bookingPrice({ price: each }, { number, discountCode, claimDiscount }), { price, discount }, `${number} for ${each}`);
  }
});

const byCard = { paymentMethod: 'stripe', paymentIntentId: 'pi_1' };

test('what goes back to the card when a member cancels', () => {
  const table: [
    price: number,
    paid: number | null,
    payment: typeof byCard | { paymentMethod: string; chargeId?: string },
    percent: number,
    cents: number,
  ][] = [
    [20, 20, byCard, 50, 1000],
    [20, 15, byCard, 100, 1500],
    [15.99, 16.5, byCard, 50, 799],
    [20, null, byCard, 100, 2000],
    [20, 20, { paymentMethod: 'stripe', chargeId: 'ch_1' }, 100, 2000],
    // with a reader at the till, which staff call that
    [20, 20, { paymentMethod: 'stripe' }, 100, 0],
    [20, 20, { paymentMethod: 'cash' }, 100, 0],
  ];
  for (const [price, paymentAmount, payment, percent, cents] of table) {
    const bookable = { autoRefundOnUserCancelPercentage: percent } as unknown as BookableRecord;
    const bookableItem = { price } as BookableItem;
    const booking = { bookable, bookableItem, paid: true, paymentAmount, ...payment };
    assert.equal(cancelRefund(booking), cents, `${price} by ${JSON.stringify(payment)}`);
  }
});

test('who waits gets back all that was paid by card, and is let in if that can be undone for free', () => {
  const now = new Date('2030-01-07T09:00:00Z');
  const startTime = new Date('2030-01-08T09:00:00Z');
  const table: [terms: Partial<BookableRecord>, payment: Partial<BookingRecord>, isFree: boolean, cents: number][] = [
    [{}, { paid: false }, true, 0],
    [{ allowUserCancel: false }, { paid: false }, false, 0],
    [{ userCantCancelWithinXDaysPrior: 2 }, { paid: false }, false, 0],
    [{}, { ...byCard, paymentAmount: 20.5 }, true, 2050],
    [{ autoRefundOnUserCancelPercentage: 50 }, { ...byCard, paymentAmount: 20.5, refundedAmount: 5 }, false, 1550],
    [{}, { paymentMethod: 'cash', paymentAmount: 20 }, false, 0],
    [{}, { paymentMethod: 'stripe', paymentAmount: 20 }, false, 0],
    [{}, { paid: false, claimsTaken: true }, false, 0],
  ];
  for (const [terms, payment, isFree, cents] of table) {
    const bookable = { type: 'recurring', allowUserCancel: true, autoRefundOnUserCancelPercentage: 100, ...terms };
    const waits = {
      bookable,
      bookableItem: { price: 20 },
      startTime,
      status: 'request',
      paid: true,
      ...payment,
    } satisfies FieldsOf<'bookings'> as unknown as BookingRecord;
    const name = JSON.stringify([terms, payment]);
    assert.equal(isFreeToCancel(waits, now), isFree, name);
    assert.equal(cancelRefund(waits), cents, name);
  }
});

test('from when on giving up a booking costs its member something', () => {
  const startTime = new Date('2030-01-08T09:00:00Z');
  const atOnce = new Date(0);
  const table: [terms: Partial<BookableRecord>, booking: Partial<BookingRecord>, from: Date | null][] = [
    [{}, {}, startTime],
    [{ userCantCancelWithinXDaysPrior: 2 }, {}, new Date('2030-01-06T09:00:00Z')],
    [{ allowUserCancel: false }, {}, atOnce],
    [{ autoRefundOnUserCancelPercentage: 90 }, {}, atOnce],
    [{}, { redeemed: true }, atOnce],
    [{ autoRedeem: true }, { redeemed: true }, startTime],
    [{}, { startTime: null }, null],
    // nobody has spent anything on it, whoever presses "Redeem?"
    [{ allowUserCancel: false }, { bookableItem: { price: 0 } as BookableItem, redeemed: true }, startTime],
  ];
  for (const [terms, own, from] of table) {
    const bookable = { allowUserCancel: true, autoRefundOnUserCancelPercentage: 100, ...terms } as BookableRecord;
    const booking = { bookable, bookableItem: { price: 20 } as BookableItem, startTime, redeemed: false, paid: true, ...own };
    assert.deepEqual(costsToCancelFrom(booking), from, JSON.stringify([terms, own]));
  }
});

test('until when a member can cancel a booking, or move an appointment', () => {
  const now = new Date('2030-01-07T09:00:00Z');
  const inHours = (hours: number) => new Date(now.getTime() + hours * 60 * 60 * 1000);
  const table: [terms: Partial<BookableRecord>, hours: number, cancel: RegExp | null, change: RegExp | null, redeemed?: true][] = [
    [{ type: 'ongoing', allowUserCancel: true }, 1, null, null],
    [{ type: 'ongoing', allowUserCancel: true }, -1, /Cannot cancel past/, /Cannot change past/],
    [{ type: 'ongoing', allowUserCancel: true, userCantCancelWithinXDaysPrior: 2 }, 49, null, null],
    [{ type: 'ongoing', allowUserCancel: true, userCantCancelWithinXDaysPrior: 2 }, 47, /within 48 hours/, /within 48 hours/],
    [{ type: 'ongoing', allowUserCancel: true }, 1, /has been redeemed/, /has been redeemed/, true],
    [{ type: 'ongoing', allowUserCancel: true, autoRedeem: true }, 1, null, null, true],
    [{ type: 'recurring', allowUserCancel: true }, 1, null, /cannot be changed\. Please contact staff for urgent changes/],
    [
      { type: 'ongoing', allowUserCancel: false },
      99,
      /cannot be cancelled\. Please contact staff for urgent cancellations/,
      /cannot be changed/,
    ],
  ];
  for (const [terms, hours, cancel, change, redeemed = false] of table) {
    const booking = { bookable: terms as BookableRecord, startTime: inHours(hours), redeemed };
    for (const [what, sentence] of Object.entries({ cancel, change }) as ['cancel' | 'change', RegExp | null][]) {
      const problem = changeProblem(booking, what, now);
      if (sentence) assert.match(problem ?? '', sentence);
      else assert.equal(problem, null);
      const asked = changeProblem({ ...booking, status: 'request' }, what, now);
      assert.equal(asked, what === 'cancel' && hours > 0 && !/redeemed/.test(problem ?? '') ? null : problem, 'only asked for');
    }
  }
});

test('which points a booking was paid with', () => {
  const rule = (claimCost: number, more: Partial<RewardAssetRule> = {}) =>
    ({ ...newRule('claimer'), claimerAssetType: 'bookable', selectedAssetId: 'yoga', claimCost, ...more }) as RewardAssetRule;
  const table: [name: string, booking: FieldsOf<'bookings'>, rules: RewardAssetRule[], points: number][] = [
    ['by what was taken', { claimsTaken: true, bookable: { rewardCost: 7 } }, [rule(3)], 7],
    ['by what the program asks', { claimsTaken: true, bookable: { rewardCost: null } }, [rule(3)], 10],
    ['by the bookable', { bookable: { rewardCost: 5, rewardPrograms: ['visits'] } }, [rule(3)], 5],
    ['by the only rule', { bookable: { rewardCost: 5, rewardPrograms: [] } }, [rule(3), rule(9, { selectedSubAssetId: 'other' })], 3],
    ['by the first of several', { rewardClaimerActive: {} }, [rule(3), rule(4)], 3],
    ['by nobody knows which', {}, [rule(3), rule(4)], 0],
  ];
  for (const [name, booking, rewardProgramAssetConfigs, points] of table) {
    const program = { ...newRewardProgram(), id: 'visits', requiredStamps: 10, rewardProgramAssetConfigs };
    const record = { bookableId: 'yoga', bookableItemId: 'mon', bookable: {}, ...booking } as BookingRecord;
    assert.equal(pointsPaid(record, program), points, name);
    const note = pointsNote({ ...record, rewardProgramActive: true }, program);
    assert.match(note, points ? new RegExp(`${points} points .*ask staff`) : /^$/, name);
    assert.equal(pointsNote({ ...record, rewardProgramActive: true, refundedPoints: 5 }, program), '');
    const waits = pointsNote({ ...record, rewardProgramActive: true, status: 'request', claimsTaken: true }, program);
    assert.match(waits, /^ You get your \d+ points back\.$/, name);
  }
});

test('a booking keeps what was booked, and neither the other dates nor what makes them', () => {
  const yoga = {
    name: 'yoga',
    type: 'recurring' as const,
    recurranceConfigs: [newWeeklyRule('rule', '18:0')],
    recurringOptions: { eventMaxCapacity: null, bookableItems: [newClassItem('mon'), newClassItem('tue')] },
  };
  assert.deepEqual(copyForBooking(yoga, 'tue'), {
    ...yoga,
    recurranceConfigs: [],
    recurringOptions: { eventMaxCapacity: null, bookableItems: [newClassItem('tue')] },
  });
});
