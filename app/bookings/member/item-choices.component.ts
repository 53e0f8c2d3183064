/*
 * Lays out what can be booked as rows under day headings and reports what was pressed, without
 * keeping a choice of its own. The parent hands in the choices, the chosen ids and the bookings
 * made already. A press sends back either the item or the booking that stands for it, and a tick
 * moves only once the parent passes new ids. A booking comes first: its row loses the radio or
 * checkbox role and can be pressed even where the choice is disabled.
 */
import { Component, computed, inject, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { BookableItem } from '#domain/bookables';
import { type BookingRecord, requestText } from '#domain/bookings';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { tickIcon } from '../../kit/tick-icon';
import { type ItemChoice, underDays } from './item-choices';

/** What there is to book. Each line is one thing to press: it is chosen, or opens the booking that this person has of it. */
@Component({
  selector: 'app-item-choices',
  imports: [IonButton, IonIcon],
  template: `
    @for (group of days(); track group.day) {
      @if (group.day) {
        <h2>{{ group.day }}</h2>
      }
      <div class="list" [attr.role]="several() ? 'group' : 'radiogroup'" [attr.aria-label]="group.day || heading()">
        @for (choice of group.choices; track choice.item.id) {
          @let item = choice.item;
          @let booking = booked().get(item.id);
          @let on = chosen().includes(item.id);
          <div class="row">
            <button
              type="button"
              [attr.role]="booking ? null : several() ? 'checkbox' : 'radio'"
              [attr.aria-checked]="booking ? null : on"
              [disabled]="choice.disabled && !booking"
              (click)="booking ? open.emit(booking) : choose.emit(item)"
            >
              @if (choice.time) {
                <time>{{ choice.time }}</time>
              }
              <span class="about">
                <strong>{{ item.name }}</strong>
                @if (booking) {
                  <span [class]="booking.status === 'confirmed' ? 'booked' : 'waits'">
                    {{ booking.status === 'confirmed' ? 'Booked.' : requestText(booking) + '.' }}
                  </span>
                }
                @if (choice.places && !(booking && choice.isTaken)) {
                  <span [class.taken]="choice.isTaken">{{ choice.places }}</span>
                }
                @if (!booking && choice.price) {
                  {{ choice.places ? '·' : '' }} {{ choice.price }}
                }
              </span>
              @if (booking) {
                <ion-icon name="chevron-forward" color="medium" aria-hidden="true" />
              } @else {
                <ion-icon [name]="tickIcon(on, several())" [color]="on ? 'primary' : 'medium'" aria-hidden="true" />
              }
            </button>
            @if (item.description) {
              <ion-button fill="clear" color="medium" [attr.aria-label]="'About ' + item.name" (click)="explain(item)">
                <ion-icon slot="icon-only" name="information-circle-outline" aria-hidden="true" />
              </ion-button>
            }
          </div>
        }
      </div>
    }
  `,
  styleUrl: './item-choices.component.css',
})
export class ItemChoicesComponent {
  private readonly feedback = inject(UiFeedbackService);

  /**
   * Labels a list only where its group has no day; otherwise the day does.
   */
  readonly heading = input.required<string>();
  /**
   * Their order counts. Only neighbours with the same day are put together, so a day that comes up
   * again later would make a second group with the same track key.
   */
  readonly choices = input.required<readonly ItemChoice[]>();
  /** Several can be chosen, as with classes. */
  readonly several = input(false);
  /** The ids of those that are. */
  readonly chosen = input.required<readonly string[]>();
  /** The bookings that this person has already, by the ids of what was booked. */
  readonly booked = input.required<ReadonlyMap<string, BookingRecord>>();
  /**
   * Also sent for an item that is chosen already, so the parent decides whether a second press
   * takes it out again.
   */
  readonly choose = output<BookableItem>();
  readonly open = output<BookingRecord>();

  /**
   * Templates reach only what the class has, so imported functions need a field here.
   */
  protected readonly requestText = requestText;
  protected readonly tickIcon = tickIcon;
  /**
   * Depends on the choices alone: a new tick or booking redraws rows but doesn't group them again.
   */
  protected readonly days = computed(() => underDays(this.choices()));

  /**
   * The description is there for certain, as the button that calls this is drawn only for items
   * that have one.
   */
  protected explain({ name, description }: BookableItem) {
    return this.feedback.presentAlert(name, null, description!);
  }
}
