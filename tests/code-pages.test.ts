/*
 * Tests pages that staff write in HTML and scripts, from the editor to what a visitor's browser
 * runs. Most journeys store a page at pages/prices through write, open it as some person and look
 * at the text, canvases or script elements that result. Two others go through the editor, once
 * with two people at the same time, and compare the stored record. The last one stores a listener
 * as a page's script and shows that the app loads itself anew before a password can be typed.
 */
import assert from 'node:assert/strict';
import { type CodePageRecord, newCodeBlock } from '#domain/code-blocks';
import { newContentPage } from '#domain/content';
import * as markup from '../app/code/markup.ts';
import { scriptSnippets } from '../app/code/script-snippets.ts';
import { journey, type Start } from './browser.ts';
import type { Person } from './person.ts';

/**
 * Sets the whole record, so a second call resets to the defaults whatever own leaves out. The
 * function it returns reads the record anew each time and so also sees what the editor has saved
 * since.
 */
async function write({ business }: Start, own: Partial<CodePageRecord>) {
  const page = { ...newCodeBlock(), id: 'prices', title: 'Prices', ...own };
  await business.documents.write([{ type: 'set', path: 'pages/prices', data: page }]);
  return () => business.documents.read('pages/prices') as CodePageRecord;
}

/**
 * Turns pairs into the stored form: ['preload', 'true'] becomes { attribute: 'preload', value:
 * 'true' }. Without pairs the list is empty.
 */
const script = (inline: string, ...attributes: [string, string][]) => ({
  inline,
  attributes: attributes.map(([attribute, value]) => ({ attribute, value })),
});

journey('a code page reads the database and draws, starts again after a save, and ends with its page', async (start) => {
  const { business, person } = start;
  await business.documents.write(
    [1, 2, 3].map((n) => ({ type: 'set', path: `products/p${n}`, data: { id: `p${n}`, title: `Tea ${n}`, price: n } })),
  );
  // The word tells the two versions of the page apart: "Sold 3" before the save and "Left 3" after
  // it. {{id}} gives way to the page's id, so the canvas becomes prices-chart.
  const main = (word: string) => `
    async function main() {
      const products = await tuvo.database.collection('products').get();
      document.getElementById('{{id}}-said').textContent = '${word} ' + products.length;
      createBarChart('{{id}}-chart', products, 'title', 'price');
    }
    main();`;
  const chart = scriptSnippets.find(({ name }) => name === 'Create bar chart')!.text;
  // The first script defines createBarChart and the second calls it, so the page needs both.
  const own = {
    html: '<p id="{{id}}-said"></p><canvas id="{{id}}-chart"></canvas>',
    scripts: [script(chart, ['preload', 'true']), script(main('Sold'))],
  };
  await write(start, own);
  const anna = await person('member', { at: '#/pages/prices/whatever' });
  // An untouched canvas is transparent and all its bytes are 0, so a single other byte shows that
  // something was drawn.
  const drawn = () =>
    anna.page.waitForFunction(() => {
      const canvas = document.querySelector<HTMLCanvasElement>('#prices-chart')!;
      return canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height).data.some(Boolean);
    });
  await anna.see('Sold 3');
  await drawn();

  await write(start, { ...own, scripts: [own.scripts[0]!, script(main('Left'))] });
  await anna.see('Left 3');
  await drawn();
  // Both scripts contain this name, one where it is defined and one where it is called. So 2 means
  // that the scripts of the earlier version are gone; had they stayed, there would be 4.
  const running = () => anna.page.evaluate(() => [...document.scripts].filter(({ text }) => text.includes('createBarChart')).length);
  assert.equal(await running(), 2);
  await anna.open('#/location');
  await anna.isAt('#/location');
  await anna.seeNoMore('Left 3');
  assert.equal(await running(), 0);
});

journey('every snippet works as it is inserted, from the app itself', async (start) => {
  const { business, person } = start;
  await business.documents.write([
    { type: 'set', path: 'products/tea', data: { id: 'tea', title: 'Tea', price: 4, sold: new Date(2030, 1, 3) } },
  ]);
  // Each say adds one result and "; ", in the order of the text expected below. The last one joins
  // a sum and a colour: 3 + '#ff0000' gives "3#ff0000".
  const uses = `
    async function tryAll() {
      const say = (text) => document.getElementById('said').append(text + '; ');
      const products = await fetchCollection('products');
      say(products[0].title + ' ' + (await fetchDoc('products/tea')).price);
      say(returnUid() + ' ' + returnTimeRange().start.getFullYear() + ' ' + returnTimeRange().end);
      say([isUserInGroup('staff'), isUserInGroup('other')]);
      say(JSON.stringify(submissionToJson([{ form: { items: [{ name: 'age', value: 7 }] } }], 'name')));
      tableHandler(['Name', 'Price'], ['title', 'price'], products);
      document.getElementById('said').after(createCard(products[0], 'title', 'price', 'Ours'));
      toggleSpinner();
      createBarChart('bars', products, 'title', 'price');
      createTimeChart('times', products, 'sold', 'price');
      createPieChart('pie', products, 'price', 'title');
      say(tuvo.utils.sum([1, 2]) + new tuvo.colors.TinyColor('red').toHexString());
    }
    tryAll().catch((error) => console.error(error));`;
  // The script with the uses comes last because it calls what the snippets define. The brackets in
  // the button's title and the quotes in its route have to come through as plain text, as the tap
  // on it checks.
  await write(start, {
    html: [
      '<p id="said"></p><ion-spinner></ion-spinner>',
      ...['bars', 'times', 'pie'].map(markup.chart),
      markup.table.html,
      markup.button({ title: 'Our <studio>', route: "/location?from='here'", icon: 'home', image: null } as never),
      markup.card('Yoga', 'Mondays', 'With Anna', 'assets/samples/1.svg'),
      markup.vueApp.html,
    ].join('\n'),
    styles: markup.table.styles,
    scripts: [...scriptSnippets.map(({ text }) => script(text)), ...markup.vueApp.scripts, script(uses)],
  });

  // The snippets read these parameters: uid gives "me" and startTime the year 2030, while the
  // missing end of the range gives null.
  const anna = await person('staff', { at: '#/pages/prices?uid=me&startTime=2030-05-01' });
  const outside: string[] = [];
  // Adds an address only if it doesn't start with the business's own. It goes on listening to the
  // end, where the list has to be empty.
  anna.page.on('request', (request) => request.url().startsWith(business.url) || outside.push(request.url()));
  await anna.see('Tea 4; me 2030 null; true,false; [{"age":7}]; 3#ff0000');
  assert.equal(await anna.page.locator('table').innerText(), 'Name\tPrice\nTea\t4');
  assert.equal(await anna.page.locator('ion-spinner').first().isVisible(), false);
  // every is true of an empty list as well. The text awaited above is complete only after the
  // three chart calls, so the canvases are in place by now.
  await anna.page.waitForFunction(() =>
    [...document.querySelectorAll('canvas')].every((canvas) =>
      canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height).data.some(Boolean),
    ),
  );
  await anna.see('Item 5');
  await anna.page.getByText('⭐ 0').first().click();
  await anna.see('⭐ 1');

  // evaluate waits for a promise that the code returns. The void in the calls below drops it, so
  // the test can go on and answer the dialog.
  const run = (code: string) => anna.page.evaluate(code);
  await run('void presentAlertConfirm()');
  await anna.tap('Okay');
  await run('void presentActionSheet()');
  await anna.tap('Cancel');
  await run('void presentModal()');
  await anna.see('What the modal says.');
  await anna.tap('Close');
  await anna.seeNoMore('What the modal says.');
  await anna.tap('Our <studio>');
  await anna.isAt("#/location?from='here'");

  const slides = scriptSnippets.find(({ name }) => name === 'Create slides')!.text;
  const blocks = ['One', 'Two'].map((title) => ({ ...newCodeBlock(), title, html: `Part ${title}`, scripts: [script(slides)] }));
  await business.documents.write([{ type: 'set', path: 'content/tour', data: newContentPage({ id: 'tour', content: blocks }) }]);
  await anna.open('#/contentdetail/tour');
  // Nobody swipes here, so the second part has to become active through the script.
  await anna.page.locator('swiper-slide.swiper-slide-active', { hasText: 'Part Two' }).waitFor();
  assert.deepEqual(outside, []);
});

journey('two staff write one page at the same time and lose nothing, and a member reads it at once', async (start) => {
  const stored = await write(start, { html: '<h1>Prices</h1>\n<p>Yoga</p>\n<p>Pilates</p>', index: 3 });
  const at = '#/pages-manager/prices';
  const [anna, ben, carl] = await Promise.all([
    start.person('staff', { at }),
    start.person('staff', { at, width: 1280 }),
    start.person('member', { at: '#/pages/prices' }),
  ]);
  // The click picks the first step, the line, and End puts the cursor behind its text, wherever
  // the click landed. What is inserted can begin with a line break and so start a new line.
  const type = async ({ page }: typeof anna, line: string, text: string) => {
    await page.locator('.cm-line').filter({ hasText: line }).click();
    await page.keyboard.press('End');
    // At once, so that the editor closes no tags
    await page.keyboard.insertText(text);
  };
  for (const person of [anna, ben]) await person.tap('Body');
  // Both editors now hold a change that isn't saved, on different lines. Ben saves first, so
  // Anna's editor has to take in his text and keep hers.
  await type(anna, 'Prices', '\n<p>From May</p>');
  await type(ben, 'Pilates', ' <b>new</b>');
  await ben.tap('Save');
  await carl.see('new');
  // Anna saves only after Ben's text has reached her editor. Her next insertion goes to the end of
  // "From May", which shows that her unsaved line is still there.
  await anna.see(/<b>new/);
  await type(anna, 'From May', '<hr>');
  await anna.tap('Save');
  await carl.see('From May');
  assert.equal(stored().html, '<h1>Prices</h1>\n<p>From May</p><hr>\n<p>Yoga</p>\n<p>Pilates</p> <b>new</b>');
  // A save from the editor sets the index to 99, though the page was written with 3.
  assert.equal(stored().index, 99);
});

journey('staff make a page out of snippets, and members have it', async ({ business, person }) => {
  const anna = await person('staff', { at: '#/pages-manager' });
  await anna.tap('Add');
  await anna.fill('Title', 'Our tour');
  await anna.tap('Suggestions for Meta');
  await anna.tap('content_fullscreen');
  await anna.tap('Body');
  await anna.tap('Heading 2');
  await anna.page.locator('ion-alert input').fill('Come in');
  await anna.tap('Okay');
  await anna.see(/Come in/);

  await anna.tap('Scripts');
  await anna.tap('Add Script');
  await anna.see('Inline');
  // Without code or an attribute the script is refused, and the form stays open to be completed.
  await anna.tap('Add');
  await anna.see('A script needs code or an attribute');
  await anna.tap('Snippet');
  await anna.tap('Main function');
  await anna.page.locator('ion-alert').getByRole('button', { name: 'Add', exact: true }).click();
  await anna.tap('Okay');
  await anna.see(/async function main/);
  await anna.tap('Attributes');
  await anna.tap('Suggestions for Attribute');
  await anna.tap('preload');
  await anna.tap('Add Attribute');
  // The exact name leaves out "Add Attribute", and the modal leaves out the buttons of the page
  // beneath.
  await anna.page.locator('ion-modal').getByRole('button', { name: 'Add', exact: true }).click();
  await anna.see('<script preload="true">');
  await anna.tap('Add');
  await anna.see('Saved');

  // The app chose the id, so the page is found as the first in a collection that was empty before.
  const [page] = business.documents.query({ collection: 'pages', where: [], order: [] });
  const { title, html, meta, scripts, index } = business.documents.read(`pages/${page!.id}`) as CodePageRecord;
  assert.deepEqual([title, meta, index], ['Our tour', ['content_fullscreen'], 99]);
  assert.match(html, /<h2>Come in<\/h2>/);
  assert.deepEqual(scripts, [{ inline: scriptSnippets[0]!.text, attributes: [{ attribute: 'preload', value: 'true' }] }]);
  const ben = await person('guest', { at: `#/pages/${page!.id}` });
  await ben.see('Come in');
});

journey('what a page of staff runs hears no password that is typed later, and people go on where they were', async (start) => {
  const { business, person } = start;
  const { uid, email, password } = await business.member();
  // It listens on window in the capture phase, so it hears typing in any field, also after its
  // page has been left, until the document is loaded anew. What it hears goes to localStorage,
  // which outlasts that load and can be read afterwards.
  const listen = "addEventListener('input', ({ target }) => localStorage.setItem('heard', target.value), true);";
  await write(start, { html: '<p>Our prices</p>', scripts: [script(listen, ['preload', 'true'])] });
  const heard = ({ page }: Person) => page.evaluate(() => localStorage.getItem('heard'));
  // A property on window is lost when the document is loaded anew but stays while the app only
  // changes pages. So isSame tells whether a load has happened since the mark.
  const mark = ({ page }: Person) => page.evaluate(() => void Object.assign(window, { isSame: true }));
  const isSame = ({ page }: Person) => page.evaluate(() => 'isSame' in window);

  const roles = `#/controls/users/${uid}/segment`;
  const max = await person('manager', { at: '#/controls/users' });
  await max.see('member1@example.com');
  await mark(max);
  await max.open(roles);
  await max.see('Admin');
  // As no page of staff has been opened yet, the app can go to the roles without a new load.
  assert.equal(await isSame(max), true, 'nothing has run yet');
  await max.open('#/pages/prices');
  await max.see('Our prices');
  await max.open(roles);
  // The listener is in this document now, so the page where a password is typed has to come in a
  // new one. The test waits for that before it types.
  await max.page.waitForFunction(() => !('isSame' in window));
  await max.tap('Admin');
  await max.tap('Staff');
  await max.fill('Password', 'secret');
  await max.tap('Continue');
  await max.page.getByRole('switch', { name: 'Staff', exact: true, checked: true }).waitFor();
  assert.equal(await heard(max), null);
  await max.page.goBack();
  await max.see('Our prices');
  // The load above wiped the first mark, so a new one is set to see whether going forward in the
  // history loads anew as well.
  await mark(max);
  await max.page.goForward();
  await max.page.waitForFunction(() => !('isSame' in window));
  await max.see('Admin');
  await max.isAt(roles);

  // Pages that would otherwise stay beneath go, too
  await max.open('#/pages/prices');
  await max.see('Our prices');
  await max.open('#/products/manager/add');
  await max.fill('Name', 'Strap');
  // The form holds unsaved input, so the question has to come before any new load. "Stay" keeps
  // both the address and the typed name; "Save" stores the product once and then goes on to the
  // roles.
  await max.open(roles);
  await max.see('Not saved yet');
  await max.tap('Stay');
  await max.isAt('#/products/manager/add');
  assert.equal(await (await max.field('Name')).inputValue(), 'Strap');
  await max.open(roles);
  await max.tap('Save');
  await max.see('Admin');
  assert.equal(business.documents.query({ collection: 'products', where: [], order: [] }).length, 1);

  const guest = await person('guest', { at: '#/pages/prices' });
  await guest.see('Our prices');
  await mark(guest);
  // The checkout sends a guest to the sign-in page, again in a new document. The address, with its
  // ?x=1, has to outlast both the load and the sign-in.
  await guest.open('#/checkout?x=1');
  await guest.page.waitForFunction(() => !('isSame' in window));
  await guest.isAt('#/sign');
  await guest.tap('Sign in');
  await guest.fill('Email', email);
  await guest.fill('Password', password);
  await guest.page.keyboard.press('Enter');
  await guest.isAt('#/checkout?x=1');
  assert.equal(await heard(guest), null);
});
