import { Component, inject } from '@angular/core';
import { Router } from '@angular/router';
import type { ViewWillEnter } from '@ionic/angular';
import { type ColorFamily, familyColor, familyContrast } from '#domain/theme';
import { AnalyticsService } from '../../core/analytics.service';
import { ThemeService } from '../../core/theme.service';
import { NavbarComponent } from '../../shell/navbar.component';
import { TabbarComponent } from '../../shell/tabbar.component';
import { ProfileService } from '../profile.service';
import { ProfileDefaultComponent } from './profile-default.component';
import { ProfileOneComponent } from './profile-one.component';
import { ProfileTwoComponent } from './profile-two.component';

/** The member's own page. Staff choose its layout and colours. */
@Component({
  selector: 'profile',
  imports: [NavbarComponent, ProfileDefaultComponent, ProfileOneComponent, ProfileTwoComponent, TabbarComponent],
  template: `
    <app-navbar />
    @let ground = profile.returnBackground();
    @let feature = profile.returnContrast();
    <div
      [class.coloured]="color(ground)"
      [style.--ground]="color(ground)"
      [style.--ink]="contrast(ground)"
      [class.featured]="color(feature)"
      [style.--feature]="color(feature)"
      [style.--on-feature]="contrast(feature)"
      (ionScroll)="theme.onContentScroll($any($event))"
    >
      @switch (theme.defaults().profileTemplate) {
        @case ('one') {
          <app-profile-one />
        }
        @case ('two') {
          <app-profile-two />
        }
        @default {
          <app-profile-default />
        }
      }
    </div>
    <app-tabbar />
  `,
  styles: `
    div {
      display: contents;
    }
    .coloured {
      --surface: var(--ground);
      --muted: var(--ink);
      --ion-text-color: var(--ink);
      --ion-text-color-step-600: var(--ink);
      --ion-border-color: color-mix(in srgb, var(--ink) 20%, transparent);
    }
    .featured {
      --ion-color-primary: var(--feature);
      --ion-color-primary-shade: var(--feature);
      --ion-color-primary-contrast: var(--on-feature);
    }
  `,
})
export class Profile implements ViewWillEnter {
  private readonly analytics = inject(AnalyticsService);
  private readonly router = inject(Router);
  protected readonly profile = inject(ProfileService);
  protected readonly theme = inject(ThemeService);

  /** Without a choice of staff's the app's own colours stay. */
  protected color = (family?: ColorFamily) => familyColor(this.theme.defaults(), family);
  protected contrast = (family?: ColorFamily) => familyContrast(this.theme.defaults(), family);

  constructor() {
    this.profile.initializeProfileData();
  }

  ionViewWillEnter(): void {
    this.analytics.logPage('Profile', null, 'person', null, this.router.url);
  }
}
