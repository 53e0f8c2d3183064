/*
 * Offers the free times of one item of a bookable, day by day, and books an appointment or moves
 * it to the time that is tapped. The ids come from the page's query. The item's times are filtered
 * by what is still offered, grouped into days in the chosen zone, and cut to a number for each
 * day. The clock and a switch of the zone run this chain again, so the days can change while the
 * page is open.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { isStillOffered } from '#domain/bookings';
import { pageQuery } from '../../core/address';
import { everyMinute } from '../../core/clock';
import { townOf } from '../../core/dates';
import { GoneComponent } from '../../kit/page/gone.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { NoneComponent } from '../../kit/page/none.component';
import { BookingService } from '../booking.service';
import { dayText, freeDays, timeText } from './free-days';
import { oneBookable } from './one-bookable';

/** How many times of a day are shown at first, and how many more at a time. */
const step = 6;

/** When somebody comes to an appointment: a new one, or one that is moved. */
@Component({
  selector: 'bookable-select-time',
  imports: [GoneComponent, IonButton, IonIcon, IonSpinner, MemberPageComponent, NavbarComponent, NoneComponent],
  template: `
    <app-member-page [named]="{ name: 'Time', icon: 'time' }">
      <app-navbar defaultBack="bookables" />
      @if (!bookable() || its.loading()) {
        <app-gone [of]="its" icon="time-outline" from="bookables" />
      } @else {
        @if (its.isElsewhere()) {
          <p class="muted" role="status">
            These are times in <strong>{{ townOf(zone()) }}</strong>, {{ isLocal() ? 'as on this device' : 'where it takes place' }}.
          </p>
          <ion-button fill="outline" size="small" (click)="isLocal.set(!isLocal())">
            Show times in {{ townOf(isLocal() ? its.zone() : its.device) }}
          </ion-button>
        }
        @for (day of days(); track day.date) {
          <section [attr.aria-labelledby]="'day-' + day.date">
            <h2 [id]="'day-' + day.date">{{ day.name }}</h2>
            <div class="times">
              @for (time of day.times; track time.start.getTime()) {
                <ion-button fill="outline" (click)="select(time.start)">{{ time.text }}</ion-button>
              }
            </div>
            @if (day.hasLess || day.hasMore) {
              <div class="more">
                @if (day.hasLess) {
                  <ion-button fill="clear" [attr.aria-label]="'Fewer times on ' + day.name" (click)="show(day.date, -step)">
                    <ion-icon slot="start" name="remove" aria-hidden="true" />Fewer times
                  </ion-button>
                }
                @if (day.hasMore) {
                  <ion-button fill="clear" [attr.aria-label]="'More times on ' + day.name" (click)="show(day.date, step)">
                    <ion-icon slot="start" name="add" aria-hidden="true" />More times
                  </ion-button>
                }
              </div>
            }
          </section>
        } @empty {
          @if (isComputed()) {
            <app-none icon="time-outline" line="There are no free times at the moment." from="/support" />
          } @else {
            <div class="soon" role="status">
              <ion-spinner aria-hidden="true" />
              <p>We're still calculating what times are available. Check in here again soon.</p>
            </div>
          }
        }
      }
    </app-member-page>
  `,
  styleUrl: './bookable-select-time.page.css',
})
export class BookableSelectTime {
  private readonly booking = inject(BookingService);
  /** The page may be shown again for something else. */
  private readonly query = pageQuery();

  protected readonly its = oneBookable(() => this.query.get('bookableId'), { withTimes: true });
  protected readonly bookable = this.its.bookable;
  /**
   * Undefined while the bookable loads, or if the address names an item that it doesn't have.
   * There are no times then, and the list of days stays empty.
   */
  private readonly item = computed(() => this.bookable()?.ongoingOptions?.bookableItems?.find(({ id }) => id === this.query.get('itemId')));
  /**
   * An empty list of times counts as computed, and so does a missing item: both say that nothing
   * is free. The spinner is for an item that has no availableTimes yet.
   */
  protected readonly isComputed = computed(() => !this.item() || !!this.item()!.availableTimes);

  /** On this device's clocks instead of those where the appointment takes place. */
  protected readonly isLocal = signal(false);
  protected readonly zone = computed(() => (this.isLocal() ? this.its.device : this.its.zone()));

  /**
   * A template reaches only the members of its class, so the imported function is repeated here,
   * and so is the constant below.
   */
  protected readonly townOf = townOf;

  protected readonly step = step;
  /**
   * By the date that freeDays gives. A day without an entry shows 6 times, and opening one day
   * further leaves the others as they are.
   */
  private readonly limits = signal<Readonly<Record<number, number>>>({});
  private readonly free = computed(() => {
    // Without an item this is an empty list, so the filter below never runs without a bookable.
    const times = this.item()?.availableTimes ?? [];
    return freeDays(
      times.filter((time) => isStillOffered(this.bookable()!, time, everyMinute())),
      this.zone(),
    );
  });
  protected readonly days = computed(() =>
    this.free().map(({ date, times }) => {
      // Of 14 times a day shows 6, then 12, then all 14. At the limit of 18 only "Fewer times" is
      // left, at 6 only "More times".
      const limit = this.limits()[date] ?? step;
      return {
        date,
        name: dayText(date),
        times: times.slice(0, limit).map((start) => ({ start, text: timeText(start, this.zone()) })),
        hasMore: times.length > limit,
        hasLess: limit > step,
      };
    }),
  );

  protected show(date: number, more: number) {
    // Writes a new object, since a signal changed in place tells nobody. The template offers the
    // step back only above 6, so the limit doesn't fall below that.
    this.limits.update((limits) => ({ ...limits, [date]: (limits[date] ?? step) + more }));
  }

  protected select(time: Date) {
    // In 'edit' mode an existing booking moves, and moveTo gets the query along with the time.
    // Otherwise the item is there for sure, as the tapped time came from it.
    if (this.query.get('mode') === 'edit') return this.booking.moveTo(time, this.query);
    return this.booking.book(this.bookable()!, [this.item()!], time);
  }
}
