import { Component, computed, inject, model } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { IonRange } from '@ionic/angular/ion-range';
import { IonToggle } from '@ionic/angular/ion-toggle';
import type { LocationRecord } from '#domain/locations';
import {
  type OpeningHoursDay,
  type OpeningSplit,
  changeHour,
  changeSplit,
  formatHourPin,
  knobsOf,
  returnDayHoursDisplay,
  toggleAlwaysOpenHours,
  toggleDay,
  weekOf,
} from '#domain/opening-hours';
import { Overlays } from '../../platform/overlays/overlays.service';
import { SplitOpeningCrudModal } from './split-opening-crud.modal';

const period = (open: string, close: string) => {
  const { lower, upper } = knobsOf({ open, close });
  return `${formatHourPin(lower)} – ${formatHourPin(upper)}`;
};

/** A location's week: when it opens and closes on each day, and its breaks. */
@Component({
  selector: 'app-opening-hours',
  imports: [IonButton, IonIcon, IonItem, IonList, IonNote, IonRange, IonToggle],
  template: `
    <ion-list>
      <ion-item>
        <ion-toggle [checked]="alwaysOpen()" (ionChange)="toggleAlwaysOpenHours($event.target)">Always Open</ion-toggle>
      </ion-item>
      <ion-item lines="none">
        <ion-toggle [checked]="location().applyOpeningHours" (ionChange)="edit({ applyOpeningHours: $event.detail.checked })">
          Restrict Checkout
        </ion-toggle>
      </ion-item>
      <ion-note>Members check out only while the location is open.</ion-note>
    </ion-list>
    <div class="list">
      @for (row of days(); track $index; let weekday = $index) {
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
              [max]="22"
              [step]="0.5"
              [color]="row.state === 'closed' ? 'medium' : 'dark'"
              [pinFormatter]="formatHourPin"
              [value]="row.knobs"
              [attr.aria-label]="'Hours on ' + row.day.day"
              (ionChange)="replace(weekday, changeHour(row.day, $any($event.detail.value)))"
            />
          }
          @if (row.state !== 'closed') {
            <ion-button size="small" fill="clear" [color]="row.split ? 'dark' : 'medium'" (click)="manageSplit(weekday)">
              <ion-icon slot="start" [name]="row.split ? 'cafe' : 'add'" aria-hidden="true" />{{ row.split ?? 'Break' }}
            </ion-button>
          }
        </section>
      }
    </div>
  `,
  styleUrl: './opening-hours.component.css',
})
export class OpeningHoursComponent {
  private readonly overlays = inject(Overlays);
  protected readonly formatHourPin = formatHourPin;
  protected readonly changeHour = changeHour<OpeningHoursDay>;
  protected readonly toggle = toggleDay<OpeningHoursDay>;

  readonly location = model.required<LocationRecord>();

  protected readonly days = computed(() =>
    weekOf(this.location().openingHours).map((day, weekday) => {
      const state = returnDayHoursDisplay(day);
      const split = this.location().openingHoursSplits?.[weekday];
      return {
        day,
        state,
        knobs: knobsOf(day),
        hours: state === 'closed' ? 'Closed' : period(day.open, day.close),
        split: split && `Break ${period(split.start, split.end)}`,
      };
    }),
  );
  protected readonly alwaysOpen = computed(() => this.days().every(({ state }) => state === 'always open'));

  protected edit(changes: Partial<LocationRecord>) {
    this.location.update((location) => ({ ...location, ...changes }));
  }

  protected replace(weekday: number, day: OpeningHoursDay) {
    this.edit({ openingHours: weekOf(this.location().openingHours).with(weekday, day) });
  }

  protected toggleAlwaysOpenHours(control: EventTarget | null) {
    this.edit({ openingHours: toggleAlwaysOpenHours(weekOf(this.location().openingHours)) });
    // A mixed week stays mixed, and the switch has to go back
    (control as HTMLIonToggleElement).checked = this.alwaysOpen();
  }

  protected async manageSplit(weekday: number) {
    const { openingHoursSplits, openingHoursTz } = this.location();
    const inputs = { existingSplit: openingHoursSplits?.[weekday] ?? null, timezone: openingHoursTz };
    const { data, role } = await this.overlays.openModal<SplitOpeningCrudModal, OpeningSplit>(SplitOpeningCrudModal, inputs, {
      cssClass: 'sheet',
    });
    if (role !== 'save' && role !== 'delete') return;
    this.edit({ openingHoursSplits: changeSplit(this.location().openingHoursSplits, weekday, data ?? null) });
  }
}
