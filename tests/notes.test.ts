/*
 * Follows members and staff through notebooks, notes, rewards, forms and reminders, with a focus
 * on who may read, write or move what. Notebooks are shared records, while each member's notes lie
 * under their own id and name their notebook in `collection`. A notebook can thus be deleted,
 * closed or handed to staff while the notes stay behind, and several journeys turn on that. They
 * write such states straight into the store, act in the browser and then query the notes again.
 */
import assert from 'node:assert/strict';
import { formsPath, newField, newForm } from '#domain/forms/form';
import { type NoteCollectionRecord, newNote, newNotebook, notebooksPath, notesPath } from '#domain/notes';
import { newReminder, remindersPath } from '#domain/reminders';
import { balancesPath, newRewardProgram, newRule, programsPath } from '#domain/rewards';
import { journey } from './browser.ts';
import { until } from './person.ts';

/**
 * The id also serves as the name unless `own` brings another. `own` is spread last and can replace
 * any default.
 */
const notebook = (id: string, own: Partial<NoteCollectionRecord>) =>
  ({ type: 'set', path: `${notebooksPath}/${id}`, data: { ...newNotebook(), id, name: id, ...own } }) as const;

const picture = Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"><rect width="40" height="30"/></svg>');

journey('a member fills a notebook and puts it in order, and reads what staff wrote without changing it', async ({ business, person }) => {
  const { documents } = business.business;
  // The only notebook here whose id differs from its name, so a page that showed the id instead of
  // the name would be noticed.
  const training = notebook('k7Wq', { name: 'Training log', index: 2 }).data;
  await documents.write([
    notebook('Goals', { orderBy: 'index', limit: 3 }),
    notebook('Coach', { staff: true, index: 1 }),
    notebook('k7Wq', training),
  ]);
  const anna = await person('member', { at: '#/mynotecollections' });
  // Coach belongs to staff and holds nothing for this member yet, so it isn't listed. It appears
  // further down, after staff have written a note in it.
  await anna.seeNoMore('Coach');
  await anna.tap('Goals');
  for (const title of ['Run', 'Swim']) {
    // The first "Add" opens the empty form, the second one sends it.
    await anna.tap('Add');
    await anna.fill('Title', title);
    await anna.tap('Add');
    await anna.isAt('#/mynotes/Goals');
    await anna.see(title);
  }
  await anna.tap('Add');
  await anna.see('Title');
  // Sending without a title keeps the form open with a message, and the same form is then filled
  // in.
  await anna.tap('Add');
  await anna.see('There is nothing in it yet');
  await anna.fill('Title', 'Climb');
  await anna.tap('Images');
  const chooser = anna.page.waitForEvent('filechooser');
  await anna.tap('Device');
  await (await chooser).setFiles({ name: 'wall.svg', mimeType: 'image/svg+xml', buffer: picture });
  await anna.see('Image: 1');
  await anna.tap('Add');
  await anna.isAt('#/mynotes/Goals');
  await anna.see('Climb');
  // Run, Swim and Climb make three, which is the limit of this notebook, so a message comes
  // instead of the form.
  await anna.tap('Add');
  await anna.see('You can only add 3 notes');
  await anna.tap('OK');

  await anna.tap('Options');
  await anna.tap('Reorder');
  // The place is part of the button's name, so the handle of a note is called differently after
  // each move. Climb goes from 3 to 2 and then to 1.
  const handle = (place: number) => anna.page.getByRole('button', { name: `Move note ${place} of 3` });
  await handle(3).press('ArrowUp');
  // It keeps the focus when the lines have changed places
  await handle(2).and(anna.page.locator(':focus')).press('ArrowUp');
  await anna.tap('Save');
  await anna.seeNoMore('Reorder');
  const { uid } = business.accounts.find('member1@example.com')!;
  const notes = (addedBy: string) =>
    documents.query({
      collection: notesPath(uid),
      where: [{ field: 'addedBy', op: '==', value: addedBy }],
      order: [{ field: 'index', direction: 'asc' }],
    });
  // The new order is stored as an index that counts from 0, with Climb first.
  assert.deepEqual(
    notes('customer').map(({ title, index, collection }) => [title, index, collection]),
    [
      ['Climb', 0, 'Goals'],
      ['Run', 1, 'Goals'],
      ['Swim', 2, 'Goals'],
    ],
  );
  // The picture was handed over as SVG, and what is served under the stored address is a JPEG.
  assert.equal((await fetch(notes('customer')[0]!['imageUrls'][0])).headers.get('content-type'), 'image/jpeg');

  // `cid` chooses the notebook beforehand, by its id. Sam then changes it to Coach.
  const sam = await person('staff', { at: `#/controls/users/${uid}/add/note;cid=${training.id}`, width: 1280 });
  await sam.see('Training log');
  await sam.tap('Collection');
  await sam.tap('Coach');
  await sam.fill('Title', 'Strong start');
  await sam.tap('Add');
  await anna.open('#/notecollections');
  await anna.tap('Coach');
  await anna.tap('Strong start');
  await anna.tap('Complete');
  await anna.page.getByRole('button', { name: 'Not complete' }).waitFor();
  // Ticking off is all that the member can do with a note from staff: there is no button for other
  // actions.
  assert.equal(await anna.page.getByRole('button', { name: 'Actions' }).filter({ visible: true }).count(), 0);
  assert.partialDeepStrictEqual(notes('staff'), [{ title: 'Strong start', collection: 'Coach', complete: true }]);

  await sam.open('#/note-collection-manager/Goals');
  await sam.tap('Delete');
  // The question counts people and not notes: the three notes in Goals are all from one member.
  await sam.see('1 person has notes in this. Those stay to be read.');
  // The page has a "Delete" of its own, so the button is looked for in the dialog.
  await sam.page.locator('ion-alert').getByRole('button', { name: 'Delete' }).click();
  await anna.open('#/mynotecollections');
  await anna.tap('All notes');
  await anna.see('Climb');
});

journey('a long notebook goes on to its end, earns, and all of it moves to another or into the archive', async ({ business, person }) => {
  const { documents } = business.business;
  // Each completed note in Diary earns 4 points. Two notes are completed below, which makes 4 and
  // then 8.
  const rule = { ...newRule('earner'), earnerAssetType: 'note collection', selectedAssetId: 'Diary', earns: 4 };
  const program = { ...newRewardProgram(), rewardProgramAssetConfigs: [{ ...rule, ui: 'toast', uiMessage: 'Four more!' }] };
  await documents.write([
    notebook('Diary', { limit: null, orderBy: 'addedAt' }),
    notebook('Old', {}),
    notebook('Coach', { staff: true }),
    { type: 'set', path: `${programsPath}/points`, data: program },
  ]);
  const anna = await person('member', { at: '#/mynotes/Diary', width: 1280 });
  await anna.see('None');
  const { uid } = business.accounts.find('member1@example.com')!;
  // Each note has a day of its own, so sorting by `addedAt` is clear. Day 0 of January is 31
  // December 2029.
  const days = Array.from({ length: 25 }, (_, day) =>
    newNote({ id: `${day}`, title: `Day ${day}`, collection: 'Diary', addedAt: new Date(2030, 0, day) }),
  );
  await documents.write(days.map((note) => ({ type: 'set', path: `${notesPath(uid)}/${note.id}`, data: note })));
  await anna.see('Day 0');
  await anna.tap('Complete');
  await anna.see('Four more!');
  assert.equal(documents.read(balancesPath(uid))?.['points'], 4);
  await anna.page.getByText('Day 1', { exact: true }).click();
  await anna.tap('Complete');
  // The balance is polled here, since this time no message is awaited that would tell when the
  // points are booked.
  await until(() => documents.read(balancesPath(uid))?.['points'] === 8);
  await anna.page.goBack();
  const rows = anna.page.locator('app-list-row');
  // The list loads more as its end comes into view, so the last row is scrolled to until all 25
  // are there.
  while ((await rows.count()) < 25) await rows.last().scrollIntoViewIfNeeded();

  await anna.tap('Options');
  await anna.tap('Move all');
  await anna.see('Old');
  // A member can't move notes into a notebook of staff. "Old" is awaited first, so the choices are
  // there when this one is counted.
  assert.equal(await anna.page.getByRole('radio', { name: 'Coach' }).count(), 0);
  await anna.tap('Old');
  await anna.tap('Move');
  await anna.see('None');
  await anna.open('#/mynotes/Old');
  await anna.see('Day 24');
  await anna.tap('Options');
  await anna.tap('Archive all');
  await anna.tap('Archive');
  await anna.see('None');
  await anna.tap('Options');
  await anna.tap('Archived');
  await anna.isAt('#/mynotes/Old/archived');
  await anna.see(/^Archived: /);
  const moved = documents.query({ collection: notesPath(uid), where: [{ field: 'collection', op: '==', value: 'Old' }], order: [] });
  // Archiving sets a mark on the note and leaves `collection` as it is, so all 25 are still found
  // under Old.
  assert.equal(moved.filter(({ archived }) => archived).length, 25);
});

journey('of all notes, only those whose notebook is gone move to another one', async ({ business, person }) => {
  const { documents } = business.business;
  // Goals is open to the member, Closed asks for a group, and Turned has become a notebook of
  // staff. Deleted, used below, never gets a record.
  await documents.write([notebook('Goals', {}), notebook('Closed', { requiredGroups: ['gold'] }), notebook('Turned', { staff: true })]);
  const anna = await person('member', { at: '#/mynotecollections' });
  const { uid } = business.accounts.find('member1@example.com')!;
  const write = (...books: (string | null)[]) =>
    documents.write(
      books.map((collection) => {
        // The id tells the notebook: `in-Goals`, or `in-null` for a note without one.
        const id = `in-${collection}`;
        return { type: 'set', path: `${notesPath(uid)}/${id}`, data: newNote({ id, title: id, collection }) };
      }),
    );
  await write('Goals', 'Turned');
  await anna.tap('All notes');
  await anna.see('in-Turned');
  await write('Closed', 'Deleted', null);
  await anna.see('in-Deleted');
  await anna.tap('Options');
  await anna.tap('Move all');
  // The two are the notes in Deleted, which has no record, and in Turned, which now belongs to
  // staff. The one in Closed isn't counted, because its notebook still exists, nor is the one that
  // never had any.
  await anna.see(/^2 notes have no notebook any more/);
  await anna.tap('Goals');
  await anna.tap('Move');
  const moved = () =>
    documents.query({ collection: notesPath(uid), where: [{ field: 'collection', op: '==', value: 'Goals' }], order: [] });
  // One note is in Goals from the start, so more than one means that the move has arrived.
  await until(() => moved().length > 1);
  assert.deepEqual(moved().map(({ id }) => id), ['in-Deleted', 'in-Goals', 'in-Turned']); // prettier-ignore
  await anna.page.getByRole('button', { name: 'Options' }).filter({ visible: true }).waitFor({ state: 'detached' });
});

journey('after her membership a member reads what she wrote, and ends what goes on', async ({ business, person }) => {
  const { documents } = business.business;
  // Anna isn't in this group, so whatever carries it is closed to her for new entries.
  const gold = { requiredGroups: ['gold'] };
  const mood = { ...newField('mood'), name: 'Mood', type: 'input_text' as const };
  const kept = {
    ...newForm(),
    ...gold,
    object: true,
    object_type: 'user' as const,
    object_limit: 1,
    object_heading_property: 'mood',
    items: [mood],
  };
  const anna = await person('member', { at: '#/mynotecollections' });
  const { uid } = business.accounts.find('member1@example.com')!;
  const note = newNote({ id: 'first', title: 'Slept well', collection: 'Diary' });
  // Due in an hour, so the reminder is still ahead while the journey runs.
  const reminder = newReminder({
    uid,
    time: new Date(Date.now() + 3600_000),
    noteTemplate: newNote({ title: 'How was it', collection: 'Diary' }),
  });
  await documents.write([
    notebook('Diary', gold),
    notebook('Goals', {}),
    ...['moods', 'others'].map((id) => ({ type: 'set', path: `${formsPath}/${id}`, data: { ...kept, id, name: id } }) as const),
    { type: 'set', path: `users/${uid}/custom/user/moods/today`, data: { mood: 'Calm', index: 1 } },
    { type: 'set', path: `${notesPath(uid)}/first`, data: note },
    { type: 'set', path: `${remindersPath(uid)}/later`, data: reminder },
  ]);
  await anna.see('Goals');
  await anna.seeNoMore('Diary');
  await anna.tap('All notes');
  await anna.see('Slept well');
  // The notebook is no longer listed, but its address still opens and shows her own note.
  await anna.open('#/mynotes/Diary');
  await anna.see('Slept well');
  // The page before has the button
  await anna.page.getByRole('button', { name: 'Add' }).filter({ visible: true }).waitFor({ state: 'detached' });

  await anna.open('#/objects');
  await anna.tap('moods');
  await anna.tap('Calm');
  // The entry opens as something to read, although the form itself is for the group.
  await anna.isAt('#/myforms/form-submission-detail?id=today&fid=moods');
  await anna.open('#/objects');
  await anna.see('moods');
  await anna.seeNoMore('others');

  await anna.open('#/myreminders');
  await anna.tap('Note: How was it');
  await anna.tap('Delete');
  // The first tap asks, the second one confirms.
  await anna.tap('Delete');
  await anna.seeNoMore('Note: How was it');
  assert.equal(documents.read(`${remindersPath(uid)}/later`), null);
});
