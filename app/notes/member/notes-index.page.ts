/*
 * Shows one member's notes, from a single notebook or from all of them, page by page, and offers
 * what can be done with them. The address decides side, archive and notebook once, when the page
 * is created. The notebook then has to load first, because the query in all() takes its filters
 * and order from it; found cuts that query to the current limit, and the template, count, isFull
 * and options follow from the result. Single notes are changed through change or complete, whole
 * sets through changeAll, which reads its notes afresh instead of using the page in view.
 */
import { Component, computed, inject, linkedSignal } from '@angular/core';
import { Router } from '@angular/router';
import { dateText } from '#domain/dates';
import { increment } from '#domain/documents';
import { type CustomerNoteRecord, type NoteCollectionRecord, type NoteSide, fullText, notebooksPath, notesPath } from '#domain/notes';
import { pagePath } from '../../core/address';
import { AuthService } from '../../core/auth.service';
import { formattedDate } from '../../core/date-format';
import { live } from '../../core/live';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { EmptyComponent } from '../../kit/empty.component';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import type { Changes } from '../../platform/documents/database';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { noteCompletion } from '../completing';
import { NoteCollectionsService } from '../note-collections.service';

/** How many are read at a time where the notebook doesn't say it. */
const usualPage = 10;
/** How many can be written together. */
const mostTogether = 500;

/**
 * The orders a notebook may ask for, each with its direction. all() falls back to index for a
 * value that isn't a key here.
 */
const orders = { date: 'desc', addedAt: 'asc', index: 'asc' } as const;

/** A member's notes: those they have written, or those staff have written about them; of one notebook or all. */
@Component({
  selector: 'app-notes-index',
  imports: [EmptyComponent, MemberListComponent, MemberPageComponent, NavbarComponent],
  template: `
    <app-member-page [named]="name()">
      <app-navbar
        [defaultBack]="side === 'customer' ? 'mynotecollections' : 'notecollections'"
        optionIcon="settings"
        optionLabel="Options"
        [optionEmit]="options().length > 0"
        utilityIcon="add-circle"
        utilityLabel="Add"
        [utilityEmit]="canAdd()"
        (optionPress)="pressedHeading()"
        (utilityPress)="handleUtility()"
      />
      @if (notes()?.length) {
        <app-member-list [of]="notes" [row]="row" [(limit)]="limit" />
      } @else {
        <app-empty
          [of]="notes"
          [icon]="notebook()?.noneIcon || 'warning'"
          [heading]="none()"
          [button]="canAdd() ? 'Add' : undefined"
          (press)="handleUtility()"
        />
      }
    </app-member-page>
  `,
})
export class NotesIndexPage {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly notebooks = inject(NoteCollectionsService);
  private readonly overlays = inject(Overlays);
  private readonly complete = noteCompletion();
  private readonly router = inject(Router);

  private readonly address = pagePath();
  protected readonly side: NoteSide = this.address.segments[0] === 'mynotes' ? 'customer' : 'staff';
  /**
   * openArchive adds a third segment to the address of a notebook, as in /mynotes/abc/archived, so
   * the length alone tells the archive from the plain list with its one or two segments.
   */
  private readonly archive = this.address.segments.length === 3;
  private readonly cid = this.address.get('cid');

  protected readonly notebook = live(() => (this.cid ? this.database.doc<NoteCollectionRecord>(`${notebooksPath}/${this.cid}`) : null));
  protected readonly name = computed(() => {
    const its = this.notebook();
    if (its) return { name: its.name ?? '', description: its.description, icon: its.icon, image: its.image };
    return this.notebook.loading() ? null : { name: 'Notes' };
  });

  private readonly size = computed(() => this.notebook()?.limit || usualPage);
  protected readonly limit = linkedSignal(this.size);
  /** Notes of a notebook that staff have deleted are still there for whoever knows its address. */
  private readonly all = computed(() => {
    const uid = this.auth.uid();
    if (!uid || this.notebook.loading() || this.notebook.error()) return null;
    const its = this.notebook();
    let notes = this.database.collection<CustomerNoteRecord>(notesPath(uid)).where('addedBy', '==', this.side);
    // Without showArchived the list isn't split, and archived notes stay among the others.
    if (its?.showArchived) notes = notes.where('archived', '==', this.archive);
    if (this.cid) notes = notes.where('collection', '==', this.cid);
    if (this.archive) return notes.orderBy('archivedAt', 'desc');
    // A notebook ordered by date gives date descending, then addedAt descending for equal dates.
    // One with an unknown order is sorted by index. Without a notebook, order is null and only
    // addedAt counts, newest first.
    const order = its ? (its.orderBy in orders ? its.orderBy : 'index') : null;
    if (order) notes = notes.orderBy(order, orders[order]);
    // Most notes have no date of their own
    return order === 'addedAt' ? notes : notes.orderBy('addedAt', 'desc');
  });
  private readonly found = live(() => this.all()?.limit(this.limit()) ?? null);
  /**
   * A new function rather than found itself, whose loading and error would otherwise be
   * overwritten and then call themselves. The notebook's states have to be included because found
   * has no query to run until the notebook is there.
   */
  protected readonly notes = Object.assign(() => this.found(), {
    loading: () => this.notebook.loading() || this.found.loading(),
    error: () => this.notebook.error() ?? this.found.error(),
  });
  private readonly count = computed(() => this.found()?.length ?? 0);
  /**
   * A notebook's limit is both its page size and the most notes it takes: with a limit of 5, five
   * are read and the fifth makes it full. A missing limit or 0 never makes it full, though the
   * page size is then 10.
   */
  private readonly isFull = computed(() => !!this.notebook()?.limit && this.count() >= this.notebook()!.limit!);

  private readonly noteType = computed(() => this.notebook()?.noteType || 'note');
  protected readonly none = computed(() => {
    const its = this.notebook();
    if (this.archive) return `No archived ${this.noteType().toLowerCase()}s in ${its?.name?.toLowerCase() ?? 'this notebook'}.`;
    return its?.noneMessage || 'None';
  });

  /**
   * The heading falls from the title to the note's text and then to the note type. A note titled
   * Run with 3 reviews reads Run (3) where reviews are shown; the count goes with the title only.
   * Without a notebook, titles are shown, but the actions for reviews and completion are not.
   */
  protected readonly row = (note: CustomerNoteRecord): MemberRow => {
    const its = this.notebook();
    const count = its?.showReviews && note.reviews ? ` (${note.reviews})` : '';
    const titled = !its || its.showTitle;
    return {
      heading: (titled && note.title && `${note.title}${count}`) || note.note || this.noteType(),
      line: this.lineOf(note),
      ...(!this.archive && this.pictureOf(note)),
      note: note.reviews && !note.complete ? String(note.reviews) : null,
      mark: note.complete ? { icon: 'checkmark-circle', label: 'Complete' } : null,
      arrow: !note.complete,
      link: `/note/${this.auth.uid()}/edit?id=${note.id}`,
      actions: [
        ...(its?.showReviews && !note.archived
          ? [{ icon: 'add-circle-outline', label: 'Add review', press: () => this.change(note, { reviews: increment(1) }) }]
          : []),
        ...(its?.showComplete && !note.archived
          ? [
              {
                icon: note.complete ? 'remove-circle-outline' : 'checkmark-circle',
                label: note.complete ? 'Not complete' : 'Complete',
                press: () => this.complete(this.auth.uid()!, note.id!, !note.complete),
              },
            ]
          : []),
        ...(note.addedBy === 'customer'
          ? [
              {
                side: 'start' as const,
                icon: note.archived ? 'folder' : 'folder-open',
                label: note.archived ? 'Take out of the archive' : 'Archive',
                // archivedAt is set together with archived because the archive is sorted by it.
                // Taking a note out leaves the old time in place; lineOf shows it only for
                // archived notes, and archiving again replaces it.
                press: () => this.change(note, note.archived ? { archived: false } : { archived: true, archivedAt: new Date() }),
              },
            ]
          : []),
      ],
    };
  };

  private lineOf({ archived, archivedAt, addedAt, date }: CustomerNoteRecord): string | null {
    const its = this.notebook();
    const text = (time: Date | null) => time && (its?.dateDisplay ? formattedDate(time, its.dateDisplay) : dateText(time));
    if (archived) return this.archive && archivedAt ? `Archived: ${text(archivedAt)}` : null;
    if (its?.showDate) return text(date);
    return its?.showAddedTime ? text(addedAt) : null;
  }

  /**
   * The notebook's icon wins over pictures; after it come the note's first image and then the
   * notebook's. Null adds nothing when row spreads the result.
   */
  private pictureOf({ imageUrls }: CustomerNoteRecord): Pick<MemberRow, 'icon' | 'image'> | null {
    const { icon, image } = this.notebook() ?? {};
    if (icon) return { icon };
    const picture = imageUrls?.[0] || image;
    return picture ? { image: picture } : null;
  }

  private change({ id }: CustomerNoteRecord, changes: Changes): Promise<boolean> {
    return this.feedback.saved(this.database.doc(`${notesPath(this.auth.uid()!)}/${id}`).update(changes));
  }

  /**
   * True as well while the notebook is loading or has failed, as there is none to ask about then;
   * canAdd therefore checks both states itself.
   */
  private readonly isOpen = computed(() => !this.notebook() || this.notebooks.isOpen(this.notebook()!));
  /** Only staff write on the other side. */
  protected readonly canAdd = computed(
    () => this.side === 'customer' && !this.archive && this.isOpen() && !this.notes.loading() && !this.notes.error(),
  );

  protected async handleUtility(): Promise<void> {
    const its = this.notebook();
    if (this.isFull()) return this.feedback.presentAlert('Reached limit', null, fullText(its!));
    const add = () => this.router.navigateByUrl(`/note/${this.auth.uid()}/add${its ? `/${its.id}` : ''}`);
    if (!its?.showRecurringLink) return void (await add());
    await this.overlays.choose('Actions', [
      { text: 'Add', icon: 'add-circle', handler: () => void add() },
      { text: 'Recurrences', icon: 'repeat', handler: () => void this.router.navigateByUrl(`/myrecurringnotes/${its.id}`) },
      { text: 'Cancel', icon: 'close', role: 'cancel' },
    ]);
  }

  /** Among all notes, those of a notebook stay there, also while it is closed to this person. */
  private readonly everyLeft = async () => (await this.notebooks.left(this.side)?.get()) ?? [];
  /**
   * One note is enough to decide whether Move all is offered; the full set is read by moveLeft
   * once it is chosen.
   */
  private readonly oneLeft = live(() => (this.cid ? null : (this.notebooks.left(this.side)?.limit(1) ?? null)), []);
  private readonly movable = computed(() => (this.cid ? this.count() : this.oneLeft().length));

  /** What staff wrote stays where they put it. */
  private readonly mayMove = computed(() => !this.archive && (this.side === 'customer' || this.auth.entersControls()));

  protected readonly options = computed(() => {
    const its = this.notebook();
    const several = this.count() > 1;
    if (!several && !this.isFull() && !its?.showArchived && !its?.showRecurringLink) return [];
    return [
      { text: 'Archived', shown: its?.showArchived && !this.archive, run: () => this.openArchive() },
      { text: 'Analysis', shown: !!its?.analysisUrls?.length, run: () => this.feedback.analysisLaunch(its!.analysisUrls) },
      { text: 'Reorder', shown: its?.orderBy === 'index' && several && !this.archive, run: () => this.reorder() },
      { text: 'Move all', shown: this.mayMove() && this.movable() > 0, run: () => this.moveAll() },
      { text: 'Archive all', shown: this.mayMove() && its?.showArchived && several, run: () => this.archiveAll() },
    ].filter(({ shown }) => shown);
  });

  protected async pressedHeading(): Promise<void> {
    // Read once before asking, so the answer is looked up among the very buttons that were shown.
    // Each text doubles as the button's role and must therefore be unique; Cancel matches none,
    // and nothing runs.
    const options = this.options();
    const { role } = await this.overlays.ask({
      header: 'Options',
      message: 'Select utility options.',
      buttons: [...options.map(({ text }) => ({ text, role: text })), { text: 'Cancel', role: 'cancel' }],
    });
    await options.find(({ text }) => text === role)?.run();
  }

  private openArchive(): Promise<boolean> {
    return this.router.navigateByUrl(`/${this.address.segments.join('/')}/archived`);
  }

  /**
   * Reads all notes, not just the page in view: the modal numbers what it gets from 0, so ten out
   * of 25 would end up with numbers that the other 15 may hold too.
   */
  private reorder(): Promise<boolean> {
    const reorder = async () => {
      const { NotesIndexReorderPage } = await import('../notes-index-reorder.modal');
      const notes = await this.overlays.busy(() => this.everyNote());
      await this.overlays.openModal(NotesIndexReorderPage, { notes });
    };
    return this.feedback.saved(reorder());
  }

  /**
   * In a notebook that splits off its archive, all() leaves archived notes out, so they keep this
   * notebook.
   */
  private async moveAll(): Promise<void> {
    if (!this.cid) return this.moveLeft();
    const collection = await this.notebooks.choose(this.side);
    if (collection) await this.changeAll({ collection });
  }

  private async moveLeft(): Promise<void> {
    let count = 0;
    // Counted before asking so the message can name the number; a failed read or a count of 0 ends
    // the move without a question.
    const look = async () => (count = (await this.everyLeft()).length);
    if (!(await this.feedback.saved(this.overlays.busy(look))) || !count) return;
    const message = count === 1 ? '1 note has no notebook any more.' : `${count} notes have no notebook any more.`;
    const collection = await this.notebooks.choose(this.side, `${message} The others stay where they are.`);
    // everyLeft must be passed: the default, everyNote, would without a cid take this side's notes
    // from every notebook and move them all.
    if (collection) await this.changeAll({ collection }, this.everyLeft);
  }

  private async archiveAll(): Promise<void> {
    if (await this.overlays.confirm('Archive', 'Archive all notes?', 'Archive')) {
      await this.changeAll({ archived: true, archivedAt: new Date() });
    }
  }

  /** Also those that the list hasn't come to yet. */
  private everyNote = () => this.all()!.get();

  /**
   * Reads everything first and then writes slices one after another: 1,200 notes make commits of
   * 500, 500 and 200. Reading once matters because a moved or archived note may no longer fit the
   * query. If a later commit fails, the earlier ones stay stored.
   */
  private async changeAll(changes: Partial<CustomerNoteRecord>, read = this.everyNote): Promise<void> {
    const change = async () => {
      const notes = await read();
      for (let from = 0; from < notes.length; from += mostTogether) {
        const batch = this.database.batch();
        for (const { id } of notes.slice(from, from + mostTogether)) batch.update(`${notesPath(this.auth.uid()!)}/${id}`, changes);
        await batch.commit();
      }
    };
    await this.feedback.saved(this.overlays.busy(change));
  }
}
