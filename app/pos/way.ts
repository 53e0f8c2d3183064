import { Injectable, effect, inject, signal, untracked } from '@angular/core';
import { Router } from '@angular/router';
import { pageQuery } from '../core/address';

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

  /** Goes back to it if it was shown before. */
  show(mode: string | null, { instead = false } = {}): void {
    if (mode === this.shown()) return;
    const before = this.shown();
    this.shown.set(mode);
    this.moves++;
    this.moving = this.moving
      .then(() => this.move(before, mode, instead))
      .catch((error: unknown) => console.error(error))
      .finally(() => this.moves--);
  }

  private async move(before: string | null, mode: string | null, instead: boolean): Promise<void> {
    const { way = [] } = (history.state ?? {}) as Marked;
    const place = way.lastIndexOf(mode);
    if (place >= 0) {
      const arrived = new Promise((resolve) => addEventListener('popstate', resolve, { once: true }));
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
