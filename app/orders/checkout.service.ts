/*
 * Turns the cart into an order record, stores it and leads the person on, after a card payment or
 * without one. `pay` and `sendUnpaidOrder` both build the record with `newOrder` before anything
 * else, then pass it to `createOrder`, which gives null on success or the text of the problem.
 * Once stored, the order's lines, code, notes and shipping choice are cleared from the shared
 * services. Problems from before any charge go to `handleOrderError`, which can take out a
 * discount code or sold out lines; a failure after the charge has its own message.
 */
import { Injectable, computed, inject, signal } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { cardFees } from '#domain/checkout';
import { withoutCode } from '#domain/discounts';
import { round, sum, toCents } from '#domain/money';
import { type OrderRecord, lineTax, newOrder } from '#domain/orders';
import { cardMethod } from '#domain/payments';
import { firstStatus } from '#domain/status-steps';
import { ShippingService } from '../checkout/shipping.service';
import { AnalyticsService } from '../core/analytics.service';
import { AuthService } from '../core/auth.service';
import { LocationService } from '../core/location.service';
import { linkOpener } from '../core/open-link';
import { PaymentService } from '../core/payment.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { setCopies } from '../core/update-copies';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { RewardProgramsService } from '../rewards/reward-programs.service';
import { OrderService } from './order.service';

/**
 * The fields in which a paid and an unpaid order differ. The rest is the same for both and comes
 * from `newOrder`.
 */
type Payment = Pick<OrderRecord, 'price' | 'paid' | 'paymentType' | 'inappFeesApplied'>;

const failed = 'An unidentified error occurred. Could not complete order. Please contact support.';

/** Makes an order of the cart, paid by card or not. Whoever couldn't order hears why. */
@Injectable({ providedIn: 'root' })
export class CheckoutService {
  private readonly analytics = inject(AnalyticsService);
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly locations = inject(LocationService);
  private readonly orders = inject(OrderService);
  private readonly overlays = inject(Overlays);
  private readonly payments = inject(PaymentService);
  private readonly rewards = inject(RewardProgramsService);
  private readonly openLink = linkOpener();
  private readonly shipping = inject(ShippingService);

  /** What paying by card in the app adds. */
  readonly totalInAppFees = computed(() => {
    // No fee is added while the settings haven't arrived, so the total can still rise once they
    // have.
    const settings = this.orders.checkoutSettings();
    return settings ? cardFees(this.orders.total(), settings) : 0;
  });
  readonly paymentTotal = computed(() => round(sum([this.orders.total(), this.totalInAppFees()]), 2));

  /** While an order is on its way, nobody reads that their cart is empty. */
  readonly ordering = signal(false);

  /** What is charged is what the order says, whatever happens to the cart meanwhile. */
  async pay(): Promise<void> {
    // Built once, before paying. The same object is charged and stored, so a change to the cart
    // during the payment affects neither.
    const order = this.newOrder({
      price: this.paymentTotal(),
      paid: true,
      paymentType: cardMethod,
      inappFeesApplied: this.totalInAppFees(),
    });
    const result = await this.payments.payForSale(order.uid!, 'orders', [order], toCents(order.price));
    if (result.status === 'refused') return this.handleOrderError(order, result.message);
    // Any other status ends here without a word: no order is made and the cart stays as it is.
    if (result.status !== 'completed') return;
    // The card has been charged from here on. That is why a problem below isn't passed to
    // `handleOrderError`, whose texts don't mention a charge.
    const problem = await this.createOrder({ ...order, paymentIntentId: result.paymentIntentId! });
    if (!problem) return;
    const comesBack = 'If your order is not among your orders, your payment goes back to your card within the hour.';
    await this.feedback.presentAlert('Error', 'Your card was charged, but your order could not be saved.', `${problem}\n\n${comesBack}`);
  }

  async sendUnpaidOrder(): Promise<void> {
    // Uses the plain total, since the card fee in `paymentTotal` applies to paying in the app.
    const order = this.newOrder({ price: this.orders.total(), paid: false, paymentType: null, inappFeesApplied: 0 });
    const problem = await this.createOrder(order);
    if (problem) await this.handleOrderError(order, problem);
  }

  /**
   * Needs a signed-in user, loaded checkout settings and a chosen location. The `!` marks don't
   * check for them, so callers have to see to it.
   */
  private newOrder(payment: Payment): OrderRecord {
    const { uid, email, firstName, lastName, typedNames = null, phone, photo } = this.auth.userObject()!;
    const settings = this.orders.checkoutSettings()!;
    const location = this.auth.getCurrentActiveLocationLid()!;
    const taxRate = this.locations.returnLocationObjectFromId(location)?.taxRate;
    // Copies each line to add its tax, so the lines in the order service stay untouched. The rate
    // is undefined when the location isn't found.
    const cart = this.orders.cart().map((line) => ({ ...line, tax: lineTax(line, taxRate) }));
    return newOrder({
      id: this.database.newId(),
      uid,
      email,
      firstName,
      lastName,
      typedNames,
      phone,
      photo,
      location,
      time: new Date(),
      cart,
      status: firstStatus(settings.orderStatus),
      notifyOn: settings.onStatusPurchaseNotification,
      notes: this.orders.orderNotes(),
      shippingRequired: settings.requireShippingSelection,
      shippingPrice: this.orders.shipping(),
      shippingMethod: this.shipping.selectedShippingMethod(),
      shippingAddress: this.orders.shippingAddress(),
      discountCode: this.orders.activeDiscountCode(),
      discountApplied: this.orders.returnOrderDiscountValue(),
      taxIncluded: this.orders.gst(),
      activeRewardPrograms: cart.flatMap(({ product }) => (product.rewardRedemptionActive ? product.eligibleRewardRedemption : [])),
      ...payment,
    });
  }

  /** Stores both copies and goes on from there. Gives what prevented it, if anything did. */
  private async createOrder(order: OrderRecord): Promise<string | null> {
    // Set before the write, because `store` empties the cart while it runs. `finally` takes it
    // back after a failure too.
    this.ordering.set(true);
    try {
      return await this.overlays.busy(() => this.store(order));
    } finally {
      this.ordering.set(false);
    }
  }

  private async store(order: OrderRecord): Promise<string | null> {
    // Both copies go into one batch, so either both are stored or neither is.
    const batch = this.database.batch();
    setCopies(batch, 'orders', order);
    try {
      await batch.commit();
    } catch (error) {
      console.error(error);
      this.analytics.sendError(JSON.stringify(error));
      // Returned rather than thrown, so that each caller can word it for its own case. Nothing
      // below has run by then, so cart, code and notes are still there for another try.
      return (error as Error).message || failed;
    }
    this.trackPurchaseEvent(order);
    // Not waited for, so earning rewards doesn't hold up the way to the next page.
    void this.rewards.earnFor('orders', order.id);
    // Passes the lines of the order and not the current cart, so something added in the meantime
    // isn't named here.
    this.orders.removed(order.cart);
    this.orders.activeDiscountCode.set(null);
    this.orders.orderNotes.set(null);
    this.orders.made.update((count) => count + 1);
    this.shipping.selectedShippingMethod.set(null);
    this.shipping.selectedShippingAddress.set(null);
    const bought = order.cart.map(({ product }) => product);
    // what it leads to is closed until then
    const waits = !order.paid && order.price > 0 && bought.some((one) => one.addToGroup?.length);
    // The last product with a route decides. If the second leads to '/a' and the third to '/b',
    // the person goes to '/b'.
    const next = bought.findLast((one) => one.onPurchaseRoute)?.onPurchaseRoute ?? '/thanks?mode=product';
    // An unpaid order above 0 with a product that adds to a group goes to the unpaid page,
    // whatever `next` says. An order at price 0 has nothing left to pay and follows `next`.
    const route = waits ? '/thanks?mode=unpaid' : next;
    // The route 'none' leaves the person where they are.
    if (route !== 'none') await this.openLink(route, '/thanks?mode=product');
    return null;
  }

  /**
   * A paid order is labelled with its payment type, an unpaid one 'send'. The currency is that of
   * the order's location, or undefined if that isn't found.
   */
  private trackPurchaseEvent({ price, paid, paymentType, location }: OrderRecord): void {
    const currency = this.locations.returnLocationObjectFromId(location)?.currency;
    this.analytics.sendEvent('ecommerce_purchase', paid ? `paid_${paymentType}` : 'send', null, price, { value: price, currency });
  }

  /**
   * Tells the cases apart by the problem's text: first a discount code, then stock, and anything
   * else is shown as it came.
   */
  private async handleOrderError(order: OrderRecord, problem: string): Promise<void> {
    const isOut = withoutCode(problem);
    if (isOut) {
      const isSaved = await this.feedback.saved(this.overlays.busy(() => this.orders.takeOutCode(problem)));
      // The explanation follows only when the code has been taken out. Otherwise it would speak of
      // a change that wasn't saved.
      return isSaved ? this.feedback.presentAlert('Discount', null, isOut) : undefined;
    }
    // Depends on the exact opening words of the message, so changing them where they are written
    // means changing them here.
    if (!problem.startsWith('Someone beat you to it!')) return this.feedback.presentAlert('Error', null, problem);
    const gone = await this.soldOut(order);
    // Null means that the stock couldn't be checked. An empty list means that it was, and no line
    // counts as gone.
    if (!gone) {
      const unknown = 'An unidentified error occurred verifying that we have available stock. Could not complete order.';
      return this.feedback.presentAlert('Error', null, `${unknown} Please contact support.`);
    }
    // Who was paying for it has changed their mind since
    if (!gone.length) return this.feedback.presentAlert('Inventory', null, 'All of it can be had again. Please try once more.');
    const { role } = await this.overlays.ask({
      header: 'Inventory',
      message:
        `Someone beat you to it!\n\n${gone.length}/${order.cart.length} items in your cart have now sold out.\n\n` +
        'To remove the out of stock items from your cart press below.',
      cssClass: 'keeps-line-breaks',
      buttons: [
        { text: 'Cancel', role: 'cancel', cssClass: 'secondary' },
        { text: 'Remove unavailable', role: 'remove' },
      ],
    });
    // One after the other, each removal waiting for the one before.
    if (role === 'remove') for (const line of gone) await this.orders.removeFromOrder(line);
  }

  /** Which lines can't be had any more, not even fewer of them, or null when that can't be found out. */
  private async soldOut({ cart, location }: OrderRecord) {
    try {
      const answers = await this.overlays.busy(() => firstValueFrom(this.payments.checkInventory(cart, location)));
      // A line counts as gone when its answer is not valid and has nothing left. With 3 wanted and
      // `left` at 1, it isn't in the list, and neither is a line without an answer.
      return cart.filter(({ id }) => answers.some((answer) => answer['id'] === id && !answer['valid'] && !answer['left']));
    } catch (error) {
      console.error(error);
      // Not an empty list, which the caller would announce as everything being available again.
      return null;
    }
  }
}
