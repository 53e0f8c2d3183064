import { DOCUMENT, Injector, effect, untracked } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import { SwUpdate } from '@angular/service-worker';
import { filter } from 'rxjs';
import { isAt } from '../core/address';
import { AuthService } from '../core/auth.service';
import { everyMinute } from '../core/clock';
import { RunningSequence } from '../core/running-sequence';
import { ThemeService } from '../core/theme.service';
import { UnsavedWork } from '../core/unsaved';
import { Overlays } from '../platform/overlays/overlays.service';

/** What somebody has last said to a new version on this device, in whichever tab: the version, and "taken" or when they were asked. */
const answerKey = 'offeredUpdate';
const taken = 'taken';

/** What somebody writes in, answers first, or has opened. */
const busy = [
  // A page's closed sheet isn't marked as hidden yet when the page appears
  'ion-modal.show-modal',
  ...['ion-popover', 'ion-loading'].map((overlay) => `${overlay}:not(.overlay-hidden)`),
  'ion-alert, ion-action-sheet, ion-menu.show-menu, input:focus, textarea:focus, [contenteditable]:focus',
].join();

const hour = 60 * 60_000;

/**
 * Offers each new version at home, where nobody is in the middle of something. Who says "Later" has it at the next start, and is asked
 * again the next day. Once it is taken in one tab, the others open it by themselves.
 */
export function offerUpdates(injector: Injector): void {
  const updates = injector.get(SwUpdate);
  if (!updates.isEnabled) return;
  const router = injector.get(Router);
  const page = injector.get(DOCUMENT);
  const auth = injector.get(AuthService);
  let ready: string | null = null;
  let lookedAt = Date.now();

  const update = async () => {
    await updates.activateUpdate();
    location.reload();
  };
  const note = (answer: string | number) => localStorage.setItem(answerKey, `${ready} ${answer}`);
  const next = (): 'update' | 'ask' | null => {
    const [version, answer] = localStorage.getItem(answerKey)?.split(' ') ?? [];
    if (version === ready && answer === taken) return 'update';
    const isPutOff = version === ready && new Date(Number(answer)).toDateString() === new Date().toDateString();
    return page.hidden || isPutOff ? null : 'ask';
  };
  const offer = async () => {
    if (!ready || !next()) return;
    // Nothing is on the screen yet, so there is nothing to ask about
    if (page.getElementById('start')) return update();
    // Whoever came by a link hasn't been taken home yet
    const home = injector.get(ThemeService).homeRoute() ?? (await auth.returnHomeRoute(auth.uid())).route;
    const isBusy = page.querySelector(busy) || injector.get(UnsavedWork).changed().length || injector.get(RunningSequence).run();
    const step = next();
    if (!isAt(router, home) || isBusy || !step) return;
    if (step === 'update') return update();
    note(Date.now());
    const message = 'A new version of this app is available. Would you like to update?';
    const isWanted = await injector.get(Overlays).confirm('Update', message, 'Update', 'Later');
    note(isWanted ? taken : Date.now());
    if (isWanted) await update();
  };
  updates.versionUpdates.subscribe((event) => {
    if (event.type !== 'VERSION_READY') return;
    ready = event.latestVersion.hash;
    void offer();
  });
  router.events.pipe(filter((event) => event instanceof NavigationEnd)).subscribe(() => void offer());
  addEventListener('storage', ({ key }) => key === answerKey && void offer());
  const look = () => {
    void offer();
    // The browser itself looks for a new version only when the app is opened
    if (page.hidden || Date.now() - lookedAt < hour) return;
    lookedAt = Date.now();
    updates.checkForUpdate().catch((error: unknown) => console.warn(error));
  };
  effect(() => everyMinute() && untracked(look), { injector });
}
