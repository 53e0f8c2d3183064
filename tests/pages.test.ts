/*
 * Drives the content manager and the member's view of it in a browser, then checks what was stored
 * as well as what was seen. A test usually seeds documents straight into the business, opens one
 * or more people on a hash address, lets them tap and fill by visible text, and reads the
 * documents back. Members are left on an open page while staff save, so a text that appears there
 * has arrived without a reload. The steps are strictly sequential: a message such as "Saved
 * content" has to be seen before the stored page is read, and has to be gone before the next one
 * can be waited for.
 */
import assert from 'node:assert/strict';
import { type ContentPageRecord, newContentContainer, newContentPage } from '#domain/content';
import { linkElement, newCtaElement } from '#domain/cta-element';
import type { Data } from '#domain/documents';
import { journey, type Start } from './browser.ts';

/**
 * Reads the whole collection from the store behind the app, with no filter and no set order. Tests
 * that take the first entry therefore rely on there being just one page.
 */
const stored = ({ business }: Start, collection: string): Data[] => business.business.documents.query({ collection, where: [], order: [] });
const segments = 'groups/groups/groups';

/**
 * Stores two containers and any given pages, each page under its own id, in one write before
 * anybody opens the app. "News" exists beside "Home" so that there is more than one collection.
 * The returned documents let a test read the same store later.
 */
async function withHome(start: Start, ...pages: ContentPageRecord[]) {
  const { documents } = start.business.business;
  await documents.write([
    { type: 'set', path: 'contentContainers/home', data: newContentContainer({ id: 'home', title: 'Home', displayProperty: 'stack' }) },
    { type: 'set', path: 'contentContainers/news', data: newContentContainer({ id: 'news', title: 'News', index: 1 }) },
    ...pages.map((data) => ({ type: 'set', path: `content/${data.id}`, data }) as const),
  ]);
  return documents;
}

journey('staff make a section with elements and code, and put it into the tab bar; a member has every save at once', async (start) => {
  await withHome(start);
  const anna = await start.person('staff', { at: '#/contentManager?collectionId=home' });
  await anna.tap('Add');
  await anna.see('Page section');
  await anna.fill('Heading', 'Classes');
  await anna.tap('Elements');
  // Each element asks for a segment of its own by name. The segments are looked for only after the
  // page is saved, since the elements first live in the unsaved form.
  for (const name of ['Yoga', 'Dance']) {
    await anna.tap('Add Element');
    await anna.fill('Heading', name);
    await anna.tap('Advanced');
    await anna.fill('New segment', `${name} fans`);
    await anna.tap('Add');
    await anna.see(name);
  }
  await anna.tap('Display');
  await anna.tap('Grid');
  await anna.tap('Columns (phone)');
  await anna.tap('2 columns per row');
  await anna.tap('Done');
  await anna.tap('Add');
  await anna.see('Added content');

  // "Added content" has been seen by now, so the page exists. Its generated id is needed for both
  // the editor's address and the member's.
  const [page] = stored(start, 'content') as ContentPageRecord[];
  await anna.isAt(`#/contentManager/${page!.id}`);
  // Ben opens the page before the next edits and does not load it again until the tab bar is
  // tried, so his later texts must come from live updates.
  const ben = await start.person('member', { at: `#/contentdetail/${page!.id}?home=home` });
  await ben.see('Dance');
  const { topicId, topicTitle, heading, ctaDefaultColWidthSm } = page!;
  // A page bound to the container by id alone has no title of it, hence null. "2 columns per row"
  // is stored as the string '6', not as the number chosen.
  assert.deepEqual([topicId, topicTitle, heading, ctaDefaultColWidthSm], ['home', null, 'Classes', '6']);
  // The suffix keeps out segments that the business may already hold. Each element's `addToGroup`
  // is then traced back to a name, which proves that Yoga and Dance were not swapped.
  const made = stored(start, segments).filter(({ name }) => name.endsWith(' fans'));
  assert.deepEqual(
    page!.ctas.map(({ addToGroup }) => made.find(({ id }) => id === addToGroup)?.['name']),
    ['Yoga fans', 'Dance fans'],
  );
  assert.equal(made[0]!['description'], 'Group to manage users who complete content. (Classes)');

  // What is edited now belongs to the stored page
  await anna.tap('Elements');
  // After the first save the editor works on the stored page, so "Done" on an element saves it at
  // once, without a tap on "Save".
  await anna.tap('Yoga');
  await anna.fill('Description', 'Every morning');
  await anna.tap('Done');
  await anna.see('Saved content');
  await ben.see('Every morning');

  await anna.tap('Code');
  await anna.tap('Add Block');
  await anna.fill('Title', 'Offer');
  await anna.tap('Body');
  await anna.fill('Body', '<p>Ten for nine</p>');
  await anna.tap('Add');
  // The message of the previous save has to disappear first, so that it is not taken for an answer
  // to the code block, which is saved by the next tap.
  await anna.seeNoMore('Saved content');
  await anna.tap('Save');
  await ben.see('Ten for nine');
  await anna.tap('Tools');
  await anna.tap('Add to navigation');
  await anna.tap('Where');
  await anna.tap('Tabbar');
  await anna.tap('Add');
  // Ben leaves the page and comes back by the new tab, which shows that the entry reached his open
  // app and leads to the right page.
  await ben.open('#/location');
  await ben.tap('Classes');
  await ben.see('Ten for nine');
  // One inner list means one page: all the saves went into the same record. Dance still has null,
  // so editing Yoga left its neighbour alone.
  assert.deepEqual(
    stored(start, 'content').map(({ ctas }) => ctas.map((cta: Data) => cta['description'])),
    [['Every morning', null]],
  );
});

journey('the app’s own address as a link opens in the same tab, and is stored as a page', async ({ business, person }) => {
  const { documents } = business.business;
  const anna = await person('staff', { at: '#/controls' });
  // The origin is read from the open page because it is known only while the app runs. The link is
  // thus a full address that happens to point into the app itself.
  const route = `${new URL(anna.page.url()).origin}/#/location`;
  const section = newContentPage({ id: 'links', heading: 'Links', ctas: [linkElement({ route, title: 'Find us' })] });
  await documents.write([{ type: 'set', path: 'content/links', data: section }]);
  const ben = await person('member', { at: '#/contentdetail/links' });
  await ben.tap('Find us');
  await ben.isAt('#/location');
  // A link opened in a new tab would raise this count to 2, even though Ben's own tab had stayed
  // where it was.
  assert.equal(ben.page.context().pages().length, 1);

  await anna.open('#/contentManager/links');
  await anna.tap('Elements');
  await anna.tap('Find us');
  // Staff paste a full address again, origin and "/#/profile". What is stored is only '/profile',
  // so the link does not depend on where the app is served.
  await anna.fill('Link', route.replace('location', 'profile'));
  await anna.tap('Done');
  await anna.see('Saved content');
  assert.equal((documents.read('content/links') as ContentPageRecord).ctas[0]!.route, '/profile');
});

journey('two staff edit an element that was made from a link, and it stays one', async (start) => {
  const section = newContentPage({ id: 'links', heading: 'Links', ctas: [linkElement({ route: '/location', title: 'Find us' })] });
  await start.business.documents.write([{ type: 'set', path: 'content/links', data: section }]);
  const at = '#/contentManager/links';
  // Both editors are open before either saves, so each form starts from the same stored element.
  const [anna, ben] = await Promise.all([start.person('staff', { at }), start.person('staff', { at })]);
  for (const one of [anna, ben]) {
    await one.tap('Elements');
    await one.tap('Find us');
  }
  await anna.fill('Heading', 'Where we are');
  await ben.fill('Description', 'By the lake');
  // The saves run one after the other. Ben's form was opened with the heading "Find us", and his
  // later save must carry only his description, or it would undo Anna's heading.
  for (const one of [anna, ben]) {
    await one.tap('Done');
    await one.see('Saved content');
  }
  const [page] = stored(start, 'content');
  assert.deepEqual(
    page!['ctas'].map(({ cta, description }: Data) => [cta, description]),
    [['Where we are', 'By the lake']],
  );
});

journey('a segment is made with the save that first stores its element, and never again', async (start) => {
  // This element is already stored with the name of a new segment but without a segment. Saving
  // the page again must not make "Nobody" after the fact.
  const old = newCtaElement({ cta: 'Old', newUserGroupName: 'Nobody' });
  const documents = await withHome(start, newContentPage({ id: 'a', heading: 'Classes', topicId: 'home', ctas: [old] }));
  // Counted before the editor opens, so the later comparison shows exactly how many segments the
  // saves have made.
  const before = stored(start, segments).length;
  const anna = await start.person('staff', { at: '#/contentManager/a' });
  await anna.tap('Elements');
  await anna.tap('Add Element');
  await anna.fill('Heading', 'New');
  await anna.tap('Advanced');
  await anna.fill('New segment', 'Fans');
  await anna.tap('Add');
  await anna.tap('Save');
  await anna.see('Saved content');
  // A function, because the page is read afresh after each save. It gives one entry per element,
  // in page order: first "Old", then "New".
  const added = () => (documents.read('content/a') as ContentPageRecord).ctas.map(({ addToGroup }) => addToGroup);
  const [fans] = stored(start, segments).filter(({ name }) => name === 'Fans');
  assert.deepEqual([added(), stored(start, segments).length], [[null, fans!['id']], before + 1]);

  // Without this wait the message of the first save could satisfy the check after the second, and
  // the store would be read too early.
  await anna.seeNoMore('Saved content');
  await anna.tap('New');
  await anna.tap('Advanced');
  await anna.tap('Segment');
  // "None" takes the element out of its segment. The segment itself stays and no second one is
  // made, so the count is still one above the start while both entries are null.
  await anna.page.getByRole('radio', { name: 'None' }).click();
  await anna.tap('Done');
  await anna.see('Saved content');
  assert.deepEqual([added(), stored(start, segments).length], [[null, null], before + 1]);
});

journey('staff bind a page to records, and move it to another collection', async (start) => {
  const page = newContentPage({ id: 'a', heading: 'Team', topicId: 'home', topicTitle: 'Home' });
  const documents = await withHome(start, page);
  // The levels lie on either side of the filter value: with "> 2", level 1 drops out and level 5
  // stays.
  await documents.write([
    { type: 'set', path: 'products/x', data: { id: 'x', title: 'Breathing', level: 1 } },
    { type: 'set', path: 'products/y', data: { id: 'y', title: 'Headstand', level: 5 } },
  ]);
  const anna = await start.person('staff', { at: '#/contentManager/a', width: 1280 });
  await anna.tap('Dynamics');
  // Single quotes keep this as literal text for the app to fill in; in backticks TypeScript would
  // try to insert a variable.
  await anna.fill('Data path', '${rid}');
  await anna.fill('Rid', 'products');
  await anna.tap('Add Filter');
  await anna.fill('Property (static)', 'level');
  await anna.tap('Operator');
  await anna.tap('>');
  await anna.tap('Value type');
  // The field yields text, so the type has to be chosen for '2' to be stored as the number 2,
  // which the strict comparison at the end requires.
  await anna.tap('Number');
  await anna.fill('Value (static)', '2');
  await anna.tap('Add');
  await anna.tap('Fetch demo data');
  await anna.see('Data returned');
  await anna.tap('Add data to Heading');
  await anna.tap('title');
  const preview = anna.page.locator('app-section-preview');
  // Waits until the record's title has replaced the placeholder. The count below does not wait, so
  // it means something only after this.
  await preview.getByRole('heading', { name: 'Headstand', includeHidden: true }).waitFor();
  assert.equal(await preview.getByText('Breathing').count(), 0);

  await anna.tap('Restrict');
  await anna.tap('Switch collection');
  // Leaving the collection clears both the id and the title of it; a title left behind would still
  // name "Home".
  await anna.tap('None');
  await anna.tap('Save');
  await anna.see('Saved content');
  const { dynamicHeading, dynamicWheres, topicId, topicTitle } = documents.read('content/a') as ContentPageRecord;
  assert.deepEqual([dynamicHeading, dynamicWheres[0]!.staticValue, topicId, topicTitle], ['{{title}}', 2, null, null]);
});
