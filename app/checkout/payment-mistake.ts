/*
 * Gives a function that has staff confirm and then marks a payment as not made, through
 * `updateCopies`. It injects its services when it is called, so a page must call `paymentMistake`
 * while it is being constructed; the function it returns can run at any later time.
 */
import { inject } from '@angular/core';
import type { Owned } from '#domain/copies';
import type { Data } from '#domain/documents';
import { DocumentError } from '#domain/documents';
import { type Refundable, mayBeMistaken, notPaid } from '#domain/refunds';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { updateCopies } from '../core/update-copies';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';

/** For staff's pages: takes back that something was paid, which they had noted for the wrong person or in the wrong way. */
export function paymentMistake() {
  const database = inject(DATABASE);
  const feedback = inject(UiFeedbackService);
  const overlays = inject(Overlays);

  return async (kind: Refundable, record: Owned & Data): Promise<void> => {
    const message = 'Then it is still to be paid, and no refund stands in your books. What it has opened and given goes until it is paid.';
    if (!(await overlays.confirm('Not paid after all?', message, 'Not paid'))) return;
    // The check looks at the stored record and not at the one on the page, which may be out of
    // date by the time staff have answered. Throwing here means that no changes are returned for
    // it.
    const takeBack = updateCopies(database, kind, record, (stored) => {
      if (!mayBeMistaken(kind, stored))
        throw new DocumentError('denied', 'Somebody has changed this payment meanwhile. Please look at it again.');
      return notPaid[kind];
    });
    await feedback.saved(takeBack);
  };
}
