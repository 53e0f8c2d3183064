import { Injector } from '@angular/core';
import { FcmService } from '../core/fcm.service';
import { TuvoHotkeysService } from '../core/hotkeys.service';
import { PagesService } from '../core/pages.service';
import { ACCOUNTS } from '../platform/hosts';

/** What works behind the pages. It is fetched when the first page is open, so that nobody waits for it. */
export function startBackground(injector: Injector): void {
  injector.get(PagesService);
  injector.get(TuvoHotkeysService).defineHotkeys();
  injector.get(ACCOUNTS).follow((account) => {
    if (account) setTimeout(() => void startPush(injector.get(FcmService)), 5000);
  });
}

async function startPush(push: FcmService): Promise<void> {
  push.monitorTokenRefresh();
  push.listenToNotifications();
  try {
    await Promise.all([push.getToken(), push.clearBadges()]);
  } catch (error) {
    console.warn(error);
  }
}
