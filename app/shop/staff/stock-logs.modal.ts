/*
 * Shows the log of one tracker as a live list that grows by twenty entries at a time. Everything
 * turns on `limit`: the query reads it, `more` raises it, and the query then runs again with the
 * larger number.
 */
import { Component, inject, input, signal } from '@angular/core';
import type { StockLogRecord } from '#domain/products';
import { dateWriter } from '../../core/dates';
import { live } from '../../core/live';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { ShowMoreComponent } from '../../kit/show-more.component';
import { DATABASE } from '../../platform/hosts';
import { stockLogPath } from './inventory';

/** What was taken in or corrected at one tracker, the latest first. */
@Component({
  selector: 'stock-logs',
  imports: [EmptyComponent, ListRowComponent, ModalHeaderComponent, ShowMoreComponent],
  template: `
    <app-modal-header heading="Logs" />
    <div class="page form">
      @if (logs().length) {
        <div class="list">
          @for (entry of logs(); track entry.id) {
            <app-list-row [heading]="headingOf(entry)" [line]="date(entry.date)" />
          }
        </div>
        <app-show-more [of]="more" />
      } @else {
        <app-empty [of]="logs" icon="cube-outline" line="Each change of the stock appears here." />
      }
    </div>
  `,
  styles: `
    .page {
      width: 100%;
      overflow-y: auto;
    }
  `,
})
export class StockLogsModal {
  protected readonly date = dateWriter();
  private readonly database = inject(DATABASE);

  readonly productId = input.required<string>();
  readonly trackerId = input.required<string>();

  /**
   * An entry without a name begins with its type, as in "stock : 5".
   */
  protected readonly headingOf = ({ name, type, number }: StockLogRecord) => (name ? `${name} - ` : '') + `${type} : ${number ?? 0}`;
  private readonly limit = signal(20);
  /**
   * An entry names all its trackers in one array, so `array-contains` finds it in the log of each.
   * The required inputs are read inside the function, as they have no value yet while the fields
   * are set up.
   */
  protected readonly logs = live(
    () =>
      this.database
        .collection<StockLogRecord & { id: string }>(stockLogPath(this.productId()))
        .where('trackerIds', 'array-contains', this.trackerId())
        .orderBy('date', 'desc')
        .limit(this.limit()),
    [],
  );
  protected readonly more = {
    // A full list is taken as a sign of more. With exactly 20 entries the button shows once; after
    // a press, 20 of 40 ends it.
    hasMore: () => this.logs().length >= this.limit(),
    loading: () => this.logs.loading(),
    more: () => this.limit.update((limit) => limit + 20),
  };
}
