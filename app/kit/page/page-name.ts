import { computed, effect, inject, untracked } from '@angular/core';
import { Router } from '@angular/router';
import type { PageMeta } from '#domain/visited-pages';
import { AnalyticsService } from '../../core/analytics.service';
import { onScreen } from '../../core/live';

/** What a page calls itself, in its header bar and in the trail of pages. */
export type PageName = Pick<PageMeta, 'name'> & Partial<PageMeta>;

/** Says what the page around the caller is called, as soon as that is known. */
export function namePage(named: () => PageName | null) {
  const analytics = inject(AnalyticsService);
  const router = inject(Router);
  const shown = onScreen();
  // The name may arrive after the person has left the page.
  const address = computed(() => (shown() ? untracked(() => router.url) : null));
  const name = computed(named, { equal: (a, b) => JSON.stringify(a) === JSON.stringify(b) });
  effect(() => {
    const route = address();
    const page = name();
    if (!route || !page) return;
    const { name: title, description = null, icon = null, image = null } = page;
    untracked(() => analytics.logPage(title, description, icon, image, route));
  });
}
