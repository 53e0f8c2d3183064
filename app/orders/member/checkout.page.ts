/*
 * Brings the cart, the shipping choice, discounts, rewards and payment together on one page. The
 * cart, its totals and its codes are kept by `OrderService`, the chosen method and address by
 * `ShippingService`; this class derives what to show from their signals and writes people's
 * choices back to them. Paying and sending unpaid both go through `isReady` first, which leads
 * people to what is missing. Only after that does `CheckoutService` take over.
 */
import { Component, computed, inject } from '@angular/core';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemOption } from '@ionic/angular/ion-item-option';
import { IonItemOptions } from '@ionic/angular/ion-item-options';
import { IonItemSliding } from '@ionic/angular/ion-item-sliding';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { optionsText } from '#domain/cart';
import type { DiscountPlace } from '#domain/discounts';
import { sum, toCents } from '#domain/money';
import type { CartLineRecord } from '#domain/orders';
import { type ShippingAddressRecord, type ShippingMethodRecord, offeredShipping } from '#domain/shipping';
import { asTitle } from '#domain/users';
import { AddressChoiceComponent } from '../../checkout/address-choice.component';
import { CardOnAccountService } from '../../checkout/card-on-account.service';
import { DiscountCodesService } from '../../checkout/discount-codes.service';
import { paidBeforeNote } from '../../checkout/paid-before';
import { NotForSaleComponent } from '../../checkout/not-for-sale.component';
import { PayOrSendComponent } from '../../checkout/pay-or-send.component';
import { ShippingService } from '../../checkout/shipping.service';
import { AnalyticsService } from '../../core/analytics.service';
import { AuthService } from '../../core/auth.service';
import { LocationService } from '../../core/location.service';
import { moneyWriter } from '../../core/money';
import { OpencloseService } from '../../core/openclose.service';
import { PaymentService } from '../../core/payment.service';
import { selectText } from '../../core/select-text';
import { ThemeService } from '../../core/theme.service';
import { missingGuide } from '../../core/to-missing';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { NoneComponent } from '../../kit/page/none.component';
import { Overlays } from '../../platform/overlays/overlays.service';
import { RewardProgramsService } from '../../rewards/reward-programs.service';
import { CheckoutService } from '../checkout.service';
import { askForNotes } from '../ask-for-notes';
import { OrderService } from '../order.service';

/** Where a cart becomes an order. */
@Component({
  selector: 'app-checkout',
  imports: [
    AddressChoiceComponent,
    EmptyComponent,
    IonFooter,
    IonIcon,
    IonItem,
    IonItemOption,
    IonItemOptions,
    IonItemSliding,
    IonLabel,
    IonList,
    IonNote,
    IonRadio,
    IonRadioGroup,
    ListRowComponent,
    MemberPageComponent,
    NavbarComponent,
    NoneComponent,
    NotForSaleComponent,
    PayOrSendComponent,
  ],
  templateUrl: '../../checkout/member/checkout.page.html',
  styleUrl: '../../checkout/member/checkout.page.css',
})
export class CheckoutPage {
  protected readonly money = moneyWriter();
  private readonly analytics = inject(AnalyticsService);
  protected readonly auth = inject(AuthService);
  private readonly cards = inject(CardOnAccountService);
  private readonly codes = inject(DiscountCodesService);
  private readonly feedback = inject(UiFeedbackService);
  private readonly hours = inject(OpencloseService);
  private readonly locations = inject(LocationService);
  private readonly overlays = inject(Overlays);
  protected readonly payments = inject(PaymentService);
  private readonly rewards = inject(RewardProgramsService);
  private readonly theme = inject(ThemeService);
  protected readonly checkout = inject(CheckoutService);
  protected readonly orders = inject(OrderService);
  protected readonly shipping = inject(ShippingService);

  protected readonly settings = this.orders.checkoutSettings;
  private readonly location = computed(() => this.locations.returnLocationObjectFromId(this.auth.getCurrentActiveLocationLid()));
  /**
   * A location that doesn't apply opening hours counts as open at any time, and so does one that
   * isn't known yet.
   */
  protected readonly isOpen = computed(() => this.hours.open() || !this.location()?.applyOpeningHours);
  /**
   * Functions instead of values, so that each reading gets the present state. An order that is
   * under way counts as loading, too.
   */
  protected readonly waiting = {
    loading: () => this.checkout.ordering() || this.orders.loading() || this.settings.loading() || !this.auth.viewerKnown(),
    error: () => this.orders.error() ?? this.settings.error(),
  };

  /**
   * With `||` an empty image address also falls back to the app's icon, which `??` would let
   * through.
   */
  protected readonly image = ({ product }: CartLineRecord) => product.imageUrls?.[0] || this.theme.appIcon();
  /**
   * "Tea" for one, "Tea (3)" for three.
   */
  protected readonly title = ({ product, quantity }: CartLineRecord) => product.title + (quantity > 1 ? ` (${quantity})` : '');
  protected readonly optionsText = optionsText;
  protected readonly asTitle = asTitle;
  /**
   * The line's price already has the discount taken off, so it is added back: 15 with a discount
   * of 5 gives 20.
   */
  protected readonly fullPrice = ({ price, discount }: CartLineRecord) => sum([price, discount]);

  /**
   * The small print of a line, where the first match wins: a discount, then a reward in use, then
   * a reward on offer, or else null.
   */
  protected terms(line: CartLineRecord): string | null {
    const { discount, discountActive, rewardActive, rewardEligible, product, quantity } = line;
    // A code that takes nothing off isn't mentioned. One without a name leaves just "Discount",
    // without a colon.
    if (discount > 0 && discountActive) return ['Discount', discountActive.name].filter(Boolean).join(': ');
    // A reward in use is shown in any case. One that could be used is offered only while there is
    // no code for the whole order, as `manageOrderItem` does.
    const program = rewardActive ?? (this.orders.activeDiscountCode() ? null : rewardEligible);
    if (!program) return null;
    // A reward cost of 50 and a quantity of 2 make 100, and the unit's name is asked for with that
    // number.
    const cost = (product.rewardCost ?? 0) * quantity;
    const price = `${cost} ${this.rewards.returnProgramUnit(program, cost)}`;
    return rewardActive ? `Using ${price}` : `Use ${price}`;
  }

  /**
   * Worked out again when the person's groups or location change, so a method that was on offer
   * can drop out of this list.
   */
  protected readonly methods = computed(() =>
    offeredShipping(this.shipping.shippingMethods(), {
      groups: this.auth.mygroups(),
      locationId: this.auth.getCurrentActiveLocationLid(),
      country: this.location()?.address.country ?? '',
    }),
  );
  /** Instead of a choice, where there is none: only staff can help then. */
  protected readonly noMethod = computed(() =>
    this.shipping.loading() || this.methods().some(({ disabled }) => !disabled)
      ? null
      : `No ${this.settings()!.shippingName} method is offered here right now. Please ask staff.`,
  );
  /** What somebody has to know before they choose it. */
  protected methodNote(method: ShippingMethodRecord): string | null {
    if (method.disabled) return method.disabledMessage;
    if (!method.requiresAddress) return null;
    // Without an address nobody can say yet whether the method gets there, so its countries are
    // listed instead.
    if (!this.shipping.selectedShippingAddress()) return method.restrictToCountries.join(', ');
    const country = this.orders.unreached(method);
    // Only null means that the method gets there. An empty string is an address without a known
    // country that isn't reached, so testing for a falsy value would hide the warning.
    return country === null ? null : `Doesn't go to ${country || 'your address'}`;
  }

  /**
   * A card payment needs the right to pay, a key for the provider and something to charge.
   */
  protected readonly mayPay = computed(() => this.orders.showPay() && this.payments.stripeKeyAvailable() && this.orders.total() > 0);
  protected readonly paidBefore = paidBeforeNote(
    () => toCents(this.checkout.paymentTotal()),
    () => this.auth.getCurrentActiveLocationLid(),
  );
  /**
   * An order that costs nothing can be sent even by people who may not order unpaid, since
   * `mayPay` is false for it.
   */
  protected readonly maySend = computed(() => this.orders.showSend() || this.orders.total() === 0);
  protected readonly hasFees = computed(() => this.settings()?.applyPaymentSurchage || this.settings()?.applyPaymentPercentage);

  /**
   * The id is looked up among the methods on offer now. An unknown or empty one clears the choice.
   */
  protected selectMethod(id: string | null | undefined): void {
    this.shipping.selectedShippingMethod.set(this.methods().find((one) => one.id === id) ?? null);
  }

  protected async manageShippingAddresses(): Promise<void> {
    const { data } = await this.overlays.openNamed<ShippingAddressRecord>('address', { mode: 'add' });
    const selected = this.shipping.selectedShippingAddress;
    // Closing the dialog without an address keeps the present choice. If there is none, the first
    // saved address is taken, or null.
    selected.set(data ?? selected() ?? this.shipping.shippingAddresses()[0] ?? null);
  }

  protected async manageOrderItem(line: CartLineRecord): Promise<void> {
    const hasCode = !!this.orders.activeDiscountCode();
    const { product, discount, discountActive, rewardActive, rewardEligible } = line;
    // What can be done with the line, and when. The second entry decides whether an action is
    // offered. A code for the whole order rules out entering a code for the line or starting a
    // reward.
    const actions: [text: string, offered: unknown, run: () => unknown][] = [
      ['Remove', true, () => this.orders.removeFromOrder(line)],
      ['Change quantity', product.allowQuantitySelect, () => this.adjustQuantity(line)],
      ['Enter a discount code', !discount && !hasCode, () => this.claimDiscountCodeProduct(line)],
      ['Remove discount', discountActive && (discount || hasCode), () => this.orders.removeProductDiscountCode(line)],
      ['Use reward', rewardEligible && !rewardActive && !hasCode, () => this.orders.applyRewardToCartItem(line)],
      ['Remove reward', rewardActive, () => this.orders.removeRewardClaimFromCartItem(line)],
    ];
    // The text is also the button's role, by which the action is found again afterwards, so no two
    // may have the same text.
    const { role } = await this.overlays.ask({
      header: `Edit "${product.title}"`,
      buttons: [...actions.filter(([, offered]) => offered).map(([text]) => ({ text, role: text })), { text: 'Cancel', role: 'cancel' }],
    });
    // "Cancel" isn't in the list, so nothing is found and the optional chain skips the call as
    // well.
    await actions.find(([text]) => text === role)?.[2]();
  }

  private async adjustQuantity(line: CartLineRecord): Promise<void> {
    const typed = await this.overlays.typed('Adjust quantity', 'Change', {
      type: 'number',
      value: line.quantity,
      min: 0,
      max: 100,
      attributes: { onFocus: selectText },
    });
    // Null means that the dialog was cancelled, which needs no message.
    if (typed === null) return;
    const quantity = parseFloat(typed);
    // An empty field parses to NaN, and NaN > 0 is false, so it gets the same message as 0 or a
    // negative number.
    if (quantity > 0) await this.orders.setQuantity(line, quantity);
    else await this.feedback.presentToastWithOptions('Invalid quantity entered. Please try again.');
  }

  private async claimDiscountCodeProduct(line: CartLineRecord): Promise<void> {
    const code = await this.claim({ kind: 'product', id: line.product.id });
    // Kept as the choice for this one line, while `claimDiscountCode` sets the code for the whole
    // order.
    if (code) this.orders.addProductDiscountCode(line, code);
  }

  protected async claimDiscountCode(): Promise<void> {
    const code = await this.claim({ kind: 'order' });
    if (!code) return;
    // The totals are computed from this signal, so they follow without another call.
    this.orders.activeDiscountCode.set(code);
    const step = 'discount_code_added';
    this.analytics.sendEvent('checkout_progress', step, null, null, { checkout_step: step, checkout_option: null });
  }

  private readonly claim = (place: DiscountPlace) => this.codes.enter(place);

  protected async removeDiscountCode(): Promise<void> {
    // The code stays unless the question is answered with yes.
    if (await this.codes.asksToRemove()) this.orders.activeDiscountCode.set(null);
  }

  /**
   * Hands over the signal itself, not its text, so the note can be read and changed in place.
   */
  protected addNote = () => askForNotes(this.overlays, this.orders.orderNotes);

  private readonly toMissing = missingGuide();

  /** Whether nothing is missing. Otherwise people are led to it. */
  private async isReady(): Promise<boolean> {
    // Despite its name, true means ready: either no shipping choice is required, or the chosen
    // method reaches the address.
    if (this.orders.sendPayDisabled()) return true;
    // The method is checked first, since it decides whether an address of one's own is needed.
    // Next comes an address that the method doesn't reach, then saved addresses with none chosen,
    // and last no address at all, where the form opens.
    const method = this.shipping.selectedShippingMethod();
    const choose = `Please choose one under “${asTitle(this.settings()!.shippingName)}” first.`;
    if (!method) await this.toMissing('#shipping', this.noMethod() ?? choose);
    else if (this.orders.shippingAddress()) await this.toMissing('#shipping', this.methodNote(method) ?? 'Please choose another way.');
    else if (this.shipping.shippingAddresses().length) await this.toMissing('#address', 'Please choose an address first.');
    else await this.manageShippingAddresses();
    // Also after an address has just been added: people press the button again, with the new
    // address in view.
    return false;
  }

  protected async pay(): Promise<void> {
    if (await this.isReady()) await this.checkout.pay();
  }

  protected async sendUnpaidHandler(): Promise<void> {
    if (!(await this.isReady())) return;
    const { reqCardOnAccountForSend, reqCardOnAccountMessage } = this.settings()!;
    // The card is asked for only where the settings demand it, and without one the order isn't
    // sent.
    if (!reqCardOnAccountForSend || (await this.cards.isThere(reqCardOnAccountMessage))) await this.checkout.sendUnpaidOrder();
  }
}
