/*
 * Describes the editor of a shipping method as data, and leaves the drawing to the shared editor
 * page. The tabs name the record's fields with their controls and conditions, the draft loads and
 * holds the record, and the form joins that record to the rules derived from the tabs. The fields
 * are initialized from top to bottom, so the tabs and the draft have to stand before the form that
 * reads them.
 */
import { Component, inject, input } from '@angular/core';
import { form } from '@angular/forms/signals';
import { countryList } from '#domain/countries';
import { type ShippingMethodRecord, newShippingMethod, shippingMethodsPath } from '#domain/shipping';
import { AuthService } from '../../core/auth.service';
import { LocationService } from '../../core/location.service';
import { draft } from '../../kit/draft';
import type { Help } from '../../kit/editor-help.modal';
import { EditorPageComponent } from '../../kit/editor-page.component';
import { type EditorTab, rulesOf } from '../../kit/field-rows';
import { groupChoices } from '../../kit/group-choices';
import { locationChoices } from '../../kit/record-choices';

/**
 * Ties the minimum and maximum rows to the toggle above them: they depend on the record as it is
 * being edited, not on what was stored.
 */
const isAdaptive = ({ overridePricingWithAdaptive }: ShippingMethodRecord) => overridePricingWithAdaptive;

const help: Help = { paragraphs: [], lessons: 'shipping' };

/** Adds, edits and deletes one way of shipping. */
@Component({
  selector: 'shipping-method-crud',
  imports: [EditorPageComponent],
  template: `
    <app-editor-page
      heading="Shipping method"
      listRoute="/checkout/manager/shipping-methods"
      [draft]="draft"
      [form]="form"
      [help]="help"
      [texts]="{ added: 'Added shipping', saved: 'Saved shipping' }"
      [tabs]="tabs"
      [history]="false"
    />
  `,
})
export class ShippingMethodCrud {
  private readonly auth = inject(AuthService);
  private readonly locations = inject(LocationService);
  /**
   * Undefined when the route carries no id, as when a method is being added.
   */
  readonly smid = input<string>();
  protected readonly help = help;

  /**
   * Built once for each component, while it is constructed. `groupChoices()` and
   * `locationChoices()` are therefore called within Angular's injection context; moving them into
   * a callback that runs later would take them out of it. A row's `key` has to be a field of the
   * record, since the form finds the value and the rule by it.
   */
  protected readonly tabs: readonly EditorTab<ShippingMethodRecord>[] = [
    {
      value: 'shipping',
      label: 'Shipping',
      rows: [
        { key: 'name', label: 'Name', control: 'text' },
        { key: 'description', label: 'Description', control: 'text' },
        { key: 'price', label: 'Price', control: 'number' },
        {
          key: 'gst',
          label: 'Tax',
          control: 'choice',
          placeholder: 'Select',
          choices: [
            { value: 'inclusive', label: 'Inclusive' },
            { value: 'notApplicable', label: 'Not applicable' },
          ],
          // A function, so that the developer check is made when the row is considered and not
          // once during construction.
          when: () => this.auth.developer(),
        },
        { key: 'requiresAddress', label: 'Requires address', control: 'toggle' },
      ],
    },
    {
      value: 'disabled',
      label: 'Disabled',
      rows: [
        { key: 'disabled', label: 'Disabled', control: 'toggle' },
        { key: 'disabledMessage', label: 'Disabled message', control: 'text' },
      ],
    },
    {
      value: 'hurdle',
      label: 'Price hurdle',
      rows: [
        { key: 'makeFreeIfOverPriceHurdle', label: 'Free shipping over hurdle', control: 'toggle' },
        { key: 'freeShippingPriceHurdle', label: 'Free price hurdle', control: 'number', placeholder: 'price' },
      ],
    },
    {
      value: 'adaptive',
      label: 'Adaptive',
      rows: [
        {
          key: 'overridePricingWithAdaptive',
          label: 'Adaptive override',
          control: 'toggle',
          help: 'Costs what the products in the cart ask for this method, up to a maximum. Up to the minimum, it costs its own price.',
        },
        { key: 'adaptivePriceMin', label: 'Adaptive min', control: 'number', placeholder: 'price', when: isAdaptive },
        { key: 'adaptivePriceMax', label: 'Adaptive max', control: 'number', placeholder: 'price', when: isAdaptive },
      ],
    },
    {
      value: 'restrict',
      label: 'Restrict use',
      rows: [
        {
          key: 'restrictToCountries',
          label: 'Restrict to countries',
          control: 'choice',
          placeholder: 'Choose',
          several: true,
          search: true,
          choices: countryList.map((name) => ({ value: name, label: name })),
        },
        {
          key: 'requiredGroups',
          label: 'Only show segment',
          control: 'choice',
          placeholder: 'Choose',
          several: true,
          choices: groupChoices(),
        },
        {
          key: 'availableAt',
          label: 'Available at',
          control: 'choice',
          placeholder: 'Choose',
          several: true,
          choices: locationChoices(),
        },
      ],
    },
  ];
  /**
   * The field has the name of the imported function, but the bare `draft` in the initializer still
   * means the import.
   */
  protected readonly draft = draft<ShippingMethodRecord>({
    collection: shippingMethodsPath,
    // Read through a function because Angular sets inputs only after the constructor has run;
    // `this.smid()` read directly here would still be undefined.
    id: () => this.smid(),
    // Also put off until a new record is needed, so that it starts with the location strings as
    // they are at that moment.
    fresh: () => newShippingMethod(this.locations.locationsStrings()),
    changeType: 'shippingMethods',
  });
  /**
   * Rules come from the same tabs that are drawn, so a row that is added there brings its rule
   * along without a change here.
   */
  protected readonly form = form(this.draft.record, rulesOf(this.tabs));
}
