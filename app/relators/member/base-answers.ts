import { type Signal, type WritableSignal, computed, effect, inject, signal, untracked } from '@angular/core';
import type { Data } from '#domain/documents';
import { withRecord } from '#domain/forms/answers';
import { type FormRecord, type FormSubmissionRecord, newSubmission } from '#domain/forms/form';
import { threeWayMerge } from '#domain/merge';
import { answersIn } from '#domain/relators';
import { keepTyped } from '../../core/keep-typed';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { askBeforeLeaving } from '../../core/unsaved';
import { edits } from '../../kit/edits';
import { DATABASE } from '../../platform/hosts';
import type { SharedRecord } from './shared-record';

/**
 * What somebody types into a shared record. Answers that others store meanwhile arrive where this person hasn't changed them, and a save
 * writes those that they have.
 */
export function baseAnswers({ relator, record, path }: SharedRecord, form: Signal<FormRecord | null>, editing: WritableSignal<boolean>) {
  const database = inject(DATABASE);
  const feedback = inject(UiFeedbackService);
  const formSubmission = signal<FormSubmissionRecord>(newSubmission());
  /** As it was when the fields got it. */
  const read = signal<Data>({});
  /** What the fields would hold without this person, with what the form itself begins with. */
  const untouched = signal<Data>({});
  const answers = (from: FormRecord | null) => (from && relator() ? answersIn(from, relator()!) : {});
  const changes = computed(() => edits(read(), answers(formSubmission().form)));
  let filled: FormRecord | null = null;

  effect(() => {
    const [definition, stored] = [form(), record()];
    if (!definition || !relator() || !stored) return;
    untracked(() => {
      const held = answers(withRecord(definition, stored));
      const its = Object.fromEntries(Object.entries(held).filter(([key]) => Object.hasOwn(stored, key)));
      const current = formSubmission().form;
      const now = current ? (threeWayMerge(read(), answers(current), its) as Data) : its;
      // What has been read and accepted stays so while others write
      const shape = definition === filled ? current! : definition;
      filled = definition;
      read.set(its);
      untouched.set(held);
      formSubmission.update((submission) => ({ ...submission, form: withRecord(shape, now) }));
    });
  });

  const save = async (): Promise<void> => {
    const [change, before] = [changes(), read()];
    if (!change) return;
    await database.doc(path).edit(change.read, change.now);
    // From here on others may change it, also before it comes back
    if (read() === before) read.set({ ...before, ...change.now });
  };
  const changed = () => editing() && edits(untouched(), answers(formSubmission().form)) !== null;
  const fill = (values: Data) => formSubmission.update((submission) => ({ ...submission, form: withRecord(submission.form!, values) }));
  const noteTyped = keepTyped(
    computed(() => (formSubmission().form ? path : null)),
    () => (changed() ? { read: untouched(), now: answers(formSubmission().form) } : null),
    (kept) => {
      editing.set(true);
      fill(threeWayMerge(kept.read, kept.now, untouched()) as Data);
    },
  );
  askBeforeLeaving({
    changed,
    save: () => feedback.saved(save()),
    discard() {
      fill(untouched());
      noteTyped();
    },
  });
  return { formSubmission, save };
}
