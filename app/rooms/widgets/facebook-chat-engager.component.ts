/*
 * Offers reactions and comments for one message, on two tabs. The counts and actions come from
 * engaging(), which follows the message's stored summary; this component picks the panel and
 * closes its sheet before a comment begins.
 */
import { Component, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import type { EngagerRecord } from '#domain/engagements';
import { TabStripComponent } from '../../kit/tab-strip.component';
import { Overlays } from '../../platform/overlays/overlays.service';
import type { ShownMessage } from '../message';
import { engaging } from './engaging';
import { ReactionsComponent } from './reactions.component';

/** What can be said to a message of a chat, in the sheet that lies over it. */
@Component({
  selector: 'app-facebook-chat-engager',
  imports: [IonButton, ReactionsComponent, TabStripComponent],
  template: `
    <app-tab-strip [tabs]="tabs" [(tab)]="segment" />
    @switch (segment()) {
      @case ('emoji') {
        <app-reactions [reactions]="its.reactions()" (press)="its.react($event)" />
      }
      @case ('comments') {
        <ion-button fill="outline" (click)="comment()">{{ its.commentsText() }}</ion-button>
      }
    }
  `,
  styles: `
    app-reactions,
    ion-button {
      margin: var(--space-16);
    }
  `,
})
export class FacebookChatEngagerComponent {
  private readonly overlays = inject(Overlays);

  readonly message = input.required<ShownMessage>();
  readonly engager = input.required<EngagerRecord>();

  protected readonly tabs = [
    { value: 'emoji', label: 'Emoji' },
    { value: 'comments', label: 'Comments' },
  ];
  /**
   * With undefined neither case of the switch matches, so no panel shows until a tab is set.
   */
  protected readonly segment = signal<string | undefined>(undefined);
  /**
   * Gets the input signals themselves, not their values: reading a required input while the
   * component is being constructed throws.
   */
  protected readonly its = engaging(this.message, this.engager);

  /** One sheet makes room for the next. */
  async comment() {
    // Awaited, so that the sheet is closed before commenting starts.
    await this.overlays.closeModal();
    await this.its.comment();
  }
}
