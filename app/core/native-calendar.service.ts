import { Injectable } from '@angular/core';
import type { Data } from '#domain/documents';

/** The device's own calendar, which the phone bridge doesn't reach: every request is answered with false. */
@Injectable({ providedIn: 'root' })
export class NativeCalendarService {
  async createEvent(_title: string, _description: string, _start: Date, _end: Date): Promise<boolean> {
    return false;
  }

  async createEventNoNotification(_title: string, _description: string, _start: Date, _end: Date): Promise<boolean> {
    return false;
  }

  async deleteEvent(_title: string, _description: string, _start: Date, _end: Date): Promise<boolean> {
    return false;
  }

  async listCalendars(): Promise<void> {}

  /** Lengths and gaps are counted in the bookable's own intervals. */
  returnBookingEndTime(start: Date, bookable: Data, item: Data): Date {
    const intervals = (item['bookingLength'] ?? 0) + (item['splitBookingGap'] ?? 0) + (item['splitBookingLength'] ?? 0);
    return new Date(start.getTime() + intervals * bookable['ongoingOptions'].baseIntervalMins * 60_000);
  }
}
