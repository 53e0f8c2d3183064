/*
 * Shows who sent a message, then its media in the order of mediaKinds, then its text, which passes
 * through the clean pipe before it becomes HTML. A kind without an address draws no player, and an
 * empty text draws no block. Whoever may delete the post also gets a button that hands the message
 * to the function from deleteMessage().
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { keptName } from '#domain/user-records';
import { AuthService } from '../../core/auth.service';
import { CleanPipe } from '../../core/clean.pipe';
import { type ShownMessage, mediaKinds } from '../message';
import { deleteMessage } from './delete-message';
import { PlayerComponent } from './player.component';

/** A message as a post. */
@Component({
  selector: 'app-facebook-feed-message',
  imports: [CleanPipe, IonButton, IonIcon, PlayerComponent],
  template: `
    @let its = message();
    <header>
      <img [src]="its.senderProfileImage || 'assets/person.svg'" alt="profileImage" loading="lazy" />
      <h3>{{ keptName(its.senderName) }}</h3>
      @if (mayDelete()) {
        <ion-button fill="clear" color="medium" aria-label="Delete the post" (click)="delete(its)">
          <ion-icon slot="icon-only" name="trash-outline" aria-hidden="true" />
        </ion-button>
      }
    </header>
    @for (kind of kinds; track kind) {
      @if (its[kind]; as address) {
        <app-player [kind]="kind" [src]="address" />
      }
    }
    @if (its.text) {
      <div class="written" [innerHTML]="its.text | clean"></div>
    }
  `,
  styles: `
    :host {
      display: block;
    }
    header {
      display: flex;
      align-items: center;
      gap: var(--space-12);
      min-height: 44px;
    }
    header img {
      width: 40px;
      height: 40px;
      border-radius: 50%;
      object-fit: cover;
    }
    h3 {
      flex: 1;
      min-width: 0;
      margin: 0;
      font-size: var(--text-16);
      font-weight: 600;
    }
    app-player,
    .written {
      margin-top: var(--space-12);
    }
    .written {
      /* Whatever members write there lies over nothing else */
      contain: content;
      overflow-wrap: anywhere;
      white-space: pre-line;
    }
  `,
})
export class FacebookFeedMessageComponent {
  /**
   * A template reaches only members of its class, so the imported function is made one here.
   */
  protected readonly keptName = keptName;
  private readonly auth = inject(AuthService);
  protected readonly kinds = mediaKinds;

  readonly message = input.required<ShownMessage>();
  /**
   * Called while the component is being built, so deleteMessage() may use inject(). What it
   * returns is called with the message on a press.
   */
  protected readonly delete = deleteMessage();
  /**
   * Decides only whether the button is drawn. Whoever enters the controls sees it on every post,
   * others where the sender is themselves: uid "a" matches senderUid "a" but not "b". The check
   * for a uid comes first so that a viewer without one can't match a message without a sender.
   */
  protected readonly mayDelete = computed(
    () => this.auth.entersControls() || (!!this.auth.uid() && this.message().senderUid === this.auth.uid()),
  );
}
