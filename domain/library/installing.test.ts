/*
 * Checks what becomes of an asset on its way into the app of another business. refusal turns down
 * places and fields that mustn't be written. freshRecord builds a first record from the asset and
 * the answers, reinstalled lays the asset over a record that is there, and changedSettings works
 * out the new fields of a settings document. replacesOwn tells whether installing would overwrite
 * what staff have changed. The tests hand in plain objects and compare what comes back.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Data } from '../documents.ts';
import { type PlatformAssetRecord, newAsset, newMergeField } from './assets.ts';
import { asRead } from '../records.ts';
import { changedSettings, freshRecord, refusal, reinstalled, replacesOwn } from './installing.ts';

/**
 * The installer is at perth, and the business has both places. tokyo in the data below is neither,
 * so it stands for a place of another business.
 */
const here = { location: 'perth', locations: ['perth', 'hobart'] };
const asset = (own: Partial<PlatformAssetRecord>) => newAsset(new Date(), { method: 'add', ...own });

test('nobody becomes staff, and no key is replaced, by what comes from elsewhere', () => {
  // The rows come from several sides: the path itself, slashes inside the id, and fields at
  // various depths that put people in a group. One staff group beside a harmless one is enough, as
  // with vip and staff. The last two rows name no proper record: one lacks the id, the other has
  // an empty part in its path.
  const refused: [path: string, id: string | null, data: Data][] = [
    ['users', 'anna', {}],
    ['users/anna/groups', 'manager', { id: 'manager' }],
    ['config/stripe/secret', 'secret', { secretKey: 'sk' }],
    ['config/email/sender/sender', null, {}],
    ['config/tuvo', 'webhooks/x/y', {}],
    ['config/tuvo/webhooks', 'a/b/c', {}],
    ['groups/groups/groups', 'director', {}],
    ['products', 'mat', { addToGroup: ['vip', 'staff'] }],
    ['bookables/bookables/bookables', 'yoga', { onBookAddToGroup: 'manager' }],
    ['autoprocessors', 'rule', { processTemplates: [{ grouperUserGroupId: 'staff' }] }],
    ['content', 'page', { ctas: [{ addToGroup: 'developer' }] }],
    ['products', null, {}],
    ['products/', 'mat', {}],
  ];
  for (const [firestorePath, assetId, data] of refused) {
    assert.ok(refusal({ firestorePath, assetId, asset: data }), `${firestorePath} ${assetId} ${JSON.stringify(data)}`);
  }
  // What changes a single field, or takes the whole place
  const theirs = 'https://north.example.com';
  // The same places, reached by other methods. A webhook's url may come neither as a single field
  // nor with the whole document. The account number is refused in an update, and also in an add
  // whose collection and id together name the settings document.
  for (const [firestorePath, assetId, method, setValue, value] of [
    ['config/tuvo/webhooks', 'orders', 'update', 'url', theirs],
    ['config/tuvo/webhooks/orders', null, 'set', null, { url: theirs }],
    ['products', 'mat', 'update', 'addToGroup', ['staff']],
    ['checkoutSettings/checkoutSettings', null, 'update', 'accountNumber', '123'],
    ['checkoutSettings', 'checkoutSettings', 'add', null, { accountNumber: '123' }],
  ] as const)
    assert.ok(refusal({ firestorePath, assetId, method, setValue, asset: value }), `${firestorePath} ${method} ${setValue}`);
  // requiredGroups only asks for a group and puts nobody into it, so staff may stand there. A
  // setting needs no id.
  const fine: typeof refused = [
    ['config/tuvo/webhooks', 'hook', {}],
    ['products', 'mat', { addToGroup: ['vip'], requiredGroups: ['staff'] }],
    ['theme/theme', null, {}],
  ];
  for (const [firestorePath, assetId, data] of fine) assert.equal(refusal({ firestorePath, assetId, asset: data }), null);
});

test('answers go where they belong, and what was left open stays as it was built', () => {
  const questions = (...answers: [key: string, value: unknown][]) => answers.map(([key, value]) => ({ ...newMergeField(), key, value }));
  const data = {
    title: 'Mat',
    size: 2,
    price: 5,
    shown: true,
    availableAt: ['tokyo'],
    inventoryTrackers: [{ location: 'tokyo' }, { location: 'perth' }],
  };
  // The empty text and NaN count as left open, so title and size keep their built values. 0 and
  // false are answers and replace 5 and true. The data has no meta, so it is made on the way to
  // colour.
  const answers = questions(['title', ''], ['size', NaN], ['price', 0], ['shown', false], ['meta.colour', 'red']);
  const made = freshRecord(asset({ type: 'product', asset: data }), answers, here);
  assert.deepEqual(made, {
    title: 'Mat',
    size: 2,
    price: 0,
    shown: false,
    meta: { colour: 'red' },
    availableAt: [],
    currentlyUnavailable: [],
    inventoryTrackers: [{ location: 'perth' }],
  });
  assert.equal(data.shown, true);
  // A shipping method shows where it says. Nobody would ever see one that only another business's places offer.
  const shipping = asset({ type: 'shipping_method', asset: { availableAt: ['tokyo'] } });
  assert.deepEqual(freshRecord(shipping, null, here)['availableAt'], here.locations);
  const endpoint = asset({ type: 'webhook', firestorePath: 'config/tuvo/webhooks', asset: { type: 'endpoint', password: 'sesame' } });
  assert.deepEqual(freshRecord(endpoint, null, here), { type: 'endpoint' }, 'nobody brings a password of their own');
  // The password built into the asset is dropped, but one that comes as an answer is the
  // installer's own and stays.
  assert.equal(freshRecord(endpoint, [{ key: 'password', value: 'ours' }], here)['password'], 'ours');
});

test('installed once more, a record keeps what the business made of it', () => {
  const rules = [{ id: 'r1' }];
  const classes = asset({
    type: 'bookable',
    asset: {
      type: 'recurring',
      name: 'Yoga 2',
      colour: 'red',
      place: { room: 1 },
      recurranceConfigs: [],
      recurringOptions: { bookableItems: [] },
    },
    mergeFields: [
      { ...newMergeField(), key: 'place.room' },
      { ...newMergeField(), key: 'colour' },
    ],
  });
  // place.room is asked about, so the 7 of the business stays; name isn't, so it becomes Yoga 2.
  // colour is asked about too, and since the business has none, the built red doesn't come back.
  const existing = { name: 'Yoga', place: { room: 7 }, recurranceConfigs: rules, recurringOptions: { bookableItems: [{ id: 'mon' }] } };
  assert.deepEqual(reinstalled(classes, existing, here), {
    type: 'recurring',
    name: 'Yoga 2',
    place: { room: 7 },
    availableAt: 'perth',
    recurranceConfigs: rules,
    recurringOptions: { bookableItems: [{ id: 'mon' }] },
  });
  // Who has booked would move along, and members elsewhere would no longer see it
  const places: [type: PlatformAssetRecord['type'], availableAt: unknown][] = [
    ['bookable', 'hobart'],
    ['bookable', null],
    ['subscribable', 'hobart'],
    ['sequence', ['hobart']],
    ['shipping_method', ['hobart']],
  ];
  // Even null is kept, though a record without the field gets perth, as above.
  for (const [type, availableAt] of places) {
    const theirs = asset({ type, asset: { availableAt: ['tokyo'] } });
    assert.deepEqual(reinstalled(theirs, { availableAt }, here)['availableAt'], availableAt, type!);
  }
});

test('settings are extended or replaced, but members never pay somebody else', () => {
  const menu = [{ title: 'Book', availableAt: ['tokyo'] }];
  const list = (own: Partial<PlatformAssetRecord>, existing: Data) =>
    changedSettings(asset({ type: 'features_menu', setValue: 'pages', asset: menu, ...own }), existing, null, here)?.fields;
  const installed = { title: 'Book', availableAt: here.locations };
  assert.deepEqual(list({ method: 'update' }, { pages: [{ title: 'Shop' }] }), { pages: [{ title: 'Shop' }, installed] });
  const came = { pages: [{ title: 'Shop' }, installed, { title: 'Help' }] };
  assert.deepEqual(list({ method: 'update' }, came), came, 'an earlier try came through, and its answer was lost');
  assert.deepEqual(list({ method: 'set' }, { pages: [{ title: 'Shop' }] }), { pages: [installed] });
  // Tabs aren't marked as appending in the table of types, so an update takes the place of the
  // list, where the menu grew.
  assert.deepEqual(list({ method: 'update', type: 'tabs', setValue: 'tabs' }, { tabs: [{}] }), { tabs: [installed] });

  // Staff who take a code out mustn't find it there still
  const codes = { type: 'discount_codes', method: 'update', setValue: 'discountCodes', asset: [{ code: 'A' }, { code: 'B' }] } as const;
  assert.deepEqual(list(codes, { discountCodes: [{ code: 'B' }, { code: 'C' }] }), {
    discountCodes: [{ code: 'B' }, { code: 'C' }, { code: 'A' }],
  });

  const checkout = asset({
    type: 'checkout_settings',
    method: 'set',
    firestorePath: 'checkoutSettings/checkoutSettings',
    asset: { bsb: '000', accountNumber: '666', businessName: 'Others', minimum: 5 },
  });
  // The account stays as it is, even where its number is null: filling that gap with 666 would
  // send payments to the others. minimum isn't part of the account and becomes 5.
  assert.deepEqual(changedSettings(checkout, { bsb: '123', accountNumber: null, businessName: 'Ours', minimum: 1 }, null, here), {
    whole: true,
    fields: { bsb: '123', accountNumber: null, businessName: 'Ours', minimum: 5 },
  });
});

test('staff are only asked about what they have changed themselves', () => {
  const mat = asset({ type: 'product', firestorePath: 'products', assetId: 'mat', asset: { title: 'Mat', price: 45 } });
  // Installing over an empty record gives what a business has while nobody there has touched it.
  const stored = { ...reinstalled(mat, {}, here), id: 'mat' };
  const classes = asset({ type: 'bookable', assetId: 'yoga', asset: { type: 'recurring', name: 'Yoga' } });
  const talk = asset({
    type: 'bookable',
    assetId: 'talk',
    asset: { type: 'ongoing', ongoingOptions: { bookableItems: [{ name: 'Talk' }] } },
  });
  const menu = { method: 'set', type: 'features_menu', setValue: 'pages', asset: [{ title: 'Book' }] } as const;
  const profile = asset({
    type: 'profile_config',
    method: 'set',
    firestorePath: 'profileSettings/profileSettings',
    asset: { photo: true },
  });
  // True means that work of staff would be lost, as with a price of 49 against the built 45, or a
  // menu replaced by set. What the asset itself doesn't hold, such as customPages, index or the
  // times of a talk, doesn't count. An update of the menu goes behind what is there and so loses
  // nothing.
  const cases: [PlatformAssetRecord, Data, boolean][] = [
    [profile, { photo: true, customPages: [] }, false],
    [profile, { photo: { hidden: true } }, true],
    [mat, stored, false],
    [mat, { ...stored, price: 49 }, true],
    // As pages read it: with all that it lacks
    [mat, { ...asRead('products/mat', stored), index: 999 }, false],
    // Its classes stay in any case
    [classes, { ...reinstalled(classes, {}, here), id: 'yoga', recurranceConfigs: [{ id: 'mon' }], recurringOptions: {} }, false],
    [
      talk,
      { ...reinstalled(talk, {}, here), id: 'talk', ongoingOptions: { bookableItems: [{ name: 'Talk', availableTimes: [1] }] } },
      false,
    ],
    [asset(menu), { pages: [{ title: 'Book' }] }, false],
    [asset(menu), { pages: [{ title: 'Ours' }] }, true],
    [asset({ ...menu, method: 'update' }), { pages: [{ title: 'Ours' }] }, false],
  ];
  for (const [one, existing, isOwn] of cases) assert.equal(replacesOwn(one, existing, here), isOwn, JSON.stringify(existing));
});
