import { Component, inject, input } from '@angular/core';
import { IonButton, IonButtons, IonContent, IonHeader, IonIcon, IonItem, IonLabel, IonList, IonTitle, IonToolbar } from '@ionic/angular';
import type { Hotkey } from './hotkeys.service';
import { Overlays } from './overlays.service';

/** Which keys do what. */
@Component({
  selector: 'app-hotkeys-sheet',
  imports: [IonButton, IonButtons, IonContent, IonHeader, IonIcon, IonItem, IonLabel, IonList, IonTitle, IonToolbar],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-title>Keyboard Shortcuts:</ion-title>
        <ion-buttons slot="end">
          <ion-button aria-label="Close" (click)="overlays.closeModal()"><ion-icon slot="icon-only" name="close" /></ion-button>
        </ion-buttons>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <ion-list lines="none">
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
    </ion-content>
  `,
  styles: `
    span {
      min-width: 92px;
      margin-inline-end: 16px;
    }
    kbd + kbd {
      margin-inline-start: 4px;
    }
    kbd {
      padding: 3px 8px;
      border: 1px solid var(--ion-color-medium);
      border-radius: 6px;
      font:
        0.8125rem ui-monospace,
        monospace;
    }
  `,
})
export class HotkeysSheet {
  readonly hotkeys = input<readonly Hotkey[]>([]);
  protected readonly overlays = inject(Overlays);
}
