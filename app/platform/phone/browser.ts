import { isOutside, urlOf } from '#domain/outside';
import { isNative } from './device';

/** Opens an address outside of the app: a page in a new tab, and on a phone in a browser above the app. */
export async function openInBrowser(address: string): Promise<void> {
  const url = urlOf(address, document.baseURI);
  const isPage = url && ['http:', 'https:'].includes(url.protocol);
  if (isPage && isNative()) await (await import('@capacitor/browser')).Browser.open({ url: url.href });
  // Safari opens a tab only in answer to a tap, not once something was stored in between. The app is one step back then
  else if (isPage) {
    if (!open(url.href, '_blank')) location.assign(url.href);
  }
  // The device's own apps take over, and leave no empty tab behind
  else if (url && isOutside(url.href)) open(url.href, '_self');
  else console.warn(`The app doesn't open "${address}".`);
}
