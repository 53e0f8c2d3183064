/*
 * Describes the style controls staff can use, as a table from style name to a pair: the text that
 * a style's controls turn into, and the rows that edit those controls. The rows hold no values
 * themselves, only keys into the controls, so whoever draws them supplies the form. Some rows are
 * fixed and others are worked out from the current controls, which is why a toggle can swap the
 * rows below it. Small builders cover the shapes that several styles share.
 */
import { type FilterEffect, type ImageFilter, filtersData, imageFilter } from '#domain/image-filter';
import type { Custom, FourSizes, StyleText } from '#domain/style-texts';
import { border, borderRadius, borderSides, borderStyles, minimumHeight, sideNames, spacing, textSize } from '#domain/style-texts';
import { units, updateValues } from '#domain/style-texts';
import { capital } from '#domain/users';
import type { Any, Choice, FieldRow } from '../field-rows';

/** How staff set one style without writing CSS. */
export interface StyleSelector {
  /** How its controls become a text, and a text its controls. Some can also be typed as CSS. */
  text(custom: boolean): StyleText<Any>;
  /**
   * Must be asked again whenever the controls change, since the answer may depend on them.
   */
  rows(controls: Any): readonly FieldRow[];
  /** Its trash button resets the controls only. What is stored stays until the next save. */
  keepsValue?: true;
}

/**
 * The place of a label is its index in sizes: with 'Top left' first and 'Top right' second, the
 * second row edits sizes.1. Labels in another order would edit the wrong side or corner.
 */
const fourSizes = (style: StyleText<FourSizes>, labels: string[], choices: readonly Choice[]): StyleSelector => {
  const rows: FieldRow[] = [
    ...labels.map((label, place): FieldRow => ({
      label,
      key: `sizes.${place}`,
      control: 'number',
      // Passes on the place that was edited along with the value now in it, so updateValues knows
      // which of the sizes to go by.
      also: (controls) => updateValues(controls as FourSizes, place, (controls as FourSizes).sizes[place]!),
    })),
    { label: 'Unit', key: 'unit', control: 'choice', choices },
  ];
  return { text: () => style, rows: () => rows };
};

const length = (label: string, choices: readonly Choice[]): FieldRow[] => [
  { label, key: 'size', control: 'number' },
  { label: 'Unit', key: 'unit', control: 'choice', choices },
];

/**
 * The toggle stays in both cases, or nobody could get back. Only the rows around it change: the
 * style's own before it, or the CSS text after it.
 */
const orCustom = ({ custom }: Custom, rows: readonly FieldRow[]): FieldRow[] => [
  ...(custom ? [] : rows),
  { label: 'Custom', key: 'custom', control: 'toggle' },
  ...(custom ? [{ label: 'CSS', key: 'css', control: 'text' } as const] : []),
];

const textSizeOf = (id: string): StyleSelector => ({ text: () => textSize(id), rows: () => length('Size', units.textSize) });

/**
 * The label is built from the parts between the hyphens, while the value stays the type itself, by
 * which the rows further down find the effect again.
 */
const effectChoices = filtersData.map(({ type }) => ({ value: type, label: type.split('-').map(capital).join('-') }));

const effectRows = ({ fields, unit, choices }: FilterEffect): FieldRow[] =>
  fields.map(({ key, label }): FieldRow => {
    // With the unit "px" a label "Blur" reads "Blur (px)". A colour has no unit, so shadowColor
    // keeps its plain label.
    const row = { label: unit && key !== 'shadowColor' ? `${label} (${unit})` : label, key: `values.${key}` };
    if (!choices) return { ...row, control: 'text' };
    return { ...row, control: 'choice', choices: choices.map((value) => ({ value, label: String(value) })) };
  });

export type StyleName =
  | 'borderRadius'
  /** A padding or a margin. */
  | 'spacing'
  | 'borderSides'
  | 'border'
  | 'minimumHeight'
  | 'headingSize'
  | 'descriptionSize'
  | 'iconSize'
  | 'imageFilter';

export const styleSelectors: Record<StyleName, StyleSelector> = {
  borderRadius: fourSizes(borderRadius, ['Top left', 'Top right', 'Bottom right', 'Bottom left'], units.borderRadius),
  spacing: fourSizes(spacing, sideNames.map(capital), units.spacing),
  borderSides: {
    text: () => borderSides,
    rows: () => sideNames.map((side) => ({ label: capital(side), key: side, control: 'toggle' })),
  },
  border: {
    text: border,
    rows: (controls) =>
      orCustom(controls, [
        ...length('Width', units.border),
        { label: 'Style', key: 'style', control: 'choice', choices: borderStyles },
        { label: 'Color', key: 'color', control: 'colour' },
      ]),
  },
  minimumHeight: { text: minimumHeight, rows: (controls) => orCustom(controls, length('Height', units.minimumHeight)) },
  headingSize: textSizeOf('heading'),
  descriptionSize: textSizeOf('description'),
  iconSize: textSizeOf('icon'),
  imageFilter: {
    text: () => imageFilter,
    keepsValue: true,
    rows({ multipleSelect, filterEffect, multipleFilter }: ImageFilter) {
      // One effect is put into a list too, so both modes build their rows in the same way. A type
      // that filtersData doesn't know adds no rows.
      const chosen = multipleSelect ? multipleFilter : [filterEffect];
      const effect = { label: 'Filter effect', control: 'choice', choices: effectChoices } as const;
      return [
        {
          label: 'Multiple filters',
          key: 'multipleSelect',
          control: 'toggle',
          also: (controls) => imageFilter.clear(controls as ImageFilter),
        },
        multipleSelect ? { ...effect, key: 'multipleFilter', several: true } : { ...effect, key: 'filterEffect' },
        ...chosen.flatMap((type) => filtersData.filter((known) => known.type === type).flatMap(effectRows)),
      ];
    },
  },
};
