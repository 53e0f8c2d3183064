import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newDiscountCode } from '#domain/discounts';
import type { Data } from '#domain/documents';
import { set, settings, shop, store } from '../../tests/selling.ts';

const mat = { id: 'mat', title: 'mat', price: 20, options: [] };

test('the same product in several lines is one line, with one discount', async () => {
  await using context = await shop();
  const { business, documents, anna, database, cart, put, order } = context;
  const ten = newDiscountCode({ code: 'OFF', type: 'fixed', fixedDiscount: 10, onlyProduct: 'mat' });
  await settings(business, { discountCodes: [ten], allowedUnpaidOrderingGroups: ['all'] });
  for (let i = 0; i < 3; i++) await put(mat, { discountActive: ten });
  await put({ ...mat, options: [{ id: 'xl' }] });
  assert.deepEqual((await cart.get()).map(({ quantity, price }) => [quantity, price]).sort(), [[1, 25], [3, 50]]); // prettier-ignore

  for (const { id } of await cart.get()) await cart.doc(id).delete();
  const batch = database.batch();
  for (const id of ['a', 'b']) batch.set(`users/${anna.uid}/cart/${id}`, { id, product: mat, quantity: 1, price: 20 });
  await batch.commit();
  assert.deepEqual((await cart.get()).map(({ quantity }) => quantity), [2]); // prettier-ignore

  // from before lines were put together
  await documents.write([set(`users/${anna.uid}/cart/old`, { ...(await cart.get())[0], id: 'old', quantity: 1, price: 20 })]);
  const lines = (await cart.get()).map((line) => ({ ...line, discountActive: ten }));
  await assert.rejects(store(database, 'orders', await order({ cart: lines, price: 40 })), /"mat" is in your cart twice/);
});

test('who buys is who the account says, and has a card where staff ask for one', async () => {
  await using context = await shop();
  const { business, documents, anna, database, put, order } = context;
  const account = { firstName: 'anna', lastName: 'quill', phone: '0412', photo: 'https://example.com/anna.jpg' };
  const made: Data = { email: 'ben@example.com', firstName: 'ben', lastName: 'other', phone: '999', photo: 'javascript:alert()' };
  await documents.write([
    set(`users/${anna.uid}`, account),
    ...['yoga', 'party'].map((id) =>
      set(`bookables/bookables/bookables/${id}`, {
        ...{ name: id, type: 'recurring', inappPayment: 'optional', autoConfirm: true, allowDoubleBook: true },
        ...{ reqCardOnAccountForSend: true, reqCardOnAccountMessage: 'Add a card first.', showForSomeoneElse: id === 'party' },
        recurringOptions: { bookableItems: [{ id: 'mon', price: 20 }, { id: 'free', price: 0 }] }, // prettier-ignore
      }),
    ),
  ]);
  await settings(business, {
    allowedUnpaidOrderingGroups: ['all'],
    reqCardOnAccountForSend: true,
    reqCardOnAccountMessage: 'No card yet.',
  });
  const book = (bookableId: string, bookableItemId: string, price: number) => ({
    ...{ uid: anna.uid, bookableId, bookableItemId, bookableItem: { price }, number: 1, paid: false, status: 'confirmed', ...made },
  });
  const buy = () => order(made);
  await put(mat);
  await assert.rejects(store(database, 'orders', await buy()), /No card yet/);
  await assert.rejects(store(database, 'bookings', book('yoga', 'mon', 20)), /Add a card first/);
  await store(database, 'bookings', book('yoga', 'free', 0));

  // the app asks for the card before it sends anything
  const { body } = await business.call('stripe/intents/create', { uid: anna.uid, amount: 0 }, anna);
  const card = { number: '4242424242424242', month: 12, year: 2031, code: '123' };
  await business.call('localCards/confirm', { clientSecret: body.setupIntent.client_secret, card });
  const customer = await fetch(`${business.url}/functions/stripeExpressApp/customer`, {
    headers: { authorization: `Bearer ${anna.token}` },
  });
  assert.equal(customer.status, 200);

  const [ordered] = await store(database, 'orders', await buy());
  const [booked] = await store(database, 'bookings', book('yoga', 'mon', 20));
  const [forBen] = await store(database, 'bookings', book('party', 'mon', 20));
  const owner = { ...account, email: anna.email };
  for (const [path, person] of [
    [`orders/${ordered}`, owner],
    [`bookings/${booked}`, owner],
    [`bookings/${forBen}`, { ...owner, firstName: 'ben', lastName: 'other' }],
  ] as const) {
    for (const copy of [path, `users/${anna.uid}/${path}`]) assert.partialDeepStrictEqual(documents.read(copy), person, copy);
  }
  business.clock.move({ days: 2 });
  await put(mat);
  await assert.rejects(store(database, 'orders', await buy()), /No card yet/, 'the card may have gone since');
});
