/*
 * Lets a member pick what to book of one bookable and hands the choice on. The bookable stays null
 * until the viewer and the visibility rule are known. From it comes the list of items this person
 * may see, with their costs, which is then narrowed by the filter and cut to the limit. Taps
 * change the chosen ids, and the selection checks these against what can still be booked. At the
 * end an 'ongoing' bookable goes on to the page for the time, and the rest goes to BookingService.
 * A new day resets both the limit and the choice.
 */
import { Component, computed, inject, input, linkedSignal, resource, signal, untracked } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonChip } from '@ionic/angular/ion-chip';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { BookableItem } from '#domain/bookables';
import type { BookingRecord } from '#domain/bookings';
import { DiscountCodesService } from '../../checkout/discount-codes.service';
import { costWriter } from '../../checkout/included';
import { AuthService } from '../../core/auth.service';
import { everyMinute } from '../../core/clock';
import { townOf } from '../../core/dates';
import { live } from '../../core/live';
import { missingGuide } from '../../core/to-missing';
import { EmptyComponent } from '../../kit/empty.component';
import { GoneComponent } from '../../kit/page/gone.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { NoneComponent } from '../../kit/page/none.component';
import { NotShownComponent } from '../../kit/page/not-shown.component';
import { PressedDirective } from '../../kit/pressed.directive';
import { DATABASE } from '../../platform/hosts';
import { BookingService } from '../booking.service';
import { bookableRule } from './bookable-list';
import { choicesOf, eventTime } from './item-choices';
import { ItemChoicesComponent } from './item-choices.component';
import { oneBookable } from './one-bookable';
import { includes } from './selection';

/** How many are shown at first, and how many more at a time. */
const [first, more] = [10, 5];

/** What somebody books of one bookable: an appointment type, a ticket, or one or several classes. */
@Component({
  selector: 'bookable-select-item',
  imports: [
    EmptyComponent,
    GoneComponent,
    IonButton,
    IonChip,
    IonFooter,
    IonIcon,
    ItemChoicesComponent,
    MemberPageComponent,
    NavbarComponent,
    NoneComponent,
    NotShownComponent,
    PressedDirective,
  ],
  templateUrl: './bookable-select-item.page.html',
  styleUrl: './bookable-select-item.page.css',
})
export class BookableSelectItem {
  private readonly cost = costWriter();
  private readonly auth = inject(AuthService);
  private readonly booking = inject(BookingService);
  private readonly codes = inject(DiscountCodesService);
  private readonly database = inject(DATABASE);
  private readonly router = inject(Router);

  readonly bid = input.required<string>();
  protected readonly rule = bookableRule();
  private readonly its = oneBookable(() => this.bid());
  /**
   * A plain function, read inside computeds, which so follow both signals. Until it is true the
   * page counts as loading, and nothing is shown before it is clear whether this person may see
   * it.
   */
  private readonly isKnown = () => this.auth.viewerKnown() && !this.rule.loading();
  protected readonly waiting = { loading: () => this.its.loading() || !this.isKnown(), error: this.its.error };
  protected readonly bookable = computed(() => (this.isKnown() ? this.its.bookable() : null));
  protected readonly isForMe = computed(() => !!this.bookable() && this.auth.checkAssetRestrictedPassed(this.rule(this.bookable()!)));
  protected readonly name = computed(() => {
    const { name, description, icon, image } = this.bookable() ?? {};
    return name ? { name, description, icon, image } : null;
  });

  protected readonly eventTime = computed(() => this.bookable() && eventTime(this.bookable()!, this.its.device));
  protected readonly zoneNote = computed(() =>
    this.its.isElsewhere() && this.bookable()?.type !== 'ongoing'
      ? `These are times in ${townOf(this.its.device)}, as on this device.`
      : null,
  );
  protected readonly hasSeveral = computed(() => this.bookable()?.type === 'recurring');

  /** Who comes back from the booking form finds the list and the choice as they were, but not on another day. */
  private readonly visit = computed(() => everyMinute().toDateString());

  /**
   * The id as tapped. The filter below looks it up among the present filters, so an id that is
   * gone counts as no filter and doesn't leave an empty list.
   */
  private readonly chosenFilter = signal<string | null>(null);
  protected readonly filters = computed(() => this.bookable()?.bookableItemFilters ?? []);
  protected readonly filter = computed(() => this.filters().find(({ id }) => id === this.chosenFilter())?.id ?? null);

  /** What applies by itself, as a membership's does. */
  private readonly code = resource({
    // Undefined keeps the loader from running until the viewer is known. The loader uses the id
    // alone; groups and day are here so that a change in them looks for the code again.
    params: () => (this.auth.viewerKnown() ? { id: this.bid(), groups: this.auth.mygroups(), day: this.visit() } : undefined),
    loader: ({ params: { id } }) => this.codes.automatic({ kind: 'bookable', id }),
  });
  protected readonly all = computed(() => {
    const bookable = this.bookable();
    if (!bookable) return [];
    // Reading the value of a failed resource throws, so hasValue comes first. While the code
    // loads, or if that fails, the items appear with their costs as without a code.
    const code = this.code.hasValue() ? this.code.value() : null;
    const costs = (price?: number | null) => this.cost(includes(code, { price: price ?? 0 }), price, bookable);
    return choicesOf(bookable, this.its.device, everyMinute(), costs).filter(({ item: { requiredGroups, restrictedGroups } }) =>
      this.auth.checkAssetRestrictedPassed({ requiredGroups, restrictedGroups }),
    );
  });
  protected readonly choices = computed(() => {
    const filter = this.filter();
    return filter ? this.all().filter(({ item }) => item.filterIds?.includes(filter)) : this.all();
  });

  /**
   * Reading the visit starts the limit at 10 again on a new day. The day's text stays equal from
   * minute to minute, which leaves the limit alone. "More" moves it by 5: 10, 15, 20.
   */
  protected readonly limit = linkedSignal(() => {
    this.visit();
    return first;
  });
  private readonly showsAll = computed(() => this.bookable()?.type === 'event' || !!this.bookable()?.showAllItemsNoShowMore);
  protected readonly shown = computed(() => (this.showsAll() ? this.choices() : this.choices().slice(0, this.limit())));
  protected readonly hasLess = computed(() => !this.showsAll() && this.limit() > first);
  /**
   * Compares with what is shown, so it is false where everything is. With 12 choices it is true at
   * a limit of 10 and false at 15.
   */
  protected readonly hasMore = computed(() => this.choices().length > this.shown().length);

  /**
   * Null until the bookable is there, then the day's text. The choice below starts anew when this
   * changes, so a bookable that is updated on the same day doesn't undo it.
   */
  private readonly opened = computed(() => (this.bookable() ? this.visit() : null));
  /** Ids. Where there is only one, it is chosen already, but nobody is booked into a class unasked. */
  protected readonly chosen = linkedSignal<string | null, readonly string[]>({
    source: this.opened,
    // The choices change with the clock and the filter, and without untracked that would throw
    // away what was tapped. A single ticket that can be booked gives its id; two tickets, a
    // disabled one or a class give an empty list.
    computation: () => {
      const [only, ...others] = untracked(this.choices);
      return only && !others.length && !only.disabled && !untracked(this.hasSeveral) ? [only.item.id] : [];
    },
  });

  /**
   * Gives null instead of a query when nobody is signed in, when it isn't about classes, or when
   * booking twice is allowed: nothing has to be marked as booked then.
   */
  private readonly mine = live(() => {
    const uid = this.auth.uid();
    if (!uid || !this.hasSeveral() || this.bookable()?.allowDoubleBook) return null;
    // setHours changes its Date in place, so it works on a copy and not on the clock's own value.
    // At 15:30 this gives midnight of the same day, and a class of this morning still counts as
    // booked.
    const today = new Date(everyMinute().getTime()).setHours(0, 0, 0, 0);
    return this.database
      .collection<BookingRecord>(`users/${uid}/bookings`)
      .where('bookableId', '==', this.bid())
      .where('startTime', '>=', new Date(today));
  }, []);
  protected readonly booked = computed(() => {
    // The first booking found for an item stays. Cancelled ones are passed over, so their class
    // can be chosen again.
    const booked = new Map<string, BookingRecord>();
    for (const booking of this.mine()) {
      if (booking.status !== 'cancelled' && !booked.has(booking.bookableItemId)) booked.set(booking.bookableItemId, booking);
    }
    return booked;
  });

  /** Whatever was chosen, unless it has gone meanwhile. */
  private readonly selection = computed(() =>
    this.all()
      .filter(({ item, disabled }) => !disabled && this.chosen().includes(item.id) && !this.booked().has(item.id))
      .map(({ item }) => item),
  );
  /**
   * Goes by all items and not by the filtered ones, as the selection does: a filter hides an item
   * from the list, but what was chosen before stays chosen.
   */
  protected readonly hasChoice = computed(
    () => !this.bookable()?.disabled && this.all().some(({ item, disabled }) => !disabled && !this.booked().has(item.id)),
  );
  private readonly toMissing = missingGuide();

  protected toggleFilter(id: string) {
    this.chosenFilter.set(this.filter() === id ? null : id);
  }

  protected choose({ id }: BookableItem) {
    // Of classes several can be chosen, otherwise one. With a and b chosen, a tap on b leaves a.
    // With ticket a chosen, a tap on b gives b alone, and another tap on b gives nothing.
    const others = this.chosen().filter((one) => one !== id);
    const wasChosen = others.length < this.chosen().length;
    this.chosen.set([...(this.hasSeveral() ? others : []), ...(wasChosen ? [] : [id])]);
  }

  protected showMore(by: 1 | -1) {
    this.limit.update((limit) => limit + by * more);
  }

  protected openBooking(booking: BookingRecord) {
    return this.router.navigate(['/booking-details'], { queryParams: { id: booking.id } });
  }

  protected proceed() {
    const bookable = this.bookable()!;
    // What was disabled or booked since the tap is no longer in the selection, though its id may
    // still be in chosen. With nothing left, people are led to the list.
    const [item] = this.selection();
    if (!item) return this.toMissing('app-item-choices', this.hasSeveral() ? 'Please choose a class first.' : 'Please choose one first.');
    if (bookable.type !== 'ongoing') return this.booking.book(bookable, this.selection());
    return this.router.navigate(['/bookable/select-time'], { queryParams: { bookableId: bookable.id, itemId: item.id } });
  }
}
