/*
 * Builds the lists of a menu with two levels, top entries and the sub-pages below them, and moves
 * entries between the levels. The moves go through change, which hands the menu signal a new
 * object and keeps its other fields. Whether an entry is unfolded is held apart in a signal of its
 * own, and that also decides where a moved entry goes.
 */
import { type WritableSignal, signal } from '@angular/core';
import { duplicate } from '#domain/element-ids';
import type { MenuEntry } from '#domain/menu';
import type { ElementKind } from '../../kit/field-rows';
import { menuEntries } from './menu-entry';

type Menu = WritableSignal<{ pages: MenuEntry[] }>;

/** The left menu's entries, each of which can hold further ones. */
export function subPages(menu: Menu) {
  /** By their marks. Unfolding is nothing to be saved. */
  const unfolded = signal<Record<string, boolean>>({});
  // A stored choice wins over the entry's own dropdownOpen: with dropdownOpen true and a stored
  // false the entry is closed, as ?? lets that false stand.
  const isOpen = ({ listMark, dropdownOpen }: MenuEntry) => unfolded()[listMark!] ?? !!dropdownOpen;
  const fold = (entry: MenuEntry) => unfolded.update((all) => ({ ...all, [entry.listMark!]: !isOpen(entry) }));
  const change = (how: (pages: MenuEntry[]) => MenuEntry[]) => menu.update((all) => ({ ...all, pages: how(all.pages) }));
  const is = (entry: MenuEntry) => (other: MenuEntry) => other.listMark === entry.listMark;

  /** Below every open entry, so each gets one of its own. */
  const moveBelow = (entry: MenuEntry) =>
    change((pages) =>
      pages
        .filter((other) => !is(entry)(other))
        .map((other) => (isOpen(other) ? { ...other, dropdownPages: [...(other.dropdownPages ?? []), duplicate(entry)] } : other)),
    );
  // Takes the entry out of each parent that lists its mark and puts it last in the menu.
  const moveUp = (entry: MenuEntry) =>
    change((pages) => [
      ...pages.map((other) =>
        other.dropdownPages?.some(is(entry)) ? { ...other, dropdownPages: other.dropdownPages.filter((page) => !is(entry)(page)) } : other,
      ),
      entry,
    ]);

  const entries: ElementKind<MenuEntry> = menuEntries({
    savedAtOnce: true,
    actions: [
      {
        label: 'Move below the open link',
        icon: 'caret-forward',
        // With no open entry to receive it, moveBelow would take the entry out and put it nowhere.
        when: (entry) => !isOpen(entry) && menu().pages.some(isOpen),
        run: moveBelow,
      },
      { label: 'Show sub-pages', icon: 'chevron-down', when: (entry) => !isOpen(entry), run: fold },
      { label: 'Hide sub-pages', icon: 'chevron-up', when: isOpen, run: fold },
    ],
  });
  const pages: ElementKind<MenuEntry> = menuEntries({
    name: 'Sub-page',
    actions: [{ label: 'Move back to the menu', icon: 'caret-back', run: moveUp }],
  });
  const setPages = (entry: MenuEntry, dropdownPages: MenuEntry[]) =>
    change((all) => all.map((other) => (is(entry)(other) ? { ...other, dropdownPages } : other)));
  return { entries, pages, isOpen, setPages };
}
