import { Signal, WritableSignal, computed, effect, inject, linkedSignal, untracked } from '@angular/core';
import { type Data, DocumentError } from '#domain/documents';
import { withElementIds } from '#domain/element-ids';
import { weekLists } from '#domain/opening-hours';
import { secretIsSet } from '#domain/secrets';
import { copy } from '#domain/encoding';
import { threeWayMerge } from '#domain/merge';
import { AnalyticsService } from '../core/analytics.service';
import { keepTyped } from '../core/keep-typed';
import { live, openings } from '../core/live';
import { hold, mayBeElsewhere } from '../core/other-tabs';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { type Unsaved, askBeforeLeaving } from '../core/unsaved';
import type { Batch, Database } from '../platform/documents/database';
import { DATABASE } from '../platform/hosts';
import { arrive, complete, edits, filled } from './edits';

export interface DraftOptions<T extends Data> {
  /** The collection that holds the record; a function where an input tells whose it is. Null until that is known. */
  collection: string | (() => string | null);
  /** Another one than the business's own. */
  database?: Database;
  /** The record's id; null or "add" for a new one. */
  id: () => string | null | undefined;
  /**
   * A new record. What isn't known yet is empty, and joins it once the signals that this reads have it. It also tells which fields
   * there are: those that a stored one lacks are empty.
   */
  fresh: () => T;
  /** What the change log calls this kind of record. Without it nothing is logged, as of what members keep. */
  changeType?: string;
  /** What it calls an edit, where older entries have another name for it. */
  editType?: string;
  /** And its operation. */
  editOperation?: string;
  /** The record as the history keeps it, without what the backend works out by itself. */
  logged?: (record: T) => T;
  /** A key that people store and never read. The draft forgets what was typed once that is stored, and the history never has it. */
  secret?: keyof T & string;
  /** Records whose key staff may read. The history never has it all the same. */
  isReadable?: (record: T) => boolean;
  /** Elements of its lists have no `id`. They get one from `newElementId()`, to merge edits by several people. */
  elementIds?: boolean;
  /**
   * The record is a page of settings, which is there from the start, and others edit further fields of it. This draft has
   * those that `fresh` names, and touches no others. The first save makes the document if there is none.
   */
  settings?: boolean;
  /**
   * Runs before a new record is stored, for example to make a product at the card provider, and returns fields for it. A retry has the
   * same id.
   */
  made?: (record: T) => Promise<Partial<T>>;
  /** What belongs to a new record, and is written with it or not at all. */
  alongside?: (batch: Batch, id: string) => void;
}

/** What this device keeps of a draft, should the app be closed on it. */
interface Typed extends Data {
  read: Data;
  now: Data;
  /** Who adds it again, because the answer to the first time was lost, has it once. */
  newId: string;
  /** Whether somebody has tried to add it. Until then the id is nobody's, as further tabs may add records of their own. */
  isTried?: boolean;
}

/** "new" until it is added; "missing" when no record has this id; "deleted" when somebody else deleted it meanwhile. */
export type DraftState = 'loading' | 'new' | 'ready' | 'missing' | 'deleted' | 'failed';

export interface Draft<T extends Data = Data> {
  /** Nobody deletes it, and its history is that of the whole document. */
  readonly settings?: boolean;
  /** Whether the history has what becomes of it. */
  readonly tracked?: boolean;
  /** The working copy. Forms are made over it: `form(draft.record)`. */
  readonly record: WritableSignal<T>;
  /** What is stored by now, as it is; null for a new record. */
  readonly stored: Signal<T | null>;
  readonly id: Signal<string | null>;
  /** The record's document; null while it is new. */
  readonly path: Signal<string | null>;
  readonly state: Signal<DraftState>;
  /** Why the record can't be read. */
  readonly error: Signal<Error | null>;
  /** Whether there is anything to save. */
  readonly changed: Signal<boolean>;
  /** Writes a new record and gives its id. */
  add(): Promise<string>;
  /** Writes what this person changed, and nothing else that is stored. */
  save(): Promise<void>;
  /** Goes back to what is stored. */
  discard(): void;
  /**
   * What the page's own button does, and says if that isn't "Save". Those who leave with changes are offered the same, and nothing where
   * no page has told. Answers whether it is stored.
   */
  savedBy(save: () => Promise<boolean>, button?: () => string): void;
  delete(): Promise<void>;
}

/** A draft that this device keeps until it is saved. */
export interface KeptDraft<T extends Data> extends Draft<T> {
  /** Whether it has what was typed before the app was closed. */
  readonly goesOn: Signal<boolean>;
  /** What those are asked about who leave. */
  readonly unsaved: Unsaved;
}

const adding = (id: string) => `adding ${id}`;

interface Begun<T> {
  work: object;
  fresh: T;
}

/** A draft of whatever record, for what doesn't look into it. */
export type AnyDraft = Omit<Draft, 'record'>;

/**
 * A working copy of a stored record. Changes by others appear in fields that weren't edited here. Saving does a three-way merge with the
 * stored record. A failed write keeps the edits.
 */
export function draft<T extends Data>(options: DraftOptions<T>): KeptDraft<T> {
  const database = options.database ?? inject(DATABASE);
  const analytics = inject(AnalyticsService);
  const feedback = inject(UiFeedbackService);

  /** The id of the record. Stays the same when the address of a newly added one changes. */
  const work = linkedSignal<string | null, { id: string | null }>({
    source: () => {
      const given = options.id();
      return given && given !== 'add' ? given : null;
    },
    computation: (id, before) => (before?.value.id === id ? before.value : { id }),
  });
  const id = linkedSignal(() => work().id);
  const collection = () => (typeof options.collection === 'string' ? options.collection : options.collection());
  const path = computed(() => (id() && collection() ? `${collection()}/${id()}` : null));
  const document = live(() => (path() ? database.doc<T>(path()!) : null));
  const followed = computed(() => {
    const arrived = document();
    if (!arrived) return arrived;
    const names = options.settings ? Object.keys(fresh()).filter((name) => name in arrived) : null;
    const own = names ? (Object.fromEntries(names.map((name) => [name, arrived[name]])) as T) : arrived;
    return options.elementIds ? withElementIds(own) : own;
  });
  /** What the record begins with. Some of it comes late, as the location of whoever has just opened the app; what is there stays. */
  const fresh = linkedSignal<Begun<T>, T>({
    source: () => ({ work: work(), fresh: options.fresh() }),
    computation: (now, before) => (before?.source.work === now.work ? filled(before.value, now.fresh) : now.fresh),
  }).asReadonly();
  /** The id under which this person has tried to add the record. Each further try has it, too, so that it can't be added twice. */
  const triedAs = linkedSignal<object, string | null>({ source: work, computation: () => null });
  const record = linkedSignal<Begun<T>, T>({
    source: () => ({ work: work(), fresh: fresh() }),
    computation(now, before) {
      if (before?.source.work !== now.work) return copy(now.fresh);
      return untracked(stored) ? before.value : (threeWayMerge(before.source.fresh, before.value, copy(now.fresh), weekLists) as T);
    },
  });
  /** The stored record, as far as this page knows. */
  const stored = linkedSignal<object, T | null>({ source: work, computation: () => null });
  /** What the working copy was made from. */
  const read = computed(() => (stored() ? complete(stored()!, fresh()) : fresh()));
  /** The last save, until it comes back from the database. */
  const sent = linkedSignal<object, T | null>({ source: work, computation: () => null });
  /** Whether the backend has answered that it has it. */
  const isStored = linkedSignal({ source: work, computation: () => false });
  /** What others may have changed since. Once a save is answered that is what was saved, also before it comes back. */
  const known = () => (isStored() && sent()) || read();

  /** A page for adding is made once. Who opens it again wants another record, unless there is something that they haven't stored. */
  const opened = openings();
  effect(() => {
    const isNew = opened() > 1 && !options.settings && [null, undefined, 'add'].includes(untracked(options.id));
    if (isNew && !untracked(changed)) work.set({ id: null });
  });

  effect(() => {
    const arrived = followed();
    if (!arrived) return;
    untracked(() => {
      const whole = copy(complete(arrived, fresh()));
      const before = { read: known(), now: record(), sent: sent() };
      const after = stored() || options.settings ? arrive(before, whole, weekLists) : { now: whole, sent: null };
      record.set(after.now);
      sent.set(after.sent);
      stored.set(arrived);
    });
  });

  const state = computed<DraftState>(() => {
    if (!id()) return options.settings ? 'loading' : 'new';
    if (followed() === null) return options.settings ? 'ready' : stored() ? 'deleted' : 'missing';
    if (stored()) return 'ready';
    return document.error() ? 'failed' : 'loading';
  });
  const changed = computed(() => edits(read(), record()) !== null);
  const goesOn = linkedSignal({ source: work, computation: () => false });

  const track = (operation: string, old: T | null, changed: T | null) => {
    const type = operation === 'edit' ? (options.editType ?? options.changeType) : options.changeType;
    const name = operation === 'edit' ? (options.editOperation ?? operation) : operation;
    if (type) void analytics.trackChange(type, path()!, name, asLogged(old), asLogged(changed));
  };
  const asLogged = (record: T | null): Data | null => {
    const known = withoutSecret(record);
    return known && options.logged ? options.logged(known) : known;
  };
  const withoutSecret = <R extends Data>(record: R | null): R | null => {
    if (!record || !options.secret) return record;
    const { [options.secret]: _secret, ...rest } = record;
    return rest as R;
  };
  /** The record as it will come back. */
  const asShown = (written: T): T => {
    const { secret, isReadable } = options;
    return secret && written[secret] && !isReadable?.(written) ? { ...written, [secret]: secretIsSet } : written;
  };

  /** Whoever has pressed the button may go, however slow the line is. */
  let isUnderWay = false;
  const underWay = async <R>(write: () => Promise<R>): Promise<R> => {
    isUnderWay = true;
    return write().finally(() => (isUnderWay = false));
  };
  let own: { save(): Promise<boolean>; button(): string } | null = null;
  const waits = () => edits(known(), record()) !== null;
  const its: KeptDraft<T> = {
    settings: options.settings,
    tracked: !!options.changeType,
    record,
    stored: stored.asReadonly(),
    id: id.asReadonly(),
    path,
    state,
    error: document.error,
    changed,
    goesOn: goesOn.asReadonly(),

    add: () =>
      underWay(async () => {
        await tried;
        const working = work();
        const newId = triedAs() ?? database.newId();
        triedAs.set(newId);
        hold(adding(newId));
        // Whatever becomes of the answer or the page
        await noteTyped();
        const whole = copy({ ...record(), id: newId });
        const made = await options.made?.(whole);
        const added = { ...whole, ...made };
        const batch = database.batch().set(`${collection()}/${added.id}`, added);
        options.alongside?.(batch, added.id);
        await batch.commit();
        record.update((edited) => ({ ...edited, ...made, id: added.id }));
        stored.set(added);
        working.id = added.id;
        id.set(added.id);
        triedAs.set(null);
        noteTyped();
        track('add', null, added);
        return added.id;
      }),

    save: () =>
      underWay(async () => {
        const before = stored();
        if (!path() || !['ready', 'deleted'].includes(state())) throw new Error('There is no record to save.');
        const after = copy(record());
        const changes = edits(known(), after);
        const target = database.doc(path()!);
        const isGone = followed() === null;
        if (!isGone && !changes) return;
        sent.set(asShown(after));
        isStored.set(false);
        try {
          // Others may have stored a secret since.
          const whole = options.secret && !after[options.secret] ? withoutSecret(after)! : after;
          await (isGone ? target.merge(whole) : target.edit(changes!.read, changes!.now, weekLists));
        } catch (error) {
          // Offline, it is unknown whether it was saved: the record will tell.
          if (!(error instanceof DocumentError && error.code === 'offline')) sent.set(null);
          throw error;
        }
        isStored.set(true);
        const { secret } = options;
        if (secret)
          record.update((edited) => (edited[secret] === after[secret] ? { ...edited, [secret]: asShown(after)[secret] } : edited));
        noteTyped();
        track('edit', before, after);
      }),

    discard() {
      record.set(copy(known()));
      noteTyped();
    },
    savedBy: (save, button = () => 'Save') => void (own = { save, button }),

    async delete() {
      const before = stored();
      if (!path() || !before) throw new Error('There is no record to delete.');
      const batch = database.batch().delete(path()!);
      if (options.changeType) analytics.noteChange(batch, options.changeType, path()!, 'delete', asLogged(before), null);
      await batch.commit();
      id.set(null);
      stored.set(null);
      record.set(copy(fresh()));
    },
    unsaved: {
      changed: waits,
      isUnderWay: () => isUnderWay,
      save: async () => !!(await own?.save()),
      button: () => own && own.button(),
      discard: () => its.discard(),
    },
  };
  let tried: Promise<void> | null = null;
  /** A tab that is still open goes on with its own try. */
  const tryAgain = async (newId: string) => {
    const its = work();
    if (!(await mayBeElsewhere(adding(newId))) && work() === its) triedAs.update((own) => own ?? newId);
  };
  /** The app may have been closed before the answer came: then nobody adds it again, or sends it to everybody once more. */
  const hasArrived = async ({ newId, read, now }: Typed): Promise<boolean> => {
    const its = work();
    const typed = edits(read, now)?.now ?? {};
    const isIn = (record: Data) => !edits(typed, Object.fromEntries(Object.keys(typed).map((key) => [key, record[key]])));
    const added = await database.doc<T>(`${collection()}/${newId}`).get();
    if (!added || !isIn(added) || !isIn(record()) || isUnderWay || work() !== its) return false;
    work.set({ id: null });
    // Who reads this and opens the page again finds it no more: the next record would take its place
    await noteTyped();
    await feedback.presentToast('What you have typed before has arrived. You find it in the list.', 4000);
    return true;
  };
  const tellOf = async (kept: Typed) => {
    const isThere = kept.isTried && (await hasArrived(kept).catch(() => false));
    if (!isThere && changed() && !isUnderWay) await feedback.typedBefore('saved');
  };
  const place = computed(() => {
    if (state() !== 'new' && state() !== 'ready') return null;
    const fields = options.settings ? ` ${Object.keys(fresh()).join()}` : '';
    return collection() && `${collection()}/${id() ?? 'add'}${fields}`;
  });
  const noteTyped = keepTyped<Typed>(
    place,
    () =>
      waits()
        ? {
            read: withoutSecret<Data>(read())!,
            now: withoutSecret<Data>(record())!,
            newId: triedAs() ?? database.newId(),
            isTried: !!triedAs(),
          }
        : null,
    (kept) => {
      if (changed()) return;
      if (kept.isTried) tried = tryAgain(kept.newId);
      record.set(threeWayMerge(kept.read, kept.now, copy(read()), weekLists) as T);
      goesOn.set(changed());
      void tellOf(kept);
    },
  );
  askBeforeLeaving(its.unsaved);
  return its;
}
