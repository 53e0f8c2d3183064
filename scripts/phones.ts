/**
 * Gives the project that "npx cap add ios" or "npx cap add android" has just made what a phone asks of this app: its pictures, and a
 * reason for each permission. This happens once: what people change there later stays. Packages are mended each time: they may be new.
 */
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';

const { CAPACITOR_ROOT_DIR: root = '.', CAPACITOR_PLATFORM_NAME: platform, APP_ICON: icon, APP_COLOUR: colour = '#1f5c57' } = process.env;

/** Without one of these, iOS ends the app at the question. */
const reasons = {
  NSCameraUsageDescription: 'Take pictures for your profile, forms and chats.',
  NSMicrophoneUsageDescription: 'Record voice messages and the sound of your videos.',
  NSPhotoLibraryUsageDescription: 'Choose pictures for your profile, forms and chats.',
  NSPhotoLibraryAddUsageDescription: 'Keep pictures that you find in the app.',
  NSLocationWhenInUseUsageDescription: 'Show what is near you.',
  // Never asked, but the store wants it of every app that knows positions
  NSLocationAlwaysAndWhenInUseUsageDescription: 'Show what is near you.',
};

const permissions = ['ACCESS_COARSE_LOCATION', 'ACCESS_FINE_LOCATION', 'MODIFY_AUDIO_SETTINGS', 'POST_NOTIFICATIONS', 'RECORD_AUDIO'];
/** Phones without them get the app, too. */
const parts = ['location', 'location.gps', 'microphone'];

const pushToken = `
    func application(_ application: UIApplication, didRegisterForRemoteNotificationsWithDeviceToken deviceToken: Data) {
        NotificationCenter.default.post(name: .capacitorDidRegisterForRemoteNotifications, object: deviceToken)
    }

    func application(_ application: UIApplication, didFailToRegisterForRemoteNotificationsWithError error: Error) {
        NotificationCenter.default.post(name: .capacitorDidFailToRegisterForRemoteNotifications, object: error)
    }
`;

if (platform === 'ios') await prepareIos(join(root, 'ios/App/App'));
if (platform === 'android') {
  await mendPayments(join(root, 'node_modules/@capacitor-community/stripe/android/build.gradle'));
  await prepareAndroid(join(root, 'android/app/src/main'));
}

async function prepareIos(folder: string) {
  const list = join(folder, 'Info.plist');
  if ((await readFile(list, 'utf8')).includes('NSCameraUsageDescription')) return;
  await draw(join(folder, 'Assets.xcassets'));
  await insert(join(folder, 'AppDelegate.swift'), '}', pushToken);
  const lines = Object.entries(reasons).map(([key, reason]) => `\t<key>${key}</key>\n\t<string>${reason}</string>\n`);
  await insert(list, '</dict>', lines.join(''));
}

async function prepareAndroid(folder: string) {
  const manifest = join(folder, 'AndroidManifest.xml');
  if ((await readFile(manifest, 'utf8')).includes('RECORD_AUDIO')) return;
  const logo = await draw(join(folder, 'res'));
  // Beside a message, phones show the outline of the logo
  await fitted(logo, 96).toFile(join(folder, 'res/drawable/notification.png'));
  const values = join(folder, 'res/values');
  await writeFile(
    join(values, 'ic_launcher_background.xml'),
    `<?xml version="1.0" encoding="utf-8"?>\n<resources>\n    <color name="ic_launcher_background">${colour}</color>\n</resources>\n`,
  );
  await insert(
    join(values, 'styles.xml'),
    '</style>',
    `    <item name="windowSplashScreenBackground">@color/ic_launcher_background</item>
        <item name="windowSplashScreenAnimatedIcon">@mipmap/ic_launcher_foreground</item>\n    `,
  );
  const outline = 'android:name="com.google.firebase.messaging.default_notification_icon" android:resource="@drawable/notification"';
  await insert(manifest, '</application>', `    <meta-data ${outline} />\n    `);
  const lines = [
    ...permissions.map((name) => `    <uses-permission android:name="android.permission.${name}" />\n`),
    ...parts.map((name) => `    <uses-feature android:name="android.hardware.${name}" android:required="false" />\n`),
  ];
  await insert(manifest, '</manifest>', lines.join(''));
}

/** The payment plugin is written for version 8 of the Android Gradle plugin; 9 brings Kotlin itself, and refuses these lines. */
async function mendPayments(file: string) {
  const content = await readFile(file, 'utf8');
  const mended = content
    .replace(/^apply plugin: 'kotlin-android'\n/m, '')
    .replace(/^ *kotlinOptions \{[^}]*\}\n/m, '')
    .replace("'proguard-android.txt'", "'proguard-android-optimize.txt'");
  if (mended !== content) await writeFile(file, mended);
}

/** Before the last `end` of a file. */
async function insert(file: string, end: string, text: string) {
  const content = await readFile(file, 'utf8');
  const place = content.lastIndexOf(end);
  if (place < 0) throw new Error(`${file} has no "${end}".`);
  await writeFile(file, content.slice(0, place) + text + content.slice(place));
}

/** The business's logo, or the app's own: without the room around it, unless it has a ground of its own. */
async function ownLogo() {
  const drawing = async () => Buffer.from((await readFile(join(root, 'app/assets/icon.svg'), 'utf8')).replace(/<rect.*?>/, ''));
  const picture = sharp(icon ? await readFile(icon) : await drawing(), { density: 300 });
  const { isOpaque } = await picture.stats();
  return { isOpaque, logo: await (isOpaque ? picture : picture.trim()).png().toBuffer() };
}

function fitted(logo: Buffer, size: number) {
  return sharp(logo).resize(size, size, { fit: 'contain', background: 'transparent' }).png();
}

/** Every picture of a new project, in its own size. */
async function draw(folder: string) {
  const { isOpaque, logo } = await ownLogo();
  for (const name of await readdir(folder, { recursive: true })) {
    if (!name.endsWith('.png')) continue;
    const file = join(folder, name);
    const { width, height } = await sharp(await readFile(file)).metadata();
    const layer = name.endsWith('_foreground.png');
    // A logo without ground needs room around it. Of the layer, phones show the inner two thirds
    const share = name.includes('splash') ? 0.25 : (isOpaque ? 1 : 0.55) * (layer ? 2 / 3 : 1);
    const input = await fitted(logo, Math.round(Math.min(width, height) * share)).toBuffer();
    const ground = sharp({ create: { width, height, channels: 4, background: layer ? 'transparent' : colour } }).composite([{ input }]);
    // The store takes no icon that can be seen through
    await (layer ? ground : ground.removeAlpha()).png().toFile(file);
  }
  return logo;
}
