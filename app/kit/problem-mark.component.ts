import { Component, booleanAttribute, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';

/** Marks what keeps a record from being stored, and says why to those who hear the page. */
@Component({
  selector: 'app-problem-mark',
  imports: [IonIcon],
  template: `
    @if (problem()) {
      <ion-icon [color]="wrong() ? 'danger' : 'medium'" name="alert-circle" role="img" [attr.aria-label]="problem()" />
    }
  `,
  styles: `
    :host {
      flex: none;
      font-size: var(--text-20);
    }
    ion-icon {
      display: block;
    }
  `,
})
export class ProblemMarkComponent {
  readonly problem = input<string | null>();
  /** In red only for who has been there: to others nothing has gone wrong yet. */
  readonly wrong = input(false, { transform: booleanAttribute });
}
