/*
 * Builds a throwaway phone project in a temporary folder, runs the real Capacitor command there,
 * and reads the files it generates. The folder gets copies of the project's own parts and a
 * one-line web page. iOS is added first, then Android, and the last step syncs Android again over
 * an edited manifest, so the order of the commands matters.
 */
import assert from 'node:assert/strict';
import { execFile } from 'node:child_process';
import { cp, mkdir, mkdtemp, readFile, readdir, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { test } from 'node:test';
import { promisify } from 'node:util';
import sharp from 'sharp';

const root = resolve(import.meta.dirname, '..');

test('a new project for phones has the colour and icon of the business, and a reason for whatever the app asks', async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'phones-'));
  t.after(() => rm(folder, { recursive: true }));
  for (const name of ['package.json', 'capacitor.config.ts', 'scripts', 'app/assets/icon.svg']) {
    await cp(join(root, name), join(folder, name), { recursive: true });
  }
  await mkdir(join(folder, 'dist/app'), { recursive: true });
  await writeFile(join(folder, 'dist/app/index.html'), '<head></head>');
  // The command writes into its packages
  await mkdir(join(folder, 'node_modules'));
  // Capacitor's packages are copied, so what the command writes stays in the temporary folder. The
  // others are only linked, which is quicker.
  for (const name of await readdir(join(root, 'node_modules'))) {
    const [from, to] = [join(root, 'node_modules', name), join(folder, 'node_modules', name)];
    await (name.startsWith('@capacitor') ? cp(from, to, { recursive: true }) : symlink(from, to));
  }

  // Both the ampersand and the apostrophe mean something in XML, which Info.plist and Android's
  // resources are written in.
  const env = { ...process.env, APP_NAME: "Ben & Jo's", APP_COLOUR: '#336699' };
  // Rejects when the command exits with an error or runs longer than a minute, which fails the
  // test.
  const cap = (...words: string[]) =>
    promisify(execFile)(process.execPath, ['node_modules/@capacitor/cli/bin/capacitor', ...words], { cwd: folder, env, timeout: 60_000 });
  const read = (name: string) => readFile(join(folder, name), 'utf8');
  // The top left pixel as hex, two digits per channel. An image with an alpha channel would give
  // eight digits and not equal "336699".
  const corner = async (name: string) => {
    const { data } = await sharp(join(folder, name))
      .extract({ left: 0, top: 0, width: 1, height: 1 })
      .raw()
      .toBuffer({ resolveWithObject: true });
    return data.toString('hex');
  };

  await cap('add', 'ios');
  const list = await read('ios/App/App/Info.plist');
  for (const asked of ['Camera', 'Microphone', 'PhotoLibrary', 'PhotoLibraryAdd', 'LocationWhenInUse']) {
    assert.match(list, new RegExp(`<key>NS${asked}UsageDescription</key>\\s*<string>.+</string>`));
  }
  assert.equal(await corner('ios/App/App/Assets.xcassets/AppIcon.appiconset/AppIcon-512@2x.png'), '336699');

  await cap('add', 'android');
  const manifest = 'android/app/src/main/AndroidManifest.xml';
  assert.match(await read(manifest), /ACCESS_FINE_LOCATION[^]*RECORD_AUDIO/);
  assert.match(await read('android/app/src/main/res/values/ic_launcher_background.xml'), /#336699/);
  assert.equal(await corner('android/app/src/main/res/drawable-port-hdpi/splash.png'), '336699');

  // What version 9 of the Android Gradle plugin refuses stops the whole project
  const settings = await read('android/capacitor.settings.gradle');
  // The paths are relative to the android folder. Without their "../" they start at the project's
  // folder, where read() looks.
  const plugins = Array.from(settings.matchAll(/new File\('\.\.\/(.+)'\)/g), ([, path]) => path!);
  // With an empty list the loop below would pass without checking anything.
  assert.ok(plugins.some((path) => path.includes('stripe')));
  for (const path of plugins) {
    assert.doesNotMatch(await read(`${path}/build.gradle`), /^apply plugin: 'kotlin-android'|kotlinOptions|'proguard-android\.txt'/m, path);
  }

  // What people change later stays
  const own = (await read(manifest)).replace('POST_NOTIFICATIONS', 'CAMERA');
  await writeFile(join(folder, manifest), own);
  await cap('sync', 'android');
  assert.equal(await read(manifest), own);
});
