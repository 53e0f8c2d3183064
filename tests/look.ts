/**
 * Shows what a page of the app looks like: starts a business that is thrown away, signs somebody in and takes a picture.
 *
 *     npx node tests/look.ts '#/home' --as member --width 360 --out /tmp/home.png
 *
 *   --as      guest, member (the usual), staff, manager or owner
 *   --width   360 (the usual) is a phone, from 800 on a desktop
 *   --text    how large people have set it, in percent: 150
 *   --height  what is below the screen's end, in one picture: 2000
 *   --app     the folder of the built app; the usual is dist/app
 *   --seed    a file with records to put there first: export default { 'users/x': { … } },
 *             or a function that gets the business: export default async (business) => { … }
 *   --tap, --fill, --see, --open, --wait, --shot
 *             what the person does before the picture, in this order, as often as needed:
 *             --tap "Sign in" --fill Email=a@b.c --see Welcome --open '#/profile' --wait 500 --shot /tmp/between.png
 *
 * What failed in the page, in its console or on the network is printed.
 */
import { existsSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { parseArgs } from 'node:util';
import type { Data } from '#domain/documents';
import { readSettings } from '../server/settings.ts';
import { startBrowser } from './chromium.ts';
import { openApp, openBusiness, type OpenBusiness, type Who } from './person.ts';

const text = { type: 'string' } as const;
const steps = { type: 'string', multiple: true } as const;
const { values, positionals, tokens } = parseArgs({
  allowPositionals: true,
  tokens: true,
  options: {
    as: text,
    width: text,
    text,
    height: text,
    app: text,
    seed: text,
    out: text,
    tap: steps,
    fill: steps,
    see: steps,
    open: steps,
    wait: steps,
    shot: steps,
  },
});

// A build into another folder (npx ng build --output-path …) puts the app one level deeper.
const app = values.app ?? readSettings().appDir;
const appDir = [join(app, 'browser'), app].find((folder) => existsSync(join(folder, 'index.html')));
if (!appDir) throw new Error(`There is no built app in ${app}.`);

const [browser, business] = await Promise.all([startBrowser(), openBusiness({ appDir })]);
if (values.seed) await seed(business, values.seed);
const width = Number(values.width ?? 360);
const person = await openApp(
  browser,
  business,
  (values.as ?? 'member') as Who,
  { width, height: values.height ? Number(values.height) : undefined, at: positionals[0] },
  { deviceScaleFactor: width < 800 ? 2 : 1 },
);

if (values.text) await enlarge(Number(values.text));
try {
  await settle();
  for (const token of tokens) {
    if (token.kind !== 'option' || !token.value) continue;
    const { name, value } = token;
    if (name === 'tap') await person.tap(value);
    if (name === 'see') await person.see(value);
    if (name === 'open') await person.open(value);
    if (name === 'wait') await person.page.waitForTimeout(Number(value));
    if (name === 'fill') await person.fill(value.slice(0, value.indexOf('=')), value.slice(value.indexOf('=') + 1));
    if (name === 'shot') await shoot(value);
    if (['tap', 'open', 'fill'].includes(name)) await settle();
  }
} catch (error) {
  console.error((error as Error).message);
  process.exitCode = 1;
}
await shoot(values.out ?? '/tmp/look.png');
console.log(person.page.url().slice(business.url.length));
for (const problem of person.problems) console.log(`FAILED: ${problem}`);
await browser.close();
await business.business.close();

/** Until the app has asked for all that it needs, and has drawn it. */
async function settle() {
  await person.page.waitForLoadState('networkidle').catch(() => undefined);
  await person.page.waitForTimeout(300);
}

/** As the browser's own setting does: the app's sizes are parts of the root's. */
async function enlarge(percent: number) {
  await person.page.evaluate((percent) => {
    const style = new CSSStyleSheet();
    style.replaceSync(`html { font-size: ${percent}% !important }`);
    document.adoptedStyleSheets = [...document.adoptedStyleSheets, style];
  }, percent);
}

async function shoot(path: string) {
  await person.page.screenshot({ path });
  console.log(path);
}

async function seed({ business }: OpenBusiness, file: string) {
  const { default: content } = (await import(pathToFileURL(resolve(file)).href)) as {
    default: Record<string, Data> | ((all: typeof business) => Promise<void>);
  };
  if (typeof content === 'function') return content(business);
  await business.documents.write(Object.entries(content).map(([path, data]) => ({ type: 'set', path, data })));
}
