import { Component, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';

/** A line that says what is chosen, and opens what there is to choose from. */
@Component({
  selector: 'app-chosen-line',
  imports: [IonIcon, IonItem, IonLabel],
  template: `
    <ion-item lines="none" button [detail]="false" [disabled]="disabled()" aria-haspopup="dialog" (click)="press.emit()">
      <ion-label>{{ label() }}</ion-label>
      <span slot="end" [class.muted]="!chosen()">{{ chosen() || placeholder() }}</span>
      <ion-icon slot="end" name="chevron-expand" aria-hidden="true" />
    </ion-item>
  `,
  styles: `
    span {
      max-width: 50%;
      font-size: var(--text-16);
      margin: var(--space-8) 0 var(--space-8) var(--space-12);
      text-align: end;
      overflow-wrap: anywhere;
    }
    ion-icon {
      margin-inline-start: var(--space-8);
      font-size: var(--text-20);
      color: var(--muted);
    }
  `,
})
export class ChosenLineComponent {
  readonly label = input.required<string>();
  readonly chosen = input<string | null>();
  readonly placeholder = input<string>();
  readonly disabled = input(false);
  readonly press = output();
}
