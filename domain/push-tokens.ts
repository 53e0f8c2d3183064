/**
 * Push tokens. Each is also a document's id, and says how to reach the device: by its browser's push service, by the open app if there is
 * none, or else as a phone.
 */

export interface Subscription {
  endpoint: string;
  keys: { p256dh: string; auth: string };
}

const openApp = 'open-';

export const openAppToken = (id: string) => openApp + id;

export const isOpenApp = (token: string) => token.startsWith(openApp);

export function tokenOf({ endpoint, keys }: Subscription): string {
  const address = btoa(endpoint).replace(/\+/g, '-').replace(/\//g, '_').replace(/=/g, '');
  return `${address}.${keys.p256dh}.${keys.auth}`;
}

/** Allowed push services (against SSRF): a token contains an address, which anybody could write. */
const services = /^https:\/\/([\w-]+\.)*(googleapis\.com|mozilla\.com|windows\.com|apple\.com)\//;

export function subscriptionOf(token: string): Subscription | null {
  const [, address, p256dh, auth] = /^([\w-]+)\.([\w-]+)\.([\w-]+)$/.exec(token) ?? [];
  if (!address) return null;
  const endpoint = atob(address.replace(/-/g, '+').replace(/_/g, '/'));
  return services.test(endpoint) ? { endpoint, keys: { p256dh, auth } } : null;
}
