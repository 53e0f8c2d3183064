/*
 * Surrounds the maker's chat with a field for writing and two buttons for media.
 * MakersChatComponent draws the messages, and this page sends them: text and uploaded media both
 * pass through send, which builds the record and hands it to SendingService. Messages that the
 * service gives back return to the text field.
 */
import { Component, effect, inject, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { type PlatformMessageRecord, makerChat } from '#domain/maker';
import { fullName } from '#domain/user-records';
import { AuthService } from '../core/auth.service';
import { TuvoService } from '../core/tuvo.service';
import { MessageFieldComponent } from '../kit/chat/message-field.component';
import { halfWritten } from '../kit/chat/half-written';
import { SendingService } from '../kit/chat/sending.service';
import { MediaUploadService } from '../kit/media/media-upload.service';
import { MediaService } from '../kit/media/media.service';
import { StaffPageComponent } from '../kit/staff-page.component';
import { chooseFile } from '../platform/files/device-files';
import { Overlays } from '../platform/overlays/overlays.service';
import { MakersChatComponent } from './makers-chat.component';

/** The chat of the business's staff with the maker of the app. */
@Component({
  selector: 'support',
  imports: [IonButton, IonFooter, IonIcon, IonProgressBar, MakersChatComponent, MessageFieldComponent, StaffPageComponent],
  template: `
    <app-staff-page heading="Support" badge="" backTo="/controls">
      <ng-container ngProjectAs="[actions]">
        @if (thread()?.place?.atNewest() === false) {
          <ion-button aria-label="Newest message" (click)="thread()!.place.toNewest()">
            <ion-icon slot="icon-only" name="arrow-down" aria-hidden="true" />
          </ion-button>
        }
      </ng-container>
      <ng-container ngProjectAs="[top]">
        @if (uploads.uploadUnderway()) {
          <ion-progress-bar aria-label="Uploading" [value]="uploads.uploadPercentage() / 100" />
        }
      </ng-container>
      <app-makers-chat />
      <ion-footer>
        <app-message-field [(text)]="text" (send)="sendMessage()">
          @if (!text()) {
            <ion-button fill="clear" color="medium" aria-label="Send an image" (click)="sendMedia('image')">
              <ion-icon slot="icon-only" name="image" aria-hidden="true" />
            </ion-button>
            <ion-button fill="clear" color="medium" aria-label="Send a video" (click)="sendMedia('video')">
              <ion-icon slot="icon-only" name="videocam" aria-hidden="true" />
            </ion-button>
          }
        </app-message-field>
      </ion-footer>
    </app-staff-page>
  `,
})
export class Support {
  private readonly auth = inject(AuthService);
  private readonly library = inject(MediaService);
  private readonly overlays = inject(Overlays);
  private readonly sending = inject(SendingService);
  private readonly tuvo = inject(TuvoService);
  protected readonly uploads = inject(MediaUploadService);

  private readonly chat = makerChat(this.tuvo.appId);
  /**
   * Undefined until the child has been created, hence the optional chaining in the template.
   */
  protected readonly thread = viewChild(MakersChatComponent);
  protected readonly text = signal('');

  constructor() {
    effect(() => {
      // What comes back goes ahead of what is being typed, one message to a line: a and b returned
      // while c stands in the field give a, b, c. The filter keeps an empty field from adding a
      // blank line.
      const back = this.sending.takeBack<PlatformMessageRecord>(this.chat).map(({ content }) => content);
      if (back.length) this.text.update((text) => [...back, text].filter(Boolean).join('\n'));
    });
    halfWritten(() => this.chat, this.text);
  }

  protected sendMessage() {
    // The text is read before the field is emptied, and the field does not wait for the sending to
    // end.
    this.send('text', this.text());
    this.text.set('');
  }

  protected async sendMedia(type: 'image' | 'video') {
    const title = `support${new Date().toISOString()}`;
    const file = await chooseFile(`${type}/*`);
    // Choosing no file, or one that checkFile turns down, ends it here with nothing uploaded.
    if (!file || !(await this.uploads.checkFile(file))) return;
    try {
      // The upload comes first, because its result becomes the content of the message. If it
      // throws, send is not reached and the failure is told instead.
      this.send(type, await this.overlays.busy(() => this.library.upload(file, { type, fileExtension: null, title, group: 'support' })));
    } catch (error) {
      await this.uploads.tellFailure(error);
    }
  }

  private send(type: PlatformMessageRecord['type'], content: string) {
    const staff = this.auth.userObject();
    // The record needs the writer's name and uid, so nothing is sent without a user.
    if (!staff) return;
    // Two ids that are easily confused: uid is that of the app, userUid that of the writer. The
    // chat compares userUid with the signed-in person to tell their own bubbles.
    const message: PlatformMessageRecord = {
      type,
      content,
      uid: this.tuvo.appId,
      name: fullName(staff),
      profileImage: null,
      sentAt: new Date(),
      storeLid: this.auth.getCurrentActiveLocationLid(),
      userUid: staff.uid,
    };
    // Not awaited, so the caller goes on at once. The effect in the constructor picks up what is
    // given back.
    void this.sending.send(this.chat, this.chat, message, true);
  }
}
