/*
 * Keeps a live list of the business's locations and finds one of them by its id. The list starts
 * empty, so a lookup can give undefined until the stored locations have arrived, and callers must
 * allow for that.
 */
import { Injectable, computed, inject, signal } from '@angular/core';
import type { Data } from '#domain/documents';
import { live } from '../core/live';
import { DATABASE } from '../platform/hosts';

/** The business's locations. */
@Injectable({ providedIn: 'root' })
export class LocationService {
  private readonly database = inject(DATABASE);
  private readonly stored = live(() => this.database.collection('location/location/locations'), []);
  readonly position = signal<{ latitude: number; longitude: number } | null>(null);
  readonly locations = computed<Data[]>(() => this.stored());

  returnLocationObjectFromId(id: string | null | undefined): Data | undefined {
    return this.locations().find((location) => location['id'] === id);
  }
}
