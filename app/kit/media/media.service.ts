import { Service, computed, inject } from '@angular/core';
import { newId } from '#domain/documents';
import type { MediaRecord } from '#domain/media';
import { live } from '../../core/live';
import { readDataUrl } from '../../platform/files/device-files';
import { DATABASE } from '../../platform/hosts';
import { isNative } from '../../platform/phone/device';
import { MediaUploadService } from './media-upload.service';

/** The media library that staff share. */
@Service()
export class MediaService {
  private readonly database = inject(DATABASE);
  private readonly uploads = inject(MediaUploadService);
  private readonly stored = live(() => this.database.collection<MediaRecord>('media').orderBy('uploadDate', 'desc'));

  /** The newest first; undefined until the library has answered. */
  readonly media = computed(() => this.stored());
  /** The folder with the newest item comes first. */
  readonly folders = computed(() => [...new Set((this.media() ?? []).flatMap(({ group }) => group || []))]);

  add(record: Omit<MediaRecord, 'id' | 'uploadDate' | 'tags' | 'onlyGroups'>) {
    return this.database.collection('media').add({ ...record, uploadDate: new Date(), tags: [], onlyGroups: null });
  }

  /** Uploads a file into the library, and gives its address. Phones take larger pictures than anybody needs. */
  async upload(file: File, described: Omit<Parameters<MediaService['add']>[0], 'url'>): Promise<string> {
    const read = await readDataUrl(file);
    const isLarge = isNative() && described.type === 'image';
    const data = isLarge ? await this.uploads.resizeToLimit(read) : read;
    // Whoever downloads a document gets it under its own name. A scaled picture may be of another type than its name says
    const name = isLarge ? file.name.replace(/\.\w+$/, '') : file.name;
    const url = await this.uploads.uploadMedia(data, `media/${newId()}/${name}`);
    await this.add({ ...described, url });
    return url;
  }
}
