/*
 * Tells people what came of an order, booking, subscription or form, using the mode and status in
 * the page's address. Those two are boiled down to one key, which picks the message, the sentence
 * about push messages and whether to offer notifications. For bookings it also loads the records
 * named in the address and lists them. A form sent without an account is the exception: it takes
 * over the message and sends the main button to sign-in instead of home.
 */
import { Component, computed, inject, linkedSignal } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type BookingRecord, bookingTitle } from '#domain/bookings';
import { placeText } from '#domain/locations';
import { pageQuery } from '../core/address';
import { AuthService } from '../core/auth.service';
import { placeTimeWriter } from '../core/dates';
import { FcmService } from '../core/fcm.service';
import { stillHere } from '../core/leave-page';
import { live } from '../core/live';
import { LocationService } from '../core/location.service';
import { linkOpener } from '../core/open-link';
import { reachedByPush } from '../core/reached-by-push';
import { type Source, wayOn } from '../kit/page/leading-on';
import { MemberPageComponent } from '../kit/page/member-page.component';
import { NavbarComponent } from '../kit/page/navbar.component';
import { SummaryComponent } from '../kit/page/summary.component';
import { DATABASE } from '../platform/hosts';

/**
 * Keyed by what about returns, so 'request', 'asked' and 'partly' are reached through the status
 * of a booking. A key missing here leaves the page with no message, just its buttons.
 */
const messages: Partial<Record<string, string>> = {
  product: 'Thank you for your order.',
  unpaid: 'Thank you for your order. What it opens is yours as soon as it has been paid.',
  bookable: 'Your booking has been confirmed.',
  request: 'You have been added to the waitlist.',
  asked: 'We have your request. Staff will confirm it.',
  partly: 'Some of your bookings are confirmed, the others are on the waitlist.',
  form: 'Thank you for your submission.',
  subscribable: 'Thank you for your subscription. It begins now.',
};

/** What comes by push message, for those whom one reaches. */
const news: Partial<Record<string, string>> = {
  product: 'You will receive notifications as your order is processed via push.',
  bookable: 'You will receive reminders via push notifications.',
  request: 'If a place becomes available you will receive a push notification.',
  asked: 'You will receive a push notification then.',
  partly: 'If a place becomes available you will receive a push notification.',
};

/** Where people find again what they have done, if the business's menus lead there. */
const lists: Partial<Record<string, Source>> = {
  product: '/purchases',
  unpaid: '/purchases',
  bookable: '/bookings',
  form: '/myforms',
  subscribable: '/subscriptions',
};

/** Where people land who have ordered, booked, subscribed or sent a form, unless what they did leads elsewhere. */
@Component({
  selector: 'app-thanks',
  imports: [IonButton, IonFooter, IonIcon, MemberPageComponent, NavbarComponent, SummaryComponent],
  template: `
    <app-member-page [named]="{ name: 'Thanks', icon: 'thumbs-up' }" width="form">
      <app-navbar forceMenu defaultBack="profile" />
      @if (returnMessage(); as message) {
        @if (waitsForAccount()) {
          <ion-icon class="done" name="person-circle-outline" color="primary" aria-hidden="true" />
        } @else {
          <ion-icon class="done" name="checkmark-circle" aria-hidden="true" />
        }
        <p role="status">{{ message }}</p>
        @for (booking of bookings(); track booking.id) {
          <app-summary
            [badges]="about() === 'partly' && booking.status === 'request' ? [['Waitlist', 'warning']] : []"
            [heading]="bookingTitle(booking)"
            [when]="time(booking.startTime, booking.location)"
            [where]="place(booking)"
          />
        }
        @if (asks()) {
          <ion-button fill="outline" (click)="push.allow()">
            <ion-icon slot="start" name="notifications" aria-hidden="true" />
            Allow notifications
          </ion-button>
        }
      }
      <ion-footer class="ion-no-border">
        <div class="foot">
          @if (own(); as way) {
            <ion-button expand="block" fill="outline" (click)="openLink(way.route)">{{ way.title }}</ion-button>
          }
          <ion-button expand="block" (click)="redirectTo()">
            {{ waitsForAccount() ? 'Continue' : 'Done' }}
          </ion-button>
        </div>
      </ion-footer>
    </app-member-page>
  `,
  styles: `
    :host {
      text-align: center;
    }
    p {
      font-size: var(--text-20);
      text-wrap: balance;
    }
    app-summary {
      text-align: start;
    }
    .done:has(~ app-summary) {
      margin-top: 0;
    }
    .done {
      margin-top: 15vh;
      font-size: 72px;
      color: var(--good);
    }
  `,
})
export class ThanksPage {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly locations = inject(LocationService);
  private readonly router = inject(Router);
  private readonly query = pageQuery();

  /** What a later address doesn't mention stays as it was. */
  private readonly given = (name: string) =>
    linkedSignal<string | null, string | null>({
      // A new address recomputes the value, and a missing parameter falls back on the previous
      // one. After mode=bookable&status=partly, an address with mode alone still reads 'partly'.
      // An empty parameter isn't null, so it does replace the old value.
      source: () => this.query.get(name),
      computation: (now, before) => now ?? before?.value ?? null,
    });
  private readonly mode = this.given('mode');
  private readonly status = this.given('status');

  /**
   * True while a form was sent, nobody is signed in and a submission without a uid is still held.
   * Signing in turns it false, and message, icon and button change with it.
   */
  protected readonly waitsForAccount = computed(
    () => this.mode() === 'form' && !this.auth.uid() && this.auth.unauthFormSubmissions().some(({ uid }) => !uid),
  );

  protected readonly returnMessage = computed(() => {
    // Comes before the lookup because the mode is 'form' here too, and the plain thanks would
    // claim that the answers had already been sent.
    if (this.waitsForAccount()) return `Almost done. Your answers are sent as soon as you have an account. ${this.auth.lostByReload()}`;
    const about = this.about();
    // The key comes from the address, so hasOwn keeps out inherited names such as 'toString'.
    // Where push doesn't reach the person, or the key has no news, filter drops the second part
    // and no stray space remains.
    return Object.hasOwn(messages, about) ? [messages[about], this.isReached() && news[about]].filter(Boolean).join(' ') : null;
  });

  private readonly booked = this.given('bookings');
  protected readonly bookings = live(() => {
    // Outside the bookable mode ids is false, and without the parameter it is undefined; either
    // way no query is made and the list stays empty. A value of 'a1,b2' becomes the two ids to
    // look for.
    const [uid, ids] = [this.auth.uid(), this.mode() === 'bookable' && this.booked()?.split(',')];
    // The path holds the uid, so people see bookings from their own collection whatever ids the
    // address names.
    return uid && ids ? this.database.collection<BookingRecord>(`users/${uid}/bookings`).where('id', 'in', ids).orderBy('startTime') : null;
  }, []);
  protected readonly bookingTitle = bookingTitle;
  protected readonly time = placeTimeWriter();
  /**
   * The booking's location goes through standing first, and the id that gives is the one looked up
   * and written out.
   */
  protected readonly place = ({ location }: BookingRecord) =>
    placeText(this.locations.returnLocationObjectFromId(this.locations.standing(location)));

  /**
   * For bookings the status says more than the mode, but just three statuses replace it: bookable
   * with 'partly' gives 'partly', bookable with any other status stays 'bookable', and a form
   * keeps 'form' whatever its status.
   */
  protected readonly about = computed(() => {
    const [mode, status] = [this.mode() ?? '', this.status() ?? ''];
    return mode === 'bookable' && ['request', 'asked', 'partly'].includes(status) ? status : mode;
  });

  /**
   * Declared after returnMessage, which reads it; that works because a computed signal doesn't run
   * until it is first read.
   */
  private readonly isReached = reachedByPush();
  protected readonly push = inject(FcmService);
  /** Who has refused isn't asked each time. */
  protected readonly asks = computed(
    () => Object.hasOwn(news, this.about()) && !!this.auth.uid() && ![null, 'refused'].includes(this.push.hindrance()),
  );

  /**
   * Looks up by mode, not by about: a waitlisted booking has the key 'request', which has no list,
   * yet its mode 'bookable' still leads to '/bookings'.
   */
  protected readonly own = wayOn(() => lists[this.mode() ?? '']);
  protected readonly openLink = linkOpener();

  protected async redirectTo(): Promise<void> {
    if (this.waitsForAccount()) return void (await this.router.navigateByUrl('/sign'));
    // Taken before the wait for the home route. Someone who leaves in the meantime isn't pulled
    // away from where they went.
    const isHere = stillHere(this.router);
    const { route } = await this.auth.returnHomeRoute(this.auth.uid());
    if (isHere()) await this.router.navigateByUrl(route);
  }
}
