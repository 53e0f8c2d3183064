/*
 * Gives one member a wide spread of data and payments, deletes the account, and checks what is
 * cancelled, refunded, kept and wiped. The setup is long because each record made there is a
 * possible leftover for the checks that follow. The member's details carry a rare surname, so one
 * search through the database tables finds what remains. Revenue worked out from the staff's
 * documents is then held against the net card charges. At the end the clock runs on for six weeks
 * to show that neither messages nor charges follow.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { bookablesPath } from '#domain/bookables';
import { checkoutSettingsPath } from '#domain/checkout';
import type { Data } from '#domain/documents';
import { newEngagement } from '#domain/engagements';
import { newSubmission } from '#domain/forms/form';
import { newNotification, newsPath } from '#domain/notifications';
import { leaderboardPath, newRewardProgram, newRule, programsPath } from '#domain/rewards';
import { newSubscription } from '#domain/subscriptions';
import { memberMessage, supportPath } from '#domain/support';
import { revenueOfBooking, revenueOfOrder } from '#domain/revenue';
import type { UserRecord } from '#domain/user-records';
import { setCopies } from '../../app/core/update-copies.ts';
import type { Person } from '../business.ts';
import { allDone, sent } from '../wait-for-jobs.ts';
import { payForPlan, sellGold } from '../subscription-fixture.ts';
import { later, studio } from '../studio.ts';
import { firstLocation } from '../../server/seed/documents.ts';
import { following, listeners } from './following.ts';

const merge = (path: string, data: Data) => ({ type: 'merge', path, data }) as const;

test('who deletes their account leaves free places and what came in, and hears nothing more', async () => {
  await using business = await studio();
  const { call, clock, db, documents, pay, post, booking, store } = business;
  const { record: gold, gold: goldPlan } = await sellGold(business);
  const visits = { ...newRule('earner'), earnerAssetType: 'bookable', selectedAssetId: 'yoga', earns: 1 };
  // These settings have to be there before the bookings and the deletion. The 50 percent is what
  // later turns a paid 20 into a refund of 10.
  await documents.write([
    merge(checkoutSettingsPath, { allowedUnpaidOrderingGroups: ['all'] }),
    merge(`${programsPath}/visits`, { ...newRewardProgram(), leaderboard: true, rewardProgramAssetConfigs: [visits] }),
    merge(`${bookablesPath}/yoga`, { allowUserCancel: true, autoRefundOnUserCancelPercentage: 50, inappPayment: 'optional' }),
    merge('products/mat', { title: 'mat', type: 'physical', basePrice: 20, price: 20, options: [] }),
    merge('interactorConfigs/chat', {}),
    ...listeners([], [['Soon', 'booking', -120], ['Hello', 'new_user', 3 * 24 * 60]]), // prettier-ignore
  ]);

  // The surname is also part of the email, the photo's address and the push token, so a single
  // pattern finds them all. A detail added without it would escape the search.
  const email = 'anna@quillfeather.example';
  const { uid } = (await post('/accounts/create', { email, password: 'secret' })).body.account;
  const anna: Person = await business.signIn({ email, password: 'secret' });
  const database = business.connect(anna).business;
  const names = { firstName: 'anna', lastName: 'quillfeather', phone: '0412 345 678', photo: `${business.url}/quillfeather.jpg` };
  await database.doc(`users/${uid}`).update({ ...names, activeLocation: firstLocation });
  const own = { ...names, email };
  assert.equal(documents.read(`staffDisplay/${firstLocation}`)!['newCustomers'], 1);
  const { news, charged } = following(business, anna);

  // Each call makes a new payment, so use it once per booking. The same price goes into the item,
  // the amount paid and the charge, which keeps the later sums comparable.
  const byCard = async (price: number) => ({
    bookableItem: { price },
    paid: true,
    paymentMethod: 'stripe',
    paymentAmount: price,
    paymentIntentId: await pay(anna, price),
  });
  const comes = await store(anna, booking(anna, { ...own, ...(await byCard(20)) }));
  await call('stripeExpressApp/rewards/stored', { kind: 'bookings', id: comes['id'] }, anna);
  // Needed before the next line, which is the same member's second booking for yoga. That one
  // stays a request for two places, so the deletion meets both a booking that stands and one still
  // waiting.
  await documents.write([merge(`${bookablesPath}/yoga`, { allowDoubleBook: true })]);
  const waits = await store(anna, booking(anna, { ...own, number: 2, status: 'request', ...(await byCard(40)) }));
  const free = { bookableId: 'advice', bookableItemId: 'talk', bookableItem: { price: 0 } };
  await documents.write([merge(`${bookablesPath}/advice`, { autoConfirm: true })]);
  const calls = await store(anna, booking(anna, { ...own, ...free, startTime: later }));
  // This past booking goes straight into the archive. It isn't among the documents that may keep
  // personal data, so the deletion has to reach the archive, too.
  const was = { ...booking(anna, { ...own, ...free, startTime: new Date('2029-12-01') }), id: 'was' };
  await documents.write([merge('bookingsArchive/was', was)]);

  const line = { product: { id: 'mat', title: 'mat', price: 20 }, quantity: 1 };
  // The cart line is stored first because the order has to carry the id it gets here.
  const { id: lineId } = await database.collection(`users/${uid}/cart`).add(line);
  const order = {
    ...own,
    id: 'mat',
    uid,
    cart: [{ ...line, id: lineId }],
    price: 20,
    paid: true,
    paymentType: 'stripe',
    location: firstLocation,
  };
  const batch = database.batch();
  // `setCopies` only adds to the batch; nothing of the order is stored until the commit.
  setCopies(batch, 'orders', { ...order, paymentIntentId: await pay(anna, 20) });
  await batch.commit();
  const subscriptionId = await payForPlan(business, anna, goldPlan);
  const terms = { id: 'gold', subscriptionId, customerId: null, planId: goldPlan, location: firstLocation, shippingAddress: null };
  const person = documents.read(`users/${uid}`) as UserRecord;
  const subscribing = database.batch();
  setCopies(subscribing, 'subscriptions', newSubscription(person, gold, terms));
  await subscribing.commit();

  const waiver = { ...newSubmission(), id: 'waiver', uid, email, name: 'anna quillfeather', profileImage: names.photo, submitted: true };
  const signing = database.batch();
  setCopies(signing, 'formSubmissions', waiver);
  await signing.commit();

  await database.doc(`interactions/hi`).set({ id: null, interactorId: 'gym', senderUid: uid, text: 'Hi all', time: clock.now() });
  await database.doc(`engagements/like`).set(newEngagement(person, 'hi', { reactionId: 'like', comment: null, share: null }));
  await database.collection(supportPath(uid)).add(memberMessage(person, 'When do you open?'));
  await database.collection(`users/${uid}/pushTokens`).add({ token: 'quillfeather' });
  // Still scheduled when the account goes, so it is one of the things that mustn't reach the
  // member afterwards.
  const letter = { ...newNotification(), title: 'News', description: 'We are open on Sundays', push: false, email: true };
  await documents.write([{ type: 'set', path: `${newsPath}/sunday`, data: { ...letter, status: 'scheduled', scheduledTime: later } }]);
  await news();
  // The bookings cost 20 and 40, the order 20 and the plan 19.5. A plain `sort()` compares as
  // text, which suits these amounts but would put 100 before 20.
  assert.deepEqual((await charged()).sort(), [19.5, 20, 20, 40]);
  // Has to be read before the deletion, which removes the user record; the last check needs it to
  // look for cards.
  const customer = documents.read(`users/${uid}`)!['stripeCustomerId'];
  // Reads the item's `number`, which counts places taken: it falls from 9 to 8 as the standing
  // booking is cancelled. The waiting request for two places doesn't change it.
  const left = () => documents.read(`${bookablesPath}/yoga`)!['recurringOptions'].bookableItems[0].number;
  assert.equal(left(), 9);

  assert.equal((await call('stripeExpressApp/user/delete', { uid, password: anna.password }, anna)).status, 200);
  await allDone(business);

  assert.equal(left(), 8);
  const ben = await business.member();
  // Another member books the very talk and time that the deleted account had held.
  await store(ben, booking(ben, { ...free, startTime: later }));
  const staffs = (path: string) => documents.read(path)!;
  // The standing booking gets back half of its 20, the unanswered request its full 40. Both keep
  // the name, as money was involved, whereas the free booking loses name and email.
  assert.partialDeepStrictEqual(staffs(`bookings/${comes['id']}`), { status: 'cancelled', refundedAmount: 10, lastName: 'quillfeather' });
  assert.partialDeepStrictEqual(staffs(`bookings/${waits['id']}`), { status: 'cancelled', refundedAmount: 40 });
  assert.partialDeepStrictEqual(staffs(`bookings/${calls['id']}`), { status: 'cancelled', lastName: null, email: null });
  assert.partialDeepStrictEqual(staffs('orders/mat'), { price: 20, email, status: 'received' }, 'staff still have to send it');
  assert.partialDeepStrictEqual(staffs('subscriptions/gold'), { status: 'cancelled' });

  /** Wherever anything of the person can still be read, in any table. */
  const traces = () => {
    // Takes the tables from the schema, so a new one is searched without touching the test. The
    // phone is also matched without its leading zero, as in +61412345678. A hit in `documents` is
    // reported by path, any other by its table's name, which the expected list doesn't contain, so
    // it fails the check.
    const tables = db.prepare("SELECT name FROM sqlite_schema WHERE type = 'table'").all() as { name: string }[];
    return tables.flatMap(({ name }) =>
      (db.prepare(`SELECT * FROM "${name}"`).all() as Data[])
        .filter((row) => /quillfeather|412345678|0412 345 678/i.test(JSON.stringify(row)))
        .map(({ collection, id }) => (name === 'documents' ? `${collection}/${id}` : name)),
    );
  };
  const accountedFor = [`bookings/${comes['id']}`, `bookings/${waits['id']}`, 'orders/mat', 'subscriptions/gold', 'formSubmissions/waiver'];
  // Payments of the subscription may keep traces as well. They are looked up because the test
  // doesn't know their ids.
  const payment = documents.paths({ collection: 'subscriptionPayments', where: [], order: [] });
  assert.deepEqual(traces().sort(), [...accountedFor, ...payment].sort());
  assert.doesNotMatch(JSON.stringify(accountedFor.map(staffs)), /jpg/, 'the picture itself is gone');
  assert.deepEqual(documents.below(`users/${uid}`), []);
  assert.equal(documents.read(`${leaderboardPath('visits')}/${uid}`), null);
  assert.partialDeepStrictEqual(documents.read('interactions/hi'), { text: 'Hi all', senderName: 'Deleted account' });

  // What the business keeps: 20 - 10 and 40 - 40 for the bookings, 20 for the order. The charges
  // show the same three amounts plus the plan's 19.5, after dividing by 100 because they are in
  // cents.
  const taken = [comes, waits].map(({ id }) => revenueOfBooking(staffs(`bookings/${id}`) as never, 10, false));
  const kept = [...taken, revenueOfOrder(staffs('orders/mat') as never, 10, false)].map(({ gross, refunded }) => gross - refunded);
  const charges = async () => {
    const { data } = (await call('stripeExpressApp/charges/getAll', {}, await business.owner())).body;
    return (data as Data[]).map((charge) => (charge['amount'] - charge['amount_refunded']) / 100).sort();
  };
  assert.deepEqual([kept, await charges()], [[10, 0, 20], [0, 10, 19.5, 20]]); // prettier-ignore

  for (let week = 0; week < 6; week++) {
    // Letting the jobs finish after each week runs them close to when they fall due. The 42 days
    // outlast any calendar month, so a monthly renewal would show up in the charges.
    clock.move({ days: 7 });
    await allDone(business);
  }
  // A message can be addressed to the user id or to the email, so both are checked.
  const messages = sent(business).filter((message) => [uid, email].includes(message.to));
  assert.deepEqual(messages, []);
  assert.deepEqual(await charges(), [0, 10, 19.5, 20], 'nothing is charged any more');
  assert.deepEqual(db.prepare('SELECT * FROM local_cards WHERE id = ? OR (owner = ? AND kind = ?)').all(customer, customer, 'card'), []);
});
