import { Component, inject } from '@angular/core';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { Question } from './question';

@Component({
  selector: 'app-toggle-answer',
  imports: [IonToggle],
  template: `
    <ion-toggle
      [attr.aria-label]="question.item().name"
      [checked]="question.item().value === true"
      (ionChange)="question.answer($event.detail.checked)"
    />
  `,
})
export class ToggleAnswerComponent {
  protected readonly question = inject(Question);
}
