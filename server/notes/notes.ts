import type { Data } from '#domain/documents';
import { marksOfNote, notesPath } from '#domain/notes';
import { textOf } from '#domain/values';
import type { Business } from '../business.ts';
import { refuse } from '../documents/guards.ts';

const unmarked = (note: Data) => textOf({ ...note, ...Object.fromEntries(marksOfNote.map((mark) => [mark, null])) });

/** Notes about a member lie among their own. What staff wrote there stays as they wrote it, and nobody else writes as staff. */
export function addNotes({ documents }: Business) {
  documents.guard(`${notesPath('{uid}')}/{id}`, ({ before, after, trusted }) => {
    if (trusted || ![before, after].some((note) => note?.['addedBy'] === 'staff')) return;
    if (!before) refuse('Only staff may write this.');
    if (!after || unmarked(before) !== unmarked(after)) refuse('Only staff may change what they have written.');
  });
}
