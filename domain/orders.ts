/** Orders: price, discount, tax and total of their lines. */

import { type DiscountCode, discountOn } from './discounts.ts';
import { copy } from './encoding.ts';
import { exact, payable, percentOf, round, sum, taxIn } from './money.ts';
import type { ProductOptionRecord, ProductRecord } from './products.ts';
import { type AdaptiveShippingRow, type ShippingAddressRecord, type ShippingMethodRecord, shippingPrice } from './shipping.ts';
import type { TypedNames } from './user-records.ts';

/** A product as it was when it went into the cart, with the options that were chosen. See `soldCopy`. */
export interface SoldProduct extends Partial<Omit<ProductRecord, 'options' | 'gst' | 'adaptiveShipping' | 'detailMarkdown'>> {
  id: string;
  title: string;
  /** For one of them, options included. */
  price: number;
  /** Those that were chosen. While nobody has chosen, ids. */
  options?: readonly (Partial<ProductOptionRecord> | string)[];
  /** "inclusive" for a price that holds tax. */
  gst?: string | null;
  adaptiveShipping?: AdaptiveShippingRow[] | null;
}

/** What carts and orders keep of a product: all but the blocks of its page, which may hold whole pictures. */
export const soldCopy = <P extends SoldProduct>(product: P): P => copy({ ...product, detailMarkdown: undefined });

/** `users/{uid}/cart/{id}` */
export interface CartLineRecord {
  /** Null until it is in a cart. */
  id: string | null;
  product: SoldProduct;
  quantity: number;
  /** For all of them, less the discount. */
  price: number;
  /** The reward program that could pay for it. */
  rewardEligible: string | null;
  /** The one that does. */
  rewardActive: string | null;
  discountActive: DiscountCode | null;
  discount: number;
  /** Set when it is ordered. */
  tax: number;
  done: boolean;
}

/** `orders/{id}` and the buyer's own copy. */
export interface OrderRecord {
  id: string;
  uid: string | null;
  /** The buyer, as they were then. */
  firstName?: string | null;
  lastName?: string | null;
  typedNames?: TypedNames | null;
  email?: string | null;
  phone?: string | null;
  photo?: string | null;
  cart: CartLineRecord[];
  /** The name of a step. */
  status: string | null;
  /** What it costs, fees for paying by card included. */
  price: number;
  /** Of the location that sold it, at that time. */
  currency?: string | null;
  time: Date;
  location: string;
  /** `posMode` for what staff have sold at the till. */
  mode?: string | null;
  notes: string | null;
  shippingRequired: boolean;
  shippingPrice: number;
  shippingMethod: ShippingMethodRecord | null;
  shippingAddress: ShippingAddressRecord | null;
  shipped: boolean;
  paid: boolean;
  paidAt: Date | null;
  /** See `wayToPay`. */
  paymentType: string | null;
  /** See `notPaid`. */
  notPaidAfterAll?: boolean;
  paymentIntentId: string | null;
  chargeId: string | null;
  refundedAmount: number;
  /** In the price, that on fees included. */
  taxIncluded: number;
  /** Percent, as it was then. Missing in older orders: see `taxRateOf`. */
  taxRate?: number | null;
  /** For the whole order. */
  discountCode: DiscountCode | null;
  /** What codes and claims took off. In the shop, only what the code for the whole order did. */
  discountApplied?: number | null;
  inappFeesApplied: number | null;
  tipIncluded: number | null;
  /** Whether rewards have paid for some of it. */
  claimsTaken?: boolean;
  activeRewardPrograms?: unknown[];
  /** False once the backend has put it back into the stock. */
  stockTaken?: boolean;
  /** Whether trackers of a part of what was chosen have counted it. They didn't in older orders. */
  countedByPart?: boolean;
  /** What staff said who put it away, where they were asked. */
  handedOut?: boolean | null;
  notifyOn?: string[];
  /** Asks the backend to refuse a new sale of the till's whose points were spent by now. False from then on. */
  onlyIfCovered?: boolean;
  invoiceImage?: string | null;
  invoiceNote?: string | null;
  archived: boolean;
}

type Told = 'id' | 'uid' | 'cart' | 'status' | 'price' | 'time' | 'location' | 'notes' | 'paid' | 'paymentType' | 'taxIncluded';
type Chosen = 'shippingRequired' | 'shippingPrice' | 'shippingMethod' | 'shippingAddress' | 'discountCode' | 'inappFeesApplied';

/** An order that has just been made. */
export const newOrder = (own: Partial<OrderRecord> & Pick<OrderRecord, Told | Chosen>): OrderRecord => ({
  shipped: false,
  refundedAmount: 0,
  tipIncluded: 0,
  archived: false,
  invoiceImage: null,
  invoiceNote: null,
  chargeId: null,
  paymentIntentId: null,
  paidAt: own.paid ? own.time : null,
  ...own,
});

/** "Yoga mat, 2 × Towel": what somebody has ordered. */
export const orderTitle = ({ cart }: Pick<OrderRecord, 'cart'>): string =>
  cart.map(({ product, quantity }) => (quantity > 1 ? `${quantity} × ` : '') + product.title).join(', ');

type Priced = Pick<CartLineRecord, 'product' | 'quantity' | 'discountActive' | 'rewardActive'>;

/** Price and discount of a line. A code or a reward is for all that is in it. */
export function linePrice(line: Priced): Pick<CartLineRecord, 'price' | 'discount'> {
  const { product, quantity, discountActive, rewardActive } = line;
  const full = payable(product.price * quantity);
  let discount = 0;
  if (discountActive) discount = discountOn(full, discountActive);
  else if (rewardActive) discount = Math.min(full, payable(percentOf(product.price * quantity, product.rewardPercentageDiscount)));
  return { price: exact(full - discount), discount };
}

/** The tax in a line, not rounded to cents. */
export const lineTax = ({ product, price }: Pick<CartLineRecord, 'product' | 'price'>, taxRate: number | null | undefined): number =>
  product.gst === 'inclusive' ? taxIn(price, taxRate) : 0;

export interface OrderChoices {
  /** For the whole order. */
  discountCode?: DiscountCode | null;
  shippingMethod?: ShippingMethodRecord | null;
  /** The one that sells. */
  location?: string | null;
  /** The location's, in percent. */
  taxRate?: number | null;
}

export interface OrderTotals {
  /** What the code for the whole order takes off. */
  discount: number;
  shipping: number;
  /** What the total holds of it. */
  tax: number;
  /** The part of the total that has tax in it. */
  taxed: number;
  /** Without fees for paying by card. */
  total: number;
}

/** What the lines cost together. Their own prices are taken as they are. A code for the whole order takes the same share of each. */
export function orderTotals(lines: readonly CartLineRecord[], choices: OrderChoices = {}): OrderTotals {
  const { discountCode, shippingMethod, location, taxRate } = choices;
  const full = sum(lines.map(({ price }) => price));
  const discount = discountCode ? discountOn(full, discountCode) : 0;
  const reduced = exact(full - discount);
  const shipping = shippingPrice(shippingMethod, lines, { total: reduced, location });
  const taxed = sum(lines.filter(({ product }) => product.gst === 'inclusive').map(({ price }) => price));
  const taxedReduced = full && (taxed * reduced) / full;
  const taxedTotal = taxedReduced + (shippingMethod?.gst === 'inclusive' ? shipping : 0);
  return {
    discount,
    shipping,
    tax: payable(taxIn(taxedTotal, taxRate)),
    taxed: taxedTotal,
    total: round(reduced + shipping, 2),
  };
}
