/** What follows in the backend when staff sell something, put an order away or delete it. They are never refused. */

import { cartPath } from '#domain/cart';
import { copiesOf } from '#domain/copies';
import type { Data } from '#domain/documents';
import type { OrderRecord } from '#domain/orders';
import { hasLeft, isCalledOff, isUndone, mayBeHere, owes } from '#domain/refunds';
import { firstStatus } from '#domain/status-steps';
import type { Documents, Guarded } from '../business.ts';
import { checkoutSettings } from '../checkout/buyers.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { find } from '../documents/find.ts';
import { refuse } from '../documents/guards.ts';
import { saleEntry } from '../payments/sale-history.ts';
import { locationOf } from '../locations/location-of.ts';
import { claimsIn } from '../rewards/earning-records.ts';
import { takingBack } from '../rewards/earnings.ts';
import { takeOut } from './cart.ts';
import { takeClaims } from './claims.ts';
import { correctCopies } from './guard-copies.ts';
import type { Shop } from './member-sale.ts';
import { withGains } from './order-lines.ts';
import { noteStaffPayment } from './payment.ts';
import { putBack, takeStock } from './stock.ts';

export function followStaff(documents: Documents, change: Guarded, before: OrderRecord | null, order: OrderRecord) {
  noteStaffPayment(documents, change, 'orders', order.price);
  if (!before && change.caller) soldByStaff(documents, change, order);
  if (!before) completeOrder(documents, change, order);
  const isFromArchive = typeof order.stockTaken === 'boolean';
  if (!before && !isFromArchive && Array.isArray(order.cart)) {
    correctCopies(documents, change, 'orders', order.uid, { cart: order.cart.map((line) => withGains(documents, line)) });
  }
  if (before && !isUndone(before) && isUndone(order) && order.stockTaken && !isWithBuyer(documents, order)) {
    putBack(documents, change, order);
  }
}

/** Whether the customer has received it. Then staff put returned goods back into stock themselves. */
const isWithBuyer = (documents: Documents, order: OrderRecord) => hasLeft(order, checkoutSettings(documents).orderStatus);

/**
 * Staff delete an order or move it to the archive, where it says whether it was handed out, if they were asked. What nobody has paid for or
 * received is for sale again.
 */
export function noteCalledOff({ clock, documents }: Pick<Shop, 'clock' | 'documents'>, change: Guarded, order: OrderRecord) {
  const steps = checkoutSettings(documents).orderStatus;
  const archived = documents.read(copiesOf('orders', order).archive!) as OrderRecord | null;
  // with one step alone, nothing says what has left
  const handedOut = archived?.handedOut ?? (archived && steps.length < 2 ? true : null);
  const isHere = mayBeHere(order, steps);
  if (handedOut === false && !isHere) refuse('Somebody has changed this order meanwhile. Please look at it again.');
  if (handedOut || !isHere) return;
  const isCancelled = handedOut === false;
  if (!isCancelled && !(owes(order) && order.stockTaken === true)) return;

  if (order.stockTaken === true) putBack(documents, change, order);
  const by = change.caller?.uid;
  if (isCancelled && by) change.write(saleEntry(documents, 'orders', order, { by, at: change.time, operation: 'cancel' }));
  const isMember = !!order.uid && !!documents.read(`users/${order.uid}`);
  if (isCancelled && isMember) {
    change.write(...takingBack({ clock, documents }, order.uid!, 'orders', { ...order, stockTaken: false }, true));
  }
  change.write(...changeCopies(documents, 'orders', order, { stockTaken: false, ...(isCancelled && { claimsTaken: false }) }));
}

/** What was for sale again is paid after all. */
export function notePaidLater(documents: Documents, change: Guarded) {
  const [before, order] = [change.before, change.after] as (OrderRecord | null)[];
  if (before && order && isCalledOff(before) && !before.paid && order.paid) soldByStaff(documents, change, order);
}

/** A sale by staff: any price, and never refused for stock. Stock, stamps and cart are updated all the same. */
function soldByStaff(documents: Documents, change: Guarded, order: OrderRecord) {
  const { uid, cart } = order;
  const lines = Array.isArray(cart) ? cart : [];
  // an order from the archive was taken from the stock when it was sold
  if (order.stockTaken !== true) {
    correctCopies(documents, change, 'orders', uid, takeStock(documents, change, locationOf(documents, order), lines));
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
