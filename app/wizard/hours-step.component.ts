import { Component, computed, inject, signal } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import { locationsPath } from '#domain/locations';
import { type OpeningHoursDay, isAlwaysOpen, newOpeningHours, toggleAlwaysOpenHours, weekOf } from '#domain/opening-hours';
import { AuthService } from '../core/auth.service';
import { LocationService } from '../core/location.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { ListRowComponent } from '../kit/list-row.component';
import { OpeningDaysComponent } from '../locations/staff/opening-days.component';
import { DATABASE } from '../platform/hosts';
import type { StepBody } from './step';

type Mode = 'always' | 'limited';

/** When the business is open. It begins with the hours that it has. */
@Component({
  selector: 'app-hours-step',
  imports: [IonIcon, IonList, ListRowComponent, OpeningDaysComponent],
  template: `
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
    }
  `,
})
export class HoursStepComponent implements StepBody {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly locations = inject(LocationService);
  readonly id = 'hour';

  protected readonly choices: readonly { mode: Mode; icon: string; name: string }[] = [
    { mode: 'always', icon: 'globe', name: 'Always open' },
    { mode: 'limited', icon: 'time', name: 'Limited opening hours' },
  ];
  protected readonly mode = signal<Mode | null>(null);
  protected readonly changed = signal<readonly OpeningHoursDay[] | null>(null);
  private readonly stored = computed(() =>
    weekOf(this.locations.returnLocationObjectFromId(this.auth.getCurrentActiveLocationLid())?.openingHours ?? newOpeningHours()),
  );
  protected readonly days = computed(() => this.changed() ?? (isAlwaysOpen(this.stored()) ? newOpeningHours() : this.stored()));
  readonly cta = computed(() => ({ always: 'Save', limited: 'Set', none: 'Skip' })[this.mode() ?? 'none']);

  protected toggleHourSetMode(mode: Mode) {
    this.mode.update((chosen) => (chosen === mode ? null : mode));
  }

  async take(): Promise<boolean> {
    const openingHours = this.mode() === 'always' ? toggleAlwaysOpenHours(weekOf(null)) : [...this.days()];
    if (JSON.stringify(openingHours) === JSON.stringify(this.stored())) return true;
    const location = this.database.doc(`${locationsPath}/${this.auth.getCurrentActiveLocationLid()}`);
    return this.feedback.saved(location.update({ openingHours }));
  }
}
