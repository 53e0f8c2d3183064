import { DestroyRef, Injectable, inject, signal } from '@angular/core';
import { type BookingLine, type ProductLine, totalOf } from '#domain/pos';
import { type PosPayment, recordsOf } from '#domain/pos-records';
import type { DocumentError } from '#domain/documents';
import { toCents } from '#domain/money';
import { textOf } from '#domain/encoding';
import { AuthService } from '../core/auth.service';
import type { ApiError } from '../core/cloud-api';
import { setCopies } from '../core/update-copies';
import { LocationService } from '../core/location.service';
import { PaymentService } from '../core/payment.service';
import { DATABASE } from '../platform/hosts';
import { RewardProgramsService } from '../rewards/reward-programs.service';
import { PosTransaction } from './sale';
import { type Say, plural, stopping } from './stop';

interface PaidLines {
  cart: readonly ProductLine[];
  bookingCart: readonly BookingLine[];
}

/** A sale that may be charged or stored by now: answers can be lost. */
interface Begun {
  /** The order's, if there is one. The charge goes by it, too. */
  id: string;
  /** What is sold, to whom and for how much. */
  basket: string;
  lines: readonly string[];
  /** One of its records. If that is stored, all of them are. */
  path: string;
  byCard: boolean;
  /** What the card has paid, as soon as that is known. */
  charged: number | null;
}

const givenBack = 410;

/** Takes the money for products and bookings, and stores them together. Nobody pays twice, and nobody for nothing. */
@Injectable()
export class SaleService {
  private readonly auth = inject(AuthService);
  private readonly pos = inject(PosTransaction);
  private readonly database = inject(DATABASE);
  private readonly locations = inject(LocationService);
  private readonly payments = inject(PaymentService);
  private readonly rewards = inject(RewardProgramsService);

  readonly begun = signal<Begun | null>(null);
  /** What was paid by card for lines that couldn't be stored yet, and why not. */
  readonly unstored = signal<{ charged: number | null; reason: string } | null>(null);

  readonly kept = { begun: this.begun, unstored: this.unstored };

  constructor() {
    // who has emptied it stores nothing of it any more
    inject(DestroyRef).onDestroy(() => {
      if (!this.pos.hasLines()) void this.callOff().catch((error: unknown) => console.error(error));
    });
  }

  /** Stops where something is taken by now, unless staff book it `anyway`. */
  async sell(lines: PaidLines, anyway: boolean, say: Say): Promise<void> {
    const before = this.begun();
    if (before && (await this.isStored(before))) {
      this.sold(before);
      const isLeft = ({ id }: { id: string }) => !before.lines.includes(id);
      return this.sell({ cart: lines.cart.filter(isLeft), bookingCart: lines.bookingCart.filter(isLeft) }, anyway, say);
    }
    const basket = this.basketOf(lines);
    const { customer, shippingMethod: sent, shippingAddress: to } = basket;
    const costs = [...lines.cart, ...lines.bookingCart].map(({ id, price, rewardActive }) => [id, price, rewardActive]);
    const text = textOf([costs, basket.total, basket.card, customer.uid, sent?.id ?? null, to?.id ?? null]);
    if (before && before.basket !== text) {
      say('Giving back what was paid before');
      await this.callOff().catch(stopping('What the card paid before could not be given back yet. Please press "Submit" again.'));
    }
    if (!lines.cart.length && !lines.bookingCart.length) return;

    const { total, card } = basket;
    const byCard = !!card && total.price > 0;
    if (!this.begun()) this.begin(lines, text, byCard);
    if (byCard) say('Processing payment');
    const payment = byCard ? await this.charge(lines, text, card, total.price) : this.pos.returnPayment(null);
    say(lines.cart.length ? 'Submitting order' : `Adding booking${plural(lines.bookingCart)}`);
    await this.store(lines, anyway, basket, payment);
  }

  private basketOf({ cart, bookingCart }: PaidLines) {
    const { pos } = this;
    const { location: _, stripeCustomerId: __, ...customer } = pos.customer();
    const card = pos.paymentSource()?.id ?? null;
    const [shippingMethod, shippingAddress] = [pos.selectedShippingMethod(), pos.selectedShippingAddress()];
    const fees = card && pos.applyInappPaymentFees() ? pos.checkoutSettings() : null;
    const total = totalOf({ cart, bookingCart, shippingMethod }, fees ?? null);
    return { cart, bookingCart, shippingMethod, shippingAddress, customer, card, total };
  }

  private begin({ cart, bookingCart }: PaidLines, basket: string, byCard: boolean): Begun {
    const id = this.database.newId();
    const path = cart.length ? `orders/${id}` : `bookings/${bookingCart[0]!.id}`;
    const begun = { id, basket, path, lines: [...cart, ...bookingCart].map((line) => line.id), byCard, charged: null };
    this.begun.set(begun);
    return begun;
  }

  /** What has been charged for this sale before is answered again. If it has gone back meanwhile, this is a new one. */
  private async charge(lines: PaidLines, basket: string, card: string, price: number): Promise<PosPayment> {
    const uid = this.pos.returnUserProperty('uid')!;
    const ask = ({ id: saleId }: Begun) =>
      this.payments.posPaymentConfirmation(uid, toCents(price), card, { saleId, location: this.auth.getCurrentActiveLocationLid() });
    const { id } = await ask(this.begun()!)
      .catch((error: ApiError) => (error.status === givenBack ? ask(this.begin(lines, basket, true)) : Promise.reject(error)))
      .catch(stopping('Error processing payment on card.'));
    this.begun.update((begun) => begun && { ...begun, charged: price });
    return this.pos.returnPayment(id);
  }

  private async store(
    { cart, bookingCart }: PaidLines,
    anyway: boolean,
    basket: ReturnType<typeof this.basketOf>,
    payment: PosPayment,
  ): Promise<void> {
    const { pos } = this;
    const begun = this.begun()!;
    const { order, bookings } = recordsOf({
      ...basket,
      id: begun.id,
      cart,
      bookingCart,
      payment,
      inappFee: basket.total.inappFee,
      note: pos.noteMode() === 'invoice' ? pos.userNotes() || null : null,
      waitlist: pos.toggleWaitlist(),
      anyway,
      location: this.auth.getCurrentActiveLocationLid() ?? '',
      locations: this.locations.locations(),
      settings: pos.checkoutSettings() ?? null,
    });
    const batch = this.database.batch();
    if (order) setCopies(batch, 'orders', order);
    for (const booking of bookings) setCopies(batch, 'bookings', booking);
    await batch.commit().catch((error: Error) => {
      // "Submit" finds out by itself whether it was saved all the same
      const reason = (error as DocumentError).code === 'offline' ? 'The connection was lost.' : error.message;
      this.unstored.set({ charged: begun.charged, reason });
      const subHeader = begun.charged === null ? 'This could not be saved.' : 'The card was charged, but this could not be saved.';
      const again = begun.charged === null ? '' : ' The card is not charged again.';
      return stopping(`${reason}\n\nPress "Submit" to try again.${again}`, { subHeader })(error);
    });
    const { uid } = basket.customer;
    this.sold(begun);
    if (!uid) return;
    if (order) void this.rewards.earnFor('orders', order.id, uid);
    for (const { id } of bookings) void this.rewards.earnFor('bookings', id, uid);
  }

  private isStored = async ({ path }: Begun): Promise<boolean> =>
    !!(await this.database
      .doc(path)
      .get()
      .catch(stopping('Nobody knows yet how the last try went. Please check the connection, and press "Submit" again.')));

  private sold({ lines }: Begun): void {
    const isLeft = ({ id }: { id: string }) => !lines.includes(id);
    if (this.pos.noteMode() === 'invoice') this.pos.clearNote();
    this.pos.cart.update((cart) => cart.filter(isLeft));
    this.pos.bookingCart.update((cart) => cart.filter(isLeft));
    this.forget();
  }

  private forget(): void {
    this.begun.set(null);
    this.unstored.set(null);
  }

  /** Gives back what was charged and never stored. */
  async callOff(): Promise<void> {
    const begun = this.begun();
    if (begun?.byCard) await this.payments.returnPosPayment(begun.id);
    this.forget();
  }
}
