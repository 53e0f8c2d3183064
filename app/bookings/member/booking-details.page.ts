/*
 * Shows one booking of the signed-in member, found by the id in the page address, and lets them
 * change its time, take a look at the waitlist, redeem it or cancel it. The live record in
 * `booking` feeds the computed badges, lines, actions and note, which assert that it is there;
 * they are lazy, and the template reads them only inside its check for a booking. What changes the
 * booking goes through `change`, after a confirmation for a new time or a cancellation. Picking a
 * new time leaves for another page, and the choice is taken up when this one is entered again.
 */
import { Component, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import {
  type BookingRecord,
  bookedTime,
  bookingTitle,
  bookingTotal,
  cameToNothing,
  cancelRefund,
  changeProblem,
  claimedProgram,
  isLeftOver,
  lostOnCancel,
  owedBack,
  owedOnCancel,
  pointsNote,
  requestText,
} from '#domain/bookings';
import { placeText } from '#domain/locations';
import { fromCents } from '#domain/money';
import { nameOf } from '#domain/user-records';
import { asTitle } from '#domain/users';
import { pageQuery } from '../../core/address';
import { AuthService } from '../../core/auth.service';
import { LocationService } from '../../core/location.service';
import { moneyWriter } from '../../core/money';
import { linkOpener } from '../../core/open-link';
import { saysItself } from '../../core/just-said';
import { updateCopies } from '../../core/update-copies';
import { liveRecord } from '../../core/live-copy';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { type Badge } from '../../kit/badges.component';
import { wayOn } from '../../kit/page/leading-on';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { SummaryComponent } from '../../kit/page/summary.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { RewardProgramsService } from '../../rewards/reward-programs.service';
import { BookingService } from '../booking.service';
import { deviceTime } from '../../core/dates';
import { GoneComponent } from '../../kit/page/gone.component';
import { waitlistPlace } from '../waitlist';

/**
 * Texts and colours for the statuses whose words are fixed. A request is absent because its text
 * depends on the booking, and the type is partial so that a status missing here has to be dealt
 * with by `badges`.
 */
const statuses: Partial<Record<string, Badge>> = {
  confirmed: ['Confirmed', 'success'],
  cancelled: ['Cancelled', 'medium'],
};

/** One of somebody's own bookings, and what they can do with it. */
@Component({
  selector: 'app-booking-details',
  imports: [
    GoneComponent,
    IonButton,
    IonFooter,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    MemberPageComponent,
    NavbarComponent,
    SummaryComponent,
  ],
  template: `
    <app-member-page [named]="{ name: 'Booking', icon: 'time' }" width="form">
      <app-navbar defaultBack="bookings" />
      @if (booking(); as its) {
        <app-summary
          [badges]="badges()"
          [heading]="bookingTitle(its)"
          [when]="time(its.startTime, its.locationTimezone)"
          [where]="place()"
          [amount]="total() ? money(total(), its) : null"
          [note]="note()"
        >
          @if (its.status === 'request' && its.placeFreeAt && !its.inVain) {
            <p>A place has become free. Staff will confirm whether it is yours.</p>
          }
          @if (isLeftOver(its) && !isPast()) {
            <p>The membership that you have booked this with has ended. You can cancel it until it begins, and that costs nothing.</p>
          }
        </app-summary>
        @if (actions().length) {
          <ion-list>
            @for (action of actions(); track action.label) {
              <ion-item button detail (click)="action.run()">
                <ion-icon slot="start" color="primary" [name]="action.icon" aria-hidden="true" />
                <ion-label>{{ action.label }}</ion-label>
              </ion-item>
            }
          </ion-list>
        }
        <ion-list>
          @for (line of lines(); track line) {
            <ion-item>
              <ion-label class="ion-text-wrap">{{ line }}</ion-label>
            </ion-item>
          }
        </ion-list>
      } @else {
        <app-gone [of]="booking" icon="calendar-outline" from="/bookings" own />
      }
      @if (booking()) {
        <ion-footer class="ion-no-border">
          <div class="foot form shared">
            <ion-button fill="outline" (click)="displayInvoice()">
              <ion-icon slot="start" name="list" aria-hidden="true" />
              Invoice
            </ion-button>
            @if (booking()!.status !== 'cancelled') {
              <ion-button fill="outline" color="danger" (click)="handleCancel()">
                <ion-icon slot="start" name="close" aria-hidden="true" />
                Cancel booking
              </ion-button>
            }
          </div>
        </ion-footer>
      }
    </app-member-page>
  `,
  styles: `
    app-summary p {
      margin: 0;
    }
  `,
})
export class BookingDetailsPage {
  protected readonly money = moneyWriter();
  private readonly auth = inject(AuthService);
  private readonly chosen = inject(BookingService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly locations = inject(LocationService);
  private readonly overlays = inject(Overlays);
  private readonly rewards = inject(RewardProgramsService);
  private readonly router = inject(Router);
  private readonly showWaitlist = waitlistPlace();
  private readonly query = pageQuery();

  private readonly contact = wayOn(() => '/support');
  private readonly openLink = linkOpener();

  private readonly id = () => this.query.get('id');
  /**
   * Null while either the uid or the id is missing, so that no path with a gap in it is ever asked
   * for. The template then shows the gone component, which is handed this same record to tell its
   * state from.
   */
  protected readonly booking = liveRecord(() => {
    const [uid, id] = [this.auth.uid(), this.id()];
    return uid && id ? this.database.doc<BookingRecord>(`users/${uid}/bookings/${id}`) : null;
  });

  /** The time page was opened for this booking. */
  ionViewDidEnter(): void {
    // Ionic keeps a page alive under the ones opened on top of it, so coming back does not
    // construct it again; this hook is what notices a newly picked time. Without one, entering the
    // page does nothing.
    const time = this.chosen.takeNewTime();
    if (time) void this.saveTimeChange(time);
  }

  /**
   * The start is cut down to its whole second: one at 10:00:00.900 counts as past from
   * 10:00:00.001. A booking without a start is not past. It is a plain function because
   * `Date.now()` is no signal, and a computed of its own would keep an old answer.
   */
  protected readonly isPast = () => {
    const start = this.booking()?.startTime;
    return !!start && Math.floor(start.getTime() / 1000) * 1000 < Date.now();
  };

  /**
   * Each candidate carries its own condition in `when`, and the order here is the order on the
   * page. A confirmed booking of type 'ongoing' gets 'Change time', and also 'Redeem' if the
   * bookable allows it and it is not redeemed yet. The template tracks by label, so labels have to
   * stay different from each other.
   */
  protected readonly actions = computed(() => {
    const { status, redeemed, bookable, waits } = this.booking()!;
    const isOn = status !== 'cancelled';
    const all = [
      { label: 'Change time', icon: 'time', when: isOn && bookable.type === 'ongoing', run: () => this.handleEdit() },
      {
        label: 'Place on the waitlist',
        icon: 'people',
        when: status === 'request' && waits !== false && bookable.type === 'recurring' && !this.isPast(),
        // Offered for requests on a 'recurring' bookable that has not begun. The test is `waits
        // !== false`, so a record without that field still counts as waiting.
        run: () => this.showWaitlist(this.booking()!),
      },
      { label: 'Redeem', icon: 'ticket', when: isOn && bookable.allowUserRedeem && !redeemed, run: () => this.redeemBooking() },
    ];
    // An empty result is fine: the template leaves the whole list out when there are no actions.
    return all.filter(({ when }) => when);
  });

  protected readonly bookingTitle = bookingTitle;
  /**
   * Inside the arrow the bare name means the imported function, not this field, so it does not
   * call itself. A booking that came to nothing is ruled out first, which keeps the hint about an
   * ended membership off it.
   */
  protected readonly isLeftOver = (booking: BookingRecord) => !cameToNothing(booking) && isLeftOver(booking);
  protected readonly time = deviceTime;
  protected readonly total = computed(() => bookingTotal(this.booking()!));
  /**
   * The refund is asked about first, so a booking with 40 refunded of 40 reads 'Refunded' even
   * while `paid` is set. With 15 of 40 it still reads 'Paid', and `lines` names the 15. Something
   * unpaid that came to nothing gets no note, as nobody has to pay for it any more.
   */
  protected readonly note = computed(() => {
    const its = this.booking()!;
    if (its.refundedAmount && its.refundedAmount >= this.total()) return 'Refunded';
    return its.paid ? 'Paid' : cameToNothing(its) ? null : 'To be paid';
  });
  protected readonly place = computed(() =>
    placeText(this.locations.returnLocationObjectFromId(this.locations.standing(this.booking()!.location))),
  );

  /**
   * The status badge comes first. A status without an entry in `statuses` is shown in its own word
   * in medium colour. The other badges stay in the list when they don't apply, with a falsy value
   * in place of their text, so whatever draws them has to expect that.
   */
  protected readonly badges = computed((): Badge[] => {
    const { status, inVain, activeDiscountCode, rewardProgramActive, redeemed } = this.booking()!;
    return [
      // other systems have other words
      status !== 'request'
        ? (statuses[status] ?? [status, 'medium'])
        : inVain
          ? ['Not confirmed', 'medium']
          : [requestText(this.booking()!), 'warning'],
      [redeemed && 'Redeemed', 'dark'],
      [activeDiscountCode && 'Discount code applied', 'medium'],
      [rewardProgramActive && 'Reward program active', 'medium'],
    ];
  });

  /**
   * Pairs of a condition and a text, in the order of display. Every text is built before the
   * filter runs, also for lines that are then dropped, so the formatters here get called with
   * missing values too. With 15 refunded of 40 the money line shows; with 40 of 40 its condition
   * is false, and with 0 it is 0.
   */
  protected readonly lines = computed(() => {
    const its = this.booking()!;
    const lines: [shown: unknown, text: string][] = [
      [true, nameOf(its) + (its.number > 1 ? ` (${its.number})` : '')],
      [its.status === 'cancelled', `Cancelled by: ${its.cancelledBy === 'user' ? 'You' : 'Staff'}`],
      [its.endTime, `End time: ${this.time(its.endTime, its.locationTimezone)}`],
      [its.note, `Notes: ${its.note}`],
      [owedBack(its), this.askFor(owedBack(its))],
      // All of it stands beside the price
      [(its.refundedAmount ?? 0) < this.total() && its.refundedAmount, `Refunded: ${this.money(its.refundedAmount, its)}`],
      [its.refundedPoints, `Refunded: ${its.refundedPoints} points`],
      [true, `Booked at: ${this.time(its.sentAt)}`],
    ];
    // Conditions are judged by truthiness alone: a missing end time, an empty note, 0 points or 0
    // owed drop their line.
    return lines.filter(([shown]) => shown).map(([, text]) => text);
  });

  /**
   * `lines` uses this although it is declared further up. That works because a computed runs when
   * it is first read, after all fields are set. The currency comes from the booking, which
   * therefore has to be loaded.
   */
  private readonly askFor = (amount: number) => `Please ask staff for the ${this.money(amount, this.booking()!)} that you get back.`;

  /** Only staff can do it now: there is the way to them, where the menus have one. */
  private async refuse(problem: string): Promise<void> {
    // Without a way to support there is nothing to offer but the message. With one, its title
    // becomes the confirming button, and the link is opened only if that is pressed.
    const way = this.contact();
    if (!way) return this.feedback.presentAlert('Unavailable', null, problem);
    if (await this.overlays.confirm('Unavailable', problem, way.title, 'OK')) await this.openLink(way.route);
  }

  /**
   * Saves nothing itself. It checks that a change is still allowed at this moment, then hands the
   * ids to the time page in edit mode; saving waits for `ionViewDidEnter` and `saveTimeChange`.
   */
  private async handleEdit(): Promise<void> {
    const booking = this.booking()!;
    const problem = changeProblem(booking, 'change', new Date());
    if (problem) return this.refuse(problem);
    const { id, bookableId, bookableItemId: itemId } = booking;
    await this.router.navigate(['/bookable/select-time'], { queryParams: { bookableId, itemId, mode: 'edit', id } });
  }

  private async saveTimeChange(time: Date): Promise<void> {
    const { startTime, locationTimezone } = this.booking() ?? {};
    // After a reload on the time page the booking may still be on its way
    const now = startTime ? `Now: ${this.time(startTime, locationTimezone)}\n` : '';
    const question = `${now}New: ${this.time(time, locationTimezone)}`;
    if (!(await this.overlays.confirm('Change the time?', question, 'Change time', 'Keep it'))) return;
    // A function instead of a ready patch, so that the new times are worked out from the stored
    // record. The copy on the page may not have arrived yet, as with the `now` line above.
    const done = await this.change(({ bookable, bookableItem }) => bookedTime(bookable, bookableItem, time));
    if (done) await this.feedback.presentToast('The time is changed.', 3000);
  }

  /**
   * Asks no confirmation. Once the live record says redeemed, the action drops out of `actions`,
   * so it is not offered twice.
   */
  private async redeemBooking(): Promise<void> {
    if (await this.change({ redeemed: true }))
      await this.feedback.presentAlert('Redeemed', 'Booking marked as redeemed', 'You have redeemed the selected booking.');
  }

  /** What somebody gives up and gets back who cancels now. */
  private onCancelling(): string {
    // The text has to depend on nothing but the booking and its program, since `handleCancel`
    // builds it twice and compares. If 30 goes back to the card, 0 is owed by hand and 20 is lost,
    // it names the 30 and then 'The other 20'; with nothing coming back, 'other' is left out.
    // Parts that are zero become empty strings, and the rest bring their own leading space.
    const booking = this.booking()!;
    const refund = fromCents(cancelRefund(booking));
    const what = [asTitle(bookingTitle(booking)), this.time(booking.startTime, booking.locationTimezone)].filter(Boolean).join(', ');
    const note = refund > 0 ? ` ${this.money(refund, booking)} goes back to your card within a few days.` : '';
    const programId = claimedProgram(booking);
    const owed = fromCents(owedOnCancel(booking));
    const byHand = owed > 0 ? ` ${this.askFor(owed)}` : '';
    const lost = fromCents(lostOnCancel(booking));
    const rest =
      lost > 0 ? ` The ${refund + owed > 0 ? 'other ' : ''}${this.money(lost, booking)} that you paid won’t come back by itself.` : '';
    const points = pointsNote(booking, programId ? this.rewards.returnProgramFromId([programId]) : null);
    return `${what}.${note}${byHand}${rest}${points}`;
  }

  /**
   * The order matters: first whether cancelling is allowed, then the question with its sums, then
   * a second look at the record, which can change or vanish while the dialog is open. If the sums
   * differ, everything starts again from the first check, so nobody agrees to one amount and gets
   * another.
   */
  protected async handleCancel(): Promise<void> {
    const problem = changeProblem(this.booking()!, 'cancel', new Date());
    if (problem) return this.refuse(problem);
    const question = this.onCancelling();
    if (!(await this.overlays.confirm('Cancel this booking?', question, 'Cancel booking', 'Keep it'))) return;
    if (!this.booking()) return this.feedback.presentAlert('Nothing to cancel', null, 'This booking has been deleted meanwhile.');
    // Who waited has a place by now, and gets less back
    if (this.onCancelling() !== question) return this.handleCancel();
    // Has to come before the write: the write is awaited, and the cancellation could show up
    // elsewhere before a later call was reached.
    saysItself(`/booking-details?id=${this.id()}`);
    if (await this.change({ status: 'cancelled', cancelledBy: 'user' }))
      await this.feedback.presentToast('Your booking is cancelled.', 3000);
  }

  /**
   * Shared by all writes of this page. It takes a ready patch, or a function that derives one from
   * the stored record, and keeps the busy overlay up meanwhile. The boolean tells whether it was
   * saved, and callers announce success only on true.
   */
  private change(changes: Partial<BookingRecord> | ((stored: BookingRecord) => Partial<BookingRecord>)): Promise<boolean> {
    const record = { id: this.id()!, uid: this.auth.uid() };
    return this.overlays.busy(() => this.feedback.saved(updateCopies(this.database, 'bookings', record, changes)));
  }

  protected displayInvoice() {
    // Passes the record as it is at the click, not the signal, so an open invoice is not handed
    // later changes.
    return this.overlays.openNamed('invoice', { type: 'booking', booking: this.booking() });
  }
}
