/*
 * Starts the app: it fetches the first page ahead of time, then boots the root component with the
 * router, error handling, overlays and service worker. The import above the others runs first,
 * because modules are evaluated in the order they are imported.
 */
import './core/start-address';
import { ErrorHandler, inject, provideAppInitializer } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import {
  RouteReuseStrategy,
  provideRouter,
  withComponentInputBinding,
  withDisabledInitialNavigation,
  withHashLocation,
  withRouterConfig,
} from '@angular/router';
import { provideServiceWorker } from '@angular/service-worker';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { provideControlKit } from './core/control-kit';
import { ThemeService } from './core/theme.service';
import { environment } from './environment';
import { SHEETS } from './platform/overlays/sheets';
import { AppComponent } from './shell/app.component';
import { AppErrors } from './shell/app-errors';
import { fetchFirstPage, fetchLogin } from './shell/first-page';
import { routes } from './shell/routes';
import { sheets } from './shell/sheets';

// Called before the boot so that the fetching overlaps with it.
fetchFirstPage();
// The router doesn't navigate by itself at the start, so the first navigation has to be triggered
// elsewhere. Angular waits for the initializer's promise, here the theme and then fetchLogin,
// before it creates the root component.
bootstrapApplication(AppComponent, {
  providers: [
    provideControlKit(),
    provideRouter(
      routes,
      withHashLocation(),
      withDisabledInitialNavigation(),
      withComponentInputBinding(),
      // Who goes back and then stays after all finds the way back as it was
      withRouterConfig({ canceledNavigationResolution: 'computed' }),
    ),
    { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
    { provide: ErrorHandler, useExisting: AppErrors },
    { provide: SHEETS, useValue: sheets },
    provideServiceWorker('ngsw-worker.js', { enabled: environment.production }),
    provideAppInitializer(() => inject(ThemeService).loadThemeInInitializer().then(fetchLogin)),
  ],
}).catch((error: unknown) => console.error(error));
