/*
 * Offers a new picture from the media selector, the phone or a file, and hands it to the parent
 * through modimage. Each way tries to fit the picture to mostHeight before the model is set, so
 * the parent's preview changes only when the result is there. The upload button calls procureImage
 * on a native platform and opens a file chooser in the browser. Deleting is only reported, by
 * remove, and the parent has to carry it out.
 */
import { Component, inject, input, model, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { MediaUploadService } from '../../kit/media/media-upload.service';
import { pickMedia } from '../../kit/media/pick-media';
import { chooseFile, readDataUrl } from '../../platform/files/device-files';
import { Overlays } from '../../platform/overlays/overlays.service';
import { isNative } from '../../platform/phone/device';

/** A new picture beside the present one. One that was made smaller for it is a data URL until the theme is saved. */
@Component({
  selector: 'app-image-editor',
  imports: [IonButton, IonIcon],
  template: `
    <div>
      <h2>Existing image</h2>
      @if (current()) {
        <img [src]="current()" alt="The present picture" />
        <ion-button expand="block" fill="outline" color="danger" (click)="remove.emit()">Delete image</ion-button>
      } @else {
        <p class="muted">None</p>
      }
    </div>
    <div>
      <h2>New image</h2>
      @if (modimage() !== (current() || null)) {
        <img [src]="modimage()" alt="The new picture" />
        <ion-button expand="block" fill="outline" color="medium" (click)="modimage.set(current() || null)">Discard changes</ion-button>
      } @else {
        <ion-button expand="block" fill="outline" (click)="launchMediaSelector('image')">
          <ion-icon slot="start" name="images-outline" aria-hidden="true" />Select image
        </ion-button>
        <ion-button expand="block" fill="outline" (click)="native ? procureImage() : browserGetImage()">
          <ion-icon slot="start" name="cloud-upload-outline" aria-hidden="true" />Upload image
        </ion-button>
      }
    </div>
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(200px, 1fr));
      gap: var(--space-24);
    }
    h2 {
      margin: 0 0 var(--space-8);
      font-size: var(--text-14);
    }
    /* Logos are often white, or see-through */
    img {
      display: block;
      max-width: 100%;
      max-height: 200px;
      padding: var(--space-8);
      border-radius: var(--picture-radius);
      background: repeating-conic-gradient(#d5dadd 0% 25%, #eef0f1 0% 50%) 0 0 / 16px 16px;
    }
  `,
})
export class ImageEditorComponent {
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly uploads = inject(MediaUploadService);
  protected readonly native = isNative();

  /**
   * Undefined, null and an empty string all mean no picture. The template turns them into null
   * before comparing with modimage, otherwise an unset picture would look like a change.
   */
  readonly current = input<string | null>();
  readonly mostHeight = input.required<number>();
  readonly modimage = model.required<string | null>();
  readonly remove = output();

  protected async launchMediaSelector(kind: 'image') {
    // An empty result ends the method and leaves modimage as it was.
    const url = await pickMedia(this.overlays, kind);
    if (!url) return;
    // The catch sits on the promise itself, so what busy waits for gives either the smaller
    // picture or the url as it was chosen.
    const small = this.uploads.noTaller(url, this.mostHeight()).catch((error: unknown) => {
      // One that stands on another server may not be read, and can be shown all the same
      console.warn(error);
      return url;
    });
    this.modimage.set(await this.overlays.busy(() => small));
  }

  protected async procureImage() {
    await this.take(async () => this.uploads.resizeImage(await this.uploads.getMedia('image'), this.mostHeight()));
  }

  protected async browserGetImage() {
    const file = await chooseFile('image/png,image/gif,image/jpeg');
    // No file means nothing to do, and no error is shown. Reading happens inside the callback, so
    // that a failure there reaches the catch in take.
    if (file) await this.take(async () => this.uploads.resizeImage(await readDataUrl(file), this.mostHeight()));
  }

  private async take(picture: () => Promise<string>) {
    try {
      // Set only once the picture is complete, so a failure keeps the earlier one and shows a
      // toast.
      this.modimage.set(await picture());
    } catch (error) {
      console.warn(error);
      await this.err();
    }
  }

  protected err() {
    return this.feedback.presentToast('An error occurred. Please try again.', 2000);
  }
}
