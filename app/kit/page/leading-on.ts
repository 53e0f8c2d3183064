import { type Signal, computed, inject } from '@angular/core';
import { features } from '#domain/collections';
import type { ListAddress, PageAddress } from '#domain/routes';
import { WaysService } from '../../core/ways.service';

/** Where there are more: a feature, by whichever of its lists the menus lead to, or one page. */
export type Source = keyof typeof features | PageAddress | ListAddress;

/** The way to more of it, by the name that the business's own menu has for it. Null where no menu leads. */
export function wayOn(from: () => Source | undefined): Signal<{ title: string; route: string } | null> {
  const ways = inject(WaysService);
  return computed(() => {
    const source = from();
    const way = source && ways.into(Object.hasOwn(features, source) ? listsOf(source as keyof typeof features) : [source]);
    return way ? { title: way.title!, route: way.route! } : null;
  });
}

/** All of it goes before a collection, and that before a single record. */
function listsOf(feature: keyof typeof features): string[] {
  const { collections, items } = features[feature];
  return [items.route, collections.route, collections.subroute, items.subroute].filter((address) => !!address);
}
