import { Component, inject, input } from '@angular/core';
import type { StockLogRecord } from '#domain/products';
import { dateWriter } from '../../core/dates';
import { live } from '../../core/live';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { DATABASE } from '../../platform/hosts';
import { stockLogPath } from './inventory';

/** What was last taken in or corrected at one tracker. */
@Component({
  selector: 'stock-logs',
  imports: [EmptyComponent, ListRowComponent, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Logs" />
    <div class="page form">
      @if (logs().length) {
        <div class="list">
          @for (entry of logs(); track entry.id) {
            <app-list-row [heading]="headingOf(entry)" [line]="date(entry.date)" />
          }
        </div>
      } @else {
        <app-empty [of]="logs" icon="cube-outline" />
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

  protected readonly headingOf = ({ name, type, number }: StockLogRecord) => (name ? `${name} - ` : '') + `${type} : ${number ?? 0}`;
  protected readonly logs = live(
    () =>
      this.database
        .collection<StockLogRecord & { id: string }>(stockLogPath(this.productId()))
        .where('trackerIds', 'array-contains', this.trackerId())
        .orderBy('date', 'desc')
        .limit(20),
    [],
  );
}
