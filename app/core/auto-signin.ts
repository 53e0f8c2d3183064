/*
 * If nobody is signed in, `signIn` waits until the router has come to rest, asks for consent, and
 * signs in behind a busy overlay. Success sets a flag on `AuthService`, which then chooses the
 * route; failure shows a note and leads to the sign page. With somebody already signed in it skips
 * all of this and only routes.
 */
import { Injectable, Injector, inject } from '@angular/core';
import { toObservable } from '@angular/core/rxjs-interop';
import { Router } from '@angular/router';
import { filter, firstValueFrom } from 'rxjs';
import type { SentSignIn } from '#domain/start-address';
import { ACCOUNTS } from '../platform/hosts';
import { AuthService } from './auth.service';
import { Overlays } from '../platform/overlays/overlays.service';

/** Signs somebody in whom the account site sends here, without the sign page, if they want to be that person. */
@Injectable({ providedIn: 'root' })
export class AutoSignin {
  private readonly accounts = inject(ACCOUNTS);
  private readonly auth = inject(AuthService);
  private readonly injector = inject(Injector);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);

  async signIn({ email, password }: SentSignIn): Promise<void> {
    if (this.accounts.current) return this.auth.routeOnAutoSignin();
    await this.arrived();
    const isMeant = await this.overlays.confirm(`Sign in as ${email}?`, 'What you do here then belongs to this account.', 'Sign in');
    if (!isMeant) return;
    // A rejected sign-in is logged and becomes null, so it takes the same way as an answer without
    // an account.
    const account = await this.overlays
      .busy(() => this.accounts.signIn(email, password))
      .catch((error: unknown) => {
        console.error(error);
        return null;
      });
    if (account) {
      this.auth.userWasAutosignedIn.set(true);
      await this.auth.routeOnAutoSignin();
    } else {
      // Isn't awaited, so the navigation starts while the note is shown.
      this.explain();
      await this.router.navigateByUrl('/sign');
    }
  }

  /** A question that opens earlier closes with the page before. */
  private async arrived(): Promise<void> {
    // The router follows a changed address a moment later
    await new Promise((resolve) => setTimeout(resolve));
    // The signal is null while no navigation runs, and its present value is emitted first, so this
    // also ends with an idle router. The injector is passed because no injection context is left
    // after an await.
    await firstValueFrom(
      toObservable(this.router.currentNavigation, { injector: this.injector }).pipe(filter((navigation) => !navigation)),
    );
  }

  private explain(): void {
    void this.overlays.note({
      message:
        'Signing in by itself failed. The user’s email or password is incorrect. This can occur when the requested user has been deleted or the ' +
        'password has been changed from default. In this case you will need to sign in to the account manually or create a new account.',
      position: 'middle',
      duration: 6000,
      buttons: [{ text: 'Ok', role: 'cancel' }],
    });
  }
}
