/*
 * Shows the keyboard shortcuts as a list, one row for each hotkey handed in, with the shift key in
 * front of its letter. The last row, for the question mark, is written into the template because
 * that key is handled apart from the list. Rows are tracked by letter, so a letter may occur only
 * once.
 */
import { Component, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { ModalHeaderComponent } from '../kit/modal-header.component';
import type { Hotkey } from './hotkeys.service';

/** Which keys do what. */
@Component({
  selector: 'app-hotkeys-sheet',
  imports: [IonContent, IonItem, IonLabel, IonList, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Keyboard shortcuts:" />
    <ion-content>
      <div class="page">
        <ion-list>
          @for (hotkey of hotkeys(); track hotkey.letter) {
            <ion-item>
              <span slot="start"
                ><kbd>shift</kbd> <kbd>{{ hotkey.letter }}</kbd></span
              >
              <ion-label class="ion-text-wrap">{{ hotkey.description }}</ion-label>
            </ion-item>
          }
          <ion-item>
            <span slot="start"><kbd>?</kbd></span>
            <ion-label class="ion-text-wrap">Show / hide this help menu</ion-label>
          </ion-item>
        </ion-list>
      </div>
    </ion-content>
  `,
  styles: `
    span {
      min-width: 92px;
      margin-inline-end: var(--space-16);
    }
    kbd + kbd {
      margin-inline-start: var(--space-4);
    }
    kbd {
      padding: 3px var(--space-8);
      border: 1px solid var(--ion-color-medium);
      border-radius: var(--picture-radius);
      font:
        var(--text-14) ui-monospace,
        monospace;
    }
  `,
})
export class HotkeysSheet {
  /**
   * Given by whoever opens the sheet. With the empty default, only the row for the question mark
   * is left.
   */
  readonly hotkeys = input<readonly Hotkey[]>([]);
}
