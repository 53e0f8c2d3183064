import { Injectable, inject } from '@angular/core';
import { ActivatedRouteSnapshot, CanActivate, Router, RouterStateSnapshot } from '@angular/router';
import { isManager, isStaff } from '#domain/roles';
import { ACCOUNTS } from '../platform/hosts';
import { AuthService } from './auth.service';
import { Overlays } from '../platform/overlays/overlays.service';
import { ThemeService } from './theme.service';

/** Route guard for members. Guests sign in first, and come back to this address. */
@Injectable({ providedIn: 'root' })
export class GuardGuard implements CanActivate {
  private readonly accounts = inject(ACCOUNTS);
  private readonly auth = inject(AuthService);
  private readonly router = inject(Router);
  private readonly overlays = inject(Overlays);
  private displayedToast = false;

  async canActivate(_route: ActivatedRouteSnapshot, state: RouterStateSnapshot): Promise<boolean> {
    if (await this.accounts.ready()) return true;
    this.auth.signupRoute.set(state.url);
    // Not awaited: the refused navigation has to end before the next one can. An app that was opened here has no page to go back to
    void this.router.navigateByUrl('/sign', { replaceUrl: !this.router.navigated });
    void this.mustSignIn();
    return false;
  }

  private async mustSignIn(): Promise<void> {
    if (this.displayedToast) return;
    this.displayedToast = true;
    await this.overlays.note({
      message: 'You must create an account or sign in to access this feature.',
      position: 'middle',
      duration: 1000,
    });
    this.displayedToast = false;
  }
}

/** Route guard by membership. Others stay on their page. */
@Injectable({ providedIn: 'root' })
abstract class RoleGuard implements CanActivate {
  private readonly members = inject(GuardGuard);
  private readonly theme = inject(ThemeService);
  private readonly auth = inject(AuthService);
  private readonly router = inject(Router);

  protected abstract admits(groupIds: readonly string[]): boolean;

  async canActivate(route: ActivatedRouteSnapshot, state: RouterStateSnapshot): Promise<boolean> {
    if (!(await this.members.canActivate(route, state))) return false;
    const groupIds = await this.auth.membershipIds().catch(() => []);
    if (this.admits(groupIds)) return true;
    // The app was opened at this address, so there is no page to stay on.
    if (!this.router.navigated && !this.theme.homeRoute()) void this.auth.goHome();
    return false;
  }
}

@Injectable({ providedIn: 'root' })
export class StaffGuard extends RoleGuard {
  protected admits = isStaff;
}

@Injectable({ providedIn: 'root' })
export class ManagerGuard extends RoleGuard {
  protected admits = isManager;
}
