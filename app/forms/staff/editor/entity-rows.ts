/*
 * Builds the editor rows for forms whose records are kept as entities: whose records they are,
 * what a line in their list shows, and how that list is limited, filtered, sorted and routed. The
 * rows are plain data, and what changes during editing reaches them through the functions of
 * EntityAround or the record handed to a condition. entityRows hides its rows as a whole when the
 * form is no entity, while scopeRows and propertyRows set conditions row by row.
 */
import { newId } from '#domain/documents';
import type { FormObjectFilter, FormRecord } from '#domain/forms/form';
import { objectScopes, objectsPath } from '#domain/forms/scopes';
import { type Choice, type ElementKind, type FieldRow, unused } from '../../../kit/field-rows';
import { keysWarning } from './field-kind';
import { comparable } from '#domain/forms/records';
import { answerKeys } from './form-rules';

type Row = FieldRow<FormRecord>;

const none: Choice = { value: null, label: 'None' };
const isEntity = ({ object }: FormRecord) => object;
/**
 * Decides when the warnings about data loss appear. It does not look for actual records: an id,
 * the entity flag and a type together are enough.
 */
const hasRecords = ({ id, object, object_type }: FormRecord) => !!id && object && !!object_type;

/**
 * Functions rather than values, so that rows built once still see the form, the relators and the
 * developer flag as they are at the time of use.
 */
export interface EntityAround {
  form(): FormRecord;
  /**
   * Null while the relators are still loading, which is not the same as an empty list.
   */
  relators(): readonly Choice[] | null;
  developer(): boolean;
}

/** Whose records they are. */
export const scopeRows = ({ relators }: EntityAround): Row[] => {
  const ofRelator = ({ object, object_type }: FormRecord) => object && object_type === 'relator';
  return [
    {
      label: 'Setup',
      heading: 'Entity',
      key: 'object_type',
      control: 'choice',
      choices: objectScopes.map(({ type, per, rule }) => ({ value: type, label: `Per ${per}. ${rule}` })),
      when: isEntity,
    },
    { label: 'Attached relator', key: 'object_relevant_relator_id', control: 'choice', choices: relators, when: ofRelator },
    { label: 'Parent relator', key: 'object_parent_relator_id', control: 'choice', choices: relators, when: ofRelator },
  ];
};

/** The names under which records hold the answers, for whatever takes one of them. */
const propertyChoices = (form: () => FormRecord) => () => [...new Set(answerKeys(form()))].map((value) => ({ value, label: value }));

/** What a line in a list of records shows. */
export function propertyRows({ form }: EntityAround): Row[] {
  // Worked out anew on each call, so a change to the fields shows in the choices. None comes last
  // and clears the property by storing null.
  const choices = () => [...propertyChoices(form)(), none];
  return [
    { label: 'Heading property', key: 'object_heading_property', control: 'choice', choices },
    { label: 'Subheading property', key: 'object_subheading_property', control: 'choice', choices, when: isEntity },
    {
      label: 'Subheading if date format',
      key: 'object_date_format_display',
      control: 'text',
      placeholder: 'M/d/yy, h:mm a',
      // Needs a chosen subheading property and at least one field, so an entity without fields
      // does not show this row even if a property is still stored.
      when: ({ object, object_subheading_property, items }) => object && !!object_subheading_property && items.length > 0,
    },
    { label: 'Image property', key: 'object_image_property', control: 'choice', choices, when: isEntity },
  ];
}

/**
 * Serves twice: as the choices of a filter's operator, and as the lookup by value that gives the
 * filter's note its wording.
 */
const operators: readonly Choice[] = [
  { value: '==', label: 'Equals' },
  { value: '!=', label: 'Does not equal' },
  { value: '<', label: 'Is less than' },
  { value: '<=', label: 'Is at most' },
  { value: '>', label: 'Is greater than' },
  { value: '>=', label: 'Is at least' },
  { value: 'array-contains', label: 'Includes' },
];

/** People choose one above the list of records. */
const filterKind = (form: () => FormRecord): ElementKind<FormObjectFilter> => ({
  name: 'Filter',
  // Begins with 'equals' but without a name or property. Both are required below, so a new filter
  // is incomplete until they are filled in.
  fresh: () => ({
    object_filter_name: null,
    object_filter_id: newId(),
    object_filter_byproperty: null,
    object_filter_operator: '==',
    object_filter_value: null,
  }),
  title: ({ object_filter_name }) => object_filter_name,
  // Reads as a phrase: property 'age', operator '>=' and value '18' give 'age Is at least 18'. An
  // operator that is not in the list shows as it is stored, and a null part leaves an empty place
  // between the spaces.
  note: ({ object_filter_byproperty: property, object_filter_operator: operator, object_filter_value: value }) =>
    [property, operators.find((one) => one.value === operator)?.label ?? operator, value === 'user_input' ? 'what they type' : value].join(
      ' ',
    ),
  // Calls form() when a filter is tidied, not when the kind is built, so the filter is matched
  // with the fields as they are by then.
  tidied: (filter) => comparable(filter, form()),
  // With the id of its source, a copy could not be told apart from it by object_filter_id.
  duplicated: () => ({ object_filter_id: newId() }),
  rows: [
    { label: 'Name', key: 'object_filter_name', control: 'text', required: true },
    {
      label: 'Property',
      key: 'object_filter_byproperty',
      control: 'choice',
      // Unlike the choices for sorting, these have no None, because a filter must have a property.
      choices: () => [...propertyChoices(form)(), { value: 'index', label: 'Index' }],
      required: true,
    },
    { label: 'Operator', key: 'object_filter_operator', control: 'choice', choices: operators, required: true },
    {
      label: 'Value',
      key: 'object_filter_value',
      control: 'text',
      help: 'Write true or false for a toggle. With user_input, people are asked for the value each time.',
    },
  ],
});

export function entityRows({ form, developer }: EntityAround): Row[] {
  const isSorted = ({ object_sort_byproperty }: FormRecord) => !!object_sort_byproperty;
  const rows: Row[] = [
    { label: 'Entities', control: 'heading' },
    { label: 'Name', key: 'object_name', control: 'text' },
    {
      label: 'Path',
      control: 'reading',
      // A form without an id yet shows 'save_for_id' in its place. The quotes around '${uid}' are
      // plain ones, so it appears literally as a placeholder and nothing is filled in.
      text: (record) => objectsPath({ ...record, id: record.id ?? 'save_for_id' }, { uid: '${uid}', riid: '{riid}' }),
    },
    {
      label:
        'If you change this value all this object will no longer point to the same location in the database. Hence all data will be lost.',
      control: 'warning',
      when: hasRecords,
    },
    {
      label: 'Key',
      key: 'object_property',
      control: 'choice',
      choices: ['name', 'replace_name', 'id'].map((value) => ({ value, label: value })),
      help:
        "If you use 'replace_name' of 'name' properties you cannot use the property 'id' or 'index' as these will be overwritten. If the " +
        "save of objects of type 'user' the property 'uid' is also reserved for the identifier of the user who created the object.",
    },
    { label: keysWarning, control: 'warning', when: hasRecords },
    { label: 'Limit', key: 'object_limit', control: 'number' },
    { label: 'Filters', key: 'object_filters', control: 'list', of: filterKind(form) },
    {
      label: 'Sort by',
      key: 'object_sort_byproperty',
      control: 'choice',
      choices: () => [...propertyChoices(form)(), { value: 'index', label: 'Index' }, none],
      // Keeps direction and property in step. Choosing a property while the direction is null
      // gives 'asc', a direction such as 'desc' survives a change of property, and None sets the
      // direction back to null.
      also: ({ object_sort_byproperty, object_sort_direction }) => ({
        object_sort_direction: object_sort_byproperty ? (object_sort_direction ?? 'asc') : null,
      }),
      help: 'By index, people put the records in order themselves.',
    },
    {
      label: 'Sort direction',
      key: 'object_sort_direction',
      control: 'choice',
      choices: [
        { value: 'asc', label: 'Ascending' },
        { value: 'desc', label: 'Descending' },
      ],
      when: isSorted,
    },
    { label: 'Sort on the device', key: 'object_sort_frontend', control: 'toggle', when: isSorted },

    { label: 'None', control: 'heading' },
    { label: 'Message', key: 'object_nonemessage', control: 'text' },
    { label: 'Icon', key: 'object_noneicon', control: 'icon', when: developer },
    { label: 'Image', key: 'object_noneimage', ...unused, control: 'image' },

    { label: 'Routing', control: 'heading' },
    { label: 'Save', key: 'saveRoute', control: 'link' },
    { label: 'Use', key: 'object_use_route', control: 'link' },
    {
      label: 'Use all',
      key: 'object_use_allformobjects',
      control: 'link',
      help:
        `Must add query params to url to set the display of the "use all" route. Properties to set are '?heading=', '&icon=', ` +
        `'&location=action-sheet|fab-bottom-right|button-bottom|button-top', "&color="`,
    },
  ];
  // Puts the entity condition before each row's own, so a row added above need not repeat it. A
  // row without a condition counts as shown, and a row's own condition is not asked at all when
  // the form is no entity. Sort direction, for example, needs both an entity and a sort property.
  return rows.map((row): Row => ({ ...row, when: (form) => isEntity(form) && (row.when?.(form) ?? true) }));
}
