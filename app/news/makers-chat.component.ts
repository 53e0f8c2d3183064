/*
 * Draws the conversation as a log of bubbles and leaves sending to its host. Stored messages
 * arrive live, and withSending makes from them, the chat and the place the list that the template
 * draws. Text becomes a paragraph, while an image, video or recording becomes a button that opens
 * a preview.
 */
import { Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type PlatformMessageRecord, makerChat } from '#domain/maker';
import { keptName } from '#domain/user-records';
import { AuthService } from '../core/auth.service';
import { live } from '../core/live';
import { TuvoService } from '../core/tuvo.service';
import { BubbleComponent } from '../kit/chat/bubble.component';
import { keepPlace } from '../kit/chat/keep-place';
import { withSending } from '../kit/chat/with-sending';
import { EmptyComponent } from '../kit/empty.component';
import { MediaPreviewModal } from '../kit/media/media-preview.modal';
import { Overlays } from '../platform/overlays/overlays.service';

/**
 * Keyed by a plain string, so a type without an entry here gives undefined. The template then
 * draws its bubble without a button.
 */
const opener: Record<string, { icon: string; label: string }> = {
  image: { icon: 'images', label: 'Show the image' },
  video: { icon: 'videocam', label: 'Play the video' },
  audio: { icon: 'mic', label: 'Play the recording' },
};

/** What all staff of this business and the maker have written to each other. */
@Component({
  selector: 'app-makers-chat',
  imports: [BubbleComponent, EmptyComponent, IonButton, IonIcon],
  template: `
    @if (!messages().length) {
      <app-empty
        icon="chatbubbles-outline"
        heading="How can we help?"
        line="Ask anything about your app. Whoever looks after its server answers here."
        [of]="stored"
      />
    }
    <div role="log" aria-label="Messages">
      @for (message of messages(); track message.id) {
        <app-bubble [name]="keptName(message.name)" [own]="message.userUid === uid()" [class.waits]="message.waits">
          @if (message.type === 'text') {
            <p>{{ message.content }}</p>
          } @else if (opener[message.type]; as its) {
            <ion-button fill="clear" [attr.aria-label]="its.label" (click)="open(message.content, message.type)">
              <ion-icon slot="icon-only" [name]="its.icon" aria-hidden="true" />
            </ion-button>
          }
        </app-bubble>
      }
    </div>
  `,
  styles: `
    :host {
      display: block;
    }
    app-bubble {
      width: fit-content;
      margin-top: var(--space-12);
    }
    app-bubble.own {
      margin-inline-start: auto;
    }
    ion-button {
      --color: inherit;
      color: inherit;
    }
    p {
      margin: 0;
      overflow-wrap: anywhere;
      white-space: pre-wrap;
      user-select: text;
    }
  `,
})
export class MakersChatComponent {
  protected readonly keptName = keptName;
  private readonly overlays = inject(Overlays);
  private readonly tuvo = inject(TuvoService);
  protected readonly uid = inject(AuthService).uid;
  protected readonly opener = opener;

  /**
   * Worked out once, at construction. Field initialisers run from top to bottom, so tuvo must
   * stand above this.
   */
  private readonly chat = makerChat(this.tuvo.appId);
  /**
   * Not private, because the Support page reaches it through its view child to offer the way to
   * the newest message.
   */
  readonly place = keepPlace();
  /**
   * No direction is given, so the oldest message comes first and the newest stands at the end of
   * the log.
   */
  protected readonly stored = live(
    () => this.tuvo.firestore.collection<PlatformMessageRecord & { id: string }>(this.chat).orderBy('sentAt'),
    [],
  );
  protected readonly messages = withSending(() => this.chat, this.stored, this.place);

  /**
   * For these types the content of the message is the address of the media: Support stores there
   * what the upload returned.
   */
  protected open(url: string, type: string) {
    return this.overlays.openModal(MediaPreviewModal, { url, type });
  }
}
