import { Service, inject } from '@angular/core';
import { DocumentError } from '#domain/documents';
import { scaledSize } from '#domain/pictures';
import { uploadLimit } from '#domain/uploads';
import { AuthService } from '../../core/auth.service';
import { ThemeService } from '../../core/theme.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { environment } from '../../environment';
import { chooseFile, readDataUrl } from '../../platform/files/device-files';
import { FILES } from '../../platform/hosts';
import { isNative } from '../../platform/phone/device';
import { isSeenThrough, photoQuality } from './transparency';
import { uploadProgress } from './upload-progress';

/** Gets pictures and other files from the device into the hosted files. They travel as data URLs. */
@Service()
export class MediaUploadService {
  private readonly auth = inject(AuthService);
  private readonly feedback = inject(UiFeedbackService);
  private readonly files = inject(FILES);
  private readonly theme = inject(ThemeService);

  private readonly media = uploadProgress();
  private readonly otherFiles = uploadProgress();
  readonly uploadUnderway = this.media.underway;
  readonly uploadPercentage = this.media.percentage;
  readonly uploadUnderwayFile = this.otherFiles.underway;
  readonly uploadPercentageFile = this.otherFiles.percentage;

  /** One picture of this device, or for any other kind one video. Fails when there is none, after saying so. */
  async getMedia(kind: string, source: 'library' | 'camera' = 'library'): Promise<string> {
    const [accept, type] = kind === 'image' ? ['image/*', 'image/png'] : ['video/*', 'video/mp4'];
    try {
      const file = await chooseFile(accept, source);
      if (!file) throw new Error('Nothing was chosen.');
      // Phones record types that browsers refuse by name and play all the same
      return await readDataUrl(isNative() ? new Blob([file], { type }) : file);
    } catch (error) {
      console.warn(error);
      await this.feedback.presentToast('Could not get media from device', 1000);
      throw 'error';
    }
  }

  /** The picture no taller than allowed, as JPEG unless parts of it are transparent. */
  async resizeImage(picture: string, maxHeight: number): Promise<string> {
    const image = new Image();
    image.src = picture;
    await image.decode();
    const { width, height } = scaledSize({ width: image.naturalWidth, height: image.naturalHeight }, maxHeight);
    const canvas = Object.assign(document.createElement('canvas'), { width, height });
    canvas.getContext('2d')!.drawImage(image, 0, 0, width, height);
    return canvas.toDataURL(isSeenThrough(canvas, width, height) ? 'image/png' : 'image/jpeg', photoQuality);
  }

  /** The address of a stored picture, or a smaller copy of it where it is taller than allowed. */
  async noTaller(address: string, maxHeight: number): Promise<string> {
    const picture = await readDataUrl(await (await fetch(address)).blob());
    const image = Object.assign(new Image(), { src: picture });
    await image.decode();
    return image.naturalHeight > maxHeight ? this.resizeImage(picture, maxHeight) : address;
  }

  /** Gives the address of the stored file. */
  uploadMedia(data: string, path: string): Promise<string> {
    return this.media.follow((report) => this.files.upload(path, data, report));
  }

  uploadFile(data: Blob | string, path: string): Promise<string> {
    return this.otherFiles.follow((report) => this.files.upload(path, data, report));
  }

  /** The picture at the size at which this business keeps them, at most. */
  resizeToLimit = (picture: string) => this.resizeImage(picture, this.theme.returnMaxImageSize());

  /** Scales a picture down, if nothing else is said to the size at which this business keeps them, and uploads it. */
  async uploadPicture(picture: string, path: string, maxHeight = this.theme.returnMaxImageSize()): Promise<string> {
    return this.uploadMedia(await this.resizeImage(picture, maxHeight), path);
  }

  /** Says that an upload has failed, and why, as far as anybody knows. */
  async tellFailure(error: unknown, what = 'Media failed to upload.') {
    console.warn(error);
    const reason = error instanceof DocumentError ? error.message : '';
    await this.feedback.presentToast(`${what} ${reason}`.trim(), reason ? 5000 : 2000);
  }

  /** Whether the backend takes a file of this size from this person. */
  isSmallEnough = ({ size }: File) => size <= uploadLimit(this.auth.userObject()?.email, environment.uploadLimitExemptEmails);

  /** Whether a chosen file may be uploaded. Says why not. */
  async checkFile(file: File | null | undefined): Promise<boolean> {
    if (!file) await this.feedback.presentAlert('None', null, 'No file selected');
    else if (this.isSmallEnough(file)) return true;
    else await this.feedback.presentAlert('Note', null, 'Can’t upload: files have 50 MB at most');
    return false;
  }
}
