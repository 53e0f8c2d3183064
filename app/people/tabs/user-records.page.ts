/*
 * Shows the notes of one member, the newest first, and opens the shared note editor for a new one
 * or for the pressed one. The list is a live query on the member's own collection, and the editor
 * stores the notes itself, so nothing is written here.
 */
import { Component, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { dateText } from '#domain/dates';
import type { StaffNoteRecord } from '#domain/staff-notes';
import { live } from '../../core/live';
import type { MemberRow } from '../../kit/page/member-list.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { memberOfPage } from '../member-of-page';
import { TaskCrudModal, taskSheet } from '../tasks/task-crud.modal';
import { UserTabComponent } from '../user-tab.component';

/** What staff have written down about a member, as how a call went. */
@Component({
  selector: 'user-records',
  imports: [IonButton, IonIcon, UserTabComponent],
  template: `
    <app-user-tab
      heading="Records"
      none="What you write down about this member appears here, such as how a call went."
      [member]="member"
      [of]="notes"
      [row]="row"
      [(limit)]="limit"
    >
      <ion-button actions aria-label="Add" (click)="addNote()">
        <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
      </ion-button>
    </app-user-tab>
  `,
})
export class UserRecordsPage {
  private readonly database = inject(DATABASE);
  private readonly overlays = inject(Overlays);

  protected readonly member = memberOfPage();
  /**
   * Shared both ways with the tab, which can ask for more than the first 100. The query reads it,
   * so it has to stay a number although its type allows undefined.
   */
  protected readonly limit = signal<number | undefined>(100);
  protected readonly notes = live(() =>
    this.database.collection<StaffNoteRecord>(`users/${this.member.uid}/staffNotes`).orderBy('time', 'desc').limit(this.limit()!),
  );
  /**
   * Content that is null, empty or only spaces gives the dash, since `||` passes over an empty
   * string too.
   */
  protected readonly row = (note: StaffNoteRecord): MemberRow => ({
    heading: note.content?.trim() || '–',
    line: dateText(note.time),
    press: () => this.loadStaffNote(note),
  });

  protected addNote() {
    return this.overlays.openModal(TaskCrudModal, { uid: this.member.uid }, taskSheet);
  }

  /**
   * Needs `mode` as well as the note, because the editor's mode is "add" unless told otherwise,
   * which is what `addNote` relies on.
   */
  private loadStaffNote(note: StaffNoteRecord) {
    return this.overlays.openModal(TaskCrudModal, { uid: this.member.uid, mode: 'edit', note }, taskSheet);
  }
}
