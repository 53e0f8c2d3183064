/** The till (point of sale, POS): lines of a sale and their prices. Amounts are in cents. */

import type { BookableItem, BookableRecord } from './bookables.ts';
import { bookedTime, bookingPrice } from './bookings.ts';
import { chosenOptions } from './cart.ts';
import { type CheckoutSettings, cardFees } from './checkout.ts';
import { type DiscountCode, isPersonal } from './discounts.ts';
import { newId } from './documents.ts';
import type { FormRecord } from './forms/form.ts';
import { payable, round, sum, taxIn } from './money.ts';
import { type CartLineRecord, type SoldProduct, linePrice, lineTax, soldCopy } from './orders.ts';
import { priceWith } from './products.ts';
import type { RewardAssetRule } from './rewards.ts';
import type { ShippingMethodRecord } from './shipping.ts';
import type { BillingInterval, SubscribablePlan, SubscribableRecord } from './subscriptions.ts';
import { copy } from './encoding.ts';

/** The `mode` of what staff sell at the till. */
export const posMode = 'pos';

/** What makes a line cheaper: a code or a claim, never both. */
interface Reduced {
  /** In whole cents, less the discount. */
  price: number;
  discount: number;
  discountActive: DiscountCode | null;
  /** The code applied by itself, and is removed with the customer. */
  automatic: boolean;
  /** The program that could pay for the line, with its rule. */
  rewardEligible: string | null;
  rewardEligibleClaimer: RewardAssetRule | null;
  /** The one that does. */
  rewardActive: string | null;
}

const full = { discount: 0, discountActive: null, automatic: false, rewardEligible: null, rewardEligibleClaimer: null, rewardActive: null };

export interface ProductLine extends CartLineRecord, Reduced {
  id: string;
  /** Where it was added, in percent. */
  taxRate: number | null;
}

/** One item at one time. Its booking gets the same `id`. */
export interface BookingLine extends Reduced {
  id: string;
  bookable: BookableRecord;
  bookableItem: BookableItem;
  startTime: Date | null;
  endTime: Date | null;
  /** Staff put it on the waiting list. */
  waits: boolean;
}

/** Its subscription gets the same `id`. */
export interface SubscriptionLine {
  id: string;
  subscribable: SubscribableRecord;
  plan: SubscribablePlan | null;
}

/** Its submission gets the same `id`. */
export interface FormLine {
  id: string;
  form: FormRecord;
}

/** A product with all of its options, of which the `active` ones were chosen. */
export function productLine(product: SoldProduct, quantity: number, taxRate: number | null): ProductLine {
  const chosen = chosenOptions(product).filter(({ active }) => active);
  const sold = soldCopy({ ...product, price: priceWith(product, chosen) });
  return priced({ ...full, id: newId(), product: sold, quantity, taxRate, price: 0, tax: 0, done: false });
}

/** An appointment needs the `time` at which it begins. */
export function bookingLine(bookable: BookableRecord, item: BookableItem, time: Date | null, waits = false): BookingLine {
  const its = copy({ bookable, bookableItem: item });
  return priced({ ...full, id: newId(), ...its, ...bookedTime(bookable, item, time), waits, price: 0 });
}

export const isProductLine = (line: ProductLine | BookingLine): line is ProductLine => 'product' in line;

/** What a claim costs and takes off, for each item. */
export const termsOf = ({ rewardActive, rewardEligibleClaimer: rule }: Pick<Reduced, 'rewardActive' | 'rewardEligibleClaimer'>) =>
  rewardActive && rule ? { rewardCost: rule.claimCost, rewardPercentageDiscount: Math.trunc(rule.claimDiscount ?? 0) } : null;

/** The line with what it costs by now. A claim pays for all of its items. */
export function priced<L extends ProductLine | BookingLine>(line: L): L {
  const terms = termsOf(line);
  if (!isProductLine(line)) {
    const { bookableItem, discountActive: discountCode } = line;
    return { ...line, ...bookingPrice(bookableItem, { discountCode, claimDiscount: terms?.rewardPercentageDiscount }) };
  }
  const { product, taxRate } = line;
  const its = linePrice({ ...line, product: { ...product, ...terms } });
  return { ...line, ...its, tax: round(lineTax({ product, price: its.price }, taxRate), 2) };
}

export const withCode = <L extends ProductLine | BookingLine>(line: L, discountActive: DiscountCode | null, automatic = false): L =>
  priced({ ...line, discountActive, automatic, rewardActive: null });

/** Claims what the line is eligible for. */
export const withClaim = <L extends ProductLine | BookingLine>(line: L): L =>
  priced({ ...line, rewardActive: line.rewardEligible, discountActive: null, automatic: false });

export const withoutClaim = <L extends ProductLine | BookingLine>(line: L): L => priced({ ...line, rewardActive: null });

/** The line for anybody: without claims, and without a code that nobody picked or that isn't for everybody. */
export const withoutCustomer = <L extends ProductLine | BookingLine>(line: L): L =>
  priced({
    ...line,
    rewardActive: null,
    rewardEligible: null,
    rewardEligibleClaimer: null,
    ...((line.automatic || (line.discountActive && isPersonal(line.discountActive))) && { automatic: false, discountActive: null }),
  });

interface Basket {
  cart: readonly ProductLine[];
  bookingCart: readonly BookingLine[];
  shippingMethod: ShippingMethodRecord | null;
}

/** What the products cost with their shipping. */
export function orderSums({ cart, shippingMethod }: Omit<Basket, 'bookingCart'>) {
  const shipping = (cart.length && shippingMethod?.price) || 0;
  const shippingTax = shippingMethod?.gst === 'inclusive' ? taxIn(shipping, cart[0]?.taxRate) : 0;
  return {
    price: sum([...cart.map(({ price }) => price), shipping]),
    tax: payable(sum([...cart.map((line) => lineTax(line, line.taxRate)), shippingTax])),
    discount: sum(cart.map(({ discount }) => discount)),
  };
}

export const bookingSum = ({ bookingCart }: Pick<Basket, 'bookingCart'>): number => sum(bookingCart.map(({ price }) => price));

type Fees = Pick<CheckoutSettings, 'surchage' | 'percentage'>;

/** What everything costs that is paid at once. With `fees` it holds those for paying by card, whoever they are switched on for. */
export function totalOf(basket: Basket, fees: Fees | null): { price: number; inappFee: number } {
  const price = sum([orderSums(basket).price, bookingSum(basket)]);
  const inappFee = fees && price ? cardFees(price, { ...fees, applyPaymentPercentage: true, applyPaymentSurchage: true }) : 0;
  return { price: sum([price, inappFee]), inappFee };
}

/** What a membership costs, and how often. */
export const membershipPrice = ({ subscribable, plan }: Pick<SubscriptionLine, 'subscribable' | 'plan'>) => ({
  amount: plan?.price ?? subscribable.amount ?? 0,
  interval: plan?.interval ?? subscribable.interval,
});

interface Amount {
  amount: number;
  currency: string | null;
}

/** One sum for each currency. */
const sumsOf = (amounts: readonly Amount[]): Amount[] =>
  [...new Set(amounts.map(({ currency }) => currency))].map((currency) => {
    const its = amounts.filter((one) => one.currency === currency);
    return { currency, amount: sum(its.map(({ amount }) => amount)) };
  });

/** What is taken now, and what from then on: a membership is paid when it begins, and then again and again. */
export function duesOf(atOnce: Amount | null, memberships: readonly (Amount & { interval: BillingInterval })[]) {
  const costly = memberships.filter(({ amount }) => amount);
  const intervals = [...new Set(costly.map(({ interval }) => interval))];
  return {
    now: sumsOf([...(atOnce ? [atOnce] : []), ...memberships]),
    again: intervals.map((interval) => ({ interval, sums: sumsOf(costly.filter((one) => one.interval === interval)) })),
  };
}
