/*
 * Plays the events of a business (bookings, orders, sign-ups, support messages, segment changes)
 * against a running test backend and checks which automation steps, messages and webhook calls
 * come of them. Rules are written as documents, an event is written or called, and the helper for
 * pending steps then lets the reactions settle and runs the due jobs before it reads a member's
 * reminders. Time is a test clock that stands still until a test moves it, so expected times are
 * written out as exact strings. Because every read of the pending steps also runs what is due, the
 * order of clock moves, reads and writes inside a test matters. Outside services are played, and
 * other systems are stood in for by a small local HTTP server.
 */
import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import {
  type AutoprocessorRecord,
  type ProcessTemplate,
  autoprocessorsPath,
  newAutoprocessor,
  newProcessTemplate,
} from '#domain/automations';
import type { Data } from '#domain/documents';
import { withElementIds } from '#domain/element-ids';
import { emailPath, twilioPath } from '#domain/integrations';
import { locationsPath } from '#domain/locations';
import { type Matter, mattersPath } from '#domain/matters';
import { remindersPath } from '#domain/reminders';
import { segmentsPath } from '#domain/segments';
import { memberMessage, supportPath, supportRequestsPath } from '#domain/support';
import { type HookAsset, newWebhook, webhooksPath } from '#domain/webhooks';
import { archiveCopies, restoreCopies, updateCopies } from '../../app/core/update-copies.ts';
import { type Person, TestClock, testBusiness } from '../../tests/business.ts';
import { playMessageServices, weather } from '../../tests/outside-services.ts';
import { sent, runDueJobs } from '../../tests/wait-for-jobs.ts';
import { hour, later, studio } from '../../tests/studio.ts';
import type { Business } from '../business.ts';
import { postWebhook } from '../messages/webhook-request.ts';
import { isInside } from '../own-network.ts';

/**
 * Counts in hours from the start of the booking, negative for before it. The expected strings
 * below rest on that start being 9 January, 18:00 UTC: after(-1) is 17:00 that day, and after(24 *
 * 7) is 16 January, 18:00.
 */
const after = (hours: number) => new Date(later.getTime() + hours * hour);
const advice = { bookableId: 'advice', bookableItemId: 'talk', bookableItem: { price: 0 }, startTime: later };

/**
 * The `as const` keeps `type` as the literal 'set', which is what lets the result stand next to
 * merges, updates and deletes in one write.
 */
const set = (path: string, data: Data) => ({ type: 'set', path, data }) as const;
/**
 * `minsFromTrigger` is in minutes and may be negative, for a step before the event: -120 on a
 * booking at 18:00 gives 16:00. What is passed in `more` wins over the other values, as the step
 * of type 'grouper' further down needs.
 */
const push = (title: string, minsFromTrigger = 0, more: Partial<ProcessTemplate> = {}) =>
  newProcessTemplate({ type: 'push', title, minsFromTrigger, ...more });
/**
 * The id doubles as the document's id and the rule's name, so a test can refer to a rule by one
 * word in paths, followers and calls.
 */
const rule = (id: string, own: Partial<AutoprocessorRecord>) => set(`${autoprocessorsPath}/${id}`, newAutoprocessor({ name: id, ...own }));

/** The steps that somebody has before them, with their times. */
const steps = async (business: Pick<Business, 'documents' | 'db' | 'clock'>, { uid }: Pick<Person, 'uid'>) => {
  // Rules react to writes in the background, so the reactions have to settle before the jobs are
  // run. Calling this is therefore not a mere look: steps whose time has come are carried out and
  // are missing from the answer.
  await business.documents.settled();
  await runDueJobs(business);
  // Steps that are done with are archived, so only pending ones are left. The slice cuts year and
  // seconds off the ISO time, leaving for example '01-07T10:00' in UTC. A title of null is printed
  // as 'null', which later tests use to recognise a step that has lost its content.
  return business.documents
    .query({ collection: remindersPath(uid), where: [{ field: 'archived', op: '==', value: false }], order: [] })
    .sort((one, other) => one['time'] - other['time'])
    .map(({ title, time }) => `${title} ${time.toISOString().slice(5, 16)}`);
};

// Four rules cover the cases: one counted back from the start, one counted forward, one whose
// filter names another bookable, and one that counts from the sending of the booking instead of
// its start.
test('what reminds of a booking moves and goes with it, and leaves out what has passed', async () => {
  await using business = await studio();
  const { booking, documents, store } = business;
  const anna = await business.member();
  const own = business.connect(anna).business;
  await documents.write([
    rule('before', {
      marker: 'autoreminder',
      triggerTypes: ['booking'],
      triggerFilterIds: ['advice'],
      processTemplates: [push('Last week', -7 * 24 * 60), push('Soon', -120)],
    }),
    rule('after', { triggerTypes: ['booking'], processTemplates: [push('How was it?', 120)] }),
    rule('others', { triggerTypes: ['booking'], triggerFilterIds: ['yoga'], processTemplates: [push('Mat', -60)] }),
    rule('sent', { triggerTypes: ['booking_send'], clearerAssetIds: ['advice'], processTemplates: [push('Thanks', 60)] }),
  ]);
  // The booking is made on 7 January at 09:00 for 9 January at 18:00. 'Last week' would fall on 2
  // January, which has passed, so it is left out. 'Mat' is missing because its filter asks for
  // yoga, and 'Thanks' comes 60 minutes after the booking was made.
  const booked = await store(anna, booking(anna, advice));
  assert.deepEqual(await steps(business, anna), ['Thanks 01-07T10:00', 'Soon 01-09T16:00', 'How was it? 01-09T20:00']);

  // The start moves to 16 January, 18:00. 'Last week' now falls on 9 January, still ahead, and so
  // appears for the first time. 'Thanks' keeps its time, since it does not depend on the start.
  await updateCopies(own, 'bookings', booked as never, { startTime: after(24 * 7), endTime: after(24 * 7 + 1) });
  const moved = ['Thanks 01-07T10:00', 'Last week 01-09T18:00', 'Soon 01-16T16:00', 'How was it? 01-16T20:00'];
  assert.deepEqual(await steps(business, anna), moved);

  // Archiving and restoring must count neither as a cancellation nor as a new booking. Otherwise
  // the steps would vanish in between, or 'Thanks' would be planned a second time.
  const staff = business.connect(await business.member('manager')).business;
  await archiveCopies(staff, 'bookings', booked as never);
  assert.deepEqual(await steps(business, anna), moved);
  await restoreCopies(staff, 'bookings', booked as never);
  assert.deepEqual(await steps(business, anna), moved);

  // A cancellation takes back the steps tied to the start, and leaves the one that was triggered
  // by the sending.
  await updateCopies(own, 'bookings', booked as never, { status: 'cancelled', cancelledBy: 'user' });
  assert.deepEqual(await steps(business, anna), ['Thanks 01-07T10:00']);
});

// Two rules are at stake here: a step that has run may be planned again when the booking gets
// another time, and a step whose latest useful time has passed must end without a message.
test('a reminder that comes too late for its booking stays away, and a step that has run is planned anew for another time', async () => {
  await using business = await studio();
  const { booking, clock, documents, store } = business;
  const anna = await business.member();
  await documents.write([rule('before', { triggerTypes: ['booking'], processTemplates: [push('Soon', -120)] })]);
  const booked = await store(anna, booking(anna, advice));
  // The result is of no interest, but the call is needed: it lets the step be planned before the
  // clock jumps.
  await steps(business, anna);
  const titles = () => sent(business).flatMap((message) => (message.kind === 'push' && message.to === anna.uid ? message.title : []));
  // Moves the clock to 9 January, 17:00. That is an hour after the step was due at 16:00 but still
  // an hour before the booking, so the reminder goes out late instead of being dropped.
  clock.move({ seconds: (after(-1).getTime() - clock.now().getTime()) / 1000 });
  assert.deepEqual(await steps(business, anna), []);
  assert.deepEqual(titles(), ['Soon']);
  const move = (startTime: Date) =>
    documents.write([{ type: 'update', path: `bookings/${booked['id']}`, changes: [['startTime', startTime]] }]);
  // The new start is 10 January, 18:00, so 'Soon' is planned for 16:00 that day, although the same
  // step has already run for the old time.
  await move(after(24));
  assert.deepEqual(await steps(business, anna), ['Soon 01-10T16:00']);
  // as if the backend had been down until then
  const [{ id }] = documents.query({
    collection: remindersPath(anna.uid),
    where: [{ field: 'archived', op: '==', value: false }],
    order: [],
  }) as [Data];
  // With the clock at 17:00, the step is now due since 15:00 but was to go out by 16:00 at the
  // latest. It has to leave the list without a push, which is why the titles sent still hold a
  // single 'Soon'.
  await documents.write([{ type: 'update', path: `${remindersPath(anna.uid)}/${id}`, changes: [['notAfter', after(-2)], ['time', after(-3)]] }]); // prettier-ignore
  assert.deepEqual(await steps(business, anna), []);
  assert.deepEqual(titles(), ['Soon']);
});

// The test goes through one long chain of events for one member. Each rule plans a single step
// that carries the rule's id as its title, so the pending titles tell which rules have started and
// how often.
test('each event starts the rules that are meant by it, and takes back what it has settled', async () => {
  await using business = await testBusiness();
  const { clock, documents } = business;
  // The filter 'left over' matches nothing that happens here. The rules for new members and for
  // support must start all the same, as a filter has no meaning for those triggers. For orders it
  // does count, so 'coffee' must not show up when tea is ordered.
  const all: [id: string, Partial<AutoprocessorRecord>][] = [
    ['new', { triggerTypes: ['new_user'], triggerFilterIds: ['left over'] }],
    ['support', { triggerTypes: ['support'], triggerFilterIds: ['left over'] }],
    ['order', { triggerTypes: ['order'], triggerFilterIds: ['tea'], clearerAssetIds: ['tea'] }],
    ['coffee', { triggerTypes: ['order'], triggerFilterIds: ['coffee'] }],
    ['subscribe', { triggerTypes: ['subscribe'] }],
    ['unsubscribe', { triggerTypes: ['unsubscribe'], triggerFilterIds: ['gold'] }],
    ['form', { triggerTypes: ['form'] }],
    ['joined', { triggerTypes: ['segment'], segmentOperator: 'add' }],
    ['left', { triggerTypes: ['segment'], segmentOperator: 'delete', clearerAssetIds: ['regulars'] }],
  ];
  // Puts the clock at 09:03, off the five-minute grid, to make the rounding visible: the start is
  // rounded up to 09:05, and 60 minutes later is 10:05.
  clock.move({ minutes: 3 });
  await documents.write([
    set(`${segmentsPath}/regulars`, { name: 'Regulars' }),
    ...all.map(([id, own]) => rule(id, { ...own, processTemplates: [push(id, 60)] })),
    set('forms/forms/forms/diary', { type: 'static' }),
  ]);
  const anna = await business.member();
  const { uid } = anna;
  // Only the rule's name is kept, and duplicates stay in. Two entries of 'support' therefore mean
  // that the rule has started twice.
  const names = async () => (await steps(business, anna)).map((step) => step.split(' ')[0]).sort();
  assert.deepEqual(await steps(business, anna), ['new 01-07T10:05'], 'on the next full five minutes');
  const say = (id: string) =>
    documents.write([set(`${supportPath(uid)}/${id}`, memberMessage(documents.read(`users/${uid}`) as never, id))]);
  await say('one');
  await say('two');
  assert.deepEqual(await names(), ['new', 'support']);
  // Two messages in a row belong to one open request and start the rule once. With the request
  // gone, the third message opens another one, so 'support' is pending twice from here on.
  const [request] = documents.query({ collection: supportRequestsPath, where: [], order: [] });
  await documents.write([{ type: 'delete', path: `${supportRequestsPath}/${request!['id']}` }]);
  await say('three');

  const order = { uid, cart: [{ product: { id: 'tea' } }] };
  const subscription = { uid, subscribableId: 'gold', status: 'active' };
  // Each row holds an event and everything that is pending after it, so rows build on the ones
  // before and cannot be reordered. For instance, 'regulars' is joined, left and joined again:
  // leaving adds 'left', and joining again clears 'left' and adds a second 'joined'. Deleting the
  // rule 'joined' in the last row takes both of its steps away.
  const happen: [() => Promise<unknown>, string[]][] = [
    [() => documents.write([set('orders/a', order)]), ['new', 'order', 'support', 'support']],
    // It settles the first, and then starts anew.
    [() => documents.write([set('orders/b', order)]), ['new', 'order', 'support', 'support']],
    [() => documents.write([{ type: 'merge', path: 'orders/b', data: { paid: true } }]), ['new', 'order', 'support', 'support']],
    [() => documents.write([set('subscriptions/a', subscription)]), ['new', 'order', 'subscribe', 'support', 'support']],
    [
      () => documents.write([set('subscriptions/a', { ...subscription, status: 'cancelled' })]),
      ['new', 'order', 'subscribe', 'support', 'support', 'unsubscribe'],
    ],
    [() => documents.write(removals()), []],
    [() => documents.write([set(`users/${uid}/forms/a`, { formId: 'health' })]), ['form']],
    // What members only save for themselves
    [() => documents.write([set(`users/${uid}/forms/b`, { formId: 'diary', form: { type: 'submit' } })]), ['form']],
    [() => documents.write([set(`users/${uid}/groups/regulars`, { type: 'group' })]), ['form', 'joined']],
    [() => documents.write([{ type: 'delete', path: `users/${uid}/groups/regulars` }]), ['form', 'joined', 'left']],
    [() => documents.write([set(`users/${uid}/groups/regulars`, { type: 'group' })]), ['form', 'joined', 'joined']],
    [() => documents.write([{ type: 'delete', path: `${autoprocessorsPath}/joined` }]), ['form']],
  ];
  // The table above can use this function before it is defined because its rows are called only in
  // the loop below. It reads the paths at that moment, archived reminders included, so the rows
  // after it start from an empty list.
  const removals = () =>
    documents.paths({ collection: remindersPath(uid), where: [], order: [] }).map((path) => ({ type: 'delete' as const, path }));
  // The rows must run one after another, since they share the member's list. The clock moves a
  // second each time so that no two events fall on the same moment, and the row's index is the
  // message if one fails.
  for (const [place, [does, expected]] of happen.entries()) {
    clock.move({ seconds: 1 });
    await does();
    assert.deepEqual(await names(), expected, `${place}`);
  }
  // Closing the account must take the pending steps along, or messages would still be due for
  // somebody who has left.
  await business.accounts.delete(uid);
  assert.deepEqual(await names(), []);
});

// The marks of an import, `source: 'csv'` and `import: true`, decide whether an event may start a
// rule. Ending steps is not held back by them.
test('an imported list starts nothing, and still ends what its segment ends; who is added alone or at the till is a newcomer', async () => {
  await using business = await testBusiness();
  const { call, documents } = business;
  const [anna, sam] = [await business.member(), await business.member('staff')];
  const asSam = business.connect(sam).business;
  await documents.write([
    set(`${segmentsPath}/old`, { name: 'From the old system' }),
    rule('new', { triggerTypes: ['new_user'], processTemplates: [push('Free class', 60)] }),
    rule('joined', { triggerTypes: ['segment'], segmentOperator: 'add', processTemplates: [push('Hello', 60)] }),
    rule('left', { triggerTypes: ['segment'], segmentOperator: 'delete', processTemplates: [push('Goodbye', 60)] }),
    rule('care', { clearerAssetIds: ['old'], processTemplates: [push('Care', 60)] }),
  ]);
  // 'care' has no trigger, so it starts only by this call. It gives Anna a pending step that
  // joining the segment 'old' must end, even when she joins through an import.
  await call('stripeExpressApp/autoprocess', { uid: anna.uid, process: { id: 'care' } }, sam);
  // Removes the time instead of splitting at the first space, because 'Free class' has a space of
  // its own.
  const titles = async (uid: string) => (await steps(business, { uid })).map((step) => step.replace(/ \d\d-.*/, '')).sort();
  assert.deepEqual(await titles(anna.uid), ['Care']);

  const add = async (source: string) => {
    const user = { email: `${source}@example.com` };
    return (await call('stripeExpressApp/webhooks/endpoints/create_user', { user, source }, sam)).body.uid as string;
  };
  const listed = await add('csv');
  await asSam.doc('users/walk-in').set({ id: 'walk-in', uid: 'walk-in', noAuth: true, import: true, source: 'import' });
  // Three kinds of people go the same way: one from a list, one without an account, and Anna. The
  // imported membership leaves nothing pending, which for Anna also means that 'Care' has ended.
  // Leaving starts 'Goodbye' for each of them, and a membership without the import mark starts
  // 'Hello'.
  for (const uid of [listed, 'walk-in', anna.uid]) {
    const membership = asSam.doc(`users/${uid}/groups/old`);
    await membership.set({ id: 'old', name: 'From the old system', import: true });
    assert.deepEqual(await titles(uid), [], uid);
    await membership.delete();
    assert.deepEqual(await titles(uid), ['Goodbye'], uid);
    await membership.set({ id: 'old', name: 'From the old system' });
    assert.deepEqual(await titles(uid), ['Goodbye', 'Hello'], uid);
  }
  // These two sources count as single newcomers, so the rule for new members starts, unlike for
  // 'csv' above.
  for (const source of ['import', 'pos']) assert.deepEqual(await titles(await add(source)), ['Free class'], source);
});

// 'care' names itself as its follower and so goes round until it is taken away. 'before' needs a
// booking to count from, and 'power' tries to put a member into the managers' group.
test('staff add a stored rule to a member and take it away, and the one that follows begins at the next check', async () => {
  await using business = await testBusiness();
  const { call, clock, documents } = business;
  const [anna, sam] = [await business.member(), await business.member('staff')];
  await documents.write([
    set(`${segmentsPath}/manager`, { name: 'Managers' }),
    rule('care', { processTemplates: [push('Call'), push('Call again', 60)], followerAutoprocessId: 'care' }),
    rule('before', { triggerTypes: ['booking'], processTemplates: [push('Soon', -120)] }),
    rule('power', { processTemplates: [push('', 0, { type: 'grouper', grouperOperation: 'add', grouperUserGroupId: 'manager' })] }),
  ]);
  // The id is real but the steps are made up. Only the id may count, so the steps that get planned
  // have to be the stored ones.
  const forged = { id: 'care', processTemplates: [push('Forged')] };
  // A member may not start a rule at all (403), an unknown rule is not found (404), and one that
  // is triggered by a booking cannot be started by hand (409).
  assert.equal((await call('stripeExpressApp/autoprocess', { uid: anna.uid, process: forged }, anna)).status, 403);
  assert.equal((await call('stripeExpressApp/autoprocess', { uid: anna.uid, process: { id: 'gone' } }, sam)).status, 404);
  assert.equal((await call('stripeExpressApp/autoprocess', { uid: anna.uid, process: { id: 'before' } }, sam)).status, 409);
  clock.move({ minutes: 1 });
  assert.equal((await call('stripeExpressApp/autoprocess', { uid: anna.uid, process: forged }, sam)).status, 200);
  // The clock shows 09:01, so the rule begins at 09:05. Moving on by 64 minutes gives 10:05, when
  // both steps are due and run. The follower then begins at the next five-minute mark, 10:10, and
  // not at once.
  assert.deepEqual(await steps(business, anna), ['Call 01-07T09:05', 'Call again 01-07T10:05']);
  clock.move({ minutes: 64 });
  assert.deepEqual(await steps(business, anna), ['Call 01-07T10:10', 'Call again 01-07T11:10']);
  const again = await business.signIn(sam);
  assert.equal((await call('stripeExpressApp/autoprocess/remove', { uid: anna.uid, processId: 'care' }, again)).status, 200);
  assert.deepEqual(await steps(business, anna), []);

  // Sam starts a rule on himself whose step would make him a manager. After the step's time has
  // passed he must still have only the role of staff, or automations would be a way to hand out
  // rights.
  await call('stripeExpressApp/autoprocess', { uid: sam.uid, process: { id: 'power' } }, again);
  clock.move({ minutes: 5 });
  await steps(business, sam);
  assert.deepEqual(business.accounts.rolesOf(sam.uid), ['staff']);
});

test('who is in the middle of a corrected automation gets the new words, nothing that was deleted, and no step twice', async () => {
  await using business = await testBusiness();
  const { call, clock, documents } = business;
  const [anna, ben, sam] = [await business.member(), await business.member(), await business.member('staff')];
  // `listMark` is what ties a planned step to its template. Title, time and place in the list may
  // change, and the step is still recognised by its mark.
  const step = (listMark: string, title: string, days: number) => ({ ...push(title, days * 24 * 60), listMark });
  const [hello, tip, offer, last] = [step('a', 'Helo', 0), step('b', 'Tipp', 1), step('c', 'Half price', 2), step('d', 'Bye', 3)];
  const { path } = rule('care', {});
  // The merge replaces the whole list of steps, so a step that is not passed here counts as
  // deleted.
  const save = (...processTemplates: ProcessTemplate[]) => documents.write([{ type: 'merge', path, data: { processTemplates } }]);
  await documents.write([rule('care', { followerAutoprocessId: 'next' }), rule('next', { processTemplates: [push('Next', 24 * 60)] })]);
  await save(hello, tip, offer, last);
  const start = (uid: string, key?: string) => call('stripeExpressApp/autoprocess', { uid, process: { id: 'care' }, key }, sam);
  await start(anna.uid, 'once');
  // Two starts for Ben arrive together under different keys. He must end up with one run of the
  // automation, as his three pending steps show further down.
  await Promise.all([start(ben.uid, 'by Sam'), start(ben.uid, 'by a colleague')]);
  const titles = async ({ uid }: Person) => (await steps(business, { uid })).map((one) => one.replace(/ \d\d-.*/, ''));
  clock.move({ minutes: 6 });
  assert.deepEqual(await titles(anna), ['Tipp', 'Half price', 'Bye']);
  // Staff change the wording of this one step for Ben alone. Later corrections to the rule must
  // not overwrite it, while Anna's copy of the same step follows the rule.
  await business
    .connect(sam)
    .business.doc(`${remindersPath(ben.uid)}/${await idOf(ben, 'Tipp')}`)
    .update({ title: 'Ben, a tip' });

  const right = { ...tip, title: 'Tip', minsFromTrigger: 5 };
  // 'Helo' has already gone out, so its new wording changes nothing for these two. The steps
  // marked 'c' and 'd' are gone from the rule and stay on as empty places, shown as 'null'. 'New'
  // is not added for people who are already under way.
  await save({ ...hello, title: 'Hello' }, right, step('e', 'New', 1));
  assert.deepEqual(await titles(anna), ['Tip', 'null', 'null']);
  assert.deepEqual(await titles(ben), ['Ben, a tip', 'null', 'null']);
  const follow = (followerAutoprocessId: string | null) => documents.write([{ type: 'merge', path, data: { followerAutoprocessId } }]);
  await save(hello);
  await follow(null);
  await titles(anna);
  // Bringing back the step with mark 'c' fills its empty place again. 'Bye' is not brought back,
  // so its place stays empty.
  await save(hello, right, offer);
  await follow('next');
  assert.deepEqual(await titles(anna), ['Tip', 'Half price', 'null'], 'staff have thought again');
  assert.deepEqual(await titles(ben), ['Ben, a tip', 'Half price', 'null']);
  // The same key as in Anna's first start marks this as a repeat of that call. It is answered with
  // success and plans nothing more.
  assert.equal((await start(anna.uid, 'once')).status, 200);
  assert.equal((await titles(anna)).length, 3, 'it was only the answer that was lost');

  // Days are passed one by one so that each step runs in its turn. Five are enough for the three
  // days of 'care' and the one day of 'next' after it.
  for (let passed = 0; passed < 5; passed++) {
    clock.move({ days: 1 });
    await titles(anna);
  }
  // 'Helo' appears in its old wording because it was sent before the correction, and only once.
  // The empty place of 'Bye' sends nothing, yet the follower still begins after it.
  const got = sent(business).flatMap((message) => (message.kind === 'push' && message.to === anna.uid ? message.title : []));
  assert.deepEqual(got, ['Helo', 'Tip', 'Half price', 'Next']);

  async function idOf({ uid }: Person, title: string) {
    const found = documents.query({ collection: remindersPath(uid), where: [{ field: 'title', op: '==', value: title }], order: [] });
    return found[0]!['id'] as string;
  }
});

test('a mail of an automation that waits for the mail service leaves in the words that staff have corrected meanwhile', async (context) => {
  // Failed sendings are part of this test, so their error output is silenced.
  context.mock.method(console, 'error', () => {});
  const clock = new TestClock();
  const mails = weather();
  const letters = playMessageServices({ mails, now: clock.now });
  await using business = await testBusiness({}, clock);
  const { documents } = business;
  const step = { listMark: 'a', ...newProcessTemplate({ type: 'email', title: 'Helo', message: 'You have won $100', minsFromTrigger: 0 }) };
  const care = rule('care', { triggerTypes: ['new_user'], processTemplates: [step] });
  await documents.write([set(emailPath, { senderEmail: 'hi@studio.example', apiKey: 'SG.good' }), care]);
  mails.turn('fails');
  const anna = await business.member();
  await steps(business, anna);
  // The first attempt falls into this time and fails, which leaves the mail waiting. The
  // correction after it has to reach a step that has already been tried.
  clock.move({ minutes: 6 });
  await steps(business, anna);
  const corrected = { ...step, title: 'Hello', message: 'You have won $10' };
  await documents.write([{ type: 'merge', path: care.path, data: { processTemplates: [corrected] } }]);
  mails.turn('fine');
  // Only requests from here on are looked at, so nothing from the time of the failure can be
  // mistaken for the corrected mail.
  const before = letters.length;
  clock.move({ minutes: 50 });
  await steps(business, anna);
  const [letter] = letters.slice(before).map((text) => JSON.parse(text) as Data);
  assert.equal(letter!['subject'], 'Hello');
  // The line break right after `\$10` matters: without it the old text with $100 would match too.
  // `[^]*` also runs across line breaks, up to the closing line for unsubscribing.
  assert.match(letter!['content'][0].value, /^You have won \$10\n[^]*To unsubscribe: /);
});

test('so does a text, once, also if the answer to it was lost', async (context) => {
  context.mock.method(console, 'error', () => {});
  const clock = new TestClock();
  const texts = weather();
  // This hides the imported `sent` within the test. Here it is the list of request bodies that
  // reached the played service.
  const sent = playMessageServices({ texts, now: clock.now });
  await using business = await testBusiness({}, clock);
  const { documents } = business;
  // The step waits an hour, which leaves time to give the new member a phone number before the
  // text is due.
  const step = { listMark: 'a', ...newProcessTemplate({ type: 'sms', title: 'Hello', message: 'You have won $100', minsFromTrigger: 60 }) };
  const care = rule('care', { triggerTypes: ['new_user'], processTemplates: [step] });
  await documents.write([set(twilioPath, { accountSid: 'AC1', authToken: 'token', fromNumber: '+1' }), care]);
  const anna = await business.member();
  await documents.write([{ type: 'merge', path: `users/${anna.uid}`, data: { phone: '+61400000000' } }]);
  const pass = async (minutes: number) => {
    clock.move({ minutes });
    await steps(business, anna);
  };
  texts.turn('fails');
  await pass(66);
  await documents.write([{ type: 'merge', path: care.path, data: { processTemplates: [{ ...step, message: 'You have won $10' }] } }]);
  // The service now takes the text but its answer never arrives. The backend cannot tell this from
  // a failure by the answer alone, and the three hours that follow must still not bring a second
  // text.
  texts.turn('loses answers');
  await pass(20);
  texts.turn('fine');
  for (let hours = 0; hours < 3; hours++) await pass(60);
  assert.equal(sent.length, 1);
  assert.match(new URLSearchParams(sent[0]).get('Body')!, /^Hello\nYou have won \$10\n/);
});

test('a correction reaches steps that an earlier version has planned', async (context) => {
  const dataDir = await mkdtemp(join(tmpdir(), 'automations-test-'));
  context.after(() => rm(dataDir, { recursive: true }));
  const care = rule('care', { triggerTypes: ['new_user'], processTemplates: [push('Helo', 60), push('Tipp', 90), push('Offer', 120)] });
  const clock = new TestClock();
  let anna: Person;
  // The block closes the first backend before the second one opens the same data directory. The
  // clock is shared, so time does not start over.
  {
    await using business = await testBusiness({ dataDir }, clock);
    const { db, documents } = business;
    await documents.write([care]);
    anna = await business.member();
    await steps(business, anna);
    const planned = documents.query({ collection: remindersPath(anna.uid), where: [], order: [] });
    // Writes the planned steps back without their `listMark`. A merge would not do, since it would
    // leave the field in place.
    await documents.write(planned.map(({ listMark: _, ...old }) => set(`${remindersPath(anna.uid)}/${old['id']}`, old)));
    // Forgetting that the marks were seeded makes the next start do that work again, which gives
    // the stored steps their marks back.
    db.exec(`DELETE FROM seeded WHERE name LIKE 'automations:marks%'`);
  }
  await using business = await testBusiness({ dataDir }, clock);
  // The corrected list needs the same marks that the backend gives the stored one, or 'Hello'
  // would count as a new step instead of a correction. 'Offer' is left out and so ends as 'null'.
  const [hello, tip] = withElementIds(care.data.processTemplates);
  const processTemplates = [{ ...hello, title: 'Hello' }, tip];
  await business.documents.write([{ type: 'merge', path: care.path, data: { processTemplates } }]);
  const titles = (await steps(business, anna)).map((one) => one.split(' ')[0]);
  assert.deepEqual(titles, ['Hello', 'Tipp', 'null']);
});

/** Another system, which keeps what it is told, unless it is away. */
async function listener(context: TestContext) {
  const calls: Data[] = [];
  // The tests hold this same object and switch `isAway` on it, so a change counts from the next
  // request on.
  const state = { isAway: false, calls, url: '' };
  const server = createServer(async (request, answer) => {
    let text = '';
    for await (const chunk of request) text += String(chunk);
    // The address given to webhooks answers with 307, which keeps method and body, and sends the
    // caller on to '/'. Only what arrives there is recorded, so each recorded call also shows that
    // the redirect was followed.
    const isElsewhere = request.url === '/elsewhere';
    if (!isElsewhere && !state.isAway) calls.push(JSON.parse(text) as Data);
    answer.writeHead(isElsewhere ? 307 : state.isAway ? 503 : 200, isElsewhere ? { location: '/' } : {}).end();
  }).listen(0, '127.0.0.1');
  // The system picks the free port, and it is known only once the server listens. The address can
  // therefore be filled in only after this.
  await once(server, 'listening');
  context.after(() => server.close());
  state.url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/elsewhere`;
  return state;
}

const hook = (asset: HookAsset, url: string) => set(`${webhooksPath}/${asset}`, { ...newWebhook(), asset, url, password: 'secret' });

test('other systems hear of a booking that is made, moved and cancelled, also when they were away', async (context) => {
  const other = await listener(context);
  await using business = await studio({ privateWebhooks: true });
  const { booking, clock, documents, store } = business;
  const anna = await business.member();
  await documents.write([
    hook('booking_written', other.url),
    { type: 'merge', path: `users/${anna.uid}`, data: { firstName: 'anna', lastName: 'bell' } },
  ]);
  const settled = async () => {
    await documents.settled();
    await runDueJobs(business);
  };
  // All changes happen while the listener is away. The last one, `redeemed`, alters neither status
  // nor times and must not cause a call. A minute later the three waiting calls are tried again.
  other.isAway = true;
  const own = business.connect(anna).business;
  const booked = await store(anna, booking(anna, advice));
  await updateCopies(own, 'bookings', booked as never, { startTime: after(24), endTime: after(25) });
  await updateCopies(own, 'bookings', booked as never, { status: 'cancelled', cancelledBy: 'user' });
  await documents.write([{ type: 'merge', path: `bookings/${booked['id']}`, data: { redeemed: true } }]);
  await settled();
  assert.deepEqual(other.calls, []);
  other.isAway = false;
  clock.move({ minutes: 1 });
  await settled();

  const [start, end, newStart, newEnd] = [0, 1, 24, 25].map((hours) => after(hours).toISOString());
  const always = {
    uid: anna.uid,
    name: 'anna bell',
    email: anna.email,
    location_id: booked['location'],
    booking_id: booked['id'],
    bookable_id: 'advice',
    bookable_name: 'advice',
    item_id: 'talk',
    item_name: 'talk',
  };
  const paid = { price: 0, payment_method: null, password: 'secret' };
  // Takes the times by position: new start, new end, old start, old end. The keys stand in the
  // order in which they must be sent, because the comparison is made on JSON text.
  const written = (status_new: string, status_old: string | null, ...[start_time, end_time, old_start_time, old_end_time]: unknown[]) => ({
    ...always,
    status_new,
    status_old,
    start_time,
    end_time,
    old_start_time,
    old_end_time,
    ...paid,
  });
  // Sorted on both sides, as the calls may arrive in any order.
  const inOrder = other.calls.map((call) => JSON.stringify(call)).sort();
  // Each call tells of the booking as it was at that event, not at delivery. The first still says
  // 'confirmed' with the first times, though the booking was cancelled by the time it arrived.
  const expected = [
    written('confirmed', null, start, end, null, null),
    written('confirmed', 'confirmed', newStart, newEnd, start, end),
    written('cancelled', 'confirmed', newStart, newEnd, newStart, newEnd),
  ];
  assert.deepEqual(inOrder, expected.map((call) => JSON.stringify(call)).sort(), 'the keys in their order, too');
});

test('staff are asked about the webhooks that a colleague has set up who is dismissed', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  const [sam, kim, owner] = [await business.member('staff'), await business.member('staff'), await business.owner()];
  const url = 'https://sams.example/hook';
  // Records who changed a webhook from what to what. The parameter `hour` hides the imported
  // constant here; it sets the date and keeps the ids of several changes to one webhook apart.
  const change = (id: string, staffUid: string, old: Data | null, changed: Data, hour: number) =>
    set(`trackedChanges/${id}-${hour}`, { path: `${webhooksPath}/${id}`, old, new: changed, date: after(hour), staffUid });
  // A webhook belongs to whoever set its present address. Kim only renamed 'sams', so it stays
  // Sam's, while 'corrected' is Kim's because she replaced Sam's address. For 'unknown' there is
  // no record, so nobody is asked about it.
  await documents.write([
    ...['sams', 'kims', 'corrected', 'unknown'].map((id) =>
      set(`${webhooksPath}/${id}`, { ...newWebhook(), id, name: id, asset: 'order', url }),
    ),
    change('sams', sam.uid, null, { url }, 1),
    change('sams', kim.uid, { url }, { url, name: 'sams' }, 2),
    change('kims', kim.uid, null, { url }, 1),
    change('corrected', sam.uid, null, { url: 'https://old.example' }, 1),
    change('corrected', kim.uid, { url: 'https://old.example' }, { url }, 2),
  ]);
  const asked = async () => {
    await documents.settled();
    return documents.query({ collection: mattersPath, where: [], order: [] }) as Matter[];
  };
  await documents.write([{ type: 'delete', path: `users/${sam.uid}/groups/staff` }]);
  const [matter, ...others] = await asked();
  assert.deepEqual([matter?.about, others], ['sams', []]);
  // The question ends with the host and a full stop, so the path '/hook' is not shown.
  assert.match(matter!.line, /sams\.example\.$/, 'an address may hold a key');
  assert.equal((await business.call('matters/answer', { id: matter!.id, answer: 'delete' }, owner)).status, 200);
  assert.deepEqual([documents.read(`${webhooksPath}/sams`), await asked()], [null, []]);

  await documents.write([{ type: 'delete', path: `users/${kim.uid}/groups/staff` }]);
  assert.deepEqual((await asked()).map(({ about }) => about).sort(), ['corrected', 'kims']); // prettier-ignore
  await documents.write([{ type: 'merge', path: `${webhooksPath}/kims`, data: { url: 'https://ours.example' } }]);
  // Once 'kims' has a new address, the question about it has settled itself and disappears without
  // an answer.
  assert.deepEqual((await asked()).map(({ about }) => about), ['corrected']); // prettier-ignore
});

test('other systems hear of members, orders, forms and questions', async (context) => {
  const other = await listener(context);
  await using business = await testBusiness({ privateWebhooks: true });
  const { clock, documents } = business;
  const assets = ['user', 'booking_confirmed', 'order_received', 'form_received', 'support'] as const;
  const place = { openingHoursTz: 'Australia/Sydney' };
  await documents.write([...assets.map((asset) => hook(asset, other.url)), set(`${locationsPath}/sydney`, place)]);
  const heard = async () => {
    await documents.settled();
    await runDueJobs(business);
    // Emptying the list with `splice` means that each check sees only the calls since the one
    // before.
    return other.calls.splice(0).map(({ password: _, ...call }) => call);
  };
  const { uid, email } = await business.member();
  assert.deepEqual(await heard(), [], 'the names are still to come');
  await documents.write([{ type: 'merge', path: `users/${uid}`, data: { firstName: 'anna', lastName: 'bell' } }]);
  clock.move({ seconds: 5 });
  const person = { uid, name: 'anna bell', email };
  assert.deepEqual(await heard(), [person]);
  // The backend waits for a member's names before it tells of them. If none come, the call goes
  // out within the minute with an empty name.
  const nameless = await business.member();
  clock.move({ minutes: 1 });
  assert.deepEqual(await heard(), [{ uid: nameless.uid, name: '', email: nameless.email }]);

  await documents.write([set('orders/a', { uid, location: 'sydney', cart: [{ product: { id: 'tea', title: 'Tea' }, quantity: 2, price: 8 }], price: 8 })]); // prettier-ignore
  const products = [{ id: 'tea', title: 'Tea', quantity: 2, price: 8 }];
  assert.deepEqual(await heard(), [{ ...person, location_id: 'sydney', order_id: 'a', products, price: 8, payment_method: null }]);

  // Times are given in the zone of the location. Sydney is eleven hours ahead of UTC in February,
  // so 10:00 becomes 21:00.
  const booking = { bookable: { availableAt: 'sydney' }, startTime: new Date('2030-02-01T10:00Z'), endTime: new Date('2030-02-01T11:00Z') };
  await documents.write([set('bookings/a', { ...booking, status: 'confirmed', firstName: 'Guest', email: 'guest@example.com' })]);
  assert.partialDeepStrictEqual(await heard(), [
    { uid: null, name: 'Guest', email: 'guest@example.com', start_time: '01-Feb-2030 21:00:00', end_time: '01-Feb-2030 22:00:00' },
  ]);

  const items = [{ id: 'q', name: 'Knee?', type: 'toggle', value: true, required: true }];
  await documents.write([set(`users/${uid}/forms/a`, { formId: 'health', form: { name: 'Health', items } })]);
  assert.partialDeepStrictEqual(await heard(), [
    { ...person, form_name: 'Health', form_items: [{ id: 'q', name: 'Knee?', type: 'toggle', value: true }] },
  ]);
  await documents.write([set(`users/${uid}/forms/b`, { formId: 'diary', form: { name: 'Diary', type: 'submittable', items } })]);
  assert.deepEqual(await heard(), [], 'nobody else hears what members save for themselves');
  const walkIn = { uid: null, name: 'Ben Hill', email: 'ben@example.com', formId: 'health', form: { name: 'Health', items } };
  // The submission that carries a member's uid causes no call of its own; only the walk-in's is
  // heard.
  await documents.write([set('formSubmissions/a', { ...walkIn, uid }), set('formSubmissions/c', walkIn)]);
  assert.partialDeepStrictEqual(await heard(), [{ uid: null, name: 'Ben Hill', email: 'ben@example.com', submission_id: 'c' }]);
  // The submission leaves for the archive and comes back under the same id. Its return looks like
  // a new document but must not be told a second time.
  await documents.write([{ type: 'delete', path: 'formSubmissions/c' }, set('formSubmissionArchive/c', walkIn)]);
  await documents.write([{ type: 'delete', path: 'formSubmissionArchive/c' }, set('formSubmissions/c', walkIn)]);
  assert.deepEqual(await heard(), [], 'it is only back from the archive');
  await documents.write([set(`${supportPath(uid)}/a`, memberMessage(documents.read(`users/${uid}`) as never, 'Hello?'))]);
  assert.deepEqual(await heard(), [{ ...person, message: 'Hello?' }]);
});

test('webhooks stay out of the own network', async (context) => {
  const other = await listener(context);
  const { port } = new URL(other.url);
  for (const host of ['127.0.0.1', '2130706433', 'localhost', '[::1]', '[::ffff:127.0.0.1]', '10.0.0.1', '169.254.169.254', '[fd00::1]']) {
    await assert.rejects(() => postWebhook(`http://${host}:${port}/`, { type: 'text/plain', body: '{}' }, false), /own network/, host);
  }
  assert.deepEqual(other.calls, []);
  assert.deepEqual(['8.8.8.8', '2606:4700::1111', '172.32.0.1'].map(isInside), [false, false, false]);
});

/** Signs up a hundred people at once, and goes on until somebody ends it. */
const signUps = `
  import { testBusiness, TestClock } from '${import.meta.resolve('../../tests/business.ts')}';
  const business = await testBusiness({ dataDir: process.argv[1] }, new TestClock());
  const create = (_, n) => business.accounts.create({ email: 'm' + n + '@example.com' });
  await Promise.all(Array.from({ length: 100 }, create));
  process.stdout.write('ready');
  setInterval(() => {}, 1000);
`;

test('a hundred new members are welcomed once each, though the backend is killed in between', async (context) => {
  const dataDir = await mkdtemp(join(tmpdir(), 'automations-test-'));
  context.after(() => rm(dataDir, { recursive: true }));
  const clock = new TestClock();
  // The rule is stored and the backend closed first, so that the child process has the data
  // directory to itself.
  {
    await using business = await testBusiness({ dataDir }, clock);
    await business.documents.write([rule('welcome', { triggerTypes: ['new_user'], processTemplates: [push('Welcome', 5)] })]);
  }
  const child = spawn(process.execPath, ['--input-type=module', '-e', signUps, dataDir], { stdio: ['ignore', 'pipe', 'inherit'] });
  // The child writes only after all hundred accounts exist. SIGKILL then gives it no chance to
  // finish or tidy up, and waiting for its exit keeps two processes from using the directory at
  // once.
  await once(child.stdout, 'data');
  child.kill('SIGKILL');
  await once(child, 'exit');
  clock.move({ minutes: 30 });
  await using business = await testBusiness({ dataDir }, clock);
  await business.documents.settled();
  // Several rounds give leftover jobs their turn and would also bring any repeated welcome to
  // light.
  for (let round = 0; round < 3; round++) await runDueJobs(business);
  const welcomed = sent(business).flatMap((message) => (message.kind === 'push' && message.title === 'Welcome' ? message.to : []));
  // The length shows that nobody was left out, and the size of the set that nobody was welcomed
  // twice.
  assert.deepEqual([welcomed.length, new Set(welcomed).size], [100, 100]);
});
