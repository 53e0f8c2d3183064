/*
 * Sends guests, members, staff and managers through the pages open to them, on a narrow and on a
 * wide screen. Each party gets a journey per width, and `everywhere` shares the pages out among
 * its windows and gathers the faults.
 */
import { locationsPath } from '#domain/locations';
import { firstLocation } from '../server/seed/documents.ts';
import { barriers } from './accessibility.ts';
import { journey } from './browser.ts';
import { type Party, everywhere } from './everywhere.ts';
import type { Person } from './person.ts';

/**
 * The numbers are windows that work through the pages side by side.
 */
const parties: Party[] = [{ guest: 4 }, { member: 4 }, { staff: 4, manager: 1 }];

/** Nobody in Ireland writes "6:00 PM". */
async function foreignTimes(somebody: Person, page: string): Promise<string[]> {
  const text = await somebody.page.locator(page).innerText();
  // Finds "6:00 PM" as well as "6pm", with what stands before it on the line.
  return [...text.matchAll(/.*\d\s?[ap]m\b/gi)].map(([line]) => `A time that isn't written as in Ireland: ${line}`);
}

for (const party of parties) {
  const names = Object.keys(party).join(' and ');
  journey(`${names}: every page opens at 360, fits and keeps nobody out`, (start) => everywhere(start, { party, width: 360 }), {}, 400_000);

  journey(
    `${names}: every page opens at 1280, fits and keeps nobody out, and in Ireland its times are written as there`,
    async (start) => {
      const location = `${locationsPath}/${firstLocation}`;
      await start.business.documents.write([{ type: 'merge', path: location, data: { openingHoursTz: 'Europe/Dublin' } }]);
      // This takes the place of the usual look for barriers, so that has to be called here again.
      const also = async (somebody: Person, page: string) => [...(await barriers(somebody, page)), ...(await foreignTimes(somebody, page))];
      await everywhere(start, { party, width: 1280, also });
    },
    {},
    400_000,
  );
}
