import { getPlatforms, isPlatform } from '@ionic/core/components';

/** Whether this is the app from a store rather than a page in a browser. */
export const isNative = () => isPlatform('capacitor');

/** Every name that describes this device, such as "ios", "mobile" and "desktop". */
export function devicePlatforms(): string[] {
  const names: string[] = getPlatforms();
  // The control kit goes by the window's size alone, and many a laptop's is a tablet's
  return names.includes('desktop') ? names.filter((name) => name !== 'tablet' && name !== 'phablet') : names;
}
