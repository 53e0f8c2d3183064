import { type Signal, effect, inject, signal, untracked } from '@angular/core';
import { type FormRecord, newSubmission } from '#domain/forms/form';
import { AuthService } from '../../core/auth.service';
import { onScreen } from '../../core/live';
import { FormService } from '../../forms/form.service';

/** A form with the options that its selects take from records, which are put together anew whenever the page comes into sight. */
export function preparedForm(form: () => FormRecord | null | undefined, rid: string, riid: string | null): Signal<FormRecord | null> {
  const forms = inject(FormService);
  const { uid } = inject(AuthService);
  const shown = onScreen();
  const prepared = signal<FormRecord | null>(null);
  effect((onCleanup) => {
    const definition = form();
    if (!definition || !shown()) return;
    let isCurrent = true;
    onCleanup(() => (isCurrent = false));
    const filling = signal({ ...newSubmission(), form: definition });
    void untracked(() => forms.checkForDynamicSelectors(filling, uid(), rid, riid)).then(() => isCurrent && prepared.set(filling().form));
  });
  return prepared.asReadonly();
}
