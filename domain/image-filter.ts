/** CSS filters for pictures: between the stored text and an editor's controls. */

import type { StyleText } from './style-texts.ts';

/** Each effect has its own field, so switching between them keeps what was typed. */
const freshValues = {
  blur: 2,
  brightness: 10,
  contrast: 10,
  grayscale: 10,
  hueRotate: 10,
  invert: 10,
  opacity: 0.5,
  saturate: 10,
  sepia: 10,
  horizontalShadow: 10,
  verticalShadow: 10,
  blurShadow: 10,
  shadowColor: 'black',
  url: '',
};

type FilterField = keyof typeof freshValues;

export interface FilterEffect {
  type: string;
  /**
   * The order is that of the words in the stored text. A colour has to come last, because reading
   * gives it all the words that are left.
   */
  fields: { key: FilterField; label: string }[];
  /**
   * Written right after each value except a colour, and taken off again when read.
   */
  unit?: string;
  /** Where there are only so many values. */
  choices?: number[];
}

const effect = (type: string, key: FilterField, label: string, more: Partial<FilterEffect> = {}): FilterEffect => ({
  type,
  fields: [{ key, label }],
  ...more,
});

/** In the order in which staff choose from them. */
export const filtersData: readonly FilterEffect[] = [
  effect('blur', 'blur', 'Blur value', { unit: 'px', choices: [2, 3, 4, 5, 6, 7, 8, 9, 10] }),
  effect('brightness', 'brightness', 'Brightness value'),
  effect('contrast', 'contrast', 'Contrast value', { unit: '%' }),
  {
    type: 'drop-shadow',
    unit: 'px',
    fields: [
      { key: 'horizontalShadow', label: 'Horizontal shadow' },
      { key: 'verticalShadow', label: 'Vertical shadow' },
      { key: 'blurShadow', label: 'Blur shadow' },
      { key: 'shadowColor', label: 'Shadow color' },
    ],
  },
  effect('grayscale', 'grayscale', 'Grayscale value', { unit: '%' }),
  effect('hue-rotate', 'hueRotate', 'Hue rotate value', { unit: 'deg' }),
  effect('invert', 'invert', 'Invert value', { unit: '%' }),
  effect('opacity', 'opacity', 'Opacity value', { choices: [0, 0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9, 1] }),
  effect('saturate', 'saturate', 'Saturate value', { unit: '%' }),
  effect('sepia', 'sepia', 'Sepia value', { unit: '%' }),
  effect('url', 'url', 'URL string'),
  ...['none', 'inherit', 'initial', 'revert', 'revert-layer', 'unset'].map((type) => ({ type, fields: [] })),
];

export interface ImageFilter {
  /** Several effects, applied one after the other. */
  multipleSelect: boolean;
  /**
   * While multipleSelect is on, read leaves this at 'none'; while it is off, read leaves
   * multipleFilter empty.
   */
  filterEffect: string;
  multipleFilter: string[];
  /**
   * Holds a value for each field, whether its effect is chosen or not. It is text for a colour, a
   * URL or a stored word that doesn't begin with a number.
   */
  values: Record<FilterField, string | number>;
  /** Stored effects that the table doesn't know, kept as they are. */
  unknown: Record<string, string>;
}

/**
 * Holds freshValues itself and no copy, so its values must not be changed in place.
 */
const fresh: ImageFilter = { multipleSelect: false, filterEffect: 'none', multipleFilter: [], values: freshValues, unknown: {} };

export const imageFilter: StyleText<ImageFilter> = {
  fresh,
  // From "blur(4px) sepia(20%)" come two pieces, so multipleSelect is on, multipleFilter is blur
  // and sepia, values.blur is 4 and values.sepia is 20. The other values stay fresh.
  read(text) {
    // A bracket may hold others, as a colour has them
    const pieces = text.split(/(?<=\)) (?=[a-z-]+\()/);
    // A copy, because Object.assign below writes into it and would otherwise change the defaults
    // for later readings.
    const values: ImageFilter['values'] = { ...freshValues };
    const unknown: Record<string, string> = {};
    const types = pieces.map((piece) => {
      // A word without brackets, such as none, doesn't match, so the whole piece is the type and
      // the argument is empty. The match runs to the last bracket, which keeps a colour like
      // rgb(0, 0, 0) whole inside a shadow.
      const [, type = piece, argument = ''] = /^([^(]*)\((.*)\)$/.exec(piece) ?? [];
      const known = filtersData.find((known) => known.type === type);
      if (known) Object.assign(values, valuesIn(argument, known));
      else unknown[type] = piece;
      // Unknown types are listed as well, so that write puts them back at their place among the
      // others.
      return type;
    });
    const multipleSelect = types.length > 1;
    return {
      multipleSelect,
      filterEffect: multipleSelect ? 'none' : types[0],
      multipleFilter: multipleSelect ? types : [],
      values,
      unknown,
    };
  },
  // Stored text in unknown goes first, since term can only write what the table has.
  write: ({ multipleSelect, filterEffect, multipleFilter, values, unknown }) =>
    (multipleSelect ? multipleFilter : [filterEffect]).map((type) => unknown[type] ?? term(type, values)).join(' '),
  /** Only the choice: what was typed is there again when the effect is. */
  clear: (controls) => ({ ...controls, filterEffect: 'none', multipleFilter: [] }),
};

/**
 * The type has to be in filtersData, or the lookup gives undefined and taking it apart throws.
 */
function term(type: string, values: ImageFilter['values']): string {
  const { fields, unit = '' } = filtersData.find((known) => known.type === type)!;
  if (!fields.length) return type;
  if (type === 'url') return `url("${values.url}")`;
  // With the fresh values, a shadow becomes "drop-shadow(10px 10px 10px black)": the colour takes
  // no unit.
  return `${type}(${fields.map(({ key }) => `${values[key]}${key === 'shadowColor' ? '' : unit}`).join(' ')})`;
}

function valuesIn(argument: string, { type, fields, unit = '' }: FilterEffect): Partial<ImageFilter['values']> {
  if (type === 'url') return { url: argument.replaceAll('"', '') };
  // Only an effect with several fields is split at spaces; a single field gets the whole argument.
  const words = fields.length > 1 ? argument.split(' ') : [argument];
  const number = unit ? /^-?\d+/ : /^-?\d*\.?\d+/;
  return Object.fromEntries(
    fields.map(({ key }, place) => {
      // A colour may have spaces of its own, so the words from its place on are joined again.
      if (key === 'shadowColor') return [key, words.slice(place).join(' ')];
      // Where there are too few words, the field is empty. "4px" gives the number 4. A field that
      // was emptied is stored as "px", which has no number, so just the unit comes off and the
      // field is empty again.
      const word = words[place] ?? '';
      return [
        key,
        number.test(word) ? Number(number.exec(word)![0]) : word.slice(0, word.length - (word.endsWith(unit) ? unit.length : 0)),
      ];
    }),
  );
}
