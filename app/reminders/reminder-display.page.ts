/*
 * Shows one stored reminder or recurring note in a modal, where its texts can be edited, its
 * schedule read and the record deleted. The texts are flattened out of the record into one object,
 * and the form works on a copy of it. Saving compares the copy with the original and writes just
 * the fields that differ. Whether the record carries a note and whether it goes out by push decide
 * which rows there are.
 */
import { Component, computed, inject, input, linkedSignal } from '@angular/core';
import { form, required, validate } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { dateText } from '#domain/dates';
import { type Sending, sendingPath, textProblem } from '#domain/integrations';
import { type ReminderRecord, remindersPath } from '#domain/reminders';
import { pickedOf } from '#domain/schedule';
import { deviceZone } from '#domain/home-zone';
import { copy } from '#domain/encoding';
import { live } from '../core/live';
import { UiFeedbackService } from '../core/ui-feedback.service';
import type { FieldRow } from '../kit/field-rows';
import { FieldRowsComponent } from '../kit/field-rows.component';
import { ModalHeaderComponent } from '../kit/modal-header.component';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';

/** The texts that a member can change. A reminder without a note has none of the latter. */
type Texts = Record<'title' | 'message' | 'noteTitle' | 'note', string | null>;

/**
 * Leads from the flat names of the form to the places in the record. The dotted paths name single
 * fields within noteTemplate, and since edit goes through these keys, a further text needs an
 * entry here to be written.
 */
const fields = { title: 'title', message: 'message', noteTitle: 'noteTemplate.title', note: 'noteTemplate.note' } as const;

/** One reminder or recurring note. Its member changes what it says, or deletes it. */
@Component({
  selector: 'reminder-display',
  imports: [FieldRowsComponent, IonButton, IonContent, IonIcon, ModalHeaderComponent],
  template: `
    <app-modal-header [heading]="kind()">
      <ion-button end color="danger" aria-label="Delete" (click)="delete()">
        <ion-icon slot="icon-only" name="trash" aria-hidden="true" />
      </ion-button>
      <ion-button end aria-label="Save" [disabled]="form().invalid()" (click)="edit()">
        <ion-icon slot="icon-only" name="save" aria-hidden="true" />
      </ion-button>
    </app-modal-header>
    <ion-content>
      <div class="page form"><app-field-rows [rows]="rows()" [form]="form" /></div>
    </ion-content>
  `,
})
export class ReminderDisplayPage {
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);

  readonly reminder = input.required<ReminderRecord & { id: string }>();

  protected readonly kind = computed(() => (this.reminder().noteTemplate ? 'Recurring' : 'Reminder'));
  /**
   * The state as stored, against which edit compares. Without a note both note texts are null and
   * stay null, so they don't turn up as changes.
   */
  private readonly read = computed<Texts>(() => {
    const { title, message, noteTemplate } = this.reminder();
    return { title, message, noteTitle: noteTemplate?.title ?? null, note: noteTemplate?.note ?? null };
  });
  /**
   * The editable copy. It starts over from the record whenever that changes, which drops any edits
   * not saved by then.
   */
  private readonly texts = linkedSignal(() => copy(this.read()));
  private readonly sending = live(() => this.database.doc<Sending>(sendingPath));
  protected readonly form = form(this.texts, ({ noteTitle, title, message }) => {
    // Holds only for recurring notes. On a plain reminder the title of the note is null and has no
    // row, so requiring it would block saving for good.
    required(noteTitle, { when: () => !!this.reminder().noteTemplate, message: 'Title is missing' });
    // Checked only if the reminder goes out as a text message. The title is read along with the
    // message, so a longer title can make the message invalid too.
    validate(message, ({ value, valueOf }) => {
      const problem = this.reminder().sms && textProblem(this.sending()?.longestText, valueOf(title), value());
      return problem ? { kind: 'text', message: problem } : null;
    });
  });

  /**
   * Rebuilt from the record and not from the edited texts, so typing doesn't change which rows
   * there are.
   */
  protected readonly rows = computed<FieldRow<Texts>[]>(() => {
    const { type, push, noteTemplate } = this.reminder();
    const note: FieldRow<Texts>[] = [
      { label: 'Title', key: 'noteTitle', control: 'text', placeholder: 'title' },
      { label: 'Note', key: 'note', control: 'text', placeholder: 'note' },
    ];
    const words: FieldRow<Texts>[] = [
      { label: 'Title', key: 'title', control: 'text', placeholder: 'title' },
      { label: 'Message', key: 'message', control: 'text', placeholder: 'message' },
    ];
    // Both have a title
    const heading = (label: string): FieldRow<Texts>[] => (noteTemplate && push ? [{ label, control: 'heading' }] : []);
    // A note that also pushes gives its own rows, then those of the push message, then the
    // schedule, with headings in between. A pushed reminder without a note shows title, message
    // and schedule without headings.
    return [
      ...(noteTemplate ? note : []),
      ...heading('Push message'),
      ...(push ? words : []),
      ...heading('Schedule'),
      { label: type === 'single' ? 'Single' : 'Recurring', control: 'reading', text: () => this.schedule() },
    ];
  });

  /** On the clocks of this device. */
  private schedule(): string {
    // The stored schedule is turned back into what was picked, in the zone of this device, so the
    // hours shown can differ from those on the clocks of the business.
    const { type, time, recurranceMode, weekday, monthday, recurranceTime } = pickedOf(this.reminder(), deviceZone());
    if (type === 'single') return dateText(time);
    if (recurranceMode === 'daily') return `daily - ${recurranceTime}`;
    // The remainder turns a Sunday stored as 7 into 0 and leaves 1 to 6 as they are. A monthly
    // reminder shows its day of the month instead.
    return `${recurranceMode}: ${recurranceMode === 'weekly' ? weekday! % 7 : monthday} - ${recurranceTime}`;
  }

  /** Writes what was changed, so that what the backend keeps in the record stays. */
  protected async edit() {
    const [before, now] = [this.read(), this.texts()];
    // The texts are strings or null, so a plain comparison finds the changes. If only the title of
    // the note was edited, the update holds the single key noteTemplate.title.
    const changed = (Object.keys(fields) as (keyof Texts)[]).filter((field) => now[field] !== before[field]);
    const changes = Object.fromEntries(changed.map((field) => [fields[field], now[field]]));
    // Without changes the modal closes and nothing is written. After a failed write it stays open
    // with the edited texts.
    if (!changed.length || (await this.feedback.saved(this.document().update(changes)))) await this.overlays.closeModal();
  }

  protected async delete() {
    const question = `Delete this ${this.reminder().noteTemplate ? 'recurring note' : 'reminder'}?`;
    // The deletion is handed over as a function, so it doesn't start before the question has been
    // put. The modal closes only if the record was deleted.
    if (await this.feedback.deleted(question, () => this.document().delete())) await this.overlays.closeModal();
  }

  /**
   * Built from the uid in the record and not from the signed-in user. Being a function, it follows
   * the input if another reminder is passed in.
   */
  private readonly document = () => this.database.doc(`${remindersPath(this.reminder().uid)}/${this.reminder().id}`);
}
