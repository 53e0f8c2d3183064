import { Injectable, type WritableSignal, computed, effect, inject, signal, untracked } from '@angular/core';
import { dayjs } from '#domain/dates';
import { AuthService } from '../core/auth.service';
import { everyMinute } from '../core/clock';
import { deviceStore } from '../platform/files/device-store';
import { CustomerStepsService } from './customer-steps.service';
import { PosTransaction } from './sale';
import { SaleService } from './sale.service';
import { SubmissionService } from './submission.service';

interface Kept {
  day: string;
  values: Record<string, unknown>;
}

const store = deviceStore<Kept>('sales');

/**
 * Keeps a sale through whatever happens to the page, for this person on this device and this day, until it is submitted or emptied. What
 * `submit()` has done by then is kept with it, so that nothing is done twice.
 */
@Injectable()
export class KeptSale {
  private readonly pos = inject(PosTransaction);
  private readonly sale = inject(SaleService);
  private readonly uid = inject(AuthService).uid()!;
  private readonly today = computed(() => dayjs(everyMinute()).format('YYYY-MM-DD'));

  /** In this order: what follows from others comes after them. */
  private readonly parts = Object.entries<WritableSignal<never>>({
    ...this.pos.kept,
    ...this.sale.kept,
    ...inject(CustomerStepsService).kept,
    ...inject(SubmissionService).kept,
  } as unknown as Record<string, WritableSignal<never>>);

  private readonly isReady = signal(false);
  /** Resolves once the sale is as it was left. */
  readonly restored = this.restore().finally(() => this.isReady.set(true));

  constructor() {
    effect(() => {
      const values = Object.fromEntries(this.parts.map(([name, part]) => [name, part()]));
      const isBegun = this.pos.isBegun() || !!this.sale.begun();
      if (!this.isReady()) return;
      void (isBegun ? store.set(this.uid, { day: untracked(this.today), values }) : store.delete(this.uid));
    });
  }

  private async restore(): Promise<void> {
    for (const [uid, { day, values }] of await store.all()) {
      if (day !== this.today()) await store.delete(uid);
      else if (uid === this.uid) for (const [name, part] of this.parts) if (name in values) part.set(values[name] as never);
    }
  }
}
