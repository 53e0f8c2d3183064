import { Injectable, computed, effect, inject, signal, untracked } from '@angular/core';
import { type Data, DocumentError } from '#domain/documents';
import { AuthService } from '../../core/auth.service';
import { storedList } from '../../core/stored-list';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { deviceStore } from '../../platform/files/device-store';
import { DATABASE, MAKER_DATABASE } from '../../platform/hosts';

interface Sent {
  id: string;
  chat: string;
  collection: string;
  message: Data & { id: string };
  sender: string | null;
  at: number;
  /** It lies in the maker's database. */
  toMaker?: boolean;
  /** Refused: waits for the chat's page to put it back into the field. */
  isRefused?: boolean;
}

/** Sends chat messages, also after their page was left or the app was reopened. */
@Injectable({ providedIn: 'root' })
export class SendingService {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly maker = inject(MAKER_DATABASE);
  private readonly feedback = inject(UiFeedbackService);

  private readonly held = storedList(deviceStore<Sent>('messages'));
  private readonly own = computed(() => this.held().filter(({ sender }) => sender === this.auth.uid()));
  /** Messages that have arrived, shown until the chat's query contains them. */
  private readonly arrived = signal<readonly Sent[]>([]);
  private readonly tried = new Set<string>();

  constructor() {
    effect(() => {
      const left = this.own().filter(({ id, isRefused }) => !isRefused && !this.tried.has(id));
      untracked(() => left.sort((one, other) => one.at - other.at).forEach((sent) => void this.deliver(sent)));
    });
  }

  /** Sends a message to a chat, and tells whether it has arrived. Until then it is `underWay`. */
  send(chat: string, collection: string, message: Data, toMaker = false): Promise<boolean> {
    const { id } = this.database.collection(collection).doc();
    const sent: Sent = { id, chat, collection, message: { ...message, id }, sender: this.auth.uid(), at: Date.now(), toMaker };
    const arrives = this.deliver(sent);
    this.held.update((all) => [...all, sent]);
    return arrives;
  }

  private async deliver(sent: Sent): Promise<boolean> {
    const { id, sender } = sent;
    this.tried.add(id);
    try {
      await this.store(sent);
      this.arrived.update((all) => [...all, sent]);
      this.held.update((all) => all.filter((one) => one.id !== id));
      setTimeout(() => this.arrived.update((all) => all.filter((one) => one !== sent)), 1000);
      return true;
    } catch (error) {
      this.tried.delete(id);
      // It goes out when they are back
      if (this.auth.uid() !== sender) return false;
      this.held.update((all) => all.map((one) => (one.id === id ? { ...one, isRefused: true } : one)));
      await this.feedback.presentToast(`Not sent. ${(error as Error).message}`, 5000);
      return false;
    }
  }

  /** Waits for a connection. Idempotent, as a repeated message has the same id. */
  private async store({ collection, message, sender, toMaker }: Sent): Promise<void> {
    for (;;) {
      try {
        return await (toMaker ? this.maker : this.database).doc(`${collection}/${message.id}`).set(message);
      } catch (error) {
        if (!(error instanceof DocumentError && error.code === 'offline') || this.auth.uid() !== sender) throw error;
        await new Promise((resolve) => setTimeout(resolve, 1000));
      }
    }
  }

  underWay = <T>(chat: string | null): (T & { id: string })[] =>
    messagesOf([...this.arrived(), ...this.own().filter(({ isRefused }) => !isRefused)], chat);

  /** Messages that failed. Can be read once. */
  takeBack<T>(chat: string): (T & { id: string })[] {
    const refused = this.own().filter((sent) => sent.isRefused && sent.chat === chat);
    if (refused.length) this.held.update((all) => all.filter((sent) => !refused.includes(sent)));
    return messagesOf(refused, chat);
  }
}

const messagesOf = <T>(all: readonly Sent[], chat: string | null) =>
  all.filter((sent) => sent.chat === chat).map(({ message }) => message as Data as T & { id: string });
