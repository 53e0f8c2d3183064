import type { ContentPageRecord } from '#domain/content';
import type { CtaElement } from '#domain/cta-element';
import type { Data, Write } from '#domain/documents';
import type { MenuEntry } from '#domain/menu';
import { compareValues } from '#domain/queries';
import type { Business } from '../../business.ts';
import { firstTheme, myBookings } from '../theme.ts';
import type { Template } from './template.ts';

/** The lists of templates once ended after six. */
export const turns = ({ dynamicLoadMore, dynamicPrevious }: CtaElement) => dynamicLoadMore || dynamicPrevious;

export const showsBookings = ({ route }: Pick<MenuEntry, 'route'>) => route === myBookings.route;

const isAsMade = (stored: Data | null | undefined, before: Data) =>
  !!stored && Object.entries(before).every(([field, value]) => compareValues(stored[field], value) === 0);

/**
 * Brings what has been added to the templates' pages to whoever began with an earlier version, in the business and in the library. What
 * staff have changed stays.
 */
export async function addToPages(
  { documents, maker }: Business,
  library: string,
  templates: readonly Template[],
  isNew: (element: CtaElement) => boolean,
) {
  const here: Write[] = [];
  const offered: Write[] = [];
  for (const { id: template, built } of templates) {
    for (const { id, ctas, dynamicPath, dynamicLimit } of built['content'] as ContentPageRecord[]) {
      if (!ctas.some(isNew)) continue;
      const before = { ctas: ctas.filter((element) => !isNew(element)), dynamicPath, dynamicLimit };
      const [page, asset] = [`content/${id}`, `${library}/assets/${template}-${id}`];
      if (isAsMade(documents.read(page), before)) here.push({ type: 'merge', path: page, data: { ctas } });
      if (isAsMade(maker.read(asset)?.['asset'], before)) offered.push({ type: 'merge', path: asset, data: { asset: { ctas } } });
    }
  }
  await documents.write(here);
  await maker.write(offered);
}

/** The same for the menu, which is that of a template or the one with which every business begins. */
export async function addToMenus(
  { documents, maker }: Business,
  library: string,
  templates: readonly Template[],
  isNew: (entry: MenuEntry) => boolean,
) {
  const menus = templates.map(({ id, built }) => ({
    asset: `${library}/assets/${id}-features_menu`,
    pages: built['features_menu'] as MenuEntry[],
  }));
  const before = (pages: readonly MenuEntry[]) => pages.filter((entry) => !isNew(entry));
  const stored = documents.read('theme/theme');
  const own = [firstTheme().pages!, ...menus.map(({ pages }) => pages)].find((pages) => isAsMade(stored, { pages: before(pages) }));
  if (own) await documents.write([{ type: 'merge', path: 'theme/theme', data: { pages: own } }]);
  const offered = menus.filter(({ asset, pages }) => isAsMade(maker.read(asset), { asset: before(pages) }));
  await maker.write(offered.map(({ asset, pages }) => ({ type: 'merge', path: asset, data: { asset: pages } })));
}
