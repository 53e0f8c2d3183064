/*
 * Has staff build sequences in the editor and then checks them as stored and, in two of the
 * journeys, as a member or guest meets them. The first journey goes from a new collection to a
 * completed run. The second opens the editor repeatedly to see that no draft carries over, and the
 * third adds slides and an analysis to a sequence written beforehand. The checks read stored
 * records directly, past the pages.
 */
import assert from 'node:assert/strict';
import type { Data } from '#domain/documents';
import { newMenuEntry } from '#domain/menu';
import { segmentsPath } from '#domain/segments';
import { newInterval, newSequence, newSequenceGroup } from '#domain/sequences';
import { journey } from './browser.ts';
import { type OpenBusiness, until } from './person.ts';

const stored = ({ business }: OpenBusiness, collection: string): Data[] => business.documents.query({ collection, where: [], order: [] });

journey('staff compose a sequence by duplicating and reordering, and a member plays it', async ({ business, person }) => {
  const anna = await person('staff', { at: '#/timer-group-manager' });
  await anna.tap('Add');
  await anna.fill('Name', 'Workouts');
  await anna.tap('Add');
  await anna.see('Saved collection');
  await anna.tap('Add');
  await anna.see('Intervals');
  await anna.fill('Name', 'Circuit');

  await anna.tap('Intervals');
  await anna.tap('Add Interval');
  await anna.fill('Name', 'Work');
  await anna.fill('Time (s)', '1');
  await anna.tap('Message display');
  await anna.tap('Toast');
  await anna.fill('Toast message', 'Go!');
  await anna.tap('Start sound');
  await anna.tap('Select glass_done');
  await anna.see('glass_done');
  await anna.tap('Add');
  await anna.see('timer -- 1');

  await anna.tap('Reorder and duplicate Intervals');
  await anna.tap('Duplicate Interval 1');
  await anna.tap('Duplicate Interval 2');
  // nth counts from zero, so this is the third interval, the last copy. The match is exact because
  // Workouts, the collection's name, contains Work too.
  await anna.page.getByText('Work', { exact: true }).nth(2).click();
  await anna.fill('Name', 'Rest');
  await anna.fill('Link', '/rewards');
  await anna.tap('Done');
  await anna.see('timer -- 1, page: /rewards');
  // Moves Rest up one place: Work, Work, Rest becomes Work, Rest, Work.
  await anna.page.getByRole('button', { name: /^Move Interval 3/ }).press('ArrowUp');

  await anna.tap('Settings');
  await anna.fill('New segment', 'Finishers');
  await anna.fill('Completion message', 'Well done!');
  await anna.tap('Add');
  await anna.see('Added sequence');
  await anna.seeNoMore('New segment');
  // Takes the first record of each collection, which is the right one as long as this journey's
  // are the only ones.
  const [[group], [sequence], [segment]] = ['sequenceGroups', 'sequences', segmentsPath].map((path) => stored(business, path));
  assert.deepEqual([sequence!['groupId'], sequence!['addToGroup']], [group!['id'], segment!['id']]);
  assert.deepEqual([segment!['name'], segment!['description']], ['Finishers', 'Group to manage users who complete a sequence. (Circuit)']);
  // Rest was copied from Work, so it keeps the sound and the toast and differs in name and link.
  // The null routes around it show that editing one copy leaves the others alone.
  assert.deepEqual(
    sequence!['intervals'].map(({ name, sound, toastMessage, onStartRoute }: Data) => [name, sound, toastMessage, onStartRoute]),
    [
      ['Work', 'glass_done', 'Go!', null],
      ['Rest', 'glass_done', 'Go!', '/rewards'],
      ['Work', 'glass_done', 'Go!', null],
    ],
  );

  const tim = await person('member', { at: '#/sequencegroups' });
  await tim.tap('Workouts');
  // Three intervals of 1 second each.
  await tim.see('3 intervals, 3 seconds');
  await tim.tap('Circuit');
  await tim.tap('Play');
  await tim.see('Go!');
  // The second interval opens this page by itself as it starts, so the third one and the
  // completion have to go on away from the sequence.
  await tim.isAt('#/rewards');
  await tim.see('Well done!');
  await tim.tap('Ok');
  const { uid } = business.accounts.find('member2@example.com')!;
  // The message on the page doesn't prove that anything is stored yet, so the membership and the
  // completion are waited for.
  await until(() => !!business.business.documents.read(`users/${uid}/groups/${segment!['id']}`));
  await until(() => stored(business, `users/${uid}/sequenceCompletions`).length > 0);
  assert.equal(stored(business, `users/${uid}/sequenceCompletions`).length, 1);
});

journey('a segment that staff have named for a sequence isn’t given to the next one', async ({ business, person }) => {
  const { documents } = business.business;
  const entry = (title: string, route: string) => ({ ...newMenuEntry([]), title, route });
  const pages = [entry('Another sequence', '/timer-manager/add'), entry('Where', '/location')];
  await documents.write([{ type: 'merge', path: 'theme/theme', data: { pages } }]);
  // What is opened by the menu lies over the pages before
  const sam = await person('staff', { at: '#/profile', width: 1280 });
  // Checks that the field is empty before typing, which is where a name left from the round before
  // would show.
  const write = async (name: string) => {
    await sam.tap('Another sequence');
    await sam.tap('Settings');
    await sam.shows('New segment', '');
    await sam.fill('New segment', name);
  };
  // This draft is left without being added, so the first round looks for leftovers of an abandoned
  // sequence and the second for those of a saved one.
  await write('Finishers');
  for (const name of ['Morning', 'Evening']) {
    await sam.tap('Where');
    await sam.isAt('#/location');
    await write(name);
    await sam.tap('Details');
    await sam.fill('Name', name);
    await sam.tap('Add');
    await sam.see('Added sequence');
  }
  // Pairs each sequence with the name of the segment it points to. Both were given the same name,
  // so a mixed-up or reused segment shows as an unequal pair.
  const named = stored(business, 'sequences').map(({ name, addToGroup }) => [
    name,
    documents.read(`${segmentsPath}/${addToGroup}`)?.['name'],
  ]);
  assert.deepEqual(named.toSorted(), [['Evening', 'Evening'], ['Morning', 'Morning']]); // prettier-ignore
});

journey('staff put buttons on the first slide of a sequence, and offer analyses of its runs', async ({ business, person }) => {
  const interval = { ...newInterval('a'), name: 'Plank', length: 60 };
  // Hidden asks for a group that the guest isn't in. Plank beside it proves that the list has
  // loaded before Hidden is looked for.
  await business.business.documents.write([
    { type: 'set', path: 'sequenceGroups/core', data: { ...newSequenceGroup(), id: 'core', name: 'core' } },
    { type: 'set', path: 'sequences/plank', data: { ...newSequence(), name: 'Plank', groupId: 'core', intervals: [interval] } },
    { type: 'set', path: 'sequences/secret', data: { ...newSequence(), name: 'Hidden', groupId: 'core', requiredGroups: ['vip'] } },
  ]);
  const anna = await person('staff', { at: '#/timer-manager/plank', width: 1280 });
  await anna.tap('Display');
  await anna.page.getByRole('button', { name: /^Display/ }).click();
  await anna.tap('Slides');
  await anna.fill('Start sequence CTA', 'Hold it');
  await anna.tap('Elements');
  await anna.tap('Add Element');
  await anna.fill('Heading', 'Our rewards');
  await anna.fill('Link', '/rewards');
  await anna.tap('Add');
  await anna.tap('Analysis');
  await anna.tap('Add Analysis');
  await anna.fill('Address', '/chart?heading=Minutes');
  await anna.tap('Add');
  // The name shown comes from the heading in the address.
  await anna.see('Minutes');
  await anna.tap('Save');
  await anna.see('Saved sequence');
  assert.deepEqual(business.business.documents.read('sequences/plank')!['analysisUrls'], ['/chart?heading=Minutes']);

  const tim = await person('guest', { at: '#/sequencegroups/core' });
  await tim.see('Plank');
  await tim.seeNoMore('Hidden');
  await tim.tap('Plank');
  await tim.see('Hold it');
  await tim.tap('Our rewards');
  await tim.isAt('#/rewards');
});
