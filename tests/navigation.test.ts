/*
 * Lets staff edit menus, tabs, home rules and links in the manager pages, and checks both the
 * stored record and what other people's open browsers show. An edit is first a draft in one
 * browser, and saving puts it into `theme/theme`, from where it reaches everybody. The helpers
 * look at the two sides: `row` finds an entry in the editor, `inMenu` finds it in the side menu,
 * and `stored` reads the record itself.
 */
import assert from 'node:assert/strict';
import type { ThemeSettings } from '#domain/theme';
import { journey } from './browser.ts';
import type { OpenBusiness, Person } from './person.ts';

/**
 * `Required` only quiets the type checker. A list missing from the record would still be undefined
 * here.
 */
const stored = ({ documents }: OpenBusiness) => documents.read('theme/theme') as Required<ThemeSettings>;
const titles = (business: OpenBusiness) => stored(business).pages.map(({ title }) => title);
/** A link as the side menu shows it. */
const inMenu = ({ page }: Person, name: string) => page.getByRole('navigation', { name: 'Menu' }).getByRole('link', { name, exact: true });
const row = ({ page }: Person, name: string) => page.locator('kalmora-pages').getByRole('button', { name, exact: true });

async function rename(person: Person, from: string, to: string, close: 'Close' | 'Save') {
  // "Close" keeps the new title as a draft in this browser, while "Save" stores it for all.
  // Waiting for the renamed row makes sure that the editor has taken it before the caller goes on.
  await row(person, from).click();
  await person.fill('Title', to);
  await person.tap(close);
  await row(person, to).waitFor();
}

journey('staff try a menu before anybody else has it, and two of them lose nothing', async ({ business, person }) => {
  const at = '#/pages/manager?mode=features';
  const [sam, mia, anna] = await Promise.all([
    person('staff', { width: 1280, at }),
    person('manager', { width: 1280, at }),
    person('member', { width: 1280, at: '#/location' }),
  ]);
  // Both editors start from the same menu. Sam's change stays a draft while Mia's is stored, so
  // hers has to be merged into his without loss.
  await rename(sam, 'Shop', 'Boutique', 'Close');
  await inMenu(sam, 'Boutique').waitFor();
  await rename(mia, 'Rewards', 'Gifts', 'Save');
  await inMenu(anna, 'Gifts').waitFor();
  // What Sam hasn't saved is still there, with what Mia has, also on other pages, and nobody else sees it
  await sam.open('#/location');
  await sam.tap('Leave');
  await sam.isAt('#/location');
  await inMenu(sam, 'Gifts').waitFor();
  await inMenu(sam, 'Boutique').waitFor();
  // Gifts has reached this menu already, so it is up to date and Shop is there because the draft
  // isn't shared.
  assert.equal(await inMenu(anna, 'Shop').count(), 1);

  await sam.open(at);
  await row(sam, 'Our studio').waitFor();
  await sam.page.getByRole('button', { name: 'Show sub-pages' }).first().click();
  await sam.page.locator('app-list-row', { hasText: 'Gifts' }).getByRole('button', { name: 'Move below the open link' }).click();
  await sam.tap('Save');
  await sam.see('Saved');
  await inMenu(anna, 'Boutique').waitFor();
  // A page with sub-pages is a list item that holds their links, so finding Gifts inside the item
  // of "Our studio" proves the nesting.
  const below = anna.page.getByRole('listitem').filter({ hasText: 'Our studio' });
  await below.getByRole('link', { name: 'Gifts' }).waitFor();
  // Only the top level is listed. Gifts is missing because it now hangs below "Our studio", and
  // Boutique stands where Shop was.
  assert.deepEqual(titles(business), [
    'Our studio',
    'Book a class',
    'My bookings',
    'Memberships',
    'Boutique',
    'Messages',
    'Sign in',
    'Controls',
  ]);

  await rename(sam, 'Boutique', 'Bazaar', 'Close');
  await sam.tap('Discard');
  // Discarding goes back to the title saved last, Boutique, and not to the first one, Shop.
  await inMenu(sam, 'Boutique').waitFor();
});

journey('who takes the last way to the controls from staff on a phone is asked first', async ({ business, person }) => {
  const theme = { profileTemplate: 'one' };
  // Takes away other ways to the controls before Sam opens the editor, so that deleting the menu
  // entry removes the last one.
  await business.documents.write([{ type: 'merge', path: 'theme/theme', data: { homepages: [], theme } }]);
  const sam = await person('staff', { at: '#/pages/manager?mode=features' });
  await row(sam, 'Controls').click();
  await sam.tap('Delete');
  await sam.tap('Save');
  await sam.see('No way to the controls');
  await sam.tap('Cancel');
  // Cancelling stores nothing, but the deletion stays in the draft, so the next Save brings the
  // same question.
  assert.ok(titles(business).includes('Controls'));
  await sam.tap('Save');
  await sam.tap('Save anyway');
  // The question says "saved" too
  await sam.see(/^Saved$/);
  assert.ok(!titles(business).includes('Controls'));
});

journey(
  'a home rule, a tab, a link on the profile and a page for screenshots are made from pages that staff pick',
  async ({ business, person }) => {
    const sam = await person('staff', { at: '#/pages/manager?mode=homepages' });
    await sam.tap('Add Homepage');
    await sam.fill('Link', '/products');
    await sam.tap('Add');
    await sam.tap('Save');
    await sam.see('Saved');
    // The guest comes without an address and only after saving, so it is the new home rule that
    // decides where the visit starts.
    const guest = await person('guest');
    await guest.isAt('#/products');

    const pick = async (at: string) => {
      await sam.open(at);
      await sam.tap('Add link');
      await sam.tap('Media');
      // Looks within the selector, since a button with this name may also be on the page behind
      // it.
      await sam.page.locator('link-selector').getByRole('button', { name: 'Add' }).click();
      await sam.page.locator('link-selector').waitFor({ state: 'detached' });
      await sam.see('Media');
      await sam.tap('Save');
      await sam.see('Saved');
      // The message has to go before the next round, or that round would take it for its own.
      await sam.seeNoMore('Saved');
    };
    await pick('#/pages/manager?mode=tabs');
    await pick('#/profileSettingsManager');
    await pick('#/pages/manager/screenshots');
    const { tabs, appstoreScreenshots } = stored(business);
    const { customPages } = business.documents.read('profileSettings/profileSettings')!;
    // A new link goes to the end of its list, so the last entry of each of the three is the one
    // just picked.
    assert.deepEqual(
      [tabs, customPages, appstoreScreenshots].map((list) => list.at(-1)?.route),
      ['/mymedia', '/mymedia', '/mymedia'],
    );
    const anna = await person('member', { at: '#/profile' });
    await anna.tap('Media');
    await anna.isAt('#/mymedia');
  },
);

journey('who fills a menu that nobody can open is told why', async ({ business, person }) => {
  const sam = await person('staff', { at: '#/pages/manager?mode=utilities' });
  await sam.see('This menu is turned off');
  // Takes the button for this menu out of each bar, while the write below turns the menu itself
  // on. That leaves a menu that is on but can't be opened, and the notice on Sam's open page has
  // to change accordingly.
  const toolbars = (stored(business).toolbars ?? []).map((bar) => ({
    ...bar,
    elements: bar.elements.filter(({ type }) => type !== 'rh-menu'),
  }));
  const data = { toolbars, theme: { booleanutilitymenuhidden: false } };
  await business.documents.write([{ type: 'merge', path: 'theme/theme', data }]);
  await sam.tap('Phones have no button for this menu');
  await sam.isAt('#/pages/header-elements');
  await sam.open('#/pages/manager?mode=features');
  // The row shows that the other editor has loaded. Without it the missing notice could merely
  // mean an empty page.
  await row(sam, 'Our studio').waitFor();
  await sam.seeNoMore(/turned off|no button/);
});
