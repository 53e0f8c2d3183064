/*
 * Edits a note about a member, a task, or a new note with a follow-up task, and stores the result.
 * A draft for each holds what is typed; `subject` picks the one that the header, the states and
 * the storing work on. Typing, chips and form fields change the records of those drafts, and
 * nothing reaches the database before `store` or a confirmed deletion. Both of these end in
 * `close`, which writes, discards the drafts and closes the sheet only if the write went through.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { form } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonChip } from '@ionic/angular/ion-chip';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { dayAlone, dayjs } from '#domain/dates';
import { type StaffNoteRecord, newStaffNote } from '#domain/staff-notes';
import { type StaffSubtask, type StaffTaskRecord, newStaffTask } from '#domain/staff-tasks';
import { type UserRecord, keptName, nameOf } from '#domain/user-records';
import { live } from '../../core/live';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { draft } from '../../kit/draft';
import { EmptyComponent } from '../../kit/empty.component';
import { type EditorTab, rulesOf } from '../../kit/field-rows';
import { FieldRowsComponent, RowDirective } from '../../kit/field-rows.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { PressedDirective } from '../../kit/pressed.directive';
import { TabStripComponent } from '../../kit/tab-strip.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { staffChoice } from '../staff-choice';
import { returnPriorityColor } from './priority';
import { assignedTo, noteKind, subtaskKind, withinAYear } from './task-lists';

/**
 * Each ends in a space so that staff can type on right after it. An `autoMode` that isn't listed
 * here begins with an empty note.
 */
const beginnings: Record<string, string> = { email: 'Sent email. ', sms: 'Sent SMS. ', call: 'Called on phone. ' };

/**
 * A chip replaces the whole text of the note by its content and shows as pressed only while the
 * two are exactly equal. Typing on after "Connected. " therefore releases the chip.
 */
const outcomes = [
  { label: 'NoAnswer', content: 'Called on phone. No answer.' },
  { label: 'VoiceMessage', content: 'Called on phone. Left voice message.' },
  { label: 'VoiceToText', content: 'Called on phone. Left voice to text message.' },
  { label: 'Connected', content: 'Called on phone. Connected. ' },
];

/** The sheet that it lies in. */
export const taskSheet = { breakpoints: [0, 1], initialBreakpoint: 1 };

/**
 * What staff write down about a member, and what they have to do about one. It stores that itself.
 *
 *     this.overlays.openModal(TaskCrudModal, { uid }, taskSheet);                                  a new note, with a task if there is one to do
 *     this.overlays.openModal(TaskCrudModal, { uid, autoMode: 'call' }, taskSheet);                the same after a call, "sms" or "email"
 *     this.overlays.openModal(TaskCrudModal, { uid, mode: 'edit', note }, taskSheet);
 *     this.overlays.openModal(TaskCrudModal, { uid, taskOnly: true }, taskSheet);                  a new task
 *     this.overlays.openModal(TaskCrudModal, { uid, taskOnly: true, mode: 'edit', task }, taskSheet);
 */
@Component({
  selector: 'task-crud',
  imports: [
    EmptyComponent,
    FieldRowsComponent,
    IonButton,
    IonChip,
    IonContent,
    IonIcon,
    IonItem,
    IonTextarea,
    IonToggle,
    ListRowComponent,
    ModalHeaderComponent,
    PressedDirective,
    RowDirective,
    TabStripComponent,
  ],
  template: `
    @let state = subject().state();
    <app-modal-header [heading]="taskOnly() ? 'Task' : 'Note'">
      <ng-container end>
        @if (mode() === 'add') {
          <ion-button strong [disabled]="!ready()" (click)="store()">Add</ion-button>
        } @else if (state === 'ready' || state === 'deleted') {
          <ion-button color="danger" aria-label="Delete" [disabled]="writing()" (click)="handleDelete()">
            <ion-icon slot="icon-only" name="trash-outline" aria-hidden="true" />
          </ion-button>
          <ion-button aria-label="Save" [disabled]="!ready()" (click)="store()">
            <ion-icon slot="icon-only" name="save" aria-hidden="true" />
          </ion-button>
        }
      </ng-container>
      @if (taskOnly()) {
        <app-tab-strip [tabs]="tabs" [(tab)]="taskController" />
      }
    </app-modal-header>
    <ion-content>
      <div class="page form">
        @if (state === 'loading' || state === 'failed') {
          <app-empty [loading]="state === 'loading'" [failure]="subject().error()" />
        } @else if (state === 'missing') {
          <app-empty icon="trash-bin-outline" heading="There is nothing here any more" line="It may have been deleted." />
        } @else {
          @if (state === 'deleted') {
            <p class="card" role="status">Somebody has deleted this meanwhile. Save it to put it back.</p>
          }
          @if (!taskOnly()) {
            @if (mode() === 'add' && autoMode() === 'call') {
              <div class="outcomes" role="group" aria-label="How the call went">
                @for (outcome of outcomes; track outcome.label) {
                  <ion-chip [appPressed]="subjectNote.record().content === outcome.content" (click)="write(outcome.content)">
                    {{ outcome.label }}
                  </ion-chip>
                }
              </div>
            }
            <div class="list">
              <ion-item>
                <ion-textarea
                  aria-label="Note"
                  autoGrow
                  [rows]="6"
                  [value]="subjectNote.record().content"
                  (ionInput)="write($event.detail.value ?? '')"
                />
              </ion-item>
              @if (mode() === 'add') {
                <ion-item>
                  <ion-toggle [checked]="taskEditorOn()" (ionChange)="noteAddTask($event.detail.checked)">Add task</ion-toggle>
                </ion-item>
              }
            </div>
          }
          @if (taskOnly() || taskEditorOn()) {
            <app-field-rows [rows]="rows()" [form]="taskForm">
              <ng-template appRow="priority">
                <div class="priorities" role="group" aria-label="Priority">
                  <span aria-hidden="true">Priority</span>
                  @for (priority of [4, 3, 2, 1]; track priority) {
                    <ion-button
                      fill="clear"
                      [class.faint]="subjectTask.record().priority !== priority"
                      [color]="returnPriorityColor(priority)"
                      [attr.aria-label]="'Priority ' + priority"
                      [attr.aria-pressed]="subjectTask.record().priority === priority"
                      (click)="change({ priority })"
                    >
                      <ion-icon slot="icon-only" name="flag" aria-hidden="true" />
                    </ion-button>
                  }
                </div>
              </ng-template>
              <ng-template appRow="assignedToProfile">
                <app-list-row
                  [heading]="'Assigned to team member: “' + keptName(subjectTask.record().assignedToName) + '”'"
                  [image]="subjectTask.record().assignedToProfile"
                >
                  <ion-button
                    actions
                    fill="clear"
                    color="medium"
                    aria-label="Assign to nobody"
                    (click)="change({ assignedToUid: null, assignedToName: null, assignedToProfile: null })"
                  >
                    <ion-icon slot="icon-only" name="close-circle" aria-hidden="true" />
                  </ion-button>
                </app-list-row>
              </ng-template>
            </app-field-rows>
          }
        }
      </div>
    </ion-content>
  `,
  styles: `
    .outcomes {
      display: flex;
      flex-wrap: wrap;
      margin-bottom: var(--space-12);
    }
    .priorities {
      display: flex;
      align-items: center;
      padding-inline: var(--space-16) var(--space-4);
    }
    .priorities span {
      flex: 1;
    }
    .faint {
      opacity: 0.2;
    }
  `,
})
export class TaskCrudModal {
  protected readonly keptName = keptName;
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  protected readonly outcomes = outcomes;
  protected readonly returnPriorityColor = returnPriorityColor;

  readonly uid = input.required<string>();
  /**
   * Decides which buttons the header shows and whether a follow-up task can be added. Whether
   * `store` adds or saves is decided by the draft's id instead.
   */
  readonly mode = input<'add' | 'edit'>('add');
  readonly note = input<StaffNoteRecord>();
  readonly taskOnly = input(false);
  readonly task = input<StaffTaskRecord>();
  /** How staff have just reached the member. */
  readonly autoMode = input<string>();

  /**
   * Its toggle is only there while a note is being added, so an edited note doesn't bring a
   * follow-up along.
   */
  protected readonly taskEditorOn = signal(false);
  /**
   * Has to be the `value` of one of `tabs`, since `rows` looks it up without a fallback. The tab
   * strip only appears with `taskOnly`, so beside a note it stays at "basic".
   */
  protected readonly taskController = signal<string | undefined>('basic');
  /**
   * True from the press until the write has ended. It holds `ready` at false for that time.
   */
  protected readonly writing = signal(false);

  private readonly member = live(() => this.database.doc<UserRecord>(`users/${this.uid()}`));
  /**
   * A function because `uid` is a required input, and reading it while the fields are being set up
   * would throw.
   */
  private readonly tasksPath = () => `users/${this.uid()}/staffTasks`;
  private readonly notesPath = () => `users/${this.uid()}/staffNotes`;
  /** The same at every try. */
  private readonly followUpId = this.database.newId();

  /**
   * Also holds the follow-up task beside a note, not only a task edited alone. In that case it is
   * stored through the note's `alongside` and its own `add` isn't called.
   */
  protected readonly subjectTask = draft<StaffTaskRecord>({
    collection: this.tasksPath,
    // Undefined without a `task`, which makes this the draft of a new one.
    id: () => this.task()?.id,
    fresh: newStaffTask,
    elementIds: true,
  });
  protected readonly subjectNote = draft<StaffNoteRecord>({
    collection: this.notesPath,
    id: () => this.note()?.id,
    // After a call the note begins with "Called on phone. "; without an `autoMode` the empty key
    // finds nothing and the content is null.
    fresh: () => ({ ...newStaffNote(), content: beginnings[this.autoMode() ?? ''] ?? null }),
    // Puts the follow-up into the same batch as the note, so either both are stored or neither is.
    alongside: (batch) => {
      if (!this.taskEditorOn()) return;
      // `followUpId` is made once for each opened sheet, so a second try after a failed one writes
      // to the same document instead of making a second task. The record gets the id as well, to
      // agree with its path.
      batch.set(`${this.tasksPath()}/${this.followUpId}`, { ...this.subjectTask.record(), id: this.followUpId });
    },
  });
  /**
   * Everything that shouldn't care whether it deals with a note or a task goes through this:
   * loading states, storing and deleting.
   */
  protected readonly subject = computed(() => (this.taskOnly() ? this.subjectTask : this.subjectNote));

  /**
   * Has to stand after `subjectTask`, which it reads, and before `tabs`, which take its choices
   * while the fields are being set up.
   */
  private readonly staff = staffChoice({
    // Passed as functions, so that the choice follows the draft while the team or the subtasks are
    // being edited.
    team: () => this.subjectTask.record().teamId,
    chosen: () => this.subjectTask.record().subtasks.map(({ assignedToUid }) => assignedToUid),
    // Somebody whose first name is absent or empty isn't offered.
    offered: ({ firstName }) => !!firstName,
  });
  /**
   * Serves twice: `rows` shows one tab at a time, while `rulesOf` gets them all for the form. A
   * row with `when` depends on the draft, so Complete and Archived wait until the task has an id.
   */
  protected readonly tabs: readonly EditorTab<StaffTaskRecord>[] = [
    {
      value: 'basic',
      label: 'Basic',
      rows: [
        { label: 'Name', key: 'name', control: 'text' },
        { label: 'Description', key: 'description', control: 'textarea' },
        {
          label: 'Due date',
          key: 'dueTime',
          control: 'date',
          required: true,
          ...withinAYear(),
          // The same day for colleagues in other time zones, too
          also: ({ dueTime }) => ({ dueTime: dueTime && dayAlone(dayjs(dueTime).format('YYYY-MM-DD')) }),
        },
        { label: 'Must select a time', control: 'warning', when: ({ dueTime }) => !dueTime },
        { label: 'Priority', key: 'priority', control: 'own' },
        {
          label: 'Assign to team',
          key: 'teamId',
          control: 'choice',
          choices: this.staff.teamChoices,
          // Without any team there is nothing to choose from, and the row for the team member then
          // no longer waits for one.
          when: () => this.staff.teams().length > 0,
        },
        {
          label: 'Assign to team member',
          key: 'assignedToUid',
          control: 'choice',
          choices: this.staff.peopleChoices,
          // Shown while nobody is assigned and either a team is chosen or there are no teams at
          // all. Once a person is chosen it gives way to the next row, which shows that person and
          // can remove them again.
          when: ({ assignedToUid, teamId }) => !assignedToUid && (!!teamId || !this.staff.teams().length),
          // The uid alone isn't enough, since the next row reads the name and the picture from the
          // task itself.
          also: ({ assignedToUid }) => assignedTo(assignedToUid, this.staff.people()),
        },
        { label: 'Assigned to team member', key: 'assignedToProfile', control: 'own', when: ({ assignedToUid }) => !!assignedToUid },
        { label: 'Complete', key: 'complete', control: 'toggle', when: ({ id }) => !!id },
        { label: 'Archived', key: 'archived', control: 'toggle', when: ({ id }) => !!id },
      ],
    },
    {
      value: 'subtasks',
      label: 'Subtasks',
      rows: [{ label: 'Subtasks', key: 'subtasks', control: 'list', of: subtaskKind(this.staff, (subtask) => this.tick(subtask)) }],
    },
    { value: 'notes', label: 'Notes', rows: [{ label: 'Notes', key: 'notes', control: 'list', of: noteKind }] },
  ];
  /**
   * Works directly on the draft's record, so fields and `change` write to the same state and
   * neither has to be copied to the other. It needs `tabs` to be set up before it.
   */
  protected readonly taskForm = form(this.subjectTask.record, rulesOf(this.tabs));
  /** Beside a note stands only what a task can't do without. */
  protected readonly rows = computed(() => this.tabs.find(({ value }) => value === this.taskController())!.rows!);
  /**
   * A plain note doesn't ask the form, whose due date is still missing then. With the task editor
   * on, the note waits for a valid task as well.
   */
  protected readonly ready = computed(() => !this.writing() && (!(this.taskOnly() || this.taskEditorOn()) || this.taskForm().valid()));

  constructor() {
    // Both drafts get the same function, which finds out through `subject` what to store. The
    // constructor runs after the fields, so `store` exists by now.
    for (const its of [this.subjectNote, this.subjectTask]) its.savedBy(this.store);
  }

  protected change(changes: Partial<StaffTaskRecord>) {
    // Makes a new object, because the signal tells its readers only of a value that isn't the same
    // one as before.
    this.subjectTask.record.update((task) => ({ ...task, ...changes }));
  }

  private tick(subtask: StaffSubtask) {
    const ticked = { ...subtask, complete: !subtask.complete };
    // Finds the subtask by identity, not by its text, so two with equal words aren't ticked
    // together. It has to be the very object that the record holds; with any other one nothing
    // changes.
    this.change({ subtasks: this.subjectTask.record().subtasks.map((one) => (one === subtask ? ticked : one)) });
  }

  protected write(content: string) {
    this.subjectNote.record.update((note) => ({ ...note, content }));
  }

  protected noteAddTask(on: boolean) {
    this.taskEditorOn.set(on);
    // Copies the note as it reads at this moment, and what is typed into the note afterwards
    // doesn't follow. Switching off clears only these two fields: a due date or priority stays in
    // the draft, but `alongside` leaves the task out.
    this.change(on ? { name: 'Followup', description: this.subjectNote.record().content } : { name: null, description: null });
  }

  /**
   * Passed as a function, so that `close` can first put the member's name into the task and only
   * then have it stored.
   */
  private readonly handleAdd = () => this.close(() => this.subject().add());
  private readonly handleEdit = () => this.close(() => this.subject().save());
  protected readonly store = async () => {
    // An existing id means that there is a document to save over; without one it is added. The
    // result tells the caller whether it was stored.
    if (this.ready()) return this.subject().id() ? this.handleEdit() : this.handleAdd();
    // Shows only the first complaint of the form, and the general sentence if the form has none.
    await this.feedback.presentToast(this.taskForm().errorSummary()[0]?.message ?? 'Something is missing', 2000);
    return false;
  };
  protected handleDelete = async () => {
    const question = this.taskOnly() ? 'Delete this task?' : 'Delete this note?';
    // Declining leaves the sheet and the draft as they are. After agreeing, the deletion takes the
    // same way as storing, so a failed one keeps the sheet open.
    if (await this.overlays.confirm('Delete', question, 'Delete')) await this.close(() => this.subject().delete());
  };

  /** Whoever is quick may be done before the member's record has arrived. */
  private async nameMember(): Promise<void> {
    // Uses the live record if it is there and otherwise waits for a single read of the same
    // document.
    const member = this.member() ?? (await this.database.doc<UserRecord>(`users/${this.uid()}`).get());
    // The task carries its own copy of the member's name and picture. An empty photo becomes null,
    // and if there is no such member the task keeps what it had.
    if (member) this.change({ userName: nameOf(member), userImage: member.photo || null });
  }

  /** Once it is stored. Else everything stays as it was typed. */
  private async close(store: () => Promise<unknown>): Promise<boolean> {
    // Set before anything is awaited, so a second press finds `ready` false and can't store twice.
    this.writing.set(true);
    // The name comes first because the draft's record is stored as it stands when `store` is
    // called. Both steps are one promise, so a failure in either counts as not saved.
    const done = await this.feedback.saved(this.nameMember().then(store));
    // Cleared after a failure as well, else the buttons would stay disabled and nobody could try
    // again.
    this.writing.set(false);
    if (!done) return false;
    // What went along with the note isn't begun anew the next time
    for (const its of [this.subjectNote, this.subjectTask]) its.discard();
    // Comes after the drafts are discarded, so the sheet closes with nothing left in them to be
    // stored.
    await this.overlays.closeModal();
    return true;
  }
}
