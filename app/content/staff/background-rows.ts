/*
 * Builds the editor rows for two background colours, their opacity and an image, with some labels
 * given by the caller, and warns when the colours would cover the image.
 */
import type { Background } from '#domain/content';
import type { FieldRow } from '../../kit/field-rows';

/** What lies behind a section, or behind all sections of a stacked collection. */
export function backgroundRows<T extends Background>(labels: { top: string; bottom: string; image: string }): readonly FieldRow<T>[] {
  const rows: readonly FieldRow<Background>[] = [
    { key: 'backgroundColorOne', label: labels.top, control: 'colour' },
    { key: 'backgroundColorTwo', label: labels.bottom, control: 'colour' },
    {
      key: 'backgroundOpacity',
      label: 'Color opacity',
      control: 'slider',
      min: 0,
      max: 1,
      step: 0.05,
      words: { 0: '0 (transparent)', 1: '1 (solid)' },
    },
    { key: 'backgroundImage', label: labels.image, control: 'image' },
    {
      label: 'Background colors are set to solid, the background image will not be visible. Reduce the opacity!',
      control: 'warning',
      // `Number` also accepts a stored text such as "1". An opacity of 0.95 gives no warning, nor
      // does an undefined one, which becomes NaN.
      when: ({ backgroundImage, backgroundOpacity }) => !!backgroundImage && Number(backgroundOpacity) === 1,
    },
  ];
  // The cast holds because the rows read only fields of `Background`, which every `T` has. A new
  // row must keep to that.
  return rows as readonly unknown[] as readonly FieldRow<T>[];
}
