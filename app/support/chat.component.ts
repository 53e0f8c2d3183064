import { Component, booleanAttribute, computed, inject, input, linkedSignal, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { dateText } from '#domain/dates';
import { type Appointment, type SupportMessageRecord, supportPath, textParts } from '#domain/support';
import { nameOf } from '#domain/user-records';
import { Router } from '@angular/router';
import { AuthService } from '../core/auth.service';
import { live } from '../core/live';
import { BubbleComponent } from '../kit/chat/bubble.component';
import { keepPlace } from '../kit/chat/keep-place';
import { withSending } from '../kit/chat/with-sending';
import { EmptyComponent } from '../kit/empty.component';
import { ShowMoreComponent } from '../kit/show-more.component';
import { environment } from '../environment';
import { DATABASE } from '../platform/hosts';
import { openInBrowser } from '../platform/phone/browser';

/** One time is enough for what somebody sends in one go. */
const followsSoon = (message: SupportMessageRecord, next: SupportMessageRecord | undefined) =>
  next?.uid === message.uid && Number(next.sentAt) - Number(message.sentAt) < 5 * 60_000;

/** What a member and the staff have written to each other, the newest at the end and in sight. */
@Component({
  selector: 'app-chat',
  imports: [BubbleComponent, EmptyComponent, IonButton, IonIcon, ShowMoreComponent],
  templateUrl: './chat.component.html',
  styleUrl: './chat.component.css',
})
export class ChatComponent {
  private readonly database = inject(DATABASE);
  private readonly router = inject(Router);
  private readonly uid = inject(AuthService).uid;
  private readonly place = keepPlace();

  /** Whose chat it is. */
  readonly of = input.required<string | null>();
  /** Only so many of the newest messages, until somebody asks for more. */
  readonly newest = input<number>();
  /** Staff can delete each message. */
  readonly forStaff = input(false, { transform: booleanAttribute });
  readonly remove = output<string>();
  readonly calendar = output<Appointment>();

  private readonly limit = linkedSignal(() => this.newest());
  protected readonly stored = live(() => {
    const uid = this.of();
    if (!uid) return null;
    const messages = this.database.collection<SupportMessageRecord & { id: string }>(supportPath(uid)).orderBy('sentAt');
    const limit = this.limit();
    return limit ? messages.limitToLast(limit) : messages;
  }, []);
  protected readonly earlier = {
    hasMore: () => !!this.limit() && this.stored().length >= this.limit()!,
    loading: () => this.stored.loading(),
    more: () => this.limit.update((limit) => limit! + this.newest()!),
  };
  private readonly all = withSending(() => this.of() && supportPath(this.of()!), this.stored, this.place);

  protected readonly messages = computed(() =>
    this.all().map((message, index, all) => {
      const parts = message.messageType === 'text' ? textParts(String(message.messageContent)) : [];
      return {
        ...message,
        own: message.uid === this.uid(),
        continues: all[index - 1]?.uid === message.uid,
        time: followsSoon(message, all[index + 1]) ? '' : dateText(message.sentAt),
        parts,
        link: parts.find(({ link }) => link)?.link,
        appointment: message.messageType === 'appointment' ? (message.messageContent as Appointment | null) : null,
      };
    }),
  );

  /** Opens what a message links to: a page of the app, or an address outside. */
  protected async open(link: string | undefined, event: Event) {
    event.preventDefault();
    event.stopPropagation();
    // Who marks a text to copy it doesn't want to leave
    if (!link || getSelection()?.toString()) return;
    await (link.startsWith('/') ? this.router.navigateByUrl(link) : openInBrowser(link));
  }

  protected nameIn = (message: SupportMessageRecord) => {
    if (this.forStaff() || message.uid === this.uid()) return nameOf(message);
    // Members don't get to see the addresses of staff
    return message.firstName || message.lastName ? nameOf({ ...message, email: null }) : environment.appName;
  };
  protected begins = ({ content }: Appointment) => dateText(new Date(content));
}
