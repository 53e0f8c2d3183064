/*
 * Saves pending theme changes through the theme service, then records the old and new values as a
 * tracked change.
 */
import { inject } from '@angular/core';
import type { Data } from '#domain/documents';
import { textOf } from '#domain/encoding';
import { AnalyticsService } from './analytics.service';
import { ThemeService } from './theme.service';

/** Saves colours and pictures as staff have changed them. What they were before stands in the history. */
export function lookSaver() {
  const analytics = inject(AnalyticsService);
  const theme = inject(ThemeService);

  // Equal texts give no entry, so saving without a change leaves the history alone.
  const note = (path: string, old: Data, now: Data) =>
    textOf(old) === textOf(now) ? undefined : void analytics.trackChange('theme', path, 'set', old, now);

  return {
    async variables(): Promise<void> {
      // Has to be read before the save, which may replace it.
      const old = theme.savedDefaults();
      // Redefined variables are spread last, so they win over defaults of the same name.
      const now = { ...theme.defaults(), ...theme.redefinedVariables() };
      await theme.saveThemeChanges();
      note('theme/theme', { theme: old }, { theme: now });
    },

    async pictures(): Promise<void> {
      const old = theme.savedImages();
      await theme.saveImageChanges();
      note('theme/images', { images: old }, { images: theme.images() });
    },
  };
}
