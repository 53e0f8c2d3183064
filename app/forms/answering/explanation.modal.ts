/*
 * Shows one of three things in a modal, depending on the mode: an explanation, a text to confirm,
 * or a pad to sign on. An explanation has no button in the content, whereas the other two close
 * the modal with a role that tells the opener what happened. The opener has to check that role,
 * since the data for a confirmed text is just an empty object.
 */
import { Component, computed, inject, input, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { FormField } from '#domain/forms/form';
import { CleanPipe } from '../../core/clean.pipe';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { Overlays } from '../../platform/overlays/overlays.service';
import { SignaturePadComponent } from './signature-pad.component';

/**
 * The keys are also the permitted modes, as the type of the input is derived from them; a new mode
 * starts here.
 */
const headings = { explanation: 'Explanation', reviewToRespond: 'Review', signature: 'Signature' };

/** What staff explain about a field, what has to be read before it is answered (role "accepted"), or a signature (role "save"). */
@Component({
  selector: 'modal-explanation',
  imports: [CleanPipe, IonButton, IonContent, IonIcon, ModalHeaderComponent, SignaturePadComponent],
  template: `
    <app-modal-header [heading]="headings[mode()]" />
    <ion-content>
      <div class="page">
        @if (mode() === 'signature') {
          <app-signature-pad />
        } @else {
          <div class="text" [innerHTML]="text() | clean"></div>
        }
        @if (mode() === 'reviewToRespond') {
          <ion-button expand="block" (click)="overlays.closeModal({}, 'accepted')">
            <ion-icon slot="start" name="star" aria-hidden="true" />
            Reviewed
          </ion-button>
        }
        @if (pad(); as pad) {
          <div class="buttons">
            <ion-button fill="outline" (click)="pad.clear()">
              <ion-icon slot="start" name="close" aria-hidden="true" />
              Clear
            </ion-button>
            <ion-button [disabled]="pad.empty()" (click)="overlays.closeModal(pad.picture(), 'save')">
              <ion-icon slot="start" name="checkmark" aria-hidden="true" />
              Save
            </ion-button>
          </div>
        }
      </div>
    </ion-content>
  `,
  styles: `
    .text {
      margin-bottom: var(--space-24);
      white-space: pre-line;
      overflow-wrap: anywhere;
    }
    .buttons {
      display: flex;
      justify-content: center;
      gap: var(--space-12);
    }
  `,
})
export class ModalExplanationModal {
  protected readonly overlays = inject(Overlays);
  protected readonly headings = headings;

  readonly item = input.required<FormField>();
  readonly mode = input<keyof typeof headings>('explanation');

  /**
   * Undefined unless the pad is on the page, so Clear and Save appear in signature mode only. Save
   * stays disabled while the pad is empty, which keeps a blank picture from being sent.
   */
  protected readonly pad = viewChild(SignaturePadComponent);
  /**
   * Signature mode never shows this text. Line breaks in it survive through the pre-line style.
   */
  protected readonly text = computed(() => (this.mode() === 'explanation' ? this.item().explanation : this.item().reviewToRespondMarkdown));
}
