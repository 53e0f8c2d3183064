/*
 * Edits one product on the general editor page. Most fields come from the rows in tabs, while
 * options and inventory have components of their own, drawn according to the open tab. The draft
 * holds the record; add and save first settle its price, then let the draft write it. The
 * inventory tab reads the stored product but the options of the unsaved record, and it can ask the
 * page to add a product that isn't stored yet. The fields of the class build on one another, so
 * their order matters: draft, collection, tabs, form.
 */
import { Component, inject, input, signal } from '@angular/core';
import { FormField, form } from '@angular/forms/signals';
import { addressOf, features } from '#domain/collections';
import { type ProductRecord, newProduct } from '#domain/products';
import { codeBlock } from '../../code/code-block';
import { GroupsService } from '../../core/groups.service';
import { itemDraft } from '../../kit/collections/item-draft';
import { EditorPageComponent } from '../../kit/editor-page.component';
import { EditorToolsComponent } from '../../kit/editor-tools.component';
import { type EditorTab, type FieldRow, rulesOf, valuesOf } from '../../kit/field-rows';
import { locationChoices } from '../../kit/record-choices';
import { restrictLines } from '../../kit/restrict-tab.component';
import { InventoryTabComponent } from './inventory-tab.component';
import { productCollections } from './product-collections';
import { detailRows, help, optionRows } from './product-crud.rows';
import { ProductOptionsComponent } from './product-options.component';
import { shippingPrice } from './shipping-prices';

/** Old records hold it as text. */
const numberIn = (price: unknown) => {
  // "12.50" gives 12.5, and text after the number is ignored. Null turns into the text "null",
  // which isn't a number, so it comes back as null.
  const number = parseFloat(String(price));
  return Number.isNaN(number) ? null : number;
};

/** Adds, edits and deletes one product. */
@Component({
  selector: 'product-crud',
  imports: [EditorPageComponent, EditorToolsComponent, FormField, InventoryTabComponent, ProductOptionsComponent],
  template: `
    @let id = draft.id();
    <app-editor-page
      #page
      heading="Product"
      [listRoute]="draft.listRoute()"
      [draft]="editor"
      [form]="form"
      [texts]="{ added: 'Added product', saved: 'Saved product' }"
      [help]="help"
      helpId="product-helper-modal"
      [tabs]="tabs"
      [(tab)]="segment"
    >
      <app-editor-tools slot="fixed" type="product" [feature]="draft.record()" [route]="id && addressOf(features.products.items, id)" />
      @switch (segment()) {
        @case ('options') {
          <app-product-options [formField]="$any(form.options)" />
        }
        @case ('inventory') {
          <app-inventory-tab [product]="draft.stored()" [productId]="id" [options]="draft.record().options" (missing)="page.add()" />
        }
      }
    </app-editor-page>
  `,
})
export class ProductCrud {
  private readonly groups = inject(GroupsService);
  readonly pid = input<string>();
  protected readonly addressOf = addressOf;
  protected readonly features = features;
  protected readonly help = help;

  /**
   * Bound both ways to the page's tab, so that the switch in the template follows a click on a
   * tab.
   */
  protected readonly segment = signal('details');
  protected readonly draft = itemDraft<ProductRecord>(productCollections, {
    id: () => this.pid(),
    fresh: newProduct,
    changeType: 'product',
    editType: 'products',
  });
  /**
   * The draft with two methods replaced. The page gets this one, because the draft's own add and
   * save would store the price unsettled.
   */
  protected readonly editor = {
    ...this.draft,
    add: () => {
      this.settlePrice();
      return this.draft.add();
    },
    save: () => {
      this.settlePrice();
      return this.draft.save();
    },
  };

  /**
   * The draft's own row for the collection under other words, with the name of the collection kept
   * in step. It has to stand before tabs, which reads it while the class is being set up.
   */
  private readonly collection: FieldRow<ProductRecord> = {
    ...this.draft.collectionRow,
    label: 'Switch collection',
    placeholder: 'Choose',
    also: (product) => {
      // Null if the choices aren't there yet or none has the product's collection as its value.
      const name = valuesOf(this.draft.collectionRow.choices)?.find(({ value }) => value === product.collection)?.label ?? null;
      const another = this.draft.collectionRow.also!(product);
      // If the draft's own step sets the collection too, the name found above no longer fits and
      // is cleared. Otherwise, choosing the one labelled "Shirts" stores "Shirts" as the name.
      // What the draft returns is spread last and wins.
      return { collectionName: 'collection' in another ? null : name, ...another };
    },
  };
  protected readonly tabs: readonly EditorTab<ProductRecord>[] = [
    { value: 'details', label: 'Details', rows: detailRows },
    { value: 'options', label: 'Options', rows: optionRows },
    { value: 'inventory', label: 'Inventory' },
    {
      value: 'settings',
      label: 'Settings',
      rows: [
        {
          label: 'Add to segment on purchase',
          key: 'addToGroup',
          control: 'choice',
          several: true,
          help: 'Whoever buys it joins them, once it is paid.',
          // Null stands for choices that are still loading, which an empty list would not tell
          // from a shop without groups. The id is stored, so renaming a group doesn't break the
          // link.
          choices: () =>
            this.groups.loading() ? null : this.groups.groups().map(({ id, name }) => ({ value: id, label: (name ?? '').toLowerCase() })),
        },
        { label: 'Allow quantity select', key: 'allowQuantitySelect', control: 'toggle' },
        { label: 'CTA', key: 'addToOrderCta', control: 'text' },
        {
          label: 'Tax',
          key: 'gst',
          control: 'choice',
          placeholder: 'Choose',
          choices: [
            { value: 'inclusive', label: 'Inclusive' },
            { value: 'notApplicable', label: 'Not applicable' },
          ],
        },
        this.collection,
        { label: 'Pre markdown price', key: 'preMarkdownPrice', control: 'number' },
        {
          label: 'Display as % markdown',
          key: 'showMarkdownAsPercentage',
          control: 'toggle',
          // Neither null nor 0 counts as a price from before, so the toggle has no place then.
          when: ({ preMarkdownPrice }) => !!preMarkdownPrice,
        },
        { label: 'Link on purchase', key: 'onPurchaseRoute', control: 'link' },
        { label: 'Link on add to cart', key: 'onAddToCartRoute', control: 'link' },
        {
          label: 'Currently unavailable',
          key: 'currentlyUnavailable',
          control: 'choice',
          several: true,
          choices: locationChoices(),
          help: 'Members of these locations see it, but can’t buy it.',
        },
        {
          label: 'Adaptive shipping',
          key: 'adaptiveShipping',
          control: 'list',
          of: shippingPrice(),
          help: 'What it costs to ship, for shipping methods with "Adaptive override".',
        },
        {
          label: 'Detail blocks',
          key: 'detailMarkdown',
          control: 'list',
          of: codeBlock,
          help: 'Shown in place of the images; one with the title "post" below the details.',
        },
      ],
    },
    { value: 'restrict', label: 'Restrict', restrict: restrictLines },
  ];
  /**
   * Takes its rules from the same tabs that the page draws, so a row added there brings its rules
   * along.
   */
  protected readonly form = form(this.draft.record, rulesOf(this.tabs));

  private settlePrice() {
    // Changes the record itself, so the form shows the settled numbers as well. It may run
    // repeatedly, as a number comes out unchanged.
    this.draft.record.update((product) => {
      // Both prices get the same value: a base price of "20" is stored as 20 in basePrice and
      // price, whatever price held before. A base price that can't be read makes both null.
      const price = numberIn(product.basePrice);
      return { ...product, basePrice: price, price };
    });
  }
}
