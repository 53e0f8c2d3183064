/** Makes products from a folder of pictures. */

import { type Data, newId } from '../documents.ts';
import { newMedia } from '../media.ts';
import { features } from '../collections.ts';
import { newProduct, newProductCollection, productOptionsPath } from '../products.ts';
import {
  type QuickFolderFile,
  fetchOptions,
  fetchProductBasePrice,
  fetchProductName,
  returnProductsByCollection,
} from './quick-folders.ts';

/** What a folder of pictures becomes, by path. The pictures are stored by then, and have their address in `url`. */
export function quickProducts(folder: string, files: readonly QuickFolderFile[]): Record<string, Data> {
  const pictures = returnProductsByCollection(files, folder);
  const collection = { ...newProductCollection(), name: folder, photo: pictures[0]?.url ?? null };
  const records: [path: string, record: Data][] = [[`${features.products.collections.path}/${collection.id}`, collection]];
  for (const [index, picture] of pictures.entries()) {
    const [title, price, options] = [fetchProductName(picture), fetchProductBasePrice(picture), fetchOptions(picture, newId)];
    const media = newMedia({ url: picture.url, title, group: folder });
    const product = {
      ...newProduct(),
      id: newId(),
      collection: collection.id,
      collectionName: folder,
      title,
      index,
      // without a price it can't be bought
      ...(price === null ? { type: 'display' } : { price, basePrice: price }),
      options: options.map(({ id }) => id),
      imageUrls: [picture.url],
    };
    records.push([`media/${media.id}`, media], ...options.map((option): [string, Data] => [`${productOptionsPath}/${option.id}`, option]), [
      `${features.products.items.path}/${product.id}`,
      product,
    ]);
  }
  return Object.fromEntries(records);
}
