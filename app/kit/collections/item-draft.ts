import { type Signal, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { byIndex, lastPlace } from '#domain/collections';
import type { Data } from '#domain/documents';
import { pageQuery } from '../../core/address';
import { live } from '../../core/live';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { type Draft, type DraftOptions, draft } from '../draft';
import type { Any, FieldRow } from '../field-rows';
import type { CollectionPages } from './collection-pages';
import type { Stored } from './row-actions';

/** In the place of a collection's id: one that doesn't exist yet. */
const another = '+';

type ChoiceRow<I extends Data> = Extract<FieldRow<I>, { control: 'choice' }>;

interface ItemDraft<I extends Data> extends Draft<I> {
  /** Where staff choose the item's collection. For a new item they can name a new one, which is made with it or not at all. */
  readonly collectionRow: ChoiceRow<I>;
  /** The collection that holds the item by now, or will hold a new one. */
  readonly itsCollection: Signal<Data | undefined>;
  /** The page of the item's collection, where its editor leads back to. */
  readonly listRoute: Signal<string>;
}

/** The draft of an item's editor. A new item belongs to the collection from which its editor was opened. */
export function itemDraft<I extends Data>(
  { belongsTo, collections, items, managerRoute, newCollection, queryParams }: CollectionPages<Any, Any>,
  options: Omit<DraftOptions<I>, 'collection'>,
): ItemDraft<I> {
  const database = inject(DATABASE);
  const overlays = inject(Overlays);
  const router = inject(Router);
  const query = pageQuery();
  const opener = () => query.get('collectionId');
  const stored = live(() => database.collection<Stored>(collections.path), []);
  const named = signal<Stored | null>(null);

  const item = draft<I>({
    ...options,
    collection: items.path,
    fresh: () => ({ ...options.fresh(), [belongsTo]: opener() }),
    made: async (record) => ({ index: lastPlace(), ...(await options.made?.(record)) }) as unknown as Partial<I>,
    alongside(batch, id) {
      const collection = named();
      if (collection && item.record()[belongsTo] === collection.id) batch.set(`${collections.path}/${collection.id}`, collection);
      options.alongside?.(batch, id);
    },
  });

  const name = async () => {
    const { data, role } = await overlays.ask({
      header: 'New collection',
      inputs: [{ name: 'name', placeholder: 'name' }],
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'OK', role: 'set' },
      ],
    });
    const typed = data?.values['name']?.trim();
    if (role !== 'set' || !typed) return;
    named.set({ ...newCollection(), id: database.newId(), index: lastPlace(), [collections.name]: typed });
    item.record.update((record) => ({ ...record, [belongsTo]: named()!.id }));
  };

  const row: FieldRow = {
    label: 'Collection',
    key: belongsTo,
    control: 'choice',
    choices() {
      if (stored.loading()) return null;
      const known = stored().toSorted(byIndex);
      const own = known.some(({ id }) => id === named()?.id) ? null : named();
      const choices = [...known, ...(own ? [own] : [])].map((one) => ({ value: one.id, label: one[collections.name] || 'unnamed' }));
      return item.state() === 'new' ? [...choices, { value: another, label: 'New collection' }] : choices;
    },
    also({ [belongsTo]: chosen }) {
      if (chosen !== another) return {};
      void name();
      return { [belongsTo]: opener() };
    },
  };
  const listRoute = computed(() => {
    const collectionId: string | null = item.record()[belongsTo];
    return router.serializeUrl(router.createUrlTree([managerRoute], { queryParams: { ...queryParams, collectionId } }));
  });
  const itsCollection = computed(() => {
    const { [belongsTo]: id } = item.stored() ?? item.record();
    return [...stored(), named()].find((collection) => collection?.id === id) ?? undefined;
  });
  return { ...item, collectionRow: row as unknown as ChoiceRow<I>, itsCollection, listRoute };
}
