/** A key as staff pasted it. One with anything strange inside would come back to be read in the error of the request it can't be sent with. */
export function apiKey(pasted: unknown): string {
  const key = typeof pasted === 'string' ? pasted.trim() : '';
  if (/^[\x21-\x7e]*$/.test(key)) return key;
  throw new Error('The stored key has characters in it that no key has. Please copy it once more.');
}
