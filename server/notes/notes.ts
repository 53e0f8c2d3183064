import type { Data } from '#domain/documents';
import { type NoteCollectionRecord, fullText, marksOfNote, notebooksPath, notesPath } from '#domain/notes';
import { textOf } from '#domain/encoding';
import { isOpenToGroups } from '#domain/visibility';
import type { Business, Documents } from '../business.ts';
import { find } from '../documents/find.ts';
import { groupsOf } from '../documents/groups-of.ts';
import { refuse } from '../documents/guards.ts';

const unmarked = (note: Data) => textOf({ ...note, ...Object.fromEntries(marksOfNote.map((mark) => [mark, null])) });

/** Members begin nothing in a notebook that is for others, as after their membership. What they have in it stays and goes on. */
export function refuseClosed(documents: Documents, uid: string, id: unknown) {
  const notebook = find(documents, notebooksPath, id) as NoteCollectionRecord | null;
  if (notebook && !isOpenToGroups(notebook, groupsOf(documents, uid)))
    refuse('This notebook is closed to you. What you wrote in it stays.');
}

/** Notes: members can't change what staff wrote, nor write as staff. The limit of a notebook counts for all their devices. */
export function addNotes({ documents }: Business) {
  documents.guard(`${notesPath('{uid}')}/{id}`, ({ before, after, params, trusted }) => {
    if (trusted) return;
    if ([before, after].some((note) => note?.['addedBy'] === 'staff')) {
      if (!before) refuse('Only staff may write this.');
      if (!after || unmarked(before) !== unmarked(after)) refuse('Only staff may change what they have written.');
    } else if (after && before?.['collection'] !== after['collection']) {
      refuseClosed(documents, params['uid']!, after['collection']);
      // All of a notebook may move into another
      if (!before) refuseBeyondLimit(params['uid']!, after['collection']);
    }
  });

  function refuseBeyondLimit(uid: string, id: unknown) {
    const notebook = find(documents, notebooksPath, id) as NoteCollectionRecord | null;
    if (!notebook?.limit) return;
    const same = { collection: id, addedBy: 'customer', ...(notebook.showArchived && { archived: false }) };
    const where = Object.entries(same).map(([field, value]) => ({ field, op: '==' as const, value }));
    const { length } = documents.query({ collection: notesPath(uid), where, order: [], limit: notebook.limit + 1 });
    if (length > notebook.limit) refuse(fullText(notebook));
  }
}
