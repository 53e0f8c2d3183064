/*
 * Lists the choices for the calendar: its view, the bookable in focus and how placeholders are
 * made. The popover keeps no state of its own. It reads the signals of the object it is given and
 * changes them there, so the calendar behind it follows while the popover is still open.
 */
import { Component, type Signal, type WritableSignal, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { Overlays } from '../../../platform/overlays/overlays.service';
import type { CalendarView, ColoredBookable } from './entries';

/** What staff choose for the calendar below. */
export interface CalendarSettings {
  /**
   * Can't be written from here: a change has to go through `viewChanges`, where the page also
   * stores it for the next visit.
   */
  view: Signal<CalendarView>;
  viewChanges(view: CalendarView): void;
  bookables: Signal<readonly ColoredBookable[]>;
  /**
   * Null while several are shown. The popover then marks none and hides the part about
   * placeholders.
   */
  focusBookable: Signal<ColoredBookable | null>;
  toggleFocusBookable(id: string): void;
  /**
   * In minutes, and written straight from the field with each keystroke. It may be 0 for a moment,
   * so whoever uses it has to cope with that.
   */
  placeholderLength: WritableSignal<number>;
  placeholderAdaptiveMode: WritableSignal<boolean>;
}

/**
 * The link to all bookings appears beneath the focused bookable alone, and the fields for
 * placeholders when that one is ongoing. An emptied length field gives an empty string, which the
 * plus sign turns into 0.
 */
@Component({
  selector: 'app-calendar-settings',
  imports: [IonIcon, IonInput, IonItem, IonItemDivider, IonLabel, IonList, IonToggle],
  template: `
    <ion-list>
      <ion-item-divider><ion-label>Views</ion-label></ion-item-divider>
      @for (view of views; track view.value) {
        @let on = settings().view() === view.value;
        <ion-item button [detail]="false" [attr.aria-current]="on" (click)="settings().viewChanges(view.value)">
          <ion-icon slot="start" [name]="on ? 'checkbox' : 'square-outline'" aria-hidden="true" />
          <ion-label>{{ view.label }}</ion-label>
        </ion-item>
      }
      <ion-item-divider><ion-label>Bookables</ion-label></ion-item-divider>
      @for (bookable of settings().bookables(); track bookable.id) {
        @let focused = settings().focusBookable()?.id === bookable.id;
        <ion-item button [detail]="false" [attr.aria-current]="focused" (click)="settings().toggleFocusBookable(bookable.id)">
          <span slot="start" class="dot" [style.background]="bookable.color"></span>
          <ion-label>{{ bookable.name }}</ion-label>
          @if (focused) {
            <ion-icon slot="end" name="checkmark" aria-hidden="true" />
          }
        </ion-item>
        @if (focused) {
          <ion-item button [detail]="false" (click)="showBookings(bookable.id)">
            <ion-icon slot="start" name="calendar" aria-hidden="true" />
            <ion-label>All bookings</ion-label>
          </ion-item>
        }
      }
      @if (settings().focusBookable()?.type === 'ongoing') {
        <ion-item-divider><ion-label>Placeholder</ion-label></ion-item-divider>
        <ion-item>
          <ion-input
            label="Length (mins)"
            type="number"
            inputmode="numeric"
            min="1"
            [value]="settings().placeholderLength()"
            (ionInput)="settings().placeholderLength.set(+($event.detail.value ?? 0))"
          />
        </ion-item>
        <ion-item>
          <ion-toggle
            [checked]="settings().placeholderAdaptiveMode()"
            (ionChange)="settings().placeholderAdaptiveMode.set($event.detail.checked)"
          >
            Adaptive
          </ion-toggle>
        </ion-item>
      }
    </ion-list>
  `,
  styles: `
    .dot {
      width: 16px;
      height: 16px;
      border-radius: 50%;
    }
  `,
})
export class CalendarSettingsPopover {
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);

  readonly settings = input.required<CalendarSettings>();
  /**
   * Because of `as const` the values keep the types 'day' and 'week' instead of string, which
   * `viewChanges` requires.
   */
  protected readonly views = [
    { value: 'day', label: 'Day' },
    { value: 'week', label: 'Week' },
  ] as const;

  protected async showBookings(bookableId: string) {
    // Awaited before the navigation, so that the popover doesn't stay above the page that comes
    // next.
    await this.overlays.closePopover();
    await this.router.navigate(['/bookings/manager'], { queryParams: { bookableId } });
  }
}
