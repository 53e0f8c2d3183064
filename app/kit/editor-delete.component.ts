import { Component, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { EditorActionsComponent } from './editor-actions.component';

/** Stands apart from the buttons that keep a record, where nobody presses it by mistake. */
@Component({
  selector: 'app-editor-delete',
  imports: [IonButton, IonIcon],
  template: `
    @if (of().canDelete()) {
      <ion-button fill="clear" color="danger" aria-label="Delete" (click)="of().delete()">
        <ion-icon slot="icon-only" name="trash-outline" aria-hidden="true" />
      </ion-button>
    }
  `,
})
export class EditorDeleteComponent {
  readonly of = input.required<EditorActionsComponent>();
}
