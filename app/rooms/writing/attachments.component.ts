/*
 * Lists the media of a draft, each with its preview, a button to remove it and a note while it
 * uploads. It keeps nothing of its own: it reads the draft's signals and calls remove() on it.
 */
import { Component, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { PlayerComponent } from '../widgets/player.component';
import type { RoomDraft } from './room-draft';

/** What goes along with a message, before it is sent. */
@Component({
  selector: 'app-attachments',
  imports: [IonButton, IonIcon, IonSpinner, PlayerComponent],
  template: `
    @for (kind of draft().attached(); track kind) {
      @let its = draft().media()[kind]!;
      <div class="one">
        <app-player [kind]="kind" [src]="its.preview" />
        <ion-button fill="clear" color="medium" [attr.aria-label]="'Remove ' + kind" (click)="draft().remove(kind)">
          <ion-icon slot="icon-only" name="close-circle" aria-hidden="true" />
        </ion-button>
        @if (!its.url) {
          <p class="muted" role="status"><ion-spinner name="dots" aria-hidden="true" /> Uploading</p>
        }
      </div>
    }
  `,
  styles: `
    .one {
      display: grid;
      grid-template-columns: auto 44px;
      justify-content: center;
      align-items: start;
      margin-block: var(--space-16);
    }
    p {
      display: flex;
      align-items: center;
      justify-content: center;
      gap: var(--space-8);
      margin: var(--space-8) 0 0;
    }
  `,
})
export class AttachmentsComponent {
  /**
   * The template may rely on an entry for each kind in attached(), since that list holds just the
   * kinds that media() has. An entry without a url is still uploading. It can be removed even
   * then, because attach() in the draft drops a result whose entry is gone.
   */
  readonly draft = input.required<RoomDraft>();
}
