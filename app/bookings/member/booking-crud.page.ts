/*
 * Shows a booking before it is made, works out its price, and stores it with or without a card
 * payment. The address names the bookable and its items. Once loaded they form the selection, and
 * together with the member's choices they give the parts, from which totals, texts and buttons
 * follow. "Book" and "Pay" take the same way: one at a time, nothing missing, nothing changed
 * since it was seen, then one batch for all records. The ids are noted before that, so a lost
 * answer leads to the stored bookings and not to a second try.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, inject, input, linkedSignal, resource, signal } from '@angular/core';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { NavController } from '@ionic/angular/nav-controller';
import { firstValueFrom } from 'rxjs';
import { type BookableRecord, itemsOf } from '#domain/bookables';
import { type BookingRecord, asksNumber, bookingTitle, claimsFor, gone, mostPlaces } from '#domain/bookings';
import { hasWaitingList } from '#domain/capacity';
import { cardFees } from '#domain/checkout';
import { type DiscountCode, isForMember, withoutCode } from '#domain/discounts';
import { textOf } from '#domain/encoding';
import { placeText } from '#domain/locations';
import { round, sum, toCents } from '#domain/money';
import { isOutside } from '#domain/outside';
import { type VisibilityRule, isOpenToGroups } from '#domain/visibility';
import { cardMethod, countsAsPaid } from '#domain/payments';
import { CardOnAccountService } from '../../checkout/card-on-account.service';
import { DiscountCodesService } from '../../checkout/discount-codes.service';
import { costWriter, isIncluded, membershipFinder } from '../../checkout/included';
import { paidBeforeNote } from '../../checkout/paid-before';
import { NotForSaleComponent } from '../../checkout/not-for-sale.component';
import { PayOrSendComponent } from '../../checkout/pay-or-send.component';
import { pageQuery } from '../../core/address';
import { AnalyticsService } from '../../core/analytics.service';
import { asMet } from '../../core/as-met';
import { AuthService } from '../../core/auth.service';
import { moneyWriter } from '../../core/money';
import { selectText } from '../../core/select-text';
import { setCopies } from '../../core/update-copies';
import { saysItself } from '../../core/just-said';
import { keepTyped } from '../../core/keep-typed';
import { missingGuide } from '../../core/to-missing';
import { LocationService } from '../../core/location.service';
import { NativeCalendarService } from '../../core/native-calendar.service';
import { ownAddress } from '../../core/own-address';
import { PaymentService } from '../../core/payment.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { visits } from '../../core/visits';
import { ChoiceFieldComponent } from '../../kit/choice-field.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { NotShownComponent } from '../../kit/page/not-shown.component';
import { SummaryComponent } from '../../kit/page/summary.component';
import { OrderService } from '../../orders/order.service';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { openInBrowser } from '../../platform/phone/browser';
import { RewardProgramsService } from '../../rewards/reward-programs.service';
import { BookingService } from '../booking.service';
import { deviceTime } from '../../core/dates';
import { GoneComponent } from '../../kit/page/gone.component';
import { leanBookable } from './one-bookable';
import { placesText, shownPlaces } from './item-choices';
import { type Backend, type Choices, type Part, type Selection, bookingsOf, difference, fresh, partsOf, subtotalOf } from './selection';

/**
 * Said when the check before booking fails itself, as without a connection. Nothing is sent then.
 */
const unverified = 'An error occurred. Could not verify the availability of the time you selected.';

/** Where members see what they are about to book, and book it. */
@Component({
  selector: 'booking-crud',
  imports: [
    ChoiceFieldComponent,
    GoneComponent,
    IonFooter,
    IonIcon,
    IonInput,
    IonItem,
    IonLabel,
    IonList,
    IonNote,
    IonTextarea,
    IonToggle,
    ListRowComponent,
    MemberPageComponent,
    NavbarComponent,
    NgTemplateOutlet,
    NotForSaleComponent,
    NotShownComponent,
    PayOrSendComponent,
    SummaryComponent,
  ],
  templateUrl: './booking-crud.page.html',
  styles: `
    ion-list:empty,
    h2:has(+ ion-list:empty) {
      display: none;
    }
    app-summary p {
      margin: 0;
    }
    p ion-icon {
      vertical-align: -0.15em;
    }
    ion-label {
      white-space: normal;
    }
    [slot='end'] + [slot='end'] {
      margin-inline-start: var(--space-12);
    }
    .muted {
      font-size: var(--text-14);
    }
    .free {
      color: var(--good);
    }
    .taken {
      color: var(--ion-color-danger);
    }
  `,
})
export class BookingCrud {
  protected readonly money = moneyWriter();
  private readonly analytics = inject(AnalyticsService);
  private readonly auth = inject(AuthService);
  private readonly calendar = inject(NativeCalendarService);
  private readonly cards = inject(CardOnAccountService);
  private readonly chosen = inject(BookingService);
  private readonly codes = inject(DiscountCodesService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly locations = inject(LocationService);
  private readonly navigation = inject(NavController);
  private readonly orders = inject(OrderService);
  private readonly overlays = inject(Overlays);
  protected readonly payments = inject(PaymentService);
  private readonly rewards = inject(RewardProgramsService);

  readonly bid = input.required<string>();
  readonly biid = input.required<string>();
  private readonly query = pageQuery();
  private readonly visit = visits();
  /**
   * Read once, while the page is set up. The loader compares with it, because a bookable handed
   * over by BookingService is used on this visit alone; later visits read the stored one.
   */
  private readonly firstVisit = this.visit();
  /**
   * Taken when newBookings first reads it and kept until the next visit, so a second try within
   * one visit carries the same sentAt.
   */
  private readonly openedAt = computed(() => (this.visit(), new Date()));

  /**
   * Tells one form from another, query included. The selection, the rule that was passed and the
   * ids last sent hold only as long as this stays equal.
   */
  private readonly address = computed(() => textOf([this.bid(), this.biid(), this.query.all()]));
  private readonly loaded = resource({
    params: () => {
      // With 'multiple' the ids stand in the query: items=a,b gives a and b. Otherwise the path
      // names the one item. The visit is a parameter too, so coming back loads again.
      const items = this.biid() === 'multiple' ? (this.query.get('items') ?? '') : this.biid();
      return { bookableId: this.bid(), items: items.split(','), date: this.query.get('date'), visit: this.visit() };
    },
    loader: async ({ params: { bookableId, items, date, visit } }) => {
      const held = visit === this.firstVisit ? this.chosen.bookable() : null;
      const [bookable, code] = await Promise.all([
        held?.id === bookableId ? held : this.stored(bookableId),
        this.automaticCode(bookableId),
      ]);
      // A code that is already there stays. The same object is returned then, and a signal set to
      // an equal value doesn't tell anybody, so the terms chosen for somebody else aren't reset
      // either.
      if (code) this.own.update((own) => (own.code ? own : { ...own, code }));
      // Keeps the order of the address and leaves out ids that the bookable no longer has. Of a, b
      // and c without b, a and c remain; if none is found, the whole selection is null.
      const found = bookable ? items.flatMap((id) => itemsOf(bookable).find((item) => item.id === id) ?? []) : [];
      return found.length ? { bookable: bookable!, items: found, time: date ? new Date(date) : null } : null;
    },
  });
  /** Stays on the screen while it is read again for another visit. */
  protected readonly selection = linkedSignal<{ of: string; now: Selection | null | undefined }, Selection | null>({
    source: () => ({
      of: this.address(),
      now: this.loaded.hasValue() ? this.loaded.value() : undefined,
    }),
    // Undefined means not read yet: the same address keeps its former value, another one starts
    // with null. A null from the loader means that nothing was found, and it replaces what was
    // shown.
    computation: ({ of, now }, before) => (now !== undefined ? now : before?.source.of === of ? before.value : null),
  });
  protected readonly bookable = computed(() => this.selection()?.bookable);
  private readonly asMet = asMet('bookables');
  /** Undefined until it is known. */
  private readonly rule = computed((): VisibilityRule | null | undefined => {
    // Looks at the bookable first and then at its items, and gives the first rule that keeps this
    // person out, or null if none does. The bookable's place is taken out before, so it doesn't
    // count here.
    const { bookable, items = [] } = this.selection() ?? {};
    if (!bookable || this.asMet.loading() || !this.auth.viewerKnown()) return undefined;
    const isOpen = (rule: VisibilityRule) => isOpenToGroups(rule, this.auth.mygroups(), { allIsEveryone: true });
    return [{ ...this.asMet(bookable), availableAt: null }, ...items].find((rule) => !isOpen(rule)) ?? null;
  });
  /** What keeps out this person, who may have the address from a friend. Who was let in stays: what they book may close it to them. */
  protected readonly closed = linkedSignal<{ of: string; rule: VisibilityRule | null | undefined }, VisibilityRule | null | undefined>({
    source: () => ({ of: this.address(), rule: this.rule() }),
    computation: ({ of, rule }, before) => (before?.value === null && before.source.of === of ? null : rule),
  });
  protected readonly settings = this.orders.checkoutSettings;
  protected readonly waiting = {
    // Loading again with a selection on the screen doesn't count as waiting. The user object has
    // to be there, because newBookings reads it without a check.
    loading: () => (this.loaded.isLoading() && !this.selection()) || this.settings.loading() || !this.auth.userObject(),
    error: () => this.loaded.error() ?? this.settings.error(),
  };

  /** As typed; null for an emptied field. */
  protected readonly number = signal<number | null>(1);
  protected readonly selectText = selectText;
  protected readonly paymentMethod = signal<string | null>(null);
  protected readonly note = signal<string | null>(null);
  protected readonly bookingForSomeoneElse = signal(false);
  protected readonly bookingForFirstName = signal('');
  protected readonly bookingForLastName = signal('');
  /** What lowers the price: a code, typed or applied by itself, or their points. */
  private readonly own = signal<{ code: DiscountCode | null; points: boolean }>({ code: null, points: false });
  /** What they choose for somebody else ends with that. */
  private readonly terms = linkedSignal(() => (this.bookingForSomeoneElse(), this.own()));
  protected readonly code = computed(() => this.terms().code);
  /** A membership pays for its member alone. */
  protected readonly activeDiscountCode = computed(() => {
    // The code isn't deleted but passed over, so it counts again as soon as the booking is for the
    // member.
    const code = this.code();
    return code && this.bookingForSomeoneElse() && isForMember(code) ? null : code;
  });

  /** What was sent last from this address. Its answer may be lost, and the app closed before it comes. */
  private sent: { from: string; ids: string[] } | null = null;
  /**
   * Keeps the note, the other person's name and the ids last sent under the bookable and its item.
   * Null says that there is nothing to keep, as after a booking. The ids and the flag for "booked"
   * are no signals, so whoever changes them calls this afterwards.
   */
  private readonly noteTyped = keepTyped(
    computed(() => `booking ${this.bid()} ${this.biid()}`),
    () => {
      const other = this.bookingForSomeoneElse() ? [this.bookingForFirstName(), this.bookingForLastName()] : null;
      return !this.isBooked && (this.note() || other || this.sent) ? { note: this.note(), other, sent: this.sent } : null;
    },
    ({ note, other, sent }) => {
      // What this page has sent itself goes before what was kept. The check runs under the same
      // lock as the buttons, so no booking starts meanwhile. The key leaves the query out, which
      // is why hasArrived compares the whole address.
      if (sent) {
        this.sent ??= sent;
        // "Pay" and "Book" ask again
        this.once(async () => void (await this.hasArrived())).catch((error: unknown) => console.error(error));
      }
      // What is already typed wins over what was kept, in the note as well as in the names.
      this.note.update((now) => now ?? note);
      if (!other || this.bookingForSomeoneElse()) return;
      this.bookingForSomeoneElse.set(true);
      this.bookingForFirstName.set(other[0]!);
      this.bookingForLastName.set(other[1]!);
    },
  );

  private readonly claims = computed(() => {
    const { bookable, items } = this.selection() ?? {};
    return bookable && items ? claimsFor(this.rewards.programs(), bookable, items, this.rewards.myRewards()) : null;
  });
  /**
   * The claims may have gaps, for items that no reward pays. The first real one names the program.
   */
  private readonly claimedProgram = computed(() => this.claims()?.find(Boolean)?.programId ?? null);
  /** What rewards pay, while they do. */
  protected readonly claimed = computed(() => (this.terms().points && !this.activeDiscountCode() ? this.claims() : null));
  /**
   * An emptied field counts as 0, 2.7 as 2 and -3 as 0; isReady stops a number below 1. A code and
   * rewards never come together here, since an active code sets the claims to null.
   */
  private readonly choices = computed((): Choices => ({
    number: Math.max(0, Math.trunc(this.number() ?? 0)),
    discountCode: this.activeDiscountCode(),
    claims: this.claimed(),
  }));
  protected readonly parts = computed(() => (this.selection() ? partsOf(this.selection()!, this.choices()) : []));
  protected readonly multiple = computed(() => this.parts().length > 1);
  protected readonly waits = computed(() => this.parts().some(({ status }) => status === 'request'));
  /** What people do here without paying at once. */
  protected readonly deed = computed(() => {
    // One confirmed place is enough: with one class confirmed and another on request it says
    // "Book". Only if none is confirmed does a waiting list decide between the other two texts.
    if (this.parts().some(({ status }) => status === 'confirmed')) return 'Book';
    return this.parts().some(({ item }) => hasWaitingList(this.bookable()!, item)) ? 'Join the waitlist' : 'Ask for a place';
  });
  protected readonly owesLater = computed(() => this.deed() === 'Book' && this.returnSubtotal() > 0 && !this.paymentMethod());
  protected readonly returnSubtotal = computed(() => subtotalOf(this.parts()));
  protected readonly discountApplied = computed(() => sum(this.parts().map(({ discount }) => discount)));
  protected readonly totalFees = computed(() => (this.settings() ? cardFees(this.returnSubtotal(), this.settings()!) : 0));
  /**
   * Rounded, because sums of decimals can leave a remainder, as 0.1 + 0.2 does. A subtotal of 20
   * with fees of 0.88 gives 20.88.
   */
  protected readonly paymentTotal = computed(() => round(sum([this.returnSubtotal(), this.totalFees()]), 2));

  protected readonly showNumber = computed(() => !this.multiple() && !!this.bookable() && asksNumber(this.bookable()!));
  /**
   * 1 until the bookable is loaded.
   */
  protected readonly most = computed(() => (this.bookable() ? mostPlaces(this.bookable()!) : 1));
  /** What staff have closed can't be booked, whatever people change here. */
  protected readonly submitDisabled = computed(() => this.parts().every(({ item }) => item.full));
  /**
   * Where payment in the app is required, sending without it is left for what costs nothing.
   * 'unavailable' leaves sending alone. Otherwise both show, as long as there is a price, a key
   * for payments and no other method chosen.
   */
  protected readonly showSend = computed(() => this.bookable()?.inappPayment !== 'required' || this.returnSubtotal() === 0);
  protected readonly showPay = computed(
    () =>
      this.payments.stripeKeyAvailable() &&
      this.returnSubtotal() > 0 &&
      !this.paymentMethod() &&
      this.bookable()?.inappPayment !== 'unavailable',
  );
  private readonly paidBefore = paidBeforeNote(
    () => toCents(this.paymentTotal()),
    () => this.location()?.id,
  );
  protected readonly payNote = computed(() => {
    if (!this.showPay()) return null;
    // A note from paidBeforeNote goes first; the one about waiting appears only without it.
    return this.paidBefore() ?? (this.waits() ? "If you don't get a place, your money goes back to your card." : null);
  });
  /**
   * Methods that countsAsPaid refuses are left out, because a booking sent with a method is stored
   * as paid. "None" is null, which the buttons and the sending read as not paid yet.
   */
  protected readonly paymentMethods = computed(() => [
    ...(this.settings()?.instorePaymentMethods ?? []).filter(countsAsPaid).map((value) => ({ value, label: value })),
    { value: null, label: 'None' },
  ]);

  private readonly location = computed(() =>
    this.locations.returnLocationObjectFromId(this.locations.standing(this.bookable()?.availableAt)),
  );

  protected readonly bookingTitle = bookingTitle;
  protected readonly place = computed(() => placeText(this.location()));

  protected heading({ item, startTime }: Part): string {
    return startTime ? `${item.name} (${this.time(startTime)})` : item.name;
  }

  protected readonly isIncluded = (part: Part) => isIncluded(part, part.activeDiscountCode);
  private readonly cost = costWriter();
  protected readonly costs = (part: Part) => this.cost(this.isIncluded(part), part.price, this.bookable()!);
  private readonly membershipOf = membershipFinder();
  protected readonly membership = computed(() => this.membershipOf(this.activeDiscountCode()));

  protected readonly time = (time: Date | null) => deviceTime(time, this.location()?.openingHoursTz);

  /** Whether there is room for everybody who comes, and what happens otherwise. Null where nothing has to be said. */
  protected places({ item, status }: Part): { free: boolean; text: string } | null {
    // The order matters: what is closed comes before places and waiting lists. A confirmed part
    // without a number to show says nothing at all.
    if (item.full) return { free: false, text: 'Not available' };
    const bookable = this.bookable()!;
    const left = shownPlaces(bookable, item);
    if (status === 'confirmed') return left === null ? null : { free: true, text: placesText(left) };
    if (!hasWaitingList(bookable, item)) return { free: true, text: 'Staff will confirm it' };
    // With 0 places left this is "Full.", with 2 it is "Only" and the text for 2, and null leaves
    // the number out.
    const room = left === null ? '' : left ? `Only ${placesText(left)}. ` : 'Full. ';
    return { free: false, text: `${room}You join the waitlist.` };
  }

  protected selectTime(): Promise<boolean> {
    // Goes by the first item, since the page for the time takes a single itemId. Needs a loaded
    // selection.
    const { bookable, items } = this.selection()!;
    return this.navigation.navigateForward(['/bookable/select-time'], { queryParams: { bookableId: bookable.id, itemId: items[0]!.id } });
  }

  protected async removeRecurringBookableItem(place: number): Promise<void> {
    // The last part can't be taken out, so the form never becomes empty this way.
    if (!this.multiple() || !(await this.overlays.confirm('Remove', 'Are you sure you want to remove this booking?', 'Okay'))) return;
    // The selection may have changed while the question was open, so null stays null. toSpliced
    // gives a new list, which the signal needs to notice the change: a, b, c without place 1 is a,
    // c.
    this.selection.update((seen) => seen && { ...seen, items: seen.items.toSpliced(place, 1) });
  }

  protected adjustPriceOnAttendeeChange(typed: string | number | null | undefined): void {
    // An emptied field stays null and doesn't turn into 0 under the typing hand, which Number('')
    // would do.
    this.number.set(typed === '' || typed == null ? null : Number(typed));
    this.analytics.sendEvent('booking_progress', 'number_adjusted', null, 0);
  }

  protected async handleDiscountClick(): Promise<void> {
    // Goes by the code that counts now. A member's code that is passed over for somebody else
    // therefore doesn't stand in the way of entering another one. With nothing to pay and no code,
    // a tap does nothing.
    if (this.activeDiscountCode()) {
      if (await this.codes.asksToRemove()) this.choose({ code: null });
    } else if (this.returnSubtotal() > 0) {
      const code = await this.codes.enter({ kind: 'bookable', id: this.bookable()!.id });
      if (!code) return;
      this.choose({ code });
      this.analytics.sendEvent('booking_progress', 'discount_code_added', null, 0);
    }
  }

  /** "Use 5 points" */
  protected readonly returnRewardClaimMessage = computed(() => {
    // Reads the claims and not the claimed ones, so that the offer also shows before it is taken.
    // Costs of 5 and a gap add up to 5.
    const claims = this.activeDiscountCode() ? null : this.claims();
    if (!claims) return null;
    const cost = sum(claims.map((claim) => claim?.cost ?? 0));
    const stamps = `${cost} ${this.rewards.returnProgramUnit(this.claimedProgram()!, cost)}`;
    // Once rewards are used no code is active, so the discount is what they take off; the minus
    // shows it as a reduction.
    return this.claimed() ? `Using ${stamps} (${this.money(-this.discountApplied(), this.bookable()!)})` : `Use ${stamps}`;
  });

  protected handleRewardClick(): void {
    this.choose({ points: !this.terms().points });
  }

  private choose(terms: Partial<ReturnType<typeof this.terms>>): void {
    // For somebody else only the terms change, and switching back brings the member's own code and
    // points again. For the member their own terms change, and the linked signal follows.
    (this.bookingForSomeoneElse() ? this.terms : this.own).update((now) => ({ ...now, ...terms }));
  }

  /**
   * A failure counts as no code. Passed on, it would fail the loading of the whole form, which
   * waits for the code and the bookable together.
   */
  private readonly automaticCode = (id: string) =>
    this.codes.automatic({ kind: 'bookable', id }).catch((error: unknown) => {
      console.error(error);
      return null;
    });

  /**
   * Has to stand above the backend, which reads this field while the object is being set up.
   */
  private readonly stored = (id: string) =>
    leanBookable(this.database, id)
      .get()
      .then(([bookable]) => bookable ?? null);

  /**
   * What fresh asks to learn how things are now. firstValueFrom turns the first answer into a
   * promise and rejects on an error, which isAsSeen then reports as not verified. The question for
   * a free time looks at the first item alone.
   */
  private readonly backend: Backend = {
    stored: this.stored,
    isFree: async ({ bookable: { id }, items: [item], time }) =>
      (await firstValueFrom(this.payments.checkBooking({ id }, { id: item!.id }, time))).allow,
    numberConfirmed: async (bookableId, itemId, party) =>
      (await firstValueFrom(this.payments.checkBookingClass(bookableId, itemId, party))).numberConfirmed,
  };

  /** Nobody books anything else than what they see. Who sees something old hears about it once, and then sees what is so. */
  private async isAsSeen(): Promise<boolean> {
    // Taken before the first wait, so the comparison is with what stood on the screen at the tap.
    const seen = this.selection()!;
    try {
      // Comes first, since a booking that is already stored must not be made again. False stops
      // the caller; the page has moved on by then.
      if (await this.hasArrived()) return false;
      const now = await this.overlays.busy(() => fresh(seen, this.choices().number, this.backend));
      const problem = difference(seen, now, this.choices(), (price) => this.money(price, now.bookable));
      // Set even if nothing differs, so the records are made from what was just read. With a
      // difference this press ends after the message, and the next one compares with the new
      // state.
      this.selection.set(now);
      if (problem) await this.feedback.presentAlert("O'Oh!", '', problem);
      return !problem;
    } catch (error) {
      console.error(error);
      await this.feedback.presentAlert("O'Oh!", '', unverified);
      return false;
    }
  }

  /** Somebody else was faster, or staff have changed the terms. The next press goes by what is so now. */
  private async handleRefusal(problem: string): Promise<void> {
    // If reading fails, the error is logged and the old selection stays; the refusal is told in
    // either case.
    const now = await fresh(this.selection()!, this.choices().number, this.backend).catch((error: unknown) => void console.error(error));
    if (now) this.selection.set(now);
    // Gives a text if the problem lies with the code, and nothing otherwise. The refused code then
    // makes way for the automatic one, or for none, before people read about it.
    const isOut = withoutCode(problem);
    if (isOut) this.choose({ code: await this.automaticCode(this.bookable()!.id) });
    await this.feedback.presentAlert("O'Oh!", '', isOut ?? problem);
  }

  /**
   * The first flag is released after each try, failed ones too. The second is set when a booking
   * is stored and not taken back, so this page makes no further one.
   */
  private isBooking = false;
  private isBooked = false;

  /** What comes next takes a moment to appear, also while this page leaves. A second tap must not book it again then. */
  private async once(book: () => Promise<unknown>): Promise<void> {
    // Between this check and the next line nothing waits, so two quick taps can't both pass.
    if (this.isBooking || this.isBooked) return;
    this.isBooking = true;
    await book().finally(() => (this.isBooking = false));
  }

  /**
   * The lock covers isReady as well: a second tap does nothing while people are being led to what
   * is missing.
   */
  protected readonly sendBooking = () => this.once(async () => (await this.isReady()) && this.send());
  protected readonly payForBookingHandler = () => this.once(async () => (await this.isReady()) && this.pay());

  private readonly toMissing = missingGuide();

  /** Whether nothing is missing. Otherwise people are led to it. */
  private async isReady(): Promise<boolean> {
    // One thing at a time, in this order: a closed item, a missing time, the number, the other
    // person's name. An 'event' may go without a start time. With 4 as the most, 5 leads back to
    // the number and 4 passes.
    const [{ number }, most] = [this.choices(), this.most()];
    const closed = this.parts().find(({ item }) => item.full);
    if (closed) await this.toMissing('#selections', `“${closed.item.name}” can’t be booked. Please take it out first.`);
    else if (this.bookable()!.type !== 'event' && !this.parts().every(({ startTime }) => startTime)) await this.selectTime();
    else if (number < 1) await this.toMissing('#number', 'Please say for how many people.');
    else if (number > most) await this.toMissing('#number', `You can book for ${most} at most.`);
    else if (this.bookingForSomeoneElse() && !this.otherName()) await this.toMissing('#other', 'Please say who comes.');
    else return true;
    return false;
  }

  private async send(): Promise<void> {
    if (!(await this.isAsSeen())) return;
    const { reqCardOnAccountForSend, reqCardOnAccountMessage } = this.bookable()!;
    // A card is asked for only if something is to be paid. Without one the sending ends here and
    // nothing is stored.
    if (reqCardOnAccountForSend && this.returnSubtotal() > 0 && !(await this.cards.isThere(reqCardOnAccountMessage))) return;
    const paymentMethod = this.paymentMethod();
    // A method chosen in the form marks the booking as paid; null leaves it open.
    const problem = await this.book(await this.newBookings({ paid: !!paymentMethod, paymentMethod }));
    if (problem) await this.handleRefusal(problem);
  }

  private async pay(): Promise<void> {
    // "Not booked yet"
    await this.feedback.endToast();
    if (!(await this.isAsSeen())) return;
    // Read after the check, which may have set new prices, and held while people pay, so that the
    // charge and the records name the same amount.
    const [total, fees] = [this.paymentTotal(), this.totalFees()];
    // One charge covers several bookings, so none of them carries the whole amount. A single one
    // for 20 with fees of 0.88 gets 20.88 as its amount and 0.88 as its fees.
    const amounts = this.multiple() ? { paymentAmount: null, tipIncluded: null } : { paymentAmount: total, inappFeesApplied: fees };
    const bookings = await this.newBookings({ paid: true, paymentMethod: cardMethod, chargeId: null, ...amounts });
    const result = await this.payments.payForSale(this.auth.uid()!, 'bookings', bookings, toCents(total));
    if (result.status === 'refused') return this.handleRefusal(result.message);
    if (result.status === 'cancelled') return this.feedback.presentToast('Not booked yet. Nothing was paid.', 3000);
    if (result.status === 'failed') return;
    // The same records that the payment was made for, ids included, now with the payment's id.
    // They aren't made anew, as that would give them other ids.
    const problem = await this.book(bookings.map((booking) => ({ ...booking, paymentIntentId: result.paymentIntentId! })));
    if (!problem) return;
    // The payment has gone through at this point, so this doesn't go the way of a refusal. The
    // batch may be stored although its answer was lost, hence the advice to look among the
    // bookings.
    const comesBack = 'If it is not among your bookings, your payment goes back to your card within the hour.';
    await this.feedback.presentAlert('Sorry :(', 'An error occurred', `${problem}\n\n${comesBack}`);
  }

  /** Whether what was sent last is stored, though nobody has read so. Then it goes on from there, and isn't booked and paid again. */
  private async hasArrived(): Promise<boolean> {
    const { sent } = this;
    // Nothing sent, or sent from another address: this booking is a new one.
    if (sent?.from !== this.address()) return false;
    const own = `users/${this.auth.uid()}/bookings`;
    const [bookable, ...found] = await this.overlays.busy(() =>
      Promise.all([this.stored(this.bid()), ...sent.ids.map((id) => this.database.doc<BookingRecord>(`${own}/${id}`).get())]),
    );
    // A cancelled booking doesn't count, so the same can be booked again. One that is found is
    // enough, because a batch stores all of them or none.
    const bookings = found.filter((one) => !!one && one.status !== 'cancelled') as BookingRecord[];
    if (!bookable || !bookings.length) return false;
    const text = 'Your last booking has arrived, though the connection was lost. Nothing was booked or charged again.';
    await this.feedback.presentAlert('Already booked', null, text);
    // Ends as book does after storing, so the thank-you page and the clearing up follow here too.
    await this.goOn(bookable, bookings);
    return true;
  }

  private otherName() {
    // One of the two names is enough: " Ann " and an empty last name give "Ann". With only blanks
    // it is null, which isReady takes as missing.
    const [firstName, lastName] = [this.bookingForFirstName().trim(), this.bookingForLastName().trim()];
    return firstName || lastName ? { firstName, lastName } : null;
  }

  private async newBookings(payment: Partial<BookingRecord>): Promise<BookingRecord[]> {
    const { id: uid, firstName, lastName, typedNames = null, email, phone, photo } = this.auth.userObject()!;
    const { name, description } = this.bookable()!;
    const [first] = this.parts();
    // Only the name is the other person's. The uid, email, phone and photo stay the member's, and
    // the record belongs to them.
    const names = (this.bookingForSomeoneElse() && this.otherName()) || { firstName, lastName, typedNames };
    // The calendar is asked only for a single part that has a start time; otherwise
    // addedToCalendar is false. Without an end the entry ends when it starts.
    const own = {
      uid,
      ...names,
      email,
      phone,
      photo,
      note: this.note(),
      sentAt: this.openedAt(),
      ...payment,
      location: this.location()?.id,
      locationTimezone: this.location()?.openingHoursTz,
      claimableRewardProgram: this.claimedProgram(),
      notifyOn: this.settings()?.onStatusBookingNotification ?? [],
      addedToCalendar:
        !this.multiple() &&
        !!first?.startTime &&
        (await this.calendar.createEvent(name, description ?? '', first.startTime, first.endTime ?? first.startTime)),
    };
    // Each record gets its id here, before it is stored. Both the payment and the search for a
    // lost answer rely on that.
    return bookingsOf(this.selection()!, this.parts(), this.choices(), own, () => this.database.newId());
  }

  /** Stores all of them or none, and goes on from there. Gives what prevented it, if anything did. */
  private book(bookings: readonly BookingRecord[]): Promise<string | null> {
    return this.overlays.busy(async () => {
      // Noted and awaited before the commit. If the app closes in between, the ids are still there
      // to look up.
      this.sent = { from: this.address(), ids: bookings.map(({ id }) => id) };
      await this.noteTyped();
      try {
        const batch = this.database.batch();
        for (const booking of bookings) setCopies(batch, 'bookings', booking);
        await batch.commit();
      } catch (error) {
        console.error(error);
        this.analytics.sendError(JSON.stringify(error));
        // The noted ids stay after an error, since the batch may have arrived all the same. The
        // next press asks for them first.
        return (error as Error).message || 'Please contact staff or retry your booking.';
      }
      // Outside the try: what fails from here on must not be told as a booking that wasn't stored.
      await this.goOn(this.bookable()!, bookings);
      return null;
    });
  }

  private async goOn({ id, onBookRoute, onBookAddToGroup }: BookableRecord, bookings: readonly BookingRecord[]): Promise<void> {
    // Set before the note is written, which then gives null, so nothing typed or sent comes back
    // into the next form.
    this.isBooked = true;
    this.noteTyped();
    for (const booking of bookings) {
      this.analytics.sendEvent('booking', `${booking.paymentIntentId ? 'paid' : 'send'}_${id}`, null, booking.bookableItem.price);
      // Not waited for, so the points don't hold up the next page.
      void this.rewards.earnFor('bookings', booking.id);
    }
    // Of three bookings, none waiting gives 'confirmed' and one gives 'partly'. With all three
    // waiting it is 'request' if one of them has a waiting list, and 'asked' if staff decide.
    const waiting = bookings.filter(({ status }) => status === 'request').length;
    const isAsked = !bookings.some(({ bookable, bookableItem }) => hasWaitingList(bookable, bookableItem));
    const status = !waiting ? 'confirmed' : waiting < bookings.length ? 'partly' : isAsked ? 'asked' : 'request';
    const ids = bookings.map((booking) => booking.id);
    // what opens with a place is closed to those who wait for one
    const next = waiting && onBookAddToGroup ? null : ownAddress(onBookRoute);
    // nobody comes back to a form whose booking is made
    const outside = !!next && isOutside(next);
    // Who waits may hear at once that a place is theirs
    const sure = bookings.filter((booking) => booking.status === 'confirmed').map((booking) => `/booking-details?id=${booking.id}`);
    // Left out when an own page of the app follows. Two confirmed bookings give both their
    // addresses and the list's; one gives its own alone.
    if (!next || outside) (sure.length > 1 ? [...sure, '/bookings'] : sure).forEach(saysItself);
    // An outside address isn't opened here: the thank-you page becomes the root first, and the
    // browser opens over it afterwards. The ids are joined by commas, as a,b.
    await this.navigation.navigateRoot((!outside && next) || `/thanks?mode=bookable&id=${id}&status=${status}&bookings=${ids}`);
    if (outside) await openInBrowser(next);
    // Dropped last, so that the next form reads the stored bookable and not the one handed over
    // for this booking.
    this.chosen.bookable.set(null);
  }

  protected readonly gone = gone.item;
}
