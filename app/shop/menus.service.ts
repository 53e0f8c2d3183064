/*
 * Holds a live list of product collections and, beside it, those on offer at the active location.
 * The second list is a snapshot: it is empty until determineTimeActiveMenus runs, and it follows
 * neither the clock nor later changes of the first list until that runs again.
 */
import { Injectable, inject, signal } from '@angular/core';
import { features } from '#domain/collections';
import { isOfferedAt } from '#domain/opening-state';
import type { ProductCollectionRecord } from '#domain/products';
import { AuthService } from '../core/auth.service';
import { live } from '../core/live';
import { LocationService } from '../core/location.service';
import { DATABASE } from '../platform/hosts';

/** The shop's collections of products, in the order that staff gave them. */
@Injectable({ providedIn: 'root' })
export class MenusService {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly locations = inject(LocationService);

  readonly allMenus = live(
    () => this.database.collection<ProductCollectionRecord>(features.products.collections.path).orderBy('index'),
    [],
  );
  readonly loading = this.allMenus.loading;
  /** Those that were offered at the time when somebody last asked. */
  readonly menus = signal<readonly ProductCollectionRecord[]>([]);

  determineTimeActiveMenus(): void {
    const zone = this.locations.returnTimeZone(this.auth.getCurrentActiveLocationLid());
    // Read once, so that each collection is judged by the same moment, even if the pass crosses an
    // opening or closing time.
    const now = new Date();
    this.menus.set(this.allMenus().filter((collection) => isOfferedAt(collection, now, zone)));
  }
}
