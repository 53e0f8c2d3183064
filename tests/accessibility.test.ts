/*
 * Opens a fixed set of routes as a guest, a member and the owner, and collects what axe finds
 * serious or critical on each. The table of routes also names a text by which a page is known to
 * be there. All journeys share one walk over that table; those about colours first write a theme
 * to the business, so that the pages opened afterwards are judged in it.
 */
import assert from 'node:assert/strict';
import { quickTheme } from '#domain/quick-themes';
import { firstLocation } from '../server/seed/documents.ts';
import { barriers } from './accessibility.ts';
import { journey, type Start } from './browser.ts';
import type { Who } from './person.ts';

/** Where each of them goes, and what is there to read. */
const ways: Partial<Record<Who, Record<string, string>>> = {
  guest: { '#/sign': 'Sign up', '#/location': 'saturday:' },
  member: {
    '#/profile': 'Sign out',
    '#/profile/verify': 'Verify',
    '#/support': 'No messages yet',
    '#/bookings': 'Your next bookings appear here.',
  },
  owner: {
    '#/controls': 'REPORTS',
    '#/controls/tools': 'RELATORS',
    '#/controls/import-assets/add': 'Merges',
    '#/location/manager': 'Studio',
    [`#/location/manager/${firstLocation}`]: 'Display name',
    '#/form-manager/settings': '1 - received',
    '#/form-review': 'None',
    '#/notifications/send/add?mode=push': 'Audience',
    '#/products/manager/add': 'Inventory',
    '#/contentContainerManager': 'Page collections',
    '#/contentManager?collectionId=add': 'Detail',
    '#/pages/manager?mode=features': 'Memberships',
    '#/pages/manager?mode=homepages': 'Defaults',
    '#/controls?demo=quick': 'Get help',
  },
};

/**
 * Walks for each person and width side by side, but from route to route in turn, as a walk has a
 * single page. Findings gather under keys such as "#/sign at 360" and are compared only at the
 * end, so that a failure lists all pages at once.
 */
async function lookAround({ person }: Start, widths: number[], whose = Object.keys(ways)) {
  const found: Record<string, string[]> = {};
  const walk = async (who: Who, width: number) => {
    const somebody = await person(who, { width });
    for (const [at, shows] of Object.entries(ways[who]!)) {
      await somebody.open(at);
      // Comes before the scan, which would else judge a page without its content.
      await somebody.see(shows);
      const problems = await barriers(somebody);
      if (problems.length) found[`${at} at ${width}`] = problems;
    }
  };
  await Promise.all(widths.flatMap((width) => whose.map((who) => walk(who as Who, width))));
  assert.deepEqual(found, {});
}

journey('nothing on a page keeps people out', (start) => lookAround(start, [360, 1400]));

journey('everything can be read in a business as yellow as the sun', async (start) => {
  const theme = quickTheme('focusgrey', '#ffe000', {});
  const families = { signinbackgroundcolor: 'primary', signinfeaturecolor: 'primary', profileBackground: 'primary' };
  await start.business.documents.write([{ type: 'merge', path: 'theme/theme', data: { theme: { ...theme, ...families } } }]);
  await lookAround(start, [360]);
});

for (const color of ['#ffcc00', '#1b2a4e'])
  journey(`members can read pages that are ${color} all over`, async (start) => {
    const theme = quickTheme('solid', color, {});
    await start.business.documents.write([{ type: 'merge', path: 'theme/theme', data: { theme } }]);
    // The owner's routes are left out, so this holds for guests and members only.
    await lookAround(start, [360], ['guest', 'member']);
  });
