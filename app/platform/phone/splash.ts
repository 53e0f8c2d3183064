import { isNative } from './device';

/** Takes away the picture that a phone shows while the app starts. */
export async function hideSplash(): Promise<void> {
  if (isNative()) await (await import('@capacitor/splash-screen')).SplashScreen.hide();
}
