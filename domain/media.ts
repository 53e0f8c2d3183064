import { newId } from './documents.ts';

/** Media library of the staff. `media/{id}` is one file. */
export interface MediaRecord {
  id: string;
  /** "image", "video", "audio" or "file". Whole folders bring other kinds, which are listed nowhere. */
  type: string;
  fileExtension: string | null;
  url: string;
  uploadDate: Date;
  title: string;
  /** The folder's name. Folders are nothing else. */
  group: string | null;
  tags: string[];
  onlyGroups: null;
  file?: null;
  accept?: string;
}

export const newMedia = (own: Partial<MediaRecord> = {}): MediaRecord => ({
  id: newId(),
  type: 'image',
  fileExtension: 'png',
  url: '',
  uploadDate: new Date(),
  title: '',
  group: null,
  tags: [],
  onlyGroups: null,
  ...own,
});
