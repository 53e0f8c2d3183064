/** What a restore leaves in the data folder while it is under way, so that no business starts on half of its data. */
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { StartError } from './settings.ts';

/** Holds what is copied. Until that is whole, nothing else has changed. */
export const arriving = 'restore-copy';
/** Then it has this name, until old and new data have changed places. */
export const changing = 'restore-change';
export const noteFile = 'restore.json';

export interface RestoreNote {
  source: string;
  isTrial: boolean;
  /** Where the old data goes. */
  aside: string;
  /** The pictures lie in a volume of their own, which they can't leave by being renamed. */
  isApart: boolean;
  /** What whoever restores has to know about people. */
  told?: string | null;
}

export const commandFor = (note: Pick<RestoreNote, 'source' | 'isTrial'> | null) =>
  note ? `npm run restore -- "${note.source}"${note.isTrial ? ' --trial' : ''}` : 'npm run restore';

/** Null where a restore ended before it had written that down. */
export function readNote(folder: string): RestoreNote | null {
  try {
    return JSON.parse(readFileSync(join(folder, noteFile), 'utf8')) as RestoreNote;
  } catch {
    return null;
  }
}

/** Says why this folder is no business's data now, and which command makes it that. */
export function checkRestored(dataDir: string) {
  const isChanging = existsSync(join(dataDir, changing));
  if (!isChanging && (existsSync(join(dataDir, 'business.db')) || !existsSync(join(dataDir, arriving)))) return;
  const note = readNote(join(dataDir, isChanging ? changing : arriving));
  const again = `Give the same command again: ${commandFor(note)}`;
  throw new StartError(
    isChanging
      ? `A restore into the folder "${dataDir}" was interrupted. ${again}`
      : `A restore into the folder "${dataDir}" didn't get to its end, and there was no data before. ${again}, or delete "${join(dataDir, arriving)}" to start afresh.`,
  );
}

/** Takes away what a restore has copied in vain. To be called by whoever holds the folder. */
export function removeCopy(dataDir: string) {
  for (const place of [join(dataDir, 'files'), dataDir]) rmSync(join(place, arriving), { recursive: true, force: true });
}
