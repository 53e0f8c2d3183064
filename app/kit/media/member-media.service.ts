import { Service, inject } from '@angular/core';
import { dayjs } from '#domain/dates';
import { newId } from '#domain/documents';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { chooseFile, nameOfFile, readDataUrl } from '../../platform/files/device-files';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { isNative } from '../../platform/phone/device';
import { MediaUploadService } from './media-upload.service';

/** `users/{uid}/media/{id}`: what a member has added, also with forms, notes and chats. */
export interface UserMediaRecord {
  id: string;
  name: string;
  url: string | null;
  type: 'image' | 'file' | 'video' | 'audio';
  time: Date;
}

/** No upload of a member may be larger, in bytes. */
const mostBytes = 50_000_000;

/** What a picture or file is called that was added somewhere in the app. */
export const namedNow = (place: string) => `${place}: ${dayjs().format('DD MM YYYY hh:mm:ss')}`;

/** The signed-in member's own pictures and files. */
@Service()
export class MemberMediaService {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly uploads = inject(MediaUploadService);

  private readonly collection = (uid = this.auth.uid()) => this.database.collection<UserMediaRecord>(`users/${uid}/media`);
  /** The newest first. */
  readonly media = live(() => (this.auth.uid() ? this.collection().orderBy('time', 'desc') : null), []);

  async addMedia(): Promise<void> {
    const file = await this.choosePicture();
    if (!file) return;
    const { data, role } = await this.overlays.ask({
      header: 'Add image',
      inputs: [{ name: 'name', label: 'name', placeholder: 'name', value: nameOfFile(file) }],
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Add', role: 'add' },
      ],
    });
    if (role !== 'add') return;
    const typed = data?.values['name'] ?? '';
    await this.store(file, { type: 'image', name: isNative() ? typed : typed.toLowerCase() });
  }

  /** A picture of this device that isn't too large. Null when there is none, after saying so. */
  async choosePicture(source?: 'library' | 'camera'): Promise<File | null> {
    const file = await chooseFile('image/*', source);
    if (file) return (await this.fits(file)) ? file : null;
    if (isNative()) await this.feedback.presentToastWithOptions('No media selected.');
    else await this.feedback.presentToast('No file selected', 200);
    return null;
  }

  /** Whether a file may be uploaded. Says so when it is too large. */
  async fits({ size }: File): Promise<boolean> {
    if (size <= mostBytes) return true;
    await this.feedback.presentToast('Can’t upload: files have 50 MB at most', 2000);
    return false;
  }

  /**
   * Uploads a file and adds it to the member's library. Returns its address, or null after telling about a failure. Staff can pass a
   * member's `uid`. While nobody is signed in, or the `uid` is null, the file is returned as a data URL. `inBackground` doesn't block the
   * screen.
   */
  async store(
    file: File,
    { type, name, uid, inBackground }: Pick<UserMediaRecord, 'type' | 'name'> & { uid?: string | null; inBackground?: boolean },
  ): Promise<string | null> {
    const owner = uid === undefined ? this.auth.uid() : uid;
    let url: string | null = null;
    let problem = 'Media failed to resize.';
    const upload = async () => {
      const picture = type === 'image' && (await this.uploads.resizeToLimit(await readDataUrl(file)));
      if (!owner) return void (url = picture || (await readDataUrl(file)));
      problem = 'Media failed to upload.';
      const path = `users/${owner}/media/${newId()}`;
      url = await (picture ? this.uploads.uploadMedia(picture, path) : this.uploads.uploadFile(file, path));
      problem = 'Media failed to save.';
      await this.collection(owner).add({ name, url, type, time: new Date() });
    };
    try {
      await (inBackground ? upload() : this.overlays.busy(upload));
    } catch (error) {
      await this.uploads.tellFailure(error, problem);
    }
    return url;
  }

  /** A picture that the member has already. */
  async choose(): Promise<string | null> {
    const { MediaSelector } = await import('./member-media-selector.modal');
    const { data, role } = await this.overlays.openModal<object, { url: string | null }>(MediaSelector, { type: 'image' });
    return role === 'add' ? (data?.url ?? null) : null;
  }

  /** A new one of this device or its camera, which joins the library. */
  async take(source: 'library' | 'camera', { name, uid }: { name: string; uid?: string | null }): Promise<string | null> {
    const file = await this.choosePicture(source);
    return file && this.store(file, { type: 'image', name, uid });
  }

  rename = (id: string, name: string) => this.collection().doc(id).update({ name });
  delete = (id: string) => this.collection().doc(id).delete();
}
