/** Stands in settings where a key is set that nobody may see. Written back, it keeps the key. */
export const secretIsSet = '••••••••';
