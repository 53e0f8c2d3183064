/*
 * Shows the free times of one item of a bookable and closes with the one that is chosen, under the
 * role 'time'. The bookable handed in only tells which record to read and where it is. The times
 * themselves come from the stored record, so the list follows `stored` and not the input.
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { type BookableRecord, bookablesPath } from '#domain/bookables';
import { dayjs } from '#domain/dates';
import { otherZone } from '../../bookings/staff/device-zone';
import { FreeTimesComponent } from '../../bookings/staff/free-times.component';
import { live } from '../../core/live';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';

/** When an appointment begins. Closes with the time. */
@Component({
  selector: 'app-pos-times',
  imports: [FreeTimesComponent, IonContent, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Select" />
    <ion-content>
      <div class="page form">
        @if (otherZone(); as zone) {
          <p class="muted">Times in {{ zone }}</p>
        }
        <app-free-times none="No time is free." [of]="stored" [times]="times()" (choose)="overlays.closeModal($event, 'time')" />
      </div>
    </ion-content>
  `,
})
export class TimesModal {
  protected readonly overlays = inject(Overlays);
  readonly bookable = input.required<BookableRecord>();
  readonly itemId = input.required<string>();

  /**
   * The input is passed inside a function because a required input has no value yet while the
   * fields are set up. Reading it here directly would throw.
   */
  protected readonly otherZone = otherZone(() => this.bookable().availableAt);
  private readonly database = inject(DATABASE);
  protected readonly stored = live(() => this.database.doc<BookableRecord>(`${bookablesPath}/${this.bookable().id}`));

  /** All of today's: who comes late is booked late. */
  protected readonly times = computed(() => {
    // At 15:20 the bound is 00:00 of the same day, so 09:00 stays in the list and 23:00 of the day
    // before drops out.
    const today = dayjs().startOf('day').toDate();
    // Until the record is there, or when none of its items has this id, `item` is undefined and
    // the list below is empty.
    const item = this.stored()?.ongoingOptions?.bookableItems?.find(({ id }) => id === this.itemId());
    return (item?.availableTimes ?? []).filter((time) => time >= today);
  });
}
