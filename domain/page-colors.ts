/** Readable colours (contrast) for members' pages, derived from the theme. */

import { mixed, partsOf, readability } from './colors.ts';
import {
  type ColorFamily,
  type Styles,
  type ThemeVariables,
  asColor,
  colorFamilies,
  cssOf,
  familyColor,
  familyStyles,
  featureOn,
  isDark,
  legible,
  plainGround,
  readableOn,
} from './theme.ts';

/** The app's own text, where the ground lets it be read with ease. */
const ownText = '#1f2328';

interface Wishes {
  /** What lies on the ground. Without it that has the same colour. */
  surface?: string;
  heading?: string;
  /** Second lines. */
  quiet?: string;
  line?: string;
  icon?: string;
  /** Takes the place of "primary". */
  feature?: ColorFamily | null;
}

/**
 * Colours of text, lines and buttons on a background. Staff choose colours one by one, and many don't go together: each becomes the
 * nearest tone that is readable there.
 */
export function colorsOn(variables: ThemeVariables, ground: string, wishes: Wishes = {}): Styles {
  const text = readability(ownText, ground) >= 7 ? ownText : legible(readableOn(ground), ground);
  const heading = legible(wishes.heading ?? text, ground);
  const quiet = legible(wishes.quiet ?? mixed(text, ground, 25), ground);
  const line = wishes.line && readability(wishes.line, ground) > 1.1 ? wishes.line : mixed(ground, text, 14);
  const danger = legible('#b3261e', ground);
  const good = legible('#17693c', ground);
  const surface = wishes.surface ?? ground;
  const styles: Styles = {
    color: text,
    'color-scheme': isDark(ground) ? 'dark' : 'light',
    '--ground': ground,
    '--surface': surface,
    '--heading': heading,
    '--muted': quiet,
    '--good': good,
    '--ion-background-color': ground,
    '--ion-toolbar-background': ground,
    '--ion-text-color': text,
    '--ion-text-color-rgb': partsOf(text).join(', '),
    '--ion-border-color': line,
    '--ion-color-danger': danger,
    '--ion-color-danger-contrast': readableOn(danger),
    '--ion-color-success': good,
    '--ion-color-success-contrast': readableOn(good),
  };
  // Cards in the colour of the background need a visible edge.
  if (wishes.surface && readability(surface, ground) < 1.03) styles['--shadow'] = `0 0 0 1px ${line}`;
  for (const family of colorFamilies) {
    const chosen = featureOn(variables, (family === 'primary' && wishes.feature) || family, ground);
    const ink = family === 'primary' && wishes.icon ? legible(wishes.icon, ground) : chosen?.ink;
    if (chosen) Object.assign(styles, familyStyles(family, { ...chosen, ink: ink! }));
  }
  return styles;
}

/** CSS variables of members' pages. Empty where staff have chosen nothing. */
export function pageColors(variables: ThemeVariables): { ground: string; items: string } {
  const content = asColor(variables.contentbackground);
  const items = asColor(variables.itembackground);
  return {
    ground: content ? cssOf({ ...colorsOn(variables, content, { surface: items }), ...headingStyles(variables, content) }) : '',
    items: items
      ? cssOf(
          colorsOn(variables, items, {
            heading: asColor(variables.itemheading),
            quiet: asColor(variables.itemsubheading),
            line: asColor(variables.itemborder),
            icon: asColor(variables.itemicon),
          }),
        )
      : '',
  };
}

/** The profile, with the ground and the icons that staff chose for it. Null: it looks like every page. */
export function profileColors(
  variables: ThemeVariables,
  background: ColorFamily | null | undefined,
  feature: ColorFamily | null | undefined,
): Styles | null {
  const chosen = familyColor(variables, background);
  if (!chosen && (feature ?? 'primary') === 'primary') return null;
  const ground = chosen ?? asColor(variables.contentbackground) ?? plainGround;
  return colorsOn(variables, ground, { surface: chosen ?? variables.itembackground, feature });
}

const pixels = (size: string | undefined, otherwise: number) => `${Number.parseFloat(size ?? '') || otherwise}px`;

/** A heading has a box of its own only where that can be seen. */
function headingStyles(variables: ThemeVariables, ground: string): Styles {
  const background = asColor(variables.headingbackground) ?? ground;
  const border = asColor(variables.headingbordercolor) ?? background;
  const text = legible(asColor(variables.headingcontent) ?? readableOn(background), background);
  const stands = (color: string) => readability(color, ground) > 1.1;
  if (!stands(background) && !stands(border)) return { '--heading-text': text };
  return {
    '--heading-text': text,
    '--heading-background': background,
    '--heading-border': `${pixels(variables.headingborderwidth, 1)} solid ${border}`,
    '--heading-radius': pixels(variables.headingborderradius, 10),
    '--heading-padding': '8px 12px',
  };
}
