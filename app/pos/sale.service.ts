import { DestroyRef, Injectable, inject, signal } from '@angular/core';
import { type BookingLine, type ProductLine, totalOf } from '#domain/pos';
import { type PosPayment, recordsOf } from '#domain/pos-records';
import type { DocumentError } from '#domain/documents';
import type { OrderRecord } from '#domain/orders';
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
  byCard: boolean;
  /** What the card has paid, as soon as that is known. */
  charged: number | null;
}

const givenBack = 410;

/** What was called off goes on under this id, in each tab that has it. */
function nextId(id: string): string {
  const [first, tries = 1] = id.split('-');
  return `${first}-${Number(tries) + 1}`;
}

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
    const stored = before ? await this.storedLines(before) : [];
    if (stored.length) {
      this.sold(stored);
      const isLeft = ({ id }: { id: string }) => !stored.includes(id);
      return this.sell({ cart: lines.cart.filter(isLeft), bookingCart: lines.bookingCart.filter(isLeft) }, anyway, say);
    }
    const basket = this.basketOf(lines);
    const { customer, shippingMethod: sent, shippingAddress: to } = basket;
    const costs = [...lines.cart, ...lines.bookingCart].map(({ id, price, rewardActive }) => [id, price, rewardActive]);
    const text = textOf([costs, basket.total, basket.card, customer.uid, sent?.id ?? null, to?.id ?? null]);
    const { total, card } = basket;
    const byCard = !!card && total.price > 0;
    const isEmpty = !lines.cart.length && !lines.bookingCart.length;
    if (before && before.basket !== text) {
      await this.callOff().catch(stopping('The last try could not be called off yet. Please press "Submit" again.'));
      if (isEmpty) return;
      this.begin(lines, text, byCard, nextId(before.id));
      return this.sell(lines, anyway, say);
    }
    if (isEmpty) return;

    const { id } = before ?? this.begin(lines, text, byCard);
    if (byCard) say('Processing payment');
    const payment = byCard ? await this.charge(id, card, total.price) : this.pos.returnPayment(null);
    if (!payment) {
      this.begin(lines, text, byCard, nextId(id));
      return this.sell(lines, anyway, say);
    }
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

  private begin({ cart, bookingCart }: PaidLines, basket: string, byCard: boolean, id = this.database.newId()): Begun {
    const begun = { id, basket, lines: [...cart, ...bookingCart].map((line) => line.id), byCard, charged: null };
    this.begun.set(begun);
    this.unstored.set(null);
    return begun;
  }

  /** What has been charged for this sale before is answered again. Null if it was called off meanwhile. */
  private async charge(saleId: string, card: string, price: number): Promise<PosPayment | null> {
    const uid = this.pos.returnUserProperty('uid')!;
    const location = this.auth.getCurrentActiveLocationLid();
    const paid = await this.payments
      .posPaymentConfirmation(uid, toCents(price), card, { saleId, location })
      .catch((error: ApiError) => (error.status === givenBack ? null : Promise.reject(error)))
      .catch(stopping('Error processing payment on card.'));
    if (!paid) return null;
    this.begun.update((begun) => begun && { ...begun, charged: price });
    return this.pos.returnPayment(paid.id);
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
    this.sold(begun.lines);
    if (!uid) return;
    if (order) void this.rewards.earnFor('orders', order.id, uid);
    for (const { id } of bookings) void this.rewards.earnFor('bookings', id, uid);
  }

  /** Those that are stored by now, by this tab or another one. */
  private async storedLines({ id, lines }: Begun): Promise<string[]> {
    const read = <T>(path: string) => this.database.doc<T>(path).get();
    const [order, ...bookings] = await Promise.all([
      read<OrderRecord>(`orders/${id}`),
      ...lines.map((line) => read(`bookings/${line}`)),
    ]).catch(stopping('Nobody knows yet how the last try went. Please check the connection, and press "Submit" again.'));
    return [...(order?.cart ?? []).flatMap((line) => line.id ?? []), ...lines.filter((_, place) => bookings[place])];
  }

  private sold(lines: readonly string[]): void {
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
    // the next sale may have begun meanwhile
    if (this.begun() === begun) this.forget();
  }
}
