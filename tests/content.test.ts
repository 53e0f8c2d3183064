/*
 * Drives content pages as members, guests and staff see them: paging, restrictions, buttons,
 * swiping, code blocks and completed lessons. The journeys write documents into a business, open
 * the page in a browser and check the screen, the address or what was stored. Sections given to
 * publish become s0, s1 and so on within one container, and the address in "at" opens that
 * container. Where the line matters, a journey puts itself between the app and its documents
 * socket and then reloads, because a route only catches sockets opened after it is set.
 */
import assert from 'node:assert/strict';
import { newBookable } from '#domain/bookables';
import { newCodeBlock } from '#domain/code-blocks';
import { features } from '#domain/collections';
import { newContentContainer, newContentPage, newDynamicOrder, newDynamicWhere, type ContentPageRecord } from '#domain/content';
import { newCtaElement } from '#domain/cta-element';
import { journey } from './browser.ts';
import { type OpenBusiness, type Person, type Who, until } from './person.ts';

/**
 * Each key is the full path of a document and its value the data; all of them go out in a single
 * write.
 */
const write = ({ business }: OpenBusiness, records: Record<string, object>) =>
  business.documents.write(Object.entries(records).map(([path, data]) => ({ type: 'set', path, data })));

/** A collection stacked into one page, with these sections. */
const publish = (business: OpenBusiness, ...sections: Partial<ContentPageRecord>[]) =>
  write(business, {
    'contentContainers/home': newContentContainer({ id: 'home', title: 'Welcome', displayProperty: 'stack' }),
    ...Object.fromEntries(
      sections.map((own, index) => [`content/s${index}`, newContentPage({ ...own, id: `s${index}`, topicId: 'home', index })]),
    ),
  });

const at = '#/contentdetail/s0?home=home';

/**
 * Throws when nobody has this address yet, so the account has to exist before it is called.
 */
const uidOf = ({ business }: OpenBusiness, email: string) =>
  business.documents.query({ collection: 'users', where: [{ field: 'email', op: '==', value: email }], order: [] })[0].id;

/**
 * The buttons of the section count as headings too, which is why More and Again turn up in the
 * texts below.
 */
const headings = ({ page }: Person) => page.getByRole('region', { name: 'Orders' }).getByRole('heading');

journey("a member turns the pages of their own orders, and another member's stay closed", async ({ business, person }) => {
  const anna = await person('member');
  await business.member();
  // The accounts are numbered in the order they are made: anna is the first member, and
  // business.member() adds the second.
  const [own, other] = ['member1@example.com', 'member2@example.com'].map((email) => uidOf(business, email));
  // As other systems have stored prices
  const order = (place: number) => ({ name: `No. ${place + 10}`, price: `${place + 10}` });
  // Places 0 to 11 give No. 10 to No. 21. With two digits in every price, sorting them as text
  // gives the same order as sorting numbers, and the limit of 5 makes pages of 5, 5 and 2.
  await write(business, Object.fromEntries(Array.from({ length: 12 }, (_, i) => [`users/${own}/orders/o${i + 10}`, order(i)])));
  await write(business, { [`users/${other}/orders/o1`]: { name: 'A secret' } });
  await publish(
    business,
    {
      heading: 'Orders',
      dynamicPath: 'users/${uid}/orders',
      dynamicLimit: 5,
      dynamicOrders: [{ ...newDynamicOrder(), staticProperty: 'price' }],
      dynamicHeading: '{{name}}',
      ctas: [newCtaElement({ cta: 'More', dynamicLoadMore: true }), newCtaElement({ cta: 'Again', dynamicPrevious: true })],
    },
    { heading: 'Below', ctaDisplayType: 'button', ctas: [newCtaElement({ cta: 'Book a class', route: '/book' })] },
  );
  await anna.open(at);

  // Reading the texts doesn't wait for anything, so the last heading of the expected page has to
  // be there first.
  const shown = async (last: string) => {
    await anna.see(last);
    return (await headings(anna).allInnerTexts()).join(' ');
  };
  const first = 'No. 10 No. 11 No. 12 No. 13 No. 14 More';
  assert.equal(await shown('No. 14'), first);
  await anna.tap('More');
  // Again is missing on the first page and More on the last; only the page between them has both.
  assert.equal(await shown('No. 19'), 'No. 15 No. 16 No. 17 No. 18 No. 19 Again More');
  await anna.tap('More');
  assert.equal(await shown('No. 21'), 'No. 20 No. 21 Again');
  // One press leads from the third page to the first, not to the second.
  await anna.tap('Again');
  assert.equal(await shown('No. 14'), first);

  // This address carries anna's uid, for a path that has a uid to fill in. The button of the
  // second section shows that the page is up, and the error that the read was refused, before the
  // headings are counted; otherwise none could simply mean too early.
  const ben = await person('member', { at: `${at}&uid=${own}` });
  await ben.see('Book a class');
  await ben.expectProblem(/DocumentError/);
  assert.equal(await headings(ben).count(), 0);
});

journey('a list of classes has those that are for whoever looks at it, without gaps', async ({ business, person }) => {
  const path = features.bookables.items.path;
  const named = (name: string, own = {}) => ({ ...newBookable(), name, ...own });
  // The course under "closed" has no restriction of its own. It belongs to collection f, which is
  // for staff, and that shuts it off from everybody else.
  await write(business, {
    [`${path}/a`]: named('Team meeting', { requiredGroups: ['staff'] }),
    [`${path}/b`]: named('For guests', { authStates: ['unauthenticated'] }),
    [`${path}/c`]: named('Team training', { requiredGroups: ['staff'] }),
    [`${path}/closed`]: named('Course of the team', { group: 'f' }),
    [`${path}/d`]: named('Yoga'),
    [`${path}/e`]: named('Pilates', { platforms: ['mobile', 'desktop'] }),
    [`${features.bookables.collections.path}/f`]: { name: 'Our courses', requiredGroups: ['staff'] },
  });
  // Two at a time, while up to four hidden classes lie before the first one for a member. The list
  // has to read on until two are found or nothing is left.
  const reads = { ctaDisplayType: 'list', dynamicHeading: '{{name}}', dynamicLimit: 2 } as const;
  const more = newCtaElement({ cta: 'More', dynamicLoadMore: true });
  await publish(
    business,
    { ...reads, heading: 'Classes', dynamicPath: path, ctas: [more] },
    {
      ...reads,
      heading: 'One',
      dynamicPath: `${path}/a`,
      dynamicPathType: 'document',
      ctas: [newCtaElement({ cta: 'Soon', dynamicNone: true })],
    },
    { ...reads, heading: 'Collections', dynamicPath: features.bookables.collections.path },
  );
  // The last class has to be named exactly, as the texts of all sections are then read at once, in
  // the order of the page.
  const listed = async (who: Who, last: string) => {
    const { page } = await person(who, { at });
    // Each section finds its own, in any order
    for (const name of ['One', 'Collections']) await page.getByRole('region', { name }).locator('ion-item h3').first().waitFor();
    await page.getByRole('region', { name: 'Classes' }).getByText(last).waitFor();
    return (await page.locator('app-content-detail ion-item h3').allInnerTexts()).join(', ');
  };
  // A member passes over a, b, c and closed, and gets d and e. That fills the limit of 2, yet More
  // stays away because nothing comes after e. Soon stands in for document a, which members may not
  // see.
  assert.equal(await listed('member', 'Pilates'), 'Yoga, Pilates, Soon, Our courses', 'Nothing follows');
  // A guest gets b and d, and More, since e is still to come.
  assert.equal(await listed('guest', 'Yoga'), 'For guests, Yoga, More, Soon, Our courses');
  // Staff get a and c, skip b, which is for people who aren't signed in, and see document a itself
  // in the section One instead of Soon.
  assert.equal(await listed('staff', 'Team training'), 'Team meeting, Team training, More, Team meeting, Our courses');
});

journey('what is for others in a long list keeps nobody waiting', async ({ business, person }) => {
  const path = features.products.items.path;
  // Sorted by id, all sixty come before the single product that a guest may see.
  const forTeam = Array.from({ length: 60 }, (_, place) => [`${path}/a${place}`, { title: 'For the team', requiredGroups: ['staff'] }]);
  await write(business, { ...Object.fromEntries(forTeam), [`${path}/b`]: { title: 'Mat' } });
  await publish(business, { ctaDisplayType: 'list', dynamicHeading: '{{title}}', dynamicLimit: 2, dynamicPath: path });
  const ben = await person('guest');
  let asked = 0;
  await ben.page.routeWebSocket(/documents$/, (app) => {
    const server = app.connectToServer();
    // Once a handler is set, messages from the app have to be passed on by hand. The answers still
    // go through by themselves.
    app.onMessage((message) => {
      if (String(message).includes(`"${path}"`)) asked++;
      server.send(message);
    });
  });
  await ben.page.reload();
  await ben.open(at);
  await ben.see('Mat');
  // Asking for two at a time would take about thirty questions to get past sixty products, so
  // fewer than 15 means larger steps. The lower bound proves that the counter saw the traffic at
  // all.
  assert.ok(asked > 0 && asked < 15, `${asked} questions`);
});

journey('what was found for one week is never shown for the next, however slow the line is', async ({ business, person }) => {
  const anna = await person('member');
  const uid = uidOf(business, 'member1@example.com');
  const plan = (week: string) => ({ name: `Plan of week ${week}`, week });
  await write(business, { [`users/${uid}/orders/a`]: plan('1'), [`users/${uid}/orders/b`]: plan('2') });
  // Compares the field week of an order with the value that the address has for week.
  const byWeek = { ...newDynamicWhere(), staticProperty: 'week', operator: '==', queryValue: 'week' } as const;
  const reads = { dynamicPath: 'users/${uid}/orders', dynamicHeading: '{{name}}', ctaDisplayType: 'list' } as const;
  // Three sections: a button that changes the week in the address, a list that depends on the
  // week, and one that reads the same orders without it.
  await publish(
    business,
    { ctaDisplayType: 'button', ctas: [newCtaElement({ cta: 'Next week', queryParams: [{ key: 'week', type: 'text', value: '2' }] })] },
    { ...reads, dynamicWheres: [byWeek] },
    { ...reads, dynamicHeading: 'All: {{name}}' },
  );
  let isSlow = false;
  const held: (() => void)[] = [];
  await anna.page.routeWebSocket(/documents$/, (app) => {
    const server = app.connectToServer();
    // Holds back answers and nothing else; the questions of the app still reach the server.
    server.onMessage((message) => (isSlow ? void held.push(() => app.send(message)) : app.send(message)));
  });
  await anna.page.reload();
  await anna.open(`${at}&week=1`);
  await anna.see('Plan of week 1');
  await anna.see('All: Plan of week 2');

  // Slow from before the press, so that the answer for week 2 can't slip through.
  isSlow = true;
  await anna.tap('Next week');
  await anna.isAt(`${at}&week=2`);
  // The ^ matters: the third section still shows "All: Plan of week 1", which must not count here.
  await anna.seeNoMore(/^Plan of week 1/);
  // The list without a week has no reason to empty itself, so it stays while the other one waits.
  await anna.see('All: Plan of week 1');
  // The flag goes first, so that newer answers aren't held any more, and then the held ones go out
  // in the order they came.
  isSlow = false;
  for (const send of held) send();
  await anna.see('Plan of week 2');
});

journey('a press completes the page, takes the member into a group, leads on and says so', async ({ business, person }) => {
  await write(business, { 'groups/groups/groups/regulars': { id: 'regulars', name: 'Regulars', index: 0 } });
  // Names in double braces are filled from the address. With next=2, Level two sets level=2, and
  // On then leads to /location?level=2.
  await publish(business, {
    ctaDisplayType: 'list',
    ctas: [
      newCtaElement({ cta: 'Done', alertMessage: 'See you soon.', showCompleteOnCtaClicked: true, addToGroup: 'regulars' }),
      newCtaElement({ cta: 'Level two', queryParams: [{ key: 'level', type: 'text', value: '{{next}}' }] }),
      newCtaElement({ cta: 'On', route: '/location?level={{level}}' }),
      newCtaElement({ cta: 'Prices', route: '/contentdetail/prices', queryParams: [{ key: 'level', type: 'text', value: '3' }] }),
    ],
  });
  const price = newCtaElement({ cta: 'Ten dollars' });
  await write(business, { 'content/prices': newContentPage({ id: 'prices', heading: 'Prices', ctaDisplayType: 'list', ctas: [price] }) });
  const anna = await person('member', { at: `${at}&next=2` });
  await anna.tap('Done');
  await anna.see('See you soon.');
  await anna.see('Complete');
  await anna.tap('OK');
  await anna.tap('Level two');
  await anna.isAt(`${at}&next=2&level=2`);
  await anna.tap('Prices');
  await anna.see('Ten dollars');
  // The button brings its own level of 3, and next comes along from the page before.
  await anna.isAt('#/contentdetail/prices?next=2&level=3');
  await anna.page.goBack();
  // Back on the first page the level is 2 again; the 3 belonged to the address that was left.
  await anna.tap('On');
  await anna.isAt('#/location?level=2');
  const groups = `users/${uidOf(business, 'member1@example.com')}/groups`;
  // Done has also stored the membership: exactly one group, under the member's own documents.
  assert.deepEqual(
    business.documents.query({ collection: groups, where: [], order: [] }).map(({ id }) => id),
    ['regulars'],
  );
});

journey('a deck is swiped to the right to choose, to the left to go on, and begins again at its end', async ({ business, person }) => {
  await publish(business, {
    ctaDisplayType: 'swipe',
    ctas: ['Yoga', 'Pilates'].map((cta) => newCtaElement({ cta, route: `/location?class=${cta}` })),
  });
  const anna = await person('member', { at, width: 900 });
  // The sign of "by" gives the direction: a positive number drags to the right, a negative one to
  // the left.
  const swipe = async (by: number) => {
    // The card before glides out first
    await anna.page.waitForFunction(() => {
      // Waits until the deck rests where it belongs. Measured in motion, the box would be out of
      // date by the time the mouse is pressed.
      const deck = document.querySelector<HTMLElement>('app-swipe-deck > div')!;
      return !deck.getAnimations().length && ['', 'translateX(0px)'].includes(deck.style.transform);
    });
    const box = (await anna.page.locator('app-cta-tile').boundingBox())!;
    await anna.page.mouse.move(box.x + 200, box.y + 20);
    await anna.page.mouse.down();
    // Five small moves instead of one jump, so that the deck sees a drag in progress before the
    // release.
    await anna.page.mouse.move(box.x + 200 + by, box.y + 20, { steps: 5 });
    await anna.page.mouse.up();
  };
  await anna.see('Yoga');
  await swipe(-200);
  await anna.see('Pilates');
  await swipe(-200);
  // Two cards are used up after two swipes, so the note appears and the first card is back on top.
  await anna.see('No more content to load. Return to start');
  await anna.see('Yoga');
  await swipe(200);
  await anna.isAt('#/location?class=Yoga');
});

journey("staff's own block runs with the kit's tags, and starts again when it is saved", async ({ business, person }) => {
  // The script writes "Hello true" only if it finds the paragraph from the html and a
  // tuvo.database, so the html has to be in place before the script runs.
  const block = {
    ...newCodeBlock(),
    html: '<ion-button id="go">Go</ion-button><p id="said"></p>',
    scripts: [{ inline: "document.getElementById('said').textContent = 'Hello ' + !!tuvo.database", attributes: [] }],
  };
  await publish(business, { content: [block] });
  const anna = await person('member', { at });
  await anna.see('Hello true');
  // A shadow root shows that the browser treats the tag as a real Ionic component and not as an
  // unknown element.
  assert.ok(await anna.page.locator('#go').evaluate((button) => !!button.shadowRoot));
  // Writes the same document s0 again while the page is open, and the new text has to appear
  // without a reload.
  await publish(business, {
    content: [{ ...block, scripts: [{ inline: block.scripts[0].inline.replace('Hello', 'Bye'), attributes: [] }] }],
  });
  await anna.see('Bye true');
  // The script of the old version has to leave the document; otherwise two would match.
  assert.equal(await anna.page.evaluate(() => [...document.scripts].filter(({ text }) => /Hello|Bye/.test(text)).length), 1);
});

journey('a page that a member completes gets its tick, and staff see how long they stayed', async ({ business, person }) => {
  await write(business, {
    'contentContainers/course': newContentContainer({ id: 'course', title: 'Course', displayProperty: 'index' }),
    'content/welcome': newContentPage({
      id: 'welcome',
      heading: 'Welcome',
      topicId: 'course',
      ctas: [newCtaElement({ cta: 'Done', showCompleteOnCtaClicked: true, alertMessage: 'Well done' })],
    }),
    'content/secret': newContentPage({ id: 'secret', heading: 'Not for members', topicId: 'course', requiredGroups: ['staff'], index: 1 }),
  });
  const anna = await person('member', { at: '#/contentcontainers' });
  await anna.tap('Course');
  await anna.see('Welcome');
  await anna.seeNoMore('Not for members');
  await anna.tap('Welcome');
  await anna.isAt('#/content/course/welcome');
  // Where the business keeps how far this member has come with the page welcome.
  const path = `users/${uidOf(business, 'member1@example.com')}/contentEngagement/welcome`;
  // From another visit, on another device
  await write(business, { [path]: { id: 'welcome', title: 'Welcome', time: 60, complete: false, ctaClicked: null, date: new Date() } });
  // The page was opened before those 60 seconds arrived, so completing it has to build on a record
  // that changed in the meantime.
  await anna.tap('Done');
  await anna.see('Complete');
  await anna.tap('OK');
  // Stays a little over a second, so that there is time to add to the record.
  await anna.page.waitForTimeout(1100);
  await anna.page.goBack();
  await anna.page.getByLabel('Complete').waitFor();
  // The time is stored some while after leaving, so reading it at once could still give 60.
  await until(() => business.documents.read(path)!['time'] !== 60);
  const { time, complete, title } = business.documents.read(path)!;
  // More than 60 means that this visit was added to the other one instead of replacing it. The
  // upper bound catches a visit that is counted far too long.
  assert.ok(time > 60 && time < 180, `${time} seconds`);
  assert.deepEqual([complete, title], [true, 'Welcome']);
});

journey('a film stops when the next lesson covers it, and what is typed there stays', async ({ business, person }) => {
  // Four cases: a film that somebody starts, a silent background that plays by itself, a foreign
  // player that may play by itself, and a frame with something to type into.
  const html = `
    <canvas></canvas><video id="film"></video><video id="ground" autoplay muted></video>
    <iframe id="player" allow="autoplay" srcdoc="A film"></iframe><iframe id="form" srcdoc="<input>"></iframe>`;
  // Drawing on the canvas again and again gives the videos a stream with a moving picture, so no
  // film file is needed. A play that was refused is tried again every 100 ms.
  const inline = `
    const canvas = document.querySelector('canvas');
    const context = canvas.getContext('2d');
    setInterval(() => context.fillRect(0, 0, 9, 9), 50);
    for (const film of document.querySelectorAll('video')) {
      film.srcObject = canvas.captureStream();
      // Browsers refuse until somebody has typed or pressed something there
      const play = () => film.play().catch(({ name }) => name === 'NotAllowedError' && setTimeout(play, 100));
      void play();
    }`;
  await write(business, {
    'content/one': newContentPage({
      id: 'one',
      heading: 'Lesson one',
      content: [{ ...newCodeBlock(), html, scripts: [{ inline, attributes: [] }] }],
      ctaDisplayType: 'button',
      ctas: [newCtaElement({ cta: 'Go on', route: '/contentdetail/two' })],
    }),
    'content/two': newContentPage({ id: 'two', ctaDisplayType: 'button', ctas: [newCtaElement({ cta: 'Lesson two' })] }),
  });
  const anna = await person('member', { at: '#/contentdetail/one' });
  const { page } = anna;
  // The first two say whether a video runs, the third whether the player's frame is in the
  // document at all. The videos have to stay in the document even when covered, or reading
  // "paused" would throw.
  const plays = (film: boolean, ground: boolean, player: boolean) =>
    page.waitForFunction((expected) => {
      const isPlaying = (id: string) => !document.querySelector<HTMLVideoElement>(`#${id}`)!.paused;
      return `${isPlaying('film')} ${isPlaying('ground')} ${!!document.querySelector('#player')}` === expected;
    }, `${film} ${ground} ${player}`);
  // Typing comes first, because it is also what lets the browser start the film.
  await page.frameLocator('#form').locator('input').fill('Kim');
  await plays(true, true, true);
  await anna.tap('Go on');
  await anna.see('Lesson two');
  await plays(false, false, false);
  await page.goBack();
  // On the way back the background runs again and the player is there again, but the film waits
  // for somebody to start it.
  await plays(false, true, true);
  // A frame that is removed and added loads anew, so the text proves that this one was left alone.
  assert.equal(await page.frameLocator('#form').locator('input').inputValue(), 'Kim');
});

journey('a lesson that is completed without a connection has its tick, also once the app was closed', async ({ business, person }) => {
  const done = newCtaElement({ cta: 'Done', showCompleteOnCtaClicked: true, alertMessage: 'Well done' });
  await write(business, {
    'contentContainers/course': newContentContainer({ id: 'course', title: 'Course', displayProperty: 'index' }),
    'content/start': newContentPage({
      id: 'start',
      heading: 'Start here',
      topicId: 'course',
      ctas: [newCtaElement({ cta: 'Next', showCompleteOnCtaClicked: true, route: '/contentdetail/one' })],
    }),
    'content/one': newContentPage({ id: 'one', heading: 'Lesson one', topicId: 'course', ctas: [done] }),
  });
  const anna = await person('member');
  // When set, messages are dropped in both directions while the socket stays open, so nothing
  // tells the app that the line is dead.
  let isCut = false;
  await anna.page.routeWebSocket(/documents$/, (app) => {
    const server = app.connectToServer();
    server.onMessage((message) => void (isCut || app.send(message)));
    app.onMessage((message) => void (isCut || server.send(message)));
  });
  await anna.page.reload();
  await anna.open('#/content/course');
  await anna.tap('Start here');
  await anna.tap('Next');
  await anna.see('Done');
  const stored = (page = 'one') => business.documents.read(`users/${uidOf(business, 'member1@example.com')}/contentEngagement/${page}`);
  // The first lesson has to be stored before the line goes, so that just the second one is
  // completed without it.
  await until(() => stored('start')?.['complete'] === true);
  isCut = true;
  await anna.tap('Done');
  await anna.see('Well done');
  await anna.tap('OK');
  await anna.page.goBack();
  await anna.isAt('#/content/course/start');
  await anna.page.goBack();
  // The second tick is that of the lesson the business doesn't know about yet.
  await anna.page.getByLabel('Complete').nth(1).waitFor();
  // Nothing has arrived at the business, so the tick came from what the browser itself remembers.
  assert.ok(!stored()?.['complete']);

  // Leaving for an empty page closes the app, and the line is mended while it is closed. The
  // completion therefore has to survive outside the running page.
  await anna.page.goto('about:blank');
  isCut = false;
  // Starts at another place than the lesson: what was left over has to be sent without opening the
  // lesson again.
  await anna.page.goto(`${business.url}/#/location`);
  await until(() => stored()?.['complete'] === true);
});
