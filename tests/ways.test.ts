/*
 * Checks that page titles, empty pages and dead addresses use the names from the business's menu
 * and lead on to pages that exist. One member's app stays open throughout while documents change
 * beneath it, and a guest's app covers the way to sign in.
 */
import { journey } from './browser.ts';

journey(
  'pages are called what the business calls them, and empty pages and old links lead on by the same names',
  async ({ business, person }) => {
    const anna = await person('member', { at: '#/bookings' });
    // Only a level-one heading in the banner with exactly this name counts, so the same words
    // elsewhere don't end the wait.
    const title = (name: string) => anna.page.getByRole('banner').getByRole('heading', { name, level: 1, exact: true }).waitFor();
    await title('My bookings');
    await anna.see('Your next bookings appear here.');
    await anna.tap('Book a class');
    await anna.isAt('#/bookables');
    await title('Book a class');

    // Changes one title and writes the other entries back as they were. The open page has to take
    // up the new title without a reload.
    const pages = business.documents
      .read('theme/theme')!
      ['pages'].map((entry: { route: string }) => (entry.route === '/bookables' ? { ...entry, title: 'Yoga in 35 cm of snow' } : entry));
    await business.documents.write([{ type: 'merge', path: 'theme/theme', data: { pages } }]);
    await title('Yoga in 35 cm of snow');

    await anna.open('#/products/gone');
    await anna.see('This is no longer here');
    await anna.tap('Shop');
    await anna.isAt('#/products');

    const guest = await person('guest', { at: '#/booking-details?id=one' });
    await guest.tap('Sign in');
    await guest.isAt('#/sign');

    const staffSay = { id: 'plans', name: 'Plans', noneMessage: 'New plans come on Monday.', noneRoute: '/products' };
    await business.documents.write([{ type: 'set', path: 'sequenceGroups/plans', data: staffSay }]);
    await anna.open('#/sequencegroups/plans');
    await anna.see('New plans come on Monday.');
    await anna.tap('Shop');
    await anna.isAt('#/products');

    await anna.open('#/pages/that/went');
    await anna.see('This is no longer here');
    await anna.tap('Our studio');
    await anna.isAt('#/location');
    await anna.open('#/christmas/offer');
    await anna.see('This is no longer here');
    await anna.tap('Our studio');
    await anna.isAt('#/location');
    await anna.open('#/home');
    await anna.isAt('#/location');
  },
);
