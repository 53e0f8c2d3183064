/*
 * Describes the location editor as data: an ordered list of tabs whose rows tie a label and a kind
 * of control to a field of the location record, plus the help text for the page. A row's key is a
 * path into the record, with dots for nested fields, so it has to follow the record's shape.
 * Choice lists are built once, when the module loads, from the domain lists of countries,
 * currencies, time zones and modes. Some rows carry a condition that is worked out from the record
 * being edited.
 */
import { countryCodeList, countryList } from '#domain/countries';
import { lacksCurrency } from '#domain/country-prices';
import type { LocationRecord } from '#domain/locations';
import { autoSetModes, currencies, manualSelectModes } from '#domain/new-location';
import { timeZones } from '#domain/time-zones';
import type { Help } from '../../kit/editor-help.modal';
import type { EditorTab } from '../../kit/field-rows';
import { otherMoney } from './other-money';

/** What the location editor consists of. */

const named = (names: readonly string[]) => names.map((name) => ({ value: name, label: name }));
/**
 * The prefix itself is the stored value, while the label carries both prefix and country. A code
 * of 61 for Australia gives the value 61, the label "+(61) Australia" and the short form "+61".
 */
const prefixes = countryCodeList.map(({ country, code }) => ({ value: code, label: `+(${code}) ${country}`, short: `+${code}` }));

/**
 * The order here is the order of the tabs and of the rows in them. The hours tab has no rows, and
 * rows with the control 'own' name a field without describing an input for it, so both depend on
 * whoever uses this list to supply the content. The currency warning comes from a shared object
 * without a key, and its condition reads address.country, so the record needs an address by then.
 */
export const tabs: readonly EditorTab<LocationRecord>[] = [
  {
    value: 'details',
    label: 'Details',
    rows: [
      { key: 'name', label: 'Display name', control: 'text', placeholder: 'name', required: true },
      {
        key: 'default',
        label: 'Make default',
        control: 'toggle',
        help: 'Guests and new members belong to the default location, and so does whatever names no other. There is always exactly one.',
      },
      {
        key: 'address.internationalCallingPrefix',
        label: 'Phone prefix',
        heading: 'Country code',
        control: 'choice',
        choices: prefixes,
        search: true,
      },
      { key: 'openingHoursTz', label: 'Timezone', control: 'choice', choices: named(timeZones()), search: true },
      { key: 'photos', label: 'Images', control: 'images' },
    ],
  },
  { value: 'openingHours', label: 'Hours' },
  {
    value: 'location',
    label: 'Location',
    rows: [
      { key: 'address.streetAddress', label: 'Address', control: 'text' },
      { key: 'address.city', label: 'City', control: 'text' },
      { key: 'address.state', label: 'State', control: 'text' },
      { key: 'address.postcode', label: 'Postcode', control: 'own' },
      { key: 'email', label: 'Email', control: 'email' },
      { key: 'phone', label: 'Phone', control: 'tel' },
      { key: 'address.country', label: 'Country', control: 'choice', choices: named(countryList), search: true },
      { key: 'lat', label: 'Point on the map', control: 'own' },
    ],
  },
  {
    value: 'financial',
    label: 'Financial',
    rows: [
      {
        key: 'currency',
        label: 'Currency',
        control: 'choice',
        choices: named(currencies),
        placeholder: 'Choose currency',
        help: 'Prices keep their figures in another currency. Who pays for a membership already goes on in the old one.',
      },
      { ...otherMoney, when: ({ address }) => lacksCurrency(address.country) },
      { key: 'taxName', label: 'Tax name', control: 'text', placeholder: 'gst, vat...' },
      {
        key: 'taxRate',
        label: 'Tax rate',
        control: 'number',
        help: 'For what is sold from now on, and for each renewal of a membership that was sold here.',
      },
    ],
  },
  {
    value: 'multipleLocations',
    label: 'Multiple',
    rows: [
      { key: 'autoSet', label: 'Autoset mode', control: 'choice', choices: autoSetModes, placeholder: 'Choose mode' },
      {
        key: 'autoSetIfOnlyWithinXKms',
        label: 'Autoset if within kms',
        control: 'number',
        // Holds only for the one mode that measures a distance; with another mode chosen the
        // figure has no bearing. The text must match a value in autoSetModes exactly.
        when: ({ autoSet }) => autoSet === 'ifGeolocateAndOnlyLocationWithinXKms',
      },
      { key: 'manualSelect', label: 'Manual selection', control: 'choice', choices: manualSelectModes, placeholder: 'Choose mode' },
      {
        key: 'allowManualSelectOnlyWithinXKms',
        label: 'Manual if within kms',
        control: 'number',
        // The same pairing for choosing by hand: the distance counts only while this exact mode is
        // selected.
        when: ({ manualSelect }) => manualSelect === 'geolocateAndWithinXKms',
      },
    ],
  },
];

/**
 * The paragraphs call the tabs by their labels, so a tab that is renamed above needs its new name
 * here too. Strings joined with a plus form one paragraph.
 */
export const help: Help = {
  paragraphs: [
    'Welcome to the location editor.',
    'This page allows you to create and customize the location in your app.',
    'You can click on the tabs at the top of the page to expose various controls for your page.',
    'The Details tab allows you to add in the basic info for your location to get it up and running.',
    'The Hours tab allows you to manage your store closing and opening time. You can choose to have the location always open, ' +
      'change the business hours by adjusting the slider for each day of the week, or click on the close button.',
    'The Location tab allows you to add the address for your location.',
    'The Financial tab allows you to change the currency information.',
    'The Multiple tab allows you to change the options for your business locations if you have multiple locations.',
    'The History tab allows you to check for changes made under the location.',
    'If you have any questions, click below to watch extensive video lessons on location editor.',
  ],
  lessons: 'locations',
};
