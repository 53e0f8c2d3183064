/*
 * Plays staff and members in browser pages against one test business, and checks both what the
 * pages show and what ends up stored. A journey writes its records straight into the documents,
 * then opens a page for each person and taps through it. Being in a segment means having a
 * document under the user's groups with the segment's id, so the checks read those paths. Pages
 * opened early stay open while others act, so the order of steps is part of what is tested.
 */
import assert from 'node:assert/strict';
import { autoprocessorsPath, newAutoprocessor, newProcessTemplate } from '#domain/automations';
import { newContentContainer } from '#domain/content';
import { features } from '#domain/collections';
import { remindersPath } from '#domain/reminders';
import { newSegment, newSegmentCollection, segmentsPath } from '#domain/segments';
import { journey } from './browser.ts';

/**
 * The id comes after the spread, so it replaces an id in the data: a path that ends in groups/new
 * gives the id new.
 */
const put = (path: string, data: object) => ({ type: 'set', path, data: { ...data, id: path.split('/').at(-1) } }) as const;
const collection = features.segments.collections.path;

journey('staff make a segment, take people into it, and show them what others do not see', async ({ business, person }) => {
  const { documents } = business.business;
  await documents.write([
    put(`${collection}/levels`, { ...newSegmentCollection(), name: 'Levels' }),
    put(`${segmentsPath}/new`, newSegment({ name: 'Newcomers', collection: 'levels', index: -1 })),
    put('contentContainers/early', { ...newContentContainer(), title: 'Early classes' }),
    put('contentContainers/news', { ...newContentContainer(), title: 'News' }),
  ]);
  // Both members have the list open before staff restrict anything, so what they see has to change
  // on open pages. Anna comes first, which makes hers the account whose uid is fetched below.
  const [anna, ben] = [await person('member', { at: '#/contentcontainers' }), await person('member', { at: '#/contentcontainers' })];
  const { uid } = await business.signIn({ email: 'member1@example.com', password: 'secret' });
  await documents.write([
    { type: 'merge', path: `users/${uid}`, data: { firstName: 'anna', lastName: 'bell' } },
    put(`users/${uid}/groups/new`, { name: 'Newcomers', type: 'group' }),
  ]);

  const sam = await person('staff', { at: '#/usergroups/manager?collectionId=levels', width: 1280 });
  await sam.tap('Add');
  // The stored name is Newcomers with a capital, so the warning has to come up in spite of the
  // difference in case.
  await sam.fill('Name', 'newcomers');
  await sam.page.getByRole('img', { name: /already exists in your custom user groups/ }).waitFor();
  await sam.fill('Name', 'Regulars');
  await sam.tap('Add');
  await sam.see('Added segment');
  await sam.tap('Implement');
  await sam.tap('Only shows');
  await sam.tap('Only show Early classes');
  await sam.tap('Add');
  await sam.see('only accessible to "Regulars" group members.');
  // The page made up the id of the new segment, so it is read back from the restriction. The
  // deletion further down needs it.
  const [regulars] = documents.read('contentContainers/early')!['requiredGroups'];
  await ben.seeNoMore('Early classes');
  await anna.seeNoMore('Early classes');

  // Pat opens Anna's entry before Sam moves her and leaves it open, so that it is out of date when
  // Pat taps Move later on.
  const pat = await person('staff', { at: '#/user-group-collection-manager/members/levels', width: 1280 });
  await pat.tap('Anna Bell');
  await sam.open('#/user-group-collection-manager/members/levels');
  await sam.tap('Anna Bell');
  await sam.tap('Move to the next segment');
  await anna.see('Early classes');
  // A count doesn't wait. Seeing News first proves that Ben's list is there, so zero can't just
  // mean that nothing has loaded.
  await ben.see('News');
  assert.equal(await ben.page.getByText('Early classes').count(), 0);
  assert.equal(documents.read(`users/${uid}/groups/new`), null);

  // Anna's membership vanishes behind Pat's open page. The move must then be refused, and must not
  // write the membership anew.
  await documents.write([{ type: 'delete', path: `users/${uid}/groups/${regulars}` }]);
  await pat.tap('Move to the next segment');
  await pat.see('This person has left the segment meanwhile.');
  await pat.expectProblem(/has left the segment/);
  assert.equal(documents.read(`users/${uid}/groups/${regulars}`), null);
});

journey('a member joins an open segment, which takes the place of another, and leaves it again', async ({ business, person }) => {
  const { documents } = business.business;
  await documents.write([
    put(`${collection}/mood`, { ...newSegmentCollection(), name: 'Mood', singleSegmentOnly: true }),
    put(`${segmentsPath}/calm`, newSegment({ name: 'Calm', collection: 'mood', allowSelfAdd: true })),
    put(`${segmentsPath}/lively`, newSegment({ name: 'Lively', collection: 'mood', allowSelfAdd: true })),
    put(`${segmentsPath}/team`, newSegment({ name: 'Team', showRequestJoin: true })),
    put(`${segmentsPath}/secret`, newSegment({ name: 'Secret', publiclyVisible: false })),
  ]);
  const anna = await person('member', { at: '#/mygroupcollections' });
  const { uid } = await business.signIn({ email: 'member1@example.com', password: 'secret' });
  // Filters a fixed list, so the result has the same order whichever segment was joined first.
  const groups = () => ['calm', 'lively'].filter((id) => documents.read(`users/${uid}/groups/${id}`));

  await anna.tap('Mood');
  await anna.tap('Calm');
  await anna.tap('Join');
  await anna.see('Added to Calm');
  await anna.open('#/group/lively');
  await anna.tap('Join');
  await anna.see('Added to Lively');
  // Mood allows a single segment, so joining Lively has removed Calm without a tap on Leave.
  assert.deepEqual(groups(), ['lively']);
  await anna.tap('Leave');
  await anna.see('Removed from Lively');
  assert.deepEqual(groups(), []);

  await anna.open('#/mygroups');
  await anna.see('Team');
  assert.equal(await anna.page.getByText('Secret').count(), 0);
  await anna.tap('Team');
  await anna.tap('Request');
  await anna.tap('Send');
  await anna.see('Sent join request for: Team');
  const [message] = documents.query({ collection: `users/${uid}/support`, where: [], order: [] });
  assert.equal(message!['messageContent'], 'Please consider adding me to "Team"');
});

journey('staff give a segment a lower price, and take back what they restricted for it alone', async ({ business, person }) => {
  const { documents } = business.business;
  const [anna, ben] = [await business.member(), await business.member()];
  // Mat is restricted to two groups, so taking Regulars away still leaves a restriction, and one
  // other group for the page to count.
  await documents.write([
    put(`${segmentsPath}/regulars`, newSegment({ name: 'Regulars' })),
    put(`users/${anna.uid}/groups/regulars`, { name: 'Regulars', type: 'group' }),
    put('products/mat', { title: 'Mat', price: 20, basePrice: 20, requiredGroups: ['team', 'regulars'] }),
    put('forms/forms/forms/health', { name: 'Health' }),
  ]);
  // Asks the server as the given member. An answer without a code becomes undefined, which Ben,
  // who is in no segment, must get beside Anna's 5.
  const saved = async (who: typeof anna) =>
    (await business.call('stripeExpressApp/discounts/automatic', { kind: 'product', id: 'mat' }, who)).body.code?.fixedDiscount;

  const sam = await person('staff', { at: '#/usergroups/manager/regulars' });
  await sam.tap('Implement');
  await sam.tap('Discounts');
  await sam.tap('Add discount for Mat');
  await sam.tap('Type');
  await sam.tap('Fixed');
  await sam.fill('Amount ($)', '5');
  await sam.tap('Add');
  await sam.see('1 exclusive discounts');
  assert.deepEqual([await saved(anna), await saved(ben)], [5, undefined]);

  await sam.tap('Only shows');
  await sam.tap('Remove restriction of Mat');
  await sam.see('not accessible to "Regulars" group members, only to 1 other group.');
  assert.deepEqual(documents.read('products/mat')!['requiredGroups'], ['team']);

  // Forms hides the product here; the second tap on it, made under Discounts, has to bring it
  // back.
  await sam.tap('Forms');
  await sam.seeNoMore('Mat (Product)');
  await sam.tap('Discounts');
  await sam.tap('Forms');
  await sam.see('Mat (Product)');
});

journey('whoever deletes the accounts of a segment reads whose and how many, and types the password', async ({ business, person }) => {
  const members = [await business.member(), await business.member()];
  await business.documents.write([
    put(`${segmentsPath}/trial`, newSegment({ name: 'trial week' })),
    ...members.map(({ uid }) => put(`users/${uid}/groups/trial`, { name: 'trial week', type: 'group' })),
  ]);
  const left = () => members.filter(({ uid }) => business.accounts.byId(uid)).length;
  const sam = await person('staff', { at: '#/usergroups/manager/members/trial' });
  await sam.tap('Delete users');
  await sam.see(/trial week segment: 2 accounts/i);
  await sam.tap('Delete 2 accounts');
  await sam.fill('Password', 'a guess');
  await sam.tap('Continue');
  await sam.see("That password isn't right");
  await sam.expectProblem(/403/);
  assert.equal(left(), 2);
  await sam.fill('Password', 'secret');
  await sam.tap('Continue');
  // Arriving at the controls marks the end of the deletion; counting sooner could find accounts
  // still there.
  await sam.isAt('#/controls');
  assert.equal(left(), 0);
});

journey('an automation cut off while it starts for a segment reaches the others next time', async ({ business, person }) => {
  const { documents } = business;
  const members = [await business.member(), await business.member(), await business.member()];
  const processTemplates = [newProcessTemplate({ type: 'push', title: 'Hello', minsFromTrigger: 60 })];
  await documents.write([
    put(`${segmentsPath}/trial`, newSegment({ name: 'trial week' })),
    put(`${autoprocessorsPath}/care`, newAutoprocessor({ name: 'Care', processTemplates })),
    ...members.map(({ uid }) => put(`users/${uid}/groups/trial`, { name: 'trial week', type: 'group' })),
  ]);
  // Counts the reminders of each member, sorted so that it doesn't matter whose call came first.
  const steps = () => members.map(({ uid }) => documents.paths({ collection: remindersPath(uid), where: [], order: [] }).length).sort();
  const sam = await person('staff', { at: '#/usergroups/manager/members/trial' });
  const start = async () => {
    await sam.tap('Add processor');
    await sam.tap('Care');
    await sam.tap('Add');
  };
  let calls = 0;
  // Call 1 goes through whole, call 2 reaches the server but loses its answer, and later calls
  // don't get there. So two members have a reminder though the page has heard of one: sorted, that
  // is 0, 1, 1.
  await sam.page.route('**/stripeExpressApp/autoprocess', async (route) => {
    calls++;
    if (calls === 1) return route.continue();
    // The second comes through, and only its answer is lost
    if (calls === 2) await route.fetch();
    return route.abort();
  });
  await start();
  await sam.see('2 of 3');
  for (let problem = 0; problem < 6; problem++) await sam.expectProblem(/ERR_FAILED|No connection/);
  assert.deepEqual(steps(), [0, 1, 1]);
  await sam.tap('OK');
  // The counter is past 2 by now, so with the route still in place the second start would be
  // aborted from its first call.
  await sam.page.unroute('**/stripeExpressApp/autoprocess');
  await sam.page.reload();
  await start();
  await sam.see('Added process to all users in group');
  // The third member is reached, and the two who had a reminder don't get another, not even the
  // one whose answer was lost.
  assert.deepEqual(steps(), [1, 1, 1]);
});
