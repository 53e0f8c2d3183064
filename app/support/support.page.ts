/*
 * Shows members their own chat, lets them write in it and sets their count of new messages to zero
 * while they look at it. The text signal is where everything meets: a message from the link, what
 * the sending service hands back and what is typed all end up there, and sendMessage takes it from
 * there and empties it. Uid and user record can come later than the page, so effects and handlers
 * wait for them.
 */
import { Component, DestroyRef, computed, effect, inject, linkedSignal, signal } from '@angular/core';
import { IonFooter } from '@ionic/angular/ion-footer';
import { type Appointment, type SupportMessageRecord, memberMessage, supportPath } from '#domain/support';
import { pageQuery } from '../core/address';
import { AnalyticsService } from '../core/analytics.service';
import { AuthService } from '../core/auth.service';
import { onScreen } from '../core/live';
import { NativeCalendarService } from '../core/native-calendar.service';
import { environment } from '../environment';
import { MessageFieldComponent } from '../kit/chat/message-field.component';
import { halfWritten } from '../kit/chat/half-written';
import { SendingService } from '../kit/chat/sending.service';
import { MemberPageComponent } from '../kit/page/member-page.component';
import { DATABASE } from '../platform/hosts';
import { ChatComponent } from './chat.component';

/** A member's chat with the business. */
@Component({
  selector: 'app-support',
  imports: [ChatComponent, IonFooter, MemberPageComponent, MessageFieldComponent],
  template: `
    <app-member-page noTabs [named]="named()">
      <app-chat [of]="auth.uid()" [newest]="20" (calendar)="addToCalendar($event)" />
      <ion-footer>
        <app-message-field [(text)]="text" (send)="sendMessage()" />
      </ion-footer>
    </app-member-page>
  `,
})
export class Support {
  protected readonly auth = inject(AuthService);
  private readonly analytics = inject(AnalyticsService);
  private readonly calendar = inject(NativeCalendarService);
  private readonly database = inject(DATABASE);
  private readonly sending = inject(SendingService);
  private readonly shown = onScreen();

  private readonly asked = pageQuery();
  protected readonly named = computed(() => ({ name: this.asked.get('title') || 'Support', icon: 'chatbubble' }));
  /** What a link to this page begins with is there again each time that somebody comes by it. */
  protected readonly text = linkedSignal<{ shown: boolean; message: string | null | undefined }, string>({
    // With shown in the source, coming back to the same link counts as a change. A link with
    // message 'Hi' fills in 'Hi', leaving keeps whatever the field holds, and coming back puts
    // 'Hi' in its place. Without a message the old value stays.
    source: () => ({ shown: this.shown(), message: this.asked.get('message') }),
    computation: ({ shown, message }, before) => (shown && message) || (before?.value ?? ''),
  });

  constructor() {
    this.read();
    effect(() => {
      const uid = this.auth.uid();
      if (!uid) return;
      const back = this.sending.takeBack<SupportMessageRecord>(supportPath(uid)).map(({ messageContent }) => messageContent);
      // 'a' and 'b' handed back to a field with 'c' become three lines in that order.
      if (back.length) this.text.update((text) => [...back, text].filter(Boolean).join('\n'));
    });
    halfWritten(
      () => this.auth.uid() && supportPath(this.auth.uid()!),
      this.text,
      () => this.asked.get('message'),
    );
  }

  /** What is on the screen has been read, also when it arrives there. */
  private read() {
    // A signal, so that the effect below runs again when the app returns to the front.
    const inSight = signal(!document.hidden);
    // The listener sits on the document, which outlives the page, so it has to be removed with it.
    const left = new AbortController();
    inject(DestroyRef).onDestroy(() => left.abort());
    document.addEventListener('visibilitychange', () => inSight.set(!document.hidden), { signal: left.signal });
    const unread = computed(() => this.auth.badges()?.newSupportMessages);
    effect(() => {
      const uid = this.auth.uid();
      // Only an exact 0 stops the write, which also ends the round that its own result sets off.
      // An unknown count is undefined and gets written as 0.
      if (!uid || !this.shown() || !inSight() || unread() === 0) return;
      this.database
        .doc(`users/${uid}/badges/badges`)
        .merge({ newSupportMessages: 0 })
        .catch((error: unknown) => console.warn(error));
    });
  }

  protected sendMessage() {
    const member = this.auth.userObject();
    if (!member) return;
    const chat = supportPath(member.uid);
    // Reads the text before it is emptied below, and doesn't wait for the sending to end.
    void this.sending.send(chat, chat, memberMessage(member, this.text()));
    this.analytics.sendEvent('send', 'support_message', null, null, { type: 'support_message' });
    this.text.set('');
  }

  protected addToCalendar({ content, length }: Appointment) {
    const start = new Date(content);
    // The length is in minutes: 30 makes 1,800,000 milliseconds, so 10:00 ends at 10:30.
    return this.calendar.createEvent(environment.appName, '', start, new Date(start.getTime() + length * 60_000));
  }
}
