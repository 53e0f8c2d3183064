import { Injectable, inject } from '@angular/core';
import { ActivatedRouteSnapshot, CanActivate, Router, RouterStateSnapshot } from '@angular/router';
import { isManager, isStaff } from '#domain/roles';
import { ACCOUNTS } from '../platform/hosts';
import { AuthService, type Errand } from './auth.service';
import { ThemeService } from './theme.service';

/** Whoever got a link to a booking form from a friend can look at first what there is to book. */
function errandOfLink(address: string): Errand {
  const bookable = /^\/bookables\/[^/?]+(?=\/[^/?]+\/newbooking)/.exec(address)?.[0];
  return bookable ? { toDo: 'book', from: bookable } : { from: null };
}

/**
 * Route guard for members. Guests sign in first, and come back to this address. They read what for if the navigation says so, by
 * `info: { toDo: 'book Morning yoga' }`.
 */
@Injectable({ providedIn: 'root' })
export class GuardGuard implements CanActivate {
  private readonly accounts = inject(ACCOUNTS);
  private readonly auth = inject(AuthService);
  private readonly router = inject(Router);

  async canActivate(_route: ActivatedRouteSnapshot, state: RouterStateSnapshot): Promise<boolean> {
    const info = this.router.currentNavigation()?.extras.info as Partial<Errand> | undefined;
    const errand = this.router.navigated ? { toDo: info?.toDo, from: this.router.url } : errandOfLink(state.url);
    if (await this.accounts.ready()) return true;
    this.auth.signupRoute.set(state.url);
    this.auth.errand.set(errand);
    // Not awaited: the refused navigation has to end before the next one can. An app that was opened here has no page to go back to
    void this.router.navigateByUrl('/sign', { replaceUrl: !this.router.navigated });
    return false;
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
