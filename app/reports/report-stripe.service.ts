import { Injectable, inject, signal } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import type { StripeCharge } from '#domain/payments';
import { PaymentService } from '../core/payment.service';

/** All charges of the business's account at the card service, the newest first. */
@Injectable({ providedIn: 'root' })
export class ReportStripeService {
  private readonly payments = inject(PaymentService);
  private run = 0;

  readonly allCharges = signal<readonly StripeCharge[]>([]);
  readonly allChargesLoading = signal(false);
  readonly allChargesLoaded = signal(false);
  readonly error = signal<Error | null>(null);

  /** Begins anew; what an earlier call still brings is dropped. It ends with the charges that are older than `since`. */
  async getAllCharges(since: Date | null = null): Promise<void> {
    const run = ++this.run;
    this.allCharges.set([]);
    this.error.set(null);
    this.allChargesLoading.set(true);
    try {
      for (let last: StripeCharge | undefined; ;) {
        const page = await firstValueFrom(this.payments.listCharges(last?.id));
        if (run !== this.run) return;
        this.allCharges.update((charges) => [...charges, ...page.data]);
        last = page.data.at(-1);
        if (!page.has_more || !last || (since && last.created * 1000 < since.getTime())) break;
      }
      this.allChargesLoaded.set(true);
    } catch (error) {
      if (run === this.run) this.error.set(error as Error);
    } finally {
      if (run === this.run) this.allChargesLoading.set(false);
    }
  }
}
