import { type Signal, computed, inject } from '@angular/core';
import { AuthService } from '../core/auth.service';
import { dateWriter } from '../core/dates';

/** What a guest has done since the app was opened, and nobody has taken over yet, as people read it: "Health form, 10:14". */
export function waitingWork(): Signal<{ id: string; text: string }[]> {
  const [auth, time] = [inject(AuthService), dateWriter()];
  return computed(() =>
    [
      ...auth.unauthFormSubmissions().map((form) => ({ of: form, name: form['form']?.name || 'Form', at: form['submissionTime'] })),
      ...auth.unauthSequenceCompletions().map((run) => ({ of: run, name: run['sequence']?.name || 'Sequence', at: run['end'] })),
    ]
      .filter(({ of }) => !of['uid'])
      .map(({ of, name, at }) => ({ id: of['id'] as string, text: `${name}, ${time(at, 'time')}` })),
  );
}
