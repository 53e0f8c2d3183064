import { DOCUMENT, Injector } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import { SwUpdate } from '@angular/service-worker';
import { filter } from 'rxjs';
import { isAt } from '../core/address';
import { AuthService } from '../core/auth.service';
import { ThemeService } from '../core/theme.service';
import { UnsavedWork } from '../core/unsaved';
import { Overlays } from '../platform/overlays/overlays.service';

/** The version that somebody has been asked about on this device, in whichever tab. */
const askedAbout = 'offeredUpdate';

/** What somebody writes in, or answers first. */
const busy = 'ion-modal:not(.overlay-hidden), ion-alert, ion-action-sheet, input:focus, textarea:focus, [contenteditable]:focus';

/** Offers each new version once, at home, where nobody is in the middle of something. Who says "Later" has it at the next start. */
export function offerUpdates(injector: Injector): void {
  const updates = injector.get(SwUpdate);
  if (!updates.isEnabled) return;
  const router = injector.get(Router);
  const page = injector.get(DOCUMENT);
  const auth = injector.get(AuthService);
  let ready: string | null = null;

  const update = async () => {
    await updates.activateUpdate();
    location.reload();
  };
  const offer = async () => {
    if (!ready || page.hidden || localStorage.getItem(askedAbout) === ready) return;
    // Nothing is on the screen yet, so there is nothing to ask about
    if (page.getElementById('start')) return update();
    // Whoever came by a link hasn't been taken home yet
    const home = injector.get(ThemeService).homeRoute() ?? (await auth.returnHomeRoute(auth.uid())).route;
    const isBusy = page.querySelector(busy) || injector.get(UnsavedWork).changed().length;
    if (!isAt(router, home) || isBusy || localStorage.getItem(askedAbout) === ready) return;
    localStorage.setItem(askedAbout, ready);
    const message = 'A new version of this app is available. Would you like to update?';
    if (await injector.get(Overlays).confirm('Update', message, 'Update', 'Later')) await update();
  };
  updates.versionUpdates.subscribe((event) => {
    if (event.type !== 'VERSION_READY') return;
    ready = event.latestVersion.hash;
    void offer();
  });
  router.events.pipe(filter((event) => event instanceof NavigationEnd)).subscribe(() => void offer());
}
