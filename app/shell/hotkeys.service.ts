/*
 * Listens for keys on the whole document and runs the shortcut that belongs to shift and a letter,
 * while the question mark opens or closes the help sheet. The list of hotkeys serves both the
 * listener and the sheet, so a new entry works and is explained at once. Shortcuts that change the
 * page close open overlays first, and those for staff check the person's rights when pressed.
 * Nothing happens until defineHotkeys has been called.
 */
import { Injectable, inject } from '@angular/core';
import { Router } from '@angular/router';
import { MenuController } from '@ionic/angular/menu-controller';
import { Overlays } from '../platform/overlays/overlays.service';
import { environment } from '../environment';
import { openInBrowser } from '../platform/phone/browser';
import { TimerService } from '../core/timer.service';
import { AnalyticsService } from '../core/analytics.service';
import { AuthService } from '../core/auth.service';
import { HotkeysSheet } from './hotkeys-sheet.modal';

export interface Hotkey {
  /** Pressed together with shift. */
  letter: string;
  description: string;
  /**
   * The listener ignores what this returns and doesn't wait for it.
   */
  run: () => unknown;
}

/** Quick ways through the app for people with a keyboard. */
@Injectable({ providedIn: 'root' })
export class TuvoHotkeysService {
  private readonly analytics = inject(AnalyticsService);
  private readonly auth = inject(AuthService);
  private readonly menus = inject(MenuController);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  private readonly timer = inject(TimerService);

  /**
   * Letters must be in lower case, since the listener compares them with the lowered key, and
   * unique, since it takes the first match.
   */
  readonly hotkeys: readonly Hotkey[] = [
    { letter: 'l', description: 'Toggle LH menu', run: () => this.menus.toggle('start') },
    { letter: 'h', description: 'To homepage', run: () => this.leave(() => this.auth.goHome()) },
    { letter: 'd', description: 'Toggle session debug logs', run: () => this.toggle(() => this.analytics.displayLogs()) },
    this.forStaff('c', 'To controls.', '/controls'),
    this.forStaff('m', 'To manager.', '/controls?mode=manager'),
    this.forStaff('e', 'To editor.', '/controls?mode=editor'),
    this.forStaff('t', 'To tasks', '/controls/crm'),
    this.forStaff('p', 'To pos', '/pos'),
    this.forStaff('u', 'To users', '/controls/users'),
    this.forStaff('o', 'To orders manager', '/purchases/manager'),
    this.forStaff('b', 'To bookings manager', '/bookings/manager'),
    { letter: 'n', description: 'Trigger sequence next', run: () => this.timer.triggerNext.set(true) },
    { letter: 'a', description: 'Launch another app instance in new tab', run: () => openInBrowser(`${otherHost()}/#/controls`) },
  ];

  /**
   * Call it once. The listener is never removed, and a second one would run each shortcut twice,
   * so that a toggle could undo itself.
   */
  defineHotkeys(): void {
    document.addEventListener('keydown', (event) => {
      // Combinations with other modifiers are left to the browser, and a key held down counts
      // once.
      if (event.ctrlKey || event.altKey || event.metaKey || event.repeat || isTyping(event)) return;
      // Shift and L arrive as 'L', which becomes 'l' and finds the menu. A question mark finds no
      // letter, whether or not shift was needed to type it, and goes on to the help.
      const hotkey = event.shiftKey && this.hotkeys.find(({ letter }) => letter === event.key.toLowerCase());
      if (!hotkey && event.key !== '?') return;
      // Stands after the check, so keys that mean nothing here keep their usual effect.
      event.preventDefault();
      void (hotkey ? hotkey.run() : this.toggleHelp());
    });
  }

  /**
   * The right is looked up at the press and not when the list is built, because the list is made
   * once and people sign in and out later.
   */
  private forStaff(letter: string, description: string, address: string): Hotkey {
    return { letter, description, run: () => this.auth.entersControls() && this.leave(() => this.router.navigateByUrl(address)) };
  }

  private async leave(go: () => Promise<unknown>): Promise<void> {
    await this.overlays.closeAll();
    await go();
  }

  private async toggleHelp(): Promise<void> {
    // Only the help sheet itself is closed. If another modal is on top, the help opens over it.
    const open = await this.overlays.topModal();
    if (open?.component === HotkeysSheet) return void (await open.dismiss());
    void this.overlays.openModal(HotkeysSheet, { hotkeys: this.hotkeys });
  }

  /**
   * Unlike toggleHelp, this closes whatever modal is on top and opens its own only when there is
   * none.
   */
  private async toggle(open: () => Promise<void>): Promise<void> {
    const top = await this.overlays.topModal();
    if (top) await top.dismiss();
    else await open();
  }
}

/** What is typed into a field is text. */
function isTyping(event: KeyboardEvent): boolean {
  // The first element of the path is the innermost one, even inside an open shadow root. The
  // event's target, seen from the document, would be the host element, and typing in such a field
  // would set off shortcuts.
  const [target] = event.composedPath();
  return target instanceof HTMLElement && (target.isContentEditable || /^(input|select|textarea)$/i.test(target.tagName));
}

/** The address of the two at which this page doesn't run. A browser keeps a sign-in for each. */
function otherHost(): string {
  // Only the second address leads to the first. From any other origin, the second one is opened.
  const [first, second] = environment.hostingURLs;
  return location.origin === second ? first : second;
}
