import { Component, booleanAttribute, computed, effect, inject, input, untracked } from '@angular/core';
import { Router } from '@angular/router';
import { IonContent } from '@ionic/angular/ion-content';
import type { PageMeta } from '#domain/header-bars';
import { AnalyticsService } from '../../core/analytics.service';
import { onScreen } from '../../core/live';
import { ThemeService } from '../../core/theme.service';
import { NavbarComponent } from './navbar.component';
import { TabbarComponent } from './tabbar.component';

/** What a page calls itself, in its header bar and in the trail of pages. */
export type PageName = Pick<PageMeta, 'name'> & Partial<PageMeta>;

/**
 * The frame of a member's page: header bar, the content in its column, tab bar.
 *
 *     <app-member-page [named]="{ name: 'Order', icon: 'cube' }">
 *       <app-navbar defaultBack="purchases" />
 *       …
 *       <ion-footer>…</ion-footer>
 *     </app-member-page>
 *
 * Without a header bar of its own a page gets the plain one. What is marked `above` lies over the whole width, above the column;
 * what has `slot="fixed"` stays in its corner while the page scrolls.
 */
@Component({
  selector: 'app-member-page',
  imports: [IonContent, NavbarComponent, TabbarComponent],
  template: `
    <ng-content select="app-navbar"><app-navbar /></ng-content>
    <ion-content [scrollEvents]="true" (ionScroll)="theme.onContentScroll($event)">
      <ng-content select="[slot=fixed]" />
      <ng-content select="[above]" />
      <div class="page" [class]="width()"><ng-content /></div>
    </ion-content>
    <ng-content select="ion-footer" />
    @if (!noTabs()) {
      <app-tabbar />
    }
  `,
  styles: `
    :host {
      display: contents;
    }
  `,
})
export class MemberPageComponent {
  protected readonly theme = inject(ThemeService);

  /** Null while that isn't known, as of a record that is still to come. */
  readonly named = input.required<PageName | null>();
  readonly width = input<'form' | 'reading' | 'grid' | 'full'>('reading');
  readonly noTabs = input(false, { transform: booleanAttribute });

  constructor() {
    const analytics = inject(AnalyticsService);
    const router = inject(Router);
    const shown = onScreen();
    // A name that comes late belongs to the page, wherever the person has gone meanwhile
    const address = computed(() => (shown() ? untracked(() => router.url) : null));
    const name = computed(this.named, { equal: (a, b) => JSON.stringify(a) === JSON.stringify(b) });
    effect(() => {
      const route = address();
      const page = name();
      if (!route || !page) return;
      const { name: title, description = null, icon = null, image = null } = page;
      untracked(() => analytics.logPage(title, description, icon, image, route));
    });
  }
}
