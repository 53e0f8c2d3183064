import { Injectable, computed, inject } from '@angular/core';
import type { Data } from '#domain/documents';
import { live } from '../core/live';
import { DATABASE } from '../platform/hosts';

/** The shop's collections of products, in the order that staff gave them. */
@Injectable({ providedIn: 'root' })
export class MenusService {
  private readonly database = inject(DATABASE);
  private readonly stored = live(() => this.database.collection<Data & { id: string }>('collections/collections/collections'), []);

  readonly loading = this.stored.loading;
  readonly allMenus = computed(() => this.stored().toSorted((a, b) => (a['index'] ?? 0) - (b['index'] ?? 0)));
}
