/*
 * Shows the signature that a field holds as a picture, or a button for signing where it holds
 * none. Signing and replacing go the same way, through a window opened in the mode "signature",
 * whose data becomes the answer. Removing needs no window and answers with `null` at once.
 */
import { Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { Overlays } from '../../platform/overlays/overlays.service';
import { PictureComponent } from './picture.component';
import { Question } from './question';

@Component({
  selector: 'app-signature-answer',
  imports: [IonButton, IonIcon, PictureComponent],
  template: `
    @if (question.item().value; as signature) {
      <app-picture [src]="$any(signature)" (replace)="itemSignature()" (remove)="question.answer(null)" />
    } @else {
      <ion-button fill="outline" (click)="itemSignature()">
        <ion-icon slot="start" name="pencil" aria-hidden="true" />
        Sign
      </ion-button>
    }
  `,
})
export class SignatureAnswerComponent {
  private readonly overlays = inject(Overlays);
  protected readonly question = inject(Question);

  protected async itemSignature() {
    const { ModalExplanationModal } = await import('./explanation.modal');
    const { data, role } = await this.overlays.openModal(ModalExplanationModal, { item: this.question.item(), mode: 'signature' });
    // A save without data changes nothing, so an earlier signature isn't lost by it.
    if (role === 'save' && data) this.question.answer(data);
  }
}
