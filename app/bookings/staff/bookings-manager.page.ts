/*
 * Shows the bookables of the current location or, once the address names one of them, the bookings
 * of that one. The ids from the address pick the bookable, which drives two live reads: one
 * forward from the start of yesterday, one backward in growing parts when the past is wanted. Both
 * are joined into one ascending list, shown as plain rows for the type 'ongoing' and grouped into
 * a card per entry otherwise. Two effects work alongside: one reads on when a part holds a single
 * date, the other scrolls to the date that is on.
 */
import {
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  effect,
  inject,
  linkedSignal,
  untracked,
  viewChildren,
} from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import type { BookableRecord } from '#domain/bookables';
import type { BookingRecord } from '#domain/bookings';
import { dayjs } from '#domain/dates';
import { deviceZone } from '#domain/home-zone';
import { pageQuery } from '../../core/address';
import { archiving } from '../../core/archiving';
import { AuthService } from '../../core/auth.service';
import { everyMinute } from '../../core/clock';
import { inParts } from '../../core/in-parts';
import { live } from '../../core/live';
import { copyAddress } from '../../core/live-copy';
import { PaymentService } from '../../core/payment.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { visits } from '../../core/visits';
import { ColumnNamesComponent } from '../../kit/column-names.component';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { ShowMoreComponent } from '../../kit/show-more.component';
import { StaffPageComponent } from '../../kit/staff-page.component';
import { WaitingElsewhereComponent } from '../../kit/waiting-elsewhere.component';
import { DATABASE } from '../../platform/hosts';
import { BookablesService } from '../bookables.service';
import { BookingRowComponent } from './booking-row.component';
import { callingOff } from './calling-off';
import { otherZone } from './device-zone';
import { ItemCardComponent } from './item-card.component';
import { calculateDisplay, dateThatIsOn, isPast } from './item-entries';
import { toConfirmElsewhere } from './to-confirm-elsewhere';

/** How many past bookings are read at first. */
const part = 100;

/** Rows still grow when they are there, so it stays in place until somebody touches the list. */
function openAt(card: HTMLElement | undefined) {
  // There may be no card to open at: the type 'ongoing' shows plain rows, so the lookup gives
  // undefined.
  if (!card) return;
  // An observer also reports once when it starts, so this does the first scroll as well as the
  // later corrections.
  const sizes = new ResizeObserver(() => card.scrollIntoView({ block: 'start' }));
  // The parent is watched, not the card, because rows growing in cards above it push it down
  // without changing its own size.
  sizes.observe(card.parentElement!);
  // One signal ends everything: it disconnects the observer and removes all three listeners,
  // whichever of them fired.
  const touched = new AbortController();
  touched.signal.addEventListener('abort', () => sizes.disconnect());
  // Scroll events are left out because scrollIntoView causes them itself and would end the
  // correction at once. Capture sees the touch even if something further down stops the event.
  for (const deed of ['pointerdown', 'wheel', 'keydown'])
    addEventListener(deed, () => touched.abort(), { capture: true, passive: true, signal: touched.signal });
}

/**
 * Who comes to what is offered at this location: appointments one by one, classes and events with everybody on their list, also those who
 * have booked when it took place elsewhere.
 */
@Component({
  selector: 'bookings-manager',
  imports: [
    BookingRowComponent,
    ColumnNamesComponent,
    EmptyComponent,
    IonButton,
    IonIcon,
    IonList,
    ItemCardComponent,
    ListRowComponent,
    ShowMoreComponent,
    StaffPageComponent,
    WaitingElsewhereComponent,
  ],
  template: `
    <app-staff-page
      class="grid columns"
      badge="Manager"
      backTo="/bookings/summary"
      [heading]="filteringBookable()?.name ?? 'Bookings'"
      [note]="filteringBookable() && zone() ? zone()! : undefined"
    >
      <ng-container ngProjectAs="[actions]">
        @if (filteringBookable() && !focusBookableItemId()) {
          <ion-button fill="clear" [attr.aria-label]="pastFilterOn() ? 'Show past bookings' : 'Hide past bookings'" (click)="togglePast()">
            <ion-icon slot="icon-only" [name]="pastFilterOn() ? 'timer-outline' : 'timer'" aria-hidden="true" />
          </ion-button>
          <ion-button fill="clear" aria-label="Archive all" [disabled]="!bookings()?.length" (click)="archiveAll()">
            <ion-icon slot="icon-only" name="archive-outline" aria-hidden="true" />
          </ion-button>
        }
      </ng-container>
      @if (filteringBookable(); as bookable) {
        <app-show-more label="Show earlier" [of]="earlier" />
        @if (!bookings()) {
          <app-empty [of]="coming" icon="calendar-outline" />
        } @else if (bookable.type === 'ongoing') {
          @if (bookings()!.length) {
            <app-column-names [of]="['Name', 'Time', 'Status']" />
            <ion-list>
              @for (booking of bookings(); track booking.id) {
                <app-booking-row [booking]="booking" (press)="handlePressBooking(booking)" />
              }
            </ion-list>
          } @else {
            <app-empty icon="calendar-outline" heading="No bookings" line="Who books it appears here, by time." />
          }
        } @else {
          @for (entry of displayByItem(); track entry.id) {
            <app-item-card [bookable]="bookable" [entry]="entry" (press)="handlePressBooking($event)" (disable)="disable($event)" />
          } @empty {
            <app-empty icon="calendar-outline" heading="No bookings" line="Each date appears here, with who comes." />
          }
        }
      } @else if (locationBookables().length) {
        <ion-list>
          @for (bookable of locationBookables(); track bookable.id) {
            <app-list-row
              opens
              class="capitalize"
              [icon]="bookable.icon || 'calendar'"
              [heading]="bookable.name"
              (press)="choose(bookable.id)"
            />
          }
        </ion-list>
      } @else {
        <app-empty
          icon="calendar-outline"
          heading="No bookables"
          line="Classes, events and appointments appear here, each with who has booked."
          [loading]="loadingBookables()"
          [failure]="all.error()"
        />
      }
      @if (!filteringBookable()) {
        <app-waiting-elsewhere [of]="elsewhere()" />
      }
    </app-staff-page>
  `,
  styles: `
    app-item-card {
      scroll-margin-top: var(--space-8);
    }
    app-item-card + app-item-card {
      margin-top: var(--space-16);
    }
  `,
})
export class BookingsManager {
  private readonly auth = inject(AuthService);
  private readonly callOff = callingOff();
  private readonly archiving = archiving('bookings');
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly payments = inject(PaymentService);
  private readonly router = inject(Router);
  protected readonly all = inject(BookablesService);

  /**
   * Null until the user record is there, so the active location is not asked for too early.
   */
  private readonly location = computed(() => (this.auth.userObject() ? this.auth.getCurrentActiveLocationLid() : null));
  /**
   * Also true while it is still unknown who is looking, so that "No bookables" doesn't show as a
   * final answer too soon.
   */
  protected readonly loadingBookables = computed(() => !this.auth.viewerKnown() || this.all.loading());
  protected readonly locationBookables = computed(() => this.all.at(this.location()));

  protected readonly elsewhere = toConfirmElsewhere();

  private readonly query = pageQuery();
  /** What the address doesn't name stays as it is. */
  private readonly named = (name: string) =>
    linkedSignal<string | null, string | null>({
      source: () => this.query.get(name),
      // With bookableId=a in the address this gives a; if the address then loses the name, it
      // stays a, and only another id replaces it. Null means that none was ever named.
      computation: (id, before) => id ?? before?.value ?? null,
    }).asReadonly();
  protected readonly focusBookableItemId = this.named('bookableItemId');
  private readonly bookableId = this.named('bookableId');
  /**
   * Searched only among the bookables of the current location, so an id from elsewhere, or one not
   * loaded yet, gives null and the page shows the list to choose from.
   */
  protected readonly filteringBookable = computed(() => this.locationBookables().find(({ id }) => id === this.bookableId()) ?? null);
  protected readonly zone = otherZone(this.location);

  /** Of what is no longer offered, the past may be all there is. */
  protected readonly pastFilterOn = linkedSignal(() => !this.filteringBookable()?.isFormer);
  /**
   * On a Wednesday at 14:30 this is Tuesday 0:00. It is a plain number on purpose: it stays equal
   * all day, so the minute clock doesn't restart the reads that depend on it. A new Date or dayjs
   * object would differ each minute.
   */
  private readonly yesterday = computed(() => dayjs(everyMinute()).startOf('day').subtract(1, 'day').valueOf());
  /**
   * What comes from then on is read at once, what was before only if somebody asks for it. Null for who comes from the calendar for one
   * class, and sees who was there, however long ago. An event without a date is never over.
   */
  private readonly from = computed(() => {
    // Needs a chosen bookable, so whatever leads here, through since as well, has to check
    // filteringBookable first.
    const { type, eventOptions } = this.filteringBookable()!;
    const isTimeless = type === 'event' && !eventOptions?.startTime;
    const isFocused = type !== 'ongoing' && this.focusBookableItemId();
    return isFocused || isTimeless ? null : new Date(this.yesterday());
  });
  /**
   * The common base of coming, past and archiveAll; each adds its own order and bounds.
   */
  private readonly found = (bookable: BookableRecord) =>
    this.database.collection<BookingRecord>('bookings').where('bookableId', '==', bookable.id).without('bookable');
  protected readonly coming = live(() => {
    const bookable = this.filteringBookable();
    if (!bookable) return null;
    // Three cases follow: with a lower bound, all that starts after it; without one, the focused
    // item alone; and for an event without a date, everything.
    const found = this.found(bookable).orderBy('startTime');
    if (this.from()) return found.where('startTime', '>', this.from());
    const item = bookable.type !== 'ongoing' && this.focusBookableItemId();
    return item ? found.where('bookableItemId', '==', item) : found;
  });

  /** A class can have years of them, so they are read from today backwards. */
  private readonly limit = linkedSignal({
    // A string compares by its content, so a fresh copy of the same bookable keeps the limit
    // reached so far. Another bookable or a switch of the filter goes back to the first part.
    source: () => `${this.filteringBookable()?.id} ${this.pastFilterOn()}`,
    computation: () => part,
  });
  private readonly past = live(() => {
    const bookable = this.filteringBookable();
    // Without a lower bound coming already holds the past too, and reading it here would list
    // those bookings twice.
    if (!bookable || this.pastFilterOn() || !this.from()) return null;
    // startAt includes the bound itself while coming asks for later ones only, so a booking
    // exactly on it appears once.
    return this.found(bookable).orderBy('startTime', 'desc').startAt(this.from()).limit(this.limit());
  }, []);
  /**
   * A full part means there may be more: 100 of 100 does, 73 of 100 doesn't. While a larger part
   * loads, one booking is enough, so the button doesn't vanish in between. If there are exactly
   * 100, one more read settles it.
   */
  protected readonly earlier = {
    hasMore: computed(() => this.past().length >= (this.past.loading() ? 1 : this.limit())),
    loading: this.past.loading,
    // Doubling gives 100, 200, 400, so even years of bookings take few steps.
    more: () => this.limit.update((before) => 2 * before),
  };
  /** From here on everything is listed. Of the last date that was read, some may still be missing. */
  private readonly since = computed(() => {
    if (this.pastFilterOn()) return this.from();
    // The last of the descending list is the oldest one read. It exists, because hasMore needs at
    // least one booking.
    return this.earlier.hasMore() ? this.past().at(-1)!.startTime : null;
  });
  protected readonly bookings = computed(() => {
    const since = this.since();
    // The limit can cut through a class: if 5 of 12 people at the oldest time were read, those 5
    // are held back until the rest is there. A booking without a start time counts as 0 and goes
    // too while there is a bound.
    const past = this.past().filter(({ startTime }) => !since || (startTime ?? 0) > since);
    // Stays empty-handed until coming has arrived, which the template takes as loading. The past
    // was read newest first and is turned around to run on into what comes; toReversed leaves the
    // live list untouched.
    return this.coming() && [...past.toReversed(), ...this.coming()!];
  });
  protected readonly displayByItem = computed(() => {
    const focus = this.focusBookableItemId();
    // Gets the same bound as bookings, so both agree on where the complete list begins.
    const entries = calculateDisplay(this.filteringBookable()!, this.bookings() ?? [], this.since());
    return focus ? entries.filter(({ id }) => id === focus) : entries;
  });

  /**
   * The template draws one card for each entry of displayByItem in the same order, so an index
   * into the entries also finds the card.
   */
  private readonly cards = viewChildren<ItemCardComponent, ElementRef<HTMLElement>>(ItemCardComponent, { read: ElementRef });

  constructor() {
    this.openAtDateThatIsOn();
    // If all bookings read share one start time, the filter in bookings drops every one of them
    // and the page would show no past at all. So it reads on: with 130 people on one date, 100 are
    // not enough, 200 bring all of them and hasMore ends it. Waiting for loading keeps the limit
    // from doubling again before the answer is in.
    effect(() => {
      // All of them come to one date
      if (this.past.loading() || !this.earlier.hasMore()) return;
      const [newest, since] = [this.past()[0]!.startTime, this.since()];
      if (newest && since && newest <= since) this.earlier.more();
    });
  }

  /** Who comes back from a booking finds the list where it was, unless another class is on by now. */
  private openAtDateThatIsOn() {
    // Both need an injection context, so this method has to be called from the constructor.
    const [injector, visit] = [inject(Injector), visits()];
    // The first remembers which visit and bookable were dealt with, the second the entry that was
    // on at that time.
    let [seen, last] = ['', ''];
    effect(() => {
      const opened = `${visit()} ${this.filteringBookable()?.id}`;
      // Runs again on each change of the bookings, but goes on once per visit and bookable, and
      // only when coming has arrived.
      if (opened === seen || !this.filteringBookable() || !this.coming()) return;
      seen = opened;
      // Untracked, so that reading earlier bookings doesn't trigger this effect.
      const entries = untracked(this.displayByItem);
      const place = dateThatIsOn(entries, new Date());
      // The first entry is at the top anyway, so place 0 needs no scrolling. The same id as last
      // time means the list is left where it was.
      const isNew = place > 0 && entries[place]!.id !== last;
      last = entries[place]?.id ?? '';
      // The cards for these entries exist only after the next render. An effect runs outside the
      // injection context, hence the injector kept from above.
      if (isNew) afterNextRender(() => openAt(this.cards()[place]?.nativeElement), { injector });
    });
  }

  /**
   * The id is read-only on this page and comes from the address, so choosing means navigating.
   */
  protected choose(bookableId: string) {
    // Back leads to where people came from: the list is gone for good
    return this.router.navigate(['/bookings/manager'], { queryParams: { bookableId }, replaceUrl: true });
  }

  protected togglePast() {
    // Switched first, since the message below reads the new value.
    this.pastFilterOn.update((on) => !on);
    return this.feedback.presentToastWithOptions(this.pastFilterOn() ? 'Hiding all bookings before today' : 'Loading all past bookings');
  }

  protected handlePressBooking(booking: BookingRecord) {
    return this.router.navigateByUrl(copyAddress('/staffDetailBooking', booking));
  }

  protected async disable(date: string) {
    const bookable = this.filteringBookable()!;
    const answer = await this.callOff(bookable, [date], deviceZone());
    // Only the answer 'kept' goes on to the payment service; after any other nothing more happens
    // here.
    if (answer === 'kept') await this.feedback.saved(this.payments.callOff(bookable.id, [date], true));
  }

  protected archiveAll() {
    // Takes the time afresh for each booking instead of the minute clock. In the choices below, a
    // price of exactly 0 counts as paid, but a missing price doesn't.
    const isOver = (booking: BookingRecord) => isPast(booking, new Date());
    return this.archiving.archiveTicked(() => {
      // Reads for itself, because the list on the page may hold only a part of the past.
      const found = this.found(this.filteringBookable()!).orderBy('startTime');
      // While the past is hidden only what comes after the bound is offered, so nobody archives
      // bookings they weren't shown. Otherwise it is everything for this bookable, beyond the
      // parts read so far.
      return inParts(this.pastFilterOn() && this.from() ? found.where('startTime', '>', this.from()) : found);
    }, [
      ['Past & paid', (booking) => isOver(booking) && (booking.paid || booking.bookableItem?.price === 0)],
      ['Cancelled', ({ status }) => status === 'cancelled'],
      ['Past', isOver],
    ]);
  }
}
