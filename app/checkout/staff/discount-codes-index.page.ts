/*
 * Lists the discount codes kept in the checkout settings and lets staff switch on where members
 * may type them. The same settings document is used in two ways: `settings` follows it live and
 * feeds the list, while `draft` holds the two switches as they are being edited. The editor
 * actions appear only once that draft has changed. The `mode` in the address narrows both the list
 * and the switches. Pressing a row or the add button leaves for the route of a single code.
 */
import { Component, computed, inject } from '@angular/core';
import { form } from '@angular/forms/signals';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type CheckoutSettings, checkoutSettingsPath } from '#domain/checkout';
import { type DiscountCode, discountAmount } from '#domain/discounts';
import { splitPath } from '#domain/paths';
import { pageQuery } from '../../core/address';
import { live } from '../../core/live';
import { draft } from '../../kit/draft';
import { EditorActionsComponent } from '../../kit/editor-actions.component';
import type { Help } from '../../kit/editor-help.modal';
import { EmptyComponent } from '../../kit/empty.component';
import type { FieldRow } from '../../kit/field-rows';
import { FieldRowsComponent } from '../../kit/field-rows.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { StaffPageComponent } from '../../kit/staff-page.component';
import { UploadSettingComponent } from '../../kit/upload-setting.component';
import { DATABASE } from '../../platform/hosts';

type Switches = Pick<CheckoutSettings, 'allowDiscountCheckout' | 'allowDiscountBookings'>;

/**
 * The draft wants a collection and an id apart, while `settings` takes the whole path; splitting
 * the one constant keeps both on the same document.
 */
const { collection, id } = splitPath(checkoutSettingsPath);
const help: Help = { heading: 'Discounts', paragraphs: [], lessons: 'discount' };
/**
 * Keyed by a code's `restrictedUse`. A code without a restriction never reaches this lookup, as
 * the template gives it a plain arrow.
 */
const icons = { bookings: 'calendar', purchases: 'cart' };
/** What the address can narrow the page to, and the codes that are of no use there. */
const modes = {
  store: { other: 'bookings', switch: 'allowDiscountCheckout' },
  booking: { other: 'purchases', switch: 'allowDiscountBookings' },
} as const;
/**
 * A key here is the draft's field and also what a mode's `switch` names. As it is typed as a plain
 * string, a key that matches no mode still compiles, but its row is gone whenever the page is
 * narrowed.
 */
const switches: readonly (FieldRow<Switches> & { key: string })[] = [
  {
    key: 'allowDiscountCheckout',
    label: 'Enable store discounts',
    control: 'toggle',
    help: 'Members can type a code at the checkout.',
  },
  {
    key: 'allowDiscountBookings',
    label: 'Enable booking discounts',
    control: 'toggle',
    help: 'Members can type a code when they book.',
  },
];

/** The discount codes, and whether members can type any. */
@Component({
  selector: 'discount-codes-index',
  imports: [
    EditorActionsComponent,
    EmptyComponent,
    FieldRowsComponent,
    IonButton,
    IonIcon,
    ListRowComponent,
    StaffPageComponent,
    UploadSettingComponent,
  ],
  template: `
    <app-staff-page heading="Discounts" backTo="/controls/checkout" [changes]="draft.path()" [help]="help">
      <ng-container ngProjectAs="[actions]">
        @if (draft.changed()) {
          <app-editor-actions
            listRoute="/controls/checkout"
            [draft]="draft"
            [form]="form"
            [texts]="{ added: '', saved: 'Saved' }"
            [deletable]="false"
          />
        }
        <ion-button fill="clear" aria-label="Add" (click)="open('add')">
          <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
        </ion-button>
      </ng-container>
      @if (settings()) {
        <app-field-rows [rows]="switches()" [form]="form" />
        <h2 class="section">Codes</h2>
        @if (codes().length) {
          <div class="list">
            @for (code of codes(); track $index) {
              <app-list-row
                opens
                [icon]="code.restrictedUse ? icons[code.restrictedUse] : 'caret-forward'"
                [heading]="code.name ?? ''"
                [line]="discountAmount(code)"
                [note]="code.code"
                (press)="open(place(code))"
              />
            }
          </div>
          <app-upload-setting type="discount_codes" />
        } @else {
          <app-empty icon="pricetag-outline" line="Codes with which people pay less at the checkout." />
        }
      } @else {
        <app-empty [of]="settings" icon="pricetag-outline" />
      }
    </app-staff-page>
  `,
})
export class DiscountCodesIndex {
  private readonly database = inject(DATABASE);
  private readonly router = inject(Router);
  private readonly query = pageQuery();
  protected readonly help = help;
  protected readonly icons = icons;
  protected readonly discountAmount = discountAmount;

  /**
   * Undefined when the address has no mode or an unknown one, whatever the cast says; `codes` and
   * `switches` then leave everything in.
   */
  private readonly mode = computed(() => modes[this.query.get('mode') as keyof typeof modes]);
  protected readonly settings = live(() => this.database.doc<CheckoutSettings>(checkoutSettingsPath));
  /**
   * Codes without a restriction stay in either mode. With an unrestricted code, one for bookings
   * and one for purchases, in that order, mode `store` shows the first and the third. The filter
   * hands on the very objects of `settings`, which `place` needs, as it searches by identity: the
   * third code opens as 2, though it is second on the page. A copied object would give -1.
   */
  protected readonly codes = computed(() => {
    const codes = this.settings()?.discountCodes ?? [];
    return codes.filter(({ restrictedUse }) => !this.mode() || restrictedUse !== this.mode().other);
  });
  /**
   * The bare `switches` in the callback is the constant above, not this field, which would need
   * `this`.
   */
  protected readonly switches = computed(() => switches.filter(({ key }) => !this.mode() || key === this.mode().switch));

  /**
   * Only the two switches are typed as part of this draft; the codes are read from `settings`
   * instead.
   */
  protected readonly draft = draft<Switches>({
    collection,
    // There is one settings document, so the id is fixed and doesn't come from the address.
    id: () => id,
    fresh: () => ({ allowDiscountCheckout: false, allowDiscountBookings: false }),
    changeType: 'checkout-settings',
    settings: true,
  });
  protected readonly form = form(this.draft.record);

  /** Codes have no id: their address is their place in the whole list. */
  protected place = (code: DiscountCode) => this.settings()!.discountCodes.indexOf(code);

  /**
   * Takes the word `add` for a new code, or the number that `place` found for an existing one.
   */
  protected open(dcid: string | number) {
    return this.router.navigate(['/checkout/manager/discount', dcid]);
  }
}
