import { chosenOptions } from '#domain/cart';
import type { Data } from '#domain/documents';
import type { CartLineRecord, OrderRecord } from '#domain/orders';
import { type ProductRecord, Stock, isForSale, productsPath } from '#domain/products';
import type { Documents, Guarded } from '../business.ts';
import { find } from '../documents/find.ts';

type Reader = Pick<Documents, 'read'>;
export type SoldLine = Pick<CartLineRecord, 'product' | 'quantity'>;

/** The copy in a cart is older. */
const stored = (documents: Reader, { product }: SoldLine) => find(documents, productsPath, product?.id) as ProductRecord | null;

const optionsOf = ({ product }: SoldLine): string[] =>
  // what is sold at the till names the others, too
  chosenOptions(product).flatMap(({ id, active }) => (active === false ? [] : (id ?? [])));

/** Takes a line from what a location has for somebody, or tells that it can't be sold. What others are paying for has gone. */
export function seller(documents: Reader, locationId: string | null, groups: readonly string[], others: readonly Data[]) {
  const stock = new Stock(locationId);
  const viewer = { platforms: [], signedIn: true, locationId, groups };
  const take = (line: SoldLine, allows: (product: ProductRecord) => boolean) => {
    const product = stored(documents, line);
    if (!product || !allows(product)) return false;
    stock.take(product, optionsOf(line), line.quantity);
    return true;
  };
  for (const { location, cart } of others as OrderRecord[]) if (location === locationId) for (const line of cart) take(line, () => true);
  return (line: SoldLine) =>
    take(
      line,
      // on which device the app runs is the page's matter
      (product) => isForSale({ ...product, platforms: null }, viewer) && !stock.isShort(product, optionsOf(line), line.quantity),
    );
}

type Counting = (documents: Reader, change: Guarded, locationId: string | null, lines: readonly SoldLine[]) => void;

/** Counts down what has been sold. */
export const takeStock: Counting = (...sale) => count(1, ...sale);

/** Counts up again what nobody gets after all. */
export const putBack: Counting = (...sale) => count(-1, ...sale);

function count(times: 1 | -1, documents: Reader, { write }: Guarded, locationId: string | null, lines: readonly SoldLine[]) {
  const stock = new Stock(locationId);
  const products = new Map<string, ProductRecord>();
  for (const line of lines) {
    const product = stored(documents, line);
    if (!product?.inventoryTrackers?.length || !(line.quantity > 0)) continue;
    products.set(product.id, product);
    stock.take(product, optionsOf(line), times * line.quantity);
  }
  for (const [id, product] of products) {
    write({ type: 'update', path: `${productsPath}/${id}`, changes: [['inventoryTrackers', stock.trackers(product)]] });
  }
}
