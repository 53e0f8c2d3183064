/*
 * Loads a window of a room's interactions and draws it as a chat or a feed. The signal part
 * describes the window and stored follows it live. One effect looks at what arrived and where the
 * person has scrolled, to fix, shrink or keep the window; another widens it when the spinner at
 * the older end comes into view. Both write to part, which makes the query run anew.
 */
import { Component, ElementRef, computed, effect, inject, input, signal, untracked, viewChild } from '@angular/core';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import type { EngagerRecord } from '#domain/engagements';
import type { InteractionRecord, InteractorConfigRecord } from '#domain/rooms';
import { live } from '../core/live';
import { keepPlace } from '../kit/chat/keep-place';
import { withSending } from '../kit/chat/with-sending';
import { EmptyComponent } from '../kit/empty.component';
import { DATABASE } from '../platform/hosts';
import { FacebookChatComponent } from './widgets/facebook-chat.component';
import { FacebookFeedComponent } from './widgets/facebook-feed.component';
import { type ShownMessage, chatOf } from './message';

const page = 20;
/** With more than these, whoever is back at the newest message lets go of the others. */
const most = 100;

/**
 * What is said in a room: the newest messages, and older ones once somebody scrolls there. Whoever has left the newest
 * ones keeps all from the first that they see.
 */
@Component({
  selector: 'app-room-messages',
  imports: [EmptyComponent, FacebookChatComponent, FacebookFeedComponent, IonSpinner],
  template: `
    @if (isChat() && goesOn()) {
      <div #older class="older"><ion-spinner aria-label="Loading" /></div>
    }
    @if (!messages().length) {
      <app-empty [of]="stored" icon="chatbubbles-outline" heading="None" />
    } @else if (config().displayItem === 'chat-facebook') {
      <app-facebook-chat [messages]="messages()" [engager]="engager()" />
    } @else if (config().displayItem === 'feed-facebook') {
      <app-facebook-feed [messages]="messages()" [engager]="engager()" />
    }
    @if (!isChat() && goesOn()) {
      <div #older class="older"><ion-spinner aria-label="Loading" /></div>
    }
  `,
  styles: `
    :host {
      display: block;
    }
    .older {
      display: flex;
      justify-content: center;
      padding: var(--space-12);
    }
  `,
})
export class RoomMessagesComponent {
  private readonly database = inject(DATABASE);

  readonly room = input.required<string>();
  readonly config = input.required<InteractorConfigRecord>();
  readonly engager = input<EngagerRecord | null>();

  protected readonly isChat = computed(() => this.config().displayOrder === 'chat');
  /**
   * New messages appear at the bottom of a chat and at the top of a feed, so this is the end that
   * counts as the newest.
   */
  private readonly place = keepPlace(() => (this.isChat() ? 'bottom' : 'top'));
  /** So many of the newest, or all from one on. */
  private readonly part = signal<{ newest: number } | { from: InteractionRecord }>({ newest: page });
  /**
   * True once a query got fewer messages than it asked for, which means that nothing older is
   * left.
   */
  private readonly isWhole = signal(false);

  /**
   * Both forms of the query run by ascending time, so stored()[0] is the oldest one loaded. The
   * effect below relies on that.
   */
  protected readonly stored = live(() => {
    const all = this.database.collection<InteractionRecord>('interactions').where('interactorId', '==', this.room()).orderBy('time');
    const part = this.part();
    return 'from' in part ? all.startAt(part.from) : all.limitToLast(part.newest);
  }, []);
  private readonly all = withSending(() => chatOf(this.room()), this.stored, this.place);
  /**
   * toReversed() gives a copy, so the array that other signals hold keeps its order.
   */
  protected readonly messages = computed(() => {
    const all: ShownMessage[] = this.all();
    return this.isChat() ? all : all.toReversed();
  });
  protected readonly goesOn = computed(() => this.stored().length > 0 && !this.isWhole());
  private readonly older = viewChild<ElementRef<HTMLElement>>('older');

  constructor() {
    effect(() => {
      const stored = this.stored();
      // While a query loads, the length says nothing about whether older messages exist, and
      // without messages there is no first one to start from.
      if (this.stored.loading() || !stored.length) return;
      const atNewest = this.place.atNewest();
      // Read untracked, as this effect sets part itself and should run for new messages or a
      // changed place, not for its own writes.
      const part = untracked(this.part);
      if ('newest' in part) {
        // With 13 messages for 20 asked, the room is whole. With exactly 20 it isn't known yet, so
        // the spinner stays and the next, larger query decides.
        this.isWhole.set(stored.length < part.newest);
        // A window of the newest 20 would drop its oldest message whenever one arrives, and the
        // text would move under the reader. Starting from a fixed message lets it grow instead.
        if (!atNewest) this.part.set({ from: stored[0]! });
      } else if (atNewest && stored.length > most) this.part.set({ newest: page });
    });
    effect((onCleanup) => {
      const older = this.older()?.nativeElement;
      // Without an observer during loading, one widening ends before the next begins. When loading
      // ends the effect runs again, and a new observer reports at once if the spinner is still in
      // view.
      if (!older || this.stored.loading()) return;
      const observer = new IntersectionObserver(([entry]) => {
        // The longer somebody scrolls, the more come at once
        if (entry?.isIntersecting) this.part.set({ newest: page + Math.ceil(1.5 * this.stored().length) });
      });
      observer.observe(older);
      onCleanup(() => observer.disconnect());
    });
  }
}
