/** Records in the maker's database: lessons, releases, announcements, chat and charges. */

/** `lessonTypes/{id}` */
export interface LessonTypeRecord {
  id: string;
  inApp: boolean;
}

/** `lessons/{id}`: a short film about a part of the app. */
export interface LessonRecord {
  id: string;
  lessonTypeId: string;
  /** The place within its type. */
  index: number;
  title: string;
  videoUrl?: string | null;
  /** Help sheets lead to the lessons with their tag. */
  tags?: string[];
  folder?: string | null;
}

/** `releases/{id}` */
export interface ReleaseRecord {
  id: string;
  version: string;
  releaseDate: Date;
  releaseNotes: string;
  staffVideo?: string | null;
  /** Whether those who were on the staff when it came know that there is something new. */
  isTold?: boolean;
}

/** `announcements/{id}` */
export interface AnnouncementRecord {
  id: string;
  /** The id of its release. */
  versionId: string;
  version: string;
  name: string;
  announcementNotes: string;
  announcementVideo?: string | null;
}

/** `users/{appId}/messages/{id}`: what the staff of a business and the maker write to each other. */
export interface PlatformMessageRecord {
  type: 'text' | 'image' | 'video' | 'audio';
  /** The text, or the address of the file. */
  content: string;
  /** The app's id. */
  uid: string;
  name: string;
  profileImage: null;
  /** The backend's time, so that an answer stands below its question. */
  sentAt: Date;
  storeLid: string | null;
  /** Who of the staff wrote it; null for the maker. The backend knows. */
  userUid: string | null;
}

export const makerChat = (appId: string) => `users/${appId}/messages`;

/** Where staff read it. */
export const makerChatPage = '/staffSupport';

/** A charge of the maker, as its card service tells it. */
export interface PlatformCharge {
  id?: string;
  /** In seconds since 1970. */
  created: number;
  /** In cents. */
  amount: number;
  paid: boolean;
  payment_method_details?: { card?: { brand: string; last4: string } | null } | null;
  receipt_url?: string | null;
}

/** What stands in the lists of lessons, after a search for some letters, a folder and a tag. */
export function foundLessons<L extends Pick<LessonRecord, 'title' | 'folder' | 'tags'>>(
  lessons: readonly L[],
  { search, folder, tag }: { search: string; folder: string | null; tag: string | null },
): L[] {
  const wanted = search.toLowerCase();
  return lessons.filter(
    (lesson) =>
      [lesson.title, lesson.folder, lesson.tags?.join()].some((text) => text?.toLowerCase().includes(wanted)) &&
      (!folder || lesson.folder === folder) &&
      (!tag || !!lesson.tags?.includes(tag)),
  );
}

/** Of the releases, newest first, the one after this version, and all from it on. Of an unknown version everything counts. */
export function returnRelevantReleases<R extends Pick<ReleaseRecord, 'version'>>(releases: readonly R[], version: string): readonly R[] {
  const own = releases.findIndex((release) => release.version === version);
  return own > 0 ? releases.slice(own - 1) : releases;
}
