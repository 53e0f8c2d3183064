/*
 * Lets staff pick a time for an existing booking, in one of two tabs. The first offers the times
 * stored on the booked item, kept current by a live read of the bookable and by the clock; the
 * second takes a date from a field. Both end in the same method, which closes the modal and hands
 * the time to whoever opened it.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonList } from '@ionic/angular/ion-list';
import { type BookableRecord, bookablesPath, itemsOf } from '#domain/bookables';
import type { BookingRecord } from '#domain/bookings';
import { everyMinute } from '../../core/clock';
import { live } from '../../core/live';
import { DateFieldComponent } from '../../kit/date-field.component';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { type Tab, TabStripComponent } from '../../kit/tab-strip.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { otherZone } from './device-zone';
import { FreeTimesComponent } from './free-times.component';

const tabs: readonly Tab[] = [
  { value: 'availableTime', label: 'Available times' },
  { value: 'anyTime', label: 'Any time' },
];

/** When an appointment is to take place: at a time that is free now, or whenever staff say. Answers with the role "time". */
@Component({
  selector: 'booking-time',
  imports: [DateFieldComponent, FreeTimesComponent, IonButton, IonContent, IonList, ModalHeaderComponent, TabStripComponent],
  template: `
    <app-modal-header heading="Select"><app-tab-strip [tabs]="tabs" [(tab)]="timeSegment" /></app-modal-header>
    <ion-content>
      <div class="page form">
        @if (otherZone(); as zone) {
          <p class="muted">Times in {{ zone }}</p>
        }
        @if (timeSegment() === 'anyTime') {
          <ion-list><app-date-field [required]="true" label="Time" [step]="15" [(value)]="selectedbookingTime" /></ion-list>
          <ion-button expand="block" [disabled]="!selectedbookingTime()" (click)="choose(selectedbookingTime()!)">Save</ion-button>
        } @else {
          <app-free-times
            none="No time is free. You can still choose any other."
            [times]="times()"
            [of]="bookable"
            (choose)="choose($event)"
          />
        }
      </div>
    </ion-content>
  `,
})
export class BookingTimeModal {
  private readonly database = inject(DATABASE);
  private readonly overlays = inject(Overlays);
  protected readonly tabs = tabs;

  readonly booking = input.required<BookingRecord>();
  /**
   * Only 'anyTime' switches to the date field; any other value, undefined too, shows the free
   * times.
   */
  protected readonly timeSegment = signal<string | undefined>('availableTime');
  /**
   * Starts at a time that fits the 15 minute steps of the field. Once the field is emptied this is
   * null, which disables Save, so the template never passes null to choose.
   */
  protected readonly selectedbookingTime = signal<Date | string | null>(nextQuarter());
  protected readonly otherZone = otherZone(() => this.booking().location);

  protected readonly bookable = live(() => this.database.doc<BookableRecord>(`${bookablesPath}/${this.booking().bookableId}`));
  protected readonly times = computed(() => {
    // Until the bookable has arrived the search runs on an empty record, finds no item and leaves
    // the list empty.
    const item = itemsOf(this.bookable() ?? {}).find(({ id }) => id === this.booking().bookableItemId);
    // Reading the clock here drops a time once it has come, even if the stored list stays the
    // same.
    return (item?.availableTimes ?? []).filter((time) => time > everyMinute());
  });

  /**
   * The time goes out as it came in, a Date or a string, so whoever opened the modal has to take
   * both.
   */
  protected choose(time: Date | string) {
    return this.overlays.closeModal(time, 'time');
  }
}

/**
 * Rounds up to a full quarter of an hour: 10:07 becomes 10:15, and exactly 10:15 stays. Counting
 * from the epoch matches the clock on the wall wherever the zone's offset is a multiple of 15
 * minutes.
 */
function nextQuarter() {
  const quarter = 15 * 60_000;
  return new Date(Math.ceil(Date.now() / quarter) * quarter);
}
