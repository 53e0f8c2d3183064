import { Signal, computed, inject, linkedSignal } from '@angular/core';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { askBeforeLeaving } from '../core/unsaved';
import { DATABASE } from '../platform/hosts';
import { type Move, moved } from './reorder-list.component';

export interface Reordering<T> {
  /** The records in the order in which staff have put them. */
  readonly items: Signal<readonly T[]>;
  /** Whether they can be moved at the moment. */
  readonly active: Signal<boolean>;
  readonly changed: Signal<boolean>;
  toggle(): void;
  move(step: Move): void;
  /** Stores every record's position in its `index`, all of them or none. */
  save(): Promise<unknown>;
}

/**
 * Puts the records of a collection in another order. Those that others add or delete meanwhile come and go. Whoever leaves the page before
 * the order is stored is asked.
 */
export function reordering<T extends { id: string }>(
  collection: string | (() => string | null),
  stored: Signal<readonly T[]>,
  database = inject(DATABASE),
): Reordering<T> {
  const feedback = inject(UiFeedbackService);
  const path = computed(() => (typeof collection === 'string' ? collection : collection()));
  const active = linkedSignal({ source: path, computation: () => false });
  const order = linkedSignal<string | null, readonly string[] | null>({ source: path, computation: () => null });

  const items = computed(() => {
    const places = new Map(order()?.map((id, index) => [id, index]));
    return places.size ? stored().toSorted((a, b) => (places.get(a.id) ?? Infinity) - (places.get(b.id) ?? Infinity) || 0) : stored();
  });

  const changed = computed(() => order() !== null);
  const save = async () => {
    const batch = database.batch();
    items().forEach(({ id }, index) => batch.update(`${path()}/${id}`, { index }));
    if (!(await feedback.saved(batch.commit()))) return false;
    active.set(false);
    order.set(null);
    await feedback.presentToast('Reordered', 1000);
    return true;
  };
  askBeforeLeaving({ changed, save, discard: () => order.set(null) });

  return {
    items,
    active,
    changed,
    toggle: () => active.update((on) => !on),
    move(step) {
      const ids = moved(items(), step).map(({ id }) => id);
      order.set(ids.every((id, place) => id === stored()[place]?.id) ? null : ids);
    },
    save,
  };
}
