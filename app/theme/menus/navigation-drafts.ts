import { Injectable, effect, inject } from '@angular/core';
import type { Data } from '#domain/documents';
import type { HomepageRule } from '#domain/home-route';
import type { MenuEntry } from '#domain/menu';
import { ThemeService } from '../../core/theme.service';
import { draft } from '../../kit/draft';

export interface HomeSettings {
  homepages: HomepageRule[];
  homepage: string | null;
}

/** What staff are changing in the menus, the tabs and the home rules. It outlives the page, so that menus and tabs can be tried in the app. */
@Injectable({ providedIn: 'root' })
export class NavigationDrafts {
  readonly features = of<{ pages: MenuEntry[] }>({ pages: [] });
  readonly utilities = of<{ utilities: MenuEntry[] }>({ utilities: [] });
  readonly tabs = of<{ tabs: MenuEntry[] }>({ tabs: [] });
  readonly homepages = of<HomeSettings>({ homepages: [], homepage: null });

  constructor() {
    const theme = inject(ThemeService);
    effect(() =>
      theme.unsaved.set(
        Object.assign({}, ...[this.features, this.utilities, this.tabs].map(({ changed, record }) => (changed() ? record() : {}))),
      ),
    );
  }
}

const of = <T extends Data>(fields: T) =>
  draft<T>({ collection: 'theme', id: () => 'theme', fresh: () => fields, settings: true, elementIds: true, changeType: 'navigation' });
