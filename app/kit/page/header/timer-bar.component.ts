/*
 * Shows the name of the running sequence as a button that opens the timer's action sheet, with a
 * countdown and a progress bar for the current interval. The name and colours come from the
 * sequence passed in, while interval, time and progress are read from the timer service. Only an
 * interval of type "timer" has a countdown and a bar; hideTime takes away the countdown but leaves
 * the bar. Without a current interval the button stands alone.
 */
import { Component, inject, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import type { SequenceRecord } from '#domain/sequences';
import { TimerService } from '../../../core/timer.service';

/** The sequence that is running, on every page. */
@Component({
  selector: 'app-timer-bar',
  imports: [IonIcon, IonProgressBar],
  template: `
    @let interval = timer.currentInterval();
    <button (click)="timer.timerUtilityActionSheet()">
      <span>{{ sequence().name }}</span>
      @if (interval?.type === 'timer' && !interval?.hideTime) {
        ({{ timer.timerDisplayCountdown() }})
      }
      <ion-icon name="ellipsis-horizontal" aria-hidden="true" />
    </button>
    @if (interval?.type === 'timer') {
      <ion-progress-bar [value]="timer.progress()" [color]="sequence().progressColor ?? undefined" aria-label="Time of this interval" />
    }
  `,
  styles: `
    :host {
      display: block;
      background: var(--ion-color-base, var(--surface));
      color: var(--ion-color-contrast, var(--ion-text-color));
    }

    button {
      display: flex;
      align-items: center;
      justify-content: center;
      gap: var(--space-8);
      width: 100%;
      min-height: 44px;
      padding: 0 var(--space-16);
      border: 0;
      background: none;
      color: inherit;
      font: inherit;
      font-weight: 700;
      font-variant-numeric: lining-nums tabular-nums;
      cursor: pointer;
    }

    /* However long the name is, the time stays in sight */
    span {
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }

    ion-icon {
      flex: none;
    }

    ion-progress-bar {
      border-radius: 0;
    }
  `,
  host: { '[class]': "sequence().timerbarColor ? 'ion-color ion-color-' + sequence().timerbarColor : ''" },
})
export class TimerBarComponent {
  protected readonly timer = inject(TimerService);
  /**
   * Its timerbarColor puts Ionic's colour classes on the host, which set the base and contrast
   * variables that the styles read. Without one, the surface and text colours apply.
   */
  readonly sequence = input.required<SequenceRecord>();
}
