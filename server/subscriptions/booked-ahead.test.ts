/*
 * Checks what becomes of places booked ahead when the membership behind them ends, begins anew or
 * is merged into another. A shared setup gives one member two memberships, a class that discount
 * codes make free and a sauna that needs a group. The tests write subscriptions straight to the
 * documents, wait until the jobs that follow are done, and then compare three things: the price in
 * the booking, the messages sent and the matters that staff have to answer. Without that wait they
 * would compare the state from before.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type BookableRecord, newBookable } from '#domain/bookables';
import { checkoutSettingsPath } from '#domain/checkout';
import { type DiscountCode, newDiscountCode } from '#domain/discounts';
import type { Data } from '#domain/documents';
import { mattersPath } from '#domain/matters';
import { segmentsPath } from '#domain/segments';
import { newSubscribable, subscribablesPath } from '#domain/subscriptions';
import { type Person, put } from '../../tests/business.ts';
import { hour, later, studio } from '../../tests/studio.ts';
import { allDone, sent } from '../../tests/wait-for-jobs.ts';

const week = 7 * 24 * hour;

/** Pilates is free with "Gold" and "Silver". Only who has "Gold" can book the sauna. */
async function club() {
  const business = await studio();
  const { documents } = business;
  // Three dates of an hour, a week apart. Their ids, such as `pilates1`, are what `book` puts
  // together from the name and the week. In the messages, weeks 1 and 2 are 16 and 23 January, so
  // week 0 is 9 January.
  const dates = (name: string, price: number) =>
    [0, 1, 2].map((weeks) => {
      const startTime = new Date(later.getTime() + weeks * week);
      return { id: `${name}${weeks}`, name, price, capacity: 10, startTime, endTime: new Date(startTime.getTime() + hour) };
    });
  const weekly = (name: string, price: number, more: Partial<BookableRecord> = {}) =>
    put(`bookables/bookables/bookables/${name}`, {
      ...newBookable(),
      name,
      type: 'recurring',
      allowUserCancel: true,
      userCantCancelWithinXDaysPrior: 2,
      recurringOptions: { eventMaxCapacity: null, bookableItems: dates(name, price) },
      ...more,
    });
  // Takes the whole price off pilates for one group. The group's name is the code as well, so a
  // booking shows whose discount it has.
  const freeWith = (onlyGroup: string) =>
    newDiscountCode({ percentage: 100, code: onlyGroup, onlyGroup, onlyBookable: 'pilates', autoApply: true });
  // The membership `gold` puts its members into the segment `golds`, and `silver` into `silvers`.
  // No membership leads to `trial`: a test adds somebody to it by hand.
  await documents.write([
    ...['gold', 'silver'].map((id) => put(`${subscribablesPath}/${id}`, { ...newSubscribable(), title: id, addToGroup: `${id}s` })),
    ...['golds', 'silvers', 'trial'].map((id) => put(`${segmentsPath}/${id}`, { name: id, index: 0 })),
    weekly('pilates', 20),
    weekly('sauna', 0, { requiredGroups: ['golds'] }),
    { type: 'merge', path: checkoutSettingsPath, data: { discountCodes: ['golds', 'silvers', 'trial'].map(freeWith) } },
  ]);
  const anna = await business.member();
  // The id of the membership is also that of the subscription, so a second call with another
  // status changes the same two records, and does not add a subscription.
  const subscribe = (subscribableId: string, status = 'active') => {
    const record = { uid: anna.uid, subscribableId, subscribableTitle: subscribableId, subscribable: { id: subscribableId }, status };
    return documents.write(['subscriptions', `users/${anna.uid}/subscriptions`].map((to) => put(`${to}/${subscribableId}`, record)));
  };
  // Stores a booking as the member's app would send it: with a code, the price is 0 and the 20
  // taken off are noted beside it. `more` comes last, so a test can put a price of its own in
  // place of the 0.
  const book = async (bookableId: string, weeks: number, code: DiscountCode | null, more: Data = {}) => {
    const free = { bookableItem: { price: 0 }, discountApplied: code ? 20 : 0, activeDiscountCode: code };
    const stored = await business.store(
      anna,
      business.booking(anna, { bookableId, bookableItemId: `${bookableId}${weeks}`, ...free, ...more }),
    );
    return stored['id'] as string;
  };
  const of = (id: string) => documents.read(`bookings/${id}`)!;
  const costs = (...ids: string[]) => ids.map((id) => of(id)['bookableItem'].price as number);
  const matters = () =>
    documents.query({ collection: mattersPath, where: [{ field: 'kind', op: '==', value: 'booked with a membership' }], order: [] });
  // Goes through the connection of the person and not straight to the documents, so that the rules
  // for members can refuse it. Both copies of the booking change in one batch.
  const cancel = async (person: Person, id: string) => {
    const batch = business.connect(person).business.batch();
    const changes = { status: 'cancelled', cancelledBy: 'user' };
    for (const path of [`bookings/${id}`, `users/${anna.uid}/bookings/${id}`]) batch.update(path, changes);
    await batch.commit();
  };
  return Object.assign(business, { anna, book, cancel, costs, freeWith, matters, of, subscribe });
}

/**
 * Keeps just the messages about a membership's end, a place that is free again or a cancellation,
 * so that others, whatever they are about, don't disturb the counts.
 */
const news = (business: Parameters<typeof sent>[0]) =>
  sent(business).flatMap((message) => ('text' in message && /has ended|free for you|cancelled/.test(message.text) ? [message.text] : []));

test('what was free with a membership is to be paid once that ends, and can be cancelled until it begins', async () => {
  await using business = await club();
  const { anna, book, cancel, clock, costs, documents, freeWith, matters, of, subscribe } = business;
  await subscribe('gold');
  const [over, next, last] = [
    await book('pilates', 0, freeWith('golds')),
    await book('pilates', 1, freeWith('golds')),
    await book('pilates', 2, freeWith('golds')),
  ] as const;
  // Takes the clock past the first date but not the second, so the membership ends between them.
  clock.move({ days: 4 });
  await subscribe('gold', 'cancelled');
  await allDone(business);
  assert.deepEqual(costs(over, next, last), [0, 20, 20], 'what was before stays free');
  assert.deepEqual(documents.read(`users/${anna.uid}/bookings/${next}`), of(next));
  // The discount is gone from the booking together with its code, but the place itself is kept: it
  // stays confirmed and is merely unpaid.
  assert.partialDeepStrictEqual(of(next), { paid: false, status: 'confirmed', discountApplied: 0, activeDiscountCode: null });

  assert.equal(news(business).length, 1);
  assert.match(news(business)[0]!, /"gold" has ended.*\npilates, Wed 16 Jan, 6:00 PM: \$20\npilates, Wed 23 Jan, 6:00 PM: \$20\n/);
  assert.match(matters()[0]!['line'], /^To be paid now: pilates, Wed 16 Jan.*; pilates, Wed 23 Jan[^;]*$/);

  clock.move({ days: 4, hours: 20 });
  // This is at most a day before the class on 16 January, as six days later the one on 23 January
  // is less than 48 hours away. The two days' notice that the class asks for would forbid it, but
  // doesn't hold for a place that has become payable in this way.
  await cancel(await business.signIn(anna), next);
  await allDone(business);
  assert.match(matters()[0]!['line'], /^To be paid now: pilates, Wed 23 Jan[^;]*$/, 'staff read what is left');
  await documents.write(
    [`bookings/${last}`, `users/${anna.uid}/bookings/${last}`].map((path) => ({
      type: 'merge',
      path,
      data: { paid: true, paymentMethod: 'cash', paymentAmount: 20 },
    })),
  );
  await allDone(business);
  assert.deepEqual(matters(), []);
  clock.move({ days: 6 });
  // This place has been paid for meanwhile, so the usual notice of two days counts again.
  await assert.rejects(cancel(await business.signIn(anna), last), /cannot be cancelled within 48 hours/);
});

test('another membership that covers it, and one that begins anew, leave it free', async () => {
  await using business = await club();
  const { book, costs, freeWith, matters, of, subscribe } = business;
  await subscribe('gold');
  await subscribe('silver');
  const id = await book('pilates', 1, freeWith('golds'));
  // The booking was made with the code for `golds`, but the one for `silvers` takes off just as
  // much, so there is nothing to pay and nobody to tell.
  await subscribe('gold', 'cancelled');
  await allDone(business);
  assert.deepEqual([costs(id), news(business), matters()], [[0], [], []]);
  await subscribe('silver', 'cancelled');
  await allDone(business);
  assert.deepEqual([costs(id), news(business).length, matters().length], [[20], 1, 1]);

  await subscribe('gold');
  await allDone(business);
  // The 20 taken off and the code are back in the booking, and the mark that the membership had
  // ended is cleared.
  assert.partialDeepStrictEqual(of(id), { discountApplied: 20, activeDiscountCode: { onlyGroup: 'golds' }, membershipEnded: null });
  assert.deepEqual([costs(id), matters()], [[0], []]);
  assert.match(news(business)[1]!, /free for you again:\npilates, Wed 16 Jan, 6:00 PM\n\n/);
});

test('what was free with a membership that staff merge is free with the other one', async () => {
  await using business = await club();
  const { book, costs, documents, freeWith, matters, subscribe } = business;
  // This code names the membership `gold` itself, not the segment `golds` that it leads to. So the
  // discount has to follow the merge by `mergedFrom`, as no subscription names `gold` afterwards.
  await documents.write([{ type: 'merge', path: checkoutSettingsPath, data: { discountCodes: [freeWith('gold')] } }]);
  await subscribe('gold');
  const id = await book('pilates', 1, freeWith('gold'));
  const [gold, silver] = ['gold', 'silver'].map((one) => `${subscribablesPath}/${one}`) as [string, string];
  await documents.write([
    { type: 'set', path: silver, data: { ...documents.read(gold), id: 'silver', title: 'silver', mergedFrom: 'gold' } },
    { type: 'delete', path: gold },
  ]);
  await allDone(business);
  // The subscription keeps its own id and place. Just the membership it points to is another one.
  assert.equal(documents.read('subscriptions/gold')!['subscribableId'], 'silver');
  assert.deepEqual([costs(id), news(business), matters()], [[0], [], []]);
  const ended = { type: 'merge', path: 'subscriptions/gold', data: { status: 'cancelled' } } as const;
  await documents.write([ended]);
  await allDone(business);
  // The merge has not cut the tie between booking and subscription: once that ends, the place
  // costs 20 as it would have before.
  assert.deepEqual(costs(id), [20]);
});

test('a segment that staff take somebody out of changes nothing, nor does what was paid', async () => {
  await using business = await club();
  const { anna, book, costs, documents, freeWith, matters, of, subscribe } = business;
  await subscribe('gold');
  await documents.write([put(`users/${anna.uid}/groups/trial`, { name: 'trial' })]);
  const trial = await book('pilates', 1, freeWith('trial'));
  await documents.write([{ type: 'delete', path: `users/${anna.uid}/groups/trial` }]);
  const paymentIntentId = await business.pay(anna, 20);
  // Overrides the free price from `book`: this place was paid in full, without a code, and so owes
  // nothing to any membership.
  const paid = { paid: true, paymentMethod: 'stripe', paymentAmount: 20, paymentIntentId, bookableItem: { price: 20 } };
  const full = await book('pilates', 2, null, { ...paid, membershipEnded: { code: freeWith('golds') } });
  assert.equal(of(full)['membershipEnded'], null, 'what members send');
  await subscribe('gold', 'cancelled');
  await allDone(business);
  // The trial place stays free although its group is gone, because no membership ended there. The
  // end of `gold` touches neither booking, as neither got its price from it.
  assert.deepEqual([costs(trial, full), matters(), news(business)], [[0, 20], [], []]);
});

test('staff read which places somebody could not book any more, and cancel them together', async () => {
  await using business = await club();
  const { book, call, costs, freeWith, matters, of, subscribe } = business;
  await subscribe('gold');
  // The sauna costs nothing by itself and needs no code. What `gold` gives there is the right to
  // book, so its end can't show in the price.
  const ids = [await book('sauna', 1, null), await book('sauna', 2, null), await book('pilates', 1, freeWith('golds'))];
  const states = () => ids.map((id) => of(id)['status']);
  await subscribe('gold', 'cancelled');
  await allDone(business);
  assert.deepEqual([states(), costs(...ids)], [Array(3).fill('confirmed'), [0, 0, 20]]);
  const [matter] = matters();
  assert.match(matter!['line'], /^To be paid now: pilates.* They couldn’t book this any more: sauna, Wed 16 Jan.*; sauna, Wed 23 Jan/);
  // The answer cancels the two sauna places and leaves pilates confirmed at 20. It also settles
  // the whole matter, including the line about what is to be paid.
  const { status } = await call('matters/answer', { id: matter!['id'], answer: 'cancel' }, await business.owner());
  await allDone(business);
  assert.deepEqual([status, states(), matters()], [200, ['cancelled', 'cancelled', 'confirmed'], []]);
  const told = news(business).filter((text) => text.includes('cancelled'));
  assert.equal(told.length, 1, 'in one message');
});
