/*
 * Shows a day or a week of bookings, classes and blocked times in a time grid and lets staff act
 * on them. The view and the date give a period, the period drives two live queries, and their
 * results join the opening times in the list that the grid draws. The focused bookable narrows
 * that list and helps decide whether a free time can be pressed. Such a press leads to a booking
 * or a placeholder, a press on an entry to another page or a deletion. After a placeholder has
 * changed, its bookable's id is held until staff ask for a recalculation.
 */
import { Component, computed, inject, linkedSignal, signal } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { firstValueFrom } from 'rxjs';
import { type BookableItem, type BookableRecord, newPlaceholder, placeholdersPath } from '#domain/bookables';
import { type BookingRecord, copyOfBookable, copyOfItem } from '#domain/bookings';
import { dayjs } from '#domain/dates';
import { eachApart } from '#domain/each-apart';
import { haveSameClocks, knownZone, zoneAbbreviation } from '#domain/time-zones';
import { deviceZone } from '#domain/home-zone';
import { AuthService } from '../../../core/auth.service';
import { everyMinute } from '../../../core/clock';
import { live } from '../../../core/live';
import { copyAddress } from '../../../core/live-copy';
import { LocationService } from '../../../core/location.service';
import { PaymentService } from '../../../core/payment.service';
import { UiFeedbackService } from '../../../core/ui-feedback.service';
import type { Help } from '../../../kit/editor-help.modal';
import { EmptyComponent } from '../../../kit/empty.component';
import { StaffPageComponent } from '../../../kit/staff-page.component';
import { WaitingElsewhereComponent } from '../../../kit/waiting-elsewhere.component';
import { DATABASE } from '../../../platform/hosts';
import { Overlays } from '../../../platform/overlays/overlays.service';
import { BookablesService, type ListedBookable } from '../../bookables.service';
import { toConfirmElsewhere } from '../to-confirm-elsewhere';
import type { CalendarSettings } from './calendar-settings.popover';
import { type ShownHours, shownHours } from './columns';
import {
  type BookingPlaceholderRecord,
  type CalendarView,
  type ColoredBookable,
  type SummaryCalendarEvent,
  appointments,
  drawColors,
  defineRecurringUnavilabilityEvents,
  gapAround,
  formerOccurrences,
  occurrences,
  openingTimes,
  placeholderEvent,
  reaches,
  returnPeriodStartEnd,
} from './entries';
import { TimeGridComponent } from './time-grid.component';

const help: Help = { paragraphs: [], lessons: 'bookings' };

/** A day or a week of this location: who comes when, and what is free. */
@Component({
  selector: 'bookings-summary-calendar',
  imports: [
    EmptyComponent,
    IonButton,
    IonFab,
    IonFabButton,
    IonIcon,
    IonItem,
    IonLabel,
    IonSpinner,
    StaffPageComponent,
    TimeGridComponent,
    WaitingElsewhereComponent,
  ],
  template: `
    <app-staff-page heading="Booking calendar" badge="Manager" backTo="/controls" [help]="help">
      <ng-container ngProjectAs="[actions]">
        @if (loadingOngoing()) {
          <ion-spinner aria-label="Loading" />
        }
        @if (!isToday()) {
          <ion-button aria-label="Today" (click)="toToday()"><ion-icon slot="icon-only" name="calendar" aria-hidden="true" /></ion-button>
        }
        <ion-button aria-label="Settings" (click)="showSettings($event)">
          <ion-icon slot="icon-only" name="settings" aria-hidden="true" />
        </ion-button>
      </ng-container>
      <ng-container ngProjectAs="[top]">
        @if (placeholdersAddedToBookableId(); as id) {
          <ion-item button [detail]="false" lines="none" (click)="recomputeAfterBookablePlaceholder(id)">
            <ion-label class="ion-text-wrap">
              After managing placeholders press to recalculate the available times shown to customers.
            </ion-label>
            <span slot="end">Recalculate</span>
          </ion-item>
        }
        <app-waiting-elsewhere [of]="elsewhere()" />
      </ng-container>
      @if (problem(); as problem) {
        <app-empty [of]="problem" />
      } @else if (isEmpty()) {
        <app-empty
          icon="calendar-outline"
          heading="Nothing to book yet"
          line="Your classes, events and appointments appear here day by day, with who comes."
          button="Bookables"
          (press)="router.navigateByUrl('/bookableGroupsManager')"
        />
      }
      <ng-container ngProjectAs="[slot=fixed]">
        @if (ongoingLoadedFirstTime() && !problem() && !isEmpty()) {
          <app-time-grid
            slot="fixed"
            [days]="days()"
            [hours]="hours()"
            [events]="returnEvents()"
            [zone]="zone()"
            [open]="!!calendar()"
            (eventClicked)="eventClicked($event)"
            (segmentClicked)="interactWithCalendar($event)"
          />
        }
        @if (!isEmpty()) {
          <ion-fab slot="fixed" vertical="bottom" horizontal="start">
            <ion-fab-button color="light" aria-label="Previous" (click)="move(-1)">
              <ion-icon name="chevron-back" aria-hidden="true" />
            </ion-fab-button>
          </ion-fab>
          <ion-fab slot="fixed" vertical="bottom" horizontal="end">
            <ion-fab-button color="light" aria-label="Next" (click)="move(1)">
              <ion-icon name="chevron-forward" aria-hidden="true" />
            </ion-fab-button>
          </ion-fab>
        }
      </ng-container>
    </app-staff-page>
  `,
  styles: `
    :host {
      --page-width: 100%;
    }
    app-waiting-elsewhere {
      display: block;
      padding-inline: var(--space-16);
    }
    ion-item span {
      color: var(--ink-primary);
      font-weight: 600;
    }
  `,
})
export class BookingsSummaryCalendarPage implements CalendarSettings {
  private readonly auth = inject(AuthService);
  private readonly bookablesService = inject(BookablesService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly locations = inject(LocationService);
  private readonly overlays = inject(Overlays);
  private readonly payments = inject(PaymentService);
  protected readonly router = inject(Router);
  protected readonly help = help;
  protected readonly elsewhere = toConfirmElsewhere();

  /**
   * Read from storage once, when the page is made. Later changes go through `viewChanges`, which
   * also stores them.
   */
  readonly view = signal<CalendarView>(keptView());
  /**
   * Each run makes a new Date, so the values are compared by their time. Without that, all that
   * depends on today would be worked out again with the clock instead of at midnight.
   */
  private readonly today = computed(() => dayjs(everyMinute()).startOf('day').toDate(), { equal: (a, b) => +a === +b });
  /** Who looks at today still does so tomorrow. */
  private readonly date = linkedSignal<Date, Date>({
    source: this.today,
    // Compares the shown day with the today it was last worked out from. When the 9th turns into
    // the 10th, a calendar on the 9th moves to the 10th, while one on the 12th stays there.
    computation: (today, before) => (before && !dayjs(before.value).isSame(before.source, 'day') ? before.value : today),
  });
  protected readonly isToday = computed(() => dayjs(this.today()).isSame(this.date(), 'day'));
  /**
   * Seven midnights on the device's clocks, counted in calendar days, so that a change of the
   * clocks within the week shifts none of them.
   */
  private readonly week = computed(() => Array.from({ length: 7 }, (_, i) => dayjs(this.date()).startOf('week').add(i, 'day').toDate()));
  protected readonly days = computed(() => (this.view() === 'week' ? this.week() : [dayjs(this.date()).startOf('day').toDate()]));

  private readonly location = computed(() => this.locations.returnLocationObjectFromId(this.auth.getCurrentActiveLocationLid()));
  private readonly stored = computed(() => this.bookablesService.at(this.location()?.id));
  private readonly drawn = linkedSignal<readonly ListedBookable[], ReadonlyMap<string, string>>({
    source: this.stored,
    // The colours drawn before are passed back in, so a bookable keeps its colour when the list
    // changes.
    computation: (all, before) => drawColors(all, before?.value),
  });
  /**
   * A colour chosen by staff wins over a drawn one. The `!` rests on `drawColors` having drawn one
   * for whatever has no colour of its own; both read the same list.
   */
  readonly bookables = computed(() =>
    this.stored().map((one): ColoredBookable => ({ ...one, color: one.staffCalendarColor || this.drawn().get(one.id)! })),
  );
  /**
   * An id and not the record, so the focus outlasts a reload of the list. An id that is no longer
   * in the list counts as no focus.
   */
  private readonly focused = signal<string | null>(null);
  /** The only one that is shown. */
  readonly focusBookable = computed(() => {
    const all = this.bookables();
    // A single bookable is in focus without being pressed.
    return all.find(({ id }) => id === this.focused()) ?? (all.length === 1 ? all[0]! : null);
  });
  /** The one in which staff can book and block times now. */
  protected readonly calendar = computed(() => {
    // Former bookables don't count here. With one ongoing calendar and one former class nothing is
    // in focus and both are shown, yet staff can still book in the calendar.
    const offered = this.bookables().filter(({ isFormer }) => !isFormer);
    const one = this.focusBookable() ?? (offered.length === 1 ? offered[0]! : null);
    // Classes, events and whatever is no longer offered give null, and then a press on a free time
    // does nothing.
    return one?.type === 'ongoing' && !one.isFormer ? one : null;
  });

  /**
   * In the present week this begins with today instead of the first day of the week, so the
   * bookings of days gone by aren't read.
   */
  private readonly period = computed(() => returnPeriodStartEnd(this.view(), this.date(), this.today()));
  /** With those of the day before, which may go on after midnight. */
  private readonly bookings = live(() => {
    // Classes and events that are still offered are left out, since `booked` builds them from
    // their own dates. Former ones need their bookings, as these alone tell that somebody still
    // comes.
    const calendars = this.bookables()
      .filter(({ type, isFormer }) => type === 'ongoing' || isFormer)
      .map(({ id }) => id);
    // The query reaches back one day because it filters by start alone: a booking from 23:30 to
    // 0:30 starts before the period. `booked` then drops the appointments that don't reach into
    // it.
    const { start, end } = this.period();
    return calendars.length
      ? this.database
          .collection<BookingRecord>('bookings')
          .where('status', 'in', ['confirmed', 'request'])
          .where('bookableId', 'in', calendars)
          .where('startTime', '>=', dayjs(start).subtract(1, 'day').toDate())
          .where('startTime', '<', end)
      : null;
  });
  /** One that began before may still go on. */
  private readonly placeholders = live(() => {
    // Two periods overlap when each starts before the other ends, which is what the two conditions
    // on `end` and `start` ask. This finds a placeholder of several days as well, however long ago
    // it began.
    const { start, end } = this.period();
    return this.calendar()
      ? this.database
          .collection<BookingPlaceholderRecord>(placeholdersPath)
          .where('bookable', '==', this.calendar()!.id)
          .where('end', '>', start)
          .where('start', '<', end)
      : null;
  });

  /**
   * Gives the source that failed, not its error, and the template shows it in place of the grid.
   * If both have failed, the bookables come first.
   */
  protected readonly problem = computed(() => [this.bookablesService, this.bookings].find(({ error }) => error()));
  protected readonly loadingOngoing = computed(() => this.bookablesService.loading() || this.bookings.loading());
  protected readonly ongoingLoadedFirstTime = linkedSignal<boolean, boolean>({
    source: () => !this.loadingOngoing() && !!this.location(),
    // Once true, this stays true. The grid therefore remains while another week loads, and just
    // the spinner tells of it.
    computation: (loaded, before) => loaded || !!before?.value,
  });

  /**
   * Waits for the location and for the bookables, so that the hint about having nothing to book
   * doesn't flash up while they load.
   */
  protected readonly isEmpty = computed(() => !!this.location() && !this.bookablesService.loading() && !this.stored().length);

  /**
   * Worked out for the whole week even when one day is shown, because `hours` needs the opening
   * times of all its days.
   */
  private readonly openingTimes = computed(() => {
    const [start] = this.week();
    return openingTimes({ start: start!, end: dayjs(start).endOf('week').toDate() }, this.location());
  });
  /**
   * Until the bookings have arrived they count as none, and classes that are still offered can
   * already be drawn. The order of the cases matters: an ongoing calendar is drawn from its
   * appointments even when it is a former one. The clock is passed along because a request
   * disappears once its time is over.
   */
  private readonly booked = computed(() => {
    const bookings = this.bookings() ?? [];
    const shown = this.focusBookable() ? [this.focusBookable()!] : this.bookables();
    return eachApart(shown, (bookable) =>
      bookable.type === 'ongoing'
        ? appointments(bookable, bookings, everyMinute()).filter((event) => reaches(event, this.period().start))
        : bookable.isFormer
          ? formerOccurrences(bookable, bookings, this.today())
          : occurrences(bookable, this.today()),
    );
  });
  /**
   * Placeholders and regular pauses belong to one calendar, so nothing is blocked while several
   * are shown without one that can be booked.
   */
  private readonly blocked = computed(() => {
    const calendar = this.calendar();
    if (!calendar) return [];
    return [
      ...(this.placeholders() ?? []).map(placeholderEvent),
      ...defineRecurringUnavilabilityEvents(calendar, this.period(), this.location()?.openingHoursTz, everyMinute()),
    ];
  });
  /**
   * The grid draws this list, and `addPlaceholder` searches the same one for a gap. Closed hours
   * and pauses therefore limit an adaptive placeholder too.
   */
  protected readonly returnEvents = computed(() => [...this.openingTimes().closed, ...this.booked(), ...this.blocked()]);
  /** Those of the whole week, on a day that is closed too. They only get wider, so that nothing jumps from week to week. */
  protected readonly hours = linkedSignal<readonly ShownHours[], ShownHours>({
    // Opening times count for the whole week, bookings just for the days shown. Opening from 9:00
    // to 18:00 gives the hours 9 to 17, and a class until 21:00 widens them to 20.
    source: () => [shownHours(this.week(), this.openingTimes().open), shownHours(this.days(), this.booked())],
    computation: (now, before) => {
      // The hours shown so far take part in the comparison, so the result can grow but not shrink.
      const all = before ? [...now, before.value] : now;
      return {
        dayStartHour: Math.min(...all.map(({ dayStartHour }) => dayStartHour)),
        dayEndHour: Math.max(...all.map(({ dayEndHour }) => dayEndHour)),
      };
    },
    // Each run makes a new object. Comparing the two numbers spares the grid a redraw when the
    // hours are the same.
    equal: (a, b) => a.dayStartHour === b.dayStartHour && a.dayEndHour === b.dayEndHour,
  });
  /**
   * Empty when device and location have the same clocks on the shown date. Otherwise it names the
   * zone of the device, since the grid is drawn on its clocks.
   */
  protected readonly zone = computed(() => {
    const [here, there] = [deviceZone(), knownZone(this.location()?.openingHoursTz)];
    return haveSameClocks(here, there, this.date()) ? '' : zoneAbbreviation(this.date(), here);
  });

  /**
   * In minutes. An emptied field in the settings makes this 0, which `addPlaceholder` replaces by
   * 15.
   */
  readonly placeholderLength = signal(15);
  readonly placeholderAdaptiveMode = signal(false);
  /** Whose placeholders have changed. */
  protected readonly placeholdersAddedToBookableId = signal<string | null>(null);
  /**
   * Held by the page and lent to the modal, so the choice is still there when staff close the
   * modal and press another time.
   */
  private readonly selectedBookableItem = signal<BookableItem | null>(null);

  viewChanges(view: CalendarView) {
    this.view.set(view);
    localStorage.setItem('view', view);
  }

  toggleFocusBookable(id: string) {
    // Pressing the focused one again shows all of them. With a single bookable this changes
    // nothing to be seen, as `focusBookable` falls back to it.
    this.focused.update((focused) => (focused === id ? null : id));
  }

  protected toToday() {
    this.date.set(new Date());
  }

  protected move(by: number) {
    // The view doubles as the unit of dayjs: one step is a day in the day view and a week in the
    // week view.
    this.date.update((date) => dayjs(date).add(by, this.view()).toDate());
  }

  protected async showSettings(event: Event) {
    // Loaded when first needed. The page hands itself over as the settings, so a change in the
    // popover shows in the calendar at once.
    const { CalendarSettingsPopover } = await import('./calendar-settings.popover');
    await this.overlays.openPopover(
      CalendarSettingsPopover,
      { settings: this },
      { event, htmlAttributes: { role: 'dialog', 'aria-label': 'Settings' } },
    );
  }

  protected async eventClicked({ title, meta }: SummaryCalendarEvent) {
    const { type, eid, bookableId, bookableItemId, booking } = meta;
    // Asked first, because the second part of an appointment and its preparation carry the booking
    // too and lead to the same page.
    if (booking) {
      await this.router.navigateByUrl(copyAddress('/staffDetailBooking', booking));
    } else if (type === 'placeholder') {
      const { role } = await this.overlays.ask({ header: title, buttons: [{ text: 'Delete', role: 'destructive' }] });
      // Closing the sheet in another way gives a different role, and the placeholder stays.
      if (role !== 'destructive') return;
      // The hint to recalculate appears after a successful deletion; a failed one has left the
      // available times as they were.
      if (await this.feedback.saved(this.database.doc(`${placeholdersPath}/${eid}`).delete())) {
        this.placeholdersAddedToBookableId.set(bookableId!);
      }
    } else {
      await this.router.navigate(['/bookings/manager'], { queryParams: { bookableId, bookableItemId, autoExpand: true } });
    }
  }

  protected async interactWithCalendar(time: Date) {
    const bookable = this.calendar();
    if (!bookable) return;
    // Closing the sheet without a choice matches neither role below, so nothing happens.
    const { role } = await this.overlays.ask({
      header: 'Action',
      buttons: [
        { text: 'Add booking', role: 'book' },
        { text: 'Add placeholder', role: 'block' },
      ],
    });
    if (role === 'book') await this.book(bookable, time);
    if (role === 'block') await this.addPlaceholder(bookable, time);
  }

  private async addPlaceholder({ id }: BookableRecord, start: Date) {
    // Zero, a negative number and NaN all fail the comparison and give 15 minutes.
    const length = this.placeholderLength() > 0 ? this.placeholderLength() : 15;
    // The adaptive mode ignores the length and fills the gap around the pressed time: at 11:00,
    // between something until 10:00 and something from 13:00, it blocks 10:00 to 13:00. Requests
    // are left out of what is busy, so one that isn't confirmed doesn't narrow the gap. Entries
    // without a booking stay in.
    const period = this.placeholderAdaptiveMode()
      ? gapAround(
          start,
          this.returnEvents().filter(({ meta }) => meta.booking?.status !== 'request'),
        )
      : { start, end: dayjs(start).add(length, 'minute').toDate() };
    if (!(await this.feedback.saved(this.database.collection(placeholdersPath).add(newPlaceholder(id, period))))) return;
    this.placeholdersAddedToBookableId.set(id);
    await this.feedback.presentToast('Created', 500);
  }

  protected async recomputeAfterBookablePlaceholder(bookableId: string) {
    // This call isn't awaited. The busy display stands for 3000 milliseconds, and then the hint
    // goes away.
    this.bookablesService.setComputeCalendarAvailabilities(bookableId);
    // as long as it usually takes
    await this.overlays.busy(() => new Promise((done) => setTimeout(done, 3000)));
    this.placeholdersAddedToBookableId.set(null);
  }

  private async book(bookable: BookableRecord, time: Date) {
    const { BookModal } = await import('./book.modal');
    // The signal itself is handed over, not its value, because the modal writes the choice into
    // it.
    const { data: item, role } = await this.overlays.openModal<InstanceType<typeof BookModal>, BookableItem>(BookModal, {
      bookable,
      selectedBookableItem: this.selectedBookableItem,
    });
    // Closing the modal in any other way ends here and leaves the choice in the signal.
    if (role === 'book' && item) await this.toBookPos(bookable, item, time);
  }

  /** Staff may book a time that isn't free, once they know. */
  private async toBookPos(bookable: BookableRecord, item: BookableItem, time: Date) {
    const asked = () => firstValueFrom(this.payments.checkBooking(copyOfBookable(bookable), copyOfItem(item), time));
    // A failed check is logged and becomes undefined, so the next line ends the booking. The
    // chosen item is kept for another try.
    const answer = await this.overlays.busy(() => asked().catch((failure: unknown) => console.error(failure)));
    if (!answer) return;
    // Staff are asked just when the check refuses, with its message as the reason.
    const allowed = answer.allow || (await this.overlays.confirm('Warning', answer.message, 'Ignore and book'));
    // Cleared before the answer is looked at, so the next booking starts without a choice whether
    // staff went on or not.
    this.selectedBookableItem.set(null);
    if (!allowed) return;
    // An ISO string names the instant in UTC, so the next page reads the same time whatever zone
    // it works in.
    const queryParams = { mode: 'user', bookableId: bookable.id, bookableItemId: item.id, time: time.toISOString() };
    await this.router.navigate(['/pos'], { queryParams });
  }
}

/** Phones begin with a day. */
function keptView(): CalendarView {
  const kept = localStorage.getItem('view');
  // Storage may hold nothing or some other word. Anything but the two known views falls through to
  // the width of the window.
  if (kept === 'day' || kept === 'week') return kept;
  return window.innerWidth < 500 ? 'day' : 'week';
}
