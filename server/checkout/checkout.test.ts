/*
 * Runs the two discount functions against a whole test business. Codes are stored in the checkout
 * settings, then members claim them or ask for the automatic one, and the answers show what the
 * settings, the member's record and their groups allow. The last two tests use up the limit on
 * wrong codes, which is counted by account.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { checkoutSettingsPath } from '#domain/checkout';
import { newDiscountCode } from '#domain/discounts';
import { type Person, testBusiness } from '../../tests/business.ts';

const claim = 'stripeExpressApp/discounts/claim';

test('members learn of the codes that they type, and of those that are theirs', async () => {
  await using business = await testBusiness();
  const [anna, staff] = [await business.member(), await business.member('staff')];
  const expiryDate = new Date('2030-02-01T00:00:00Z');
  const welcome = newDiscountCode({ code: 'HELLO', firstPurchase: true, expiryDate });
  const vip = newDiscountCode({ name: 'vip mats', autoApply: true, onlyGroup: 'vip', onlyProduct: 'mat' });
  await business
    .connect(staff)
    .business.doc(checkoutSettingsPath)
    .update({ discountCodes: [welcome, vip], allowDiscountCheckout: true });

  // Members can read the settings, but the list of codes is left out of what they get.
  const settings = await business.connect(anna).business.doc(checkoutSettingsPath).get();
  assert.equal(settings?.['allowDiscountCheckout'], true);
  assert.ok(!('discountCodes' in settings!));

  const ask = async (code: unknown, place: object = { kind: 'order' }) => (await business.call(claim, { code, ...place }, anna)).body;
  // The date comes back as text because the answer travels as JSON.
  assert.deepEqual(await ask('HELLO'), { code: { ...welcome, expiryDate: expiryDate.toISOString() } });
  // Capitals count. A code of null is looked up as the text "null", which fits none either.
  assert.match((await ask('hello')).message, /No code found/);
  assert.match((await ask(null)).message, /No code found/);
  assert.match((await ask('HELLO', { kind: 'product', id: 'mat' })).message, /for a whole order/);
  // An unknown kind is a bad request, while a code that doesn't fit is a normal answer with a
  // message.
  assert.equal((await business.call(claim, { code: 'HELLO', kind: 'gift' }, anna)).status, 400);
  assert.equal((await business.call(claim, { code: 'HELLO', kind: 'order' })).status, 401);
  // Has to follow the successful claim above: from here on `firstPurchase` rules the code out.
  await business.documents.write([{ type: 'merge', path: `users/${anna.uid}`, data: { lastPurchase: new Date('2030-01-01') } }]);
  assert.match((await ask('HELLO')).message, /have bought here before/);

  const automatic = async () => (await business.call('stripeExpressApp/discounts/automatic', { kind: 'product', id: 'mat' }, anna)).body;
  assert.deepEqual(await automatic(), { code: null });
  // Joining the group is all that changes between the two answers, so `onlyGroup` decides.
  await business.documents.write([{ type: 'set', path: `users/${anna.uid}/groups/vip`, data: {} }]);
  assert.deepEqual(await automatic(), { code: vip });
});

test('codes are not found by trying', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  await business.documents.write([
    { type: 'merge', path: checkoutSettingsPath, data: { discountCodes: [newDiscountCode({ code: 'HELLO' })] } },
  ]);
  const ask = async (code: string) => (await business.call(claim, { code, kind: 'order' }, anna)).status;
  // Twelve is more than the limit of ten, and passes because each good code gives its try back.
  for (let i = 0; i < 12; i++) assert.equal(await ask('HELLO'), 200, 'a good one may be asked for again and again');
  // Wrong codes are answered with 200 too, but their tries stay spent, so these ten use up the
  // limit.
  for (let i = 0; i < 10; i++) assert.equal(await ask(`HELLO${i}`), 200);
  // Even the right code is refused now, as the try is taken before the code is looked up.
  assert.equal(await ask('HELLO'), 429);
  // One minute more than the 15 that the limit lasts.
  business.clock.move({ minutes: 16 });
  assert.equal(await ask('HELLO'), 200);
});

test('wrong codes of others on the same Wi-Fi stop nobody', async () => {
  await using business = await testBusiness();
  await business.documents.write([
    { type: 'merge', path: checkoutSettingsPath, data: { discountCodes: [newDiscountCode({ code: 'HELLO' })] } },
  ]);
  const ask = async (code: string, person: Person) => (await business.call(claim, { code, kind: 'order' }, person)).status;
  // A hundred wrong codes in all, yet each guest spends only their own ten, so a new member still
  // gets an answer.
  for (let one = 0; one < 10; one++) {
    const guest = await business.member();
    for (let i = 0; i < 10; i++) await ask(`HELLO${i}`, guest);
  }
  assert.equal(await ask('HELLO', await business.member()), 200);
});
