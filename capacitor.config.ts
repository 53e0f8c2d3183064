import type { CapacitorConfig } from '@capacitor/cli';

/** The phone app around the built app: npx cap add ios, npx cap add android. */
export default {
  appId: process.env['APP_ID'] || 'app.member.studio',
  appName: process.env['APP_NAME'] || 'Studio',
  webDir: 'dist/app',
  plugins: {
    // The app takes it down once its first screen is there.
    SplashScreen: { launchAutoHide: false },
  },
} satisfies CapacitorConfig;
