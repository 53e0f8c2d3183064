/** Reads names of folders and files, such as "Yoga$20", for quick import. */

import { type ProductOptionRecord, newProductOption } from '../products.ts';

/** One file of a folder that somebody picked on their computer. Its place there says what becomes of it. */
export interface QuickFolderFile {
  name: string;
  /** "image/png" and the like. */
  type: string;
  /** From the picked folder on, as "Content/Yoga$20/01Welcome/hello.txt". */
  webkitRelativePath: string;
  /** What a picture or a video holds, as a data URL. */
  url?: string;
  /** What a text holds. */
  text?: string;
}

type FolderFile = Pick<QuickFolderFile, 'webkitRelativePath'>;

const part = (path: string, at: number) => path.split('/')[at] ?? '';
const distinct = (names: readonly string[]) => [...new Set(names)];
/** Null where a text begins with none. */
const numberIn = (text: string | undefined) => {
  const number = Number.parseFloat(text ?? '');
  return Number.isFinite(number) ? number : null;
};

// Pages: folder, entry, files

const contentPath = ({ webkitRelativePath }: FolderFile) => webkitRelativePath.replace(/\.(png|jpeg|mp4|rtf|txt)/g, '');
export const fetchContentCollectionName = (file: FolderFile) => part(contentPath(file), 1);
export const fetchContentName = (file: FolderFile) => part(contentPath(file), 2);
export const fetchContentIndex = (file: FolderFile) => numberIn(fetchContentName(file).slice(0, 3));
export const fetchContentNameWithoutIndex = (file: FolderFile) => fetchContentName(file).slice(2);

export const returnContainers = (files: readonly FolderFile[]) => distinct(files.map(fetchContentCollectionName)).map((name) => ({ name }));

/** The first file of each entry. Those without a number come last. */
export const returnContentByContentContainer = <F extends FolderFile>(files: readonly F[], folder: string): F[] => {
  const own = files.filter((file) => fetchContentCollectionName(file) === folder);
  const entries = distinct(own.map(fetchContentName)).map((name) => own.find((file) => fetchContentName(file) === name)!);
  return entries.sort((a, b) => (fetchContentIndex(a) ?? Infinity) - (fetchContentIndex(b) ?? Infinity) || 0);
};

export const returnMediaByContent = <F extends FolderFile>(files: readonly F[], entry: string, folder: string): F[] =>
  files.filter((file) => fetchContentCollectionName(file) === folder && fetchContentName(file) === entry);

export const returnHydratedContainers = <F extends FolderFile>(files: readonly F[]) =>
  returnContainers(files).map(({ name }) => ({ name, content: returnContentByContentContainer(files, name) }));

/** What a folder's name says about money: "Yoga$20" is bought once, "Yoga$15-month" is subscribed to. */
interface ContainerPaymentConfig {
  applicable: boolean;
  containerName: string;
  productPrice: number | null;
  subscribablePrice: number | null;
  subscribableInterval: string | null;
}

const wholeNumber = (text: string | undefined) => {
  const number = Number.parseInt(text ?? '', 10);
  return Number.isNaN(number) ? null : number;
};

export function returnContainerPaymentConfig(folder: string): ContainerPaymentConfig {
  const [containerName = '', price] = folder.split('$');
  const [amount, interval] = price?.split('-') ?? [];
  const isRecurring = interval !== undefined;
  return {
    applicable: folder.includes('$'),
    containerName,
    productPrice: isRecurring ? null : wholeNumber(amount),
    subscribablePrice: isRecurring ? wholeNumber(amount) : null,
    subscribableInterval: isRecurring ? interval : null,
  };
}

/** Nobody can subscribe to a folder by the "$15-fortnight" in its name. */
export const withWrongInterval = (files: readonly FolderFile[]): string[] =>
  returnContainers(files)
    .map(({ name }) => name)
    .filter((name) => {
      const { subscribablePrice, subscribableInterval } = returnContainerPaymentConfig(name);
      return subscribablePrice && !['day', 'week', 'month', 'year'].includes(subscribableInterval!);
    });

// Products: folder, one picture each, as "Tee$25_Small(Size)$0_Large(Size)$5.png"

const productParts = ({ webkitRelativePath }: FolderFile) =>
  part(webkitRelativePath.replace('.png', '').replace('.jpeg', ''), 2).split('_');
const fetchCollectionName = ({ webkitRelativePath }: FolderFile) => part(webkitRelativePath.replace('.png', '').replace('.jpeg', ''), 1);
export const fetchProductName = (file: FolderFile) => productParts(file)[0]!.split('$')[0]!;
export const fetchProductBasePrice = (file: FolderFile) => numberIn(productParts(file)[0]!.split('$')[1]);

export const returnProductsByCollection = <F extends FolderFile>(files: readonly F[], folder: string): F[] =>
  files.filter((file) => fetchCollectionName(file) === folder);

export const returnCollections = (files: readonly QuickFolderFile[]) =>
  distinct(files.map(fetchCollectionName)).map((name) => ({ name, image: returnProductsByCollection(files, name)[0]!.url }));

export const returnHydratedCollections = (files: readonly QuickFolderFile[]) =>
  returnCollections(files).map((collection) => ({ ...collection, products: returnProductsByCollection(files, collection.name) }));

export const fetchOptions = (file: FolderFile, newId: () => string): ProductOptionRecord[] =>
  productParts(file)
    .slice(1)
    .map((text) => {
      const [label = '', price] = text.split('$');
      const [name = '', category] = label.split('(');
      const group = fetchProductName(file);
      return {
        ...newProductOption(),
        id: newId(),
        name,
        category: category?.slice(0, -1) ?? group,
        categoryGroup: group,
        price: numberIn(price) ?? 0,
      };
    });
