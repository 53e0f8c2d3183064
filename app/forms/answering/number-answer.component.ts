/*
 * Takes a number that is typed, stepped with buttons, or both, as the settings of the field say. A
 * field that doesn't hold a number gets a telephone input, and its text is stored as typed, so a
 * leading zero or plus sign survives. Nothing is kept here: each input and each press hands a new
 * value to the question, and the template shows what the question then holds.
 */
import { Component, inject } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { holdsNumber, isOn, settingOf, stepped } from '#domain/forms/fields';
import { Question } from './question';

/** Typed, or counted up and down. A phone number is typed as it is dialled. */
@Component({
  selector: 'app-number-answer',
  imports: [IonBadge, IonButton, IonIcon, IonInput],
  template: `
    @let field = question.item();
    @if (!holdsNumber(field)) {
      <ion-input
        type="tel"
        autocomplete="tel"
        [attr.aria-label]="field.name"
        [placeholder]="settingOf(field, 'placeholder') ?? ''"
        [value]="$any(field.value)"
        (ionInput)="question.answer($event.detail.value || null)"
      />
    } @else {
      @if (!isOn(field, 'incriment_only')) {
        <ion-input
          type="number"
          inputmode="decimal"
          step="any"
          [attr.aria-label]="field.name"
          [placeholder]="settingOf(field, 'placeholder') ?? ''"
          [value]="$any(field.value)"
          (ionInput)="type($event.detail.value)"
        />
      }
      @if (isOn(field, 'incriment_down_button')) {
        <ion-button fill="clear" aria-label="Less" (click)="question.answer(stepped(field, 'subtract'))">
          <ion-icon slot="icon-only" name="remove-circle" aria-hidden="true" />
        </ion-button>
      }
      @if (isOn(field, 'incriment_only')) {
        <ion-badge color="light" role="status">{{ field.value ?? 0 }}</ion-badge>
      }
      @if (isOn(field, 'incriment_up_button')) {
        <ion-button fill="clear" aria-label="More" (click)="question.answer(stepped(field, 'add'))">
          <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
        </ion-button>
      }
    }
  `,
  styles: `
    :host {
      display: flex;
      align-items: center;
      justify-content: var(--answers-stand);
    }
    ion-input {
      min-width: 3rem;
      text-align: var(--answers-stand);
      --background: color-mix(in srgb, currentcolor 5%, transparent);
      --border-radius: var(--picture-radius);
      --padding-start: var(--space-12);
      --padding-end: var(--space-12);
    }
    ion-badge {
      min-width: 2.5rem;
      padding: var(--space-8);
      font-size: var(--text-16);
    }
  `,
})
export class NumberAnswerComponent {
  protected readonly question = inject(Question);
  /**
   * Templates reach members of the class and not imports, so the helpers are repeated here as
   * fields.
   */
  protected readonly holdsNumber = holdsNumber;
  /**
   * With "incriment_only" on, a badge takes the place of the input. It shows 0 for an unanswered
   * field, whose value is still null until a button is pressed. The two buttons hang on settings
   * of their own.
   */
  protected readonly isOn = isOn;
  protected readonly settingOf = settingOf;
  /**
   * Works out the next value from the whole field and stores nothing, so the template passes its
   * result to the question.
   */
  protected readonly stepped = stepped;

  /**
   * The test is on the text and not on the number. An emptied input gives null, where Number('')
   * would give 0 and pass for an answer. "0" is a text that isn't empty, so it is stored as the
   * number 0.
   */
  protected type(text: string | null | undefined) {
    this.question.answer(text ? Number(text) : null);
  }
}
