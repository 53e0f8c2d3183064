import { provideHttpClient, withInterceptors } from '@angular/common/http';
import { inject, provideAppInitializer } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { RouteReuseStrategy, provideRouter, withHashLocation } from '@angular/router';
import { provideServiceWorker } from '@angular/service-worker';
import { IonicRouteStrategy, provideIonicAngular } from '@ionic/angular';
import { tokenInterceptor } from './core/cloud-api';
import { ThemeService } from './core/theme.service';
import { environment } from './environment';
import { AppComponent } from './shell/app.component';
import { routes } from './shell/routes';

bootstrapApplication(AppComponent, {
  providers: [
    provideIonicAngular({ useSetInputAPI: true }),
    provideRouter(routes, withHashLocation()),
    { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
    provideHttpClient(withInterceptors([tokenInterceptor])),
    provideServiceWorker('ngsw-worker.js', { enabled: environment.production }),
    provideAppInitializer(() => inject(ThemeService).loadThemeInInitializer()),
  ],
}).catch((error: unknown) => console.error(error));
