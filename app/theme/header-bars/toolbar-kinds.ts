/*
 * Describes to the list editor how header bars are made, named and edited, on three levels: a
 * toolbar holds elements, and some types of element hold subelements. Each level is an ElementKind
 * with its own way to make a new entry, its title, its note and its rows, and the list row of one
 * level names the kind of the next. Many rows depend on the type of the element, through their
 * when. toolbarKind is the way in and gathers the services that the inner levels need.
 */
import { inject } from '@angular/core';
import {
  type NavbarToolbar,
  type ToolbarElement,
  type ToolbarElementType,
  type ToolbarSubelement,
  newToolbar,
  newToolbarElement,
  newToolbarSubelement,
} from '#domain/header-bars';
import { newElementId } from '#domain/element-ids';
import { type Choice, type ElementKind, type FieldRow, choices } from '../../kit/field-rows';
import { pickLinks } from '../../kit/links/pick-links';
import { groupChoices } from '../../kit/group-choices';
import { Overlays } from '../../platform/overlays/overlays.service';

/**
 * Null means that no color is chosen. Toolbars, elements and subelements share this list.
 */
const colors: Choice[] = [{ value: null, label: 'Default' }, ...choices(['Primary', 'Secondary', 'Tertiary', 'Light', 'Medium', 'Dark'])];

/**
 * The Record type makes the compiler ask for a label as soon as a type is added. The order here is
 * also the order in the choice of types, and the labels serve again as titles of elements and in
 * the note of a toolbar.
 */
const types: Record<ToolbarElementType, string> = {
  'lh-menu': 'LH menu',
  back: 'Back',
  'rh-menu': 'RH menu',
  'utility-button': 'Utility button',
  'cart-button': 'Cart button',
  'controls-button': 'Controls button',
  'option-button': 'Option button',
  brand: 'Brand',
  title: 'Title',
  text: 'Text',
  heading: 'Heading',
  'slotted-buttons': 'Slotted buttons',
  'scrollable-buttons': 'Scrollable buttons',
  'scrollable-chips': 'Scrollable chips',
  breadcrumbs: 'Breadcrumbs',
  searchbar: 'Searchbar',
  segment: 'Segment',
  avatar: 'User avatar',
  'split-toggle': 'Split toggle',
};

/** Where the icon of an entry can stand, by what holds the entry. The others hold none. */
const iconPositions: Partial<Record<ToolbarElementType, Choice[]>> = {
  'slotted-buttons': choices(['Start', 'End']).concat({ value: 'icon-only', label: 'Only' }),
  'scrollable-buttons': choices(['Start', 'End']).concat({ value: 'icon-only', label: 'Only' }),
  'scrollable-chips': choices(['Start', 'End']),
  segment: ['Start', 'End', 'Top', 'Bottom'].map((side) => ({ value: `icon-${side.toLowerCase()}`, label: `Icon ${side}` })),
};

/** One button, chip or segment. */
function subelementKind(type: ToolbarElementType, positions: Choice[], overlays: Overlays): ElementKind<ToolbarSubelement> {
  // Takes the overlays from its caller and doesn't inject them, and takes the type to leave out
  // the image row for a segment.
  return {
    name: 'Subelement',
    // A function, so that each new entry gets an object and an id of its own. The id is spread
    // last and wins over a field of the same name.
    fresh: () => ({ ...newToolbarSubelement(), ...newElementId() }),
    // The index counts from 0, so the third entry is called 'Subelement 3'.
    title: (_, index) => `Subelement ${index + 1}`,
    // An empty title falls through to the link as well, not just a missing one.
    note: ({ title, route }) => title || route,
    icon: ({ icon }) => icon,
    // One pick can add several entries, or none when the list comes back empty. The picked values
    // stand after the defaults to replace them, and a link without a title or icon gets null there
    // and not undefined.
    alsoPick: async () =>
      (await pickLinks(overlays)).map(({ title, icon, route }) => ({
        ...newToolbarSubelement(),
        ...newElementId(),
        title: title ?? null,
        icon: icon ?? null,
        route,
      })),
    rows: [
      { label: 'Title', key: 'title', control: 'text' },
      { label: 'Link', key: 'route', control: 'link' },
      { label: 'Image', key: 'image', control: 'image', when: () => type !== 'segment' },
      { label: 'Icon', key: 'icon', control: 'icon' },
      { label: 'Icon position', key: 'iconPosition', control: 'choice', choices: [{ value: null, label: 'Default' }, ...positions] },
      { label: 'Color', key: 'color', control: 'choice', choices: colors },
    ],
  };
}

/** The app's header bars, with the elements in them, for `control: 'list'`. */
export function toolbarKind(): ElementKind<NavbarToolbar> {
  // Injected here because alsoPick runs only when somebody clicks, when inject() would throw. So
  // toolbarKind itself has to be called while something is being made, as HeaderManager does in a
  // field.
  const overlays = inject(Overlays);
  const groups = groupChoices();

  // Toolbars and elements both have these four keys, so one list serves both. It is typed for
  // either of them, which is why it is cast where it is spread into the rows of one.
  const conditionals: FieldRow<NavbarToolbar | ToolbarElement>[] = [
    { label: 'Conditionals', control: 'heading' },
    { label: 'Only show routes', key: 'showRoutes', control: 'links' },
    { label: "Don't show routes", key: 'hideRoutes', control: 'links' },
    { label: 'Only show segment', key: 'requiredGroups', control: 'choice', several: true, choices: groups },
    { label: "Don't show segment", key: 'restrictedGroups', control: 'choice', several: true, choices: groups },
  ];

  // Built inside the function, since its rows need the overlays and the groups from above.
  const element: ElementKind<ToolbarElement> = {
    name: 'Element',
    fresh: () => ({ ...newToolbarElement(), ...newElementId() }),
    // An element without a type passes its empty type on as the title, where a look into the
    // labels would find nothing.
    title: ({ type }) => type && types[type],
    note: ({ text }) => text,
    rows: [
      {
        label: 'Type',
        key: 'type',
        control: 'choice',
        choices: Object.entries(types).map(([value, label]) => ({ value, label })),
      },
      ...Object.entries(iconPositions).map(([type, positions]): FieldRow<ToolbarElement> => ({
        label: 'Subelements',
        key: 'subelements',
        control: 'list',
        of: subelementKind(type as ToolbarElementType, positions, overlays),
        // The four rows share the key subelements and differ in the icon positions they offer. An
        // element has one type, so at most one of them shows: a segment gets the row with Top and
        // Bottom, and a title gets none.
        when: (element) => element.type === type,
      })),
      { label: 'Modifiers', control: 'heading' },
      { label: 'No back text', key: 'backTextSupress', control: 'toggle', when: ({ type }) => type === 'back' },
      { label: 'Search on route', key: 'searchRoute', control: 'text', when: ({ type }) => type === 'searchbar' },
      {
        label: 'Search query param',
        key: 'searchQueryParam',
        control: 'text',
        when: ({ type }) => type === 'searchbar',
      },
      { label: 'Text', key: 'text', control: 'text', when: ({ type }) => type === 'text' || type === 'heading' },
      { label: 'Crumb home', key: 'breadcrumbHome', control: 'text', when: ({ type }) => type === 'breadcrumbs' },
      { label: 'Color', key: 'color', control: 'choice', choices: colors, when: ({ type }) => type !== 'avatar' && type !== 'brand' },
      { label: 'Slot', key: 'slot', control: 'choice', choices: [{ value: null, label: 'None' }, ...choices(['Start', 'End'])] },
      { label: 'Background override', key: 'backgroundOverride', control: 'text' },
      ...(conditionals as FieldRow<ToolbarElement>[]),
    ],
  };

  return {
    name: 'Toolbar',
    savedAtOnce: true,
    // As with the inner levels, each call makes a new object with a new id.
    fresh: () => ({ ...newToolbar(), ...newElementId() }),
    // The first toolbar with the name 'Main' is called 'Toolbar 1 (Main)', and without a name just
    // 'Toolbar 1'. The number follows the place in the list, so it changes when toolbars are
    // moved.
    title: ({ name }, index) => `Toolbar ${index + 1}${name ? ` (${name})` : ''}`,
    // flatMap makes an empty array vanish, so elements without a type leave no gap: back, one
    // without a type and title give 'Back, Title'. Without a list of elements the whole chain
    // stops and the note is undefined.
    note: ({ elements }) => elements?.flatMap(({ type }) => (type ? types[type] : [])).join(', '),
    rows: [
      { label: 'Name', key: 'name', control: 'text' },
      { label: 'Color', key: 'color', control: 'choice', choices: colors },
      { label: 'Elements', key: 'elements', control: 'list', of: element },
      {
        label: 'Settings',
        control: 'sheet',
        rows: [
          { label: 'Display', control: 'heading' },
          { label: 'Show top', key: 'showTop', control: 'toggle', help: 'While the page is at its top.' },
          { label: 'Show scroll', key: 'showScroll', control: 'toggle', help: 'While the page is scrolled down.' },
          { label: 'Show LH menu', key: 'showLhSidemenuOnly', control: 'toggle' },
          { label: 'Show RH menu', key: 'showRhSidemenuOnly', control: 'toggle' },
          { label: 'Formatting', control: 'heading' },
          { label: 'No border override', key: 'noBorderOverride', control: 'toggle' },
          { label: 'Background override', key: 'backgroundOverride', control: 'textarea' },
          { label: 'Height override', key: 'minHeightOverride', control: 'text' },
          { label: 'Card overlay height', key: 'emulatedContentCardOverlayHeight', control: 'text' },
          { label: 'Card overlay border radius', key: 'emulatedContentCardOverlayBorderRadius', control: 'text' },
          { label: 'Card overlay color', key: 'emulatedContentCardOverlayColor', control: 'text' },
          ...(conditionals as FieldRow<NavbarToolbar>[]),
        ],
      },
    ],
  };
}
