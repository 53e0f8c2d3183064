import { Injectable, effect, inject, signal, untracked } from '@angular/core';
import { NavigationCancel, NavigationEnd, NavigationError, NavigationSkipped, Router } from '@angular/router';
import { filter, firstValueFrom } from 'rxjs';
import { pageQuery } from '../core/address';

const ends = [NavigationEnd, NavigationCancel, NavigationError, NavigationSkipped];

interface Marked {
  /** What the till has shown before, the first one first. */
  way?: readonly (string | null)[];
}

/**
 * What the till shows: one kind of things to sell, "user" for the customer, "checkout" for the review, or null for what there is to add. It
 * stands in the address, so that the device's own Back goes a step back, and a reload stays where it is.
 */
@Injectable()
export class Way {
  private readonly router = inject(Router);
  private readonly shown = signal<string | null>(null);
  readonly mode = this.shown.asReadonly();
  /** Changes of the address come one after the other. */
  private moving = Promise.resolve();
  private moves = 0;

  constructor() {
    const query = pageQuery();
    effect(() => {
      const mode = query.get('mode');
      // While the page is on its way, the address may still be another one's
      if (!this.router.currentNavigation() && !untracked(() => this.moves)) this.shown.set(mode);
    });
  }

  /** Goes back to it if it was shown before. What opens over the page before this resolves may close again. */
  show(mode: string | null, { instead = false } = {}): Promise<void> {
    if (mode === this.shown()) return this.moving;
    const before = this.shown();
    this.shown.set(mode);
    this.moves++;
    return (this.moving = this.moving
      .then(() => this.move(before, mode, instead))
      .catch((error: unknown) => console.error(error))
      .finally(() => void this.moves--));
  }

  private async move(before: string | null, mode: string | null, instead: boolean): Promise<void> {
    const { way = [] } = (history.state ?? {}) as Marked;
    const place = way.lastIndexOf(mode);
    if (place >= 0) {
      const arrived = firstValueFrom(this.router.events.pipe(filter((event) => ends.some((end) => event instanceof end))));
      history.go(place - way.length);
      await arrived;
      return;
    }
    await this.router.navigate([], {
      queryParams: { mode },
      replaceUrl: instead,
      state: { way: instead ? way : [...way, before] },
    });
  }
}
