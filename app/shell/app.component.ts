/*
 * Draws the frame around the pages and runs the start of the app. The constructor sets up what
 * lasts as long as the app, and the account that it follows drives enter(), which takes somebody
 * at the door to their home, removes the start sign and lets the menus in. Both enter() and the
 * background work wait in settled() until the first navigation has ended. Whether the app was
 * opened at the door is read once, before the router starts, and decides who makes that first
 * navigation.
 */
import { Location } from '@angular/common';
import { Component, type ComponentRef, DOCUMENT, Injector, effect, inject, signal, untracked } from '@angular/core';
import { Router, NavigationEnd, NavigationCancel, NavigationError, Event } from '@angular/router';
import { IonApp } from '@ionic/angular/ion-app';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { IonSplitPane } from '@ionic/angular/ion-split-pane';
import { Platform } from '@ionic/angular/platform';
import { filter, firstValueFrom } from 'rxjs';
import { writeTimesAsIn } from '#domain/home-zone';
import { environment } from '../environment';
import { isAt, isDoor } from '../core/address';
import { AnalyticsService } from '../core/analytics.service';
import { AuthService } from '../core/auth.service';
import { openedAgain } from '../core/live';
import { LocationService } from '../core/location.service';
import { sentSignInRequest, takeSentSignIn } from '../core/start-address';
import { ThemeService } from '../core/theme.service';
import type { Account } from '../platform/accounts/accounts';
import { ACCOUNTS } from '../platform/hosts';
import { devicePlatforms } from '../platform/phone/device';
import { hideSplash } from '../platform/phone/splash';
import { offerUpdates } from './app-update';
import { isUnfetched } from './app-errors';
import { ConnectionComponent } from './connection.component';
import { rememberHome } from './first-page';
import { SideMenuComponent } from './side-menu.component';

/**
 * The part of the outlet's stackDidChange event that changePage() reads.
 */
interface PageChange {
  enteringView: { element: HTMLElement; ref: ComponentRef<unknown> };
  direction: string;
}

/**
 * The outlet stands outside both menu conditions, so the page stays in place when the menus come
 * in later on either side of it.
 */
@Component({
  selector: 'app-root',
  imports: [ConnectionComponent, IonApp, IonRouterOutlet, IonSplitPane, SideMenuComponent],
  template: `
    <ion-app>
      <app-connection />
      @if (router.currentNavigation()) {
        <div class="turning" role="progressbar" aria-label="Opening the page"></div>
      }
      <ion-split-pane contentId="content" when="lg" [disabled]="theme.splitDisabled()">
        @if (menusShown()) {
          @defer (on immediate) {
            <app-side-menu side="start" />
          }
        }
        <ion-router-outlet id="content" [swipeGesture]="false" (stackDidChange)="changePage($event)" />
        @if (menusShown()) {
          @defer (on immediate) {
            <app-side-menu side="end" />
          }
        }
      </ion-split-pane>
    </ion-app>
  `,
  styles: `
    ion-split-pane {
      /* Large text has a wider menu, so that no word breaks */
      --side-min-width: max(270px, 14.5rem);
      --side-max-width: max(280px, 14.5rem);
      --border: 1px solid var(--ion-border-color);
      position: relative;
      flex: 1;
    }
    ion-app {
      display: flex;
      flex-direction: column;
    }
    /* A page that is there at once needs none */
    .turning {
      position: fixed;
      z-index: 1000;
      inset: var(--ion-safe-area-top, 0px) 0 auto;
      height: 3px;
      overflow: hidden;
      pointer-events: none;
      animation: appear 0.1s 0.1s both;
    }
    .turning::before {
      display: block;
      width: 40%;
      height: 100%;
      background: var(--ion-color-primary);
      content: '';
      animation: pass 1.2s infinite ease-in-out;
    }
    @keyframes appear {
      from {
        opacity: 0;
      }
    }
    @keyframes pass {
      from {
        transform: translateX(-100%);
      }
      to {
        transform: translateX(250%);
      }
    }
  `,
  host: { '[class.android]': 'isAndroid', '[class.ios]': 'isIos', '[class.desktop]': 'isDesktop' },
})
export class AppComponent {
  protected readonly theme = inject(ThemeService);
  private readonly auth = inject(AuthService);
  private readonly accounts = inject(ACCOUNTS);
  protected readonly router = inject(Router);
  /**
   * Kept for modules that are imported later, when inject() can no longer be called.
   */
  private readonly injector = inject(Injector);

  protected readonly isAndroid = devicePlatforms().includes('android');
  protected readonly isIos = devicePlatforms().includes('ios');
  /**
   * Told by the missing 'mobile' and not by the two flags above. A list with 'mobile' but neither
   * 'android' nor 'ios' makes all three false, and the host gets none of the classes.
   */
  protected readonly isDesktop = !devicePlatforms().includes('mobile');
  /** Where they lie behind the page, they can wait until it is there. */
  protected readonly menusShown = signal(!this.theme.splitDisabled() && matchMedia('(min-width: 992px)').matches);
  /**
   * The page that entered last, or null before the first one. changePage() needs it to reach the
   * page that is being left.
   */
  private shownPage: ComponentRef<unknown> | null = null;
  /**
   * Pages that have entered before. The set is weak, so it doesn't hold on to pages that are gone,
   * and nothing has to take them out.
   */
  private readonly opened = new WeakSet<ComponentRef<unknown>>();
  /** What index.html shows until there is a page. */
  private readonly startSign = inject(DOCUMENT).getElementById('start');

  /** Opened without an address, the app goes straight to the person's home. */
  private readonly atDoor = isDoor(inject(Location).path() || '/');

  constructor() {
    // With an address, the router starts on it at once. At the door the first move is left to
    // enter(), which has to find out whose home to open.
    if (!this.atDoor) this.router.initialNavigation();
    inject(AnalyticsService).initialize(window);
    console.log(`platform ready - v.${environment.version}`);
    // A null account goes through enter() too, since guests also have a home route. Further
    // accounts run it again, so its steps have to bear repeating: removing the start sign a second
    // time does nothing.
    this.accounts.follow((account) => void this.enter(account));
    // The sign-in runs untracked, so that signals which it reads don't start this effect again.
    effect(() => {
      if (this.auth.checkedLoginStatus() && sentSignInRequest()) void untracked(() => this.checkForAutoLoginQueryParams());
    });
    effect(() => rememberHome(this.theme.homeRoute()));
    const locations = inject(LocationService);
    // Passed as a function, so that the time zone can be looked up anew after the active location
    // has changed. It gives undefined where no location is found.
    writeTimesAsIn(() => locations.returnLocationObjectFromId(this.auth.getCurrentActiveLocationLid())?.openingHoursTz);
    offerUpdates(this.injector);
    // The lowest priority: what lies over the page closes first
    inject(Platform).backButton.subscribeWithPriority(1, () => this.goBack());
    void this.startBackground();
  }

  /** Signs in whom the account site sends here. */
  private async checkForAutoLoginQueryParams(): Promise<void> {
    const request = takeSentSignIn();
    // The sign-in code is imported on demand: a start without a request fetches nothing here.
    if (request) await this.injector.get((await import('../core/auto-signin')).AutoSignin).signIn(request);
  }

  private async startBackground(): Promise<void> {
    await this.settled();
    // What the page on screen still fetches goes first
    setTimeout(async () => (await import('./background')).startBackground(this.injector), 1000);
  }

  /** Takes whoever opened the app at its door to their home. A deep link is left alone. */
  private async enter(account: Account | null): Promise<void> {
    // A deep link is already navigating, and its redirects must end before the address is read. At
    // the door it is this method that makes the first navigation, so waiting for one here would
    // hold up the start for good.
    if (!this.atDoor) await this.settled();
    // Somebody who is already on a page needn't look at the start sign while their home is looked
    // up.
    if (!isDoor(this.router.url)) this.startSign?.remove();
    const { route, current } = await this.auth.returnHomeRoute(account?.uid ?? null);
    // Two conditions keep a navigation that began during the lookup from being replaced: the
    // address must still be the door's, and the router must be idle.
    if (isDoor(current) && !this.router.currentNavigation()) await this.auth.open(route);
    // A guard may have sent them on
    await this.settled();
    this.startSign?.remove();
    // The menus follow 200 ms after the page and the splash screen is told to go after 1000 ms, so
    // the menus get a head start of 800 ms. On a wide screen the signal may be true from the
    // beginning, and setting it then changes nothing.
    setTimeout(() => this.menusShown.set(true), 200);
    setTimeout(() => void hideSplash(), 1000);
  }

  /** Redirects have to end before the address says anything. */
  private async settled(): Promise<void> {
    // A page that could not be fetched doesn't count as an end, so the wait goes on until a later
    // navigation gets through. Other errors do end it, or the start sign would stay.
    const ended = (event: Event) =>
      event instanceof NavigationEnd ||
      event instanceof NavigationCancel ||
      (event instanceof NavigationError && !isUnfetched(event.error));
    // The router's events aren't replayed. Without this check, a call after the first navigation
    // would wait for the next one.
    if (!this.router.navigated) await firstValueFrom(this.router.events.pipe(filter(ended)));
  }

  /**
   * The control kit stops a page's effects before it tells the page that it was left. One more round lets them end what they do
   * while the page is on screen: what it follows, its scripts, the time that somebody spends there.
   */
  protected changePage({ enteringView: { element, ref }, direction }: PageChange): void {
    const left = this.shownPage;
    this.shownPage = ref;
    // A destroyed view can't be checked for changes, and a page that enters in its own place
    // hasn't been left.
    if (left && left !== ref && !left.hostView.destroyed) left.changeDetectorRef.detectChanges();
    // Going from A to B and back to A sends nothing. Reaching the same A in another direction
    // tells it that it was opened again. The page is added after this check, so its first opening
    // doesn't count.
    if (this.opened.has(ref) && direction !== 'back') element.dispatchEvent(new CustomEvent(openedAgain));
    this.opened.add(ref);
  }

  /**
   * Signed out, back leads to the sign-in page. At the door or at home it opens the home, so that
   * it doesn't step into the history from before. Elsewhere it is the browser's own step back.
   */
  private async goBack(): Promise<void> {
    const home = this.theme.homeRoute() ?? '/home';
    if (!this.auth.uid()) await this.router.navigateByUrl('/sign');
    else if (isDoor(this.router.url) || isAt(this.router, home)) await this.router.navigateByUrl(home);
    else history.back();
  }
}
