import { Service, inject } from '@angular/core';
import { newId } from '#domain/documents';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { chooseFile, readDataUrl } from '../../platform/files/device-files';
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

/** The signed-in member's own pictures and files. */
@Service()
export class MemberMediaService {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly uploads = inject(MediaUploadService);

  private collection = () => this.database.collection<UserMediaRecord>(`users/${this.auth.uid()}/media`);
  /** The newest first. */
  readonly media = live(() => (this.auth.uid() ? this.collection().orderBy('time', 'desc') : null), []);

  async addMedia(): Promise<void> {
    const { data, role } = await this.overlays.ask({
      header: 'Add Image',
      inputs: [{ name: 'name', label: 'name', placeholder: 'name' }],
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Select', role: 'select' },
      ],
    });
    if (role !== 'select') return;
    const typed = data?.values['name'] ?? '';
    const file = await chooseFile('image/*');
    if (!file)
      return isNative() ? this.feedback.presentToastWithOptions('No media selected.') : this.feedback.presentToast('No file selected', 200);
    if (file.size > mostBytes) return this.feedback.presentToast('cannot upload : 50mb file size limit applies', 2000);
    const problem = await this.overlays.busy(() => this.store(file, isNative() ? typed : typed.toLowerCase()));
    if (problem) await this.feedback.presentToastWithOptions(problem);
  }

  /** Says what went wrong, if anything did. */
  private async store(file: File, name: string): Promise<string | null> {
    let problem = 'Media failed to resize.';
    try {
      const picture = await this.uploads.resizeToLimit(await readDataUrl(file));
      problem = 'Media failed to upload.';
      const url = await this.uploads.uploadMedia(picture, `users/${this.auth.uid()}/media/${newId()}`);
      problem = 'Media failed to save.';
      await this.collection().add({ name, url, type: 'image', time: new Date() });
      return null;
    } catch (error) {
      console.error(error);
      return problem;
    }
  }

  rename = (id: string, name: string) => this.collection().doc(id).update({ name });
  delete = (id: string) => this.collection().doc(id).delete();
}
