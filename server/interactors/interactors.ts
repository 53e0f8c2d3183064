import { isOpenTo } from '#domain/rooms';
import type { Business } from '../business.ts';
import { refuse } from '../documents/guards.ts';

/** A message stays among people who may hear its sender, whoever moves it. */
export function addInteractors({ documents }: Business) {
  documents.guard('interactions/{id}', ({ before, after }) => {
    if (!after || before?.['interactorId'] === after['interactorId']) return;
    if (!isOpenTo(String(after['interactorId']), after['senderUid'])) refuse('Its sender may not write in that conversation.');
  });
}
