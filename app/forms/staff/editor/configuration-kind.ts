/*
 * Describes how one setting of a form field is listed and edited, with the keys narrowed to those
 * that the field's type offers.
 */
import type { FormFieldConfiguration } from '#domain/forms/form';
import type { ElementKind } from '../../../kit/field-rows';
import { type ConfigurationKey, isSwitch, keys, keysOf } from './configuration-keys';
import type { FormItemType } from './field-types';

export type Configuration = FormFieldConfiguration & Record<string, unknown>;

export interface ConfigurationKind extends ElementKind<Configuration> {
  /** Those that the field's type offers. */
  offered: readonly ConfigurationKey[];
}

/** A setting of a field. Which ones there are depends on the field's type. */
export const configurationKind = ({ value: type }: FormItemType): ConfigurationKind => ({
  offered: keysOf(type),
  name: 'Configuration',
  fresh: () => ({ key: null, value: null }),
  // The type's own keys come first, then all keys, so a setting left over from another type still
  // gets a name. A key in neither list shows as itself.
  title: ({ key }) => [...keysOf(type), ...keys].find(({ keyName }) => keyName === key)?.name ?? key,
  note: ({ value }) => (Array.isArray(value) ? value.join(', ') : (value as string | null)),
  rows: [
    {
      label: 'Key',
      key: 'key',
      control: 'choice',
      choices: keysOf(type).map(({ name, keyName }) => ({ value: keyName, label: name })),
      expected: true,
      // An empty switch starts as the text 'true', not the boolean. A value already there is kept.
      also: ({ key, value }) => ({ value: value || !isSwitch(key) ? value : 'true' }),
    },
  ],
  modal: () => import('./form-item-configuration-crud.modal').then((m) => m.FormItemConfigurationCrudModal),
});
