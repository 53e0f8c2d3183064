/*
 * Returns the function that writes the mark and then grants the reward. The services are injected
 * when noteCompletion itself is called, so that call needs an injection context, while the
 * returned function can run later.
 */
import { inject } from '@angular/core';
import { notesPath } from '#domain/notes';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { DATABASE } from '../platform/hosts';
import { RewardProgramsService } from '../rewards/reward-programs.service';

/** Marks somebody's note as complete or not, and gives what that earns. */
export function noteCompletion() {
  const database = inject(DATABASE);
  const feedback = inject(UiFeedbackService);
  const rewards = inject(RewardProgramsService);
  return async (uid: string, id: string, complete: boolean): Promise<void> => {
    const changes = { complete, completedAt: complete ? new Date() : null };
    const saved = await feedback.saved(database.doc(`${notesPath(uid)}/${id}`).update(changes));
    // Neither a failed write nor taking the mark away earns anything.
    if (saved && complete) await rewards.earnFor('customerNotes', id, uid);
  };
}
