/*
 * Checks against a whole test business how stamps are earned, given by staff and spent. `studio`
 * stores two reward programs and the things that earn in them, and `balances` reads what a person
 * has in both. The tests then store records, call the backend as one person or another, and
 * compare the balances before and after. Within a test the steps build on each other: balances,
 * stored records and the count of recent calls carry over, so a step that is moved or added
 * changes the numbers expected further down. The clock is moved where a limit has to run out
 * first.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type Data, newId } from '#domain/documents';
import { newDiscountCode } from '#domain/discounts';
import { newForm, newField } from '#domain/forms/form';
import { type RewardAssetRule, balancesPath, leaderboardPath, newRewardProgram, newRule, programsPath } from '#domain/rewards';
import { type Person, testBusiness } from '../../tests/business.ts';
import { clearStamps } from './stamps.ts';

/**
 * `own` is spread last, so a rule can add a sub-asset, a message or a multiplier, or replace what
 * is set here.
 */
const earner = (assetType: RewardAssetRule['earnerAssetType'], id: string, earns: number, own: Partial<RewardAssetRule> = {}) => ({
  ...newRule('earner'),
  earnerAssetType: assetType,
  claimerAssetType: assetType,
  selectedAssetId: id,
  earns,
  ...own,
});

/** A run that began so many seconds ago, and when its intervals ended since. */
const run = (ago: number, ends: (number | null)[], now = new Date('2030-01-07T09:00:00Z')): Data => {
  // Counts from the start of the run, which lies `ago` seconds before `now`. For `run(100, [40,
  // 50])` the intervals end 60 and 50 seconds before `now`. A negative `ago` puts the start in the
  // future.
  const after = (seconds: number) => new Date(now.getTime() + (seconds - ago) * 1000);
  // `null` stands for an interval that was never completed. It becomes 0 in the `Math.max` below,
  // so it doesn't move the end of the run.
  const intervals = ends.map((end) => (end === null ? {} : { complete: true, completeTime: after(end) }));
  return { sequenceId: 'run', start: after(0), end: after(Math.max(...ends.map(Number))), sequence: { intervals } };
};

/** A studio with two counters, where nearly everything earns. */
async function studio() {
  const business = await testBusiness();
  // What earns by a rule of the program. The form's rule earns 0 by itself, so all that comes of
  // it is the answer to `guests`: 3 guests, 3 stamps.
  const visits = [
    earner('bookable', 'yoga', 1),
    earner('product', 'mat', 10),
    earner('content', 'home', 2, { selectedSubAssetId: 'two', ui: 'toast', uiMessage: 'Two more!' }),
    earner('content', 'home', 3, { selectedSubAssetId: 'three' }),
    earner('form', 'survey', 0, { formFeildMultiplerId: 'guests' }),
    earner('note collection', 'diary', 4),
    earner('sequence', 'run', 5),
  ];
  // The second way to earn: products, bookables, forms and intervals name `gifts` in their own
  // `rewardPrograms`. As `visits` comes by rules and `gifts` by these, a wrong number shows which
  // of the two ways is broken.
  const records: Record<string, Data> = {
    [`${programsPath}/visits`]: { ...newRewardProgram(), leaderboard: true, requiredStamps: 10, rewardProgramAssetConfigs: visits },
    [`${programsPath}/gifts`]: newRewardProgram(),
    'products/mat': { title: 'mat', price: 50, rewardPrograms: ['gifts'], rewardStamps: 2 },
    'bookables/bookables/bookables/yoga': {
      name: 'yoga',
      rewardPrograms: ['gifts'],
      rewardStamps: 1,
      eventOptions: { bookableItems: [{ id: 'monday' }, { id: 'trial', rewardEarner: false }] },
    },
    'forms/forms/forms/survey': {
      ...newForm(),
      items: [newField('guests')],
      rewardPrograms: ['gifts'],
      rewardStamps: 2,
      rewardItemMultiplierId: 'guests',
    },
    'sequences/run': {
      intervals: [
        { id: 'a', type: 'timer', length: 30, rewardPrograms: ['gifts'], rewardStamps: 1 },
        { id: 'b', type: 'triggered', rewardPrograms: ['gifts'], rewardStamps: 1 },
      ],
    },
  };
  await business.documents.write(Object.entries(records).map(([path, data]) => ({ type: 'set', path, data })));
  const balances = (of: Person) => {
    // Who hasn't earned yet may have no balances, which counts as zero in both programs.
    const { visits = 0, gifts = 0 } = business.documents.read(balancesPath(of.uid)) ?? {};
    return [visits, gifts];
  };
  return { business, balances };
}

test('members get what their records are worth, once', async () => {
  const { business, balances } = await studio();
  await using _ = business;
  const [anna, tim, sam] = [await business.member(), await business.member(), await business.member('staff')];
  const { business: database } = business.connect(anna);
  const own = (collection: string) => `users/${anna.uid}/${collection}`;
  const time = new Date('2030-01-01');
  const answered = (value: unknown) => ({ formId: 'survey', form: { items: [{ id: 'guests', value }] } });
  // The sale claims 100 stamps for a mat, but the stored product says 2. The 4 gifts expected
  // below for two mats show that the product is what counts.
  const line = { product: { id: 'mat', rewardStamps: 100 }, quantity: 2 };
  // Expected are the added visits and gifts. The first cart gives 2 × 10 and 2 × 2 for its first
  // line; the line paid with points and the one with a negative quantity add nothing.
  // `rewardEarner: false` stops the gifts of a booking but not the rule's visit, and is taken from
  // the record itself where the bookable no longer has the item. An empty answer leaves the form's
  // 2 gifts unmultiplied, and `1e308` gives nothing, as `awardsFor` drops what exceeds the safe
  // integers.
  const table: [kind: string, collection: string, record: Data, earned: number[]][] = [
    ['orders', 'orders', { uid: anna.uid, cart: [line, { ...line, rewardActive: 'visits' }, { ...line, quantity: -5 }] }, [20, 4]],
    ['orders', 'orders', { uid: anna.uid, cart: [{ ...line, discountActive: newDiscountCode() }] }, [20, 4]],
    ['bookings', 'bookings', { uid: anna.uid, bookableId: 'yoga', status: 'confirmed', startTime: time, bookableItemId: 'monday' }, [1, 1]],
    ['bookings', 'bookings', { uid: anna.uid, bookableId: 'yoga', status: 'confirmed', startTime: time, bookableItemId: 'trial' }, [1, 0]],
    ['bookings', 'bookings', { uid: anna.uid, bookableId: 'yoga', status: 'confirmed', startTime: time, bookableItemId: 'gone', bookableItem: { rewardEarner: false } }, [1, 0]],
    ['bookings', 'bookings', { uid: anna.uid, bookableId: 'yoga', status: 'confirmed', startTime: time, bookableItemId: 'monday', rewardProgramActive: true }, [0, 0]],
    ['forms', own('forms'), { ...answered(3), submissionTime: time }, [3, 6]],
    ['forms', own('forms'), { ...answered(null), submissionTime: time }, [0, 2]],
    ['forms', own('forms'), { ...answered('1e308'), submissionTime: time }, [0, 0]],
    ['customerNotes', own('customerNotes'), { collection: 'diary', note: 'Ran', complete: true, completedAt: time }, [4, 0]],
    ['customerNotes', own('customerNotes'), { collection: 'diary', note: 'Ran', complete: false }, [0, 0]],
    [
      'sequenceCompletions',
      own('sequenceCompletions'),
      run(60, [60, null]),
      [5, 1],
    ],
  ]; // prettier-ignore
  for (const [kind, collection, record, earned] of table) {
    const before = balances(anna);
    const id = newId();
    await business.documents.write([{ type: 'set', path: `${collection}/${id}`, data: record }]);
    // Asks three times at once, as an app may that tries again. All three must succeed, but the
    // stamps may come once.
    const told = await Promise.all([1, 2, 3].map(() => business.call('stripeExpressApp/rewards/stored', { kind, id }, anna)));
    assert.deepEqual(told.map(({ status }) => status), [200, 200, 200]); // prettier-ignore
    assert.deepEqual(balances(anna).map((now, i) => now - before[i]!), earned, JSON.stringify(record)); // prettier-ignore
  }

  const [diary, before] = balances(anna) as [number, number];
  const again: [kind: string, change: (time: Date) => Data][] = [
    ['forms', (submissionTime) => ({ ...answered(1), submissionTime })],
    ['customerNotes', (completedAt) => ({ collection: 'diary', title: 'Ran', complete: true, completedAt })],
  ];
  // The same document is stored three times, each time with a new day. A new time must not count
  // as a new record: `give` awards no stamps once its note has a `time`.
  for (const [kind, change] of again) {
    for (const day of [1, 2, 3]) {
      await database.doc(`${own(kind)}/again`).set(change(new Date(2030, 0, day)));
      await business.call('stripeExpressApp/rewards/stored', { kind, id: 'again' }, anna);
    }
  }
  // The form gives 1 visit and 2 gifts for the answer 1, the note 4 visits, each of them once for
  // the three days.
  assert.deepEqual(balances(anna), [diary + 1 + 4, before + 2], 'who changes an answer, or ticks a note again, has earned');
  // Leaves the calls made so far behind, so that the limit is counted from zero.
  business.clock.move({ minutes: 1 });
  for (let i = 0; i < 12; i++) {
    await business.documents.write([{ type: 'set', path: `${own('forms')}/f${i}`, data: answered(1) }]);
    await business.call('stripeExpressApp/rewards/stored', { kind: 'forms', id: `f${i}` }, anna);
  }
  // Of the twelve forms, worth 2 gifts each, ten are paid: 10 × 2 = 20.
  assert.equal(balances(anna)[1], before + 2 + 20, 'a script is slowed down');

  await business.documents.write([{ type: 'set', path: 'orders/hers', data: { uid: anna.uid, cart: [line] } }]);
  const refused = async (body: Data, by: Person) => (await business.call('stripeExpressApp/rewards/stored', body, by)).status;
  // Without a `uid` the order is looked for among Tim's own, so it isn't found. Naming Anna is
  // refused by role instead, which the 200 for staff below confirms.
  assert.equal(await refused({ kind: 'orders', id: 'hers' }, tim), 404);
  assert.equal(await refused({ kind: 'orders', id: 'hers', uid: anna.uid }, tim), 403);
  // Plain objects inherit a `constructor`, so a kind of that name must be as unknown as any other.
  assert.equal(await refused({ kind: 'constructor', id: 'hers' }, tim), 404);
  // An id becomes part of a document path, so one with slashes is refused before it can lead
  // elsewhere.
  assert.equal(await refused({ kind: 'orders', id: `../users/${tim.uid}` }, tim), 400);
  assert.deepEqual(balances(tim), [0, 0]);
  assert.equal(await refused({ kind: 'orders', id: 'hers', uid: anna.uid }, sam), 200, 'staff sell in her name');
});

test('nobody earns by what they have not done', async () => {
  const { business, balances } = await studio();
  await using _ = business;
  let anna = await business.member();
  const { business: database } = business.connect(anna);
  // The balances after the last call of `earn`, which returns the difference to them. Calls must
  // therefore be awaited one by one.
  let last = [0, 0];
  // Stores the record through Anna's own connection, so the rules for members apply. If the write
  // is rejected, `earn` ends there and `last` stays as it was.
  const earn = async (kind: string, record: Data, id = newId()) => {
    await database.doc(`users/${anna.uid}/${kind}/${id}`).set(record);
    await business.call('stripeExpressApp/rewards/stored', { kind, id }, anna);
    const now = balances(anna);
    const earned = now.map((stamps, i) => stamps - last[i]!);
    last = now;
    return earned;
  };
  // The timer `a` takes 30 seconds. Ended after 3 it was skipped and gives no gift, while `b`
  // still does. The second run overlaps the first and earns nothing; the third begins at the very
  // second the first ended, and earns although it overlaps the second. With ends at 35 and 20, `b`
  // would have ended before `a`, so it isn't counted.
  const runs: [name: string, record: Data, earned: number[]][] = [
    ['a run', run(100, [40, 50]), [5, 2]],
    ['another one at the same time', run(60, [40, 50]), [0, 0]],
    ['one right after it', run(50, [31, 32]), [5, 2]],
    ['with its timer skipped', run(200, [3, 5]), [5, 1]],
    ['of a moment', run(300, [0, 0]), [0, 0]],
    ['of nothing but what was skipped', run(300, [3]), [0, 0]],
    ['that goes back in time', run(400, [35, 20]), [5, 1]],
    ['of last week', run(7 * 24 * 3600, [40, 50]), [0, 0]],
    ['of tomorrow', run(-24 * 3600, [40, 50]), [0, 0]],
    ['without a time', { sequenceId: 'run', sequence: { intervals: [{ complete: true }] } }, [0, 0]],
  ];
  // The order matters, as a run is judged by those that have earned before it.
  for (const [name, record, earned] of runs) assert.deepEqual(await earn('sequenceCompletions', record), earned, name);

  // The ten runs above are as many calls as pass before a script is slowed down, so the answers
  // below need a fresh start.
  business.clock.move({ minutes: 1 });
  const survey = (field: Data) => ({ path: 'forms/forms/forms/survey', data: { items: [{ ...newField('guests'), ...field }] } });
  const answered = (value: unknown) => ({
    formId: 'survey',
    submissionTime: business.clock.now(),
    form: { items: [{ id: 'guests', value }] },
  });
  const settings = (...pairs: [string, string][]) => ({ configurations: pairs.map(([key, value]) => ({ key, value })) });
  // An answer multiplies no further than its field allows. A range without settings ends at 10,
  // and one from 2 to 4 lifts 0 to 2. A choice that isn't among the options gives nothing, while a
  // free number counts as it is.
  const answers: [field: Data, value: unknown, earned: number][] = [
    [{ type: 'range' }, 999_999, 10],
    [{ type: 'range', ...settings(['min', '2'], ['max', '4']) }, 0, 2],
    [{ type: 'radio_select', ...settings(['radio_options', '1,2']) }, 2, 2],
    [{ type: 'radio_select', ...settings(['radio_options', '1,2']) }, 500, 0],
    [{ type: 'input_number' }, 500, 500],
  ];
  for (const [field, value, earned] of answers) {
    // The form is changed before the answer is stored, since the answer is measured by the
    // settings the form has then.
    await business.documents.write([{ type: 'merge', ...survey(field) }]);
    assert.equal((await earn('forms', answered(value)))[0], earned, JSON.stringify([field, value]));
  }

  const limit = (data: Data) => business.documents.write([{ type: 'merge', path: 'forms/forms/forms/survey', data }]);
  const clear = async () => {
    for (const { id } of await database.collection(`users/${anna.uid}/forms`).get())
      await database.doc(`users/${anna.uid}/forms/${id}`).delete();
  };
  // The answers stored above would count towards the limit of one that comes next.
  await clear();
  await limit({ restrictSubmissionNo: 1 });
  assert.deepEqual((await earn('forms', answered(1), 'once'))[0], 1);
  await assert.rejects(earn('forms', answered(1)), /limit for this form of 1 times/);
  // Storing `once` again is a change and no second submission, so the limit lets it through, but
  // it earns nothing more.
  business.clock.move({ minutes: 1 });
  assert.deepEqual((await earn('forms', answered(1), 'once'))[0], 0, 'who changes it has earned');
  await clear();
  // With the old form deleted a new one may be stored, but it earns nothing: what was earned is
  // noted under `earnedPath`, apart from the form, and outlasts it.
  assert.deepEqual((await earn('forms', answered(1)))[0], 0, 'and who deletes it');
  await limit({ restrictSubmissionNo: null, restrictOnePerDays: 2 });
  await assert.rejects(earn('forms', answered(1)), /every 2 days/);
  business.clock.move({ days: 3 });
  anna = await business.signIn(anna);
  // Gives a time a year back. If the limit went by that, the next form would be accepted; it is
  // rejected, so the time of storing counts.
  assert.deepEqual((await earn('forms', { ...answered(1), submissionTime: new Date('2029-01-01') }))[0], 1);
  await assert.rejects(earn('forms', answered(1)), /every 2 days/, 'whatever time the last one gave');
});

test('presses at the same moment all count, and the leaderboard with them', async () => {
  const { business, balances } = await studio();
  await using _ = business;
  const anna = await business.member();
  await business.documents.write([{ type: 'merge', path: `users/${anna.uid}`, data: { firstName: 'anna', photo: '/anna.jpg' } }]);
  const press = (element: string) => business.call('stripeExpressApp/rewards/pressed', { page: 'home', element }, anna);
  // Three presses read and change the same balance at once. None may overwrite another: 2 + 3 = 5,
  // and `other` has no rule.
  const [two] = await Promise.all([press('two'), press('three'), press('other')]);
  assert.deepEqual(two!.body['messages'], [{ ui: 'toast', uiMessage: 'Two more!' }]);
  assert.deepEqual(balances(anna), [5, 0]);
  const entry = `${leaderboardPath('visits')}/${anna.uid}`;
  const expected = { id: anna.uid, uid: anna.uid, name: 'Anna', image: '/anna.jpg', number: 5, time: business.clock.now() };
  assert.deepEqual(business.documents.read(entry), expected);

  const more = await Promise.all(Array.from({ length: 20 }, () => press('two')));
  // Three presses came before, so seven more make ten. Each gives 2, which takes the balance from
  // 5 to 19.
  assert.equal(more.filter(({ status }) => status === 200).length, 7, 'a script is slowed down');
  assert.deepEqual(balances(anna), [19, 0]);
  business.clock.move({ seconds: 11 });
  assert.equal((await press('two')).status, 200);

  await business.accounts.delete(anna.uid);
  // The leaderboard entry goes in a reaction to the deletion, which has to be through before it is
  // read.
  await business.documents.settled();
  assert.equal(business.documents.read(entry), null);
});

test('nobody gives stamps to themselves; staff do', async () => {
  const { business, balances } = await studio();
  await using _ = business;
  const [anna, sam] = [await business.member(), await business.member('staff')];
  const { business: database } = business.connect(anna);
  await assert.rejects(database.doc(balancesPath(anna.uid)).merge({ visits: 100 }), /Only staff/);
  await assert.rejects(database.doc(`${leaderboardPath('visits')}/${anna.uid}`).set({ uid: anna.uid, number: 100 }), /Only staff/);
  // Without this note `give` would take the order for a new one and pay it again.
  await assert.rejects(database.doc(`users/${anna.uid}/earned/orders-a`).delete(), /Nobody may/);

  const add = async (by: Person, stamps: unknown) =>
    (await business.call('stripeExpressApp/rewards/add', { uid: anna.uid, programs: ['visits', 'gifts'], stamps }, by)).status;
  // The calls run one after the other. The two that pass add 3 and take 5, so staff can bring a
  // balance below zero.
  assert.deepEqual([await add(anna, 100), await add(sam, 'many'), await add(sam, 3), await add(sam, -5)], [403, 400, 200, 200]);
  assert.deepEqual(balances(anna), [-2, -2]);
  assert.equal(business.documents.read(`${leaderboardPath('visits')}/${anna.uid}`)?.['number'], -2, 'and the leaderboard shows it');

  const adjust = async (id: string, of = anna) => {
    const body = { uid: of.uid, programs: ['visits'], stamps: 5, message: 'Adjustment', id };
    return (await business.call('stripeExpressApp/rewards/add', body, sam)).body.isRepeated;
  };
  // Of two calls at once with the same id, one counts and the other is told it is repeated. The id
  // belongs to the person: `a` is new again for Sam.
  const told = [...(await Promise.all([adjust('a'), adjust('a')])), await adjust('a'), await adjust('b'), await adjust('a', sam)];
  assert.deepEqual(told.map(Boolean), [false, true, true, false, false]);
  // Anna had -2 visits and gets 5 for `a` and 5 for `b`, which makes 8. Her gifts stay, as
  // `adjust` names `visits` alone.
  assert.deepEqual([balances(anna), balances(sam)], [[8, -2], [5, 0]], 'what is tried again counts once'); // prettier-ignore
  assert.equal(business.documents.paths({ collection: `users/${anna.uid}/rewardlogs`, where: [], order: [] }).length, 2);
});

test('what a claim costs is taken with what it pays for, or neither happens', async () => {
  const { business, balances } = await studio();
  await using _ = business;
  const anna = await business.member();
  // A collection made up for this test. As the stamps are taken in the guard of the write itself,
  // both are stored together or not at all.
  business.documents.guard('users/{uid}/claims/{id}', (write) => {
    // A deletion leaves nothing in `after`, and then no stamps are taken.
    const { rewardActive, cost, uid } = write.after ?? {};
    if (rewardActive) clearStamps(business.documents, write, uid, rewardActive, cost);
  });
  await business.documents.write([{ type: 'set', path: balancesPath(anna.uid), data: { visits: 14 } }]);
  const { business: database } = business.connect(anna);
  const claim = (id: string, rewardActive: string, cost: number | null) =>
    database.doc(`users/${anna.uid}/claims/${id}`).set({ uid: anna.uid, rewardActive, cost });
  await claim('a', 'visits', 4);
  await assert.rejects(claim('b', 'visits', 11), /You have 10 of the 11 points/);
  // Without a cost of its own the claim takes the 10 that are left after the first, as many as the
  // program's `requiredStamps`.
  await claim('c', 'visits', null);
  assert.deepEqual(balances(anna), [0, 0]);
  await assert.rejects(claim('d', 'gone', 0), /no longer offered/);
  // A negative cost must not turn a claim into a gift of 100 points.
  await assert.rejects(claim('e', 'visits', -100), /You have/);
  // The claim that was too dear has left no record either, so nothing was handed out unpaid.
  assert.equal(await database.doc(`users/${anna.uid}/claims/b`).get(), null);
});
