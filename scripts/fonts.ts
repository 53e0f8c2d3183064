/**
 * Writes app/fonts.css: the fonts that staff can choose, under the names that themes hold.
 * Run it after a change of the list or of the font packages: node scripts/fonts.ts
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

/** Name in themes → package. Names of fonts that aren't free have a free one of the same look. */
const fonts: Record<string, string> = {
  'Cabin Sketch': 'cabin-sketch',
  'Indie Flower': 'indie-flower',
  Flamenco: 'flamenco',
  'Playfair Display': 'playfair-display',
  Raleway: 'raleway',
  Satisfy: 'satisfy',
  Alagreya: 'alegreya',
  Capriola: 'capriola',
  Cutive: 'cutive',
  Delius: 'delius',
  Fauna: 'fauna-one',
  Inika: 'inika',
  LifeSavers: 'life-savers',
  Mitr: 'mitr',
  PermanantMarker: 'permanent-marker',
  PoorStory: 'poor-story',
  Saira: 'saira',
  Slabo: 'slabo-27px',
  Sodafione: 'sofadi-one',
  Poppins: 'poppins',
  Roboto: 'roboto',
  'Zilla-slab': 'zilla-slab',
  Oswald: 'oswald',
  Futura: 'jost',
  Arial: 'arimo',
  Ubuntu: 'ubuntu',
  Calibri: 'carlito',
  Franklin: 'libre-franklin',
  Avenir: 'nunito-sans',
  Bodoni: 'bodoni-moda',
  Helveticaneue: 'arimo',
  Lato: 'lato',
  Montserrat: 'montserrat',
  Muli: 'mulish',
  Aleo: 'aleo',
  Chakrapetch: 'chakra-petch',
  Comfortaa: 'comfortaa',
  Exo2: 'exo-2',
  Quicksand: 'quicksand',
};

/** Where a device has the real font, that one is taken. */
const installed: Record<string, Record<string, string[]>> = {
  400: { Arial: ['Arial'], Calibri: ['Calibri'], Futura: ['Futura'], Avenir: ['Avenir'], Helveticaneue: ['Helvetica Neue'] },
  700: { Arial: ['Arial Bold'], Calibri: ['Calibri Bold'], Futura: ['Futura Bold'], Helveticaneue: ['Helvetica Neue Bold'] },
};

const root = join(import.meta.dirname, '..');
const faces: string[] = [];
for (const [name, font] of Object.entries(fonts)) {
  for (const weight of ['400', '700']) {
    const css = await readFile(join(root, `node_modules/@fontsource/${font}/${weight}.css`), 'utf8').catch(() => '');
    for (const [, subset, range] of css.matchAll(/-(latin(?:-ext)?)-\d00-normal \*\/[^}]*unicode-range: ([^;]+);/g)) {
      const local = (installed[weight]?.[name] ?? []).map((own) => `local('${own}'), `).join('');
      const file = `../node_modules/@fontsource/${font}/files/${font}-${subset}-${weight}-normal.woff2`;
      faces.push(`@font-face {
  font-family: '${name}';
  font-weight: ${weight};
  font-display: swap;
  src: ${local}url('${file}') format('woff2');
  unicode-range: ${range};
}`);
    }
  }
}
await writeFile(
  join(root, 'app/fonts.css'),
  `/* Written by scripts/fonts.ts. A font is fetched only when text is shown in it. */\n${faces.join('\n')}\n`,
);
console.log(`${faces.length} faces of ${Object.keys(fonts).length} fonts`);
