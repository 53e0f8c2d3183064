/*
 * Follows people out of editors with unsaved input: by the browser's Back, the page's own button,
 * a link, another address or a reload. Leaving brings up a question that is answered through
 * `answer`, and a reload has to bring the typed text back until it is saved or dropped. The
 * journeys look at the page and then at the store, waiting with `until` where a write may come in
 * after the page has moved on. Some hold back messages of the documents socket, to have an answer
 * arrive when its page is covered or gone.
 */
import assert from 'node:assert/strict';
import { newCodeBlock } from '#domain/code-blocks';
import { checkoutSettingsPath } from '#domain/checkout';
import { newDiscountCode } from '#domain/discounts';
import type { Data } from '#domain/documents';
import { formsPath, newField, newForm } from '#domain/forms/form';
import { locationsPath } from '#domain/locations';
import { newNotebook, notebooksPath, notesPath } from '#domain/notes';
import { newsPath } from '#domain/notifications';
import { newProduct } from '#domain/products';
import { remindersPath } from '#domain/reminders';
import { rewardLogsPath } from '#domain/rewards';
import { journey } from './browser.ts';
import { until, type OpenBusiness, type Person } from './person.ts';

const all = ({ documents }: OpenBusiness, collection: string): Data[] => documents.query({ collection, where: [], order: [] });
/**
 * This is the browser's own Back. `tap('Back')` presses the button in the page instead, and the
 * two are tested apart.
 */
const back = ({ page }: Person) => page.evaluate(() => history.back());
/** As links do: the page stays beneath this one. */
async function openAbove({ page }: Person, at: string) {
  // The functions appear on the window once the app has started. Until then the expression is
  // undefined, and the wait goes on.
  const app = await page.waitForFunction(
    () => (window as never as { tuvo?: { functions: { linkToRoute(to: string): void } } }).tuvo?.functions,
  );
  await app.evaluate((functions, to) => functions!.linkToRoute(to), at);
}
const question = 'Not saved yet';

/**
 * Waits for the question to appear and to go again, so a second one that follows can't be mistaken
 * for the first.
 */
async function answer(person: Person, answer: 'Save' | 'Leave' | 'Stay') {
  await person.see(question);
  await person.tap(answer);
  await person.seeNoMore(question);
}

journey('who leaves an editor with changes is asked, whichever way they go, and only then', async ({ business, person }) => {
  const sam = await person('staff', { at: '#/controls', width: 1280 });
  const title = async () => (await sam.field('Name')).inputValue();
  await sam.see('Our studio');
  await sam.open('#/products/manager');
  await sam.see('All products');
  await sam.open('#/products/manager/add');
  await sam.see('Description');
  // Nothing was typed, so the list shows at once without a question.
  await back(sam);
  await sam.see('All products');

  await sam.open('#/products/manager/add');
  await sam.fill('Name', 'Strap');
  const link = () => sam.open('#/products/manager');
  // The link comes twice in a row: having been turned down once, the same way out must ask again.
  const ways = [() => back(sam), () => sam.tap('Back'), link, link, () => sam.tap('Shop')];
  for (const leave of ways) {
    await leave();
    await answer(sam, 'Stay');
    await sam.isAt('#/products/manager/add');
    assert.equal(await title(), 'Strap');
  }
  // Another page on top of it takes nothing away
  await openAbove(sam, '/lessons');
  // Makes sure that the other page covers the editor before going back. The name checked below
  // would otherwise prove nothing.
  await sam.seeNoMore('Description');
  await back(sam);
  await sam.isAt('#/products/manager/add');
  assert.equal(await title(), 'Strap');

  await back(sam);
  await answer(sam, 'Save');
  await sam.isAt('#/products/manager');
  // The page may show the list before the write has reached the store.
  await until(() => all(business, 'products').length > 0);
  assert.deepEqual(
    all(business, 'products').map(({ title }) => title),
    ['Strap'],
  );
});

journey('who goes back past a reload has left the pages after it, and is asked what becomes of them', async ({ person }) => {
  const sam = await person('staff', { at: '#/controls', width: 1280 });
  await sam.see('Our studio');
  await sam.open('#/collection/manager');
  await sam.see('Product collections');
  await sam.open('#/products/manager');
  await sam.see('All products');
  await sam.open('#/products/manager/add');
  await sam.see('Description');
  // After the reload the app has to go by what the browser's history holds, since its own memory
  // of the earlier pages is gone.
  await sam.page.reload();
  await sam.fill('Name', 'Strap');
  await openAbove(sam, '/lessons');
  await sam.seeNoMore('Description');
  // As chosen from the list that a long press on Back opens
  await sam.page.evaluate(() => history.go(-2));
  // From the lessons, two steps back is the product list. The editor in between is skipped, but it
  // holds "Strap", so the question still comes.
  await answer(sam, 'Leave');
  await sam.see('All products');
  await sam.tap('Back');
  await sam.isAt('#/collection/manager');
});

journey('Back closes what lies over a step of the till, and only the next one goes a step back', async ({ business, person }) => {
  await business.documents.write([{ type: 'set', path: 'products/strap', data: { ...newProduct(), id: 'strap', title: 'Strap' } }]);
  const sam = await person('staff', { at: '#/pos' });
  await sam.tap('Products');
  await sam.see('Strap');
  await sam.tap('Filter');
  await sam.page.locator('ion-popover').waitFor();
  await back(sam);
  await sam.page.locator('ion-popover').waitFor({ state: 'detached' });
  // The address is right already, so `isAt` alone would pass at once. The pause gives a wrong step
  // back time to show.
  await sam.page.waitForTimeout(500);
  await sam.isAt('#/pos?mode=store');
  await sam.see('Strap');
  // With the popover gone, this Back leaves the step: from `#/pos?mode=store` to `#/pos`.
  await back(sam);
  await sam.see('Add to transaction');
  await sam.isAt('#/pos');
});

journey('who leaves a menu with changes is asked, and may go on to try it in the app', async ({ business, person }) => {
  const sam = await person('staff', { at: '#/controls/navigation', width: 1280 });
  const links = () => business.documents.read('theme/theme')!['pages'].length;
  const before = links();
  await sam.tap('LH menu');
  await sam.tap('Add link');
  await sam.tap('Website, phone or mail');
  await sam.page.locator('ion-alert input').fill('www.example.com');
  await sam.tap('Add');
  await sam.see('Website');
  await sam.tap('Back');
  await sam.see('only you see');
  await answer(sam, 'Leave');
  await sam.isAt('#/controls/navigation');
  // Leave doesn't drop a menu that is being edited: the new link shows in the menu for this
  // person, while the stored menu has as many links as before.
  await sam.page.getByRole('link', { name: 'Website' }).waitFor();
  assert.equal(links(), before);

  await sam.tap('LH menu');
  await sam.tap('Shop');
  // The link tapped is part of the menu being edited. Saving on the way stores the one added link
  // and still goes on to the shop.
  await answer(sam, 'Save');
  await sam.isAt('#/products');
  await until(() => links() === before + 1);
  await back(sam);
  // The menu is saved by now, so leaving its editor brings no question.
  await sam.tap('Back');
  await sam.isAt('#/controls/navigation');
});

journey(
  'who leaves a message half way is offered what its own button does, and gets to where they were going',
  async ({ business, person }) => {
    const sam = await person('staff', { at: '#/controls/marketing', width: 1280 });
    // The stored time depends on the time zone, so only its presence is compared.
    const messages = () => all(business, newsPath).map(({ title, status, push, hhmmutc }) => [title, status, push, !!hhmmutc]);
    const write = async (title: string) => {
      await sam.open('#/controls/marketing');
      await sam.tap('PUSH');
      await sam.fill('Title', title);
      await sam.fill('Body', 'On Friday at eight');
    };
    await write('Summer party');
    // Nowhere is it that late by now
    await sam.fill('Schedule', `${new Date(Date.now() + 2 * 86_400_000).toISOString().slice(0, 10)}T09:00`);
    await sam.open('#/products/manager');
    await sam.see(question);
    // The page has a Schedule button of its own, so this one is looked for in the alert. The
    // Schedule tapped after it confirms the time shown.
    await sam.page.locator('ion-alert').getByRole('button', { name: 'Schedule' }).click();
    await sam.see(/It goes out .*, 9:00 AM/);
    await sam.tap('Schedule');
    await sam.see('Scheduled notification');
    // After scheduling, the way goes on to the products that were asked for before the question
    // came up.
    await sam.isAt('#/products/manager');
    assert.deepEqual(messages(), [['Summer party', 'scheduled', true, true]]);

    await write('Sale');
    await back(sam);
    await sam.see(question);
    await sam.page.locator('ion-alert').getByRole('button', { name: /^Send/ }).click();
    await sam.tap('Cancel');
    await sam.see('On Friday at eight');
    // Cancelling the sending also cancels the leaving: the text is still there, and the one stored
    // message is the earlier one.
    assert.equal(messages().length, 1);
  },
);

journey(
  'a new class begins at the location of its staff, which nobody has typed, and what is typed outlives a reload',
  async ({ business, person }) => {
    const at = '#/bookables/manager/add';
    const sam = await person('staff', { at, width: 1280 });
    // Where the business is comes a moment after the page
    await sam.page.routeWebSocket(/documents/, (socket) => {
      // What the page sends still passes through by itself; with this handler, messages from the
      // server reach the page only when they are sent on by hand.
      socket.connectToServer().onMessage((message) => {
        // Messages that mention the opening hours come a second late, so later ones may overtake
        // them.
        setTimeout(() => socket.send(message), String(message).includes('openingHours') ? 1000 : 0);
      });
    });
    const open = async () => {
      // A socket route applies just to sockets opened after it was set, so the page has to load
      // again.
      await sam.page.reload();
      await sam.see('Description');
      // Longer than the delay of 1000 ms, so the location has arrived before the test goes on.
      await sam.page.waitForTimeout(1500);
    };
    await open();
    // The location was filled in after the form had opened. That isn't typing, so leaving must not
    // ask.
    await sam.open('#/products/manager');
    await sam.see('All products');
    await sam.open(at);
    await sam.fill('Name', 'Yoga');
    await sam.keeps('typed', 'Yoga');
    await open();
    await sam.shows('Name', 'Yoga');
    await sam.open('#/products/manager');
    await answer(sam, 'Leave');
    await sam.see('All products');
    await sam.open(at);
    // Leave also removed the text that had outlived the reload, so a new form starts empty.
    await sam.shows('Name', '');
    await sam.fill('Name', 'Pilates');
    await sam.tap('Type');
    await sam.tap('Calendar');
    await sam.tap('Add');
    await sam.see('Added bookable');
    const [pilates] = all(business, 'bookables/bookables/bookables');
    // Nobody chose a location, yet the class has that of the business.
    assert.deepEqual([pilates!['name'], pilates!['availableAt']], ['Pilates', all(business, locationsPath)[0]!['id']]);
  },
);

journey('a note that somebody is writing is kept when they open its notebook from the menu', async ({ business, person }) => {
  await business.documents.write([{ type: 'set', path: `${notebooksPath}/Goals`, data: { ...newNotebook(), id: 'Goals', name: 'Goals' } }]);
  const anna = await person('member', { at: '#/mynotes/Goals' });
  await anna.tap('Add');
  await anna.fill('Title', 'Run');
  // This is the address the notebook has already. Opening it again would close the note being
  // written, so the question has to come here too.
  await anna.open('#/mynotes/Goals');
  await answer(anna, 'Save');
  await anna.see('Run');
  const { uid } = business.accounts.find('member1@example.com')!;
  // The note is looked up under the member's own id, and there is one, not a second from opening
  // the notebook again.
  await until(() => all(business, notesPath(uid)).length === 1);
});

journey(
  'what staff are typing outlives a reload, takes in what others save meanwhile, and is gone once they drop it',
  async ({ business, person }) => {
    const at = '#/products/manager/strap';
    const strap = { ...newProduct(), id: 'strap', title: 'Strap', description: 'Long' };
    await business.documents.write([{ type: 'set', path: 'products/strap', data: strap }]);
    const sam = await person('staff', { at });
    await sam.shows('Name', 'Strap');
    await sam.fill('Name', 'Yoga strap');
    await sam.keeps('typed', 'Yoga strap');
    // A colleague changes the description while the name is being typed. After the reload the
    // typed name has to lie over the new description, not over the record as it was when typing
    // began.
    await business.documents.write([{ type: 'merge', path: 'products/strap', data: { description: 'Short' } }]);
    await sam.page.reload();
    await sam.shows('Name', 'Yoga strap');
    await sam.see('Short');
    await sam.tap('Back');
    await answer(sam, 'Leave');
    await sam.seeNoMore('Description');
    await sam.open(at);
    await sam.shows('Name', 'Strap');
    // A second reload shows that the dropped name is really gone, and not just hidden until the
    // page loads afresh.
    await sam.page.reload();
    await sam.shows('Name', 'Strap');
  },
);

journey(
  'who goes back while they write a step of a sequence saves it with its sequence, also after a reload',
  async ({ business, person }) => {
    const sam = await person('staff', { at: '#/timer-manager' });
    await sam.see('Sequence');
    await sam.open('#/timer-manager/add');
    await sam.fill('Name', 'Circuit');
    await sam.tap('Intervals');
    await sam.tap('Add Interval');
    await sam.fill('Name', 'Squats');
    await sam.tap('Close');
    await answer(sam, 'Stay');
    // Two unsaved texts exist at once, the step and the sequence around it, and both must be kept
    // before the reload.
    await sam.keeps('typed', 'Squats');
    await sam.keeps('typed', 'Circuit');
    await sam.page.reload();
    await sam.tap('Intervals');
    // The reload opens the sequence. The step turns up again when its editor is opened the same
    // way as before.
    await sam.tap('Add Interval');
    await sam.see('It isn’t added yet.');
    // The first one goes back to the sequence
    await back(sam);
    await answer(sam, 'Save');
    await sam.seeNoMore('It isn’t added yet.');
    await sam.see('Squats');
    // The first Save put the step into the sequence, which is itself unsaved. This second Back is
    // the one that leads to the store.
    await back(sam);
    await answer(sam, 'Save');
    await sam.seeNoMore('Squats');
    const [circuit] = all(business, 'sequences');
    assert.deepEqual([circuit!['name'], circuit!['intervals'].map(({ name }: Data) => name)], ['Circuit', ['Squats']]);
  },
);

journey(
  'what a member types into the profile or a reminder outlives a reload, until it is saved or dropped',
  async ({ business, person }) => {
    const anna = await person('member', { at: '#/profile' });
    const { uid } = business.accounts.find('member1@example.com')!;
    await anna.fill('Phone', '0400 000 000');
    await anna.keeps('typed', '0400 000 000');
    await anna.page.reload();
    await anna.shows('Phone', '0400 000 000');
    await anna.open(`#/addreminder/${uid}`);
    await answer(anna, 'Save');
    // Choosing Save on the way from the profile to the reminder has to store the phone number.
    await until(() => business.documents.read(`users/${uid}`)!['phone'] === '0400 000 000');

    await anna.fill('Message', 'Bring a towel');
    await anna.keeps('typed', 'Bring a towel');
    await anna.page.reload();
    await anna.shows('Message', 'Bring a towel');
    await anna.open('#/profile');
    // It has no title yet
    await answer(anna, 'Save');
    // Save can't go through without a title, so the person stays where they are and the message
    // isn't lost.
    await anna.isAt(`#/addreminder/${uid}`);
    await anna.fill('Title', 'Class');
    await anna.open('#/profile');
    await answer(anna, 'Save');
    await anna.isAt('#/profile');
    await until(() => all(business, remindersPath(uid)).length === 1);
    await anna.open(`#/addreminder/${uid}`);
    // The reminder is stored, so its text must not show up in the next new one.
    await anna.shows('Message', '');
  },
);

journey(
  'what staff change of a discount code, and write about points, is there after a reload until it is saved',
  async ({ business, person }) => {
    const { documents } = business;
    const { uid } = await business.member();
    const codes = ['SUN', 'SNOW'].map((code) => newDiscountCode({ name: code, code }));
    const log = { id: 'visit', time: new Date(), amount: 1, program: 'visits', message: 'First visit' };
    await documents.write([
      { type: 'merge', path: checkoutSettingsPath, data: { discountCodes: codes } },
      { type: 'set', path: `${rewardLogsPath(uid)}/visit`, data: log },
    ]);
    // The address names a code by its place in the list, so 1 is SNOW, the second of the two.
    const at = '#/checkout/manager/discount/1';
    const sam = await person('staff', { at });
    await sam.shows('Code', 'SNOW');
    await sam.fill('Name', 'Winter');
    await sam.keeps('typed', 'Winter');
    // A colleague puts another one before it
    await documents.write([{ type: 'merge', path: checkoutSettingsPath, data: { discountCodes: [codes[1], codes[0]] } }]);
    // SNOW has moved from place 1 to place 0. The unsaved name must follow the code and not the
    // number, or it would end up on SUN.
    await sam.open('#/checkout/manager/discount/0');
    await sam.page.reload();
    await sam.shows('Name', 'Winter');
    await sam.see('It isn’t saved yet.');
    await sam.tap('Save');
    await sam.see('Saved discount');
    const names = () => documents.read(checkoutSettingsPath)!['discountCodes'].map(({ name }: Data) => name);
    // The save keeps the colleague's order and changes just the name of the one code.
    assert.deepEqual(names(), ['Winter', 'SUN']);
    await sam.page.reload();
    await sam.shows('Name', 'Winter');

    await sam.open(`#/controls/users/${uid}/reward-logs/visits`);
    await sam.tap('First visit');
    await sam.fill('Note', 'Forgot her card');
    await sam.keeps('typed', 'Forgot her card');
    await sam.page.reload();
    // The reload closes the entry, so it has to be opened again before the kept note shows.
    await sam.tap('First visit');
    await sam.see('Forgot her card');
    await sam.tap('Save');
    await sam.seeNoMore('Forgot her card');
    assert.equal(documents.read(`${rewardLogsPath(uid)}/visit`)!['note'], 'Forgot her card');
  },
);

journey('what a member wants to say about a product is there after a reload, until it is in the cart', async ({ business, person }) => {
  await business.documents.write([
    { type: 'merge', path: checkoutSettingsPath, data: { showCheckoutNote: true } },
    { type: 'set', path: 'products/mat', data: { ...newProduct(), id: 'mat', title: 'Mat', basePrice: 20 } },
  ]);
  const anna = await person('member', { at: '#/products/mat' });
  await anna.tap('Add notes');
  await anna.page.locator('ion-alert textarea').fill('The green one');
  await anna.keeps('typed', 'The green one');
  await anna.page.reload();
  await anna.see('The green one');
  await anna.tap('Add to cart');
  const { uid } = business.accounts.find('member1@example.com')!;
  await until(() => all(business, `users/${uid}/cart`).length === 1);
  // The note goes into the cart as part of the product, and from then on the product page starts
  // with an empty one.
  assert.equal(all(business, `users/${uid}/cart`)[0]!['product'].orderNotes, 'The green one');
  await anna.page.reload();
  await anna.see('Add notes');
  await anna.seeNoMore('The green one');
  await anna.tap('Cart');
  await anna.see('The green one');
});

journey('a late answer takes nobody off another page, and Back shows what was there before', async ({ business, person }) => {
  const anna = await person('member', { at: '#/thanks' });
  const { uid } = business.accounts.find('member1@example.com')!;
  // With `showSubmissionDelete` set, the member gets to delete the submission further down.
  const sent = (name: string) => ({ uid, submissionTime: new Date(), form: { ...newForm(), name, showSubmissionDelete: true } });
  await business.documents.write(['Health', 'Mood'].map((name) => ({ type: 'set', path: `users/${uid}/forms/${name}`, data: sent(name) })));
  const late: (() => void)[] = [];
  let isSlow = false;
  await anna.page.routeWebSocket(/documents/, (socket) => {
    // While `isSlow` is set, messages from the server are held in `late` in the order they came.
    socket.connectToServer().onMessage((message) => {
      if (isSlow) late.push(() => socket.send(message));
      else socket.send(message);
    });
  });
  await anna.page.reload();
  await anna.open('#/myforms');
  await anna.tap('Mood');
  await anna.isAt('#/myforms/form-submission-detail?id=Mood');
  await anna.see('Mood');
  // The same page with another id. Back has to show Mood again, not what was loaded last.
  await anna.open('#/myforms/form-submission-detail?id=Health');
  await anna.see('Health');
  await back(anna);
  await anna.see('Mood');

  await anna.tap('Manage');
  // Set before the deletion, so that the page hears nothing of it while the member moves on.
  isSlow = true;
  await anna.tap('Delete');
  await anna.tap('Delete');
  // Asks the store itself, as the page can't tell yet that the submission is gone.
  await until(() => all(business, `users/${uid}/forms`).length === 1);
  await back(anna);
  await anna.isAt('#/myforms');
  await anna.see('Health');
  await anna.open('#/purchases');
  // New messages pass straight through again, and then the held ones arrive on a page that has
  // nothing to do with the deletion.
  isSlow = false;
  for (const arrive of late) arrive();
  await anna.see('Your orders appear here.');
  // Gives a late redirect time to happen; without the pause, the address would be checked too
  // early to notice it.
  await anna.page.waitForTimeout(500);
  await anna.isAt('#/purchases');
});

journey('what a colleague deletes from a list that somebody has saved stays deleted', async ({ business, person }) => {
  const path = `${formsPath}/health`;
  const items = ['Mobile', 'Injuries', 'Doctor'].map((name) => ({ ...newField(name), name, type: 'input_text' }));
  await business.documents.write([{ type: 'set', path, data: { ...newForm(), id: 'health', name: 'Health', items } }]);
  const questions = () => business.documents.read(path)!['items'].map(({ name }: Data) => name);
  const sam = await person('staff', { at: '#/form-manager/health', width: 1280 });
  let late: (() => void)[] | null = null;
  await sam.page.routeWebSocket(/documents/, (socket) => {
    // `late` says what happens to a message: null lets it through, an array holds it back.
    socket.connectToServer().onMessage((message) => (late ? late.push(() => socket.send(message)) : socket.send(message)));
  });
  await sam.page.reload();
  const rename = async (from: string, to: string) => {
    await sam.tap(from);
    await sam.fill('Name', to);
    await sam.tap('Done');
    // Looks in the store, since the page may not have had the answer to its own save.
    await until(() => questions().includes(to));
  };
  await sam.tap('Fields');
  await sam.see('Mobile');
  // From here the page saves without hearing back, so its own change is still open when it gets
  // covered.
  late = [];
  await rename('Mobile', 'Phone');
  await openAbove(sam, '/lessons');
  await sam.seeNoMore('Injuries');
  // `splice` empties the list while handing out the held messages, which reach the form while
  // another page lies over it.
  for (const arrive of late.splice(0)) arrive();
  late = null;
  await sam.page.waitForTimeout(500);
  // The colleague removes the first field, Phone, the very one that was just renamed here.
  await business.documents.write([{ type: 'merge', path, data: { items: business.documents.read(path)!['items'].slice(1) } }]);
  await back(sam);
  await sam.see('Injuries');
  await sam.page.waitForTimeout(500);
  // This saves the list once more. If the page still took its rename of Mobile for unsaved, Phone
  // would come back with it.
  await rename('Doctor', 'GP');
  assert.deepEqual(questions(), ['Injuries', 'GP']);
});

journey('a new order of pages is stored by who is asked on the way out, and forgotten by who drops it', async ({ business, person }) => {
  const pages = ['Prices', 'Team', 'Rules'].map((title, index) => ({ ...newCodeBlock(), id: title, title, index }));
  await business.documents.write(pages.map((data) => ({ type: 'set', path: `pages/${data.id}`, data: data as never })));
  // Reads the order from the stored `index`, so it shows what was saved and not what the page
  // displays.
  const order = () =>
    all(business, 'pages')
      .toSorted((a, b) => a['index'] - b['index'])
      .map(({ title }) => title);
  const sam = await person('staff', { at: '#/pages-manager', width: 1280 });
  await sam.tap('Reorder');
  // The arrow key moves the first page: Prices changes places with Team.
  const move = (key: string) => sam.page.getByRole('button', { name: 'Move page 1' }).press(key);
  // Leave comes first, so both rounds begin with Prices, Team, Rules. If it failed to drop the
  // move, the second round would end in another order.
  for (const choice of ['Leave', 'Save'] as const) {
    await move('ArrowDown');
    await sam.open('#/controls');
    await answer(sam, choice);
    await sam.seeNoMore('Prices');
    assert.deepEqual(order(), choice === 'Leave' ? ['Prices', 'Team', 'Rules'] : ['Team', 'Prices', 'Rules']);
    await sam.open('#/pages-manager');
    await sam.see('Prices');
    if (choice === 'Leave') await sam.tap('Reorder');
  }
});
