/** Masked secrets: stands in place of a stored key that nobody may read. Written back, it keeps the key. */
export const secretIsSet = '••••••••';
