import { Component, Injector, computed, inject } from '@angular/core';
import { Router, NavigationEnd, NavigationCancel, NavigationError, Event } from '@angular/router';
import { SwUpdate } from '@angular/service-worker';
import { App } from '@capacitor/app';
import { SplashScreen } from '@capacitor/splash-screen';
import { IonApp } from '@ionic/angular/ion-app';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { IonSplitPane } from '@ionic/angular/ion-split-pane';
import { filter, firstValueFrom } from 'rxjs';
import { environment } from '../environment';
import { AnalyticsService } from '../core/analytics.service';
import { AuthService } from '../core/auth.service';
import { Overlays } from '../core/overlays.service';
import { ThemeService } from '../core/theme.service';
import type { Account } from '../platform/accounts/accounts';
import { ACCOUNTS } from '../platform/hosts';
import { devicePlatforms, isNative } from '../platform/phone/device';
import { SideMenuComponent } from './side-menu.component';

@Component({
  selector: 'app-root',
  imports: [IonApp, IonRouterOutlet, IonSplitPane, SideMenuComponent],
  template: `
    <ion-app>
      <ion-split-pane contentId="content" when="lg" [disabled]="theme.splitDisabled()">
        <app-side-menu side="start" />
        <ion-router-outlet id="content" [swipeGesture]="false" />
        <app-side-menu side="end" />
      </ion-split-pane>
    </ion-app>
  `,
  styles: `
    ion-split-pane {
      --side-max-width: 280px;
      --border: 1px solid var(--ion-border-color);
    }
  `,
  host: { '[class.android]': 'android', '[class.ios]': 'ios', '[class.desktop]': 'desktop' },
})
export class AppComponent {
  protected readonly theme = inject(ThemeService);
  private readonly auth = inject(AuthService);
  private readonly accounts = inject(ACCOUNTS);
  private readonly router = inject(Router);
  private readonly overlays = inject(Overlays);
  private readonly updates = inject(SwUpdate);
  private readonly injector = inject(Injector);

  protected readonly android = devicePlatforms().includes('android');
  protected readonly ios = devicePlatforms().includes('ios');
  protected readonly desktop = !devicePlatforms().includes('mobile');
  readonly signedIn = computed(() => this.auth.uid() !== null);

  constructor() {
    inject(AnalyticsService).initialize(window);
    console.log(`platform ready - v.${environment.version}`);
    this.accounts.follow((account) => void this.enter(account));
    this.offerUpdates();
    if (isNative()) void App.addListener('backButton', () => void this.goBack());
    void this.startBackground();
  }

  private async startBackground(): Promise<void> {
    await this.settled();
    // What the page on screen still fetches goes first
    setTimeout(async () => (await import('./background')).startBackground(this.injector), 1000);
  }

  /** Takes whoever opened the app at its door to their home. A deep link is left alone. */
  private async enter(account: Account | null): Promise<void> {
    await this.settled();
    const { route, current } = await this.auth.returnHomeRoute(account?.uid ?? null);
    if ((current === '/' || current === '/home') && !this.router.currentNavigation()) await this.auth.open(route);
    setTimeout(() => void SplashScreen.hide(), 1000);
  }

  /** The redirect from the empty address to "/home" has to end before the address says anything. */
  private async settled(): Promise<void> {
    const ended = (event: Event) => event instanceof NavigationEnd || event instanceof NavigationCancel || event instanceof NavigationError;
    if (!this.router.navigated) await firstValueFrom(this.router.events.pipe(filter(ended)));
  }

  private offerUpdates(): void {
    if (!this.updates.isEnabled) return;
    this.updates.versionUpdates.pipe(filter(({ type }) => type === 'VERSION_READY')).subscribe(async () => {
      const message = 'A new version of this app is available. Would you like to update?';
      if (!(await this.overlays.confirm('Update', message, 'Update', 'Later'))) return;
      await this.updates.activateUpdate();
      location.reload();
    });
  }

  private async goBack(): Promise<void> {
    const home = this.theme.homeRoute();
    if (!this.signedIn()) await this.router.navigateByUrl('/sign');
    else if (!['/', '/home', home].includes(this.router.url)) history.back();
    else if (home) await this.router.navigateByUrl(home);
  }
}
