/*
 * Lets staff read one member's chat, answer it with a text or an image, delete messages and close
 * the request. The uid from the address fixes the path of the chat for as long as the page lives,
 * and the other parameters are laid over the live user record to make up the customer. An answer
 * goes from the signals of the field to the sending service, and what that service hands back is
 * put into the same signals. Closing removes the member's requests only where no newer message has
 * come in, then leads back to the list.
 */
import { Component, computed, effect, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonChip } from '@ionic/angular/ion-chip';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonLabel } from '@ionic/angular/ion-label';
import {
  type Customer,
  type SupportMessageRecord,
  type SupportRequestRecord,
  staffMessage,
  supportPath,
  supportRequestsPath,
} from '#domain/support';
import { type UserRecord, hasAccount, nameOf } from '#domain/user-records';
import { pagePath } from '../../core/address';
import { AuthService } from '../../core/auth.service';
import { pageLeaver } from '../../core/leave-page';
import { live } from '../../core/live';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { MessageFieldComponent } from '../../kit/chat/message-field.component';
import { halfWritten } from '../../kit/chat/half-written';
import { SendingService } from '../../kit/chat/sending.service';
import type { Help } from '../../kit/editor-help.modal';
import { pickMedia } from '../../kit/media/pick-media';
import { StaffPageComponent } from '../../kit/staff-page.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { ChatComponent } from '../chat.component';

/** A member's chat, as staff answer it. */
@Component({
  selector: 'app-chat-responder',
  imports: [ChatComponent, IonAvatar, IonButton, IonChip, IonFooter, IonIcon, IonLabel, MessageFieldComponent, StaffPageComponent],
  template: `
    <app-staff-page heading="Chat" badge="Manager" backTo="/supportStaffIndex" [help]="help">
      <ion-chip actions role="link" tabindex="0" (click)="toUser()" (keydown.enter)="toUser()">
        @if (customer().photo; as photo) {
          <ion-avatar><img [src]="photo" alt="" /></ion-avatar>
        }
        <ion-label>{{ nameOf(customer()) }}</ion-label>
      </ion-chip>
      <ion-button actions fill="clear" aria-label="Done" [disabled]="requests.loading()" (click)="osSupportReqDone()">
        <ion-icon slot="icon-only" name="archive-outline" aria-hidden="true" />
      </ion-button>
      <app-chat forStaff [of]="uid" (remove)="delete($event)" />
      <ion-footer>
        @if (isUnreachable()) {
          <p role="status">
            {{ nameOf(customer()) }} has no account and can’t read this chat.
            @if (record()) {
              They get one with an email address in their details.
            }
          </p>
        }
        <app-message-field [instead]="instead()" [ready]="!!image()" [(text)]="text" (send)="sendMessage()">
          @if (messageType() === 'image') {
            <ion-button fill="clear" color="medium" aria-label="Text" (click)="changeTypeTo('text')">
              <ion-icon slot="icon-only" name="text" aria-hidden="true" />
            </ion-button>
            @if (image()) {
              <ion-button fill="clear" color="medium" aria-label="Remove image" (click)="image.set(null)">
                <ion-icon slot="icon-only" name="close-circle" aria-hidden="true" />
              </ion-button>
            } @else {
              <ion-button fill="clear" aria-label="Choose image" (click)="sendImage()">
                <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
              </ion-button>
            }
          } @else {
            <ion-button fill="clear" color="medium" aria-label="Image" (click)="changeTypeTo('image')">
              <ion-icon slot="icon-only" name="image" aria-hidden="true" />
            </ion-button>
          }
        </app-message-field>
      </ion-footer>
    </app-staff-page>
  `,
  styles: `
    ion-chip {
      max-width: 40vw;
    }
    ion-label {
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }
    p {
      margin: 0;
      padding: var(--space-12) var(--space-16);
      background: var(--surface);
    }
  `,
})
export class ChatResponder {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly leaveAfter = pageLeaver();
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  private readonly sending = inject(SendingService);
  /**
   * Read once, when the page is made. ChatManager puts uid, firstName, lastName, photo and
   * activeLocation there, but the type is only a cast: any of the optional ones can be absent, and
   * then customer takes them from the record.
   */
  private readonly given = pagePath().params as Partial<Customer> & { uid: string };
  protected readonly uid = this.given.uid;
  /**
   * Needs uid, which needs given, so the order of these fields matters. The same path serves to
   * send, to take back, to keep the text and to delete.
   */
  private readonly chat = supportPath(this.uid);
  protected readonly help: Help = { paragraphs: [], lessons: 'support' };
  protected readonly nameOf = nameOf;

  /**
   * Null while it loads and also when the member has no record, so whoever needs to tell the two
   * apart has to ask loading() too.
   */
  protected readonly record = live(() => this.database.doc<UserRecord>(`users/${this.uid}`), null);
  /** Who comes by a message from the app brings along only whose chat it is. */
  protected readonly customer = computed<Customer>(() => ({ ...this.record(), ...this.given }));

  /**
   * Without the first two checks the null of a record that is still loading, or has failed to
   * load, would be judged like that of a member without one, and the notice could show for
   * somebody who does have an account.
   */
  protected readonly isUnreachable = computed(() => !this.record.loading() && !this.record.error() && !hasAccount(this.record()));

  /**
   * Asks by member and not by location, so closing covers the requests of this member wherever
   * they were made. The Done button stays disabled while this loads, as an empty list would close
   * nothing.
   */
  protected readonly requests = live(
    // An address that somebody has shortened names nobody
    () => (this.uid ? this.database.collection<SupportRequestRecord>(supportRequestsPath).where('uid', '==', this.uid) : null),
    [],
  );

  protected readonly messageType = signal<'text' | 'image'>('text');
  protected readonly text = signal('');
  /**
   * Null means that none is chosen. The template shows the button to choose while it is null, and
   * the one to remove it afterwards.
   */
  protected readonly image = signal<string | null>(null);

  /**
   * Undefined in text mode. In image mode it says 'Choose an image' until image() holds one, then
   * 'Image chosen', at the same moment as the template's ready turns true.
   */
  protected readonly instead = computed(() =>
    this.messageType() === 'text' ? undefined : this.image() ? 'Image chosen' : 'Choose an image',
  );

  constructor() {
    effect(() => {
      for (const { messageType, messageContent } of this.sending.takeBack<SupportMessageRecord>(this.chat)) {
        // What comes back goes before what has been typed since: 'Hello' returned to a field with
        // 'Are you there?' gives two lines in that order. The filter drops an empty part, so that
        // an empty field gets no line break at its end.
        if (messageType === 'text') this.text.update((text) => [messageContent, text].filter(Boolean).join('\n'));
        else this.image.set(String(messageContent));
        this.messageType.set(messageType === 'text' ? 'text' : 'image');
      }
    });
    halfWritten(() => this.chat, this.text);
  }

  /**
   * Empties both signals, so a typed text is gone after a look at the image mode. sendMessage
   * relies on this to clear the field.
   */
  protected changeTypeTo(type: 'text' | 'image') {
    this.messageType.set(type);
    this.text.set('');
    this.image.set(null);
  }

  protected async sendImage() {
    const image = await pickMedia(this.overlays, 'image');
    // Nothing picked leaves the signal as it is.
    if (image) this.image.set(image);
  }

  protected sendMessage() {
    const staff = this.auth.userObject();
    // Until the staff member's own record is there nothing is sent, and the field keeps its
    // content.
    if (!staff) return;
    // Taken out before changeTypeTo empties the signals. The text counts only when image() is
    // null.
    const [messageType, messageContent] = [this.messageType(), this.image() ?? this.text()];
    // Not awaited, so the field is free for the next message at once. Whatever the service gives
    // back later arrives through the effect in the constructor.
    void this.sending.send(this.chat, this.chat, staffMessage(staff, this.customer(), { messageType, messageContent }));
    this.changeTypeTo('text');
  }

  protected async delete(id: string) {
    await this.feedback.deleted('', () => this.database.doc(`${this.chat}/${id}`).delete());
  }

  protected async osSupportReqDone() {
    // Remembered before the question is asked, since the live list can change while the dialog is
    // open. Read afterwards, it would count a message as seen that came in meanwhile, and close
    // would delete its request.
    const seen = this.requests();
    if (!(await this.overlays.confirm('Done', 'Is this support request fully resolved?', 'Yes', 'No'))) return;
    // The deletion starts as the argument is evaluated, and leaveAfter gets its promise together
    // with the page to go to.
    await this.leaveAfter(this.feedback.saved(this.close(seen)), '/supportStaffIndex');
  }

  /** Whoever has written once more meanwhile still waits for an answer. */
  private close(seen: readonly SupportRequestRecord[]) {
    // Comparing and deleting belong in one transaction, or a message could arrive between the two
    // and lose its request.
    return this.database.transaction(async (transaction) => {
      for (const { id, lastMessageAt } of seen) {
        const path = `${supportRequestsPath}/${id}`;
        const now = await transaction.get<SupportRequestRecord>(path);
        // A request seen at 1000 and still at 1000 is deleted, one that now says 2000 stays.
        // Number() makes the two times comparable by value, where two date objects would never be
        // equal. A request that somebody else has closed already is null and is passed over.
        if (now && Number(now.lastMessageAt) === Number(lastMessageAt)) transaction.delete(path);
      }
    });
  }

  protected toUser() {
    return this.router.navigateByUrl(`/controls/users/${this.uid}`);
  }
}
