/*
 * Runs one page in three modes: add, view and edit. The address tells whether a note is added, who
 * works on it and which note it is; the draft holds that note, and the form writes into it. The
 * note's collection leads to its notebook, whose settings decide the fields asked for and some of
 * the actions. Additions and edits are saved through store, while moving, reviewing and completing
 * an existing note write straight to its document.
 */
import { Component, computed, inject, linkedSignal } from '@angular/core';
import { FormField, form } from '@angular/forms/signals';
import { Router } from '@angular/router';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { increment } from '#domain/documents';
import { withTextKept } from '#domain/markup';
import { type CustomerNoteRecord, type NoteCollectionRecord, type NoteSide, newNote, notebooksPath, notesPath } from '#domain/notes';
import { CarouselComponent } from '../../content/carousel.component';
import { pagePath, pageQuery } from '../../core/address';
import { AuthService } from '../../core/auth.service';
import { pageLeaver } from '../../core/leave-page';
import { live } from '../../core/live';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { ChoiceFieldComponent } from '../../kit/choice-field.component';
import { DateFieldComponent } from '../../kit/date-field.component';
import { draft } from '../../kit/draft';
import { EmptyComponent } from '../../kit/empty.component';
import { ImagesFieldComponent } from '../../kit/media/images-field.component';
import { MemberMediaService, namedNow } from '../../kit/media/member-media.service';
import { pickMedia } from '../../kit/media/pick-media';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import type { Changes } from '../../platform/documents/database';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { isNative } from '../../platform/phone/device';
import { RewardProgramsService } from '../../rewards/reward-programs.service';
import { noteCompletion } from '../completing';
import { NoteCollectionsService } from '../note-collections.service';

/**
 * The keys are the modes themselves: the mode signal takes its type from them, so a new mode needs
 * an entry here.
 */
const buttons = {
  add: { icon: 'add-circle', label: 'Add' },
  edit: { icon: 'save', label: 'Save' },
  view: { icon: 'settings', label: 'Actions' },
};

/** Adds one note, shows it and edits it: a member's own, or for staff one about a member. */
@Component({
  selector: 'app-notes-crud',
  imports: [
    CarouselComponent,
    ChoiceFieldComponent,
    DateFieldComponent,
    EmptyComponent,
    FormField,
    ImagesFieldComponent,
    IonBadge,
    IonInput,
    IonItem,
    IonTextarea,
    MemberPageComponent,
    NavbarComponent,
  ],
  template: `
    @let note = draft.record();
    @let button = buttons[mode()];
    <app-member-page noTabs [width]="mode() === 'view' ? 'reading' : 'form'" [named]="name()">
      <app-navbar
        [defaultBack]="list()"
        [utilityIcon]="button.icon"
        [utilityLabel]="button.label"
        [utilityEmit]="mode() !== 'view' || actions().length > 0"
        [optionIcon]="note.complete ? 'checkmark-circle' : 'radio-button-off'"
        [optionLabel]="note.complete ? 'Not complete' : 'Complete'"
        [optionEmit]="isThere() && !note.archived && !!notebook()?.showComplete"
        (utilityPress)="handleUtility()"
        (optionPress)="toggleComplete()"
      />
      @if (!isThere()) {
        <app-empty [of]="waiting" [line]="id() ? 'It may have been deleted.' : 'Choose a note from your list.'" />
      } @else if (mode() === 'view') {
        <article class="card">
          @if (note.archived) {
            <ion-badge color="medium">Archived</ion-badge>
          }
          <div class="parts">
            <div>
              @if (note.title || note.reviews) {
                <h1>
                  {{ note.title }}
                  @if (note.reviews) {
                    <ion-badge [attr.aria-label]="'Reviews: ' + note.reviews">{{ note.reviews }}</ion-badge>
                  }
                </h1>
              }
              <div class="text" [innerHTML]="withTextKept(note.note ?? '')"></div>
            </div>
            @if (note.imageUrls.length) {
              <app-carousel [slides]="note.imageUrls">
                <ng-template let-url><img [src]="url" alt="" /></ng-template>
              </app-carousel>
            }
          </div>
        </article>
      } @else {
        <div class="list">
          @if (operator === 'staff') {
            <app-choice-field label="Collection" placeholder="Choose" [choices]="notebooks" [formField]="form.collection" />
          }
          @if (asksFor('showTitle')) {
            <ion-item><ion-input labelPlacement="stacked" label="Title" placeholder="title" [formField]="form.title" /></ion-item>
          }
          @if (asksFor('showNote')) {
            <ion-item>
              <ion-textarea
                labelPlacement="stacked"
                autoGrow
                label="Text"
                [rows]="2"
                [placeholder]="notebook()?.noteType || 'note'"
                [formField]="form.note"
              />
            </ion-item>
          }
          @if (notebook()?.showDate) {
            <app-date-field alone kind="date" label="Date" [formField]="form.date" />
          }
          <app-images-field [pick]="asksFor('showTitle') && asksFor('showImages') ? newGetImage : null" [formField]="form.imageUrls" />
        </div>
      }
    </app-member-page>
  `,
  styles: `
    .parts {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(min(280px, 100%), 1fr));
      gap: var(--space-16);
    }
    h1 {
      margin: 0 0 var(--space-8);
      overflow-wrap: anywhere;
    }
    .text {
      white-space: pre-line;
      overflow-wrap: anywhere;
    }
    img {
      width: 100%;
      max-height: 60vh;
      border-radius: var(--picture-radius);
      object-fit: contain;
    }
  `,
})
export class NotesCrudPage {
  protected readonly withTextKept = withTextKept;
  private readonly auth = inject(AuthService);
  private readonly collections = inject(NoteCollectionsService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly library = inject(MemberMediaService);
  private readonly leaveAfter = pageLeaver();
  private readonly overlays = inject(Overlays);
  /**
   * Called here and not on a press, because noteCompletion injects its services.
   */
  private readonly complete = noteCompletion();
  private readonly rewards = inject(RewardProgramsService);
  private readonly router = inject(Router);
  protected readonly buttons = buttons;

  private readonly address = pagePath();
  /**
   * Read once, so the page keeps to adding, or to an existing note, for as long as it lives.
   */
  private readonly adds = this.address.segments.includes('add');
  /**
   * Also decides whose notes are used: staff take the member's uid from the path, and a member has
   * their own.
   */
  protected readonly operator: NoteSide = this.address.segments[0] === 'controls' ? 'staff' : 'customer';
  /** Whose notes these are. */
  private readonly uid = computed(() => (this.operator === 'staff' ? this.address.get('uid')! : this.auth.uid()));
  private readonly query = pageQuery();
  /**
   * Stays null while adding, even if the query holds an id.
   */
  protected readonly id = computed(() => (this.adds ? null : this.query.get('id')));

  /**
   * Without a uid there is no collection to read from, so it gives null until one is known.
   */
  protected readonly draft = draft<CustomerNoteRecord>({
    collection: () => (this.uid() ? notesPath(this.uid()!) : null),
    id: this.id,
    // A new note belongs to the side that writes it and starts in the notebook that the path names
    // as cid.
    fresh: () => newNote({ addedBy: this.operator, collection: this.address.get('cid') }),
  });
  /**
   * Can be set by hand, but starts afresh when the id or goesOn changes, which is why both are in
   * the source. A stored note with goesOn false opens in view; pressing Edit sets edit, and that
   * holds until one of the two changes.
   */
  protected readonly mode = linkedSignal<unknown, keyof typeof buttons>({
    source: () => `${this.id()} ${this.draft.goesOn()}`,
    computation: () => (this.adds ? 'add' : this.draft.goesOn() ? 'edit' : 'view'),
  });
  /**
   * The model is the record of the draft itself, so what is typed is at once visible to isBlank,
   * the notebook lookup and the template.
   */
  protected readonly form = form(this.draft.record);
  /**
   * Edit mode counts by itself, so the fields stay in place even if the draft is not ready at that
   * moment.
   */
  protected readonly isThere = computed(() => this.adds || this.draft.state() === 'ready' || this.mode() === 'edit');
  protected readonly waiting = { loading: () => this.draft.state() === 'loading', error: this.draft.error };

  private readonly collection = computed(() => this.draft.record().collection);
  /**
   * Follows the collection in the draft, so choosing another notebook in the form brings its
   * settings before anything is saved.
   */
  protected readonly notebook = live(() =>
    this.collection() ? this.database.doc<NoteCollectionRecord>(`${notebooksPath}/${this.collection()}`) : null,
  );
  /**
   * Gives null while the notebooks load, which keeps that apart from an empty list of choices.
   */
  protected readonly notebooks = () => {
    if (this.collections.loading()) return null;
    // Staff may have come from a notebook in which members write
    const own = [this.collection(), this.address.get('cid')];
    // The filter below compares objects, not ids, so notebooksOf has to return the same objects as
    // noteCollections. The notebooks in own are compared by id and stay on offer even if they
    // belong to the other side.
    const offered = this.collections.notebooksOf(this.draft.record().addedBy);
    return this.collections
      .noteCollections()
      .filter((notebook) => offered.includes(notebook) || own.includes(notebook.id))
      .map(({ id, name }) => ({ value: id, label: name ?? 'unnamed' }));
  };
  /**
   * Null until the notebook is read, because its noteType names the page. Without one the name is
   * Note.
   */
  protected readonly name = computed(() =>
    this.notebook.loading() ? null : { name: this.notebook()?.noteType || 'Note', icon: this.adds ? 'add-circle' : 'brush' },
  );
  /** What is asked for. It stays while another notebook is being read: somebody may be typing. */
  private readonly asked = linkedSignal<NoteCollectionRecord | null | undefined, NoteCollectionRecord | null | undefined>({
    // Undefined means still being read, null means no notebook. They must stay apart: asksFor
    // hides its fields on undefined but shows them on null.
    source: () => (this.notebook.loading() ? undefined : (this.notebook() ?? null)),
    // Going from notebook A to B keeps the settings of A while B is read, then takes those of B.
    // On the first read there is no earlier value, so the result stays undefined.
    computation: (now, before) => (now === undefined ? before?.value : now),
  });
  /** Notes outside any notebook, or of one that is gone, may have all of it. */
  protected readonly asksFor = (setting: 'showTitle' | 'showNote' | 'showImages') =>
    this.asked() !== undefined && (this.asked()?.[setting] ?? true);

  /**
   * The side follows whoever wrote the note, not whoever reads it: a member who opens a staff note
   * of collection c1 goes back to /notes/c1, and from their own to /mynotes/c1.
   */
  protected readonly list = computed(() => {
    if (this.operator === 'staff') return `/controls/users/${this.uid()}/notes`;
    const side = this.draft.record().addedBy === 'staff' ? 'notes' : 'mynotes';
    return this.collection() ? `/${side}/${this.collection()}` : `/${side}`;
  });

  /**
   * Holds just the actions that apply now. If none is left, the template turns the button for them
   * off.
   */
  protected readonly actions = computed(() => {
    const { addedBy, archived } = this.draft.record();
    const its = this.notebook();
    // The side that wrote the note may change it, and so may anyone whom entersControls lets
    // through. A member without that gets no actions on a note by staff.
    const mayChange = this.isThere() && (this.operator === addedBy || this.auth.entersControls());
    // An archived note can no longer be edited, moved or reviewed. Delete rests on mayChange and
    // the two links on isOwn, so these can still appear.
    const isOpen = mayChange && !archived;
    // These look for the note among those of whoever is signed in
    const isOwn = mayChange && this.operator === 'customer' && addedBy === 'customer';
    // Returns a function, so that navigation waits for the press and does not start while the list
    // is computed.
    const open = (address: string) => () => this.router.navigateByUrl(address);
    return [
      { text: 'Edit', icon: 'brush', shown: isOpen, run: () => this.mode.set('edit') },
      { text: 'Move', icon: 'move', shown: isOpen, run: () => this.moveNote() },
      { text: 'Add review', icon: 'apps', shown: isOpen && its?.showReviews, run: () => this.change({ reviews: increment(1) }) },
      { text: 'Clear reviews', icon: 'remove-circle', shown: isOpen && its?.showReviews, run: () => this.change({ reviews: 0 }) },
      {
        text: 'Recurrence',
        icon: 'repeat',
        shown: isOwn && its?.showRecurringLink && this.collections.isOpen(its),
        run: open(`/addnoterecurring/${this.uid()}/${this.id()}`),
      },
      {
        text: 'Logs',
        icon: 'timer',
        shown: isOwn && its?.showAssociatedSequenceCompletionsLink,
        run: open(`/mysequencecompletions/note/${this.id()}`),
      },
      { text: 'Delete', icon: 'trash', role: 'destructive', shown: mayChange, run: () => this.delete() },
    ].filter(({ shown }) => shown);
  });

  /**
   * The deletion starts after the confirmation; declining leaves both the note and the page as
   * they are.
   */
  private async delete(): Promise<void> {
    if (await this.overlays.confirm('Delete', 'Delete this note?', 'Delete')) await this.leaveOnce(this.draft.delete());
  }

  /**
   * True from the end of the checks in store until the write has settled. The template does not
   * read it, so a plain field will do.
   */
  private isSaving = false;

  /** The button stands where the list had its own, and is soon pressed twice. Some notebooks ask for nothing but that. */
  private isBlank(): boolean {
    // One filled field is enough to make the note count as not blank.
    const { title, note, date, imageUrls } = this.draft.record();
    if (title || note || date || imageUrls.length) return false;
    // An empty note is blank only if something was asked for. A notebook with showTitle, showNote
    // and showDate all false gives false here, so its notes may be stored empty. While the
    // notebook is still being read, an empty note counts as blank.
    return this.notebook.loading() || this.asksFor('showTitle') || this.asksFor('showNote') || !!this.notebook()?.showDate;
  }

  constructor() {
    // Gives the draft this page's own way of saving, with its checks and its guard against a
    // second press.
    this.draft.savedBy(() => this.store());
  }

  /**
   * One button serves the three modes: it opens the actions in view, stores and leaves in add, and
   * stores and stays in edit.
   */
  protected async handleUtility(): Promise<void> {
    if (this.mode() === 'view') return this.choose();
    // The list address is read while the store is still under way, so it comes from the note as it
    // stood at the press.
    if (this.mode() === 'add') await this.leaveAfter(this.store(), this.list());
    else await this.store();
  }

  /**
   * Resolves to true only if the note was written; a running save, a failed check and a failed
   * write give false.
   */
  private async store(): Promise<boolean> {
    if (this.isSaving) return false;
    const [problem] = this.form().errorSummary();
    // A problem in the form is told before blankness. Blankness matters only when adding, so an
    // existing note may be emptied and saved.
    const reason = problem?.message ?? (this.adds && this.isBlank() ? 'There is nothing in it yet' : null);
    if (reason) {
      await this.feedback.presentToast(reason, 2000);
      return false;
    }
    // On the way to a save nothing is awaited between the test at the top and this line, so two
    // quick presses cannot both get through and add the note twice.
    this.isSaving = true;
    const isStored = await this.feedback.saved(this.adds ? this.add() : this.draft.save());
    this.isSaving = false;
    // A failed save stays in edit with the text in place. After adding, handleUtility leaves the
    // page, so the mode need not change.
    if (isStored && !this.adds) this.mode.set('view');
    return isStored;
  }

  private async add(): Promise<void> {
    const id = await this.draft.add();
    // A new note can be marked complete before it is stored, and the reward needs the id that
    // adding returns. It is not awaited, so leaving does not wait for it.
    if (this.draft.record().complete) void this.rewards.earnFor('customerNotes', id, this.uid());
  }

  /**
   * The actions are read when the sheet opens, so it offers what applied at the press.
   */
  private async choose(): Promise<void> {
    await this.overlays.choose('Actions', [
      ...this.actions().map(({ text, icon, role, run }) => ({ text, icon, role, handler: () => void run() })),
      { text: 'Cancel', icon: 'close', role: 'cancel' },
    ]);
  }

  /**
   * The write has already begun when it is passed in. The list address is worked out in that same
   * turn, and not after the write, when the note may be gone or moved.
   */
  private leaveOnce(write: Promise<unknown>): Promise<void> {
    return this.leaveAfter(this.feedback.saved(write), this.list());
  }

  /**
   * Needs the path of a stored note, which is why its callers are actions of the view mode.
   * Changes touches only the fields named, and change adds the feedback for writes that stay on
   * the page.
   */
  private readonly write = (changes: Changes) => this.database.doc(this.draft.path()!).update(changes);
  private readonly change = (changes: Changes) => this.feedback.saved(this.write(changes));

  protected async toggleComplete(): Promise<void> {
    const complete = !this.draft.record().complete;
    // A note that is not stored yet changes in the draft alone, with the same two fields that
    // noteCompletion writes. An existing one is written at once, and its reward is earned there.
    if (this.adds) this.draft.record.update((note) => ({ ...note, complete, completedAt: complete ? new Date() : null }));
    else await this.complete(this.uid()!, this.id()!, complete);
  }

  private async moveNote(): Promise<void> {
    const collection = await this.collections.choose(this.draft.record().addedBy);
    // Choosing no notebook leaves the note where it is. After a move the page is left for the list
    // the note came from.
    if (collection) await this.leaveOnce(this.write({ collection }));
  }

  /**
   * Offers the sources for a picture and gives the address of the one taken, or null. Staff choose
   * saved pictures from the media picker, members from their own library.
   */
  protected readonly newGetImage = async (): Promise<string | null> => {
    // Already resolved to null, so that Cancel, which starts no source, gives null.
    let picture = Promise.resolve<string | null>(null);
    const name = namedNow(this.draft.record().title ?? this.notebook()?.noteType ?? 'note');
    // Builds one entry of the sheet. Its handler starts fetching within the press itself and
    // leaves the promise in picture, rather than waiting for the sheet to close.
    const source = (text: string, icon: string, get: () => Promise<string | null>) => ({
      text,
      icon,
      // Browsers open their file chooser only in answer to a press
      handler: () => void (picture = get()),
    });
    await this.overlays.choose('Media', [
      source('Saved', 'folder', () => (this.operator === 'staff' ? pickMedia(this.overlays, 'image') : this.library.choose())),
      source('Device', 'image', () => this.library.take('library', { name })),
      ...(isNative() ? [source('Camera', 'camera', () => this.library.take('camera', { name }))] : []),
      { text: 'Cancel', icon: 'close', role: 'cancel' },
    ]);
    // Being returned from an async function, the promise is waited for, so the caller receives the
    // address or null once the chosen source has finished.
    return picture;
  };
}
