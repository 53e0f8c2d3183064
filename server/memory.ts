import { totalmem } from 'node:os';

/** The memory of this machine, or of the part of it that this process may use. */
const memory = Math.min(totalmem(), process.constrainedMemory() || Infinity);

/** How many bytes something may take: this `part` of the memory, as 1 / 8, and never more than `most`. */
export const partOfMemory = (part: number, most: number) => Math.min(most, Math.floor(memory * part));
