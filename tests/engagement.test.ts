/*
 * Drives the app through two journeys and checks what is stored beside what the screens show. In
 * the first, a staff member builds an engager with one reaction of their own, empties its name and
 * deletes it. The second writes an engager, a config, an interaction and its comments straight to
 * the documents, so that a member and a staff member can react and comment on the same thing in
 * two windows. The steps lean on each other: a count in a button's name, as in "Like, 1", is what
 * the tap before it left behind.
 */
import assert from 'node:assert/strict';
import { engagementsPath, engagersPath, newEngager } from '#domain/engagements';
import { refuse } from '../server/documents/guards.ts';
import { journey } from './browser.ts';
import { type Person, until } from './person.ts';

journey('staff put together what members can say without words', async ({ business, person }) => {
  const { documents } = business.business;
  const engagers = () => documents.query({ collection: engagersPath, where: [], order: [] });
  const sam = await person('staff', { at: '#/controls/tools' });
  await sam.tap('ENGAGERS');
  await sam.see('None');
  await sam.tap('Add');
  // Without a name there is nothing to add yet, so the button has to be there but disabled.
  await sam.page.locator('app-engager-crud').getByRole('button', { name: 'Add', exact: true, disabled: true }).waitFor();
  await sam.fill('Name', 'Cheers');
  await sam.tap('Comments');
  await sam.tap('Reactions');
  await sam.tap('Add Reaction');
  await sam.fill('Name', 'Strong');
  await sam.fill('Emoji', '\u{1F4AA}');
  await sam.tap('Add');
  await sam.tap('Add');
  await sam.see('Added engager');
  const [{ name, comments, reactions }] = engagers() as [ReturnType<typeof newEngager>];
  // The first three come with a new engager, and the added one goes behind them.
  assert.deepEqual([name, comments, reactions.map((reaction) => reaction.name)], ['Cheers', true, ['Like', 'Dislike', 'Haha', 'Strong']]);
  // An engagement keeps only the id of its reaction, so two reactions with one id couldn't be told
  // apart.
  assert.equal(new Set(reactions.map((reaction) => reaction.id)).size, 4);

  await sam.tap('Detail');
  // An engager may lose its name once it exists. The list then calls it "Unnamed", which is tapped
  // below.
  await sam.fill('Name', '');
  await sam.tap('Save');
  await sam.see('Saved engager');
  await sam.open('#/engager/manager');
  await sam.tap('Unnamed');
  await sam.tap('Delete');
  await sam.tap('Delete');
  await sam.see('None');
  assert.deepEqual(engagers(), []);
});

/**
 * The id is the last part of the path and wins over an id in the data: "interactions/m" gets "m".
 */
const put = (path: string, data: object) => ({ type: 'set', path, data: { ...data, id: path.split('/').at(-1) } }) as const;

const shows = ({ page }: Person, reaction: string) => page.getByRole('button', { name: reaction, exact: true }).waitFor();

journey('members react, comment and find it again; staff take away what is out of place', async ({ business, person }) => {
  const { documents } = business.business;
  // Handed out one by one as the new engager asks for ids, so Like, Dislike and Haha have ids that
  // the checks below can name.
  const ids = ['like', 'dislike', 'haha'];
  const author = { senderUid: 'x', senderName: 'ben stone', time: new Date() };
  const said = {
    subjectId: 'm',
    uid: 'x',
    displayName: 'ben stone',
    profileImage: null,
    reactionId: null,
    share: null,
    createdAt: new Date(),
  };
  // From "Number 100" to "Number 144". With the same number of digits, no text is part of another,
  // as "Number 1" would be of "Number 10".
  const numbers = Array.from({ length: 45 }, (_, n) => `Number ${n + 100}`);
  await documents.write([
    put(`${engagersPath}/cheers`, { ...newEngager(() => ids.shift()!), name: 'Cheers', comments: true, share: true }),
    put('interactorConfigs/feed', { displayInput: 'fab-modal', displayItem: 'feed-facebook', engagerId: 'cheers' }),
    put('interactions/m', { interactorId: 'news', interactorConfigId: 'feed', text: 'Summer timetable', ...author }),
    ...numbers.map((comment, n) => put(`${engagementsPath}/c${n}`, { ...said, comment, createdAt: new Date(Date.now() - n * 60_000) })),
  ]);
  const own = (uid: string) => documents.query({ collection: engagementsPath, where: [{ field: 'uid', op: '==', value: uid }], order: [] });
  const reactionsOf = (uid: string) => own(uid).map(({ reactionId }) => reactionId);

  const at = '#/interactor/news/m?interactor-config=feed';
  const anna = await person('member', { at });
  // Gives the uid by which the member's own engagements are found.
  const { uid } = await business.signIn({ email: 'member1@example.com', password: 'secret' });
  const sam = await person('staff', { at, width: 1280 });
  await anna.tap('Share');
  await anna.see('Sharing not available on this device');
  await anna.tap('Like, 0');
  // Seen in the other window, the count shows that the reaction was stored and passed on, so the
  // documents can be read after it.
  await shows(sam, 'Like, 1');
  await anna.tap('Haha, 0');
  await shows(sam, 'Haha, 1');
  // Sorted, since the query asks for no order.
  assert.deepEqual(reactionsOf(uid).sort(), ['haha', 'like']);
  // A second tap takes the reaction back, and the other one stays.
  await anna.tap('Like, 1');
  await shows(sam, 'Like, 0');
  assert.deepEqual(reactionsOf(uid), ['haha']);

  // What can't be stored doesn't stay on the screen
  let closed = true;
  // The guard stays for the rest of the journey, and refuses only while the flag is up.
  documents.guard(`${engagementsPath}/{id}`, () => void (closed && refuse('This is closed.')));
  // One tap would add a reaction and the other take one away. After the refusal both must show
  // their old count again.
  for (const reaction of ['Dislike, 0', 'Haha, 1']) {
    await anna.tap(reaction);
    await anna.see('This is closed.');
    await anna.tap('OK');
    await shows(anna, reaction);
    await anna.expectProblem(/This is closed/);
  }
  closed = false;

  await anna.tap('Comment');
  await anna.see(numbers[0]!);
  assert.equal(await anna.page.getByText(/^Number \d+$/).count(), 20);
  // Newest first, and 20 at a time: these are the last of the first 20, the last of the next 20
  // and the last of all 45. Each must be in view before more are fetched.
  for (const place of [19, 39, 44]) await anna.page.getByText(numbers[place]!).scrollIntoViewIfNeeded();
  await anna.fill('Message', 'A good one ');
  await anna.tap('Send');
  // Compared with the space at its end, which is stored as it was typed.
  await until(() => own(uid).some(({ comment }) => comment === 'A good one '));
  await anna.see('A good one');
  await anna.tap('Close');

  await sam.tap('Comment');
  await sam.see('A good one');
  assert.equal(await sam.page.getByRole('button', { name: 'Edit' }).count(), 0, 'nobody changes what others have said');
  // The newest comment stands first, and that is the member's.
  await sam.page.getByRole('button', { name: 'Delete' }).first().click();
  await sam.see('Delete this comment?');
  await sam.tap('Delete');
  await sam.seeNoMore('A good one');
  await sam.fill('Message', 'A better one');
  await sam.tap('Send');
  // Only the staff member's own comment has this button, so there is just one to tap.
  await sam.tap('Edit');
  await sam.fill('Comment', 'A much better one');
  await sam.tap('Save');
  await sam.see('Edited comment');
  await sam.see('A much better one');

  await anna.open('#/engagement-index');
  await anna.tap('You reacted this');
  await anna.see('Summer timetable');
  await anna.isAt(at);
  // The reaction outlives what it was about. It is still listed, but a tap on it must lead
  // nowhere.
  await documents.write([{ type: 'delete', path: 'interactions/m' }]);
  await anna.open('#/engagement-index');
  await anna.tap('You reacted this');
  await anna.isAt('#/engagement-index');
});
