import { inject } from '@angular/core';
import type { AlertInput } from '@ionic/angular';
import type { Copied, Owned } from '#domain/copies';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { archiveCopies } from './update-copies';
import { UiFeedbackService } from './ui-feedback.service';

/** For the pages on which staff put away what is done. */
export function archiving(kind: Copied) {
  const database = inject(DATABASE);
  const feedback = inject(UiFeedbackService);
  const overlays = inject(Overlays);

  /** One after the other. What comes after a failure stays where it is. */
  const archiveAll = (records: readonly Owned[]) =>
    overlays.busy((say) =>
      feedback.saved(
        (async () => {
          for (const [done, record] of records.entries()) {
            say(`${done + 1} of ${records.length}`);
            await archiveCopies(database, kind, record);
          }
        })(),
      ),
    );

  return {
    archive: (record: Owned) => overlays.busy(() => feedback.saved(archiveCopies(database, kind, record))),
    archiveAll,

    /** Staff tick what is done with. Whatever fits one of the ticked choices is put away. */
    async archiveTicked<T extends Owned>(records: readonly T[], choices: readonly [label: string, fits: (record: T) => boolean][]) {
      const { data, role } = await overlays.ask({
        header: 'Archive All',
        inputs: choices.map(([label], value): AlertInput => ({ type: 'checkbox', label, value })),
        buttons: [
          { text: 'Cancel', role: 'cancel' },
          { text: 'Ok', role: 'archive' },
        ],
      });
      if (role !== 'archive') return;
      const ticked = data!.values as unknown as number[];
      const chosen = records.filter((record) => ticked.some((at) => choices[at]![1](record)));
      if (chosen.length) await archiveAll(chosen);
    },
  };
}
