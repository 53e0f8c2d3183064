/** CSS styles that staff set with numbers and choices. Each is stored as CSS text, and read back into the same controls. */
export interface StyleText<Controls> {
  /** The controls where there is no text yet. */
  fresh: Controls;
  read(text: string): Controls;
  write(controls: Controls): string;
  /** What the trash button leaves in the controls. */
  clear(controls: Controls): Controls;
}

/** A number, as typed or read, or a word such as "auto" that stands in its place. An empty field counts as 0. */
export type Size = number | string | null;

interface Length {
  size: Size;
  /** One that the choices don't know stays as it is. */
  unit: string;
}

const readLength = (word = ''): Length => {
  const number = /^-?\d+(\.\d+)?/.exec(word)?.[0];
  return number ? { size: Number(number), unit: word.slice(number.length) } : { size: word || null, unit: '' };
};

const writeLength = ({ size, unit }: Length) => (isNaN(Number(size)) ? String(size) : `${Number(size)}${unit}`);

/** Four corners from the top left, or four sides from the top, always clockwise. */
export interface FourSizes {
  sizes: Size[];
  unit: string;
  /** What is typed into one field goes into all. */
  lockValues: boolean;
}

function fourSizes(size: number): StyleText<FourSizes> {
  const fresh: FourSizes = { sizes: [size, size, size, size], unit: 'px', lockValues: true };
  return {
    fresh,
    read(text) {
      const lengths = [0, 1, 2, 3].map((place) => readLength(text.split(' ')[place]));
      const sizes = lengths.map((length) => length.size);
      const unit = lengths.findLast((length) => typeof length.size === 'number')?.unit ?? '';
      return { sizes, unit, lockValues: sizes.every((size) => size === sizes[0]) };
    },
    write: ({ sizes, unit }) => sizes.map((size) => writeLength({ size, unit })).join(' '),
    clear: ({ lockValues }) => ({ ...fresh, lockValues }),
  };
}

export const borderRadius = fourSizes(5);
export const spacing = fourSizes(10);

export const updateValues = (controls: FourSizes, place: number, size: Size): FourSizes => ({
  ...controls,
  sizes: controls.sizes.map((before, at) => (controls.lockValues || at === place ? size : before)),
});

export const sideNames = ['top', 'right', 'bottom', 'left'] as const;
export type Sides = Record<(typeof sideNames)[number], boolean>;

const noSides: Sides = { top: false, right: false, bottom: false, left: false };

/** Every side has its place in the text, also one that is left out. */
export const borderSides: StyleText<Sides> = {
  fresh: noSides,
  read: (text) => Object.fromEntries(sideNames.map((side) => [side, text.split(' ').includes(side)])) as Sides,
  write: (sides) => (sideNames.some((side) => sides[side]) ? sideNames.map((side) => (sides[side] ? side : '')).join(' ') : ''),
  clear: () => noSides,
};

export interface Custom {
  /** Whether the text was typed as CSS. A field of its own keeps this. */
  custom: boolean;
  css: string;
}

export interface Border extends Length, Custom {
  style: string;
  color: string | null;
}

export const border = (custom: boolean): StyleText<Border> => {
  const fresh: Border = { custom, css: '', size: 1, unit: 'px', style: 'solid', color: 'black' };
  return {
    fresh,
    read(text) {
      if (custom) return { ...fresh, css: text };
      const [width, style = '', ...color] = text.split(' ');
      return { ...fresh, ...readLength(width), style, color: color.join(' ') || null };
    },
    write: (controls) =>
      controls.custom ? controls.css : [writeLength(controls), controls.style, controls.color].filter(Boolean).join(' '),
    clear: (controls) => ({ ...fresh, custom: controls.custom }),
  };
};

type MinimumHeight = Length & Custom;

export const minimumHeight = (custom: boolean): StyleText<MinimumHeight> => {
  const fresh: MinimumHeight = { custom, css: '', size: 50, unit: 'vh' };
  return {
    fresh,
    read: (text) => (custom ? { ...fresh, css: text } : { ...fresh, ...readLength(text) }),
    write: (controls) => (controls.custom ? controls.css : writeLength(controls)),
    clear: (controls) => ({ ...controls, size: fresh.size }),
  };
};

const textSizes: Record<string, number | undefined> = { icon: 34, heading: 24, description: 16 };

export const textSize = (id: string): StyleText<Length> => ({
  fresh: { size: textSizes[id] ?? 0, unit: 'px' },
  read: readLength,
  write: writeLength,
  clear: ({ size, unit }) => ({ size: textSizes[id] ?? size, unit }),
});

const choices = (...values: string[]) => values.map((value) => ({ value, label: value }));

export const units = {
  borderRadius: choices('px', '%'),
  border: choices('px', '%'),
  spacing: choices('px', '%', 'em', 'rem', 'vw', 'vh', 'cm'),
  minimumHeight: choices('vh', 'vw', 'px', '%', 'em', 'rem'),
  textSize: choices('px', '%', 'em', 'rem', 'cm'),
};

export const borderStyles = ['Solid', 'Dashed', 'Dotted', 'Double', 'Ridge', 'Inset', 'Outset', 'None', 'Hidden'].map((label) => ({
  value: label.toLowerCase(),
  label,
}));

/** How many twelfths of a row one element takes. */
export const columnChoices = [1, 2, 3, 4, 6, 12].map((count) => ({
  value: String(12 / count),
  label: `${count} column${count > 1 ? 's' : ''} per row`,
}));

export const weightChoices = [
  { value: '100', label: '1 (lightest)' },
  ...['2', '3', '4'].map((label) => ({ value: `${label}00`, label })),
  { value: null, label: 'Default' },
  ...['5', '6', '7', '8'].map((label) => ({ value: `${label}00`, label })),
  { value: '900', label: '9 (boldest)' },
];
