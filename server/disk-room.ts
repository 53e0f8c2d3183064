import { statfs } from 'node:fs/promises';
import type { Business } from './business.ts';

/** Enough for some days of records and pictures, in bytes. */
const scarce = 500_000_000;
/** It is over once there is clearly more, so that it doesn't come and go. */
const enough = 1.2 * scarce;
const every = 10 * 60_000;

/** Staff read that room on the disk runs out while that can still be stored. */
export function watchDiskRoom({ clock, http, matters, settings }: Pick<Business, 'clock' | 'http' | 'matters' | 'settings'>) {
  const { dataDir } = settings;
  if (!dataDir) return;
  const room = matters.kind('disk');
  const heading = 'The disk is nearly full';
  const line = 'Once it is full, nobody can book, pay or save anything. Whoever runs the server has to make room there.';
  let end = () => {};

  async function look() {
    end = clock.at(new Date(clock.now().getTime() + every), () => void look());
    try {
      const { bavail, blocks, bsize } = await statfs(dataDir!);
      // Some disks in a network don't know their size
      const left = blocks === 0 ? Infinity : bavail * bsize;
      if (left < scarce) await room.raise({ about: 'data', heading, line });
      else if (left > enough) await room.settle('data');
    } catch (error) {
      console.error('Nobody could note how much room is left on the disk. It is looked at again in ten minutes.', (error as Error).message);
    }
  }
  http.addHook('onReady', look);
  http.addHook('preClose', async () => end());
}
