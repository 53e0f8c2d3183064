import { existsSync, mkdirSync, readdirSync, renameSync, rmdirSync, rmSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { arriving, changing, readNote, removeCopy } from '../server/unfinished-restore.ts';
import { toDisk } from './copies.ts';

/**
 * Puts a whole copy in the place of the old data, and that aside. It can end at any line, and goes on there when it is called again: what
 * still waits shows how far it has come. Returns where the old data lies, if there was any.
 */
export function changePlaces(folder: string): string | null {
  const change = join(folder, changing);
  const { aside: name, isApart } = readNote(change)!;
  const files = join(folder, 'files');
  const aside = join(folder, name);
  const oldFiles = isApart ? join(files, name) : join(aside, 'files');
  const waiting = isApart ? join(files, arriving) : join(change, 'files');
  const entering = isApart ? join(files, changing) : join(change, 'entering');

  if (existsSync(waiting)) {
    mkdirSync(aside, { recursive: true });
    mkdirSync(oldFiles, { recursive: true });
    // So that it is a whole backup, and can be restored like any other
    if (isApart && !existsSync(join(aside, 'files'))) symlinkSync(join('..', 'files', name), join(aside, 'files'));
    moveFiles(files, oldFiles);
    renameSync(waiting, entering);
  }
  if (existsSync(entering)) {
    moveFiles(entering, files);
    rmdirSync(entering);
  }
  const records = join(change, 'business.db');
  if (existsSync(records)) {
    // Its log goes along, which may hold what was stored last
    for (const file of ['business.db-shm', 'business.db-wal', 'business.db']) {
      if (existsSync(join(folder, file))) renameSync(join(folder, file), join(aside, file));
    }
    renameSync(records, join(folder, 'business.db'));
  }
  const hadData = existsSync(join(aside, 'business.db')) || (existsSync(oldFiles) && readdirSync(oldFiles).length > 0);
  if (!hadData) for (const place of [oldFiles, aside]) rmSync(place, { recursive: true, force: true });
  toDisk(folder, files);
  renameSync(change, join(folder, arriving));
  removeCopy(folder);
  if (!hadData) return null;
  return isApart ? `${aside} and ${oldFiles}` : aside;
}

/** One by one, as a volume's own folder can't be moved. */
function moveFiles(from: string, to: string) {
  for (const entry of readdirSync(from, { withFileTypes: true })) {
    if (entry.isFile()) renameSync(join(from, entry.name), join(to, entry.name));
  }
}
