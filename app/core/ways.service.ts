import { Injectable, computed, inject } from '@angular/core';
import { type MenuEntry, currentEntry, wayInto, wayTo, waysOf } from '#domain/menu';
import type { ProfileSettings } from '#domain/profile';
import { DATABASE } from '../platform/hosts';
import { currentAddress } from './address';
import { AuthService } from './auth.service';
import { live } from './live';
import { ThemeService } from './theme.service';

/** Where the business's own menus, tabs and profile lead this person, and what they call it. */
@Injectable({ providedIn: 'root' })
export class WaysService {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly theme = inject(ThemeService);
  private readonly address = currentAddress();

  readonly profile = live(() => (this.auth.uid() ? this.database.doc<ProfileSettings>('profileSettings/profileSettings') : null), null);
  readonly known = computed(() => this.auth.viewerKnown() && !this.profile.loading());

  private readonly all = computed(() => {
    const { pages, tabs, utilities, featuresDisabled, utilitiesDisabled, savedDefaults } = this.theme;
    return waysOf(
      {
        pages: featuresDisabled() ? [] : pages(),
        tabs: savedDefaults().booleanshowtabbar ? tabs() : [],
        profile: this.profile()?.customPages ?? [],
        utilities: utilitiesDisabled() ? [] : utilities(),
      },
      this.auth.viewer(),
    );
  });

  /** The business's own name for an address, if it leads there. */
  readonly nameOf = (address: string): string | null => wayTo(this.all(), address)?.title ?? null;

  /** What the page above it is called, for one that has no name. */
  readonly nameAbove = (address: string): string | null => currentEntry(this.all(), address)?.title ?? null;

  /** The way to one of these lists or into it, unless that is the page on screen. */
  into(lists: readonly string[]): MenuEntry | null {
    const way = wayInto(this.all(), lists);
    return way && wayTo([way], this.address()) ? null : way;
  }
}
