import { Capacitor } from '@capacitor/core';
import { getPlatforms } from '@ionic/core/components';

/** Whether this is the app from a store rather than a page in a browser. */
export const isNative = () => Capacitor.isNativePlatform();

/** Every name that describes this device, such as "ios", "mobile" and "desktop". */
export const devicePlatforms = (): string[] => getPlatforms();
