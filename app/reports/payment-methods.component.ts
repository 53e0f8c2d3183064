/*
 * Shows revenue grouped by the way of paying, either as a table of sums or as sections with the
 * records themselves. The grouped rows come in ready made, and the parent supplies the template
 * for a record and, if it likes, one for actions on a whole group. The only state kept here is how
 * many records each section shows.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, TemplateRef, computed, contentChild, inject, input, linkedSignal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import type { PaymentMethodRow, RevenueSum } from '#domain/revenue';
import { asTitle } from '#domain/users';
import { LocationService } from '../core/location.service';
import { moneyWriter } from '../core/money';
import { EmptyComponent } from '../kit/empty.component';
import type { Tab } from '../kit/tab-strip.component';

/**
 * The component asks only whether the view is "table". Any other value, or none, gives the list.
 */
export const revenueViews: readonly Tab[] = [
  { value: 'list', label: 'List' },
  { value: 'table', label: 'Table' },
];

/** What came in, by the way of paying: with the records themselves, or their sums alone. The content is a template for a record. */
@Component({
  selector: 'app-payment-methods',
  imports: [EmptyComponent, IonButton, IonIcon, IonList, NgTemplateOutlet],
  template: `
    @if (!isAny()) {
      <app-empty icon="receipt-outline" [line]="'There are no archived ' + what() + ' of this period.'" />
    } @else if (view() === 'table') {
      <table class="list">
        <thead>
          <tr>
            <th>Payment methods</th>
            <th>Values</th>
          </tr>
        </thead>
        <tbody>
          @for (row of table(); track row.name) {
            <tr>
              <th scope="row">{{ asTitle(row.name) }}</th>
              <td>
                <div>Number: {{ row.number }}</div>
                @for (its of row.sums; track $index) {
                  @if (row.sums.length > 1 && its.country) {
                    <div class="muted">{{ its.country }}</div>
                  }
                  <div>Gross: {{ money(its.gross, its) }}</div>
                  <div>Net: {{ money(its.net, its) }}</div>
                  <div>{{ taxName(its) }}: {{ money(its.gst, its) }}</div>
                }
              </td>
            </tr>
          }
        </tbody>
      </table>
    } @else {
      @for (row of table(); track row.name; let place = $index) {
        <section>
          @if (row.number) {
            <header>
              <h2 class="section">{{ asTitle(row.name) }} ({{ row.number }})</h2>
              <ng-container *ngTemplateOutlet="actions() ?? null; context: { $implicit: row }" />
            </header>
            <ion-list>
              @for (record of row.records.slice(0, shown()[place]); track $index) {
                <ng-container *ngTemplateOutlet="line(); context: { $implicit: record, row }" />
              }
            </ion-list>
            @if (row.number > shown()[place]!) {
              <ion-button expand="block" fill="clear" aria-label="Show more" (click)="showMore(place)">
                <ion-icon slot="icon-only" name="add" aria-hidden="true" />
              </ion-button>
            }
          } @else {
            <h2 class="section">{{ asTitle(row.name) }}</h2>
            <p class="card">No "{{ row.name }}" {{ what() }} received within this time period.</p>
          }
        </section>
      }
    }
  `,
  styles: `
    header {
      display: flex;
      align-items: center;
    }
    header h2 {
      flex: 1;
    }
    p {
      margin: 0;
      color: var(--muted);
    }
    table {
      width: 100%;
      border-collapse: collapse;
    }
    th,
    td {
      padding: var(--space-12) var(--space-16);
      text-align: start;
      vertical-align: top;
    }
    tbody tr {
      border-top: 1px solid var(--ion-border-color);
    }
  `,
})
export class PaymentMethodsComponent<T> {
  private readonly locations = inject(LocationService).locations;
  protected readonly money = moneyWriter();
  protected readonly asTitle = asTitle;
  /**
   * One row for each way of paying, with its records and sums. Names have to be unique, as the
   * template tracks the rows by them.
   */
  readonly table = input.required<readonly PaymentMethodRow<T>[]>();
  readonly view = input<string>();
  /** What the records are, in the plural. */
  readonly what = input.required<string>();
  /** What can be done with all records of one way. */
  readonly actions = input<TemplateRef<unknown>>();

  /**
   * Rows can be there with a count of zero, so the length of the table doesn't tell whether there
   * is anything to show.
   */
  protected readonly isAny = computed(() => this.table().some((row) => row.number));
  /**
   * The parent has to put a template inside the element, or reading this throws. It gets the
   * record as its implicit value and the group as row, so it can draw a record differently
   * depending on the group.
   */
  protected readonly line = contentChild.required(TemplateRef);
  /**
   * One count for each row, matched by place and not by name. It is derived from the table, so a
   * new table sets all sections back to 3, which keeps the counts in step with rows that have
   * moved, come or gone.
   */
  protected readonly shown = linkedSignal(() => this.table().map(() => 3));

  /** As the business calls it there, or where it takes this currency. */
  protected taxName({ currency, country }: RevenueSum): string {
    // Tries the closest match first: a location with this currency in this country, then the first
    // with this currency, then the first of all. A sum in euros for a country without a location
    // thus gets the tax name of the first location that takes euros. A location without a tax
    // name, or no location at all, gives "Tax".
    const taking = this.locations().filter((location) => location.currency === currency);
    const there = taking.find(({ address }) => address.country === country) ?? taking[0] ?? this.locations()[0];
    return there?.taxName || 'Tax';
  }

  protected showMore(place: number) {
    // Makes a new array, so that the signal notices the change. A section with 12 records goes
    // from 3 to 8 to 13, and the button goes away at 13, since the count then covers them all.
    // Slicing past the end does no harm.
    this.shown.update((shown) => shown.with(place, shown[place]! + 5));
  }
}
