import { DOCUMENT, Injector, effect, untracked } from '@angular/core';
import { GuestWork } from '../accounts/guest-work';
import { AuthService } from '../core/auth.service';
import { FcmService } from '../core/fcm.service';
import { forgetAnswersOfOthers } from '../forms/member/kept-answers';
import { TuvoHotkeysService } from './hotkeys.service';
import { Overlays } from '../platform/overlays/overlays.service';
import { PagesService } from '../core/pages.service';
import { LocationService } from '../core/location.service';
import { ACCOUNTS, DATABASE, FILES } from '../platform/hosts';
import { OrderService } from '../orders/order.service';
import { nameDialogs } from './name-dialogs';
import { sheets } from './sheets';

/** What works behind the pages. It is fetched when the first page is open, so that nobody waits for it. */
export function startBackground(injector: Injector): void {
  void injector.get(Overlays).controls();
  nameDialogs(injector.get(DOCUMENT));
  injector.get(PagesService).loadPagesAsync();
  injector.get(TuvoHotkeysService).defineHotkeys();
  findNearest(injector);
  // The cart opens from every page, with what is in it
  injector.get(OrderService);
  void sheets.cart.load();
  const guest = new GuestWork(injector.get(DATABASE), injector.get(FILES), injector.get(AuthService));
  injector.get(ACCOUNTS).follow((account) => {
    if (!account) return;
    setTimeout(() => void fcmInit(injector.get(FcmService)), 5000);
    void forgetAnswersOfOthers(account.uid);
    guest.finishForms(account.uid).catch((error: unknown) => console.error(error));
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
