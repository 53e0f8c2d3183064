/*
 * Answers a question with the URL of a picture. A press leads either straight to one source, as
 * the settings of the field say, or to a choice among the sources that are permitted. Each source
 * ends in the media service, which gives back a URL or nothing, and only a URL reaches the
 * question. Meanwhile the signals of the upload service put a progress bar in place of the picture
 * and the button.
 */
import { Component, computed, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { isOn } from '#domain/forms/fields';
import { AuthService } from '../../core/auth.service';
import { MediaUploadService } from '../../kit/media/media-upload.service';
import { MemberMediaService } from '../../kit/media/member-media.service';
import { Overlays } from '../../platform/overlays/overlays.service';
import { isNative } from '../../platform/phone/device';
import { PictureComponent } from './picture.component';
import { Question, mediaName } from './question';

/** A picture out of the member's library, of the device or of its camera. The earlier one stays until the new one is there. */
@Component({
  selector: 'app-image-answer',
  imports: [IonButton, IonIcon, IonProgressBar, PictureComponent],
  template: `
    @if (uploads.uploadUnderway()) {
      <ion-progress-bar aria-label="Upload" [value]="uploads.uploadPercentage() / 100" />
    } @else if (question.item().value; as picture) {
      <app-picture [src]="$any(picture)" (replace)="getImage()" (remove)="question.answer(null)" />
    } @else {
      <ion-button fill="outline" (click)="getImage()">
        <ion-icon slot="start" [name]="native && isOn(question.item(), 'camera_default') ? 'camera' : 'image'" aria-hidden="true" />
        Add picture
      </ion-button>
    }
  `,
  styles: `
    ion-progress-bar {
      width: 8rem;
    }
  `,
})
export class ImageAnswerComponent {
  private readonly auth = inject(AuthService);
  private readonly library = inject(MemberMediaService);
  private readonly overlays = inject(Overlays);
  protected readonly question = inject(Question);
  protected readonly uploads = inject(MediaUploadService);
  protected readonly isOn = isOn;
  protected readonly native = isNative();

  /** What staff fill in for somebody yet to be named has none, as a guest's answers. */
  private readonly hasLibrary = computed(() => !!this.auth.uid() && this.question.uid() !== null);

  /**
   * The settings are phrased as prohibitions, so one that is missing or off leaves its source in
   * the list. In a browser, for a guest and with none of them on, Library and Camera drop out and
   * Device alone is left.
   */
  private readonly sources = computed(() => {
    const may = (setting: string) => !isOn(this.question.item(), setting);
    return [
      { text: 'Library', icon: 'folder', get: () => this.launchLibraryForImage(), shown: this.hasLibrary() && may('dont_show_library') },
      { text: 'Device', icon: 'image', get: () => this.fetchNewImage('library'), shown: may('dont_show_device') },
      { text: 'Camera', icon: 'camera', get: () => this.fetchNewImage('camera'), shown: this.native && may('dont_show_camera') },
    ].filter(({ shown }) => shown);
  });

  /**
   * The defaults are tried in a fixed order, camera, device, library, and the first that is on
   * wins without asking. A default library that isn't there for this person falls through to the
   * sources below.
   */
  protected async getImage() {
    const item = this.question.item();
    if (isOn(item, 'camera_default')) return this.fetchNewImage('camera');
    if (isOn(item, 'device_default')) return this.fetchNewImage('library');
    if (isOn(item, 'library_default') && this.hasLibrary()) return this.launchLibraryForImage();
    const sources = this.sources();
    // A choice of one would be a needless step, so a single source starts at once.
    if (sources.length === 1) return sources[0].get();
    await this.overlays.choose('Media', [
      ...sources.map(({ text, icon, get }) => ({ text, icon, handler: () => void get() })),
      { text: 'Cancel', icon: 'close', role: 'cancel' },
    ]);
  }

  /**
   * Chooses among pictures the member already has, so no name or uid goes along as it does for a
   * new one.
   */
  private async launchLibraryForImage() {
    const url = await this.library.choose();
    if (url) this.question.answer(url);
  }

  /**
   * Here "library" means the pictures on the device, the entry called Device above. The member's
   * own library goes through launchLibraryForImage.
   */
  private async fetchNewImage(source: 'camera' | 'library') {
    const url = await this.library.take(source, { name: mediaName(this.question), uid: this.question.uid() });
    // Nothing is answered without a URL, so a picture from before outlives a cancelled or failed
    // attempt.
    if (url) this.question.answer(url);
  }
}
