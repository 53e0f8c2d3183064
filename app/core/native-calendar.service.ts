import { Injectable } from '@angular/core';
import type { Data } from '#domain/documents';
import { completionTitle } from '#domain/sequence-completions';
import type { SequenceCompletionRecord } from '#domain/sequences';

/** The phone's calendar. Not available, so every request is answered with false. */
@Injectable({ providedIn: 'root' })
export class NativeCalendarService {
  async createEvent(_title: string, _description: string, _start: Date, _end: Date): Promise<boolean> {
    return false;
  }

  /** Asks for an event that covers a run, where its sequence wants one. Whether the device makes it matters to nobody. */
  noteRun(run: SequenceCompletionRecord): void {
    const { sequence, start, end } = run;
    if (!sequence.addCompletionToCalendar) return;
    this.createEvent(completionTitle(run), sequence.description ?? '', start, end).catch((error: unknown) => console.warn(error));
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
