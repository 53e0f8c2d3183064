import { DestroyRef, Injectable, effect, inject, signal } from '@angular/core';
import { type BookingLine, type ProductLine, totalOf } from '#domain/pos';
import { spentElsewhere } from '#domain/pos-offers';
import { type PosPayment, recordsOf } from '#domain/pos-records';
import type { DocumentError } from '#domain/documents';
import { toCents } from '#domain/money';
import { textOf } from '#domain/encoding';
import type { ApiError } from '../core/cloud-api';
import { setCopies } from '../core/update-copies';
import { LocationService } from '../core/location.service';
import { hold, mayBeElsewhere } from '../core/other-tabs';
import { PaymentService } from '../core/payment.service';
import { DATABASE } from '../platform/hosts';
import { RewardProgramsService } from '../rewards/reward-programs.service';
import { PosTransaction } from './sale';
import { SoldBefore, firstId } from './sold-before.service';
import { type Say, plural, refused, stopping } from './stop';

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

/** How the backend answers where another tab has charged something else for the same sale, and where the next id is to be used. */
const [changed, goesOnAsNext] = [409, 410];

/** What was called off, and what is left once the rest is sold, goes on under this id, in each tab that has it. */
function nextId(id: string): string {
  const [first, tries = 1] = id.split('-');
  return `${first}-${Number(tries) + 1}`;
}

/** What a tab holds while it sells. */
const selling = (id: string) => `sale ${firstId(id)}`;

/** Takes the money for products and bookings, and stores them together. Nobody pays twice, and nobody for nothing. */
@Injectable()
export class SaleService {
  private readonly pos = inject(PosTransaction);
  private readonly database = inject(DATABASE);
  private readonly locations = inject(LocationService);
  private readonly payments = inject(PaymentService);
  private readonly rewards = inject(RewardProgramsService);
  private readonly soldBefore = inject(SoldBefore);

  readonly begun = signal<Begun | null>(null);
  /** What was paid by card for lines that couldn't be stored yet, and why not. */
  readonly unstored = signal<{ charged: number | null; reason: string } | null>(null);

  readonly kept = { begun: this.begun, unstored: this.unstored };

  constructor() {
    effect((release) => {
      if (this.pos.hasPaidLines()) release(hold(selling(this.pos.saleId())));
    });
    // who has emptied it stores nothing of it any more
    inject(DestroyRef).onDestroy(() => {
      if (!this.pos.hasLines()) void this.giveUp().catch((error: unknown) => console.error(error));
    });
  }

  /** Leaves in the transaction what nobody has sold yet, in this tab or another one. */
  async takeOutSold(): Promise<void> {
    const { pos } = this;
    const begun = this.begun();
    // one that an earlier version kept has none
    pos.saleId.update((id) => id || (begun?.id ?? this.database.newId()));
    const sold = await this.soldBefore.takeOut([pos.saleId(), ...(begun ? [begun.id] : [])], begun?.lines ?? []);
    while (sold.has(pos.saleId())) pos.saleId.update(nextId);
    if (!begun || ![begun.id, ...begun.lines].some((id) => sold.has(id))) return;
    if (pos.noteMode() === 'invoice') pos.clearNote();
    // another tab may have sold it for cash, after a card was charged here
    await this.callOff().catch((error: unknown) => console.error(error));
    this.forget();
  }

  /** Stops where something is taken by now, but for the bookings that staff want `anyway`. */
  async sell(anyway: ReadonlySet<string>, say: Say): Promise<void> {
    const { pos } = this;
    const lines = { cart: pos.cart(), bookingCart: pos.bookingCart() };
    const basket = this.basketOf(lines);
    const { customer, shippingMethod: sent, shippingAddress: to } = basket;
    const costs = pos.paidLines().map(({ id, price, rewardActive }) => [id, price, rewardActive]);
    const text = textOf([costs, basket.total, basket.card, customer.uid, sent?.id ?? null, to?.id ?? null]);
    const { total, card } = basket;
    const byCard = !!card && total.price > 0;
    const before = this.begun();
    if (before && before.basket !== text) {
      const isChanged = pos.hasPaidLines() && firstId(before.id) === firstId(pos.saleId());
      const end = isChanged ? this.callOff() : this.giveUp();
      await end.catch(stopping('The last try could not be called off yet. Please press the button again.'));
      if (before.id === pos.saleId()) pos.saleId.update(nextId);
    }
    if (!pos.hasPaidLines()) return;

    const { id } = this.begun() ?? this.begin(lines, text, byCard);
    if (byCard) say('Processing payment');
    const payment = byCard ? await this.charge(id, card, total.price) : pos.returnPayment(null);
    if (payment) say(lines.cart.length ? 'Submitting order' : `Adding booking${plural(lines.bookingCart)}`);
    if (payment && (await this.store(lines, anyway, basket, payment))) return;
    if (!payment) {
      this.forget();
      pos.saleId.update(nextId);
    }
    await this.takeOutSold();
    await this.sell(anyway, say);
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
    const begun = { id: this.pos.saleId(), basket, lines: [...cart, ...bookingCart].map((line) => line.id), byCard, charged: null };
    this.begun.set(begun);
    this.unstored.set(null);
    return begun;
  }

  /** What has been charged for this sale before is answered again. Null if it was called off or sold meanwhile. */
  private async charge(saleId: string, card: string, price: number): Promise<PosPayment | null> {
    const uid = this.pos.returnUserProperty('uid')!;
    const location = this.pos.begunAt();
    const paid = await this.payments
      .chargeSaved(uid, toCents(price), card, { saleId, location })
      .catch((error: ApiError) => (error.status === goesOnAsNext ? null : Promise.reject(error)))
      .catch((error: ApiError & Error) =>
        (error.status === changed ? stopping(error.message) : refused('Error processing payment on card.'))(error),
      );
    if (!paid) return null;
    this.begun.update((begun) => begun && { ...begun, charged: price });
    return this.pos.returnPayment(paid.id);
  }

  /** Returns false if another tab was faster. */
  private async store(
    { cart, bookingCart }: PaidLines,
    anyway: ReadonlySet<string>,
    basket: ReturnType<typeof this.basketOf>,
    payment: PosPayment,
  ): Promise<boolean> {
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
      anyway,
      location: pos.begunAt() ?? '',
      locations: this.locations.locations(),
      settings: pos.checkoutSettings() ?? null,
    });
    const storing = this.database.transaction(async (transaction) => {
      const paths = [...(order ? [`orders/${order.id}`] : []), ...bookings.map(({ id }) => `bookings/${id}`)];
      const stored = await Promise.all(paths.map((path) => transaction.get(path)));
      if (stored.some(Boolean)) return false;
      if (order) setCopies(transaction, 'orders', order);
      for (const booking of bookings) setCopies(transaction, 'bookings', booking);
      return true;
    });
    const isStored = await storing.catch((error: Error) => {
      // The next try finds out by itself whether it was saved all the same
      const reason = (error as DocumentError).code === 'offline' ? 'The connection was lost.' : error.message;
      this.unstored.set({ charged: begun.charged, reason });
      const subHeader = begun.charged === null ? 'This could not be saved.' : 'The card was charged, but this could not be saved.';
      const isSpent = error.message.endsWith(spentElsewhere);
      if (isSpent) pos.priceAnew();
      const goesOn = isSpent ? 'What the card has paid goes back then.' : 'The card is not charged again.';
      const again = begun.charged === null ? '' : ` ${goesOn}`;
      return stopping(`${reason}\n\nPress the button again.${again}`, { subHeader })(error);
    });
    if (!isStored) return false;
    const isLeft = ({ id }: { id: string }) => !begun.lines.includes(id);
    if (pos.noteMode() === 'invoice') pos.clearNote();
    pos.cart.update((all) => all.filter(isLeft));
    pos.bookingCart.update((all) => all.filter(isLeft));
    this.forget();
    const { uid } = basket.customer;
    if (!uid) return true;
    if (order) void this.rewards.earnFor('orders', order.id, uid);
    for (const { id } of bookings) void this.rewards.earnFor('bookings', id, uid);
    return true;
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

  /** The same for what was emptied here, unless another tab may be selling it: then the backend does so if nothing comes of it. */
  async giveUp(): Promise<void> {
    const begun = this.begun();
    if (begun && (await mayBeElsewhere(selling(begun.id)))) this.forget();
    else await this.callOff();
  }
}
