import { Injectable, computed, inject } from '@angular/core';
import { type BookableRecord, bookablesPath, formerBookablesPath, freeTimes } from '#domain/bookables';
import { byIndex } from '#domain/collections';
import { CloudApi } from '../core/cloud-api';
import { live } from '../core/live';
import { LocationService } from '../core/location.service';
import { DATABASE } from '../platform/hosts';

/** One that staff have deleted has bookings, but nothing to book. */
export interface ListedBookable extends BookableRecord {
  isFormer?: boolean;
}

/** All bookables without their free times, for staff's pages, and having their places and free times worked out anew. Nobody waits for that. */
@Injectable({ providedIn: 'root' })
export class BookablesService {
  private readonly cloud = inject(CloudApi);
  private readonly database = inject(DATABASE);
  private readonly locations = inject(LocationService);

  private readonly stored = live(() => this.database.collection<BookableRecord>(bookablesPath).without(freeTimes), []);
  readonly bookables = computed(() => this.stored().toSorted(byIndex));
  private readonly deleted = live(() => this.database.collection<BookableRecord>(formerBookablesPath), []);
  private readonly former = computed(() =>
    this.deleted()
      .toSorted(byIndex)
      .map((one): ListedBookable => ({ ...one, name: `${one.name} (no longer offered)`, disabled: false, isFormer: true })),
  );
  readonly loading = computed(() => this.stored.loading() || this.deleted.loading());
  readonly error = this.stored.error;

  /** Those of one location, also deleted ones that somebody has booked. One that names none takes place at the first. */
  at = (location: string | null | undefined): ListedBookable[] =>
    location ? [...this.bookables(), ...this.former()].filter(({ availableAt }) => this.locations.standing(availableAt) === location) : [];

  setComputeClassAvailabilities = (bookableId: string) => this.recompute('Class', bookableId);
  setComputeEventAvailabilities = (bookableId: string) => this.recompute('Event', bookableId);
  setComputeCalendarAvailabilities = (bookableId: string) => this.recompute('Calendar', bookableId);

  /** What can be booked at a location, read anew. */
  async readAt(location: string): Promise<BookableRecord[]> {
    const all = await this.database.collection<BookableRecord>(bookablesPath).without(freeTimes).get();
    return all.filter(({ availableAt }) => this.locations.standing(availableAt) === location);
  }

  /** The free times of calendars depend on the hours of their location. */
  async refreshCalendarsAt(location: string): Promise<void> {
    for (const { id, type } of await this.readAt(location)) if (type === 'ongoing') this.setComputeCalendarAvailabilities(id);
  }

  private recompute(kind: 'Class' | 'Event' | 'Calendar', bookableId: string): void {
    console.log(`manually recomputing ${kind.toLowerCase()} ${bookableId}`);
    this.cloud.post(`stripeExpressApp/booking/compute${kind}Availabilities`, { bookableId }).subscribe({
      next: () => console.log('recomputed'),
      error: (failure: unknown) => console.warn(`${kind} ${bookableId} was not recomputed.`, failure),
    });
  }
}
