import { Injectable, computed, effect, inject, linkedSignal, signal, untracked } from '@angular/core';
import { type LineChoice, cartPath, choiceOf, chosenCart, newLine, withMore } from '#domain/cart';
import { type CheckoutSettings, checkoutSettingsPath, mayOrder } from '#domain/checkout';
import type { DiscountCode } from '#domain/discounts';
import { DocumentError } from '#domain/documents';
import { round } from '#domain/money';
import { type CartLineRecord, type SoldProduct, linePrice, orderTotals } from '#domain/orders';
import { type ShippingAddressRecord, type ShippingMethodRecord, newShippingAddress, unreached } from '#domain/shipping';
import { fullName } from '#domain/user-records';
import { DiscountCodesService } from '../checkout/discount-codes.service';
import { costWriter, isIncluded, membershipFinder } from '../checkout/included';
import { ShippingService } from '../checkout/shipping.service';
import { AnalyticsService } from '../core/analytics.service';
import { AuthService } from '../core/auth.service';
import { everyMinute } from '../core/clock';
import { keepTyped } from '../core/keep-typed';
import { live } from '../core/live';
import { LocationService } from '../core/location.service';
import { perUserSignal } from '../core/per-user-signal';
import { storedList } from '../core/stored-list';
import { UiFeedbackService } from '../core/ui-feedback.service';
import type { Batch } from '../platform/documents/database';
import { tabStore } from '../platform/files/tab-store';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { RewardProgramsService } from '../rewards/reward-programs.service';
import { CartStore } from './cart-store';

/** The person's cart, and what it costs. Members keep theirs; a guest's waits in their tab for an account. */
@Injectable({ providedIn: 'root' })
export class OrderService {
  private readonly analytics = inject(AnalyticsService);
  private readonly auth = inject(AuthService);
  private readonly codes = inject(DiscountCodesService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly locations = inject(LocationService);
  private readonly overlays = inject(Overlays);
  private readonly rewards = inject(RewardProgramsService);
  private readonly shippingChoice = inject(ShippingService);
  private readonly store = new CartStore(this.database);

  readonly user = this.auth.userObject;
  /** Null for guests, who can't order. */
  readonly checkoutSettings = live(() => (this.auth.uid() ? this.database.doc<CheckoutSettings>(checkoutSettingsPath) : null), null);

  private readonly stored = live(() => {
    const uid = this.auth.uid();
    return uid ? this.database.collection<CartLineRecord>(cartPath(uid)) : null;
  }, null);
  private readonly guestCart = storedList(tabStore<CartLineRecord>('guest-cart'));
  /** By the ids of the lines, for as long as they are in the cart. */
  private readonly choices = linkedSignal<CartLineRecord[] | null, Record<string, LineChoice>>({
    source: this.stored,
    computation: (lines, before) =>
      Object.fromEntries(Object.entries(before?.value ?? {}).filter(([id]) => lines?.some((line) => line.id === id))),
  });
  readonly cart = computed(() => {
    const stored = this.stored();
    return stored ? chosenCart(stored, this.choices(), this.rewards.programs(), this.rewards.myRewards()) : this.guestCart();
  });
  private readonly adding = signal(0);
  /** While lines are on their way, an empty cart says nothing. */
  readonly loading = computed(() => !this.auth.checkedLoginStatus() || this.stored.loading() || this.adding() > 0);
  readonly error = this.stored.error;

  /** For the whole order. */
  readonly activeDiscountCode = perUserSignal<DiscountCode>();
  readonly orderNotes = perUserSignal<string>();
  /** How many were sent since the app was opened. What was said about a product goes with its order, too. */
  readonly made = signal(0);

  private readonly location = computed(() => this.locations.returnLocationObjectFromId(this.auth.getCurrentActiveLocationLid()));
  readonly taxName = computed(() => this.location()?.taxName || 'Tax');
  private readonly totalsWith = (shippingMethod: ShippingMethodRecord | null) =>
    orderTotals(this.cart(), {
      discountCode: this.activeDiscountCode(),
      shippingMethod,
      location: this.auth.getCurrentActiveLocationLid(),
      taxRate: this.location()?.taxRate,
    });
  private readonly totals = computed(() => this.totalsWith(this.shippingChoice.selectedShippingMethod()));
  /** With what the cart says about it. */
  readonly methodPrice = (method: ShippingMethodRecord) => this.totalsWith(method).shipping;
  readonly total = computed(() => this.totals().total);
  /** The tax in the total. */
  readonly gst = computed(() => this.totals().tax);
  readonly shipping = computed(() => this.totals().shipping);
  /** What the code for the whole order takes off. */
  readonly returnOrderDiscountValue = computed(() => this.totals().discount);

  /** Whether a code that applies by itself pays for all of a line. */
  readonly isIncluded = (line: CartLineRecord) => !!line.discountActive?.autoApply && isIncluded(line, line.discountActive);
  private readonly cost = costWriter();
  readonly costs = (line: CartLineRecord) => this.cost(this.isIncluded(line), line.price);
  private readonly membershipOf = membershipFinder();
  /** The one that pays for the whole order. */
  readonly membership = computed(() => {
    const lines = this.total() ? [] : this.cart().filter(({ price, discount }) => price || discount);
    const names = new Set(lines.map((line) => (this.isIncluded(line) ? this.membershipOf(line.discountActive) : null)));
    return names.size === 1 ? [...names][0] : null;
  });

  readonly checkIfAnyProductDiscountCodesInOrder = computed(() => this.cart().some(({ discount }) => discount > 0));

  readonly showPay = computed(() => this.mayOrder('allowedPaidOrderingGroups'));
  readonly showSend = computed(() => this.mayOrder('allowedUnpaidOrderingGroups'));
  /** Where the order goes. Whoever collects it does so at the location. */
  readonly shippingAddress = computed((): ShippingAddressRecord | null => {
    const method = this.shippingChoice.selectedShippingMethod();
    if (!method || method.requiresAddress) return this.shippingChoice.selectedShippingAddress();
    const { streetAddress, city, state, postcode, country } = this.location()?.address ?? {};
    const address = { streetAddress: streetAddress ?? '', city: city ?? '', state: state ?? '', postcode: postcode ?? '' };
    return { ...newShippingAddress(), ...address, country: country ?? '', recipientName: fullName(this.user()!) };
  });
  /** The country of the chosen address, where this method doesn't go there. */
  readonly unreached = (method: ShippingMethodRecord) =>
    unreached(method, this.shippingChoice.selectedShippingAddress(), this.location()?.address.country ?? '');
  /** True when nothing is missing, whatever the name says. */
  readonly sendPayDisabled = computed(() => {
    const method = this.shippingChoice.selectedShippingMethod();
    return !this.checkoutSettings()?.requireShippingSelection || !!(method && this.shippingAddress() && this.unreached(method) === null);
  });

  readonly round = round;

  constructor() {
    effect(() => {
      const [uid, lines] = [this.auth.uid(), this.guestCart()];
      if (uid && lines.length && everyMinute()) untracked(() => lines.forEach((line) => void this.takeAlong(uid, line)));
    });
    // it has gone with what was ordered, even if the answer was lost
    effect(() => {
      if (this.orderNotes() && this.stored()?.length === 0) this.orderNotes.set(null);
    });
    keepTyped<{ notes: string }>(
      computed(() => this.auth.uid() && 'order'),
      () => (this.orderNotes() && this.cart().length ? { notes: this.orderNotes()! } : null),
      ({ notes }) => this.orderNotes.update((now) => now ?? notes),
    );
  }

  private mayOrder(list: 'allowedPaidOrderingGroups' | 'allowedUnpaidOrderingGroups'): boolean {
    return !!this.user() && mayOrder(this.checkoutSettings()?.[list], this.auth.mygroups());
  }

  /** Of the product's options, those that are `active` come along. */
  async addToOrder(product: SoldProduct, quantity = 1, showCart = true): Promise<void> {
    const line = newLine(product, quantity);
    if (this.activeDiscountCode()) {
      this.activeDiscountCode.set(null);
      void this.feedback.presentToastWithOptions(
        'Removed the active order discount code. You can re-add if your discount code is compatible with this product.',
      );
    }
    if (!(await this.keep(line))) return;
    if (showCart) this.feedback.utilityMode.set('cart');
    this.tell('add_to_cart', line);
  }

  private async keep(line: CartLineRecord): Promise<boolean> {
    const uid = this.auth.uid();
    if (uid) return this.storing(this.addForMember(uid, line));
    const same = this.guestCart().find(({ product }) => choiceOf(product) === choiceOf(line.product));
    if (!same) this.guestCart.update((lines) => [...lines, { ...line, id: this.database.newId() }]);
    else this.guestCart.update((lines) => lines.map((one) => (one === same ? { ...one, ...withMore(one, line) } : one)));
    return true;
  }

  private async addForMember(uid: string, line: CartLineRecord): Promise<void> {
    const code = await this.codes.automatic({ kind: 'product', id: line.product.id }).catch((error: unknown) => {
      console.error(error);
      return null;
    });
    const priced = { ...line, discountActive: code };
    await this.store.add(uid, { ...priced, ...linePrice(priced) }, this.stored());
    if (code) void this.feedback.presentToastWithOptions(`Discount code ${(code.name ?? '').toLowerCase()} auto applied.`);
  }

  private async storing(write: Promise<unknown>): Promise<boolean> {
    this.adding.update((count) => count + 1);
    try {
      return await this.feedback.saved(write);
    } finally {
      this.adding.update((count) => count - 1);
    }
  }

  private readonly underWay = new Set<string | null>();

  /** Whoever signs in finds what they have put into the cart before. It waits in their tab until it has arrived, or is refused. */
  private async takeAlong(uid: string, line: CartLineRecord): Promise<void> {
    if (this.underWay.has(line.id)) return;
    this.underWay.add(line.id);
    let waits = false;
    const adding = this.addForMember(uid, line).catch((error: unknown) => {
      waits = error instanceof DocumentError && ['offline', 'failed'].includes(error.code);
      if (!waits) throw error;
      console.warn(error);
    });
    await this.storing(adding);
    if (!waits) this.guestCart.update((lines) => lines.filter(({ id }) => id !== line.id));
    this.underWay.delete(line.id);
  }

  /** The price follows. */
  async setQuantity(line: CartLineRecord, quantity: number): Promise<boolean> {
    return this.feedback.saved(this.store.setQuantity(this.auth.uid()!, line, quantity));
  }

  async removeFromOrder(line: CartLineRecord): Promise<void> {
    const uid = this.auth.uid();
    if (!uid) this.guestCart.update((lines) => lines.filter((one) => one !== line));
    else if (!(await this.feedback.saved(this.database.doc(`${cartPath(uid)}/${line.id}`).delete()))) return;
    this.removed([line]);
  }

  /** Empties the cart as a part of another change, which says whether it was made. */
  async emptyWith(change: (empty: (batch: Batch) => void) => Promise<boolean>): Promise<void> {
    const lines = this.cart();
    const path = cartPath(this.auth.uid()!);
    if (await change((batch) => lines.forEach(({ id }) => batch.delete(`${path}/${id}`)))) this.removed(lines);
  }

  /** Says that lines have gone, as when they were ordered. */
  removed(lines: readonly CartLineRecord[]): void {
    for (const line of lines) this.tell('remove_from_cart', line);
    this.feedback.utilityMode.set('utility');
  }

  private tell(event: string, { product: { id, title } }: CartLineRecord): void {
    this.analytics.sendEvent(event, id, title, null, { item_id: id, item_name: title });
  }

  /** A line has one discount: a code, or a reward. Without a choice it has the code that it came with. */
  private choose({ id }: CartLineRecord, choice: Partial<LineChoice> | null): void {
    this.choices.update(({ [id!]: _, ...others }) => ({
      ...others,
      ...(choice && { [id!]: { discountActive: null, rewardActive: null, ...choice } }),
    }));
  }

  addProductDiscountCode = (line: CartLineRecord, code: DiscountCode) => this.choose(line, { discountActive: code });
  removeProductDiscountCode = (line: CartLineRecord) => this.choose(line, {});
  applyRewardToCartItem = (line: CartLineRecord) => this.choose(line, { rewardActive: line.rewardEligible });
  removeRewardClaimFromCartItem = (line: CartLineRecord) => this.choose(line, null);

  /**
   * Takes out the code for which the backend has refused the order: that of the line which it names, or else that for the whole order.
   * What applies by itself is asked for again, for all lines, as it often ends for all of them.
   */
  async takeOutCode(problem: string): Promise<void> {
    const discounted = this.cart().filter(({ discountActive }) => discountActive);
    const isNamed = ({ product }: CartLineRecord) => problem.includes(`"${product.title}"`);
    if (!discounted.some(isNamed)) return this.activeDiscountCode.set(null);
    const renewed = discounted.filter((line) => line.discountActive!.autoApply || isNamed(line));
    await Promise.all(
      renewed.map(async (line) => {
        const code = await this.codes.automatic({ kind: 'product', id: line.product.id });
        await this.store.setCode(this.auth.uid()!, line, code);
        this.choose(line, null);
      }),
    );
  }

  /** Until it is closed. */
  async displayCart(): Promise<void> {
    await this.overlays.openNamed('cart');
  }
}
