import { Service, computed, inject } from '@angular/core';
import type { MediaRecord } from '#domain/media';
import { live } from '../../core/live';
import { DATABASE } from '../../platform/hosts';

/** The media library that staff share. */
@Service()
export class MediaService {
  private readonly database = inject(DATABASE);
  private readonly stored = live(() => this.database.collection<MediaRecord>('media').orderBy('uploadDate', 'desc'));

  /** The newest first; undefined until the library has answered. */
  readonly media = computed(() => this.stored());
  /** The folder with the newest item comes first. */
  readonly folders = computed(() => [...new Set((this.media() ?? []).flatMap(({ group }) => group || []))]);

  add(record: Omit<MediaRecord, 'id' | 'uploadDate' | 'tags' | 'onlyGroups'>) {
    return this.database.collection('media').add({ ...record, uploadDate: new Date(), tags: [], onlyGroups: null });
  }
}
