import { Injectable, inject, signal } from '@angular/core';
import { type SupportMessageRecord, supportPath } from '#domain/support';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { DATABASE } from '../platform/hosts';

export type OwnMessage = SupportMessageRecord & { id: string };

/** Chat messages on their way, which goes on when their page is left. */
@Injectable({ providedIn: 'root' })
export class SendingService {
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);

  readonly underWay = signal<readonly OwnMessage[]>([]);
  /** They wait for their chat's page to put them back into the field. */
  readonly unsent = signal<readonly OwnMessage[]>([]);

  async send(message: SupportMessageRecord): Promise<void> {
    const place = this.database.collection(supportPath(message.customerUid)).doc();
    const sent = { ...message, id: place.id };
    const arrived = () => this.underWay.update((all) => all.filter(({ id }) => id !== sent.id));
    this.underWay.update((all) => [...all, sent]);
    try {
      await place.set(sent);
      // By then it has come back with the chat
      setTimeout(arrived, 1000);
    } catch (error) {
      arrived();
      this.unsent.update((all) => [...all, sent]);
      await this.feedback.presentToast(`Not sent. ${(error as Error).message}`, 5000);
    }
  }

  /** What couldn't be sent to this chat. It is asked for once. */
  takeBack(customerUid: string): OwnMessage[] {
    const back = this.unsent().filter((message) => message.customerUid === customerUid);
    if (back.length) this.unsent.update((all) => all.filter((message) => !back.includes(message)));
    return back;
  }
}
