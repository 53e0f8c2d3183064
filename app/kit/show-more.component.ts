import { Component, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';

/** Below a list that is read in parts: asks for the next one, while there is any. */
@Component({
  selector: 'app-show-more',
  imports: [IonButton],
  template: `
    @if (of().hasMore()) {
      <ion-button fill="clear" expand="block" [disabled]="of().loading()" (click)="of().more()">{{ label() }}</ion-button>
    }
  `,
})
export class ShowMoreComponent {
  readonly label = input('Show more');
  readonly of = input.required<{ hasMore(): boolean; loading(): boolean; more(): void }>();
}
