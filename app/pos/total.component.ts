/*
 * Shows the sums due in the transaction, those of today in one row and the recurring ones in a row
 * for each interval. Both are derived from `dues()`, so they follow the transaction without being
 * told.
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonNote } from '@ionic/angular/ion-note';
import { moneyWriter } from '../core/money';
import { ListRowComponent } from '../kit/list-row.component';
import { PosTransaction } from './sale';
import { sumsText } from './texts';

/** What the customer pays now, memberships included, and what each month. */
@Component({
  selector: 'app-pos-total',
  imports: [IonNote, ListRowComponent],
  host: { '[hidden]': '!now()' },
  template: `
    <app-list-row class="total" [heading]="again().length ? 'Total now' : 'Total'" [line]="line()">
      <ion-note slot="end">{{ now() }}</ion-note>
    </app-list-row>
    @for (row of again(); track row.interval) {
      <app-list-row [heading]="'Then each ' + row.interval" [note]="row.sum" />
    }
  `,
  styles: `
    :host:not([hidden]) {
      display: block;
    }
    .total {
      font-weight: 700;
    }
    .total ion-note {
      color: inherit;
      font-size: var(--text-20);
    }
  `,
})
export class PosTotalComponent {
  private readonly money = moneyWriter();
  private readonly pos = inject(PosTransaction);

  /** How it is paid. */
  readonly line = input<string | null>(null);

  /**
   * With no sums this is an empty text, and the host hides itself.
   */
  protected readonly now = computed(() => this.textOf(this.pos.dues().now));
  protected readonly again = computed(() => this.pos.dues().again.map(({ interval, sums }) => ({ interval, sum: this.textOf(sums) })));

  /**
   * May stand below the computed values that use it, since they first run when they are read,
   * after the fields are set.
   */
  private readonly textOf = (sums: ReturnType<PosTransaction['dues']>['now']) => sumsText(sums, this.money);
}
