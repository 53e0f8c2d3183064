/*
 * Plays one story against a test business: a member places two orders, one of which is posted and
 * partly refunded, while the other is refunded in full before it leaves. After the main stages it
 * compares stock, reward points, messages and the money that came in. The stages build on one
 * another, so late amounts depend on the orders and refunds before them. What news() returns is
 * new since its last call, so it is also called just to empty it.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { checkoutSettingsPath } from '#domain/checkout';
import { newDiscountCode } from '#domain/discounts';
import type { Data } from '#domain/documents';
import { orderInvoice } from '#domain/invoice';
import { locationsPath } from '#domain/locations';
import { type OrderRecord } from '#domain/orders';
import { newProduct, newTracker } from '#domain/products';
import { balancesPath, newRewardProgram, programsPath } from '#domain/rewards';
import { newShippingMethod, shippingMethodsPath } from '#domain/shipping';
import { newStatusStep } from '#domain/status-steps';
import { revenueOfOrder } from '#domain/revenue';
import { archiveCopies, updateCopies } from '../../app/core/update-copies.ts';
import { testBusiness } from '../business.ts';
import { firstLocation } from '../../server/seed/documents.ts';
import { buying } from './buying.ts';
import { following, listeners } from './following.ts';

const merge = (path: string, data: Data) => ({ type: 'merge', path, data }) as const;
const taxRate = 10;
const step = (name: string, notificationMessage: string | null = null) => ({
  ...newStatusStep(name),
  notify: !!notificationMessage,
  notificationMessage,
});
const shop = { rewardPrograms: ['points'], rewardClaimable: true, rewardPercentageDiscount: 100 };
/**
 * The order of the spreads matters: own follows shop, so the mat can turn rewardClaimable off
 * again, and the tracker comes last, so its number holds whatever own brings.
 */
const product = (id: string, price: number, number: number, own: Data) => ({
  ...newProduct(),
  id,
  title: id,
  price,
  basePrice: price,
  ...shop,
  ...own,
  inventoryTrackers: [{ ...newTracker(`${id}s`, firstLocation), number }],
});

test('one order is sent and in part given back, another is called off before it leaves the shop', async () => {
  await using business = await testBusiness();
  const { call, documents } = business;
  await documents.write([
    merge(`${locationsPath}/${firstLocation}`, { taxRate }),
    merge(checkoutSettingsPath, {
      orderStatus: [step('new'), step('packed', 'It is packed'), step('done')],
      applyPaymentPercentage: true,
      percentage: 2,
      shippingNotify: true,
      shippingNotificationMessage: 'On its way',
      discountCodes: [newDiscountCode({ code: 'TEN', percentage: 10 })],
    }),
    merge(`${programsPath}/points`, newRewardProgram({ name: 'points' })),
    merge(`${shippingMethodsPath}/post`, { ...newShippingMethod([firstLocation]), id: 'post', price: 7 }),
    merge('products/mat', product('mat', 20, 5, { rewardStamps: 2, rewardClaimable: false })),
    merge('products/bottle', product('bottle', 15, 3, { rewardCost: 6 })),
    ...listeners(['order_received', 'order'], [['How is it?', 'order', 24 * 60]]),
  ]);
  const anna = await business.member();
  const { uid } = anna;
  const sam = business.connect(await business.member('staff')).business;
  await documents.write([merge(`users/${uid}`, { activeLocation: firstLocation }), merge(balancesPath(uid), { points: 10 })]);
  const { news, points, reminders, cameIn } = following(business, anna);
  await news();
  const left = () => ['mat', 'bottle'].map((id) => documents.read(`products/${id}`)!['inventoryTrackers'][0].number);

  const { fill, order } = buying(business, anna);
  // Gives one amount per order, in the order they are passed, and hands over both the invoice and
  // the revenue calculation for the same records.
  const keptOf = (...orders: OrderRecord[]) =>
    cameIn<OrderRecord>(
      ...(['orders', orders] as const),
      (one) => orderInvoice(one, { taxName: 'GST', taxRate }),
      (one) => revenueOfOrder(one, taxRate, false),
    );
  // The amount is in cents but refunded is in whole currency, as 386 and 3.86 below show. Both
  // follow the spread order, so they win over fields of the same name in it.
  const refund = async (one: OrderRecord, refunded: number, amount: number) =>
    (await call('stripeExpressApp/sales/refund', { kind: 'orders', ...one, refunded, amount }, await business.owner())).status;

  // The claim answers with the code that the order then has to carry, so it must come before the
  // first order.
  const code = (await call('stripeExpressApp/discounts/claim', { code: 'TEN', kind: 'order' }, anna)).body.code;
  await fill('mat', 2);
  const sentOne = await order({ discountCode: code, shippingMethod: documents.read(`${shippingMethodsPath}/post`) as never });
  assert.deepEqual(await news(), { told: [], hooks: ['order_received', 'order: new'] });
  await fill('mat', 1);
  await fill('bottle', 1);
  const undone = await order({}, { rewardFor: 'bottle' });
  // Takes the messages of the second order out of the way, so that the next check of told holds
  // just those about packing and shipping.
  await news();
  // Of 5 mats 2 and 1 were bought, and of 3 bottles 1, which leaves 2 of both.
  assert.deepEqual(left(), [2, 2]);
  assert.deepEqual(points(), { points: 10 + 4 + 2 - 6 });
  assert.deepEqual(reminders(), ['How is it? 01-08T09:00', 'How is it? 01-08T09:00']);
  // The first is 2 × 20 less 10 %, plus 7 for the post, which is 43, and 2 % on top makes 43.86.
  // The second is one mat with the bottle paid in points: 20 × 1.02 = 20.4.
  assert.deepEqual(await keptOf(sentOne, undone), [43.86, 20.4]);

  await updateCopies(sam, 'orders', sentOne, { status: 'packed' });
  await updateCopies(sam, 'orders', sentOne, { shipped: true });
  // Sorted, so the check doesn't depend on which of the two messages came first.
  assert.deepEqual((await news()).told.sort(), ['It is packed', 'On its way']);
  assert.equal(await refund(sentOne, 0, 386), 200);
  assert.deepEqual([left(), points()], [[2, 2], { points: 10 }], 'a part of the price makes up for something');
  assert.deepEqual(await keptOf(sentOne, undone), [40, 20.4]);

  // These 2040 cents are the whole 20.4, so one mat and one bottle return to stock. The 2 points
  // earned go and the 6 spent come back: 10 − 2 + 6 = 14.
  assert.equal(await refund(undone, 0, 2040), 200);
  await news();
  assert.deepEqual(left(), [3, 3], 'nobody gets it, so others can buy it');
  assert.deepEqual(points(), { points: 10 + 4 }, 'what it has earned is gone, and what was paid in points is back');
  assert.deepEqual(await keptOf(sentOne, undone), [40, 0]);

  // Archiving comes before the last refund, which therefore has to work on an order that was
  // already moved.
  for (const one of [sentOne, undone]) await archiveCopies(sam, 'orders', one);
  // With 3.86 given back before, 4000 cents complete the 43.86. The 4 points for two mats go now,
  // 14 − 4 = 10.
  assert.equal(await refund(sentOne, 3.86, 4000), 200);
  assert.deepEqual(await news(), { told: [], hooks: [] });
  assert.deepEqual(left(), [3, 3], 'what was sent may come back broken, so staff take it in');
  assert.deepEqual(points(), { points: 10 });
  assert.deepEqual(await keptOf(sentOne, undone), [0, 0], 'the report reads the archive');
});
