/*
 * Describes how one field of a form is listed, edited, summed up and checked. The rows are
 * declared once for all types, and their conditions pick those that suit the field at hand, which
 * is why several rows share a key. The form being edited and the stored one are both read at the
 * time of use, and comparing them shows whether a field is new or its answer key has changed.
 * Settings of a type are handed on to configurationKind, with one list row for each type that has
 * any.
 */
import { newId } from '#domain/documents';
import { answerKey, defaultValue } from '#domain/forms/answers';
import { optionsOf, selectKind, settingOf } from '#domain/forms/fields';
import { type FormField, type FormRecord, newField } from '#domain/forms/form';
import type { Choice, ElementKind, FieldRow } from '../../../kit/field-rows';
import { conditionText, operators, usualCondition } from './conditions';
import { keysOf } from './configuration-keys';
import { configurationKind } from './configuration-kind';
import { formItemTypes, typeOf } from './field-types';
import { keyProblem, storedKey } from './form-rules';

interface FormAround {
  /** The form as it is edited. */
  form(): FormRecord;
  /**
   * Null when no form is stored, and then every field counts as new.
   */
  stored(): FormRecord | null;
  /** All segments, or null until they are known. */
  groups(): readonly Choice[] | null;
}

/** What stored records call their answers. */
export const keysWarning = 'If you change this value all existing object keys will be invalidated. Hence all data will be lost.';

/**
 * Tests a default by working it out and dropping the result. If defaultValue throws, the message
 * of its error becomes the problem shown to the editor; null means that it went through.
 */
const defaultOf = (field: FormField): string | null => {
  try {
    defaultValue(field);
    return null;
  } catch (error) {
    return (error as Error).message;
  }
};

export interface FieldKind extends ElementKind<FormField>, Pick<FormAround, 'form'> {
  /** What can be chosen where a condition is about a select. */
  options(field: FormField): readonly Choice[];
}

/** A field of the form. */
export function fieldKind({ form, stored, groups }: FormAround): FieldKind {
  // Finds the field whose answer decides whether this one is shown. The result is undefined
  // without a condition, and also when the condition names a field that is no longer in the form.
  const deciding = ({ conditionalItemId }: FormField) => form().items.find(({ id }) => id === conditionalItemId);
  // An empty list covers both a deciding field without options and no deciding field at all. The
  // conditional value rows rely on this to choose between free text and options.
  const options = (field: FormField) => {
    const decides = deciding(field);
    return decides ? optionsOf(decides).map(({ id, label }) => ({ value: id, label })) : [];
  };
  // Compares ids, so a stored field that has been renamed still counts as stored.
  const isStored = ({ id }: FormField) => !!stored()?.items?.some((field) => field.id === id);

  // Makes a row condition out of types: hasType('map', 'array') holds for a field of either type.
  const hasType =
    (...types: FormField['type'][]) =>
    ({ type }: FormField) =>
      types.includes(type);
  const isConditional = ({ conditionalItemId }: FormField) => !!conditionalItemId;
  // An operator type can be left over after the condition is removed, so the type alone does not
  // bring up a value row.
  const comparesWith = (type: FormField['conditionalOperatorType']) => (field: FormField) =>
    isConditional(field) && field.conditionalOperatorType === type;

  // Shared by the default value rows, which write to the same key with different controls. Their
  // types must not overlap, or one field would show two inputs for one value.
  const start = { label: 'Default value', key: 'value' } as const;
  // The conditional value rows share one key in the same way, split by operator type and, for
  // text, by whether there are options.
  const required = { key: 'conditionalRequiredValue' } as const;

  const rows: readonly FieldRow<FormField>[] = [
    {
      label: 'Type',
      key: 'type',
      control: 'choice',
      choices: formItemTypes.map(({ value, label }) => ({ value, label })),
      expected: true,
      // What one kind of field begins with means nothing to another
      also: () => ({ value: null }),
    },
    { label: 'Name', key: 'name', control: 'text', expected: true },
    {
      label: keysWarning,
      control: 'warning',
      // Warns when the key that stored answers use differs from the one the form gives now. A null
      // stored key leaves nothing to compare, so there is no warning.
      when(field) {
        const key = storedKey(field, stored());
        return key !== null && key !== answerKey(field, form().object_property);
      },
    },
    {
      label: 'Options',
      key: 'configurations',
      control: 'own',
      // The kind of select becomes part of the setting's key. Once that path is set, the row for
      // entering options by hand is hidden.
      when: (field) => !!selectKind(field) && !settingOf(field, `dynamic_${selectKind(field)}_options_path`),
    },
    { label: 'Form', key: 'configurations', control: 'own', when: hasType('map', 'array') },
    {
      label: 'Group',
      key: 'groupId',
      control: 'choice',
      // Fields keep the id of their group, so renaming a group does not move them out of it.
      choices: () => (form().itemGroups ?? []).map(({ id, name }) => ({ value: id, label: name || 'unnamed' })),
      when: () => !!form().itemGroups?.length,
    },
    { label: 'Required', key: 'required', control: 'toggle' },
    { ...start, control: 'text', when: hasType('input_text', 'image', 'file', 'signature', 'picker') },
    { ...start, control: 'number', when: hasType('input_number', 'range') },
    { ...start, control: 'textarea', when: hasType('text_area') },
    { ...start, control: 'toggle', when: hasType('toggle') },
    {
      ...start,
      control: 'text',
      when: hasType('location'),
      help: '"Lat,Lng" by default or "Geocode" if configured',
    },
    {
      ...start,
      control: 'text',
      when: hasType('radio_select'),
      help: 'If options have ids, enter default option id. Else enter default option name.',
    },
    {
      ...start,
      control: 'own',
      when: hasType('checkbox_select'),
      help:
        'Enter comma separated values for selected default options. If options have ids, use default option ids. Else use default option ' +
        'names.',
    },
    {
      ...start,
      control: 'date',
      asText: true,
      when: hasType('date'),
      help: '"IsoDateTime" string by default or "Date" => "Timestamp" if configured.',
    },
    {
      ...start,
      control: 'own',
      when: hasType('map'),
      help: 'Enter valid JSON and it will be parsed into an object. Ensure the shape of the object matches the subordinate form',
    },
    {
      ...start,
      control: 'own',
      when: hasType('array'),
      help:
        'Enter valid JSON. The only property in the JSON object should be "value" which should contain an array of objects. Ensure the ' +
        'shape of the objects in the array matches the subordinate form',
    },
    ...formItemTypes
      .filter(({ value }) => keysOf(value).length)
      .map((type): FieldRow<FormField> => ({
        label: 'Configurations',
        key: 'configurations',
        control: 'list',
        of: configurationKind(type),
        when: hasType(type.value),
        help: type.message,
      })),

    { label: 'Conditional', control: 'heading' },
    {
      label: 'Conditional field',
      key: 'conditionalItemId',
      control: 'choice',
      choices: () => [
        ...form().items.map(({ id, name }) => ({ value: id, label: name ?? 'unnamed' })),
        { value: null, label: 'None', short: '' },
      ],
      placeholder: 'always shown',
      // Choosing a field also fills in the condition that usually goes with it. Choosing None
      // changes nothing else: the old operator and value stay in the record, and their rows are
      // hidden by isConditional.
      also(field) {
        const decides = deciding(field);
        return decides ? usualCondition(decides) : {};
      },
    },
    { label: 'Shown', control: 'reading', text: (field) => conditionText(field, form().items), when: isConditional },
    {
      label: 'Conditional operator',
      key: 'conditionalOperator',
      control: 'choice',
      choices: operators.map(({ value, label }) => ({ value, label })),
      when: isConditional,
    },
    {
      label: 'Conditional type',
      key: 'conditionalOperatorType',
      control: 'choice',
      choices: [
        { value: 'string', label: 'Text' },
        { value: 'number', label: 'Number' },
        { value: 'special', label: 'Special' },
      ],
      when: isConditional,
      // A value of the former type would not fit the new one, such as the text 'yes' after a
      // change to Number, so it is cleared.
      also: () => ({ conditionalRequiredValue: null }),
    },
    {
      ...required,
      label: 'Conditional value (text)',
      control: 'text',
      // Typed by hand only while the deciding field offers no options. The next row has the
      // opposite test, so exactly one of the two shows for a text condition.
      when: (field) => comparesWith('string')(field) && !options(field).length,
    },
    {
      ...required,
      label: 'Conditional value',
      control: 'own',
      when: (field) => comparesWith('string')(field) && options(field).length > 0,
    },
    { ...required, label: 'Conditional value (number)', control: 'number', when: comparesWith('number') },
    {
      ...required,
      label: 'Conditional value (special)',
      control: 'choice',
      choices: [
        { value: true, label: 'True' },
        { value: false, label: 'False' },
        { value: null, label: 'Null' },
        { value: [], label: 'Empty array' },
      ],
      when: comparesWith('special'),
    },
    { label: 'Only show segment', key: 'requiredGroups', control: 'choice', several: true, choices: groups },
    { label: "Don't show segment", key: 'restrictedGroups', control: 'choice', several: true, choices: groups },

    { label: 'Explanatory', control: 'heading' },
    { label: 'Description', key: 'description', control: 'textarea' },
    { label: 'Review to respond', key: 'reviewToRespondMarkdown', control: 'textarea' },
    { label: 'Explanatory information', key: 'explanation', control: 'textarea' },
    { label: 'Explanatory link', key: 'explanationLink', control: 'link' },
    { label: 'ID', control: 'reading', text: ({ id }) => id },
  ];

  return {
    name: 'Field',
    options,
    form,
    fresh: () => newField(newId()),
    rows,
    // A field without a type, or with one that is missing from formItemTypes, gets the question
    // mark.
    icon: ({ type }) => typeOf(type)?.icon ?? 'help-outline',
    title: ({ name }) => name,
    // A required text field in the group 'Contact' reads 'Text · required · in Contact'. Parts
    // that are false or empty are filtered out before joining, so no stray dots remain. When the
    // form is displayed by groups, a field whose group is not found is said to be not shown.
    note(field) {
      const { items, itemGroups, displayGrouped } = form();
      const group = itemGroups?.find(({ id }) => id === field.groupId);
      const condition = conditionText(field, items);
      return [
        typeOf(field.type)?.label ?? field.type,
        field.required && 'required',
        group ? `in ${group.name || 'unnamed'}` : displayGrouped && 'not shown: it is in no group',
        condition && `shown ${condition}`,
      ]
        .filter(Boolean)
        .join(' · ');
    },
    // Reports the first problem, or null. A new field needs a type and a name, and a name of mere
    // spaces counts as missing; with neither, the type is asked for first. A stored field skips
    // this check but still goes through those of its key and then its default.
    problem(field) {
      const isIncomplete = !isStored(field) && (!field.type || !field.name?.trim());
      if (isIncomplete) return field.type ? 'Name is missing' : 'Type is missing';
      return keyProblem(field, form(), stored()) ?? defaultOf(field);
    },
    // 'Age' becomes 'Age - duplicate'. The fallback keeps a missing name from turning into the
    // word 'null'.
    duplicated: ({ name }) => ({ name: `${name ?? ''} - duplicate` }),
    modal: () => import('./form-item-crud.modal').then((m) => m.FormItemCrudModal),
  };
}
