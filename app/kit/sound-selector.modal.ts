/*
 * Lists the sounds of `SmartAudioService` by their keys, with one button to play and one to select
 * each. Playing leaves the modal open, so several sounds can be heard before one is taken.
 * Selecting closes it and hands the key to whoever opened it.
 */
import { Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { Overlays } from '../platform/overlays/overlays.service';
import { SmartAudioService } from '../core/smart-audio.service';
import { ModalHeaderComponent } from './modal-header.component';

/** Closes with the key of one of the app's own sounds under the role "selected". */
@Component({
  selector: 'app-sound-selector',
  imports: [IonButton, IonContent, IonIcon, IonItem, IonLabel, IonList, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Sound selector" />
    <ion-content>
      <div class="page">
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
      </div>
    </ion-content>
  `,
  styles: `
    ion-button {
      --padding-start: var(--space-12);
      --padding-end: var(--space-12);
    }
  `,
})
export class SoundSelectorModal {
  protected readonly overlays = inject(Overlays);
  /**
   * Supplies both the list and the playing. The template tracks lines by `sound.key`, so the keys
   * have to be unique.
   */
  protected readonly player = inject(SmartAudioService);

  protected select(key: string) {
    // The key goes out as the data and "selected" as the role. `SoundFieldComponent` compares the
    // role with this very word and ignores the key under any other, so the two must change
    // together.
    return this.overlays.closeModal(key, 'selected');
  }
}
