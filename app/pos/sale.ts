import { Injectable, type WritableSignal, computed, inject, linkedSignal, resource, signal } from '@angular/core';
import type { BookableItem, BookableRecord } from '#domain/bookables';
import { type CheckoutSettings, checkoutSettingsPath } from '#domain/checkout';
import { byIndex } from '#domain/collections';
import {
  type BookingLine,
  type FormLine,
  type ProductLine,
  type SubscriptionLine,
  bookingLine,
  bookingSum,
  duesOf,
  membershipPrice,
  orderSums,
  productLine,
  totalOf,
  withCode,
  withoutCustomer,
} from '#domain/pos';
import { balancesLeft, thingOf, withAutomaticCode, withEligibility } from '#domain/pos-offers';
import type { PosPayment } from '#domain/pos-records';
import { type Buyer, type DiscountCode, type DiscountedThing, isForBuyer, isForThing, isPersonal } from '#domain/discounts';
import type { FormRecord } from '#domain/forms/form';
import type { SoldProduct } from '#domain/orders';
import { type StripePaymentMethod, cardMethod, countsAsPaid } from '#domain/payments';
import { type RewardProgramRecord, type RewardTalliesRecord, balancesPath } from '#domain/rewards';
import { type SegmentRecord, segmentsPath } from '#domain/segments';
import { type ShippingAddressRecord, type ShippingMethodRecord, defaultAddress } from '#domain/shipping';
import type { SubscribablePlan, SubscribableRecord } from '#domain/subscriptions';
import { type MembershipRecord, type UserRecord, toldName } from '#domain/user-records';
import { copy } from '#domain/encoding';
import { UserSearchPosService } from '../accounts/user-search-pos.service';
import { AuthService } from '../core/auth.service';
import { live } from '../core/live';
import { LocationService } from '../core/location.service';
import { PaymentService } from '../core/payment.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { DATABASE } from '../platform/hosts';
import type { CardElement } from '../platform/payments/payments';
import { cardName, soldName } from './texts';

/** What is to become of a segment: joined, or left. */
type SegmentMark = 'activate' | 'deactivate';

/** Changes when staff change the line, and not with what follows from that. */
export const choiceOf = ({ id, rewardActive }: ProductLine | BookingLine): string => `${id} ${rewardActive}`;

/**
 * One transaction at the till, which all panels of the page share. The page provides it. Nothing here is stored before
 * `SubmissionService.submit()`.
 */
@Injectable()
export class PosTransaction {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly locations = inject(LocationService);
  private readonly payments = inject(PaymentService);
  private readonly feedback = inject(UiFeedbackService);
  private readonly search = inject(UserSearchPosService);

  readonly checkoutSettings = live(() => this.database.doc<CheckoutSettings>(checkoutSettingsPath), null);
  readonly discountCodes = computed(() => this.checkoutSettings()?.discountCodes ?? []);
  private readonly segments = live(() => this.database.collection<SegmentRecord>(segmentsPath), []);
  readonly userGroups = computed(() => this.segments().toSorted(byIndex) as (SegmentRecord & { id: string })[]);

  // the lines

  /** The order's id, made with the first line, so that each tab that has this sale stores it once. */
  readonly saleId = signal('');
  readonly cart = signal<readonly ProductLine[]>([]);
  readonly bookingCart = signal<readonly BookingLine[]>([]);
  readonly subscribableCart = signal<readonly SubscriptionLine[]>([]);
  readonly formCart = signal<readonly FormLine[]>([]);
  /** What has a price, and can be paid for at once. */
  readonly paidLines = computed(() => [...this.cart(), ...this.bookingCart()]);
  readonly hasPaidLines = computed(() => this.paidLines().length > 0);
  readonly hasLines = computed(() => this.hasPaidLines() || this.subscribableCart().length + this.formCart().length > 0);
  /** "mug (1), yoga (tonight)" */
  readonly contents = computed(() =>
    [...this.cart(), ...this.bookingCart(), ...this.subscribableCart(), ...this.formCart()].map(soldName).join(', '),
  );

  /** The next product, or the next items that are booked together, take it, if it is for them. */
  readonly selectedDiscountCode = signal<DiscountCode | null>(null);

  /** A product with its option records, of which the chosen ones are `active`. */
  addToCart(product: SoldProduct, quantity: number): void {
    const line = productLine(product, quantity, this.taxRate());
    this.beginSale();
    this.cart.update((lines) => [...lines, ...this.withSelectedCode([line])]);
  }

  /** A line for each item. Only an appointment needs the time at which it begins. Those that are `waiting` go on the waiting list. */
  addToBookableCart(
    bookable: BookableRecord,
    items: readonly BookableItem[],
    time: Date | null = null,
    waiting: readonly BookableItem[] = [],
  ): void {
    const [here, there] = [this.currencyAt(null), this.currencyAt(this.locations.standing(bookable.availableAt))];
    // one payment has one currency
    if (here && there && here !== there) {
      const text = `"${bookable.name}" is sold in ${there.toUpperCase()}, and this till takes ${here.toUpperCase()}.`;
      return void this.feedback.presentToast(text, 4000);
    }
    const added = items.map((item) => bookingLine(bookable, item, time, waiting.includes(item)));
    this.beginSale();
    this.bookingCart.update((lines) => [...lines, ...this.withSelectedCode(added)]);
  }

  private beginSale(): void {
    if (!this.hasPaidLines()) this.saleId.set(this.database.newId());
  }

  addToSubscribableCart(subscribable: SubscribableRecord, plan: SubscribablePlan | null): void {
    // only a card pays each month
    this.paymentMethod.set(null);
    this.subscribableCart.update((lines) => [...lines, { id: this.database.newId(), ...copy({ subscribable, plan }) }]);
  }

  /** The form with its answers. Pictures and files among them are data URLs until they are submitted. */
  addToFormCart(form: FormRecord): void {
    this.formCart.update((lines) => [...lines, { id: this.database.newId(), form: copy(form) }]);
  }

  removeFromCart = (place: number): void => this.removePaid(this.cart, place);
  removeFromBookingCart = (place: number): void => this.removePaid(this.bookingCart, place);
  removeFromSubscribableCart = (place: number): void => this.subscribableCart.update((lines) => lines.toSpliced(place, 1));
  removeFromFormCart = (place: number): void => this.formCart.update((lines) => lines.toSpliced(place, 1));

  /** The others may cost something else without it: a member's own place is the first one. */
  private removePaid<L>(lines: WritableSignal<readonly L[]>, place: number): void {
    this.submitted.set([]);
    lines.update((all) => all.toSpliced(place, 1));
  }

  /**
   * Makes something else of each product and booking line, or leaves it as it is: `withCode`, `withClaim` and `withoutClaim` of
   * `#domain/pos` give a line with its new price.
   */
  changeLines(change: <L extends ProductLine | BookingLine>(line: L) => L): void {
    this.cart.update((lines) => lines.map(change));
    this.bookingCart.update((lines) => lines.map(change));
  }

  /** New lines for one thing. */
  private withSelectedCode<L extends ProductLine | BookingLine>(lines: readonly L[]): readonly L[] {
    const code = this.selectedDiscountCode();
    // it may have been chosen for something else that is open beside it
    if (!code || !lines[0] || !this.mayTake(code, thingOf(lines[0]))) return lines;
    this.selectedDiscountCode.set(null);
    return lines.map((line) => withCode(line, code));
  }

  /** Whether the customer may have a code for this. Until when and how often is up to staff. */
  mayTake(code: DiscountCode, thing: DiscountedThing): boolean {
    return isForThing(code, thing) && isForBuyer(code, { uid: this.uid() ?? '', groups: this.memberships().map(({ id }) => id) });
  }

  private readonly here = computed(() => this.locations.returnLocationObjectFromId(this.auth.getCurrentActiveLocationLid()));
  private readonly taxRate = () => this.here()?.taxRate ?? null;
  private readonly currencyAt = (id: string | null) => (this.locations.returnLocationObjectFromId(id) ?? this.here())?.currency ?? null;

  /** What has been submitted costs what staff have read, until they change it or the customer. */
  private readonly submitted = signal<readonly string[]>([]);
  keepPrices = (): void => this.submitted.set(this.paidLines().map(choiceOf));

  readonly keepsPrices = computed(() => this.submitted().length > 0);
  /** Nothing was stored, and the lines cost what they do by now. */
  priceAnew = (): void => this.submitted.set([]);

  private readonly isSubmitted = (line: ProductLine | BookingLine) => this.submitted().includes(choiceOf(line));

  /** Looks for the codes that apply by themselves. */
  applyCodes(codes: readonly DiscountCode[], buyer: Buyer): void {
    const lines = this.paidLines();
    this.changeLines((line) => (this.isSubmitted(line) ? line : withAutomaticCode(line, codes, buyer, lines)));
  }

  /** Finds out what else these balances could pay for, and whether they still cover what they are to pay for. */
  offerRewards(programs: readonly RewardProgramRecord[], balances: RewardTalliesRecord): void {
    const left = balancesLeft(this.paidLines(), balances);
    this.changeLines((line) => (line.rewardActive && this.isSubmitted(line) ? line : withEligibility(line, programs, left)));
  }

  // the customer: somebody with an account, a guest, or somebody new

  readonly selectedUser = signal<UserRecord | null>(null);
  readonly guestDesignation = signal(false);
  readonly addDesignation = signal(false);
  readonly hasCustomer = computed(() => !!this.selectedUser() || this.guestDesignation() || this.addDesignation());
  private readonly uid = computed(() => this.selectedUser()?.uid ?? null);

  /** As typed. They also name a guest or somebody new. */
  readonly firstNameSearch = this.search.firstName;
  readonly lastNameSearch = this.search.lastName;
  readonly emailNameSearch = this.search.email;
  readonly telephoneSearch = this.search.telephone;

  readonly memberships = live(() => this.ofCustomer<MembershipRecord>('groups'), []);
  /** Nobody knows yet what the lines cost this customer. */
  readonly isPricing = computed(() => this.checkoutSettings.loading() || this.memberships.loading() || this.tallies.loading());
  readonly selectedUserShippingAddresses = live(() => this.ofCustomer<ShippingAddressRecord>('shippingAddresses'), []);
  private readonly tallies = live(() => (this.uid() ? this.database.doc<RewardTalliesRecord>(balancesPath(this.uid()!)) : null), null);
  readonly selectedUserRewards = computed<RewardTalliesRecord>(() => this.tallies() ?? {});

  private readonly savedCards = resource({
    params: () => this.uid() ?? undefined,
    loader: async ({ params: uid }) => (await this.payments.getMethods(uid)).data,
  });
  readonly selectedCustomerPaymentMethods = computed<readonly StripePaymentMethod[]>(() =>
    this.savedCards.hasValue() ? this.savedCards.value() : [],
  );
  readonly selectedCustomerPaymentMethodsLoading = this.savedCards.isLoading;

  /** Asks for them again, since there is a new one. */
  async reloadCards(): Promise<readonly StripePaymentMethod[]> {
    const { data } = await this.payments.getMethods(this.uid()!);
    this.savedCards.set(data);
    return data;
  }

  private ofCustomer<T>(collection: string) {
    return this.uid() ? this.database.collection<T>(`users/${this.uid()}/${collection}`) : null;
  }

  selectUser(user: UserRecord): void {
    if (this.uid() === user.uid) return;
    this.forgetCustomer();
    this.selectedUser.set(user);
  }

  /** Forgets the customer, and all that was chosen for them. */
  clearUser(): void {
    this.forgetCustomer();
    this.search.clear();
  }

  private forgetCustomer(): void {
    this.submitted.set([]);
    this.changeLines(withoutCustomer);
    this.selectedDiscountCode.update((code) => (code && isPersonal(code) ? null : code));
    this.selectedUser.set(null);
    this.guestDesignation.set(false);
    this.addDesignation.set(false);
    this.clearGroups();
    this.clearNote();
    this.clearTask();
    this.selectedShippingAddress.set(null);
    this.selectedShippingMethod.set(null);
    this.clearPaymentDetails();
  }

  readonly customer = computed(() => {
    const user = this.selectedUser();
    return {
      uid: user?.uid ?? null,
      firstName: (user ? user.firstName : this.firstNameSearch()) || null,
      lastName: (user ? user.lastName : this.lastNameSearch()) || null,
      typedNames: user?.typedNames ?? null,
      phone: (user ? user.phone : this.telephoneSearch()) || null,
      photo: user?.photo ?? null,
      stripeCustomerId: user?.stripeCustomerId ?? null,
      email: user?.email ?? null,
      location: user ? (user.activeLocation ?? null) : this.auth.getCurrentActiveLocationLid(),
    };
  });

  /** "Anna Berg, anna@example.com" */
  readonly customerName = computed(() => {
    const { email, ...person } = this.customer();
    const name = toldName(person);
    return [name, this.guestDesignation() ? 'Guest' : (email ?? this.emailNameSearch())].filter(Boolean).join(', ');
  });

  returnUserProperty = <K extends keyof ReturnType<typeof this.customer>>(key: K) => this.customer()[key];

  // what is chosen for them

  readonly selectedShippingAddress = signal<ShippingAddressRecord | null>(null);
  readonly selectedShippingMethod = signal<ShippingMethodRecord | null>(null);
  /** What nobody could deliver: products by a way that needs an address, or a membership's boxes, which can go to the customer's default one. */
  readonly undeliverable = computed((): { name: string | null } | null => {
    if (this.selectedShippingAddress()) return null;
    const method = this.cart().length ? this.selectedShippingMethod() : null;
    if (method && method.requiresAddress !== false) return method;
    if (defaultAddress(this.selectedUserShippingAddresses())) return null;
    const line = this.subscribableCart().find(({ subscribable }) => subscribable.subscriptionRequresDelivery);
    return line ? { name: line.subscribable.title } : null;
  });

  /** By the ids of the segments. */
  private readonly segmentMarks = signal<Readonly<Record<string, SegmentMark>>>({});
  /** The marks are confirmed, and count once it is submitted. So do the note and the task. */
  readonly addUserGrouping = signal(false);
  readonly userNotes = signal<string | null>(null);
  readonly userNotesMode = signal<'record' | 'invoice'>('record');
  /** Only what is paid for has an invoice that a note could stand on, and guests have no record. */
  readonly noteMode = computed(() => (this.guestDesignation() ? 'invoice' : this.hasPaidLines() ? this.userNotesMode() : 'record'));
  readonly addNote = signal(false);
  readonly userTaskText = signal<string | null>(null);
  readonly userTaskDueDate = signal<string | null>(null);
  readonly addTask = signal(false);

  clearNote(): void {
    this.addNote.set(false);
    this.userNotes.set(null);
    this.userNotesMode.set('record');
  }

  /** What staff have begun, and `submit()` leaves out as long as they haven't confirmed it. */
  readonly unconfirmed = computed(() => [
    ...(Object.keys(this.segmentMarks()).length && !this.addUserGrouping() ? ['segments'] : []),
    ...(this.userNotes() && !this.addNote() && this.noteMode() === 'record' ? ['note'] : []),
    ...(this.userTaskText() && !this.addTask() ? ['task'] : []),
  ]);

  clearTask(): void {
    this.addTask.set(false);
    this.userTaskText.set(null);
    this.userTaskDueDate.set(null);
  }

  readonly isMember = ({ id }: SegmentRecord): boolean => this.memberships().some((membership) => membership.id === id);
  readonly markOf = ({ id }: SegmentRecord): SegmentMark | null => this.segmentMarks()[id!] ?? null;

  toggleGroup(segment: SegmentRecord): void {
    const { [segment.id!]: marked, ...others } = this.segmentMarks();
    this.segmentMarks.set(marked ? others : { ...others, [segment.id!]: this.isMember(segment) ? 'deactivate' : 'activate' });
  }

  /** Once they have joined and left. */
  clearGroups(): void {
    this.segmentMarks.set({});
    this.addUserGrouping.set(false);
  }

  returnGroups = (mark: SegmentMark) => this.userGroups().filter((segment) => this.markOf(segment) === mark);

  // how it is paid

  /** One of the ways to pay in store. */
  readonly paymentMethod = signal<string | null>(null);
  /** One of the customer's saved cards. */
  readonly paymentSource = signal<StripePaymentMethod | null>(null);
  /** The fields for a new card, from when staff first open them until they are cleared. Another one for each card that is typed in. */
  readonly cardEntry = signal<CardElement | null>(null);
  readonly showAddCard = signal(false);
  /** A card has been typed in, all of it. */
  readonly formComplete = signal(false);
  /** Staff have confirmed that card. */
  readonly addCardDesignation = signal(false);
  /** "Don't charge card": the new one is only saved. */
  readonly onChargeCard = signal(false);
  /** A way to pay in store wins over a card that was typed in. */
  readonly newCardPays = computed(() => !this.paymentMethod() && !this.onChargeCard());
  readonly paysByCard = computed(() => !!this.paymentSource() || (this.formComplete() && this.newCardPays()));
  /** Every card brings them along, until staff take them off. */
  readonly applyInappPaymentFees = linkedSignal(() => this.paysByCard());
  /** "visa 4242", "new card" or "cash": what pays for this transaction. */
  readonly paidWith = computed(() => {
    const card = this.paymentSource();
    return card ? cardName(card) : this.paysByCard() ? 'new card' : this.paymentMethod();
  });
  readonly isPaymentChosen = computed(() => !!this.paymentMethod() || !!this.paymentSource() || this.addCardDesignation());

  /** Whether `submit()` saves the card that was typed in: if staff said so, or if it is what pays. */
  readonly addsCard = computed(
    () => this.formComplete() && (this.addCardDesignation() || (!this.paymentMethod() && !this.paymentSource())),
  );

  togglePaymentMethod(method: string): void {
    this.paymentSource.set(null);
    this.paymentMethod.update((chosen) => (chosen ? null : method));
  }

  togglePaymentSource(card: StripePaymentMethod): void {
    this.paymentMethod.set(null);
    this.paymentSource.update((chosen) => (chosen ? null : card));
  }

  clearPaymentDetails(): void {
    this.paymentMethod.set(null);
    this.paymentSource.set(null);
    this.clearCardAdd();
  }

  clearCardAdd(): void {
    for (const no of [this.showAddCard, this.addCardDesignation, this.formComplete, this.onChargeCard]) no.set(false);
    this.cardEntry()?.remove();
    this.cardEntry.set(null);
  }

  /** What the records say about it. */
  returnPayment(stripePaymentIntentId: string | null): PosPayment {
    if (stripePaymentIntentId) return { method: cardMethod, paid: true, stripePaymentIntentId };
    const method = this.paymentMethod();
    return { method, paid: countsAsPaid(method), stripePaymentIntentId: null };
  }

  // what is kept

  /** Whether there is anything that staff would miss. A customer alone isn't: the next one must not buy in their name. */
  readonly isBegun = computed(
    () => this.hasLines() || !!this.userNotes() || !!this.userTaskText() || !!Object.keys(this.segmentMarks()).length,
  );

  /** The location on whose price tags it was begun, in the money there. It is sold there, also if this device moves on meanwhile. */
  readonly begunAt = linkedSignal<{ isBegun: boolean; here: string | null }, string | null>({
    source: () => ({ isBegun: this.isBegun(), here: this.auth.knownLocation() }),
    computation: ({ isBegun, here }, before) => (isBegun && before?.value) || here,
  });

  /** All that makes up this sale, but for a card that is being typed in. What follows from others comes after them. */
  get kept() {
    const { saleId, cart, bookingCart, subscribableCart, formCart } = this;
    const { selectedUser, guestDesignation, addDesignation, submitted, firstNameSearch, lastNameSearch, emailNameSearch, telephoneSearch } =
      this;
    const { selectedShippingAddress, selectedShippingMethod, segmentMarks, addUserGrouping, userNotes, userNotesMode, addNote } = this;
    const { userTaskText, userTaskDueDate, addTask, paymentMethod, paymentSource, applyInappPaymentFees, begunAt } = this;
    return {
      saleId,
      cart,
      bookingCart,
      subscribableCart,
      formCart,
      selectedUser,
      guestDesignation,
      addDesignation,
      submitted,
      firstNameSearch,
      lastNameSearch,
      emailNameSearch,
      telephoneSearch,
      selectedShippingAddress,
      selectedShippingMethod,
      segmentMarks,
      addUserGrouping,
      userNotes,
      userNotesMode,
      addNote,
      userTaskText,
      userTaskDueDate,
      addTask,
      paymentMethod,
      paymentSource,
      applyInappPaymentFees,
      begunAt,
    };
  }

  /** Leaves nothing of it. */
  empty(): void {
    for (const lines of [this.cart, this.bookingCart, this.subscribableCart, this.formCart]) lines.set([]);
    this.selectedDiscountCode.set(null);
    this.clearUser();
  }

  // what it costs

  private readonly basket = computed(() => ({
    cart: this.cart(),
    bookingCart: this.bookingCart(),
    shippingMethod: this.selectedShippingMethod(),
  }));
  readonly orderSums = computed(() => orderSums(this.basket()));
  readonly bookingSum = computed(() => bookingSum(this.basket()));
  readonly calculateTotal = computed(() =>
    totalOf(this.basket(), this.applyInappPaymentFees() && this.paysByCard() ? this.checkoutSettings() : null),
  );
  /** Memberships are charged on their own. */
  readonly dues = computed(() => {
    const atOnce = this.hasPaidLines() ? { amount: this.calculateTotal().price, currency: this.currencyAt(null) } : null;
    const memberships = this.subscribableCart().map((line) => {
      return { ...membershipPrice(line), currency: this.currencyAt(this.locations.standing(line.subscribable.availableAt)) };
    });
    return duesOf(atOnce, memberships);
  });
  readonly hasToBePaid = computed(() => this.calculateTotal().price !== 0 || this.subscribableCart().length > 0);
}
