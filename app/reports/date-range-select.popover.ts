/*
 * Asks in a popover which kind of period to export and which one of that kind, counted back from
 * now. The second question appears only for a period that has a value, and choosing another period
 * sets its answer back. Both answers leave together when the popover closes.
 */
import { Component, inject, linkedSignal, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonListHeader } from '@ionic/angular/ion-list-header';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { Overlays } from '../core/overlays.service';

/**
 * The unit is only for the wording, so both kinds of year read "This year". The last entry has no
 * value and stands for no limit in time.
 */
const periods = [
  { value: 'calendar-year', label: 'Calendar year', unit: 'year' },
  { value: 'financial-year', label: 'Financial year', unit: 'year' },
  { value: 'quarter', label: 'Quarter', unit: 'quarter' },
  { value: 'month', label: 'Month', unit: 'month' },
  { value: 'week', label: 'Week', unit: 'week' },
  { value: 'day', label: 'Day', unit: 'day' },
  { value: null, label: 'All', unit: '' },
];

/** Asks for a period, and how many periods ago. Closes with both under the role "run". */
@Component({
  selector: 'date-range-select',
  imports: [IonButton, IonItem, IonLabel, IonList, IonListHeader, IonRadio, IonRadioGroup],
  template: `
    <ion-list lines="none">
      <ion-list-header><ion-label>Period</ion-label></ion-list-header>
      <ion-radio-group aria-label="Period" [value]="period()" (ionChange)="period.set($event.detail.value)">
        @for (choice of periods; track choice.label) {
          <ion-item
            ><ion-radio [value]="choice">{{ choice.label }}</ion-radio></ion-item
          >
        }
      </ion-radio-group>
      @if (period()?.value) {
        <ion-list-header><ion-label>Which one</ion-label></ion-list-header>
        <ion-radio-group aria-label="Which one" [value]="timeframe()" (ionChange)="timeframe.set($event.detail.value)">
          @for (ago of [0, -1, -2, -3, -4]; track ago) {
            <ion-item
              ><ion-radio [value]="ago">{{ describe(ago, period()!.unit) }}</ion-radio></ion-item
            >
          }
        </ion-radio-group>
      }
    </ion-list>
    <div class="ion-padding">
      <ion-button expand="block" [disabled]="!period()" (click)="run()">Export</ion-button>
    </div>
  `,
})
export class DateRangeSelectPopover {
  private readonly overlays = inject(Overlays);
  protected readonly periods = periods;
  /**
   * Holds the whole entry and not its value. That keeps "nothing chosen yet", which is null and
   * disables the button, apart from "All", whose value is null.
   */
  protected readonly period = signal<(typeof periods)[number] | null>(null);
  /**
   * Goes back to the current period with each new choice, so "3 weeks ago" doesn't turn into "3
   * quarters ago". For "All" it is null, as there is nothing to count back.
   */
  protected readonly timeframe = linkedSignal(() => (this.period()?.value ? 0 : null));

  /**
   * Expects zero or a negative number: 0 with month gives "This month", -1 gives "Last month" and
   * -3 gives "3 months ago". Only days have words of their own, for 0 and -1.
   */
  protected describe(ago: number, unit: string): string {
    if (ago === 0) return unit === 'day' ? 'Today' : `This ${unit}`;
    if (ago === -1) return unit === 'day' ? 'Yesterday' : `Last ${unit}`;
    return `${-ago} ${unit}s ago`;
  }

  protected run(): void {
    // Last quarter closes with period "quarter" and timeframe -1, and "All" closes with null for
    // both.
    void this.overlays.closePopover({ period: this.period()?.value ?? null, timeframe: this.timeframe() }, 'run');
  }
}
