/*
 * Shows free times grouped by day and emits the start of the one that is clicked. The times pass
 * through two steps: they are grouped once, then cut to as many days as the weeks counter allows
 * and put into words. Grouping and wording use the same zone, that of the device, so a time stands
 * under the day it belongs to there.
 */
import { Component, computed, input, output, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { deviceZone } from '#domain/home-zone';
import { EmptyComponent, type Waiting } from '../../kit/empty.component';
import { dayText, freeDays, timeText } from '../member/free-days';

/** Staff pick one of the free times of an appointment, on this device's clocks. */
@Component({
  selector: 'app-free-times',
  imports: [EmptyComponent, IonButton],
  template: `
    @for (day of days(); track day.date) {
      <h2 class="section">{{ day.name }}</h2>
      <div class="times">
        @for (time of day.times; track time.start.getTime()) {
          <ion-button fill="outline" (click)="choose.emit(time.start)">{{ time.text }}</ion-button>
        }
      </div>
    } @empty {
      <app-empty [of]="of()" icon="time-outline" [line]="none()" />
    }
    @if (days().length < all().length) {
      <ion-button expand="block" fill="clear" (click)="weeks.set(weeks() + 1)">More days</ion-button>
    }
  `,
  styles: `
    .times {
      display: grid;
      grid-template-columns: repeat(auto-fill, minmax(96px, 1fr));
      gap: var(--space-8);
    }
    .times ion-button {
      --padding-start: 0;
      --padding-end: 0;
    }
  `,
})
export class FreeTimesComponent {
  readonly times = input.required<readonly Date[]>();
  readonly of = input<Waiting>();
  readonly none = input<string>();
  readonly choose = output<Date>();

  /**
   * Kept apart from days, so that asking for more days does not group all the times again.
   */
  protected readonly all = computed(() => freeDays(this.times(), deviceZone()));
  /** There may be thousands of times. */
  protected readonly weeks = signal(1);
  /**
   * Cuts first and formats afterwards, so texts are made only for days on show. Of 20 days it
   * gives 7, then 14, then all 20, and the button goes once both lists are equally long.
   */
  protected readonly days = computed(() =>
    this.all()
      .slice(0, 7 * this.weeks())
      .map(({ date, times }) => ({
        date,
        name: dayText(date),
        times: times.map((start) => ({ start, text: timeText(start, deviceZone()) })),
      })),
  );
}
