/*
 * Lets staff choose between always open and a week of limited hours for their own location. The
 * stored week is the base; the chosen mode and the edited days lie over it as local state until
 * take() writes them. That local state belongs to one place and starts afresh when the place's id
 * changes.
 */
import { Component, computed, linkedSignal } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import {
  type OpeningHoursDay,
  isAlwaysOpen,
  newOpeningHours,
  openingHoursLine,
  toggleAlwaysOpenHours,
  weekOf,
} from '#domain/opening-hours';
import { ListRowComponent } from '../kit/list-row.component';
import { OpeningDaysComponent } from '../locations/staff/opening-days.component';
import { ownLocation } from './own-location';
import type { StepBody } from './step';

type Mode = 'always' | 'limited';

/** When the business is open. It begins with the hours that it has. */
@Component({
  selector: 'app-hours-step',
  imports: [IonIcon, IonList, ListRowComponent, OpeningDaysComponent],
  template: `
    <h2 class="section">{{ place()?.name }}</h2>
    <ion-list>
      @for (choice of choices; track choice.mode) {
        <app-list-row
          opens
          [detail]="false"
          [class.chosen]="mode() === choice.mode"
          [icon]="choice.icon"
          [heading]="choice.name"
          (press)="toggleHourSetMode(choice.mode)"
        >
          @if (mode() === choice.mode) {
            <ion-icon slot="end" name="checkmark" aria-label="Chosen" />
          }
        </app-list-row>
      }
    </ion-list>
    @if (mode() === 'limited') {
      <app-opening-days [days]="days()" (daysChange)="changed.set($event)" />
    } @else if (!mode()) {
      <h2 class="section">With “Skip”, members read</h2>
      <ul class="card">
        @for (line of lines(); track line) {
          <li>{{ line }}</li>
        }
      </ul>
    }
  `,
  styles: `
    ul {
      margin: 0;
      list-style: none;
      line-height: 1.6;
    }
    li::first-letter {
      text-transform: uppercase;
    }
  `,
})
export class HoursStepComponent implements StepBody {
  private readonly own = ownLocation();
  readonly id = 'hour';

  protected readonly choices: readonly { mode: Mode; icon: string; name: string }[] = [
    { mode: 'always', icon: 'globe', name: 'Always open' },
    { mode: 'limited', icon: 'time', name: 'Limited opening hours' },
  ];
  protected readonly place = this.own.record;
  private readonly placeId = computed(() => this.place()?.id);
  /**
   * Linked to the id and not to the record: a new version of the same place, such as after a save,
   * keeps the choice, while another place resets it to null.
   */
  protected readonly mode = linkedSignal<unknown, Mode | null>({ source: this.placeId, computation: () => null });
  /**
   * Null until staff edit a day; from then on it holds the whole week from the editor.
   */
  protected readonly changed = linkedSignal<unknown, readonly OpeningHoursDay[] | null>({ source: this.placeId, computation: () => null });
  private readonly stored = computed(() => weekOf(this.place()?.openingHours ?? newOpeningHours()));
  /** What members read while nothing else is chosen. */
  protected readonly lines = computed(() => (isAlwaysOpen(this.stored()) ? ['Always open'] : this.stored().map(openingHoursLine)));
  /**
   * Edited days come first. A place that is always open offers the editor a new week instead of
   * its stored one, so that "Limited" begins with hours that differ from "Always open".
   */
  protected readonly days = computed(() => this.changed() ?? (isAlwaysOpen(this.stored()) ? newOpeningHours() : this.stored()));
  readonly cta = computed(() => ({ always: 'Save', limited: 'Set', none: 'Skip' })[this.mode() ?? 'none']);

  protected toggleHourSetMode(mode: Mode) {
    // Pressing the chosen row again takes the choice back. Edited days aren't touched, so they are
    // there again when "Limited" is chosen once more.
    this.mode.update((chosen) => (chosen === mode ? null : mode));
  }

  async take(): Promise<boolean> {
    const place = this.place();
    // "Always" is built from weekOf(null) and not from the stored week, so the toggle gives the
    // same result whatever the place had before.
    const openingHours = this.mode() === 'always' ? toggleAlwaysOpenHours(weekOf(null)) : [...this.days()];
    // True without a write when there is no place or the week is unchanged. Comparing as JSON also
    // counts the order of days and keys.
    if (!place || JSON.stringify(openingHours) === JSON.stringify(this.stored())) return true;
    return this.own.change(place, { openingHours });
  }
}
