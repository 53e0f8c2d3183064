import { Injectable, inject, signal } from '@angular/core';
import { type Data, DocumentError } from '#domain/documents';
import { AuthService } from '../../core/auth.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { DATABASE } from '../../platform/hosts';

interface Sent {
  chat: string;
  message: Data & { id: string };
}

/** Chat messages on their way, which goes on when their page is left. */
@Injectable({ providedIn: 'root' })
export class SendingService {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);

  private readonly sent = signal<readonly Sent[]>([]);
  /** They wait for their chat's page to put them back into the field. */
  private readonly unsent = signal<readonly Sent[]>([]);

  /** Sends a message to a chat, and tells whether it has arrived. Until then it is `underWay`. */
  async send(chat: string, collection: string, message: Data): Promise<boolean> {
    const place = this.database.collection(collection).doc();
    const sent: Sent = { chat, message: { ...message, id: place.id } };
    const arrived = () => this.sent.update((all) => all.filter((one) => one !== sent));
    this.sent.update((all) => [...all, sent]);
    try {
      await this.store(() => place.set(sent.message));
      // By then it has come back with the chat
      setTimeout(arrived, 1000);
      return true;
    } catch (error) {
      arrived();
      this.unsent.update((all) => [...all, sent]);
      await this.feedback.presentToast(`Not sent. ${(error as Error).message}`, 5000);
      return false;
    }
  }

  /** Without a connection it waits for one. The same message again is the same record, so it is there once. */
  private async store(write: () => Promise<void>): Promise<void> {
    for (const sender = this.auth.uid(); ;) {
      try {
        return await write();
      } catch (error) {
        if (!(error instanceof DocumentError && error.code === 'offline') || this.auth.uid() !== sender) throw error;
        await new Promise((resolve) => setTimeout(resolve, 1000));
      }
    }
  }

  underWay = <T>(chat: string | null): (T & { id: string })[] => messagesOf(this.sent(), chat);

  /** What couldn't be sent to this chat. It is asked for once. */
  takeBack<T>(chat: string): (T & { id: string })[] {
    const back = messagesOf<T>(this.unsent(), chat);
    if (back.length) this.unsent.update((all) => all.filter((sent) => sent.chat !== chat));
    return back;
  }
}

const messagesOf = <T>(all: readonly Sent[], chat: string | null) =>
  all.filter((sent) => sent.chat === chat).map(({ message }) => message as T & { id: string });
