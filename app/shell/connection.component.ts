import { Component, inject, signal } from '@angular/core';
import { NavigationError, Router } from '@angular/router';
import { SwUpdate } from '@angular/service-worker';
import { firstValueFrom } from 'rxjs';
import { isDoor } from '../core/address';
import { Overlays } from '../platform/overlays/overlays.service';
import { loadKinds } from '../platform/documents/kinds';
import { connection } from '../platform/hosts';
import { hideSplash } from '../platform/phone/splash';
import { AppErrors, isUnfetched } from './app-errors';

/** Before the app starts again by itself. */
const pause = 5000;

/** Says when there is no connection, and opens again what could not be fetched without one. */
@Component({
  selector: 'app-connection',
  template: `
    @if (!connected()) {
      <p>No connection. Trying again …</p>
    } @else if (!readable() || errors.lacksPart()) {
      <p>Not everything has loaded. <button type="button" (click)="startAgain()">Try again</button></p>
    }
  `,
  styles: `
    /* Open sheets reach up to it */
    :host {
      position: relative;
      z-index: 50000;
    }
    p {
      margin: 0;
      padding: calc(var(--ion-safe-area-top, 0px) + var(--space-4)) var(--space-16) var(--space-4);
      background: #1f2328;
      color: #ffffff;
      font-size: var(--text-14);
      line-height: 18px;
      text-align: center;
    }
    button {
      padding: var(--space-8);
      background: none;
      color: inherit;
      font: inherit;
      font-weight: 600;
      text-decoration: underline;
    }
  `,
  host: { role: 'status' },
})
export class ConnectionComponent {
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  protected readonly connected = signal(true);
  protected readonly readable = signal(true);
  protected readonly errors = inject(AppErrors);
  /** The service worker has the app in a version whose pages the server no longer has. */
  private readonly outdated = firstValueFrom(inject(SwUpdate).unrecoverable);
  /** What somebody waits for at the start of the app. */
  private missing: string | null = null;
  private triedAgain: string | null = null;

  constructor() {
    connection.followConnected((connected, readable) => {
      this.connected.set(connected);
      this.readable.set(readable);
      // Whoever waits behind it should see why
      if (!connected || !readable) void hideSplash();
      if (connected) this.openMissing();
    });
    this.router.events.subscribe((event) => {
      if (!(event instanceof NavigationError) || !isUnfetched(event.error)) return;
      this.errors.told.add(event.error);
      void this.offerAgain(event.url);
    });
  }

  private async offerAgain(address: string): Promise<void> {
    if (isDoor(this.router.url)) {
      this.missing = address;
      await Promise.race([this.outdated, new Promise((resolve) => setTimeout(resolve, pause))]);
      if (this.connected()) this.openMissing();
    } else if (this.triedAgain === address && this.connected()) reloadAt(address);
    else {
      const message = "This page can't be loaded. There may be no connection, or a newer version of the app.";
      if (!(await this.overlays.confirm('Not loaded', message, 'Try again'))) return;
      this.triedAgain = address;
      // A failure comes back here
      await this.router.navigateByUrl(address).catch(() => false);
    }
  }

  protected async startAgain(): Promise<void> {
    // What people have typed stays where it takes no new start
    if (this.readable() || !(await loadKinds())) location.reload();
  }

  /** At the door, nobody loses anything when the app starts again. */
  private openMissing(): void {
    if (this.missing && isDoor(this.router.url)) reloadAt(this.missing);
  }
}

/** Browsers remember that a file could not be fetched, until the app starts again. */
function reloadAt(address: string): void {
  history.replaceState(history.state, '', `#${address}`);
  location.reload();
}
