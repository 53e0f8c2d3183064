/** Notebooks: notes by members, or by staff about a member. */

import { features } from './collections.ts';
import { type VisibilityRule, openToAll } from './visibility.ts';

/** Who writes the notes of a notebook: members for themselves, or staff about a member. */
export type NoteSide = 'customer' | 'staff';

/** `users/{uid}/customerNotes/{id}`: a note that concerns this member, whoever wrote it. Lists ask for most of its fields. */
export interface CustomerNoteRecord {
  id: string | null;
  addedAt: Date;
  /** A day of its own, in notebooks with `showDate`. */
  date: Date | null;
  /** Position in notebooks that are sorted by hand. New notes hold the time, so they come last. */
  index: number;
  addedBy: NoteSide;
  note: string | null;
  imageUrls: string[];
  title: string | null;
  /** The notebook that holds it. */
  collection: string | null;
  complete: boolean;
  completedAt: Date | null;
  reviews: number;
  archived: boolean;
  archivedAt: Date | null;
}

export const newNote = (own: Partial<CustomerNoteRecord> = {}): CustomerNoteRecord => {
  const addedAt = new Date();
  return {
    addedAt,
    date: null,
    id: null,
    index: addedAt.getTime(),
    addedBy: 'customer',
    note: null,
    imageUrls: [],
    title: null,
    collection: null,
    complete: false,
    completedAt: null,
    reviews: 0,
    archived: false,
    archivedAt: null,
    ...own,
  };
};

export const notesPath = (uid: string) => `users/${uid}/customerNotes`;

/** What members may change in a note that staff wrote about them. */
export const marksOfNote: readonly (keyof CustomerNoteRecord)[] = ['index', 'complete', 'completedAt', 'reviews'];

export const notebooksPath = features.notebooks.items.path;

/** A notebook: how its notes are entered, listed, ordered and limited. */
export interface NoteCollectionRecord extends Omit<VisibilityRule, 'noneMessage'> {
  id: string | null;
  index: number;
  /** Whether staff write its notes. */
  staff: boolean;
  analysisUrls: string[];
  name: string | null;
  description: string | null;
  groupId: string | null;
  /** The word for one note, as "goal". */
  noteType: string | null;
  image: string | null;
  icon: string | null;
  orderBy: 'date' | 'addedAt' | 'index';
  limit: number | null;
  showTitle: boolean;
  showNote: boolean;
  showImages: boolean;
  showAddedTime: boolean;
  showReviews: boolean;
  /** Archived notes are listed apart. */
  showArchived: boolean;
  showComplete: boolean;
  showRecurringLink: boolean;
  showDate: boolean;
  dateSelector: string | null;
  dateDisplay: string | null;
  noneMessage: string | null;
  noneIcon: string | null;
  showAssociatedSequenceCompletionsLink: boolean;
}

export const newNotebook = (): NoteCollectionRecord => ({
  id: null,
  index: 0,
  staff: false,
  analysisUrls: [],
  name: null,
  description: null,
  groupId: null,
  noteType: null,
  image: null,
  icon: null,
  orderBy: 'date',
  limit: 15,
  showTitle: true,
  showNote: true,
  showImages: true,
  showAddedTime: true,
  showReviews: true,
  showArchived: true,
  showComplete: true,
  showRecurringLink: false,
  showDate: false,
  dateSelector: null,
  dateDisplay: null,
  noneMessage: null,
  noneIcon: null,
  availableAt: [],
  requiredGroups: [],
  restrictedGroups: [],
  platforms: [],
  authStates: [],
  restrictedMessage: null,
  restrictedRoute: null,
  showAssociatedSequenceCompletionsLink: false,
});

/** What people read when the notebook takes no more. */
export const fullText = ({ limit, noteType }: NoteCollectionRecord) => `You can only add ${limit} ${noteType || 'note'}s`;

/** `noteCollectionGroups/{id}` */
export const newNotebookCollection = () => ({
  id: null as string | null,
  index: 100,
  name: null as string | null,
  description: null as string | null,
  photo: null as string | null,
  icon: null as string | null,
  ...openToAll(),
});

export type NoteCollectionGroupRecord = ReturnType<typeof newNotebookCollection>;
