/*
 * Checks the guards on notes from the outside: writes go through the connection of a member or of
 * staff, as from a device, while the test sets up and looks up data directly in
 * `business.documents`. The three tests cover who may change a note, how many fit into a notebook,
 * and what still works once a membership has ended. Each builds a business of its own, but the
 * steps within a test follow on from one another.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Data } from '#domain/documents';
import { newNote, newNotebook, notebooksPath, notesPath } from '#domain/notes';
import { newReminder, remindersPath } from '#domain/reminders';
import { testBusiness } from '../../tests/business.ts';
import { runDueJobs } from '../../tests/wait-for-jobs.ts';

test('members keep their own notes, and can only mark what staff wrote about them', async () => {
  await using business = await testBusiness();
  const [anna, ben, sam] = [await business.member(), await business.member(), await business.member('staff')];
  // The path is Anna's whoever connects, so Ben's connection reaches for her notes and not for his
  // own.
  const notes = (person: typeof anna) => business.connect(person).business.collection(notesPath(anna.uid));
  const [own, others, staffs] = [notes(anna), notes(ben), notes(sam)];
  const about = (id: string, more: Partial<Data> = {}) => ({ ...newNote({ id, addedBy: 'staff', note: 'Knees in' }), ...more });
  await staffs.doc('s').set(about('s'));
  await own.doc('a').set(newNote({ id: 'a', note: 'Tired' }));

  // These run one after another and share two notes. Deleting "a" has to come last, since staff
  // change it just before.
  const allowed: [string, () => Promise<unknown>][] = [
    ['change her own', () => own.doc('a').update({ note: 'Awake', archived: true })],
    ['mark what staff wrote', () => own.doc('s').update({ complete: true, completedAt: new Date(), reviews: 1, index: 0 })],
    ['staff change what staff wrote', () => staffs.doc('s').update({ note: 'Knees out' })],
    ['staff change hers', () => staffs.doc('a').update({ collection: 'goals' })],
    ['delete her own', () => own.doc('a').delete()],
  ];
  for (const [what, write] of allowed) await assert.doesNotReject(write, what);

  // Taken after the allowed changes. The comparison at the end shows that no refused write left a
  // part of itself behind, such as the mark that came together with a new title.
  const before = business.documents.read(`${notesPath(anna.uid)}/s`);
  const refused: [string, () => Promise<unknown>][] = [
    ['write as staff', () => own.doc('b').set(about('b'))],
    ['rewrite', () => own.doc('s').update({ note: 'Perfect' })],
    ['rewrite beside a mark', () => own.doc('s').update({ reviews: 2, title: 'Perfect' })],
    ['take over', () => own.doc('s').update({ addedBy: 'customer' })],
    ['replace', () => own.doc('s').set(newNote({ id: 's' }))],
    ['archive', () => own.doc('s').update({ archived: true })],
    ['delete', () => own.doc('s').delete()],
    ['read another’s', () => others.get()],
    ['write to another', () => others.doc('c').set(newNote({ id: 'c' }))],
  ];
  for (const [what, write] of refused) await assert.rejects(write, { code: 'denied' }, what);
  assert.deepEqual(business.documents.read(`${notesPath(anna.uid)}/s`), before);
});

test('a notebook takes no more notes than its limit, however they arrive', async () => {
  await using business = await testBusiness();
  const [anna, sam] = [await business.member(), await business.member('staff')];
  const notebook = (id: string, own: Partial<Data>) =>
    ({ type: 'set', path: `${notebooksPath}/${id}`, data: { ...newNotebook(), ...own } }) as const;
  await business.documents.write([notebook('goals', { limit: 2, noteType: 'goal' }), notebook('diary', { limit: null })]);
  const notes = (person: typeof anna) => business.connect(person).business.collection(notesPath(anna.uid));
  const [phone, tablet] = [notes(anna), notes(anna)];
  const goal = (id: string) => newNote({ id, collection: 'goals' });
  // Three notes arrive at once from two connections, and the limit is 2. Which one loses isn't
  // fixed, so the outcomes are sorted before they are compared.
  const added = await Promise.allSettled([phone, tablet, phone].map((device, i) => device.doc(`${i}`).set(goal(`${i}`))));
  assert.deepEqual(added.map(({ status }) => status).toSorted(), ['fulfilled', 'fulfilled', 'rejected']); // prettier-ignore
  await assert.rejects(phone.doc('more').set(goal('more')), /You can only add 2 goals/);

  // Where a notebook has `showArchived`, its archived notes don't count. Archiving one of the two
  // leaves 1, so "instead" fits as the second.
  const [first] = business.documents.query({ collection: notesPath(anna.uid), where: [], order: [] });
  await phone.doc(first!['id']).update({ title: 'Run', archived: true });
  await phone.doc('instead').set(goal('instead'));
  // Two notes count at this point, so a member would be refused here. The limit doesn't hold for
  // staff.
  await notes(sam).doc('staff').set(goal('staff'));
  for (const id of ['a', 'b', 'c']) await phone.doc(id).set(newNote({ id, collection: 'diary' }));
  // The notebook's id comes from the client and can be anything, even something like a path. Such
  // a note belongs to no notebook, so no limit applies and the write has to succeed.
  await phone.doc('odd').set({ ...newNote({ id: 'odd' }), collection: '../users' });
});

test('after a membership nobody begins anything in its notebook, but what was begun goes on', async () => {
  await using business = await testBusiness();
  const { clock, documents } = business;
  const anna = await business.member();
  const membership = `users/${anna.uid}/groups/gold`;
  // The notebook asks for the group "gold", and the document under the user's groups is what makes
  // her part of it.
  await documents.write([
    { type: 'set', path: `${notebooksPath}/diary`, data: { ...newNotebook(), requiredGroups: ['gold'] } },
    { type: 'set', path: membership, data: { id: 'gold', name: 'Gold' } },
  ]);
  const database = business.connect(anna).business;
  const write = (id: string) => database.doc(`${notesPath(anna.uid)}/${id}`).set(newNote({ id, title: 'Today', collection: 'diary' }));
  // The reminder holds a template, from which a note is made when it falls due, an hour from now.
  // By then the membership has ended.
  const remind = (id: string) => {
    const noteTemplate = newNote({ title: 'From then', collection: 'diary' });
    const time = new Date(clock.now().getTime() + 3600_000);
    return database.doc(`${remindersPath(anna.uid)}/${id}`).set(newReminder({ uid: anna.uid, noteTemplate, time }));
  };
  await write('first');
  await remind('later');

  await documents.write([{ type: 'delete', path: membership }]);
  await assert.rejects(write('second'), /closed to you/);
  await assert.rejects(remind('another'), /closed to you/);
  // Moving a note into the closed notebook counts as beginning one there. The note is deleted
  // afterwards, so that the last list holds only what stands in the diary.
  const other = database.doc(`${notesPath(anna.uid)}/other`);
  await other.set(newNote({ id: 'other', title: 'Elsewhere' }));
  await assert.rejects(other.update({ collection: 'diary' }), /closed to you/);
  await other.delete();
  // Goes through because `collection` stays the same: the guard looks at the notebook only when a
  // note enters it.
  await database.doc(`${notesPath(anna.uid)}/first`).update({ note: 'Slept well' });
  // A day is more than the reminder's hour, so its job is due and adds "From then", although Anna
  // couldn't write that note herself any more.
  clock.move({ days: 1 });
  await runDueJobs(business);
  const titles = documents.query({ collection: notesPath(anna.uid), where: [], order: [] }).map(({ title }) => title);
  assert.deepEqual(titles.toSorted(), ['From then', 'Today']);
});
