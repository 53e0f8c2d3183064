/*
 * Runs segments from end to end in a business made for each test: finding people by them, joining,
 * leaving, and telling staff what is closed. Records are mostly written straight through
 * `documents`, while members act through their own connection or through calls, so the rules for
 * members apply only to the latter. What comes of it is then read back from `users/{uid}/groups`.
 * Within a test the steps build on each other, so their order matters.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type Data, newId } from '#domain/documents';
import { newForm } from '#domain/forms/form';
import { newRewardProgram, programsPath } from '#domain/rewards';
import { type SegmentRecord, newSegment, segmentsPath } from '#domain/segments';
import { testBusiness } from '../../tests/business.ts';
import { tellWhatCloses } from './what-closes.ts';

/**
 * The id comes after the data and so replaces one that the data has. Where the id has to differ
 * from the path, a test writes the record without this.
 */
const put = (path: string, data: object) => ({ type: 'set', path, data: { ...data, id: path.split('/').at(-1) } }) as const;

test('staff find people by their groups and by what they have done', async () => {
  await using business = await testBusiness();
  const [anna, ben, sam] = [await business.member(), await business.member(), await business.member('staff')];
  const owner = await business.owner();
  const daysAgo = (days: number) => new Date(business.clock.now().getTime() - days * 24 * 60 * 60 * 1000);
  await business.documents.write([
    put(`${segmentsPath}/early`, newSegment()),
    put(`users/${anna.uid}/groups/early`, {}),
    { type: 'set', path: `users/${ben.uid}/groups/open`, data: { id: 'early' } },
    { type: 'merge', path: `users/${anna.uid}`, data: { lastActive: daysAgo(50) } },
    { type: 'merge', path: `users/${ben.uid}`, data: { lastActive: daysAgo(5) } },
    put(`users/${anna.uid}/contentEngagement/hello`, { time: 61, date: daysAgo(3) }),
    put(`users/${ben.uid}/contentEngagement/hello`, { time: 60, date: daysAgo(1) }),
    put(`${programsPath}/visits`, newRewardProgram()),
    put(`users/${anna.uid}/rewards/rewards`, { visits: 10, deleted: 3 }),
    put(`users/${ben.uid}/rewards/rewards`, { visits: 11 }),
    put(`users/${ben.uid}/cart/mat`, {}),
    put(`users/${ben.uid}/cart/towel`, {}),
  ]);

  // The values sit on the limits. Time has to be above the one asked for: with 60, Anna's 61
  // seconds count and Ben's 60 don't. Balances include both ends, so 0 to 10 takes Anna's 10 and
  // leaves out Ben's 11. Sam and the owner have no stamps and count as 0 for `visits`, but not for
  // `deleted`, which has no program. Ben's two things in the cart name him once.
  const searches: [name: string, body: object, found: string[]][] = [
    ['get', { gid: 'early' }, [anna.uid]],
    ['get', { gid: null }, []],
    ['getByLastActive', { days: 49 }, [anna.uid]],
    ['getByLastActive', { days: 51 }, []],
    ['getByEngagement', { id: 'hello', time: 60, date: null }, [anna.uid]],
    ['getByEngagement', { id: 'hello', time: 0, date: daysAgo(2) }, [ben.uid]],
    ['getByReward', { id: 'visits', lowerLimit: 0, upperLimit: 10 }, [anna.uid, sam.uid, owner.uid]],
    ['getByReward', { id: 'visits', lowerLimit: 1, upperLimit: 10 }, [anna.uid]],
    ['getByReward', { id: 'deleted', lowerLimit: 0, upperLimit: 10 }, [anna.uid]],
    ['getByReward', { id: 'visits', lowerLimit: 11, upperLimit: 11 }, [ben.uid]],
    ['getByReward', { id: null, lowerLimit: 0, upperLimit: 10 }, []],
    ['getByCart', {}, [ben.uid]],
  ];
  for (const [name, body, found] of searches) {
    const path = `stripeExpressApp/users/${name}`;
    // Both sides are sorted, so the order of the answer doesn't matter.
    assert.deepEqual((await business.call(path, body, sam)).body.sort(), found.sort(), `${name} ${JSON.stringify(body)}`);
    assert.equal((await business.call(path, body, anna)).status, 403, name);
  }
});

test('nobody leaves a segment that keeps them out of something', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  const { business: database } = business.connect(anna);
  const groups = `users/${anna.uid}/groups`;
  const out = { restrictedGroups: ['vip', 'banned'] };
  // Looks much like `out` without closing anything to `banned`: the name stands in another list,
  // and the text even spells out the closing rule. A plain search through the stored text would be
  // misled, so the key and its list have to be read as such.
  const open = { requiredGroups: ['banned'], restrictedGroups: ['vip'], text: '"restrictedGroups":["banned"]' };
  // Both segments let members add themselves, so a refusal below comes from what `banned` closes
  // and not from the kind of segment.
  await business.documents.write([
    ...['banned', 'free'].map((id) => put(`${segmentsPath}/${id}`, newSegment({ name: id, collection: 'moods', allowSelfAdd: true }))),
    put(`${groups}/banned`, {}),
  ]);
  const leave = () => database.doc(`${groups}/banned`).delete();
  // The rule is looked for at the top of a record, deep within lists, and in a document of
  // settings. Each round ends by writing `back`, so just one record at a time keeps Anna in.
  for (const [path, record, back] of [
    ['products/mat', out, open],
    ['bookables/bookables/bookables/yoga', { recurringOptions: { bookableItems: [open, out] } }, open],
    ['content/home', { content: [{ cards: [out] }] }, open],
    ['theme/theme', { pages: [out] }, { pages: [open] }],
  ] as const) {
    await business.documents.write([put(path, record)]);
    await assert.rejects(leave(), /Only staff can take you out of this group/, path);
    // A batch that also joins something is refused like the delete alone.
    const other = database.batch().set(`${groups}/free`, { id: 'free' }).delete(`${groups}/banned`);
    await assert.rejects(other.commit(), /Only staff/, 'by joining another one');
    await business.documents.write([put(path, back)]);
  }
  // By now each of the four records is open again, and the same delete goes through.
  await leave();
  // Closed once more, so that the delete below can only succeed because staff make it. It needs no
  // assertion, as a refusal would reject and fail the test.
  await business.documents.write([put(`${groups}/banned`, {}), put('products/mat', out)]);
  await business
    .connect(await business.member('staff'))
    .business.doc(`${groups}/banned`)
    .delete();
});

test('a press, a form or a sequence takes in only those whom it is shown to', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  const anna = await business.member();
  const groups = ['first', 'second', 'vip', 'writers', 'runners', 'inner'];
  // On the home page both carry the id `wave`, as a copied element would, and only their segments
  // tell them apart. On the other page the second has no id at all.
  const [element, other] = [
    { id: 'wave', addToGroup: 'first' },
    { id: null, addToGroup: 'second' },
  ];
  // Nobody is in `gold` until the test writes that membership, so the same attempts can be made
  // before and after.
  const closed = { requiredGroups: ['gold'] };
  // The program pairs both pages with both elements, four rules in all, but only `secret` at home
  // and `in` on the inner page exist. Stamps can come from those two alone.
  await documents.write([
    ...groups.map((id) => put(`${segmentsPath}/${id}`, newSegment({ name: id }))),
    put('content/home', { ctas: [element, { ...other, id: 'wave' }, { id: 'secret', addToGroup: 'vip', ...closed }] }),
    put('content/quick', { ctas: [other, { id: null, addToGroup: 'vip', authStates: ['unauthenticated'] }] }),
    put('content/inner', { ctas: [{ id: 'in', addToGroup: 'inner' }], ...closed }),
    put('forms/forms/forms/closed', { ...newForm(), addToGroupOnComplete: 'writers', ...closed }),
    put('sequences/closed', { intervals: [], addToGroup: 'runners', ...closed }),
    put('rewardPrograms/rewardPrograms/programs/visits', {
      rewardProgramAssetConfigs: ['home', 'inner'].flatMap((selectedAssetId) =>
        ['secret', 'in'].map((selectedSubAssetId) => ({
          type: 'earner',
          earnerAssetType: 'content',
          selectedAssetId,
          selectedSubAssetId,
          earns: 1,
        })),
      ),
    }),
  ]);
  const held = () =>
    documents.paths({ collection: `users/${anna.uid}/groups`, where: [], order: [] }).map((path) => path.split('/').at(-1));
  const stamps = () => documents.read(`users/${anna.uid}/rewards/rewards`)?.['visits'] ?? 0;
  // Gives the groups that a call has led to and then empties them, except `gold`, so each call
  // starts from the same state. Stamps aren't reset and add up over the test.
  const after = async (call: string, body: Data) => {
    assert.equal((await business.call(`stripeExpressApp/rewards/${call}`, body, anna)).status, 200);
    const found = held().filter((id) => id !== 'gold');
    await documents.write(found.map((id) => ({ type: 'delete', path: `users/${anna.uid}/groups/${id}` })));
    return found;
  };
  // A segment left out and a segment of null are different questions: the first gets the group of
  // the first element that matches, the second gets none.
  const press = (page: string, element: string | null, segment?: string | null) => after('pressed', { page, element, segment });
  // Anna writes the record herself, under a new id, and then reports it by its kind and id. The
  // groups are counted after that report.
  const store = async (kind: string, record: Data) => {
    const id = newId();
    await business
      .connect(anna)
      .business.doc(`users/${anna.uid}/${kind}/${id}`)
      .set({ id, ...record });
    return after('stored', { kind, id });
  };

  assert.deepEqual(await press('home', 'wave', 'second'), ['second'], 'a duplicate has a segment of its own');
  assert.deepEqual(await press('home', 'wave', null), []);
  assert.deepEqual(await press('home', 'wave'), ['first'], 'as earlier versions ask');
  assert.deepEqual(await press('quick', null, 'second'), ['second'], 'an element without an id');
  assert.deepEqual(await press('home', 'wave', 'inner'), [], 'another page’s segment');
  const attempts = async () => [
    ...(await press('home', 'secret', 'vip')),
    ...(await press('home', 'secret')),
    ...(await press('inner', 'in', 'inner')),
    ...(await store('forms', { formId: 'closed' })),
    ...(await store('sequenceCompletions', { sequenceId: 'closed' })),
  ];
  // The parts of the array are awaited from left to right, so the stamps are counted after all the
  // presses. The last press is for an element that only guests are shown, and Anna is signed in.
  assert.deepEqual([await attempts(), await press('quick', null, 'vip'), stamps()], [[], [], 0]);
  await documents.write([put(`users/${anna.uid}/groups/gold`, {})]);
  // Membership in `gold` opens all five attempts. Three of them are presses that earn one stamp
  // each: `secret` twice and `in` once.
  assert.deepEqual([await attempts(), stamps()], [['vip', 'vip', 'inner', 'writers', 'runners'], 3]);
});

test('members join open segments by themselves, the others by what they do, and leave those', async () => {
  await using business = await testBusiness();
  const [anna, tim] = [await business.member(), await business.member()];
  const ids = ['open', 'buyers', 'guests', 'writers', 'runners', 'payers', 'pressers'];
  // The mat names three groups, but `deleted` has no segment and `manager` is a role, so only
  // `buyers` can come of it. A segment called `manager` that is open to everybody is there to show
  // that the role still wins.
  await business.documents.write([
    ...ids.map((id) => put(`${segmentsPath}/${id}`, newSegment({ name: id, allowSelfAdd: id === 'open' }))),
    put('products/mat', { addToGroup: ['buyers', 'deleted', 'manager'] }),
    put('bookables/bookables/bookables/yoga', { onBookAddToGroup: 'guests' }),
    put('forms/forms/forms/survey', { ...newForm(), addToGroupOnComplete: 'writers' }),
    put('sequences/run', { intervals: [], addToGroup: 'runners' }),
    put('subscribables/subscribables/subscribables/gold', { title: 'Gold', addToGroup: 'payers' }),
    put('content/home', {
      ctas: [
        { id: 'wave', addToGroup: 'pressers' },
        { id: 'nod', addToGroup: 'manager' },
      ],
    }),
    put(`${segmentsPath}/manager`, newSegment({ allowSelfAdd: true })),
  ]);
  const { business: database } = business.connect(anna);
  const groups = `users/${anna.uid}/groups`;
  const held = async () => (await database.collection(groups).get()).map(({ id }) => id as string);

  await database.doc(`${groups}/open`).set({ id: 'open' });
  // One is a segment that doesn't let members add themselves, one a subscribable, and one nothing
  // at all. The answer is the same for each.
  for (const closed of ['buyers', 'gold', 'unheard-of']) {
    await assert.rejects(database.doc(`${groups}/${closed}`).set({ id: closed }), /Only staff can add you to this group/, closed);
  }
  await assert.rejects(database.doc(`${groups}/manager`).set({ id: 'manager' }), /Only managers/);
  await assert.rejects(database.doc(`users/${tim.uid}/groups/open`).set({ id: 'open' }), /Only managers/);
  assert.deepEqual(await held(), ['open']);
  await database.doc(`${groups}/open`).delete();

  const own = `users/${anna.uid}`;
  // The first order carries a copy of the product that names `payers`, yet `buyers` is expected:
  // the stored product decides, not what the cart says. A quantity of 0.001 lets nobody in.
  const records: [kind: string, collection: string, record: Data, joined: string[]][] = [
    ['orders', 'orders', { uid: anna.uid, cart: [{ product: { id: 'mat', addToGroup: ['payers'] }, quantity: 1 }] }, ['buyers']],
    ['orders', 'orders', { uid: anna.uid, cart: [{ product: { id: 'mat' }, quantity: 0.001 }] }, []],
    ['bookings', 'bookings', { uid: anna.uid, bookableId: 'yoga', status: 'confirmed' }, ['guests']],
    ['forms', `${own}/forms`, { formId: 'survey' }, ['writers']],
    ['sequenceCompletions', `${own}/sequenceCompletions`, { sequenceId: 'run' }, ['runners']],
  ];
  for (const [kind, collection, record, joined] of records) {
    const id = newId();
    // Written past the member's connection, so it takes the call below to let her in.
    await business.documents.write([{ type: 'set', path: `${collection}/${id}`, data: record }]);
    const tell = () => business.call('stripeExpressApp/rewards/stored', { kind, id }, anna);
    assert.equal((await tell()).status, 200);
    assert.deepEqual(await held(), joined, kind);
    for (const group of joined) await database.doc(`${groups}/${group}`).delete();
    // Reporting the same record again must not bring back a group that she has left since.
    await tell();
    assert.deepEqual(await held(), [], `${kind}: who has left stays out`);
  }

  // Only `wave` leads anywhere. The second element names a role, and the third isn't on the page.
  for (const element of ['wave', 'nod', 'other']) await business.call('stripeExpressApp/rewards/pressed', { page: 'home', element }, anna);
  // The whole record is compared: a membership holds a copy of its segment, with `group` as its
  // type.
  assert.deepEqual(await database.collection(groups).get(), [{ ...newSegment({ name: 'pressers' }), id: 'pressers', type: 'group' }]);
});

test('members join by themselves only what is shown to them', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  const anna = await business.member();
  // Each segment here lets members add themselves, so what decides is only whom it is shown to.
  const segment = (id: string, own: Partial<SegmentRecord>) => put(`${segmentsPath}/${id}`, newSegment({ allowSelfAdd: true, ...own }));
  const [path, groups] = [(id: string) => `users/${anna.uid}/groups/${id}`, `users/${anna.uid}/groups`];
  // Club asks for itself or `gold`. Anna is in neither and may still join, so a segment that names
  // itself doesn't shut out newcomers. Heads and tails each ask for the other.
  await documents.write([
    segment('beginners', {}),
    segment('advanced', { requiredGroups: ['beginners'] }),
    segment('club', { requiredGroups: ['club', 'gold'] }),
    segment('newcomers', { restrictedGroups: ['club'] }),
    segment('heads', { requiredGroups: ['tails'] }),
    segment('tails', { requiredGroups: ['heads'] }),
  ]);
  const { business: database } = business.connect(anna);
  const join = (...ids: string[]) => {
    const batch = database.batch();
    for (const id of ids) batch.set(path(id), { id });
    return batch.commit();
  };
  const held = () => documents.paths({ collection: groups, where: [], order: [] }).map((one) => one.split('/').at(-1));
  // The apostrophe is the curved one of the message. A straight one wouldn't match.
  const closed = /isn’t open to you/;

  await assert.rejects(join('advanced'), closed);
  // Groups joined in the same batch don't count as held, or two closed segments could open each
  // other.
  await assert.rejects(join('heads', 'tails'), closed, 'each opens the other');
  await join('club');
  await join('beginners');
  await assert.rejects(join('newcomers'), closed);
  // Here the group that opens `advanced` is deleted in the batch that joins it. What she held
  // before the batch counts.
  await database.batch().delete(path('beginners')).set(path('advanced'), { id: 'advanced' }).commit();
  assert.deepEqual(held().sort(), ['advanced', 'club'], 'who leaves a level for the next one');
  // She is no longer in `beginners`, so she couldn't join anew. Writing a membership that she
  // already has is accepted all the same.
  await join('advanced');
  assert.deepEqual(held().sort(), ['advanced', 'club'], 'who is in stays in');
});

test('who signs in after a press for guests is let in by it', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  await business.documents.write([
    ...['fans', 'gold'].map((id) => put(`${segmentsPath}/${id}`, newSegment({ name: id }))),
    put('content/home', {
      ctas: [
        { id: 'join', addToGroup: 'fans', authStates: ['unauthenticated'], restrictedGroups: ['fans'] },
        { id: 'buy', addToGroup: 'gold', requiredGroups: ['fans'] },
      ],
    }),
  ]);
  // Gives whether she is in the segment after the press, which isn't the same as whether this
  // press let her in.
  const press = async (element: string, segment: string, asGuest = true) =>
    (await business.call('stripeExpressApp/rewards/pressed', { page: 'home', element, segment, asGuest }, anna)).body.isIn;
  // The order matters, as `buy` has to be pressed before `join` makes her a fan. The first press
  // fails because she is signed in and doesn't claim to have been a guest. The second fails
  // although she does, since that claim doesn't stand in for a group.
  assert.deepEqual([await press('join', 'fans', false), await press('buy', 'gold'), await press('join', 'fans')], [false, false, true]);
  assert.ok(business.documents.read(`users/${anna.uid}/groups/fans`));
  // The element is closed to fans, which she is by now, and the answer is still yes.
  assert.ok(await press('join', 'fans'), 'who was in already');
});

test('staff read once what is closed to others since version 6.3', async () => {
  await using business = await testBusiness();
  const told = () => business.maker.query({ collection: 'announcements', where: [], order: [] }).filter(({ id }) => /-[a-z]+$/.test(id));
  // Has to come before the records below are written, as it looks at a business with nothing
  // closed in it.
  assert.deepEqual(told(), [], 'a new business has nothing to hear');
  const kept = { requiredGroups: ['gold'] };
  // Course, Mats, Run and Inner should be told. Blog is closed to nobody, Empty has no pages, All
  // asks for the group `all`, and Own asks only for itself, so none of these four may show up.
  await business.documents.write([
    put('contentContainers/course', { title: 'Course', ...kept }),
    put('contentContainers/blog', { title: 'Blog' }),
    put('contentContainers/empty', { title: 'Empty', ...kept }),
    put('contentContainers/all', { title: 'All', requiredGroups: ['all'] }),
    ...['course', 'blog', 'all'].map((topicId) => put(`content/${topicId}`, { topicId })),
    put('collections/collections/collections/mats', { name: 'Mats', ...kept }),
    put('products/mat', { collection: 'mats' }),
    put('sequences/run', { name: 'Run', ...kept }),
    put(`${segmentsPath}/inner`, newSegment({ name: 'Inner', allowSelfAdd: true, ...kept })),
    put(`${segmentsPath}/own`, newSegment({ name: 'Own', allowSelfAdd: true, requiredGroups: ['own'] })),
  ]);
  // Without this mark the business counts as one that hasn't been told yet.
  business.business.db.prepare("DELETE FROM seeded WHERE name = 'segments:told what closes'").run();
  // The second round must add nothing, which is why each text is expected once below.
  for (const _ of ['an update', 'a restart']) await tellWhatCloses(business.business);
  const texts = told().map(({ announcementNotes }) => announcementNotes as string);
  // The line breaks and full stops right after the names matter: a further name in any of the
  // lists would keep its pattern from matching.
  assert.deepEqual(
    [/Pages: Course\nProducts: Mats\n\n/, /alone: Run\./, /others: Inner\./].map((text) => texts.filter((one) => text.test(one)).length),
    [1, 1, 1],
  );
});
