/*
 * Shows the attachments of a draft with a button that closes the modal under the role "send". The
 * sending itself is left to the opener, and the button waits until each upload has its url.
 */
import { Component, effect, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { Overlays } from '../../platform/overlays/overlays.service';
import { AttachmentsComponent } from './attachments.component';
import type { RoomDraft } from './room-draft';

/** Shows what was chosen or recorded before it goes out. Closes under the role "send" when it shall. */
@Component({
  selector: 'app-send-media',
  imports: [AttachmentsComponent, IonButton, IonContent, IonFooter, IonToolbar, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Send" />
    <ion-content>
      <div class="page"><app-attachments [draft]="draft()" /></div>
    </ion-content>
    <ion-footer>
      <ion-toolbar>
        <div class="foot">
          <ion-button expand="block" [disabled]="draft().uploading()" (click)="overlays.closeModal(undefined, 'send')">Send</ion-button>
        </div>
      </ion-toolbar>
    </ion-footer>
  `,
})
export class SendModal {
  protected readonly overlays = inject(Overlays);
  readonly draft = input.required<RoomDraft>();

  constructor() {
    // Taken away, or its upload has failed
    effect(() => {
      // Also runs when the modal opens, so the draft must hold media by then or it closes straight
      // away. It closes without a role, which the composer's showMedia() takes as a reason to
      // clear the draft.
      if (!this.draft().attached().length) void this.overlays.closeModal();
    });
  }
}
