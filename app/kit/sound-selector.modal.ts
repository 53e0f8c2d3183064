import { Component, inject } from '@angular/core';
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
import { Overlays } from '../core/overlays.service';
import { SmartAudioService } from '../core/smart-audio.service';

/** Closes with the key of one of the app's own sounds under the role "selected". */
@Component({
  selector: 'app-sound-selector',
  imports: [IonButton, IonButtons, IonContent, IonHeader, IonIcon, IonItem, IonLabel, IonList, IonTitle, IonToolbar],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start">
          <ion-button aria-label="Close" (click)="overlays.closeModal()"
            ><ion-icon slot="icon-only" name="close" aria-hidden="true"
          /></ion-button>
        </ion-buttons>
        <ion-title>Sound Selector</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <ion-list>
        @for (sound of player.sounds; track sound.key) {
          <ion-item>
            <ion-label>{{ sound.key }}</ion-label>
            <ion-button slot="end" fill="clear" [attr.aria-label]="'Play ' + sound.key" (click)="player.play(sound.key)">
              <ion-icon slot="icon-only" name="play" aria-hidden="true" />
            </ion-button>
            <ion-button slot="end" fill="outline" [attr.aria-label]="'Select ' + sound.key" (click)="select(sound.key)">
              <ion-icon slot="start" name="caret-down-circle" aria-hidden="true" />Select
            </ion-button>
          </ion-item>
        }
      </ion-list>
    </ion-content>
  `,
  styles: `
    ion-content {
      --background: var(--surface);
    }
    ion-button {
      --padding-start: 12px;
      --padding-end: 12px;
      min-height: 40px;
    }
  `,
})
export class SoundSelectorModal {
  protected readonly overlays = inject(Overlays);
  protected readonly player = inject(SmartAudioService);

  protected select(key: string) {
    return this.overlays.closeModal(key, 'selected');
  }
}
