import { Browser } from '@capacitor/browser';
import { isOutside } from '#domain/outside';

/** Opens an address outside of the app: a page in a new tab, and on a phone in a browser above the app. */
export async function openInBrowser(address: string): Promise<void> {
  const url = URL.parse(address, document.baseURI);
  if (url && ['http:', 'https:'].includes(url.protocol)) await Browser.open({ url: url.href });
  // The device's own apps take over, and leave no empty tab behind
  else if (url && isOutside(url.href)) open(url.href, '_self');
  else console.warn(`The app doesn't open "${address}".`);
}
