/*
 * Shows a booking's turn in its queue on request. The outer function has to be called where
 * Angular allows inject; the function it gives back can run later, say on a click. Each run reads
 * the requests for the same item afresh and puts the earliest sent first.
 */
import { inject } from '@angular/core';
import type { BookingRecord } from '#domain/bookings';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';

/** Tells where a booking stands among those that wait for the same place. */
export function waitlistPlace() {
  const database = inject(DATABASE);
  const feedback = inject(UiFeedbackService);
  const overlays = inject(Overlays);

  return async ({ id, bookableId, bookableItemId }: BookingRecord): Promise<void> => {
    const waiting = database
      .collection<BookingRecord>('bookings')
      .where('bookableId', '==', bookableId)
      .where('bookableItemId', '==', bookableItemId)
      .where('status', '==', 'request');
    const message = await overlays.busy(() =>
      waiting.get().then(
        (all) => {
          const line = all.sort((a, b) => a.sentAt.getTime() - b.sentAt.getTime());
          // A booking that is missing gives -1, which becomes 0 and so leads to the other message.
          // The first in line gets 1.
          const place = line.findIndex((one) => one.id === id) + 1;
          return place ? `This booking is currently number ${place} on the waitlist.` : 'This booking is no longer on the waitlist.';
        },
        (error: Error) => error.message,
      ),
    );
    await feedback.presentAlert('Waitlist', null, message);
  };
}
