import assert from 'node:assert/strict';
import { setTimeout as pause } from 'node:timers/promises';
import { type RouteGuard, pageRoutes } from '#domain/routes';
import type { Write } from '#domain/documents';
import { barriers } from './accessibility.ts';
import type { Start } from './browser.ts';
import { entity, furnish, one } from './furnished.ts';
import { Person, type Who } from './person.ts';

/** Who comes to a page with this guard. */
const visitors: Record<RouteGuard, Who[]> = {
  '': ['guest', 'member'],
  GuardGuard: ['member'],
  StaffGuard: ['staff'],
  ManagerGuard: ['manager'],
};

/** What stands in the gaps of an address, where that isn't the id of everything. */
const gaps: Record<string, string> = { ':dcid': '0', ':cst': 'notes', ':control': 'tools' };

/** What people bring along to a page that says nothing without it. */
const brought: Record<string, string> = {
  thanks: '?mode=bookable',
  supportStaffResponder: ';uid=:uid',
  ...Object.fromEntries(
    [
      'booking-details',
      'controls/users/:uid/edit/note',
      'form-review/form-submission-detail',
      'form-review/form-submission-detail-staff',
      'myforms/form-submission-detail',
      'note/:uid',
      'note/:uid/edit',
      'order-detail',
      'staffDetailBooking',
      'staffDetailOrder',
      'staffDetailSubscription',
      'staffDetailSubscriptionPayment',
    ].map((path) => [path, `?id=${one}`]),
  ),
};

/** Every page that this person can open, in a business that has one of everything. */
export function addressesFor(who: Who, uid: string): string[] {
  const fill = (path: string, gap: string) =>
    gap === ':uid' ? uid : gap === ':fid' && path.startsWith('objects') ? entity : (gaps[gap] ?? one);
  return (
    pageRoutes
      // "home" leads on to the business's own first page
      .filter(({ guard, path }) => path !== 'home' && visitors[guard].includes(who))
      .map(({ path }) => `#/${(path + (brought[path] ?? '')).replace(/:\w+/g, (gap) => fill(path, gap))}`)
  );
}

/** The page that is open, while others wait below it. */
export const openPage = 'ion-router-outlet > .ion-page:not(.ion-page-hidden, .ion-page-invisible)';
const patience = 20_000;

/** Goes to an address in the app that is open already, and tells what is wrong with the page there. */
async function faultsAt(somebody: Person, address: string, { also = barriers, change }: Walk): Promise<string[]> {
  const mayBeEmpty = !!change;
  await somebody.page.evaluate(
    ([page, to]) => {
      document.querySelector('[data-left]')?.removeAttribute('data-left');
      // Only what stands behind "?" changes: then the page stays
      const isSame = location.hash.split('?')[0] === to.split('?')[0];
      if (!isSame) document.querySelector(page)?.setAttribute('data-left', '');
      location.hash = to;
    },
    [openPage, address] as const,
  );
  // What is drawn a moment later may have what is missing now
  for (const began = Date.now(); ; await pause(30)) {
    const found = (await somebody.page.evaluate(look, [openPage, address] as const)) ?? (await also(somebody, openPage));
    const waited = Date.now() - began;
    if (!found.length || waited > patience || (mayBeEmpty && found[0] === nothing && waited > 500)) {
      return [...found.filter((fault) => !mayBeEmpty || fault !== nothing), ...somebody.problems.splice(0)];
    }
  }
}

const nothing = 'It shows nothing';

/** What anybody sees at once; null for nothing. */
function look([page, address]: readonly [string, string]): string[] | null {
  const isSeen = (element: Element) => element.checkVisibility({ opacityProperty: true, visibilityProperty: true });
  const shown = document.querySelector(`${page}:not([data-left])`);
  if (!shown || location.hash !== address) return [`It doesn't open. The app is at ${location.hash}`];
  // A long list goes on once somebody has scrolled to its end
  const isInView = (element: Element) => isSeen(element) && element.getBoundingClientRect().top < innerHeight;
  if ([...document.querySelectorAll('ion-spinner, ion-skeleton-text')].some(isInView)) return ['It goes on loading'];
  if (!shown.querySelector('ion-content')?.textContent.trim()) return ['It shows nothing'];

  const isCut = (element: Element | null): boolean =>
    !!element && element !== shown && (getComputedStyle(element).overflowX !== 'visible' || isCut(element.parentElement));
  const wide = [...shown.querySelectorAll('*')].find((element) => {
    const { left, right, width } = element.getBoundingClientRect();
    return width > 0 && (right > innerWidth + 1 || left < -1) && isSeen(element) && !isCut(element.parentElement);
  });
  return wide ? [`It is wider than the screen: ${wide.outerHTML.slice(0, 200)}`] : null;
}

/** Where they begin. Whoever opens the app without an address is still being led home when they go on. */
export const entrance = '#/thanks';

/** What else can be wrong with a page, which is found by the second text. */
type Look = (somebody: Person, page: string) => Promise<string[]>;

/** Who goes at the same time, each in so many windows. */
export type Party = Partial<Record<Who, number>>;

interface Walk {
  party: Party;
  width: number;
  also?: Look;
  /** What else is made of each record. Then pages may have nothing to show. */
  change?: (write: Write) => Write[];
}

/** Goes to every page in a business that has one of everything, and fails with what is wrong anywhere. */
export async function everywhere({ business, person }: Start, walk: Walk) {
  const { party, width, change } = walk;
  const people: [Who, Person][] = [];
  for (const who of Object.keys(party) as Who[]) people.push([who, await person(who, { width, at: entrance })]);
  const { uid } = business.accounts.find('member1@example.com') ?? (await business.member());
  await furnish(business, uid, change);

  const faults: Record<string, string[]> = {};
  const visit = async (who: Who, window: Person, addresses: string[]) => {
    for (let at = addresses.shift(); at; at = addresses.shift()) {
      const found = await faultsAt(window, at, walk);
      if (found.length) faults[`${at}, as ${who}`] = found;
    }
  };
  await Promise.all(
    people.flatMap(([who, first]) => {
      const addresses = addressesFor(who, uid);
      const more = async () => {
        const window = new Person(await first.page.context().newPage());
        // The pictures of several windows wait for each other in the browser's cache
        await window.page.goto(`${business.url}/${entrance}`, { waitUntil: 'domcontentloaded' });
        return visit(who, window, addresses);
      };
      return [visit(who, first, addresses), ...Array.from({ length: party[who]! - 1 }, more)];
    }),
  );
  assert.deepEqual(faults, {});
}
