/*
 * Decides what happens when an order is written or deleted, depending on who does it. A member's
 * new order is judged step by step: status, lines, stock, discount code, shipping, price and
 * payment, each step using what the earlier ones returned. Any step may refuse, which ends the
 * judging. Only an order that passed them all reaches the last step, which takes stamps and stock,
 * and replaces what the app sent with the judged values in both copies.
 */
import type { DiscountCode } from '#domain/discounts';
import type { Data } from '#domain/documents';
import { locationsPath } from '#domain/locations';
import { round, sum } from '#domain/money';
import { type CartLineRecord, type OrderChoices, type OrderRecord, type OrderTotals, orderTotals } from '#domain/orders';
import type { Claim } from '#domain/rewards';
import { type ShippingMethodRecord, offeredShipping, shippingMethodsPath, unreached } from '#domain/shipping';
import { firstStatus } from '#domain/status-steps';
import { taxWithFees } from '#domain/tax';
import { same } from '../bookings/occupancy.ts';
import type { Documents, Guarded } from '../business.ts';
import { find } from '../documents/find.ts';
import { refuse } from '../documents/guards.ts';
import { currencyOf, locationOf, priceText } from '../locations/location-of.ts';
import { notePurchase } from './after-sale.ts';
import { takeOut } from './cart.ts';
import { takeStamps } from './claims.ts';
import { judgeOrderCode } from './discounts.ts';
import { correctCopies } from './guard-copies.ts';
import { type MemberSale, type Shop, fixedFields, memberSale } from './member-sale.ts';
import { type Reserved, judgeLines } from './order-lines.ts';
import { judgeOrderPayment } from './payment.ts';
import { followStaff, noteCalledOff, notePaidLater } from './staff-orders.ts';
import { seller, takeStock } from './stock.ts';

/** Validation of orders. Members' have to pass every rule, staff's are taken as they are. */
export function guardOrders(shop: Shop) {
  const { documents } = shop;
  documents.guard('orders/{id}', (change) => {
    const before = change.before as OrderRecord | null;
    const order = change.after as OrderRecord | null;
    // It says what became of an order that was put away, and comes from staff alone
    if (typeof order?.handedOut === 'boolean') change.correct({ handedOut: null });
    // Deletions come first, whoever makes them, since the branches below need an order. Without
    // one after the change there must have been one before, hence `before!`.
    if (!order) noteCalledOff(shop, change, before!);
    else if (change.trusted) followStaff(documents, change, before, order);
    else if (before) refuse('This order has been sent. Please ask staff if you want to change it.');
    else judgeOrder(shop, change, order);
  });
  documents.guard('ordersArchive/{id}', (change) => notePaidLater(documents, change));
}

/**
 * The lines have to be judged before the rest: they give the prices for the total, and tell which
 * lines and which code were kept since the payment began. The payment is judged against the total
 * without card fees.
 */
function judgeOrder(shop: Shop, change: Guarded, order: OrderRecord) {
  const sale = memberSale(shop, change, 'orders', order, soldAt(shop.documents, order));
  const status = judgeStatus(sale);
  const { cart, claims, reserved, promisedCode } = judgeLines(sale, order);
  judgeStock(sale, cart, reserved);
  const discountCode = judgeOrderCode(sale, order, cart, promisedCode);
  const shippingMethod = judgeShipping(sale, order);
  const costs = judgePrice(sale, order, cart, { discountCode, shippingMethod });
  judgeOrderPayment(sale, costs.total);
  accept(sale, order, { status, cart, claims, discountCode, shippingMethod, costs });
}

function soldAt(documents: Documents, order: OrderRecord) {
  // Without a location there is no tax rate either. A stored rate of 0 also becomes null.
  const id = locationOf(documents, order);
  const taxRate: number | null = (id && documents.read(`${locationsPath}/${id}`)?.['taxRate']) || null;
  return { id, taxRate };
}

/** Returns the step with which each order begins. */
const judgeStatus = ({ settings }: MemberSale): string =>
  firstStatus(settings.orderStatus) || refuse('Orders have no status to begin with, so none can be made. Please contact staff.');

function judgeStock(sale: MemberSale, cart: readonly CartLineRecord[], reserved: Reserved) {
  const { documents, uid, person, location, paying } = sale;
  const sell = seller(documents, location, person.groups, paying.others(uid, 'orders'));
  const isGone = paidFirst(sale);
  for (const line of cart) {
    // null means the line can be had in full. A number is what is left when that isn't enough:
    // with 2 left for a quantity of 3 the order is refused naming 2, and 0 means sold out.
    const left = sell(line);
    // A line reserved since the payment began passes even when stock is short, unless somebody
    // else's money came first.
    const isTheirs = reserved.has(line.id) && !isGone(line);
    if (left === null || isTheirs) continue;
    const { title } = line.product;
    // apps look for the first words, and offer to take such lines out of the cart
    if (!left) refuse(`Someone beat you to it! "${title}" has sold out.`);
    refuse(`Of "${title}", only ${left} ${left === 1 ? 'is' : 'are'} left. Please order fewer.`);
  }
}

/** Returns a function that takes lines which were reserved, and says which of them are gone since somebody else's money came first. */
function paidFirst({ documents, uid, person, location, paying }: MemberSale) {
  const { since, others, isAhead } = paying.ahead(uid, 'orders');
  // Counts only those who are ahead, unlike the seller in `judgeStock`, so reservations of people
  // further behind can't make a line gone.
  const sell = seller(documents, location, person.groups, others);
  const where = [same('location', location!), { field: 'time', op: '>=', value: since } as const];
  // Looked up once, and only when a reserved line is short, so most orders are spared the query.
  let sold: Data[] | null = null;
  // Compares the product alone, so another choice of the same product counts too.
  const isIn = ({ cart }: Data, { product }: CartLineRecord) => cart.some((one: CartLineRecord) => one.product.id === product.id);
  return (line: CartLineRecord) => {
    if (sell(line) === null) return false;
    sold ??= [...others, ...documents.query({ collection: 'orders', where, order: [] }).filter(isAhead)];
    return sold.some((order) => isIn(order, line));
  };
}

/** Returns how the order is sent, as staff offer it now. */
function judgeShipping({ documents, settings, person, location }: MemberSale, { shippingMethod, shippingAddress }: OrderRecord) {
  if (!shippingMethod) return settings.requireShippingSelection ? refuse(`Please select a ${settings.shippingName} method.`) : null;
  const stored = find(documents, shippingMethodsPath, String(shippingMethod.id)) as ShippingMethodRecord | null;
  const country: string = (location && documents.read(`${locationsPath}/${location}`)?.['address']?.country) || '';
  // Asks the general rule about this one method: an empty result means it isn't offered to these
  // groups at this location.
  if (!stored || stored.disabled || !offeredShipping([stored], { groups: person.groups, locationId: location, country }).length) {
    refuse("Your order can't be sent this way any more. Please select another one.");
  }
  // null means the address can be reached. An empty string is still a refusal, just without a
  // place to name, so the test has to be against null.
  const tooFar = unreached(stored, shippingAddress, country);
  if (tooFar !== null) refuse(`Your order can't be sent to ${tooFar || 'you'} this way. Please select another one.`);
  return stored;
}

/** Returns what the order costs. The member has to have seen the same price. */
function judgePrice(sale: MemberSale, order: OrderRecord, cart: readonly CartLineRecord[], choices: OrderChoices): Costs {
  const { documents, location, taxRate, byCard, cardFee } = sale;
  const totals = orderTotals(cart, { ...choices, location, taxRate });
  const fees = byCard ? cardFee(totals.total) : 0;
  // The fee comes on top of the total: 20 and a fee of 0.6 have to arrive as exactly 20.6.
  const price = round(sum([totals.total, fees]), 2);
  if (order.price !== price) refuse(`This order costs ${priceText(documents, price, { location })} now. Please look at it again.`);
  return { ...totals, fees };
}

/**
 * `total` stays without the fee, which is kept beside it.
 */
interface Costs extends OrderTotals {
  /** For paying by card. */
  fees: number;
}

interface Judged {
  status: string;
  cart: readonly CartLineRecord[];
  claims: readonly Claim[];
  discountCode: DiscountCode | null;
  shippingMethod: ShippingMethodRecord | null;
  costs: Costs;
}

/** Takes the stamps and the stock, stores the order as it was judged, and empties the cart. */
function accept(sale: MemberSale, order: OrderRecord, { status, cart, claims, discountCode, shippingMethod, costs }: Judged) {
  const { documents, change, uid, location, taxRate, settings, paying } = sale;
  const { discount, shipping, taxed, fees } = costs;
  const { time } = change;
  // Both return fields for the order, which are stored below along with the judged ones.
  const taken = takeStamps(documents, change, uid, claims);
  const counted = takeStock(documents, change, location, cart);
  paying.endWithBatch(uid);
  correctCopies(documents, change, 'orders', uid, {
    ...fixedFields(sale, { fees, discount }),
    ...taken,
    ...counted,
    cart,
    status,
    time,
    discountCode,
    shippingMethod,
    paymentType: sale.byCard ? order.paymentType : null,
    currency: currencyOf(documents, { location }),
    shippingRequired: settings.requireShippingSelection,
    shippingPrice: shipping,
    taxIncluded: taxWithFees(taxed, fees, taxRate),
    tipIncluded: 0,
    chargeId: null,
    shipped: false,
  });
  takeOut(change, uid, cart);
  // `order` still holds what the app sent, so the judged cart, discount and time are laid over it.
  change.write(...notePurchase(documents, 'orders', { ...order, cart, discountApplied: discount, time }, time));
}
