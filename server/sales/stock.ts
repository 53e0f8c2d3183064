/** Inventory: what is in stock, and counting it down and up. */

import { chosenOptions } from '#domain/cart';
import { features } from '#domain/collections';
import type { Data } from '#domain/documents';
import type { CartLineRecord, OrderRecord } from '#domain/orders';
import { type ProductRecord, Stock, isForSale, productsPath } from '#domain/products';
import type { Documents, Guarded } from '../business.ts';
import { asMet } from '../documents/closed-records.ts';
import { find } from '../documents/find.ts';
import { locationOf } from '../locations/location-of.ts';

type Reader = Pick<Documents, 'read'>;
export type SoldLine = Pick<CartLineRecord, 'product' | 'quantity'>;

/** The product as it is stored. The copy in a cart may be older. */
const stored = (documents: Reader, { product }: SoldLine) => find(documents, productsPath, product?.id) as ProductRecord | null;

const optionsOf = ({ product }: SoldLine): string[] =>
  // lines from the till also list the options that weren't chosen
  chosenOptions(product).flatMap(({ id, active }) => (active === false ? [] : (id ?? [])));

/**
 * Returns a function that takes lines from a location's stock one by one. It returns null for each that is available, else how many the
 * whole sale can have of it. What others are paying for (`others`) is gone.
 */
export function seller(documents: Reader, locationId: string | null, groups: readonly string[], others: readonly Data[]) {
  const [stock, before] = [new Stock(locationId), new Stock(locationId)];
  const viewer = { platforms: [], signedIn: true, locationId, groups };
  for (const line of (others as OrderRecord[]).flatMap(({ location, cart }) => (location === locationId ? cart : []))) {
    const product = stored(documents, line);
    if (product) for (const one of [stock, before]) one.take(product, optionsOf(line), line.quantity);
  }
  return (line: SoldLine): number | null => {
    const product = stored(documents, line);
    // whether it is sold on this device is checked by the page only
    if (!product || !isForSale({ ...asMet(documents, features.products, product, groups), platforms: null }, viewer)) return 0;
    const options = optionsOf(line);
    if (stock.isShort(product, options, line.quantity)) return Math.max(0, before.available(product, options));
    stock.take(product, options, line.quantity);
    return null;
  };
}

/** Takes sold lines from the stock. Returns what their order has to note for `putBack`. */
export function takeStock(documents: Reader, change: Guarded, locationId: string | null, lines: readonly SoldLine[]) {
  count(1, documents, change, new Stock(locationId), lines);
  return { stockTaken: true, countedByPart: true };
}

/** Puts back into the stock what an order has taken. */
export function putBack(documents: Documents, change: Guarded, order: OrderRecord) {
  const stock = new Stock(locationOf(documents, order), { exactly: !order.countedByPart });
  count(-1, documents, change, stock, Array.isArray(order.cart) ? order.cart : []);
}

function count(times: 1 | -1, documents: Reader, { write }: Guarded, stock: Stock, lines: readonly SoldLine[]) {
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
