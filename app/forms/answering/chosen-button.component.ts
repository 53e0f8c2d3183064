/*
 * Shows the present choice on a button, or a muted placeholder, and reports the press without
 * opening anything itself. The parent supplies the text and acts on the press, while the injected
 * question gives the name for the spoken label, so a Question must be provided further up.
 */
import { Component, inject, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { Question } from './question';

/** Says what is chosen, and opens what there is to choose from. */
@Component({
  selector: 'app-chosen-button',
  imports: [IonIcon],
  template: `
    @let name = question.item().name;
    <button type="button" aria-haspopup="dialog" [attr.aria-label]="name + ': ' + (chosen() || placeholder())" (click)="press.emit()">
      <span [class.muted]="!chosen()">{{ chosen() || placeholder() }}</span>
      <ion-icon [name]="icon()" aria-hidden="true" />
    </button>
  `,
  styles: `
    button {
      display: flex;
      align-items: center;
      gap: var(--space-8);
      min-height: 44px;
      padding: var(--space-4) 0;
      border: 0;
      background: none;
      color: inherit;
      font: inherit;
      text-align: var(--answers-stand);
      overflow-wrap: anywhere;
      cursor: pointer;
    }
    ion-icon {
      flex: none;
      font-size: var(--text-20);
      color: var(--muted);
    }
  `,
})
export class ChosenButtonComponent {
  protected readonly question = inject(Question);
  /**
   * Missing and empty text both count as nothing chosen: for a question named "Day" the label is
   * then "Day: Choose".
   */
  readonly chosen = input<string>();
  readonly placeholder = input('Choose');
  readonly icon = input('chevron-expand');
  readonly press = output();
}
