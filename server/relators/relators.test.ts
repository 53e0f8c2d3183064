import assert from 'node:assert/strict';
import { test } from 'node:test';
import { testBusiness } from '../../tests/business.ts';

const level = (id: string, lists: object, autoAssign = false) => ({
  ...{ id, name: id, readForms: [], createForms: [], updateForms: [], deleteForms: [], autoAssign },
  ...lists,
});

test('each change of a shared record needs a level whose settings allow it', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  const [lead, helper, visitor, stranger] = await Promise.all([1, 2, 3, 4].map(() => business.member()));
  const staff = await business.member('staff');
  const shared = 'relators/team/implementations/a';
  const write = (path: string, data: object) => documents.write([{ type: 'set', path, data }]);
  await write('relators/team', {
    baseFormId: 'base',
    permissions: [
      level('rests', {}),
      level('visits', { createForms: ['notes'] }),
      level('helps', { updateForms: ['notes'], createForms: ['assignments'] }),
      level('everybody', { createForms: ['ideas'] }, true),
      level('leads', { updateForms: ['base'], deleteForms: ['base', 'notes', 'members', 'assignments'], createForms: ['members'] }),
    ],
    assignments: [
      { id: 'does', name: 'Does it', noManualManagement: false },
      { id: 'owns', name: 'Owns it', noManualManagement: true },
    ],
  });
  const [l, h, v] = [lead.uid, helper.uid, visitor.uid];
  const start = () => write(shared, { name: '', title: 'Garden', visits: [l, h, v], helps: [l, h], everybody: [l], leads: [l] });
  const note = `${shared}/notes/n`;
  const startNote = () => write(note, { text: 'Water', index: 1, doesUids: [v], ownsUids: [l] });

  type Attempt = (documents: ReturnType<typeof business.connect>['business']) => Promise<unknown>;
  //                                                                                     lead  helper visitor stranger
  const table: [what: string, attempt: Attempt, ...allowed: boolean[]][] = [
    ['change a value', (d) => d.doc(shared).update({ title: 'Park' }), true, false, false, false],
    ['add a member', (d) => d.doc(shared).update({ visits: [l, h, v, 'x'] }), true, false, false, false],
    ['raise oneself', (d) => d.doc(shared).update({ leads: [l, h, v, stranger.uid] }), true, false, false, false],
    ['fill an empty list', (d) => d.doc(shared).update({ rests: { text: 'x' } }), true, false, false, false],
    ['remove a member', (d) => d.doc(shared).update({ visits: [l, h] }), true, false, false, false],
    ['store it unchanged', async (d) => d.doc(shared).set((await d.doc(shared).get())!), true, true, true, true],
    ['delete it', (d) => d.doc(shared).delete(), true, false, false, false],
    ['add a note', (d) => d.doc(`${shared}/notes/new`).set({ text: 'Dig' }), true, true, true, false],
    ['add an idea', (d) => d.doc(`${shared}/ideas/new`).set({ text: 'Fly' }), true, false, false, true],
    ['change a note', (d) => d.doc(note).update({ text: 'Sow' }), true, true, false, false],
    ['delete a note', (d) => d.doc(note).delete(), true, false, false, false],
    ['assign somebody', (d) => d.doc(note).update({ doesUids: [v, h] }), true, true, false, false],
    ['unassign somebody', (d) => d.doc(note).update({ doesUids: [] }), true, false, false, false],
    ['assign by hand what goes by itself', (d) => d.doc(note).update({ ownsUids: [h] }), false, false, false, false],
    ['add a note with people', (d) => d.doc(`${shared}/notes/new`).set({ doesUids: [h] }), true, true, false, false],
  ];
  const people = [lead, helper, visitor, stranger, staff].map((person) => business.connect(person).business);
  for (const [what, attempt, ...allowed] of table) {
    const outcomes: boolean[] = [];
    for (const person of people) {
      await documents.write([
        { type: 'delete', path: `${shared}/notes/new` },
        { type: 'delete', path: `${shared}/ideas/new` },
      ]);
      await start();
      await startNote();
      outcomes.push(
        await attempt(person).then(
          () => true,
          (error) => (assert.equal(error.code, 'denied', what), false),
        ),
      );
    }
    assert.deepEqual(outcomes, [...allowed, true], what);
  }
});
