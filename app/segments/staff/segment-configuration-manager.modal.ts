/*
 * Puts a question about one feature and one segment to the staff member and hands the answer back
 * through the overlay that opened it. The type input decides between a plain yes for showing or
 * hiding and a small form for a discount. The form edits a copy of the discount code, and the
 * heading and the summary sentence are worked out from that copy and the inputs, so they follow
 * what is typed. Closing passes on the copy together with a role, and the caller has to act on
 * both.
 */
import { Component, computed, inject, input, linkedSignal } from '@angular/core';
import { form, validate } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import type { DiscountCode } from '#domain/discounts';
import { type Asset, type SegmentRecord, newSegmentDiscount } from '#domain/segments';
import { asTitle } from '#domain/users';
import { moneyWriter } from '../../core/money';
import type { FieldRow } from '../../kit/field-rows';
import { FieldRowsComponent } from '../../kit/field-rows.component';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { Overlays } from '../../platform/overlays/overlays.service';

/**
 * The type picks which amount is asked for: "percentage" shows the slider from 0 to 100, "fixed"
 * shows the number field.
 */
const rows: readonly FieldRow<DiscountCode>[] = [
  {
    key: 'type',
    label: 'Type',
    control: 'choice',
    choices: [
      { value: 'percentage', label: 'Percentage' },
      { value: 'fixed', label: 'Fixed' },
    ],
  },
  { key: 'percentage', label: 'Amount (%)', control: 'slider', min: 0, max: 100, step: 1, when: ({ type }) => type === 'percentage' },
  { key: 'fixedDiscount', label: 'Amount ($)', control: 'number', when: ({ type }) => type === 'fixed' },
];

/** Asks whether a thing is to be shown to a segment only, or hidden from it, or what the segment saves on it. It stores nothing. */
@Component({
  selector: 'segment-configuration-manager',
  imports: [FieldRowsComponent, IonButton, IonContent, ModalHeaderComponent],
  template: `
    <app-modal-header [heading]="heading()" />
    <ion-content>
      <div class="page form">
        @if (isDiscount()) {
          <app-field-rows [rows]="rows" [form]="form" />
        }
        <p>{{ summary() }}</p>
        <div class="actions">
          @if (isDiscount() && mode() === 'edit') {
            <ion-button fill="outline" color="danger" (click)="close('delete')">Delete</ion-button>
          }
          <ion-button [disabled]="isDiscount() && form().invalid()" (click)="close('save')">{{
            mode() === 'edit' ? 'Save' : 'Add'
          }}</ion-button>
        </div>
      </div>
    </ion-content>
  `,
  styles: `
    p {
      margin: var(--space-16);
      text-align: center;
      text-wrap: balance;
    }
    .actions {
      display: flex;
      justify-content: center;
      gap: var(--space-12);
    }
  `,
})
export class SegmentConfigurationManagerModal {
  protected readonly money = moneyWriter();
  private readonly overlays = inject(Overlays);
  readonly type = input.required<'required' | 'restricted' | 'discount'>();
  readonly mode = input<'add' | 'edit'>('add');
  readonly feature = input.required<Asset>();
  readonly group = input.required<SegmentRecord>();
  /** The one to edit. */
  readonly code = input<DiscountCode>();

  /**
   * A template sees members of its class but not constants of the module, hence this field.
   */
  protected readonly rows = rows;
  protected readonly isDiscount = computed(() => this.type() === 'discount');
  /**
   * The copy keeps edits out of the object that the caller passed in, so closing without saving
   * leaves that one as it was. With no code given it starts from a new discount for this feature
   * and segment, and it starts over when an input that it has read changes.
   */
  private readonly subjectDiscountCode = linkedSignal(() => ({ ...(this.code() ?? newSegmentDiscount(this.feature(), this.group())) }));
  protected readonly form = form(this.subjectDiscountCode, (code) => {
    // An empty amount counts as 0 and passes, as does 0 itself; -1 is refused, which disables the
    // button.
    validate(code.fixedDiscount, ({ value }) =>
      (value() ?? 0) < 0 ? { kind: 'amount', message: "A discount can't be less than 0" } : null,
    );
  });

  protected readonly heading = computed(
    () => `${this.isDiscount() ? `${this.mode() === 'add' ? 'Add' : 'Edit'} discount ` : ''}'${asTitle(this.feature().title)}'`,
  );
  /**
   * A discount of type "percentage" with 20 reads "Add percentage (20%) discount code to ...",
   * while a fixed one goes through the money writer.
   */
  protected readonly summary = computed(() => {
    const { title, type: kind } = this.feature();
    const segment = this.group().name;
    if (!this.isDiscount()) {
      return `"${this.type() === 'required' ? 'Only show' : "Don't show"}" "${title} (${kind.name})" to users in the "${segment}" segment?`;
    }
    const { type, percentage, fixedDiscount } = this.subjectDiscountCode();
    const value = type === 'fixed' ? this.money(fixedDiscount) : `${percentage}%`;
    return `${this.mode() === 'add' ? 'Add' : 'Edit'} ${type} (${value}) discount code to ${kind.name} ${title} for users in the ${segment} segment?`;
  });

  /**
   * Showing and hiding have nothing to fill in, so they answer with an empty object and the role
   * alone. A deletion carries the edited copy too, which may differ from the stored code.
   */
  protected close(role: 'save' | 'delete') {
    return this.overlays.closeModal(this.isDiscount() ? this.subjectDiscountCode() : {}, role);
  }
}
