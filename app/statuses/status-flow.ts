import { computed, effect, inject, linkedSignal, signal } from '@angular/core';
import { type Data, DocumentError } from '#domain/documents';
import { type StatusStep, type Stepped, nextStatus, renamedSteps, statusCounts, stepLists } from '#domain/status-steps';
import { pageQuery } from '../core/address';
import { AuthService } from '../core/auth.service';
import { archiving } from '../core/archiving';
import { updateCopies } from '../core/update-copies';
import { inParts } from '../core/in-parts';
import { live } from '../core/live';
import { LocationService } from '../core/location.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { DATABASE } from '../platform/hosts';

/** How many records are shown at first, and how many more at a time. */
const part = 30;
/** What these records are mostly made of. */
const bulk = ['cart', 'form', 'invoice', 'subscribable', 'subscription'];

type Record = Data & { id: string };

/** The way of orders, submissions or payments through their steps, for the pages on which staff move them on. */
export function statusFlow<K extends Stepped>(kind: K) {
  const database = inject(DATABASE);
  const feedback = inject(UiFeedbackService);
  const { settings, field } = stepLists[kind];
  const document = live(() => database.doc(settings), null);
  /** Null until they are known. */
  const steps = computed((): readonly StatusStep[] | null => (document() ? (document()![field] ?? []) : null));

  const isResting = signal(false);

  return {
    steps,
    /** For a second after each move, as the second half of a double press would make the next one. */
    isResting: isResting.asReadonly(),
    /** Null where only the archive is left. */
    next: (record: Data) => nextStatus(steps(), record['status']),
    /** Moves a record on from the step that is on the screen, and says so where that fails, or where a colleague was faster. */
    async move(record: Record, status: string): Promise<void> {
      if (isResting()) return;
      isResting.set(true);
      const moved = updateCopies(database, kind, record, ({ status: now }) => {
        if (now !== record['status'] && now !== status) throw new DocumentError('denied', 'Somebody has moved this on meanwhile.');
        return { status };
      });
      await feedback.saved(moved);
      setTimeout(() => isResting.set(false), 1000);
    },
    ...archiving(kind),

    /**
     * The records at the location that the address names, else where the person works, the newest first, and `shown` of them those at the chosen `status`, as many as
     * somebody wants to see. `all` finds the others, too, without their `bulk`. Tells the location's staff how many stood at each step
     * when somebody last opened the list.
     */
    queue<T extends Data>(time: string, more: readonly Pick<StatusStep, 'name'>[] = []) {
      const auth = inject(AuthService);
      const locations = inject(LocationService);
      const asked = pageQuery();
      const location = computed(() => {
        const named = asked.get('location');
        return auth.userObject() && (named ? locations.standing(named) : auth.getCurrentActiveLocationLid());
      });
      /** It follows when staff call the step another name. Without the step, all are shown again. */
      const status = linkedSignal<readonly StatusStep[] | null, string | null>({
        source: steps,
        computation(now, before) {
          const chosen = before?.value ?? null;
          if (!chosen || !now) return chosen;
          const name = new Map(renamedSteps(before!.source, now)).get(chosen) ?? chosen;
          return [...now, ...more].some((step) => step.name === name) ? name : null;
        },
      });
      const limit = signal(part);
      const newest = (at: string) => database.collection<T>(kind).where('location', '==', at).orderBy(time, 'desc');
      const records = live(() => {
        const at = location();
        if (!at) return null;
        return (status() === null ? newest(at) : newest(at).where('status', '==', status())).limit(limit());
      }, []);
      const atStatus = (found: readonly T[]) => found.filter((record) => status() === null || record['status'] === status());

      let counted: string | null = null;
      const count = async (at: string, all: readonly Pick<StatusStep, 'name'>[]) => {
        const counts = statusCounts(all, await inParts(newest(at).without(...bulk)));
        // A location may have no such record
        await database.doc(`staffDisplay/${at}`).update({ [field]: counts });
      };
      effect(() => {
        const at = location();
        if (!at || at === counted || !steps() || records.loading() || records.error()) return;
        counted = at;
        count(at, [...steps()!, ...more]).catch((error: unknown) => console.warn(error));
      });

      return {
        status,
        location,
        /** Whose records these are, where there are several locations. */
        place: computed(() => locations.nameAmongSeveral(location())),
        shown: computed(() => atStatus(records())),
        hasMore: computed(() => records().length >= limit()),
        more: () => limit.update((before) => before + part),
        all: async () => atStatus(location() ? await inParts(newest(location()!).without(...bulk)) : []),
        loading: computed(() => !auth.viewerKnown() || records.loading()),
        error: records.error,
      };
    },
  };
}
