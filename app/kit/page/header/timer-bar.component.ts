import { Component, inject, input } from '@angular/core';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import type { SequenceRecord } from '#domain/sequences';
import { TimerService } from '../../../core/timer.service';

/** The sequence that is running, on every page. */
@Component({
  selector: 'app-timer-bar',
  imports: [IonProgressBar],
  template: `
    @let interval = timer.currentInterval();
    <button (click)="timer.timerUtilityActionSheet()">
      {{ sequence().name }}
      @if (interval?.type === 'timer' && !interval?.hideTime) {
        ({{ timer.timerDisplayCountdown() }})
      }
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
      width: 100%;
      min-height: 44px;
      padding: 0 var(--space-16);
      border: 0;
      background: none;
      color: inherit;
      font: inherit;
      font-weight: 700;
      font-variant-numeric: tabular-nums;
      cursor: pointer;
    }

    ion-progress-bar {
      border-radius: 0;
    }
  `,
  host: { '[class]': "sequence().timerbarColor ? 'ion-color ion-color-' + sequence().timerbarColor : ''" },
})
export class TimerBarComponent {
  protected readonly timer = inject(TimerService);
  readonly sequence = input.required<SequenceRecord>();
}
