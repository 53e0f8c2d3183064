/*
 * Draws the media of one element as rows, in the order that tileLook lists them. The look decides
 * which kinds appear and how they are styled, while the addresses and sizes come from the element
 * itself. Clicks on the sound and film players stop there, so they don't reach the holder that
 * listens for a press.
 */
import { Component, computed, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { ContentPageRecord } from '#domain/content';
import type { CtaElement } from '#domain/cta-element';
import { tileLook } from '#domain/cta-format';
import { PictureDirective } from '../kit/picture.directive';

/** The picture, sound, film and icon of an element, one below the other. */
@Component({
  selector: 'app-content-cta-unit-multimedia',
  imports: [IonIcon, PictureDirective],
  template: `
    @for (media of look().media; track media.kind) {
      <div class="row" [style]="media.row">
        @switch (media.kind) {
          @case ('image') {
            <img
              appPicture
              alt=""
              loading="lazy"
              [src]="cta().image"
              [style]="look().styles.image"
              [style.flex]="look().styles.mediaColumn['flex']"
              [attr.width]="cta().imageWidth || 1080"
              [attr.height]="cta().imageHeight || 1080"
            />
          }
          @case ('audio') {
            <!-- Who plays it doesn't press the element -->
            <audio controls preload="none" [style]="look().styles.mediaColumn" (click)="$event.stopPropagation()">
              <source type="audio/mpeg" [src]="cta().audio" />
              Your browser does not support the audio element.
            </audio>
          }
          @case ('video') {
            <video
              controls
              playsinline
              preload="metadata"
              [src]="cta().video"
              [style]="look().styles.mediaColumn"
              (click)="$event.stopPropagation()"
            ></video>
          }
          @case ('icon') {
            <ion-icon [name]="cta().icon!" [style]="look().styles.icon" aria-hidden="true" />
          }
        }
      </div>
    }
  `,
  styles: `
    .row {
      display: flex;
    }
    img,
    audio,
    video {
      min-width: 0;
      width: 100%;
      height: auto;
    }
    img {
      object-fit: cover;
    }
    audio {
      height: 54px;
    }
  `,
})
export class ContentCtaUnitMultimediaComponent {
  /**
   * A picture whose width or height is missing or 0 gets 1080 for that side. With neither known,
   * the browser takes a square shape for it until the lazy picture has loaded.
   */
  readonly cta = input.required<CtaElement>();
  readonly content = input.required<ContentPageRecord>();

  /**
   * Rows are tracked by kind, so a kind should occur once in the media list. When the look is
   * computed again, a row of the same kind keeps its DOM element, and a player isn't built anew.
   */
  protected readonly look = computed(() => tileLook(this.cta(), this.content()));
}
