import { Injectable, inject, signal } from '@angular/core';
import { type ParamMap, Router } from '@angular/router';
import type { BookableItem, BookableRecord } from '#domain/bookables';

/**
 * Carries what somebody has chosen from one page on the way to a booking to the next, so that it is on the screen at once. The address
 * says it, too, for whoever reloads.
 */
@Injectable({ providedIn: 'root' })
export class BookingService {
  private readonly router = inject(Router);
  private newTime: Date | null = null;

  readonly bookable = signal<BookableRecord | null>(null);

  /** Opens the booking form for one item or several classes; an appointment comes with its time. */
  book(bookable: BookableRecord, items: readonly BookableItem[], time?: Date): Promise<boolean> {
    this.bookable.set(bookable);
    const [first, ...others] = items.map(({ id }) => id);
    const what = (others.length ? null : items[0]!.name) || bookable.name || 'a place';
    return this.router.navigate(['/bookables', bookable.id, others.length ? 'multiple' : first, 'newbooking'], {
      queryParams: { date: time?.toISOString(), items: others.length ? [first, ...others].join() : undefined },
      info: { toDo: `book ${what}` },
    });
  }

  /** From the time page back to the booking for which it was opened, with its query. */
  moveTo(time: Date, query: Pick<ParamMap, 'get'>): Promise<boolean> {
    this.newTime = time;
    const page = query.get('redirect') === 'staff' ? '/staffDetailBooking' : '/booking-details';
    return this.router.navigate([page], { queryParams: { id: query.get('id'), date: time.toISOString(), change: true } });
  }

  /** The time that was just chosen for a booking, once. An address alone moves nothing: anybody can send a link. */
  takeNewTime(): Date | null {
    const time = this.newTime;
    this.newTime = null;
    return time;
  }
}
