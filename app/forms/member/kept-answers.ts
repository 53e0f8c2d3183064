import { type WritableSignal, computed, effect, signal, untracked } from '@angular/core';
import { withField } from '#domain/forms/answers';
import type { FormField, FormRecord } from '#domain/forms/form';
import { textOf } from '#domain/encoding';
import { deviceStore } from '../../platform/files/device-store';
import { tabStore } from '../../platform/files/tab-store';
import type { Filling } from '../form.service';

type Answers = Record<string, Pick<FormField, 'value' | 'reviewedSatisfied'>>;

const store = deviceStore<Answers>('answers');

/** Of a guest, by the form's address. Others may use the device after them, so it has none of this. */
const guests = tabStore<Answers>('guest-answers');

/** Nobody finds anything of others on this device. Members' own answers wait until somebody else signs in. */
export async function forgetAnswersOfOthers(uid: string | null): Promise<void> {
  for (const [name] of await store.all()) {
    if (name.startsWith('guest ') || (uid && !name.startsWith(`${uid} `))) await store.delete(name);
  }
}

/** Whether somebody who is at `url` has given up what they began at `address`. On the sign page they may be about to come back. */
export const hasLeft = (address: string, url: string) => url !== address && !/^\/sign(in|up)?\b/.test(url);

/** For a guest who has opened another page. Who has signed in on the way there (`uid`) finds theirs when they come back to the form. */
export async function forgetAnswersElsewhere(url: string, uid: string | null): Promise<void> {
  for (const [address, answers] of await guests.all()) {
    if (!hasLeft(address, url)) continue;
    const name = `${uid} ${address}`;
    if (uid && !(await store.get(name))) await store.set(name, answers);
    await guests.delete(address);
  }
}

const part = ({ value, reviewedSatisfied }: FormField) => ({ value, reviewedSatisfied });

/** No field has it. Under it stands the id with which the answers were sent, if they were. */
const ownName = '';

/** Keeps what somebody has answered, but not yet sent, through whatever happens to the page. */
export function keptAnswers(filling: Filling, sentAs: WritableSignal<string | null>) {
  const kept = signal<{ uid: string | null; address: string; start: Map<string, string> } | null>(null);
  const found = signal(false);

  const typed = computed<Answers | null>(() => {
    const place = kept();
    const touched = filling().form?.items.filter((field) => place && place.start.get(field.id) !== textOf(part(field))) ?? [];
    const answers = Object.fromEntries(touched.map((field) => [field.id, part(field)]));
    if (!touched.length) return null;
    return sentAs() ? { ...answers, [ownName]: { value: sentAs(), reviewedSatisfied: null } } : answers;
  });
  effect(() => {
    const place = kept();
    if (place && filling().form) void keep(place, typed());
  });

  const keep = async ({ uid, address }: { uid: string | null; address: string }, answers: Answers | null) => {
    const [place, name] = uid ? [store, `${uid} ${address}`] : [guests, address];
    await (answers ? place.set(name, answers) : place.delete(name));
  };

  return {
    /** Whether this form was begun before. */
    found: found.asReadonly(),
    /** Whether something was typed since, and not sent. */
    wait: () => !!typed(),
    /**
     * Begins a form, and puts in again what was kept at this address or is typed there now, in one go: nobody sends the form without it.
     * From then on answers are kept that differ from those of the form that `begin` gives back.
     */
    async follow(uid: string | null, address: string, begin: () => FormRecord | null | undefined): Promise<void> {
      // Also what somebody typed before they signed in
      const stored = (await guests.get(address)) ?? (uid ? await store.get(`${uid} ${address}`) : undefined);
      const place = untracked(kept);
      const isSame = place?.address === address && (!place.uid || place.uid === uid);
      const answers = (isSame && untracked(typed)) || stored;
      const form = begin();
      if (!form) return;
      const known = form.items.filter(({ id }) => answers && Object.hasOwn(answers, id));
      for (const { id } of known) filling.update((submission) => withField(submission, id, (field) => ({ ...field, ...answers![id] })));
      found.set(known.length > 0);
      if (known.length && answers![ownName]) sentAs.set(answers![ownName].value as string);
      kept.set({ uid, address, start: new Map(form.items.map((field) => [field.id, textOf(part(field))])) });
      if (uid) await guests.delete(address);
    },
    /** After it was sent. */
    async forget(): Promise<void> {
      const place = untracked(kept);
      kept.set(null);
      found.set(false);
      if (place) await keep(place, null);
    },
  };
}
