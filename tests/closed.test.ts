/*
 * Checks in the browser what people meet at content that needs a segment, and that signing in
 * brings them back to it. Each journey writes its own collections and items, opens them by address
 * and reads the pages, or the stored membership, afterwards. Membership is a document below the
 * user, so the tests grant it by writing one and prove it by reading one. The last journey closes
 * a collection while one member is in the middle of a run and another only looks at it.
 */
import assert from 'node:assert/strict';
import { newBookable } from '#domain/bookables';
import { newContentContainer, newContentPage } from '#domain/content';
import { features } from '#domain/collections';
import { newCtaElement } from '#domain/cta-element';
import { newProduct } from '#domain/products';
import { newSegment, segmentsPath } from '#domain/segments';
import { newInterval, newSequence } from '#domain/sequences';
import { newSubscribable } from '#domain/subscriptions';
import { put } from './business.ts';
import { journey } from './browser.ts';
import type { Person } from './person.ts';

const { pages, sequences, products, bookables, subscribables } = features;

journey('who opens what is kept for a segment reads so, and guests who sign in are back there', async ({ business, person }) => {
  const { documents } = business.business;
  const kept = { requiredGroups: ['gold'], restrictedMessage: 'It comes with Gold.', restrictedRoute: '/products' };
  // The restriction sits on the collections, all with the id "closed"; the items carry none and
  // only point there, each kind by its own field: topicId, groupId, collection or group. The page
  // collection is also opened by itself, so it needs a title and a display.
  await documents.write([
    ...[sequences, products, bookables, subscribables].map(({ collections }) => put(`${collections.path}/closed`, kept)),
    put(`${pages.collections.path}/closed`, { ...newContentContainer({ title: 'Course' }), ...kept, displayProperty: 'stack' }),
    put(
      `${pages.items.path}/lesson`,
      newContentPage({ topicId: 'closed', heading: 'Lesson', ctas: [newCtaElement({ cta: 'Breathe out' })] }),
    ),
    put(`${sequences.items.path}/run`, { ...newSequence(), name: 'Run', groupId: 'closed', intervals: [newInterval('one')] }),
    put(`${products.items.path}/mat`, { ...newProduct(), title: 'Mat', collection: 'closed' }),
    put(`${bookables.items.path}/yoga`, { ...newBookable(), name: 'Yoga', group: 'closed' }),
    put(`${subscribables.items.path}/gym`, { ...newSubscribable(), title: 'Gym', groupId: 'closed' }),
  ]);
  // The keys are the headings by which the pages are found below, so they have to match the titles
  // written above.
  const addresses = {
    Lesson: 'contentdetail/lesson',
    Course: 'contentdetail/stack?home=closed',
    Run: 'sequences/run',
    Mat: 'products/mat',
    Yoga: 'bookables/yoga',
    Gym: 'subscriptions/subscribe/gym',
  };
  // One is signed out, the other is signed in but not in "gold": both are refused, with different
  // ways on.
  const [guest, other] = [await person(), await person('member')];
  // Pages opened earlier can stay in the document, and all of them show the same message. The
  // heading picks the right page, and last() the newest one of that name.
  const shown = ({ page }: Person, name: string) =>
    page
      .locator('.ion-page')
      .filter({ has: page.getByRole('banner').getByRole('heading', { name, exact: true }) })
      .last()
      .locator('app-not-shown');
  for (const [name, address] of Object.entries(addresses)) {
    await Promise.all([guest, other].map((one) => one.open(`#/${address}`)));
    await shown(guest, name).getByText('It comes with Gold.').waitFor();
    await shown(guest, name).getByRole('button', { name: 'Sign in' }).waitFor();
    await shown(other, name).getByText('It comes with Gold.').waitFor();
    await shown(other, name).getByRole('button', { name: 'Continue' }).waitFor();
  }

  const anna = await business.member();
  // An empty document is enough, as its existence makes the membership. It is written before the
  // sign-in, so the lesson is open on return.
  await documents.write([put(`users/${anna.uid}/groups/gold`, {})]);
  await guest.open('#/contentdetail/lesson');
  // This button belongs to the notice and leads to the sign-in page, where another "Sign in" is
  // tapped next.
  await shown(guest, 'Lesson').getByRole('button', { name: 'Sign in' }).click();
  await guest.tap('Sign in');
  await guest.fill('Email', anna.email);
  await guest.fill('Password', anna.password);
  await guest.page.keyboard.press('Enter');
  await guest.isAt('#/contentdetail/lesson');
  await guest.see('Breathe out');
});

journey('a guest who presses "Join" signs in first, and is in afterwards', async ({ business, person }) => {
  const { documents } = business.business;
  const join = newCtaElement({ id: 'join', cta: 'Join', position: 'inline', addToGroup: 'fans', alertMessage: 'You are in!' });
  // The button is meant for people who are signed out. Once the guest has signed in they no longer
  // match authStates, and the join still has to be carried out.
  await documents.write([
    put(`${segmentsPath}/fans`, newSegment({ name: 'Fans' })),
    put(`${pages.items.path}/open`, newContentPage({ heading: 'Fans', ctas: [{ ...join, authStates: ['unauthenticated'] }] })),
  ]);
  const guest = await person('guest', { at: '#/contentdetail/open' });
  await guest.tap('Join');
  await guest.see('Sign in to join');
  // count() doesn't wait, so it comes after the toast, when the press has already had its effect.
  assert.equal(await guest.page.getByText('You are in!').count(), 0);
  // There is a tab of that name, too
  await guest.page.locator('ion-toast').getByRole('button', { name: 'Sign in' }).click();
  await guest.tap('Sign in');
  const anna = await business.member();
  await guest.fill('Email', anna.email);
  await guest.fill('Password', anna.password);
  await guest.page.keyboard.press('Enter');
  await guest.see('You are in!');
  await guest.isAt('#/contentdetail/open');
  assert.ok(documents.read(`users/${anna.uid}/groups/fans`));
});

journey('who is in the middle of a run goes on when it is closed to them, also after a reload', async ({ business, person }) => {
  const { documents } = business.business;
  // Both intervals are long, so that the run can't end by itself during the test.
  const intervals = [
    { ...newInterval('one'), name: 'Breathe', length: 600 },
    { ...newInterval('two'), name: 'Wake up', length: 600 },
  ];
  await documents.write([
    put(`${sequences.collections.path}/runs`, { name: 'Runs' }),
    put(`${sequences.items.path}/run`, { ...newSequence(), name: 'Run', groupId: 'runs', intervals }),
  ]);
  const [anna, ben] = [await person('member', { at: '#/sequences/run' }), await person('member', { at: '#/sequences/run' })];
  await anna.tap('Play');
  // The clock beside the name shows that the run has begun. Closing the collection any sooner
  // would treat Anna like Ben, who hasn't pressed "Play".
  await anna.see(/Run\s+\(\d\d:\d\d\)/);
  // The merge keeps the name and adds only the restriction, which has to reach pages that are
  // already open.
  await documents.write([{ type: 'merge', path: `${sequences.collections.path}/runs`, data: { requiredGroups: ['gold'] } }]);
  await ben.see('This isn’t open to you');
  await anna.see('Wake up');
  // A reload clears the page's memory, so the run has to be picked up from something that outlasts
  // it.
  await anna.page.reload();
  await anna.see('Wake up');
});
