/** Finished runs of a sequence, and statistics about them. */

import type { CustomerNoteRecord } from './notes.ts';
import type { SequenceCompletionRecord, SequenceRecord } from './sequences.ts';

const minute = 60_000;

/** What a note adds to a completion, or takes from it. */
export const noted = (note: CustomerNoteRecord | null) => ({
  associatedNote: note,
  noteId: note?.id ?? null,
  noteCollectionId: note?.collection ?? null,
});

export const newCompletion = (id: string, sequence: SequenceRecord, start: Date, end: Date): SequenceCompletionRecord => ({
  sequence,
  start,
  end,
  project: null,
  note: null,
  id,
  sequenceGroupId: sequence.groupId,
  sequenceId: sequence.id!,
  ...noted(null),
});

/** The same run at another time: its intervals share the minutes evenly. */
export function retimed(completion: SequenceCompletionRecord, start: Date, minutes: number): SequenceCompletionRecord {
  const { intervals } = completion.sequence;
  const after = (parts: number) => new Date(start.getTime() + (minutes * minute * parts) / (intervals.length || 1));
  return {
    ...completion,
    start,
    end: new Date(start.getTime() + minutes * minute),
    sequence: {
      ...completion.sequence,
      intervals: intervals.map((interval, place) => ({ ...interval, complete: true, completeTime: after(place + 1) })),
    },
  };
}

type Span = Pick<SequenceCompletionRecord, 'start' | 'end'>;

/** None where another system has told only one of the two. */
export const exactMinutes = ({ start, end }: Partial<Span>) => (start && end ? (end.getTime() - start.getTime()) / minute : 0);
export const wholeMinutes = (span: Span) => Math.round(exactMinutes(span));

/** What an event in a calendar is called. */
export const completionTitle = ({ sequence, associatedNote }: SequenceCompletionRecord) =>
  `${sequence.name ?? ''}${associatedNote ? ` (${associatedNote.title ?? ''})` : ''}`;

interface Sum {
  number: number;
  length: number;
}

/** How many runs there were and how long they took, in whole minutes: all of them, and for each note. */
export function completionFigures(completions: readonly SequenceCompletionRecord[]) {
  const sumOf = (some: readonly SequenceCompletionRecord[]): Sum => ({
    number: some.length,
    length: some.reduce((sum, completion) => sum + wholeMinutes(completion), 0),
  });
  const total = sumOf(completions);
  const share = (part: number, whole: number) => (whole ? `${Math.round((part / whole) * 100)}%` : '%');
  const row = (some: readonly SequenceCompletionRecord[]) => {
    const sum = sumOf(some);
    return { ...sum, numberShare: share(sum.number, total.number), lengthShare: share(sum.length, total.length) };
  };
  const ids = new Set(completions.flatMap(({ associatedNote, noteId }) => (associatedNote ? [noteId] : [])));
  const notes = [...ids].map((id) => {
    const some = completions.filter(({ associatedNote, noteId }) => associatedNote && noteId === id);
    return { id, title: some[0]!.associatedNote!.title, ...row(some) };
  });
  const times = (of: 'start' | 'end') => completions.map((completion) => completion[of].getTime());
  return {
    start: new Date(Math.min(...times('start'))),
    end: new Date(Math.max(...times('end'))),
    total,
    notes,
    noNote: row(completions.filter(({ associatedNote }) => !associatedNote)),
  };
}
