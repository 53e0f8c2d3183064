import { type Signal, computed, effect, inject, untracked } from '@angular/core';
import type { Data } from '#domain/documents';
import { type StatusStep, type Stepped, nextStatus, statusCounts, stepLists } from '#domain/status-steps';
import { archiveCopies, updateCopies } from '../core/copies';
import { type Live, live } from '../core/live';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { Overlays } from '../platform/overlays/overlays.service';
import { DATABASE } from '../platform/hosts';

type Record = Data & { id: string };

/** The way of orders, submissions or payments through their steps, for the pages on which staff move them on. */
export function statusFlow(kind: Stepped) {
  const database = inject(DATABASE);
  const feedback = inject(UiFeedbackService);
  const overlays = inject(Overlays);
  const { settings, field } = stepLists[kind];
  const document = live(() => database.doc(settings), null);
  /** Null until they are known. */
  const steps = computed((): readonly StatusStep[] | null => (document() ? (document()![field] ?? []) : null));

  return {
    steps,
    /** Null where only the archive is left. */
    next: (record: Data) => nextStatus(steps(), record['status']),
    /** Moves a record to a status, and says so where that fails. */
    move: (record: Record, status: string) => feedback.saved(updateCopies(database, kind, record, { status })),
    archive: (record: Record) => overlays.busy(() => feedback.saved(archiveCopies(database, kind, record))),

    /** One after the other. What comes after a failure stays where it is. */
    archiveAll: (records: readonly Record[]) =>
      overlays.busy((say) =>
        feedback.saved(
          (async () => {
            for (const [done, record] of records.entries()) {
              say(`${done + 1} of ${records.length}`);
              await archiveCopies(database, kind, record);
            }
          })(),
        ),
      ),

    /** Tells a location's staff how many records stood at each step when somebody last opened the list of them. */
    count(location: Signal<string | null>, records: Live<readonly Data[]>, more: readonly Pick<StatusStep, 'name'>[] = []) {
      let counted: string | null = null;
      effect(() => {
        const at = location();
        if (!at || at === counted || !steps() || records.loading() || records.error()) return;
        counted = at;
        const counts = statusCounts([...steps()!, ...more], untracked(records));
        // A location may have no such record
        database
          .doc(`staffDisplay/${at}`)
          .update({ [field]: counts })
          .catch((error: unknown) => console.warn(error));
      });
    },
  };
}
