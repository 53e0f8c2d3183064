/*
 * Lets a member enter a run by hand or correct one, and writes it to their own completions. The
 * inputs give a starting run, which stays untouched for comparison, while a working copy takes the
 * changes; start and duration are what is edited, and the end follows from them. The exact minutes
 * are kept apart from the rounded ones on screen. Saving, deleting and the question before leaving
 * all come back to these signals, and the modal closes after the database has accepted the change.
 */
import { Component, computed, inject, input, linkedSignal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { dateText } from '#domain/dates';
import type { CustomerNoteRecord } from '#domain/notes';
import { textOf } from '#domain/encoding';
import { exactMinutes, newCompletion, noted, retimed } from '#domain/sequence-completions';
import type { SequenceCompletionRecord, SequenceRecord } from '#domain/sequences';
import { AuthService } from '../../core/auth.service';
import { NativeCalendarService } from '../../core/native-calendar.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { askBeforeLeaving } from '../../core/unsaved';
import { DateFieldComponent } from '../../kit/date-field.component';
import { halfProblem } from '../../kit/left-half';
import { ListRowComponent } from '../../kit/list-row.component';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';

/** A run that the member logs by hand, or one to correct or delete: the role is "deleted" then. It earns nothing. */
@Component({
  selector: 'sequence-completion-crud',
  imports: [DateFieldComponent, IonButton, IonContent, IonFooter, IonIcon, IonInput, IonItem, ListRowComponent, ModalHeaderComponent],
  template: `
    @let run = subjectSequenceCompletion();
    <app-modal-header [heading]="mode() === 'add' ? 'Add completion' : 'Edit completion'" />
    <ion-content>
      <div class="page form">
        <div class="list">
          <app-date-field label="Start" [required]="true" [step]="15" [value]="run.start" (valueChange)="setStart($any($event))" />
          <ion-item>
            <ion-input
              type="number"
              inputmode="decimal"
              min="0"
              labelPlacement="stacked"
              label="Duration (mins)"
              [value]="duration()"
              (ionInput)="setDuration($event.detail.value)"
            />
          </ion-item>
          @if (run.noteId) {
            <app-list-row icon="list" [heading]="'Note : ' + (run.associatedNote?.title ?? '')">
              <ion-button actions fill="clear" color="medium" aria-label="Remove note" (click)="attach(null)">
                <ion-icon slot="icon-only" name="close" aria-hidden="true" />
              </ion-button>
            </app-list-row>
          } @else if (run.sequence.associateCompletionWithNote) {
            <app-list-row opens icon="list" heading="Associate a note" (press)="associateNote()" />
          }
        </div>
        <p class="muted">{{ dateText(run.start) }} - {{ dateText(run.end) }}</p>
      </div>
    </ion-content>
    <ion-footer class="ion-no-border">
      <div class="foot form shared">
        @if (mode() === 'add') {
          <ion-button expand="block" (click)="store()">
            <ion-icon slot="start" name="add" aria-hidden="true" />
            Add
          </ion-button>
        } @else {
          <ion-button fill="clear" color="danger" (click)="delete()">
            <ion-icon slot="start" name="trash" aria-hidden="true" />
            Delete
          </ion-button>
          <ion-button (click)="store()">
            <ion-icon slot="start" name="save" aria-hidden="true" />
            Save
          </ion-button>
        }
      </div>
    </ion-footer>
  `,
  styles: `
    p {
      text-align: center;
    }
  `,
})
export class SequenceCompletionCrudModal {
  protected readonly dateText = dateText;
  private readonly auth = inject(AuthService);
  private readonly calendar = inject(NativeCalendarService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);

  /**
   * Adding needs a sequence and editing needs a completion: without either there is no run to
   * start from.
   */
  readonly mode = input.required<'add' | 'edit'>();
  /** What to log a run of. */
  readonly sequence = input<SequenceRecord | null>(null);
  /** The run to edit. */
  readonly completion = input<SequenceCompletionRecord | null>(null);

  /**
   * Being computed, it gives the same run on repeated reads, so a new run keeps its id and its
   * times while the inputs stay the same.
   */
  private readonly begun = computed(() => this.completion() ?? this.anHourAgo(this.sequence()!));
  /**
   * Updates replace the run instead of changing it in place. Otherwise begun, which is the same
   * object at first, would change along with it and no edit would be noticed.
   */
  protected readonly subjectSequenceCompletion = linkedSignal(() => this.begun());
  /**
   * Without a run to edit it is 60, from 0 to 3,600,000 milliseconds, in keeping with the hour
   * that a new run is given.
   */
  private readonly minutes = linkedSignal(() => exactMinutes(this.completion() ?? { start: new Date(0), end: new Date(3600_000) }));
  /** Nobody reads more than that of a run that took some seconds. */
  protected readonly duration = computed(() => Math.round(this.minutes() * 100) / 100);

  constructor() {
    // Comparing the text of the two runs means that a change that is taken back no longer counts
    // as one. The result of store tells whether the run was saved.
    askBeforeLeaving({ changed: () => textOf(this.subjectSequenceCompletion()) !== textOf(this.begun()), save: () => this.store() });
  }

  private anHourAgo(sequence: SequenceRecord): SequenceCompletionRecord {
    const now = new Date();
    // Opened at 15:00 this gives a run from 14:00 to 15:00. The sequence is cloned so that the run
    // carries its own copy, independent of the object that was passed in.
    return retimed(newCompletion(this.database.newId(), structuredClone(sequence), now, now), new Date(now.getTime() - 3600_000), 60);
  }

  /**
   * False while the start field has no complete date, which makes store refuse.
   */
  private hasStart = true;
  /**
   * The run keeps its last start when the field is emptied, since it can't do without one;
   * hasStart remembers that this is no longer what the member sees. A new start moves the end with
   * it, as the minutes stay the same.
   */
  protected setStart(start: Date | null): void {
    this.hasStart = !!start;
    if (start) this.subjectSequenceCompletion.update((run) => retimed(run, start, this.minutes()));
  }

  protected setDuration(typed: string | null | undefined): void {
    // An empty field or text that isn't a number becomes 0, and so does -5, so the end can't come
    // before the start.
    this.minutes.set(Math.max(0, Number(typed) || 0));
    this.subjectSequenceCompletion.update((run) => retimed(run, run.start, this.minutes()));
  }

  /**
   * Null removes the note, and the template then offers to associate one again if the sequence
   * allows it.
   */
  protected attach(note: CustomerNoteRecord | null): void {
    this.subjectSequenceCompletion.update((run) => ({ ...run, ...noted(note) }));
  }

  protected async associateNote(): Promise<void> {
    const collection = this.subjectSequenceCompletion().sequence.noteCollection;
    const { data, role } = await this.overlays.openNamed<CustomerNoteRecord>('sequenceNote', { collection });
    // Leaving the list of notes in another way keeps the note as it was.
    if (role === 'select') this.attach(data!);
  }

  /**
   * A function, so the member and the run are looked up when it is called. A new run has its id
   * from the start: saving again after a failure writes the same document and not a second one.
   */
  private readonly stored = () => this.database.doc(`users/${this.auth.uid()}/sequenceCompletions/${this.subjectSequenceCompletion().id}`);

  /**
   * True once the run is saved and the modal closed; false leaves the modal open with what was
   * entered.
   */
  protected async store(): Promise<boolean> {
    if (!this.hasStart) {
      await this.feedback.presentToast(halfProblem('Start'), 2000);
      return false;
    }
    const run = this.subjectSequenceCompletion();
    if (!(await this.feedback.saved(this.overlays.busy(() => this.stored().set(run))))) return false;
    // Comes after the save, so a run that couldn't be stored isn't passed on to the calendar.
    this.calendar.noteRun(run);
    await this.overlays.closeModal();
    return true;
  }

  protected async delete(): Promise<void> {
    // Names the run as it was when the modal opened, because edits that weren't saved would
    // describe one that the member doesn't know.
    const { sequence, start } = this.begun();
    const question = `Delete “${sequence.name}” of ${dateText(start)}?`;
    const isDone = await this.feedback.deleted(question, () => this.overlays.busy(() => this.stored().delete()));
    // The role tells the opener that the run is gone; store closes without one. If nothing was
    // deleted, the modal stays open.
    if (isDone) await this.overlays.closeModal(undefined, 'deleted');
  }
}
