import { Component, computed, inject, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import type { BookableItem } from '#domain/bookables';
import { dayjs } from '#domain/dates';
import { otherZone } from '../../bookings/staff/device-zone';
import { FreeTimesComponent } from '../../bookings/staff/free-times.component';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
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
        <app-free-times none="No time is free." [times]="times()" (choose)="overlays.closeModal($event, 'time')" />
      </div>
    </ion-content>
  `,
})
export class TimesModal {
  protected readonly overlays = inject(Overlays);
  readonly item = input.required<BookableItem>();
  /** Where it takes place. */
  readonly location = input<string | null>();

  protected readonly otherZone = otherZone(() => this.location());

  /** All of today's: who comes late is booked late. */
  protected readonly times = computed(() => {
    const today = dayjs().startOf('day').toDate();
    return (this.item().availableTimes ?? []).filter((time) => time >= today);
  });
}
