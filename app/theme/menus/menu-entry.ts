/*
 * Describes how a menu entry is listed, added and edited, for the editors of menus, tab bar,
 * profile links and staff pages. New entries come from the link picker or from a blank one, and
 * each gets an element id. Callers pass their differences in own, which is laid over the defaults.
 */
import { inject } from '@angular/core';
import { newElementId } from '#domain/element-ids';
import { type MenuEntry, newMenuEntry } from '#domain/menu';
import type { ElementKind } from '../../kit/field-rows';
import { pickLinks } from '../../kit/links/pick-links';
import { Overlays } from '../../platform/overlays/overlays.service';

/**
 * The entries of any menu, for `control: 'list'`. Staff pick the pages that they add. With `savedAtOnce` an accepted entry
 * stores the menu, else it waits for the page to be saved.
 */
export function menuEntries(own: Partial<ElementKind<MenuEntry>> = {}): ElementKind<MenuEntry> {
  // Needs an injection context, so callers use menuEntries in field initialisers.
  const overlays = inject(Overlays);
  return {
    name: 'Link',
    fresh: () => ({ ...newMenuEntry([]), ...newElementId() }),
    // Several links can be picked at once. The id is made inside the map, so that each gets its
    // own.
    pick: async () => (await pickLinks(overlays)).map((link) => ({ ...link, ...newElementId() })),
    title: ({ title }) => title || 'none',
    // The route stands in for a missing title: an untitled entry for /shop shows 'none' with /shop
    // below it, while a titled one has no note.
    note: ({ title, route }) => (title ? null : (route ?? null)),
    icon: ({ icon }) => icon || 'list',
    rows: [
      { label: 'Title', key: 'title', control: 'text' },
      { label: 'Link', key: 'route', control: 'link', placeholder: '/ or https:// or tel:' },
      { label: 'Icon', key: 'icon', control: 'icon' },
      {
        label: 'Format',
        control: 'sheet',
        rows: [
          { label: 'Force menu', key: 'forceMenu', control: 'toggle', help: 'The page has the menu button.' },
          { label: 'Force back', key: 'forceBack', control: 'toggle', help: 'The page has a back button in place of the menu button.' },
          { label: 'Show tabs', key: 'useDefaultTabs', control: 'toggle', help: 'The page has the tab bar, also where others have none.' },
        ],
      },
    ],
    // Imported on demand, so the modal's code loads only when an entry is first opened.
    modal: () => import('./navigator-crud.modal').then((m) => m.NavigatorCrudModal),
    ...own,
  };
}
