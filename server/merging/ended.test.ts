/*
 * Checks that waiting steps of automations and recurring notes are put away with the record they
 * belong to, and go on only when it comes back with the `broughtBack` mark. The tests build
 * records as writes first, so that the same ones can be stored, deleted and stored again. The
 * clock is moved by hand, and `allDone` lets reactions and jobs finish before reminders are
 * counted.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type AutoprocessorRecord, autoprocessorsPath, newAutoprocessor, newProcessTemplate } from '#domain/automations';
import type { Data } from '#domain/documents';
import { newNote, newNotebook, notebooksPath, notesPath } from '#domain/notes';
import { newReminder, remindersPath } from '#domain/reminders';
import { type Picked, scheduleOf } from '#domain/schedule';
import { put, testBusiness } from '../../tests/business.ts';
import { later, studio } from '../../tests/studio.ts';
import { allDone, sent } from '../../tests/wait-for-jobs.ts';
import { isRemindedOf } from '../automations/rules.ts';

/**
 * Minutes count from the trigger, and negative ones lie before it: -120 is two hours ahead of a
 * booking.
 */
const push = (title: string, minsFromTrigger: number) => newProcessTemplate({ type: 'push', title, minsFromTrigger });
const rule = (id: string, own: Partial<AutoprocessorRecord>) => put(`${autoprocessorsPath}/${id}`, newAutoprocessor({ name: id, ...own }));
const day = 24 * 60;

test('what ended with a deleted notebook or automation goes on when that is brought back, without what was due meanwhile', async () => {
  await using business = await testBusiness();
  const { call, clock, documents } = business;
  const [anna, sam] = [await business.member(), await business.member('staff')];
  const { uid } = anna;
  const daily = { type: 'recurring', time: null, recurranceMode: 'daily', weekday: null, monthday: null, recurranceTime: '12:0' } as Picked;
  const written = `${notesPath(uid)}/written`;
  // These two are deleted and brought back together. The automation "tips", which follows "hello",
  // stays stored throughout.
  const things = [
    put(`${notebooksPath}/diary`, newNotebook()),
    rule('hello', { processTemplates: [push('Hello', 60), push('How are you?', 5 * day)], followerAutoprocessId: 'tips' }),
  ];
  const noteTemplate = newNote({ title: 'Weight', collection: 'diary' });
  await documents.write([
    ...things,
    rule('tips', { processTemplates: [push('Tip', 60)] }),
    put(written, newNote({ title: 'Run', collection: 'diary' })),
    put(`${remindersPath(uid)}/daily`, newReminder({ uid, push: false, noteTemplate, ...scheduleOf(daily, 'UTC', clock.now())! })),
  ]);
  await call('stripeExpressApp/autoprocess', { uid, process: { id: 'hello' } }, sam);

  const where = [{ field: 'archived', op: '==' as const, value: false }];
  // Reminders that are put away are left out. A recurring note has no title of its own and shows
  // as "a note".
  const waiting = () =>
    documents
      .query({ collection: remindersPath(uid), where, order: [] })
      .map(({ title }) => title ?? 'a note')
      .toSorted();
  const notes = () => documents.paths({ collection: notesPath(uid), where: [], order: [] }).length;
  // Goes day by day, so that the daily reminder comes due on each of them and isn't skipped by one
  // long jump.
  const pass = async (days: number) => {
    for (let passed = 0; passed < days; passed++) {
      clock.move({ days: 1 });
      await allDone(business);
    }
    return [waiting(), notes()];
  };
  const remove = () => documents.write(things.map(({ path }) => ({ type: 'delete', path })));
  const bringBack = () => documents.write(things.map(({ path, data }) => put(path, { ...data, broughtBack: true })));

  await remove();
  await allDone(business);
  // One note is the one written by hand; the daily reminder has added none.
  assert.deepEqual(await pass(2), [[], 1]);
  // as a template or the library does it
  await documents.write(things);
  // The same ids without the mark count as other records, so nothing goes on.
  assert.deepEqual(await pass(1), [[], 1]);
  await remove();
  await bringBack();
  await allDone(business);
  // Three days have passed. "Hello" was due after an hour and is dropped, "How are you?" is due on
  // day 5 and waits again, and the daily notes that were missed aren't made up for.
  assert.deepEqual([waiting(), notes()], [['How are you?', 'a note'], 1]);
  // The mark is a message to the guard and must not stay in the stored record.
  for (const { path } of things) assert.ok(!documents.read(path)!['broughtBack']);
  assert.deepEqual((await pass(1))[1], 2);
  // Day 5: the last step of "hello" is done, so "tips" has begun, and its step waits for another
  // hour. The daily note was written on days 4 and 5, which makes three.
  assert.deepEqual(await pass(1), [['Tip', 'a note'], 3], 'what follows it, too');
  assert.ok(documents.read(written));
});

test('a step that is due in the moment in which staff delete its automation stays away', async () => {
  await using business = await testBusiness();
  const { call, clock, documents } = business;
  const [anna, sam] = [await business.member(), await business.member('staff')];
  const hello = rule('hello', { processTemplates: [push('Hello', 60)] });
  await documents.write([hello]);
  await call('stripeExpressApp/autoprocess', { uid: anna.uid, process: { id: 'hello' } }, sam);
  // Not awaited: the step comes due while the deletion is still under way. Awaiting it here would
  // take away the overlap that is tested.
  const deleted = documents.write([{ type: 'delete', path: hello.path }]);
  clock.move({ hours: 1 });
  await deleted;
  await allDone(business);
  assert.deepEqual(sent(business), []);
});

test('nobody is reminded by what is put away, and what calls off waiting steps calls that off', async () => {
  await using business = await studio();
  const { booking, documents, store } = business;
  const anna = await business.member();
  const { uid } = anna;
  const rules = [
    rule('soon', { triggerTypes: ['booking'], processTemplates: [push('Soon', -120)] }),
    rule('new', { triggerTypes: ['new_user'], clearerAssetIds: ['tea'], processTemplates: [push('Try our tea', day)] }),
  ];
  // Stored before Ben joins, since his joining is what triggers "new". Anna was there already and
  // gets reminders from "soon" alone.
  await documents.write(rules);
  const ben = await business.member();
  const advice = { bookableId: 'advice', bookableItemId: 'talk', bookableItem: { price: 0 }, startTime: later };
  const booked = await store(anna, booking(anna, advice));
  await allDone(business);
  const isReminded = () => isRemindedOf(documents, documents.read(`bookings/${booked['id']}`)!);
  // Does the same to both automations and tells whether Anna's booking still has a reminder, read
  // anew from the records.
  const both = async (write: (rule: (typeof rules)[number]) => Parameters<typeof documents.write>[0][number]) => {
    await documents.write(rules.map(write));
    await allDone(business);
    return isReminded();
  };
  const deleted = ({ path }: { path: string }) => ({ type: 'delete', path }) as const;
  const back = ({ path, data }: { path: string; data: Data }) => put(path, { ...data, broughtBack: true });
  assert.equal(isReminded(), true);
  assert.equal(await both(deleted), false);
  assert.equal(await both(back), true);

  // The cancellation and the order for tea come while the steps are put away and their automations
  // are gone, so what calls them off has to be known without reading the automations.
  await both(deleted);
  await documents.write([
    { type: 'merge', path: `bookings/${booked['id']}`, data: { status: 'cancelled' } },
    put('orders/a', { uid: ben.uid, cart: [{ product: { id: 'tea' } }] }),
  ]);
  await allDone(business);
  await both(back);
  // Without a condition on `archived`, this also finds reminders that are merely put away; there
  // must be none of either sort.
  for (const person of [uid, ben.uid]) assert.deepEqual(documents.paths({ collection: remindersPath(person), where: [], order: [] }), []);
});

test('steps of a merged automation go on when that is brought back, though the other one is deleted by then', async () => {
  await using business = await testBusiness();
  const { call, documents } = business;
  const [{ uid }, sam] = [await business.member(), await business.member('staff')];
  // "tips" has no steps of its own, so the one found later can only come from "hello".
  const [hello, tips] = [rule('hello', { processTemplates: [push('Hello', day)] }), rule('tips', {})];
  await documents.write([hello, tips]);
  await call('stripeExpressApp/autoprocess', { uid, process: { id: 'hello' } }, sam);
  // `mergedFrom` in the same write as the deletion makes "tips" the successor: the step moves
  // there and isn't put away.
  await documents.write([put(tips.path, { ...tips.data, mergedFrom: 'hello' }), { type: 'delete', path: hello.path }]);
  await allDone(business);
  await documents.write([{ type: 'delete', path: tips.path }]);
  await allDone(business);
  const steps = () =>
    documents.query({ collection: remindersPath(uid), where: [], order: [] }).map(({ automation, archived }) => [automation, archived]);
  // Deleting "tips" has put the step away under its new automation, and from there "hello" has to
  // fetch it back.
  assert.deepEqual(steps(), [['tips', true]]);
  await documents.write([put(hello.path, { ...hello.data, broughtBack: true })]);
  await allDone(business);
  assert.deepEqual(steps(), [['hello', false]]);
});
