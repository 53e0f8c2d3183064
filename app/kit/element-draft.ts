import { type Injector, type Signal, type WritableSignal, computed, linkedSignal, signal, untracked } from '@angular/core';
import { type FieldTree, form, validate } from '@angular/forms/signals';
import { type Data, newId } from '#domain/documents';
import { hasElementId } from '#domain/element-ids';
import { complete, edits } from './edits';
import { type ElementKind, rulesOf } from './field-rows';

type List = readonly Data[] | null;

/** An element of a list while it is edited. Changes go into the list at once; a new element joins it by `add`. */
export interface ElementDraft<E extends Data = Data> {
  readonly kind: ElementKind<E>;
  readonly record: WritableSignal<E>;
  readonly form: FieldTree<E>;
  readonly isNew: boolean;
  /** A new one has something in it, and hasn't joined the list. */
  readonly waits: Signal<boolean>;
  /** Gives a new one what somebody typed into another one, perhaps in another tab. It stays an element of its own. */
  fill(typed: Data): void;
  /** Somebody else has removed it. Editing it brings it back. */
  readonly gone: Signal<boolean>;
  /** Others can join in its place, as a series made from it. */
  add(others?: readonly E[]): void;
  /** Forgets a new one. */
  drop(): void;
  /** Call when editing ends. */
  tidy(): void;
  delete(): void;
}

/** New elements as they can join a list. An id that is taken there, or by one before them, is another one's. */
export function withOwnIds<E extends Data>(list: List, added: readonly E[]): E[] {
  const taken = new Set((list ?? []).map(({ id }) => id as unknown));
  return added.map((one) => {
    const own = one['id'] != null && taken.has(one['id']) ? { ...one, id: newId() } : one;
    taken.add(own['id']);
    return own;
  });
}

/** Marks the edited element, so that it is found after it has moved. Never stored. */
const mark = Symbol('edited');

/** `element` is null for a new one. The injector's end is the end of the form. */
export function elementDraft(kind: ElementKind, list: WritableSignal<List>, element: Data | null, injector: Injector): ElementDraft {
  const its = element ? ((element as { [mark]?: object })[mark] ??= {}) : {};
  const isIt = (other: object) => (other as { [mark]?: object })[mark] === its;
  const found = computed(() => list()?.find(isIt));
  const fresh = kind.fresh();
  const joined = signal(false);
  const tidied = (it: Data) => ({ ...it, ...kind.tidied?.(it, element) });
  const record = element ? listed(found, complete(element, fresh), fresh, put) : signal(fresh);

  function put(changes: Data) {
    list.update((all) => {
      if (all?.some(isIt)) return all.map((other) => (isIt(other) ? { ...other, ...changes } : other));
      return [...(all ?? []), { ...untracked(record), ...changes, [mark]: its }];
    });
  }

  return {
    kind,
    record,
    isNew: !element,
    waits: computed(() => !element && !joined() && edits(fresh, record()) !== null),
    fill: (typed) =>
      record.update((own) => ({ ...typed, ...('id' in own && { id: own['id'] }), ...(hasElementId(own) && { listMark: own.listMark }) })),
    gone: computed(() => !!element && !found()),
    form: form(
      record,
      (path) => {
        rulesOf(kind.rows)(path);
        validate(path, ({ value }) => {
          const message = kind.problem?.(value());
          return message ? { kind: 'element', message } : null;
        });
      },
      { injector },
    ),
    add(others) {
      joined.set(true);
      const added = withOwnIds(untracked(list), (others ?? [record()]).map(tidied));
      list.update((all) => [...(all ?? []), ...added]);
      for (const one of added) kind.afterEdit?.(one, null);
    },
    drop: () => joined.set(true),
    tidy() {
      if (!element || !found() || found() === element) return;
      record.update(tidied);
      kind.afterEdit?.(record(), element);
    },
    delete: () => list.update((all) => (all ?? []).filter((other) => !isIt(other))),
  };
}

/** The element as it stands in the list, with every field that a form needs. Only what is changed is put back. */
function listed(found: Signal<Data | undefined>, start: Data, fresh: Data, put: (changes: Data) => void): WritableSignal<Data> {
  const record = linkedSignal<Data | undefined, Data>({
    source: found,
    computation: (element, before) => (element ? complete(element, fresh) : (before?.value ?? start)),
  });
  const keep = record.set;
  record.set = (value) => {
    const before = untracked(record);
    keep(value);
    put(Object.fromEntries(Object.entries(value).filter(([key, its]) => its !== before[key])));
  };
  record.update = (change) => record.set(change(untracked(record)));
  return record;
}
