/** The last byte tells the kind, those before it the details. */
const kindOf = (error: unknown) => ((error as { errcode?: number } | null)?.errcode ?? 0) & 255;

export const isFull = (error: unknown) => kindOf(error) === 13;
export const isDamage = (error: unknown) => [11, 26].includes(kindOf(error));

/** What the log says of an error: a sentence where only the owner can mend it, and otherwise all that is known. */
export function toLog(error: unknown): unknown {
  if (isFull(error)) return 'the disk is full.';
  if (!isDamage(error)) return error;
  return `the database is damaged (${(error as Error).message}). Stop the app and restore your last good backup, as the README says.`;
}
