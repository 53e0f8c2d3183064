/*
 * Two form fields edit one stretch of time that is stored as a start and an end. The first moves
 * it, writing the start and shifting the end along; the second stretches it, writing the end
 * alone. Neither stores a length: both derive it from the two values, which are also the only
 * state they share when bound to the same fields.
 */
import { Component, computed, input, linkedSignal } from '@angular/core';
import type { FieldTree } from '@angular/forms/signals';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { DateFieldComponent } from '../../../kit/date-field.component';
import { shownTime, zoneElsewhere } from './shown-time';

type Time = FieldTree<Date | null>;
const minute = 60_000;

/** When something begins. Its length stays as it is when this changes. */
@Component({
  selector: 'app-start-field',
  imports: [DateFieldComponent],
  template: `
    <app-date-field
      label="Start time"
      [required]="true"
      [zone]="zone()"
      [step]="15"
      [value]="start()().value()"
      (valueChange)="setStartTime($any($event))"
      (touch)="start()().markAsTouched()"
    />
  `,
})
export class StartFieldComponent {
  readonly start = input.required<Time>();
  readonly end = input.required<Time>();
  readonly zone = input.required<string>();

  /** Kept while somebody types another start. */
  private readonly length = linkedSignal<(Date | null)[], number | null>({
    source: () => [this.start()().value(), this.end()().value()],
    // While either value is missing, the last known length is kept. Clear the start of a class
    // from 9:00 to 10:00, then enter 11:00, and the end becomes 12:00.
    computation: ([start, end], before) => (start && end ? end.getTime() - start.getTime() : (before?.value ?? null)),
  });

  protected setStartTime(start: Date | null) {
    // Has to be read before the start is set. Afterwards it would span from the new start to the
    // old end: moving 9:00 to 9:30 would shrink an hour to 30 minutes.
    const length = this.length();
    this.start()().value.set(start);
    // With no known length the end stays as it is.
    if (start && length) this.end()().value.set(new Date(start.getTime() + length));
  }
}

/** How many minutes it takes. Only its end is stored. */
@Component({
  selector: 'app-length-field',
  imports: [IonInput, IonItem],
  template: `
    <ion-item>
      <ion-input
        #typed
        type="number"
        inputmode="numeric"
        min="1"
        label="Duration (mins)"
        labelPlacement="stacked"
        placeholder="na"
        [value]="minutes()"
        (ionInput)="setEndTime(+$any($event.detail.value))"
        (ionBlur)="typed.value = minutes(); end()().markAsTouched()"
      />
    </ion-item>
    @if (until()) {
      <p class="muted">{{ until() }}</p>
    }
  `,
  styles: `
    p {
      margin: 0;
      padding: 0 var(--space-16) var(--space-12);
      font-size: var(--text-14);
    }
  `,
})
export class LengthFieldComponent {
  readonly start = input.required<Time>();
  readonly end = input.required<Time>();
  readonly zone = input.required<string>();

  protected readonly minutes = computed(() => {
    const [start, end] = [this.start()().value(), this.end()().value()];
    return start && end ? Math.round((end.getTime() - start.getTime()) / minute) : null;
  });
  protected readonly until = computed(() => {
    const end = this.end()().value();
    // The filter drops the abbreviation when this device's clocks agree with those of the zone.
    return end ? ['until', shownTime(end, this.zone()), zoneElsewhere(end, this.zone())].filter(Boolean).join(' ') : null;
  });

  protected setEndTime(minutes: number) {
    const start = this.start()().value();
    // An emptied input arrives as 0 and an unreadable one as NaN, so neither touches the stored
    // end. On blur the template writes minutes() back into the input, and the two agree again.
    if (start && minutes > 0) this.end()().value.set(new Date(start.getTime() + minutes * minute));
  }
}
