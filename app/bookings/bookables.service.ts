import { Injectable, inject } from '@angular/core';
import { CloudApi } from '../core/cloud-api';

/** Has the free times of bookables worked out anew. Nobody waits for it. */
@Injectable({ providedIn: 'root' })
export class BookablesService {
  private readonly cloud = inject(CloudApi);

  setComputeClassAvailabilities = (bookableId: string) => this.recompute('Class', bookableId);
  setComputeEventAvailabilities = (bookableId: string) => this.recompute('Event', bookableId);
  setComputeCalendarAvailabilities = (bookableId: string) => this.recompute('Calendar', bookableId);

  private recompute(kind: 'Class' | 'Event' | 'Calendar', bookableId: string): void {
    console.log(`manually recomputing ${kind.toLowerCase()} ${bookableId}`);
    this.cloud.post(`stripeExpressApp/booking/compute${kind}Availabilities`, { bookableId }).subscribe({
      next: () => console.log('recomputed'),
      error: (failure: unknown) => console.warn(`${kind} ${bookableId} was not recomputed.`, failure),
    });
  }
}
