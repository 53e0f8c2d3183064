/*
 * Shows a single message outside its room, drawn in the style its configuration asks for, with the
 * engager below if there is one. The message comes from the id in the route and the configuration
 * from the query, while the engager is known only once the configuration has arrived. All three go
 * through one helper that reads nothing for signed-out visitors. Until both message and
 * configuration are there, their joint loading and error state is shown instead.
 */
import { Component, computed, inject, input } from '@angular/core';
import type { EngagerRecord } from '#domain/engagements';
import type { InteractionRecord, InteractorConfigRecord } from '#domain/rooms';
import { pageQuery } from '../../core/address';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
import { GoneComponent } from '../../kit/page/gone.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { SignInComponent } from '../../kit/sign-in.component';
import { DATABASE } from '../../platform/hosts';
import { FacebookChatMessageComponent } from '../widgets/facebook-chat-message.component';
import { FacebookFeedEngagerComponent } from '../widgets/facebook-feed-engager.component';
import { FacebookFeedMessageComponent } from '../widgets/facebook-feed-message.component';

/** One message of a room on its own, with what others say to it. */
@Component({
  selector: 'app-shared-interactor',
  imports: [
    FacebookChatMessageComponent,
    FacebookFeedEngagerComponent,
    FacebookFeedMessageComponent,
    GoneComponent,
    MemberPageComponent,
    SignInComponent,
  ],
  template: `
    @let its = message();
    <app-member-page width="form" [named]="named()">
      @if (!auth.uid()) {
        <app-sign-in />
      } @else if (!its || !config()) {
        <app-gone [of]="waiting" icon="chatbubbles-outline" from="/interactor" />
      } @else {
        <article class="card">
          @if (config()!.displayItem === 'chat-facebook') {
            <app-facebook-chat-message [message]="its" />
          } @else if (config()!.displayItem === 'feed-facebook') {
            <app-facebook-feed-message [message]="its" />
          }
          @if (engager(); as engager) {
            <app-facebook-feed-engager [message]="its" [engager]="engager" />
          }
        </article>
      }
    </app-member-page>
  `,
})
export class SharedInteractorPage {
  protected readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  readonly itnid = input.required<string>();
  private readonly query = pageQuery();

  /**
   * Gives null without an id or without a signed-in member, so callers can pass on an id that
   * isn't known yet. Both are read again when the live value is recomputed, which starts the read
   * as soon as they exist.
   */
  private follow = <T>(collection: string, id: string | null | undefined) =>
    id && this.auth.uid() ? this.database.doc<T>(`${collection}/${id}`) : null;
  protected readonly message = live(() => this.follow<InteractionRecord>('interactions', this.itnid()), null);
  protected readonly config = live(
    () => this.follow<InteractorConfigRecord>('interactorConfigs', this.query.get('interactor-config')),
    null,
  );
  /**
   * The configuration's engagerId is undefined until the configuration has loaded, and stays so if
   * it names none. In both cases there is no read and the template leaves the engager out.
   */
  protected readonly engager = live(() => this.follow<EngagerRecord>('engagers', this.config()?.engagerId), null);

  /**
   * Joins two reads into the one shape that the placeholder takes. It counts as loading while
   * either is under way, so a message that arrives first doesn't make the page look as if
   * something had gone. If both fail, the message's error is the one shown.
   */
  protected readonly waiting = {
    loading: () => this.message.loading() || this.config.loading(),
    error: () => this.message.error() ?? this.config.error(),
  };
  protected readonly named = computed(() => {
    const its = this.auth.uid() ? this.config() : { displayInput: null };
    return its && { name: its.displayInput === 'fab-modal' ? 'Post' : 'Chat', icon: 'list' };
  });
}
