/*
 * Puts the engager of a chat message into a sheet, under a header that bears the engager's name.
 * The header's comment button lies outside the engager widget and so reaches its comment() through
 * a view query. Without an engager the sheet shows the empty state and the header has neither name
 * nor button.
 */
import { Component, input, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { EngagerRecord } from '#domain/engagements';
import { EmptyComponent } from '../../kit/empty.component';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import type { ShownMessage } from '../message';
import { FacebookChatEngagerComponent } from './facebook-chat-engager.component';

/** Lies over a chat while somebody reacts to one of its messages. */
@Component({
  selector: 'app-reaction-sheet',
  imports: [EmptyComponent, FacebookChatEngagerComponent, IonButton, IonContent, IonIcon, ModalHeaderComponent],
  template: `
    <app-modal-header [heading]="engager()?.name ?? ''">
      @if (engager()) {
        <ion-button end aria-label="Comments" (click)="widget()?.comment()">
          <ion-icon slot="icon-only" name="chatbubbles" aria-hidden="true" />
        </ion-button>
      }
    </app-modal-header>
    <ion-content>
      @if (engager(); as engager) {
        <app-facebook-chat-engager [message]="message()" [engager]="engager" />
      } @else {
        <app-empty />
      }
    </ion-content>
  `,
})
export class ReactionSheet {
  readonly message = input.required<ShownMessage>();
  readonly engager = input<EngagerRecord | null>(null);
  /**
   * Undefined until the engager widget has been drawn, and again when the engager becomes null.
   * Hence the template calls it with a question mark, and a press at such a moment does nothing.
   */
  protected readonly widget = viewChild(FacebookChatEngagerComponent);
}
