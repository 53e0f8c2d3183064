/*
 * Chooses one of three layouts by the theme's profileTemplate, with the default one for any value
 * it doesn't know, and paints it in the profile's colours. The constructor starts the profile data
 * and then connects the typed text to keepTyped and askBeforeLeaving. The wrapping div listens for
 * scrolling, so one handler serves all the layouts.
 */
import { Component, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import type { ViewWillEnter } from '@ionic/angular';
import { profileColors } from '#domain/page-colors';
import { AnalyticsService } from '../../core/analytics.service';
import { AuthService } from '../../core/auth.service';
import { keepTyped } from '../../core/keep-typed';
import { ThemeService } from '../../core/theme.service';
import { askBeforeLeaving } from '../../core/unsaved';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { TabbarComponent } from '../../kit/page/tabbar.component';
import { type ProfileField, ProfileService } from '../profile.service';
import { ProfileDefaultComponent } from './profile-default.component';
import { ProfileOneComponent } from './profile-one.component';
import { ProfileTwoComponent } from './profile-two.component';

/** The member's own page. Staff choose its layout and colours. */
@Component({
  selector: 'profile',
  imports: [NavbarComponent, ProfileDefaultComponent, ProfileOneComponent, ProfileTwoComponent, TabbarComponent],
  template: `
    <app-navbar />
    <div [class.painted]="colors()" [style]="colors()" (ionScroll)="theme.onContentScroll($any($event))">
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
  `,
})
export class Profile implements ViewWillEnter {
  private readonly analytics = inject(AnalyticsService);
  private readonly auth = inject(AuthService);
  private readonly router = inject(Router);
  protected readonly profile = inject(ProfileService);
  protected readonly theme = inject(ThemeService);

  /**
   * Used twice on the wrapper: as its style and, when there is a value, as the reason for the
   * class "painted".
   */
  protected readonly colors = computed(() =>
    profileColors(this.theme.defaults(), this.profile.returnBackground(), this.profile.returnContrast()),
  );

  constructor() {
    this.profile.initializeProfileData();
    // The key is 'profile' only while there is a user record, and empty of meaning before that.
    // The returned function is kept because discarding needs it below.
    const noteTyped = keepTyped<Partial<Record<ProfileField, string>>>(
      computed(() => this.auth.userObject() && 'profile'),
      this.profile.typed,
      this.profile.goOn,
    );
    // isUnsaved and saving are handed over uncalled, so they can be read when somebody leaves and
    // not just now.
    askBeforeLeaving({
      changed: this.profile.isUnsaved,
      isUnderWay: this.profile.saving,
      save: () => this.profile.saveUserDetailChanges(),
      // The order matters: noteTyped comes after the data has been started afresh, so that it
      // doesn't note the text that was just given up.
      discard: () => {
        this.profile.initializeProfileData();
        noteTyped();
      },
    });
  }

  /**
   * Ionic can keep a page alive and enter it again without a new constructor call, so visits are
   * logged here.
   */
  ionViewWillEnter(): void {
    this.analytics.logPage('Profile', null, 'person', null, this.router.url);
  }
}
