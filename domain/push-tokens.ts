/**
 * A device's push token is the id of a document, so everything that is needed to reach the device stands in one word.
 * A browser that has a push service is reached through it, one that has none while the app is open in it.
 * Any other token is a phone's.
 */

export interface Subscription {
  endpoint: string;
  keys: { p256dh: string; auth: string };
}

/** A message may lead to a page of the app, or to one outside. */
export const isOutside = (route: string) => /^https?:/i.test(route);

const openApp = 'open-';

export const openAppToken = (id: string) => openApp + id;

export const isOpenApp = (token: string) => token.startsWith(openApp);

export function tokenOf({ endpoint, keys }: Subscription): string {
  const address = btoa(endpoint).replace(/\+/g, '-').replace(/\//g, '_').replace(/=+$/, '');
  return `${address}.${keys.p256dh}.${keys.auth}`;
}

/** The browsers' own push services. Whoever writes a token names an address, and the backend calls no other. */
const services = /^https:\/\/([\w-]+\.)*(googleapis\.com|mozilla\.com|windows\.com|apple\.com)\//;

export function subscriptionOf(token: string): Subscription | null {
  const [, address, p256dh, auth] = /^([\w-]+)\.([\w-]+)\.([\w-]+)$/.exec(token) ?? [];
  if (!address) return null;
  const endpoint = atob(address.replace(/-/g, '+').replace(/_/g, '/'));
  return services.test(endpoint) ? { endpoint, keys: { p256dh, auth } } : null;
}
