import { Component, booleanAttribute, inject, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { ThemeService } from '../../core/theme.service';
import { NavbarComponent } from './navbar.component';
import { type PageName, namePage } from './page-name';
import { TabbarComponent } from './tabbar.component';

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
  // The foot is as wide as the content
  host: { '[class]': 'width()' },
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
    namePage(this.named);
  }
}
