/*
 * Shows the answer of a picker field on a button and opens its wheels in a sheet when that is
 * pressed. The sheet hands back its data with a role, and only "save" leads on to
 * `Question.answer`, so closing it in another way leaves the field as it was.
 */
import { Component, inject } from '@angular/core';
import { asTitle } from '#domain/users';
import { Overlays } from '../../platform/overlays/overlays.service';
import { ChosenButtonComponent } from './chosen-button.component';
import { Question } from './question';

@Component({
  selector: 'app-picker-answer',
  imports: [ChosenButtonComponent],
  template: ` <app-chosen-button icon="list" [chosen]="chosen()" (press)="showPicker()" /> `,
})
export class PickerAnswerComponent {
  private readonly overlays = inject(Overlays);
  protected readonly question = inject(Question);
  /** The field may have held numbers before staff made it a picker. */
  protected readonly chosen = () => asTitle(String(this.question.item().value ?? ''));

  protected async showPicker() {
    const { PickerModal } = await import('./picker.modal');
    const { data, role } = await this.overlays.openSheet(PickerModal, { item: this.question.item() });
    if (role === 'save') this.question.answer(data);
  }
}
