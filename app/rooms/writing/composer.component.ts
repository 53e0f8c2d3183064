/*
 * Joins the message field to a room's draft and to the room's typing state. Text is written
 * straight into the draft, while media that appear in it open a modal where they are looked at and
 * sent. Both ways end in the send output, so the parent does the actual sending.
 */
import { Component, computed, effect, inject, input, output, untracked } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { onScreen } from '../../core/live';
import { MessageFieldComponent } from '../../kit/chat/message-field.component';
import { Overlays } from '../../platform/overlays/overlays.service';
import type { RoomState } from '../room-state';
import { MediaButtonsComponent, MicButtonComponent } from './media-buttons.component';
import type { RoomDraft } from './room-draft';
import { TypingComponent } from './typing.component';

/** Where members write in a room that looks like a chat: at its foot. */
@Component({
  selector: 'app-composer',
  imports: [IonButton, IonIcon, MediaButtonsComponent, MessageFieldComponent, MicButtonComponent, TypingComponent],
  template: `
    @let its = draft();
    <app-typing [people]="state().typing()" />
    <app-message-field
      [(text)]="its.text"
      [ready]="its.ready() && !its.uploading()"
      [instead]="instead()"
      (send)="send.emit()"
      (writing)="state().setTyping($event)"
    >
      @if (its.attached().length) {
        <ion-button fill="clear" color="medium" aria-label="Remove what was chosen" (click)="its.clear()">
          <ion-icon slot="icon-only" name="close-circle" aria-hidden="true" />
        </ion-button>
      } @else if (!its.text() && !its.isRecording()) {
        <app-media-buttons [draft]="its" />
      }
      <app-mic-button end [draft]="its" />
    </app-message-field>
  `,
})
export class ComposerComponent {
  private readonly overlays = inject(Overlays);

  readonly draft = input.required<RoomDraft>();
  readonly state = input.required<RoomState>();
  readonly send = output();

  private readonly shown = onScreen();
  /**
   * A boolean, so that the effect below runs when media appear or vanish and not at each change to
   * them. A finished upload or a second picture leaves it true and opens no second modal.
   */
  private readonly hasMedia = computed(() => this.draft().attached().length > 0);

  constructor() {
    // Only shown and hasMedia may start this again. What showMedia() reads is kept untracked for
    // that reason.
    effect(() => {
      // What comes back unsent is shown again, too, and what was recorded until somebody left the page once they are back
      if (this.shown() && this.hasMedia()) void untracked(() => this.showMedia());
    });
  }

  /**
   * The cases are asked in order, so recording comes before all else. A picture without text gives
   * "Uploading ..." until its url is there, then "Ready to send". Once there is text, the last
   * line decides: undefined where the room takes text, an empty string where it doesn't.
   */
  protected instead(): string | undefined {
    const its = this.draft();
    if (its.isRecording()) return 'Recording ...';
    if (its.attached().length && !its.text()) return its.uploading() ? 'Uploading ...' : 'Ready to send';
    return its.offered().text ? undefined : '';
  }

  /**
   * The role under which the modal closes decides what becomes of the draft. "send" passes it on,
   * no role at all empties it, text included, and any other role leaves it as it is.
   */
  private async showMedia() {
    const { SendModal } = await import('./send.modal');
    const { role } = await this.overlays.openModal(SendModal, { draft: this.draft() });
    if (role === 'send') this.send.emit();
    else if (!role) this.draft().clear();
  }
}
