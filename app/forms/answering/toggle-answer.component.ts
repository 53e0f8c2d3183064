import { Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { Question } from './question';

/** A switch that nobody has touched looks like a no. Where an answer is required, yes and no are chosen. */
@Component({
  selector: 'app-toggle-answer',
  imports: [IonButton, IonToggle],
  template: `
    @let field = question.item();
    @if (field.required && !field.reviewToRespondMarkdown) {
      @for (option of options; track option.label) {
        @let on = field.value === option.value;
        <ion-button [fill]="on ? 'solid' : 'outline'" [attr.aria-pressed]="on" (click)="question.answer(option.value)">
          {{ option.label }}
        </ion-button>
      }
    } @else {
      <ion-toggle [attr.aria-label]="field.name" [checked]="field.value === true" (ionChange)="turn($event.detail.checked)" />
    }
  `,
  styles: `
    :host {
      display: flex;
      justify-content: var(--answers-stand);
      gap: var(--space-8);
    }
    ion-button {
      margin: 0;
    }
  `,
})
export class ToggleAnswerComponent {
  protected readonly question = inject(Question);
  protected readonly options = [
    { value: true, label: 'Yes' },
    { value: false, label: 'No' },
  ];

  protected turn(on: boolean) {
    // Who takes back that they accept a text can read it again
    if (!on && this.question.item().reviewToRespondMarkdown) this.question.change({ value: null, reviewedSatisfied: null });
    else this.question.answer(on);
  }
}
