/*
 * Draws the theme's tabs that this viewer may see, and nothing at all when none is left or the
 * page isn't meant to have them. Which tab is marked follows the live address, while the page's
 * own wish for tabs is looked up by the address at creation. A press goes through navigate, which
 * either works a menu or the cart or opens the route as a new root.
 */
import { Component, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import { Haptics, ImpactStyle } from '@capacitor/haptics';
import { IonIcon } from '@ionic/angular/ion-icon';
import { MenuController } from '@ionic/angular/menu-controller';
import type { MenuEntry } from '#domain/menu';
import { isVisible } from '#domain/visibility';
import { currentAddress } from '../../core/address';
import { AuthService } from '../../core/auth.service';
import { ThemeService } from '../../core/theme.service';
import { Overlays } from '../../platform/overlays/overlays.service';
import { MenuNavigation } from './menu-navigation';

/** The theme's tabs, at the lower edge of a page. */
@Component({
  selector: 'app-tabbar',
  imports: [IonIcon],
  template: `
    @if (shows() && returnTabs().length) {
      <nav aria-label="Tabs" [class]="color() ? 'ion-color ion-color-' + color() : ''" [style.--tabs]="returnTabs().length">
        @for (tab of returnTabs(); track $index + (tab.icon ?? '')) {
          <button [attr.aria-current]="isTabActive(tab) ? 'page' : null" (click)="navigate(tab)">
            <ion-icon [name]="returnIcon(tab)" aria-hidden="true" />
            @if (tab.title) {
              <span>{{ tab.title }}</span>
            }
          </button>
        }
      </nav>
    }
  `,
  styleUrl: './tabbar.component.css',
})
export class TabbarComponent {
  private readonly theme = inject(ThemeService);
  private readonly auth = inject(AuthService);
  private readonly overlays = inject(Overlays);
  private readonly menus = inject(MenuController);
  private readonly navigation = inject(MenuNavigation);
  private readonly address = currentAddress();
  /**
   * Read once, so the lookup in shows stays with the page this bar was created on when the router
   * moves on.
   */
  private readonly openedAt = inject(Router).url;

  protected readonly color = computed(() => this.theme.defaults().tabbarbackgroundcolor);
  protected readonly shows = computed(
    () =>
      this.theme.defaults().booleanshowtabbar ||
      this.theme.returnPageFromFeaturesArray(this.openedAt)?.useDefaultTabs ||
      this.address() === '/pages/manager?mode=tabs',
  );
  readonly returnTabs = computed(() => this.theme.tabs().filter((tab) => this.showTab(tab)));

  showTab(tab: MenuEntry): boolean {
    return isVisible(tab, this.auth.viewer(), { allIsEveryone: true });
  }

  isTabActive({ route }: MenuEntry): boolean {
    // Part of the address is enough: a tab for "/shop" is also marked at "/shop/12". A tab without
    // a route is never marked.
    return !!route && this.address().includes(route);
  }

  /** Logos have no outline. */
  returnIcon(tab: MenuEntry): string {
    const icon = tab.icon || 'list';
    // "cube" becomes "cube-outline" until its tab is active; a name that already ends in
    // "-outline" stays as it is in both states.
    return this.isTabActive(tab) || /^logo-|-outline$/.test(icon) ? icon : `${icon}-outline`;
  }

  async navigate({ route }: MenuEntry): Promise<void> {
    // Not awaited, and a failure is only logged, so the tab works where the device can't vibrate.
    Haptics.impact({ style: ImpactStyle.Light }).catch((error: unknown) => console.log(error));
    // These three words are commands and must be tested before the route is opened as an address.
    if (route === 'toggle-lh-menu') await this.menus.toggle('start');
    else if (route === 'toggle-rh-menu') await this.menus.toggle('end');
    else if (route === 'cart') void this.overlays.openNamed('cart');
    else if (route) await this.navigation.openAsRoot(route);
  }
}
