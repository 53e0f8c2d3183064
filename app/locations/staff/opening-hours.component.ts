/*
 * Edits the opening hours of one location record, which it shares with its parent through a
 * two-way model. The switches, the week and the breaks each produce a partial change, and all of
 * them pass through edit, which puts a new record in the model. Breaks are asked for in a modal
 * and stored by weekday, beside the hours and not inside them.
 */
import { Component, computed, inject, model } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { IonToggle } from '@ionic/angular/ion-toggle';
import type { LocationRecord } from '#domain/locations';
import { type OpeningSplit, changeSplit, isAlwaysOpen, toggleAlwaysOpenHours, weekOf } from '#domain/opening-hours';
import { Overlays } from '../../platform/overlays/overlays.service';
import { OpeningDaysComponent, period } from './opening-days.component';
import { SplitOpeningCrudModal } from './split-opening-crud.modal';

/** A location's week: when it opens and closes on each day, and its breaks. */
@Component({
  selector: 'app-opening-hours',
  imports: [IonButton, IonIcon, IonItem, IonList, IonNote, IonToggle, OpeningDaysComponent],
  template: `
    <ion-list>
      <ion-item>
        <ion-toggle [checked]="alwaysOpen()" (ionChange)="toggleAlwaysOpenHours($event.target)">Always open</ion-toggle>
      </ion-item>
      <ion-item lines="none">
        <ion-toggle [checked]="location().applyOpeningHours" (ionChange)="edit({ applyOpeningHours: $event.detail.checked })">
          Restrict checkout
        </ion-toggle>
      </ion-item>
      <ion-note>Members check out only while the location is open.</ion-note>
    </ion-list>
    <app-opening-days [days]="location().openingHours" (daysChange)="edit({ openingHours: [...$event] })">
      <ng-template let-weekday>
        @let split = location().openingHoursSplits?.[weekday];
        <ion-button size="small" fill="clear" [color]="split ? 'dark' : 'medium'" (click)="manageSplit(weekday)">
          <ion-icon slot="start" [name]="split ? 'cafe' : 'add'" aria-hidden="true" />
          {{ split ? 'Break ' + period(split.start, split.end) : 'Break' }}
        </ion-button>
      </ng-template>
    </app-opening-days>
  `,
  styles: `
    app-opening-days ion-button {
      --padding-start: 0;
    }
    ion-note {
      display: block;
      padding: 0 var(--space-16) var(--space-12);
      font-size: var(--text-14);
      color: var(--muted);
    }
  `,
})
export class OpeningHoursComponent {
  private readonly overlays = inject(Overlays);
  protected readonly period = period;

  readonly location = model.required<LocationRecord>();

  /**
   * The record's hours in the form the domain functions work on; both the reading and the
   * switching of "always open" start from it.
   */
  private readonly week = computed(() => weekOf(this.location().openingHours));
  protected readonly alwaysOpen = computed(() => isAlwaysOpen(this.week()));

  protected edit(changes: Partial<LocationRecord>) {
    // Builds a new record, because a signal ignores an update that returns the same object. The
    // merge is shallow: a field in the changes replaces the old one whole, so a caller passes the
    // complete week or the complete set of breaks.
    this.location.update((location) => ({ ...location, ...changes }));
  }

  /**
   * By the time this runs the switch has already moved by itself. If the answer of alwaysOpen is
   * the same as before, Angular sees no change in the binding and leaves the switch alone, so its
   * state is written directly.
   */
  protected toggleAlwaysOpenHours(control: EventTarget | null) {
    // The bare name is the imported function, not this method. The edit has to come first, since
    // the next statement reads the result.
    this.edit({ openingHours: toggleAlwaysOpenHours(this.week()) });
    // A mixed week stays mixed, and the switch has to go back
    (control as HTMLIonToggleElement).checked = this.alwaysOpen();
  }

  protected async manageSplit(weekday: number) {
    const { openingHoursSplits, openingHoursTz } = this.location();
    // A location without breaks, or a weekday without one, gives null, and the modal starts blank.
    const inputs = { existingSplit: openingHoursSplits?.[weekday] ?? null, timezone: openingHoursTz };
    const { data, role } = await this.overlays.openModal<SplitOpeningCrudModal, OpeningSplit>(SplitOpeningCrudModal, inputs, {
      cssClass: 'sheet',
    });
    // Closing the modal in some other way changes nothing.
    if (role !== 'save' && role !== 'delete') return;
    // Reads the record again, as it may have changed while the modal was open. Deleting arrives
    // with null as data, which is passed on as "no break" for that weekday.
    this.edit({ openingHoursSplits: changeSplit(this.location().openingHoursSplits, weekday, data ?? null) });
  }
}
