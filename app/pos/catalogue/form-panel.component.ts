/*
 * Lets staff answer the opened form and puts the answered copy into the sale. The answers live in
 * a submission of this panel, which the field components write to, and go to the cart only with
 * add(). Comparing them with their state at the start tells whether anything has been entered.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { textOf } from '#domain/encoding';
import { begun } from '#domain/forms/answers';
import { type FormSubmissionRecord, newSubmission } from '#domain/forms/form';
import { FormItemComponent } from '../../forms/answering/form-item.component';
import { FormService } from '../../forms/form.service';
import { PosTransaction } from '../sale';
import { Catalogue } from './catalogue';
import { PanelComponent } from './panel.component';

/** Staff fill a form in for the customer. They may leave out whatever they like. */
@Component({
  selector: 'app-form-panel',
  imports: [FormItemComponent, PanelComponent],
  template: `
    <app-pos-panel [chosen]="isAnswered() ? (opened()!.name ?? 'Form') : null" (add)="add()"
      ><div class="list">
        @for (field of fields(); track field.id) {
          <!-- Whose the answers are is settled at the end, so pictures and files wait with them -->
          <app-form-item mode="item_label_left" [item]="field" [formSubmission]="submission" [uid]="null" />
        }</div
    ></app-pos-panel>
  `,
})
export class FormPanelComponent {
  private readonly pos = inject(PosTransaction);
  private readonly forms = inject(FormService);
  protected readonly opened = inject(Catalogue).forms.opened;

  /**
   * Reads the opened form once, at creation, so the panel may only be created while a form is
   * open.
   */
  protected readonly submission = signal<FormSubmissionRecord>({ ...newSubmission(), form: begun(this.opened()!), formId: null });
  /**
   * Conditions are checked against all items, so an answer can show or hide other fields. Hidden
   * ones remain in the submission.
   */
  protected readonly fields = computed(() => {
    const items = this.submission().form?.items ?? [];
    return items.filter((field) => this.forms.displayForConditionalCheck(field, items));
  });
  /**
   * A missing value is written as null, so the two don't count as different.
   */
  private readonly answers = () => textOf((this.submission().form?.items ?? []).map(({ value }) => value ?? null));
  /**
   * Must stand below submission, which it reads. Values that the form begins with are part of it
   * and so don't count as answers.
   */
  private readonly first = this.answers();
  protected readonly isAnswered = computed(() => this.answers() !== this.first);

  /**
   * Not awaited, so the form shows meanwhile. The customer is read only once, here.
   */
  constructor() {
    void this.forms.checkForDynamicSelectors(this.submission, this.pos.selectedUser()?.uid);
  }

  protected add() {
    this.pos.addToFormCart(this.submission().form!);
    this.opened.set(null);
  }
}
