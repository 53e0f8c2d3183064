/*
 * Takes reward programs through real pages: staff put one together, and members see points come
 * from bookings and from presses. The journeys write their first records straight into the
 * documents, act in the browser, and check the screen or what was stored. In the first one the
 * steps build on each other, as the member at its end meets the levels and costs that staff saved
 * before. The second delays web socket messages, and the third sets a member beside a guest.
 */
import assert from 'node:assert/strict';
import { newContentPage } from '#domain/content';
import { newCtaElement } from '#domain/cta-element';
import { type RewardProgramRecord, newRewardProgram, newRewardProgramGroup, newRule, programsPath } from '#domain/rewards';
import { journey } from './browser.ts';

/**
 * The id is the last part of the path and wins over one in `data`:
 * `bookables/bookables/bookables/yoga` gets the id `yoga`.
 */
const put = (path: string, data: object) => ({ type: 'set', path, data: { ...data, id: path.split('/').at(-1) } }) as const;

journey('staff make "ten visits, one free", and a member sees their visits grow', async ({ business, person }) => {
  const { documents } = business.business;
  await documents.write([
    put('rewardProgramGroups/studio', { ...newRewardProgramGroup(), name: 'Studio' }),
    put('bookables/bookables/bookables/yoga', { name: 'Yoga', type: 'event' }),
  ]);
  const sam = await person('staff', { at: '#/rewardprogram/manager?collectionId=studio', width: 1280 });
  await sam.tap('Add');
  await sam.fill('Name', 'Ten visits');
  await sam.fill('Unit (singular)', 'visit');
  await sam.fill('Unit (plural)', 'visits');
  await sam.fill('Needed for a reward', '10');
  await sam.tap('Add');
  await sam.see('Added counter');

  // `amount` is the label of the number field, which differs by kind: "Earns" for an earner,
  // "Claim cost" for a claimer. It returns once `Add Earner` or `Add Claimer` is off the screen,
  // so the next tap doesn't meet a dialog that is still closing.
  const addRule = async (tab: string, kind: string, amount: string, number: string) => {
    await sam.tap(tab);
    await sam.tap(`Add ${kind}`);
    await sam.tap('Type');
    await sam.tap('bookable');
    await sam.tap('For');
    await sam.tap('Yoga');
    await sam.fill(amount, number);
    await sam.tap('Add');
    await sam.seeNoMore(`Add ${kind}`);
  };
  await addRule('Adders', 'Earner', 'Earns', '1');
  await sam.see('On booking "Yoga" earn 1 visit');
  await addRule('Subtractors', 'Claimer', 'Claim cost', '10');

  await sam.tap('Settings');
  await sam.tap('Levels');
  await sam.tap('Enable');
  await sam.tap('Add Level');
  // `#index` becomes the number of the level. An upper limit of 1 in a series up to 3 gives 0 to
  // 1, 2 to 2 and 3 to 3: each level begins one above the last, and the first also takes in 0.
  await sam.fill('Name', 'Guest #index');
  await sam.fill('Upper limit', '1');
  await sam.fill('Series up to', '3');
  await sam.see('this will create 3 levels of 1 points each');
  // The draft has to be stored by now, or finding the field empty later would prove nothing.
  await sam.keeps('typed', 'Guest #index');
  await sam.tap('Create');
  await sam.see('Guest 3');
  // What was typed for them isn't there again
  await sam.tap('Add Level');
  // A draft could come back a moment after the form opens, so an empty field counts only after a
  // while.
  await sam.page.waitForTimeout(500);
  await sam.shows('Name', '');
  await sam.tap('Close');
  await sam.tap('Done');
  await sam.tap('Leaderboard');
  await sam.tap('Enable');
  await sam.tap('Done');
  await sam.tap('Save');
  await sam.see('Saved counter');

  const [counter] = documents.query({ collection: programsPath, where: [], order: [] }) as RewardProgramRecord[];
  assert.deepEqual(
    counter!.levels.map(({ name, lowerNumber, upperNumber }) => [name, lowerNumber, upperNumber]),
    [['Guest 1', 0, 1], ['Guest 2', 2, 2], ['Guest 3', 3, 3]], // prettier-ignore
  );
  assert.deepEqual(counter!.rewardProgramAssetConfigs.map(({ type, claimCost }) => [type, claimCost]), [['earner', 1], ['claimer', 10]]); // prettier-ignore

  // A shorter card costs less wherever the whole card was the price
  const costs = () => {
    const [{ requiredStamps, rewardProgramAssetConfigs: rules }] = documents.query({ collection: programsPath, where: [], order: [] }) as [
      RewardProgramRecord,
    ];
    return [requiredStamps, ...rules.map(({ claimCost }) => claimCost)];
  };
  // The claimer's cost equals the whole card, so it follows from 10 to 8 and back to 10. The
  // earner's 1 stays as it is.
  for (const number of [8, 10]) {
    await sam.tap('Details');
    await sam.fill('Needed for a reward', `${number}`);
    // The message of the save before has to be gone, or it would pass for the one that follows.
    await sam.seeNoMore('Saved counter');
    await sam.tap('Save');
    await sam.see('Saved counter');
    assert.deepEqual(costs(), [number, 1, number]);
  }

  // Without a cost here or there, anybody could have it
  await sam.fill('Needed for a reward', '');
  await sam.tap('Subtractors');
  await sam.tap('On booking "Yoga" use 10 visits to pay nothing');
  await sam.fill('Claim cost', '');
  await sam.tap('Done');
  // Card and claim are both without a number here, so there is nothing the cost could be taken
  // from.
  await sam.page.getByTitle('A claim has to cost more than 0').waitFor();
  await sam.tap('Details');
  await sam.fill('Needed for a reward', '10');
  await sam.seeNoMore('Saved counter');
  await sam.tap('Save');
  await sam.see('Saved counter');
  // The claim was left empty and takes its cost from the card, which has its 10 again.
  assert.deepEqual(costs(), [10, 1, 10]);

  const anna = await person('member', { at: '#/reward-groups/studio' });
  await anna.see('Ten visits (0)');
  await anna.tap('Ten visits (0)');
  await anna.see('On booking "Yoga" use 10 visits to pay nothing');
  // The same account as on anna's page, signed in once more to get its uid and to make calls in
  // its name.
  const member = await business.signIn({ email: 'member2@example.com', password: 'secret' });
  await documents.write([{ type: 'merge', path: `users/${member.uid}`, data: { firstName: 'anna' } }]);
  for (const id of ['monday', 'friday']) {
    await documents.write([put(`bookings/${id}`, { uid: member.uid, bookableId: 'yoga', status: 'confirmed', startTime: new Date() })]);
    // The booking was written past the app, so the server is told by kind and id that it is
    // stored.
    await business.call('stripeExpressApp/rewards/stored', { kind: 'bookings', id }, member);
    // The lookahead refuses "1 visits": one takes the singular that staff typed, two the plural.
    await anna.see(id === 'monday' ? /have 1 visit(?!s)/ : /have 2 visits/);
  }
  await anna.see('2 visits');
  const level = anna.page.locator('[aria-current=step]');
  // Two visits fall into the level from 2 to 2.
  assert.match(await level.innerText(), /Guest 2/);

  await sam.tap('Settings');
  await sam.fill('Set all users', '3');
  await sam.tap('Set');
  // The button behind the alert has the same name, so this one is looked for within the alert.
  await sam.page.locator('ion-alert').getByRole('button', { name: 'Set' }).click();
  await anna.see(/have 3 visits/);
});

journey('what a rule can be for appears in the list that staff have opened, however late it arrives', async ({ business, person }) => {
  await business.business.documents.write([
    put(`${programsPath}/visits`, { ...newRewardProgram({ name: 'Visits' }) }),
    put('products/mat', { title: 'Mat', price: 20 }),
  ]);
  const sam = await person('staff', { at: '#/rewardprogram/manager/visits', width: 1280 });
  // While this is a list, requests for products wait in it. Once it is null, they go straight
  // through.
  let held: (() => void)[] | null = [];
  await sam.page.routeWebSocket(/documents$/, (app) => {
    const backend = app.connectToServer();
    // With a handler here messages no longer reach the server by themselves, so each has to be
    // sent on. Answers still pass on their own.
    app.onMessage((message) => {
      if (held && String(message).includes('"products"')) held.push(() => backend.send(message));
      else backend.send(message);
    });
  });
  // The route takes hold of sockets opened after it was set, so the page has to connect anew.
  await sam.page.reload();
  await sam.tap('Adders');
  await sam.tap('Add Earner');
  await sam.tap('Type');
  await sam.tap('product');
  await sam.tap('For');
  await sam.see('Loading');
  // Sent in the order they came. Nothing is awaited before `held` becomes null, so no message can
  // slip into the list and stay there.
  for (const send of held) send();
  held = null;
  await sam.tap('Mat');
  await sam.fill('Earns', '1');
  await sam.tap('Add');
  await sam.see('"Mat" earn 1');
});

journey('who presses what earns is told so, but not guests, who get nothing', async ({ business, person }) => {
  const element = newCtaElement({ id: 'wave', cta: 'Wave' });
  const rule = {
    ...newRule('earner'),
    earnerAssetType: 'content',
    selectedAssetId: 'hello',
    earns: 2,
    ui: 'toast',
    uiMessage: 'Two more!',
  };
  await business.business.documents.write([
    put('content/hello', newContentPage({ heading: 'Hello', ctas: [element] })),
    put(`${programsPath}/waves`, { ...newRewardProgram({ name: 'Waves' }), rewardProgramAssetConfigs: [rule] }),
  ]);
  const [anna, guest] = [await person('member', { at: '#/contentdetail/hello' }), await person('guest', { at: '#/contentdetail/hello' })];
  for (const someone of [anna, guest]) {
    // Nothing else comes of a press, so it is no button
    await someone.page.getByText('Wave').click();
    // The guest's turn has nothing to wait for. That nothing was said to them is checked at the
    // end.
    if (someone === anna) await someone.see('Two more!');
    await someone.open('#/rewards');
  }
  await anna.see('Waves (2)');
  await guest.see('Waves (0)');
  // A toast may be gone by now, so this reads the page's list of what was said instead of the
  // screen.
  assert.doesNotMatch((await guest.page.evaluate(() => (window as { said?: string[] }).said ?? [])).join(), /Two more/);
});
