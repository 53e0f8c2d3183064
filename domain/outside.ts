/** Whether an address leads out of the app: to a web page, a call, a message or a map. Scripts are no addresses. */
export const isOutside = (address: string): boolean => /^\s*(https?|mailto|tel|sms|geo):/i.test(address);

/** Null for what is no address. `URL.parse` does the same, which phones of a few years ago don't know. */
export const urlOf = (address: string, base?: string): URL | null => (URL.canParse(address, base) ? new URL(address, base) : null);

/** Where a link in a message leads: `home` is where the app answers. */
export const linkTo = (route: string, home: string): string => (isOutside(route) ? route : `${home}/#/${route.replace(/^[#/]+/, '')}`);

/** The way back: an address that was copied from the browser in which the app was open names a page in it. `homes` are where the app answers. */
export function inApp(link: string, homes: readonly string[]): string {
  const url = urlOf(link.trim());
  const isHome = !!url && ['/', '/index.html'].includes(url.pathname) && homes.some((home) => urlOf(home)?.origin === url.origin);
  if (!isHome || !/^https?:$/.test(url.protocol)) return link;
  // "#" also stands before a place on a page of a website
  // As it was typed: a template in it has blanks
  return url.hash.startsWith('#/') ? link.trim().replace(/^[^#]*#/, '') : url.hash || url.search ? link : '/';
}

/** What a phone dials for a number as people write it. */
export const dialled = (phone: string): string => phone.replace(/\(0\)|[^\d+*#]/g, '');

/** The address of a website, phone or mailbox, also as people write it: "www.example.com". Null when it is none. */
export function outsideAddress(written: string): string | null {
  const text = written.trim();
  // "https://" with nothing behind it yet
  if (isOutside(text)) return URL.canParse(text) && !/:\/*$/.test(text) ? text : null;
  if (/^[^\s@/:]+@[^\s@/:]+\.[^\s@/:]+$/.test(text)) return `mailto:${text}`;
  if (/^\+?[\d\s()./-]{6,}$/.test(text)) return `tel:${dialled(text)}`;
  return /^([\p{L}\d-]+\.)+\p{L}{2,}([:/?#]\S*)?$/u.test(text) ? `https://${text}` : null;
}
