/*
 * Draws one message as a column of bubbles. Words get a bubble that also holds the image, if there
 * is one, and after it comes a bubble for each media kind for which the message has an address. A
 * message without text starts with its media.
 */
import { Component, computed, inject, input } from '@angular/core';
import { keptName } from '#domain/user-records';
import { AuthService } from '../../core/auth.service';
import { BubbleComponent } from '../../kit/chat/bubble.component';
import { type ShownMessage, mediaKinds } from '../message';
import { PlayerComponent } from './player.component';

/** A message as a bubble, one for its words and one for each thing that came with them. */
@Component({
  selector: 'app-facebook-chat-message',
  imports: [BubbleComponent, PlayerComponent],
  template: `
    @let its = message();
    @if (its.text) {
      <app-bubble [name]="keptName(its.senderName)" [picture]="its.senderProfileImage" [own]="own()">
        <div class="text">{{ its.text }}</div>
        @if (its.image) {
          <app-player kind="image" [src]="its.image" />
        }
      </app-bubble>
    }
    @for (kind of kinds; track kind) {
      @if (its[kind]; as address) {
        <app-bubble [name]="keptName(its.senderName)" [picture]="its.senderProfileImage" [own]="own()">
          <app-player [kind]="kind" [src]="address" />
        </app-bubble>
      }
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      align-items: flex-start;
      gap: var(--space-4);
      min-width: 0;
    }
    :host(.own) {
      align-items: flex-end;
    }
    .text {
      overflow-wrap: anywhere;
      white-space: pre-wrap;
    }
    app-player {
      margin-top: var(--space-8);
    }
  `,
  host: { '[class.own]': 'own()' },
})
export class FacebookChatMessageComponent {
  /**
   * Templates reach only members of their class, so the imported function is held here, as are the
   * media kinds below.
   */
  protected readonly keptName = keptName;
  private readonly auth = inject(AuthService);
  protected readonly kinds = mediaKinds;

  readonly message = input.required<ShownMessage>();
  /**
   * Used twice: it goes to the bubbles, and it sets the host's class, which moves the column to
   * the other side.
   */
  protected readonly own = computed(() => this.message().senderUid === this.auth.uid());
}
