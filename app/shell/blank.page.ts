/*
 * Decides on entering what a visitor without a page gets: the notice that a page is gone, a move
 * to their home, or the buttons after half a second. Two signals pick the branch of the template,
 * and while both are false the content is empty. They are cleared before entering and the timer is
 * stopped on leaving, because the same page can be entered more than once.
 */
import { Component, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import type { ViewDidEnter, ViewWillEnter, ViewWillLeave } from '@ionic/angular';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { AnalyticsService } from '../core/analytics.service';
import { isDoor } from '../core/address';
import { AuthService, refused } from '../core/auth.service';
import { GoneComponent } from '../kit/page/gone.component';
import { NavbarComponent } from '../kit/page/navbar.component';
import { TabbarComponent } from '../kit/page/tabbar.component';

/**
 * The way through when the app is opened without an address. Whoever comes here later is taken home, unless an old link brought them: it
 * says so. The buttons only show to those who stay, since their home is closed to them.
 */
@Component({
  selector: 'app-blank',
  imports: [GoneComponent, IonButton, IonContent, IonIcon, NavbarComponent, TabbarComponent],
  template: `
    <app-navbar [forceMenu]="true" />
    <ion-content class="ion-padding">
      @if (isLost()) {
        <app-gone />
      } @else if (lingering()) {
        <div class="ion-text-center">
          <ion-button color="light" (click)="auth.goHome()"><ion-icon slot="start" name="home" aria-hidden="true" />Home</ion-button>
          @if (auth.entersControls()) {
            <ion-button color="light" (click)="router.navigateByUrl('/controls')">
              <ion-icon slot="start" name="settings" aria-hidden="true" />Controls
            </ion-button>
          }
        </div>
      }
    </ion-content>
    <app-tabbar />
  `,
})
export class BlankPage implements ViewWillEnter, ViewDidEnter, ViewWillLeave {
  private readonly analytics = inject(AnalyticsService);
  protected readonly auth = inject(AuthService);
  protected readonly router = inject(Router);
  protected readonly lingering = signal(false);
  protected readonly isLost = signal(false);
  private timer?: ReturnType<typeof setTimeout>;

  ionViewWillEnter() {
    this.lingering.set(false);
    this.isLost.set(false);
  }

  ionViewDidEnter() {
    const way = this.router.lastSuccessfulNavigation();
    // The navigation that started the app has none before it, so a start is never taken for a lost
    // link or sent home from here.
    const isRunning = !!way?.previousNavigation;
    // The initial address is the one from before redirects. A link to /old that was redirected
    // here still reads /old, which isn't the door, so the page says that it is gone.
    this.isLost.set(isRunning && !isDoor(this.router.serializeUrl(way.initialUrl)));
    if (this.isLost()) return this.analytics.logPage('Gone', null, 'home', null, '/home');
    // Whoever was refused at their home stays, since sending them there again would bring them
    // straight back.
    if (isRunning && way.extras.info !== refused) void this.auth.goHome();
    // Also set while the move home is under way. Leaving within 500 ms clears it, so the buttons
    // don't flash up and no visit is logged.
    this.timer = setTimeout(() => {
      this.lingering.set(true);
      this.analytics.logPage('Home', null, 'home', null, '/home');
    }, 500);
  }

  ionViewWillLeave() {
    clearTimeout(this.timer);
    this.lingering.set(false);
  }
}
