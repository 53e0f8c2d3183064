import { inject, signal } from '@angular/core';
import type { BookingRecord } from '#domain/bookings';
import { DocumentError } from '#domain/documents';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { updateCopies } from '../../core/update-copies';
import { DATABASE } from '../../platform/hosts';

/** Notes who is there, and takes it back. What was tapped shows at once: the next in the queue doesn't wait for the answer. */
export function checkingIn() {
  const [database, feedback] = [inject(DATABASE), inject(UiFeedbackService)];
  const sent = signal<Readonly<Record<string, boolean>>>({});
  const isIn = ({ id, redeemed }: BookingRecord): boolean => sent()[id] ?? redeemed;

  async function toggle(booking: BookingRecord) {
    const { id } = booking;
    if (id in sent()) return;
    const redeemed = !booking.redeemed;
    sent.update((all) => ({ ...all, [id]: redeemed }));
    const change = updateCopies(database, 'bookings', booking, ({ status }) => {
      if (status === 'cancelled') throw new DocumentError('denied', 'This booking has been cancelled meanwhile.');
      return { redeemed };
    });
    await feedback.saved(change);
    sent.update(({ [id]: _, ...others }) => others);
  }

  return { isIn, toggle };
}
