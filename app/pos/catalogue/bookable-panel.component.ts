/*
 * Lists the appointments, dates and tickets of the opened bookable and puts the chosen ones into
 * the sale. The opened bookable and the chosen items are signals of Catalogue, so they are shared
 * with the list that opens this panel, while the length of the list and the waitlist switch live
 * and die here. Pressing a date or ticket only marks it, and the panel's button then calls add().
 * Pressing an appointment asks for a time first and adds at once, which is why an ongoing bookable
 * has no such button.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonToggle } from '@ionic/angular/ion-toggle';
import type { BookableItem } from '#domain/bookables';
import { dateWriter } from '../../core/dates';
import { moneyWriter } from '../../core/money';
import { ListRowComponent } from '../../kit/list-row.component';
import { Overlays } from '../../platform/overlays/overlays.service';
import { PosTransaction } from '../sale';
import { Folds } from '../fold.component';
import { Catalogue } from './catalogue';
import { CodesComponent } from './codes.component';
import { PanelComponent } from './panel.component';
import { TimesModal } from './times.modal';

/**
 * Both the number of dates shown at first and the number that each press adds or takes away.
 */
const step = 5;

/** Which appointment, dates or tickets somebody takes. Staff may overbook. */
@Component({
  selector: 'app-bookable-panel',
  imports: [CodesComponent, IonBadge, IonButton, IonIcon, IonItem, IonToggle, ListRowComponent, PanelComponent],
  template: `
    <app-pos-panel
      [adds]="bookable()?.type !== 'ongoing'"
      [disabled]="!chosen().length"
      [chosen]="bookable()?.type !== 'ongoing' && chosen().length ? bookable()!.name : null"
      (add)="add()"
    >
      @if (items().length) {
        <div class="list" role="group" [attr.aria-label]="bookable()?.name">
          @for (item of items(); track item.id) {
            @let on = isBookableItemSelected(item);
            <app-list-row
              opens
              class="capitalize"
              [attr.aria-current]="on"
              [class.chosen]="on"
              [detail]="false"
              [heading]="item.startTime ? timeOf(item.startTime) : item.name"
              [line]="item.startTime ? item.name : null"
              [note]="money(item.price, bookable()!)"
              (press)="choose(item)"
            >
              @if (bookable()?.disabled || item.full) {
                <ion-badge slot="end" color="danger">Disabled</ion-badge>
              }
              @if (item.number || item.capacity) {
                <ion-badge slot="end" [color]="item.startTime ? returnCapaityColor(item.number, item.capacity) : 'light'">
                  {{ item.number ?? 0 }}{{ item.capacity ? '/' + item.capacity : '' }}
                </ion-badge>
              }
              @if (on) {
                <ion-icon slot="end" name="checkmark" aria-label="Chosen" />
              }
            </app-list-row>
          }
        </div>
      } @else {
        <p class="muted">None</p>
      }
      @if (showBookableItems() > step || dates().length > showBookableItems()) {
        <div class="more">
          @if (showBookableItems() > step) {
            <ion-button fill="clear" (click)="showBookableItems.set(showBookableItems() - step)">Show less</ion-button>
          }
          @if (dates().length > showBookableItems()) {
            <ion-button fill="clear" (click)="showBookableItems.set(showBookableItems() + step)">Show more</ion-button>
          }
        </div>
      }
      <app-pos-codes kind="bookable" [of]="bookable()?.id ?? ''" />
      @if (full().length) {
        <ion-item last>
          <ion-toggle [checked]="toggleWaitlist()" (ionChange)="toggleWaitlist.set($event.detail.checked)"> Add to waitlist </ion-toggle>
        </ion-item>
      }
    </app-pos-panel>
  `,
  styles: `
    ion-badge,
    ion-icon {
      margin-inline-start: var(--space-8);
    }
    .list {
      border-top: 1px solid var(--ion-border-color);
    }
    .more {
      display: flex;
      justify-content: center;
    }
  `,
})
export class BookablePanelComponent {
  protected readonly money = moneyWriter();
  protected readonly date = dateWriter();
  private readonly catalogue = inject(Catalogue);
  private readonly folds = inject(Folds);
  private readonly overlays = inject(Overlays);
  protected readonly pos = inject(PosTransaction);
  /**
   * Repeated as a member because the template can read members of the class but not constants of
   * the module.
   */
  protected readonly step = step;

  /**
   * Writable and shared: setting it to null in add() is what closes this panel.
   */
  protected readonly bookable = this.catalogue.bookables.opened;
  protected readonly chosen = this.catalogue.selectedBookableItems;
  /**
   * Runs 5, 10, 15 and so on. "Show less" is there only above 5, so it can't fall below the first
   * step.
   */
  protected readonly showBookableItems = signal(step);

  /** Those to come first: a class that has been held for years has hundreds behind it. */
  protected readonly dates = computed(() => {
    // Only recurring dates are sorted and cut. An item counts as over by its end, or by its start
    // where it has no end; with neither, Infinity keeps it among those to come. Dates to come keep
    // their stored order and past ones follow reversed: of A and B, both over, and C and D, still
    // to come, the list is C, D, B, A.
    const all = this.bookable()?.recurringOptions?.bookableItems ?? [];
    const isOver = ({ startTime, endTime }: BookableItem) => (endTime ?? startTime ?? Infinity) < new Date();
    return [...all.filter((item) => !isOver(item)), ...all.filter(isOver).reverse()];
  });
  /**
   * Only the dates are cut to the number shown. Appointments and tickets appear in full, so the
   * "Show more" button looks at dates() and not at this list. The items are passed on as the same
   * objects, which choose() relies on.
   */
  protected readonly items = computed(() => {
    const { ongoingOptions, eventOptions } = this.bookable() ?? {};
    return [
      ...(ongoingOptions?.bookableItems ?? []),
      ...this.dates().slice(0, this.showBookableItems()),
      ...(eventOptions?.bookableItems ?? []),
    ];
  });

  /** Those of the chosen ones that people can wait for. Also what has no limit: staff may want people to ask first. */
  protected readonly full = computed(() =>
    this.bookable()?.type === 'ongoing' ? [] : this.chosen().filter(({ number, capacity }) => (number ?? 0) >= (capacity ?? 0)),
  );
  /**
   * May stay on after the full items are deselected and the switch has gone. That does no harm,
   * since add() passes full(), which is empty by then.
   */
  protected readonly toggleWaitlist = signal(false);

  /**
   * Compares ids, so a chosen item is recognised even when it is another object than the one in
   * the list.
   */
  protected readonly isBookableItemSelected = ({ id }: BookableItem) => this.chosen().some((item) => item.id === id);
  protected readonly timeOf = (time: Date) => this.date(time, undefined, this.bookable()?.availableAt);

  /**
   * A missing number or capacity counts as 0. With 10 places, 4 taken gives light, 9 warning, 10
   * success and 11 danger. The check for none taken has to come first: with a single place, 0
   * taken equals places - 1 and would otherwise give a warning.
   */
  protected returnCapaityColor(number: number | null | undefined, capacity: number | null | undefined): string {
    const [taken, places] = [number ?? 0, capacity ?? 0];
    if (!taken) return 'light';
    if (taken === places - 1) return 'warning';
    if (taken < places) return 'light';
    return taken === places ? 'success' : 'danger';
  }

  /**
   * An appointment is recognised by being the same object as in ongoingOptions, and goes on to
   * selectTime(). Anything else is toggled: if leaving out its id makes the list shorter, it was
   * chosen and is dropped, otherwise it is appended. With A and B chosen, pressing A leaves B, and
   * pressing C gives A, B, C.
   */
  protected async choose(item: BookableItem) {
    const isAppointment = this.bookable()?.ongoingOptions?.bookableItems?.includes(item);
    if (isAppointment) return this.selectTime(item);
    const others = this.chosen().filter(({ id }) => id !== item.id);
    this.chosen.set(others.length < this.chosen().length ? others : [...others, item]);
  }

  /**
   * The item is chosen before the modal opens, because add() reads it from chosen(); this also
   * replaces whatever was chosen before. Closing the modal without a time empties the choice
   * again, so nothing is left half decided.
   */
  private async selectTime(item: BookableItem) {
    this.chosen.set([item]);
    const { data: time } = await this.overlays.openModal<TimesModal, Date>(TimesModal, { bookable: this.bookable()!, itemId: item.id });
    if (time) this.add(time);
    else this.chosen.set([]);
  }

  /**
   * The time comes only from selectTime(); the button passes none. The cart has to be filled
   * before the signals are cleared, as bookable, chosen and full are all read from them. Closing
   * the panel also makes CodesComponent let go of its discount code, so that too must come after
   * the cart call.
   */
  protected add(time?: Date) {
    this.pos.addToBookableCart(this.bookable()!, this.chosen(), time, this.toggleWaitlist() ? this.full() : []);
    this.folds.fold('Discounts', true);
    this.chosen.set([]);
    this.bookable.set(null);
  }
}
