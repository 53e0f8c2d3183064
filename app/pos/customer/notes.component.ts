import { Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { ChoiceFieldComponent } from '../../kit/choice-field.component';
import { DateFieldComponent } from '../../kit/date-field.component';
import { Counter } from '../sale';
import { PartComponent } from '../part.component';

/** What staff want to remember about the customer or the sale, and what is still to be done. */
@Component({
  selector: 'app-customer-notes',
  imports: [ChoiceFieldComponent, DateFieldComponent, IonButton, IonIcon, IonItem, IonTextarea, PartComponent],
  template: `
    <div class="list">
      <app-counter-part
        heading="Add Note"
        icon="create"
        [done]="counter.addNote()"
        [(open)]="showNotes"
        (remove)="counter.addNote.set(false)"
      >
        <ion-item>
          <ion-textarea
            autoGrow
            labelPlacement="stacked"
            label="Note"
            placeholder="..."
            [value]="counter.userNotes()"
            (ionInput)="counter.userNotes.set($event.detail.value || null)"
          />
        </ion-item>
        <app-choice-field
          label="As"
          placeholder=".."
          [choices]="modes()"
          [value]="counter.noteMode()"
          (valueChange)="counter.userNotesMode.set($any($event))"
        />
        <ion-button expand="block" fill="outline" [disabled]="!counter.userNotes()" (click)="confirmNote()">
          <ion-icon slot="start" name="add" aria-hidden="true" />Add
        </ion-button>
      </app-counter-part>
      @if (!counter.guestDesignation()) {
        <app-counter-part
          heading="Add Task"
          icon="checkbox"
          [done]="counter.addTask()"
          [(open)]="showUserTask"
          (remove)="counter.addTask.set(false)"
        >
          <ion-item>
            <ion-textarea
              autoGrow
              labelPlacement="stacked"
              label="Task"
              placeholder="..."
              [value]="counter.userTaskText()"
              (ionInput)="counter.userTaskText.set($event.detail.value || null)"
            />
          </ion-item>
          <app-date-field
            [asText]="true"
            kind="date"
            label="Due"
            [value]="counter.userTaskDueDate()"
            (valueChange)="counter.userTaskDueDate.set($any($event))"
          />
          <ion-button
            expand="block"
            fill="outline"
            [disabled]="!counter.userTaskText() || !counter.userTaskDueDate()"
            (click)="confirmTask()"
          >
            <ion-icon slot="start" name="add" aria-hidden="true" />Add
          </ion-button>
        </app-counter-part>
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
  protected readonly counter = inject(Counter);
  protected readonly showNotes = signal(false);
  protected readonly showUserTask = signal(false);

  protected readonly modes = computed(() => [
    ...(this.counter.guestDesignation() ? [] : [{ value: 'record', label: 'record (crm)' }]),
    ...(this.counter.hasPaidLines() ? [{ value: 'invoice', label: 'invoice (note)' }] : []),
  ]);

  protected confirmNote() {
    this.counter.addNote.set(true);
    this.showNotes.set(false);
  }

  protected confirmTask() {
    this.counter.addTask.set(true);
    this.showUserTask.set(false);
  }
}
