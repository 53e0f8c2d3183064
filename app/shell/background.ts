import { Injector } from '@angular/core';
import { TuvoHotkeysService } from '../core/hotkeys.service';
import { PagesService } from '../core/pages.service';

/** What works behind the pages. It is fetched when the first page is open, so that nobody waits for it. */
export function startBackground(injector: Injector): void {
  injector.get(PagesService);
  injector.get(TuvoHotkeysService).defineHotkeys();
}
