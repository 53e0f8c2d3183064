import { Component, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import type { ViewWillEnter } from '@ionic/angular';
import { familyColor, familyContrast, featureOn } from '#domain/theme';
import { AnalyticsService } from '../../core/analytics.service';
import { ThemeService } from '../../core/theme.service';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { TabbarComponent } from '../../kit/page/tabbar.component';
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
    <div
      [class.coloured]="ground()"
      [style.--ground]="ground()"
      [style.--ink]="ink()"
      [class.featured]="feature()"
      [style.--feature]="feature()?.color"
      [style.--on-feature]="feature()?.contrast"
      [style.--feature-ink]="feature()?.ink"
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
      --ion-toolbar-background: var(--ground);
      --ion-border-color: color-mix(in srgb, var(--ink) 20%, transparent);
    }
    .featured {
      --ion-color-primary: var(--feature);
      --ion-color-primary-shade: var(--feature);
      --ion-color-primary-contrast: var(--on-feature);
      --ink-primary: var(--feature-ink);
    }
  `,
})
export class Profile implements ViewWillEnter {
  private readonly analytics = inject(AnalyticsService);
  private readonly router = inject(Router);
  protected readonly profile = inject(ProfileService);
  protected readonly theme = inject(ThemeService);

  /** Without a choice of staff's the app's own colours stay. */
  protected readonly ground = computed(() => familyColor(this.theme.defaults(), this.profile.returnBackground()));
  protected readonly ink = computed(() => familyContrast(this.theme.defaults(), this.profile.returnBackground()));
  protected readonly feature = computed(() => featureOn(this.theme.defaults(), this.profile.returnContrast() ?? 'primary', this.ground()));

  constructor() {
    this.profile.initializeProfileData();
  }

  ionViewWillEnter(): void {
    this.analytics.logPage('Profile', null, 'person', null, this.router.url);
  }
}
