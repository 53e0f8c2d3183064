/*
 * Shows the images that it is given, each over the full width and numbered from 1 in its
 * alternative text. It loads nothing itself, and says so when there are none.
 */
import { Component, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { EmptyComponent } from '../../kit/empty.component';
import { ModalHeaderComponent } from '../../kit/modal-header.component';

/** A location's photos, one below the other. */
@Component({
  selector: 'app-location-images',
  imports: [EmptyComponent, IonContent, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Images" />
    <ion-content>
      <div class="page">
        @for (image of images(); track $index) {
          <img [src]="image" [alt]="'Image ' + ($index + 1)" />
        } @empty {
          <app-empty icon="images-outline" heading="No images yet" />
        }
      </div>
    </ion-content>
  `,
  styles: `
    img {
      display: block;
      width: 100%;
      margin-bottom: var(--space-12);
      border-radius: var(--card-radius);
    }
  `,
})
export class LocationImagesModal {
  /**
   * Set by whoever opens the modal, under this very name. The default keeps the loop working
   * without it.
   */
  readonly images = input<readonly string[]>([]);
}
