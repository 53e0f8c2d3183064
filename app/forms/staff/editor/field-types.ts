/*
 * Holds the table of field types that the form editor offers, together with the lookup of a single
 * entry. fieldKind goes through the table for its type choices and its settings rows, and uses the
 * lookup for a field's icon and label.
 */
import type { FieldType } from '#domain/forms/form';

export interface FormItemType {
  label: string;
  value: FieldType;
  icon: string;
  /** What stands in place of its settings while there are none. */
  message: string;
}

const customized = (what: string) => `You can customize the ${what} by adding configurations`;

/**
 * The order here is the order of the choices in the editor. A label can be reworded freely, but
 * the value is what a field keeps as its type, so changing one would leave existing fields without
 * a match.
 */
export const formItemTypes: readonly FormItemType[] = [
  { label: 'Text', value: 'input_text', icon: 'text-outline', message: customized('text') },
  { label: 'Number', value: 'input_number', icon: 'calculator-outline', message: customized('number') },
  { label: 'Extended text', value: 'text_area', icon: 'reader-outline', message: customized('extended text') },
  { label: 'Image', value: 'image', icon: 'camera-outline', message: customized('image') },
  { label: 'File', value: 'file', icon: 'document-attach-outline', message: customized('file') },
  {
    label: 'Range',
    value: 'range',
    icon: 'options-outline',
    message: 'Default range is 0 to 10 you can customize the range by adding configurations',
  },
  { label: 'Location', value: 'location', icon: 'location-outline', message: customized('location') },
  { label: 'Single select', value: 'radio_select', icon: 'radio-button-on-outline', message: customized('radio select') },
  { label: 'Multiple select', value: 'checkbox_select', icon: 'checkbox-outline', message: customized('checkbox select') },
  { label: 'Date', value: 'date', icon: 'calendar-outline', message: 'Date' },
  { label: 'Toggle (on/off)', value: 'toggle', icon: 'toggle-outline', message: 'toggle' },
  { label: 'Signature', value: 'signature', icon: 'create-outline', message: 'Signature' },
  {
    label: 'Dictionary',
    value: 'map',
    icon: 'book-outline',
    message: 'You must provide the id of the form to configure this map',
  },
  { label: 'Array', value: 'array', icon: 'albums-outline', message: 'You must provide the id of the form to configure this array' },
  {
    label: 'Picker',
    value: 'picker',
    icon: 'swap-vertical-outline',
    message: 'You must provide column names and options/values for this picker',
  },
];

/**
 * Null, as in a field whose type is not chosen yet, matches nothing and gives undefined. Callers
 * bring their own fallback, such as the raw type in place of the label.
 */
export const typeOf = (value: FieldType | null): FormItemType | undefined => formItemTypes.find((type) => type.value === value);
