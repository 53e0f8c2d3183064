/*
 * Draws the reactions to one post together with its review, comment and share buttons. The
 * message, the engager and a signal for being on screen go into engaging(), and the template reads
 * its texts from the object that comes back and sends each press to it. An IntersectionObserver
 * keeps that signal up to date until the component is destroyed.
 */
import { Component, DestroyRef, ElementRef, afterNextRender, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { EngagerRecord } from '#domain/engagements';
import type { ShownMessage } from '../message';
import { engaging } from './engaging';
import { ReactionsComponent } from './reactions.component';

/** What has been said to a post, and what can be said to it. */
@Component({
  selector: 'app-facebook-feed-engager',
  imports: [IonButton, IonIcon, ReactionsComponent],
  template: `
    <div class="counts">
      <app-reactions [reactions]="its.reactions()" (press)="its.react($event)" />
      <div class="notes">
        @if (engager().ratings) {
          <button type="button" (click)="its.comment()">Reviews</button>
        }
        @if (engager().comments || its.comments()) {
          <button type="button" (click)="its.comment()">{{ its.commentsText() }}</button>
        }
      </div>
    </div>
    <div class="buttons">
      @if (engager().comments) {
        <ion-button fill="outline" color="medium" (click)="its.comment()">
          <ion-icon slot="start" name="chatbox" aria-hidden="true" />Comment
        </ion-button>
      }
      @if (engager().share) {
        <ion-button fill="outline" color="medium" (click)="its.share()">
          <ion-icon slot="start" name="share-social" aria-hidden="true" />Share
        </ion-button>
      }
    </div>
  `,
  styles: `
    :host {
      display: block;
      margin-top: var(--space-12);
    }
    .counts {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: 0 var(--space-12);
    }
    app-reactions {
      flex: 1 0 auto;
    }
    .notes {
      display: flex;
      gap: var(--space-12);
    }
    button {
      min-height: 44px;
      background: none;
      color: var(--muted);
      font-size: var(--text-14);
    }
    .buttons {
      display: flex;
      gap: var(--space-8);
    }
    ion-button {
      flex: 0 1 50%;
    }
  `,
})
export class FacebookFeedEngagerComponent {
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  readonly message = input.required<ShownMessage>();
  readonly engager = input.required<EngagerRecord>();

  /**
   * Stays false until the observer first reports, so a post counts as out of sight at the start.
   */
  private readonly inSight = signal(false);
  /**
   * Takes the signals themselves and not their values: a required input read while the fields are
   * being set up would throw. inSight has to stand above this line, since fields are initialised
   * in order.
   */
  protected readonly its = engaging(this.message, this.engager, this.inSight);

  constructor() {
    const observer = new IntersectionObserver(([entry]) => this.inSight.set(!!entry?.isIntersecting));
    // Observing waits until the host has been rendered.
    afterNextRender(() => observer.observe(this.host));
    // Without this the observer could go on setting the signal of a destroyed component.
    inject(DestroyRef).onDestroy(() => observer.disconnect());
  }
}
