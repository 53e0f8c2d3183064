/** Checks a pasted API key before it is used. With invalid characters the request would fail, and the error would contain the key. */
export function apiKey(pasted: unknown): string {
  const key = typeof pasted === 'string' ? pasted.trim() : '';
  if (/^[\x21-\x7e]*$/.test(key)) return key;
  throw new Error('The stored key has characters in it that no key has. Please copy it once more.');
}

/** Whether staff have filled in this setting. */
export const isGiven = (pasted: unknown): boolean => typeof pasted === 'string' && !!pasted.trim();
