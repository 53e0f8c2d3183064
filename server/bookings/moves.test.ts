/*
 * Checks what members read, and what their lists show, when staff move, call off or rename dates.
 * Every test starts from the same class on three evenings, books dates for members, changes the
 * class and compares the messages sent since the last `read`. Each `read` therefore also clears
 * what came before, and leaving one out would mix older messages into the next comparison.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Data } from '#domain/documents';
import { bookingTitle } from '#domain/bookings';
import type { Person } from '../../tests/business.ts';
import { openStudio } from '../../tests/open-studio.ts';
import { hour, later } from '../../tests/studio.ts';
import { sent } from '../../tests/wait-for-jobs.ts';

const day = 24 * hour;

/** Yoga on three evenings. Members can cancel until a day before. */
async function threeEvenings() {
  const business = await openStudio();
  const { booking, change, done, item, store } = business;
  const at = (hours: number) =>
    ['wed', 'thu', 'fri'].map((id, n) => {
      // `at(0)` is 6 PM on each evening, and `at(1)[1]` is `later` plus 25 hours: Thursday, 7 PM.
      const start = later.getTime() + n * day + hours * hour;
      return {
        ...item('yoga'),
        id,
        name: 'Yoga',
        price: 20,
        capacity: id === 'thu' ? 2 : 10,
        startTime: new Date(start),
        endTime: new Date(start + hour),
      };
    });
  const settings = { inappPayment: 'optional', statusNotifications: [], allowUserCancel: true, userCantCancelWithinXDaysPrior: 1 };
  await change('yoga', ...Object.entries(settings), ['name', 'Classes'], ['recurringOptions.bookableItems', at(0)]);
  await done();
  // Whatever the setup itself has sent is counted as heard.
  let heard = sent(business).length;
  return Object.assign(business, {
    at,
    moveTo: (items: Data[]) => change('yoga', ['recurringOptions.bookableItems', items]),
    book: async (person: Person, ids: string[], more: Data = {}) => {
      for (const bookableItemId of ids) await store(person, booking(person, { bookableItemId, ...more }));
    },
    /** Each message in full. */
    async read() {
      await done();
      const all = sent(business);
      // Arguments are evaluated from left to right: the first is still the old count, the second
      // already sets the new one. With 2 heard and 5 sent, `splice(2, 5)` returns the last three.
      // Of each text, only the part before the first blank line is kept.
      return all.splice(heard, (heard = all.length)).map((message) => ('text' in message ? message.text.split('\n\n')[0]! : ''));
    },
  });
}

test('a class that moves: each member reads once from when to when, for all their dates, and how to get out', async () => {
  await using business = await threeEvenings();
  const { at, book, change, moveTo, read, until } = business;
  const [anna, ben] = [await business.member(), await business.member()];
  // Friday is booked first, yet the message has to begin with Wednesday: dates are listed by time,
  // not in the order of booking.
  await book(anna, ['fri', 'wed']);
  // Three people don't fit into Thursday's two places, so this is a request, and the message says
  // waitlist.
  await book(ben, ['thu'], { number: 3, bookableItem: { price: 60 }, status: 'request' });
  await read();

  await moveTo(at(1));
  const yoga = 'Classes - Yoga';
  // Sorted, because the order between the two members doesn't matter; a bracket comes before
  // letters, which puts Ben's first.
  assert.deepEqual((await read()).sort(), [
    `${yoga} (waitlist) has moved from Thu 10 Jan, 6:00 PM to Thu 10 Jan, 7:00 PM (8:00 PM)\nIf you can’t come, you can cancel it under Bookings.`,
    `${yoga} has moved from Wed 9 Jan, 6:00 PM to Wed 9 Jan, 7:00 PM (8:00 PM)\n` +
      'Yoga : from Fri 11 Jan, 6:00 PM to Fri 11 Jan, 7:00 PM (8:00 PM)\nIf you can’t come, you can cancel them under Bookings.',
  ]);

  // It is now 4 PM on Wednesday. That evening is less than a day away and can't be cancelled any
  // more, while Friday still can, so the next text has to offer both ways.
  await until(new Date(later.getTime() - 2 * hour));
  await read();
  // Twice in a row: what they read last is what the next one begins with, or they read of one move alone
  await Promise.all([moveTo(at(2)), moveTo(at(3))]);
  const [first, ...others] = (await read()).filter((text) => text.includes('Wed'));
  // From 7 PM straight to 9 PM: the step to 8 PM in between appears in no message.
  assert.match(first!, /^Classes - Yoga has moved from Wed 9 Jan, 7:00 PM to Wed 9 Jan, 9:00 PM/);
  assert.match(first!, /If you can’t come, you can cancel under Bookings, or ask staff where that’s no longer possible\.$/);
  assert.deepEqual(others, []);

  // `with` copies the list and replaces Wednesday alone, so Friday and Ben's Thursday must not be
  // mentioned.
  await moveTo(at(3).with(0, at(4)[0]!));
  assert.deepEqual(await read(), [
    `${yoga} has moved from Wed 9 Jan, 9:00 PM to Wed 9 Jan, 10:00 PM (11:00 PM)\nIf you can’t come, please ask staff to cancel it.`,
  ]);
  // Neither a name nor a time changes, so no booking follows.
  await change('yoga', ['description', 'Bring a mat']);
  assert.deepEqual(await read(), []);
});

test('several dates that are called off together are one message, with all that comes back', async () => {
  await using business = await threeEvenings();
  const { book, call, db, pay, read, until } = business;
  const [anna, staff] = [await business.member(), await business.member('staff')];
  for (const id of ['fri', 'wed', 'thu']) {
    await book(anna, [id], { paid: true, paymentMethod: 'stripe', paymentIntentId: await pay(anna, 20) });
  }
  await read();
  const off = { bookableId: 'yoga', dates: ['wed', 'thu', 'fri'] };
  // Makes every update of a booking fail, so that calling off gets stuck until the trigger is
  // dropped.
  db.exec("CREATE TRIGGER stuck BEFORE UPDATE ON documents WHEN old.collection = 'bookings' BEGIN SELECT RAISE(ABORT, 'stuck'); END");
  const { error } = console;
  console.error = () => {};
  // Staff press it again, as nothing seems to happen
  for (let times = 0; times < 2; times++) await call('stripeExpressApp/bookings/callOff', off, staff);
  // Nobody may read of a cancellation that hasn't been stored.
  assert.deepEqual(await read(), []);
  db.exec('DROP TRIGGER stuck');
  // Half an hour on, what failed has had its chance to run again.
  await until(new Date(business.clock.now().getTime() + hour / 2));
  console.error = error;
  const dates = 'Wed 9 Jan, 6:00 PM (7:00 PM)\nYoga : Thu 10 Jan, 6:00 PM (7:00 PM)\nYoga : Fri 11 Jan, 6:00 PM (7:00 PM)';
  // Pressed twice and repeated after failing, it is still one message for each step, and the three
  // payments of $20 are added up to $60.
  assert.deepEqual(await read(), [`Booking cancelled. Classes - Yoga : ${dates}`, `Booking refunded $60. Classes - Yoga : ${dates}`]);
});

test('what is still to come has its new name in every list', async () => {
  await using business = await threeEvenings();
  const { at, book, change, documents, moveTo, read, until } = business;
  const anna = await business.member();
  await book(anna, ['wed', 'thu']);
  // Wednesday's class ended at 7 PM and it is 8 PM now, so only Thursday is still to come.
  await until(new Date(later.getTime() + 2 * hour));
  await read();
  await moveTo(at(0).map((item) => ({ ...item, name: 'Pilates' })));
  await change('yoga', ['name', 'Evenings']);
  // A new name alone is no news to members.
  assert.deepEqual(await read(), []);
  const titles = (collection: string) =>
    documents.query({
      collection,
      where: [{ field: 'uid', op: '==', value: anna.uid }],
      order: [{ field: 'startTime', direction: 'asc' }],
    });
  for (const collection of ['bookings', `users/${anna.uid}/bookings`]) {
    // Wednesday keeps both names from when it was booked, and Thursday has both new ones, in the
    // booking as well as in the member's copy.
    assert.deepEqual(titles(collection).map((one) => bookingTitle(one as never)), ['Classes - Yoga', 'Evenings - Pilates']); // prettier-ignore
  }
});
