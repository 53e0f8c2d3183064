/** The lines of a member's order. Each is judged as it is in their cart, whatever the app has sent. */

import { cartPath, choiceOf } from '#domain/cart';
import type { Data } from '#domain/documents';
import { type CartLineRecord, type OrderRecord, type SoldProduct, linePrice, lineTax } from '#domain/orders';
import type { Documents } from '../business.ts';
import { find } from '../documents/find.ts';
import { refuse } from '../documents/guards.ts';
import { productNow } from '../rewards/earning-records.ts';
import { amountProblem, choiceProblemOf } from './cart.ts';
import { claimTerms } from './claims.ts';
import { judgeLineDiscount } from './discounts.ts';
import type { MemberSale } from './member-sale.ts';

export const mostLines = 500;
const hasChanged = 'Your cart has changed meanwhile. Please look at it again.';

/** The ids of lines that are kept for the buyer since the payment began. */
export type Reserved = ReadonlySet<string | null>;

/** Returns the lines with their prices, and the rewards that pay for them. */
export function judgeLines(sale: MemberSale, { cart }: OrderRecord) {
  const lines = Array.isArray(cart) ? cart : [];
  if (!lines.length || new Set(lines.map((line) => line?.id)).size < lines.length) refuse(hasChanged);
  // looking them up blocks everybody else
  if (lines.length > mostLines) refuse('This is too much for one order. Please send it in parts.');
  const judged = lines.map((line) => judgeLine(sale, line));
  const priced = judged.map(({ line }) => line);
  judgeRepeated(priced);
  const reserved: Reserved = new Set(judged.flatMap(({ line, isReserved }) => (isReserved ? line.id : [])));
  const promisedCode = judged.find(({ isReserved }) => isReserved)?.orderCode;
  return { cart: priced, claims: judged.flatMap(({ claim }) => claim ?? []), reserved, promisedCode };
}

function judgeLine(sale: MemberSale, line: CartLineRecord) {
  const stored = (find(sale.documents, cartPath(sale.uid), line?.id) as CartLineRecord | null) ?? refuse(hasChanged);
  const { quantity } = stored;
  const { discountActive = null, rewardActive = null } = line;
  const order = reservedFor(sale, stored, rewardActive);
  const reserved = order?.cart[0];
  // the price that the buyer saw when the payment began
  const { product } = reserved && reserved.product.price === line.product?.price ? reserved : stored;
  judgeChoice(sale, product, quantity, !!reserved);
  const claim = judgeLineDiscount(sale, line, quantity, product, reserved?.discountActive);
  const priced = { ...stored, product: { ...product, ...claimTerms(claim, quantity) }, discountActive, rewardActive };
  const price = linePrice(priced);
  const tax = lineTax({ product, price: price.price }, sale.taxRate);
  return { line: withGains(sale.documents, { ...priced, ...price, tax }), claim, isReserved: !!reserved, orderCode: order?.discountCode };
}

/** An order of the same line alone, as it was when the payment began. */
function reservedFor({ uid, paying }: MemberSale, { id, quantity }: CartLineRecord, reward: string | null) {
  const isSame = ({ cart: [one] }: Data) => one.id === id && one.quantity === quantity && (one.rewardActive ?? null) === reward;
  return paying.take(uid, 'orders', isSame) as OrderRecord | null;
}

/** The line may be older than the product's rules. */
function judgeChoice({ documents }: MemberSale, product: SoldProduct, quantity: number, isReserved: boolean) {
  const problem = (!isReserved && choiceProblemOf(documents, product)) || amountProblem({ product, quantity });
  if (problem) refuse(`${problem} Please remove "${product.title}", and put it into your cart again.`);
}

/** The same choice in two lines would take a discount twice. */
function judgeRepeated(cart: readonly CartLineRecord[]) {
  const discounted = cart.filter(({ discountActive }) => discountActive).map(({ product }) => choiceOf(product));
  const twice = cart.find(({ product }) => discounted.indexOf(choiceOf(product)) !== discounted.lastIndexOf(choiceOf(product)));
  if (twice) refuse(`"${twice.product.title}" is in your cart twice. Please remove one of them.`);
}

/** What a line opens and gives when it is paid, whatever staff make of the product until then. */
export function withGains<Line extends Pick<CartLineRecord, 'product'>>(documents: Documents, line: Line): Line {
  const its = productNow(documents, line.product);
  if (!its) return line;
  const { addToGroup = [], rewardPrograms = [], rewardStamps = 0 } = its;
  return { ...line, product: { ...line.product, addToGroup, rewardPrograms, rewardStamps } };
}
