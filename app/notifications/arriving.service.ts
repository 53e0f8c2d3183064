import { Injectable, effect, inject, untracked } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import { filter } from 'rxjs';
import type { Data } from '#domain/documents';
import { isChatOpen } from '#domain/support';
import { AuthService } from '../core/auth.service';
import { dateWriter } from '../core/dates';
import { FcmService } from '../core/fcm.service';
import { wasJustSaid } from '../core/just-said';
import { live } from '../core/live';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { ArrivedModal } from './arrived.modal';

/** A message for an app on a device without a push service. It is deleted once it was read. */
export interface Arrived {
  id: string;
  title: string;
  text: string;
  data: Data;
  time: Date;
}

/** How long a message stays at least, in ms. Whoever then goes to another page has read it, and needs what it covers. */
const readingTime = 4000;
/** More than these come together. */
const mostAlone = 3;
const minute = 60_000;

/** Shows the messages that arrive while the app is open, and those that came since it was open last. */
@Injectable({ providedIn: 'root' })
export class ArrivingService {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly date = dateWriter();
  private readonly overlays = inject(Overlays);
  private readonly push = inject(FcmService);
  private readonly router = inject(Router);

  private readonly inbox = () => {
    const [uid, token] = [this.auth.uid(), this.push.openAppToken()];
    return uid && token ? this.database.collection<Arrived>(`users/${uid}/pushTokens/${token}/messages`) : null;
  };
  private readonly messages = live(this.inbox, []);
  private readonly shown = new Set<string>();
  private isShowing = false;

  constructor() {
    effect(() => {
      if (this.messages().length > 0) untracked(() => void this.showAll());
    });
  }

  /** In the order in which they came. */
  private waiting(): Arrived[] {
    return this.messages()
      .filter(({ id }) => !this.shown.has(id))
      .sort((a, b) => Number(a.time) - Number(b.time));
  }

  /** One after the other, so that they don't cover each other. */
  private async showAll(): Promise<void> {
    if (this.isShowing) return;
    this.isShowing = true;
    try {
      for (;;) {
        await inSight();
        // They are read in the chat, or on the page
        this.forget(this.waiting().filter(({ data }) => isChatOpen(this.router.url, data?.['route']) || wasJustSaid(data?.['route'])));
        if (this.waiting().length > mostAlone) await this.uncovered();
        const waiting = this.waiting();
        const next = waiting.length > mostAlone ? waiting : waiting.slice(0, 1);
        if (next.length === 0) return;
        for (const { id } of next) this.shown.add(id);
        await (next.length > 1 ? this.showTogether(next) : this.show(next[0]!)).catch((error: unknown) => console.warn(error));
      }
    } finally {
      this.isShowing = false;
    }
  }

  private forget(read: readonly Arrived[]): void {
    const inbox = this.inbox();
    for (const { id } of read) {
      this.shown.add(id);
      // Without a connection they come once more when the app is opened again
      void inbox
        ?.doc(id)
        .delete()
        .catch((error: unknown) => console.warn(error));
    }
  }

  /** Nobody is taken out of what they are doing. */
  private async uncovered(): Promise<void> {
    for (let top = await this.overlays.topModal(); top; top = await this.overlays.topModal()) await top.onDidDismiss();
  }

  private async showTogether(messages: readonly Arrived[]): Promise<void> {
    const sheet = { breakpoints: [0, 1], initialBreakpoint: 1 };
    const { data: opened } = await this.overlays.openModal<ArrivedModal, Arrived>(ArrivedModal, { messages }, sheet);
    // Who follows one hasn't read the others: they come again with the next start
    this.forget(opened ? [opened] : messages);
    if (opened) await this.push.follow(opened.data);
  }

  private async show(message: Arrived): Promise<void> {
    const { title, text, data, time } = message;
    const isPast = Date.now() - Number(time) > minute;
    // A running sequence may have its button there
    const isTaken = document.querySelector<HTMLIonToastElement>('ion-toast.stays')?.position === 'bottom';
    const toast = await this.overlays.toast({
      header: title,
      message: isPast ? `${text}\n${this.date(time)}` : text,
      position: isTaken ? 'top' : 'bottom',
      cssClass: 'message',
      duration: 8000,
      swipeGesture: 'vertical',
      buttons: [
        ...(data?.['route'] ? [{ icon: 'chevron-forward', role: 'open', htmlAttributes: { 'aria-label': 'Open' } }] : []),
        { icon: 'close', role: 'cancel', htmlAttributes: { 'aria-label': 'Close' } },
      ],
    });
    toast.addEventListener('click', () => void toast.dismiss(undefined, 'open'));
    const shownAt = Date.now();
    const moves = this.router.events.pipe(filter((event) => event instanceof NavigationEnd)).subscribe(() => {
      setTimeout(() => void toast.dismiss(), shownAt + readingTime - Date.now());
    });
    const { role } = await toast.onDidDismiss();
    moves.unsubscribe();
    // A note of the app may have taken its place, or somebody has left the app
    const isRead = ['open', 'cancel', 'gesture'].includes(role!) || (!document.hidden && Date.now() - shownAt >= readingTime);
    if (isRead) this.forget([message]);
    else this.shown.delete(message.id);
    if (role === 'open') await this.push.follow(data);
  }
}

/** Resolves when somebody may see the app. */
async function inSight(): Promise<void> {
  while (document.hidden) await new Promise((done) => document.addEventListener('visibilitychange', done, { once: true }));
}
