/*
 * Records one change of stock for one or several trackers of a product. The form edits the `entry`
 * signal, from which `rows` and `outcome` are derived, so the help at the number foretells the
 * counts while somebody types. `add` completes the entry, hands it to `takeIn` and closes the
 * modal only if that worked; the question before leaving saves through the same method.
 */
import { Component, ElementRef, afterNextRender, computed, inject, input, linkedSignal, signal } from '@angular/core';
import { form } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { newId } from '#domain/documents';
import type { StockLogRecord } from '#domain/products';
import { nameOf } from '#domain/user-records';
import { AuthService } from '../../core/auth.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { askBeforeLeaving } from '../../core/unsaved';
import type { Choice, FieldRow } from '../../kit/field-rows';
import { FieldRowsComponent } from '../../kit/field-rows.component';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { takeIn } from './inventory';

/** Takes in what has come, or corrects a count. */
@Component({
  selector: 'stock-intake',
  imports: [FieldRowsComponent, IonButton, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Add inventory" />
    <div class="page form">
      <app-field-rows [rows]="rows()" [form]="form" />
      <div class="foot">
        <ion-button expand="block" [disabled]="working() || !entry().trackerIds.length" (click)="add()">Add</ion-button>
      </div>
    </div>
  `,
  styles: `
    .page {
      width: 100%;
    }
  `,
})
export class StockIntakeModal {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);

  readonly productId = input.required<string>();
  readonly trackerId = input.required<string>();
  /** All of the product, with what they count now. One intake may be for several. */
  readonly trackers = input.required<() => readonly (Choice & { number: number })[]>();

  /** The same entry at every try. */
  private readonly id = newId();
  /**
   * Linked and not computed, because the form writes into it. It starts with the tracker for which
   * the modal was opened, and would start over, without what was typed, if `trackerId` changed.
   */
  protected readonly entry = linkedSignal(() => ({
    trackerIds: [this.trackerId()],
    type: 'stock' as StockLogRecord['type'],
    number: null as number | null,
  }));
  protected readonly form = form(this.entry);
  protected readonly working = signal(false);

  /**
   * `outcome` is declared further down, which works because a computed runs only when it is first
   * read, after the fields are set.
   */
  protected readonly rows = computed((): readonly FieldRow<ReturnType<typeof this.entry>>[] => [
    {
      label: 'Trackers',
      key: 'trackerIds',
      control: 'choice',
      several: true,
      choices: this.trackers(),
      // With a single tracker there is nothing to choose, and the entry keeps the one it started
      // with.
      when: () => this.trackers()().length > 1,
    },
    {
      label: 'Type',
      key: 'type',
      control: 'choice',
      choices: [
        { value: 'stock', label: 'Stock' },
        { value: 'adjustment', label: 'Adjustment' },
      ],
    },
    { label: 'Number', key: 'number', control: 'number', placeholder: '0', help: this.outcome() },
  ]);

  /** "10 now, 14 afterwards": the number is a difference, and some would enter what they have counted. */
  private readonly outcome = computed(() => {
    const { trackerIds, number } = this.entry();
    // Called twice because the input holds a function. Reading the trackers through it inside the
    // computed lets the counts follow changes while the modal is open.
    const chosen = this.trackers()().filter(({ value }) => trackerIds.includes(value as string));
    return chosen
      .map((tracker) => {
        // A missing count or number is taken as 0, and a negative number lowers the count: 10 with
        // -3 gives "10 now, 7 afterwards".
        const outcome = `${tracker.number ?? 0} now, ${(tracker.number ?? 0) + (number ?? 0)} afterwards`;
        return chosen.length > 1 ? `${tracker.label}: ${outcome}` : outcome;
      })
      .join('. ');
  });

  constructor() {
    // Only a number other than 0 counts as a change; another type or tracker alone doesn't. `add`
    // returns whether the entry was saved.
    askBeforeLeaving({ changed: () => !!this.entry().number, save: () => this.add() });
    const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const type = () => this.form.number().focusBoundControl();
    // The field gets the focus only once Ionic reports that the modal has been presented. The
    // listener waits for the first render, when the host can find the modal around it; outside an
    // `ion-modal` nothing is focused.
    afterNextRender(() => host.closest('ion-modal')?.addEventListener('didPresent', type, { once: true }));
  }

  protected async add(): Promise<boolean> {
    // Disables the button while saving, so that a second press doesn't send the entry again.
    this.working.set(true);
    const name = nameOf(this.auth.userObject());
    // The date is taken anew at each try, whereas the id stays that of the modal.
    const entry = { ...this.entry(), id: this.id, date: new Date(), name, uid: this.auth.uid()! };
    const done = await this.feedback.saved(takeIn(this.database, this.productId(), entry));
    this.working.set(false);
    // If it wasn't saved, the modal stays open with what was typed, and the button works again.
    if (done) await this.overlays.closeModal();
    return done;
  }
}
