/*
 * Shows a week as one section per day, each with a slider for its hours and a button that opens or
 * closes the day. The days come in through a two-way model, are turned into rows for the template,
 * and every change goes back out as a whole new week. The position of a row is its weekday, and
 * that same number is handed to the template a parent may place below a day.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, TemplateRef, computed, contentChild, model } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonRange } from '@ionic/angular/ion-range';
import { type OpeningHoursDay, changeHour, formatHourPin, knobsOf, returnDayHoursDisplay, toggleDay, weekOf } from '#domain/opening-hours';

/** "9:00 am – 6:00 pm" */
export function period(open: string, close: string): string {
  // Goes through the same knobs as the slider does, so the text and the position of the knobs
  // agree.
  const { lower, upper } = knobsOf({ open, close });
  return `${formatHourPin(lower)} – ${formatHourPin(upper)}`;
}

/** When a week's days begin and end. `<ng-template let-weekday>` in it stands below each day that isn't closed. */
@Component({
  selector: 'app-opening-days',
  imports: [IonButton, IonRange, NgTemplateOutlet],
  template: `
    <div class="list">
      @for (row of rows(); track $index; let weekday = $index) {
        <section [attr.aria-label]="row.day.day">
          <div>
            <h2>{{ row.day.day.slice(0, 3) }}</h2>
            @if (row.state !== 'always open') {
              <span>{{ row.hours }}</span>
              <ion-button size="small" fill="outline" color="medium" (click)="replace(weekday, toggle(row.day))">
                {{ row.state === 'closed' ? 'Open' : 'Close' }}
              </ion-button>
            }
          </div>
          @if (row.state !== 'always open') {
            <ion-range
              dualKnobs
              pin
              snaps
              ticks
              [min]="5"
              [max]="23.5"
              [step]="0.5"
              [color]="row.state === 'closed' ? 'medium' : 'dark'"
              [pinFormatter]="formatHourPin"
              [value]="row.knobs"
              [attr.aria-label]="'Hours on ' + row.day.day"
              (ionChange)="replace(weekday, changeHour(row.day, $any($event.detail.value)))"
            />
          }
          @if (row.state !== 'closed') {
            <ng-container *ngTemplateOutlet="below() ?? null; context: { $implicit: weekday }" />
          }
        </section>
      }
    </div>
  `,
  styles: `
    section {
      padding: var(--space-12) var(--space-16) var(--space-4);
    }
    section > div {
      display: flex;
      align-items: center;
      gap: var(--space-12);
      min-height: 44px;
    }
    h2 {
      width: 2.5em;
      margin: 0;
      font-size: var(--text-16);
      font-weight: 700;
      text-transform: capitalize;
    }
    span {
      flex: 1;
      font-variant-numeric: lining-nums tabular-nums;
    }
    ion-button {
      min-width: 80px;
      --padding-start: var(--space-16);
      --padding-end: var(--space-16);
      margin-inline: 0;
    }
    ion-range {
      --knob-size: 28px;
      --height: 48px;
      padding: 0 var(--space-12);
    }
    ion-range::part(tick),
    ion-range::part(tick-active) {
      top: 20px;
      width: 1px;
      height: 8px;
    }
    ion-range::part(knob) {
      border: 2px solid var(--ion-color-base);
    }
    ion-range::part(pin) {
      padding: var(--space-8) var(--space-8);
      border-radius: 8px;
      white-space: nowrap;
      font-size: var(--text-14);
      font-weight: 600;
      color: var(--ion-color-dark-contrast);
      background: var(--ion-color-dark);
    }
  `,
})
export class OpeningDaysComponent {
  protected readonly formatHourPin = formatHourPin;
  /**
   * Fixes the type parameter without calling the function, since a template can't write type
   * arguments. The slider passes its value in here, an object with a lower and an upper end, both
   * between 5 and 23.5 in steps of 0.5.
   */
  protected readonly changeHour = changeHour<OpeningHoursDay>;
  protected readonly toggle = toggleDay<OpeningHoursDay>;

  /**
   * Setting it also tells the parent, which is how an edit leaves this component. It must be
   * bound, as reading a required model without a value throws.
   */
  readonly days = model.required<readonly OpeningHoursDay[]>();
  /**
   * Stays undefined when the parent supplies no template; the outlet then gets null and draws
   * nothing.
   */
  protected readonly below = contentChild(TemplateRef);

  protected readonly rows = computed(() =>
    weekOf(this.days()).map((day) => {
      // Decides what a section shows. An always open day has neither slider nor button, a closed
      // day keeps its slider in a paler colour but loses the content below, and other days show
      // everything.
      const state = returnDayHoursDisplay(day);
      return { day, state, knobs: knobsOf(day), hours: state === 'closed' ? 'Closed' : period(day.open, day.close) };
    }),
  );

  /**
   * Runs the days through weekOf again so that the index means the same as in the rows. The method
   * with() copies the array, so the parent's week isn't altered in place: replace(2, day) yields a
   * new week whose third day differs. An index outside the week throws.
   */
  protected replace(weekday: number, day: OpeningHoursDay) {
    this.days.set(weekOf(this.days()).with(weekday, day));
  }
}
