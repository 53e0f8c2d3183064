/*
 * Lays out one item with a heading, projected content, an optional film and a button that toggles
 * whether it is complete. Everything hangs on the item's record: while there is none, the empty
 * state replaces the content and the footer is left out, so nothing can be marked complete before
 * it is there. A film that follows other content gets half the screen height, while one that comes
 * first gets nearly all of it.
 */
import { Component, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { EmptyComponent } from '../kit/empty.component';
import { StaffPageComponent } from '../kit/staff-page.component';
import type { MakersItem } from './makers-item';

/** The page of one lesson, release or announcement: what it says, its film, and a button for who is done with it. */
@Component({
  selector: 'app-item-page',
  imports: [EmptyComponent, IonButton, IonFooter, IonIcon, StaffPageComponent],
  template: `
    <app-staff-page badge="" [heading]="heading()" [backTo]="backTo()">
      @if (of().record()) {
        <ng-content />
        @if (film()) {
          <video controls playsinline preload="auto" [src]="film()"></video>
        }
      } @else {
        <app-empty icon="videocam-outline" heading="There is nothing here" [of]="of().record" />
      }
      @if (of().record()) {
        <ion-footer class="ion-no-border">
          <div class="foot">
            <ion-button
              expand="block"
              fill="outline"
              color="medium"
              [attr.aria-pressed]="of().isComplete()"
              (click)="of().toggleComplete()"
            >
              <ion-icon slot="start" [name]="of().isComplete() ? 'checkmark-circle' : 'radio-button-off'" aria-hidden="true" />
              {{ of().isComplete() ? 'Complete' : 'Done' }}
            </ion-button>
          </div>
        </ion-footer>
      }
    </app-staff-page>
  `,
  styles: `
    :host {
      display: contents;
    }
    /* All of it is in sight, with its controls */
    video {
      display: block;
      max-width: 100%;
      height: calc(100dvh - 230px);
      min-height: 300px;
      margin: var(--space-12) auto;
      border-radius: var(--card-radius);
      box-shadow: var(--shadow);
    }
    video:not(:first-child) {
      height: 50dvh;
    }
  `,
})
export class ItemPageComponent {
  readonly heading = input.required<string>();
  readonly backTo = input.required<string>();
  /**
   * The holder of the signals, not a bare record. The page reads record() and isComplete() from it
   * and calls toggleComplete() on it, so the state stays with the holder and the page keeps no
   * copy.
   */
  readonly of = input.required<MakersItem>();
  /**
   * Without an address, no video element is made.
   */
  readonly film = input<string | null>();
}
