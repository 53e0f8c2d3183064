/*
 * Lists the messages in the order given, each as a card with the post above and the engager below
 * it. Cards are tracked by message id, so ids must be unique, and a card keeps its elements when
 * the list is replaced. A message that waits is inert: neither its post nor its engager can be
 * pressed or focused.
 */
import { Component, input } from '@angular/core';
import type { EngagerRecord } from '#domain/engagements';
import type { ShownMessage } from '../message';
import { FacebookFeedEngagerComponent } from './facebook-feed-engager.component';
import { FacebookFeedMessageComponent } from './facebook-feed-message.component';

/** The messages of a room as posts, with what others say to them. */
@Component({
  selector: 'app-facebook-feed',
  imports: [FacebookFeedEngagerComponent, FacebookFeedMessageComponent],
  template: `
    <div role="log" aria-label="Posts">
      @for (message of messages(); track message.id) {
        <article class="card" [class.waits]="message.waits" [inert]="message.waits">
          <app-facebook-feed-message [message]="message" />
          @if (engager(); as engager) {
            <app-facebook-feed-engager [message]="message" [engager]="engager" />
          }
        </article>
      }
    </div>
  `,
  styles: `
    :host {
      display: block;
    }
    article {
      margin-bottom: var(--space-16);
    }
  `,
})
export class FacebookFeedComponent {
  readonly messages = input.required<readonly ShownMessage[]>();
  /**
   * Shared by all the posts. While it is null or undefined, the posts stand without reactions and
   * buttons.
   */
  readonly engager = input<EngagerRecord | null>();
}
