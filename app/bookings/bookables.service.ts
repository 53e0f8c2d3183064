import { Injectable, inject } from '@angular/core';
import { CloudApi } from '../core/cloud-api';

/** What the backend works out about bookables. */
@Injectable({ providedIn: 'root' })
export class BookablesService {
  private readonly cloud = inject(CloudApi);

  /** Has a calendar's free times worked out anew. Nobody waits for it. */
  setComputeCalendarAvailabilities(bookableId: string): void {
    console.log(`manually recomputing calendar ${bookableId}`);
    this.cloud.post('stripeExpressApp/booking/computeCalendarAvailabilities', { bookableId }).subscribe({
      next: () => console.log('recomputed'),
      error: (failure: unknown) => console.warn(`Calendar ${bookableId} was not recomputed.`, failure),
    });
  }
}
