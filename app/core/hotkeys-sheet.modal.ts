/*
 * Shows a list of shortcuts in a modal sheet with a close button. The rows come from the input,
 * each as shift plus a letter with its description, and a fixed row for the question mark follows
 * them. The sheet binds no keys itself; it displays what it is handed and closes through the
 * overlay service.
 */
import { Component, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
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
  /**
   * Letters have to differ from each other, since the rows are tracked by them. With the empty
   * default the sheet still has its fixed last row. Shift is written in front of each letter by
   * the template, so a description has to fit the key pressed together with shift.
   */
  readonly hotkeys = input<readonly Hotkey[]>([]);
  /**
   * Protected, not private, because the template's close button calls closeModal() on it.
   */
  protected readonly overlays = inject(Overlays);
}
