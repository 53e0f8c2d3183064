/*
 * Wraps an Ionic input so that a form can bind its text both ways and hear of typing and of
 * leaving. On input the new text goes into the value model first and typed follows, so a listener
 * that reads the bound signal already finds the new text. The message is red when the field has
 * text and merely dimmed when it is empty.
 */
import { Component, input, model, output } from '@angular/core';
import { IonInput } from '@ionic/angular/ion-input';
import { IonInputPasswordToggle } from '@ionic/angular/ion-input-password-toggle';

/** A field of the sign-in and sign-up forms. What is wrong with it, or still missing, stands below it, where room is kept for it. */
@Component({
  selector: 'app-sign-field',
  imports: [IonInput, IonInputPasswordToggle],
  template: `
    <ion-input
      #field
      class="boxed"
      labelPlacement="stacked"
      [label]="label()"
      [type]="type()"
      [name]="autocomplete()"
      [autocomplete]="autocomplete()"
      [autocapitalize]="isName() ? 'words' : 'off'"
      [spellcheck]="autocomplete() === 'given-name'"
      [class.capitalize]="isName()"
      [clearOnEdit]="false"
      [value]="value()"
      (ionInput)="value.set('' + (field.value ?? '')); typed.emit()"
      (ionChange)="left.emit()"
    >
      @if (type() === 'password') {
        <ion-input-password-toggle slot="end" />
      }
    </ion-input>
    <p role="alert" [class.wrong]="value()">{{ message() }}</p>
  `,
  styles: `
    p {
      width: max-content;
      max-width: var(--message-width, calc(100% - var(--space-12)));
      min-height: 1.43em;
      margin-block: 0;
      margin-inline: var(--space-12) 0;
      font-size: var(--text-14);
      line-height: 1.43;
      opacity: 0.8;
    }
    .wrong {
      opacity: 1;
      color: var(--ion-color-danger);
    }
  `,
})
export class SignFieldComponent {
  readonly label = input.required<string>();
  readonly type = input<'email' | 'text' | 'tel' | 'password'>('text');
  /**
   * Also becomes the input's name, so two fields with 'new-password' share one.
   */
  readonly autocomplete = input.required<'email' | 'given-name' | 'family-name' | 'tel' | 'new-password' | 'current-password'>();
  readonly message = input('');
  /**
   * Holds a string at all times: a null or undefined from the Ionic input is turned into an empty
   * one before it is set.
   */
  readonly value = model.required<string>();
  readonly typed = output();
  /** The field was left with something new in it. */
  readonly left = output();

  /**
   * True for 'given-name' and 'family-name', false for 'new-password' and the rest; it turns on
   * capitals for words.
   */
  protected readonly isName = () => this.autocomplete().endsWith('name');
}
