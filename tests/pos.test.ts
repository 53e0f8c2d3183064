/*
 * Plays whole sales at the till in a browser, as staff would, then checks what the screen says
 * and, where a sale matters beyond the screen, which documents it left. Journeys that need goods
 * call stock first, which writes a common set of records and lays the journey's own on top. Staff
 * then open the till, often with a customer or class already named in the address, and tap through
 * to the review. The sums expected there follow from the seeded prices, so a changed price in
 * stock shifts totals across the journeys. Steps within a journey build on one another and cannot
 * be reordered.
 */
import assert from 'node:assert/strict';
import { newBookable } from '#domain/bookables';
import { checkoutSettingsPath } from '#domain/checkout';
import { dayjs } from '#domain/dates';
import { weekOf } from '#domain/opening-hours';
import { deviceZone } from '#domain/home-zone';
import { newDiscountCode } from '#domain/discounts';
import type { Data } from '#domain/documents';
import { newField, newForm } from '#domain/forms/form';
import { newProduct, newProductOption } from '#domain/products';
import { balancesPath, newRewardProgram, newRule, programsPath } from '#domain/rewards';
import { refuse } from '../server/documents/guards.ts';
import { type Start, journey } from './browser.ts';
import { until } from './person.ts';
import { submitSale } from './till.ts';

/**
 * In milliseconds, so that it can be added to a date's number and compared with the difference of
 * two times.
 */
const hour = 60 * 60_000;
const bookables = 'bookables/bookables/bookables';

/** A mug, a class for one, which is full, and whatever else there is. */
function stock({ business }: Start, more: Record<string, Data>) {
  const startTime = dayjs().add(1, 'day').hour(18).startOf('hour').toDate();
  // One place in all. The booking below takes it, so the class is full from the start: a sale can
  // only put someone on the waiting list or book over capacity.
  const tonight = { id: 'tonight', name: 'tonight', price: 20, capacity: 1, startTime, endTime: new Date(+startTime + hour) };
  const records: Record<string, Data> = {
    'products/mug': { ...newProduct(), title: 'mug', price: 10.37, basePrice: 10.37, options: ['lid'] },
    'productOptions/productOptions/productOptions/lid': { ...newProductOption(), id: 'lid', name: 'lid', price: 2 },
    [`${bookables}/yoga`]: { ...newBookable(), name: 'yoga', type: 'recurring', recurringOptions: { bookableItems: [tonight] } },
    'bookings/full': { bookableId: 'yoga', bookableItemId: 'tonight', status: 'confirmed', number: 1 },
    [checkoutSettingsPath]: { instorePaymentMethods: ['cash'] },
  };
  // The journey's own records come last and are merged, so they can change single fields of the
  // common ones. A journey that gives the mug only a price of 18 still has its title and options,
  // and one that gives only discount codes still has cash as a way to pay.
  const writes = [...Object.entries(records), ...Object.entries(more)];
  return business.documents.write(writes.map(([path, data]) => ({ type: 'merge', path, data })));
}

journey('staff at the till read that there are more with half a name than they see', async (start) => {
  // Six names begin with "ad", which is more than the till lists at once, and just one begins with
  // "adr". The hint must therefore show for the shorter text and go for the longer.
  const names = ['ada', 'adam', 'adele', 'adil', 'adnan', 'adrian'];
  // The first name doubles as uid and as document id, which works because no two are the same.
  await stock(start, Object.fromEntries(names.map((firstName) => [`users/${firstName}`, { uid: firstName, firstName, lastName: 'lee' }])));
  const sam = await start.person('staff', { at: '#/pos' });
  await sam.tap('Customer');
  await sam.fill('first', 'ad');
  await sam.see('Type more of the name to see others.');
  await sam.fill('first', 'adr');
  await sam.see('Adrian Lee');
  await sam.seeNoMore('Type more of the name to see others.');
});

journey('a guest buys a bit of everything', async (start) => {
  const { documents } = start.business;
  const time = dayjs().add(2, 'day').hour(9).startOf('hour').toDate();
  // The length counts base intervals: 2 of 15 minutes make a talk of 30 minutes. With the location
  // open from 9:00 to 9:30 on that day, the talk fits exactly once.
  const talk = { id: 'talk', name: 'talk', price: 45, bookingLength: 2, availableTimes: [time] };
  // the only time at which there is room
  const hours = weekOf(null).map((day, i) => (i === time.getDay() ? { ...day, open: '09:00', close: '09:30' } : day));
  await stock(start, {
    [`${bookables}/advice`]: {
      ...newBookable(),
      name: 'advice',
      type: 'ongoing',
      availableAt: 'north',
      ongoingOptions: { baseIntervalMins: 15, bookableItems: [talk] },
    },
    'location/location/locations/north': { name: 'north', openingHoursTz: deviceZone(), openingHours: hours },
    'forms/forms/forms/health': { ...newForm(), name: 'health', items: [{ ...newField('knee'), name: 'Knee', type: 'input_text' }] },
  });
  const sam = await start.person('staff', { at: '#/pos' });
  await sam.tap('Products');
  await sam.tap('Mug');
  await sam.tap('More');
  await sam.tap('lid $2');
  await sam.tap('Add to transaction');

  await sam.tap('Bookings');
  await sam.tap('Filter');
  // Narrowing to the location hides the class, which is not held there. The filter has to go back
  // to All further down before the class can be tapped.
  await sam.tap('North');
  await sam.seeNoMore('Yoga');
  await sam.tap('Advice');
  await sam.tap('Talk');
  // The label has to be made from the same time as the seeded one, here "9:00 am".
  await sam.tap(dayjs(time).format('h:mm a'));
  await sam.tap('Filter');
  await sam.tap('All');
  await sam.tap('Yoga');
  await sam.tap('tonight');
  await sam.tap('Add to waitlist');
  await sam.tap('Add to transaction');

  await sam.tap('Forms');
  await sam.tap('Health');
  await sam.fill('Knee', 'hurts');
  await sam.tap('Add to transaction');

  await sam.tap('Customer');
  await sam.fill('first', 'Kim');
  await sam.tap('Guest checkout');
  await sam.tap('Paid with "Cash"');
  await sam.tap('Review');
  // Two mugs, each with a lid, come to 2 × (10.37 + 2) = 24.74. The talk adds 45 and the class 20,
  // although the guest only joins its waiting list.
  await sam.see('$89.74');
  await submitSale(sam);
  await sam.see('Transaction complete');

  const all = (collection: string) => documents.query({ collection, where: [], order: [] });
  // The seeded booking is left out. Sorting by start puts the class, tomorrow at 18:00, before the
  // talk, the day after at 9:00, and the index used below relies on that.
  const bookings = all('bookings')
    .filter(({ id }) => id !== 'full')
    .toSorted((a, b) => a['startTime'] - b['startTime']);
  assert.deepEqual(
    bookings.map(({ status, bookableId }) => [status, bookableId]),
    [
      ['request', 'yoga'],
      ['confirmed', 'advice'],
    ],
    'only the full class has a waiting list',
  );
  const { startTime, endTime, ...advice } = bookings[1]!;
  // The end is half an hour after the start, as the two intervals of 15 minutes demand.
  assert.deepEqual([dayjs(startTime).format('H:mm'), endTime - startTime], ['9:00', hour / 2]);
  assert.partialDeepStrictEqual(advice, { firstName: 'Kim', paid: true, paymentAmount: 45 });
  // The order holds the goods alone, 24.74. The 45 for the talk stands on its booking as the
  // payment amount. A guest has no account, hence no uid.
  assert.partialDeepStrictEqual(all('orders')[0], { uid: null, price: 24.74 });
  assert.equal(all('formSubmissions')[0]!['form'].items[0].value, 'hurts');
});

journey('staff at the till read that a stranger may have signed up with an address', async (start) => {
  const { business } = start;
  const [anna, ben] = [await business.member(), await business.member()];
  // An order that was never paid says nothing of who made it
  const order = (id: string, uid: string, paid: boolean) => ({ id, uid, price: 20, paid, paymentType: 'cash', cart: [], time: new Date() });
  const orders = [order('a', anna.uid, false), order('b', ben.uid, true)];
  await business.documents.write(orders.map((data) => ({ type: 'set', path: `orders/${data.id}`, data })));
  // The last purchase is not part of what was written above; it appears on the user records
  // afterwards. Staff must not look before it is there for both, so that the two customers differ
  // only in whether their order was paid.
  for (const { uid } of [anna, ben]) await until(() => !!business.documents.read(`users/${uid}`)!['lastPurchase']);
  const staff = await start.person('staff', { at: '#/pos' });
  await staff.tap('Customer');
  await staff.fill('email', anna.email);
  await staff.see('Make sure that it is the right person');
  // The wait is set up before the address is typed, since a response that came in between would
  // otherwise be missed.
  const answered = staff.page.waitForResponse(/havePaid/);
  await staff.fill('email', ben.email);
  await answered;
  await staff.see(ben.email);
  // Gives the page a moment to draw the answer. Without it the check below could pass merely
  // because a warning had not appeared yet.
  await staff.page.waitForTimeout(200);
  await staff.seeNoMore('Make sure that it is the right person');
});

journey('what is a customer’s own goes with them', async (start) => {
  const { business } = start;
  const { documents } = business;
  const [anna, ben] = [await business.member(), await business.member()];
  // A claim costs 2 stamps and halves the price of a mug. Anna's 5 stamps cover it and Ben's 1
  // does not.
  const rule = { ...newRule('claimer'), claimerAssetType: 'product', selectedAssetId: 'mug', claimCost: 2, claimDiscount: 50 };
  const code = newDiscountCode({ name: 'for anna', percentage: 50, autoApply: true, onlyUid: anna.uid, onlyBookable: 'yoga' });
  const spring = newDiscountCode({ name: 'spring', percentage: 10 });
  await stock(start, {
    [checkoutSettingsPath]: { instorePaymentMethods: ['cash'], discountCodes: [code, spring] },
    [`${programsPath}/stamps`]: { ...newRewardProgram({ name: 'stamps' }), rewardProgramAssetConfigs: [rule] },
    [`users/${anna.uid}`]: { firstName: 'anna', lastName: 'berg' },
    [`users/${ben.uid}`]: { firstName: 'ben', lastName: 'berg' },
    [balancesPath(anna.uid)]: { stamps: 5 },
    [balancesPath(ben.uid)]: { stamps: 1 },
  });
  const sam = await start.person('staff', { at: `#/controls/users/${anna.uid}/detail`, width: 1280 });
  await sam.see('Anna Berg');
  // The address names the class as well as the customer, so the class is in the sale without being
  // tapped and counts towards the totals below.
  await sam.open(`#/pos?mode=user&uid=${anna.uid}&bookableId=yoga&bookableItemId=tonight`);
  await sam.see('Manage segments');
  await sam.tap('Items');
  await sam.tap('Products');
  await sam.tap('Mug');
  await sam.tap('Show Discounts');
  await sam.see('10% sp..');
  // Anna's code holds for the class only, so it is not offered on the mug, while the code without
  // such limits is.
  await sam.seeNoMore('50% fo..');
  await sam.tap('Add to transaction');
  await sam.tap('Customer');
  await sam.tap('Claim reward');
  await sam.tap('Use 2 for 50% off mug (1)');
  await sam.see('Reward claims');
  await sam.tap('Review');
  // Anna's code takes the class from 20 to 10, and the claim takes the mug from 10.37 to about
  // 5.18.
  await sam.see('$15.18');

  await sam.tap('Customer');
  await sam.tap('Remove User');
  await sam.fill('first', 'Ben');
  await sam.tap('Ben Berg');
  await sam.see('Manage segments');
  // The claim went with Anna. Ben cannot make one of his own with a single stamp.
  await sam.seeNoMore('Claim reward');
  await sam.tap('Paid with "Cash"');
  await sam.tap('Review');
  // Both are back at full price, 10.37 + 20: neither Anna's claim nor her code may carry over to
  // Ben.
  await sam.see('$30.37');
  await submitSale(sam);
  // The one place was taken before the sale began, so the till asks before it books a second
  // person into the class.
  await sam.see('1 of 1 places are taken.');
  await sam.tap('Book anyway');
  await sam.see('Transaction complete');
  await documents.settled();
  // Neither balance moved. Anna's claim was only chosen, never submitted, and so must cost her
  // nothing.
  assert.deepEqual(
    [anna, ben].map(({ uid }) => documents.read(balancesPath(uid))!['stamps']),
    [5, 1],
  );
});

journey('a discount that was tapped and not added is for nobody else, and what has no price is not sold', async (start) => {
  const product = (title: string, more: Data) => ({ ...newProduct(), title, ...more });
  await stock(start, {
    [checkoutSettingsPath]: { discountCodes: [newDiscountCode({ name: 'friends', percentage: 50 })] },
    'products/lamp': product('lamp', { basePrice: null, price: null }),
    'products/sample': product('sample', { basePrice: 0, price: 0 }),
    'products/poster': product('poster', { type: 'display', basePrice: 5, price: 5 }),
  });
  const sam = await start.person('staff', { at: '#/pos' });
  await sam.tap('Products');
  // A price of 0 is still a price, so the sample is listed, whereas the lamp with null is not. The
  // poster shows that a product of type display is listed too.
  await sam.see('Sample');
  await sam.see('Poster');
  await sam.seeNoMore('Lamp');
  await sam.tap('Mug');
  await sam.tap('Show Discounts');
  await sam.tap('50% fr..');
  // The first tap puts the mug away with its discount still chosen, and the second takes it up
  // afresh. The full 10.37 at the end proves that the discount did not survive this.
  await sam.tap('Mug');
  await sam.tap('Mug');
  await sam.tap('Add to transaction');
  await sam.tap('Review');
  await sam.see('$10.37');
});

journey('the till says whose sale it still has, and whoever comes next begins anew', async (start) => {
  const { business } = start;
  const anna = await business.member();
  await stock(start, { [`users/${anna.uid}`]: { firstName: 'anna', lastName: 'berg' } });
  const sam = await start.person('staff', { at: `#/pos?mode=user&uid=${anna.uid}`, width: 360 });
  await sam.see('Anna Berg');
  await sam.tap('Items');
  await sam.tap('Products');
  await sam.tap('Mug');
  await sam.tap('Add to transaction');
  // The reload below can only bring the sale back once it has been kept, so this has to come
  // first.
  await sam.keeps('sales', 'mug');
  await sam.page.reload();
  await sam.see('Anna Berg');
  await sam.see('Mug (1)');

  // only looked at
  await sam.tap('Mug');
  await sam.see('Add to transaction');
  await sam.tap('Customer');
  // Opening a product without changing anything does not count as choosing it: no question is
  // asked and the total stays at one mug.
  await sam.see('$10.37');
  await sam.tap('Items');
  await sam.tap('Products');
  await sam.tap('More');
  await sam.tap('Customer');
  // Raising the quantity does count as a choice, so leaving for the customer now asks what to do
  // with it.
  await sam.see('"Mug" is chosen, and not added yet.');
  await sam.tap('Add');
  // Three mugs at 10.37: the one added before the reload and the two just chosen.
  await sam.see('$31.11');

  await sam.tap('Items');
  await sam.tap('New sale');
  await sam.seeNoMore('Anna Berg');
  await sam.tap('Review');
  await sam.see('Nothing here yet');
  assert.deepEqual(business.documents.query({ collection: 'orders', where: [], order: [] }), []);
});

journey('a member pays the same whatever staff choose first, and once it is submitted no price changes', async (start) => {
  const { business } = start;
  const { documents } = business;
  const [anna, ben] = [await business.member(), await business.member()];
  // Applies only to a mug bought by someone in the group. Anna is in it from the start, while Ben
  // is put into it during the sale.
  const code = newDiscountCode({ name: 'members', percentage: 50, autoApply: true, onlyGroup: 'members', onlyProduct: 'mug' });
  const members = { id: 'members', name: 'members', index: 0 };
  await stock(start, {
    [checkoutSettingsPath]: { instorePaymentMethods: ['cash'], discountCodes: [code] },
    'groups/groups/groups/members': members,
    [`users/${anna.uid}/groups/members`]: members,
    [`users/${anna.uid}`]: { firstName: 'anna', lastName: 'berg' },
    [`users/${ben.uid}`]: { firstName: 'ben', lastName: 'berg' },
    'products/mug': { price: 18, basePrice: 18 },
  });
  const sam = await start.person('staff', { at: `#/pos?mode=user&uid=${anna.uid}` });
  await sam.see('Manage segments');
  await sam.tap('Items');
  await sam.tap('Products');
  await sam.tap('Mug');
  await sam.tap('Add to transaction');
  await sam.tap('Review');
  await sam.see('(Discount: 50% member...)');

  await sam.tap('Customer');
  await sam.tap('Remove User');
  await sam.fill('first', 'Ben');
  await sam.tap('Ben Berg');
  await sam.tap('Manage segments');
  await sam.tap('members');
  await sam.tap('Save');
  await sam.tap('Paid with "Cash"');
  await sam.tap('Review');
  await sam.see('Take $18');
  // The guard stays in place for the rest of the journey, so this flag is what lets the second
  // attempt through.
  let broken = true;
  documents.guard('orders/{id}', () => {
    if (broken) refuse('The disk is full.');
  });
  await submitSale(sam);
  await sam.tap('OK');
  await sam.expectProblem(/The disk is full/);
  // The failed attempt still left Ben in the group. From here on the code would fit him and halve
  // the 18 to 9, yet the price that staff have already asked for must stand.
  assert.ok(documents.read(`users/${ben.uid}/groups/members`), 'a member by now');
  await sam.seeNoMore(/Discount: 50%/);
  broken = false;
  await submitSale(sam);
  await sam.see('Transaction complete');
  // One order and no more: the refused attempt left none behind.
  assert.deepEqual(documents.query({ collection: 'orders', where: [], order: [] }).map(({ price }) => price), [18]); // prettier-ignore
});

journey('what another till has spent, a friend who stays away and the customer before leave nothing behind in a sale', async (start) => {
  const { business } = start;
  const { documents } = business;
  const anna = await business.member();
  // With 3 stamps and a cost of 2, Anna can claim one free mug but not two. That makes the two
  // tills compete for the same stamps.
  const rule = { ...newRule('claimer'), claimerAssetType: 'product', selectedAssetId: 'mug', claimCost: 2, claimDiscount: 100 };
  const free = newDiscountCode({ name: 'members', percentage: 100, autoApply: true, onlyGroup: 'members', onlyBookable: 'yoga' });
  await stock(start, {
    [checkoutSettingsPath]: { instorePaymentMethods: ['cash'], discountCodes: [free] },
    [`${programsPath}/stamps`]: { ...newRewardProgram({ name: 'stamps' }), rewardProgramAssetConfigs: [rule] },
    [`users/${anna.uid}`]: { firstName: 'anna', lastName: 'berg' },
    [`users/${anna.uid}/groups/members`]: { id: 'members', name: 'members', index: 0 },
    [balancesPath(anna.uid)]: { stamps: 3 },
  });
  const open = async () => {
    const person = await start.person('staff', { at: `#/pos?mode=user&uid=${anna.uid}` });
    await person.see('Manage segments');
    await person.tap('Items');
    await person.tap('Products');
    await person.tap('Mug');
    await person.tap('Add to transaction');
    await person.tap('Customer');
    await person.tap('Claim reward');
    await person.tap('Use 2 for 100% off mug (1)');
    await person.see('Reward claims');
    return person;
  };
  // Both tills hold the claim before either submits, which is the situation under test.
  const [sam, tom] = [await open(), await open()];
  await tom.tap('Review');
  await submitSale(tom);
  await tom.see('Transaction complete');
  // Tom's sale used 2 of the 3 stamps. The last one no longer covers Sam's claim, so his mug goes
  // back to full price without a tap from him.
  await sam.see('$10.37');

  await sam.tap('Paid with "Cash"');
  // The names are only there for the reader: each round adds one more place in the same class.
  for (const _ of ['Anna', 'a friend']) {
    await sam.tap('Items');
    await sam.tap('Bookings');
    await sam.tap('Yoga');
    await sam.tap('tonight');
    await sam.tap('Add to transaction');
  }
  await sam.tap('Products');
  await sam.tap('Mug');
  await sam.tap('More');
  await sam.tap('Review');
  // The mugs chosen just above were never added, and this drops them instead of adding them to the
  // sale.
  await sam.tap('Leave out');
  // The members' code frees one place only, Anna's own. The friend's costs 20, which with the mug
  // at 10.37 makes 30.37.
  await sam.see('$30.37');
  let broken = true;
  documents.guard('orders/{id}', () => {
    if (broken) refuse('The disk is full.');
  });
  await submitSale(sam);
  await sam.tap('Book anyway');
  await sam.see('The disk is full.');
  await sam.tap('OK');
  await sam.expectProblem(/The disk is full/);
  // The sale is still open to changes after a failed attempt, so the friend's place can be taken
  // out before trying again.
  await sam.tap('Remove Yoga (tonight)');
  await sam.seeNoMore('$30.37');
  broken = false;
  await submitSale(sam);
  await sam.tap('Book anyway');
  await sam.see('Transaction complete');
  await sam.tap('OK');
  const orders = documents.query({ collection: 'orders', where: [], order: [] });
  // Tom's order is free through the claim, and Sam's holds the mug alone. Without a comparison
  // function the sort goes by text, which puts 0 before 10.37 as wanted.
  assert.deepEqual(orders.map(({ price }) => price).sort(), [0, 10.37]);
  // The stamps were spent once, 3 − 2 = 1, although both tills had claimed.
  assert.equal(documents.read(balancesPath(anna.uid))!['stamps'], 1);
  await sam.tap('Products');
  await sam.see('Mug');
  // The quantity that was open in the last sale must not still be open for the next customer.
  await sam.seeNoMore('Hide Quantity');

  await sam.tap('Mug');
  await sam.tap('Add to transaction');
  // This address names a class but no customer. As the till still holds a mug, it has to ask
  // rather than mix the two sales, and starting anew leaves just the class.
  await sam.open('#/pos?mode=user&bookableId=yoga&bookableItemId=tonight');
  await sam.see('The till still has a sale: mug (1).');
  await sam.tap('Start new');
  await sam.tap('Review');
  await sam.see('Yoga (tonight)');
  await sam.seeNoMore('Mug (1)');
});
