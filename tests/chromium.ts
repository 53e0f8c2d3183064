import { execFile } from 'node:child_process';
import { accessSync, constants, existsSync } from 'node:fs';
import { mkdir, mkdtemp, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { delimiter, join } from 'node:path';
import { promisify } from 'node:util';
import { chromium, type Browser } from 'playwright-core';

/**
 * Starts a browser: the one in the setting CHROMIUM, else one on PATH, else the one that comes with the project's packages.
 * Nothing has to be installed for it, also where the system has neither its libraries nor a font.
 */
export async function startBrowser(): Promise<Browser> {
  const installed = process.env['CHROMIUM'] || onPath('chromium', 'google-chrome', 'chromium-browser', 'google-chrome-stable');
  if (installed) return chromium.launch({ executablePath: installed });
  // The packages hold one for Linux on a PC or server. Elsewhere it takes an installed Chrome.
  if (process.platform !== 'linux' || process.arch !== 'x64') return chromium.launch({ channel: 'chrome' });
  const folder = await unpacked();
  return chromium.launch({
    executablePath: join(folder, 'chromium'),
    env: {
      ...process.env,
      LD_LIBRARY_PATH: [join(folder, 'al2023/lib'), process.env['LD_LIBRARY_PATH']].filter(Boolean).join(delimiter),
      FONTCONFIG_FILE: join(folder, 'fonts.conf'),
    },
  });
}

function onPath(...names: string[]): string | undefined {
  const folders = (process.env['PATH'] ?? '').split(delimiter).filter(Boolean);
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(canRun);
}

function canRun(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** The folder of the unpacked browser. Several test files may ask at once, so it appears whole or not at all. */
async function unpacked(): Promise<string> {
  const root = join(import.meta.dirname, '..', 'node_modules');
  const { version } = JSON.parse(await readFile(join(root, '@sparticuz/chromium/package.json'), 'utf8')) as { version: string };
  const cache = join(root, '.cache');
  const folder = join(cache, `chromium-${version}`);
  if (existsSync(folder)) return folder;

  await mkdir(cache, { recursive: true });
  const own = await mkdtemp(join(cache, 'unpacking-'));
  // The package unpacks into the temporary folder, and its system libraries only where it believes itself in a cloud function.
  const unpack = "import('@sparticuz/chromium').then((chromium) => chromium.default.executablePath())";
  await promisify(execFile)(process.execPath, ['-e', unpack], {
    cwd: root,
    env: { ...process.env, TMPDIR: own, AWS_EXECUTION_ENV: 'nodejs24.x' },
  });
  await writeFile(join(own, 'fonts.conf'), fonts(folder));
  try {
    await rename(own, folder);
  } catch (error) {
    if (!existsSync(folder)) throw error;
    await rm(own, { recursive: true });
  }
  return folder;
}

const fonts = (folder: string) => `<?xml version="1.0"?>
<!DOCTYPE fontconfig SYSTEM "fonts.dtd">
<fontconfig>
  <dir>${folder}/fonts</dir>
  <dir>/usr/share/fonts</dir>
  <cachedir>${folder}/fonts-cache</cachedir>
  <alias><family>sans-serif</family><prefer><family>Open Sans</family></prefer></alias>
</fontconfig>
`;
