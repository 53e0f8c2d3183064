import { Injectable, inject } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import { AuthService } from '../core/auth.service';
import { Overlays } from '../platform/overlays/overlays.service';

/** In milliseconds, to read it and reach the button. */
const readingTime = 6000;

/** What a guest has pressed that needs an account, until they have one. */
@Injectable({ providedIn: 'root' })
export class GuestsPress {
  private readonly auth = inject(AuthService);
  private readonly overlays = inject(Overlays);
  private goOn: (() => Promise<void>) | null = null;
  private asked: HTMLIonToastElement | null = null;

  constructor() {
    inject(Router).events.subscribe((event) => {
      if (!(event instanceof NavigationEnd)) return;
      void this.asked?.dismiss();
      if (this.auth.isSigningIn()) return;
      // Who leaves without signing in has thought better of it, and the next one may be somebody else
      if (this.auth.uid()) this.goOn?.().catch((error: unknown) => console.error(error));
      this.goOn = null;
    });
  }

  /** `goOn` runs once they have signed in and are back, whichever way they took there. */
  async askToSignIn(message: string, goOn: () => Promise<void>): Promise<void> {
    this.goOn = goOn;
    const buttons = [{ text: 'Sign in', role: 'sign' }];
    this.asked = await this.overlays.toast({ message, buttons, duration: readingTime });
    if ((await this.asked.onDidDismiss()).role === 'sign') await this.auth.toSignIn();
  }
}
