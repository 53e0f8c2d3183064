/*
 * Shows the days as a row of toggle buttons and acts as a form control, so a form can bind to it
 * as to a built-in input. The list comes in and goes out through value: a click replaces it with a
 * copy in which one day is turned over, and then reports the touch.
 */
import { Component, model, output } from '@angular/core';
import type { FormValueControl } from '@angular/forms/signals';
import type { BookableRule } from '#domain/bookables';
import { asTitle } from '#domain/users';

type Days = BookableRule['days'];

/** The days of a week, in one line to tick. */
@Component({
  selector: 'app-weekdays-field',
  template: `
    <div role="group" aria-label="Days">
      @for (one of value(); track one.day; let place = $index) {
        <button type="button" [attr.aria-label]="asTitle(one.day)" [attr.aria-pressed]="one.selected" (click)="toggle(place)">
          {{ asTitle(one.day.slice(0, 3)) }}
        </button>
      }
    </div>
  `,
  styles: `
    div {
      display: grid;
      /* Large text takes a second line */
      grid-template-columns: repeat(auto-fit, max(44px, 2.9em));
      justify-content: space-between;
      row-gap: var(--space-8);
      padding: var(--space-12) var(--space-8);
      font-size: var(--text-14);
    }
    button {
      height: 44px;
      padding: 0;
      border: 1px solid var(--ion-border-color);
      border-radius: 22px;
      background: none;
      color: inherit;
      font: inherit;
      cursor: pointer;
    }
    [aria-pressed='true'] {
      border-color: transparent;
      background: var(--ion-color-primary);
      color: var(--ion-color-primary-contrast);
      font-weight: 700;
    }
  `,
})
export class WeekdaysFieldComponent implements FormValueControl<Days> {
  /**
   * Empty until the form hands in its days, so no buttons are drawn before that.
   */
  readonly value = model<Days>([]);
  readonly touch = output();
  protected readonly asTitle = asTitle;

  protected toggle(place: number) {
    // Copies both the list and the day, since a change in place would leave the signal with the
    // same array and nothing would be drawn again. The place is the $index of this very list, so
    // there is a day at it.
    this.value.update((days) => days.with(place, { ...days[place]!, selected: !days[place]!.selected }));
    this.touch.emit();
  }
}
