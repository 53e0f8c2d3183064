/*
 * Lists messages with the ways to react to them and delete them. Touch and mouse take different
 * paths to the same two methods: a long press or a button leads to react(), a swipe or a button to
 * delete(). Messages that still wait are inert, so neither path works on them until they are
 * stored. The sheet for reactions is a separate component that gets the message and the engager
 * when it opens.
 */
import { Component, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemOption } from '@ionic/angular/ion-item-option';
import { IonItemOptions } from '@ionic/angular/ion-item-options';
import { IonItemSliding } from '@ionic/angular/ion-item-sliding';
import type { EngagerRecord } from '#domain/engagements';
import { AuthService } from '../../core/auth.service';
import { LongPressDirective } from '../../kit/long-press.directive';
import { Overlays } from '../../platform/overlays/overlays.service';
import type { ShownMessage } from '../message';
import { deleteMessage } from './delete-message';
import { FacebookChatMessageComponent } from './facebook-chat-message.component';

/** The messages of a room as a chat. A long press on one opens what can be said to it; whoever has a mouse sees a button. */
@Component({
  selector: 'app-facebook-chat',
  imports: [FacebookChatMessageComponent, IonButton, IonIcon, IonItem, IonItemOption, IonItemOptions, IonItemSliding, LongPressDirective],
  template: `
    <div role="log" aria-label="Messages">
      @for (message of messages(); track message.id) {
        <ion-item-sliding
          #row
          [disabled]="hasMouse || !mayDelete(message)"
          [class.waits]="message.waits"
          [inert]="message.waits"
          appLongPress
          (press)="hold(message)"
        >
          <ion-item lines="none">
            <div class="line" [class.own]="isOwn(message)">
              <app-facebook-chat-message [message]="message" />
              <div class="actions">
                <ion-button fill="clear" color="medium" aria-label="React" (click)="react(message)">
                  <ion-icon slot="icon-only" name="happy-outline" aria-hidden="true" />
                </ion-button>
                @if (mayDelete(message)) {
                  <ion-button fill="clear" color="medium" aria-label="Delete message" (click)="delete(message)">
                    <ion-icon slot="icon-only" name="trash-outline" aria-hidden="true" />
                  </ion-button>
                }
              </div>
            </div>
          </ion-item>
          @if (mayDelete(message)) {
            <ion-item-options side="end">
              <ion-item-option aria-label="Delete" [color]="isOwn(message) ? 'light' : 'primary'" (click)="row.close(); delete(message)">
                <ion-icon slot="icon-only" name="trash" aria-hidden="true" />
              </ion-item-option>
            </ion-item-options>
          }
        </ion-item-sliding>
      }
    </div>
  `,
  styles: `
    :host {
      display: block;
    }
    ion-item-sliding {
      display: block;
      overflow: visible;
    }
    ion-item {
      --background: transparent;
      --padding-start: 0;
      --inner-padding-end: 0;
      --min-height: 0;
      overflow: visible;
    }
    .line {
      display: flex;
      align-items: center;
      width: 100%;
      padding-block: var(--space-4);
    }
    .line.own {
      flex-direction: row-reverse;
    }
    .actions {
      display: flex;
      margin-block: -8px;
      opacity: 0;
    }
    .line:hover .actions,
    .actions:focus-within {
      opacity: 1;
    }
    /* A mouse marks what is to be copied */
    @media (hover: hover) {
      app-facebook-chat-message {
        user-select: text;
      }
    }
    /* A thumb swipes and holds instead. Those who hear the page find them all the same */
    @media (hover: none) {
      .actions {
        position: absolute;
        clip-path: inset(50%);
      }
    }
  `,
})
export class FacebookChatComponent {
  private readonly auth = inject(AuthService);
  private readonly overlays = inject(Overlays);

  readonly messages = input.required<readonly ShownMessage[]>();
  readonly engager = input<EngagerRecord | null>();

  /**
   * Read once, when the component is made. It asks the same question as the media queries in the
   * styles, so swiping is off where the buttons appear on hover.
   */
  protected readonly hasMouse = matchMedia('(hover: hover)').matches;
  /**
   * Called in a field because deleteMessage() injects its services at that moment. What stays here
   * is the function that asks and deletes.
   */
  protected readonly delete = deleteMessage();
  protected isOwn = ({ senderUid }: ShownMessage) => senderUid === this.auth.uid();
  /**
   * Own messages can be deleted, and those of others by whoever enters the controls. The template
   * uses it for the swipe, for the button and for the options behind the row, so the three agree.
   */
  protected mayDelete = (message: ShownMessage) => this.isOwn(message) || this.auth.entersControls();

  /** Whoever marks a text with a mouse holds it for long, too. */
  protected hold(message: ShownMessage) {
    // A long press that leaves text selected was meant for marking, so the sheet stays closed. An
    // empty selection gives '', which counts as none.
    if (!getSelection()?.toString()) void this.react(message);
  }

  protected async react(message: ShownMessage) {
    // Imported on demand, so the sheet's code is loaded at the first reaction and not with the
    // chat.
    const { ReactionSheet } = await import('./reaction.sheet');
    await this.overlays.openModal(
      ReactionSheet,
      { message, engager: this.engager() ?? null },
      { breakpoints: [0, 0.3, 1], initialBreakpoint: 0.3 },
    );
  }
}
