import { Component, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonList } from '@ionic/angular/ion-list';
import { type BookableRecord, bookablesPath, itemsOf } from '#domain/bookables';
import type { BookingRecord } from '#domain/bookings';
import { deviceZone } from '#domain/time-zones';
import { everyMinute } from '../../core/clock';
import { live } from '../../core/live';
import { DateFieldComponent } from '../../kit/date-field.component';
import { EmptyComponent } from '../../kit/empty.component';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { type Tab, TabStripComponent } from '../../kit/tab-strip.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { dayText, freeDays, timeText } from '../member/free-days';
import { otherZone } from './device-zone';

const tabs: readonly Tab[] = [
  { value: 'availableTime', label: 'Available Times' },
  { value: 'anyTime', label: 'Any Time' },
];

/** When an appointment is to take place: at a time that is free now, or whenever staff say. Answers with the role "time". */
@Component({
  selector: 'booking-time',
  imports: [DateFieldComponent, EmptyComponent, IonButton, IonContent, IonList, ModalHeaderComponent, TabStripComponent],
  template: `
    <app-modal-header heading="Select"><app-tab-strip [tabs]="tabs" [(tab)]="timeSegment" /></app-modal-header>
    <ion-content>
      <div class="page form">
        @if (otherZone(); as zone) {
          <p class="zone">Times in {{ zone }}</p>
        }
        @if (timeSegment() === 'anyTime') {
          <ion-list><app-date-field [required]="true" label="Time" [step]="15" [(value)]="selectedbookingTime" /></ion-list>
          <ion-button expand="block" [disabled]="!selectedbookingTime()" (click)="choose(selectedbookingTime()!)">Save</ion-button>
        } @else {
          @for (day of days(); track day.date) {
            <h2 class="section">{{ day.name }}</h2>
            <div class="times">
              @for (time of day.times; track time.start.getTime()) {
                <ion-button fill="outline" (click)="choose(time.start)">{{ time.text }}</ion-button>
              }
            </div>
          } @empty {
            <app-empty [of]="bookable" icon="time-outline" line="No time is free. You can still choose any other." />
          }
          @if (days().length < all().length) {
            <ion-button expand="block" fill="clear" (click)="weeks.set(weeks() + 1)">More days</ion-button>
          }
        }
      </div>
    </ion-content>
  `,
  styles: `
    .zone {
      color: var(--muted);
    }
    .times {
      display: grid;
      grid-template-columns: repeat(auto-fill, minmax(96px, 1fr));
      gap: var(--space-8);
    }
  `,
})
export class BookingTimeModal {
  private readonly database = inject(DATABASE);
  private readonly overlays = inject(Overlays);
  protected readonly tabs = tabs;

  readonly booking = input.required<BookingRecord>();
  protected readonly timeSegment = signal<string | undefined>('availableTime');
  protected readonly selectedbookingTime = signal<Date | string | null>(nextQuarter());
  protected readonly otherZone = otherZone(() => this.booking().location);

  protected readonly bookable = live(() => this.database.doc<BookableRecord>(`${bookablesPath}/${this.booking().bookableId}`));
  protected readonly all = computed(() => {
    const item = itemsOf(this.bookable() ?? {}).find(({ id }) => id === this.booking().bookableItemId);
    const free = (item?.availableTimes ?? []).filter((time) => time > everyMinute());
    return freeDays(free, deviceZone());
  });
  /** There may be thousands of times. */
  protected readonly weeks = signal(1);
  protected readonly days = computed(() =>
    this.all()
      .slice(0, 7 * this.weeks())
      .map(({ date, times }) => ({
        date,
        name: dayText(date),
        times: times.map((start) => ({ start, text: timeText(start, deviceZone()) })),
      })),
  );

  protected choose(time: Date | string) {
    return this.overlays.closeModal(time, 'time');
  }
}

function nextQuarter() {
  const quarter = 15 * 60_000;
  return new Date(Math.ceil(Date.now() / quarter) * quarter);
}
