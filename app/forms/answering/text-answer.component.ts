/*
 * Takes text in a single line, or in a larger box where the field's type is "text_area", and
 * passes it to `Question.answer` with every input, so nothing is left to save at the end. An
 * emptied box gives '', which `answer` turns into `null` where the field is required. The `rows`
 * setting is read as a number: "4" gives 4, while none, "0" or a word gives 2.
 */
import { Component, inject } from '@angular/core';
import { IonInput } from '@ionic/angular/ion-input';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { isOn, settingOf } from '#domain/forms/fields';
import { Question } from './question';

/** One line, or several. */
@Component({
  selector: 'app-text-answer',
  imports: [IonInput, IonTextarea],
  template: `
    @let field = question.item();
    @let placeholder = settingOf(field, 'placeholder') ?? '';
    @if (field.type === 'text_area') {
      <ion-textarea
        class="boxed"
        [attr.aria-label]="field.name"
        [rows]="+(settingOf(field, 'rows') ?? 2) || 2"
        [autoGrow]="isOn(field, 'autoGrow')"
        [placeholder]="placeholder"
        [value]="$any(field.value)"
        (ionInput)="question.answer($event.detail.value ?? '')"
      />
    } @else {
      <ion-input
        autocapitalize="sentences"
        [attr.aria-label]="field.name"
        [placeholder]="placeholder"
        [value]="$any(field.value)"
        (ionInput)="question.answer($event.detail.value ?? '')"
      />
    }
  `,
  styles: `
    ion-input {
      text-align: var(--answers-stand);
      --background: color-mix(in srgb, currentcolor 5%, transparent);
      --border-radius: var(--picture-radius);
      --padding-start: var(--space-12);
      --padding-end: var(--space-12);
    }
  `,
})
export class TextAnswerComponent {
  protected readonly question = inject(Question);
  /**
   * A template only reaches members of its class, so imported functions are held as fields.
   */
  protected readonly isOn = isOn;
  protected readonly settingOf = settingOf;
}
