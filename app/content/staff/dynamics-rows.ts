/*
 * Describes how a page is filled from the database: where the data lies, how it is filtered and
 * sorted, and which texts are made from each record. The query rows hold two lists, whose entries
 * are described by the filter and order kinds. In a filter, value type and operator together
 * decide which control edits the static value. Templates gives just labels and keys, kept as
 * literal types by as const. Names in ${} and double braces stand in ordinary quotes, so staff see
 * them as written and nothing is filled in here.
 */
import { type ContentPageRecord, type DynamicOrder, type DynamicWhere, newDynamicOrder, newDynamicWhere } from '#domain/content';
import { takesList } from '#domain/dynamic-query';
import type { Help } from '../../kit/editor-help.modal';
import type { ElementKind, FieldRow } from '../../kit/field-rows';

/**
 * These strings are stored as they are. Only the label is changed for reading, so
 * 'array-contains-any' is shown as "array contains any".
 */
const operators = ['<', '<=', '==', '>', '>=', '!=', 'array-contains', 'array-contains-any', 'in', 'not-in'];

/**
 * Takes the types first and returns a condition for a row, so hasType('geo') can stand directly
 * after when.
 */
const hasType =
  (...types: DynamicWhere['valueType'][]) =>
  ({ valueType }: DynamicWhere) =>
    types.includes(valueType);

/**
 * True when the type fits and the operator compares with a single value. Under an operator that
 * takes a list it turns false, and hasList brings in the text row instead.
 */
const hasOne =
  (...types: DynamicWhere['valueType'][]) =>
  (filter: DynamicWhere) =>
    hasType(...types)(filter) && !takesList(filter.operator);
/**
 * The counterpart of hasOne for the same four types, so exactly one of the two holds for each of
 * them. Boolean, geo and special are left out because their rows don't depend on the operator.
 */
const hasList = (filter: DynamicWhere) => takesList(filter.operator) && hasType('string', 'number', 'date', 'datetime')(filter);

/** What is compared where the address has no value. */
const staticValue = { label: 'Value (static)', key: 'staticValue' } as const;

/**
 * Several rows share the key staticValue, each with another control. Their conditions must not
 * overlap: for each value type on offer exactly one shows, for example the number input for
 * 'number' with '<', and the comma-separated text for 'number' with a list operator. A new value
 * type needs a choice, a row and a condition.
 */
const filter: ElementKind<DynamicWhere & Record<string, unknown>> = {
  name: 'Filter',
  fresh: newDynamicWhere as () => DynamicWhere & Record<string, unknown>,
  // The static property names the filter in the list. The query parameter's name steps in when the
  // static one is null or empty.
  title: ({ queryProperty, staticProperty }) => staticProperty || queryProperty,
  // Sums the filter up in one line and drops the parts that are missing. With '==', the query
  // value city and the static value Rome it reads: == “city” of the address or Rome. Without the
  // query value it is == Rome. Geo has no operator, so "within" takes its place.
  note: ({ operator, valueType, staticValue, queryValue }) =>
    [
      valueType === 'geo' ? 'within' : operator,
      queryValue && `“${queryValue}” of the address`,
      staticValue && (queryValue ? `or ${staticValue}` : staticValue),
    ]
      .filter(Boolean)
      .join(' '),
  // Reports one problem at a time, the property first, and null when there is none. Either
  // property will do, and geo passes without an operator because its row is hidden.
  problem: ({ operator, valueType, staticProperty, queryProperty }) =>
    !staticProperty && !queryProperty ? 'Property is missing' : !operator && valueType !== 'geo' ? 'Operator is missing' : null,
  rows: [
    { label: 'Property (static)', key: 'staticProperty', control: 'text' },
    {
      label: 'Operator',
      key: 'operator',
      control: 'choice',
      choices: operators.map((value) => ({ value, label: value.replaceAll('-', ' ') })),
      // Has to agree with the note and the problem check above, which both treat geo as having no
      // operator.
      when: ({ valueType }) => valueType !== 'geo',
    },
    {
      label: 'Value type',
      key: 'valueType',
      control: 'choice',
      choices: [
        { value: 'string', label: 'String' },
        { value: 'number', label: 'Number' },
        { value: 'boolean', label: 'Boolean' },
        { value: 'date', label: 'Date' },
        { value: 'datetime', label: 'Date time' },
        { value: 'geo', label: 'Geo' },
        { value: 'special', label: 'Special' },
      ],
      // A value written for one type seldom fits another, so changing the type starts it afresh.
      // Going from 'string' with Rome to 'number' gives null, and going to 'boolean' gives false,
      // so the toggle begins with a real value.
      also: ({ valueType }) => ({ staticValue: valueType === 'boolean' ? false : null }),
    },
    { ...staticValue, control: 'text', when: hasOne('string') },
    { ...staticValue, control: 'text', placeholder: 'one, two, three', when: hasList },
    { ...staticValue, control: 'text', placeholder: 'lat,lng,rad(m)', when: hasType('geo') },
    { ...staticValue, control: 'number', when: hasOne('number') },
    { ...staticValue, control: 'toggle', when: hasType('boolean') },
    { ...staticValue, control: 'date', asText: true, when: hasOne('date') },
    { ...staticValue, control: 'datetime', asText: true, when: hasOne('datetime') },
    { label: 'Value (static)', control: 'reading', text: () => 'null', when: hasType('special') },
    { label: "From the page's address", control: 'heading' },
    {
      label: 'Property (query)',
      key: 'queryProperty',
      control: 'text',
      help: 'The name of a query parameter that names the property. Without it in the address, the static one counts.',
    },
    {
      label: 'Value (query)',
      key: 'queryValue',
      control: 'text',
      help: 'The name of a query parameter with the value, written as the static one. “uid” is the signed-in user.',
    },
    { label: 'Exclude if no query params', key: 'dynamicWhereExcludeIfQueriesNotProvided', control: 'text' },
    {
      label: "Exclude if QP's",
      key: 'dynamicWhereExcludeIfQueriesProvided',
      control: 'text',
      help: 'Names of query parameters, with commas and no blanks between them.',
    },
  ],
};

/**
 * Unlike a filter, an order requires its static property, so that row is marked and no problem
 * function is needed. The cast on fresh only widens the type to the one that the list works with.
 */
const order: ElementKind<DynamicOrder & Record<string, unknown>> = {
  name: 'Order',
  fresh: newDynamicOrder as () => DynamicOrder & Record<string, unknown>,
  title: ({ staticProperty }) => staticProperty,
  // Shows the stored 'asc' or 'desc', not the label from the choices.
  note: ({ direction }) => direction,
  rows: [
    { label: 'Property (static)', key: 'staticProperty', control: 'text', required: true },
    {
      label: 'Direction',
      key: 'direction',
      control: 'choice',
      choices: [
        { value: 'asc', label: 'Ascending' },
        { value: 'desc', label: 'Descending' },
      ],
    },
    { label: "From the page's address", control: 'heading' },
    { label: 'Property (query)', key: 'queryProperty', control: 'text' },
    { label: 'Apply sort if query params', key: 'applySortOnlyIfQueryParamSet', control: 'text' },
    {
      label: 'Exclude sort if query params',
      key: 'excludeSortOnlyIfQueryParamSet',
      control: 'text',
      help: 'Names of query parameters, with commas and no blanks between them.',
    },
  ],
};

/**
 * Splits the query rows in two. A document offers the property to iterate, while limit, filters
 * and orders are for the other types, including a page that has no type yet.
 */
const isDocument = ({ dynamicPathType }: ContentPageRecord) => dynamicPathType === 'document';

/** What the page reads. */
export const queryRows: readonly FieldRow<ContentPageRecord>[] = [
  {
    label: 'Data path',
    key: 'dynamicPath',
    control: 'text',
    placeholder: 'users/${uid}/orders',
    help:
      'Where in the database the data lies. ${uid} is the signed-in user, and other names such as ${rid} are query parameters of the ' +
      'address. Who opens the page needs the right to read the data.',
  },
  {
    label: 'Data type',
    key: 'dynamicPathType',
    control: 'choice',
    choices: [
      { value: 'collection', label: 'Collection' },
      { value: 'collectionGroup', label: 'Collection group' },
      { value: 'document', label: 'Document' },
    ],
  },
  {
    label: 'Iterate property',
    key: 'dynamicPathDocumentProperty',
    control: 'text',
    when: isDocument,
    help: 'The list inside the document. Without it, the document itself is shown.',
  },
  { label: 'Limit', key: 'dynamicLimit', control: 'number', placeholder: '10', when: (section) => !isDocument(section) },
  { label: 'Filters', key: 'dynamicWheres', control: 'list', of: filter, when: (section) => !isDocument(section) },
  { label: 'Orders', key: 'dynamicOrders', control: 'list', of: order, when: (section) => !isDocument(section) },
];

/** What staff write about each record that is found. */
export const templates = [
  { label: 'Heading', key: 'dynamicHeading' },
  { label: 'Description', key: 'dynamicDescription' },
  { label: 'Image', key: 'dynamicImage' },
  { label: 'Icon', key: 'dynamicIcon' },
  { label: 'Link', key: 'dynamicLink' },
] as const;

/**
 * Subheadings such as "Usage tips" are ordinary paragraphs, so their order in the array is what
 * ties them to the lines below. The helper names, route and query parameters are examples that
 * staff copy, so they have to follow any change to the real ones.
 */
export const elementHelp: Help = {
  heading: 'Content dynamic element',
  paragraphs: [
    'Every record becomes one element. What you write here can be text or HTML, with the record’s data in double braces, as in {{id}}. ' +
      'Press "Fetch demo data", and the fields that there are can be put in beside each input.',
    'Built-in helpers',
    '{{#if author}} by {{author}} {{else}} by nobody {{/if}}',
    '{{#each people}} {{name}} {{/each}}',
    'Custom helpers',
    '{{time-helper release_date "startOf" "minute" "add" 0 "days" "dddd, MMMM Do YYYY"}} takes a date, startOf or endOf with a period, ' +
      'add or subtract with a number and a unit, and how the date is written.',
    '{{conditional-helper count ">" 3 "many" "few"}} compares with ===, !==, >, <, >= or <=, and writes the first text or the second.',
    '{{query-param "tab" "yes" "no"}} looks for a query parameter of the address. Without the two texts it writes its value.',
    '{{user-param "email"}} writes a field of the signed-in user.',
    'Usage tips',
    '1. Helpers can be combined inside conditional blocks, with HTML inside.',
    '2. Only basic HTML elements are recommended, such as a span with a style attribute. A custom element is better made with code.',
    '3. Elements of the page can serve as the template, as what is shown when nothing is found, and as the buttons forward and back: ' +
      'open one on the Elements tab, and look for Advanced, Dynamic settings.',
    '4. An element can link to a form submission, with the route /myforms/form-submission-detail and the query parameters id (the ' +
      'submission, added dynamically) and fid (the form).',
  ],
  lessons: 'contents',
};
