import { Directive, Injectable, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import { MenuController } from '@ionic/angular/menu-controller';
import { NavController } from '@ionic/angular/nav-controller';
import { isOutside } from '#domain/outside';
import { isAt } from '../../core/address';
import { ownAddress } from '../../core/own-address';
import { elsewhere } from '../../core/unsaved';
import { openInBrowser } from '../../platform/phone/browser';

/**
 * Navigation from menus, tabs and headers, without the transition for going deeper. The current page isn't opened again: the control kit
 * would use the wrong direction next time.
 */
@Injectable({ providedIn: 'root' })
export class MenuNavigation {
  private readonly menus = inject(MenuController);
  private readonly navigation = inject(NavController);
  private readonly router = inject(Router);

  /** Opens the address once the side menu that lies over the page has closed. */
  async ensureMenuCloseRouteTo(stored: string | null | undefined): Promise<void> {
    const route = ownAddress(stored);
    if (!route) return;
    // At once: browsers open nothing long after the press
    if (isOutside(route)) await openInBrowser(route);
    // Closing takes the focus away, also from what somebody is typing in when no menu is open
    await (await this.menus.getOpen())?.close();
    if (!isOutside(route) && !isAt(this.router, route)) await this.navigation.navigateForward(route, { animated: false, info: elsewhere });
  }

  /** Opens the address as a new start, with nothing to go back to. */
  async openAsRoot(stored: string): Promise<void> {
    const route = ownAddress(stored);
    if (isOutside(route)) await openInBrowser(route);
    else if (!isAt(this.router, route)) await this.navigation.navigateRoot(route);
  }
}

/** A link to an address of the app or outside. It can be opened in a new tab, as any link. */
@Directive({ selector: 'a[appOpens]', host: { '[attr.href]': 'address()', '(click)': 'follow($event)' } })
export class OpensDirective {
  private readonly navigation = inject(MenuNavigation);
  readonly appOpens = input.required<string | null | undefined>();

  protected address(): string | null {
    const route = ownAddress(this.appOpens());
    if (route && isOutside(route)) return route;
    return route ? `#${route.startsWith('/') ? '' : '/'}${route}` : null;
  }

  protected follow(event: MouseEvent): void {
    event.stopPropagation();
    if (event.ctrlKey || event.metaKey || event.shiftKey) return;
    event.preventDefault();
    void this.navigation.ensureMenuCloseRouteTo(this.appOpens());
  }
}
