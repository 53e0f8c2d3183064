/*
 * Edits one discount code, which is an entry in the checkout settings' list and not a document of
 * its own. That is why the draft comes from codeDraft, which finds the code in that list, and not
 * from the general draft. The tabs hold the rows with their conditions, and the form takes its
 * rules from those same tabs. Limiting a code to one user goes through a name search whose result
 * is written straight into the draft's record. The live settings are read here as well, to warn
 * when a code cannot be typed yet.
 */
import { Component, computed, inject } from '@angular/core';
import { form, validate } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { dayjs } from '#domain/dates';
import { type CheckoutSettings, checkoutSettingsPath } from '#domain/checkout';
import { type DiscountCode, canBeTyped } from '#domain/discounts';
import type { Data } from '#domain/documents';
import { contactOf, nameOf } from '#domain/user-records';
import { asTitle } from '#domain/users';
import { UserSearchPosService } from '../../accounts/user-search-pos.service';
import { pagePath } from '../../core/address';
import { live } from '../../core/live';
import { PeopleService } from '../../core/people.service';
import type { Help } from '../../kit/editor-help.modal';
import { EditorPageComponent } from '../../kit/editor-page.component';
import { type Choice, type EditorTab, rulesOf } from '../../kit/field-rows';
import { RowDirective } from '../../kit/field-rows.component';
import { groupChoices } from '../../kit/group-choices';
import { ListRowComponent } from '../../kit/list-row.component';
import { DATABASE } from '../../platform/hosts';
import { codeDraft } from './code-draft';

const help: Help = { paragraphs: [], lessons: 'discount' };

/** Adds, edits and deletes one discount code. */
@Component({
  selector: 'discount-code-crud',
  imports: [EditorPageComponent, IonButton, IonIcon, IonInput, IonItem, ListRowComponent, RowDirective],
  template: `
    <app-editor-page
      heading="Discount"
      listRoute="/checkout/manager/discount"
      [draft]="draft"
      [form]="form"
      [help]="help"
      [texts]="{ added: 'Saved discount', saved: 'Saved discount' }"
      [tabs]="tabs"
      [history]="false"
    >
      <ng-template appRow="onlyUid">
        @if (draft.record().onlyUid; as uid) {
          <app-list-row class="capitalize" icon="person-circle-outline" [heading]="person()" [line]="'Limited to user ID: ' + uid">
            <ion-button actions fill="clear" color="medium" aria-label="Remove the user" (click)="clearUser()">
              <ion-icon slot="icon-only" name="close-circle" aria-hidden="true" />
            </ion-button>
          </app-list-row>
        } @else {
          <div class="search">
            <ion-item>
              <ion-input
                labelPlacement="stacked"
                label="First name"
                [debounce]="2000"
                [value]="search.firstName()"
                (ionInput)="search.firstName.set($any($event.detail.value) ?? '')"
              />
            </ion-item>
            <ion-item>
              <ion-input
                labelPlacement="stacked"
                label="Last name"
                [debounce]="2000"
                [value]="search.lastName()"
                (ionInput)="search.lastName.set($any($event.detail.value) ?? '')"
              />
            </ion-item>
          </div>
          @if (search.displaySearch()) {
            @for (user of search.users(); track user.id) {
              <app-list-row
                opens
                class="capitalize"
                icon="person-circle-outline"
                [detail]="false"
                [image]="user.photo"
                [heading]="nameOf(user)"
                [line]="contactOf(user)"
                (press)="setUser(user.id)"
              />
            } @empty {
              @if (search.users.loading()) {
                <p class="muted">Searching …</p>
              } @else {
                <p class="none">Nobody found.</p>
              }
            }
            @if (search.mayBeMore()) {
              <p class="muted">These are the first that fit. Type more of the name to see others.</p>
            }
          }
        }
      </ng-template>
    </app-editor-page>
  `,
  styles: `
    .search {
      display: flex;
    }
    .search > * {
      flex: 1;
    }
    p {
      margin: 0;
      padding: var(--space-4) var(--space-16) var(--space-16);
    }
    .none {
      color: var(--ion-color-danger);
    }
  `,
})
export class DiscountCodesCrud {
  /**
   * A template reaches only members of its class, so the imported functions are held as fields.
   */
  protected readonly contactOf = contactOf;
  protected readonly nameOf = nameOf;
  private readonly database = inject(DATABASE);
  private readonly people = inject(PeopleService);
  protected readonly search = inject(UserSearchPosService);
  protected readonly help = help;

  private readonly settings = live(() => this.database.doc<CheckoutSettings>(checkoutSettingsPath));
  /**
   * This and products have to be set before tabs, which takes them over as values while it is
   * being built. Both in turn need database above them.
   */
  private readonly bookables = this.choicesOf('bookables/bookables/bookables', 'name');
  private readonly products = this.choicesOf('products', 'title');

  /**
   * Each when gets the code as it now stands in the form, so the rows follow the choices made in
   * other rows, even those on another tab.
   */
  protected readonly tabs: readonly EditorTab<DiscountCode>[] = [
    {
      value: 'code',
      label: 'Code',
      rows: [
        { key: 'name', label: 'Name', control: 'text' },
        {
          key: 'type',
          label: 'Code type',
          control: 'choice',
          choices: ['percentage', 'fixed'].map((type) => ({ value: type, label: asTitle(type) })),
        },
        { key: 'fixedDiscount', label: 'Fixed discount ($)', control: 'number', when: ({ type }) => type === 'fixed' },
        {
          key: 'percentage',
          label: 'Percentage discount (%)',
          control: 'number',
          // Exactly one of the two amounts is shown for a known type: with fixed the dollar amount
          // appears and this row is hidden, with percentage it is the other way round.
          when: ({ type }) => type === 'percentage',
        },
        { key: 'code', label: 'Code', control: 'text' },
        {
          label: 'Members can’t type it anywhere yet. Enable discounts above the list of codes.',
          control: 'warning',
          // A code that applies itself needs no typing, so it gets no warning. The check for
          // settings holds the warning back until they have been read; without it canBeTyped would
          // be called with nothing.
          when: (code) => !code.autoApply && !!this.settings() && !canBeTyped(code, this.settings()!),
        },
      ],
    },
    {
      value: 'limitUsage',
      label: 'Limit usage',
      rows: [
        {
          key: 'expiryDate',
          label: 'Expiry date',
          control: 'date',
          // It can be used all that day
          also: ({ expiryDate }) => ({ expiryDate: expiryDate && dayjs(expiryDate).endOf('day').toDate() }),
        },
        {
          key: 'restrictedUse',
          label: 'Limit usage to',
          control: 'choice',
          choices: [
            { value: 'purchases', label: 'Purchases' },
            { value: 'bookings', label: 'Bookings' },
            { value: null, label: 'Either' },
          ],
        },
        {
          key: 'onlyBookable',
          label: 'Limit to bookable',
          control: 'choice',
          placeholder: 'Choose',
          search: true,
          choices: this.bookables,
          // Offered for bookings alone. With purchases the product row takes its place, and with
          // Either neither is shown.
          when: ({ restrictedUse }) => restrictedUse === 'bookings',
        },
        {
          key: 'onlyProduct',
          label: 'Limit to product',
          control: 'choice',
          placeholder: 'Choose',
          search: true,
          choices: this.products,
          when: ({ restrictedUse }) => restrictedUse === 'purchases',
        },
        { key: 'firstPurchase', label: 'First purchase', control: 'toggle' },
        { key: 'singleUse', label: 'Single use', control: 'toggle', help: 'Each person can type it for one order or booking.' },
      ],
    },
    {
      value: 'limitUsers',
      label: 'Limit users',
      rows: [
        {
          key: 'onlyGroup',
          label: 'Only segment',
          control: 'choice',
          placeholder: 'Choose',
          search: true,
          choices: orNone(groupChoices(), 'none'),
          help: 'Of a booking for several people it pays for the member, not for friends.',
          // A code is limited to a segment or to a user, not both: each row hides once the other
          // is filled. To change from one to the other, the first has to be cleared, by its none
          // choice or by the remove button. Auto apply appears when either is set.
          when: ({ onlyUid }) => !onlyUid,
        },
        { key: 'onlyUid', label: 'Only user', control: 'own', when: ({ onlyGroup }) => !onlyGroup },
        { key: 'autoApply', label: 'Auto apply', control: 'toggle', when: ({ onlyUid, onlyGroup }) => !!(onlyUid || onlyGroup) },
      ],
    },
  ];
  /**
   * The address gives the place in the list, such as 0 for the first code, or add for a new one.
   * It is read once, when the page is created.
   */
  protected readonly draft = codeDraft(pagePath().get('dcid'));
  protected readonly form = form(this.draft.record, (code) => {
    // The rules come from the tabs, which must therefore be declared above. The check below is
    // added to them for the one rule that depends on the draft.
    rulesOf(this.tabs)(code);
    // The code text is required only while the draft has no id, that is, before it is added. Ids
    // are strings, so the first code's id of 0 still counts as present. Returning null means there
    // is no error.
    validate(code.code, ({ value }) => (this.draft.id() || value() ? null : { kind: 'code', message: 'Code is missing' }));
  });

  /**
   * Looks up the name for the stored user id. It is empty when no user is set, and also when the
   * lookup has no record to give, in which case the row still shows the id on its second line.
   */
  protected readonly person = computed(() => {
    const uid = this.draft.record().onlyUid;
    const [person] = uid ? this.people.byId([uid]) : [];
    return person ? nameOf(person) : '';
  });

  protected setUser(onlyUid: string) {
    // Makes a new object and does not change the old one, because a signal tells its readers
    // nothing when the same object is set again.
    this.draft.record.update((code) => ({ ...code, onlyUid }));
  }

  protected clearUser() {
    // Null brings the name inputs back in place of the user, and makes the segment row available
    // again.
    this.draft.record.update((code) => ({ ...code, onlyUid: null }));
    this.search.clear();
  }

  /**
   * Makes the choices from a collection, in the order of its index field. While the records load
   * the result is null and not an empty list, so that a list still on its way can be told from one
   * with no entries. A record without the named field gets an empty label instead of undefined.
   */
  private choicesOf(collection: string, name: string) {
    const records = live(() => this.database.collection<Data>(collection).orderBy('index'), []);
    return orNone(
      () => (records.loading() ? null : records().map((record) => ({ value: record['id'], label: record[name] ?? '' }))),
      'None',
    );
  }
}

/**
 * Adds a last choice with the value null, by which a limit can be taken off again: two products
 * give three choices. Null from choices is passed on, so that the extra choice does not appear
 * before the others. The class above can use this constant although it is declared later, since
 * its fields are set when an instance is made, after the module has run.
 */
const orNone = (choices: () => Choice[] | null, none: string) => () => {
  const found = choices();
  return found && [...found, { value: null, label: none }];
};
