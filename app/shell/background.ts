import { DOCUMENT, Injector, type Signal, computed, effect, runInInjectionContext, signal, untracked } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import { locationToSet } from '#domain/locations';
import { AuthService } from '../core/auth.service';
import { locationChanger } from '../core/change-location';
import { everyMinute } from '../core/clock';
import { Completions } from '../content/completions';
import { FcmService } from '../core/fcm.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { forgetAnswersElsewhere, forgetAnswersOfOthers } from '../forms/member/kept-answers';
import { TuvoHotkeysService } from './hotkeys.service';
import { Overlays } from '../platform/overlays/overlays.service';
import { PagesService } from '../core/pages.service';
import { TimerService } from '../core/timer.service';
import { LocationService } from '../core/location.service';
import { SendingService } from '../kit/chat/sending.service';
import { ACCOUNTS, DATABASE, connection } from '../platform/hosts';
import { OrderService } from '../orders/order.service';
import { RewardProgramsService } from '../rewards/reward-programs.service';
import { ArrivingService } from '../notifications/arriving.service';
import { FinishedRuns } from '../sequences/finished-runs';
import { offerGuestsWork, storeGuestsForms } from './guests-work';
import { nameDialogs } from './name-dialogs';
import { fetchPagesAhead } from './pages-ahead';
import { sheets } from './sheets';

/** What works behind the pages. It is fetched when the first page is open, so that nobody waits for it. */
export async function startBackground(injector: Injector): Promise<void> {
  // What opens sheets comes before all else: "Login" is the first thing that people press
  await injector
    .get(Overlays)
    .loadAll()
    .catch(() => undefined);
  nameDialogs(injector.get(DOCUMENT));
  injector.get(PagesService).loadPagesAsync();
  injector.get(TuvoHotkeysService).defineHotkeys();
  findNearest(injector);
  // What was sent without a connection goes out
  injector.get(SendingService);
  // So does what was completed without one
  injector.get(Completions);
  // Who has no push service gets messages here
  injector.get(ArrivingService);
  // The cart opens from every page, with what is in it
  injector.get(OrderService);
  void sheets.cart.load();
  injector.get(Router).events.subscribe((event) => {
    if (event instanceof NavigationEnd) void forgetAnswersElsewhere(event.urlAfterRedirects, injector.get(AuthService).uid());
  });
  offerGuestsWork(injector);
  const connected = signal(true);
  connection.followConnected((now) => connected.set(now));
  storeGuestsForms(injector, connected);
  storeFinishedRuns(injector, connected);
  fetchPagesAhead(injector);
  injector.get(ACCOUNTS).follow((account) => {
    const uid = account?.uid ?? null;
    void forgetAnswersOfOthers(uid);
    injector
      .get(TimerService)
      .resume(uid)
      .catch((error: unknown) => console.error(error));
    if (!account) return;
    setTimeout(() => void fcmInit(injector.get(FcmService)), 5000);
  });
}

/** Nobody is asked where they are before there is a nearest location to find. */
function findNearest(injector: Injector): void {
  const service = injector.get(LocationService);
  const several = effect(
    () => {
      if (service.locationsStrings().length < 2) return;
      several.destroy();
      untracked(() => void service.getLocation());
    },
    { injector },
  );
  const auth = injector.get(AuthService);
  const change = runInInjectionContext(injector, locationChanger);
  // Who comes near a location that is chosen by itself is there. That is looked at once
  const located = effect(
    () => {
      if (!service.geolocateComplete() || service.locations().length < 2 || !auth.viewerKnown()) return;
      const chosen = auth.chosenLocation();
      if (chosen === undefined) return;
      located.destroy();
      const nearest = locationToSet(service.locations(), chosen);
      if (nearest) untracked(() => void change(nearest));
    },
    { injector },
  );
}

/** As soon as there is a connection, and again each minute while some still wait. */
function storeFinishedRuns(injector: Injector, connected: Signal<boolean>): void {
  const { uid, unauthSequenceCompletions: held } = injector.get(AuthService);
  const earn = (id: string, uid: string) => injector.get(RewardProgramsService).earnFor('sequenceCompletions', id, uid);
  const runs = new FinishedRuns(injector.get(DATABASE), held, earn);
  const wait = computed(() => held().some((run) => run['uid'] === uid() && !run['isStored']));
  effect(
    () => {
      const owner = uid();
      if (owner && connected() && held().length && everyMinute()) {
        untracked(() => void runs.store(owner));
      }
    },
    { injector },
  );
  effect(
    () => {
      if (connected() || !wait()) return;
      const message = 'There is no connection. What you have completed is kept on this device, and will be stored later.';
      untracked(() => void injector.get(UiFeedbackService).presentToast(message, 5000));
    },
    { injector },
  );
}

async function fcmInit(push: FcmService): Promise<void> {
  push.monitorTokenRefresh();
  push.listenToNotifications();
  try {
    await Promise.all([push.getToken(), push.clearBadges()]);
  } catch (error) {
    console.warn(error);
  }
}
