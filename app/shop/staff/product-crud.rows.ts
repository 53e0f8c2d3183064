/*
 * Describes as plain data how the basic fields of a product and the rules for its options are
 * edited, and what the editor's help says. The two row lists tie each control to a key of
 * `ProductRecord`, and a row with `when` depends on the product being edited. Nothing here reads
 * or saves a product.
 */
import type { ProductRecord } from '#domain/products';
import type { Help } from '../../kit/editor-help.modal';
import type { FieldRow } from '../../kit/field-rows';

/**
 * Only the name is `required`. The price is merely `expected`, since a product without one is
 * still kept and shown, and an empty price differs from a price of 0.
 */
export const detailRows: readonly FieldRow<ProductRecord>[] = [
  { label: 'Name', key: 'title', control: 'text', required: true },
  { label: 'Description', key: 'description', control: 'textarea' },
  {
    label: 'Price',
    key: 'basePrice',
    control: 'number',
    placeholder: '10',
    expected: true,
    help: 'What has none is shown, but not sold. Type 0 for what is free.',
  },
  { label: 'Images', key: 'imageUrls', control: 'images' },
  { label: 'Icon', key: 'icon', control: 'icon' },
];

/**
 * Both option rows hang on this, so a single option is enough to bring up the two toggles. The
 * record must carry an array, even an empty one, as `length` is read without a check.
 */
const hasOptions = ({ options }: ProductRecord) => options.length > 0;

export const optionRows: readonly FieldRow<ProductRecord>[] = [
  {
    label: 'Require option category select',
    key: 'mandatoryCategorySelect',
    control: 'toggle',
    when: hasOptions,
    help: 'Members choose something from each category before they can buy. Without it they can buy with nothing chosen.',
  },
  {
    label: 'No multi in-category option select',
    key: 'disallowMultiInCategorySelect',
    control: 'toggle',
    when: hasOptions,
    help: 'Members choose only one from each category, such as one size.',
  },
];

export const help: Help = {
  heading: 'Product',
  paragraphs: [
    'Welcome to the product editor.',
    'This page allows you to create and customize the products in your app.',
    'You can click on the tabs at the top of the page to expose various controls for your product.',
    'The Details tab allows you to add in the basic information of your product to get it up and running.',
    'The Options tab allows you to expand a product offering using priced options divided into groups and categories.',
    'The Inventory tab allows you to add trackers and monitor the amount of products currently available and/or how many have been sold.',
    'The Advanced tab allows you to fine-tune the details of this product.',
    'The Restrict tab allows you to limit the access of the product to certain users.',
    'If you have any questions, click below to watch extensive video lessons on the product editor.',
  ],
  lessons: 'products',
};
