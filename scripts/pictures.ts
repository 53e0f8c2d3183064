/** Draws the pictures that the app ships with: node scripts/pictures.ts */
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { startBrowser } from '../tests/chromium.ts';

/**
 * Everything is found from this file's own place, so the command works from whichever folder it is
 * given in.
 */
const root = join(import.meta.dirname, '..');
const assets = join(root, 'app/assets');

/**
 * Drawings count in these units, 120 wide and 76 high, and lie over the coloured ground because
 * they come after it.
 */
const card = (colour: string, drawing: string) => `
  <svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 120 76" width="120" height="76">
    <rect width="120" height="76" rx="8" fill="${colour}"/>
    ${drawing}
  </svg>`;
/**
 * x is the middle of the text and y the line it stands on: 60 centres a word on a card 120 wide.
 */
const word = (text: string, x: number, y: number, size: number, style = '') =>
  `<text x="${x}" y="${y}" text-anchor="middle" font-family="Montserrat" font-weight="700" font-size="${size}" fill="#fff" ${style}>${text}</text>`;

const pictures: Record<string, string> = {
  'payment_cards/visa.png': card('#1a2f7a', word('VISA', 60, 48, 28, 'font-style="italic"')),
  'payment_cards/master.png': card(
    '#26282d',
    `<circle cx="49" cy="31" r="17" fill="#dd2f2f"/><circle cx="71" cy="31" r="17" fill="#f2a33a" fill-opacity=".85"/>${word('mastercard', 60, 64, 10.5)}`,
  ),
  'payment_cards/amex.png': card('#2671b9', word('AMEX', 60, 47, 25)),
  'payment_cards/generic.png': card(
    '#6b7280',
    `<rect y="14" width="120" height="14" fill="#3f4550"/><rect x="12" y="38" width="46" height="9" rx="2" fill="#fff" fill-opacity=".85"/>
     <rect x="12" y="56" width="26" height="5" rx="2" fill="#fff" fill-opacity=".5"/><rect x="44" y="56" width="26" height="5" rx="2" fill="#fff" fill-opacity=".5"/>`,
  ),
  'logo-text-dark.png': `
    <svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 176 40" width="176" height="40">
      <rect x="2" y="4" width="32" height="32" rx="9" fill="#333"/>
      <path d="M11 13h14L12 27h13" fill="none" stroke="#fff" stroke-width="3.6" stroke-linecap="round" stroke-linejoin="round"/>
      <text x="44" y="29" font-family="Montserrat" font-weight="700" font-size="25" letter-spacing="-.4" fill="#333">Zorvant</text>
    </svg>`,
};

/**
 * The font travels inside the page as base64, so the pictures come out alike on a machine where
 * Montserrat isn't installed.
 */
const font = (await readFile(join(root, 'node_modules/@fontsource/montserrat/files/montserrat-latin-700-normal.woff2'))).toString('base64');
const browser = await startBrowser();
/**
 * Three pixels for each unit: a card of 120 by 76 becomes a picture of 360 by 228.
 */
const page = await browser.newPage({ deviceScaleFactor: 3 });
for (const [name, svg] of Object.entries(pictures)) {
  await page.setContent(`<style>@font-face { font-family: Montserrat; src: url(data:font/woff2;base64,${font}) }</style>${svg}`);
  // A picture taken before the font is ready could show the words in another one.
  await page.evaluate(() => document.fonts.ready);
  // The ".." takes the file name off again: "payment_cards/visa.png" asks for the folder
  // "payment_cards".
  await mkdir(join(assets, name, '..'), { recursive: true });
  // Without the page's white background, the corners outside the rounded card stay transparent.
  await writeFile(join(assets, name), await page.locator('svg').screenshot({ omitBackground: true }));
}
await browser.close();
