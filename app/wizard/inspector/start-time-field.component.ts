/*
 * Asks for a time of day in two taps and holds it as one text. The hour lives in a signal of its
 * own until the minutes are tapped, and only then does `value` change, so a form never sees half a
 * time. Which chips show follows from the two: no hour yet, an hour without a value, or both.
 */
import { Component, computed, linkedSignal, model, output } from '@angular/core';
import type { FormValueControl } from '@angular/forms/signals';
import { IonChip } from '@ionic/angular/ion-chip';
import { minutesOf, splitTime } from '#domain/opening-hours';
import { PressedDirective } from '../../kit/pressed.directive';

/** From 5 in the morning to 9 in the evening. */
const hourSelections = Array.from({ length: 17 }, (_, i) => i + 5);
/**
 * The template writes the 0 as "00", since 0 alone counts as empty there.
 */
const minutesSelections = [0, 15, 30, 45];

/** "6pm", "6:30pm" */
function spoken(hour: number, minutes?: number): string {
  // Left out and 0 differ: hour 18 alone gives "6pm", with 0 minutes "6:00pm". Hours 0 and 12 both
  // leave 0 after `% 12` and are written as 12, am and pm.
  const exact = minutes === undefined ? '' : `:${String(minutes).padStart(2, '0')}`;
  return `${hour % 12 || 12}${exact}${hour < 12 ? 'am' : 'pm'}`;
}

/** Holds "18:30". Two taps give it: the hour, then the minutes. */
@Component({
  selector: 'app-start-time-field',
  imports: [IonChip, PressedDirective],
  template: `
    @if (selected(); as selected) {
      <h3 id="selected">Selected</h3>
      <div role="group" aria-labelledby="selected">
        <ion-chip [appPressed]="true" (click)="clearTime()">{{ selected }}</ion-chip>
      </div>
    }
    @if (hour() === null) {
      <h3 id="hours">Select hour</h3>
      <div role="group" aria-labelledby="hours">
        @for (one of hourSelections; track one) {
          <ion-chip [appPressed]="false" (click)="hour.set(one)">{{ spoken(one) }}</ion-chip>
        }
      </div>
    } @else if (!value()) {
      <h3 id="minutes">Select minutes</h3>
      <div role="group" aria-labelledby="minutes">
        @for (one of minutesSelections; track one) {
          <ion-chip [appPressed]="false" (click)="selectMinutes(one)">{{ one || '00' }}</ion-chip>
        }
      </div>
    }
  `,
  styles: `
    :host {
      display: block;
      padding: var(--space-12) var(--space-16);
    }
    h3 {
      margin: 0;
      font-size: var(--text-12);
      font-weight: 400;
    }
    div {
      display: grid;
      grid-template-columns: repeat(auto-fill, minmax(56px, 1fr));
      gap: var(--space-4);
      margin-block: var(--space-4) var(--space-8);
    }
    ion-chip {
      justify-content: center;
      min-height: 44px;
      margin: 0;
      padding-inline: 0;
    }
  `,
})
export class StartTimeFieldComponent implements FormValueControl<string | null> {
  protected readonly hourSelections = hourSelections;
  protected readonly minutesSelections = minutesSelections;
  protected readonly spoken = spoken;

  readonly value = model<string | null>(null);
  readonly touch = output();

  private readonly minutes = computed(() => minutesOf(this.value()));
  /**
   * Follows the value, yet can be set by a tap while the value is still null. "18:30" is 1110
   * minutes, which gives hour 18.
   */
  protected readonly hour = linkedSignal(() => {
    const minutes = this.minutes();
    return minutes === null ? null : Math.floor(minutes / 60);
  });
  protected readonly selected = computed(() => {
    // With only the hour tapped, `minutes` is null and the hour is shown alone; later 1110 % 60
    // adds the 30.
    const [hour, minutes] = [this.hour(), this.minutes()];
    return hour === null ? null : spoken(hour, minutes === null ? undefined : minutes % 60);
  });

  protected selectMinutes(minutes: number) {
    // The hour is certain here, as the minute chips only show once there is one.
    this.value.set(splitTime(this.hour()!, minutes));
    this.touch.emit();
  }

  protected clearTime() {
    this.value.set(null);
    // Needed when only an hour was tapped: the value is null already, so setting it changes
    // nothing and `hour` would not follow.
    this.hour.set(null);
  }
}
