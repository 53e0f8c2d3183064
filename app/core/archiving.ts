import { inject } from '@angular/core';
import type { Copied, FieldsOf, Owned } from '#domain/copies';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { archiveCopies } from './update-copies';
import { UiFeedbackService } from './ui-feedback.service';

/** One after the other would take minutes on a slow line. */
const mostTogether = 10;

/** Archives finished records, for staff's lists. */
export function archiving<K extends Copied>(kind: K) {
  const database = inject(DATABASE);
  const feedback = inject(UiFeedbackService);
  const overlays = inject(Overlays);

  /** Stops at the first failure. */
  const archiveAll = (records: readonly Owned[]) =>
    overlays.busy((say) =>
      feedback.saved(
        (async () => {
          for (let done = 0; done < records.length; done += mostTogether) {
            say(`${done + 1} of ${records.length}`);
            await Promise.all(records.slice(done, done + mostTogether).map((record) => archiveCopies(database, kind, record)));
          }
        })(),
      ),
    );

  /** Says why where they can't be read. */
  async function found<T>(find: () => Promise<readonly T[]>): Promise<readonly T[]> {
    let records: readonly T[] = [];
    await overlays.busy(() => feedback.saved(find().then((all) => (records = all))));
    return records;
  }

  return {
    found,
    /** `more` is kept in the archive with it. */
    archive: (record: Owned, more?: FieldsOf<K>) => overlays.busy(() => feedback.saved(archiveCopies(database, kind, record, more))),
    archiveAll,

    /** Asks staff which kinds to archive, and archives all records that match one. */
    async archiveTicked<T extends Owned>(
      find: () => Promise<readonly T[]>,
      choices: readonly [label: string, fits: (record: T) => boolean][],
    ) {
      const { data, role } = await overlays.ask({
        header: 'Archive all',
        inputs: choices.map(([label], value) => ({ type: 'checkbox', label, value })),
        buttons: [
          { text: 'Cancel', role: 'cancel' },
          { text: 'Ok', role: 'archive' },
        ],
      });
      if (role !== 'archive') return;
      const records = await found(find);
      const chosen = records.filter((record) => data!.values.some((at) => choices[at]![1](record)));
      if (chosen.length) await archiveAll(chosen);
    },
  };
}
