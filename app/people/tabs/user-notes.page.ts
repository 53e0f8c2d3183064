/*
 * Lists a member's notes: first those by staff that belong to the notebook in the query, then the
 * member's own from any notebook. The notes are read live as a whole, and filtering, sorting and
 * the limit are applied here afterwards. The names and ids of notebooks come from a service, which
 * also serves to recognise notes whose notebook is gone.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { dateText } from '#domain/dates';
import { type CustomerNoteRecord, notesPath } from '#domain/notes';
import { live } from '../../core/live';
import { NoteCollectionsService } from '../../notes/note-collections.service';
import { DATABASE } from '../../platform/hosts';
import { memberOfPage } from '../member-of-page';
import { timeBadge } from '../../kit/relative-time';
import { type UserRow, UserTabComponent } from '../user-tab.component';

/**
 * Notes shown at first. It limits the rows and not the reading.
 */
const page = 50;

/** What staff wrote about a member in one notebook, then all that the member wrote. */
@Component({
  selector: 'app-user-notes',
  imports: [UserTabComponent],
  template: `
    <app-user-tab
      heading="Notes"
      none="Notes of this member appear here."
      [member]="member"
      [add]="add()"
      [of]="notes"
      [row]="row"
      [(limit)]="limit"
    >
      <ng-template let-note>
        @for (line of linesOf(note); track $index) {
          <p>{{ line }}</p>
        }
      </ng-template>
    </app-user-tab>
  `,
})
export class UserNotesPage {
  private readonly database = inject(DATABASE);
  private readonly notebooks = inject(NoteCollectionsService);
  protected readonly member = memberOfPage();

  /**
   * Null without `noteId` in the query, and the list then shows the staff notes that have no
   * notebook.
   */
  private readonly focusNoteBook = computed(() => this.member.query.get('noteId'));
  /** What staff write here goes into this notebook, unless they choose another. */
  protected readonly add = () => `${this.member.path}/add/note${this.focusNoteBook() ? `;cid=${this.focusNoteBook()}` : ''}`;

  private readonly stored = live(() => this.database.collection<CustomerNoteRecord>(notesPath(this.member.uid)), []);
  protected readonly limit = signal<number | undefined>(page);
  private readonly all = computed(() => {
    const notes = this.stored().filter(({ archived }) => !archived);
    // `toSorted` makes a copy and leaves the array as it is. A note without a time counts as 0 and
    // so goes to the end.
    const newestFirst = notes.toSorted((one, other) => Number(other.addedAt ?? 0) - Number(one.addedAt ?? 0));
    // While the notebooks are loading their set isn't complete, so `isLeft` waits for them.
    // Otherwise notes of existing notebooks would show up as left over for a moment.
    const [focus, notebooks] = [this.focusNoteBook(), new Set(this.notebooks.noteCollections().map(({ id }) => id))];
    // Those of a deleted notebook are with those that have none
    const isLeft = (collection: string | null) => !collection || (!this.notebooks.loading() && !notebooks.has(collection));
    const isHere = ({ collection }: CustomerNoteRecord) => (focus ? collection === focus : isLeft(collection));
    return [
      ...newestFirst.filter((note) => note.addedBy === 'staff' && isHere(note)),
      ...newestFirst.filter(({ addedBy }) => addedBy === 'customer'),
    ];
  });
  /**
   * Cuts after both groups are joined, so with 40 staff notes and a limit of 50 there is room for
   * 10 of the member's.
   */
  protected readonly notes = Object.assign(() => this.all().slice(0, this.limit()), {
    loading: this.stored.loading,
    error: this.stored.error,
  });

  /**
   * A staff note shows its text, or “none” if empty. For a member's note the text is left out.
   */
  protected readonly row = (note: CustomerNoteRecord): UserRow => ({
    heading: note.title || 'Note',
    line: note.addedBy === 'staff' ? note.note || 'none' : null,
    badges: note.addedBy === 'staff' ? [timeBadge(note.addedAt), ['staff', 'medium']] : [],
    mark: note.complete ? { icon: 'checkmark-circle', label: 'Complete' } : null,
    link: `${this.member.path}/edit/note?id=${note.id}`,
  });
  protected readonly linesOf = ({ addedBy, collection, addedAt, archivedAt }: CustomerNoteRecord) => {
    // False for a staff note or a value that isn't a date, and the filter below then drops the
    // line.
    const own = (what: string, time: unknown) => addedBy === 'customer' && time instanceof Date && `${what}: ${dateText(time)}`;
    return [
      collection && `Collection: ${this.notebooks.returnNoteCollection(collection)}`,
      own('Added', addedAt),
      own('Archived', archivedAt),
    ].filter(Boolean);
  };
}
