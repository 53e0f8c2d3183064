/*
 * Lets a member choose a picture, uploads it and then points the user record to it.
 */
import { Service, inject } from '@angular/core';
import type { UserRecord } from '#domain/user-records';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { MediaUploadService } from '../kit/media/media-upload.service';
import { chooseFile, readDataUrl } from '../platform/files/device-files';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';

/** In pixels. */
const pictureHeight = 300;

/** Gives a member another picture, out of those on this device. */
@Service()
export class ProfilePictureService {
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly media = inject(MediaUploadService);
  private readonly overlays = inject(Overlays);

  async change(uid: string): Promise<void> {
    const file = await chooseFile('image/png,image/gif,image/jpeg');
    // Choosing nothing ends quietly, without a toast.
    if (!file) return;
    try {
      await this.overlays.busy(async () => {
        // The time in the path gives each change a new place instead of writing over the previous
        // picture.
        const photo = await this.media.uploadPicture(await readDataUrl(file), `users/${uid}/${Date.now()}`, pictureHeight);
        // Comes after the upload, so a failed upload leaves the old picture in the record.
        await this.database.doc<UserRecord>(`users/${uid}`).update({ photo });
      });
      await this.feedback.presentToast('Profile picture updated.', 2000);
    } catch (error) {
      // The member only reads a general message; the cause goes to the console.
      console.warn(error);
      await this.feedback.presentToast('An error occurred', 2000);
    }
  }
}
