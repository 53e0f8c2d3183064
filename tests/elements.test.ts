/*
 * Tries out the editor for the elements and styles of a section on a page built for these tests,
 * where staff edit and members see the result. Each journey stores the section first, works
 * through the editor, and then compares the stored record field by field. What is typed passes
 * through stages, from a dialog to the draft and from there to the store, and the journeys check
 * at which stage a change becomes visible or is kept.
 */
import assert from 'node:assert/strict';
import { newContentPage } from '#domain/content';
import { type CtaElement, newCtaElement } from '#domain/cta-element';
import { journey, type Start } from './browser.ts';
import { buildPage } from './page-of-ours.ts';

/**
 * The page is built once, before any journey is declared, and the three journeys share the result.
 */
const appDir = await buildPage('tests/editors/section.page.ts');
const path = 'content/welcome';
/**
 * The picture is a data URL, so showing it needs no request. Its viewBox gives it a shape although
 * it draws nothing.
 */
const photo = 'data:image/svg+xml,%3Csvg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 9" /%3E';

/**
 * The fields in own replace those of a new section, so a journey names just what it needs. The
 * media record is the picture that staff can pick in the library.
 */
async function openSection({ business }: Start, own: Parameters<typeof newContentPage>[0] = {}) {
  const media = { id: 'front', type: 'image', title: 'Front door', url: photo, uploadDate: new Date(), group: null };
  await business.documents.write([
    { type: 'set', path, data: newContentPage({ id: 'welcome', ...own }) },
    { type: 'set', path: 'media/front', data: media },
  ]);
  return () => business.documents.read(path)!;
}

journey(
  'staff build an element, see it as members will, and members have it with the save',
  async (start) => {
    const stored = await openSection(start);
    const anna = await start.person('staff');
    await anna.tap('Add Element');
    await anna.see('What members will see');
    await anna.fill('Heading', 'Book a class');
    await anna.fill('Description', 'Every day from seven');
    // The braces are part of the text. They must be stored as typed and not filled in while
    // editing.
    await anna.fill('Link', '/bookings?day={{day}}');
    await anna.tap('Image');
    await anna.tap('Front door');
    // The preview is inert, so it can't be pressed and is left out of the accessibility tree. A
    // search by role therefore needs includeHidden to find the heading.
    const preview = anna.page.locator('[inert]');
    await preview.getByRole('heading', { name: 'Book a class', includeHidden: true }).waitFor();
    await preview.locator('img').waitFor();

    await anna.tap('Formatting');
    await anna.tap('Base color');
    await anna.tap('Secondary');
    await anna.tap('Heading weight');
    await anna.tap('9 (boldest)');
    // The match is exact because a role name otherwise matches any part, and other labels in this
    // form also contain the word.
    await anna.page.getByRole('switch', { name: 'Button', exact: true }).click();
    await anna.fill('Button text', 'Now');
    await anna.fill('Grid col size phone', '12');
    await anna.tap('Advanced');
    await anna.fill('New segment', 'Bookers');
    await anna.tap('Add Query param');
    await anna.fill('Key', 'from');
    await anna.fill('Value', 'home');
    // Dialogs lie on top of each other here and more than one can have an Add button. The last in
    // the DOM is the one opened last.
    await anna.page.getByRole('button', { name: 'Add', exact: true }).last().click();
    await anna.see('from');
    await anna.tap('Restrict');
    await anna.tap('Only show authentication');
    await anna.tap('authenticated');
    await anna.tap('Done');
    await anna.tap('Add');
    await anna.see('/bookings?day={{day}}');
    // The member opens the page before the save, so the new element has to reach a page that is
    // already open.
    const ben = await start.person('member');
    await anna.tap('Save');
    await ben.see('Every day from seven');
    await ben.see('Now');

    const [element] = stored()['ctas'];
    // The expected element is a new one with just the changed fields named, so a default that was
    // altered by accident fails too. The id is made during editing and can't be known beforehand,
    // so it is taken from the stored element.
    assert.deepEqual(
      element,
      newCtaElement({
        id: element.id,
        cta: 'Book a class',
        description: 'Every day from seven',
        route: '/bookings?day={{day}}',
        image: photo,
        color: 'secondary',
        headingWeight: '900',
        linkAsButton: true,
        linkAsButtonCta: 'Now',
        gridWidthSm: '12',
        newUserGroupName: 'Bookers',
        queryParams: [{ key: 'from', type: 'text', value: 'home' }],
        authStates: ['authenticated'],
      }),
    );

    await anna.tap('Book a class');
    await anna.tap('Restrict');
    await anna.tap('Only show authentication');
    // The first tap takes the earlier choice away and the next one makes the opposite choice. Ben
    // is signed in, so the element must leave his page.
    await anna.tap('authenticated');
    await anna.tap('unauthenticated');
    await anna.page.getByRole('button', { name: 'Done' }).last().click();
    // Save isn't tapped after this. Closing an element that was edited makes the list report it,
    // and the page answers by saving the draft.
    await anna.tap('Done');
    await ben.seeNoMore('Every day from seven');
  },
  { appDir },
);

journey(
  'an element offers what its page shows, and several are made from links',
  async (start) => {
    const stored = await openSection(start, { ctaDisplayType: 'button', ctas: [newCtaElement({ cta: 'Shop' })] });
    const anna = await start.person('staff', { width: 1280 });
    await anna.tap('Shop');
    // A count doesn't wait, so the heading field is awaited first. Otherwise a form not drawn yet
    // would also show no description.
    await anna.field('Heading');
    assert.equal(await anna.page.getByText('Description', { exact: true }).count(), 0);
    await anna.tap('Formatting');
    await anna.see('Icon position');
    // With the display type 'button' the element is a button itself, so neither a button text nor
    // a grid size is offered, while the icon position is.
    assert.equal(await anna.page.getByText(/Button text|Grid Col Size/).count(), 0);
    await anna.page.locator('ion-modal').getByRole('button', { name: 'Delete' }).click();
    await anna.see('None');

    await anna.tap('Make elements from links');
    // Reminders is ticked before Profile, but Profile comes first in the result, so the elements
    // don't follow the order of the ticks.
    await anna.page.getByRole('checkbox', { name: 'Reminders' }).click();
    await anna.page.getByRole('checkbox', { name: 'Profile' }).click();
    await anna.tap('Add');
    await anna.see('/profile');
    await anna.tap('Save');
    await anna.see('Saved section');
    const elements: CtaElement[] = stored()['ctas'];
    assert.deepEqual(
      elements.map(({ id, cta, route, iconSize }) => [id, cta, route, iconSize]),
      [
        [null, 'Profile', '/profile', null],
        [null, 'Reminders', '/myreminders', null],
      ],
    );
  },
  { appDir },
);

journey(
  'staff set styles with numbers and choices, and a page keeps them as CSS',
  async (start) => {
    const stored = await openSection(start, { sectionRadius: '10px 20px 10px 20px', imageFilterCss: 'sepia(20%)' });
    const anna = await start.person('staff');
    // Save here closes one style and puts it into the draft. Nothing is stored until the page's
    // own Save is tapped.
    const set = async (style: string, change: () => Promise<void>) => {
      await anna.tap(style);
      await change();
      await anna.tap(`Save ${style}`);
    };
    await anna.tap('Styles');
    // There was no padding before, so the one number goes to all four sides: '12px 12px 12px
    // 12px'.
    await set('Padding', () => anna.fill('Top', '12'));
    // Here four values were stored, so just the first changes: '10px 20px 10px 20px' becomes '0px
    // 20px 10px 20px'.
    await set('Radius', () => anna.fill('Top left', '0'));
    // A colour alone is completed to '1px solid #ff0000', and setting a border also turns on all
    // four sides. The sides must therefore be changed after it, or the choice would be
    // overwritten.
    await set('Border', () => anna.fill('Color', '#ff0000'));
    // The tap takes left out of the four sides. The space before it stays, which is why the
    // expected text ends with one.
    await set('Border sides', () => anna.tap('Left'));
    await set('Minimum height', async () => {
      await anna.tap('Custom');
      await anna.fill('CSS', 'calc(100vh - 56px)');
    });
    await set('Image filter', async () => {
      await anna.fill('Sepia value', '30');
    });
    // What isn't saved is still there, and isn't stored
    await anna.tap('Heading size');
    await anna.fill('Size', '30');
    await anna.tap('Close');
    await anna.tap('Save');
    await anna.see('Saved section');
    const { sectionPadding, sectionRadius, border, customCssBorder, borderSides, ...others } = stored();
    assert.deepEqual(
      [sectionPadding, sectionRadius, border, customCssBorder, borderSides],
      ['12px 12px 12px 12px', '0px 20px 10px 20px', '1px solid #ff0000', false, 'top right bottom '],
    );
    assert.deepEqual(
      [others['minimumHeightMd'], others['customCssMd'], others['imageFilterCss'], others['ctaHeadingSize']],
      ['calc(100vh - 56px)', true, 'sepia(30%)', null],
    );

    // The 30 typed before the dialog was closed is still in the field. It goes into the draft now
    // that this style is saved, and ends up as '30px'.
    await set('Heading size', async () => assert.equal(await (await anna.field('Size')).inputValue(), '30'));
    await anna.tap('Padding');
    await anna.tap('Reset Padding');
    await anna.tap('Minimum height');
    // A custom style opens again with its CSS text, not with number fields that couldn't express
    // the calculation.
    assert.equal(await (await anna.field('CSS')).inputValue(), 'calc(100vh - 56px)');
    await anna.tap('Close');
    // The message of the first save has to go before the second save, or the next wait would be
    // met by the old one.
    await anna.seeNoMore('Saved section');
    await anna.tap('Save');
    await anna.see('Saved section');
    assert.deepEqual([stored()['ctaHeadingSize'], stored()['sectionPadding']], ['30px', null]);
  },
  { appDir },
);
