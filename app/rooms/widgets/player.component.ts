/*
 * Shows one address as an image, a film or a sound, depending on the kind it is given. Films and
 * sounds use the browser's own controls and load only their metadata beforehand, while an image is
 * a button that opens the larger preview.
 */
import { Component, inject, input } from '@angular/core';
import { MediaPreviewModal } from '../../kit/media/media-preview.modal';
import { Overlays } from '../../platform/overlays/overlays.service';
import type { MediaKind } from '../message';

/** A picture, film or sound in a room. The browser learns from the file itself what it is. */
@Component({
  selector: 'app-player',
  template: `
    @switch (kind()) {
      @case ('image') {
        <button type="button" aria-label="Show the image" (click)="show()"><img [src]="src()" alt="image" /></button>
      }
      @case ('video') {
        <video controls playsinline preload="metadata" [src]="src()"></video>
      }
      @case ('audio') {
        <audio controls preload="metadata" [src]="src()"></audio>
      }
    }
  `,
  styles: `
    :host {
      display: block;
      max-width: 100%;
    }
    button {
      display: block;
      padding: 0;
      background: none;
    }
    img,
    video {
      display: block;
      width: 200px;
      max-width: 100%;
      height: 300px;
      border-radius: var(--picture-radius);
      object-fit: cover;
    }
    video {
      background: #000;
      object-fit: contain;
    }
    audio {
      display: block;
      width: 100%;
      min-width: min(240px, 60vw);
    }
  `,
})
export class PlayerComponent {
  private readonly overlays = inject(Overlays);

  /**
   * Picks the element. The address isn't examined, so kind and src have to belong together.
   */
  readonly kind = input.required<MediaKind>();
  readonly src = input.required<string>();

  /**
   * Only the image case calls this, which is why the type is fixed. The address is read at the
   * press, so the preview opens what is shown at that moment.
   */
  protected show() {
    return this.overlays.openModal(MediaPreviewModal, { url: this.src(), type: 'image' });
  }
}
