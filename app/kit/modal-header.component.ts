/*
 * Draws the bar at the top of a modal and offers one of two ways to close it. Without `done`, a
 * cross at the start closes through `UnsavedWork`. With it, the cross is gone and a "Done" button
 * at the other end closes through `Overlays` directly. The bare attribute `done` counts as true
 * and also puts the class `worded` on the host, which gives the heading two lines. The class
 * `long` isn't set in here: it is for whoever places the header.
 */
import { Component, booleanAttribute, inject, input } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { UnsavedWork } from '../core/unsaved';
import { Overlays } from '../platform/overlays/overlays.service';

/** The top of every modal and sheet, with the way out of it. What is marked `start` stands beside that, `end` at the other side, other content below. */
@Component({
  selector: 'app-modal-header',
  imports: [IonBadge, IonButton, IonButtons, IonHeader, IonIcon, IonTitle, IonToolbar],
  host: { '[class.worded]': 'done()' },
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start">
          @if (!done()) {
            <ion-button aria-label="Close" (click)="work.closeModal()">
              <ion-icon slot="icon-only" name="close" aria-hidden="true" />
            </ion-button>
          }
          <ng-content select="[start]" />
        </ion-buttons>
        <ion-title>
          <span>{{ heading() }}</span>
          @if (badge()) {
            <ion-badge color="light">{{ badge() }}</ion-badge>
          }
        </ion-title>
        <ion-buttons slot="end">
          <ng-content select="[end]" />
          @if (done()) {
            <ion-button strong (click)="overlays.closeModal(undefined, 'done')">Done</ion-button>
          }
        </ion-buttons>
      </ion-toolbar>
      <ng-content />
    </ion-header>
  `,
  styles: `
    :host(:not(.long)) ion-badge {
      margin-inline-start: var(--space-8);
    }
    /* Beside a word, a question takes two lines */
    :host(.worded) ion-title {
      padding-inline: 4.75rem;
    }
    :host(.worded) span {
      display: -webkit-box;
      -webkit-box-orient: vertical;
      -webkit-line-clamp: 2;
      overflow: hidden;
      line-height: 1.2;
      white-space: normal;
    }
    /* Beside two buttons a long heading takes several lines */
    :host(.long) ion-title {
      padding-inline: 108px;
    }
    :host(.long) span {
      display: block;
      font-size: var(--text-12);
      line-height: 1.25;
      white-space: normal;
    }
  `,
})
export class ModalHeaderComponent {
  readonly heading = input.required<string>();
  /**
   * Without it, or with an empty text, no badge is drawn.
   */
  readonly badge = input<string>();
  /** Where every tap is stored at once, "Done" says so better than a cross. */
  readonly done = input(false, { transform: booleanAttribute });
  /**
   * Used by "Done" alone. Whoever opened the modal gets no data and the role "done".
   */
  protected readonly overlays = inject(Overlays);
  /**
   * Used by the cross alone, so a modal with `done` never closes through it from this header.
   */
  protected readonly work = inject(UnsavedWork);
}
