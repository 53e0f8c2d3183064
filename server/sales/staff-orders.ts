/** What follows in the backend when staff sell something, put an order away or delete it. They are never refused. */

import { cartPath } from '#domain/cart';
import type { Data } from '#domain/documents';
import type { OrderRecord } from '#domain/orders';
import { posMode } from '#domain/pos';
import { isUndone } from '#domain/refunds';
import { firstStatus, nextStatus } from '#domain/status-steps';
import type { Documents, Guarded } from '../business.ts';
import { checkoutSettings } from '../checkout/buyers.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { find } from '../documents/find.ts';
import { locationOf } from '../locations/location-of.ts';
import { claimsIn } from '../rewards/earning-records.ts';
import { takeOut } from './cart.ts';
import { takeClaims } from './claims.ts';
import { correctCopies } from './guard-copies.ts';
import { noteStaffPayment } from './payment.ts';
import { putBack, takeStock } from './stock.ts';

export function followStaff(documents: Documents, change: Guarded, before: OrderRecord | null, order: OrderRecord) {
  noteStaffPayment(documents, change, 'orders', order.price);
  if (!before && change.caller) soldByStaff(documents, change, order);
  if (!before) completeOrder(documents, change, order);
  if (before && !isUndone(before) && isUndone(order) && order.stockTaken && !hasLeft(documents, order)) {
    putBack(documents, change, locationOf(documents, order), order.cart);
  }
}

/** Whether the customer has received it. Then staff put returned goods back into stock themselves. */
function hasLeft(documents: Documents, { shipped, mode, status }: OrderRecord): boolean {
  const steps = checkoutSettings(documents).orderStatus;
  return shipped || mode === posMode || (status !== firstStatus(steps) && !nextStatus(steps, status));
}

/** Staff delete an order or move it to the archive. What nobody has paid for or received is for sale again. */
export function noteCalledOff(documents: Documents, change: Guarded, order: OrderRecord) {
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
  const inCart = lines.filter(({ id }) => find(documents, cartPath(uid), id));
  takeOut(change, uid, inCart);
}

/** Another system's order may name neither time nor place nor step, and staff's queue finds it only by them. */
function completeOrder(documents: Documents, { correct, time }: Guarded, order: OrderRecord) {
  const missing: Data = {};
  if (!(order.time as Date | null | undefined)) missing['time'] = time;
  if (order.location === undefined) missing['location'] = locationOf(documents, order);
  if ((order.status as string | undefined) === undefined) missing['status'] = firstStatus(checkoutSettings(documents).orderStatus);
  if (Object.keys(missing).length) correct(missing);
}
