import { InjectionToken, type Provider } from '@angular/core';
import type { CollectionFeature } from '#domain/collections';
import type { Data } from '#domain/documents';
import type { AskedBefore, KeepsOwn, MadeForCopy } from '../../core/merge-asset.service';
import type { Help } from '../editor-help.modal';
import type { EditorTab, FieldRow } from '../field-rows';

/**
 * What is special about the pages on which staff keep a feature's collections: the list of them, and the page of one with its
 * items and its settings. Each page only provides it:
 *
 *     @Component({
 *       selector: 'things-manager',
 *       imports: [CollectionEditorPage],
 *       providers: [collectionPages(thingCollections)],
 *       template: `<app-collection-editor-page />`,
 *     })
 *     export class ThingsManager {}
 */
export interface CollectionPages<C extends Data = Data, I extends Data = Data> extends CollectionFeature {
  /** Where Back leads from the list, when nothing else was open before. */
  backTo?: string;
  /** What the addresses of these pages carry besides. */
  queryParams?: Record<string, string>;
  newCollection: () => C;
  /** What the change log calls a collection. */
  changeType: string;
  saved: string;
  /** What duplicating and merging call an item. */
  itemType: string;
  /** Items of some features can't be put in each other's place. */
  merge?: false;
  /** Fields that duplicating and merging don't copy. */
  keeps?: KeepsOwn<I>;
  /** "price and text": what staff read that merging replaces. */
  replaces?: string;
  /** Gives merging what it asks first. Runs while the page is made. */
  asks?: () => AskedBefore<I>;
  /** Gives both what their copy needs from elsewhere. Runs while the page is made. */
  made?: () => MadeForCopy<I>;
  /** Names of items are shown with capital letters, as those of collections are. */
  capitalizesItems?: true;
  /** Items can only be added once the collection has all that it needs. */
  addWhenComplete?: true;
  /** The settings of a collection. */
  tabs: readonly EditorTab<C>[];
  help: { id: string; list: Help; collection: Help };

  /** What stands below the names, and in the header of a collection. */
  collectionLine?: (collection: C) => string;
  itemLine?: (item: I, place: number, collection: C) => string;
  /** Items that are struck through: no longer offered to members. */
  struck?: (item: I) => boolean;
  badge?: (collection: C) => string;
  /** Where members see a collection, if that isn't its own address. Null while there is nothing to see. */
  memberRoute?: (collection: C, items: readonly I[]) => string | null;
}

export const COLLECTION_PAGES = new InjectionToken<CollectionPages>('collection pages');

export const collectionPages = <C extends Data, I extends Data>(pages: CollectionPages<C, I>): Provider => ({
  provide: COLLECTION_PAGES,
  useValue: pages,
});

/** What most collections say of themselves. */
export const aboutRows = <C extends Data>({ name = 'name', label = 'Name', picture = 'photo' }) =>
  [
    { key: name, label, control: 'text', required: true },
    { key: 'description', label: 'Description', control: 'textarea' },
    { key: picture, label: 'Image', control: 'image' },
    { key: 'icon', label: 'Icon', control: 'icon' },
  ] as unknown as readonly FieldRow<C>[];
