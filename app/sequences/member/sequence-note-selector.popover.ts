/*
 * Lets the member choose one of their notes and hands it to whoever opened the popover. A live
 * query supplies the notes, which become choices of id and label; choosing one only stores its id,
 * and the confirm button that then appears closes the popover with the full record.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type CustomerNoteRecord, notesPath } from '#domain/notes';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
import { ChoiceListComponent } from '../../kit/choice-list.component';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';

/**
 * One of the member's own notes, of one notebook or all, to go with a run:
 *
 *     const { data, role } = await this.overlays.openNamed<CustomerNoteRecord>('sequenceNote', { collection });
 *
 * The role is "select" once they have confirmed it.
 */
@Component({
  selector: 'sequence-note-selector',
  imports: [ChoiceListComponent, IonButton, IonIcon, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Select">
      @if (selectedNote()) {
        <ion-button end aria-label="Confirm" (click)="selectNote()">
          <ion-icon slot="icon-only" name="checkmark-circle" aria-hidden="true" />
        </ion-button>
      }
    </app-modal-header>
    <app-choice-list
      heading="Notes"
      [choices]="choices()"
      [chosen]="selectedNote()"
      [none]="notes.loading() ? 'Loading' : (notes.error()?.message ?? 'None')"
      (choose)="selectedNote.set($any($event.value))"
    />
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
    }
    app-choice-list {
      text-transform: none;
    }
  `,
})
export class SequenceNoteSelectorPopover {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly overlays = inject(Overlays);

  /**
   * Null means notes of every notebook.
   */
  readonly collection = input<string | null>(null);

  protected readonly notes = live(() => {
    const uid = this.auth.uid();
    if (!uid) return null;
    // Archived notes can't be chosen. The notebook is a further condition on this same query, so
    // it narrows the open notes and never brings archived ones back.
    const open = this.database.collection<CustomerNoteRecord>(notesPath(uid)).where('archived', '==', false);
    return this.collection() ? open.where('collection', '==', this.collection()) : open;
  }, []);
  /**
   * `||` and not `??`, so that an empty title also gives way to the text of the note.
   */
  protected readonly choices = computed(() => this.notes().map(({ id, title, note }) => ({ value: id, label: title || note || '' })));
  /** Its id. */
  protected readonly selectedNote = signal<string | null>(null);

  protected async selectNote(): Promise<void> {
    // Looked up at the moment of confirming, so the caller gets the note as last read and not as
    // it was when chosen.
    const note = this.notes().find(({ id }) => id === this.selectedNote());
    // If the note has left the list meanwhile, both values are undefined, and the popover closes
    // without the role "select".
    await this.overlays.closeModal(note, note && 'select');
  }
}
