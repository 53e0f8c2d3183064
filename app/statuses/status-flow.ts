import { computed, effect, inject, signal, untracked } from '@angular/core';
import { type Data, DocumentError } from '#domain/documents';
import { type StatusStep, type Stepped, nextStatus, statusCounts, stepLists } from '#domain/status-steps';
import { AuthService } from '../core/auth.service';
import { archiving } from '../core/archiving';
import { updateCopies } from '../core/update-copies';
import { live } from '../core/live';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { DATABASE } from '../platform/hosts';

type Record = Data & { id: string };

/** The way of orders, submissions or payments through their steps, for the pages on which staff move them on. */
export function statusFlow(kind: Stepped) {
  const database = inject(DATABASE);
  const feedback = inject(UiFeedbackService);
  const { settings, field } = stepLists[kind];
  const document = live(() => database.doc(settings), null);
  /** Null until they are known. */
  const steps = computed((): readonly StatusStep[] | null => (document() ? (document()![field] ?? []) : null));

  return {
    steps,
    /** Null where only the archive is left. */
    next: (record: Data) => nextStatus(steps(), record['status']),
    /** Moves a record on from the step that is on the screen, and says so where that fails, or where a colleague was faster. */
    move: (record: Record, status: string) =>
      feedback.saved(
        updateCopies(database, kind, record, ({ status: now }) => {
          if (now !== record['status'] && now !== status) throw new DocumentError('denied', 'Somebody has moved this on meanwhile.');
          return { status };
        }),
      ),
    ...archiving(kind),

    /**
     * The records at the location of whoever works here, the newest first, and `shown` of them those at the chosen `status`. Tells
     * the location's staff how many stood at each step when somebody last opened the list.
     */
    queue<T extends Data>(time: string, more: readonly Pick<StatusStep, 'name'>[] = []) {
      const auth = inject(AuthService);
      const location = computed(() => (auth.userObject() ? auth.getCurrentActiveLocationLid() : null));
      const records = live(() => {
        const at = location();
        return at ? database.collection<T>(kind).where('location', '==', at).orderBy(time, 'desc') : null;
      }, []);
      const status = signal<string | null>(null);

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

      return {
        status,
        shown: computed(() => (status() === null ? records() : records().filter((record) => record['status'] === status()))),
        loading: computed(() => !auth.viewerKnown() || records.loading()),
        error: records.error,
      };
    },
  };
}
