/*
 * Describes product collections to the general collection pages: their texts, tabs and help, and
 * how a product is treated when it is copied or moved. It builds on the product entry of features,
 * and the keys below the spread override those of that entry.
 */
import { features } from '#domain/collections';
import { type ProductCollectionRecord, type ProductRecord, newProductCollection, trackersOfCopy } from '#domain/products';
import { collectionHelp } from '../../kit/collections/collection-help';
import { type CollectionPages, aboutRows } from '../../kit/collections/collection-pages';
import { restrictLines } from '../../kit/restrict-tab.component';

export const productCollections: CollectionPages<ProductCollectionRecord, ProductRecord> = {
  ...features.products,
  newCollection: newProductCollection,
  changeType: 'product',
  saved: 'Saved collection',
  itemType: 'product',
  // Works out the trackers from the product, its target and whether it moves, instead of passing
  // them on unchanged.
  keeps: (product, target, moves) => ({ inventoryTrackers: trackersOfCopy(product, target, moves) }),
  replaces: 'price, text and pictures',
  capitalizesItems: true,
  tabs: [
    { value: 'details', label: 'Details', rows: aboutRows<ProductCollectionRecord>({}) },
    { value: 'restrict', label: 'Restrictions', restrict: restrictLines },
  ],
  help: collectionHelp('product', 'products'),
};
