/*
 * Asks for confirmation and then deletes one stored interaction.
 */
import { inject } from '@angular/core';
import type { InteractionRecord } from '#domain/rooms';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';

/** Gives what deletes a message, once the person is sure. */
export function deleteMessage() {
  // inject() works only in an injection context, so call deleteMessage() while a component is
  // being set up, as in a field. The function it returns can run later, on a click.
  const database = inject(DATABASE);
  const feedback = inject(UiFeedbackService);
  const overlays = inject(Overlays);
  return async ({ id }: InteractionRecord) => {
    if (await overlays.confirm('Are you sure?', '', 'Delete')) await feedback.saved(database.doc(`interactions/${id}`).delete());
  };
}
