/*
 * Lets somebody choose a logo, or take the app's icon as one, and shows it in two samples before
 * it is saved. The choice waits in `modimage` until `take` stores it for both the header bars and
 * the sign-in page, whereas a new icon is stored at once. Both go through `store`, which puts the
 * pictures into the theme, saves them and takes them back out if that fails.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import { lookSaver } from '../core/look-saver';
import { ThemeService } from '../core/theme.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { ListRowComponent } from '../kit/list-row.component';
import { MediaUploadService } from '../kit/media/media-upload.service';
import { chooseFile, readDataUrl } from '../platform/files/device-files';
import { Overlays } from '../platform/overlays/overlays.service';
import { ThemeSampleComponent } from '../theme/variables/theme-sample.component';
import type { StepBody } from './step';

/** In pixels. */
const mostHeight = 700;

/** A picture for the header bars and the sign-in page, or the app's icon until there is one. */
@Component({
  selector: 'app-logo-step',
  imports: [IonButton, IonIcon, IonList, ListRowComponent, ThemeSampleComponent],
  template: `
    <ion-list>
      <app-list-row opens icon="cloud-upload" heading="Select custom logo" (press)="browserGetImage()" />
      <app-list-row opens [icon]="icon() ? null : 'link'" [image]="icon()" heading="Use icon for now" (press)="setWizardLogoToIcon()">
        @if (icon()) {
          <ion-button actions fill="clear" aria-label="Change icon" (click)="browserGetIconImage()">
            <ion-icon slot="icon-only" name="folder" aria-hidden="true" />
          </ion-button>
        }
      </app-list-row>
    </ion-list>
    <app-theme-sample [variables]="theme.defaults()" [images]="shown()" variable="navbarlogo" groupId="brand" />
    <app-theme-sample [variables]="theme.defaults()" [images]="shown()" variable="signinlogo" groupId="signin" />
  `,
})
export class LogoStepComponent implements StepBody {
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly save = lookSaver();
  private readonly uploads = inject(MediaUploadService);
  protected readonly theme = inject(ThemeService);
  readonly id = 'log';

  /**
   * The chosen logo while it isn't saved; null when there is no choice to save.
   */
  private readonly modimage = signal<string | null>(null);
  protected readonly icon = computed(() => this.theme.images().inappicon);
  protected readonly shown = computed(() => {
    // Both logos are taken out and put back with the choice before the stored one, so the samples
    // change while the theme itself stays as it is.
    const { navbarlogo, signinlogo, ...images } = this.theme.images();
    return { ...images, navbarlogo: this.modimage() ?? navbarlogo, signinlogo: this.modimage() ?? signinlogo };
  });
  /**
   * Follows the choice: only a waiting picture makes it "Save".
   */
  readonly cta = computed(() => (this.modimage() ? 'Save' : 'Skip'));

  protected async browserGetImage() {
    const picture = await this.picture();
    if (picture) this.modimage.set(picture);
  }

  /** An app that has no icon yet gets one first. */
  protected async setWizardLogoToIcon() {
    if (!this.icon()) await this.browserGetIconImage();
    // Read again after the wait, as the icon may have just been stored. If none was chosen or
    // saving it failed, this is null and there is nothing to save.
    this.modimage.set(this.icon() || null);
  }

  /** The icon is the app's at once, whatever becomes of the logo. */
  protected async browserGetIconImage() {
    const inappicon = await this.picture();
    if (inappicon) await this.store({ inappicon });
  }

  async take(): Promise<boolean> {
    // Expects a choice to be waiting; it goes into both logos alike.
    const logo = this.modimage()!;
    const saved = await this.store({ navbarlogo: logo, signinlogo: logo });
    // Cleared only when saved, so after a failure the choice is still there for another try.
    if (saved) this.modimage.set(null);
    return saved;
  }

  private async store(pictures: Partial<ReturnType<ThemeService['images']>>): Promise<boolean> {
    // Has to come before saving: `pictures` is handed nothing, so the new pictures must be in the
    // theme by then. The other images are kept.
    this.theme.images.update((images) => ({ ...images, ...pictures }));
    const saved = await this.feedback.saved(this.overlays.busy(() => this.save.pictures()));
    // Takes back the update above, so the app doesn't go on showing pictures that weren't stored.
    if (!saved) this.theme.discardImageChanges();
    return saved;
  }

  private async picture(): Promise<string | null> {
    const file = await chooseFile('image/png,image/gif,image/jpeg');
    // Nothing chosen is no error: callers get null and change nothing, without a message.
    if (!file) return null;
    try {
      // The `await` matters: without it a failed resize would leave this method as a rejection,
      // past the catch below.
      return await this.uploads.resizeImage(await readDataUrl(file), mostHeight);
    } catch (error) {
      console.warn(error);
      await this.feedback.presentToast('This picture can’t be read. Please try another one.', 3000);
      // Null as for a cancelled choice, so callers need only one test. The toast has already told
      // why.
      return null;
    }
  }
}
