import { computed, effect, inject, linkedSignal, signal, untracked } from '@angular/core';
import { type CheckoutSettings, checkoutSettingsPath } from '#domain/checkout';
import { type DiscountCode, changedDiscount, newDiscountCode } from '#domain/discounts';
import type { Data } from '#domain/documents';
import { copy, textOf } from '#domain/encoding';
import { keepTyped } from '../../core/keep-typed';
import { live } from '../../core/live';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { askBeforeLeaving } from '../../core/unsaved';
import type { Draft, DraftState } from '../../kit/draft';
import { arrive, complete, edits } from '../../kit/edits';
import { DATABASE } from '../../platform/hosts';
import { DiscountCodesService } from '../discount-codes.service';

/**
 * A working copy of one discount code. The address names its place in the list; once it has been read there, it is found again
 * by all that it holds, whatever others do with the list.
 */
export function codeDraft(dcid: string | null): Draft<DiscountCode> {
  const service = inject(DiscountCodesService);
  const database = inject(DATABASE);
  const feedback = inject(UiFeedbackService);

  const settings = live(() => database.doc<CheckoutSettings>(checkoutSettingsPath));
  const codes = computed(() => settings()?.discountCodes ?? []);
  const place = signal(dcid === 'add' ? null : dcid);
  const record = signal(newDiscountCode());

  /** The code as it was read, then as it was sent each time. The list holds one of them, since an answer may be late or get lost. */
  const versions = signal<readonly DiscountCode[]>([]);
  const there = computed(() => versions().findLast((version) => codes().some((code) => textOf(code) === textOf(version))) ?? null);
  const wasThere = linkedSignal<boolean, boolean>({ source: () => !!there(), computation: (now, before) => now || !!before?.value });
  const stored = computed(() => there() ?? versions().at(-1) ?? null);
  const changed = computed(() => edits(stored() ? complete(stored()!, newDiscountCode()) : newDiscountCode(), record()) !== null);

  effect(() => {
    const found = place() === null ? undefined : codes()[Number(place())];
    if (!found || untracked(versions).length) return;
    versions.set([found]);
    record.set(copy(complete(found, newDiscountCode())));
  });

  /** The list before, as long as this code was in it. Changes arrive one by one, so what somebody else made of the code can be told. */
  let known: { codes: readonly DiscountCode[]; code: DiscountCode } | null = null;
  effect(() => {
    const [list, code, before] = [codes(), there(), known];
    known = code && { codes: list, code };
    const theirs = !code && before && changedDiscount(before.codes, before.code, list);
    if (!theirs) return;
    const [read, stored] = [complete(before.code, newDiscountCode()), complete(theirs, newDiscountCode())];
    record.update((now) => arrive({ read, now, sent: null }, copy(stored)).now);
    versions.update((all) => [...all, theirs]);
  });

  const state = computed<DraftState>(() => {
    if (place() === null) return 'new';
    if (versions().length) return !wasThere() || there() ? 'ready' : 'deleted';
    return settings.error() ? 'failed' : settings.loading() ? 'loading' : 'missing';
  });

  /** Puts it in the place of whichever version is there; null when none is. */
  const replace = async (now: DiscountCode | null) => {
    const before = versions();
    if (now) versions.set([...before, now]);
    for (const version of before.toReversed()) {
      const list = await service.change(version, now);
      if (list) return list;
    }
    return null;
  };

  /** What was stored last, which may not have come back yet. */
  const sent = signal<string | null>(null);
  const noteTyped = keepTyped<DiscountCode & Data>(
    // It has no id: it is found again by what it was when it was read
    computed(() => (place() === null ? 'discount code' : stored() && `discount code ${textOf(stored())}`)),
    () => (changed() && textOf(record()) !== sent() ? { ...record() } : null),
    (kept) => {
      if (changed()) return;
      record.set(kept);
      if (changed()) void feedback.typedBefore('saved');
    },
  );

  let saved = async () => false;
  const its: Draft<DiscountCode> = {
    record,
    stored,
    id: place.asReadonly(),
    path: computed(() => place() && checkoutSettingsPath),
    state,
    error: settings.error,
    changed,

    async add() {
      const added = copy(record());
      const list = (await replace(added)) ?? (await service.change(null, added))!;
      const id = `${list.findLastIndex((code) => textOf(code) === textOf(added))}`;
      place.set(id);
      noteTyped();
      return id;
    },

    async save() {
      const isGone = state() === 'deleted';
      if (!isGone && !changed()) return;
      const now = copy(record());
      if (!(await replace(now))) {
        if (!isGone) throw new Error('Somebody else has changed or deleted this code meanwhile.');
        await service.change(null, now);
      }
      sent.set(textOf(now));
      noteTyped();
    },

    discard() {
      record.set(copy(stored() ? complete(stored()!, newDiscountCode()) : newDiscountCode()));
      noteTyped();
    },
    savedBy: (save) => void (saved = save),

    async delete() {
      await replace(null);
      place.set(null);
      versions.set([]);
      record.set(newDiscountCode());
      noteTyped();
    },
  };
  askBeforeLeaving({ changed, save: () => saved(), discard: its.discard });
  return its;
}
