import { choiceOf } from '#domain/cart';
import { cardFees, mayOrder } from '#domain/checkout';
import { posMode } from '#domain/pos';
import type { Buyer } from '#domain/discounts';
import type { Data } from '#domain/documents';
import { locationsPath } from '#domain/locations';
import { round, sum } from '#domain/money';
import { type CartLineRecord, type OrderRecord, lineTax, linePrice, orderTotals } from '#domain/orders';
import { isUndone } from '#domain/refunds';
import type { Claim } from '#domain/rewards';
import { type ShippingMethodRecord, offeredShipping, shippingMethodsPath } from '#domain/shipping';
import { firstStatus, nextStatus } from '#domain/status-steps';
import { taxWithFees } from '#domain/tax';
import { textOf } from '#domain/encoding';
import type { Documents, Guarded } from '../business.ts';
import { buyer, buyerDetails, checkoutSettings } from '../checkout/buyers.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { find } from '../documents/find.ts';
import { refuse } from '../documents/guards.ts';
import { currencyOf, locationOf, priceText } from '../locations/location-of.ts';
import { checkCardOnAccount } from '../payments/card-on-account.ts';
import { noteUse, paymentOf, usePayment } from '../payments/payment-ledger.ts';
import { claimsIn } from '../rewards/earning-records.ts';
import { notePurchase } from './after-sale.ts';
import { amountProblem, choiceProblemOf } from './cart.ts';
import { claimsOf, takeClaims, takeStamps } from './claims.ts';
import type { CodeJudge } from './codes.ts';
import { correctCopies } from './guard-copies.ts';
import type { Paying } from './paying.ts';
import { putBack, seller, takeStock } from './stock.ts';

export const mostLines = 500;

/** Order validation: lines, prices, discounts, stock and payment of a member's order. The order empties their cart. */
export function guardOrders(documents: Documents, judgeCode: CodeJudge, paying: Paying) {
  documents.guard('orders/{id}', (change) => {
    const { before, after, trusted, write } = change;
    if (!after) return noteCalledOff(documents, change, before as OrderRecord);
    const order = after as OrderRecord;
    const { paymentIntentId: paymentId } = order;
    if (trusted) {
      if (paymentId !== before?.['paymentIntentId']) noteUse(documents, change, { paymentId, type: 'product', price: order.price });
      if (!before && change.caller) soldByStaff(documents, change, order);
      if (!before) completeOrder(documents, change, order);
      if (before && !isUndone(before) && isUndone(after) && order.stockTaken && !hasLeft(documents, order)) {
        putBack(documents, change, locationOf(documents, order), order.cart);
      }
      return;
    }
    if (before) refuse('This order has been sent. Please ask staff if you want to change it.');

    const uid = order.uid!;
    const settings = checkoutSettings(documents);
    const status = firstStatus(settings.orderStatus);
    if (!status) refuse('Orders have no status to begin with, so none can be made. Please contact staff.');
    const person = buyer(documents, uid, order.id);
    const byCard = order.paid && order.paymentType === 'stripe';
    // a discount code that expired during the payment still counts
    const time = (byCard && paymentOf(documents, paymentId)?.begunAt) || change.time;
    const location = locationOf(documents, order);
    const taxRate: number | null = (location && documents.read(`${locationsPath}/${location}`)?.['taxRate']) || null;

    const problemOf = (code: CartLineRecord['discountActive'], productId?: string) =>
      code && judgeCode(code, productId ? { kind: 'product', id: productId } : { kind: 'order' }, person, time);

    const claimed = claimsOf(documents, uid);
    const claims: Claim[] = [];
    /** Lines that were reserved during the payment. */
    const kept = new Set<string | null>();
    const lines = Array.isArray(order.cart) ? order.cart : [];
    if (!lines.length || new Set(lines.map((line) => line?.id)).size < lines.length) {
      refuse('Your cart has changed meanwhile. Please look at it again.');
    }
    // looking them up blocks everybody else
    if (lines.length > mostLines) refuse('This is too much for one order. Please send it in parts.');
    const cart = lines.map((line): CartLineRecord => {
      const stored =
        typeof line?.id === 'string' && line.id && !line.id.includes('/')
          ? (documents.read(`users/${uid}/cart/${line.id}`) as CartLineRecord | null)
          : null;
      if (!stored) refuse('Your cart has changed meanwhile. Please look at it again.');
      const { quantity } = stored;
      const { discountActive = null, rewardActive = null } = line;
      const isSame = ({ cart: [one] }: Data) =>
        one.id === stored.id && one.quantity === quantity && (one.rewardActive ?? null) === rewardActive;
      const promised: CartLineRecord | undefined = paying.take(uid, 'orders', isSame)?.['cart'][0];
      if (promised) kept.add(stored.id);
      // the price that the buyer saw when the payment began
      const { product } = promised && promised.product.price === line.product?.price ? promised : stored;
      // the line may be older than the product's rules
      const choice = (!promised && choiceProblemOf(documents, product)) || amountProblem({ product, quantity });
      if (choice) refuse(`${choice} Please put "${product.title}" into your cart again.`);
      const problem = problemOf(line.discountActive, product.id);
      // the code was in the cart already, so the message is about the line
      const hasEnded = problem && textOf(line.discountActive) === textOf(stored.discountActive);
      if (hasEnded) refuse(`The discount on "${product.title}" has ended. Please change its quantity, or put it into your cart again.`);
      if (problem) refuse(problem);
      if (discountActive && rewardActive) refuse('A reward takes no other discount beside it.');
      const claim = rewardActive ? claimed({ assetType: 'product', assetId: product.id }, product, rewardActive, quantity) : null;
      if (claim) claims.push(claim);
      const terms = claim && { rewardCost: claim.cost / quantity, rewardPercentageDiscount: claim.discount };
      const priced = { ...stored, product: { ...product, ...terms }, discountActive, rewardActive };
      const price = linePrice(priced);
      return { ...priced, ...price, tax: lineTax({ product, price: price.price }, taxRate) };
    });

    const discounted = cart.filter(({ discountActive }) => discountActive).map(({ product }) => choiceOf(product));
    const twice = cart.find(({ product }) => discounted.indexOf(choiceOf(product)) !== discounted.lastIndexOf(choiceOf(product)));
    if (twice) refuse(`"${twice.product.title}" is in your cart twice. Please remove one of them.`);

    const sell = seller(documents, location, person.groups, paying.others(uid, 'orders'));
    const gone = cart.find((line) => !sell(line) && !kept.has(line.id));
    if (gone) refuse(`Someone beat you to it! "${gone.product.title}" has sold out.`);

    const discountCode = order.discountCode ?? null;
    const problem = problemOf(discountCode);
    if (problem) refuse(problem);
    if (discountCode && cart.some(({ discount }) => discount > 0)) refuse('A code for the whole order takes no other discount beside it.');
    const shippingMethod = shippingOf(documents, order, person, location);
    if (settings.requireShippingSelection && !shippingMethod) refuse(`Please select a ${settings.shippingName} method.`);

    const totals = orderTotals(cart, { discountCode, shippingMethod, taxRate });
    const fees = byCard ? cardFees(totals.total, settings) : 0;
    const price = round(sum([totals.total, fees]), 2);
    if (order.price !== price) refuse(`This order costs ${priceText(documents, price, { location })} now. Please look at it again.`);

    if (byCard) {
      if (!mayOrder(settings.allowedPaidOrderingGroups, person.groups))
        refuse("You can't pay for orders in the app. Please contact staff.");
      const use = { paymentId, type: 'product', price: totals.total } as const;
      usePayment(documents, change, use, {
        uid,
        currency: currencyOf(documents, { location }),
        fees: (total) => cardFees(total, settings),
      });
    } else if (order.paid || paymentId) refuse('This order has not been paid by card. Only staff take other payments.');
    else if (totals.total > 0 && !mayOrder(settings.allowedUnpaidOrderingGroups, person.groups))
      refuse('This order has to be paid before it is sent.');
    else if (totals.total > 0) checkCardOnAccount(documents, uid, settings, change.time);

    const taken = takeStamps(documents, change, uid, claims);
    takeStock(documents, change, location, cart);
    paying.endWithBatch(uid);
    correctCopies(documents, change, 'orders', uid, {
      cart,
      price,
      location,
      discountCode,
      shippingMethod,
      status,
      time: change.time,
      ...taken,
      currency: currencyOf(documents, { location }),
      shippingRequired: settings.requireShippingSelection,
      shippingPrice: totals.shipping,
      taxRate,
      taxIncluded: taxWithFees(totals.taxed, fees, taxRate),
      paidAt: byCard ? change.time : null,
      inappFeesApplied: fees,
      tipIncluded: 0,
      refundedAmount: 0,
      chargeId: null,
      discountApplied: totals.discount,
      shipped: false,
      archived: false,
      stockTaken: true,
      ...buyerDetails(documents, uid),
      // these fields are for staff only
      invoiceNote: null,
      invoiceImage: null,
    });
    write(...cart.map(({ id }) => ({ type: 'delete' as const, path: `users/${uid}/cart/${id}` })));
    write(
      ...notePurchase(documents, 'orders', { ...order, cart, price, discountApplied: totals.discount, time: change.time }, change.time),
    );
  });
}

/** Whether the customer has received it. Then staff put returned goods back into stock themselves. */
function hasLeft(documents: Documents, { shipped, mode, status }: OrderRecord): boolean {
  const steps = checkoutSettings(documents).orderStatus;
  return shipped || mode === posMode || (status !== firstStatus(steps) && !nextStatus(steps, status));
}

/** Staff delete an order or move it to the archive. What nobody has paid for or received is for sale again. */
function noteCalledOff(documents: Documents, change: Guarded, order: OrderRecord) {
  if (order.paid || !(order.price > 0) || order.stockTaken !== true || isUndone(order) || hasLeft(documents, order)) return;
  putBack(documents, change, locationOf(documents, order), Array.isArray(order.cart) ? order.cart : []);
  change.write(...changeCopies(documents, 'orders', order, { stockTaken: false }));
}

/** A sale by staff: any price, and never refused for stock. Stock, stamps and cart are updated all the same. */
function soldByStaff(documents: Documents, change: Guarded, order: OrderRecord) {
  const { uid, cart } = order;
  const lines = Array.isArray(cart) ? cart : [];
  // an order from the archive was taken from the stock when it was sold
  if (order.stockTaken !== true) {
    takeStock(documents, change, locationOf(documents, order), lines);
    correctCopies(documents, change, 'orders', uid, { stockTaken: true });
  }
  if (!uid) return;
  takeClaims(documents, change, 'orders', uid, claimsIn(lines));
  const stored = lines.filter(({ id }) => typeof id === 'string' && id && !id.includes('/') && documents.read(`users/${uid}/cart/${id}`));
  change.write(...stored.map(({ id }) => ({ type: 'delete' as const, path: `users/${uid}/cart/${id}` })));
}

/** Another system's order may name neither time nor place nor step, and staff's queue finds it only by them. */
function completeOrder(documents: Documents, { correct, time }: Guarded, order: OrderRecord) {
  const missing: Data = {};
  if (!(order.time as Date | null | undefined)) missing['time'] = time;
  if (order.location === undefined) missing['location'] = locationOf(documents, order);
  if ((order.status as string | undefined) === undefined) missing['status'] = firstStatus(checkoutSettings(documents).orderStatus);
  if (Object.keys(missing).length) correct(missing);
}

function shippingOf(documents: Documents, { shippingMethod }: OrderRecord, { groups }: Buyer, locationId: string | null) {
  if (!shippingMethod) return null;
  const id = String(shippingMethod.id);
  const stored = find(documents, shippingMethodsPath, id) as ShippingMethodRecord | null;
  // the country is checked by the page only
  const country = stored?.restrictToCountries?.[0] ?? '';
  if (!stored || stored.disabled || !offeredShipping([stored], { groups, locationId, country }).length) {
    refuse("Your order can't be sent this way any more. Please select another one.");
  }
  return stored;
}
