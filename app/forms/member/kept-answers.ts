import { effect, signal, untracked } from '@angular/core';
import { withField } from '#domain/forms/answers';
import type { FormField, FormRecord } from '#domain/forms/form';
import { textOf } from '#domain/encoding';
import { deviceStore } from '../../platform/files/device-store';
import type { Filling } from '../form.service';

type Answers = Record<string, Pick<FormField, 'value' | 'reviewedSatisfied'>>;

const store = deviceStore<Answers>('answers');

/** Whoever signs in finds nothing of others on this device. */
export async function forgetAnswersOfOthers(uid: string): Promise<void> {
  for (const [name] of await store.all()) if (!name.startsWith(`${uid} `)) await store.delete(name);
}

const part = ({ value, reviewedSatisfied }: FormField) => ({ value, reviewedSatisfied });

/** Keeps what somebody has answered, but not yet sent, through whatever happens to the page. */
export function keptAnswers(filling: Filling) {
  const kept = signal<{ name: string; start: Map<string, string> } | null>(null);
  const found = signal(false);

  effect(() => {
    const place = kept();
    const items = filling().form?.items;
    if (!place || !items) return;
    const touched = items.filter((field) => place.start.get(field.id) !== textOf(part(field)));
    if (touched.length) void store.set(place.name, Object.fromEntries(touched.map((field) => [field.id, part(field)])));
    else void store.delete(place.name);
  });

  return {
    /** Whether this form was begun before. */
    found: found.asReadonly(),
    /** From now on answers are kept that differ from those of `form`. Gives back what was kept at this address. */
    async follow(uid: string | null, address: string, form: FormRecord): Promise<void> {
      // What was read anew isn't what somebody typed: until it is known what that was, nothing is kept or forgotten
      kept.set(null);
      const name = `${uid ?? 'guest'} ${address}`;
      const answers = await store.get(name);
      const known = form.items.filter(({ id }) => answers && Object.hasOwn(answers, id));
      for (const { id } of known) filling.update((submission) => withField(submission, id, (field) => ({ ...field, ...answers![id] })));
      found.set(known.length > 0);
      kept.set({ name, start: new Map(form.items.map((field) => [field.id, textOf(part(field))])) });
    },
    /** After it was sent. */
    async forget(): Promise<void> {
      const place = untracked(kept);
      kept.set(null);
      found.set(false);
      if (place) await store.delete(place.name);
    },
  };
}
