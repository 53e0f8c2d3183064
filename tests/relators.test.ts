/*
 * Tests records that several people share, with a browser for each person and the stored documents
 * as the second witness. `furnish` sets up one kind of record, the family, with a form about
 * itself, a form for tasks and two levels of permission, "sees" and "keeps". A family's document
 * lists the user ids that hold each level, and the journeys change these lists through the page or
 * directly. They then check that other people's open pages follow without a reload.
 */
import assert from 'node:assert/strict';
import { newField, newForm } from '#domain/forms/form';
import { newAssignment, newPermission, newRelator } from '#domain/relators';
import { journey } from './browser.ts';
import type { OpenBusiness, Person } from './person.ts';

/**
 * The id is the last part of the path, so "relators/family" gets "family". It is spread last and
 * therefore wins over an id in `data`.
 */
const put = (path: string, data: object) => ({ type: 'set', path, data: { ...data, id: path.split('/').at(-1) } }) as const;
/**
 * One text field for each name. The answers turn up in the record under the name in lower case,
 * "City" as `city`.
 */
const asks = (...names: string[]) => names.map((name) => ({ ...newField(name), name, type: 'input_text' }));

/** Families, who keep something about themselves and their tasks. */
async function furnish({ documents }: OpenBusiness['business']) {
  const all = ['base', 'task', 'members', 'assignments'];
  // "keeps" is given everything but reading, which is set on "sees" alone. Somebody who is to read
  // and change a family needs both.
  const keeps = { ...newPermission('keeps'), name: 'keeps', createForms: all, updateForms: all, deleteForms: all };
  // The records refer to each other by id: the family names "base" as its own form, and the task
  // form names "family" as where it belongs. Changing one id means changing the other side, too.
  await documents.write([
    put('forms/forms/forms/base', {
      ...newForm(),
      name: 'About us',
      subordinate: true,
      object_heading_property: 'name',
      items: asks('Name', 'City'),
    }),
    put('forms/forms/forms/task', {
      ...newForm(),
      name: 'Task',
      object: true,
      object_type: 'relator',
      object_relevant_relator_id: 'family',
      object_heading_property: 'what',
      items: asks('What'),
    }),
    put('relators/family', {
      ...newRelator(),
      name: 'Family',
      baseFormId: 'base',
      whoCanCreate: 'anyone',
      permissions: [{ ...newPermission('sees'), name: 'sees', readForms: all }, keeps],
      assignments: [{ ...newAssignment('does'), name: 'Does it' }],
    }),
  ]);
}

/** Adds a task and assigns it to somebody else. */
async function addTask(person: Person, what: string, to: string) {
  // Expects the person to be on the family's page and brings them back there, so that calls can
  // follow each other.
  await person.tap('Task');
  await person.tap('Add');
  await person.fill('What', what);
  // Pages further back may still be in the document with a button of the same kind; only the
  // visible one is meant.
  await person.page.locator('app-form-cta ion-button').filter({ visible: true }).click();
  await person.tap(what);
  await person.tap('Assignments');
  await person.see('Does it');
  await person.tap('Edit');
  await person.tap('Add Does it');
  await person.tap(to);
  await person.tap('Save');
  await person.see('Saved');
  await person.tap('Close');
  await person.tap('Back');
}

journey('a family keeps its tasks together, and whoever is taken off it sees nothing more', async ({ business, person }) => {
  const { accounts, documents } = business.business;
  await furnish(business.business);
  // Finds the account by the order in which members were opened, so it can run only after `person`
  // has made that member. The names are stored in lower case and shown as "Mia Bell".
  const called = async (place: number, firstName: string) => {
    const { uid } = accounts.find(`member${place}@example.com`)!;
    await documents.write([{ type: 'merge', path: `users/${uid}`, data: { firstName, lastName: 'bell' } }]);
    return uid;
  };
  const mia = await person('member', { at: '#/relators' });
  const her = await called(1, 'mia');
  const ben = await person('member', { at: '#/relators/family', width: 1280 });
  const his = await called(2, 'ben');
  business.business.db.exec('UPDATE accounts SET email_verified = 1');
  await ben.see('None');

  await mia.tap('Family');
  await mia.tap('Add');
  await mia.fill('Name', 'The Bells');
  await mia.keeps('typed', 'The Bells');
  // What was typed but not saved has to survive a reload. The loop below looks every 20 ms until
  // the field has its text back.
  await mia.page.reload();
  while ((await (await mia.field('Name')).inputValue()) !== 'The Bells') await mia.page.waitForTimeout(20);
  await mia.tap('Back');
  await mia.see('Not saved yet');
  await mia.tap('Stay');
  await mia.tap('Save');
  // Anchored at both ends, so that a longer text with this word in it doesn't count.
  await mia.see(/^Saved$/);
  const [family] = documents.query({ collection: 'relators/family/implementations', where: [], order: [] });
  const address = `#/relators/family/${family!['id']}`;
  // Turns the page's address into the document's path: "#/relators/family/x" loses "#/" and
  // becomes "relators/family/implementations/x". It reads again at each call.
  const stored = () => documents.read(address.slice(2).replace('family/', 'family/implementations/'))!;
  // Whoever creates a family holds both of its levels from the start.
  assert.partialDeepStrictEqual(stored(), { name: 'The Bells', parent: null, sees: [her], keeps: [her] });

  await mia.tap('Members');
  // Both levels are picked before adding, so that one invitation puts Ben on both lists.
  await mia.tap('sees');
  await mia.tap('keeps');
  await mia.tap('Edit');
  await mia.tap('Add');
  await mia.fill('email', 'member2@example.com');
  await mia.tap('OK');
  await mia.see('Added user');
  assert.deepEqual([stored()['sees'], stored()['keeps']], Array(2).fill([her, his]));
  // Ben's page said "None" before. The family appears there without a reload.
  await ben.tap('The Bells');

  await addTask(mia, 'Water the garden', 'Ben Bell');
  await addTask(ben, 'Feed the cat', 'Mia Bell');
  // `own` is the task that was assigned to this person, `others` the one they gave away. Both are
  // reachable at first; choosing "Does it" must leave only their own.
  for (const [who, own, others] of [
    [mia, 'Feed the cat', 'Water the garden'],
    [ben, 'Water the garden', 'Feed the cat'],
  ] as const) {
    await who.open('#/relator/assignments');
    await who.see(others);
    await who.tap('Select assignment');
    await who.tap('Does it');
    await who.seeNoMore(others);
    await who.tap(own);
    await who.see('What');
    await who.open(address);
  }

  // Both at the same time, each something else
  for (const who of [mia, ben]) {
    // Both forms are open before either is saved, which is what makes the two edits collide.
    await who.tap('About us');
    await who.tap('Edit');
  }
  await mia.fill('City', 'Perth');
  await ben.fill('Name', 'The loud Bells');
  await ben.tap('Save');
  // Ben's new name reaches Mia's open form while her unsaved "Perth" stays. If her form kept the
  // old name, her save would undo his.
  await mia.see('The loud Bells');
  assert.equal(await (await mia.field('City')).inputValue(), 'Perth');
  await mia.tap('Save');
  await mia.see('Saved');
  assert.partialDeepStrictEqual(stored(), { name: 'The loud Bells', city: 'Perth' });
  await ben.see('Perth');
  await ben.tap('Edit');
  await ben.fill('City', '');
  await ben.tap('Save');
  await mia.seeNoMore('Perth');
  // An emptied field is stored as an empty string; the old "Perth" must not survive.
  assert.equal(stored()['city'], '');

  await mia.tap('Members');
  await mia.tap('Edit');
  await mia.tap('Remove Ben Bell');
  await mia.see('Deleted user');
  // After the first removal Ben can still read the family. He is shut out when he is removed again
  // with the other levels tapped.
  await ben.see('The loud Bells');
  await mia.tap('Stop editing');
  await mia.tap('sees');
  await mia.tap('keeps');
  await mia.tap('Edit');
  await mia.tap('Remove Ben Bell');
  await ben.see("This isn't shared with you");
  // The message alone isn't enough: no name or task may be left on the page he already had open.
  assert.doesNotMatch(await ben.page.locator('body').innerText(), /Bells|Task/);
  await ben.open('#/relators/family');
  await ben.see('None');
  await mia.tap('Remove Mia Bell');
  // The last person who keeps a family can't be taken off it, so the list still holds Mia
  // afterwards.
  await mia.see('Nobody else is “keeps” here.');
  await mia.tap('Cancel');
  assert.deepEqual(stored()['keeps'], [her]);

  // What somebody was about to change goes, too
  const invite = {
    type: 'merge',
    path: `relators/family/implementations/${family!['id']}`,
    data: { sees: [her, his], keeps: [her, his] },
  } as const;
  // Puts Ben back directly in the documents, to take him off again while he has a task's form
  // open.
  await documents.write([invite]);
  // Tasks lie in a collection below their family. Either of the two will do, since the field is
  // compared with this task's own text.
  const [task] = documents.query({ collection: `${invite.path}/task`, where: [], order: [] });
  await ben.open(`#/objects/task/${task!['id']}?riid=${family!['id']}`);
  const what = await ben.field('What');
  assert.equal(await what.inputValue(), task!['what']);
  await documents.write([{ ...invite, data: { sees: [her], keeps: [her] } }]);
  await ben.see('It is only for some people');
  // The locator searches again at each use, so a count of 0 means that the field has left the
  // page.
  assert.equal(await what.count(), 0);
  const guest = await person('guest', { at: address });
  await guest.see('For those who share it');
});

journey('staff read of a new level that it allows nothing, until they choose something', async ({ person }) => {
  const sam = await person('staff', { at: '#/relator/add' });
  await sam.tap('Members');
  await sam.tap('Add Permission');
  // The warning stands for as long as the new level allows nothing; viewing assignments is enough
  // to make it go.
  await sam.see(/^Whoever has this level can’t see or do anything yet/);
  await sam.tap('View');
  await sam.tap('Assignments');
  await sam.tap('Done');
  await sam.seeNoMore(/^Whoever has this level can’t see or do anything yet/);
});

journey(
  'who was added to a record takes nobody off who may do more, and keeps it when staff delete their level',
  async ({ business, person }) => {
    const { accounts, documents } = business.business;
    await furnish(business.business);
    const family = documents.read('relators/family')!;
    // Relies on the order in which `furnish` lists the levels, "sees" first.
    const [sees, keeps] = family['permissions'];
    // Now "sees" may also take members off, and "keeps" may read by itself, so that moving
    // somebody to "keeps" costs them no access.
    const permissions = [
      { ...sees, deleteForms: ['members'] },
      { ...keeps, readForms: sees.readForms },
    ];
    const ben = await person('member', { at: '#/relators/family' });
    const named = async (email: string, firstName: string) => {
      // Ben's account exists already because his browser is open. Mia and Dan get accounts here
      // without one.
      const uid = accounts.find(email)?.uid ?? (await accounts.create({ email }));
      await documents.write([{ type: 'merge', path: `users/${uid}`, data: { uid, firstName, lastName: 'bell' } }]);
      return uid;
    };
    const [his, hers, dads] = [await named('member1@example.com', 'ben'), await named('mia@x.com', 'mia'), await named('dad@x.com', 'dan')];
    const path = 'relators/family/implementations/bells';
    const shared = () => documents.read(path)!;
    await documents.write([
      { type: 'merge', path: 'relators/family', data: { permissions } },
      put(path, { name: 'The Bells', parent: null, sees: [hers, his, dads], keeps: [hers] }),
    ]);
    await ben.tap('The Bells');
    await ben.tap('Members');
    await ben.tap('Edit');
    await ben.tap('Remove Dan Bell');
    await ben.see('Deleted user');
    // Ben holds only "sees". He may remove Dan, who holds the same, but is offered no button for
    // Mia, who also keeps the family.
    assert.equal(await ben.page.getByRole('button', { name: 'Remove Mia Bell' }).count(), 0);

    const sam = await person('staff', { at: '#/relator/family' });
    await sam.tap('Members');
    await sam.tap('sees');
    // The page behind has one, too
    await sam.see('Edit permission');
    await sam.tap('Delete');
    await sam.see('Editor');
    await sam.tap('Save');
    // With Dan gone, "sees" holds Mia and Ben and "keeps" holds Mia. Only Ben would lose
    // everything with the level, hence one person.
    await sam.see(/^1 person holds only “sees”/);
    await sam.tap('Move');
    await sam.see('Saved relator');
    await documents.settled();
    // Ben is added behind Mia, who was there already and must not be listed twice.
    assert.deepEqual(shared()['keeps'], [hers, his]);
    await ben.see('You are a keeps');
  },
);
