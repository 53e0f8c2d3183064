/*
 * Lets a person rearrange notes or form records in a modal. Moves change only the modal's own
 * lists, which start out as the opener's arrays, so nothing is stored until save. For notes, save
 * writes each position to the database; records are not written here but handed back when the
 * modal closes. The same save serves the button and the question asked on leaving with changes.
 */
import { Component, inject, input, linkedSignal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { FormObjectRecord, FormRecord } from '#domain/forms/form';
import { recordText } from '#domain/forms/records';
import { type CustomerNoteRecord, notesPath } from '#domain/notes';
import { AuthService } from '../core/auth.service';
import { ThemeService } from '../core/theme.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { askBeforeLeaving } from '../core/unsaved';
import { ListRowComponent } from '../kit/list-row.component';
import { ModalHeaderComponent } from '../kit/modal-header.component';
import { type Move, ReorderListComponent, moved } from '../kit/reorder-list.component';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';

/** Puts a member's notes in another order and stores it, or the records of an entity form, whose new order its opener gets. */
@Component({
  selector: 'app-notes-index-reorder',
  imports: [IonButton, IonContent, IonIcon, ListRowComponent, ModalHeaderComponent, ReorderListComponent],
  template: `
    <app-modal-header heading="Reorder">
      <ion-button end aria-label="Save" (click)="save()"><ion-icon slot="icon-only" name="save" aria-hidden="true" /></ion-button>
    </app-modal-header>
    <ion-content>
      <div class="page form">
        @if (ownNotes().length) {
          <app-reorder-list class="list" what="note" [items]="ownNotes()" (move)="moveNote($event)">
            <ng-template let-note>
              <app-list-row [heading]="note.title || note.note || 'note'" [image]="note.imageUrls?.[0] || icon()" />
            </ng-template>
          </app-reorder-list>
        }
        @if (ownObjects().length) {
          <app-reorder-list class="list" what="record" [items]="ownObjects()" (move)="moveObject($event)">
            <ng-template let-record>
              @let row = rowOf(record);
              <app-list-row class="capitalize" [heading]="row.heading" [line]="row.line" [image]="row.image" />
            </ng-template>
          </app-reorder-list>
        }
      </div>
    </ion-content>
  `,
})
export class NotesIndexReorderPage {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);

  readonly notes = input<readonly CustomerNoteRecord[]>([]);
  readonly objects = input<readonly FormObjectRecord[]>([]);
  /** Says what is seen of the records. */
  readonly form = input<FormRecord | null>(null);

  /**
   * Writable, yet tied to the input: a new array from the opener replaces the list and any moves
   * made in it.
   */
  protected readonly ownNotes = linkedSignal(this.notes);
  protected readonly ownObjects = linkedSignal(this.objects);
  protected readonly icon = inject(ThemeService).appIcon;

  constructor() {
    // Compares arrays by identity, not by content. The lists begin as the very arrays of the
    // inputs, so another array put in place by a move counts as a change, even if it has the old
    // order again.
    const changed = () => this.ownNotes() !== this.notes() || this.ownObjects() !== this.objects();
    askBeforeLeaving({ changed, save: () => this.save() });
  }

  protected moveNote(step: Move): void {
    this.ownNotes.update((notes) => moved(notes, step));
  }

  protected moveObject(step: Move): void {
    this.ownObjects.update((objects) => moved(objects, step));
  }

  /**
   * The form names the properties to show. An empty subheading text reads none, while a form
   * without a subheading property gives no line at all; likewise the app icon stands in only where
   * an image property is named but the record has no image.
   */
  protected rowOf(record: FormObjectRecord) {
    const form = this.form();
    const { object_heading_property: heading, object_subheading_property: line, object_image_property: image } = form ?? {};
    return {
      heading: form && heading ? recordText(form, record, heading) : '',
      line: form && line ? recordText(form, record, line) || 'none' : null,
      image: image ? (record[image] as string) || this.icon() : null,
    };
  }

  /**
   * Numbers all notes from 0 in their new order, moved or not: C, A, B become 0, 1, 2, which is
   * what the list sorts by. If storing fails, false is returned and the modal stays open with the
   * order kept. Without notes the batch is not committed, and the modal just closes with the
   * records.
   */
  protected async save(): Promise<boolean> {
    const batch = this.database.batch();
    this.ownNotes().forEach(({ id }, index) => batch.update(`${notesPath(this.auth.uid()!)}/${id}`, { index }));
    if (this.ownNotes().length && !(await this.feedback.saved(batch.commit()))) return false;
    return this.overlays.closeModal(this.ownObjects(), 'reorder');
  }
}
