import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, effect, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonMenu } from '@ionic/angular/ion-menu';
import { MenuController } from '@ionic/angular/menu-controller';
import { currentEntry, shownEntries } from '#domain/menu';
import { currentAddress, pageType } from '../core/address';
import { AuthService } from '../core/auth.service';
import { ThemeService } from '../core/theme.service';
import { OpensDirective } from '../kit/page/menu-navigation';
import { NavbarComponent } from '../kit/page/navbar.component';

/** The left menu ("start") lists the theme's pages, the right one ("end") its utilities. */
@Component({
  selector: 'app-side-menu',
  imports: [IonBadge, IonContent, IonIcon, IonMenu, NavbarComponent, NgTemplateOutlet, OpensDirective],
  templateUrl: './side-menu.component.html',
  styleUrl: './side-menu.component.css',
})
export class SideMenuComponent {
  private readonly auth = inject(AuthService);
  private readonly theme = inject(ThemeService);
  private readonly menus = inject(MenuController);
  private readonly router = inject(Router);
  private readonly address = currentAddress();

  readonly side = input.required<'start' | 'end'>();
  protected readonly isLeft = computed(() => this.side() === 'start');

  protected readonly entries = computed(() => {
    const entries = this.isLeft() ? this.theme.pages() : this.theme.utilities();
    return shownEntries(entries, this.auth.viewer());
  });
  /** Nobody needs an empty column beside the page. */
  protected readonly isEmpty = computed(
    () => !this.entries().length && !this.theme.toolbars().some((bar) => (this.isLeft() ? bar.showLhSidemenuOnly : bar.showRhSidemenuOnly)),
  );
  /** Staff's own pages lie behind the dashboard, wherever their addresses begin. */
  protected readonly current = computed(() => {
    const address = this.address();
    const all = this.entries().flatMap((entry) => [entry, ...(entry.dropdownPages ?? [])]);
    return currentEntry(all, pageType(this.router) === 'staff' ? '/controls' : address);
  });
  protected readonly iconColor = computed(() => {
    const family = this.theme.defaults().sidemenuiconcolor;
    return family ? `var(--ink-${family})` : null;
  });
  protected readonly newMessages = computed(() => (this.isLeft() ? (this.auth.badges()?.newSupportMessages ?? 0) : 0));

  constructor() {
    // Also whoever goes back with the browser's button wants to see the page
    effect(() => {
      this.address();
      void this.closeIfOpen();
    });
  }

  /** Closing takes the focus from whatever has it, also where nothing is open: from a search, or the heading of the new page. */
  private async closeIfOpen() {
    if (await this.menus.isOpen(this.side())) await this.menus.close(this.side());
  }
}
