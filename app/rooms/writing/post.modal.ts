/*
 * Lets a member fill a draft with text, files and recordings, and closes under the role "post"
 * when they are done. The draft comes from whoever opened the modal and is changed in place, so
 * nothing is handed back but the role. The button appears once the draft has text or media, and
 * stays disabled during an upload or a recording, since neither has a url to send yet.
 */
import { Component, DestroyRef, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { Overlays } from '../../platform/overlays/overlays.service';
import type { RoomState } from '../room-state';
import { AttachmentsComponent } from './attachments.component';
import { MediaButtonsComponent, MicButtonComponent } from './media-buttons.component';
import type { RoomDraft } from './room-draft';

/** A member writes a post. Closes under the role "post" when it shall go out. */
@Component({
  selector: 'app-post',
  imports: [
    AttachmentsComponent,
    IonButton,
    IonContent,
    IonFooter,
    IonIcon,
    IonItem,
    IonList,
    IonTextarea,
    IonToolbar,
    MediaButtonsComponent,
    MicButtonComponent,
    ModalHeaderComponent,
  ],
  template: `
    @let its = draft();
    <app-modal-header heading="Post" />
    <ion-content>
      <div class="page form">
        @if (its.offered().text) {
          <ion-list>
            <ion-item>
              <ion-textarea
                autoGrow
                label="Content"
                labelPlacement="stacked"
                autocapitalize="sentences"
                [rows]="4"
                [value]="its.text()"
                (ionInput)="its.text.set($event.detail.value ?? '')"
                (ionFocus)="state().setTyping(true)"
                (ionBlur)="state().setTyping(false)"
              />
            </ion-item>
          </ion-list>
        }
        <div class="media">
          <app-media-buttons [draft]="its" />
          <app-mic-button [draft]="its" />
          @if (its.isRecording()) {
            <span class="muted" role="status">Recording ...</span>
          }
        </div>
        <app-attachments [draft]="its" />
      </div>
    </ion-content>
    @if (its.ready()) {
      <ion-footer>
        <ion-toolbar>
          <div class="foot">
            <ion-button expand="block" [disabled]="its.uploading() || its.isRecording()" (click)="overlays.closeModal(undefined, 'post')">
              <ion-icon slot="start" name="send" aria-hidden="true" />Post
            </ion-button>
          </div>
        </ion-toolbar>
      </ion-footer>
    }
  `,
  styles: `
    .media {
      display: flex;
      align-items: center;
      justify-content: center;
      gap: var(--space-8);
      margin-top: var(--space-12);
    }
  `,
})
export class PostModal {
  /**
   * Protected and not private, because the button in the template closes the modal through it.
   */
  protected readonly overlays = inject(Overlays);
  readonly draft = input.required<RoomDraft>();
  /**
   * Used only to tell others that somebody is writing: true from the moment the text field gets
   * the focus until it loses it, whether or not anything is typed.
   */
  readonly state = input.required<RoomState>();

  constructor() {
    // The microphone must not stay on once the modal is gone. stopRecording() attaches what was
    // heard to the draft, which belongs to the opener and can outlive this modal. If nothing is
    // being recorded, nothing is attached.
    inject(DestroyRef).onDestroy(() => void this.draft().stopRecording());
  }
}
