import { newId } from './documents.ts';

/** Media library of the staff. `media/{id}` is one file. */
export interface MediaRecord {
  id: string;
  /** "image", "video", "audio" or "file". Whole folders bring other kinds: `mediaKind` says what they are listed as. */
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

export type MediaKind = 'image' | 'video' | 'audio' | 'file';

/** What can neither be seen nor heard is a document. */
export const mediaKind = ({ type }: Pick<MediaRecord, 'type'>): MediaKind =>
  ['image', 'video', 'audio'].includes(type) ? (type as MediaKind) : 'file';

/** "Timetable - pdf". */
export const documentName = ({ title, fileExtension }: Pick<MediaRecord, 'title' | 'fileExtension'>) =>
  [title, fileExtension].filter(Boolean).join(' - ');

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
