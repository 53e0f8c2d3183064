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
  /** For each person one after the other, so that what was tapped last counts. */
  const storing = new Map<string, Promise<void>>();

  async function toggle(booking: BookingRecord) {
    const { id } = booking;
    const redeemed = !isIn(booking);
    sent.update((all) => ({ ...all, [id]: redeemed }));
    const store = () =>
      updateCopies(database, 'bookings', booking, ({ status }) => {
        if (status === 'cancelled') throw new DocumentError('denied', 'This booking has been cancelled meanwhile.');
        return { redeemed };
      });
    const change = storing.get(id)?.then(store, store) ?? store();
    storing.set(id, change);
    await feedback.saved(change);
    if (storing.get(id) !== change) return;
    storing.delete(id);
    sent.update(({ [id]: _, ...others }) => others);
  }

  return { isIn, toggle };
}
