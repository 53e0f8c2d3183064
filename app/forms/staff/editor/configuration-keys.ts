/*
 * Builds the catalogue of settings that staff can give to form fields. Settings are written as
 * short tuples, which `rowsOn` turns into objects tied to one field type, and `keys` joins them
 * into one flat list. Rows that several types share are constants, and `selectRows` makes those of
 * both selects from one pattern. `keysOf` picks by field type, while `isSwitch` and `holdsList` go
 * by the key name alone, so a name that occurs on several types is treated alike on all of them.
 */
import type { FieldType } from '#domain/forms/form';

/** One setting that staff may give to fields of a type. */
export interface ConfigurationKey {
  /**
   * For staff to read, and no identity: `link_replacer` is called “Link replace” on `input_text`
   * and “Link replacer” on `text_area`.
   */
  name: string;
  /**
   * What `isSwitch` and `holdsList` test. It is unique within a type only: `min`, `form_id` and
   * `display` each occur on two types, so a search through all `keys` needs `on` as well. The
   * spelling must agree exactly with that in `switches`, as with `incriment_up_button`; a change
   * in one place alone would turn the switch into an ordinary setting.
   */
  keyName: string;
  /**
   * Help for staff, or null where the row gives none, as for “Min” and “Max”. Whoever shows it has
   * to allow for that.
   */
  note: string | null;
  /**
   * One type for each entry. A setting that several types have is repeated: `placeholder` occurs
   * five times in `keys`, once for each of its types.
   */
  on: FieldType;
}

/**
 * A setting before it has its type. Name and key are both plain strings, so the compiler accepts
 * them in the wrong order, and staff would then read the key while the tests by key find nothing.
 */
type Row = readonly [name: string, keyName: string, note?: string];

/**
 * The default turns a missing third element into null, so no entry has an undefined note. `['Min',
 * 'min']` on `range` becomes name “Min”, keyName “min”, note null and on “range”. Rows keep their
 * order, and so does the list that is joined from them.
 */
const rowsOn = (on: FieldType, rows: readonly Row[]): ConfigurationKey[] =>
  rows.map(([name, keyName, note = null]) => ({ name, keyName, note, on }));

/**
 * Used by both text types, the number and both selects. `rowsOn` makes a new object of it each
 * time, so an edit here reaches all five, while their entries remain separate objects.
 */
const placeholder: Row = ['Placeholder', 'placeholder'];
/**
 * Ordinary quotes are needed here: staff must see `${}` as it stands, and inside backticks an
 * empty substitution would not compile. `input_text` and `text_area` share this row with its name.
 */
const linkFormatter: Row = [
  'Link formatter',
  'link_formatter',
  'Makes a link of the answer. Write the address with "${}" where the answer goes, e.g. "https://example.com/${}". "${}" alone if people ' +
    'enter whole links.',
];
/**
 * Only the note is shared, not a whole row, because the two types that use it give the setting
 * different names.
 */
const replacerNote =
  'include the item you would like replaced then : then the item you would like it replaced with. eg " :-" or " :+" will replace spaces ' +
  'with dashes or plus symbols';

/**
 * Closes the notes on the dynamic path, the where query and the order of both selects, since each
 * of these makes the form read records from a collection that staff name.
 */
const mayRead = 'People must be allowed to read that collection.';
/**
 * Ends with a space because `mayRead` is joined to it directly. `status:==:open` has the described
 * form without a modifier, and `age:>:18:number` has one.
 */
const wherePattern =
  'Write "property:operator:value:modifier". The modifier is optional: "date" or "number". A query parameter of the address that is named ' +
  'like the value replaces it, "uid" is always the id of the user, and "{{name}}" in the value is filled with a query parameter. ';

/** Both selects have the same settings, which differ by the kind in their names. */
const selectRows = (kind: 'radio' | 'checkbox', [ids, icons, where, order, limit, filter]: readonly string[]): Row[] => [
  ['Options', `${kind}_options`, 'write options separated by commas'],
  [
    ids!,
    `${kind}_options_ids`,
    'write ids corresponding to each option which will be used to index the value. must be in the same order as the provided options',
  ],
  [icons!, `${kind}_options_icons`, 'write icons separated by commas which correspond to each option outlined'],
  [
    'Dynamic path',
    `dynamic_${kind}_options_path`,
    `The path of a collection in the database whose records are the options, e.g. user/{uid}/custom/object. ${mayRead}`,
  ],
  [
    'Dynamic display property',
    `dynamic_${kind}_options_id_property`,
    'The property of each record that is shown, or several of them as in "{{firstName}} {{lastName}}".',
  ],
  [where!, `dynamic_${kind}_options_where`, wherePattern + mayRead],
  [order!, `dynamic_${kind}_options_order`, `Write "property:asc" or "property:desc". ${mayRead}`],
  [limit!, `dynamic_${kind}_options_limit`, 'override the default limit for the dynamic options'],
  placeholder,
  ['Display', 'select_display', 'defaults to alert. can select modal for larger lists. can be inline for smaller lists'],
  ['Modal searchable', 'select_modal_searchable', 'if modal can set to true to enable search'],
  [filter!, 'select_modal_filter_options', 'add comma separated values'],
];

/** All settings that staff can choose from. */
export const keys: readonly ConfigurationKey[] = [
  ...rowsOn('input_text', [placeholder, linkFormatter, ['Link replace', 'link_replacer', replacerNote]]),
  ...rowsOn('input_number', [
    placeholder,
    ['Phone number', 'phone', 'If this field is set to yes, when the form submits the user’s phone number will be updated to this value.'],
    [
      'Currency',
      'currency',
      'In the form submission the currency will be automatically formatted according to the ISO 4217 currency code you input below. Eg. ' +
        'AUD, USD, GBP, SGD, AED',
    ],
    ['Currency step', 'currency-step', 'code || symbol || symbol-narrow'],
    [
      'Currency digit',
      'currency-digits',
      'numberOfInteger:minimumFractions-maxFractions. eg 3.2-2 will produce 100.45 4.1-1 will produce 5000.5',
    ],
    ['Increment up button', 'incriment_up_button'],
    ['Increment down button', 'incriment_down_button'],
    ['Increment amount', 'incriment_amount'],
    ['Increment only', 'incriment_only'],
  ]),
  ...rowsOn('text_area', [
    placeholder,
    ['Rows', 'rows', 'Set the number of rows in height you would like the text area to have'],
    ['AutoGrow', 'autoGrow', 'Set value to true if you want the text area to automatically grow in height as the text gets longer'],
    linkFormatter,
    ['Link replacer', 'link_replacer', replacerNote],
  ]),
  ...rowsOn(
    'radio_select',
    selectRows('radio', ['IDs', 'Icons', 'Dynamic where query', 'Dynamic order query', 'Dynamic limits', 'Modal filter options']),
  ),
  ...rowsOn(
    'checkbox_select',
    selectRows('checkbox', ["Options ID's", 'Options icons', 'Dynamic where', 'Dynamic order', 'Dynamic limit', 'Modal filter']),
  ),
  ...rowsOn('date', [
    ['Presentation', 'presentation', '"date" | "date-time" | "month" | "month-year" | "time" | "time-date" | "year"'],
    ['Min', 'min'],
    ['Max', 'max'],
    ['Date value', 'value'],
    ['Data as timestamp', 'data_as_timestamp', 'true will store data as timestamp for server side sorting and querying'],
  ]),
  ...rowsOn('range', [
    ['Min', 'min'],
    ['Max', 'max'],
    ['Step', 'step'],
  ]),
  ...rowsOn('image', [
    ['Camera default', 'camera_default', 'Set value true to have this item default to a camera on android or ios'],
    ['Device default', 'device_default', 'Set value true to have this item default to a library on android or ios'],
    ['Library default', 'library_default', 'Set value true to have this item default to the user’s media library'],
    ["Don't show library", 'dont_show_library', 'Set value to true and image selection options will exclude the user’s media library'],
    ["Don't show device", 'dont_show_device', 'Set value to true and image selection options will exclude the device'],
    ["Don't show camera", 'dont_show_camera', 'Set value to true and image selection options will exclude the camera (if available)'],
  ]),
  ...rowsOn('map', [
    ['Map form ID', 'form_id', 'you must set the id of the subordinate form'],
    [
      'Map key',
      'map_key',
      'this is the property of the json object as setup in the subordinate form. ie "id" or "name". defaults to "name"',
    ],
    [
      'Map heading key',
      'map_heading_key',
      `must enter string containing the 'id' or 'name' of form fields in specified form_id. default will show nothing if not set`,
    ],
    [
      'Map sub-heading key',
      'map_subheading_key',
      `must enter string containing 'id' or 'name' of form field in specified form_id. default will show nothing if not set`,
    ],
    ['Map display', 'display', 'modal or popover... default modal'],
  ]),
  ...rowsOn('array', [
    ['Array form ID', 'form_id', 'must set the id of the form you would like to use as a subordinate form'],
    ['Array map key', 'map_key', 'field "id" or "name". default to name'],
    ['Array map heading key', 'map_heading_key', 'must enter string containing id or name of form field in specified form_id'],
    ['Array map sub-heading key', 'map_subheading_key', 'must enter string containing id or name of form field in specified form_id'],
    ['Array display', 'display', 'modal or popover... default modal'],
  ]),
  ...rowsOn('location', [
    ['Data as geohash', 'data_as_geohash'],
    ['Omit GPS', 'omit_gps'],
    ['Default zoom', 'default_zoom'],
  ]),
  ...rowsOn('file', [['File type', 'type']]),
  ...rowsOn('picker', [
    ['Column names', 'column_name', 'Enter column names separated by commas'],
    [
      'Column options',
      'column_options',
      'Enter the column name followed by a comma, then each option separated by commas. eg. column1,option1,option2,option3. If you want ' +
        'to support more than 1 column, after you have completed the first column, add a comma then the next column name followed by a ' +
        'comma, then each option separated by commas. eg. column1,option1,option2,option3,column2,option1,option2,option3',
    ],
    [
      'Column values',
      'column_value',
      'Enter the column name followed by a comma, then each value separated by commas. eg. column1,value1,value2,value3. If you want to ' +
        'support more than 1 column, after you have completed the first column, add a comma then the next column name followed by a ' +
        'comma, then each value separated by commas. eg. column1,value1,value2,value3,column2,value1,value2,value3',
    ],
  ]),
];

/**
 * Keeps the order of `keys`, so rows appear as they were written. The result is empty for null, as
 * no entry has a null type, and for a type without settings, such as `toggle`. It is a new array
 * at each call, so two results for the same type are not equal by reference.
 */
export const keysOf = (type: FieldType | null) => keys.filter(({ on }) => on === type);

/** Settings that are on with any text. */
const switches = new Set(
  (
    'camera_default device_default library_default dont_show_library dont_show_device dont_show_camera autoGrow incriment_up_button ' +
    'incriment_down_button incriment_only omit_gps select_modal_searchable phone data_as_timestamp data_as_geohash'
  ).split(' '),
);

/**
 * Goes by the key alone, not by the field's type or the setting's value: `phone` is a switch and
 * `rows` is not. Null and unknown keys give false. Upper and lower case count, so `autoGrow`
 * matches and `autogrow` does not. A new on-or-off setting has to be added to `switches` besides
 * its row, or it is not recognised here.
 */
export const isSwitch = (key: string | null) => key !== null && switches.has(key);

/** Settings that hold a list of texts. */
export const holdsList = (key: string | null) => /^(radio|checkbox)_options(_ids|_icons)?$/.test(key ?? '');
