import { urlOf } from '#domain/outside';

/** Where a link leads that somebody has typed, often without "https://". Null for what no web page has as its address. */
export function webAddress(link: string): string | null {
  const text = link.trim();
  const url = urlOf(/^[a-z][a-z\d+-]*:/i.test(text) ? text : `https://${text}`);
  return url && ['http:', 'https:'].includes(url.protocol) ? url.href : null;
}
