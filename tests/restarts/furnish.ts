/*
 * Prepares a data folder with a business that has little to sell and much that follows from a
 * sale. It starts a test business on that folder, writes the catalogue and the rules, creates the
 * daily plan through the business's own functions, and signs up the members. By the time the
 * caller gets the members and the plan, this business is closed and the folder is free for another
 * process.
 */
import { newAutoprocessor, newProcessTemplate } from '#domain/automations';
import { bookablesPath, newBookable, newClassItem } from '#domain/bookables';
import { checkoutSettingsPath } from '#domain/checkout';
import type { Data } from '#domain/documents';
import { newProduct, newTracker } from '#domain/products';
import { newRewardProgram, programsPath } from '#domain/rewards';
import { subscribablesPath } from '#domain/subscriptions';
import { newWebhook, webhooksPath } from '#domain/webhooks';
import { systemClock } from '../../server/clock.ts';
import { firstLocation } from '../../server/seed/documents.ts';
import { type Person, testBusiness } from '../business.ts';
import { sellGold } from '../subscription-fixture.ts';

/**
 * The ids of the classes are the texts from 0 to 11, and the checks afterwards count on that.
 */
export const classes = 12;
export const places = 7;
export const mats = 60;
/** How many people get the news besides those who use the app. */
export const readers = 60;
/**
 * Also the subject by which the mails for orders are counted.
 */
export const thanks = 'Thank you';

const day = 24 * 60 * 60_000;
const merge = (path: string, data: Data) => ({ type: 'merge', path, data }) as const;

/** Classes with few places, mats that run out, a subscription that renews each day, a rule and a webhook for each order. */
export async function furnish(dataDir: string, webhook: string) {
  // Disposed of when the function ends, also after an error, so the folder isn't in use when the
  // caller copies it.
  await using business = await testBusiness({ dataDir }, systemClock);
  const { call, documents, owner } = business;
  // Open on all seven days in UTC, so that orders are hardly ever refused for the hour at which a
  // test runs.
  const always = Array.from({ length: 7 }, () => ({ day: '', open: '00:01', close: '23:59' }));
  const stamp = { rewardPrograms: ['points'], rewardStamps: 1 };
  const bookableItems = Array.from({ length: classes }, (_, n) => {
    // Class n begins 60 + n days from now. The clock may jump by days during a test, and the
    // classes must still lie ahead.
    const startTime = new Date(Date.now() + (60 + n) * day);
    // Prices run from 10 to 21, so a booking charged at the price of another class shows.
    return { ...newClassItem(`${n}`), name: `class ${n}`, price: 10 + n, capacity: places, startTime, endTime: startTime };
  });
  await documents.write([merge(`location/location/locations/${firstLocation}`, { openingHours: always, openingHoursTz: 'UTC' })]);
  await documents.write([
    merge(checkoutSettingsPath, { orderStatus: [{ name: 'new' }], allowedPaidOrderingGroups: ['all'] }),
    merge(`${programsPath}/points`, newRewardProgram({ name: 'points' })),
    merge('products/mat', {
      ...newProduct(),
      ...stamp,
      id: 'mat',
      title: 'mat',
      price: 20,
      basePrice: 20,
      inventoryTrackers: [{ ...newTracker('all', firstLocation), number: mats }],
    }),
    merge(`${bookablesPath}/yoga`, {
      ...newBookable(),
      ...stamp,
      name: 'yoga',
      type: 'recurring',
      allowDoubleBook: true,
      availableAt: firstLocation,
      autoConfirm: true,
      inappPayment: 'required',
      allowUserCancel: true,
      // Who gets less than all of it back has the points at once
      autoRefundOnUserCancelPercentage: 50,
      recurringOptions: { bookableItems },
    }),
    merge(`${webhooksPath}/orders`, { ...newWebhook(), id: 'orders', asset: 'order_received', url: webhook }),
    merge(
      'autoprocessors/thanks',
      newAutoprocessor({
        triggerTypes: ['order'],
        processTemplates: [newProcessTemplate({ type: 'email', title: thanks, message: thanks, minsFromTrigger: 5 })],
      }),
    ),
    ...Array.from({ length: readers }, (_, n) => merge(`users/reader${n}`, { id: `reader${n}`, email: `reader${n}@example.com` })),
  ]);

  const { record } = await sellGold(business);
  const sold = async (path: string, body: Data) => (await call(`stripeExpressApp/product/${path}`, body, await owner())).body.id as string;
  // The product comes first, since the plan needs its id. With a day as interval, a jump of three
  // days makes renewals due.
  const terms = { productid: await sold('add', { name: 'daily' }), currency: 'aud', interval: 'day', amount: 300, nickname: 'daily' };
  const planId = await sold('addplan', terms);
  // Takes over the first plan of the record and changes only its id and interval.
  const plan = { ...record.plans![0]!, stripePlanId: planId, interval: 'day' as const };
  const subscribable = { ...record, stripePlanId: planId, plans: [plan] };
  await documents.write([merge(`${subscribablesPath}/gold`, subscribable)]);

  const people: Person[] = [];
  while (people.length < 8) people.push(await business.member());
  // What the writes set off has to finish before the business is closed at the return.
  await documents.settled();
  return { people, planId, subscribable };
}
