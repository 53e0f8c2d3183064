/*
 * Shows one booking to staff and carries out what they decide about it. What the page offers is
 * worked out from the booking signal, so buttons come and go as the stored booking or the clock
 * moves on. Changes run through one update method that writes the booking with its copies; those
 * that depend on its state are functions, which look at the stored booking and refuse if a
 * colleague was faster. Charging a saved card is the exception, as the backend records that. Many
 * of the computed values expect a booking, so they may only be read once there is one.
 */
import { Component, computed, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { firstValueFrom } from 'rxjs';
import { type BookingRecord, amountPaid, bookedTime, claimedProgram, isUnpaid, owedBack, pointsPaid } from '#domain/bookings';
import { dateText } from '#domain/dates';
import { type Data, DocumentError, increment } from '#domain/documents';
import { fromCents, toCents } from '#domain/money';
import { type StripePaymentMethod, countsAsPaid, isByCard, paidNow } from '#domain/payments';
import { mayBeMistaken, paymentIn } from '#domain/refunds';
import { type RewardProgramRecord, balancesPath, programsPath, rewardLogsPath } from '#domain/rewards';
import { type UserRecord, hasAccount, nameOf } from '#domain/user-records';
import { paymentMistake } from '../../checkout/payment-mistake';
import { paymentQuestion } from '../../checkout/payment-question';
import { RefundsService } from '../../checkout/refunds.service';
import { archiving } from '../../core/archiving';
import { AuthService } from '../../core/auth.service';
import { everyMinute } from '../../core/clock';
import type { ApiError } from '../../core/cloud-api';
import { moneyWriter } from '../../core/money';
import { updateCopies } from '../../core/update-copies';
import { live } from '../../core/live';
import { copyOfPage } from '../../core/live-copy';
import { NativeCalendarService } from '../../core/native-calendar.service';
import { linkOpener } from '../../core/open-link';
import { PaymentService } from '../../core/payment.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { BadgesComponent } from '../../kit/badges.component';
import { EmptyComponent } from '../../kit/empty.component';
import { FactsComponent } from '../../kit/facts.component';
import { HistoryTab } from '../../kit/history-tab.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { StaffPageComponent } from '../../kit/staff-page.component';
import type { Writer } from '../../platform/documents/database';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { BookablesService } from '../bookables.service';
import { BookingService } from '../booking.service';
import { waitlistPlace } from '../waitlist';
import { statusColors } from './booking-row.component';
import { BookingTimeModal } from './booking-time.modal';
import { otherZone } from './device-zone';
import { getLatestItem } from './item-entries';

/**
 * A booking without a price counts as 0. Charging and marking as paid both go by this.
 */
const priceOf = ({ bookableItem }: BookingRecord) => bookableItem.price ?? 0;

/** One booking, as staff work with it: confirmed, moved, paid, redeemed, given back, and put away. */
@Component({
  selector: 'booking-detail',
  imports: [
    BadgesComponent,
    EmptyComponent,
    FactsComponent,
    HistoryTab,
    IonButton,
    IonFooter,
    IonIcon,
    IonList,
    IonToolbar,
    ListRowComponent,
    StaffPageComponent,
  ],
  templateUrl: './booking-detail.page.html',
})
export class BookingDetail {
  protected readonly money = moneyWriter();
  protected readonly date = dateText;
  protected readonly nameOf = nameOf;
  protected readonly statusColors = statusColors;
  protected readonly amountPaid = amountPaid;
  private readonly askPayment = paymentQuestion();
  protected readonly takePaymentBack = paymentMistake();
  private readonly auth = inject(AuthService);
  private readonly bookables = inject(BookablesService);
  private readonly bookings = inject(BookingService);
  private readonly calendar = inject(NativeCalendarService);
  private readonly database = inject(DATABASE);
  private readonly done = archiving('bookings');
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly payments = inject(PaymentService);
  private readonly refunds = inject(RefundsService);
  protected readonly open = linkOpener();
  protected readonly router = inject(Router);
  protected readonly showWaitlist = waitlistPlace();

  readonly id = input<string>();
  protected readonly stored = copyOfPage('bookings');
  /**
   * Fields are set up from top to bottom, so this has to stand below the refunds service and the
   * stored copy that it is made from.
   */
  protected readonly booking = this.refunds.follow('bookings', this.stored);
  /**
   * Handed over as a function, because there may be no booking yet when the page is created.
   */
  protected readonly otherZone = otherZone(() => this.booking()?.location);
  /** As the lists have them by now. */
  protected readonly names = computed(() => {
    // Where the lists no longer have the bookable, the copy inside the booking gives the names.
    const { bookableId, bookable: copy, bookableItem } = this.booking()!;
    const bookable = this.bookables.bookables().find(({ id }) => id === bookableId) ?? copy;
    return { bookable: bookable.name, item: getLatestItem(bookable, bookableItem).name };
  });

  /** "Mon 4 Jan, 6:00 PM – 7:00 PM" */
  protected readonly when = computed(() => {
    const { startTime, endTime } = this.booking()!;
    // An end on the same day shows its time alone; one after midnight shows its day too. Without
    // it, a class from 11 PM to 1 AM would seem to end before it begins.
    const isSameDay = dateText(startTime, null, 'day') === dateText(endTime, null, 'day');
    return [dateText(startTime), dateText(endTime, null, isSameDay ? 'time' : undefined)].filter(Boolean).join(' – ');
  });

  /**
   * Reads the minute clock, so whatever uses this changes by itself when the booking begins.
   * Without a start time a booking is never past.
   */
  protected readonly isPast = ({ startTime }: BookingRecord) => !!startTime && startTime < everyMinute();
  protected readonly showShowWaitlist = computed(() => {
    const booking = this.booking()!;
    return !this.isPast(booking) && booking.status === 'request' && booking.bookable.type === 'recurring';
  });
  protected readonly showRedeem = computed(() => {
    const { redeemed, status } = this.booking()!;
    return !redeemed && status !== 'cancelled';
  });
  /**
   * A booking whose money went back is not offered for payment again, even if it counts as unpaid.
   */
  protected readonly canPay = computed(() => {
    const booking = this.booking()!;
    return isUnpaid(booking) && !booking.refundedAmount;
  });
  protected readonly showMarkPaid = computed(() => this.canPay() && this.booking()!.bookable.allowUserMarkPaid);
  protected readonly mayBeMistaken = computed(() => mayBeMistaken('bookings', this.booking()!));
  /**
   * Offered until the end and not just until the start; a booking without an end doesn't get it.
   */
  protected readonly showOnBookRoute = computed(() => {
    const { bookable, endTime } = this.booking()!;
    return !!bookable.onBookRoute && !!endTime && endTime > everyMinute();
  });
  /**
   * Points go back to a person's balance, so there has to be a uid. Giving them back fills
   * refundedPoints, which ends the offer.
   */
  protected readonly canRefundPoints = computed(() => {
    const { rewardProgramActive, uid, refundedPoints } = this.booking()!;
    return rewardProgramActive && !!uid && !refundedPoints;
  });
  /**
   * One that is still ahead has to be cancelled before it can be put away.
   */
  protected readonly canArchive = computed(() => {
    const booking = this.booking()!;
    return !booking.archived && (this.isPast(booking) || booking.status === 'cancelled');
  });
  /** What staff most likely came for. */
  protected readonly next = computed(() => (this.booking()!.status === 'request' ? 'confirm' : this.canPay() ? 'pay' : null));

  /** The time page was opened for this booking. */
  ionViewWillEnter() {
    // The hook doesn't wait for the saving; saveTimeChange tells staff how it went.
    const time = this.bookings.takeNewTime();
    if (time) void this.saveTimeChange(time);
  }

  protected readonly byCard = computed(() => isByCard(this.booking()!.paymentMethod, this.booking()!));
  private readonly person = live(() => {
    // Allows for a missing booking, unlike the values above. No booking and no uid both mean that
    // there is no person to read.
    const uid = this.booking()?.uid;
    return uid ? this.database.doc<UserRecord>(`users/${uid}`) : null;
  }, null);
  /** Whom staff have to tell themselves what becomes of this booking. */
  private readonly untold = computed(() => {
    // While the person is loading, or couldn't be read, nothing is claimed about an account. A
    // booking without a uid has nobody to wait for, so the answer is known at once.
    const isKnown = !this.booking()!.uid || !(this.person.loading() || this.person.error());
    return isKnown && !hasAccount(this.person()) ? `${nameOf(this.booking())} has no account, please tell them.` : null;
  });
  protected readonly owedBack = owedBack;
  /** What can still be given back, in cents. */
  protected readonly left = computed(() => paymentIn('bookings', this.booking()!).left);

  /**
   * The function form gets the stored booking and a writer, through which further documents can be
   * written along with this change. Before the booking has been read, the id of the page has to
   * do.
   */
  private update(change: Partial<BookingRecord> | ((stored: BookingRecord, more: Writer) => Partial<BookingRecord>)): Promise<void> {
    return updateCopies(this.database, 'bookings', this.booking() ?? { id: this.id()! }, change);
  }

  /** Says so once it is stored, or why it isn't. */
  private async change(
    change: Partial<BookingRecord> | ((stored: BookingRecord) => Partial<BookingRecord>),
    ...said: [string, string | null, string]
  ) {
    // The message waits for the result, so staff don't read of a success that didn't happen.
    if (await this.feedback.saved(this.update(change))) await this.feedback.presentAlert(...said);
  }

  protected async changeTime() {
    const { data, role } = await this.overlays.openModal<BookingTimeModal, Date>(BookingTimeModal, { booking: this.booking()! });
    // Only this role brings a date. However else the window closes, the booking stays as it is.
    if (role === 'time') await this.saveTimeChange(data!);
  }

  private saveTimeChange(start: Date) {
    // Start and end are both worked out again from the stored bookable and item, so the end moves
    // along with the start.
    return this.change(
      ({ bookable, bookableItem }) => bookedTime(bookable, bookableItem, start),
      'Changed',
      null,
      ['Changed time of this booking', this.untold()].filter(Boolean).join('. '),
    );
  }

  protected async confirmBooking() {
    // Only an appointment takes up a time of its own that has to be checked; other bookings go
    // straight on.
    if (this.booking()!.bookable.type === 'ongoing' && !(await this.mayTakeTime())) return;
    const done = this.update(({ status }) => {
      // The page may lag behind. Without this look at the stored status, a booking that was
      // cancelled a moment ago could come back as confirmed.
      if (status !== 'request') throw new DocumentError('denied', `This booking has been ${status} meanwhile.`);
      return { status: 'confirmed' };
    });
    // Speaks up only if somebody has to be told; otherwise a successful confirmation passes
    // without a message.
    if ((await this.feedback.saved(done)) && this.untold()) await this.feedback.presentAlert('Confirmed', null, this.untold()!);
  }

  /** Staff may confirm two for the same time, once they know. */
  private async mayTakeTime(): Promise<boolean> {
    const { id, bookableId, bookableItemId, startTime } = this.booking()!;
    const asked = firstValueFrom(this.payments.checkBooking({ id: bookableId }, { id: bookableItemId }, startTime, id));
    // Turns each outcome into a text or null: free gives null, taken gives a sentence, and a
    // failed request gives its own message. A check that can't be made therefore leads to the
    // question below and doesn't block staff.
    const problem = await this.overlays.busy(() =>
      asked.then(
        ({ allow }) => (allow ? null : 'The time of this booking is no longer free.'),
        (failure: ApiError) => failure.message,
      ),
    );
    const paid = this.booking()!.refundedAmount ? 'What was paid for it has gone back.' : '';
    // Without a problem there is no question, and the answer is yes.
    return !problem || this.overlays.confirm('Confirm this booking?', [problem, paid].filter(Boolean).join(' '), 'Confirm anyway');
  }

  protected async cancelBooking() {
    const booking = this.booking()!;
    // What is left is counted in cents and has to be converted before it is written out. With
    // nothing left the sentence drops out.
    const money = this.left() ? `The ${this.money(fromCents(this.left()), booking)} paid for it stay until you press "Refund".` : '';
    const points = this.canRefundPoints() ? 'Points stay until you press "Refund points".' : '';
    // Somebody without an account hears nothing from here, so staff are asked to tell them before
    // they decide.
    const told = this.untold() ?? `${nameOf(booking)} is told at once.`;
    const message = [told, 'Nothing brings the booking back.', money, points].filter(Boolean).join(' ');
    if (!(await this.overlays.confirm('Cancel this booking?', message, 'Cancel booking', 'Keep booking'))) return;
    await this.change(
      ({ status }) => {
        // Requests and confirmed bookings can both be cancelled. Only a second cancellation is
        // refused, so that it can't overwrite who cancelled first.
        if (status === 'cancelled') throw new DocumentError('denied', 'This booking has been cancelled meanwhile.');
        return { status: 'cancelled', cancelledBy: 'staff' };
      },
      'Cancelled',
      'Booking cancelled',
      'You have cancelled the selected booking.',
    );
  }

  protected async archiveBooking() {
    if (await this.done.archive(this.booking()!)) await this.feedback.presentAlert('Archived', null, 'Successfully archived');
  }

  protected displayInvoice() {
    return this.overlays.openNamed('invoice', { type: 'booking', booking: this.booking() });
  }

  protected async markPaid() {
    const method = await this.askPayment('Choose payment method', { fits: countsAsPaid });
    // Only a method's name goes on from here; a closed dialog ends it without a change.
    if (typeof method !== 'string') return;
    try {
      await this.markInstorePayment(method);
      await this.feedback.presentAlert('Marked', 'Paid', `Booking marked as paid via ${method}`);
    } catch (error) {
      // The reason goes to the console, while staff read the same text whatever went wrong.
      console.error(error);
      await this.feedback.presentAlert('Error', 'Not marked paid', 'Failed to mark booking as paid');
    }
  }

  protected async selectPaymentMethod() {
    const { uid } = this.booking()!;
    // Cards are asked for only if the booking has a uid and payments have a key. Otherwise the
    // list is empty from the start, without a request.
    const saved = uid && this.payments.stripeKeyAvailable() ? this.payments.getMethods(uid).then(({ data }) => data) : [];
    const cards = await this.overlays.busy(() =>
      Promise.resolve(saved).catch((failure: unknown) => {
        // Cards that can't be loaded count as none, so other ways to pay can still be chosen.
        console.error(failure);
        return [];
      }),
    );
    const method = await this.askPayment('Payment methods', { cards });
    // A text names a way to pay that is only written down, an object is a saved card to charge,
    // and anything empty means that nothing was chosen.
    if (typeof method === 'string') await this.feedback.saved(this.markInstorePayment(method));
    else if (method) await this.chargeStripe(method);
  }

  private markInstorePayment(paymentMethod: string): Promise<void> {
    return this.update((stored) => {
      // Looked up in the stored booking, as a payment may have come in while the question was
      // open. The amount is its stored price too, not the one on the screen.
      if (stored.paid) throw new DocumentError('denied', 'This booking has been paid meanwhile.');
      return { paymentMethod, ...paidNow(paymentMethod), paymentAmount: priceOf(stored) };
    });
  }

  /** The backend writes down what was charged. */
  private async chargeStripe({ id: cardId }: StripePaymentMethod) {
    // Read once before the wait, so that person, price and id belong together even if the page's
    // booking changes meanwhile.
    const booking = this.booking()!;
    try {
      // The charge is made in cents: a price of 12.50 goes out as 1250. The uid is there, since
      // cards are loaded only for bookings that have one.
      await this.overlays.busy(() => this.payments.chargeSaved(booking.uid!, toCents(priceOf(booking)), cardId, { bookingId: booking.id }));
      await this.feedback.presentToast('Booking marked as paid', 1000);
    } catch (failure) {
      console.error(failure);
      const { isOpen, message } = failure as ApiError;
      // An open outcome must not read like a failure, or staff might take the money a second time
      // in another way. In other cases the message of the failure says what happened.
      const reason = isOpen ? 'The card may have been charged. Choose it again to find out.' : message;
      await this.feedback.presentAlert('Error', 'Booking was not marked as paid', reason);
    }
  }

  protected promptRefundAmount() {
    return this.refunds.ask('bookings', this.booking()!);
  }

  protected async promptRefundPoints() {
    if (!(await this.overlays.confirm('Refund points', 'Manually refund points used to book', 'Refund'))) return;
    const refund = this.overlays.busy(() => this.refundPoints(this.booking()!));
    if (await this.feedback.saved(refund)) await this.feedback.presentAlert('Refund', null, 'Booking refunded');
  }

  private async refundPoints(booking: BookingRecord) {
    const id = claimedProgram(booking);
    // The program is read at this moment to work out the points; a booking that names none is
    // judged without it.
    const amount = pointsPaid(booking, id ? await this.database.doc<RewardProgramRecord>(`${programsPath}/${id}`).get() : null);
    // No amount, or one of 0, stops here before anything is written.
    if (!amount) throw new DocumentError('missing', 'Nobody knows any more which points this booking was paid with.');
    // Put together outside the function below, so the entry has one id and one time however often
    // that function runs.
    const log: Data = { id: this.database.newId(), amount, program: id, time: new Date(), message: 'Booking refund' };
    await this.update(({ uid, refundedPoints }, more) => {
      // Keeps two colleagues from giving the points back twice: the second finds the amount that
      // the first has stored.
      if (refundedPoints) throw new DocumentError('denied', 'These points have been given back meanwhile.');
      // Adds to whatever the balance is by then. Writing a total worked out beforehand could wipe
      // out points collected in between.
      more.merge(balancesPath(uid!), { [id!]: increment(amount) }).set(`${rewardLogsPath(uid!)}/${log['id']}`, log);
      return { refundedPoints: amount };
    });
  }

  protected redeemBooking() {
    return this.change(
      ({ redeemed }) => {
        // The button may still show for a moment after somebody else has redeemed it, so the
        // stored booking decides.
        if (redeemed) throw new DocumentError('denied', 'This booking has been redeemed already.');
        return { redeemed: true };
      },
      'Redeemed',
      'Booking marked as redeemed',
      'You have redeemed the selected booking.',
    );
  }

  protected async addNote() {
    const subHeader = 'You can add a note to this booking which will be shown on the customer’s invoice.';
    const note = await this.askText('Add note', subHeader);
    // Null means cancelled and leaves the note alone. An empty text was meant: it is stored as
    // null and so takes the note away.
    if (note !== null) await this.change({ note: note || null }, 'Note', null, 'Note added');
  }

  protected async addUrl() {
    const link = await this.askText('Add link', 'You can add a link to this booking for the customer to access.', '/ or https://');
    // Empty and cancelled differ here as they do for the note, but success brings no message.
    if (link !== null) await this.feedback.saved(this.update({ staffAddedUrl: link || null }));
  }

  private async askText(header: string, subHeader: string, placeholder = ''): Promise<string | null> {
    const { data, role } = await this.overlays.ask({
      header,
      subHeader,
      inputs: [{ name: 'text', type: 'text', placeholder, attributes: { 'aria-label': header } }],
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Add', role: 'add' },
      ],
    });
    // Spaces alone count as empty, because the text is trimmed before callers look at it.
    return role === 'add' ? (data?.values['text'] ?? '').trim() : null;
  }

  protected async addToCalendar() {
    const { bookable, bookableItem, startTime, uid } = this.booking()!;
    // Without a start there is no end either, and the calendar isn't asked at all.
    const end = startTime && this.calendar.returnBookingEndTime(startTime, bookable, bookableItem);
    const isAdded = end && (await this.calendar.createEvent(bookable.name, bookable.description ?? '', startTime, end));
    // One message covers both a booking without a time and a calendar that didn't take the entry.
    if (!isAdded) return this.feedback.presentAlert('Not available', null, 'Add to calendar functionality is not available');
    // The mark is about the calendar of whoever booked. Staff who put somebody else's booking into
    // their own leave it unset.
    if (uid === this.auth.uid()) await this.feedback.saved(this.update({ addedToCalendar: true }));
    return this.feedback.presentAlert('Added to calendar', null, 'Done');
  }
}
