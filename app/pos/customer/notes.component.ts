/*
 * Collects a note and a task in signals of the sale, and stores nothing itself. The Add buttons
 * only set `addNote` or `addTask`. `writeDown()` in `CustomerStepsService` looks at these flags
 * later and writes the staff note and the task then. Just the open state of the two parts is kept
 * here.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { ChoiceFieldComponent } from '../../kit/choice-field.component';
import { DateFieldComponent } from '../../kit/date-field.component';
import { PosTransaction } from '../sale';
import { PartComponent } from '../part.component';

/** What staff want to remember about the customer or the sale, and what is still to be done. */
@Component({
  selector: 'app-customer-notes',
  imports: [ChoiceFieldComponent, DateFieldComponent, IonButton, IonIcon, IonItem, IonTextarea, PartComponent],
  template: `
    <div class="list">
      <app-pos-part heading="Add note" icon="create" [done]="pos.addNote()" [(open)]="showNotes" (remove)="pos.addNote.set(false)">
        <ion-item>
          <ion-textarea
            autoGrow
            labelPlacement="stacked"
            label="Note"
            [value]="pos.userNotes()"
            (ionInput)="pos.userNotes.set($event.detail.value || null)"
          />
        </ion-item>
        <app-choice-field label="As" [choices]="modes()" [value]="pos.noteMode()" (valueChange)="pos.userNotesMode.set($any($event))" />
        <ion-button expand="block" fill="outline" [disabled]="!pos.userNotes()" (click)="confirmNote()">
          <ion-icon slot="start" name="add" aria-hidden="true" />Add
        </ion-button>
      </app-pos-part>
      @if (!pos.guestDesignation()) {
        <app-pos-part heading="Add task" icon="checkbox" [done]="pos.addTask()" [(open)]="showUserTask" (remove)="pos.addTask.set(false)">
          <ion-item>
            <ion-textarea
              autoGrow
              labelPlacement="stacked"
              label="Task"
              [value]="pos.userTaskText()"
              (ionInput)="pos.userTaskText.set($event.detail.value || null)"
            />
          </ion-item>
          <app-date-field
            [asText]="true"
            kind="date"
            label="Due"
            [value]="pos.userTaskDueDate()"
            (valueChange)="pos.userTaskDueDate.set($any($event))"
          />
          <ion-button expand="block" fill="outline" [disabled]="!pos.userTaskText() || !pos.userTaskDueDate()" (click)="confirmTask()">
            <ion-icon slot="start" name="add" aria-hidden="true" />Add
          </ion-button>
        </app-pos-part>
      }
    </div>
  `,
  styles: `
    :host {
      display: block;
    }
    ion-button {
      margin: var(--space-12) var(--space-16) 0;
    }
  `,
})
export class CustomerNotesComponent {
  protected readonly pos = inject(PosTransaction);
  /**
   * Bound both ways: the part can open and close itself, and `confirmNote()` closes it from here.
   */
  protected readonly showNotes = signal(false);
  protected readonly showUserTask = signal(false);

  /**
   * A member with paid lines gets both choices, a member without them only 'record', and a guest
   * with paid lines only 'invoice'. The values matter beyond this list: `writeDown()` stores a
   * staff note only if the mode is exactly 'record'.
   */
  protected readonly modes = computed(() => [
    ...(this.pos.guestDesignation() ? [] : [{ value: 'record', label: 'Record (CRM)' }]),
    ...(this.pos.hasPaidLines() ? [{ value: 'invoice', label: 'Invoice (note)' }] : []),
  ]);

  protected confirmNote() {
    // The text is not copied at this point. `writeDown()` reads it from the sale when it runs, so
    // what is typed after this still counts, and a text that has been emptied by then is null and
    // writes no note.
    this.pos.addNote.set(true);
    this.showNotes.set(false);
  }

  protected confirmTask() {
    // The button needs a text and a due date. `writeDown()` asks for both again, as either can be
    // changed after this. Removing the part takes back only the flag and leaves what was typed.
    this.pos.addTask.set(true);
    this.showUserTask.set(false);
  }
}
