/*
 * Runs whole journeys in real browser sessions to check the side menu, the tabs and the header
 * bars, for staff, members and guests. Most journeys write the record `theme/theme` or a person's
 * badge straight into the store and then read the open pages by role, name and text; one builds a
 * menu link by hand instead. The browsers share one store per journey, so a write shows up in
 * sessions that are already open. The steps depend on their order: something that must appear is
 * awaited first, and what must be absent is checked after it.
 */
import assert from 'node:assert/strict';
import { setTimeout as pause } from 'node:timers/promises';
import { newToolbar, newToolbarElement, newToolbarSubelement } from '#domain/header-bars';
import { type MenuEntry, newMenuEntry } from '#domain/menu';
import type { ThemeSettings } from '#domain/theme';
import { journey } from './browser.ts';
import type { Person } from './person.ts';

/**
 * The defaults come first, then title and route, then `rule`, so a rule such as `authStates` wins
 * over the default of the same name.
 */
const entry = (title: string, route: string, rule: Partial<MenuEntry> = {}) => ({ ...newMenuEntry([]), title, route, ...rule });

journey('what staff change about the app is in every open one, for those who may see it', async ({ business, person }) => {
  const [anna, guest, staff] = await Promise.all([
    person('member', { at: '#/location' }),
    person('guest', { at: '#/location' }),
    person('staff', { width: 1400, at: '#/products' }),
  ]);
  const everybody = [anna, guest, staff];
  // The flag lives in the page's global scope, so a reload would wipe it and reading `reloaded` at
  // the end would throw instead of giving false. It is set only once a heading is there, when the
  // first load is through.
  for (const { page } of everybody) {
    await page.getByRole('heading', { level: 1 }).first().waitFor();
    await page.evaluate(() => Object.assign(globalThis, { reloaded: false }));
  }

  // The lists are written whole, with the present entries in front, so the new bar, page and tab
  // come in addition to what is there.
  const { toolbars, pages, tabs } = business.documents.read('theme/theme') as ThemeSettings;
  const news = { ...newToolbarElement(), type: 'text' as const, text: 'Open day on Sunday' };
  const change: ThemeSettings = {
    toolbars: [...toolbars!, { ...newToolbar(), showRoutes: ['/location'], elements: [news] }],
    pages: [...pages!, entry('Retreats', '/groups', { authStates: ['authenticated'] })],
    tabs: [...tabs!, entry('Join us', '/subscribables', { authStates: ['unauthenticated'] })],
    theme: { appprimary: '#aa3366' },
  };
  await business.documents.write([{ type: 'merge', path: 'theme/theme', data: { ...change } }]);

  // The new bar is tied to `/location`, where the member and the guest are. The tab is for people
  // who are signed out, so only the guest gets it.
  await anna.see('Open day on Sunday');
  await guest.see('Open day on Sunday');
  await guest.see('Join us');
  await anna.seeNoMore('Join us');
  // Retreats comes from the same write as the bar. Once it shows, the change has reached this
  // browser, and the missing bar means that `/products` is left out, not that the news is late.
  await staff.see('Retreats');
  await staff.seeNoMore('Open day on Sunday');
  await anna.tap('Menu');
  await anna.see('Retreats');
  await guest.tap('Menu');
  // An entry that guests do have is awaited first, so the menu is open before the absence of
  // Retreats counts.
  await guest.see('Memberships');
  await guest.seeNoMore('Retreats');
  await staff.tap('Our studio');
  await staff.see('Open day on Sunday');
  for (const { page } of everybody) {
    // This function runs inside the page, so it can use nothing from the test around it.
    const color = () => getComputedStyle(document.documentElement).getPropertyValue('--ion-color-primary');
    assert.equal(await page.evaluate(color), '#aa3366');
    assert.equal(await page.evaluate('reloaded'), false);
  }
});

journey('staff put their phone number into the menu as they write it', async ({ person }) => {
  const sam = await person('staff', { width: 1280, at: '#/pages/manager' });
  await sam.tap('Add link');
  await sam.tap('Website, phone or mail');
  // After "Our phone" the same question is expected once more. It is the second answer that
  // becomes the link.
  for (const typed of ['Our phone', '(091) 123 456']) {
    await sam.see('As www.example.com');
    // A handle stays with this one dialog. A locator would be looked up again, find the next
    // dialog and not notice that the first has gone.
    const question = (await sam.page.locator('ion-alert').elementHandle())!;
    await sam.page.locator('ion-alert input').fill(typed);
    await sam.tap('Add');
    // The next one looks the same
    await question.waitForElementState('hidden');
  }
  await sam.tap('Save');
  // The address keeps the digits alone: "(091) 123 456" becomes `tel:091123456`.
  await sam.page.locator('ion-menu a[href="tel:091123456"]').getByText('Call us').waitFor();
});

/** Goes on with the Tab key until the control with this name has the focus. */
async function reach({ page }: Person, role: 'button' | 'link', name: string) {
  const control = page.getByRole(role, { name, exact: true }).filter({ visible: true }).first();
  // Tab is pressed before the first look, so a control that has the focus already is left and must
  // be reached again. The limit of 25 turns an unreachable control into a failure instead of an
  // endless loop.
  for (let presses = 0; presses < 25; presses++) {
    await page.keyboard.press('Tab');
    // `:focus-visible` asks for more than `:focus`: the browser must also regard the focus as one
    // to be shown.
    if (await control.evaluate((element) => element.matches(':focus-visible'))) return control;
  }
  return assert.fail(`The keyboard doesn't get to "${name}".`);
}

journey('the menu, the header and the tabs can be used without seeing or touching them', async ({ business, person }) => {
  const anna = await person('member', { at: '#/location' });
  const { page } = anna;
  const title = (name: string) => page.getByRole('banner').getByRole('heading', { name, level: 1 });
  const menu = page.getByRole('navigation', { name: 'Menu' });
  await title('Our studio').waitFor();
  // The badge record lies under the user's id, which has to be looked up by email first. The 3
  // written there is the number that the menu link must speak.
  const [{ id: uid }] = business.documents.query({
    collection: 'users',
    where: [{ field: 'email', op: '==', value: 'member1@example.com' }],
    order: [],
  });
  await business.documents.write([{ type: 'set', path: `users/${uid}/badges/badges`, data: { newSupportMessages: 3 } }]);

  await reach(anna, 'button', 'Menu');
  await page.keyboard.press('Enter');
  await menu.getByRole('link', { name: 'Messages 3 new messages' }).waitFor();
  assert.equal(await menu.locator('[aria-current=page]').innerText(), 'Our studio');
  await reach(anna, 'link', 'Shop');
  await page.keyboard.press('Enter');
  await menu.waitFor({ state: 'hidden' });
  await title('Shop').waitFor();

  await reach(anna, 'button', 'Menu');
  await page.keyboard.press('Enter');
  await reach(anna, 'link', 'Book a class');
  // The focus is on a link within the menu here, so Escape is pressed from inside it.
  await page.keyboard.press('Escape');
  await menu.waitFor({ state: 'hidden' });

  await reach(anna, 'button', 'Cart');
  await page.keyboard.press('Enter');
  await anna.see('Nothing in cart');
  await page.keyboard.press('Escape');
  await anna.seeNoMore('Nothing in cart');

  await reach(anna, 'button', 'Book');
  await page.keyboard.press('Enter');
  await title('Book a class').waitFor();
  const tabs = page.getByRole('navigation', { name: 'Tabs' });
  await tabs.locator('[aria-current=page]').getByText('Book').waitFor();
});

journey('who opens a page with the keyboard, beside a menu that stays, goes on in that page', async ({ person }) => {
  const { page } = await person('member', { at: '#/location', width: 1280 });
  // `press` puts the focus on the link before it sends Enter, so the focus starts in the menu and
  // has to move over to the page's heading.
  await page.getByRole('link', { name: 'Shop', exact: true }).press('Enter');
  const title = page.getByRole('banner').getByRole('heading', { name: 'Shop', level: 1 });
  await title.waitFor();
  // What would take the focus away again comes after the page
  await page.waitForTimeout(500);
  assert.equal(await title.evaluate((heading) => heading === document.activeElement), true);
});

journey("staff's header bars neither hide the end of a page nor keep people from coming back to it", async ({ business, person }) => {
  const subelements = [{ ...newToolbarSubelement(), title: 'Shelves', route: '/collections' }];
  const search = { ...newToolbarElement(), type: 'searchbar' as const, searchRoute: '/products', searchQueryParam: 'q', subelements };
  // The first bar, 160px high, is for the top of the page, and the second takes over once it is
  // scrolled. The page therefore gains room while somebody scrolls, which is what the next steps
  // put to the test.
  const toolbars = [
    { ...newToolbar(), showScroll: false, minHeightOverride: '160px', elements: [search] },
    { ...newToolbar(), showTop: false, elements: [{ ...newToolbarElement(), type: 'title' as const }] },
  ];
  await business.documents.write([{ type: 'merge', path: 'theme/theme', data: { toolbars } }]);
  const anna = await person('member', { at: '#/profile', height: 1200 });
  await anna.see('Sign out');
  const { page } = anna;
  const end = page.getByText('Sign out', { exact: true });
  const tabs = page.getByRole('navigation', { name: 'Tabs' });
  // A little too low for the page: below the smaller bar there would be nothing left to scroll
  const [text, foot] = [(await end.boundingBox())!, (await tabs.boundingBox())!];
  // Puts the text about 10px below the top edge of the tabs. With the text at 700 and tabs 56
  // high, the window becomes 746 high, the tabs begin at 690 and the text lies behind them.
  await page.setViewportSize({ width: 360, height: Math.round(text.y + foot.height) - 10 });
  const isCovered = async () => (await end.boundingBox())!.y > (await tabs.boundingBox())!.y;
  assert.ok(await isCovered());
  await page.mouse.move(180, 500);
  // At most ten turns of 20px, so 200px have to be enough to bring the text out.
  for (let turns = 0; turns < 10 && (await isCovered()); turns++) {
    await page.mouse.wheel(0, 20);
    await pause(50);
  }
  assert.ok(!(await isCovered()));
  // Further than the loop can have scrolled, so the page is at its top again and shows the bar
  // with the search box.
  await page.mouse.wheel(0, -500);

  await page.getByRole('searchbox').click();
  await anna.isAt('#/products');
  // Typing goes on in the search box of the page that opens
  await anna.seeNoMore('Sign out');
  await page.getByRole('searchbox').and(page.locator(':focus')).waitFor();
  await page.keyboard.type('mat');
  await anna.isAt('#/products?q=mat');
  await page.keyboard.press('Enter');
  // Enter takes the words on to the route of the sub-element, `/collections`.
  await anna.isAt('#/collections?q=mat');
  assert.equal(await page.getByRole('searchbox').last().inputValue(), 'mat');
  await page.goBack();
  await anna.isAt('#/products?q=mat');
  // One step back from `?q=mat` leads to the profile, so typing must change the address in place
  // and not add a step of its own.
  await page.goBack();
  await anna.see('Sign out');
  // Waits a moment and looks again, so that a page which sends people forward to the search once
  // more is caught.
  await pause(600);
  await anna.isAt('#/profile');
});
