/*
 * Merges records in a test business, brings some of them back, and checks what becomes of
 * everything that names them: subscriptions, groups, points, notes, stock, pages, menus and rules.
 * A merge stores the target with `mergedFrom` and deletes the other record, and a return stores
 * the old record again with `broughtBack`. What hangs on a record is moved by jobs, so most tests
 * wait for `allDone` before they look. Where a test looks without waiting, the change has to be
 * there as soon as the write is done. Each test opens a business of its own.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { autoprocessorsPath, newAutoprocessor, newProcessTemplate } from '#domain/automations';
import { newBookable } from '#domain/bookables';
import { cartPath } from '#domain/cart';
import { features } from '#domain/collections';
import { newContentContainer, newContentPage } from '#domain/content';
import { newCtaElement } from '#domain/cta-element';
import type { Data } from '#domain/documents';
import { newHomepageRule } from '#domain/home-route';
import { newNote, newNotebook, notesPath } from '#domain/notes';
import { newNotification, newsPath, timed } from '#domain/notifications';
import { newProduct, newTracker, trackersOfCopy } from '#domain/products';
import { newReminder, remindersPath } from '#domain/reminders';
import {
  type RewardAssetRule,
  type RewardProgramRecord,
  balancesPath,
  leaderboardPath,
  newLevel,
  newRewardProgram,
  newRule,
  programInPlaceOf,
  programsPath,
} from '#domain/rewards';
import { type SubscribableRecord, newSubscribable, newSubscription, plansInPlaceOf, subscribablesPath } from '#domain/subscriptions';
import { type Person, put, testBusiness } from '../../tests/business.ts';
import { payForPlan, sellGold } from '../../tests/subscription-fixture.ts';
import { allDone, sent } from '../../tests/wait-for-jobs.ts';

const { bookables, forms, notebooks, pages, products, sequences } = features;
type TestBusiness = Awaited<ReturnType<typeof testBusiness>>;

/** As the app does it. */
async function merge({ documents }: Pick<TestBusiness, 'documents'>, collection: string, from: string, to: string, more: Data = {}) {
  // The target becomes a copy of the old record and keeps of its own just name, title and heading.
  // Whatever else should survive of it, such as its plans, has to come in `more`. The id and
  // `mergedFrom` are set last, so that those of the old record can't win.
  const [old, target] = [documents.read(`${collection}/${from}`)!, documents.read(`${collection}/${to}`)!];
  const names = Object.fromEntries(['name', 'title', 'heading'].filter((name) => name in target).map((name) => [name, target[name]]));
  // Both changes go in one write, as the target has to be there when the old one goes.
  await documents.write([
    { type: 'set', path: `${collection}/${to}`, data: { ...old, ...names, ...more, id: to, mergedFrom: from } },
    { type: 'delete', path: `${collection}/${from}` },
  ]);
}

/**
 * The name sent here takes the place of "#" in the sentences, so the tests below can expect "it"
 * whatever the record is called.
 */
const held = async (business: TestBusiness, path: string) =>
  (await business.call('stripeExpressApp/records/held', { path, name: '"it"' }, await business.owner())).body;

test('who pays for a subscribable that is merged keeps what it opens all the time, and pays once', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  const { record, gold, planOf } = await sellGold(business);
  const plan = await planOf('Platinum', 30);
  // The automation lists both ids in `clearerAssetIds`. Once "gold" turns into "platinum", the
  // list would hold the same id twice, and that is checked further down.
  await documents.write([
    put(`${subscribablesPath}/platinum`, { ...newSubscribable(), id: 'platinum', title: 'Platinum', plans: [plan] }),
    put(`${pages.items.path}/lounge`, {
      heading: 'Lounge',
      requiredGroups: ['gold', 'staff'],
      ctas: [{ route: '/subscriptions/subscribe/gold' }],
    }),
    put(
      `${autoprocessorsPath}/hello`,
      newAutoprocessor({ name: 'Welcome', triggerFilterIds: ['gold'], clearerAssetIds: ['platinum', 'gold'] }),
    ),
  ]);
  const anna = await business.member();
  const subscriptionId = await payForPlan(business, anna, gold);
  const stored = {
    id: 'hers',
    uid: anna.uid,
    subscriptionId,
    customerId: null,
    planId: gold,
    status: 'active',
    subscribableId: 'gold',
    subscribable: record,
    subscribableTitle: 'Gold',
    created: business.clock.now(),
    location: null,
    shippingAddress: null,
    manualPause: false,
  };
  // Anna has the group for two reasons: her subscription, and this record of something that she
  // bought. Both have to follow the merge, or she would lose the group or keep the old one.
  const bought = `users/${anna.uid}/earned/orders-mat`;
  await documents.write([put(bought, { groups: ['gold'] })]);
  await documents.write([put('subscriptions/hers', stored), put(`users/${anna.uid}/subscriptions/hers`, stored)]);
  // Her subscription is stored in two places, but people are counted and not records, so it says 1
  // person. No `into` is sent, so `both` stays empty.
  assert.deepEqual(await held(business, `${subscribablesPath}/gold`), {
    header: 'CAUTION: Delete',
    told: [
      {
        has: '1 person pays for "it".',
        after: 'They go on paying, and keep what it opens to them, until their subscription is ended.',
      },
      { has: '"it" is used in "Lounge" and "Welcome".', after: 'Look there when it is gone.' },
    ],
    both: [],
  });

  const groups = () => documents.query({ collection: `users/${anna.uid}/groups`, where: [], order: [] }).map(({ id }) => id as string);
  // She gets into the lounge if one of its groups is one of hers. Page and groups change in
  // separate steps, so for a moment the two could fail to match.
  const isIn = () => (documents.read(`${pages.items.path}/lounge`)!['requiredGroups'] as string[]).some((id) => groups().includes(id));
  const outside: string[] = [];
  // With each write to her groups, to pages or to subscriptions, this notes the path if she is
  // locked out at that moment. Looking just at the end would miss a short gap.
  for (const pattern of ['users/{uid}/groups/{id}', `${pages.items.path}/{id}`, 'subscriptions/{id}'])
    documents.guard(pattern, ({ path }) => void (isIn() || outside.push(path)));
  assert.ok(isIn());

  await merge(business, subscribablesPath, 'gold', 'platinum');
  // Nothing has waited for the jobs yet, so her subscription may still name "gold", while the plan
  // is now sold by "platinum". The second purchase must be refused already, or she would pay
  // twice.
  const again = business.call('stripe/subscribe', { uid: anna.uid, paymentMethodId: 'any', planId: gold }, anna);
  assert.equal((await again).status, 409, 'before anything has moved');
  // duplicates of before share the plans of what they were made from
  await documents.write([put(`${subscribablesPath}/twin`, { ...newSubscribable(), title: 'Twin', plans: record.plans })]);
  const twin = { uid: anna.uid, paymentMethodId: 'any', planId: gold, subscribableId: 'twin' };
  // The twin has the same plan id but is another membership, and the request names it. So the plan
  // alone must not decide that she has it already.
  assert.notEqual((await business.call('stripe/subscribe', twin, anna)).status, 409);
  await allDone(business);
  assert.deepEqual([isIn(), outside], [true, []]);
  // Had the old group been left beside the new one, "gold" would stand here too.
  assert.deepEqual(groups().toSorted(), ['payers', 'platinum']);
  assert.deepEqual(documents.read(bought)!['groups'], ['platinum']);
  for (const path of ['subscriptions/hers', `users/${anna.uid}/subscriptions/hers`])
    assert.partialDeepStrictEqual(documents.read(path), { subscribableId: 'platinum', subscribableTitle: 'Platinum', status: 'active' });
  // at the till, somebody was selling the old one all the time
  const ben = await business.member();
  // This is a copy of the subscription as it was before the merge, so it names "gold" although
  // that is long gone.
  const sold = { ...stored, uid: ben.uid, subscriptionId: 'sold' };
  await documents.write([put('subscriptions/his', sold), put(`users/${ben.uid}/subscriptions/his`, sold)]);
  // There is no `allDone` before this, so a record that comes late has to be put right by the time
  // its write returns.
  for (const path of ['subscriptions/his', `users/${ben.uid}/subscriptions/his`])
    assert.partialDeepStrictEqual(documents.read(path), { subscribableId: 'platinum', subscribableTitle: 'Platinum' });
  assert.ok(documents.read(`users/${ben.uid}/groups/platinum`));
  assert.partialDeepStrictEqual(documents.read(`${pages.items.path}/lounge`), {
    requiredGroups: ['platinum', 'staff'],
    ctas: [{ route: '/subscriptions/subscribe/platinum' }],
  });
  // Of "platinum" and "gold" one "platinum" is left, not two.
  assert.partialDeepStrictEqual(documents.read(`${autoprocessorsPath}/hello`), {
    triggerFilterIds: ['platinum'],
    clearerAssetIds: ['platinum'],
  });
  assert.equal((await held(business, `${subscribablesPath}/platinum`)).told[0].has, '2 people pay for "it".');
  // Once the subscriptions and the purchase have ended, no group may be left. A group that the
  // merge had handed out without its reason would show here.
  const ended = ['hers', 'his'].map((id) => ({ type: 'merge', path: `subscriptions/${id}`, data: { status: 'cancelled' } }) as const);
  await documents.write([...ended, { type: 'delete', path: bought }]);
  for (const { uid } of [anna, ben]) assert.deepEqual(documents.paths({ collection: `users/${uid}/groups`, where: [], order: [] }), []);
});

test('who has both of two memberships that are merged keeps one, pays for one and is told; who has one twice keeps that', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  const { record, gold, planOf } = await sellGold(business);
  const plan = await planOf('Platinum', 30);
  const platinum = { ...newSubscribable(), id: 'platinum', title: 'Platinum', plans: [plan] };
  await documents.write([put(`${subscribablesPath}/platinum`, platinum)]);
  const [anna, ben] = [await business.member(), await business.member()];
  // Unlike in the test before, both people pay for real, so that the payment service has a
  // subscription that can be ended. The record is stored in both places where subscriptions lie.
  const subscribe = async (person: Person, id: string, subscribable: SubscribableRecord, planId: string) => {
    const subscriptionId = await payForPlan(business, await business.signIn(person), planId);
    const own = { id, subscriptionId, customerId: null, planId, location: null };
    const stored = newSubscription({ uid: person.uid, firstName: 'Anna' }, subscribable, { ...own, shippingAddress: null });
    await documents.write([put(`subscriptions/${id}`, stored), put(`users/${person.uid}/subscriptions/${id}`, stored)]);
  };
  await subscribe(anna, 'a-gold', record, gold);
  // Three days between her two purchases give them different ends. That shows in the sentence for
  // staff below.
  business.clock.move({ days: 3 });
  await subscribe(anna, 'a-platinum', platinum, plan.stripePlanId);
  await subscribe(ben, 'b-gold', record, gold);
  // another one for his son, which staff gave for free
  await documents.write([put('subscriptions/b-second', { ...documents.read('subscriptions/b-gold'), id: 'b-second', subscriptionId: '' })]);
  await allDone(business);

  // With `into`, the answer also tells about those who have both. The sentence for Anna stands in
  // the second of three lines.
  const asked = { path: `${subscribablesPath}/gold`, into: 'platinum' };
  const { both } = (await business.call('stripeExpressApp/records/held', asked, await business.owner())).body;
  assert.equal(both.length, 3);
  assert.equal(both[1], 'Anna: "Gold" is paid until Thu 7 Feb, "Platinum" is paid until Sun 10 Feb.');

  // The plans of both are handed over here, since `merge` would otherwise leave just those of
  // "gold".
  await merge(business, subscribablesPath, 'gold', 'platinum', { plans: [...platinum.plans, ...record.plans!] });
  await allDone(business);
  const ids = ['a-gold', 'a-platinum', 'b-gold', 'b-second'];
  // Of Anna's two, the one that was paid for the shorter time ends. Both of Ben's go on.
  const statuses = ['cancelled', 'active', 'active', 'active'];
  assert.deepEqual(ids.map((id) => documents.read(`subscriptions/${id}`)!['status']), statuses); // prettier-ignore
  assert.equal(documents.read(`users/${anna.uid}/subscriptions/a-gold`)!['status'], 'cancelled');
  const owner = await business.owner();
  // What is stored isn't enough, as money is taken by the payment service, so that is asked too.
  // The slice leaves out Ben's second one, which was given for free. Stripe spells "canceled" with
  // one l, our records with two.
  const there = ids.slice(0, 3).map(async (id) => {
    const { subscriptionId } = documents.read(`subscriptions/${id}`)!;
    return (await business.call('stripeExpressApp/subscription/retrieve', { subscriptionId }, owner)).body.status;
  });
  assert.deepEqual(await Promise.all(there), ['canceled', 'active', 'active']);
  assert.ok(documents.read(`users/${anna.uid}/groups/platinum`));
  // Anna gets one message. Ben gets none, since nothing ended for him.
  const told = sent(business).filter((message) => JSON.stringify(message).includes('You keep'));
  assert.deepEqual(told.map(({ to }) => to), [anna.email]); // prettier-ignore
});

test('a membership that comes back after a merge has its people, its pages and its plans again', async () => {
  await using business = await testBusiness();
  const { clock, documents } = business;
  const { record, gold, planOf } = await sellGold(business);
  const plan = await planOf('Platinum', 30);
  const platinum = { ...newSubscribable(), id: 'platinum', title: 'Platinum', plans: [plan] };
  // The page names both memberships. The merge leaves one id for the two, so bringing "gold" back
  // can't just swap ids: it has to be known that "platinum" stood there as well.
  const lounge = { heading: 'Lounge', requiredGroups: ['gold', 'platinum', 'staff'], ctas: [{ route: '/subscriptions/subscribe/gold' }] };
  const desk = { name: 'Desk', triggerFilterIds: ['gold'] };
  await documents.write([
    put(`${subscribablesPath}/platinum`, platinum),
    put(`${pages.items.path}/lounge`, lounge),
    put(`${autoprocessorsPath}/desk`, newAutoprocessor(desk)),
  ]);
  const [anna, ben, cara, dora] = [await business.member(), await business.member(), await business.member(), await business.member()];
  // The time of creation matters here. What is newer than the merge stays with "platinum" when
  // "gold" comes back, so it is taken from the clock of the test.
  const subscribe = async ({ uid }: Person, id: string, subscribable: SubscribableRecord, planId: string) => {
    const own = { id, subscriptionId: '', customerId: null, planId, location: null, shippingAddress: null };
    const stored = { ...newSubscription({ uid, firstName: id }, subscribable, own), created: clock.now() };
    await documents.write([put(`subscriptions/${id}`, stored), put(`users/${uid}/subscriptions/${id}`, stored)]);
  };
  await subscribe(anna, 'anna', record, gold);
  await subscribe(ben, 'ben', record, gold);
  await subscribe(ben, 'ben-too', platinum, plan.stripePlanId);
  // Cara is in the group without a subscription. Her place has to be moved and given back on its
  // own account.
  await documents.write([put(`users/${cara.uid}/groups/gold`, { name: 'Gold' })]);
  await allDone(business);
  const groupsOf = ({ uid }: Person) =>
    documents.query({ collection: `users/${uid}/groups`, where: [], order: [] }).map(({ id }) => id as string);
  const before = [anna, ben, cara].map(groupsOf);

  // A minute before the merge and one after it make clear which subscriptions are older and which
  // are newer.
  clock.move({ minutes: 1 });
  // This has to be read before the merge deletes it, as it is stored again further down.
  const old = documents.read(`${subscribablesPath}/gold`)!;
  await merge(business, subscribablesPath, 'gold', 'platinum', { plans: plansInPlaceOf(record, platinum) });
  await allDone(business);
  assert.deepEqual([anna, cara].map(groupsOf), [['payers', 'platinum'], ['platinum']]);
  clock.move({ minutes: 1 });
  const merged = documents.read(`${subscribablesPath}/platinum`) as SubscribableRecord;
  // Dora buys the plan of "gold", but from "platinum" and after the merge. So the plan doesn't
  // tell where she belongs; the time does.
  await subscribe(dora, 'dora', merged, gold);
  await allDone(business);

  const asked = { path: `${subscribablesPath}/gold`, name: '"Gold"' };
  // Staff read this before they bring something back: what ended through the merge isn't started
  // again.
  const { body } = await business.call('stripeExpressApp/records/returning', asked, await business.owner());
  assert.deepEqual(body, ['"Gold" stays ended for Ben, who had both.']);

  // as "Revert" does it
  const outside: string[] = [];
  const isIn = () =>
    (documents.read(`${pages.items.path}/lounge`)!['requiredGroups'] as string[]).some((id) => groupsOf(anna).includes(id));
  // The way back must not lock Anna out for a moment either, so the same watch is kept again. It
  // starts after the merge, so it sees just the return.
  for (const pattern of ['users/{uid}/groups/{id}', `${pages.items.path}/{id}`, 'subscriptions/{id}'])
    documents.guard(pattern, ({ path }) => void (isIn() || outside.push(path)));
  await documents.write([put(`${subscribablesPath}/gold`, { ...old, broughtBack: true })]);
  await allDone(business);
  assert.deepEqual(outside, []);
  // Anna and Cara are where they were before the merge. Ben had both and stays in "platinum",
  // since his "gold" remains cancelled.
  assert.deepEqual([anna, ben, cara].map(groupsOf), [before[0], ['payers', 'platinum'], before[2]]);
  assert.deepEqual(groupsOf(dora), ['payers', 'platinum'], 'she has bought that');
  assert.partialDeepStrictEqual(documents.read('subscriptions/anna'), {
    subscribableId: 'gold',
    subscribableTitle: 'Gold',
    status: 'active',
  });
  assert.equal(documents.read('subscriptions/ben')!['status'], 'cancelled');
  // The plan of "gold" leaves "platinum" again, even though Dora has subscribed to it there.
  assert.deepEqual(documents.read(`${subscribablesPath}/platinum`)!['plans'], [plan]);
  assert.partialDeepStrictEqual(documents.read(`${pages.items.path}/lounge`), lounge);
  assert.deepEqual(documents.read(`${autoprocessorsPath}/desk`)!['triggerFilterIds'], ['gold']);
  // Her group hangs on the subscription again: when that ends, it goes.
  await documents.write([{ type: 'merge', path: 'subscriptions/anna', data: { status: 'cancelled' } }]);
  assert.deepEqual(groupsOf(anna), []);
});

test('points, notes, steps and all that members have of something move with it, and outlive a crash on the way', async (context) => {
  // The guards below throw on purpose, and the errors would fill the output of the tests.
  context.mock.method(console, 'error', () => {});
  // Two businesses are opened on this directory, one after the other. The second finds what the
  // first had stored when it was closed, as after a restart.
  const dataDir = mkdtempSync(join(tmpdir(), 'merging-'));
  // Writes to these paths will fail. They lie in three different moves: of points, of records that
  // a form collects, and of bookings.
  const stops = [`${leaderboardPath('{id}')}/{uid}`, 'users/{uid}/custom/display/{form}/{id}', 'users/{uid}/bookings/{id}'];
  // The id is taken out, since the same data is stored under "old" and under "new".
  const { id: _, ...counter } = { ...newRewardProgram(), leaderboard: true };
  const step = newProcessTemplate({ type: 'push', title: 'Hello', minsFromTrigger: 60 });
  // One member's records, by path. Some name "old" in a field, others have it in their path, and
  // the balances have it as a key. These three ways need different moves.
  const own = (uid: string): Record<string, Data> => ({
    [balancesPath(uid)]: { old: 3, new: 4 },
    [`${leaderboardPath('old')}/${uid}`]: { uid, number: 3 },
    [`users/${uid}/rewardlogs/a`]: { program: 'old', amount: 3 },
    [`${notesPath(uid)}/a`]: newNote({ id: 'a', title: 'Run', collection: 'old' }),
    [`${remindersPath(uid)}/daily`]: newReminder({ uid, noteTemplate: newNote({ title: 'Run', collection: 'old' }) }),
    [`${remindersPath(uid)}/step`]: newReminder({ uid, automation: 'old' }),
    [`${remindersPath(uid)}/last`]: newReminder({ uid, automation: 'other', autoProcessFollowerId: 'old' }),
    [`users/${uid}/sequenceCompletions/a`]: { id: 'a', sequenceId: 'old', noteCollectionId: 'old' },
    [`users/${uid}/forms/a`]: { id: 'a', uid, formId: 'old', form: { items: [] } },
    [`users/${uid}/custom/display/old/a`]: { id: 'a', name: 'Rex' },
    [`${cartPath(uid)}/a`]: { product: { id: 'old', title: 'Mat' }, quantity: 1 },
    [`users/${uid}/contentEngagement/old`]: { id: 'old', time: 20 },
    [`users/${uid}/bookings/a`]: {
      id: 'a',
      uid,
      bookableId: 'old',
      bookableName: 'old',
      bookable: { id: 'old', name: 'old' },
      status: 'confirmed',
    },
  });
  // A record "old" and a record "new" of each of these kinds are stored, with their ids as names.
  // The rule of the counter is about the bookable "old", so one merge has to reach into a record
  // that another one merges.
  const kinds: [string, Data][] = [
    [programsPath, { ...counter, rewardProgramAssetConfigs: [{ ...newRule('earner'), selectedAssetId: 'old', selectedAssetName: 'Old' }] }],
    [notebooks.items.path, newNotebook()],
    [autoprocessorsPath, newAutoprocessor({ processTemplates: [step] })],
    [sequences.items.path, {}],
    [forms.items.path, { items: [], object: true }],
    [products.items.path, { title: 'Mat', options: [] }],
    [pages.items.path, { heading: 'Page' }],
    [bookables.items.path, { ...newBookable(), type: 'event' }],
  ];
  let anna: Person;
  let before: Record<string, Data | null>;
  // A path where nothing lies gives null, so a record that should be gone would show as well. The
  // stock lies below the product and not below the member.
  const snapshot = ({ documents }: Pick<TestBusiness, 'documents'>) =>
    Object.fromEntries([...Object.keys(own(anna.uid)), 'products/old/inventory/a'].map((path) => [path, documents.read(path)]));
  try {
    {
      await using business = await testBusiness({ dataDir });
      anna = await business.member();
      await business.documents.write([
        ...kinds.flatMap(([path, data]) => ['old', 'new'].map((id) => put(`${path}/${id}`, { ...data, name: id }))),
        put('products/old/inventory/a', { number: 2 }),
        ...Object.entries(own(anna.uid)).map(([path, data]) => ({ type: 'set', path, data }) as const),
      ]);
      await allDone(business);
      // Just the sentences that count one person are kept; others would tell where "it" is used.
      // The form gives two: one for what was filled in, and one for the records it collects under
      // its id.
      const told = await Promise.all(
        kinds.map(async ([path]) =>
          (await held(business, `${path}/old`)).told.flatMap(({ has }: Data) => (has.startsWith('1') ? has : [])),
        ),
      );
      assert.deepEqual(told.flat(), [
        '1 person has points on "it".',
        '1 person has notes in "it".',
        '1 person is in the middle of "it".',
        '1 person has done "it".',
        '1 person has filled in "it".',
        '1 person keeps records in "it".',
        '1 person has "it" in the cart.',
      ]);
      // Taken before the merges, for the comparison once all has been brought back.
      before = snapshot(business);
      // closed before everything has moved
      for (const pattern of stops) {
        // In this first run these writes fail each time, so the three moves can't end before the
        // business is closed.
        business.documents.guard(pattern, () => {
          throw new Error('There is no room left.');
        });
      }
      // All kinds are merged at once, so the moves run side by side and meet in the same records.
      // The sequence completion, for one, names a sequence and a notebook.
      await Promise.all(kinds.map(([path]) => merge(business, path, 'old', 'new')));
    }
    await using business = await testBusiness({ dataDir });
    const { documents } = business;
    // each of these stops a move in its middle
    const failed = new Set<string>();
    for (const pattern of stops) {
      // In the second run the first write to each pattern fails and the later ones go through. So
      // a move breaks off in its middle and has to be taken up again without doing anything twice.
      documents.guard(pattern, () => {
        if (failed.has(pattern)) return;
        failed.add(pattern);
        throw new Error('There is no room left.');
      });
    }
    // What has failed is tried again later, so the clock has to go on between the rounds.
    for (const minutes of [0, 5, 5]) {
      business.clock.move({ minutes });
      await allDone(business);
    }
    const { uid } = anna;
    // If a stop had not been reached, the test would show nothing about a crash there.
    assert.equal(failed.size, 3);
    const now = (path: string) => documents.read(path.startsWith('users/') ? path : `users/${uid}/${path}`);
    // 3 and 4 make 7. Had the points been added again after the failure, it would be 10.
    assert.partialDeepStrictEqual(documents.read(balancesPath(uid)), { old: 0, new: 7 });
    assert.partialDeepStrictEqual(documents.read(`${leaderboardPath('new')}/${uid}`), { uid, number: 7 });
    // The reminders must not be archived: they would end with a deleted automation or notebook,
    // but here theirs was merged. "last" changes in one field and keeps "other" in the next. The
    // records of the form and the engagement with the page now lie under another path.
    const expected: Record<string, Data> = {
      'rewardlogs/a': { program: 'new' },
      'customerNotes/a': { collection: 'new' },
      'reminders/daily': { archived: false, noteTemplate: { collection: 'new' } },
      'reminders/step': { archived: false, automation: 'new' },
      'reminders/last': { automation: 'other', autoProcessFollowerId: 'new' },
      'sequenceCompletions/a': { sequenceId: 'new', noteCollectionId: 'new' },
      'forms/a': { formId: 'new' },
      'custom/display/new/a': { name: 'Rex' },
      'cart/a': { product: { id: 'new' } },
      'contentEngagement/new': { time: 20 },
      'bookings/a': { bookableId: 'new', bookableName: 'new', bookable: { id: 'new' } },
    };
    for (const [path, record] of Object.entries(expected)) assert.partialDeepStrictEqual(now(path), record, path);
    assert.partialDeepStrictEqual(documents.read('products/new/inventory/a'), { number: 2 });
    // The name that the rule keeps beside the id changes with it.
    const [rule] = documents.read(`${programsPath}/new`)!['rewardProgramAssetConfigs'];
    assert.partialDeepStrictEqual(rule, { selectedAssetId: 'new', selectedAssetName: 'new' });
    // Where the id is part of the path, the record is stored anew and the old one has to go, or
    // the member would have it twice.
    for (const gone of [`${leaderboardPath('old')}/${uid}`, `users/${uid}/custom/display/old/a`, `users/${uid}/contentEngagement/old`])
      assert.equal(documents.read(gone), null, gone);

    // taken back, with two points spent and a note written since
    await documents.write([
      { type: 'merge', path: balancesPath(uid), data: { new: 5 } },
      put(`${notesPath(uid)}/b`, newNote({ title: 'Swim', collection: 'new' })),
    ]);
    // The guards above are still there, so the way back is interrupted once at each stop too.
    failed.clear();
    await documents.write(kinds.map(([path, data]) => put(`${path}/old`, { ...data, name: 'old', broughtBack: true })));
    await allDone(business);
    business.clock.move({ minutes: 2 });
    await allDone(business);
    assert.equal(failed.size, 3);
    // Two of the 7 points were spent, which left 5. The old counter gets its 3 back, and the new
    // one bears the loss: 4 less 2 is 2.
    assert.partialDeepStrictEqual(documents.read(balancesPath(uid)), { old: 3, new: 2 });
    // This makes up for the two that were spent, so that the balances can be compared with those
    // from before.
    await documents.write([{ type: 'merge', path: balancesPath(uid), data: { new: 4 } }]);
    assert.partialDeepStrictEqual(snapshot(business), before);
    // This note was written after the merge, so it has no way back to "old".
    assert.equal(documents.read(`${notesPath(uid)}/b`)!['collection'], 'new');
    assert.partialDeepStrictEqual(documents.read(`${programsPath}/new`)!['rewardProgramAssetConfigs'], [{ selectedAssetId: 'old' }]);
    // What was noted on the way, to find the way back, is cleared once it has been used.
    assert.deepEqual(await documents.seek({ collection: 'moved', group: true, where: [], order: [] }), []);
  } finally {
    rmSync(dataDir, { recursive: true, force: true });
  }
});

test('a counter gets the rules of one that is merged into it, and loses them when that is brought back', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  // Unless told otherwise, a rule is about the same bookable. So two rules clash when their type
  // and `selectedSubAssetId` agree too.
  const rule = (own: Partial<RewardAssetRule>) =>
    ({ ...newRule('earner'), earnerAssetType: 'bookable', selectedAssetId: 'yoga', ...own }) as const;
  const counter = (name: string, own: Partial<RewardProgramRecord>) => ({ ...newRewardProgram({ name }), id: name, ...own });
  const levels = [{ ...newLevel(), name: 'Friend' }];
  // The first rule clashes with the one of "points", the second is about a part of its own, and
  // the third has no cost. For that last one the `requiredStamps` of the card count.
  const card = counter('card', {
    rewardUnit: 'stamp',
    requiredStamps: 10,
    rewardProgramAssetConfigs: [
      rule({ earns: 5 }),
      rule({ earns: 6, selectedSubAssetId: 'week' }),
      rule({ type: 'claimer', claimerAssetType: 'bookable', claimCost: null }),
    ],
  });
  const points = counter('points', { levels, requiredStamps: 50, rewardProgramAssetConfigs: [rule({ earns: 1 })] });
  await documents.write([put(`${programsPath}/card`, card), put(`${programsPath}/points`, points)]);
  const rules = () =>
    (documents.read(`${programsPath}/points`) as RewardProgramRecord).rewardProgramAssetConfigs.map((one) => [
      one.type,
      one.selectedSubAssetId,
      one.type === 'earner' ? one.earns : one.claimCost,
    ]);
  const own = ['earner', null, 1];

  await merge(business, programsPath, 'card', 'points', programInPlaceOf(card, points));
  await allDone(business);
  assert.partialDeepStrictEqual(documents.read(`${programsPath}/points`), { rewardUnit: 'point', requiredStamps: 50, levels });
  // "points" keeps its own 1 against the 5 of the card. The claimer now says 10 outright, since
  // without a cost it would come under the 50 of "points".
  assert.deepEqual(rules(), [own, ['earner', 'week', 6], ['claimer', null, 10]]);

  // as "Revert" does it
  await documents.write([put(`${programsPath}/card`, { ...card, broughtBack: true })]);
  // Nothing has waited for jobs here, so the rules have to be gone with the write that brings the
  // card back.
  assert.deepEqual(rules(), [own]);
  await allDone(business);
  // The mark is taken off when the work is done, so that a later write of the record doesn't count
  // as another return.
  assert.equal(documents.read(`${programsPath}/card`)!['broughtBack'], null);
  // Now the card is deleted without a merge and brought back. Nothing may be taken from "points"
  // this time.
  await documents.write([{ type: 'delete', path: `${programsPath}/card` }]);
  await documents.write([put(`${programsPath}/card`, { ...card, broughtBack: true })]);
  assert.deepEqual(rules(), [own], 'deleted, it was merged into nothing');
});

test('each of two products has its own stock again when a merge is taken back, and both together what is there', async () => {
  const tracker = (id: string, number: number, location: string) => ({ ...newTracker(id, location), number });
  const draft = { ...newProduct(), id: 'draft', inventoryTrackers: [tracker('a', 3, 'north'), tracker('b', 5, 'south')] };
  const shirt = { ...newProduct(), id: 'shirt', inventoryTrackers: [tracker('c', 2, 'north')] };
  // The merge makes 5 in the north, from 3 and 2, and 5 in the south. `now` is what is there
  // later. At 4 and 4, the one sold in the north is taken from the draft. At 1, the draft has
  // nothing and the shirt 1. At 9, the draft gets its 3, and the shirt has 2 and the 4 that were
  // added. The south belongs to the draft alone. In each case the two make up what is there.
  const cases = [
    { now: [5, 5], draft: [3, 5], shirt: [2] },
    { now: [4, 4], draft: [2, 4], shirt: [2] },
    { now: [1, 0], draft: [0, 0], shirt: [1] },
    { now: [9, 9], draft: [3, 9], shirt: [6] },
  ];
  await using business = await testBusiness();
  const { documents } = business;
  const stockOf = (id: string) => documents.read(`products/${id}`)!['inventoryTrackers'].map(({ number }: Data) => number);
  // `parted` is what remains of a case without `now`, in the same shape as what is read below.
  for (const { now, ...parted } of cases) {
    await documents.write([put('products/draft', draft), put('products/shirt', shirt)]);
    const both = trackersOfCopy(draft, shirt, true);
    await merge(business, 'products', 'draft', 'shirt', { inventoryTrackers: both });
    // This stands for sales or deliveries after the merge. The numbers go by place, so the order
    // of the trackers, north and then south, must match that in `now`.
    const inventoryTrackers = both.map((one, place) => ({ ...one, number: now[place]! }));
    await documents.write([{ type: 'merge', path: 'products/shirt', data: { inventoryTrackers } }]);
    // The draft is stored with its old numbers, 3 and 5. The check follows without a wait, so both
    // have to be put right with this write.
    await documents.write([put('products/draft', { ...draft, broughtBack: true })]);
    assert.deepEqual({ draft: stockOf('draft'), shirt: stockOf('shirt') }, parted, String(now));
    // The next case uses the same two ids, so no job of this one may still be running.
    await allDone(business);
  }
});

test('each membership sells its own plans again, whichever comes back first, and also when it was deleted meanwhile', async () => {
  const own = (id: string) => ({ ...newSubscribable(), title: id, plans: [{ stripePlanId: id }] });
  // First "a" is merged into "b", which then sells both plans. The steps follow after that. "b
  // into c" hands both on to "c", and a single letter brings that one back.
  const cases = {
    'the first of a chain comes back first': ['b into c', 'a', 'b'],
    'the second one does': ['b into c', 'b', 'a'],
    'what it was merged into was deleted': ['delete b', 'a', 'b'],
  };
  for (const [name, steps] of Object.entries(cases)) {
    await using business = await testBusiness();
    const { documents } = business;
    const read = (id: string) => documents.read(`${subscribablesPath}/${id}`);
    const deleted: Record<string, Data> = {};
    const mergeOne = async (from: string, to: string) => {
      // Kept as it is right before it goes. For "b" that includes the plan of "a", so storing it
      // again would sell that plan twice if "a" has come back before it.
      deleted[from] = read(from)!;
      await merge(business, subscribablesPath, from, to, { plans: [...read(to)!['plans'], ...read(from)!['plans']] });
    };
    await documents.write(['a', 'b', 'c'].map((id) => put(`${subscribablesPath}/${id}`, own(id))));
    await mergeOne('a', 'b');
    for (const step of steps) {
      // A record can't be merged while people are still on their way to it or from it, so each
      // step begins when the one before is done.
      await allDone(business);
      if (step === 'b into c') await mergeOne('b', 'c');
      else if (step === 'delete b') {
        // In this case "b" is gone when "a" returns, so there is nothing to take the plan from.
        // That has to be made up for when "b" comes back.
        deleted['b'] = read('b')!;
        await documents.write([{ type: 'delete', path: `${subscribablesPath}/b` }]);
      } else await documents.write([put(`${subscribablesPath}/${step}`, { ...deleted[step], broughtBack: true })]);
    }
    await allDone(business);
    const plans = ['a', 'b', 'c'].map((id) => read(id)!['plans'].map((plan: Data) => plan['stripePlanId']));
    // The order of the steps must not matter. In the first case "c" loses one plan with each
    // return; in the second it loses both with "b", and then "b" loses that of "a".
    assert.deepEqual(plans, [['a'], ['b'], ['c']], name);
    // The notes about what has left a deleted record are used up when that returns.
    assert.deepEqual(await documents.seek({ collection: 'left', group: true, where: [], order: [] }), [], name);
  }
});

test('nobody merges what somebody else has merged meanwhile, nor what people are still on their way from or to', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  const [{ uid }, sam] = [await business.member(), await business.member('staff')];
  // The merges go through a connection of a staff member, as from the app. A refusal reaches the
  // one who merges as an error.
  const { business: database } = business.connect(sam);
  const [collection, note] = [notebooks.items.path, `${notesPath(uid)}/a`];
  await documents.write([
    ...['a', 'b', 'c'].map((id) => put(`${collection}/${id}`, newNotebook())),
    put(note, newNote({ collection: 'a' })),
  ]);
  const mergeInto = (from: string, to: string) =>
    database
      .batch()
      .set(`${collection}/${to}`, { ...newNotebook(), mergedFrom: from })
      .delete(`${collection}/${from}`)
      .commit();
  await mergeInto('a', 'b');
  // "a" has gone into "b" already. A second merge from a screen that was opened earlier is
  // refused, wherever it leads, even to "b" again.
  for (const to of ['b', 'c']) await assert.rejects(mergeInto('a', to), /Somebody has merged/);
  await allDone(business);

  // While this is true, notes can't be written. So the way back of the member's note stays
  // unfinished, for as long as the test needs it.
  let isFull = true;
  documents.guard('users/{uid}/customerNotes/{id}', () => {
    if (isFull) throw new Error('There is no room left.');
  });
  await database.doc(`${collection}/a`).set({ ...newNotebook(), broughtBack: true });
  await allDone(business);
  // The note is on its way from "b" to "a". Had either of them been merged into "c" now, it could
  // end at one that is gone.
  for (const from of ['a', 'b']) await assert.rejects(mergeInto(from, 'c'), /still on its way/);
  // Somebody saves the record meanwhile, without the mark that it was brought back. The return has
  // to go on all the same.
  await database.doc(`${collection}/a`).set(newNotebook());
  isFull = false;
  business.clock.move({ minutes: 2 });
  await allDone(business);
  assert.equal(documents.read(note)!['collection'], 'a');
  // The same merge as the one refused above goes through, now that the note has arrived.
  await mergeInto('a', 'c');
  await allDone(business);
  assert.equal(documents.read(note)!['collection'], 'c');
});

test('a record that the library stores again under the id of a merged one takes nobody out of the other', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  const { uid } = await business.member();
  const [path, own] = [`${notebooks.items.path}/old`, `${notesPath(uid)}/a`];
  await documents.write([
    put(path, newNotebook()),
    put(`${notebooks.items.path}/new`, newNotebook()),
    put(own, newNote({ collection: 'old' })),
  ]);
  await merge(business, notebooks.items.path, 'old', 'new');
  await allDone(business);
  // Stored without `broughtBack`, this is a new record that happens to have the old id. The note
  // has moved to "new" and stays there.
  await documents.write([put(path, newNotebook())]);
  await allDone(business);
  // deleted and brought back, that one was merged into nothing
  await documents.write([{ type: 'delete', path }]);
  await documents.write([put(path, { ...newNotebook(), broughtBack: true })]);
  await allDone(business);
  assert.equal(documents.read(own)!['collection'], 'new');
  // What was noted for the way back from the first merge must be gone too, or a later return could
  // still follow it.
  assert.deepEqual(await documents.seek({ collection: 'moved', group: true, where: [], order: [] }), []);
});

test('a form that others ask with is named by them, and goes along when it is merged', async () => {
  await using business = await testBusiness();
  // The id of the other form stands in no field called `form_id`. That is the value of `key`, and
  // the id lies beside it in `value`, so a search by the name of the field alone wouldn't find it.
  const asks = (form: string) => ({ items: [{ id: 'children', type: 'array', configurations: [{ key: 'form_id', value: form }] }] });
  await business.documents.write([
    ...['child', 'kid'].map((id) => put(`${forms.items.path}/${id}`, { name: id, items: [] })),
    put(`${forms.items.path}/family`, { name: 'Family', ...asks('child') }),
  ]);
  const { told } = await held(business, `${forms.items.path}/child`);
  assert.deepEqual(told, [{ has: '"it" is used in "Family".', after: 'Look there when it is gone.' }]);
  await merge(business, forms.items.path, 'child', 'kid');
  await allDone(business);
  // The pair is changed in its place, deep in the items, and the rest of the form stays as it was.
  assert.partialDeepStrictEqual(business.documents.read(`${forms.items.path}/family`), asks('kid'));
});

test('planned news, rules of the home page and staff’s own tiles are named, and follow a merge', async () => {
  await using business = await testBusiness();
  const { clock, documents } = business;
  const [plan, page] = [`${subscribablesPath}/studioMembership`, 'pages/timetable'];
  const news = newNotification({ title: 'Sunday is off', type: 'userGroup', groupId: 'studioMembership' });
  const tomorrow = new Date(clock.now().getTime() + 24 * 60 * 60 * 1000);
  const rule = { ...newHomepageRule(), mode: 'authenticated' as const, route: '/bookings' };
  const tile = { title: 'Timetable', route: '/pages/timetable' };
  // The membership is named by two pieces of news and by a rule of the home page. The page is
  // named by the address of a tile, which stands on two dashboards.
  await documents.write([
    put(plan, { ...newSubscribable(), title: 'Studio membership' }),
    put(`${subscribablesPath}/unlimited`, { ...newSubscribable(), title: 'All in' }),
    put(page, { title: 'Timetable' }),
    put('pages/week', { title: 'Week' }),
    put(`${newsPath}/planned`, { ...news, ...timed(tomorrow) }),
    put(`${newsPath}/old`, { ...news, title: 'Long ago', ...timed(null) }),
    { type: 'merge', path: 'theme/theme', data: { homepages: [{ ...rule, group: 'studioMembership' }] } },
    ...['here', 'there'].map((place) => put(`staffDisplay/${place}`, { staffPages: [tile] })),
  ]);
  await allDone(business);
  const uses = async (path: string) => (await held(business, path)).told.map(({ has }: Data) => has);
  // Just the planned news is mentioned. "Long ago" names the membership as well, but has no time
  // ahead.
  assert.deepEqual(await uses(plan), ['"it" is used in "Sunday is off" and the menus, header bars and rules of the home page.']);
  // The tile is on both dashboards, but staff read of it once.
  assert.deepEqual(await uses(page), ['"it" is used in the tiles of the dashboard.']);

  await merge(business, subscribablesPath, 'studioMembership', 'unlimited');
  await merge(business, 'pages', 'timetable', 'week');
  await allDone(business);
  // The old news follows the merge too, although staff weren't told of it.
  for (const id of ['planned', 'old']) assert.equal(documents.read(`${newsPath}/${id}`)!['groupId'], 'unlimited', id);
  assert.partialDeepStrictEqual(documents.read('theme/theme'), { homepages: [{ group: 'unlimited', route: '/bookings' }] });
  for (const place of ['here', 'there'])
    assert.deepEqual(documents.read(`staffDisplay/${place}`)!['staffPages'], [{ ...tile, route: '/pages/week' }]);
});

test('merging makes nobody staff, and takes the role from nobody', async () => {
  await using business = await testBusiness();
  const [sam, mia] = [await business.member('staff'), await business.member('manager')];
  const { business: database } = business.connect(sam);
  // The group "gold" and the form "sheet" give him records that the merges below would carry into
  // groups with the names of roles.
  await database.doc(`users/${sam.uid}/groups/gold`).set({ id: 'gold' });
  await database.doc(`users/${sam.uid}/sheet/director`).set({ id: 'director' });
  // If members of "gold" simply moved along, Sam would end up in the group "manager".
  await database.doc(`${subscribablesPath}/manager`).set({ title: 'Gold', mergedFrom: 'gold' });
  // Here the collection would change its name: "sheet/director" would turn into "groups/director"
  // below the same person.
  await database.doc(`${forms.items.path}/groups`).set({ name: 'Sheet', mergedFrom: 'sheet' });
  await allDone(business);
  // This goes the other way round: moving those in "manager" to "silver" would take Mia's role. It
  // is tried while a membership of that id exists, and with "bronze" once it is deleted.
  await database.doc(`${subscribablesPath}/silver`).set({ title: 'Silver', mergedFrom: 'manager' });
  await database.doc(`${subscribablesPath}/manager`).delete();
  await database.doc(`${subscribablesPath}/bronze`).set({ title: 'Bronze', mergedFrom: 'manager' });
  await allDone(business);
  assert.deepEqual(
    [sam, mia].map(({ uid }) => business.accounts.rolesOf(uid)),
    [['staff'], ['manager']],
  );
});

test('a form that is merged takes along its own records, not what else is called like it', async () => {
  await using business = await testBusiness();
  const [sam, ben] = [await business.member('staff'), await business.member()];
  // Three records that lie in or below a collection called "secret" or "ordersArchive". Just the
  // last one was collected by a form, below the `custom` of a member.
  const [key, sale, person] = [
    put('config/stripe/secret/secret', { secretKey: 'sk_live_1' }),
    put('ordersArchive/a', { price: 20 }),
    put(`users/${ben.uid}/custom/user/secret/a`, { name: 'Rex' }),
  ];
  await business.documents.write([key, sale, person]);
  const { business: database } = business.connect(sam);
  // For each new form, the id of the one that it is said to come from. These are names of
  // collections that hold other things as well, among them the members themselves.
  const names = { hooks: 'secret', orders: 'ordersArchive', people: 'users' };
  for (const [id, mergedFrom] of Object.entries(names)) await database.doc(`${forms.items.path}/${id}`).set({ mergedFrom });
  await allDone(business);
  // The first three have to stay where they are. The fourth is the record of the form, which has
  // moved from "secret" to "hooks".
  const left = [key.path, sale.path, `users/${ben.uid}`, `users/${ben.uid}/custom/user/hooks/a`];
  for (const path of left) assert.ok(business.documents.read(path), path);
});

test('a course that is sold isn’t deleted unnoticed, nor is its last page', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  const { collections, items } = pages;
  const page = (id: string, topicId: string) => put(`${items.path}/${id}`, newContentPage({ id, topicId, heading: id }));
  // This one address names a page and, after "home=", the stack in which it opens. So it counts as
  // a use of both.
  const stack = { title: 'Welcome', route: '/contentdetail/welcome1?home=welcome' };
  // "course" has two pages, and the other stacks have one each. It is named in three ways: as the
  // end of an address, in the middle of one that ends with its page "second", and as a pair of key
  // and value in a tile. The title of the product is "course" too, which is why it appears under
  // that name below.
  await documents.write([
    ...['course', 'welcome', 'blog', 'a'.repeat(20)].map((id) => put(`${collections.path}/${id}`, newContentContainer({ id, title: id }))),
    ...[page('first', 'course'), page('second', 'course'), page('welcome1', 'welcome'), page('news', 'blog'), page('own', 'a'.repeat(20))],
    put(`${products.items.path}/films`, { title: 'course', onPurchaseRoute: '/content/course' }),
    put(`${subscribablesPath}/gold`, { ...newSubscribable(), title: 'Gold', linkOnSubscribe: '/content/course/second' }),
    put(
      `${items.path}/start`,
      newContentPage({
        heading: 'Start',
        ctas: [newCtaElement({ route: '/contentdetail/x', queryParams: [{ key: 'home', type: 'text', value: 'course' }] })],
      }),
    ),
    { type: 'merge', path: 'theme/theme', data: { homepages: [{ ...newHomepageRule(), route: stack.route }], pages: [stack] } },
  ]);
  const told = async (path: string) => (await held(business, path)).told.map(({ has }: Data) => has);
  const menus = 'the menus, header bars and rules of the home page';
  // A menu entry and a rule of the home page lead there, and both fall under the same words.
  assert.deepEqual(await told(`${collections.path}/welcome`), [`"it" is used in ${menus}.`]);
  // whatever leads to the page itself is said once
  assert.deepEqual(await told(`${items.path}/welcome1`), [`"it" is used in ${menus}.`]);
  // Nothing leads to "blog" or to the stack of "own", so it doesn't matter that their last page
  // goes. "first" isn't the last one of its course.
  for (const path of [`${collections.path}/blog`, `${items.path}/news`, `${items.path}/first`, `${items.path}/own`])
    assert.deepEqual(await told(path), [], path);

  await documents.write([{ type: 'delete', path: `${items.path}/first` }]);
  // Without "first", this is the last page of the course, so whoever uses the course is told of as
  // well. "Gold" leads to the page itself and isn't repeated in the second sentence.
  assert.deepEqual(await told(`${items.path}/second`), [
    '"it" is used in "Gold".',
    '"it" is all that there is in "course", which is used in "Start" and the product "course".',
  ]);
  await documents.write([{ type: 'delete', path: `${items.path}/second` }]);
  // Now "Gold" is listed for the course, since the address that it opens passes through it,
  // although the page at its end is gone.
  assert.deepEqual(await told(`${collections.path}/course`), ['"it" is used in "Start", "Gold", and the product "course".']);
});
