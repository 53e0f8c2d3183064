/*
 * Edits the note of one reward log and writes it to the database. Two linked signals carry the
 * state, the note as last read and the text as typed, and the modal counts as changed while they
 * differ. That comparison decides what keepTyped is given and what askBeforeLeaving is told. A
 * save or a discard makes both equal again.
 */
import { Component, computed, inject, input, linkedSignal, signal } from '@angular/core';
import { form } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type RewardLogRecord, rewardLogsPath } from '#domain/rewards';
import { keepTyped } from '../../core/keep-typed';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { askBeforeLeaving } from '../../core/unsaved';
import type { FieldRow } from '../../kit/field-rows';
import { FieldRowsComponent } from '../../kit/field-rows.component';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';

/** What staff note about an entry of a member's log. */
@Component({
  selector: 'reward-log-note',
  imports: [FieldRowsComponent, IonButton, IonIcon, ModalHeaderComponent],
  template: `
    <app-modal-header [heading]="heading()" [badge]="badge()">
      <ion-button end aria-label="Save" [disabled]="saving()" (click)="saveLog()">
        <ion-icon slot="icon-only" name="save" aria-hidden="true" />
      </ion-button>
    </app-modal-header>
    <div class="page form"><app-field-rows [rows]="rows" [form]="form" /></div>
  `,
  styles: `
    .page {
      width: 100%;
    }
  `,
})
export class RewardLogNoteModal {
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);

  readonly heading = input.required<string>();
  readonly badge = input.required<string>();
  readonly uid = input.required<string>();
  readonly log = input.required<RewardLogRecord>();

  private readonly read = linkedSignal(() => this.log().note ?? '');
  /**
   * Starts over from the read note whenever that changes, which replaces what was typed.
   */
  private readonly typed = linkedSignal(() => ({ note: this.read() }));
  protected readonly form = form(this.typed);
  protected readonly rows: FieldRow<{ note: string }>[] = [{ label: 'Note', key: 'note', control: 'textarea' }];
  protected readonly saving = signal(false);

  private readonly changed = () => this.typed().note !== this.read();
  /**
   * The key holds the path of the log, so that texts for different logs stay apart. Null stands
   * for nothing to keep.
   */
  private readonly noteTyped = keepTyped<{ read: string; note: string }>(
    computed(() => `note ${rewardLogsPath(this.uid())}/${this.log().id}`),
    () => (this.changed() ? { read: this.read(), ...this.typed() } : null),
    ({ read, note }) => {
      if (this.changed()) return;
      // Has to come before typed is set: a new value here makes typed start over, so in the other
      // order the restored note would be lost.
      this.read.set(read);
      this.typed.set({ note });
      void this.feedback.typedBefore('saved');
    },
  );

  constructor() {
    askBeforeLeaving({ changed: this.changed, save: () => this.saveLog(), discard: () => this.forget(this.read()) });
  }

  private forget(note: string) {
    this.read.set(note);
    this.typed.set({ note });
    // Both signals agree by now, so the function given to keepTyped yields null.
    this.noteTyped();
  }

  protected async saveLog(): Promise<boolean> {
    const { note } = this.typed();
    this.saving.set(true);
    // A colleague may write here, too
    const write = this.database.doc(`${rewardLogsPath(this.uid())}/${this.log().id}`).edit({ note: this.read() }, { note });
    const isSaved = await this.feedback.saved(write);
    // Comes before closing, so that the saved note no longer counts as changed when the modal
    // goes. Without success the modal stays open with the text in place.
    if (isSaved) this.forget(note);
    if (isSaved) await this.overlays.closeModal();
    this.saving.set(false);
    return isSaved;
  }
}
