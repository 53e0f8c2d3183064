import { Injectable, inject } from '@angular/core';
import type { ProfileSettings } from '#domain/profile';
import type { ThemeSettings } from '#domain/theme';
import { findsControls } from '#domain/way-to-controls';
import { AuthService } from '../core/auth.service';
import { ThemeService } from '../core/theme.service';
import { WaysService } from '../core/ways.service';
import { Overlays } from '../platform/overlays/overlays.service';

/** Keeps staff from locking themselves out by accident. */
@Injectable({ providedIn: 'root' })
export class WayToControls {
  private readonly auth = inject(AuthService);
  private readonly overlays = inject(Overlays);
  private readonly theme = inject(ThemeService);
  private readonly profile = inject(WaysService).profile;

  /** Asks before a save that takes the last way to the controls from staff on a phone. False when people think better of it. */
  async confirm({ theme, profile }: { theme?: ThemeSettings; profile?: ProfileSettings }): Promise<boolean> {
    const stored = this.profile();
    const finds = (theme: ThemeSettings, profile: ProfileSettings | null) =>
      findsControls(theme, profile, this.auth.getCurrentActiveLocationLid() ?? null);
    const before = this.theme.stored() ?? {};
    if ((await finds({ ...before, ...theme }, profile ?? stored)) || !(await finds(before, stored))) return true;
    return this.overlays.confirm(
      'No way to the controls',
      'Once this is saved, staff on a phone find no link to the controls: not where they land, nor in the header, the menus, the tabs or the profile.',
      'Save anyway',
    );
  }
}
